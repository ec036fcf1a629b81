/*
 * Checks plans that give the paid premiums back at maturity: 150, 94 and 111 with the first
 * fixture, 174 and 179, which also pay out parts on the way, with the second. Policies are
 * described by two offsets, how far the premiums are paid and how much time has gone. If the first
 * is smaller, the policy has lapsed, unless its whole term is paid. Benefits build on the rounded
 * premium, so a change in pricing moves many of the figures.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

// Only plan 150 gets its rates here; tests of plans 94 and 111 load their own before they price
// anything.
class PremiumReturn : public PlanTest {
protected:
    // 3,00,000 over 20 years cost 8,189 a year: (30.202 - 3 % - 1) x 300 - 300.
    PremiumReturn() { AddRates(150, {.ages = {30}, .terms = {12, 14, 17, 20}}); }
    static BenefitArgs Paid(int years, int gone, int term = 20)
    {
        BenefitArgs args{Policy(30, term, 3'00'000)};
        args.FUP = args.DOC.addYears(years);
        args.AsOnDate = args.DOC.addYears(gone);
        return args;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(150);
};

TEST_F(PremiumReturn, Plan150Premium)
{
    // Each thousand without accident cover earns a rebate of 1, each covered one costs 1. For
    // 5,00,000 with 2,00,000 covered, 28.0959 x 500 = 14,047.95, plus 200 and less 300, is 13,948.
    const struct {
        const char* mode;
        Money sum, accident, premium;
        const char* line;
    } cases[] = {{"Y", 3'00'000, 0, 8'189, ", Accidental Rebate : -300"},
                 {"Y", 3'00'000, 3'00'000, 8'789, "DAB (300000 * 1 / 1000) : 300"},
                 {"Y", 5'00'000, 2'00'000, 13'948, "T P : 30.202, Mode Rebate : -0.9061, S A Rebate : -1.2"},
                 {"H", 3'00'000, 0, 4'162, "Hly Premium ( 8324.7/2 ) : 4162.35"},
                 {"Q", 3'00'000, 0, 2'115, "Qly Premium ( 8460.6/4 ) : 2115.15"},
                 {"M", 3'00'000, 0, 705, "Mly Premium ( 8460.6/12 ) : 705.05"},
                 {"P", 2'00'000, 0, 5'840, "Annual Premium (30.202 * 200000 / 1000) : 6040.4"}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 20, c.sum, c.mode);
        policy.AccidentAmount = c.accident;
        Working working;
        EXPECT_EQ(plan->CalcPremiumWithWorking(policy, 0, working), c.premium) << c.mode << ' ' << c.sum;
        EXPECT_TRUE(working.Lines().contains(c.line)) << working.Lines().join('\n').toStdString();
    }
}

TEST_F(PremiumReturn, Plan150Checks)
{
    for (const auto& [sum, message] : {std::pair(99'000, 42), {10'10'000, 43}, {1'05'000, 8}, {3'00'000, 0}})
        EXPECT_EQ(plan->CheckSumAssured(Policy(30, 20, sum)), message) << sum;
    EXPECT_TRUE(plan->CheckEntryAge(Policy(18, 20, 0)));
    // A wrong age is thrown, while a wrong sum is returned as a message number.
    EXPECT_THROW(plan->CheckEntryAge(Policy(17, 20, 0)), DatabaseError);
}

TEST_F(PremiumReturn, Plan150LoyaltyIsAShareOfThePremiums)
{
    // The share depends on the term as well as on the years paid. Completing the term earns far
    // more, 50 % for 20 years, 45 for 17 and 30 for 14, but nothing for 12.
    const struct {
        int term, years;
        Money percent;
    } cases[] = {{20, 12, 0}, {20, 13, 7},  {20, 16, 8}, {20, 19, 0},  {20, 20, 50}, {17, 15, 7},
                 {17, 16, 8}, {17, 17, 45}, {14, 13, 7}, {14, 14, 30}, {12, 12, 0}};
    for (const auto& c : cases) {
        const BenefitArgs args = Paid(c.years, c.years, c.term);
        const Money premiums = plan->CalcPremiumWithWorking(args) * c.years;
        EXPECT_EQ(plan->CalcLoyaltyAddition(args), RoundAmount(Percent(premiums, c.percent))) << c.term << ' ' << c.years;
    }
    // A fixed figure, since the loop above takes its premium from the plan itself: 7 % of 13 x
    // 8,189 is 7,451.99.
    EXPECT_EQ(plan->CalcLoyaltyAddition(Paid(13, 13)), 7'452);
}

TEST_F(PremiumReturn, Plan150GivesThePremiumsBack)
{
    EXPECT_EQ(plan->CalcMaturityValue(Paid(20, 20)), 1'63'780 + 81'890);
    EXPECT_EQ(plan->CalcMaturityValue(Paid(20, 19)), 0);
    EXPECT_EQ(plan->CalcMaturityValue(Paid(15, 20)), 0);    // paid up
}

TEST_F(PremiumReturn, Plan150PaysOnDeath)
{
    BenefitArgs args = Paid(13, 13);
    args.AccidentAmount = 1'00'000;
    // 3,00,000 + 1,00,000 + 7,452: the loyalty rests on the premium of 8,189, which leaves out the
    // accident cover set in args.
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 4'07'452);    // 7 % of the premiums
    EXPECT_EQ(plan->CalcDeathClaimValue(Paid(4, 6)), 0);
    // A fully paid policy keeps 40 % of its sum, up to and including the date 30 years from the
    // start.
    EXPECT_EQ(plan->CalcDeathClaimValue(Paid(20, 20)), 1'20'000);    // for ten years more
    EXPECT_EQ(plan->CalcDeathClaimValue(Paid(20, 30)), 1'20'000);
    EXPECT_EQ(plan->CalcDeathClaimValue(Paid(20, 31)), 0);
}

TEST_F(PremiumReturn, Plan150Surrenders)
{
    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 150");
    // The plan names table 1, but the factors it uses stand under 1A. The row for four years shows
    // that the zero at the end comes from too few premiums and not from a missing factor.
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t20\t10\t25", "1A\t20\t4\t25"});
    Working working;
    const QString line(42, '_');
    EXPECT_EQ(plan->CalcSurrenderValue(Paid(10, 10), working), 20'472);    // a quarter of 81,890
    // "Total Premium Paid" holds the number of premiums, not an amount.
    EXPECT_EQ(working.Lines(), (QStringList{"GSV = 0", line, "Basic Premium :8189.00", "Total Premium Paid :10.00", "Paidup Value :10.00*8189.00",
                                            "Surr.Value Factor :25.00", "SSV = 81890.00*25.00/100", line}));
    EXPECT_EQ(plan->CalcSurrenderValue(Paid(4, 4)), 0);
}

TEST_F(PremiumReturn, Plan150CoversTenYearsMore)
{
    // On the last day before maturity everything adds up: 3,00,000 + 1,00,000 for the accident +
    // half of 1,63,780. A day later accident cover and loyalty are gone and 1,20,000 remains. A
    // term of 14 years leaves only 20 % of the sum, and a day before the start there is no claim.
    const struct {
        int paid, gone, days, term;
        Money claim;
    } cases[] = {{13, 13, 0, 20, 4'07'452},    // with 7 % of the premiums
                 {20, 20, -1, 20, 4'81'890}, {20, 20, 0, 20, 1'20'000}, {20, 30, 0, 20, 1'20'000}, {20, 30, 1, 20, 0},
                 {14, 14, 0, 14, 60'000},    {3, 10, 0, 20, 0},         {0, 0, -1, 20, 0}};
    for (const auto& c : cases) {
        BenefitArgs args = Paid(c.paid, c.gone, c.term);
        args.AsOnDate = args.AsOnDate.addDays(c.days);
        args.AccidentAmount = 1'00'000;
        EXPECT_EQ(plan->CalcDeathClaimValue(args), c.claim) << c.paid << ' ' << c.gone << ' ' << c.days;
    }
}

// 8,789 a year: (30.202 - 3 %) x 300.
TEST_F(PremiumReturn, Plans94And111GivePremiumsBack)
{
    for (const int no : {94, 111}) {
        AddRates(no, {.ages = {30}, .terms = {20}});
        const auto other = MakePlan(no);
        EXPECT_EQ(other->CalcPremiumWithWorking(Paid(0, 0)), 8'789);
        EXPECT_EQ(other->CalcMaturityValue(Paid(20, 20)), no == 94 ? 1'75'780 : 1'75'780 + 61'523);    // 35 % of loyalty
        EXPECT_EQ(other->CalcMaturityValue(Paid(10, 20)), 0);
        EXPECT_EQ(other->CalcSurrenderValue(Paid(4, 4)), 0);
        // Plan 94 leaves out the first premium: 30 % of 4 x 8,789 is 10,547.
        EXPECT_EQ(other->CalcSurrenderValue(Paid(5, 5)), no == 94 ? 10'547 : 0);
    }
    BenefitArgs monthly = Paid(20, 20);    // the last premium is due still
    monthly.Mode = "M";
    monthly.FUP = monthly.DOC.addMonths(239);
    // The premium due in month 239 comes back too, 240 in all; plan 174 below returns only 143 of
    // 144 in the same position.
    EXPECT_EQ(MakePlan(94)->CalcMaturityValue(monthly), 240 * 793);
    EXPECT_EQ(MakePlan(94)->CalcDeathClaimValue(Paid(5, 5)), 6'00'000);
}

TEST_F(PremiumReturn, Plan111CoversTenMoreYears)
{
    AddRates(111, {.ages = {30}, .terms = {20}});
    const auto other = MakePlan(111);
    // After 15 years a quarter of the premiums is added: 25 % of 1,31,835 is 32,959. A fully paid
    // policy keeps 40 % of its sum up to the date 29 years from the start.
    const struct {
        int paid, gone, days;
        Money claim;
    } cases[] = {{10, 10, 0, 3'00'000}, {15, 15, 0, 3'32'959}, {10, 12, 0, 0}, {20, 20, 0, 1'20'000},
                 {20, 22, 0, 1'20'000}, {20, 29, 0, 1'20'000}, {20, 29, 1, 0}, {10, 20, 0, 0}};
    for (const auto& c : cases) {
        BenefitArgs args = Paid(c.paid, c.gone);
        args.AsOnDate = args.AsOnDate.addDays(c.days);
        EXPECT_EQ(other->CalcDeathClaimValue(args), c.claim) << c.gone << ' ' << c.days;
    }
}

// 2,00,000 of plan 174 cost 11,744 a year (70.1212 less 2 % and 10 ‰), of plan 179 12,244. Over 12 years 15 % come back after the fourth
// and the eighth, over 20 years 10 %.
class PremiumsLessPayouts : public PlanTest {
protected:
    PremiumsLessPayouts()
    {
        for (const int plan : {174, 179}) AddRates(plan, {.ages = {70}, .terms = {12, 16, 20}});
    }
    // paid and gone are months here, unlike the years that Paid takes.
    static BenefitArgs At(int term, int paid, int gone)
    {
        BenefitArgs args{Policy(70, term, 2'00'000)};
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        return args;
    }
};

TEST_F(PremiumsLessPayouts, PayoutsAndMaturity)
{
    // A payout needs the premiums paid up to its date, and maturity takes off only the payouts
    // that were made: six years of premiums lose one of 30,000, three years lose none. With 16
    // years a payout is 15 % as well.
    const struct {
        int plan, term, paid, gone;
        Money value;
    } cases[] = {{174, 12, 144, 48, 30'000},
                 {174, 12, 144, 47, 0},
                 {174, 12, 144, 144, 1'40'928 - 60'000},
                 {179, 12, 144, 144, 1'46'928 - 60'000},
                 {174, 16, 192, 144, 30'000},
                 {179, 20, 240, 192, 20'000},
                 {179, 12, 12, 48, 0},
                 {174, 12, 72, 144, 70'464 - 30'000},    // it missed the second payout
                 {174, 12, 36, 144, 35'232}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CalcMaturityValue(At(c.term, c.paid, c.gone)), c.value) << c.plan << ' ' << c.gone;
    BenefitArgs args = At(12, 144, 144);
    args.LoyaltyRate = 100;
    args.LoyaltyBasis = "S";
    EXPECT_EQ(MakePlan(174)->CalcMaturityValue(args), 1'00'928);
    // The last of 144 premiums of 1,060 is due still: it doesn't come back, but its year earns loyalty.
    args = At(12, 143, 144);
    args.Mode = "M";
    args.LoyaltyRate = 10;
    args.LoyaltyBasis = "Y";
    // Loyalty is 10 ‰ of 2,00,000 for each of twelve years, 24,000.
    EXPECT_EQ(MakePlan(174)->CalcMaturityValue(args), 143 * 1'060 + 24'000 - 60'000);
}

TEST_F(PremiumsLessPayouts, ValuesOnTheWay)
{
    EXPECT_EQ(MakePlan(174)->CalcPaidUpValue(At(12, 72, 80)), 40'464);
    EXPECT_EQ(MakePlan(174)->CalcPaidUpValue(At(12, 36, 110)), 35'232);    // it missed both payouts
    // On the death of a lapsed policy the premiums come back.
    EXPECT_EQ(MakePlan(174)->CalcDeathClaimValue(At(12, 24, 40)), 23'488);
    EXPECT_EQ(MakePlan(179)->CalcDeathClaimValue(At(12, 12, 40)), 12'244);
    // The payout comes off before the percentage is taken: 30 % of 58,720 - 30,000.
    EXPECT_EQ(MakePlan(174)->CalcGuaranteedSurrenderValue(At(12, 72, 72)), 8'616);    // 30 % of five premiums less a payout
    // Plan 174 stops with its term; plan 179 goes on with half the sum through month 348.
    const struct {
        int plan, gone;
        Money claim;
    } cases[] = {{174, 239, 2'00'000}, {174, 240, 0}, {179, 240, 1'00'000}, {179, 348, 1'00'000}, {179, 349, 0}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(At(20, 240, c.gone)), c.claim) << c.plan << ' ' << c.gone;
}

TEST_F(PremiumsLessPayouts, RebatesAndChecks)
{
    // Rebates start at 50,000 for plan 174 and at 1,00,000 for 179. The rebate is also asked for
    // sums that the check refuses, so it has to give an answer there too.
    const struct {
        int plan;
        Money sum, rebate;
        int message;
    } cases[] = {{174, 39'000, 0, 4},     {174, 42'500, 0, 111}, {174, 49'999, 0, 111}, {174, 50'000, -2.5, 0}, {174, 1'00'000, -7.5, 0},
                 {174, 2'00'000, -10, 0}, {179, 45'000, 0, 5},   {179, 95'000, 0, 0},   {179, 1'00'000, -5, 0}, {179, 2'00'000, -7.5, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(MakePlan(c.plan)->GetSARebate(Policy(30, 12, c.sum, "P"), 50), c.rebate) << c.plan << ' ' << c.sum;
        EXPECT_EQ(MakePlan(c.plan)->CheckSumAssured(Policy(30, 12, c.sum)), c.message) << c.plan << ' ' << c.sum;
    }
    EXPECT_EQ(MakePlan(174)->GetMinSA(Policy(30, 12, 0)), 40'000);
    EXPECT_EQ(MakePlan(179)->GetMinSA(Policy(30, 12, 0)), 50'000);
}
}
}
