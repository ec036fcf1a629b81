#pragma once
#include "plans/Policy.h"

namespace plans {

class TDMPlan;

// The rider with the years that the plan has for it beside this policy.
TRider WithUsualYears(const TDMPlan& plan, const TPolicyDetail& policy, TRider rider);

// What a rider can cover of a policy that has become smaller: a waiver its premium, any other as much of its sum as the plan allows. That is twice
// the sum for the term rider of a policy of 2001.
Money MostOf(const TRider& rider, const TPolicyDetail& policy);
// Leaves the rider as much as that, for as much less.
void Fit(TRider& rider, const TPolicyDetail& policy);

}
