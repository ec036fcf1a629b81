#pragma once
#include "platform/data/Money.h"

namespace plans {
class TDMPlan;
struct BenefitArgs;

// What the policy has earned up to its as-on date: its bonus, and the additions that its plan guarantees. Some have both, one after the other.
// A policy that lapsed before it was worth anything has lost them.
Money CalcEarned(const TDMPlan& plan, const BenefitArgs& args);

}
