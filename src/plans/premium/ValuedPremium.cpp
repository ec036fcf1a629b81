#include "plans/premium/ValuedPremium.h"

namespace plans {

Money CalcValuedPremium(const TDMPlan& plan, const TPolicyDetail& policy, Money ofRiders)
{
    if (plan.traits.unitLinked) return policy.Premium;    // The units pay for all covers.
    TPolicyDetail bare = policy;
    if (plan.traits.accidentInPremium && bare.Premium > 0) bare.Premium = plan.CalcPremiumWithoutDAB(policy, bare.Premium);
    if (plan.traits.ridersInPremium) bare.Premium -= std::min(ofRiders, bare.Premium);
    if (plan.IsAnnuity() && bare.NCO == 0) bare.NCO = bare.SumAssured;
    bare.AccidentAmount = 0;    // Their price has just been taken off.
    bare.Riders.clear();
    return plan.CalcBasicInstalment(bare);
}

Money CalcValuedPremium(const TDMPlan& plan, const TPolicyDetail& policy)
{
    Money ofRiders;
    for (const TRider& rider : policy.Riders) ofRiders += rider.RiderPremium;
    return CalcValuedPremium(plan, policy, ofRiders);
}

}
