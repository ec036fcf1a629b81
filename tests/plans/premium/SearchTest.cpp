#include "plans/PlanTest.h"

namespace plans {
namespace {

class SearchTest : public PlanTest {
protected:
    // 5 % of the sum assured a year.
    static TDMPlan With(const std::function<void(PlanTraits&)>& change)
    {
        PlanTraits traits = Traditional(14);
        traits.fixedRate = 50;
        traits.modeRebate = traits.sumRebate = {};
        change(traits);
        return TDMPlan(traits);
    }
    static BenefitArgs AtTheEnd(int term = 20)
    {
        BenefitArgs args{Policy(30, term, 0)};
        args.AsOnDate = args.FUP = args.DOC.addYears(term);
        return args;
    }
};

TEST_F(SearchTest, SumForAPremium)
{
    const TDMPlan plan = With([](PlanTraits&) {}), limited = With([](PlanTraits&t) { t.mostSum = {{{}, {1'50'000}}}; });
    const struct {
        const TDMPlan& plan;
        Money premium;
        bool withAccident;
        Money sum, costs;
    } cases[] = {{plan, 10'000, false, 2'00'000, 10'000}, {plan, 10'001, false, 2'05'000, 10'250},   {plan, 10'000, true, 2'00'000, 10'200},
                 {plan, 1'000, false, 50'000, 2'500},     {limited, 10'000, false, 1'50'000, 7'500}, {plan, 0, false, 0, 0}};
    for (const auto& c : cases) {
        const Found found = c.plan.CalcSAFromPremium(Policy(30, 20, 0), c.premium, c.withAccident);
        EXPECT_EQ(found.value, c.sum) << c.premium;
        EXPECT_EQ(found.achieved, c.costs) << c.premium;
    }
    const Found none = TDMPlan(Traditional(14)).CalcSAFromPremium(Policy(99, 20, 0), 10'000, false);    // no rate for that age
    EXPECT_EQ(none.value, 0);
}

// The ratio of sum and premium is rounded, so the next sum can seem to be one that was too small already.
TEST_F(SearchTest, EveryPremiumHasItsFirstSum)
{
    const TDMPlan plan = With([](PlanTraits& t) { t.fixedRate = 447.5; });
    for (int premium = 3'00'000; premium <= 50'00'000; premium += 10'000) {
        const Found found = plan.CalcSAFromPremium(Policy(30, 20, 0), premium, false);
        EXPECT_GE(found.achieved, premium);
        EXPECT_LT(plan.CalcPremiumWithWorking(Policy(30, 20, found.value - 5'000)), premium) << found.value;
    }
}

// These plans are sold in steps of 5,000 or up to 5,00,000, though their rows don't say so.
TEST_F(SearchTest, SumsAreThoseThatThePlanSells)
{
    for (const int no : {807, 166, 1311}) {
        PlanTraits traits = FindPlan(no)->traits;
        traits.fixedRate = 49.1;
        const TDMPlan plan(traits);
        TPolicyDetail policy = Policy(30, 20, 0, "Y", {2012, 6, 1});
        const Found found = plan.CalcSAFromPremium(policy, 1'61'554, false);
        policy.SumAssured = found.value;
        EXPECT_TRUE(found.achieved >= 1'61'554 || found.value == 5'00'000) << no;
        EXPECT_EQ(plan.CheckSumAssured(policy), 0) << no << ": " << found.value;
    }
}

TEST_F(SearchTest, SumForATarget)
{
    AddRates(14, {.ages = {30}, .terms = {20}});
    const auto plan = MakePlan(14);    // gives 1,85,600 for each lakh after 20 years
    for (const auto& [target, sum] : {std::pair(3'71'200, 2'00'000), {3'71'201, 2'05'000}, {10, 50'000}}) {
        const Found found = plan->CalcSAForTargetAmount(AtTheEnd(), target);
        EXPECT_EQ(found.value, sum) << target;
        EXPECT_EQ(found.achieved, Money(sum) * 1.856) << target;
    }
    // This plan has paid half of the sum before.
    AddRates(124, {.ages = {30}, .terms = {15}});
    const Found large = MakePlan(124)->CalcSAForTargetAmount(AtTheEnd(15), 99'99'999);
    EXPECT_EQ(large.value, 2'00'00'000);
    EXPECT_EQ(large.achieved, 1'00'00'000);
    // Nothing is paid on another day, so no sum is enough.
    BenefitArgs early = AtTheEnd();
    early.AsOnDate = early.AsOnDate.addDays(-1);
    EXPECT_EQ(plan->CalcSAForTargetAmount(early, 1'00'000).value, 0);
    // A premium of at least 1,200 a year.
    const TDMPlan cheap = With([](PlanTraits& t) {
        t.fixedRate = 10;
        t.maturity.parts = 0;
    });
    EXPECT_EQ(cheap.CalcSAForTargetAmount(AtTheEnd(), 50'000).value, 1'20'000);
}

TEST_F(SearchTest, WithdrawalsReduceThePremium)
{
    BenefitArgs args = AtTheEnd();
    args.SumAssured = args.AccidentAmount = 2'00'000;
    args.Withdrawals = {{args.AsOnDate, 60'000}, {args.AsOnDate, 0}};
    const TDMPlan plan = With([](PlanTraits& t) {
        t.switches.FWithdrawalsReduceSA = true;
        t.maturity.parts = 0;
    });
    EXPECT_EQ(plan.CalcPremiumAfterWithdrawals(args), 7'140);    // 1,40,000 at 50 and 1 per thousand
    EXPECT_EQ(With([](PlanTraits&) {}).CalcPremiumAfterWithdrawals(args), 0);
}

}
}
