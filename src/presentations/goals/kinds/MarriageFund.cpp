/*
 * Plans a lump sum for a child's marriage from a savings policy on the parent, with optional term
 * cover for the same years. The marriage age less the child's age is the term that sizes both
 * policies, so the two lives must be known before ages can be offered or checked. For an amount
 * the savings are sized to mature at it, while for a budget the cover is paid first and the
 * savings get the rest.
 */
#include "lines/Offers.h"
#include "presentations/goals/kinds/Kinds.h"

namespace goals {
namespace {

// A policy on the parent that matures in the year of the child's marriage, and cover until then.
class MarriageFundGoal : public Goal {
public:
    using Goal::Goal;

    void Validate(const Wish& wish) const override
    {
        CheckDate(wish);
        CheckPeople(wish);
        Refuse(wish.BenefitStartAge <= 0, "Marriage At Age must be entered", "BenefitStartAge");
        CheckAmount(wish);
        // Needs the people checked above, because the list is counted from both their ages.
        CheckOffered(wish.BenefitStartAge, MarriageAges(wish), "Benefit Start Age", "BenefitStartAge");
    }

    void CheckPeople(const Wish& wish) const override
    {
        Goal::CheckPeople(wish);
        CheckChild(wish, "Age of Child must be entered");
    }

    Fields Inputs() const override
    {
        return {HolderField("Parent Name :"),
                SecondField("Child Name :"),
                {"Marriage Age :", "BenefitStartAge"},
                TaxSlabField(),
                AmountField("Amount For Marriage :"),
                BudgetField(),
                {"Min Risk Cover :", "RequiredRiskCover", entity::Format{"#,0"}},
                AccidentField(),
                {"", "", Fields{ReturnField(), PremiumField()}}};
    }

    void Offer(Row entry, const Wish& wish) const override
    {
        // Nothing is suggested until both lives are chosen.
        entry.Suggest("BenefitStartAge", lines::Numbers(wish.holder.key && wish.second.key ? MarriageAges(wish) : std::vector<int>()));
    }

    void Restore(const StoredGoal& stored, const Proposal& proposal, Wish& wish) const override
    {
        const PlanLine* savings = FindLine(proposal, plan);
        // The stored age is the parent's, so the parent's present age is taken off to get the
        // term. With a parent of 35, a child of 5 and a stored 55, the marriage age is 5 + 20 =
        // 25.
        wish.BenefitStartAge = wish.Age(wish.second) + (savings ? savings->Term : stored.needs[0].RequiredAtAge - GetHolderAge(wish));
    }

private:
    static constexpr int plan = 833;

    static int Term(const Wish& wish) { return wish.BenefitStartAge - wish.Age(wish.second); }

    std::vector<int> MarriageAges(const Wish& wish) const
    {
        std::vector<int> ages;
        // Terms run from 13 to 25 years while the parent is at most 65 at the end. A parent of 45
        // with a child of 5 can have 13 to 20, so ages 18 to 25, and a parent over 52 gets an
        // empty list.
        for (int term = 13; term <= 25 && GetHolderAge(wish) + term <= 65; ++term) ages.push_back(wish.Age(wish.second) + term);
        return ages;
    }

    PlanLine Savings(const Wish& wish) const
    {
        // Premiums are paid for the longest time the plan lists within the term.
        return NewLine(wish, wish.holder, plan, Term(wish),
                       LargestUpTo(PlanOf(plan).GetPPTList(GetHolderAge(wish), Term(wish), wish.Date), Term(wish)));
    }

    static Proposal Cover(const Wish& wish)
    {
        // Without a risk cover the proposal is empty, and the savings policy stands alone in it.
        return wish.RequiredRiskCover > 0 ? Proposal{TermCover(wish, wish.RequiredRiskCover, Term(wish), Term(wish))} : Proposal();
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        Proposal proposal = Cover(wish);
        // The savings policy goes in front of the cover, here and in ForBudget.
        proposal.insert(proposal.begin(), ForMaturity(Savings(wish), amount));
        return proposal;
    }

    Proposal ForBudget(const Wish& wish) const override
    {
        Proposal proposal = Cover(wish);
        const Money left = wish.PremiumBudget - GetPremiumWithTax(proposal);
        proposal.insert(proposal.begin(), ForPremiumWithTax(Savings(wish), left));
        return proposal;
    }

    void KeepNeeds(const Wish& wish, const Proposal&, StoredGoal& stored) const override
    {
        stored.SA = wish.RequiredRiskCover;
        stored.needs[0].RequiredAtAge = GetHolderAge(wish) + Term(wish);
    }
};

}

std::unique_ptr<Goal> MarriageFund(GoalRow row) { return std::make_unique<MarriageFundGoal>(std::move(row)); }

}
