/*
 * Checks the three milestone years that divide the time covered by a set of policies.
 */
#include "core/Milestones.h"
#include <gtest/gtest.h>

TEST(Milestones, QuartersOfTheTimeCovered)
{
    const auto years = [](const std::vector<PolicySpan>& policies) { return GetMilestoneYears(policies, {1990, 6, 1}).toStdString(); };
    // From the earliest start, 2020, to the latest end, 2041, are 21 years.
    EXPECT_EQ(years({{{2025, 1, 1}, 16}, {{2020, 1, 1}, 10}}), "6,11,16");
    EXPECT_EQ(years({{{2020, 7, 1}, 0}}), "18,35,52");    // from 30 to 100
    EXPECT_EQ(years({{{2020, 1, 1}, 3}}), "1,2,3");
    EXPECT_EQ(years({}), "1,2,3");
}
