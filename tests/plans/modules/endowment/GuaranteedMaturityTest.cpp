/*
 * Checks plans 165, 195 and 199, whose maturity amount isn't simply the sum assured. In plans 165
 * and 199 it is read from a table by term, in plan 195 it is a sixth of the sum. The fixture
 * clears BasicPremium, and each test or derived fixture then stores the rows it needs, through
 * Amounts() or AddRates(), before it asks for values. At() gives the policy, paid and run for so
 * many months.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class GuaranteedMaturity : public PlanTest {
protected:
    GuaranteedMaturity() { db->Run("delete from BasicPremium"); }

    void Amounts(int plan, const std::vector<std::pair<int, int>>& byTerm)    // for entry at 30
    {
        QStringList rows{
            "PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1"};
        // The term fills two columns, as %2 stands twice: premiums are paid for as long as the
        // policy runs. An entry age other than 30 finds no row.
        for (const auto& [term, amount] : byTerm)
            rows.append(QString("%1\t30\t%2\t%2\t0\t1900-01-01\t9999-12-31\t0\t999999999\t%3\t2.5").arg(plan).arg(term).arg(amount));
        AddRows("BasicPremium", rows);
    }
    static BenefitArgs At(int term, int paid, int gone, Money sum, const char* mode = "Y")
    {
        BenefitArgs args{Policy(30, term, sum, mode)};
        // A single premium has a paying term of 1, whatever the policy's own term.
        if (args.Mode == "P") args.PremiumPayingTerm = 1;
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        return args;
    }
};

// By 100 rupees of monthly premium; 62,500 stand for 250 of them.
class Plan165 : public GuaranteedMaturity {
protected:
    // A monthly premium of 250 gets 2.5 times the amount: 20,000 in the row for twelve years mean
    // 50,000 at maturity.
    Plan165() { Amounts(165, {{3, 4'000}, {4, 5'500}, {5, 7'000}, {10, 15'000}, {11, 17'400}, {12, 20'000}}); }
    const std::unique_ptr<TDMPlan> plan = MakePlan(165);
};

TEST_F(Plan165, PremiumFollowsTheSum)
{
    // 250 a month are 3,000 a year, less 2 % for yearly and 1 % for half-yearly payment.
    for (const auto& [mode, premium] : {std::pair("Y", 2'940), {"H", 1'485}, {"M", 250}})
        EXPECT_EQ(plan->CalcPremiumWithWorking(At(12, 0, 0, 62'500, mode)), premium) << mode;
    TPolicyDetail policy = At(12, 0, 0, 62'500);
    policy.ClassType = 3;
    EXPECT_EQ(plan->GetOccupationExtraRate(policy, 30), 0.3);
    EXPECT_EQ(plan->GetPremiumStep("Q"), 150);
    // The least sum goes up at the age of 50.
    EXPECT_EQ(plan->GetMinSA(Policy(49, 10, 0)), 62'500);
    EXPECT_EQ(plan->GetMinSA(Policy(50, 10, 0)), 1'00'000);
}

// The years paid choose the row, not the term of the policy: three years take 4,000 × 2.5 =
// 10,000, of which 80 % are paid. Between two rows the amount is interpolated. When the day
// differs from the date paid up to, the value grows or shrinks with 7.5 % a year.
TEST_F(Plan165, Surrenders)
{
    const struct {
        int paid, gone;
        Money value;
    } cases[] = {{36, 36, 8'000},       // 80 %
                 {48, 48, 12'375},      // 90 %
                 {60, 60, 17'500},      // all
                 {126, 126, 40'500},    // half way from 37,500 to 43,500
                 {36, 54, 8'917},       // 7.5 % for a year and a half
                 {48, 42, 11'936}};     // and back for half a year
    for (const auto& c : cases)
        EXPECT_EQ(plan->CalcSpecialSurrenderValue(At(12, c.paid, c.gone, 62'500), NoWorking), c.value) << c.paid << ' ' << c.gone;
    // 35 months paid are a month too few, and waiting until the 60th doesn't help.
    EXPECT_EQ(plan->CalcSurrenderValue(At(12, 35, 60, 62'500)), 0);
    EXPECT_EQ(plan->CalcPaidUpValue(At(12, 60, 60, 62'500)), 17'500);
    for (const int gone : {144, 150})
        EXPECT_EQ(plan->CalcPaidUpValue(At(12, 60, gone, 62'500)), 29'033) << "it matures with 7.5 % for seven years, and grows no more";
    EXPECT_EQ(plan->CalcPaidUpValue(At(12, 35, 144, 62'500)), 0);
}

TEST_F(Plan165, MaturesWithLoyalty)
{
    BenefitArgs args = At(12, 144, 144, 62'500);
    EXPECT_EQ(plan->CalcMaturityValue(args), 50'000);
    args.LoyaltyRate = 100;
    args.BonusIncreaseRate = 10;
    for (const char* basis : {"M", ""}) {    // Stored policies mostly name none.
        args.LoyaltyBasis = basis;
        EXPECT_EQ(plan->CalcMaturityValue(args), 50'000 + 6'000);    // 120 ‰ of the value
    }
    // On the sum assured the increase isn't applied: 100 ‰ of 62,500, where the value itself got
    // 120 ‰.
    args.LoyaltyBasis = "S";
    EXPECT_EQ(plan->CalcMaturityValue(args), 50'000 + 6'250);    // 100 ‰ of the sum assured
    args.AsOnDate = args.AsOnDate.addDays(-1);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0);
    args = At(12, 108, 108, 62'500);
    args.LoyaltyRate = 100;
    args.LoyaltyBasis = "M";
    // Nine years are too few for loyalty, even at the end of a nine-year stretch with a rate
    // given.
    args.Years = 9;
    EXPECT_EQ(plan->CalcLoyaltyAddition(args), 0);
}

TEST_F(Plan165, PaysOnDeath)
{
    const auto death = [&](int paid, int gone, int riderTerm, Money rider) {
        BenefitArgs args = At(12, paid, gone, 62'500);
        args.AccidentAmount = 10'000;
        args.Riders = {{.HolderInternalNo = 9, .RiderInternalNo = 1, .RiderTerm = riderTerm, .RiderSumAssured = rider}};
        return plan->CalcDeathClaimValue(args);
    };
    // The sum of 62,500 and the accident cover of 10,000; premiums of the first year add nothing.
    EXPECT_EQ(death(12, 12, 0, 0), 72'500);
    // The 48 premiums after the first year come back. The rider ran for five years and is over on
    // this day, so its 50,000 are missing.
    EXPECT_EQ(death(60, 60, 5, 50'000), 72'500 + 48 * 250);
    // With a term of six years the rider still holds, but of its 1,00,000 no more than the sum
    // assured is paid.
    EXPECT_EQ(death(60, 60, 6, 1'00'000), 72'500 + 48 * 250 + 62'500);
    EXPECT_EQ(death(144, 144, 12, 0), 0);
}

TEST_F(Plan165, FindsTheSumForATarget)
{
    const Found atTheEnd = plan->CalcSAForTargetAmount(At(10, 120, 120, 0), 1'00'000);
    // Over ten years the yield is 0.6 of the sum, and the search takes the first sum that reaches
    // the target, so it may give more than was asked.
    EXPECT_EQ(atTheEnd.value, 1'75'000);    // 1,62,500 yield 97,500
    EXPECT_EQ(atTheEnd.achieved, 1'05'000);
    EXPECT_EQ(plan->CalcSAForTargetAmount(At(10, 120, 120, 0), 0).value, 62'500);     // the least
    EXPECT_EQ(plan->CalcSAForTargetAmount(At(9, 108, 108, 0), 1'00'000).value, 0);    // no row: nothing is ever reached
}

TEST_F(Plan165, AllowsWithdrawals)
{
    const struct {
        int months;
        Money sum, allowed;
    } cases[] = {{48, 87'500, 0}, {48, 1'00'000, 7'425}};    // 1,200 and 1,800 a year above the least premium
    for (const auto& c : cases) EXPECT_EQ(plan->GetWithdrawableAmount(At(12, c.months, c.months, c.sum), {}), c.allowed) << c.sum;
    // Of 3,000 above it, each 600 bring 2,475; two such steps are the least.
    for (const auto& [requested, allowed] : {std::pair(100, 4'950), {4'950, 4'950}, {4'951, 7'425}, {12'000, 12'375}, {50'000, 12'375}}) {
        BenefitArgs args = At(12, 48, 48, 1'25'000);
        args.Requested = requested;
        EXPECT_EQ(plan->GetWithdrawableAmount(args, {}), Money(allowed)) << requested;
    }
    // After 35 months it is too early to withdraw anything.
    EXPECT_FALSE(plan->GetWithdrawableAmount(At(12, 35, 35, 1'00'000), {}));
    BenefitArgs args = At(12, 0, 0, 1'00'000);
    args.Withdrawals = {{args.DOC.addYears(4), 7'425}};
    EXPECT_TRUE(plan->AreWithdrawalsCovered(args));
    // One rupee above what 1,00,000 allows after four years, and the withdrawals are no longer
    // covered.
    args.Withdrawals[0].Amount = 7'426;
    EXPECT_FALSE(plan->AreWithdrawalsCovered(args));
    // What is withdrawn lowers the premium: 1,800 a year buy as much.
    args.Withdrawals[0].Amount = 7'425;
    // 400 a month become 250, so the premium is the one for a sum of 62,500.
    EXPECT_EQ(plan->CalcPremiumAfterWithdrawals(args), 2'940);
}

// 6,00,000: a sixth at the end, a third on death.
TEST_F(GuaranteedMaturity, Plan195)
{
    AddRates(195, {.ages = {30}, .terms = {5, 10}, .ppts = {1}});    // 16,530
    const auto plan = MakePlan(195);
    const auto at = [](int months, int term = 5) { return At(term, 12, months, 6'00'000, "P"); };
    // Three full years count after 41 months: 9,000 each over five years and 10,000 each over ten.
    // A term of seven years has no additions.
    for (const auto& [term, additions] : {std::pair(5, 27'000), {10, 30'000}, {7, 0}})
        EXPECT_EQ(plan->CalcGuaranteedAddition(at(41, term), {}), additions) << term;
    // In the first year death pays the whole 6,00,000, later a third of it, each with additions
    // that include the running year. At 60 months the policy matures with a sixth, 45,000 and
    // another 100, and neither value is due afterwards.
    const struct {
        int months;
        Money maturity, death;
    } cases[] = {{0, 0, 6'09'000}, {12, 0, 2'18'000}, {59, 0, 2'45'000}, {60, 1'45'100, 0}, {72, 0, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(plan->CalcMaturityValue(at(c.months)), c.maturity) << c.months;
        EXPECT_EQ(plan->CalcDeathClaimValue(at(c.months)), c.death) << c.months;
    }
    EXPECT_EQ(plan->CalcDeathClaimValue(at(60, 10)), 2'00'000 + 60'000 + 100);
    EXPECT_EQ(plan->CalcPaidUpValue(at(36)), 1'00'000 + 27'000) << "not what death would pay";

    BenefitArgs args = at(60);
    args.LoyaltyRate = 50;
    args.LoyaltyBasis = "S";
    // On basis S the 50 are per thousand of the 1,00,000 due at maturity, on basis P they are a
    // percentage of the premium of 16,530.
    EXPECT_EQ(plan->CalcLoyaltyAddition(args), 5'000);
    args.LoyaltyBasis = "P";
    EXPECT_EQ(plan->CalcLoyaltyAddition(args), 8'265);    // half of the premium
    args.HasLoyaltyAddition = false;
    EXPECT_EQ(plan->CalcLoyaltyAddition(args), 0);

    // A single premium counts whole at 90 %. Of yearly ones the first is left out and 30 % of the
    // rest count.
    const struct {
        const char* mode;
        Money premium, value;
        QStringList lines;
    } values[] = {
        {"P", 50'000, 45'000, {"Annual Premium :50000.00", "Total Premium : (50000.00*1)", "Guranteed Value :50000.00 * 0.9 = 45000"}},
        {"Y", 10'000, 6'000, {"Annual Premium :10000.00", "Total Premium : (10000.00*3) - 10000.00", "Guranteed Value :20000.00 * 0.3 = 6000"}}};
    for (const auto& c : values) {
        args = At(5, 36, 36, 6'00'000, c.mode);
        args.Premium = c.premium;
        Working working;
        EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(args, working), c.value);
        EXPECT_EQ(working.Lines(), c.lines);
    }
    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 195");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t5\t3\t70"});
    // 70 % of the paid-up value of 1,27,000.
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(at(36), NoWorking), 88'900);
}

TEST_F(GuaranteedMaturity, Plan199)
{
    Amounts(199, {{5, 1'400}, {7, 1'600}, {10, 2'000}});
    const auto plan = MakePlan(199);
    // The stored amount is for 5,000 of sum assured: 1,20,000 give 24 × 1,400 = 33,600. Larger
    // sums get more for each 5,000, so 2,50,000 give 50 × 1,456 = 72,800. Over seven years 5
    // rupees less of sum cost some 1,200 at maturity.
    const struct {
        int term;
        Money sum, amount;
    } cases[] = {{5, 2'50'000, 72'800}, {7, 2'49'995, 82'998}, {7, 2'50'000, 84'200}, {10, 5'00'000, 2'17'000}, {5, 1'20'000, 33'600}};
    for (const auto& c : cases) EXPECT_EQ(plan->CalcMaturitySA(At(c.term, 0, 0, c.sum), c.sum), c.amount) << c.term << ' ' << c.sum;
    EXPECT_EQ(plan->CalcPremiumWithWorking(At(5, 0, 0, 2'50'000)), 50'000);

    // Death pays the sum assured in the first year only; from the twelfth month on it pays the
    // maturity amount.
    for (const auto& [months, claim] : {std::pair(11, 2'50'000), {12, 72'800}, {59, 72'800}, {60, 0}})
        EXPECT_EQ(plan->CalcDeathClaimValue(At(5, months, months, 2'50'000)), claim) << months;
    EXPECT_EQ(plan->CalcPaidUpValue(At(5, 12, 36, 2'50'000, "P")), 72'800);
    BenefitArgs args = At(5, 60, 60, 2'50'000);
    EXPECT_EQ(plan->CalcMaturityValue(args), 72'800);
    args.LoyaltyRate = 50;
    args.LoyaltyBasis = "M";
    EXPECT_EQ(plan->CalcMaturityValue(args), 72'800 + 3'640);
    args.LoyaltyRate = 51;
    // 51 ‰ of 72,800 are 3,712.80.
    EXPECT_EQ(plan->CalcMaturityValue(args), 72'800 + 3'713) << "in whole rupees";
    args.AsOnDate = args.AsOnDate.addDays(-1);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0);

    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 199");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t5\t3\t70"});
    // 70 % of 72,800, the maturity amount.
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(At(5, 36, 36, 2'50'000), NoWorking), 50'960);
}

}
}
