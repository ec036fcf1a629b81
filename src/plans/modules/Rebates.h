#pragma once
#include "plans/PlanTraits.h"

namespace plans {

// Rebates on the sum assured that many plans share, in ‰ of it. Single premiums have none.
Rates SumRebateA();                 // from 25,000 and 50,000
Rates SumRebateB();                 // the same until October 2003, then above 50,000 and 1,00,000
Rates SumRebateC();                 // in five steps from 1,00,000 to 50,00,000
Rates SumRebateD();                 // from 5,00,000, 20,00,000 and 50,00,000
Rates InEveryMode(Rates rebate);    // for single premiums too
Rates Halved(Rates rebate);

template<int planNo> PlanTraits WithRebateA()    // and nothing else of its own
{
    PlanTraits t = Traditional(planNo);
    t.sumRebate = SumRebateA();
    return t;
}

// Percent of the tabular rate: yearly -2, half-yearly -1, monthly 5.
Rates LowModeRebate();

// Rates by premium paying term, for every fifth term from the first one on.
struct PptRates {
    int ppt, firstTerm;
    std::vector<double> rates;
};
Rates ByPptAndTerm(const std::vector<PptRates>& lines);

}
