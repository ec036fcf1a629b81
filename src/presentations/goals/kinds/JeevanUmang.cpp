/*
 * Builds three policies on a child whose delayed and punctual payments together give one amount in
 * each year from 18 to 24. The punctual policy serves 18, 20 and 22, the one delayed by a year
 * serves 19, 21 and 23, and the third saves everything for 24. ForAmount sizes each of them for
 * the same yearly amount, and the return shown is the smallest year's, so a weak year isn't hidden
 * by a strong one.
 */
#include "lines/Price.h"
#include "lines/Riders.h"
#include "plans/Rounds.h"
#include "presentations/goals/kinds/Kinds.h"

namespace goals {
namespace {

// A yearly amount for a child from 18 to 24, from three policies of plan 832. It pays a fifth of its sum at 18, 20 and 22: one policy
// pays on time, one a year later, and one keeps all three payments until the child is 24.
class JeevanUmangGoal : public Goal {
public:
    using Goal::Goal;

    void CheckPeople(const Wish& wish) const override
    {
        CheckHolder(wish);
        CheckEntered(wish.second, "Proposer Name Must be entered", "SecondInternalNo");
        CheckAges(wish, row.entryAges);
        Refuse(wish.AgeLastBirthday(wish.second) < 18, "Age of Proposer must be >= 18 yrs (Last Birthday)", "SecondInternalNo");
        Refuse(wish.Age(wish.second) > 55, "Age of Proposer must be <= 55 yrs (Near Birthday)", "SecondInternalNo");
    }

    Outcome OutcomeOf(const Wish&, const Proposal& proposal) const override
    {
        return {GetMinimumYearlyReturn(proposal, false), GetPremiumWithTax(proposal)};
    }

    Fields Inputs() const override
    {
        return {HolderField("Child Name : "),
                SecondField("Proposer :"),
                AmountField("Amount Required Between Age 18 - 24 Years(Yly):"),
                BudgetField(),
                TaxSlabField(),
                {"", "", Fields{ReturnField(), PremiumField()}}};
    }

private:
    // Decides both the size of a policy and the delay of its payments in Policy.
    enum Paid { AtAge24, YearLater, OnTime };
    static constexpr int plan = 832;

    PlanLine Policy(const Wish& wish, Paid paid, Money amount) const
    {
        // The term ends at age 25, so a child of 5 gets 20 years.
        const int age = GetHolderAge(wish), term = 25 - age;
        const Money step = PlanOf(plan).GetMultipleOf(), least = PlanOf(plan).Row().MinSA;
        // One payment is a fifth of the sum, so a yearly 60,000 needs a sum of 300,000. The policy
        // for age 24 adds up three payments and needs only 100,000, as 3 x 20,000 is 60,000.
        const Money needed = plans::ToNearest(Money::MulDiv(amount, 5, paid == AtAge24 ? 3 : 1), step);
        const PlanLine blank = ProposedBy(NewLine(wish, wish.holder, plan, term, term), wish.second);
        // Rounding to the nearest multiple may go down, and the added step makes up for it. An
        // amount of 0 asks for the plan's least sum, without that step.
        PlanLine line = WithSum(blank, amount > 0 ? std::max(needed, least) + step : least);
        if (const auto waiver = lines::LargestRider(line, wish.holder.key, plans::premiumWaiver)) line.Riders = {*waiver};
        if (paid != OnTime)
            for (const int month : PlanOf(plan).FillSurvivalBenefitMonths(line)) {
                const int year = month / 12;
                // For a child of 5 the payments fall due in years 13, 15 and 17. Held until 24,
                // they wait 6, 4 and 2 years and so all arrive in year 19.
                line.SBPostpones.push_back({wish.Date.addYears(year), year, paid == YearLater ? 1 : 24 - age - year});
            }
        // Pricing comes last, after the waiver and the delays are on the line.
        return lines::Priced(line);
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        return {Policy(wish, AtAge24, amount), Policy(wish, YearLater, amount), Policy(wish, OnTime, amount)};
    }

    void KeepNeeds(const Wish&, const Proposal&, StoredGoal& stored) const override { stored.PayYearly(18, 24).IncreaseWithInflation = false; }
};

}

std::unique_ptr<Goal> JeevanUmang(GoalRow row) { return std::make_unique<JeevanUmangGoal>(std::move(row)); }

}
