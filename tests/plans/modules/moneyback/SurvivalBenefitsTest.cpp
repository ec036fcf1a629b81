/*
 * Checks what a family of plans, picked by number through MakePlan, pays and charges: death
 * claims, payouts, paid-up and surrender values, accident rates and rider rules. The fixture
 * builds arguments for a policy on the sum of 1,00,000, a test bends the fields it needs, and the
 * plan's answer is compared with a fixed amount or message number. Tests that need other tariff
 * data write it to the database before they make the plan that is to use it. Cases mostly sit in
 * pairs on either side of a limit, so a shifted boundary shows up as one failing row.
 */
#include "core/Amounts.h"
#include "plans/PlanTest.h"
#include "plans/benefits/CoverInAll.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

class SurvivalBenefits : public PlanTest {
protected:
    // Runs before each test, as the framework builds a new fixture for each, so no stored bonus
    // row can add to the expected amounts.
    SurvivalBenefits() { db->Run("delete from Bonus"); }

    // A policy of 1 June 2005 for 1,00,000; paid and gone in months.
    static BenefitArgs At(int term, int paid, int gone)
    {
        BenefitArgs args{Policy(30, term, 1'00'000)};
        // Premiums are paid up to FUP and the question is asked as on AsOnDate. At(15, 60, 120)
        // has paid until 1 June 2010 and asks on 1 June 2015, so paid below gone means that
        // premiums have stopped.
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        return args;
    }
};

TEST_F(SurvivalBenefits, DeathClaims)
{
    // Plan 106 at month 59 gives 1,00,000 and the accident cover of 50,000; at month 60 the claim
    // is 50,000 higher. The rider is on life 2 while the holder is life 1, yet plan 103 adds its
    // 30,000 at month 119 and drops it at month 120, when its ten years are over. At month 180 a
    // term of 15 years has ended and nothing is due.
    const struct {
        int plan, term, gone;
        Money claim;    // with accident cover of 50,000 and a rider of 30,000 for 10 years on another life
    } cases[] = {{106, 15, 59, 1'50'000},  {106, 15, 60, 2'00'000},  {106, 15, 120, 2'50'000}, {107, 20, 195, 3'00'000},
                 {107, 25, 240, 1'50'000}, {108, 25, 299, 3'50'000}, {103, 20, 119, 1'80'000}, {103, 20, 120, 1'50'000},
                 {168, 15, 179, 1'50'000}, {168, 15, 180, 0},        {152, 20, 120, 1'50'000}};
    for (const auto& c : cases) {
        BenefitArgs args = At(c.term, 12 * c.term, c.gone);
        args.HolderInternalNo = 1;
        args.AccidentAmount = 50'000;
        args.Riders = {{.HolderInternalNo = 2, .RiderInternalNo = 1, .RiderTerm = 10, .RiderSumAssured = 30'000}};
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.claim) << c.plan << ' ' << c.gone;
    }
    BenefitArgs args = At(15, 120, 130);    // paid for ten years only: no accident cover afterwards
    args.PremiumPayingTerm = 10;
    args.AccidentAmount = 50'000;
    EXPECT_EQ(MakePlan(106)->CalcDeathClaimValue(args), 2'00'000);

    db->Run("update InsurancePlan set AccidentDeathBenefit = 2");
    // Plans were already made above from the old row, so the tariff is dropped after the update.
    // With the 2 in place, plans 106 and 108 give 1,00,000 and twice 50,000, while 103 still adds
    // the 50,000 once.
    ForgetTariff();
    args.AsOnDate = args.DOC.addYears(2);
    for (const auto& [plan, claim] : {std::pair(106, 2'00'000), {108, 2'00'000}, {103, 1'50'000}})
        EXPECT_EQ(MakePlan(plan)->CalcDeathClaimValue(args), claim) << plan;
}

// Their notes promise that: three payouts of a fifth or a quarter, and the rest at the end, follow the sum.
TEST_F(SurvivalBenefits, TheCoverHoldsWhatIsPaidAfterADeath)
{
    // With 168, a death at month 60 leaves the sum and all 1,00,000 of payouts; at month 170 only
    // the last 40,000 is still to follow, hence 1,40,000. For 103 the rest is a quarter, hence
    // 1,25,000. When only 60 of 180 months are paid, a third of the sum is left and no payouts
    // follow, which is why the result is rounded.
    for (const auto& [plan, paid, gone, cover] : {std::tuple(168, 180, 60, 2'00'000),
                                                  {168, 180, 144, 1'80'000},
                                                  {168, 180, 170, 1'40'000},
                                                  {168, 60, 120, 33'333},
                                                  {103, 180, 60, 2'00'000},
                                                  {103, 180, 170, 1'25'000}})
        EXPECT_EQ(RoundAmount(CalcCoverInAll(*FindPlan(plan), At(15, paid, gone))), cover) << plan << ' ' << gone;
}

TEST_F(SurvivalBenefits, Plan152PaysEveryFifthYearOfAnyTerm)
{
    // A payout is a tenth of the sum. Twenty years give three, at 5, 10 and 15, as the final year
    // is not one of them; 45 years out of 70 give nine.
    for (const auto& [term, years, paid] : {std::tuple(20, 4, 0), {20, 20, 30'000}, {70, 45, 90'000}})
        EXPECT_EQ(MakePlan(152)->CalcSurvivalBenefit(At(term, 12 * years, 12 * years)), paid) << term << ' ' << years;
}

TEST_F(SurvivalBenefits, AccidentRates)
{
    // A rate of 0 means that no accident cover is offered for that age, term or paying term.
    const struct {
        int plan, age, term, ppt;
        Money rate;
    } cases[] = {{152, 14, 20, 1, 0},     {152, 15, 20, 1, 16.3}, {152, 60, 20, 5, 1.75}, {152, 40, 20, 12, 0},
                 {152, 66, 20, 20, 0},    {168, 30, 23, 1, 14.4}, {168, 30, 4, 1, 0},     {168, 30, 26, 1, 0},
                 {168, 30, 13, 10, 1.35}, {168, 30, 13, 11, 0},   {168, 30, 25, 25, 1}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.age, c.term, 1'00'000);
        policy.PremiumPayingTerm = c.ppt;
        EXPECT_EQ(MakePlan(c.plan)->GetDABRate(policy, c.age), c.rate) << c.plan << ' ' << c.age << ' ' << c.term << ' ' << c.ppt;
    }
    TPolicyDetail policy = Policy(30, 20, 1'00'000, "H");
    policy.PremiumPayingTerm = 5;
    // Both ends of each age band are asked, so a band that starts a year early or late fails.
    for (const auto& [from, to, rate] : {std::tuple(15, 24, 3.65), {25, 34, 3.5}, {35, 44, 3.15}, {45, 54, 2.65}, {55, 59, 1.85}, {60, 60, 1.75}})
        for (const int age : {from, to}) EXPECT_EQ(MakePlan(152)->GetDABRate(policy, age), rate) << age;
    policy.AccidentAmount = 1'00'000;
    // At age 30 the rate is 3.5 per thousand a year: 350 on 1,00,000, so 175 for a half-yearly
    // instalment, and 5,000 less 175 is 4,825.
    EXPECT_EQ(MakePlan(152)->CalcPremiumWithoutDAB(policy, 5'000), 4'825);
}

TEST_F(SurvivalBenefits, RiderTerms)
{
    // A paying term of 16 is refused with 82 for a rider of 20 years but not for one of 19, which
    // gets 84 for its term alone. One rider can collect several messages, even the same one twice.
    const struct {
        int plan, rider, age;
        const char* mode;
        int term, ppt;        // of the rider
        Messages messages;    // of a policy for 20 years, paid for 17
    } cases[] = {{168, 1, 30, "Y", 20, 17, {}},       {168, 1, 30, "Y", 20, 16, {82}},  {168, 1, 30, "Y", 19, 16, {84}},
                 {168, 1, 30, "Y", 26, 26, {82, 84}}, {168, 1, 50, "P", 20, 17, {}},    {168, 1, 50, "P", 30, 17, {84}},
                 {168, 1, 30, "P", 30, 17, {49}},     {168, 3, 30, "P", 26, 17, {82}},  {168, 3, 30, "Y", 20, 17, {}},
                 {192, 3, 45, "Y", 15, 15, {}},       {192, 3, 45, "Y", 16, 16, {173}}, {192, 7, 30, "Y", 20, 17, {}},
                 {192, 7, 30, "Y", 19, 16, {84, 84}}, {192, 7, 17, "Y", 20, 17, {76}}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.age, 20, 2'00'000, c.mode);
        policy.PremiumPayingTerm = 17;
        const TRider rider{.RiderInternalNo = c.rider,
                           .RiderTerm = c.term,
                           .RiderPremiumPayingTerm = c.ppt,
                           .RiderSumAssured = c.rider == 7 ? 0 : 1'00'000,
                           .HolderBirthDate = policy.HolderBirthDate};
        EXPECT_EQ(MakePlan(c.plan)->ValidateRider(policy, rider), c.messages) << c.plan << ", rider " << c.rider << ' ' << c.term << ' ' << c.ppt;
    }
    TPolicyDetail policy = Policy(45, 20, 2'00'000);
    policy.PremiumPayingTerm = 12;
    const TRider illness{.RiderInternalNo = 3, .HolderBirthDate = policy.HolderBirthDate};
    // The default stays within what the rows above accept at age 45, where 15 years pass and 16
    // give 173, though the policy runs for 20. The paying term follows the policy's 12.
    EXPECT_EQ(MakePlan(192)->GetRiderDefaultTerm(policy, illness), 15);
    EXPECT_EQ(MakePlan(192)->GetRiderDefaultPPT(policy, illness), 12);
}

TEST_F(SurvivalBenefits, Plan160HasItsOwnDisabilityRider)
{
    AddRows("RiderPremium", {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tApplicableFrom\tApplicableTo",
                             "160\t5\t30\t11\t11\t3\t1900-01-01\t9999-12-31"});
    const auto plan = MakePlan(160);
    TPolicyDetail policy = Policy(30, 15, 1'50'000);
    TRider rider{.RiderInternalNo = 5, .RiderTerm = 11, .RiderPremiumPayingTerm = 11, .HolderBirthDate = policy.HolderBirthDate};
    EXPECT_EQ(plan->GetRiderMaxSA(policy, rider), 1'50'000);
    // The rider's sum has to equal the basic sum or 2,00,000, whichever is lower. A mismatch gives
    // 89 where the basic sum decides and 90 where the ceiling does.
    for (const auto& [basic, sum, message] :
         {std::tuple(1'50'000, 1'50'000, 0), {1'50'000, 1'45'000, 89}, {3'00'000, 2'00'000, 0}, {3'00'000, 1'50'000, 90}, {3'00'000, 3'00'000, 90}}) {
        policy.SumAssured = basic;
        rider.RiderSumAssured = sum;
        EXPECT_EQ(plan->CheckRiderSA(policy, rider), message) << basic << ' ' << sum;
    }
    // The policy still has the 3,00,000 of the last case, so the maximum below is the ceiling. The
    // premium is 3 per thousand of 2,00,000.
    rider.RiderSumAssured = 2'00'000;
    EXPECT_EQ(plan->CalcRiderPremium(policy, rider), 600);
    EXPECT_EQ(plan->GetRiderMaxSA(policy, rider), 2'00'000);
}

TEST_F(SurvivalBenefits, Plan160AddsForFiveYears)
{
    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 160");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t15\t4.5\t20", "1A\t15\t8\t30"});
    const auto plan = MakePlan(160);
    const ClockAt clock{QDate(2045, 1, 1)};
    // Four and a half years at 5,000 make the addition of 22,500, and 54 of 180 months paid make
    // the 30,000 of paid-up sum.
    BenefitArgs args = At(15, 54, 54);    // 50 ‰ a year
    args.BonusRate = 40;
    args.Mode = "H";
    args.Premium = 5'000;
    EXPECT_EQ(plan->CalcGuaranteedAddition(args, args.FUP), 22'500);
    EXPECT_EQ(plan->CalcInterimBonus(args), 0);    // The last six months are among them.
    EXPECT_EQ(plan->CalcPaidUpValue(args), 30'000 + 22'500);
    BenefitArgs forLoan = args;
    forLoan.NoInterimBonus = true;
    EXPECT_EQ(plan->CalcPaidUpValue(forLoan), 30'000 + 22'500);
    Working working;
    // Nine instalments of 5,000 less the first year's 10,000 leave 35,000, of which 30 % is
    // 10,500; 20 % of the addition is 4,500.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(args, working), 15'000);
    EXPECT_EQ(working.Lines(), (QStringList{"Annual Premium :10000.00", "No. Of Premium Paid :9", "Total Premium : (5000.00*9) - 10000.00",
                                            "Guranteed Value :35000.00* 0.3", "Surr. Factor :20.00", "Cash Value of G.A + Bonus : 22500.00*20.00/100",
                                            "GSV =10500.00 + 4500.00", QString(42, '_')}));
    args.FUP = args.AsOnDate = args.DOC.addYears(8);
    // The addition stops after five years, at 25,000. Bonus starts only then: 40 per thousand for
    // years six to eight is 12,000, and at exactly five years it is still 0.
    EXPECT_EQ(plan->CalcGuaranteedAddition(args, args.FUP), 25'000);
    EXPECT_EQ(plan->CalcVestedBonus(args), 12'000);    // three years
    args.FUP = args.AsOnDate = args.DOC.addYears(5);
    EXPECT_EQ(plan->CalcVestedBonus(args), 0);
    args.FUP = args.AsOnDate = args.DOC.addMonths(30);
    // The assignment empties the working first, so the check below proves that a policy with no
    // surrender value writes no lines.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(args, working = Working()), 0);
    EXPECT_TRUE(working.Lines().isEmpty());
}

// A payout that a paid-up policy misses costs it nothing. One that it got in the three years after its last premium does.
TEST_F(SurvivalBenefits, Plan192PaidUp)
{
    // The values fit payouts of 20,000 at years 5 and 10. Ten of 20 years paid give 50,000 less
    // 40,000, and year 15 changes nothing as it is missed. Four years give 20,000 less the payout
    // of year 5, so 0; three give 15,000 less 20,000, which stops at 0 instead of going negative.
    const struct {
        int paid, gone;
        Money value;
    } cases[] = {{120, 130, 10'000}, {120, 190, 10'000}, {60, 100, 5'000}, {48, 90, 0}, {36, 80, 0}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(192)->CalcPaidUpValue(At(20, c.paid, c.gone)), c.value) << c.paid << ' ' << c.gone;
}

}
}
