/*
 * Converts between the sum paid at maturity, the sum assured and the premium. One tariff rate
 * links them: at 600 per 1,000, a maturity sum of 100,000 costs 60,000 and its sum assured is
 * 600,000. SumForPremium and ApproachMaturitySum work backwards, from a premium or a wished payout
 * to the sum assured. For plans without a maturity sum term, the two conversions return the sum
 * unchanged.
 */
#include "core/Amounts.h"
#include "plans/Plan.h"
#include "plans/Rounds.h"

// Plans that are sold by the sum paid at maturity. Their policies carry ten times what that sum costs.
namespace plans {
namespace {

Money ToStep(Money amount, const MaturitySum& rule, MaturitySum::Rounding rounding)
{
    // Small amounts keep their whole rupees; the step applies above freeUpTo.
    if (const Money rupees = RoundAmountHalfDown(amount); rupees <= rule.freeUpTo) return rupees;
    return rounding == MaturitySum::Nearest ? ToNearest(amount, rule.step) : RoundAmountHalfDown(amount / rule.step) * rule.step;
}
}

// What 1,000 of it cost at once.
Money TDMPlan::MaturitySumRate(const TPolicyDetail& policy) const
{
    const auto* row = RateRow({.DOC = policy.DOC, .PremiumPayingTerm = 1}, GetAge(policy.HolderBirthDate, policy.DOC), traits.maturitySum.term);
    return row ? row->Amount : Money();
}

Money TDMPlan::CalcMaturitySA(const TPolicyDetail& policy, Money sum) const
{
    if (!traits.maturitySum.term) return sum;
    return ToStep(Money::MulDiv(sum, 100, MaturitySumRate(policy)), traits.maturitySum, traits.maturitySum.rounding);
}

Money TDMPlan::CalcSAOfMaturitySA(const TPolicyDetail& policy, Money maturitySum) const
{
    if (!traits.maturitySum.term) return maturitySum;
    return RoundAmountHalfDown(Money::MulDiv(maturitySum, MaturitySumRate(policy), 100));
}

// The rebate depends on the sum, and the sum on the rebate: a second look settles it.
Money TDMPlan::SumForPremium(const TPolicyDetail& policy, Money premium) const
{
    const MaturitySum& rule = traits.maturitySum;
    const Money rate = MaturitySumRate(policy);
    if (rate == 0) return {};
    const auto rebate = [&](Money sum) { return Answer(traits.sumRebate, {.sum = sum}); };
    const auto sumAt = [&](Money price) { return ToStep(Money::MulDiv(premium, 1'000, price), rule, MaturitySum::Nearest); };
    // A premium of 60,000 at 600 buys 100,000 at first. The rebate for that sum changes the price,
    // and if the new sum earns another rebate, the price is set once more and no further.
    const Money first = rebate(sumAt(rate)), sum = ToNearest(sumAt(rate + first), rule.step), second = rebate(sum);
    return CalcSAOfMaturitySA(policy, second == first ? sum : ToNearest(sumAt(rate + second), rule.step));
}

std::optional<Found> TDMPlan::ApproachMaturitySum(BenefitArgs tried, Money target) const
{
    Money sum = CalcMaturitySA(tried, target);
    // The assignment raises sum itself, so that the loop steps up from the least sum.
    Found found{sum < traits.maturitySum.least ? CalcSAOfMaturitySA(tried, sum = traits.maturitySum.least) : target};
    for (Rounds rounds;; found.value = CalcSAOfMaturitySA(tried, sum += traits.maturitySum.step)) {
        tried.SumAssured = found.value;
        found.achieved = CalcMaturityValue(tried);
        if (found.achieved >= target) return found;
        // An empty result means that the rounds ran out before the target was reached.
        if (!rounds.Go(found.achieved)) return {};
    }
}

}
