/*
 * Works out two goals that end in a yearly income for life from plan 845: one on a single holder
 * whose premiums stop early, one for a child or spouse whose proposer gets cover as well. Both
 * share a base that offers the years until the income starts, checks them against the ages and
 * adds up the income reached. People are checked before years, because no years are offered until
 * the lives are known. ForAmount then raises the sum assured until the income suffices. KeepNeeds
 * stores ages from which Restore can rebuild the wish when the proposal holds no such policy.
 */
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "plans/Rounds.h"
#include "presentations/goals/kinds/Kinds.h"
#include <numeric>

// The goals over plan 845, which pays a yearly income from the end of its premium-paying term for life.
namespace goals {
namespace {

constexpr int incomePlan = 845;

// Works on a copy, so the dates set here don't reach the caller's line. The policy is valued at
// the end of its premium-paying term, with premiums paid up to the stop year or, if that is 0, for
// the whole term. With a term of 20 and a stop after 8, FUP lies 8 years after DOC and AsOnDate
// 20.
Money IncomeOf(plans::BenefitArgs policy)
{
    policy.FUP = policy.DOC.addYears(policy.StopPremiumPayment ? policy.StopPremiumPayment : policy.PremiumPayingTerm);
    policy.AsOnDate = policy.DOC.addYears(policy.PremiumPayingTerm);
    return PlanOf(incomePlan).CalcMaturityValue(policy);
}

// The smallest policy that pays the amount after so many years. `stopAfter` is 0 if all premiums are paid.
PlanLine IncomePolicy(const Wish& wish, Money amount, int afterYears, int stopAfter)
{
    // The policy runs to age 100, so a holder of 40 gets a term of 60. The years to wait serve as
    // the premium-paying term, from whose end IncomeOf values the income.
    PlanLine line = NewLine(wish, wish.holder, incomePlan, 100 - wish.Age(wish.holder), afterYears);
    line.StopPremiumPayment = stopAfter;
    line.SumAssured = line.Plan()->Row().MinSA;
    // Starts from the plan's least sum, so an amount of 0 leaves the loop at once. Otherwise each
    // turn adds one multiple. Rounds is told each income and can end the search with a refusal, so
    // an amount out of reach doesn't loop forever.
    for (plans::Rounds rounds; IncomeOf(line) < amount; line.SumAssured += line.Plan()->GetMultipleOf())
        Refuse(!rounds.Go(IncomeOf(line)), "Unable to compute Combination", "Amount");
    return WithSum(line, line.SumAssured);
}

class IncomeForLife : public Goal {
public:
    using Goal::Goal;

    Outcome OutcomeOf(const Wish&, const Proposal& proposal) const override
    {
        // Only lines of the income plan count as return, while the premium is that of the whole
        // proposal. A proposer's cover therefore raises the cost but not the income.
        Money income;
        for (const PlanLine& line : proposal)
            if (line.PlanInternalNo == incomePlan) income += IncomeOf(line);
        return {income, GetPremiumWithTax(proposal)};
    }

protected:
    // The income begins between the ages of 30 and 70, and before a proposer is past 65.
    std::vector<int> AfterYears(const Wish& wish) const
    {
        // For a child of 10 and a proposer of 40, 15 years fail because the child would be 25, and
        // 30 fail because the proposer would be 70, which leaves 20 and 25. The list is empty
        // while a life is missing.
        std::vector<int> years;
        for (const int after : {15, 20, 25, 30})
            if (const int age = GetHolderAge(wish) + after; KnowsLives(wish) && age >= 30 && age <= 70 && wish.Age(wish.second) + after <= 65)
                years.push_back(after);
        return years;
    }

    // Other years than these are refused as soon as they are typed, and go when another life no longer allows them.
    void OfferAfterYears(Row entry, const Wish& wish) const
    {
        if (entry.Woke("BenefitStartTerm") && entry.Has("BenefitStartTerm") && KnowsLives(wish)) CheckAfterYears(wish);
        const std::vector<int> years = AfterYears(wish);
        // A typed value that is still offered stays, a sole choice is filled in, and otherwise the
        // answer is 0.
        Propose(entry, {"HolderInternalNo", "SecondInternalNo", "InsuranceTransaction.Date"}, "BenefitStartTerm", [&](int typed) {
            return std::ranges::count(years, typed) ? typed : years.size() == 1 ? years[0] : 0;
        });
        entry.Offer("BenefitStartTerm", lines::Numbers(years));
    }

    // Call this only once the lives are known, or the empty list would be blamed on their ages.
    // The empty case is refused first, since the second message would then have no years to name.
    void CheckAfterYears(const Wish& wish) const
    {
        QStringList offered;
        for (const int years : AfterYears(wish)) offered << QString::number(years);
        Refuse(offered.empty(), "These ages allow no such income. It must begin between 30 and 70, and before the proposer is past 65",
               "BenefitStartTerm");
        Refuse(!offered.contains(QString::number(wish.BenefitStartTerm)), "After Years must be one of " + offered.join(", "), "BenefitStartTerm");
    }

private:
    // A goal whose row has nobody as second life needs the holder alone.
    bool KnowsLives(const Wish& wish) const { return wish.holder.key && (row.second == GoalRow::Nobody || wish.second.key); }
};

// The premiums stop early, and the reduced policy still pays the income.
class LimitedUmangGoal : public IncomeForLife {
public:
    using IncomeForLife::IncomeForLife;

    void Validate(const Wish& wish) const override
    {
        CheckDate(wish);
        CheckPeople(wish);
        Refuse(wish.Amount <= 0, "Required Amount must be entered", "Amount");
        Refuse(wish.BenefitStartTerm <= 0, "After Years must be entered", "BenefitStartTerm");
        Refuse(wish.PPT < 1, "Pay Premium for years must be entered", "PPT");
        // Comes after CheckPeople, because the offered years depend on the lives, and before the
        // check of the paying years, whose list is built from the years chosen here.
        CheckAfterYears(wish);
        CheckOffered(wish.PPT, PremiumYears(wish.BenefitStartTerm), "Pay Premium for years", "PPT");
    }

    void CheckPeople(const Wish& wish) const override
    {
        Goal::CheckPeople(wish);
        // An entry on the 90th day after birth is still accepted.
        Refuse(wish.Date < wish.holder.born.addDays(90), "Age of Policy Holder must be >=  90 days", "HolderInternalNo");
    }

    Fields Inputs() const override
    {
        return {HolderField(),
                {"Amount Required (Yly):", "Amount", entity::Format{"#,0"}},
                TaxSlabField(),
                {"After Years :", "BenefitStartTerm"},
                {"Pay Premium For Years :", "PPT"},
                AccidentField(),
                {"", "", Fields{ReturnField("Actual Return (Yly) :"), PremiumField("Premium Budget :")}}};
    }

    void Offer(Row entry, const Wish& wish) const override
    {
        OfferAfterYears(entry, wish);
        // Reads the years from the row and not from the wish, because OfferAfterYears may just
        // have changed them there.
        entry.Suggest("PPT", lines::Numbers(PremiumYears(entry.Int("BenefitStartTerm"))));
    }

    void Restore(const StoredGoal& stored, const Proposal& proposal, Wish& wish) const override
    {
        const PlanLine* policy = FindLine(proposal, incomePlan);
        // The policy itself is the better source, as its premium-paying term is the wait for the
        // income. Without it the wait is a stored age less the holder's.
        wish.BenefitStartTerm = policy ? policy->PremiumPayingTerm : stored.needs[0].RequiredAtAge - GetHolderAge(wish);
        wish.PPT = stored.PremiumPaymentUpto - GetHolderAge(wish);
        // Overrides the years derived from the stored age. A stop of 0 means that premiums run for
        // the whole term.
        if (policy) wish.PPT = policy->StopPremiumPayment ? policy->StopPremiumPayment : policy->PremiumPayingTerm;
    }

private:
    static std::vector<int> PremiumYears(int afterYears)
    {
        // Counts from 3 up to the years waited: 15 gives 13 entries, 3 to 15, and 30 gives 28
        // entries, 3 to 30. Anything up to 2 is clamped to an empty list.
        std::vector<int> years(size_t(std::clamp(afterYears - 2, 0, 28)));
        std::iota(years.begin(), years.end(), 3);
        return years;
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override { return {IncomePolicy(wish, amount, wish.BenefitStartTerm, wish.PPT)}; }

    void KeepNeeds(const Wish& wish, const Proposal&, StoredGoal& stored) const override
    {
        // A holder of 30 who waits 20 years and pays for 8 is stored with an income from 50 and
        // premiums up to 38.
        stored.PayYearly(GetHolderAge(wish) + wish.BenefitStartTerm, 100);
        stored.PremiumPaymentUpto = GetHolderAge(wish) + wish.PPT;
    }
};

// An income for a child or spouse, and cover of ten years' premiums on the proposer who pays for it.
class BandhanGoal : public IncomeForLife {
public:
    using IncomeForLife::IncomeForLife;

    void Validate(const Wish& wish) const override
    {
        CheckDate(wish);
        CheckPeople(wish);
        // These narrower checks come before CheckAfterYears so that the user reads which limit was
        // broken.
        Refuse(wish.Age(wish.second) + wish.BenefitStartTerm > 65, "Proposer Age at the time of Maturity of Policy Cannot be more than 65 years",
               "BenefitStartTerm");
        Refuse(wish.Amount <= 0, "Required Amount must be entered", "Amount");
        Refuse(wish.BenefitStartTerm <= 0, "Premium Paying Term must be entered", "BenefitStartTerm");
        Refuse(GetHolderAge(wish) + wish.BenefitStartTerm < 30, "Minimum Maturity Age must >= 30", "BenefitStartTerm");
        CheckAfterYears(wish);
    }

    // Replaces the base check instead of adding to it, so that the messages speak of child and
    // proposer. The upper limit of 50 fits the shortest wait: 50 + 15 is just the 65 allowed.
    void CheckPeople(const Wish& wish) const override
    {
        CheckEntered(wish.holder, "Child Name Must be entered", "HolderInternalNo");
        CheckEntered(wish.second, "Proposer Name Must be entered", "SecondInternalNo");
        Refuse(wish.Date < wish.holder.born.addDays(90), "Child Age must be >= 90 days", "HolderInternalNo");
        Refuse(GetHolderAge(wish) > row.entryAges.to, "Age of child/dependent must be <= 55 yrs", "HolderInternalNo");
        Refuse(wish.AgeLastBirthday(wish.second) < 18, "Age of Proposer must be >= 18 yrs (last birthday)", "SecondInternalNo");
        Refuse(wish.Age(wish.second) > 50, "Age of Proposer must be <= 50 yrs (near birthday)", "SecondInternalNo");
    }

    Fields Inputs() const override
    {
        return {HolderField("Child / Spouse :"),
                SecondField("Proposer (Mat Age:65) :"),
                {"Amount Required (Yly):", "Amount", entity::Format{"#,0"}},
                {"After Years :", "BenefitStartTerm"},
                TaxSlabField(),
                AccidentField("Accident Benefit"),
                {"Term Rider Benefit", "IncludeTermRider"},
                {"", "", Fields{ReturnField(), PremiumField()}}};
    }

    void Offer(Row entry, const Wish& wish) const override { OfferAfterYears(entry, wish); }

    void Restore(const StoredGoal& stored, const Proposal& proposal, Wish& wish) const override
    {
        const PlanLine* policy = FindLine(proposal, incomePlan);
        wish.BenefitStartTerm = policy ? policy->PremiumPayingTerm : stored.PremiumPaymentUpto - GetHolderAge(wish);
        // The rider counts only on a line held by the proposer, where ProposersCover puts it.
        wish.IncludeTermRider = std::ranges::any_of(
            proposal, [&](const PlanLine& line) { return line.HolderInternalNo == wish.second.key && lines::HasRider(line, plans::newTermRider); });
    }

private:
    static constexpr int coverPlan = 833;

    static PlanLine ProposersCover(const Wish& wish, const Proposal& before)
    {
        const plans::TDMPlan& plan = PlanOf(coverPlan);
        const int age = plan.GetAge(wish.second.born, wish.Date);
        const std::vector<int> terms = plan.GetTermList(age, wish.Date);
        // The cover should last as long as the premiums do. If the plan lists terms and this isn't
        // one of them, LargestUpTo picks from the list.
        const int term = terms.empty() || std::ranges::count(terms, wish.BenefitStartTerm) ? wish.BenefitStartTerm : LargestUpTo(terms);
        // Ten times the premium is cut to the plan's multiple and one multiple is added, so the
        // cut can't leave the cover short. With a multiple of 5,000, a premium of 12,345 gives
        // 123,450, then 120,000, then 125,000.
        const Money sum = plans::CutTo(10 * GetPremiumWithTax(before), plan.GetMultipleOf()) + plan.GetMultipleOf();
        PlanLine line = WithSumAtLeast(NewLine(wish, wish.second, coverPlan, term, FirstOf(plan.GetPPTList(age, term, wish.Date)), before), sum);
        if (wish.IncludeTermRider && std::ranges::count(lines::RidersOfPlan(coverPlan), plans::newTermRider))
            if (const auto rider = lines::LargestRider(line, wish.second.key, plans::newTermRider)) line.Riders = {*rider};
        // The rider was added after the sum was settled, so the line is priced again.
        return lines::Priced(line);
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        // The income policy must be in the proposal first, because the cover is sized from its
        // premium. The 0 means that its premiums never stop early.
        Proposal proposal{ProposedBy(IncomePolicy(wish, amount, wish.BenefitStartTerm, 0), wish.second)};
        proposal.push_back(ProposersCover(wish, proposal));
        return proposal;
    }

    void KeepNeeds(const Wish& wish, const Proposal&, StoredGoal& stored) const override
    {
        stored.PremiumPaymentUpto = GetHolderAge(wish) + wish.BenefitStartTerm;
        stored.PayYearly(stored.PremiumPaymentUpto, 100);
        // The slab is set on the second member before the order is reversed, so it moves along
        // with that member. Swapping these two steps would give it to the other one.
        stored.members[1].TaxSlab = wish.IncomeTaxSlab;
        std::ranges::reverse(stored.members);
    }
};

}

std::unique_ptr<Goal> LimitedUmang(GoalRow row) { return std::make_unique<LimitedUmangGoal>(std::move(row)); }
std::unique_ptr<Goal> Bandhan(GoalRow row) { return std::make_unique<BandhanGoal>(std::move(row)); }

}
