#include "plans/Plan.h"
#include "plans/Rounds.h"
#include "plans/premium/ValuedPremium.h"
#include <functional>

namespace plans {
namespace {

// The step of the sums that a policy can have. Where the plan row names none, the check of the sum assured does.
Money StepOf(const TDMPlan& plan, const TPolicyDetail& policy)
{
    if (plan.Row().MultipleOf == 0)
        for (const Check& check : plan.traits.sumChecks)
            if (check.what == Of::SumAssured && check.test == Is::NotMultiple && check.limit.of == Base::Rupees &&
                Holds(check.when, FactsOf(policy, plan.GetAge(policy.HolderBirthDate, policy.DOC))))
                return check.limit.value;
    return plan.GetMultipleOf();
}

// The sum whose yield comes nearest to a target, then the first from there on that reaches it. None: it never does.
std::optional<Found> Approach(Money start, Money step, Money target, const std::function<Money(Money)>& yieldOf)
{
    const auto distance = [&](const Found& found) { return found.achieved > target ? found.achieved - target : target - found.achieved; };
    Found best{start, yieldOf(start)};
    while (best.achieved > 0) {
        Money next = ToNearest(target * (best.value / best.achieved), step);
        if (next == best.value) next -= step;
        const Found now{next, yieldOf(next)};
        if (distance(now) >= distance(best)) break;
        best = now;
    }
    for (Rounds rounds; best.achieved < target; best.achieved = yieldOf(best.value += step))
        if (!rounds.Go(best.achieved)) return {};
    return best;
}
}

Found TDMPlan::CalcSAFromPremium(const TPolicyDetail& policy, Money target, bool withAccident) const
{
    if (target <= 0) return {};
    TPolicyDetail tried = Bare(policy);
    tried.SumAssured = Most;
    const Money mostAccident = withAccident ? GetMaxAccidentSA(tried) : Money(), step = StepOf(*this, policy);
    const auto price = [&](Money sum) {
        tried.SumAssured = sum;
        tried.AccidentAmount = std::min(sum, mostAccident);
        return tried.Premium = CalcPremiumWithWorking(tried);
    };
    if (traits.maturitySum.term) {
        const Money sum = SumForPremium(policy, target);
        return {sum, price(sum)};
    }

    Found found{std::max({CutTo(target, step), Row().MinSA, step})};    // A premium may be smaller than the step.
    const auto limit = GetSALimitForPremium(tried);
    for (Rounds rounds;;) {
        if (limit && found.value >= *limit) return price(*limit) > 0 ? Found{*limit, tried.Premium} : Found{};    // Above it there is no rate.
        found.achieved = price(found.value);
        if (found.achieved == 0 || !rounds.Go(found.achieved)) return {};
        if (found.achieved >= target) return found;
        // In proportion, but always above the sums that were too small: their ratio is rounded and can lead back to them.
        found.value = std::max(CutTo(found.value, step) + step, CutTo(target * (found.value / found.achieved), step));
    }
}

Found TDMPlan::CalcSAForTargetAmount(const BenefitArgs& args, Money target) const
{
    BenefitArgs tried = args;
    tried.AccidentAmount = 0;
    const auto yieldOf = [&](Money sum) {
        tried.SumAssured = sum;
        return CalcMaturityValue(tried);
    };
    const Money step = StepOf(*this, args);
    const auto found = traits.maturitySum.term ? ApproachMaturitySum(tried, target) : Approach(CutTo(target, step), step, target, yieldOf);
    if (!found) return {};
    tried.SumAssured = found->value;
    Money sum = std::max(found->value, Row().MinSA);
    if (const Money least = GetMinPremium(args.Mode); CalcPremiumWithWorking(tried) < least) sum = CalcSAFromPremium(args, least, false).value;
    return {sum, yieldOf(sum)};
}

Money TDMPlan::CalcPremiumAfterWithdrawals(const BenefitArgs& args) const
{
    if (!traits.switches.FWithdrawalsReduceSA || args.Withdrawals.empty()) return {};
    TPolicyDetail left = args;
    left.SumAssured = SumLeft(*this, args);
    left.AccidentAmount = std::min(left.AccidentAmount, left.SumAssured);
    const auto term = std::ranges::find(left.Riders, termRider, &TRider::RiderInternalNo);
    if (term != left.Riders.end()) term->RiderSumAssured = std::min(term->RiderSumAssured, left.SumAssured);
    return CalcPremiumWithWorking(left);
}

}
