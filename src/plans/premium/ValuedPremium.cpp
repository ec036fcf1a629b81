#include "plans/premium/ValuedPremium.h"
#include "plans/RateWatch.h"

namespace plans {

void UseValuedPremium(const TDMPlan& plan, TPolicyDetail& policy)
{
    if (plan.traits.unitLinked) return;    // The units pay for all covers.
    TPolicyDetail priced = policy;
    if (plan.IsAnnuity() && priced.NCO == 0) priced.NCO = priced.SumAssured;
    policy.Premium = plan.CalcBasicInstalment(priced);
    if (policy.Rest.Date.isValid()) {
        const Money basic = plan.CalcBasicInstalment(InInstalments(priced));
        if (policy.Rest.Premium > 0) policy.Rest.Amount = Money::MulDiv(policy.Rest.Amount, basic, policy.Rest.Premium);
        policy.Rest.Premium = basic;
    }
    policy.AccidentAmount = 0;
    policy.Riders.clear();
}

void LeaveOutAccidents(const TDMPlan& plan, TPolicyDetail& policy)
{
    RateWatch rates;
    if (!plan.traits.unitLinked && !plan.IsAnnuity() && plan.CalcPremiumWithoutRiders(policy) <= 0)
        policy.Premium = PaidWithoutAccidents(plan, policy);
    rates.lacks = false;    // The cover may not rest on it.
    policy.AccidentAmount = 0;
}

Money SumLeft(const TDMPlan& plan, const BenefitArgs& policy)
{
    Money left = policy.SumAssured;
    if (!plan.traits.switches.FWithdrawalsReduceSA) return left;
    for (const Flow& withdrawal : policy.Withdrawals) {
        if (withdrawal.Amount <= 0) continue;
        BenefitArgs then = policy;
        then.AsOnDate = then.FUP = withdrawal.Date;
        then.IgnoreSALimits = true;
        left -= plan.CalcSAForTargetAmount(then, withdrawal.Amount).value;
    }
    return std::max(left, Money());
}

}
