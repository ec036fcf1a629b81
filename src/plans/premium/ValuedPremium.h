#pragma once
#include "plans/Plan.h"

namespace plans {

// One instalment as surrender value and loan count it: what the sum assured alone costs by the tariff. Where that has no rate, it is what the
// policy pays, less accident cover and riders.
Money CalcValuedPremium(const TDMPlan& plan, const TPolicyDetail& policy, Money ofRiders);
Money CalcValuedPremium(const TDMPlan& plan, const TPolicyDetail& policy);    // with the riders that the policy names

}
