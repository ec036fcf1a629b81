/*
 * Plans the money for a child's education and start in life with policies on a parent. Validate
 * checks the wish, and ForAmount turns it into one policy for each year between the first and the
 * last milestone, with a term cover before them if one is wanted. The milestones are ages of the
 * child, but they are stored as ages of the parent: KeepNeeds converts them one way and Restore
 * the other. Both directions and the terms of the policies hang on the child's age at the date of
 * the wish.
 */
#include "presentations/goals/kinds/Kinds.h"

using namespace entity;

namespace goals {
namespace {

// A policy on the parent for each year from the child's first milestone to the last, and cover until the first.
class ChildCareGoal : public Goal {
public:
    using Goal::Goal;

    void Validate(const Wish& wish) const override
    {
        // The date and the people are checked first, since the ages and terms below are reckoned
        // from them.
        CheckDate(wish);
        CheckPeople(wish);
        const int child = wish.Age(wish.second);
        // Gives iterators rather than values, because their position tells which input field a
        // message belongs to.
        const auto [first, last] = std::ranges::minmax_element(wish.milestones, {}, &Milestone::Age);
        const auto field = [&](auto milestone) { return MilestoneAge(size_t(milestone - wish.milestones.begin())); };
        // The plan's terms are turned into ages of the child at maturity: with a child of 2, a
        // term of 16 years becomes the age of 18. The milestones can then be compared with them
        // directly.
        const std::vector<int> ages = Plus(PlanOf(plan).GetTermList(GetHolderAge(wish), wish.Date), child);
        CheckRates(wish, plan, last->Age - child);
        CheckOffered(last->Age, ages, "Pension End Age", field(last));
        CheckOffered(first->Age, ages, "Benefit Start Age", field(first));
        for (size_t i = 0; i < wish.milestones.size(); ++i)
            Refuse(wish.milestones[i].Amount <= 0, wish.milestones[i].EventName + " does not contain required amount", MilestoneAmount(i));
    }

    void CheckPeople(const Wish& wish) const override
    {
        Goal::CheckPeople(wish);
        CheckChild(wish, "Child Name Must be entered");
        // A child of 5 is accepted and one of 6 refused. CheckChosen applies the same limit as
        // soon as a person is picked.
        Refuse(wish.Age(wish.second) > oldestChild, "Age of Child must be <= 5 yrs", "SecondInternalNo");
    }

    void CheckChosen(const Wish& wish, const Person& chosen) const override
    {
        // Tells child from parent by address, so the caller must pass the wish's own person and
        // not a copy; a copy of the child would be judged by the parent's entry ages.
        if (&chosen == &wish.second)
            Refuse(wish.Age(chosen) > oldestChild, "Child Age must be between 0 - 5 yrs");
        else if (chosen.born.isValid())    // Else the message of all goals tells that it isn't known.
            Refuse(!row.entryAges.Has(wish.Age(chosen)),
                   QString("Proposer Age must be between %1 - %2 Yrs").arg(row.entryAges.from).arg(row.entryAges.to));
    }

    Fields Inputs() const override
    {
        Fields stages;
        for (size_t i = 0; const Milestone& stage : Milestones()) {
            stages.push_back({stage.EventName + " :", MilestoneAmount(i), Format{"#,0"}});
            // The index moves on here, after the amount and the age of a stage have both used it.
            // Validate finds the fields by the same numbers.
            stages.push_back({"At Age :", MilestoneAge(i++)});
        }
        return {HolderField("Parent Name :"),
                SecondField("Child Name :"),
                {"", "", stages},
                {"Amt Required In between Milestones :", "RegularAmount", Format{"#,0"}},
                TaxSlabField(),
                {"Lumpsum Amount Required On Death Of Parent :", "RequiredRiskCover", Format{"#,0"}},
                AccidentField(),
                {"", "", Fields{PremiumField()}}};
    }

    std::vector<Milestone> Milestones() const override
    {
        // The names are more than captions: they are stored as the names of the needs, and Restore
        // looks them up. Under a changed name, an amount stored earlier would no longer be found.
        return {{"Graduation", 18}, {"Post-Graduation/Advance Studies", 21}, {"Marriage/Business", 25}};
    }

    void Restore(const StoredGoal& stored, const Proposal& proposal, Wish& wish) const override
    {
        wish.RegularAmount = stored.SA;
        wish.Amount = 0;
        // If the parent's age can't be worked out from the stored policies, his age at the date of
        // the wish is used.
        const int parent = ParentsAge(stored, proposal).value_or(GetHolderAge(wish));
        for (Milestone& milestone : wish.milestones)
            if (const auto need = std::ranges::find(stored.needs, milestone.EventName, &StoredGoal::Need::GoalName); need != stored.needs.end()) {
                // A need stored at 48, with a parent of 32 and a child of 2, becomes the milestone
                // age of 18. A milestone without a stored need keeps its age and amount.
                milestone.Age = need->RequiredAtAge - parent + wish.Age(wish.second);
                milestone.Amount = need->ExpectedCost;
            }
    }

private:
    static constexpr int plan = 833, oldestChild = 5;

    // The longest term of a plan that ends within so many years, and its longest premium-paying term; 0 where it has none.
    std::pair<int, int> TermsWithin(const Wish& wish, int planNo, int years) const
    {
        const int term = LargestUpTo(PlanOf(planNo).GetTermList(GetHolderAge(wish), wish.Date), years);
        return {term, term ? LargestUpTo(PlanOf(planNo).GetPPTList(GetHolderAge(wish), term, wish.Date), years) : 0};
    }

    // The age by which the needs were stored: the longest policy matures at the last of them, and the shortest at the first. None if the user
    // has changed one of these two.
    static std::optional<int> ParentsAge(const StoredGoal& stored, const Proposal& proposal)
    {
        std::vector<int> terms;
        for (const PlanLine& line : proposal)
            if (line.PlanInternalNo == plan) terms.push_back(line.Term);
        if (terms.empty()) return {};
        const auto [shortest, longest] = std::ranges::minmax(terms);
        const auto [first, last] = std::ranges::minmax(stored.needs, {}, &StoredGoal::Need::RequiredAtAge);
        // With needs from 48 to 55 and terms from 16 to 23, both ends give 32, which is the
        // parent's age. Had the longest term been changed to 20, they would give 32 and 35, and
        // neither is taken.
        return first.RequiredAtAge - shortest == last.RequiredAtAge - longest ? std::optional(last.RequiredAtAge - longest) : std::nullopt;
    }

    // Milestones at the same age are added together. The regular amount fills the years that have
    // none and is not added on top of a milestone; if it is negative, it counts as 0.
    static Money NeedAt(const Wish& wish, int age)
    {
        Money need;
        for (const Milestone& milestone : wish.milestones)
            if (milestone.Age == age) need += milestone.Amount;
        return need > 0 ? need : std::max(wish.RegularAmount, Money());
    }

    Proposal ForAmount(const Wish& wish, Money) const override
    {
        const int child = wish.Age(wish.second);
        const auto [first, last] = std::ranges::minmax(wish.milestones, {}, &Milestone::Age);
        Proposal proposal;
        if (wish.RequiredRiskCover > 0) {    // Without a term that fits, pricing names the rate that is missing.
            // The cover should last until the first milestone, when the policies begin to pay out:
            // with a child of 2 and a first milestone at 18, that is at most 16 years.
            const auto [term, ppt] = TermsWithin(wish, CoverPlanFor(wish.RequiredRiskCover), first.Age - child);
            proposal.push_back(TermCover(wish, wish.RequiredRiskCover, term ? term : first.Age - child, ppt));
        }
        Money premiums;
        // Goes from the longest policy to the shortest, because each maturity must pay for the
        // need of its year and also the premiums of the longer policies. If those for 25 and 24
        // cost 40,000 and 45,000 with tax and the need at 23 is 50,000, the policy for 23 has to
        // bring 135,000. Going upwards, these premiums would not be known yet.
        for (int age = last.Age; age >= first.Age; --age) {
            const auto [term, ppt] = TermsWithin(wish, plan, age - child);
            proposal.push_back(ForMaturity(NewLine(wish, wish.holder, plan, term, ppt, proposal), NeedAt(wish, age) + premiums));
            // Added after the line is priced, so that a policy doesn't have to pay for itself. The
            // premium of the term cover is left out of this sum.
            premiums += PremiumWithTax(proposal.back());
        }
        return proposal;
    }

    Proposal ForBudget(const Wish& wish) const override { return ForAmount(wish, 0); }    // The milestones are all that it goes by.

    void KeepNeeds(const Wish& wish, const Proposal&, StoredGoal& stored) const override
    {
        // SA holds the regular amount for this goal, and Restore reads it back from there.
        stored.SA = wish.RegularAmount;
        stored.needs.clear();
        // The needs are kept under the parent and at his age: a milestone at 18, for a child of 2
        // and a parent of 32, is stored as 48. Restore and ParentsAge depend on this form.
        for (const Milestone& milestone : wish.milestones)
            stored.needs.push_back({.GoalName = milestone.EventName,
                                    .MemberInternalNo = wish.holder.key,
                                    .RequiredAtAge = GetHolderAge(wish) + milestone.Age - wish.Age(wish.second),
                                    .ExpectedCost = milestone.Amount,
                                    .IncreaseWithInflation = false});
    }
};

}

std::unique_ptr<Goal> ChildCare(GoalRow row) { return std::make_unique<ChildCareGoal>(std::move(row)); }

}
