#pragma once
#include "plans/Plan.h"

namespace plans {

// The years for which premiums are paid: the paying term, or fewer where the plan lets them stop and an offer makes use of that.
inline int PaidYears(const TDMPlan& plan, const TPolicyDetail& policy)
{
    const int stop = plan.traits.stopPremium ? policy.StopPremiumPayment : 0, all = policy.PremiumPayingTerm;
    return stop > 0 && stop < all ? stop : all;
}

}
