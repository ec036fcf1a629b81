/*
 * Plans an income as a ladder of policies, each paying for a block of years until the next one
 * takes over. A wish is checked first, with the ages offered from the terms of the plan. ForAmount
 * then describes the ladder as rungs of term, instalments and income, longest term first, and
 * BuildLadder turns them into a proposal. Restore, and KeepNeeds of the fixed income, go the other
 * way and read the years of payment back from a proposal.
 */
#include "lines/Offers.h"
#include "presentations/goals/kinds/Kinds.h"
#include <cmath>

using namespace entity;

namespace goals {
namespace {

// Divides the years of the pension into blocks, the last years first, each paid by one policy that matures at `latest` or before. It
// takes the fewest blocks, and of those the most even ones.
std::vector<int> SplitPensionYears(int start, int end, int latest)
{
    std::vector<int> best;
    for (int size = 10; size >= 3; --size) {
        std::vector<int> blocks;
        // A block reaches back `size` years, further if it must mature by `latest`, but not before
        // `start`. For 60 to 74 at size 8 the blocks are 75 - 67 = 8 and 67 - 60 = 7.
        for (int after = end + 1; after > start; after -= blocks.back()) blocks.push_back(after - std::max(start, std::min(after - size, latest)));
        // Sizes fall, so on a tie the smaller and more even one wins: 60 to 74 gives {10, 5}, {9,
        // 6}, then {8, 7}. Size 7 needs three blocks and is passed over.
        if (best.empty() || blocks.size() <= best.size()) best = blocks;
    }
    return best;
}

// A pension from endowment policies that mature one after the other.
class Retirement : public Goal {
public:
    Retirement(GoalRow row, int plan) : Goal(std::move(row)), plan(plan) {}

    void Validate(const Wish& wish) const override
    {
        CheckDate(wish);
        CheckPeople(wish);
        CheckAmount(wish);
        // An age of 0 counts as not entered. Without this test a start of 0 would pass the
        // comparison with the end age below.
        Refuse(!wish.BenefitStartAge, "Pension Start Age must be entered", "BenefitStartAge");
        Refuse(!wish.BenefitEndAge, "Pension End Age must be entered", "BenefitEndAge");
        Refuse(wish.BenefitStartAge > wish.BenefitEndAge, "Pension Start Age must be <= Pension End Age", "BenefitStartAge");
        // The shortest policy matures at the start of the pension, so for a holder of 40 and a
        // pension from 60 the term is 20.
        CheckRates(wish, plan, wish.BenefitStartAge - GetHolderAge(wish));
        CheckOffered(wish.BenefitEndAge, EndAges(wish), "Pension End Age", "BenefitEndAge");
        CheckOffered(wish.BenefitStartAge, StartAges(wish), "Pension Start Age", "BenefitStartAge");
    }

    void CheckPeople(const Wish& wish) const override
    {
        CheckHolder(wish);
        CheckAges(wish, EntryAgesOf(plan));
    }

    Fields Inputs() const override
    {
        // Inflation depends on ProposeMinPlan being off, because ForAmount keeps the income level
        // when it looks for the fewest policies.
        return {HolderField(),
                {"Pension Age :", "BenefitStartAge"},
                {"Pension Upto :", "BenefitEndAge"},
                {"Propose Minimum No Of Policies", "ProposeMinPlan"},
                AccidentField(),
                {"Expected Inflation During Pension :", "Inflation", If{[](Row entry) { return !entry.Bit("ProposeMinPlan"); }}},
                TaxSlabField(),
                AmountField(),
                BudgetField("Premium Budget (Yly) :"),
                {"", "", Fields{ReturnField(), PremiumField()}}};
    }

    void Offer(Row entry, const Wish& wish) const override
    {
        // Terms depend on the holder's age, so without a holder both lists stay empty and no age
        // is proposed.
        const std::vector<int> starts = wish.holder.key ? StartAges(wish) : std::vector<int>();
        std::vector<int> ends = wish.holder.key ? EndAges(wish) : std::vector<int>();
        if (!starts.empty()) {
            const QStringList inputs{"HolderInternalNo", "ProposeMinPlan", "InsuranceTransaction.Date"};
            Propose(entry, inputs, "BenefitStartAge", [&](int typed) { return std::max(typed, starts.front()); });
            // A typed 0 is handled apart, as the minimum would otherwise keep it at 0.
            Propose(entry, inputs, "BenefitEndAge", [&](int typed) { return typed ? std::min(typed, ends.back()) : ends.back(); });
        }
        if (entry.Woke("ProposeMinPlan") && wish.MinNoOfPolicy) entry["Inflation"] = Money();    // Such a pension stays as it begins.
        // Comes after the proposals, because it can empty the list whose last age they read.
        std::erase_if(ends, [&](int age) { return age < entry.Int("BenefitStartAge"); });
        entry.Suggest("BenefitStartAge", lines::Numbers(starts));
        entry.Suggest("BenefitEndAge", lines::Numbers(ends));
    }

    void Restore(const StoredGoal& stored, const Proposal& proposal, Wish& wish) const override
    {
        const int age = GetHolderAge(wish);
        // MaturityYears counts from the holder's age: stored ages 60 and 79 for a holder of 40 go
        // in as 20 and 39, and 40 is added again to what comes back.
        const plans::Years paid = MaturityYears(proposal, plan, {stored.needs[0].RequiredAtAge - age, stored.needs[0].UptoAge - age});
        wish.BenefitStartAge = age + paid.from;
        wish.BenefitEndAge = age + paid.to;
    }

private:
    std::vector<int> StartAges(const Wish& wish) const
    {
        const int age = GetHolderAge(wish);
        std::vector<int> ages = Plus(PlanOf(plan).GetTermList(age, wish.Date), age);
        std::erase_if(ages, [](int start) { return start > 75; });
        // Callers take front() as the earliest age and back() as the latest.
        std::ranges::sort(ages);
        return ages;
    }

    // The longest policy may pay its instalments for nine more years.
    std::vector<int> EndAges(const Wish& wish) const
    {
        std::vector<int> ages = StartAges(wish);
        // back() moves on with each pass, so a last age of 75 adds 76 to 84. The ten years from 75
        // to 84 are just the largest block that SplitPensionYears tries.
        for (int more = 0; more < 9 && wish.MinNoOfPolicy && !ages.empty(); ++more) ages.push_back(ages.back() + 1);
        return ages;
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        const int start = wish.BenefitStartAge, end = wish.BenefitEndAge;
        // Without the wish for few policies, each year of the pension gets a policy of its own.
        // The end must not lie before the start, as the count is turned into a size_t.
        const std::vector<int> blocks =
            wish.MinNoOfPolicy ? SplitPensionYears(start, end, StartAges(wish).back()) : std::vector<int>(size_t(end - start + 1), 1);
        // A rate of 6 gives a factor of 1.06; a negative rate counts as none.
        const Money rise = wish.MinNoOfPolicy ? Money(1) : 1 + std::max(wish.InflationRate, Money()) / 100;
        std::vector<Rung> rungs;
        for (int matures = end + 1; const int years : blocks) {
            // Blocks run backwards from the year after the end. With {8, 7} for 60 to 74 the
            // policies mature at 67 and 60, which are terms of 27 and 20 for a holder of 40.
            matures -= years;
            rungs.push_back({matures - GetHolderAge(wish), years, amount.ToDouble() * std::pow(rise.ToDouble(), matures - start)});
        }
        return BuildLadder(wish, plan, rungs);
    }

    void KeepNeeds(const Wish& wish, const Proposal&, StoredGoal& stored) const override
    {
        stored.PayYearly(wish.BenefitStartAge, wish.BenefitEndAge).IncreaseWithInflation = wish.InflationRate > 0;
    }

    const int plan;
};

// An income over fixed years, from policies of fixed terms.
class RegularIncome : public Goal {
public:
    RegularIncome(GoalRow row, int plan, std::vector<Rung> rungs) : Goal(std::move(row)), plan(plan), rungs(std::move(rungs)) {}
    Fields Inputs() const override { return PlainInputs(row); }

private:
    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        // The stored rungs hold only terms and instalments, so the income is set on a copy.
        std::vector<Rung> wanted = rungs;
        for (Rung& rung : wanted) rung.income = amount;
        return BuildLadder(wish, plan, wanted);
    }

    void KeepNeeds(const Wish& wish, const Proposal& proposal, StoredGoal& stored) const override
    {
        const int age = GetHolderAge(wish);
        // The last rung matures first and the first rung pays last: {13, 5} and {33, 10} give the
        // years 13 to 42.
        const plans::Years paid = MaturityYears(proposal, plan, {rungs.back().term, rungs.front().term + rungs.front().instalments - 1});
        stored.PayYearly(age + paid.from, age + paid.to + 1);
    }

    const int plan;
    const std::vector<Rung> rungs;
};

}

std::unique_ptr<Goal> Retirement814(GoalRow row) { return std::make_unique<Retirement>(std::move(row), 814); }
std::unique_ptr<Goal> Retirement815(GoalRow row) { return std::make_unique<Retirement>(std::move(row), 815); }

std::unique_ptr<Goal> RegularIncomeAfter13Years(GoalRow row)
{
    // Each rung pays until the next one matures: years 13 to 17, 18 to 22, 23 to 27, 28 to 32 and
    // 33 to 42. A change to one term must be matched in its neighbour's instalments.
    return std::make_unique<RegularIncome>(std::move(row), 814, std::vector<Rung>{{33, 10}, {28, 5}, {23, 5}, {18, 5}, {13, 5}});
}

std::unique_ptr<Goal> RegularIncome836(GoalRow row)
{
    return std::make_unique<RegularIncome>(std::move(row), 836, std::vector<Rung>{{25, 10}, {21, 4}, {16, 5}});
}

}
