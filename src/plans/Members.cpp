/*
 * Converts between sum assured and daily benefit, and derives one policy sum from the members'
 * sums.
 */
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::GetIDBFromSA(Money sum) const { return Percent(sum, traits.dailyBenefit); }

// Undoes GetIDBFromSA: at 5 percent, 200,000 gives 10,000 a day, and 10,000 * 100 / 5 gives
// 200,000. The trait must not be zero.
Money TDMPlan::GetSAFromIDB(Money dailyBenefit) const { return Money::MulDiv(dailyBenefit, 100, traits.dailyBenefit); }

Money TDMPlan::GetProposerPremiumPart(const TPolicyDetail& policy) const
{
    Money sum;
    for (const THolderDetail& member : policy.Members) {
        // Stands before the relationship test so that everyone counts. For P 100, another member
        // 50 and P 200, AllMembers gives 350, FirstPrincipal 100 and LastPrincipal 200. Without a
        // P the last two give zero.
        if (traits.policySum == MemberTraits::AllMembers) sum += member.SumAssured;
        if (member.Relationship != "P") continue;
        if (traits.policySum == MemberTraits::FirstPrincipal) return member.SumAssured;
        if (traits.policySum == MemberTraits::LastPrincipal) sum = member.SumAssured;
    }
    return sum;
}

}
