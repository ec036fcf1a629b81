/*
 * Holds the arithmetic of money to worked results: rounding to whole rupees, instalment factors,
 * compound growth and the rate of return. The functions are called directly with plain values, so
 * the tests share no state and need no order.
 */
#include "core/Amounts.h"
#include <gtest/gtest.h>

TEST(Amounts, WholeRupees)
{
    // A half goes to the even rupee, so 10.5 falls to 10 and 11.5 rises to 12. Anything above the
    // half, like 10.5001, goes up.
    EXPECT_EQ(RoundAmount(10.5), Money(10));
    EXPECT_EQ(RoundAmount(11.5), Money(12));
    EXPECT_EQ(RoundAmount(10.5001), Money(11));
    EXPECT_EQ(RoundAmount(-10.6), Money(-11));
    EXPECT_EQ(RoundAmountHalfDown(10.5), Money(10));
    EXPECT_EQ(RoundAmountHalfDown(10.51), Money(11));
}

TEST(Amounts, SumPaidOutInInstalments)
{
    EXPECT_EQ(GetInstalmentFactor(5, "H", "A"), Money(113.61));
    EXPECT_EQ(GetInstalmentFactor(10, "Y", "A"), Money(128.18));
    EXPECT_EQ(GetLumpSumForInstalments(5, "Y", "A", 22'396), Money(100'000));
    // A term, mode or option outside the table gives zero and no error.
    for (const Money none : {GetInstalmentFactor(1, "Y", "A"), GetInstalmentFactor(11, "Y", "A"), GetInstalmentFactor(5, "Q", "A"),
                             GetInstalmentFactor(5, "Y", "B"), GetLumpSumForInstalments(5, "Y", "B", 100)})
        EXPECT_EQ(none, Money(0));
}

TEST(Amounts, GrowByTheYearAndThenAtSimpleInterest)
{
    const auto grown = [](QDate to, Money rate) { return CompoundAmount({2020, 1, 10}, to, 1'000, rate); };
    // One full year makes 1,100, then six months of 110 a year add 55.
    EXPECT_EQ(grown({2021, 7, 10}, 10), Money(1'155));
    EXPECT_EQ(grown({2022, 1, 9}, 10), Money(1'201));       // 1100 and 11 months of 110: 100.83
    EXPECT_EQ(grown({2022, 1, 10}, 7.25), Money(1'150));    // 72.5 to the even 72, then 77.72
    // Neither an unfinished first month nor a date before the start earns or costs anything.
    EXPECT_EQ(grown({2020, 2, 9}, 10), Money(1'000));
    EXPECT_EQ(grown({2019, 2, 9}, 10), Money(1'000));
}

TEST(Amounts, ReturnRate)
{
    EXPECT_EQ(CalcReturnRate({{1'000, 1}}, 1'100), Money(10));
    EXPECT_EQ(CalcReturnRate({{1'000, 1}}, 1'090), Money(9));
    EXPECT_EQ(CalcReturnRate({{1'000, 1}}, 1'012.3), Money(1.23));
    EXPECT_EQ(CalcReturnRate({{1'000, 1}}, 905), Money(-9.5));
    // 1,210 and 1,100 make 2,310 at exactly 10 %, so one paisa more already takes the next
    // hundredth.
    EXPECT_EQ(CalcReturnRate({{1'000, 2}, {1'000, 1}}, 2'310.01), Money(10.01));
    // 150 % is held to 100, which is also the answer when nothing was paid in.
    EXPECT_EQ(CalcReturnRate({{1'000, 1}}, 2'500), Money(100));
    EXPECT_EQ(CalcReturnRate({{0, 5}, {0, 4}}, 100), Money(100));
    EXPECT_EQ(CalcReturnRate({{1'000, 1}}, -5), Money(-100));
}
