#include "platform/system/CleanText.h"

namespace {
bool Digit(QChar c) { return c >= '0' && c <= '9'; }
bool Letter(QChar c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
bool LetterOrDigit(QChar c) { return Letter(c) || Digit(c); }

template<class Test> QString Keep(QString text, Test keep)
{
    return text.removeIf([&](QChar c) { return !keep(c); });
}
}

QString KeepDigits(const QString& text) { return Keep(text, Digit); }

QString StripToAlphanumeric(const QString& text) { return Keep(text, LetterOrDigit); }

QString WithoutNumber(const QString& name)
{
    static const QRegularExpression number("(\\s*\\(\\d+\\)|(?<=\\S)\\[[^\\[]+\\])$");
    return name.endsWith(')') || name.endsWith(']') ? QString(name).remove(number) : name;
}

QString ProperCase(const QString& text)
{
    QString result = text.toLower();
    for (qsizetype i = 0; i < result.size(); ++i)
        if (i == 0 || result[i - 1] == ' ') result[i] = result[i].toUpper();
    return result;
}

QString CopyBefore(const QString& text, const QString& part) { return text.left(text.indexOf(part, 0, Qt::CaseInsensitive)); }

QString CopyAfter(const QString& text, const QString& part)
{
    const qsizetype at = text.indexOf(part, 0, Qt::CaseInsensitive);
    return at < 0 ? text : text.mid(at + part.size());
}

bool IsMobileNumber(const QString& text)
{
    const QString number = text.trimmed();
    return number.size() > 9 && std::all_of(number.begin(), number.end(), Digit);
}
