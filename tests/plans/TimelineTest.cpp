/*
 * Checks the dates and counts of years that Timeline works out from a policy, its first unpaid
 * premium and the day asked for.
 */
#include "plans/Timeline.h"
#include "plans/PlanTest.h"

namespace plans {
namespace {

// A policy of 1 June 2000 over 20 years, yearly, ten of them with premiums.
Timeline At(QDate asOn, QDate fup, bool forFullTerm = true)
{
    TPolicyDetail policy;
    policy.DOC = {2000, 6, 1};
    policy.Term = 20;
    policy.PremiumPayingTerm = 10;
    policy.Mode = "Y";
    policy.AsOnDate = asOn;
    policy.FUP = fup;
    PlanTraits traits = Traditional(14);
    traits.forFullTerm = forFullTerm;
    return {policy, traits};
}

TEST(TimelineTest, CountsTheRunningYearOnDeath)
{
    // Two years are complete and the third is running, which counts in full on death: 2 + 1 = 3.
    EXPECT_EQ(At({2003, 5, 31}, {2003, 6, 1}).deathYears, 3);
    EXPECT_EQ(At({2003, 6, 1}, {2003, 6, 1}).deathYears, 3);    // premiums still due: the anniversary begins no year
    EXPECT_EQ(At({2003, 6, 2}, {2004, 6, 1}).deathYears, 4);
    EXPECT_EQ(At({2012, 6, 1}, {2010, 6, 1}).deathYears, 13);    // all paid: it does
    // Without forFullTerm the count stops at the ten premium years, though twelve have passed.
    EXPECT_EQ(At({2012, 6, 1}, {2010, 6, 1}, false).deathYears, 10);
}

TEST(TimelineTest, KnowsHowFarPremiumsWent)
{
    const Timeline lapsed = At({2006, 1, 15}, {2002, 6, 1});
    EXPECT_EQ(lapsed.status, "L");
    EXPECT_TRUE(lapsed.owesMore);
    EXPECT_EQ(lapsed.yearsPaid, 2);
    EXPECT_EQ(lapsed.bonusYears, 2);
    EXPECT_EQ(lapsed.years, 5);
    // Five full years and the seven months from June to January: 60 + 7. The fourteen days left
    // over don't count.
    EXPECT_EQ(lapsed.months, 67);
    EXPECT_EQ(lapsed.factorDate, QDate(2002, 6, 1));

    const Timeline paid = At({2015, 6, 1}, {2010, 6, 1});
    EXPECT_EQ(paid.status, "F");
    EXPECT_EQ(paid.paidTo, QDate(2010, 6, 1));
    // With all ten premiums paid, bonus runs for the whole term of 20.
    EXPECT_EQ(paid.bonusYears, 20);
    EXPECT_EQ(paid.yearsPaidFor, 15);
    EXPECT_EQ(paid.factorDate, QDate(2015, 6, 1));
    EXPECT_EQ(paid.maturity, QDate(2020, 6, 1));
}

}
}
