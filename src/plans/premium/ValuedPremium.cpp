/*
 * Reduces a policy to what its valuation counts: the premium of the basic cover alone, and the sum
 * assured that withdrawals leave.
 */
#include "plans/premium/ValuedPremium.h"

namespace plans {

void UseValuedPremium(const TDMPlan& plan, TPolicyDetail& policy)
{
    if (plan.traits.unitLinked) return;    // The units pay for all covers.
    // The changed NCO serves the pricing only and must not reach the caller's policy.
    TPolicyDetail priced = policy;
    if (plan.IsAnnuity() && priced.NCO == 0) priced.NCO = priced.SumAssured;
    policy.Premium = plan.CalcBasicInstalment(priced);
    policy.AccidentAmount = 0;
    policy.Riders.clear();
}

Money SumLeft(const TDMPlan& plan, const BenefitArgs& policy)
{
    Money left = policy.SumAssured;
    if (!plan.traits.switches.FWithdrawalsReduceSA) return left;
    for (const Flow& withdrawal : policy.Withdrawals) {
        if (withdrawal.Amount <= 0) continue;
        BenefitArgs then = policy;
        // Each withdrawal is valued on its own date, with premiums paid up to then.
        then.AsOnDate = then.FUP = withdrawal.Date;
        then.IgnoreSALimits = true;
        left -= plan.CalcSAForTargetAmount(then, withdrawal.Amount).value;
    }
    return std::max(left, Money());
}

}
