/*
 * Checks plan 140, a linked plan that buys units with what is left of each premium after its
 * costs. Args describes a policy by the months since it began and the months paid for, and the
 * tests turn that into prices, units, claims and surrender values. Most expected figures follow
 * from a price of 10, a selling price 5 % lower and the costs in the fixture's rows.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class Plan140Test : public PlanTest {
protected:
    Plan140Test()
    {
        AddRows("Mortality", {"PlanInternalNo\tAge\tYlyPremium\tHlyPremium", "140\t30\t50\t26"});
        AddRows("Expense", {"PlanInternalNo\tMode\tSumAssured\tTotalCharge", "140\tY\t50000\t100", "140\tP\t50000\t100", "140\tH\t50000\t60"});
    }
    static BenefitArgs Args(int months, int paid, const QString& mode = "Y", Money premium = 10'000)
    {
        BenefitArgs args{Policy(30, 10, 50'000, mode, {2002, 6, 1})};
        args.AsOnDate = args.DOC.addMonths(months);
        args.FUP = args.DOC.addMonths(paid);
        args.Premium = premium;
        args.AccidentAmount = 50'000;
        args.NAV = 10;
        return args;
    }
    // This initializer runs before the body of the constructor adds its rows, so the plan has to
    // read them when it is asked for a value, not when it is made.
    const std::unique_ptr<TDMPlan> plan = MakePlan(140);
};

// Each premium costs 100, 50 for the life and 25 for accidents. The price grows by 8 % less 1 % for every due date reached.
TEST_F(Plan140Test, KeepsAnAccount)
{
    const BenefitArgs args = Args(30, 36);
    // The first day and the first anniversary are both due dates, so the price grows twice: 10 *
    // 1.08 * 0.99 is 10.692, and the same again gives 11.4319.
    EXPECT_EQ(plan->ProjectPrice(args, {8, args.DOC, args.DOC.addYears(1)}), 11.4319);
    EXPECT_EQ(plan->GetBidPrice(11.4319), 10.86);
    // Three premiums fall within 30 months. Each leaves 9,825, which buys units at 10.692, 11.4319
    // and 12.223: 918.911 + 859.437 + 803.812.
    EXPECT_EQ(plan->ProjectUnits(args, {8, args.DOC, args.AsOnDate}), 2582.16);
    EXPECT_EQ(plan->CalcUnitsAllocated(Args(0, 6, "H"), {args.DOC, 5'098.50}), 500) << "60, 26 and 12.50";

    BenefitArgs single = Args(18, 0, "P", 50'000);
    // 49,825 buys 4,660.026 units at 10.692. The first anniversary has no premium to take the 175
    // from, so 16.114 units are sold at 10.86.
    EXPECT_EQ(plan->ProjectUnits(single, {8, args.DOC, single.AsOnDate}), 4643.912);
    // The second top-up falls after the 18 months asked about and must not count. The first buys
    // at 10.86, free of costs.
    single.TopUps = {{args.DOC.addMonths(15), 5'000}, {args.DOC.addMonths(19), 5'000}};
    EXPECT_EQ(plan->ProjectUnits(single, {8, args.DOC, single.AsOnDate}), 4643.912 + 460.405);
    single.NAV = 11.4319;
    EXPECT_EQ(plan->CalcUnitsAllocated(single, {args.DOC.addMonths(15), 5'000, true}), 460.405);
}

TEST_F(Plan140Test, Pays)
{
    // Death pays the fund of 9,500, accident cover of 50,000 and a share of the sum: 30 % up to
    // six months, 60 % after that and all of it from a year. So seven months give 9,500 + 50,000 +
    // 30,000. The 1,12,000 has 2,500 more, 5 % of the sum. A lapsed policy gets the fund alone.
    const struct {
        int months, paid;
        const char* mode;
        Money death, surrender;    // of 1,000 units, sold at 9.50
    } cases[] = {{5, 6, "H", 74'500, 7'980},     {7, 5, "Y", 9'500, 9'500},        {6, 12, "Y", 74'500, 8'550},      {7, 12, "Y", 89'500, 8'550},
                 {12, 24, "Y", 1'09'500, 8'930}, {108, 108, "Y", 1'09'500, 9'500}, {108, 120, "Y", 1'12'000, 9'500}, {108, 12, "P", 1'12'000, 9'500},
                 {47, 12, "P", 1'09'500, 9'358}, {48, 12, "P", 1'09'500, 9'405},   {49, 12, "P", 1'09'500, 9'500},   {120, 120, "Y", 0, 9'500}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.paid, c.mode);
        args.Units = 1'000;
        EXPECT_EQ(plan->CalcDeathClaimValue(args), c.death) << c.months << c.mode;
        EXPECT_EQ(plan->CalcSurrenderValue(args), c.surrender) << c.months << c.mode;
    }
    BenefitArgs args = Args(120, 120);
    args.Units = 1'000;
    EXPECT_EQ(plan->CalcMaturityValue(args), 12'000);
    args.FUP = args.DOC.addMonths(108);
    EXPECT_EQ(plan->CalcMaturityValue(args), 9'500) << "the fund alone, once premiums have stopped";
    args.AsOnDate = args.AsOnDate.addDays(-1);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0);
}

TEST_F(Plan140Test, Limits)
{
    const struct {
        const char* mode;
        Money premium, sum;
        const char* messages;
    } cases[] = {{"Y", 10'000, 49'000, "5"},  {"P", 20'000, 19'000, "16"}, {"Y", 10'000, 10'01'000, "39"}, {"P", 15'000, 50'000, "31"},
                 {"P", 22'000, 50'000, "68"}, {"H", 2'000, 50'000, "67"},  {"H", 2'600, 50'000, "68"},     {"Y", 1'00'500, 50'000, "67"},
                 {"Y", 10'200, 50'000, "68"}, {"Y", 10'000, 50'000, ""}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Args(0, 0, c.mode, c.premium);
        policy.SumAssured = c.sum;
        EXPECT_EQ(Join(plan->ValidatePolicy(policy)), c.messages) << c.mode << c.premium << c.sum;
    }
    EXPECT_EQ(plan->GetMaxAccidentSA(Args(0, 0)), 10'00'000);
    TPolicyDetail child = Args(0, 0);
    child.HolderBirthDate = child.DOC.addYears(-12);
    EXPECT_EQ(plan->GetMaxAccidentSA(child), 10'00'000);
    EXPECT_TRUE(plan->CheckEntryAge(child));
    // A day short of twelve years is refused.
    child.HolderBirthDate = child.HolderBirthDate.addDays(1);
    EXPECT_THROW(plan->CheckEntryAge(child), DatabaseError);
}

}
}
