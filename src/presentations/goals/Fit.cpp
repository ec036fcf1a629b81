/*
 * Searches for the amount whose proposal costs the budget, first by proportion and then by steps,
 * rebuilding the whole proposal at each try.
 */
#include "presentations/goals/Fit.h"
#include "core/Amounts.h"
#include "plans/Rounds.h"

namespace goals {

Proposal Fit::To(Money budget) const
{
    constexpr int scalings = 11;
    Proposal proposal = build(0);
    Money cost = reached(proposal), amount = amountOf(proposal);
    if (cost >= budget) return proposal;

    const auto gap = [&] { return cost < budget ? budget - cost : cost - budget; };
    const auto rebuild = [&](Money next) {
        proposal = build(amount = std::max(next, Money()));
        cost = reached(proposal);
    };
    for (int round = 0; round < scalings && gap() > steps.tolerance; ++round) {
        // With a budget of 50,000, a proposal for 300,000 that costs 40,000 leads to 375,000.
        const Money scaled = RoundAmount(Money::MulDiv(amountOf(proposal), budget, cost));
        if (scaled == amount) break;
        rebuild(scaled);
    }
    // First across the budget, then back to the side on which the proposal must lie.
    for (const bool upwards : {!notBelow, notBelow})
        for (plans::Rounds rounds; (upwards ? cost < budget : cost > budget) && rounds.Go(cost);) {
            const Money by = steps.largeStep > 0 && gap() > steps.largeStep ? steps.largeStep : steps.step;
            rebuild(upwards ? amount + by : amount - by);
        }
    return proposal;
}

}
