/*
 * Turns amounts, dates and times into text for people and reads back what they type. An amount is
 * laid out by a picture, which is parsed once per format and thread, and it is rounded in whole
 * units of a ten-thousandth, so no floating point enters. The readers match the whole text against
 * a pattern first; text that doesn't fit gives an empty optional or an invalid value.
 */
#include "platform/data/Show.h"
#include "platform/data/Dates.h"
#include "platform/system/Tr.h"
#include <QRegularExpression>

namespace {
// 1,23,45,678. How many groups there are follows from the size before rounding, so 99,999.996 becomes 100,000.00; from 14 digits on
// all groups have three.
void Group(QString& digits, qsizetype size)
{
    const bool thousands = size > 13;
    // Going from right to left keeps the positions still to come valid. 8 digits get (8 - 2) / 2 =
    // 3 marks, at 5, 3 and 1.
    qsizetype marks = thousands ? digits.size() : std::max<qsizetype>(1, (size - 2) / 2);
    for (qsizetype at = digits.size() - 3; at > 0 && marks > 0; at -= thousands ? 3 : 2, --marks) digits.insert(at, ',');
}

// What a format such as `"Rs. "#,##0.00` asks for. Without one it is "#,0.00".
struct Picture {
    QString before, after;
    bool isGrouped;
    qsizetype leastDigits;
    QString decimals;    // at most 4: a 0 always stands, a # only when it is needed
};

// Each format is read once: a report shows the same ones in all its rows.
const Picture& PictureOf(const QString& format)
{
    static const QRegularExpression parts(R"(^((?:"[^"]*"|[^#0,."])*)([#0,]*)(?:\.([#0]*))?(.*)$)");
    thread_local QHash<QString, Picture> known;
    // The reference points into the hash, so it holds only until another new format is read.
    if (const auto found = known.constFind(format); found != known.cend()) return *found;
    const auto picture = parts.match(format.isEmpty() ? "#,0.00" : format.section(';', 0, 0));
    const QString whole = picture.captured(2);
    return *known.insert(format, {picture.captured(1).remove('"'), picture.captured(4).remove('"'), whole.contains(','), whole.count('0'),
                                  picture.captured(3).left(4)});
}
}

QString FormatAmount(const QString& format, Money amount)
{
    const qint64 units = std::abs(amount.Units());
    const qsizetype size = QString::number(units / 10'000).size();
    // From 14 digits on a grouped format gives way to the default picture, and its own text and
    // decimals go with it.
    const Picture& picture = PictureOf(size > 13 && format.contains(',') ? QString() : format);

    // Half a unit of the last place is rounded up, away from 0.
    const qsizetype places = picture.decimals.size();
    qint64 step = 1;
    for (qsizetype i = places; i < 4; ++i) step *= 10;
    // With 2 places step is 100: 1234.565 is 12345650 units, becomes 12345700 and shows as
    // 1234.57.
    const qint64 rounded = (units + step / 2) / step * step;
    QString digits = QString::number(rounded / 10'000), rest = QString::number(rounded % 10'000).rightJustified(4, '0').left(places);

    // Without grouping, a picture that has no 0 before the point drops a lone 0: "#.00" shows 0.50
    // as .50.
    if (picture.isGrouped)
        Group(digits, size);
    else if (digits == "0" && !picture.leastDigits)
        digits.clear();
    else
        digits = digits.rightJustified(picture.leastDigits, '0');
    while (rest.endsWith('0') && picture.decimals[rest.size() - 1] == '#') rest.chop(1);
    // What rounds to 0 loses its minus: -0.004 shows as 0.00 with 2 places.
    return (amount < 0 && rounded ? "-" : "") + picture.before + digits + (rest.isEmpty() ? "" : "." + rest) + picture.after;
}

QString FormatDate(QDate date) { return date.toString(DisplayDateFormat); }
QString ShortMonthName(int month) { return Tr(QLocale::c().monthName(month, QLocale::ShortFormat)); }
QString FormatDateInWords(QDate date) { return date.isValid() ? ShortMonthName(date.month()) + date.toString(" dd, yyyy") : QString(); }
QString FormatDateAfterYears(int years, QDate date) { return years ? FormatDate(date.addYears(years)) : "---"; }

std::optional<Money> ParseAmount(const QString& text)
{
    // At most 14 digits before the point: times 10,000 units that stays within a qint64.
    static const QRegularExpression amount(R"(^[+-]?(\d{1,14}(\.\d*)?|\.\d+)$)");
    QString plain = text;
    plain.remove(',').remove(' ');
    if (!amount.match(plain).hasMatch()) return {};
    return Money::FromText(plain);
}

QDate ParseDate(const QString& text)
{
    static const QRegularExpression date(R"(^(\d{1,2})[/.\- ](\d{1,2})[/.\- ](\d{4}|\d{2})$|^(\d{2})(\d{2})(\d{4}|\d{2})$)");
    const auto typed = date.match(text.trimmed());
    // Groups 1 to 3 belong to the form with separators, 4 to 6 to the one without. If neither
    // matches, all are empty and 0/0/0 makes an invalid date.
    const int first = typed.captured(1).isEmpty() ? 4 : 1;
    int year = typed.captured(first + 2).toInt();
    if (typed.captured(first + 2).size() == 2) year += year < 50 ? 2000 : 1900;
    return {year, typed.captured(first + 1).toInt(), typed.captured(first).toInt()};
}

QTime ParseTime(const QString& text)
{
    static const QRegularExpression time(R"(^(\d{1,2})(?:[:.](\d{1,2})|(\d{2}))?\s*([AP]M)?$)", QRegularExpression::CaseInsensitiveOption);
    const auto typed = time.match(text.trimmed());
    const int minute = (typed.captured(2) + typed.captured(3)).toInt();
    int hour = typed.captured(1).toInt();
    if (const QString half = typed.captured(4).toUpper(); !half.isEmpty()) {
        if (hour < 1 || hour > 12) return {};
        // 12 am becomes 0, 12 pm stays 12 and 4 pm becomes 16.
        hour = hour % 12 + (half == "PM" ? 12 : 0);
    }
    // Without this check, text that doesn't match would read as midnight.
    return typed.hasMatch() ? QTime(hour, minute) : QTime();
}
