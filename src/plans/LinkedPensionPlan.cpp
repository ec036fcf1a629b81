/*
 * Values a linked pension as a unit fund until maturity and as an annuity afterwards, by choosing
 * between UnitLinkedPlan and the annuity functions of TDMPlan.
 */
#include "plans/LinkedPensionPlan.h"
#include "core/Amounts.h"
#include "plans/Timeline.h"

namespace plans {

Money LinkedPensionPlan::CalcAnnuityAmount(const BenefitArgs& args, Working& working) const
{
    working.Clear();
    // The price is the fund's value: 1,000 units at a NAV of 12.50 make 12,500 before rounding.
    return RoundAmount(args.Units * args.NAV);
}

Money LinkedPensionPlan::CalcMaturityValue(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    // The fund is paid out on the maturity date alone. A policy not in force gets it even without
    // the cash option, and nothing on other days.
    if (args.AsOnDate == t.maturity && (args.CashOption || !t.IsInForce())) return UnitLinkedPlan::CalcMaturityValue(args);
    return t.IsInForce() ? CalcAnnuityDue(args) : Money();
}

Money LinkedPensionPlan::CalcDeathClaimValue(const BenefitArgs& args) const
{
    // Death on the maturity date itself already counts as after vesting.
    return args.AsOnDate < GetMaturityDate(args) ? UnitLinkedPlan::CalcDeathClaimValue(args) : CalcPriceBack(args);
}

}
