#include "plans/benefits/CoverInAll.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "plans/Timeline.h"
#include "plans/pensions/AnnuityPlan.h"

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

// By the plan's schedule, a part of the sum on each anniversary that follows the death, and then the maturity value.
std::vector<Flow> IncomeToTheEnd(const TDMPlan& plan, BenefitArgs args, const Timeline& t)
{
    std::vector<Flow> paid;
    args.AsOnDate = args.DOC.addYears(t.years);    // The schedule counts by policy years.
    const std::vector<Money> payouts = plan.FillPayoutSchedule(args);
    for (int year = t.years + 1; year < int(payouts.size()); ++year)
        paid.push_back({std::min(args.DOC.addYears(year), t.maturity), payouts[size_t(year)]});
    return paid;
}

// Such a plan pays nothing of the sum on death.
bool PaysSumLater(const PlanTraits& plan) { return plan.death.sumPercent == 0 && plan.death.reduced == Death::Full; }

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
        if (then.AsOnDate > args.AsOnDate) instalments.push_back({then.AsOnDate, InstalmentDue(plan, then)});
    return instalments;
}

Money Sum(const std::vector<Flow>& flows)
{
    Money sum;
    for (const Flow& flow : flows) sum += flow.Amount;
    return sum;
}

// Plan 807 pays its sum at once. Its cover is that alone, as its note says.
Money CoveredLater(const TDMPlan& plan, const BenefitArgs& args)
{
    const bool onlyAtOnce = plan.traits.payoutList == ListTraits::IncomeAfterDeath && !PaysSumLater(plan.traits);
    return onlyAtOnce ? Money() : Sum(PaidAfterClaim(plan, args));
}

}

BenefitArgs WithAccidentCover(const TDMPlan& plan, const BenefitArgs& args, Money amount)
{
    BenefitArgs changed = args;
    changed.AccidentAmount = amount;
    if (const Money price = plan.PaidForTheSum(changed) - plan.PaidForTheSum(args); price != 0) changed.Riders.push_back({.RiderPremium = price});
    return changed;
}

BenefitArgs WithCoversLeft(const TDMPlan& plan, BenefitArgs args)
{
    args = SettledAtEnd(args, plan.traits);
    const QString status = Timeline(args, plan.traits).status;
    if (status != "L" && status != "R") return args;    // Also on an extended claim.
    args.HasLoyaltyAddition &= status == "R";
    args = WithAccidentCover(plan, args, status == "R" ? PaidShare(args, args.AccidentAmount) : Money());
    for (TRider& rider : args.Riders)
        if (rider.RiderInternalNo == termRider || rider.RiderInternalNo == newTermRider) rider = {.RiderPremium = rider.RiderPremium};
    return args;
}

std::vector<Flow> PaidAfterClaim(const TDMPlan& plan, const BenefitArgs& args)
{
    const Timeline t(args, plan.traits);
    if (plan.traits.unit.premiumsToCome) return {{t.maturity, FundLeft(plan, args)}};
    if (const std::vector<Flow> sure = SureInstalments(plan, args); Sum(sure) > 0) return sure;
    if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
    const bool isFull = t.status != "L" && t.status != "R";    // Also on an extended claim.
    if (plan.traits.death.restAsInLife) return isFull ? PaidToItsEnd(plan, args, t) : std::vector<Flow>();
    if (plan.traits.payoutList == ListTraits::IncomeAfterDeath && isFull) return IncomeToTheEnd(plan, args, t);
    if (!PaysSumLater(plan.traits)) return {};
    BenefitArgs end = args;
    end.AsOnDate = t.maturity;
    if (isFull) end.FUP = t.premiumsEnd;
    return {{t.maturity, plan.CalcMaturityValue(end)}};
}

bool MaturesAfterClaim(const PlanTraits& plan)
{
    return plan.unit.premiumsToCome || plan.death.restAsInLife || plan.payoutList == ListTraits::IncomeAfterDeath || PaysSumLater(plan);
}

Money CalcCoverInAll(const TDMPlan& plan, const BenefitArgs& args)
{
    const BenefitArgs left = WithCoversLeft(plan, args);
    return plan.CalcDeathClaimValue(left) + CoveredLater(plan, left);
}

Money CalcAccidentCoverInAll(const TDMPlan& plan, const BenefitArgs& args)
{
    const BenefitArgs left = WithCoversLeft(plan, args);
    return plan.CalcDeathClaimValueAlt(left) + CoveredLater(plan, left);
}

}
