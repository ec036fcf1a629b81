#include "platform/system/CleanText.h"

namespace {
bool Digit(QChar c) { return c >= '0' && c <= '9'; }
bool Letter(QChar c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
bool LetterOrDigit(QChar c) { return Letter(c) || Digit(c); }
bool Punctuation(QChar c) { return c == ',' || c == '.' || c == '-' || c.isSpace(); }

template<class Test> QString Keep(QString text, Test keep)
{
    return text.removeIf([&](QChar c) { return !keep(c); });
}
}

QString KeepDigits(const QString& text) { return Keep(text, Digit); }

QString KeepLettersAndSpaces(const QString& text)
{
    return Keep(text, [](QChar c) { return Letter(c) || c == ' '; });
}

QString StripToAlphanumeric(const QString& text) { return Keep(text, LetterOrDigit); }

QString KeepAlphanumeric(const QString& text) { return text.left(std::find_if_not(text.begin(), text.end(), LetterOrDigit) - text.begin()); }

QString RemoveControlChars(const QString& text)
{
    return Keep(text, [](QChar c) { return (c >= ' ' && c <= QChar(127)) || c == '\r' || c == '\n'; });
}

QString ReplaceNonLetters(const QString& text, const QString& replacement)
{
    QString result;
    for (const QChar c : text) result += Letter(c) ? QString(c) : replacement;
    return result;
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

QString StripHonorific(const QString& name)
{
    QString rest = name;
    for (const char* end : {" ", ". ", "."})
        for (const char* title : {"SHRI", "SRI", "SMT", "MR", "MRS", "MS"}) rest = CopyAfter(rest, QString(title) + end);
    return rest;
}

QString ExtractPinCode(const QString& text)
{
    const QString end = text.right(6);
    return std::all_of(end.begin(), end.end(), Digit) ? end : QString();
}

QString TrimLeadingPunctuation(const QString& text)
{
    return text.mid(std::find_if_not(text.begin(), text.end(), Punctuation) - text.begin()).trimmed();
}

QString TrimTrailingPunctuation(const QString& text)
{
    return text.left(text.rend() - std::find_if_not(text.rbegin(), text.rend(), Punctuation)).trimmed();
}

QString TrimEdgePunctuation(const QString& text) { return TrimTrailingPunctuation(TrimLeadingPunctuation(text)); }

bool IsMobileNumber(const QString& text)
{
    const QString number = text.trimmed();
    return number.size() > 9 && std::all_of(number.begin(), number.end(), Digit);
}
