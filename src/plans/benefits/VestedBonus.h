#pragma once
#include "platform/data/Money.h"

namespace plans {
class TDMPlan;
struct BenefitArgs;

// Whether the policy still has its bonus. One that lapsed before it was worth anything has lost it; after a maturity it was paid.
bool KeepsBonus(const TDMPlan& plan, const BenefitArgs& args);

// What the policy has earned up to its as-on date: its bonus, and the additions that its plan guarantees. Some have both, one after the other.
Money CalcEarned(const TDMPlan& plan, const BenefitArgs& args);

}
