/*
 * Checks plans for children, from premiums and sums assured through payouts, death claims and
 * surrenders to riders, against amounts worked out by hand. Children builds policies of 2,00,000
 * with real dates, ChildrensIncome policies of 1,00,000 with dates counted in months. A test sets
 * up its tariff rows first, then usually runs a table of cases through the plan. The child's age
 * at the start decides when the risk begins, and that date shapes the refunds on death, the
 * additions and the surrender values.
 */
#include "plans/PlanTest.h"
#include "plans/benefits/VestedBonus.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

// Member initializers run before the constructor's body, so plan exists before its rates do. These
// rates, and rows changed later by Set, still have to reach it.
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
        // A child of 5 gets a term of 21 years. Rates exist for ages 3 and 5 alone; tests with
        // other ages set a premium themselves or need none.
        BenefitArgs args{Policy(age, 26 - age, 2'00'000, mode)};
        args.FUP = fup;
        args.AsOnDate = asOn;
        return args;
    }
    void Set(const char* values)
    {
        db->Run(QString("update InsurancePlan set %1 where PlanInternalNo = 159").arg(values));
        ForgetTariff();
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(159);
};

TEST_F(Children, Plan159Premium)
{
    // Rebates come off the rate before the sum is applied. Yearly for 2,00,000: 5.2121 - 0.1042 -
    // 1 = 4.1079, times 200 is 821.58, rounded to 822. A sum of 1,75,000 misses the rebate of 1:
    // 5.1079 × 175 = 893.88.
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
    // Half-yearly payers get 1 % off and mode M costs 5 % more: (5.2121 × 1.05 - 1) × 200 = 894.54
    // a year. S and E are monthly too, but without that addition.
    for (const auto& c : cases) {
        Working working;
        EXPECT_EQ(plan->CalcPremiumWithWorking(Policy(5, 21, c.sum, c.mode), 0, working), c.premium) << c.mode;
        EXPECT_TRUE(working.Lines().contains(c.line)) << working.Lines().join('\n').toStdString();
    }
}

TEST_F(Children, Plan159ChecksItsSum)
{
    // 25,10,000 is both too high and an odd amount. It gets 114 like 1,10,000, and not 59 like
    // 25,25,000, so the check for odd amounts comes first.
    for (const auto& [sum, message] : {std::pair(1'10'000, 114), {75'000, 42}, {25'25'000, 59}, {25'10'000, 114}, {1'25'000, 0}, {25'00'000, 0}})
        EXPECT_EQ(plan->CheckSumAssured(Policy(5, 21, sum)), message) << sum;
}

TEST_F(Children, Plan159RisksBeginLater)
{
    // Children up to 5 wait until they are 7, a child of 10 still waits two years, and at 11 the
    // risk begins at once.
    for (const auto& [age, years] : {std::pair(0, 7), {3, 4}, {4, 3}, {5, 2}, {10, 2}, {11, 0}})
        EXPECT_EQ(plan->GetBonusCalcDate(Aged(age)), QDate(2005 + years, 6, 1)) << age;
    EXPECT_EQ(plan->GetVestingDate(Aged(5)), QDate(2018, 6, 1));
}

TEST_F(Children, Plan159PaysForStudies)
{
    const QDate end(2026, 6, 1);
    // Payouts fall at the ages of 18, 20, 22 and 24, and count on that very day alone. They use up
    // the whole sum, so the end pays 21 years of additions at 15,000 and a loyalty of 10 per
    // thousand, 2,000.
    const struct {
        QDate fup, asOn;
        Money value;
    } cases[] = {{end, {2018, 6, 1}, 40'000},       {end, {2018, 5, 31}, 0},     {end, {2018, 6, 2}, 0},      {end, {2019, 6, 1}, 0},
                 {end, {2020, 6, 1}, 40'000},       {end, {2022, 6, 1}, 60'000}, {end, {2024, 6, 1}, 60'000}, {end, end, 3'17'000},
                 {{2015, 6, 1}, {2018, 6, 1}, 0},        // paid up
                 {{2015, 6, 1}, end, 2'45'238.0952}};    // 10 of 21 premiums, ten years of additions
    // Paid up, the policy skips the payouts for studies and pays at the end: 2,00,000 × 10 / 21 =
    // 95,238.0952, plus 1,50,000 of additions, without the loyalty.
    for (const auto& c : cases) {
        BenefitArgs args = Aged(5, c.fup, c.asOn);
        args.LoyaltyRate = 10;
        args.LoyaltyBasis = "S";
        EXPECT_EQ(plan->CalcMaturityValue(args), c.value) << c.asOn.toString().toStdString();
    }
    // CalcMaturityValue gives what is due on the day; this adds up what has fallen due so far:
    // 40,000, 40,000 and 60,000.
    EXPECT_EQ(plan->CalcSurvivalBenefit(Aged(5, end, {2023, 6, 1})), 1'40'000);
    EXPECT_EQ(plan->CalcMaturityValue(Aged(5, end, end.addDays(1))), 0);

    // The term decides, and not a birth date that was put right later.
    BenefitArgs older = Aged(5, end, {2018, 6, 1});
    older.HolderBirthDate = older.HolderBirthDate.addYears(-1);
    EXPECT_EQ(plan->CalcMaturityValue(older), 40'000);
}

TEST_F(Children, Plan159PaysOnDeath)
{
    // For a child of 5 the risk begins on 1 June 2007. The day before, the premiums come back, 2 ×
    // 822; from that day the sum is due, with 15,000 for each year paid.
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
    // A child of 3 is not at risk until June 2009. The lapsed policy gives nothing in May 2008,
    // and part of its premiums in July, once three years are over. For a child of 5 the risk has
    // begun, and the same lapse pays nothing.
    for (const auto& c : cases)
        EXPECT_EQ(plan->CalcDeathClaimValue(Aged(c.age, c.fup, c.asOn)), c.claim) << c.age << ' ' << c.asOn.toString().toStdString();
}

TEST_F(Children, Plan159Surrenders)
{
    // Without additions the paid-up value is the bare 10/21 of the sum, 95,238.0952.
    Set("SurrenderTable = '1', GuranteedAddition = 0");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t21\t10\t30", "1A\t21\t13.5\t60", "1A\t21\t14\t60"});
    const QDate tenYears(2015, 6, 1);
    Working working;
    // 90 % of the second premium and 30 % of eight; 30 % of the paid-up value are more.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(Aged(5, tenYears, tenYears), working), 2'713);
    // Surrender pays the higher of the two values, here 30 % of 95,238.0952. The loan is 90 % of
    // that, 25,714, brought up to a round sum.
    EXPECT_EQ(plan->CalcSurrenderValue(Aged(5, tenYears, tenYears), working), 28'571);
    EXPECT_TRUE(working.Lines().isEmpty());
    EXPECT_EQ(plan->CalcLoanAmount(Aged(5, tenYears, tenYears)), 25'750);
    // After the first payout; it has grown by 5 % in 180 days.
    const BenefitArgs later = Aged(5, {2019, 6, 1}, {2018, 11, 28});
    // The grown payout, 42,000, far exceeds what premiums of 822 can be worth, and the value stops
    // at 0 instead of going negative. The special value starts from 14/21 of the sum, 1,33,333, of
    // which 60 % are 80,000.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(later), 0);
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(later), 80'000 - 42'000);
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(Aged(5, {2007, 6, 1}, {2007, 5, 31})), 0);
}

// At 5,000 a year or once, with additions of 15,000 a year that are worth 30 %.
TEST_F(Children, GuaranteedValuesAroundTheStartOfTheRisk)
{
    db->Run("update InsurancePlan set SurrenderTable = '1', GuranteedAddition = 75 where PlanInternalNo in (113, 159)");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t26\t8\t30", "1A\t15\t8\t30"});
    // In the first case the first premium doesn't count, the next six fall before the risk and
    // give 90 %, 27,000, and the eighth gives 30 %, 1,500. The additions give 30 % of 8 × 15,000,
    // 36,000.
    const struct {
        int age, ppt, paid;
        Money of113, of159;                                                       // after eight years
    } cases[] = {{0, 18, 8, 27'000 + 1'500 + 36'000, 27'000 + 1'500 + 36'000},    // the risk began after seven
                 {0, 18, 4, 13'500, 13'500 + 18'000},
                 {0, 1, 1, 4'500, 4'500 + 36'000},
                 {11, 7, 4, 6'000 - 4'500 + 18'000, 6'000 - 4'500 + 18'000}};    // at once
    // Where the premiums stopped before the risk began, plan 113 leaves the additions out and 159
    // keeps them.
    for (const auto& c : cases) {
        BenefitArgs args = Aged(c.age, QDate(2005 + c.paid, 6, 1), {2013, 6, 1}, c.ppt == 1 ? "P" : "Y");
        args.PremiumPayingTerm = c.ppt;
        args.Premium = 5'000;
        EXPECT_EQ(MakePlan(113)->CalcGuaranteedSurrenderValue(args), c.of113) << c.age << ' ' << c.paid;
        EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(args), c.of159) << c.age << ' ' << c.paid;
    }
}

TEST_F(Children, Plan159RidersOnTheProposer)
{
    AddRows("RiderPremium", {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tApplicableFrom\tApplicableTo",
                             "159\t1\t35\t13\t13\t2.5\t1900-01-01\t9999-12-31"});
    // Both rows fit the waiver below, but the one that names the plan must win: 4 % of 1,000 less
    // 2 % is 39.2, where 9 % would give 88.2.
    AddRows("ChildRiderPremium", {"PlanInternalNo\tRiderInternalNo\tDefermentPeriod\tProposerAge\tRate\tApplicableFrom\tApplicableTo",
                                  "\t2\t13\t35\t9\t1900-01-01\t9999-12-31", "159\t2\t13\t35\t4\t1900-01-01\t9999-12-31"});
    TPolicyDetail policy = Aged(5);
    TRider rider{
        .RiderInternalNo = 1, .RiderTerm = 13, .RiderPremiumPayingTerm = 13, .RiderSumAssured = 40'000, .HolderBirthDate = policy.HolderBirthDate};
    Working working;
    // The rate goes by the proposer's age and not the child's, so without his birth date there is
    // no premium and no working.
    EXPECT_EQ(plan->CalcRiderPremium(policy, rider, working), 0);    // no proposer
    EXPECT_TRUE(working.Lines().isEmpty());
    policy.ProposerBirthDate = policy.DOC.addYears(-35);
    EXPECT_EQ(plan->CalcRiderPremium(policy, rider, working), 100);
    EXPECT_EQ(working.Lines(), (QStringList{"Term Rider (13, 13, 40000) : 2.500 * 40000 = 100.00", " Term Rider As per mode : 100.00"}));
    TPolicyDetail monthly = Aged(5, {}, {}, "E");
    monthly.ProposerBirthDate = policy.DOC.addMonths(-12 * 34 - 7);    // nearer 35, while the child counts by the last birthday
    EXPECT_EQ(plan->CalcRiderPremium(monthly, rider), 8.3333);

    // The rider may cover 20 % of the sum assured, up to 1,00,000: for 7,00,000 it stops there and
    // not at 1,40,000. Its term lasts until the child is 18.
    EXPECT_EQ(plan->GetRiderMaxSA(policy, rider), 40'000);
    EXPECT_EQ(plan->GetRiderDefaultTerm(policy, rider), 13);
    EXPECT_EQ(plan->GetRiderDefaultPPT(policy, rider), 21);
    EXPECT_EQ(plan->ValidateRider(policy, rider), Messages{});
    // A sum below the allowed 40,000 is refused as well as one above it. The message on the term
    // comes before the one on the sum.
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
    // Broken months don't count: three months and nine days here, and three months and 20 days in
    // the backdating below, are both taken as three.
    BenefitArgs args = Aged(5, {2010, 6, 1}, {2010, 9, 10});
    args.Premium = 811;
    EXPECT_EQ(plan->CalcRevivalLateFee(args, 1), 19);    // three months
    EXPECT_EQ(plan->CalcBackdatingMonths({2015, 4, 10}, {2015, 7, 30}), 3);
    EXPECT_EQ(plan->FillPayoutSchedule(args), std::vector<Money>{});
}

// Policies for 1,00,000 from 1 June 2005; paid and gone in months.
class ChildrensIncome : public PlanTest {
protected:
    // With the Bonus table empty, the rates in At() apply: on 1,00,000 they make a bonus of 4,000
    // a year and a loyalty of 10,000.
    ChildrensIncome() { db->Run("delete from Bonus"); }
    static BenefitArgs At(int age, int term, int paid, int gone)
    {
        BenefitArgs args{Policy(age, term, 1'00'000), Assumptions{.BonusRate = 40, .LoyaltyRate = 100, .LoyaltyBasis = "S"}};
        // Premiums are paid in advance, so paid may exceed gone: with 36 and 24 the third premium
        // is in, and it earns a third year's bonus.
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        return args;
    }
    // A fixed today keeps the results from depending on the day of the run. The terms tested here
    // end by 2026, well before it.
    const ClockAt clock{QDate(2045, 1, 1)};
};

TEST_F(ChildrensIncome, Payouts)
{
    // Plan 178 pays 15 years of bonus at the end of the term, then 5,500 on each anniversary, and
    // the sum with its loyalty after 1140 months, when the child is 100. Paid up after 60 months,
    // it gives a third of the sum and five years of bonus at the end, and nothing later.
    const struct {
        int plan, age, term, paid, gone;
        Money value;
    } cases[] = {{178, 5, 15, 180, 179, 0},
                 {178, 5, 15, 180, 180, 60'000},
                 {178, 5, 15, 180, 192, 5'500},
                 {178, 5, 15, 180, 198, 0},
                 {178, 5, 15, 180, 1140, 1'10'000},
                 {178, 5, 15, 180, 1152, 0},
                 {178, 5, 15, 60, 180, 33'333.3333 + 20'000},
                 {178, 5, 15, 60, 192, 0},
                 {178, 5, 15, 174, 192, 5'500},    // in force at the end of its term
                 {184, 3, 15, 180, 120, 70'000},
                 {184, 3, 15, 180, 121, 0},
                 {184, 3, 15, 180, 132, 15'000},
                 {184, 3, 15, 180, 180, 15'000},
                 {185, 3, 15, 180, 120, 25'000},
                 {185, 3, 15, 180, 168, 10'000},
                 {185, 3, 15, 180, 180, 1'10'000},
                 {185, 3, 15, 12, 120, 0},
                 {185, 3, 15, 132, 180, 73'333.3333 + 44'000 - 55'000},    // paid up after four payouts: it stays in force for two years
                 {113, 5, 21, 252, 156, 20'000},
                 {113, 5, 21, 252, 204, 30'000},
                 {113, 5, 21, 168, 252, 66'666.6667 - 20'000},    // paid up after the first payout
                 {159, 5, 21, 168, 252, 66'666.6667 - 20'000 + 1'05'000}};
    // For 185 with 132 months paid, 11/15 of the sum and 11 years of bonus remain, less payouts of
    // 25,000 and three times 10,000. In the last case, 1,05,000 are 14 years of additions at
    // 7,500.
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->CalcMaturityValue(At(c.age, c.term, c.paid, c.gone)), c.value) << c.plan << ' ' << c.paid << ' ' << c.gone;
    // On basis Y the loyalty grows by the year: 10 per thousand is 1,000, for 21 - 2 = 19 years.
    BenefitArgs args = At(5, 21, 252, 252);
    args.LoyaltyBasis = "Y";
    args.LoyaltyRate = 10;
    EXPECT_EQ(MakePlan(113)->CalcMaturityValue(args), 19'000);    // the risk began after two years
}

// Five years before the end, who has paid up to then gets it with his first benefit.
TEST_F(ChildrensIncome, TheBonusStaysUntilItIsPaid)
{
    // The limit is month 120 of 180. Whoever stopped before it, as after 60 months, gets no early
    // payout, so his bonus must stay unchanged beyond that month.
    const auto earned = [&](int paid, int gone) { return CalcEarned(*MakePlan(184), At(3, 15, paid, gone)); };
    EXPECT_GT(earned(120, 119), 0);
    EXPECT_EQ(earned(120, 121), 0);
    EXPECT_EQ(earned(132, 170), 0) << "stopped later";
    EXPECT_GT(earned(60, 119), 0);
    for (const int gone : {120, 121, 170}) EXPECT_EQ(earned(60, gone), earned(60, 119)) << gone;
}

TEST_F(ChildrensIncome, DeathClaims)
{
    AddRates(178, {.ages = {5}, .terms = {15}});    // 5.1515 less 2 %: 505
    AddRates(184, {.ages = {3}, .terms = {15}});    // 3.1515: 309
    // In force, the claim grows by 4,000 for each year paid: 178 with 36 months gives 1,12,000.
    // After month 120 plan 184 has paid its bonus and owes the bare sum, while 185 still adds 11
    // years, 44,000.
    const struct {
        int plan, age, term, paid, gone, days;
        Money claim;
    } cases[] = {{178, 5, 15, 24, 12, 0, 1'010},       {178, 5, 15, 36, 24, 0, 1'12'000},   {178, 5, 15, 180, 181, 0, 1'10'000},
                 {178, 5, 15, 180, 1140, 0, 0},        {184, 3, 15, 24, 12, 0, 627},    // with a year's interest on the first premium
                 {184, 3, 15, 108, 100, 0, 1'36'000},  {184, 3, 15, 132, 130, 0, 1'00'000}, {185, 3, 15, 132, 130, 0, 1'44'000},
                 {184, 3, 15, 180, 180, -1, 1'00'000}, {185, 3, 15, 180, 180, -1, 0},       {185, 3, 15, 180, 263, 0, 1'00'000},
                 {185, 3, 15, 180, 264, 0, 0},         {185, 3, 15, 12, 30, 0, 0},          {184, 3, 15, 12, 200, 0, 0},
                 {178, 5, 15, 60, 180, 0, 0},          {178, 5, 15, 60, 181, 0, 0},    // paid up: its share was paid at the end of the term
                 {184, 3, 15, 72, 181, 0, 0},          {185, 3, 15, 72, 181, 0, 0},         {185, 3, 15, 168, 190, 0, 1'00'000},
                 {185, 3, 15, 168, 200, 0, 1'00'000},  {184, 3, 15, 156, 181, 0, 1'00'000}};
    // Cover under 185 ends after 264 months, when the child is 25. Premiums that stopped up to two
    // years before the end of the term, as at 156 of 180 months, still leave the full sum covered
    // afterwards.
    for (const auto& c : cases) {
        BenefitArgs args = At(c.age, c.term, c.paid, c.gone);
        args.AsOnDate = args.AsOnDate.addDays(c.days);
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.claim) << c.plan << ' ' << c.gone << ' ' << c.days;
    }
    BenefitArgs args = At(5, 21, 120, 119);
    args.LoyaltyBasis = "Y";
    args.LoyaltyRate = 10;
    // Ten premiums are paid, but the first two years lie before the risk: 8 × 1,000 of loyalty are
    // added.
    EXPECT_EQ(MakePlan(113)->CalcDeathClaimValue(args), 1'08'000);
}

TEST_F(ChildrensIncome, Surrenders)
{
    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo in (113, 185)");
    AddRows("Surrender",
            {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t15\t6\t30", "1A\t21\t13.5\t60", "1A\t15\t9.5\t50", "1A\t10\t6\t30"});
    // For 185 after 72 months, the special value is 30 % of 40,000 and 24,000 of bonus, 19,200. At
    // 114 months it is half of 66,667 and nine years of bonus, 36,000: the tenth premium is paid,
    // but its year isn't over.
    const struct {
        int plan, age, term, paid, gone;
        Money guaranteed, special;
    } cases[] = {{178, 5, 15, 36, 36, 6'000, 0},    // 90 % of the second premium, 30 % of the third
                 {178, 13, 15, 36, 36, 3'000, 0},        {178, 13, 15, 24, 36, 0, 0},  {178, 5, 15, 180, 200, 85'000, 90'000},
                 {185, 3, 15, 72, 72, 17'700, 19'200},   {185, 3, 15, 132, 126, 0, 0},    // less than was paid back
                 {185, 3, 15, 120, 114, 34'500, 51'333},                                  // the next payout isn't taken off before it is due
                 {185, 8, 10, 72, 72, 0, 14'700},                                         // 30 % of 84,000 less two payouts
                 {113, 5, 21, 168, 162, 2'500, 18'800}};                                  // the payout has grown by 6 % in half a year
    // With a term of 10, the payouts of 35,000 come off before the factor: 30 % of 49,000 is
    // 14,700. Plan 113 takes them off afterwards, and its guaranteed value loses the plain 20,000:
    // 22,500 - 20,000 = 2,500.
    for (const auto& c : cases) {
        BenefitArgs args = At(c.age, c.term, c.paid, c.gone);
        args.Premium = 5'000;
        EXPECT_EQ(MakePlan(c.plan)->CalcGuaranteedSurrenderValue(args), c.guaranteed) << c.plan << ' ' << c.gone;
        EXPECT_EQ(MakePlan(c.plan)->CalcSpecialSurrenderValue(args), c.special) << c.plan << ' ' << c.gone;
    }
    BenefitArgs single = At(5, 15, 12, 36);
    single.Mode = "P";
    single.PremiumPayingTerm = 1;
    single.Premium = 50'000;
    EXPECT_EQ(MakePlan(178)->CalcGuaranteedSurrenderValue(single), 45'000) << "as much for a child as for others";
    // 90 % of the surrender value of 90,000.
    EXPECT_EQ(MakePlan(178)->CalcLoanAmount(At(5, 15, 180, 200)), 81'000);
    EXPECT_EQ(MakePlan(178)->CalcSurrenderValue(At(5, 15, 180, 1140)), 0);    // at 100
    EXPECT_EQ(MakePlan(178)->CalcSurrenderValue(At(5, 15, 60, 200)), 0) << "paid up and paid out";
    EXPECT_EQ(MakePlan(178)->CalcLoanAmount(At(5, 15, 60, 200)), 0);
}

TEST_F(ChildrensIncome, RebatesAndChecks)
{
    const struct {
        int plan;
        const char* mode;
        Money sum, rebate;
        int message;
    } cases[] = {{178, "Y", 99'000, 0, 42}, {178, "Y", 1'02'500, 0, 111}, {178, "Y", 2'00'000, -1.25, 0}, {178, "P", 5'00'000, -12.5, 0},
                 {184, "Y", 95'000, 0, 42}, {185, "Y", 2'95'000, 0, 0},   {185, "P", 3'00'000, -1.5, 0},  {184, "Y", 1'00'05'000, -2, 97},
                 {113, "Y", 24'000, 0, 1},  {113, "Y", 25'500, -1, 0}};
    // Rebate and check are independent: 1,00,05,000 is refused with 97 and still gets its rebate.
    for (const auto& c : cases) {
        const TPolicyDetail policy = Policy(5, 15, c.sum, c.mode);
        EXPECT_EQ(MakePlan(c.plan)->GetSARebate(policy, 50), c.rebate) << c.plan << ' ' << c.sum;
        EXPECT_EQ(MakePlan(c.plan)->CheckSumAssured(policy), c.message) << c.plan << ' ' << c.sum;
    }
    // From 3, a term of 14 ends at 17, too early. With 15 years 132 goes away, but 263 stays.
    TPolicyDetail policy = Policy(3, 14, 1'00'000, "S");
    policy.Premium = 5'000;
    EXPECT_EQ(MakePlan(178)->ValidatePolicy(policy), (Messages{132, 263}));
    policy.PremiumPayingTerm = 6;
    policy.Term = 15;
    EXPECT_EQ(MakePlan(178)->ValidatePolicy(policy), Messages{263}) << "it ends with the age of 18";
    EXPECT_EQ(MakePlan(178)->GetDABRate(policy, 3), 2.05);
    // The date is the later of the age of 5 and two years after the start, but not beyond the age
    // of 12: a child of 11 waits one year.
    for (const auto& [age, years] : {std::pair(0, 5), {3, 2}, {4, 2}, {10, 2}, {11, 1}, {12, 0}})
        EXPECT_EQ(MakePlan(184)->GetBonusCalcDate(Policy(age, 15, 0)), QDate(2005 + years, 6, 1)) << age;
}

TEST_F(ChildrensIncome, Waivers)
{
    // The waiver is offered for the ten years of premiums, not the fifteen of the policy. A
    // proposer of 56 is too old for 178, while 184 accepts one of 60.
    const struct {
        int plan, child, proposer, term, offered;    // paid for ten years of fifteen
        Messages messages;
    } cases[] = {{178, 5, 35, 10, 10, {}},   {178, 5, 35, 9, 10, {84, 84}}, {178, 18, 35, 10, 0, {143, 143, 143}},
                 {178, 5, 56, 10, 0, {145}}, {184, 5, 60, 10, 10, {}},      {185, 5, 35, 12, 10, {84, 84}}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.child, 15, 1'00'000);
        policy.PremiumPayingTerm = 10;
        policy.ProposerBirthDate = policy.DOC.addYears(-c.proposer);
        // c.term sets both the rider's term and its premium term, and a wrong one brings 84 twice.
        const TRider waiver{.RiderInternalNo = 2, .RiderTerm = c.term, .RiderPremiumPayingTerm = c.term, .HolderBirthDate = policy.HolderBirthDate};
        EXPECT_EQ(MakePlan(c.plan)->GetRiderDefaultTerm(policy, waiver), c.offered) << c.plan << ' ' << c.proposer;
        EXPECT_EQ(MakePlan(c.plan)->ValidateRider(policy, waiver), c.messages) << c.plan << ' ' << c.proposer;
    }
    TPolicyDetail policy = Policy(5, 15, 1'00'05'000);
    policy.ProposerBirthDate = policy.DOC.addYears(-35);
    // The waiver names no sum of its own; the policy's 1,00,05,000 is what is refused.
    EXPECT_EQ(MakePlan(178)->CheckRiderSA(policy, {.RiderInternalNo = 2, .HolderBirthDate = policy.HolderBirthDate}), 144);

    db->Run(
        "insert into TermRider (TermRiderInternalNo, PlanInternalNo, Term, MinimumAge, MaximumAge, TermRiderRate) values (1, 113, 13, 30, 35, 2.5)");
    ForgetTariff();
    policy.SumAssured = 2'00'000;
    // 2.5 × 0.97 - 1 = 1.425, times 40 is 57. The row is found by the proposer's age of 35, so
    // clearing his birth date below leaves no premium.
    EXPECT_EQ(MakePlan(113)->CalcRiderPremium(policy, {.RiderInternalNo = 1}), 57);    // 2.5 less 3 % and 1 ‰, on 40,000
    policy.ProposerBirthDate = {};
    EXPECT_EQ(MakePlan(113)->CalcRiderPremium(policy, {.RiderInternalNo = 1}), 0);
}

}
}
