/*
 * Turns the letter of a payment mode into instalments, months and due dates. The table of modes
 * feeds nearly everything through Find, and the date functions step by GetModeMonths, which is 0
 * for an unknown letter; whoever divides by it or loops on it must rule out 0 first. Most due
 * dates are counted from the start date in one go, so that a day cut by a short month comes back;
 * GetDueInstalmentCount steps from due to due instead.
 */
#include "core/Modes.h"
#include "platform/data/Database.h"
#include "platform/data/Dates.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Tr.h"
#include <algorithm>

namespace {
struct Mode {
    char16_t letter;
    int aYear;    // instalments
    const char *name, *ecsName;
};
// clang-format off
constexpr Mode modes[] = {
    {'Y',  1, "IDS_3",  "IDS_14"},
    {'H',  2, "IDS_1",  "IDS_15"},
    {'Q',  4, "IDS_0",  "IDS_16"},
    {'M', 12, "IDS_2",  "IDS_2"},
    {'S', 12, "IDS_4",  "IDS_4"},
    {'E', 12, "IDS_12", "IDS_12"},
    {'P',  1, "IDS_5",  "IDS_5"},
};
// clang-format on

const Mode& Find(QAnyStringView mode, Qt::CaseSensitivity sensitivity = Qt::CaseSensitive)
{
    // Stands for an unknown or empty mode: no instalments and empty names, so callers get a 0 to
    // test and never a null.
    static constexpr Mode none{u'\0', 0, "", ""};
    for (const Mode& m : modes)
        if (mode.size() == 1 && m.letter == (sensitivity ? mode.front() : mode.front().toUpper())) return m;
    return none;
}
}

int GetModeMonths(QAnyStringView mode)
{
    const Mode& m = Find(mode, Qt::CaseInsensitive);
    // A single premium has 1 instalment in the table, which would make 12 months; it steps by one
    // month instead.
    return m.letter == 'P' ? 1 : m.aYear ? 12 / m.aYear : 0;
}

bool IsYearlyOrHalfYearly(QAnyStringView mode) { return mode == u"Y" || mode == u"H"; }
Money GetAnnualisedAmount(QAnyStringView mode, Money amount) { return amount * Find(mode).aYear; }
int GetInstalmentsInYears(QAnyStringView mode, int years) { return mode == u"P" ? 1 : years * Find(mode).aYear; }

QString GetModeName(QAnyStringView mode, bool ecs) { return Tr(ecs ? Find(mode).ecsName : Find(mode).name); }

QDate AddOneInstalment(QAnyStringView mode, QDate date) { return date.addMonths(GetModeMonths(mode)); }
QDate SubtractOneInstalment(QAnyStringView mode, QDate date) { return date.addMonths(-GetModeMonths(mode)); }

// Quarterly for 10 years from 1 January 2000: the term ends on 1 January 2010, and the last
// premium falls due on 1 October 2009.
QDate GetFinalDueDate(QAnyStringView mode, int years, QDate date) { return mode == u"P" ? date : SubtractOneInstalment(mode, date.addYears(years)); }

QDate GetLastPremiumDate(int years, QAnyStringView mode, QDate startDate)
{
    const int aYear = Find(mode).aYear;
    // Taken from the table and not from GetModeMonths, so a single premium goes back a whole year
    // here.
    const QDate last = startDate.addMonths(12 * years - (aYear ? 12 / aYear : 0));
    // From 31 August 2011, half-yearly for 10 years, the last due is cut to 28 February 2021; the
    // 2 days lacking to 30 make it 2 March.
    return startDate.day() > 28 && last.daysInMonth() < 30 ? last.addDays(30 - last.daysInMonth()) : last;
}

int GetMonthsToFirstDue(QAnyStringView mode, QDate startDate, QDate dueDate)
{
    const int step = GetModeMonths(mode);
    if (!step || dueDate <= startDate) return 0;
    // A due date some days off its month's usual day, such as one that was cut by a February, stands for that day.
    const int months = 12 * (dueDate.year() - startDate.year()) + dueDate.month() - startDate.month() + (dueDate.day() - startDate.day()) / 16;
    // Quarterly from 1 January 2020 with a due on 1 March 2021: 14 months, of which 2 are left
    // over.
    return months % step;
}

bool IsAfterLastPremium(int years, QAnyStringView mode, QDate startDate, QDate date)
{
    // 15 days for each month of the mode are half an instalment: 45 days before the end of the
    // term for a quarterly one.
    return date > startDate.addYears(years).addDays(-15 * GetModeMonths(mode));
}

QDate GetNextDueDate(QAnyStringView mode, QDate startDate, QDate date)
{
    const int months = GetModeMonths(mode);
    if (!months || !startDate.isValid()) return startDate;
    // The division only gives a starting point, and the loop moves on until the due is past the
    // date. At least 1 keeps the start itself from being returned.
    int instalments = std::max(1, WholeMonths(startDate, date) / months);
    while (startDate.addMonths(instalments * months) <= date) ++instalments;
    return startDate.addMonths(instalments * months);
}

int PolicyYearOf(QDate commencement, QDate due) { return MonthsBetween(commencement, due) / 12 + 1; }

QDate GetNearestDueDate(QAnyStringView mode, QDate startDate, QDate date)
{
    const int step = GetModeMonths(mode);
    if (!step || !startDate.isValid() || !date.isValid()) return date;
    // Begins one instalment early and compares three dues in a row, since the nearest may lie on
    // either side. Of two equally near the earlier stays.
    const int before = MonthsBetween(startDate, date) / step - 1;
    QDate nearest = startDate.addMonths(before * step);
    for (int i = 1; i <= 2; ++i)
        if (const QDate due = startDate.addMonths((before + i) * step); std::abs(due.daysTo(date)) < std::abs(nearest.daysTo(date))) nearest = due;
    return nearest;
}

bool IsPremiumDueDate(QAnyStringView mode, int years, QDate startDate, QDate date)
{
    if (!startDate.isValid() || !GetModeMonths(mode)) return false;
    if (date == startDate) return true;
    // Asked from the day before, the next due date is this very day if a premium falls due on it.
    return mode != u"P" && date <= startDate.addYears(years) && date == GetNextDueDate(mode, startDate, date.addDays(-1));
}

int GetNoofPremiumPaid(QAnyStringView mode, QDate fromDate, QDate toDate)
{
    if (mode.isEmpty()) return 0;
    if (mode == u"P") return 1;
    const int months = GetModeMonths(mode);
    if (!months) throw DatabaseError("Invalid Mode " + mode.toString() + " Passed in function GetNoofPremiumPaid");
    int paid = 0;
    // An invalid date sorts before valid ones, so without isValid the loop would never end. The
    // due on toDate itself isn't counted.
    for (QDate due = fromDate; due.isValid() && due < toDate; due = fromDate.addMonths(months * paid)) ++paid;
    return paid;
}

// As premiums fall due: a day that a short month has cut doesn't spring back.
int GetDueInstalmentCount(QAnyStringView mode, QDate fromDate, QDate toDate)
{
    if (!GetModeMonths(mode) || mode == u"P" || !fromDate.isValid()) return 0;
    int count = 0;
    // Monthly from 31 January to 29 March of a common year this counts 3, as the third due is 28
    // March; GetNoofPremiumPaid counts 2, as its third is 31 March.
    for (QDate due = fromDate; due <= toDate; due = AddOneInstalment(mode, due)) ++count;
    return count;
}

QDate RoundToReminderDay(QDate date)
{
    // The 29th to the 31st land between the 1st and the 7th, so they are reminded on the 7th.
    if (date.day() > 28) date = date.addDays(7);    // into the next month's first week
    return {date.year(), date.month(), date.day() <= 7 ? 7 : date.day() <= 15 ? 15 : 28};
}

int GetMonthsElapsedRounded(QDate fromDate, QDate toDate) { return GetMonthsBetween(true, fromDate, toDate); }
int GetMonthsElapsedLessOne(QDate fromDate, QDate toDate) { return std::max(0, GetMonthsElapsedRounded(fromDate, toDate) - 1); }

int GetMonthsElapsedSeasonal(QDate fromDate, QDate toDate)
{
    const int month = fromDate.month();
    const bool seasonal = month == 4 || month == 5 || month == 7 || month == 8;
    return std::max(0, GetMonthsElapsedRounded(fromDate, toDate) - (seasonal ? 3 : 1));
}
