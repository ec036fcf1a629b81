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
    t.sumChecks.front() = {113, Of::SumAssured, Is::NotMultiple, {500}, {.doc = Before(June2004)}};
    return t;
}
}

Modules EndowmentPlans() { return {{14, Data<Plan14>}}; }

}
