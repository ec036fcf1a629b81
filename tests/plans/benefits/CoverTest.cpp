/*
 * Checks how much accident cover a plan can still offer a holder, how much of it goes with a given
 * sum, and which sums count for medical tests. Policies entered with AddPolicy, and the pairs of
 * plan and sum passed in the call, use up the ceiling of the plan under test. With takes the
 * traits of Traditional, lets a lambda change them and builds a TDMPlan from the result, so an
 * expectation can show one rule by itself.
 */
#include "plans/PlanTest.h"
#include "plans/PutRight.h"

namespace plans {
namespace {

class CoverTest : public PlanTest {
protected:
    static TDMPlan With(int plan, const std::function<void(PlanTraits&)>& change)
    {
        PlanTraits traits = Traditional(plan);
        change(traits);
        return TDMPlan(traits);
    }
};

TEST_F(CoverTest, AccidentCoverStillAllowed)
{
    AddPolicy(14, "I", 20'00'000);
    AddPolicy(14, "L", 9'00'000);
    AddPolicy(14, "S", 9'00'000);
    AddPolicy(150, "R", 1'00'000);
    AddPolicy(111, "I", 2'00'000);
    db->Run("update InsurancePlan set InBuiltAccident = 1 where PlanInternalNo = 88");
    ForgetTariff();
    TPolicyDetail policy = Policy(30, 20, 3'00'000);
    policy.HolderInternalNo = 1;
    const TDMPlan usual(Traditional(14));
    EXPECT_EQ(usual.GetMaxAccidentSA(policy), 27'00'000);
    // Only the 10 lakh of plan 2 come off the 27, because plan 88 has InBuiltAccident set.
    EXPECT_EQ(usual.GetMaxAccidentSA(policy, {{2, 10'00'000}, {88, 5'00'000}}), 17'00'000);
    EXPECT_EQ(usual.GetMaxAccidentSA(policy, {{2, 90'00'000}}), 0);
    EXPECT_EQ(TDMPlan(Traditional(88)).GetMaxAccidentSA(policy), 0);
    EXPECT_EQ(MakePlan(150)->GetMaxAccidentSA(policy), 2'00'000);    // 5 lakh over plans 150 and 111
    EXPECT_EQ(MakePlan(150)->GetMaxAccidentSA(Policy(30, 20, 3'00'000)), 0);
    // 1,00,00,000 less 23,00,000 and 20,000 leaves 76,80,000, which goes down to a full step of
    // 50,000.
    EXPECT_EQ(With(846, [](PlanTraits& t) { t.accident = {.ceiling = 1'00'00'000, .step = 50'000}; }).GetMaxAccidentSA(policy, {{14, 20'000}}),
              76'50'000);
    EXPECT_EQ(With(111, [](PlanTraits& t) { t.accident.countsOthers = false; }).GetMaxAccidentSA(policy), 50'00'000);
    EXPECT_EQ(With(128, [](PlanTraits& t) { t.accident.equalsSum = true; }).GetMaxAccidentSA(policy), 3'00'000);
    EXPECT_EQ(With(48, [](PlanTraits& t) { t.accident.modes = Regular; }).GetMaxAccidentSA(Policy(30, 20, 3'00'000, "P")), 0);

    // Without a holder only the birth date counts.
    const TDMPlan until60 = With(801, [](PlanTraits& t) { t.accident.topAge = 60; });
    const struct {
        int age;
        Money usual, until60;
    } cases[] = {{17, 0, 0}, {18, 50'00'000, 50'00'000}, {60, 50'00'000, 50'00'000}, {61, 50'00'000, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(usual.GetMaxAccidentSA(Policy(c.age, 20, 3'00'000)), c.usual) << c.age;
        EXPECT_EQ(until60.GetMaxAccidentSA(Policy(c.age, 20, 3'00'000)), c.until60) << c.age;
    }
    policy.HolderInternalNo = 0;
    policy.HolderBirthDate = {};
    EXPECT_EQ(usual.GetMaxAccidentSA(policy), 0);
}

// Some plans sell it in steps of their own. An older policy has a sum between those of today, and all of that is covered.
TEST_F(CoverTest, AccidentCoverThatComesWithTheSum)
{
    // The third row is far below its limit and still drops from 2,75,000 to 2,70,000, so the steps
    // apply to the sum as well as to the limit.
    for (const auto& [plan, sum, most, cover] : {std::tuple(14, 52'000, 50'00'000, 52'000),
                                                 {14, 2'00'000, 1'23'456, 1'20'000},
                                                 {846, 2'75'000, 1'00'00'000, 2'70'000},
                                                 {846, 3'00'000, 1'00'00'000, 3'00'000}})
        EXPECT_EQ(AccidentCoverOfSum({.PlanInternalNo = plan, .SumAssured = sum}, most), cover) << plan << ' ' << sum;
}

TEST_F(CoverTest, SumsThatMedicalTestsCount)
{
    TPolicyDetail policy = Policy(30, 20, 1'00'000);
    policy.PremiumPayingTerm = 5;
    policy.Premium = 20'000;
    policy.Riders = {{.RiderInternalNo = 1, .RiderSumAssured = 50'000}, {.RiderInternalNo = 3, .RiderSumAssured = 70'000}};
    const TDMPlan usual(Traditional(14));
    // Rider 1 adds its 50,000 and rider 3 nothing. The other 80,000 stand for the sum of 1,00,000,
    // which plan 14 counts in full only from a paying term of 6, as the last expectation shows.
    EXPECT_EQ(usual.GetBenefitSATotal(policy), 1'30'000);
    EXPECT_EQ(MakePlan(846)->GetBenefitSATotal(policy), 1'50'000);
    EXPECT_EQ(With(88, [](PlanTraits& t) { t.benefitSum.percent = 200; }).GetBenefitSA(policy), 2'00'000);
    EXPECT_EQ(With(187, [](PlanTraits& t) { t.benefitSum.of = BenefitSum::SumLessPremium; }).GetBenefitSA(policy), 80'000);
    EXPECT_EQ(With(199, [](PlanTraits& t) { t.benefitSum = {BenefitSum::Premium, 125}; }).GetBenefitSA(policy), 25'000);
    policy.PremiumPayingTerm = 6;
    EXPECT_EQ(usual.GetBenefitSATotal(policy), 1'50'000);
}

}
}
