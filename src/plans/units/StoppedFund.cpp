/*
 * Tells when the fund of a policy whose premiums have stopped comes to its end. GetFundEnd asks
 * FundPaidOn first and turns to the annuity rule if that gives no day; an invalid date means that
 * the fund goes on. IsFundHeld answers for a single anniversary.
 */
#include "plans/units/StoppedFund.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace plans {

QDate FundPaidOn(const TDMPlan& plan, const TPolicyDetail& policy)
{
    const bool paysOut = plan.traits.unit.lockInYears > 0 && !plan.traits.switches.FVestingByAge;
    // If FUP has reached the end of the paying term, nothing is owed: ten years from 1 January
    // 2010 are paid up with FUP on 1 January 2020.
    if (!paysOut || !policy.FUP.isValid() || policy.FUP >= policy.DOC.addYears(policy.PremiumPayingTerm)) return {};
    const BenefitArgs args{policy, {}};
    const QDate end = policy.DOC.addYears(policy.Term);
    return plan.IsPastLockIn(args, end) ? plan.GetLockInEndDate(args, end) : QDate();
}

bool RestsUnpaid(const TPolicyDetail& policy, const QString& status)
{
    const bool mayRest = status == "I" && StandingOf(policy.PlanInternalNo).coverMonths == Standing::Always;
    return mayRest && policy.FUP.isValid() && policy.FUP.addMonths(6) <= Today();
}

QDate GetFundEnd(const TDMPlan& plan, const TPolicyDetail& policy)
{
    if (const QDate paidOn = FundPaidOn(plan, policy); paidOn.isValid()) return paidOn;
    const bool buysAnnuity = plan.traits.switches.FVestingByAge && policy.Mode != "P" && policy.FUP.isValid();
    return buysAnnuity ? plan.GetLockInEndDate({policy, {}}, policy.FUP.addYears(1)) : QDate();    // It is discontinued by then.
}

bool IsFundHeld(const TDMPlan& plan, const BenefitArgs& args)
{
    const QDate end = plan.GetLockInEndDate(args, args.AsOnDate);
    BenefitArgs before = args;    // It could be surrendered a year ago already.
    before.AsOnDate = args.DOC.addYears(WholeYears(args.DOC, args.AsOnDate) - 1);
    // The day on which the lock-in ends still counts as held.
    return end.isValid() ? end >= args.AsOnDate : !plan.IsSurrenderValueAcquired(before);
}

}
