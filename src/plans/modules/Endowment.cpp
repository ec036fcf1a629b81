#include "plans/Modules.h"

namespace plans {
namespace {

const QDate November2003(2003, 11, 1), June2004(2004, 6, 1);

// Of the sum assured in ‰; single premiums have none.
Rates SumRebateB()
{
    return {{{.modes = Regular, .doc = Before(November2003), .sum = {25'000, 49'999}}, -1},
            {{.modes = Regular, .doc = Before(November2003), .sum = {50'000, Most}}, -2},
            {{.modes = Regular, .doc = Since(November2003), .sum = {Above(50'000), 1'00'000}}, -1},
            {{.modes = Regular, .doc = Since(November2003), .sum = {Above(1'00'000), Most}}, -2}};
}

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
