/*
 * Pins down the date arithmetic with worked examples: adding months and years, counting whole
 * ones, ages, financial years and half-yearly dates. Most of the cases lie on either side of a
 * limit, one day apart, or start on a day that not every month or year has. Dates are written as
 * day.month.year and turned into QDate by D.
 */
#include "platform/data/Dates.h"
#include <gtest/gtest.h>

namespace {
// An empty text gives an invalid date, which the age cases use for an unknown birthday.
QDate D(const char* text) { return QDate::fromString(text, "d.M.yyyy"); }
}

TEST(Dates, AddingKeepsTheDayOrTakesTheMonthsLast)
{
    EXPECT_EQ(D("31.1.2021").addMonths(1), D("28.2.2021"));
    EXPECT_EQ(D("31.1.2020").addMonths(1), D("29.2.2020"));
    EXPECT_EQ(D("31.3.2021").addMonths(1), D("30.4.2021"));
    EXPECT_EQ(D("15.1.2021").addMonths(-1), D("15.12.2020"));
    EXPECT_EQ(D("29.2.2020").addMonths(12), D("28.2.2021"));
    EXPECT_EQ(D("29.2.2020").addYears(1), D("28.2.2021"));
    EXPECT_FALSE(QDate().addYears(1).isValid());
}

TEST(Dates, WholeMonthsAndYears)
{
    // The 31st has no counterpart in February, so the month is complete on its last day, the 28th,
    // and not a day earlier.
    EXPECT_EQ(WholeMonths(D("31.1.2021"), D("28.2.2021")), 1);
    EXPECT_EQ(WholeMonths(D("31.1.2021"), D("27.2.2021")), 0);
    EXPECT_EQ(WholeMonths(D("15.1.2021"), D("15.2.2021")), 1);
    EXPECT_EQ(WholeMonths(D("15.1.2021"), D("14.1.2022")), 11);
    // An end before the start gives -1, and so does a missing date.
    EXPECT_EQ(WholeMonths(D("15.1.2021"), D("14.1.2021")), -1);
    EXPECT_EQ(WholeMonths(QDate(), D("14.1.2021")), -1);
    EXPECT_EQ(WholeYears(D("29.2.2020"), D("28.2.2021")), 1);
    // 2024 has a 29 February, so the fourth year is complete only on that day; in 2021 the 28th
    // was enough.
    EXPECT_EQ(WholeYears(D("29.2.2020"), D("28.2.2024")), 3);
    EXPECT_EQ(WholeYears(D("29.2.2020"), D("1.3.2021")), 1);
    EXPECT_EQ(WholeYears(D("29.2.2020"), QDate()), -1);

    // With true, a rest of 15 days counts as a month: 1 January to 16 February is one month and 15
    // days, hence 2. One day less gives 1, and with false the rest is dropped.
    EXPECT_EQ(GetMonthsBetween(true, D("1.1.2021"), D("16.2.2021")), 2);
    EXPECT_EQ(GetMonthsBetween(true, D("1.1.2021"), D("15.2.2021")), 1);
    EXPECT_EQ(GetMonthsBetween(false, D("1.1.2021"), D("28.2.2021")), 1);
    EXPECT_EQ(GetMonthsBetween(true, D("1.3.2021"), D("1.1.2021")), 0);

    // The steps lie at three and nine months: five years and a day less than three months stay 5,
    // three full months make 5.5, and nine make 6.
    EXPECT_EQ(GetYearsRoundedToHalf(D("10.1.2010"), D("9.4.2015")), Money(5));
    EXPECT_EQ(GetYearsRoundedToHalf(D("10.1.2010"), D("10.4.2015")), Money(5.5));
    EXPECT_EQ(GetYearsRoundedToHalf(D("10.1.2010"), D("9.10.2015")), Money(5.5));
    EXPECT_EQ(GetYearsRoundedToHalf(D("10.1.2010"), D("10.10.2015")), Money(6));
}

TEST(Dates, AgeOnTheLastAndTheNearestBirthday)
{
    struct Case {
        bool nearBirthday;
        const char *born, *on;
        int age;
    };
    // With nearBirthday the age goes up six months after the last birthday: born on 15.3.1980, one
    // is 39 on 14.9.2019 and 40 a day later. Unlike in WholeYears, a birthday on 29 February falls
    // on 1 March in other years, so the change comes on 1 September. A birth that is missing or
    // still to come gives 0.
    const Case cases[] = {
        {false, "15.3.1980", "14.3.2020", 39},
        {false, "15.3.1980", "15.3.2020", 40},
        {true, "15.3.1980", "14.9.2019", 39},
        {true, "15.3.1980", "15.9.2019", 40},
        {true, "15.3.1980", "15.9.2020", 41},
        {true, "15.3.1980", "14.9.2020", 40},
        {false, "29.2.1980", "28.2.2021", 40},
        {false, "29.2.1980", "1.3.2021", 41},
        // the birthday of the year is still to come
        {true, "20.11.1980", "19.5.2020", 39},
        {true, "20.11.1980", "20.5.2020", 40},
        {true, "20.11.1980", "30.4.2020", 39},
        {true, "29.2.1980", "31.8.2021", 41},
        {true, "29.2.1980", "1.9.2021", 42},
        {true, "1.2.2020", "1.1.2020", 0},
        {false, "1.2.2020", "1.1.2010", 0},
        {true, "", "1.1.2010", 0},
    };
    for (const Case& c : cases) EXPECT_EQ(GetAgeOnDate(c.nearBirthday, D(c.born), D(c.on)), c.age) << c.born << " on " << c.on;
}

TEST(Dates, FinancialYear)
{
    EXPECT_EQ(GetFinancialYear(D("31.3.2021")), (Period{D("1.4.2020"), D("31.3.2021")}));
    EXPECT_EQ(GetFinancialYear(D("1.4.2021")), (Period{D("1.4.2021"), D("31.3.2022")}));
}

TEST(Dates, NextHalfYearlyDate)
{
    struct Case {
        const char *anniversary, *date, *next;
    };
    // The candidates are the anniversary and the day six months from it. A date that is the
    // half-yearly day returns itself, but one on the anniversary moves on to the next. For 31.3.
    // the other day is 30.9., so 5.11.2021 leads to 31.3.2022.
    const Case cases[] = {
        {"10.9.2000", "9.3.2021", "10.3.2021"},                                              // before both dates of the year
        {"10.9.2000", "10.3.2021", "10.3.2021"},                                             // the earlier one itself
        {"10.9.2000", "11.3.2021", "10.9.2021"}, {"10.9.2000", "10.9.2021", "10.3.2022"},    // the anniversary itself
        {"10.2.2000", "11.8.2021", "10.2.2022"}, {"29.2.2000", "1.1.2021", "28.2.2021"},  {"31.3.2000", "5.11.2021", "31.3.2022"},
    };
    for (const Case& c : cases) EXPECT_EQ(GetNextHalfYearlyDate(D(c.anniversary), D(c.date)), D(c.next)) << c.anniversary << " " << c.date;
}
