#pragma once
#include "plans/Policy.h"

namespace plans {

class TDMPlan;

// The rider with the years that the plan has for it beside this policy.
TRider WithUsualYears(const TDMPlan& plan, const TPolicyDetail& policy, TRider rider);
// Riders that were as long as the plan had them for the former terms are as long as it has them now. Both need their lives loaded.
void FollowTerms(TPolicyDetail& policy, const TPolicyDetail& former);

}
