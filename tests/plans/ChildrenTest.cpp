/*
 * Checks plan 159, a child's plan that runs until the child is 26, from its premium through
 * payouts, death and surrender to riders on the proposer's life. The fixture holds rates for ages
 * 3 and 5 only, so a test that needs a premium has to use one of these. Aged builds the policy as
 * it stands on a given day, and Set changes the plan's row before a test puts its questions. Most
 * expected figures start from a sum of 2,00,000.
 */
#include "PlanTest.h"

namespace plans {
namespace {

class Children : public PlanTest {
protected:
    Children()
    {
        AddRates(159, {.ages = {3}, .terms = {23}});
        AddRates(159, {.ages = {5}, .terms = {21}});    // 5.2121 ‰: 2,00,000 cost 822 a year
    }
    // For 2,00,000 from 1 June 2005 until the child is 26.
    static BenefitArgs Aged(int age, QDate fup = {}, QDate asOn = {}, const char* mode = "Y")
    {
        BenefitArgs args{Policy(age, 26 - age, 2'00'000, mode)};
        args.FUP = fup;
        args.AsOnDate = asOn;
        return args;
    }
    // The text goes into the statement as it is, so it has to be a valid list of assignments. The
    // plan object exists already, and ForgetTariff is what makes it see the changed row.
    void Set(const char* values)
    {
        db->Run(QString("update InsurancePlan set %1 where PlanInternalNo = 159").arg(values));
        ForgetTariff();
    }
    // Initialised before the constructor's body runs, so the plan is made before its rates are
    // there and has to look them up when it is asked.
    const std::unique_ptr<TDMPlan> plan = MakePlan(159);
};

// For a yearly 2,00,000 the rate is 5.2121 - 0.1042 - 1 = 4.1079 per thousand; times 200 this is
// 821.58, rounded to 822. At 1,75,000 the rebate of 1 for the sum falls away: 5.1079 * 175 =
// 893.88. The yearly amount is divided first and rounded last, as in 842.42 / 4 = 210.605, which
// gives 211.
TEST_F(Children, Plan159Premium)
{
    const struct {
        const char* mode;
        Money sum, premium;
        const char* line;
    } cases[] = {{"Y", 2'00'000, 822, "T P : 5.2121, Mode Rebate : -0.1042, S A Rebate : -1"},
                 {"Y", 1'75'000, 894, "T P : 5.2121, Mode Rebate : -0.1042"},
                 {"H", 2'00'000, 416, "Hly Premium ( 832/2 ) : 416"},
                 {"Q", 2'00'000, 211, "Qly Premium ( 842.42/4 ) : 210.605"},
                 {"M", 2'00'000, 75, "Mly Premium ( 894.54/12 ) : 74.545"},
                 {"S", 2'00'000, 70, "Mly Premium ( 842.42/12 ) : 70.2017"},
                 {"E", 2'00'000, 70, "Mly Premium ( 842.42/12 ) : 70.2017"}};
    for (const auto& c : cases) {
        Working working;
        EXPECT_EQ(plan->CalcPremiumWithWorking(Policy(5, 21, c.sum, c.mode), 0, working), c.premium) << c.mode;
        EXPECT_TRUE(working.Lines().contains(c.line)) << working.Lines().join('\n').toStdString();
    }
}

// 0 stands for an accepted sum. 25,10,000 is above the maximum and no multiple of 25,000 either;
// it gets 114 and not 59, so the step goes before the maximum.
TEST_F(Children, Plan159ChecksItsSum)
{
    for (const auto& [sum, message] : {std::pair(1'10'000, 114), {75'000, 42}, {25'25'000, 59}, {25'10'000, 114}, {1'25'000, 0}, {25'00'000, 0}})
        EXPECT_EQ(plan->CheckSumAssured(Policy(5, 21, sum)), message) << sum;
}

// The wait is 7 years less the age, but at least two: age 4 gives 3, ages 5 and 10 give 2. At 11
// there is none.
TEST_F(Children, Plan159RisksBeginLater)
{
    for (const auto& [age, years] : {std::pair(0, 7), {3, 4}, {4, 3}, {5, 2}, {10, 2}, {11, 0}})
        EXPECT_EQ(plan->GetBonusCalcDate(Aged(age)), QDate(2005 + years, 6, 1)) << age;
    // Maturity falls 13 years after the start, when the child is 18, although the term of 21 runs
    // on to 26.
    EXPECT_EQ(plan->GetMaturityDate(Aged(5)), QDate(2018, 6, 1));
}

// At 18, 20, 22 and 24 the plan pays 20, 20, 30 and 30 % of the sum, and a day before or after the
// first date gives 0. The end brings 75 * 200 = 15,000 for each of 21 years and 10 * 200 = 2,000
// for loyalty, together 3,17,000.
TEST_F(Children, Plan159PaysForStudies)
{
    Set("GuranteedAddition = 75, LoyaltyAdditionType = 'LOY'");
    const QDate end(2026, 6, 1);
    const struct {
        QDate fup, asOn;
        Money value;
    } cases[] = {{end, {2018, 6, 1}, 40'000},       {end, {2018, 5, 31}, 0},     {end, {2018, 6, 2}, 0},      {end, {2019, 6, 1}, 0},
                 {end, {2020, 6, 1}, 40'000},       {end, {2022, 6, 1}, 60'000}, {end, {2024, 6, 1}, 60'000}, {end, end, 3'17'000},
                 {{2015, 6, 1}, {2018, 6, 1}, 0},        // paid up
                 {{2015, 6, 1}, end, 2'45'238.0952}};    // 10 of 21 premiums, ten years of additions
    // Paid up after ten premiums, the policy is worth 2,00,000 * 10 / 21 = 95,238.0952 and ten
    // additions of 15,000, all at the end and nothing at 18.
    for (const auto& c : cases) {
        BenefitArgs args = Aged(5, c.fup, c.asOn);
        args.LoyaltyRate = 10;
        args.LoyaltyBasis = "S";
        EXPECT_EQ(plan->CalcMaturityValue(args), c.value) << c.asOn.toString().toStdString();
    }
    // Adds up the payouts so far, where CalcMaturityValue gives that of one day: 40,000 + 40,000 +
    // 60,000.
    EXPECT_EQ(plan->CalcSurvivalBenefit(Aged(5, end, {2023, 6, 1})), 1'40'000);
}

// Age 5 is covered after two years, age 3 after four. Until then a claim returns the premiums, 2 *
// 822 = 1,644; from the first day of cover it is the sum and three additions of 15,000. If
// premiums stopped after two, nothing is paid eleven months later, and 90 % of the second after
// thirteen, but only while the risk has not begun.
TEST_F(Children, Plan159PaysOnDeath)
{
    Set("GuranteedAddition = 75");
    const struct {
        int age;
        QDate fup, asOn;
        Money claim;
    } cases[] = {{5, {2007, 6, 1}, {2007, 5, 31}, 1'644},      // two premiums
                 {5, {2008, 6, 1}, {2007, 6, 1}, 2'45'000},    // three years of additions
                 {5, {2026, 6, 1}, {2026, 6, 1}, 0},
                 {3, {2007, 6, 1}, {2008, 7, 1}, 391},    // lapsed before the risk began: 90 % of the second premium
                 {3, {2007, 6, 1}, {2008, 5, 1}, 0},
                 {5, {2007, 6, 1}, {2008, 7, 1}, 0},
                 {5, {2015, 6, 1}, {2017, 6, 1}, 2'45'238.0952}};    // paid up
    for (const auto& c : cases)
        EXPECT_EQ(plan->CalcDeathClaimValue(Aged(c.age, c.fup, c.asOn)), c.claim) << c.age << ' ' << c.asOn.toString().toStdString();
}

TEST_F(Children, Plan159Surrenders)
{
    Set("SurrenderTable = '1'");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t21\t10\t30", "1A\t21\t13.5\t60", "1A\t21\t14\t60"});
    const QDate tenYears(2015, 6, 1);
    Working working;
    // 90 % of the second premium and 30 % of eight; 30 % of the paid-up value are more.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(Aged(5, tenYears, tenYears), working), 2'713);
    // The premiums give 0.9 * 822 + 0.3 * 8 * 822 = 2,712.6, the first of the ten counting for
    // nothing. The paid-up 95,238 at 30 % gives 28,571, and the larger of the two is the surrender
    // value.
    EXPECT_EQ(plan->CalcSurrenderValue(Aged(5, tenYears, tenYears), working), 28'571);
    EXPECT_TRUE(working.Lines().isEmpty());
    EXPECT_EQ(plan->CalcLoanAmount(Aged(5, tenYears, tenYears)), 25'750);
    // After the first payout; it has grown by 5 % in 180 days.
    const BenefitArgs later = Aged(5, {2019, 6, 1}, {2018, 11, 28});
    // 0.9 * 822 + 0.3 * 12 * 822 = 3,699 is less than the 42,000 to be taken off, and the result
    // stops at 0.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(later), 0);
    // 14 of 21 premiums make 1,33,333, and 60 % of that is 80,000. The rows for 13.5 and 14 years
    // hold the same factor, so the figure doesn't depend on which one is read.
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(later), 80'000 - 42'000);
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(Aged(5, {2007, 6, 1}, {2007, 5, 31})), 0);
}

TEST_F(Children, Plan159RidersOnTheProposer)
{
    AddRows("RiderPremium", {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tApplicableFrom\tApplicableTo",
                             "159\t1\t35\t13\t13\t2.5\t1900-01-01\t9999-12-31"});
    // The first row names no plan and has rate 9. The waiver below must get the 4 of the plan's
    // own row.
    AddRows("ChildRiderPremium", {"PlanInternalNo\tRiderInternalNo\tDefermentPeriod\tProposerAge\tRate\tApplicableFrom\tApplicableTo",
                                  "\t2\t13\t35\t9\t1900-01-01\t9999-12-31", "159\t2\t13\t35\t4\t1900-01-01\t9999-12-31"});
    TPolicyDetail policy = Aged(5);
    TRider rider{
        .RiderInternalNo = 1, .RiderTerm = 13, .RiderPremiumPayingTerm = 13, .RiderSumAssured = 40'000, .HolderBirthDate = policy.HolderBirthDate};
    Working working;
    EXPECT_EQ(plan->CalcRiderPremium(policy, rider, working), 0);    // no proposer
    EXPECT_TRUE(working.Lines().isEmpty());
    policy.ProposerBirthDate = policy.DOC.addYears(-35);
    EXPECT_EQ(plan->CalcRiderPremium(policy, rider, working), 100);
    EXPECT_EQ(working.Lines(), (QStringList{"Term Rider (13, 13, 40000) : 2.500 * 40000 = 100.00", " Term Rider As per mode : 100.00"}));

    // The limit is 20 % of the policy's sum and at most 1,00,000: for 7,00,000 the share would be
    // 1,40,000, which CheckRiderSA refuses below.
    EXPECT_EQ(plan->GetRiderMaxSA(policy, rider), 40'000);
    EXPECT_EQ(plan->GetRiderDefaultTerm(policy, rider), 13);
    EXPECT_EQ(plan->GetRiderDefaultPPT(policy, rider), 21);
    EXPECT_EQ(plan->ValidateRider(policy, rider), Messages{});
    rider.RiderSumAssured = 39'000;
    rider.RiderTerm = 12;
    EXPECT_EQ(plan->ValidateRider(policy, rider), (Messages{85, 106}));
    policy.SumAssured = 7'00'000;
    EXPECT_EQ(plan->GetRiderMaxSA(policy, rider), 1'00'000);
    rider.RiderSumAssured = 1'40'000;
    EXPECT_EQ(plan->CheckRiderSA(policy, rider), 106);

    const TRider waiver{.RiderInternalNo = 2, .RiderTerm = 13, .RiderPremiumPayingTerm = 13, .RiderSumAssured = 1'000};
    EXPECT_EQ(plan->CalcRiderPremium(policy, waiver), 39.2);    // 4 % less 2 % of it
}

TEST_F(Children, Plan159LatePremiumsAndEarlyStart)
{
    BenefitArgs args = Aged(5, {2010, 6, 1}, {2010, 9, 10});
    args.Premium = 811;
    EXPECT_EQ(plan->CalcRevivalLateFee(args, 1), 19);    // three months
    // Only full months count; the 20 days after the third are dropped.
    EXPECT_EQ(plan->CalcBackdatingMonths({2015, 4, 10}, {2015, 7, 30}), 3);
    EXPECT_EQ(plan->FillPayoutSchedule(args), std::vector<Money>{});
}

}
}
