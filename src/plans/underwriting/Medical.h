#pragma once
#include "plans/Policy.h"
#include <QStringList>

namespace plans {

// The medical tests that a proposal asks for, by the age and the cover that the life has taken in the last two years. The proposed
// policy stands first, the others of that life follow.

// Adds them to a list. Scheme 0 has the grids 1 to 3, scheme 1 (daily benefits) only one, whose tests are added once.
void GetMedicalRequirements(const std::vector<TPolicyDetail>& policies, int gridNo, int scheme, QStringList& list);
// Of plans whose members have a daily benefit (group 1), or of all others.
Money SumRecentRiskCover(const std::vector<TPolicyDetail>& policies, int group);
Money SumRecentTermCover(const std::vector<TPolicyDetail>& policies);    // of plans 822 and 823

}
