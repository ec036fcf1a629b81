#include "core/Amounts.h"
#include "plans/Rounds.h"
#include "presentations/goals/Fit.h"
#include "presentations/goals/kinds/Kinds.h"

namespace goals {
namespace {

constexpr int coverPlan = 823, payBackPlan = 814;

// All premiums of a line, taxed as in the first year.
Money PaidInAll(const PlanLine& line) { return RoundAmount(Percent(line.Premium * line.PremiumPayingTerm, 100 + TaxPercent(line))); }

// Pure cover, and an endowment policy whose maturity pays back the premiums of both.
class FreeInsuranceGoal : public Goal {
public:
    using Goal::Goal;

    Outcome OutcomeOf(const Wish&, const Proposal& proposal) const override
    {
        Money cover;
        for (PlanLine line : proposal) {
            line.AsOnDate = line.DOC;
            line.FUP = line.DOC.addYears(1);
            cover += PlanOf(line.PlanInternalNo).CalcDeathClaimValue(line);
        }
        return {cover, GetPremiumWithTax(proposal)};
    }

    // The cover reached is that of both policies, the one asked for that of the first.
    Money AskedFor(const Proposal& proposal, Money reached) const override
    {
        return proposal.empty() ? reached : std::min(reached, proposal[0].SumAssured);
    }

    Fields Inputs() const override { return PlainInputs(row, "Risk Cover Required :"); }

private:
    int Term(const Wish& wish) const { return std::min(70 - GetHolderAge(wish), 35); }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        const int term = Term(wish);
        const PlanLine cover = WithSumAtLeast(NewLine(wish, wish.holder, coverPlan, term, term), amount);
        const PlanLine blank = NewLine(wish, wish.holder, payBackPlan, term, term);
        // A larger policy has more of its own premiums to pay back, so it is sized again until it does.
        PlanLine payBack = ForMaturity(blank, PaidInAll(cover));
        for (int round = 0; round < 30 && PaidInAll(cover) + PaidInAll(payBack) > payBack.MaturityAmount; ++round)
            payBack = ForMaturity(blank, PaidInAll(cover) + PaidInAll(payBack));
        return {cover, payBack};
    }

    Proposal ForBudget(const Wish& wish) const override
    {
        const Money step = PlanOf(coverPlan).GetMultipleOf();
        return Fit{.build = [&](Money cover) { return ForAmount(wish, plans::CutTo(cover, step)); },
                   .amountOf = [](const Proposal& pair) { return pair[0].SumAssured; },
                   .steps = {.step = step}}
            .To(wish.PremiumBudget);
    }

    void KeepNeeds(const Wish& wish, const Proposal& proposal, StoredGoal& stored) const override
    {
        const PlanLine* cover = FindLine(proposal, coverPlan);
        stored.needs[0].RequiredAtAge = GetHolderAge(wish) + (cover ? cover->Term : Term(wish)) + 1;
    }
};

}

std::unique_ptr<Goal> FreeInsurance(GoalRow row) { return std::make_unique<FreeInsuranceGoal>(std::move(row)); }

}
