#pragma once
#include "platform/data/Money.h"
#include <QDate>
#include <optional>

// Amounts and dates as people read and type them.

// Formats are pictures: "#,0.00" gives 2,50,000.00 and "#,0" 2,50,000; without "," nothing is grouped: "0.00" gives 250000.00. An
// empty one is "#,0.00". What lies from the first ";" on has no effect.
QString FormatAmount(const QString& format, Money amount);
// 10/06/2024; nothing for no date.
QString FormatDate(QDate date);
// "Jan" to "Dec" in the user's language.
QString ShortMonthName(int month);
// Jun 10, 2024, with the month in the user's language.
QString FormatDateInWords(QDate date);
// The date so many years later; "---" for 0 years.
QString FormatDateAfterYears(int years, QDate date);

// 250000 and 2,50,000.50; none when the text is no amount.
std::optional<Money> ParseAmount(const QString& text);
// 10/6/24, 10.6.2024, 10-6-24 and 100624; an invalid date when the text is none. Two-digit years are 1950 to 2049.
QDate ParseDate(const QString& text);
// 9, 9:30, 9.30, 0930 and 4:30 pm; an invalid time when the text is none.
QTime ParseTime(const QString& text);
