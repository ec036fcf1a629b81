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
    qsizetype marks = thousands ? digits.size() : std::max<qsizetype>(1, (size - 2) / 2);
    for (qsizetype at = digits.size() - 3; at > 0 && marks > 0; at -= thousands ? 3 : 2, --marks) digits.insert(at, ',');
}
}

QString FormatAmount(const QString& format, Money amount)
{
    static const QRegularExpression parts(R"(^((?:"[^"]*"|[^#0,."])*)([#0,]*)(?:\.([#0]*))?(.*)$)");
    const qint64 units = std::abs(amount.Units());
    const qsizetype size = QString::number(units / 10'000).size();
    const bool usual = format.isEmpty() || (size > 13 && format.contains(','));
    const auto picture = parts.match(usual ? QString("#,0.00") : format.section(';', 0, 0));
    const QString whole = picture.captured(2), decimals = picture.captured(3);
    const int places = std::min(4, int(decimals.size()));

    // Half a unit of the last place is rounded up, away from 0.
    qint64 step = 1;
    for (int i = places; i < 4; ++i) step *= 10;
    const qint64 rounded = (units + step / 2) / step * step;
    QString digits = QString::number(rounded / 10'000), rest = QString::number(rounded % 10'000).rightJustified(4, '0').left(places);

    if (whole.contains(','))
        Group(digits, size);
    else if (digits == "0" && !whole.contains('0'))
        digits.clear();
    else
        digits = digits.rightJustified(whole.count('0'), '0');
    while (rest.endsWith('0') && decimals[rest.size() - 1] == '#') rest.chop(1);

    QString before = picture.captured(1), after = picture.captured(4);
    return (amount < 0 && rounded ? "-" : "") + before.remove('"') + digits + (rest.isEmpty() ? "" : "." + rest) + after.remove('"');
}

QString FormatDate(QDate date) { return date.toString(DisplayDateFormat); }
QString ShortMonthName(int month) { return Tr(QLocale::c().monthName(month, QLocale::ShortFormat)); }
QString FormatDateInWords(QDate date) { return date.isValid() ? ShortMonthName(date.month()) + date.toString(" dd, yyyy") : QString(); }
QString FormatDateAfterYears(int years, QDate date) { return years ? FormatDate(date.addYears(years)) : "---"; }

std::optional<Money> ParseAmount(const QString& text)
{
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
        hour = hour % 12 + (half == "PM" ? 12 : 0);
    }
    return typed.hasMatch() ? QTime(hour, minute) : QTime();
}
