/*
 * Spreads money over single-premium policies with one maturity a year, up to term 25. Spend does
 * this for a known budget; ForAmount searches for the budget whose maturities reach the wished
 * amount.
 */
#include "presentations/goals/Fit.h"
#include "presentations/goals/kinds/Kinds.h"

namespace goals {
namespace {

// Single premiums that come back many times over: policies of plan 817 that mature in each year from the first term to the 25th.
class SinglePremiums : public Goal {
public:
    SinglePremiums(GoalRow row, int firstTerm) : Goal(std::move(row)), firstTerm(firstTerm) {}

    void CheckPeople(const Wish& wish) const override
    {
        CheckHolder(wish);
        // Counted in days, because an age in whole years cannot tell a newborn from a child of 90
        // days.
        Refuse(wish.Date < wish.holder.born.addDays(90), "Age of Policy Holder must be >=  90 days", "HolderInternalNo");
        CheckAges(wish, row.entryAges);
    }

    Outcome OutcomeOf(const Wish&, const Proposal& proposal) const override { return {TotalMaturity(proposal), GetPremiumWithTax(proposal)}; }
    Fields Inputs() const override { return PlainInputs(row, "Amount Required :"); }

private:
    static constexpr int plan = 817, lastTerm = 25;

    // What is left of the money is spread evenly over the policies still to come.
    Proposal Spend(const Wish& wish, Money budget) const
    {
        Proposal proposal;
        for (int term = firstTerm; term <= lastTerm; ++term) {
            // From term 18 there are eight policies, so 80,000 gives the first 10,000. If it costs
            // only 9,600, the next gets 70,400 / 7 = 10,057, and the last may use all that
            // remains.
            proposal.push_back(ForPremiumWithTax(NewLine(wish, wish.holder, plan, term, 1), budget / (lastTerm - term + 1)));
            budget -= PremiumWithTax(proposal.back());
        }
        return proposal;
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        // A lone policy can be sized from its maturity directly. Several share one budget, so
        // there the budget is searched for until the total maturity is not below the amount.
        if (firstTerm == lastTerm) return {ForMaturity(NewLine(wish, wish.holder, plan, lastTerm, 1), amount)};
        return Fit{
            .build = [&](Money budget) { return Spend(wish, budget); }, .amountOf = GetPremiumWithTax, .reached = TotalMaturity, .notBelow = true}
            .To(amount);
    }

    Proposal ForBudget(const Wish& wish) const override { return Spend(wish, wish.PremiumBudget); }
    void KeepNeeds(const Wish& wish, const Proposal& proposal, StoredGoal& stored) const override
    {
        stored.needs[0].RequiredAtAge = GetHolderAge(wish) + MaturityYears(proposal, plan, {firstTerm, lastTerm}).to + 1;
    }

    const int firstTerm;
};

}

std::unique_ptr<Goal> FourTimesReturn(GoalRow row) { return std::make_unique<SinglePremiums>(std::move(row), 18); }
std::unique_ptr<Goal> SixTimesReturn(GoalRow row) { return std::make_unique<SinglePremiums>(std::move(row), 25); }

}
