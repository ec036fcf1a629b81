#include "plans/benefits/CoverInAll.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "plans/Timeline.h"
#include "plans/pensions/AnnuityPlan.h"
#include <numeric>

namespace plans {
namespace {

// What the policy pays from the next anniversary on to one whose premiums are all paid.
std::vector<Flow> PaidToItsEnd(const TDMPlan& plan, BenefitArgs args, const Timeline& t)
{
    std::vector<Flow> paid;
    args.FUP = t.premiumsEnd;
    for (int year = t.years + 1; year <= args.Term; ++year) {
        args.AsOnDate = args.DOC.addYears(year);
        paid.push_back({args.AsOnDate, plan.CalcMaturityValue(args)});
    }
    return paid;
}

// A few funds go on for the family once the sum assured is paid. A claim that pays the fund out is nothing without it.
Money FundLeft(const TDMPlan& plan, const BenefitArgs& args)
{
    BenefitArgs withoutFund = args;
    withoutFund.Units = 0;
    return plan.traits.unit.premiumsToCome && plan.CalcDeathClaimValue(withoutFund) > 0 ? RoundAmount(args.Units * args.NAV) : Money();
}

// What the heirs still get of a pension that is sure for some years.
std::vector<Flow> SureInstalments(const TDMPlan& plan, const BenefitArgs& args)
{
    std::vector<Flow> instalments;
    const int years = plan.IsAnnuity() ? Answer(plan.traits.guaranteedYears, {.annuityOption = args.AnnuityOptionInternalNo}) : 0;
    const QDate vesting = plan.GetVestingDate(args), end = vesting.addYears(years);
    const int months = GetModeMonths(args.AnnuityMode);
    if (!years || !months || args.AsOnDate < vesting || args.AsOnDate >= end || VestsInCash(plan, args)) return instalments;
    BenefitArgs then = args;
    for (int n = 1; (then.AsOnDate = vesting.addMonths(n * months)) <= end; ++n)
        if (then.AsOnDate > args.AsOnDate) instalments.push_back({then.AsOnDate, plan.CalcMaturityValue(then)});
    return instalments;
}

Money Sum(const std::vector<Flow>& flows)
{
    Money sum;
    for (const Flow& flow : flows) sum += flow.Amount;
    return sum;
}

// Term riders end with the premiums.
BenefitArgs WithRidersLeft(const TDMPlan& plan, BenefitArgs args)
{
    if (const QString status = Timeline(args, plan.traits).status; status == "L" || status == "R")
        std::erase_if(args.Riders, [](const TRider& rider) { return rider.RiderInternalNo == termRider || rider.RiderInternalNo == newTermRider; });
    return args;
}

}

std::vector<Flow> PaidAfterClaim(const TDMPlan& plan, const BenefitArgs& args)
{
    const Timeline t(args, plan.traits);
    if (plan.traits.unit.premiumsToCome) return {{t.maturity, FundLeft(plan, args)}};
    if (const std::vector<Flow> sure = SureInstalments(plan, args); Sum(sure) > 0) return sure;
    // Plan 168 pays the sum on death, and all else as if the holder were alive.
    if (plan.traits.planNo == 168) return t.IsInForce() && args.AsOnDate >= args.DOC ? PaidToItsEnd(plan, args, t) : std::vector<Flow>();
    const Death& rule = plan.traits.death;
    const bool goesOn = rule.sumPercent == 0 && rule.reduced == Death::Full;    // It pays nothing of the sum on death.
    if (!goesOn || args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
    if (t.IsInForce())
        if (const std::vector<Money> payouts = plan.FillPayoutSchedule(args); !payouts.empty())
            return {{t.maturity, std::accumulate(payouts.begin(), payouts.end(), Money()) - plan.CalcDeathClaimValue(args)}};
    BenefitArgs end = args;
    end.AsOnDate = t.maturity;
    if (t.IsInForce()) end.FUP = t.premiumsEnd;
    return {{t.maturity, plan.CalcMaturityValue(end)}};
}

Money CalcCoverInAll(const TDMPlan& plan, const BenefitArgs& args)
{
    const BenefitArgs left = WithRidersLeft(plan, args);
    return plan.CalcDeathClaimValue(left) + Sum(PaidAfterClaim(plan, left));
}

Money CalcAccidentCoverInAll(const TDMPlan& plan, const BenefitArgs& args)
{
    const BenefitArgs left = WithRidersLeft(plan, args);
    return plan.CalcDeathClaimValueAlt(left) + Sum(PaidAfterClaim(plan, left));
}

}
