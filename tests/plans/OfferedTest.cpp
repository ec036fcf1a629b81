/*
 * Pins down which plans are exceptions, and that no others are. The first test compares the
 * conditions by which lists leave plans out; the second asks PlansWhere for the plans whose traits
 * meet a test and expects exactly those named. A plan that gains or loses such a trait therefore
 * fails here until its number is added or removed.
 */
#include "plans/Plan.h"
#include <gtest/gtest.h>

namespace plans {

TEST(Offered, PlansThatListsLeaveOut)
{
    // Compared as text, so the order of the numbers and the blanks after the commas count.
    const std::pair<PlanLists, const char*> cases[] = {{YieldTable, "8, 43, 58, 114, 136, 147, 148, 164, 169, 177, 183"},
                                                       {PlanMixes, "8, 43, 58, 114, 136, 164, 177"},
                                                       {MixRiskCover, "43, 58, 114, 136, 147, 148, 169, 177, 183, 901"},
                                                       {PlanSearch, "95, 140, 152, 271, 272"},
                                                       {ReadyReckoners, "27, 95, 113, 114, 135, 271, 272"},
                                                       {SummarisedReckoners, "113, 135"}};
    for (const auto& [list, plans] : cases) EXPECT_EQ(PlansOfferedIn(list), QString("PlanInternalNo not in (%1)").arg(plans));
    // Plan 114 is left out of four of the six lists above, and its sister must be left out of the
    // same ones.
    EXPECT_EQ(Sister(FindPlan(114)->traits, 999).leftOutOf, FindPlan(114)->traits.leftOutOf);
}

// What screens do for single plans. A sister that differs from the first plan of its rules says so.
TEST(Offered, SwitchesOfSinglePlans)
{
    // Plans 149 and 178 share an answer for 10 paying years, but only 149 has one for 6.
    const std::pair<std::vector<int>, std::function<bool(const PlanTraits&)>> cases[] = {
        {{135}, [](const PlanTraits& t) { return t.switches.FRatesByTwoAges; }},
        {{149, 178}, [](const PlanTraits& t) { return Answer(t.termIsPpt, {.ppt = 10}) != 0; }},
        {{149}, [](const PlanTraits& t) { return Answer(t.termIsPpt, {.ppt = 6}) != 0; }},
        {{153, 164, 177}, [](const PlanTraits& t) { return t.switches.FShortGraceAtHome; }},
        {{162, 164}, [](const PlanTraits& t) { return t.comparedSum == 5'00'000; }},
        {{165}, [](const PlanTraits& t) { return t.switches.FPremiumIsChosen; }},
        {{178}, [](const PlanTraits& t) { return t.switches.FIncomeAfterMaturity; }},
        {{186}, [](const PlanTraits& t) { return t.comparedSum == 1'00'000; }},
        {{190}, [](const PlanTraits& t) { return t.comparedSum == 25'00'000; }},
        {{199}, [](const PlanTraits& t) { return t.switches.FForPolicyHolders; }},
        {{842}, [](const PlanTraits& t) { return t.payingYears == 10 && t.usualMode == "Y"; }},
        {{905}, [](const PlanTraits& t) { return t.extraTable == ListTraits::IllnessStages; }}};
    for (const auto& [plans, holds] : cases) EXPECT_EQ(PlansWhere(holds), plans);
    EXPECT_EQ(PlansWhere([](const PlanTraits& t) { return t.payingYears || t.usualMode != "M"; }), std::vector<int>{842});
    // The cases above look for single sums; this one also catches a plan with any other sum.
    EXPECT_EQ(PlansWhere([](const PlanTraits& t) { return t.comparedSum != 0; }), (std::vector<int>{162, 164, 186, 190}));
}

}
