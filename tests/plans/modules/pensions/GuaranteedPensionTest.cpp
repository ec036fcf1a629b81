/*
 * Checks plan 803 with a holder of 30 whose policy vests after ten years. A helper turns two month
 * counts into the date looked at and the date up to which premiums are paid, and the gap between
 * them decides whether the fund is in force or discontinued. The tests then set units, ages or the
 * cash option on these arguments and compare what the plan returns for checks, projection,
 * annuity, surrender and death. Tests in which an annuity is paid add the rate rows first.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class GuaranteedPensionTest : public PlanTest {
protected:
    // 24,000 a year from 1 June 2011 on, at a price of 10.
    static BenefitArgs Args(int monthsOn, int monthsPaid, const QString& mode = "Y", Money premium = 24'000)
    {
        BenefitArgs args{Policy(30, 10, 0, mode, {2011, 6, 1})};
        if (mode == "P") args.PremiumPayingTerm = 1;
        // Both count from the start: 6 on and 12 paid is up to date, while 15 on and 12 paid
        // leaves a premium three months overdue.
        args.AsOnDate = args.DOC.addMonths(monthsOn);
        args.FUP = args.DOC.addMonths(monthsPaid);
        args.Premium = premium;
        args.FundInternalNo = 10;
        args.NAV = 10;
        args.AnnuityMode = "Y";
        args.AnnuityOptionInternalNo = 141;
        args.MaturityAge = 40;
        return args;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(803);
};

TEST_F(GuaranteedPensionTest, ChecksPremiumsAndAges)
{
    const struct {
        const char* mode;
        Money premium;
        int message;
    } premiums[] = {{"P", 25'000, 193}, {"P", 30'500, 119},   {"Y", 12'000, 195}, {"E", 1'250, 190},
                    {"E", 1'510, 209},  {"Y", 1'10'000, 210}, {"Y", 15'000, 0}};
    for (const auto& c : premiums) EXPECT_EQ(plan->CheckMode(Args(0, 0, c.mode, c.premium)), c.message) << c.mode << c.premium;

    // Vesting may be at 85 but not at 90: 50 + 35 passes and 50 + 40 brings 206. CheckEntryAge
    // looks at the entry age alone, so it accepts both.
    for (const auto& [age, term, messages] : {std::tuple(17, 30, "76"), {76, 10, "207"}, {50, 40, "206"}, {50, 35, ""}}) {
        TPolicyDetail policy = Args(0, 0);
        policy.HolderBirthDate = policy.DOC.addYears(-age);
        policy.Term = term;
        policy.Annuity = 3'000;
        EXPECT_EQ(Join(plan->ValidatePolicy(policy)), messages) << age;
        EXPECT_EQ(plan->CheckEntryAge(policy), age >= 18 && age <= 75) << age;
    }
    TPolicyDetail insured = Args(0, 0);
    insured.SumAssured = 1'00'000;
    insured.Annuity = 2'999;
    EXPECT_EQ(Join(plan->ValidatePolicy(insured)), "152,208");
    // For a holder of 30 the longest term of 55 ends at 85 again, and 46 entries from 10 to 55
    // leave no year out.
    const std::vector<int> terms = plan->GetTermList(30, insured.DOC);
    EXPECT_EQ(terms.front(), 10);
    EXPECT_EQ(terms.back(), 55);
    EXPECT_EQ(terms.size(), 46u);
}

// 93.25 % of 24,000 buy 2,238 units; the tax on the rest cancels 16.686. The month costs 30 and 12.958 for the fund, with tax 47.3827.
TEST_F(GuaranteedPensionTest, KeepsAnAccount)
{
    const BenefitArgs args = Args(0, 120);
    // In units this is 2,238 - 16.686 - 4.73827, to three places. The projection starts and ends
    // on the same day, so the first month is charged at once and nothing has grown yet.
    EXPECT_EQ(plan->ProjectUnits(args, {8, args.DOC, args.AsOnDate}), 2216.576);
    EXPECT_EQ(plan->GetMaxTopUps(Args(59, 60)), 9'99'99'99'999);
    EXPECT_EQ(plan->GetMaxTopUps(Args(60, 60)), 0);
}

TEST_F(GuaranteedPensionTest, GuaranteesThePremiums)
{
    // The fund is only 100 * 10 = 1,000, so the guarantee decides: ten yearly premiums of 10,000,
    // compounded at 3 %, come to 1,18,078.
    BenefitArgs args = Args(120, 120, "Y", 10'000);
    args.Units = 100;
    EXPECT_EQ(plan->CalcAnnuityAmount(args), 1'18'078);
    args.CashOption = true;
    EXPECT_EQ(plan->CalcMaturityValue(args), 1'18'078);
    args.Units = 20'000;
    EXPECT_EQ(plan->CalcMaturityValue(args), 2'00'000) << "the fund is worth more";
    args.AsOnDate = args.DOC.addMonths(132);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0) << "no annuity for who took the cash";
    // A single premium counts although the paid-up date is still the start: 1,00,000 * 1.03^10 =
    // 1,34,392.
    BenefitArgs single = Args(120, 0, "P", 1'00'000);
    EXPECT_EQ(plan->CalcAnnuityAmount(single), 1'34'392);
}

// Vesting ages above 79 have the rates of 79.
TEST_F(GuaranteedPensionTest, PaysAnAnnuity)
{
    AddRows("BasicPremiumAnnuity", {"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate",
                                    "189\t40\t141\tY\t0\t99\t70", "189\t79\t141\tY\t0\t99\t100"});
    BenefitArgs args = Args(132, 120);
    args.Units = 40'000;    // 4,00,000
    // Month 132 is the first anniversary of vesting: 4,00,000 * (70 + 3.75) / 1000 = 29,500.
    EXPECT_EQ(plan->CalcMaturityValue(args), 29'500) << "with 3.75 ‰ for a large price";
    args.HolderBirthDate = args.DOC.addYears(-72);
    args.MaturityAge = 82;
    EXPECT_EQ(plan->CalcMaturityValue(args), 41'500);
    args.AsOnDate = args.DOC.addMonths(131);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0) << "a year after vesting";
}

TEST_F(GuaranteedPensionTest, DiscontinuedFundsAreHeldForFiveYears)
{
    // In force, a surrender costs a tenth of 24,000, but 3,000 rather than 6,000 for 60,000, and
    // death costs nothing. Once the fund is discontinued, death gets the reduced amount too:
    // 48,320 * 1.035^4 = 55,448.3114.
    const struct {
        int months, paid;
        Money premium, surrender, death;    // of 50,000
    } cases[] = {{6, 12, 24'000, 47'600, 50'000},
                 {6, 12, 60'000, 47'000, 50'000},
                 {15, 12, 24'000, 48'320, 48'320},              // 7 % of 24,000 less
                 {60, 12, 24'000, 55'448.3114, 55'448.3114},    // and four anniversaries with 3.5 %
                 {61, 12, 24'000, 0, 55'448.3114}};             // paid out, but for the annuity that it buys
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.paid, "Y", c.premium);
        args.Units = 5'000;
        EXPECT_EQ(plan->CalcSurrenderValue(args), c.surrender) << c.months << ' ' << c.premium;
        EXPECT_EQ(plan->CalcDeathClaimValue(args), c.death) << c.months << ' ' << c.premium;
    }
}

// Only the last premium is missing: the fund was set aside 60 days later, and buys its annuity from then on.
TEST_F(GuaranteedPensionTest, DiscontinuedFundsOutlastTheTerm)
{
    AddRows("BasicPremiumAnnuity", {"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate",
                                    "189\t39\t141\tY\t0\t99\t60", "189\t40\t141\tY\t0\t99\t70"});
    // The premium of 1 June 2020 is missing, so the fund is set aside on 31 July 2020, and a year
    // has passed by month 122 but not by 121. The 3,500 are 70 ‰ of 50,000, from the row for 40;
    // the one for 39 would give 3,000.
    for (const auto& [months, due] : {std::pair(111, 50'000), {121, 50'000}, {122, 3'500}}) {
        BenefitArgs args = Args(months, 108);
        args.Units = 5'000;
        EXPECT_EQ(plan->CalcMaturityValue(args), due) << months;
    }
}

}
}
