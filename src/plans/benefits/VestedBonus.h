#pragma once
#include "platform/data/Money.h"

namespace plans {
class TDMPlan;
struct BenefitArgs;

// What the policy has earned up to its as-on date: its bonus or, where it has none, the additions that its plan guarantees.
Money CalcBonusOrAdditions(const TDMPlan& plan, const BenefitArgs& args);

}
