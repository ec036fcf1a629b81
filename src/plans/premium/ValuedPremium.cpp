#include "plans/premium/ValuedPremium.h"

namespace plans {

void UseValuedPremium(const TDMPlan& plan, TPolicyDetail& policy)
{
    if (plan.traits.unitLinked) return;    // The units pay for all covers.
    TPolicyDetail priced = policy;
    if (plan.IsAnnuity() && priced.NCO == 0) priced.NCO = priced.SumAssured;
    policy.Premium = plan.CalcBasicInstalment(priced);
    if (policy.Rest.Date.isValid()) policy.Rest.Premium = plan.CalcBasicInstalment(InInstalments(priced));
    policy.AccidentAmount = 0;
    policy.Riders.clear();
}

}
