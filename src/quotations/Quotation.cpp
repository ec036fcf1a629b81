/*
 * Defines the presentation of policies for a life assured, and lends its screen to other documents
 * that hold such lines. Quotation assembles the entity from tables, rules, checks and a page; the
 * rules pass changes of the header's people and date on to the lines, which are removed, repriced
 * or taxed anew. LinesWithPlan is the shared view that leaves out rows without a plan. EditLines
 * alters a copy of that entity, fills it with another document's lines and gets them back through
 * LinesOnly.
 */
#include "quotations/Quotation.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "ledger/Deletes.h"
#include "lines/AnotherAge.h"
#include "lines/Checks.h"
#include "lines/LineGrid.h"
#include "lines/Price.h"
#include "platform/entity/Declined.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/SharedRows.h"
#include "platform/system/Settings.h"
#include "quotations/Parties.h"

using namespace entity;
using namespace lines;

// Each line reads its people and date from the header, so all lines of a quotation share them.
// EditLines adds the header field Lacks to its dialog.
const LineTable quotationLines{.name = "QuotationDetail",
                               .columns = {{"HolderInternalNo", "Quotation.HolderInternalNo"},
                                           {"ProposerInternalNo", "Quotation.ProposerInternalNo"},
                                           {"JointHolderInternalNo", "Quotation.JointHolderInternalNo"},
                                           {"QuotedOn", "InsuranceTransaction.Date"},
                                           {"Lacks", "Quotation.Lacks"}},
                               .key = "QuotationDetailInternalNo",
                               .riders = "QuotationDetailRider",
                               .lives = "QuotationDetailHolder",
                               .topUps = "QuotationTopup",
                               .quoted = true,
                               .isQuotation = true};

namespace {

QDate DateOf(Row q) { return q.In("InsuranceTransaction").Date("Date"); }

std::vector<Row> LinesWithPlan(Row q)
{
    // The grid may hold rows in which no plan is chosen yet; a row that is left out here is
    // neither checked nor counted.
    std::vector<Row> rows = q.Lines(quotationLines.name).Rows();
    std::erase_if(rows, [](Row line) { return !line.Has("PlanInternalNo"); });
    return rows;
}

void FollowHolder(Row q)
{
    if (!q.Woke("HolderInternalNo")) return;
    // Rows without a plan go without a question. Declined is thrown before the first line is
    // removed, so a refusal leaves the lines as they were.
    if (!LinesWithPlan(q).empty() && !ask->MayLose("Changing Holder name will remove already existing plan details. Do you still want to continue"))
        throw Declined{};
    for (const Row& line : q.Lines(quotationLines.name).Rows()) quotationLines.Remove(line);
}

QVariant ProposerOf(Row q) { return OwnProposer(q.Int("HolderInternalNo"), DateOf(q)); }

void ShowAges(Row q)
{
    // The text in Lives is kept so that FollowPeople can tell later whether it still matches the
    // records.
    q["Lives"] = LivesOf(q, quotationLines.lives);
    q["HolderAge"] = ShownAge(q.Int("HolderInternalNo"), DateOf(q), fullAge);
    q["JointAge"] = ShownAge(q.Int("JointHolderInternalNo"), DateOf(q), fullAge);
}

void OfferTaxSlabs(Row q)
{
    Codes slabs;
    for (const auto& slab : codes::taxSlabs) slabs.push_back({slab.second.toString(), slab.second.toString()});
    q.Suggest("HolderIncomeTaxSlab", slabs);
    CheckTaxSlabs(q, {"HolderIncomeTaxSlab"});
}

// The joint holder's age prices a plan for two lives, and the proposer's a waiver of premiums.
void FollowOtherLives(Row q)
{
    for (const Row& row : LinesWithPlan(q)) {
        // A new proposer matters only to lines with riders, a new joint holder only to plans on
        // two lives; other lines keep their price. A line that both concern is still priced once.
        const bool hasRiders = q.Woke("ProposerInternalNo") && !quotationLines.Read(row).Riders.empty();
        if (hasRiders) {    // Another proposer may not get a waiver of premiums.
            PlanLine line = quotationLines.Read(row);
            RenewWaivers(line);
            row.In().Quietly([&] { quotationLines.Write(row, line); });
        }
        if (hasRiders || (q.Woke("JointHolderInternalNo") && plans::PlanRow(row.Int("PlanInternalNo")).JointLife)) Reprice(quotationLines, row);
    }
}

// A birth date may be put right while the quotation is open, or before it is opened again.
void FollowPeople(Row q, const SavedPeople& people)
{
    // Nothing is touched unless a record was corrected or the lives read differently now than when
    // ShowAges last ran.
    if (!people.arePutRight && q.Text("Lives") == LivesOf(q, quotationLines.lives)) return;
    // The header is brought up to date before the lines, which read their proposer from it.
    FillIn(q, "ProposerInternalNo", ProposerOf(q));
    q.In().Quietly([] {});    // It shows the ages anew.
    for (const Row& row : LinesWithPlan(q)) lines::FollowRecords(quotationLines, row, people.former);
}

// Premiums are taxed at the rate of the quotation's date.
void FollowDate(Row header)
{
    if (!header.Woke("Date")) return;
    for (const Row& row : header.Lines(quotationLines.name).Rows())
        if (row.Has("Premium")) row["ServiceTax"] = FirstYearTax(quotationLines.Read(row));
}

std::vector<Rule> Rules()
{
    const QString date = "InsuranceTransaction.Date";
    std::vector<Rule> rules{{{"QuotationNo"}, TakeNumber},
                            {{"HolderInternalNo"}, FollowHolder},
                            FilledIn("ProposerInternalNo", {"HolderInternalNo"}, ProposerOf),
                            {{"HolderInternalNo", "JointHolderInternalNo", "ProposerInternalNo", date}, ShowAges},
                            {{"HolderIncomeTaxSlab"}, OfferTaxSlabs},
                            {{"JointHolderInternalNo", "ProposerInternalNo"}, FollowOtherLives},
                            {{date}, FollowDate}};
    for (const Rule& rule : LineRules(quotationLines)) rules.push_back(rule);
    return rules;
}

void Check(Row q)
{
    // The date comes first because the proposer's age is worked out on it. That age is in
    // completed years, so someone just short of full age is refused even if the nearest birthday
    // would reach it.
    Refuse(!DateOf(q).isValid(), "Date must have a value", "InsuranceTransaction.Date");
    Refuse(!q.Has("HolderInternalNo"), "Life Assured must be entered", "HolderInternalNo");
    Refuse(LinesWithPlan(q).empty(), "Please enter Presentation details", quotationLines.name);
    Refuse(!q.Has("ProposerInternalNo"), "Proposer must have a value", "ProposerInternalNo");
    Refuse(GetMemberAge(false, q.Int("ProposerInternalNo"), DateOf(q)) < fullAge, "Proposer can't be a minor", "ProposerInternalNo");
    for (const Row& row : LinesWithPlan(q))    // The joint holder may have gone since the line was checked.
        if (plans::PlanRow(row.Int("PlanInternalNo")).JointLife) CheckJointLife(quotationLines.Read(row));
}

bool OfferPreview(Row q, Screens& screens)
{
    if (!IsShowPresentationOnSave() && !ask->Yes("Do You Want to See Preview of Presentation")) return false;
    // Lines without a plan do not count: one plan with an empty row beside it still gets the
    // report of a single plan, by the key of its line.
    const std::vector<Row> rows = LinesWithPlan(q);
    if (rows.size() == 1)
        screens.ShowReport("Specific Plan Presentation", rows[0].Value(quotationLines.key));
    else
        screens.ShowReport("Multi-Plan Presentation", q.Value("QuotationInternalNo"));
    return true;
}

Page GeneralPage()
{
    const auto current = [](Row q) { return q.Lines(quotationLines.name).Current(); };
    // EditLines replaces the first two fields by position, so the number and the date must keep
    // their places.
    return {"General",
            {NumberField("Quotation"),
             {"Date :", "InsuranceTransaction.Date"},
             LifeField("Life Assured :", "HolderInternalNo", "The Record of "),
             {"Age :", "HolderAge", ReadOnly},
             LifeField("Joint Holder :", "JointHolderInternalNo", "The Recored of "),
             {"Age :", "JointAge", ReadOnly},
             LifeField("Proposer :", "ProposerInternalNo", "The Recored of "),
             {"I. T. Slab :", "HolderIncomeTaxSlab"},
             LineGrid("Plan Details :", quotationLines),
             {"Copy Current &Records...", "", Press{[=](Row q, Screens& screens) { AskAndCopyLines(current(q), screens); }}},
             {"&Premium Calculation", "", Press{[=](Row q, Screens&) { ShowPremiumWorking(quotationLines, current(q)); }}}}};
}

// The module of a quotation that is never stored: its save hands the checked lines over. Those that the user has only looked at stay as the other
// document has them, whatever a quotation would object to.
class LinesOnly : public EntityModule {
public:
    LinesOnly(Database& db, const Entity& entity, std::function<bool(RecordSet&)> isAsGiven, std::function<void(RecordSet&)> take)
        : EntityModule(db, entity), isAsGiven(std::move(isAsGiven)), take(std::move(take))
    {
    }

    // Checks and posting run only if something changed, but then for all lines with a plan,
    // untouched ones too. A failed check keeps `take` from running.
    void FormSave() override
    {
        RecordSet& set = Set(quotationLines.name);
        if (!isAsGiven(set)) {
            entity.check(Set().Current());
            for (const Row& row : LinesWithPlan(Set().Current())) set.Post(row);
        }
        take(set);
    }

private:
    std::function<bool(RecordSet&)> isAsGiven;
    std::function<void(RecordSet&)> take;
};

// A line as it goes back to another document, where each names its own lives.
PlanLine EditedLine(Row row)
{
    PlanLine line = quotationLines.Read(row);
    // The header's joint holder reaches every line when it is read. One chosen for a joint-life
    // plan must not end up on a single-life line beside it.
    if (!plans::PlanRow(line.PlanInternalNo).JointLife) line.JointHolderInternalNo = 0;
    return line;
}

// All that the dialog can change of a line.
QVariantList StateOf(Row row)
{
    const PlanLine line = EditedLine(row);
    // Proposer and joint holder belong to the header, so a change there makes the lines it
    // concerns count as changed too.
    QVariantList state{line.ProposerInternalNo, line.JointHolderInternalNo};
    for (int column = 0; column < row.In().columnCount(); ++column) state << row.Value(row.In().ColumnName(column));
    for (const plans::TSBPostpone& later : line.SBPostpones) state << later.Date << later.YearsLater;
    return state;
}

// Only a presentation asks for instalments by itself, and only there a line needs a usual number of them.
void StartWithoutInstalments(Row row)
{
    // Having a plan protects the lines that EditLines puts in from losing their instalments here.
    if (row.IsNew() && !row.Has("PlanInternalNo")) row["Installment"] = row["InstallmentMode"] = QVariant();
}
}

Entity Quotation()
{
    // EditLines relies on the header being the first table and on the general page being the first
    // page. The module calls Quotation again, but only when a module is made, so there is no
    // endless recursion.
    return {.name = "Quotation",
            .caption = "Presentation",
            .tables = {{.name = "Quotation", .extra = {{"HolderAge", Type::Int}, {"JointAge", Type::Int}, {"Lives", Type::Text}}},
                       LineSet(quotationLines, {CheckPlan, CheckBonus, CheckJointLife, CheckSex, CheckInBuiltAccident, CheckMode, CheckPrincipal,
                                                CheckLeastSum, CheckAccident, CheckPensionAge, CheckPriced, CheckUnderwriting}),
                       {"QuotationDetailRider"},
                       {"QuotationDetailHolder"},
                       {"QuotationTopup"},
                       planFunds},
            .document = "QUO",
            .number = "QuotationNo",
            .check = Check,
            .rules = Rules(),
            .remove = ledger::spdQuotation,
            .saved = SayNumber(quotationLines),
            .leadsOn = OfferPreview,
            .beginAt = "HolderInternalNo",
            .pages = {GeneralPage()},
            .list = QuotationRegister(),
            .module = [](Database& db) { return ListeningModule(db, Quotation(), FollowPeople); }};
}

// Returns true only when the dialog was accepted; after a cancelled one `edited` and `funds` stay
// as they were. All lines are shown under the first line's holder, proposer and joint holder, as
// the dialog has one header.
bool EditLines(Screens& screens, QDate date, std::vector<PlanLine>& edited, RecordSet& funds)
{
    if (edited.empty()) return false;
    std::map<int, std::pair<PlanLine, QVariantList>> given;    // By the key of its row: each line, and how it was shown.
    std::optional<std::vector<PlanLine>> result;
    const auto isUnchanged = [&](Row row) {
        const auto known = given.find(row.Int(quotationLines.key));
        return known != given.end() && known->second.second == StateOf(row);
    };
    // The count catches a deleted line, which leaves the remaining rows unchanged: with two given
    // and one left, the checks must run.
    const auto isAsGiven = [&](RecordSet& set) { return set.Count() == int(given.size()) && std::ranges::all_of(set.Rows(), isUnchanged); };
    const auto take = [&](RecordSet& set) {
        result.emplace();
        for (const Row& row : LinesWithPlan(set.Current().In("Quotation"))) {
            const auto known = given.find(row.Int(quotationLines.key));
            // An untouched line goes back as it came, not as the dialog would read it. A given
            // line gets its former key back, while 0 marks an added one; a deleted line is just
            // absent from the result.
            result->push_back(isUnchanged(row) ? known->second.first : EditedLine(row));
            result->back().Key = known == given.end() ? 0 : known->second.first.Key;
        }
        CopyChanges(set.Current().Lines(planFunds.name), funds);
    };
    Entity dialog = Quotation();
    dialog.name = "QuotedLines";
    dialog.button = "&OK";
    dialog.saved = {};
    dialog.tables[0].extra.push_back({"Lacks", Type::Text});    // The options that the other document can't keep are not offered.
    dialog.rules.push_back({{quotationLines.name}, StartWithoutInstalments});
    Fields& fields = dialog.pages[0].fields;
    fields[0] = fields[1];    // It gets no number, so the date has the first line to itself.
    fields[1] = {"", ""};
    for (Field& field : fields) {
        if (field.column == "HolderInternalNo" || field.column == "InsuranceTransaction.Date") field.traits.insert(ReadOnly);
        if (field.column == "HolderIncomeTaxSlab") field = {"", ""};    // No line holds it.
    }
    // The lambdas hold references to locals of this function, so the dialog must be over before it
    // returns.
    dialog.module = [&](Database& db) { return std::make_unique<LinesOnly>(db, dialog, isAsGiven, take); };
    screens.Fill(dialog, false, [&](EntityModule& module) {
        RecordSet& set = module.Set(quotationLines.name);
        std::vector<Row> rows;
        set.Quietly([&] {
            const Row q = module.Set().Current();
            const PlanLine& first = edited.front();
            q["Lacks"] = first.Lacks.join(',');
            q.In("InsuranceTransaction")["Date"] = date;
            // The holder is set before the lines are added, because FollowHolder removes the lines
            // when he changes.
            q["HolderInternalNo"] = first.HolderInternalNo;
            q["ProposerInternalNo"] = first.ProposerInternalNo ? first.ProposerInternalNo : first.HolderInternalNo;
            if (first.JointHolderInternalNo) q["JointHolderInternalNo"] = first.JointHolderInternalNo;
            for (const PlanLine& line : edited) rows.push_back(quotationLines.Add(set, line));
            set.SetCurrent(0);
        });
        CopyChanges(funds, module.Set(planFunds.name));
        // The states are taken after the filling, so that only what happens later counts as a
        // change.
        for (size_t i = 0; i < rows.size(); ++i) given[rows[i].Int(quotationLines.key)] = {edited[i], StateOf(rows[i])};
    });
    if (result) edited = *result;
    return result.has_value();
}
