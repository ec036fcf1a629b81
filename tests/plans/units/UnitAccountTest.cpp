/*
 * Checks the rules of a unit account one by one, on a plan stripped of its charges. Bare gives the
 * traits, a test changes a few of them, and Args gives a policy whose yearly premium of 30,000
 * buys 3,000 units at 10. Units runs ProjectUnits without growth, so that 10 rupees stay one unit
 * and the expected figures can be written as sums. Later tests use the same traits for prices,
 * top-up limits, lapse, death claims and a pension bought from the fund.
 */
#include "plans/PlanTest.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/pensions/LinkedPensionPlan.h"

namespace plans {
namespace {

// What plans may change in the account, one thing at a time. At first all of a premium buys units at 10 and nothing is charged.
class UnitAccountTest : public PlanTest {
protected:
    // These rates take effect only where a test sets mortalityPlan to 180, because Bare sets it to
    // 0.
    UnitAccountTest() { AddRows("Mortality", {"PlanInternalNo\tAge\tYlyPremium", "180\t30\t1.2", "180\t31\t1.3", "180\t32\t1.5"}); }

    // Returned by value, so a test or case can change its traits without touching those of the
    // next one.
    static PlanTraits Bare()
    {
        PlanTraits t = UnitLinked(802);
        LockInForFiveYears(t);
        t.unit.allocated = {{{}, 100}};
        t.unit.admin = {};
        t.mortalityPlan = 0;
        return t;
    }
    // The first number sets the date of the valuation, the second the first unpaid date, both in
    // months from commencement. A second number that is not above the first means a premium is due
    // or overdue.
    static BenefitArgs Args(int monthsOn, int monthsPaid)
    {
        BenefitArgs args{Policy(30, 10, 1'20'000, "Y", {2011, 6, 1})};
        args.AsOnDate = args.DOC.addMonths(monthsOn);
        args.FUP = args.DOC.addMonths(monthsPaid);
        args.Premium = 30'000;
        args.NAV = 10;
        return args;
    }
    static Money Units(const PlanTraits& traits, const BenefitArgs& args)
    {
        return UnitLinkedPlan(traits).ProjectUnits(args, {0, args.DOC, args.AsOnDate});
    }
};

TEST_F(UnitAccountTest, Charges)
{
    // Month 0 is charged too, so 12 months mean 13 charges. Mortality on 1,20,000 at 1.2 ‰ is 12 a
    // month, 13.236 with tax, or 1.324 units; at 31 the rate of 1.3 makes it 1.434. With nine
    // premiums to come the sum is 3,90,000 and the charge 4.302 units. Less the fund of 30,000 it
    // is 90,000, or 0.993 units. The guarantee takes 0.4 % of 30,000 a year, 10 a month, or 1.103
    // units with tax.
    const struct {
        const char* what;
        int months;
        void (*change)(PlanTraits& t);
        Money units;
    } cases[] = {
        {"nothing", 23, [](PlanTraits&) {}, 6'000},
        {"tax on what buys none", 0,
         [](PlanTraits& t) {
             // 90 % buys 2,700 units; 10.3 % tax on the other 3,000 rupees is 309 and cancels 30.9
             // of them.
             t.unit.allocated = {{{}, 90}};
         },
         2'669.1},
        {"no tax on it", 0,
         [](PlanTraits& t) {
             t.unit.allocated = {{{}, 90}}, t.unit.allocationTax = Unit::NoTax;
         },
         2'700},
        {"bands by the yearly premium", 0,
         [](PlanTraits& t) {
             // The band begins at exactly the premium paid, which shows that its lower end is
             // included.
             t.unit.allocated = {{{.sum = {30'000, Most}}, 100}};
         },
         3'000},
        {"administration, 3 % more from the third year on", 24,
         [](PlanTraits& t) {
             // Twelve charges of 6 units, twelve of 2, then the first of the third year at 2 units
             // and 3 % more, 2.06.
             t.unit.admin = {{{.policyYear = Only(1)}, 60}, {{.policyYear = {2, 99}}, 20}};
             t.unit.adminTaxed = false;
         },
         9'000 - 12 * 6 - 12 * 2 - 2.06},
        {"administration with tax", 0,
         [](PlanTraits& t) {
             // 100 and 10.3 % tax make 110.30, or 11.03 units.
             t.unit.admin = {{{}, 100}};
         },
         2'988.97},
        {"mortality on the whole sum", 12, [](PlanTraits& t) { t.mortalityPlan = 180, t.unit.risk = Unit::WholeSum; }, 6'000 - 12 * 1.324 - 1.434},
        {"at the entry age", 12, [](PlanTraits& t) { t.mortalityPlan = 180, t.unit.risk = Unit::WholeSum, t.unit.atEntryAge = true; },
         6'000 - 13 * 1.324},
        {"with the premiums to come", 0, [](PlanTraits& t) { t.mortalityPlan = 180, t.unit.risk = Unit::WholeSum, t.unit.premiumsToCome = true; },
         2'995.698},
        {"on the sum at risk", 0, [](PlanTraits& t) { t.mortalityPlan = 180; }, 2'999.007},
        {"on the death benefit", 0, [](PlanTraits& t) { t.mortalityPlan = 180, t.unit.risk = Unit::DeathBenefit; }, 2'998.676},
        {"a guarantee", 0, [](PlanTraits& t) { t.unit.guaranteeCharge = 0.4; }, 2'998.897},
    };
    for (const auto& c : cases) {
        PlanTraits t = Bare();
        c.change(t);
        EXPECT_EQ(Units(t, Args(c.months, 120)), c.units) << c.what;
    }
}

TEST_F(UnitAccountTest, APolicyOfTheLastDayLapsesAfterAMonthToo)
{
    PlanTraits t = Bare();
    t.unit.lapse = LapseInFirstYears();
    t.unit.discontinued = {};
    t.mortalityPlan = 180;
    t.unit.risk = Unit::WholeSum;
    const auto units = [&](int day) {
        BenefitArgs args = Args(0, 0);
        args.DOC = {2011, 1, day};
        args.FUP = {2012, 1, day};
        // By this day both starts have had 20 monthly dates, the first included. Equal units
        // therefore mean that both lapsed after the same number of charges, though 31 January has
        // no same day in February.
        args.AsOnDate = {2012, 8, 31};
        return Units(t, args);
    };
    EXPECT_EQ(units(31), units(15));
}

TEST_F(UnitAccountTest, ChargesThatChangeOnceAYear)
{
    PlanTraits t = Bare();
    t.unit.order = Unit::YearByYear;
    t.mortalityPlan = 180;
    t.unit.risk = Unit::WholeSum;
    // Both bands fit the first year and 60 is charged, so the first band that fits wins; from the
    // second year on only the one of 20 is left.
    t.unit.admin = {{{.policyYear = Only(1)}, 60}, {{}, 20}};
    t.unit.adminGrowth = 0;
    t.unit.adminTaxed = false;
    t.topUp = true;
    t.unit.topUp = {{{}, 100}};
    BenefitArgs args = Args(13, 24);
    // The first top-up buys 100 units. The second falls a month after the valuation and must buy
    // none.
    args.TopUps = {{args.DOC.addDays(40), 1'000}, {args.DOC.addMonths(14), 5'000}};
    // A month of the first year costs 6 units for administration and 1.324 for mortality, one of
    // the second 2 and 1.434. Months 12 and 13 are the two at the higher age.
    EXPECT_EQ(Units(t, args), 6'100 - 12 * 7.324 - 2 * 3.434);
}

TEST_F(UnitAccountTest, TopUps)
{
    PlanTraits t = Bare();
    BenefitArgs args = Args(6, 120);
    const QDate month = args.DOC.addMonths(2), day = args.DOC.addDays(40);
    // The dates tell the rules apart: commencement, two on a day between monthly dates, one on a
    // monthly date and one after the valuation.
    args.TopUps = {{args.DOC, 1'000}, {day, 2'000}, {day, 4'000}, {month, 8'000}, {args.DOC.addMonths(7), 16'000}};
    EXPECT_EQ(Units(t, args), 3'000) << "none allowed";
    t.topUp = true;
    t.unit.topUp = {{{}, 98}};
    // 98 % of 1,000 buys 98 units, and tax on the other 20 rupees takes 0.206. The 8,000 on a
    // monthly date buys 784 untaxed; the two of day 40 buy nothing.
    EXPECT_EQ(Units(t, args), 3'000 + (98 - 0.206) + 784) << "on monthly dates, and taxed on a due date";
    t.unit.order = Unit::TopUpsLast;
    // Now the top-up at commencement drops out, and of the two on one day the first in the list
    // counts: 98 % of 2,000 is 196 units.
    EXPECT_EQ(Units(t, args), 3'000 + 196 + 784) << "after commencement, one a day";

    const struct {
        Unit::MostTopUp rule;
        Money most;
    } cases[] = {{Unit::NoTopUp, 0},
                 {Unit::AnyTopUp, 9'99'99'99'999},
                 {Unit::PremiumsOfTerm, 3'00'000},
                 {Unit::ShareOfPremiums, 15'000},
                 {Unit::RestOfShare, 12'000}};
    args = Args(24, 24);
    // Two premiums, 60,000, are paid and 25 % of them is 15,000. The 3,000 already topped up
    // leaves 12,000; the 1,000 on the day of valuation itself is not taken off.
    args.TopUps = {{args.DOC.addMonths(23), 3'000}, {args.DOC.addMonths(24), 1'000}};
    t.unit.topUpPercent = 25;
    t.unit.topUpEndsBefore = 5;
    for (const auto& c : cases) {
        t.unit.mostTopUp = c.rule;
        EXPECT_EQ(UnitLinkedPlan(t).GetMaxTopUps(args), c.most) << c.rule;
    }
    t.unit.mostTopUp = Unit::AnyTopUp;
    EXPECT_EQ(UnitLinkedPlan(t).GetMaxTopUps(Args(60, 60)), 0);
}

TEST_F(UnitAccountTest, Prices)
{
    const auto price = [](const PlanTraits& t, const BenefitArgs& args, Money yearly) {
        return UnitLinkedPlan(t).ProjectPrice(args, {yearly, args.DOC, args.AsOnDate});
    };
    PlanTraits t = Bare();
    // Whole years alone raise this price: 23 months at 8 % give one step, from 10 to 10.8.
    EXPECT_EQ(price(t, Args(23, 120), 8), 10.8);
    EXPECT_EQ(price(t, Args(-3, 120), 8), 10);
    t.unit.growthBeforeStart = -1;
    // With -1 a date before commencement is one step back, 10 / 1.08.
    EXPECT_EQ(price(t, Args(-3, 120), 8), 9.2593);

    t = Bare();
    t.unit.price = Unit::Monthly;
    t.unit.growthStopped = 5;
    // 12 % a year is 1 % a month, 10 × 1.01 × 1.01. In the next case one of the two months grows
    // at 5 % a year: 10 × 1.01 × 1.004167.
    EXPECT_EQ(price(t, Args(2, 120), 12), 10.201);
    EXPECT_EQ(price(t, Args(2, 0), 12), 10.1421) << "less, two months after premiums stopped";

    t = Bare();
    t.unit.price = Unit::History;
    t.unit.bestOfFirstSeven = true;
    BenefitArgs args = Args(0, 120);
    // Before the first entry the price is NAV, then that of the latest entry. A full year after
    // the last one growth sets in, 11 × 1.08 = 11.88.
    args.NAVHistory = {{{2012, 1, 1}, 12}, {{2013, 1, 1}, 11}};
    for (const auto& [date, expected] :
         {std::pair(QDate(2011, 12, 31), Money(10)), {{2012, 6, 1}, 12}, {{2013, 12, 31}, 11}, {{2014, 1, 1}, 11.88}}) {
        args.AsOnDate = date;
        EXPECT_EQ(price(t, args, 8), expected) << date.toString().toStdString();
    }
    args.AsOnDate = args.DOC.addYears(10);
    args.Units = 100;
    // Seven entries have 12 as their highest price, and the eighth, at 99, must not count: 100
    // units pay 1,200.
    args.NAVHistory.resize(7, {{2014, 1, 1}, 9});
    args.NAVHistory.push_back({{2014, 2, 1}, 99});
    EXPECT_EQ(UnitLinkedPlan(t).CalcMaturityValue(args), 1'200);
}

// Two years to revive within the first three, then as long as the fund holds a yearly premium.
TEST_F(UnitAccountTest, FundsThatEndAfterARevivalPeriod)
{
    PlanTraits t = Bare();
    EndAfterRevivalPeriod(t.unit, Base::AnnualPremium);
    const UnitLinkedPlan plan(t);
    const struct {
        int paid, months;
        Money units;
        bool ended;
    } cases[] = {{12, 36, 1, false},     {12, 37, 1, true},     {24, 47, 1, false}, {24, 48, 1, true},
                 {48, 60, 3'000, false}, {48, 60, 2'999, true}, {60, 60, 1, true}};
    // At a price of 10, 3,000 units are just one yearly premium and keep the policy going after
    // five years; 2,999 end it.
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.paid);
        args.Units = c.units;
        EXPECT_EQ(plan.IsPastLockIn(args, args.AsOnDate), c.ended) << c.paid << ' ' << c.months << ' ' << c.units;
    }
}

TEST_F(UnitAccountTest, ChargesOfALapsedPolicy)
{
    // Without a grace of its own the plan follows the common status: lapsed, and before five years nothing is paid.
    PlanTraits common = Bare();
    common.unit.lapse = common.unit.discontinued = {};
    BenefitArgs lapsed = Args(36, 12);
    lapsed.Units = 1'000;
    // The fund of 10,000 is smaller than the yearly premium, so the charge of 4 % is taken on the
    // fund: 400.
    EXPECT_EQ(UnitLinkedPlan(common).CalcDeathClaimValue(lapsed), 9'600);
    common.death.lapsed = Death::PaidUpValue;
    EXPECT_EQ(UnitLinkedPlan(common).CalcDeathClaimValue(lapsed), 0);

    // The last premium on 1 June 2012; 61 days later the policy is discontinued.
    const struct {
        Unit::Idle charged;
        Unit::End account;
        int months;    // in which the charge is taken
    } cases[] = {{Unit::NoCharges, Unit::AfterMonth, 14},
                 {Unit::AdminOnly, Unit::AfterMonth, 15},
                 {Unit::AllCharges, Unit::AfterMonth, 15},
                 {Unit::AllCharges, Unit::BeforeMonth, 14},
                 {Unit::AllCharges, Unit::GoesOn, 37}};
    // 6,000 units are the premiums of June 2011 and June 2012. Fourteen charges run from 1 June
    // 2011 to 1 July 2012, a fifteenth is that of 1 August, when the policy is discontinued, and
    // 37 go on to the valuation. Each is 100 with tax, 11.03 units.
    for (const auto& c : cases) {
        PlanTraits t = Bare();
        t.unit.admin = {{{}, 100}};
        t.unit.adminGrowth = 0;
        t.unit.whenLapsed = c.charged;
        t.unit.account = c.account;
        EXPECT_EQ(Units(t, Args(36, 12)), 6'000 - c.months * 11.03) << c.charged << c.account;
    }
}

// The fund buys the annuity.
TEST_F(UnitAccountTest, Pensions)
{
    // The rows are for 40, the age of a holder of 30 after the ten years of the term.
    AddRows("BasicPremiumAnnuity", {"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate",
                                    "189\t40\t141\tM\t0\t99\t72", "189\t40\t149\tM\t0\t99\t72"});
    PlanTraits t = LinkedPension(181);
    t.annuityPlan = 189;
    t.borrowedIncentive = {{{{}, 0.5}}};
    const LinkedPensionPlan plan(t);
    const struct {
        int option, months;
        bool cash;
        Money value, onDeath;
    } cases[] = {{141, 119, true, 0, 5'20'000},
                 {141, 120, true, 4'00'000, 0},
                 {141, 120, false, 0, 0},
                 {141, 121, false, 2'417, 0},
                 {149, 145, false, 2'417, 4'00'000}};
    // The fund is 4,00,000. Before the end, death pays it with the sum of 1,20,000. As an annuity
    // it yields 72 + 0.5 per thousand, 29,000 a year or 2,417 a month, first paid a month after
    // the end. Option 149 also returns the 4,00,000 on death, option 141 does not.
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, 120);
        args.AnnuityMode = "M";
        args.AnnuityOptionInternalNo = c.option;
        args.CashOption = c.cash;
        args.Units = 25'000;
        args.NAV = 16;
        EXPECT_EQ(plan.CalcMaturityValue(args), c.value) << c.option << ' ' << c.months;
        EXPECT_EQ(plan.CalcDeathClaimValue(args), c.onDeath) << c.option << ' ' << c.months;
        Working working;
        plan.CalcAnnuityWithWorking(args, working);
        EXPECT_EQ(working.Lines().mid(0, 3),
                  (QStringList{"Age : 30", "Cash Option : 400000.00", "Annuity Basic Rate + Annuity LargeSum Rebate: 72.50"}));
    }
}

}
}
