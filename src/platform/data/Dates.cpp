/*
 * Reckons in calendar months and days instead of dividing elapsed days, so month lengths and leap
 * years don't distort a result. WholeMonths is the basic count, on which whole years, rounded
 * months and half years are built; the age is found separately, from the birthday in the year
 * asked for. Nothing is kept between calls.
 */
#include "platform/data/Dates.h"
#include <algorithm>

namespace {
int MonthOf(QDate date) { return date.year() * 12 + date.month(); }
// Month and day as one number that compares.
int DayInYear(QDate date) { return date.month() * 100 + date.day(); }
}

int WholeMonths(QDate from, QDate to)
{
    // An invalid `to` compares below any valid date, so the second test catches it too.
    if (!from.isValid() || to < from) return -1;
    // The last month is taken off while its day isn't reached: from 31 January to 27 February the
    // limit is min(31, 28), which gives 1 - 1 = 0.
    return MonthOf(to) - MonthOf(from) - (to.day() < std::min(from.day(), to.daysInMonth()));
}

int WholeYears(QDate from, QDate to)
{
    const int months = WholeMonths(from, to);
    return months < 0 ? -1 : months / 12;
}

int CompletedYears(QDate from, QDate to) { return std::max(0, WholeYears(from, to)); }

QDate BirthdayInYear(int year, QDate birthDate)
{
    const QDate day(year, birthDate.month(), birthDate.day());
    return day.isValid() || !birthDate.isValid() ? day : QDate(year, 3, 1);
}

int GetAgeOnDate(bool nearBirthday, QDate birthDate, QDate asOnDate)
{
    if (!birthDate.isValid() || asOnDate < birthDate) return 0;
    if (!nearBirthday) return asOnDate.year() - birthDate.year() - (DayInYear(asOnDate) < DayInYear(birthDate));

    // Half a year is counted in calendar months, then days; exactly half a year is already the next age.
    const QDate birthday = BirthdayInYear(asOnDate.year(), birthDate);
    const int age = asOnDate.year() - birthDate.year();
    const int months = asOnDate.month() - birthday.month();
    const bool reached = asOnDate.day() >= birthday.day();
    // Born on 15 August 1980: 14 February 2020 has months -6 with the day not reached, so 39; a
    // day later it is 40.
    if (birthday > asOnDate) return months < -6 || (months == -6 && !reached) ? age - 1 : age;
    return months > 6 || (months == 6 && reached) ? age + 1 : age;
}

int GetMonthsBetween(bool roundUp, QDate fromDate, QDate toDate)
{
    const int months = WholeMonths(fromDate, toDate);
    if (months < 0) return 0;
    return months + (roundUp && fromDate.addMonths(months).daysTo(toDate) > 14);
}

Money GetYearsRoundedToHalf(QDate fromDate, QDate toDate)
{
    const int months = std::max(0, WholeMonths(fromDate, toDate));
    // The integer division comes before Money and counts halves: 62 months give 65 / 6 = 10, so 5
    // years, and 63 give 11, so 5.5.
    return Money((months + 3) / 6) / 2;
}

Period GetFinancialYear(QDate date)
{
    if (!date.isValid()) return {};
    const int year = date.month() >= 4 ? date.year() : date.year() - 1;
    return {QDate(year, 4, 1), QDate(year + 1, 3, 31)};
}

QDate GetNextHalfYearlyDate(QDate anniversary, QDate date)
{
    if (!anniversary.isValid() || !date.isValid()) return {};
    const QDate thisYear = anniversary.addYears(date.year() - anniversary.year());
    if (thisYear > date) {
        const QDate before = thisYear.addMonths(-6);
        return before >= date ? before : thisYear;
    }
    const QDate after = thisYear.addMonths(6);
    return after > date ? after : thisYear.addMonths(12);
}
