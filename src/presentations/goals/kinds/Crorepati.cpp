#include "core/Amounts.h"
#include "core/ServiceTax.h"
#include "presentations/goals/kinds/Kinds.h"

namespace goals {
namespace {

constexpr int corpusPlan = 815, corpusTerm = 35, fundingPlan = 836;
constexpr Rung early{16, 9}, late{25, 10};

// A large amount after 35 years. From the 16th year on, the instalments of two shorter policies pay its premium.
class CrorepatiGoal : public Goal {
public:
    using Goal::Goal;
    Outcome OutcomeOf(const Wish&, const Proposal& proposal) const override
    {
        const PlanLine* corpus = FindLine(proposal, corpusPlan);
        return {corpus ? corpus->MaturityAmount : Money(), GetPremiumWithTax(proposal)};
    }
    Fields Inputs() const override { return PlainInputs(row, "Amount Required :"); }

private:
    // Adds a policy whose instalments pay so much a year; for 0, the least one.
    static void Fund(const Wish& wish, Proposal& proposal, Rung rung, Money yearly)
    {
        const int ppt = FirstOf(PlanOf(fundingPlan).GetPPTList(wish.Age(wish.holder), rung.term, wish.Date));
        const PlanLine line = NewLine(wish, wish.holder, fundingPlan, rung.term, ppt, proposal);
        proposal.push_back(PaidOutOver(ForMaturity(line, GetLumpSumForInstalments(rung.instalments, u"Y", u"A", yearly)), rung.instalments));
    }

    // The instalment of the smallest policy for the early years decides what the corpus may cost. It leaves room for accident cover, and for
    // the tax that is in force when the corpus matures.
    static Proposal Least(const Wish& wish)
    {
        Proposal proposal;
        Fund(wish, proposal, early, 0);
        const Money yearly = RoundAmount(Money::MulDiv(proposal[0].MaturityAmount, GetInstalmentFactor(early.instalments, u"Y", u"A"), 1'000));
        const PlanLine corpus = NewLine(wish, wish.holder, corpusPlan, corpusTerm, corpusTerm, proposal);
        const Money tax = plans::TaxOf(corpusPlan).On({corpusPlan, 1, corpusTerm, wish.Date.addYears(corpusTerm)});
        const Money premium = RoundAmount(Money::MulDiv(yearly, 100, 100 + tax));
        proposal.push_back(WithSumAtLeast(corpus, corpus.Plan()->CalcSAFromPremium(corpus, premium, true).value));
        Fund(wish, proposal, late, yearly);
        return proposal;
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        if (amount == 0) return Least(wish);
        Proposal proposal{ForMaturity(NewLine(wish, wish.holder, corpusPlan, corpusTerm, corpusTerm), amount)};
        for (const Rung& rung : {early, late}) Fund(wish, proposal, rung, PremiumWithTax(proposal[0]));
        return proposal;
    }

    void KeepNeeds(const Wish& wish, const Proposal& proposal, StoredGoal& stored) const override
    {
        const PlanLine* corpus = FindLine(proposal, corpusPlan);
        stored.needs[0].RequiredAtAge = GetHolderAge(wish) + (corpus ? corpus->Term : corpusTerm);
    }
};

}

std::unique_ptr<Goal> Crorepati(GoalRow row) { return std::make_unique<CrorepatiGoal>(std::move(row)); }

}
