/*
 * Holds the calendar of premiums to fixed dates: what a mode letter means in months and
 * instalments, when dues fall, how many have fallen, and how dates are rounded for reminders and
 * backdating. The functions are called with plain values and keep nothing between tests. Most
 * cases start at the end of a month, where the functions differ in how they treat a day that a
 * shorter month lacks. They also differ on unknown modes, so one can't simply replace another.
 */
#include "core/Modes.h"
#include "support/Refusal.h"
#include <gtest/gtest.h>

namespace {
// Day and month may have one digit or two. Text that doesn't fit gives an invalid date.
QDate D(const char* text) { return QDate::fromString(text, "d.M.yyyy"); }
}

TEST(Modes, MonthsAndInstalmentsOfEachMode)
{
    struct Case {
        const char* mode;
        int months, aYear, inTenYears;
    };
    // A single premium, P, has one month but one instalment in all, however many years are asked
    // for. Lower-case y still has its 12 months, yet no yearly amount and no instalments.
    const Case cases[] = {{"Y", 12, 1, 10}, {"H", 6, 2, 20}, {"Q", 3, 4, 40}, {"M", 1, 12, 120}, {"S", 1, 12, 120}, {"E", 1, 12, 120},
                          {"P", 1, 1, 1},   {"X", 0, 0, 0},  {"", 0, 0, 0},   {"y", 12, 0, 0},   {"YY", 0, 0, 0}};
    for (const Case& c : cases) {
        EXPECT_EQ(GetModeMonths(c.mode), c.months) << c.mode;
        EXPECT_EQ(GetAnnualisedAmount(c.mode, 100.5), Money(100.5) * c.aYear) << c.mode;
        EXPECT_EQ(GetInstalmentsInYears(c.mode, 10), c.inTenYears) << c.mode;
    }
}

TEST(Modes, SayWhatIsCollectedElectronically)
{
    struct Case {
        const char *mode, *name, *ecsName;
    };
    // The flag marks yearly, half-yearly and quarterly modes only; the others keep the same name
    // either way.
    const Case cases[] = {
        {"Y", "Yly", "Yly(E)"}, {"H", "Hly", "Hly(E)"},    {"Q", "Qly", "Qly(E)"}, {"M", "Mly", "Mly"},
        {"S", "SSS", "SSS"},    {"E", "ECS(M)", "ECS(M)"}, {"P", "One", "One"},    {"y", "", ""},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(GetModeName(c.mode), c.name);
        EXPECT_EQ(GetModeName(c.mode, true), c.ecsName);
    }
}

TEST(Modes, NextDueDate)
{
    struct Case {
        const char *mode, *start, *date, *next;
    };
    // The next due is later than the date given, so 15 April leads to 15 July. A date before the
    // start gives the first due after the start, not the start itself. Dues are counted from the
    // start, so one cut to 28 February is followed by 31 August again. A mode without months
    // returns the start.
    const Case cases[] = {
        {"Y", "31.3.2010", "1.4.2015", "31.3.2016"},  {"M", "31.1.2021", "10.2.2021", "28.2.2021"}, {"Q", "15.1.2021", "15.4.2021", "15.7.2021"},
        {"M", "15.1.2021", "1.1.2020", "15.2.2021"},  {"Y", "31.3.2010", "30.3.2015", "31.3.2015"},    // the last days of a month don't skip a due
        {"H", "31.8.2020", "28.2.2021", "31.8.2021"}, {"", "31.8.2020", "28.2.2021", "31.8.2020"},  {"X", "31.8.2020", "28.2.2021", "31.8.2020"},
    };
    for (const Case& c : cases) EXPECT_EQ(GetNextDueDate(c.mode, D(c.start), D(c.date)), D(c.next)) << c.mode << " after " << c.date;
}

// Whoever began on the 31st pays on the 28th once February is over.
TEST(Modes, ThePolicyYearOfADueGoesByTheMonth)
{
    const QDate begun(2025, 12, 31);
    EXPECT_EQ(PolicyYearOf(begun, begun), 1);
    EXPECT_EQ(PolicyYearOf(begun, {2026, 11, 28}), 1);
    // By full dates this would still be the first year, three days short of the anniversary.
    EXPECT_EQ(PolicyYearOf(begun, {2026, 12, 28}), 2);
}

TEST(Modes, LastDueDate)
{
    // Twenty years end on 28 March 2020, and the last quarterly due is three months before that.
    EXPECT_EQ(GetFinalDueDate("Q", 20, D("28.3.2000")), D("28.12.2019"));
    EXPECT_EQ(GetFinalDueDate("P", 20, D("28.3.2000")), D("28.3.2000"));
    // Here a day that February lacks runs over into March and isn't cut to the 28th: 2 March, or 1
    // March in a leap year.
    EXPECT_EQ(GetLastPremiumDate(1, "M", D("31.3.2000")), D("2.3.2001"));
    EXPECT_EQ(GetLastPremiumDate(1, "M", D("28.3.2000")), D("28.2.2001"));
    EXPECT_EQ(GetLastPremiumDate(10, "H", D("31.8.2000")), D("2.3.2010"));
    EXPECT_EQ(GetLastPremiumDate(4, "H", D("31.8.2000")), D("1.3.2004"));    // a leap year
    EXPECT_EQ(GetLastPremiumDate(1, "P", D("5.3.2000")), D("5.3.2000"));
}

TEST(Modes, PremiumDueDate)
{
    EXPECT_TRUE(IsPremiumDueDate("Q", 1, D("31.1.2021"), D("31.1.2021")));
    EXPECT_TRUE(IsPremiumDueDate("Q", 1, D("31.1.2021"), D("30.4.2021")));
    // The anniversary that ends the one-year term still counts as a due date; the quarter after it
    // doesn't.
    EXPECT_TRUE(IsPremiumDueDate("Q", 1, D("31.1.2021"), D("31.1.2022")));
    EXPECT_FALSE(IsPremiumDueDate("Q", 1, D("31.1.2021"), D("30.4.2022")));
    EXPECT_FALSE(IsPremiumDueDate("Q", 1, D("31.1.2021"), D("28.2.2021")));
    EXPECT_FALSE(IsPremiumDueDate("Q", 1, D("31.1.2021"), D("31.10.2020")));
    EXPECT_FALSE(IsPremiumDueDate("X", 1, D("31.1.2021"), D("31.1.2021")));
}

TEST(Modes, CountsOfInstalments)
{
    // The last day itself isn't counted: the due of 1 July is missing on that day and there on the
    // next.
    EXPECT_EQ(GetNoofPremiumPaid("Q", D("1.1.2021"), D("1.7.2021")), 2);
    EXPECT_EQ(GetNoofPremiumPaid("Q", D("1.1.2021"), D("2.7.2021")), 3);
    EXPECT_EQ(GetNoofPremiumPaid("M", D("31.1.2021"), D("29.3.2021")), 2);    // The third falls due on 31 March.
    EXPECT_EQ(GetNoofPremiumPaid("M", D("31.1.2021"), D("31.1.2026")), 60);
    // A single premium counts as paid even if the end lies before the start.
    EXPECT_EQ(GetNoofPremiumPaid("P", D("1.1.2021"), D("1.1.2001")), 1);
    EXPECT_EQ(GetNoofPremiumPaid("", D("1.1.2021"), D("1.1.2031")), 0);
    EXPECT_EQ(GetNoofPremiumPaid("Y", QDate(), D("1.1.2031")), 0);
    // An empty mode or date gives 0, but an unknown letter is refused with an exception that names
    // it.
    EXPECT_EQ(RefusalOf([] { GetNoofPremiumPaid("X", D("1.1.2021"), D("1.1.2031")); }), "Invalid Mode X Passed in function GetNoofPremiumPaid");

    EXPECT_EQ(GetDueInstalmentCount("H", D("15.1.2021"), D("14.7.2021")), 1);
    // This count includes the last day, unlike GetNoofPremiumPaid, and an unknown mode gives 0
    // without an exception.
    EXPECT_EQ(GetDueInstalmentCount("H", D("15.1.2021"), D("15.7.2021")), 2);
    EXPECT_EQ(GetDueInstalmentCount("H", D("15.1.2021"), D("14.1.2021")), 0);
    EXPECT_EQ(GetDueInstalmentCount("X", D("15.1.2021"), D("15.1.2022")), 0);
    // After a February the dues stay on the 28th.
    for (const auto& [mode, from, to, count] : {std::tuple{"M", "31.1.2027", "27.3.2027", 2},
                                                {"M", "31.1.2027", "28.3.2027", 3},
                                                {"Q", "30.11.2026", "27.5.2027", 2},
                                                {"Q", "30.11.2026", "28.5.2027", 3}})
        EXPECT_EQ(GetDueInstalmentCount(mode, D(from), D(to)), count) << from << to;
}

TEST(Modes, ReminderDay)
{
    // Reminder days are the 7th, 15th and 28th. A date moves forward to the next of them, and past
    // the 28th into the following month, across the year if need be.
    EXPECT_EQ(RoundToReminderDay(D("7.5.2021")), D("7.5.2021"));
    EXPECT_EQ(RoundToReminderDay(D("8.5.2021")), D("15.5.2021"));
    EXPECT_EQ(RoundToReminderDay(D("16.5.2021")), D("28.5.2021"));
    EXPECT_EQ(RoundToReminderDay(D("29.2.2020")), D("7.3.2020"));
    EXPECT_EQ(RoundToReminderDay(D("30.12.2021")), D("7.1.2022"));
}

TEST(Modes, MonthsOfBackdating)
{
    // Two and a half months: rounded up they make 3, and one less is 2.
    EXPECT_EQ(GetMonthsElapsedRounded(D("1.6.2021"), D("16.8.2021")), 3);
    EXPECT_EQ(GetMonthsElapsedLessOne(D("1.6.2021"), D("16.8.2021")), 2);
    EXPECT_EQ(GetMonthsElapsedSeasonal(D("1.6.2021"), D("16.8.2021")), 2);
    // Four and a half months from May give no more than two and a half from June, so this count
    // doesn't go by length alone.
    EXPECT_EQ(GetMonthsElapsedSeasonal(D("1.5.2021"), D("16.9.2021")), 2);
    EXPECT_EQ(GetMonthsElapsedSeasonal(D("1.5.2021"), D("1.6.2021")), 0);
}
