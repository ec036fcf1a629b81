#pragma once
#include "plans/PlanTraits.h"

namespace plans {

// Pays a part of the sum after so many months. In a copy of another plan this goes before what that plan pays in the same month.
void Pays(PlanTraits& t, Money percent, std::initializer_list<int> months, Years term = Any);
// Years whose premiums have no guaranteed value because they were paid back, the longest first; before them the first year alone.
Table<int> YearsPaidBack(std::initializer_list<int> years);

// What a paid-up policy keeps, in percent of the sum assured.
struct Kept {
    std::vector<Money> byYear;                       // by the years paid, from the third on
    std::vector<std::pair<int, Money>> paidOut{};    // year, and what is left once its payout was due
};
void Keeps(PlanTraits& t, const Kept& kept, Years term = Any);

}
