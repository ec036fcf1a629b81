#pragma once
#include "plans/PlanTraits.h"

namespace plans {

// Pays a part of the sum after so many months.
void Pays(PlanTraits& t, Money percent, std::initializer_list<int> months, Years term = Any);
// Years whose premiums have no guaranteed value because they were paid back, the longest first; before them the first year alone.
Table<int> YearsPaidBack(std::initializer_list<int> years);

}
