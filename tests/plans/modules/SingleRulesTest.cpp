/*
 * Checks rules peculiar to single plans against amounts worked out by hand. After() builds a
 * policy and its dates, a test adjusts the amounts or tariff rows that its rule depends on, and
 * the plan from FindPlan does the sum. Changed rows have to be in place before the plan is asked.
 * Where two results of nothing could agree by accident, a check for more than zero goes first.
 */
#include "fixtures/EveryPlan.h"
#include "plans/PlanTest.h"
#include "platform/data/Dates.h"

// Rules that only one or two plans have.
namespace plans {
namespace {

class SingleRules : public PlanTest {
protected:
    // A policy of 1,00,000 so many years after its commencement, with premiums paid for `paid` years.
    static BenefitArgs After(int years, int paid, int age, int term, QDate doc = {2005, 6, 1})
    {
        BenefitArgs args{Policy(age, term, 1'00'000, "Y", doc)};
        // Equal years and paid mean that no premium is owed on AsOnDate; a smaller paid leaves a
        // gap. After(7, 5, ...) asks two years after FUP.
        args.AsOnDate = doc.addYears(years);
        args.FUP = doc.addYears(paid);
        return args;
    }
};

TEST_F(SingleRules, APremiumAboveTheLimitOf822BuysItsLargestSum)
{
    AddRows("BasicPremium", {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tFromSumAssured\tToSumAssured\tAmount",
                             "822\t30\t20\t20\t0\t1900-01-01\t0\t999999999\t3.17"});
    // At 3.17 per thousand, 10,000 would buy over 31 lakhs. The sum stops at 24,00,000, and
    // achieved is the premium for that: 2,400 × 3.17 = 7,608.
    const Found found = FindPlan(822)->CalcSAFromPremium(Policy(30, 20, 0, "Y", {2015, 6, 1}), 10'000, false);
    EXPECT_EQ(found.value, Money(24'00'000));
    EXPECT_EQ(found.achieved, Money(7'608));
}

TEST_F(SingleRules, Plan1221ReturnsEveryInstalmentThatFellDue)
{
    BenefitArgs args = After(4, 4, 30, 20);
    args.Premium = 1'000;
    args.AsOnDate = args.AsOnDate.addDays(10);    // The fifth is unpaid, but in its grace.
    // Five premiums fell due, though four were paid. Each earns 80 for a full year: the first 4 ×
    // 80 = 320, the fifth nothing yet.
    EXPECT_EQ(FindPlan(1221)->CalcDeathClaimValue(args), Money(5'000 + 320 + 240 + 160 + 80));
}

TEST_F(SingleRules, Plan1222AddsLoyaltyOnDeathAfterVesting)
{
    db->Run("update InsurancePlan set LoyaltyAdditionType = 'L' where PlanInternalNo = 1222");
    ForgetTariff();
    BenefitArgs args = After(22, 20, 30, 20);
    args.NCO = 1'00'000;
    args.AnnuityOptionInternalNo = 24;
    args.LoyaltyBasis = "S";
    args.LoyaltyRate = 100;
    args.HasLoyaltyAddition = false;
    // The claims differ in HasLoyaltyAddition alone, so the rest cancels out and 100 per thousand
    // of NCO remain.
    const Money without = FindPlan(1222)->CalcDeathClaimValue(args);
    args.HasLoyaltyAddition = true;
    EXPECT_EQ(FindPlan(1222)->CalcDeathClaimValue(args) - without, Money(10'000));
}

TEST_F(SingleRules, LoyaltyOf807And813)
{
    db->Run("update InsurancePlan set LoyaltyAdditionType = 'L' where PlanInternalNo in (807, 813)");
    AddRows("BasicPremium", {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tFromSumAssured\tToSumAssured\tAmount",
                             "813\t30\t10\t1\t0\t1900-01-01\t0\t999999999\t500"});
    BenefitArgs args = After(10, 10, 30, 10, {2013, 6, 1});
    args.HasLoyaltyAddition = true;
    args.Years = 10;
    args.LoyaltyRate = 100;
    args.LoyaltyBasis = "M";
    args.SumAssured = 10'10'000;    // A maturity sum of 2,02,000, or 2,00,000 in its steps.
    // 100 per thousand of 2,02,000; the stepped sum would give 20,000. Plan 807 takes the rate on
    // the sum assured instead.
    EXPECT_EQ(FindPlan(813)->CalcLoyaltyAddition(args), Money(20'200));
    args.IllustrationBasis = Assumptions::At4Percent;
    EXPECT_EQ(FindPlan(807)->CalcLoyaltyAddition(args), Money(1'01'000));
}

TEST_F(SingleRules, Plan152PaysWithoutATerm)
{
    BenefitArgs args = After(10, 10, 30, 0);
    args.PremiumPayingTerm = 20;
    // The tenth year pays 10,000, while CalcSurvivalBenefit also counts an earlier payout.
    EXPECT_EQ(FindPlan(152)->CalcMaturityValue(args), Money(10'000));
    EXPECT_EQ(FindPlan(152)->CalcSurvivalBenefit(args), Money(20'000));
    EXPECT_EQ(FindPlan(165)->CalcSAOfMaturitySA(args, 50'000), Money());
}

TEST_F(SingleRules, Plan128KeepsThePaiseOfItsBrokenMonths)
{
    db->Run("update InsurancePlan set WithProfit = 0, GuranteedAddition = 0 where PlanInternalNo = 128");
    ForgetTariff();
    BenefitArgs args = After(4, 4, 30, 20);
    args.Mode = "M";
    // Now 49 of 240 months are paid and none is owed. The two parts, 20,416.67 and 516.67, both
    // have fractions, so rounding either to whole rupees would miss the tolerance.
    args.FUP = args.AsOnDate = args.FUP.addMonths(1);
    EXPECT_NEAR(FindPlan(128)->CalcPaidUpValue(args).ToDouble(), 1e5 * 49 / 240 + 100 * 62.0 / 12, 0.001);
}

TEST_F(SingleRules, ALapsedChildsPolicyEarnsNoMoreBonus)
{
    for (const int plan : {832, 834}) {
        const auto claim = [&](int years, Money bonus) {
            BenefitArgs args = After(years, 5, 2, 23, {2015, 6, 1});
            args.BonusRate = bonus;
            return FindPlan(plan)->CalcDeathClaimValue(args);
        };
        // Premiums stop after five years, so both dates lie in the lapse.
        EXPECT_GT(claim(7, 40), 0);
        EXPECT_EQ(claim(12, 40), claim(7, 40)) << plan;
    }
}

TEST_F(SingleRules, AnAnnuityListCountsEachInstalmentOnce)
{
    sample::LoadTariffOfEveryPlan(*db);
    const TDMPlan& plan = *FindPlan(189);
    BenefitArgs args = sample::ProposalsFor(plan, {2015, 6, 1}, 60, sample::TermsFor(plan, {2015, 6, 1}, 60).front()).front();
    args.AnnuityMode = "Y";
    args.NCO = args.Premium = 5'00'000;
    for (const auto& [option, instalments] : {std::pair(150, 3), {151, 5}}) {    // For life, and sure for five years.
        args.AnnuityOptionInternalNo = option;
        // Three yearly instalments have fallen due by now, but option 151 lists its five
        // guaranteed ones.
        args.AsOnDate = args.DOC.addMonths(42);
        const std::vector<Money> list = plan.FillPayoutSchedule(args);
        ASSERT_GT(plan.CalcAnnuityWithWorking(args), 0);
        EXPECT_EQ(std::accumulate(list.begin(), list.end(), Money()), plan.CalcAnnuityWithWorking(args) * instalments) << option;
    }
}

TEST_F(SingleRules, TheStarterTariffLeavesNoGaps)
{
    for (const int term : {14, 16, 18, 20})
        EXPECT_EQ(db->Int("select count(*) from SurrenderGsvBonus where PlanInternalNo = 847 and Term = :term", {{"term", term}}), term);
    // A plan that names no factor table takes the usual one as soon as that is loaded.
    const BenefitArgs args = After(10, 10, 30, 20, {1975, 6, 1});
    // The row fits the policy above, ten years into a term of 20.
    Put(*db, "Surrender", {{"FactorTable", "1"}, {"PolicyTerm", 20}, {"Duration", 10}, {"SurrenderFactor", 48}});
    ForgetTariff();
    EXPECT_EQ(FindPlan(14)->GetSpecialSurrenderFactor(args, args.AsOnDate), Money(48));
}

}
}
