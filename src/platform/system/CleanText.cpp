/*
 * Cleans names and telephone numbers as people type them. Letters and digits are filtered by plain
 * ASCII tests, and NormaliseMobileNo builds on them: it drops numbers abroad, then looks for one
 * number with the country code.
 */
#include "platform/system/CleanText.h"

namespace {
// Unlike QChar::isDigit, this refuses the digits of other scripts.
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
    // Just a number at the very end goes: "Rao (HUF)" stays. Square brackets must follow a letter
    // directly.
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

// Without the part, indexOf gives -1, and left then returns the whole text.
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

static QString WithCountryCode(const QString& number)
{
    // 91 is taken off only before ten more digits, since a mobile number may itself start with 91:
    // 9198765432 becomes 919198765432.
    static const QRegularExpression prefix("^0*(91(?=\\d{10}))?0*");    // 0, 0091, or 91 and 0
    const QString digits = KeepDigits(number).remove(prefix);
    return digits.startsWith("91") && digits.size() != 10 ? digits : "91" + digits;
}

// With another country's code. Its last ten digits would be a stranger's here. Some write "+" before a number of this country.
static bool IsAbroad(const QString& number)
{
    static const QRegularExpression code("^\\s*(\\+|00)"), zeros("^0*"), own("^(91|[7-9]\\d{9}$)");
    return number.contains(code) && !KeepDigits(number).remove(zeros).contains(own);
}

QString NormaliseMobileNo(const QString& typed)
{
    // The split before a "+" keeps that sign, which IsAbroad needs.
    static const QRegularExpression marks("[/,;&|\\n]|(?=\\+)"), blanks("\\s+");
    QStringList ofThisCountry = typed.split(marks);
    ofThisCountry.removeIf(IsAbroad);
    const QString text = ofThisCountry.join('/'), whole = WithCountryCode(text);
    if (whole.size() <= 12) return whole;
    QStringList numbers;
    // Marks come first, because blanks may stand within a number: "98220 12345" must not be torn
    // apart while a better split exists.
    for (const QRegularExpression& between : {marks, blanks})
        for (const QString& part : text.split(between))
            if (const QString number = WithCountryCode(part); number.size() == 12) numbers << number;
    const auto isMobile = [](const QString& number) { return number[2] >= '6'; };    // A landline with its area code has as many digits.
    const auto found = std::ranges::find_if(numbers, isMobile);
    // Of "020 25671234, 9822012345" this takes the second. Without any number of 12 digits the
    // whole is returned, whose other length tells callers that it is not valid.
    return found != numbers.end() ? *found : numbers.value(0, whole);
}
