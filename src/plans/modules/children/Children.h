#pragma once
#include "plans/PlanTraits.h"

namespace plans {

// 90 % of the premiums paid before the risk began, without the first year's, and 30 % of the later ones.
GuaranteedValue ByPhases();

}
