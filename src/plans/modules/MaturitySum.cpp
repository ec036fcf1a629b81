/*
 * Describes plan 826, which is quoted by its maturity sum. SoldByMaturitySum turns the traditional
 * traits into those of a single-premium design, and Plan826 then adds the limits, rebates, payouts
 * and loan shares, with no class of its own.
 */
#include "plans/Modules.h"

namespace plans {
namespace {

// A single premium buys a sum that is paid at maturity; ten times that premium are paid on death.
PlanTraits SoldByMaturitySum(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.switches.FQuotedByMaturitySA = true;
    t.backdating = Backdating::Rounded;
    t.serviceTax = Always;
    t.notes = {"IDS_40"};
    t.fixedRate = 100;
    t.sumRebateOf = PremiumTraits::OfMaturitySum;
    t.modeChecks = {};
    t.accident.ceiling = 0;
    t.benefitSum = {.percent = 90, .rounded = true, .lessPremium = false, .withRiders = false};

    t.loyalty.basisCodes = "M, N";
    t.loyalty.yearsLess = 4;
    t.loyalty.beforeEnd = 5;
    t.maturity = {.of = Maturity::MaturitySum, .parts = WithLoyalty, .unpaidYearsToo = true};
    t.whenPaidUp = {WhenPaidUp::Full, WhenPaidUp::Full, WhenPaidUp::Full, WhenPaidUp::Full};
    t.death.planFactor = Death::Unused;
    t.death.parts = WithLoyalty;

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    t.gsv.form = GuaranteedValue::ShareOfPremiums;
    // Count 0 gives 70 % of the premium and other counts 90 %: for 1'00'000 that is 70'000 at
    // first and 90'000 afterwards.
    t.gsv.single = {{{.count = Only(0)}, 70}, {{}, 90}};
    t.gsv.lines = GuaranteedValue::NoLines;
    t.gsv.benefits = 100;
    t.gsv.notBelowZero = false;
    t.ssv.form = SpecialValue::OfMaturitySum;
    t.ssv.rounded = false;
    t.loan.of = Loan::SurrenderValue;
    t.loan.ifRowAllows = t.loan.wholeRupees = false;
    t.loan.least = 0;
    t.loan.percentInArrears = {};
    t.loan.interest = {{{.doc = {{2013, 4, 1}, {2017, 6, 8}}}, 10.5}, {{}, 10}};
    return t;
}

PlanTraits Plan826()
{
    PlanTraits t = SoldByMaturitySum(826);
    t.maturitySum = {.term = 12, .ppt = 1, .step = 5'000, .least = 60'000};
    // Below keeps the bands apart, so a sum of exactly 4'00'000 falls in the second and gets -20.
    t.sumRebate = {{{.sum = {1'50'000, Below(4'00'000)}}, -15}, {{.sum = {4'00'000, Most}}, -20}};
    t.sumChecks = {{268, Of::MaturitySum, Is::Below, {60'000}}, {269, Of::MaturitySum, Is::NotMultiple, {5'000}}};
    // 15 and 20 percent are paid after 10 and 11 years, which leaves the 65 percent set next for
    // maturity at 12; the three add up to 100 and have to change together.
    t.payouts = {{Payout::MonthsFromStart, 120, 15}, {Payout::MonthsFromStart, 132, 20}};
    t.maturity.percent = 65;
    t.ssv.early = {{{.count = Only(1)}, 20.31}, {{.count = Only(2)}, 40.64}, {{.count = Only(3)}, 42.23}};
    t.ssv.lessBenefits = true;
    t.loan.percent = {{{.count = Only(1)}, 0}, {{.count = {2, 3}}, 50},   {{.count = {4, 6}}, 60},
                      {{.count = {7, 9}}, 70}, {{.count = {10, 12}}, 90}, {{}, 100}};
    return t;
}
}

Modules MaturitySumPlans() { return {{826, Data<Plan826>}}; }

}
