/*
 * Describes two endowment plans by their traits alone, starting from a common set and changing
 * what differs; neither needs a class of its own.
 */
#include "plans/Modules.h"
#include "plans/modules/Rebates.h"

namespace plans {
namespace {

const QDate June2004(2004, 6, 1);

PlanTraits Plan14()
{
    PlanTraits t = Traditional(14);
    t.switches.FAgeBasisForMinors = t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    // This replaces the first check of the common set, which must therefore not be empty.
    t.sumChecks.front() = {113, Of::SumAssured, Is::NotMultiple, {500}, {.doc = Before(June2004)}};
    return t;
}

PlanTraits Plan814()
{
    PlanTraits t = From2014(814);
    t.switches.FHasBenefitIllustration = true;
    t.policyChecks.push_back({.lines = {{226, Of::LastBirthday, Is::Below, {8}}}});
    // In arrears each band is 10 points lower: a term of 25 allows 80, or 70.
    t.loan.percent = {{{.term = {0, 23}}, 90}, {{.term = {24, 27}}, 80}, {{.term = {28, 31}}, 70}, {{}, 60}};
    t.loan.percentInArrears = {{{.term = {0, 23}}, 80}, {{.term = {24, 27}}, 70}, {{.term = {28, 31}}, 60}, {{}, 50}};
    return t;
}
}

Modules EndowmentPlans() { return {{14, Data<Plan14>}, {814, Data<Plan814>}}; }

}
