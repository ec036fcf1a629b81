/*
 * Carries a goal's data between the unstored columns of the entry, the Wish that a goal calculates
 * with, and the stored header, members and needs. FillEntry goes from the stored rows to the
 * entry, Calculate from the entry through a Wish to new plan lines, and StoreEntry from the entry
 * back to the stored rows. SetProposal replaces the plan lines, and ShowOutcome writes what they
 * bring and turns NeedsRecalculation off. The asked amount and budget are kept beside the
 * displayed ones, because in some goals the result overwrites the display.
 */
#include "presentations/goals/GoalEntry.h"
#include "core/LookUps.h"
#include "lines/Price.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/kinds/Kinds.h"

namespace goals {
namespace {

// InputColumns and EntryColumns name this many age and amount pairs, whereas ReadWish and
// WriteMilestones go by the size of the goal's own list. A goal with more milestones would use
// columns that are not declared here.
constexpr size_t mostMilestones = 5;
// Both tables pair a column with its Wish member and drive the reading, the writing and the
// declaring of columns, so an input added here takes part in all three. The column Budget belongs
// to the member PremiumBudget; the column PremiumBudget is another one, which FillEntry reads.
const std::pair<const char*, Money Wish::*> amounts[]{{"IncomeTaxSlab", &Wish::IncomeTaxSlab},
                                                      {"Amount", &Wish::Amount},
                                                      {"Budget", &Wish::PremiumBudget},
                                                      {"RequiredRiskCover", &Wish::RequiredRiskCover},
                                                      {"RegularAmount", &Wish::RegularAmount}};
const std::pair<const char*, int Wish::*> numbers[]{{"BenefitStartAge", &Wish::BenefitStartAge},
                                                    {"BenefitEndAge", &Wish::BenefitEndAge},
                                                    {"PlanInternalNo", &Wish::PlanInternalNo},
                                                    {"BenefitStartTerm", &Wish::BenefitStartTerm},
                                                    {"PPT", &Wish::PPT}};

template<class Number> QVariant OrEmpty(Number number) { return number == 0 ? QVariant() : QVariant::fromValue(number); }

void WriteMilestones(Row entry, const std::vector<Milestone>& milestones)
{
    for (size_t i = 0; i < milestones.size(); ++i) {
        entry[MilestoneAge(i)] = milestones[i].Age;
        entry[MilestoneAmount(i)] = OrEmpty(milestones[i].Amount);
    }
}

void WriteWish(Row entry, const Wish& wish)
{
    entry["HolderInternalNo"] = OrEmpty(wish.holder.key);
    entry["SecondInternalNo"] = OrEmpty(wish.second.key);
    for (const auto& [column, member] : amounts) entry[column] = OrEmpty(wish.*member);
    for (const auto& [column, member] : numbers) entry[column] = OrEmpty(wish.*member);
    // Copies Amount and Budget, so it has to follow the loop that has just written them, and to
    // precede ShowOutcome, which may replace them.
    KeepAsked(entry);
    entry["IncludeTermRider"] = wish.IncludeTermRider;
    WriteMilestones(entry, wish.milestones);
}

// Goals with showsResults have separate result columns. In the others a priced proposal puts its
// results into Amount and Budget themselves, and an unpriced one puts the asked values back. A
// proposal without lines counts as priced, since all_of holds for an empty range, so OutcomeOf can
// be called with no lines.
void ShowOutcome(const Goal& goal, Row entry, const Wish& wish, const Proposal& proposal)
{
    // Without the price of one plan the outcome would be another one, so only what was asked for is shown.
    const bool isPriced = std::ranges::all_of(proposal, [](const PlanLine& line) { return line.Premium > 0; });
    const Outcome outcome = isPriced ? goal.OutcomeOf(wish, proposal) : Outcome();
    if (goal.row.showsResults || isPriced) {
        entry[goal.row.showsResults ? "ComputedReturn" : "Amount"] = OrEmpty(outcome.ComputedReturn);
        entry[goal.row.showsResults ? "ComputedPremium" : "Budget"] = OrEmpty(outcome.ComputedPremium);
    } else {
        entry["Amount"] = entry.Value("AskedAmount");
        // An asked amount takes precedence over a budget. With 500,000 and 30,000 asked, the
        // amount is shown and the budget left empty; with no amount, the 30,000 is shown.
        entry["Budget"] = entry.Amount("AskedAmount") > 0 ? QVariant() : entry.Value("AskedBudget");
    }
    // The loop goes by the outcome's own list, so an outcome without milestones leaves the entered
    // ages and amounts as they are.
    WriteMilestones(entry, outcome.milestones);
    entry["NeedsRecalculation"] = false;
}

StoredGoal ReadStored(Row entry)
{
    StoredGoal stored{.SA = entry.Amount("SA"), .PremiumPaymentUpto = entry.Int("PremiumPaymentUpto")};
    for (const Row& m : entry.Lines("BestCombinationMember").Rows())
        stored.members.push_back({m.Int("MemberInternalNo"), m.Text("Relationship"), m.Amount("MinRiskCover"), m.Amount("TaxSlab")});
    for (const Row& n : entry.Lines("BestCombinationNeed").Rows())
        stored.needs.push_back({n.Text("GoalName"), n.Int("MemberInternalNo"), n.Int("RequiredAtAge"), n.Amount("ExpectedCost"),
                                n.Text("PaymentType"), n.Int("UptoAge")});
    // FillEntry reads needs[0] without a check, so there has to be one need even if none is
    // stored.
    if (stored.needs.empty()) stored.needs.emplace_back();
    return stored;
}

// Makes the set hold one row for each item, and uses the rows that it has first.
template<class Item, class Write> void Overwrite(RecordSet& set, const std::vector<Item>& items, const Write& write)
{
    while (set.Count() > int(items.size())) set.Remove(set.At(set.Count() - 1));
    // The comparison uses i before its increment and At(i - 1) after it, so both mean the item's
    // own index. With two rows and three items, rows 0 and 1 are written again and the third item
    // gets a new row.
    for (int i = 0; const Item& item : items) write(i++ < set.Count() ? set.At(i - 1) : set.Add(), item);
}

void WriteStored(Row entry, const StoredGoal& stored, const QString& caption)
{
    entry["SA"] = OrEmpty(stored.SA);
    entry["PremiumPaymentUpto"] = OrEmpty(stored.PremiumPaymentUpto);
    Overwrite(entry.Lines("BestCombinationMember"), stored.members, [](Row row, const StoredGoal::Member& member) {
        row["MemberInternalNo"] = member.MemberInternalNo;
        row["Relationship"] = member.Relationship;
        row["MinRiskCover"] = member.MinRiskCover;
        row["TaxSlab"] = member.TaxSlab;
    });
    Overwrite(entry.Lines("BestCombinationNeed"), stored.needs, [&](Row row, const StoredGoal::Need& need) {
        // A need that the goal has left unnamed is stored under the goal's caption.
        row["GoalName"] = need.GoalName.isEmpty() ? caption : need.GoalName;
        row["MemberInternalNo"] = need.MemberInternalNo;
        row["RequiredAtAge"] = need.RequiredAtAge;
        row["ExpectedCost"] = need.ExpectedCost;
        row["PaymentType"] = need.PaymentType;
        row["UptoAge"] = OrEmpty(need.UptoAge);
        row["IncreaseWithInflation"] = need.IncreaseWithInflation;
    });
}

}

// The index counts from 0 and the columns from 1, so index 0 gives Age1, the spelling that the
// goal table uses as well.
QString MilestoneAge(size_t index) { return "Age" + QString::number(index + 1); }
QString MilestoneAmount(size_t index) { return "Amount" + QString::number(index + 1); }

QString GetCombinationCaption(int goal)
{
    return LookUp<QString, int>{"select Child from CombinationPlan where CombinationPlanInternalNo = :goal"}(goal);
}

void KeepAsked(Row entry)
{
    entry["AskedAmount"] = entry.Value("Amount");
    entry["AskedBudget"] = entry.Value("Budget");
}

QStringList InputColumns()
{
    QStringList columns{"HolderInternalNo", "SecondInternalNo", "InsuranceTransaction.Date", "IncludeAccidentBenefit",
                        "ProposeMinPlan",   "Inflation",        "IncludeTermRider"};
    for (const auto& [column, member] : amounts)
        if (member != &Wish::IncomeTaxSlab) columns << column;    // The slab changes no line.
    for (const auto& [column, member] : numbers) columns << column;
    for (size_t i = 0; i < mostMilestones; ++i) columns << MilestoneAge(i) << MilestoneAmount(i);
    return columns;
}

std::vector<std::pair<QString, Type>> EntryColumns()
{
    // Inflation, ProposeMinPlan and IncludeAccidentBenefit are not in this list, though ReadWish
    // reads them, and WriteWish does not write them either.
    std::vector<std::pair<QString, Type>> columns{
        {"HolderInternalNo", Type::Int}, {"HolderAge", Type::Int},         {"SecondInternalNo", Type::Int}, {"SecondAge", Type::Int},
        {"ComputedReturn", Type::Money}, {"ComputedPremium", Type::Money}, {"IncludeTermRider", Type::Bit}, {"NeedsRecalculation", Type::Bit},
        {"AskedAmount", Type::Money},    {"AskedBudget", Type::Money}};
    for (const auto& [column, member] : amounts) columns.push_back({column, Type::Money});
    for (const auto& [column, member] : numbers) columns.push_back({column, Type::Int});
    for (size_t i = 0; i < mostMilestones; ++i) columns.insert(columns.end(), {{MilestoneAge(i), Type::Int}, {MilestoneAmount(i), Type::Money}});
    return columns;
}

Wish ReadWish(const Goal& goal, Row entry)
{
    // The goal's own milestones fix how many there are; the loop below then overwrites each age
    // and amount with what the entry holds.
    Wish wish{.Date = entry.In("InsuranceTransaction").Date("Date"),
              .holder = ReadPerson(entry.Int("HolderInternalNo")),
              .second = ReadPerson(entry.Int("SecondInternalNo")),
              .IncludeAccidentBenefit = entry.Bit("IncludeAccidentBenefit"),
              .MinNoOfPolicy = entry.Bit("ProposeMinPlan"),
              .InflationRate = entry.Amount("Inflation"),
              .IncludeTermRider = entry.Bit("IncludeTermRider"),
              .milestones = goal.Milestones()};
    for (const auto& [column, member] : amounts) wish.*member = entry.Amount(column);
    for (const auto& [column, member] : numbers) wish.*member = entry.Int(column);
    for (size_t i = 0; i < wish.milestones.size(); ++i) {
        wish.milestones[i].Age = entry.Int(MilestoneAge(i));
        wish.milestones[i].Amount = entry.Amount(MilestoneAmount(i));
    }
    return wish;
}

Wish ReadAskedWish(const Goal& goal, Row entry)
{
    Wish wish = ReadWish(goal, entry);
    const Money asked = entry.Amount("AskedAmount");
    // Where results replace the display, Amount may hold the figure reached. The asked amount wins
    // if there is one; otherwise the goal derives it from the present lines, with the displayed
    // amount to go by.
    wish.Amount = asked > 0 ? asked : goal.AskedFor(ReadProposal(entry), wish.Amount);
    return wish;
}

Proposal ReadProposal(Row entry)
{
    Proposal proposal;
    for (const Row& row : entry.Lines(combinationLines.name).Rows()) proposal.push_back(combinationLines.Read(row));
    return proposal;
}

void FillEntry(const Goal& goal, Row entry)
{
    Wish wish{.Date = entry.In("InsuranceTransaction").Date("Date"), .milestones = goal.Milestones()};
    if (entry.IsNew()) {
        // A new entry has no lines yet, so this makes the first Calculate work them out. Nothing
        // below applies to it, as there are no stored rows to read.
        entry["NeedsRecalculation"] = true;
        return WriteWish(entry, wish);
    }
    const StoredGoal stored = ReadStored(entry);
    for (const StoredGoal::Member& member : stored.members) {
        // Relationship C marks the holder where the second person is the proposer, and the second
        // person in all other goals. For C in a goal with a Child as second, true == false gives
        // false, so that member becomes wish.second.
        const bool isHolder = (member.Relationship == "C") == (goal.row.second == GoalRow::Proposer);
        (isHolder ? wish.holder : wish.second) = ReadPerson(member.MemberInternalNo);
        // Tax slab and risk cover are taken from the holder's row only; those of the second person
        // are passed over.
        if (!isHolder) continue;
        wish.IncomeTaxSlab = member.TaxSlab;
        wish.RequiredRiskCover = member.MinRiskCover;
    }
    const Proposal proposal = ReadProposal(entry);
    wish.Amount = goal.AskedFor(proposal, stored.needs[0].ExpectedCost);
    if (!goal.row.budgetColumn.isEmpty()) wish.PremiumBudget = entry.Amount(goal.row.budgetColumn);
    // StoreEntry fills PremiumBudget in these goals only when no amount was asked for. A value
    // here therefore means that the budget was the starting point, and the amount is cleared so
    // that it does not take precedence.
    if (const Money asked = entry.Amount("PremiumBudget"); !goal.row.showsResults && asked > 0)
        std::tie(wish.Amount, wish.PremiumBudget) = std::pair(Money(), asked);
    // Restore comes before WriteWish, so that whatever the goal puts back into the wish reaches
    // the entry and the asked values.
    goal.Restore(stored, proposal, wish);
    WriteWish(entry, wish);
    entry["IncomeTaxSlab"] = wish.IncomeTaxSlab;    // 0 is one of those offered.
    ShowOutcome(goal, entry, wish, proposal);
}

void Calculate(const Goal& goal, Row entry)
{
    if (!entry.Bit("NeedsRecalculation")) return;
    Wish wish = ReadWish(goal, entry);
    // The displayed amount and budget may be results of the last calculation. Starting from those
    // would let each recalculation drift away from what was entered.
    wish.Amount = entry.Amount("AskedAmount");
    wish.PremiumBudget = entry.Amount("AskedBudget");
    goal.Validate(wish);
    // The goal's calculation is complete before SetProposal begins, so a refusal there or in
    // Validate leaves the old lines in place and NeedsRecalculation on.
    SetProposal(goal, entry, goal.Calculate(wish));
}

void SetProposal(const Goal& goal, Row entry, const Proposal& proposal)
{
    RecordSet& rows = entry.Lines(combinationLines.name);
    rows.Quietly([&] {
        // The wish is read before ShowOutcome writes, as it may overwrite the very columns the
        // wish comes from.
        ShowOutcome(goal, entry, ReadWish(goal, entry), proposal);
        for (const Row& row : rows.Rows()) combinationLines.Remove(row);
        for (const PlanLine& line : proposal) combinationLines.Add(rows, line);
    });
}

void SetChangedProposal(const Goal& goal, Row entry, const Proposal& changed)
{
    // FollowChanges compares the present lines with the changed ones, so it must run before
    // SetProposal removes the present ones.
    const Proposal proposal = goal.FollowChanges(ReadProposal(entry), changed);
    SetProposal(goal, entry, proposal);
    Wish wish = ReadWish(goal, entry);
    // Takes the way of a save and a reopening: Keep turns the lines into stored form and Restore
    // derives the inputs from it. Only the whole-number inputs, such as ages and terms, are then
    // written back; the amounts stay as SetProposal left them.
    goal.Restore(goal.Keep(wish, proposal), proposal, wish);
    entry.In().Quietly([&] {
        for (const auto& [column, member] : numbers) entry[column] = OrEmpty(wish.*member);
    });
}

void StoreEntry(const Goal& goal, Row entry)
{
    // Comes first because the checks and the stored needs below rest on the plan lines, which may
    // be out of date until then.
    Calculate(goal, entry);
    goal.CheckPeople(ReadWish(goal, entry));
    const Proposal proposal = ReadProposal(entry);
    Refuse(proposal.empty(), "Unable to compute Combination");
    // A line without a price may be shown, but not saved.
    for (const PlanLine& line : proposal) Refuse(line.Premium <= 0, lines::NoPrice(line));
    // Goals without showsResults write the asked budget to PremiumBudget just below, so their
    // budgetColumn must be a different column.
    if (!goal.row.budgetColumn.isEmpty()) entry[goal.row.budgetColumn] = OrEmpty(entry.Amount("Budget"));
    // The premium reached has taken the place of the budget, which holds again when the goal is worked out anew.
    if (!goal.row.showsResults) entry["PremiumBudget"] = entry.Amount("AskedAmount") > 0 ? QVariant() : entry.Value("AskedBudget");
    WriteStored(entry, goal.Keep(ReadAskedWish(goal, entry), proposal), GetCombinationCaption(goal.row.no));
}

}
