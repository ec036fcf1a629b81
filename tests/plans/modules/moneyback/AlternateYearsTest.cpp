/*
 * Checks plans 129, 131 and 1311. The first two pay 2 % of the sum in alternate years and the rest
 * at the end, while 1311 goes by the rates and additions of 131 but pays at the end alone. At sets
 * the paid-to date to the as-on date, so a policy is in arrears only where a test moves FUP
 * afterwards.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class AlternateYears : public PlanTest {
protected:
    // A policy of 1 June 2005 for 1,00,000 that is paid to the as-on date.
    static BenefitArgs At(int term, QDate asOn)
    {
        BenefitArgs args{Policy(30, term, 1'00'000)};
        args.FUP = args.AsOnDate = asOn;
        return args;
    }
};

TEST_F(AlternateYears, Payouts)
{
    // A term of 15 pays 2,000 after 3, 5, 7, 9, 11 and 13 years, 12,000 in all. That leaves 88,000
    // for the end, and loyalty of 100 ‰ makes it 98,000. A term of 25 has eleven payouts, hence
    // 78,000 + 10,000.
    const struct {
        int term;
        QDate asOn;
        Money value, of1311;
    } cases[] = {{20, {2008, 6, 1}, 2'000, 0}, {20, {2016, 6, 1}, 2'000, 0},         {20, {2016, 6, 2}, 0, 0}, {20, {2015, 6, 1}, 0, 0},
                 {15, {2018, 6, 1}, 2'000, 0}, {15, {2020, 6, 1}, 98'000, 1'10'000}, {16, {2008, 6, 1}, 0, 0}, {25, {2030, 6, 1}, 88'000, 1'10'000},
                 {20, {2025, 5, 31}, 0, 0},    {20, {2025, 6, 2}, 0, 1'10'000}};
    for (const auto& c : cases) {
        BenefitArgs args = At(c.term, c.asOn);
        args.LoyaltyRate = 100;
        args.LoyaltyBasis = "S";
        for (const auto& [plan, value] : {std::pair(129, c.value), {131, c.value}, {1311, c.of1311}})
            EXPECT_EQ(MakePlan(plan)->CalcMaturityValue(args), value) << plan << ' ' << c.asOn.toString().toStdString();
        // With one year paid the policy has lapsed, and none of these dates brings a payout.
        args.FUP = args.DOC.addYears(1);
        EXPECT_EQ(MakePlan(131)->CalcMaturityValue(args), 0);
    }
}

TEST_F(AlternateYears, PayoutsGrowWithTheInsurer)
{
    // Payouts left with the insurer are worth more with time. In June 2010 the one of 2008 stands
    // at 2,450 and a new 2,000 joins it.
    const auto plan = MakePlan(131);
    const struct {
        int term;
        QDate asOn;
        Money value;
    } cases[] = {{20, {2008, 5, 31}, 0},    {20, {2008, 6, 1}, 2'000},          {20, {2008, 7, 1}, 2'020},
                 {20, {2010, 6, 1}, 4'450}, {20, {2011, 11, 1}, 2'820 + 2'290}, {15, {2020, 6, 1}, 25'600 + 88'000}};
    for (const auto& c : cases) EXPECT_EQ(plan->CalcPlanSpecificValue(At(c.term, c.asOn)), c.value) << c.asOn.toString().toStdString();
}

TEST_F(AlternateYears, PaidUpValues)
{
    // In plan 131, 126 months count as eleven of twenty years: 55,000 less four payouts of 2,000.
    // For a loan they stay ten and a half: 52,500 - 8,000 = 44,500.
    const struct {
        int plan, term, months;
        bool forLoan;
        Money value;
    } cases[] = {{129, 15, 60, false, 23'800},  {129, 20, 96, false, 22'000},  {129, 25, 287, false, 50'400}, {129, 20, 24, false, 0},
                 {129, 15, 180, false, 77'000}, {131, 20, 126, false, 47'000}, {131, 20, 126, true, 44'500},  {1311, 20, 126, false, 55'000}};
    for (const auto& c : cases) {
        BenefitArgs args = At(c.term, QDate(2005, 6, 1).addMonths(c.months));
        args.Mode = "M";
        args.NoInterimBonus = c.forLoan;
        EXPECT_EQ(MakePlan(c.plan)->CalcPaidUpValue(args), c.value) << c.plan << ' ' << c.term;
    }
}

// 70 ‰ a year.
TEST_F(AlternateYears, Additions)
{
    db->Run("update InsurancePlan set GuranteedAddition = 70 where PlanInternalNo in (129, 131)");
    EXPECT_EQ(MakePlan(1311)->CalcMaturityValue(At(15, {2020, 6, 1})), 2'05'000) << "by the row of plan 131";
    BenefitArgs forLoan = At(15, {2010, 12, 1});
    forLoan.Mode = "H";
    forLoan.NoInterimBonus = true;
    EXPECT_EQ(MakePlan(129)->CalcPaidUpValue(forLoan), 23'800 + 38'500);
    // Five and a half of fifteen years, additions of 7,000 for the five whole years, less the
    // payouts of 2008 and 2010.
    EXPECT_EQ(MakePlan(131)->CalcPaidUpValue(forLoan), 36'666.6667 + 35'000 - 4'000);
}

TEST_F(AlternateYears, LimitsCountOtherPolicies)
{
    // Plans 129 and 131 share a limit: 3,00,000 + 4,00,000 + 50,000 is accepted and 10,000 more is
    // refused. The policy of plan 14 stays out of the total.
    const auto plan = MakePlan(131);
    TPolicyDetail policy = Policy(30, 20, 50'000);
    policy.HolderInternalNo = 1;
    AddPolicy(129, "I", 3'00'000, 2'00'000);
    AddPolicy(131, "L", 4'00'000, 2'50'000);
    AddPolicy(14, "I", 9'00'000, 9'00'000);
    EXPECT_EQ(plan->CheckSumAssured(policy), 0);
    policy.SumAssured = 60'000;
    EXPECT_EQ(plan->CheckSumAssured(policy), 38);
    policy.HolderInternalNo = 0;
    policy.SumAssured = 45'000;
    EXPECT_EQ(plan->CheckSumAssured(policy), 5);

    policy.HolderInternalNo = 1;
    for (const int no : {131, 1311}) EXPECT_EQ(MakePlan(no)->GetMaxAccidentSA(policy, {{131, 1'00'000}, {129, 2'00'000}}), 5'00'000) << no;

    // A search reads them once, beforehand.
    policy.Held = HeldPolicies(policy);
    // Held must be filled before the rows go; the refusal below then rests on that copy.
    db->Run("delete from PolicyProposal");
    policy.SumAssured = 60'000;
    EXPECT_EQ(plan->CheckSumAssured(policy), 38);
    EXPECT_EQ(plan->GetMaxAccidentSA(Bare(policy)), 6'00'000);
    policy.HolderBirthDate = policy.DOC.addYears(-17);
    EXPECT_EQ(plan->GetMaxAccidentSA(policy), 10'00'000);
}

TEST_F(AlternateYears, RatesAndRebates)
{
    // Rates are entered for plan 131 alone, and plan 1311 is priced by them too: 29.296 - 1 =
    // 28.296 ‰.
    AddRates(131, {.ages = {30}, .terms = {20}});
    // 30.202 less 3 % and 1 ‰.
    for (const int plan : {131, 1311}) EXPECT_EQ(MakePlan(plan)->CalcPremiumWithWorking(Policy(30, 20, 1'00'000)), 2'830) << plan;
    for (const auto& [plan, sum, rebate] :
         {std::tuple(129, 50'000, -2), {129, 3'00'000, -2}, {129, 3'00'001, 0}, {131, 99'999, 0}, {131, 2'49'999, -1}, {1311, 2'50'000, -2}})
        EXPECT_EQ(MakePlan(plan)->GetSARebate(Policy(30, 20, sum), 50), rebate) << plan << ' ' << sum;
}

}
}
