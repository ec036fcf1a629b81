/*
 * Checks plans 114 and 135, whose premiums depend on the ages of two people, against rates that
 * the fixture puts in the tables. A test builds a policy, makes the plan by its number and
 * compares premiums, the lines written to a Working, benefits and lists of terms. Benefits are
 * asked for on an exact day, set through AsOnDate. Rows must be in place before a plan is asked
 * for a rate, since an age or sum without a row gives a premium of 0.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class TwoLives : public PlanTest {
protected:
    TwoLives()
    {
        // Rows share most keys, so a lookup that ignores one gives a wrong amount: 50 and 60
        // differ by child's age, 50 and 80 by age, 70 and 80 by term and paying term.
        AddRows("BasicPremium114",
                {"PlanInternalNo\tTerm\tPremiumPayingTerm\tAge\tChildAgeFrom\tChildAgeTo\tStartDate\tEndDate\tAmount\tClass1",
                 "114\t20\t15\t40\t5\t9\t1990-01-01\t9999-12-31\t50\t1.5", "114\t20\t15\t40\t10\t14\t1990-01-01\t9999-12-31\t60\t1.5",
                 "114\t25\t10\t45\t5\t9\t1990-01-01\t9999-12-31\t70\t1.5", "114\t20\t15\t45\t5\t9\t1990-01-01\t9999-12-31\t80\t1.5"});
        AddRows("BasicPremium135", {"ProposerAge\tChildAge\tSumAssured\tAmount\tStartDate\tEndDate", "35\t4\t25000\t700\t1990-01-01\t9999-12-31",
                                    "35\t4\t50000\t650\t1990-01-01\t9999-12-31"});
    }
};

TEST_F(TwoLives, Plan114Premium)
{
    const auto plan = MakePlan(114);
    TPolicyDetail policy = Policy(40, 20, 1'00'000, "H");
    policy.PremiumPayingTerm = 15;
    policy.ClassType = 2;
    policy.AccidentAmount = 50'000;
    policy.NomineeAge = 7;
    Working working;
    EXPECT_EQ(plan->CalcPremiumWithWorking(policy, 0, working), 2'538);    // half to the even rupee: 2,537.50
    EXPECT_EQ(working.Lines(),
              (QStringList{"Age : 40", "Plan : 114, Term : 20, PPT : 15, S A : 100000, Mode : H", "T P : 50, Mode Rebate : -0.75, S A Rebate : -2",
                           "T P After Rebate : 47.25", "Annual Premium (47.25 * 100000 / 1000) : 4725", "DAB (50000 * 1 / 1000) : 50",
                           "Annual Premium After DAB (4725+50) : 4775", "Class 2 Extra : (3 * 100000 / 1000) = 300",
                           "Annual Premium With Class2 Extra = 5075", "Hly Premium ( 5075/2 ) : 2538.00"}));
    policy.SumAssured = 50'100;
    plan->CalcPremiumWithWorking(policy, 0, working);
    // 3 * 50100 / 1000 is 150.3, so the extra is rounded to a whole rupee.
    EXPECT_TRUE(working.Lines().contains("Class 2 Extra : (3 * 50100 / 1000) = 150"));
    policy.NomineeAge = 12;
    EXPECT_EQ(plan->GetBasicPremiumRate(policy, 40), 60);
    policy.NomineeAge = 7;
    // With a proposer's birth date the rate is that of his age, 45, and not of the 40 passed in.
    policy.ProposerBirthDate = policy.DOC.addYears(-45);
    EXPECT_EQ(plan->GetBasicPremiumRate(policy, 40), 80);
    // No row covers a nominee of 20, so there is no rate and the premium is 0.
    policy.NomineeAge = 20;
    EXPECT_EQ(plan->CalcPremiumWithWorking(policy), 0);
    EXPECT_EQ(plan->GetTermList(45, policy.DOC), (std::vector{20, 25}));
    EXPECT_EQ(plan->GetPPTList(45, 25, policy.DOC), std::vector{10});
}

TEST_F(TwoLives, Plan114Values)
{
    db->Run("update InsurancePlan set GuranteedAddition = 100 where PlanInternalNo = 114");
    // The changed rate of additions has to be seen, so this comes after the update and before the
    // plan is made.
    ForgetTariff();
    const auto plan = MakePlan(114);
    const auto at = [](int years, int days = 0) {
        BenefitArgs args{Policy(50, 20, 1'00'000)};
        args.PremiumPayingTerm = 18;
        // Premiums are paid up to the day asked about, but never beyond the paying term of 18
        // years.
        args.FUP = args.DOC.addYears(std::min(years, 18));
        args.AsOnDate = args.DOC.addYears(years).addDays(days);
        args.AccidentAmount = 50'000;
        args.BonusRate = 45;    // is not the rate of additions
        return args;
    };
    EXPECT_EQ(plan->CalcGuaranteedAddition(at(10), at(10).FUP), 1'00'000);
    // 100 per thousand adds 10,000 a year. He enters at 50, so 15 of the 20 years count: 1,00,000
    // + 1,50,000.
    EXPECT_EQ(plan->CalcMaturityValue(at(20)), 2'50'000);    // additions until he is 65
    // The last 50,000 is the accident cover, which this claim includes until the day before the
    // paying term ends.
    EXPECT_EQ(plan->CalcDeathClaimValueAlt(at(18, -1)), 1'00'000 + 1'50'000 + 50'000);
    EXPECT_EQ(plan->CalcDeathClaimValueAlt(at(18)), 2'50'000);
    EXPECT_EQ(plan->CalcDeathClaimValue(at(18)), 3'00'000);
    EXPECT_EQ(plan->CalcSurrenderValue(at(10)), 0);
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t20\t10\t40"});
    EXPECT_EQ(plan->CalcLoanAmount(at(10)), 0) << "nothing to lend on";
    EXPECT_EQ(plan->CheckSumAssured(Policy(40, 20, 45'000)), 5);
}

TEST_F(TwoLives, Plan135Premium)
{
    const auto plan = MakePlan(135);
    TPolicyDetail policy = Policy(4, 19, 1'00'000, "P");
    policy.PremiumPayingTerm = 1;
    policy.ProposerBirthDate = policy.DOC.addYears(-35);
    Working working;
    EXPECT_EQ(plan->CalcPremiumWithWorking(policy, 0, working), 65'000);
    EXPECT_EQ(working.Lines(),
              (QStringList{"Child Age : 4", "Proposer Age : 35", "Plan : 135, Term : 19, PPT : 1, S A : 100000, Mode : P", "T P : 650",
                           "T P After Rebate : 650", "Annual Premium (650 * 100000 / 1000) : 65000", "Yly Premium : 65000.00"}));
    // SumAssured in a row is where its band begins: 40,000 pays 700 per thousand, 5,00,000 pays
    // 650 less a rebate of 1, and 20,000 lies below the lowest band.
    for (const auto& [sum, premium] : {std::pair(40'000, 28'000), {5'00'000, 3'24'500}, {20'000, 0}}) {
        policy.SumAssured = sum;
        EXPECT_EQ(plan->CalcPremiumWithWorking(policy), premium) << sum;
    }
    EXPECT_EQ(plan->GetTermList(4, policy.DOC), std::vector{19});    // until 23
    EXPECT_EQ(plan->GetPPTList(4, 19, policy.DOC), std::vector{1});
    for (const auto& [sum, message] : {std::pair(24'999, 1), {10'00'001, 39}, {25'000, 0}})
        EXPECT_EQ(plan->CheckSumAssured(Policy(4, 19, sum)), message) << sum;
}

TEST_F(TwoLives, Plan135PaysForSchooling)
{
    // 12,000 a year is due from age 5, 24,000 from 10 and 48,000 from 18, but nothing in the first
    // year after entry. The sum itself comes at 18. At 23 it comes again with 10,000 of loyalty,
    // 100 per thousand.
    const struct {
        int entry, age;
        Money value;
    } cases[] = {{4, 5, 0},       {4, 6, 12'000},    {4, 9, 12'000}, {4, 10, 24'000}, {4, 17, 24'000}, {4, 18, 1'48'000},
                 {4, 22, 48'000}, {4, 23, 1'10'000}, {1, 4, 0},      {1, 5, 12'000},  {12, 13, 0},     {12, 14, 24'000}};
    const auto plan = MakePlan(135);
    for (const auto& c : cases) {
        BenefitArgs args{Policy(c.entry, 23 - c.entry, 1'00'000, "P"), Assumptions{.LoyaltyRate = 100, .LoyaltyBasis = "S"}};
        args.PremiumPayingTerm = 1;
        args.FUP = args.DOC.addYears(1);
        args.AsOnDate = args.DOC.addYears(c.age - c.entry);
        EXPECT_EQ(plan->CalcMaturityValue(args), c.value) << c.entry << ' ' << c.age;
        // Payments fall due on the anniversary alone, so a day later there is none.
        args.AsOnDate = args.AsOnDate.addDays(1);
        EXPECT_EQ(plan->CalcMaturityValue(args), 0);
    }
    BenefitArgs args{Policy(4, 19, 1'00'000, "P")};
    args.PremiumPayingTerm = 1;
    args.AsOnDate = args.DOC.addYears(5);
    args.AccidentAmount = 50'000;
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 1'00'000);
}

}
}
