#include "plans/Modules.h"
#include "plans/modules/Rebates.h"

namespace plans {
namespace {

// The four designs of money-back plans, by term. A paid-up policy keeps what its premiums have earned since the last payout: `shares`
// are percent of the sum assured from the third year on, `paidOut` what is left when the payout of that year was due already.
struct Design {
    int term, payoutEvery;
    Money payout, atEnd, yearly;    // percent; yearly: ‰ for months of a year
    std::vector<Money> shares;
    std::vector<std::pair<int, Money>> paidOut;
};
const Design designs[] = {
    {12, 4, 20, 60, 100, {30, 30, 15, 25, 35, 35, 30, 40, 50, 50}, {{4, 5}, {8, 20}, {12, 0}}},
    {15, 5, 25, 50, 85, {25.5, 34, 34, 8.5, 17, 25.5, 34, 34, 16, 24.5, 33, 41.5, 41.5}, {{5, 0}, {10, 7.5}, {15, 0}}},
    {20, 5, 20, 40, 70, {21, 28, 28, 7, 14, 21, 28, 28, 7, 14, 21, 28, 28, 12, 19, 26, 33, 33}, {{5, 0}, {10, 0}, {15, 5}, {20, 0}}},
    {25,
     5,
     15,
     40,
     62,
     {18.6, 24.8, 24.8, 6.2, 12.4, 18.6, 24.8, 24.8, 6.2, 12.4, 18.6, 24.8, 24.8, 6.2, 12.4, 18.6, 24.8, 24.8, 15.2, 21.4, 27.6, 33.8, 33.8},
     {{5, 0}, {10, 0}, {15, 0}, {20, 9}, {25, 0}}},
};

PlanTraits MoneyBack(int planNo, int term)
{
    const Design& design = *std::ranges::find(designs, term, &Design::term);
    PlanTraits t = Traditional(planNo);
    t.periodicPayouts = true;
    t.maturity.percent = design.atEnd;
    t.maturity.unpaidYearsToo = true;
    t.paidUp.form = PaidUp::Shares;
    t.paidUp.monthly = {{{}, design.yearly}};
    for (int year = 3; const Money share : design.shares) t.paidUp.shares.push_back({{.count = Only(year++)}, {share, share}});
    for (const auto& [year, left] : design.paidOut) t.paidUp.shares[year - 3].value.due = left;

    // Premiums of the years that were paid back have no guaranteed value.
    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;
    for (int year = design.payoutEvery; year < term; year += design.payoutEvery) {
        t.payouts.push_back({Payout::MonthsFromStart, 12 * year, design.payout});
        t.gsv.leftOut.insert(t.gsv.leftOut.begin(), {{.count = {year, INT_MAX}}, year});
    }
    return t;
}

template<int planNo, int term> PlanTraits Plan154To157()
{
    PlanTraits t = MoneyBack(planNo, term);
    t.sumRebate = SumRebateC();
    t.ForRider(1, [](RiderRow& r) { r.offered = {{2002, 1, 16}, {2003, 10, 31}}; });
    return t;
}

PlanTraits Plan821()
{
    PlanTraits t = From2014(821);
    t.switches.FHasBenefitIllustration = true;
    t.policyChecks.push_back({.lines = {{271, Of::LastBirthday, Is::Below, {13}}}});
    t.accidentRate = {{{}, 1.15}};
    t.ForRider(12, [](RiderRow& r) { r.ratePlan = 821; });

    t.periodicPayouts = true;
    for (const int month : {60, 120, 180, 240}) t.payouts.push_back({Payout::MonthsFromStart, month, 15});
    t.maturity = {.percent = 40, .parts = WithBonus | WithFinalBonus, .unpaidYearsToo = true};
    t.finalBonusAt8.resize(11);    // up to 25 years
    t.paidUp.lessBenefits = t.paidUp.rounded = true;
    t.gsv.benefits = 100;
    t.death.sumPercent = t.benefitSum.percent = 125;
    t.death.premiumsPercent = 0;
    t.illustration = ListTraits::NewDepositRows;
    return t;
}

PlanTraits Plan820()
{
    PlanTraits t = Sister(Plan821(), 820);
    t.accidentRate = {{{}, 1.2}};
    t.payouts.pop_back();
    for (Payout& payout : t.payouts) payout.percent = 20;
    t.finalBonusAt8.resize(6);
    return t;
}
}

Modules MoneyBackPlans()
{
    return {{154, Data<Plan154To157<154, 12>>},
            {155, Data<Plan154To157<155, 15>>},
            {156, Data<Plan154To157<156, 20>>},
            {157, Data<Plan154To157<157, 25>>},
            {820, Data<Plan820>},
            {821, Data<Plan821>}};
}

}
