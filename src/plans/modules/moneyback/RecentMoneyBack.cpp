/*
 * Fills the traits of plans 820 and 821 as data alone: a shared base settles maturity, surrender,
 * death and paid-up rules, and each plan then adds payouts, accident rate and final bonus to it.
 */
#include "plans/Modules.h"
#include "plans/modules/RecentRules.h"
#include "plans/modules/moneyback/MoneyBack.h"

namespace plans {
namespace {

// 60 % of the sum come back on the way, and are taken off paid-up and surrender values but not off a death claim.
PlanTraits RecentMoneyBack(int planNo)
{
    PlanTraits t = From2014(planNo);
    t.switches.FHasBenefitIllustration = true;
    t.policyChecks.push_back({.lines = {{271, Of::LastBirthday, Is::Below, {13}}}});
    t.ForRider(newCriticalIllness, [&](RiderRow& r) { r.ratePlan = planNo; });

    t.maturity = {.percent = 40, .parts = WithBonus | WithFinalBonus, .unpaidYearsToo = true};
    t.paidUp.lessBenefits = t.paidUp.rounded = true;
    t.gsv.benefits = 100;
    t.death.sumPercent = t.benefitSum.percent = 125;
    t.death.premiumsPercent = 0;
    t.illustration = ListTraits::NewDepositRows;
    return t;
}

PlanTraits Plan820()
{
    PlanTraits t = RecentMoneyBack(820);
    t.accidentRate = {{{}, 1.2}};
    // Three payouts of 20 make 60 and, with the 40 at maturity, the whole sum; plan 821 gets there
    // with four of 15. A changed percent here needs a matching one in the base.
    Pays(t, 20, {60, 120, 180});
    t.finalBonusAt8 = IllustratedFinalBonus(20);
    return t;
}

PlanTraits Plan821()
{
    PlanTraits t = RecentMoneyBack(821);
    t.accidentRate = {{{}, 1.15}};
    Pays(t, 15, {60, 120, 180, 240});
    t.finalBonusAt8 = IllustratedFinalBonus(25);
    return t;
}
}

Modules RecentMoneyBackPlans() { return {{820, Data<Plan820>}, {821, Data<Plan821>}}; }

}
