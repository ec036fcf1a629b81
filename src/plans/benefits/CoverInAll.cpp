#include "plans/benefits/CoverInAll.h"
#include "plans/Plan.h"
#include "plans/Timeline.h"
#include <numeric>

namespace plans {
namespace {

// What follows the claim: an income in some plans, and the maturity value.
Money PaidLater(const TDMPlan& plan, const BenefitArgs& args)
{
    const Timeline t(args, plan.traits);
    const Death& rule = plan.traits.death;
    const bool goesOn = rule.sumPercent == 0 && rule.reduced == Death::Full;    // It pays nothing of the sum on death.
    if (!goesOn || args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
    if (t.IsInForce())
        if (const std::vector<Money> payouts = plan.FillPayoutSchedule(args); !payouts.empty())
            return std::accumulate(payouts.begin(), payouts.end(), Money()) - plan.CalcDeathClaimValue(args);
    BenefitArgs end = args;
    end.AsOnDate = t.maturity;
    if (t.IsInForce()) end.FUP = t.premiumsEnd;
    return plan.CalcMaturityValue(end);
}

}

Money CalcCoverInAll(const TDMPlan& plan, const BenefitArgs& args) { return plan.CalcDeathClaimValue(args) + PaidLater(plan, args); }
Money CalcAccidentCoverInAll(const TDMPlan& plan, const BenefitArgs& args) { return plan.CalcDeathClaimValueAlt(args) + PaidLater(plan, args); }

}
