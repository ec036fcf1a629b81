/*
 * Pairs a money-back policy with a second policy on the same parent and shows what they pay at
 * each stage of the child's schooling. ForAmount sizes the first policy so that one payout covers
 * the wished amount, and WithSecond derives the other from it; ForBudget searches over ForAmount.
 * OutcomeOf sorts the cash flows of the finished pair into the stages, and NeedsOnPaper builds on
 * its result. Stage ages start as years from commencement and become ages of the child only when
 * the child's present age is added.
 */
#include "plans/Rounds.h"
#include "presentations/goals/Fit.h"
#include "presentations/goals/kinds/Kinds.h"

using namespace entity;

namespace goals {
namespace {

// A money-back policy on the parent pays at each stage of a newborn child's schooling; a second policy is insured for two such payments.
class SchoolingGoal : public Goal {
public:
    using Goal::Goal;

    void CheckPeople(const Wish& wish) const override
    {
        const QString tooOld = "Age of Child must be <= 1 yrs";
        Refuse(wish.Age(wish.second) > 1, tooOld, "SecondInternalNo");
        CheckHolder(wish);
        // The upper limit comes from the plans and not from the row, because both policies must be
        // available for the full term at the parent's age.
        CheckAges(wish, {row.entryAges.from, OldestParent(wish.Date)});
        CheckChild(wish, tooOld);
    }

    void CheckChosen(const Wish& wish, const Person& chosen) const override
    {
        // The child is recognised by address, so `chosen` must refer to the person inside `wish`;
        // a copy would not be checked.
        Refuse(&chosen == &wish.second && wish.Age(chosen) > 1, "Child Age must be between 0 - 1 yrs");
    }

    Outcome OutcomeOf(const Wish& wish, const Proposal& proposal) const override
    {
        Outcome outcome{TotalMaturity(proposal), GetPremiumWithTax(proposal), Milestones()};
        for (const PlanLine& line : proposal)    // Each counts from its own commencement: it may be back-dated.
            for (const plans::TCashFlow& flow : PlanOf(line.PlanInternalNo).FillPlanSummary(line))
                for (Milestone& stage : outcome.milestones)
                    if (const QDate begins = line.DOC.addYears(stage.Age); begins <= flow.Date && flow.Date < begins.addYears(1))
                        stage.Amount += flow.Benefit;
        // Added only after the flows are sorted, since the loop above needs years from
        // commencement. For a child of 1 the stage at 5 becomes age 6.
        for (Milestone& stage : outcome.milestones) stage.Age += wish.Age(wish.second);
        return outcome;
    }

    Fields Inputs() const override
    {
        Fields stages;
        // The amount and the age of a stage share one index, which moves on only with the second
        // field.
        for (size_t i = 0; const Milestone& stage : Milestones()) {
            stages.push_back({stage.EventName + " :", MilestoneAmount(i), ReadOnly, Format{"#,0"}});
            stages.push_back({"At Age :", MilestoneAge(i++), ReadOnly});
        }
        stages.insert(stages.end(), {ReturnField("Expected Maturity :"), PremiumField()});
        return {HolderField("Parent Name :"),
                SecondField("Child Name :"),
                AmountField("Schooling Amount :"),
                BudgetField(),
                TaxSlabField(),
                AccidentField(),
                {"", "", stages}};
    }

    std::vector<StoredGoal::Need> NeedsOnPaper(const Wish& wish, const Proposal& proposal) const override
    {
        std::vector<StoredGoal::Need> needs;
        // These stages already carry the child's age, so it must not be added again. Stages that
        // pay nothing are left out.
        for (const Milestone& stage : OutcomeOf(wish, proposal).milestones)
            if (stage.Amount > 0)
                needs.push_back({.GoalName = stage.EventName,
                                 .MemberInternalNo = wish.second.key,
                                 .RequiredAtAge = stage.Age,
                                 .ExpectedCost = stage.Amount,
                                 .IncreaseWithInflation = false});
        return needs;
    }

    void Offer(Row entry, const Wish& wish) const override
    {
        // Gives the same ages as OutcomeOf, but before there is a proposal: 6, 11, 16, 21 and 26
        // for a child of 1.
        for (size_t i = 0; const Milestone& stage : Milestones()) entry[MilestoneAge(i++)] = stage.Age + wish.Age(wish.second);
    }

    std::vector<Milestone> Milestones() const override
    {
        // Years from commencement. The order decides which input fields a stage fills, and the
        // last stage falls at the end of the term.
        return {{"Primary", 5},
                {"Secondary", 10},
                {"Higher Secondary / Graduation", 15},
                {"Post Graduation / Higher Education", 20},
                {"Marriage / Business", 25}};
    }

private:
    // One payment is 15% of the sum assured, so 400,000 pays 60,000 at a stage.
    static constexpr int moneyBackPlan = 821, secondPlan = 833, term = 25, payoutPercent = 15;

    // Both plans insure him for the whole term. Without rates, any age passes.
    int OldestParent(QDate date) const
    {
        const auto isInsured = [&](int age, int plan) { return std::ranges::count(PlanOf(plan).GetTermList(age, date), term) > 0; };
        // Runs downwards, so the first age that both plans accept is the oldest.
        for (int age = row.entryAges.to; age >= row.entryAges.from; --age)
            if (isInsured(age, moneyBackPlan) && isInsured(age, secondPlan)) return age;
        return row.entryAges.to;
    }

    PlanLine Line(const Wish& wish, int plan, const Proposal& before = {}) const
    {
        return NewLine(wish, wish.holder, plan, term, FirstOf(PlanOf(plan).GetPPTList(GetHolderAge(wish), term, wish.Date)), before);
    }

    Proposal WithSecond(const Wish& wish, const PlanLine& moneyBack) const
    {
        // Works from the sum that the first policy really got: 400,000 pays 60,000 at a time, so
        // the second is insured for 120,000, cut to its own multiple.
        const Money sum = plans::CutTo(2 * Percent(moneyBack.SumAssured, payoutPercent), PlanOf(secondPlan).GetMultipleOf());
        return {moneyBack, WithSumAtLeast(Line(wish, secondPlan, {moneyBack}), sum)};
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        const Money step = PlanOf(moneyBackPlan).GetMultipleOf();
        Money sum = plans::CutTo(Money::MulDiv(amount, 100, payoutPercent), step);
        // The cut can leave the payment short. For 50,000 and a step of 5,000 the sum is 333,333,
        // cut to 330,000, which pays only 49,500; one more step gives 335,000 and 50,250.
        if (Percent(sum, payoutPercent) < amount) sum += step;
        return WithSecond(wish, WithSumAtLeast(Line(wish, moneyBackPlan), sum));
    }

    Proposal ForBudget(const Wish& wish) const override
    {
        // The search runs over the payment and not over the sum assured, so its step is 15% of the
        // plan's multiple: 750 for a multiple of 5,000. The money-back policy has to stay first in
        // the pair.
        return Fit{.build = [&](Money amount) { return ForAmount(wish, amount); },
                   .amountOf = [](const Proposal& pair) { return Percent(pair[0].SumAssured, payoutPercent); },
                   .steps = {.step = Percent(PlanOf(moneyBackPlan).GetMultipleOf(), payoutPercent)}}
            .To(wish.PremiumBudget);
    }

    void KeepNeeds(const Wish& wish, const Proposal&, StoredGoal& stored) const override
    {
        // Replaces the whole list with a single need at the end of the term; the separate stages
        // appear only in NeedsOnPaper.
        stored.needs = {{.GoalName = wish.second.name,
                         .MemberInternalNo = wish.second.key,
                         .RequiredAtAge = wish.Age(wish.second) + term,
                         .ExpectedCost = wish.Amount,
                         .IncreaseWithInflation = false}};
    }
};

}

std::unique_ptr<Goal> Schooling(GoalRow row) { return std::make_unique<SchoolingGoal>(std::move(row)); }

}
