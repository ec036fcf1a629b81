#include "presentations/goals/GoalDialog.h"
#include "clients/people/Lives.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "lines/AnotherAge.h"
#include "lines/Checks.h"
#include "lines/LineGrid.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/GoalEntry.h"
#include "presentations/goals/kinds/Kinds.h"
#include "quotations/Parties.h"
#include "quotations/Quotation.h"

using namespace entity;

namespace goals {
namespace {

const Goal& GoalOf(Row entry) { return *FindGoal(entry.Int("CombinationPlanInternalNo")); }

// A field that tells the user why the goal can't be worked out. The rules have tried the calculation before, without a message.
Field CalculatingField(const QString& caption, const QString& column)
{
    return {caption, column, Format{"#,0"}, Then{[column](Row entry, Screens&) {
                if (entry.Has(column)) Calculate(GoalOf(entry), entry);
            }}};
}

QString LivesIn(Row entry) { return LifeOf(entry.Int("HolderInternalNo")) + LifeOf(entry.Int("SecondInternalNo")); }

bool IsOnSale(const PlanLine& line) { return lines::AreTermsOffered(line) && lines::Price(line); }

// The line at the holder's present age. Its terms fit those of the other plans, so they stay, but for one that always follows from the age. A plan
// that he can't have any more loses its price and nothing else.
PlanLine AtPresentAge(const PlanLine& stored, const lines::BirthDates& former)
{
    if (!stored.Plan()) return stored;
    const auto hasOnlyTerm = [](const PlanLine& line) {
        const lines::Allowed terms = lines::AllowedTerms(line);
        return terms && terms->size() == 1;
    };
    const PlanLine before = lines::AtFormerAge(stored, former);
    const bool wasOnSale = IsOnSale(before), followsAge = hasOnlyTerm(before) && hasOnlyTerm(stored);
    PlanLine line = stored;
    if (!wasOnSale || followsAge || lines::AreTermsOffered(stored)) {
        lines::FitToAge(line, former);
        if (!wasOnSale || IsOnSale(line)) return lines::Price(line).value_or(line);
        line = stored;
    }
    line.Premium = line.Premium2 = line.ServiceTax = line.Annuity = line.MaturityAmount = 0;
    return line;
}

// A birth date may be put right while the goal is open. A new one then proposes other ages. One that is opened afterwards keeps its plans, which the
// user may have changed, at the price of today. If the holder can't have one of them any more, all are worked out anew.
void FollowRecords(const Goal& goal, Row entry, const SavedPeople& people)
{
    if (entry.Text("Lives") != LivesIn(entry)) {
        if (entry.IsNew()) entry["Lives"] = LivesIn(entry);
        entry.In().Quietly([&] { entry["NeedsRecalculation"] = true; });
    } else if (people.arePutRight) {
        Proposal proposal = ReadProposal(entry);
        for (PlanLine& line : proposal) line = AtPresentAge(line, people.former);
        SetProposal(goal, entry, proposal);
        const bool canHaveAll = std::ranges::all_of(proposal, [](const PlanLine& line) { return line.Premium > 0; });
        entry.In().Quietly([&] { entry["NeedsRecalculation"] = !canHaveAll; });
    }
}

void FollowPeople(const Goal& goal, Row entry)
{
    entry["Lives"] = LivesIn(entry);
    const Wish wish = ReadWish(goal, entry);
    if (entry.Woke("HolderInternalNo") && wish.holder.key) goal.CheckChosen(wish, wish.holder);
    if (entry.Woke("SecondInternalNo") && wish.second.key) goal.CheckChosen(wish, wish.second);
    entry["HolderAge"] = wish.holder.born.isValid() ? QVariant(goal.GetHolderAge(wish)) : QVariant();
    entry["SecondAge"] = wish.second.born.isValid() ? QVariant(wish.Age(wish.second)) : QVariant();
}

void OfferChoices(const Goal& goal, Row entry)
{
    entry.Suggest("IncomeTaxSlab", codes::olderTaxSlabs);
    goal.Offer(entry, ReadWish(goal, entry));
}

void FollowInputs(const Goal& goal, Row entry)
{
    const auto woke = [&](const QString& column) { return entry.Woke(column); };
    if (std::ranges::none_of(InputColumns(), woke)) return;    // The combination is only being shown.
    const bool amount = woke("Amount") && entry.Has("Amount"), budget = woke("Budget") && entry.Has("Budget");
    if (amount || budget) entry[amount ? "Budget" : "Amount"] = QVariant();
    if (woke("Amount") || woke("Budget")) {
        // The user may empty a field that only shows what his wish in the other one brings. That wish stays.
        const bool wishStays = !amount && !budget && entry.Has(woke("Amount") ? "AskedBudget" : "AskedAmount");
        if (wishStays && !entry.Bit("NeedsRecalculation")) return SetProposal(goal, entry, ReadProposal(entry));
        if (!wishStays) KeepAsked(entry);
    }
    entry["NeedsRecalculation"] = true;
    const bool isFirst = entry.Lines(combinationLines.name).Count() == 0;    // The first plans appear as soon as nothing is missing.
    if (!isFirst && !amount && !budget && std::ranges::none_of(goal.row.atOnce, woke)) return;
    try {
        Calculate(goal, entry);
    } catch (const DatabaseError&) {    // The user is still typing. The save and the plan details tell him what is missing.
        entry["ComputedReturn"] = entry["ComputedPremium"] = QVariant();
    }
}

// Shows the lines of one life in the quotation dialog, and takes back what the user has made of them.
void EditPlanDetails(Row entry, Screens& screens)
{
    const Goal& goal = GoalOf(entry);
    Calculate(goal, entry);
    const Wish wish = ReadWish(goal, entry);
    Proposal proposal = ReadProposal(entry);
    int life = wish.holder.key;
    if (std::ranges::count(proposal, wish.second.key, &PlanLine::HolderInternalNo) && wish.second.key != life) {
        const auto told = [&, alike = wish.holder.name == wish.second.name](const Person& person) {
            return alike ? person.name + ", " + QString::number(wish.Age(person)) : person.name;
        };
        const int chosen = screens.Choose({told(wish.holder), told(wish.second)});
        if (chosen < 0) return;
        if (chosen == 1) life = wish.second.key;
    }
    const auto isHis = [life](const PlanLine& line) { return line.HolderInternalNo == life; };
    const auto place = std::ranges::find_if(proposal, isHis) - proposal.begin();
    Proposal his;
    std::ranges::copy_if(proposal, std::back_inserter(his), isHis);
    if (his.empty()) {    // The user has removed them all before: he starts again from the goal's own.
        entry["NeedsRecalculation"] = true;
        return EditPlanDetails(entry, screens);
    }
    if (!EditLines(screens, wish.Date, his, entry.Lines(lines::planFunds.name))) return;
    std::erase_if(proposal, isHis);
    proposal.insert(proposal.begin() + place, his.begin(), his.end());
    SetChangedProposal(goal, entry, proposal);
}

Fields MainPage(const Goal& goal)
{
    Fields fields = NumberAndDate("CombinationPlanInternalNo = " + QString::number(goal.row.no));
    for (const Field& input : goal.Inputs()) {
        fields.push_back(input);
        if (input.column == "HolderInternalNo" || input.column == "SecondInternalNo") fields.back().traits.insert(Required);
        if (input.column == "HolderInternalNo") fields.push_back({"Age :", "HolderAge", ReadOnly});
        if (input.column == "SecondInternalNo") fields.push_back({"Age :", "SecondAge", ReadOnly});
    }
    const auto isOutdated = [](Row entry) { return entry.Bit("NeedsRecalculation") && entry.Lines(combinationLines.name).Count() > 0; };
    fields.push_back({"Sho&w/Edit Plan Details", "", Press{EditPlanDetails}});
    fields.push_back({"The plans will be worked out anew.", "", If{isOutdated, true}});
    // The least ones do, for a small budget; so may those that the user has changed.
    const auto isAboveBudget = [premium = QString(goal.row.showsResults ? "ComputedPremium" : "Budget")](Row entry) {
        const Money budget = entry.Amount("AskedAmount") > 0 ? Money() : entry.Amount("AskedBudget");
        return budget > 0 && entry.Amount(premium) > budget;
    };
    fields.push_back({"These plans cost more than the budget.", "", If{isAboveBudget, true}});
    return fields;
}

}

Field HolderField(const QString& caption) { return LifeField(caption, "HolderInternalNo", "The Record of "); }
Field SecondField(const QString& caption) { return LifeField(caption, "SecondInternalNo", "The Record of "); }
Field TaxSlabField(const QString& caption) { return {caption, "IncomeTaxSlab"}; }
Field AmountField(const QString& caption) { return CalculatingField(caption, "Amount"); }
Field BudgetField(const QString& caption) { return CalculatingField(caption, "Budget"); }
Field AccidentField(const QString& caption) { return {caption, "IncludeAccidentBenefit"}; }
Field ReturnField(const QString& caption) { return {caption, "ComputedReturn", ReadOnly, Format{"#,0"}}; }
Field PremiumField(const QString& caption) { return {caption, "ComputedPremium", ReadOnly, Format{"#,0"}}; }

Fields PlainInputs(const GoalRow& row, const QString& amountCaption)
{
    Fields fields{HolderField(), TaxSlabField()};
    fields.push_back(row.allowsAccident ? AccidentField() : Field{"", ""});
    fields.insert(fields.end(), {AmountField(amountCaption), BudgetField()});
    return fields;
}

QString GoalName(int goal) { return "Goal" + QString::number(goal); }

Entity GoalDialog(const Goal& goal)
{
    Entity dialog = TdmBestCombination(GoalName(goal.row.no), "Quorvane");
    dialog.tables[0].extra = EntryColumns();
    dialog.tables[0].extra.push_back({"Lives", Type::Text});
    dialog.pages = {{"Main", MainPage(goal)}};
    const bool offersFewest = std::ranges::count(dialog.pages[0].fields, "ProposeMinPlan", &Field::column) > 0;
    dialog.newRow = [&goal, offersFewest](Row entry) {
        entry["CombinationPlanInternalNo"] = goal.row.no;
        entry["ProposeMinPlan"] = offersFewest;
    };
    dialog.beginAt = "HolderInternalNo";
    dialog.complete = std::bind_front(FillEntry, std::cref(goal));
    dialog.check = std::bind_front(StoreEntry, std::cref(goal));
    dialog.rules.push_back(
        {{"HolderInternalNo", "SecondInternalNo", "InsuranceTransaction.Date", "Lives"}, std::bind_front(FollowPeople, std::cref(goal))});
    dialog.rules.push_back({{"IncomeTaxSlab"}, [](Row entry) { lines::CheckTaxSlabs(entry, {"IncomeTaxSlab"}); }});
    dialog.rules.push_back({InputColumns() << "Lives", std::bind_front(OfferChoices, std::cref(goal))});
    dialog.rules.push_back({InputColumns(), std::bind_front(FollowInputs, std::cref(goal))});
    dialog.module = [&goal, dialog](Database& db) {
        const FollowChanges follow = [&goal](Row entry, const SavedPeople& people, const Changes&) { FollowRecords(goal, entry, people); };
        auto module = ListeningModule(db, dialog, follow);
        module->entity.caption = GetCombinationCaption(goal.row.no);
        return module;
    };
    return dialog;
}

void OpenGoal(Screens& screens, const QVariant& key)
{
    const int goal = LookUp<int, int>{"select CombinationPlanInternalNo from BestCombination where BestCombinationInternalNo = :key"}(key.toInt());
    Refuse(!FindGoal(goal), "Invalid Combination Plan");
    screens.Open(GoalName(goal), key);
}

}
