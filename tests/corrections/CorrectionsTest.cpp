#include "clients/policies/Policy.h"
#include "corrections/SavedChanges.h"
#include "corrections/Typist.h"
#include "corrections/WrongRecords.h"
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "lines/LineGrid.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "lines/options/PlanOptions.h"
#include "platform/print/Pages.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/Goal.h"
#include "presentations/goals/GoalDialog.h"
#include "presentations/newsletter/Newsletter.h"
#include "presentations/planning/Planning.h"
#include "presentations/reckoners/Reckoners.h"
#include "quotations/Keyman.h"
#include "quotations/Quotation.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/proposals/ProposalRules.h"
#include "transactions/proposals/Proposals.h"

using namespace corrections;
using sample::Dice;

namespace {
// Answers the rider dialog: these riders of the life assured are ticked, at their most, and no others.
struct RiderDesk : Screens {
    RiderDesk(const lines::PlanLine& line, const QStringList& riders) : line(line), riders(riders) {}
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    void Fill(const Entity& entity, bool, const Begin& begin) override
    {
        const auto dialog = MakeModule(Db(), entity);
        dialog->FormRefresh();
        if (begin) begin(*dialog);
        if (std::ranges::any_of(entity.pages, [](const entity::Page& page) {
                return std::ranges::any_of(page.fields, [](const Field& field) { return field.column == "Rider"; });
            }))
            for (const Row& rider : dialog->Set("Rider").Rows()) {
                const QString no = rider.Text("RiderInternalNo");
                const auto wanted = std::ranges::find_if(riders, [&](const QString& one) { return one.section(':', 0, 0) == no; });
                if (rider.Bit("Selected") != (wanted != riders.end())) rider["Selected"] = wanted != riders.end();
                if (wanted == riders.end()) continue;
                if (const QString sum = wanted->section(':', 1); !sum.isEmpty())
                    rider["SumAssured"] = Money(sum.toInt());
                else if (!lines::IsWaiver(no.toInt()))
                    rider["SumAssured"] = lines::MostOfRider(line, line.HolderInternalNo, no.toInt()).RiderSumAssured;
            }
        dialog->FormSave();
    }
    const lines::PlanLine line;
    const QStringList riders;
};

// The line of a document, whose first row is the one in edit.
Row LineOf(EntityModule& module, const lines::LineTable& table)
{
    RecordSet& set = module.Set(table.name);
    return set.Current() ? set.Current() : set.Add();
}

// A quotation has riders at their most, and so have policies and proposals until less is chosen. In plans for a whole family the agent looks after
// the sums himself.
bool HasOwnSum(const lines::LineTable& table, Row rider) { return table.quoted ? !table.isQuotation : entity::IsTyped(rider, "SumAssured"); }

Input Riders(const lines::LineTable& table)
{
    return {.name = "Riders",
            .pick = [&table](EntityModule& module, Dice& dice) -> QVariant {
                const lines::PlanLine line = table.Read(LineOf(module, table));
                if (!line.Plan() || line.SumAssured <= 0 || lines::HasOptions(line) || line.Plan()->traits.switches.FMultiMember) return {};
                const std::vector<int> riders = lines::RidersOfPlan(line.PlanInternalNo);
                if (riders.empty()) return {};
                return QString::number(dice.Pick(riders)) + (!table.isQuotation && dice.Chance(30) ? ":100000" : "");
            },
            .often = 40,
            .read = [&table](EntityModule& module) -> QVariant {
                QStringList riders;
                for (const Row& rider : table.RidersOf(LineOf(module, table)))
                    riders << rider.Text("RiderInternalNo") + (HasOwnSum(table, rider) ? ':' + rider.Amount("SumAssured").ToText() : QString());
                riders.sort();
                return riders.join(' ');
            },
            .type =
                [&table](EntityModule& module, const QVariant& riders) {
                    const Row line = LineOf(module, table);
                    RiderDesk desk(table.Read(line), riders.toString().split(' ', Qt::SkipEmptyParts));
                    table.quoted ? lines::EditOptions(table, line, desk) : lines::EditPlanOptions(table, line, desk);
                }};
}

const Pick client = AnyFrom("select c.MemberInternalNo from Client c join Member m on m.MemberInternalNo = c.MemberInternalNo "
                            "where BirthDate is not null order by 1");
// Prospects, too, and those of whom only the age is known, or not even that.
const Pick person = [](EntityModule& module, Dice& dice) { return AnyFrom(lines::PeopleToInsure())(module, dice); };
const Pick agency = AnyFrom("select AgencyInternalNo from Agency where InUse = 1 and coalesce(CompanyShortName, 'LIC') = 'LIC' order by 1");
const Pick sum = AnyOf({1'00'000, 2'00'000, 5'00'000, 10'00'000, 25'00'000});
const Pick nominee = [](EntityModule& module, Dice& dice) {
    return dice.Chance(30) ? AnyOf({"Baby Aarav", "Kamala Devi"})(module, dice)
                           : AnyFrom("select Name from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo order by 1")(module, dice);
};
// The client chooses what he pays into a unit-linked plan. On an offer, the agent types the premium that the tariff lacks.
Pick PremiumOfFund(const QString& set = {})
{
    return [set](EntityModule& module, Dice& dice) -> QVariant {
        const Row row = module.Set(set).Current();
        const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
        const bool lacksRate = plan && !set.isEmpty() && !lines::IsPension(*plan) && !lines::HasRates(*plan) && row.Amount("SumAssured") > 0;
        return plan && (plan->traits.unitLinked || lacksRate) ? QVariant(10'000 * dice.Roll(1, 9)) : QVariant();
    };
}

Input Offered(const QString& column, int often = 100) { return {column, AnyOffered(column), often}; }

template<Entity (*entity)()> std::unique_ptr<EntityModule> Module() { return MakeModule(Db(), entity()); }

Document Policies()
{
    return {"Policy",
            Module<Policy>,
            {{"InsuranceTransaction.Date", AnyDay(700)},
             {"HolderInternalNo", client},
             {"ProposerInternalNo", client, 10},
             Offered("PlanInternalNo"),
             {"Term", AnyOfferedOr("Term", {12, 15, 20})},
             {"SumAssured", sum},
             {"PremiumPayiTerm", AnyOfferedOr("PremiumPayiTerm", {5, 10, 12})},
             Offered("Mode"),
             Riders(lines::policyLine),
             {"Premium", PremiumOfFund()},
             Offered("AnnuityOptionInternalNo"),
             Offered("AnnuityMode"),
             {"AgencyInternalNo", agency},
             Offered("SubAgencyInternalNo", 30),
             {"Nominee", nominee, 60},
             {"RelationWithNominee", AnyOf({"Wife", "Son", "Brother"}), 30},
             Offered("TaxBenefitTo", 30)}};
}

Document Proposals()
{
    return {"Proposal",
            Module<Proposal>,
            {{"InsuranceTransaction.Date", AnyDay(300)},
             {"AgencyInternalNo", agency},
             {"RelationWithHolder", AnyOf({"S", "S", "C", "W", "O"})},
             {"ProposerInternalNo", client},
             {"ProposerEmploymentType", AnyOf({"EMG", "OTH", "SEL"}), 50},
             {"HolderInternalNo", client},
             {"Nominee", nominee, 60},
             {"NomineeRelationWithHolder", AnyOf({"Wife", "Son", "Brother"}), 30},
             Offered("PlanInternalNo"),
             {"Term", AnyOfferedOr("Term", {12, 15, 20})},
             {"PremiumPayingTerm", AnyOfferedOr("PremiumPayingTerm", {5, 10, 12})},
             Offered("Mode"),
             Offered("AnnuityOptionInternalNo"),
             Offered("AnnuityMode"),
             {"SumAssured", sum},
             Riders(proposal::planLine),
             {"Premium", PremiumOfFund(), 50},
             Offered("PendingApplications.No", 20)}};
}

Document Bills()
{
    static struct : Screens {
        void Show(const QString&) override {}
        void Open(const QString&, const QVariant&) override {}
        bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    } screens;
    return {"Commission bill",
            [] { return MakeModule(Db(), CommissionReceipt(screens)); },
            {{"AgencyInternalNo", agency},
             {"Month", AnyOf({"JAN", "MAR", "MAY", "AUG", "NOV", "DEC"})},
             {"Year", AnyOf({2027, 2028})},
             {"Fill", [](EntityModule&, Dice&) { return QVariant(true); }, 80,
              [](EntityModule& module) { return QVariant(module.Set("CommissionDetail").Count() > 0); },
              [](EntityModule& module, const QVariant& filled) {
                  if (filled.toBool()) return FillPendingCommission(module.Set().Current());
                  for (const Row& line : module.Set("CommissionDetail").Rows()) line.In().Remove(line);
              }},
             {"TDS", AnyOf({100, 250}), 40}}};
}

std::vector<Input> LineInputs(const lines::LineTable& table)
{
    const auto column = [&](const QString& usual) { return table.name + '.' + table.Column(usual); };
    return {{column("CommencementDate"), AnyDay(60), 20},
            Offered(column("PlanInternalNo")),
            Offered(column("Term")),
            Offered(column("PremiumPayiTerm")),
            Offered(column("Mode")),
            {column("SumAssured"), sum},
            {column("AccidentAmount"), AnyOf({0, 1'00'000, 2'00'000}), 20},
            Riders(table),
            {column("Premium"), PremiumOfFund(table.name)}};
}

// The line must pass its checks: a line that is not complete isn't stored.
std::function<void(EntityModule&)> Post(const lines::LineTable& table)
{
    return [&table](EntityModule& module) { module.Set(table.name).Post(LineOf(module, table)); };
}

Document Quotations()
{
    Document document{
        "Quotation", Module<Quotation>, {{"HolderInternalNo", person}, {"JointHolderInternalNo", person, 20}, {"ProposerInternalNo", person, 10}}};
    for (const Input& input : LineInputs(quotationLines)) document.inputs.push_back(input);
    document.finish = Post(quotationLines);
    return document;
}

Document OfAFamily(const QString& name, const std::function<std::unique_ptr<EntityModule>()>& module, const lines::LineTable& lines)
{
    Document document{
        name, module, {{"FamilyInternalNo", AnyFrom("select FamilyInternalNo from Family order by 1")}, Offered(lines.name + ".HolderInternalNo")}};
    for (const Input& input : LineInputs(lines)) document.inputs.push_back(input);
    document.finish = Post(lines);
    return document;
}

Document Planners()
{
    const Pick amount = AnyOf({1'00'000, 4'00'000}), lastAge = AnyOf({80, 85});
    const Pick isChosen = [](EntityModule& module, Dice&) { return module.Set("PlannerNeed").Count() ? QVariant(true) : QVariant(); };
    Document document{"Planner",
                      Module<planning::Planner>,
                      {{"InsuranceTransaction.Date", AnyDay(700), 50},
                       {"FamilyInternalNo", AnyFrom("select FamilyInternalNo from Family order by 1")},
                       {"PlannerIncome.IncomeName", AnyOf({"Salary", "Rent"})},
                       Offered("PlannerIncome.MemberInternalNo"),
                       {"PlannerIncome.Amount", amount},
                       {"PlannerIncome.Type", AnyOf({"A", "L"})},
                       {"PlannerNeed.GoalName", AnyOf({"Retirement", "Marriage", "Education"})},
                       Offered("PlannerNeed.MemberInternalNo"),
                       {"PlannerNeed.PaymentType", AnyOf({"A", "L"})},
                       {"PlannerNeed.RequiredAtAge", AnyOf({58, 60, 65, 70})},
                       {"PlannerNeed.ExpectedCost", amount},
                       {"PlannerNeed.UptoAge", lastAge, 50},
                       {.name = "Retirement goal",    // The only one, or none.
                        .pick = isChosen,
                        .often = 60,
                        .read = [](EntityModule& module) { return QVariant(module.Set().Current().Has("RetirementNeedInternalNo")); },
                        .type =
                            [](EntityModule& module, const QVariant& chosen) {
                                const Row need = module.Set("PlannerNeed").Current();
                                module.Set().Current()["RetirementNeedInternalNo"] =
                                    chosen.toBool() && need ? need.Value("PlannerNeedInternalNo") : QVariant();
                            }},
                       Offered("PremiumPaymentUpto", 40),
                       {"PlannerAsset.AssetName", AnyOf({"House", "Gold"})},
                       {"PlannerAsset.PresentValue", amount}}};
    document.finish = [](EntityModule& module) {
        for (const char* set : {"PlannerIncome", "PlannerNeed", "PlannerAsset"})
            if (const Row row = module.Set(set).Current()) module.Set(set).Post(row);
    };
    return document;
}

Document Keymen()
{
    return {"Keyman",
            Module<Keyman>,
            {{"HolderInternalNo", person},
             {"CompanyName", AnyOf({"Patil Tools"})},
             {"CommencementDate", AnyDay(60), 20},
             {"PlanInternalNo", AnyOf({822, 823})},
             {"Term", AnyOfferedOr("Term", {12, 15, 20})},
             {"PremiumPayiTerm", AnyOfferedOr("PremiumPayiTerm", {5, 10, 12})},
             Offered("Mode"),
             {"SumAssured", AnyOf({50'00'000, 1'00'00'000})}},
            [](EntityModule& module) { module.entity.check(module.Set().Current()); }};
}

std::vector<Document> Goals()
{
    std::vector<Document> documents;
    for (const auto& goal : goals::Goals()) {
        Document document{"Goal " + QString::number(goal->row.no),
                          [&goal] { return MakeModule(Db(), goals::GoalDialog(*goal)); },
                          {},
                          [](EntityModule& module) { module.entity.check(module.Set().Current()); }};
        for (const Field& field : goal->Inputs()) {
            if (field.column.isEmpty() || field.Is(entity::ReadOnly)) continue;
            const bool isPerson = field.column.endsWith("InternalNo") && field.column != "PlanInternalNo";
            const bool isAmount = QStringList{"Amount", "Budget", "RegularAmount", "RequiredRiskCover"}.contains(field.column);
            const bool isTick = QStringList{"IncludeAccidentBenefit", "ProposeMinPlan", "IncludeTermRider"}.contains(field.column);
            document.inputs.push_back({field.column,
                                       isPerson   ? person
                                       : isAmount ? sum
                                       : isTick   ? AnyOf({true, false})
                                                  : AnyOffered(field.column),
                                       field.column == "Budget" ? 20 : 100});
            if (field.column == "Amount" || field.column == "Budget")    // What the plans reach takes the place of what was asked for.
                document.inputs.back().read = [asked = "Asked" + field.column](EntityModule& module) { return module.Set().Current().Value(asked); };
        }
        documents.push_back(document);
    }
    return documents;
}

std::vector<Document> Offers()
{
    std::vector<Document> documents = Goals();
    documents.insert(documents.end(),
                     {Quotations(), Keymen(), OfAFamily("Group presentation", Module<planning::GroupPresentation>, planning::groupLines),
                      OfAFamily("Optara", Module<goals::Optara>, goals::combinationLines), Planners()});
    return documents;
}
}

// He only looks at the windows that open, and leaves them by OK.
struct Looker : Screens {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    int Choose(const QStringList&) override { return 0; }
    void Fill(const Entity& entity, bool, const Begin& begin) override
    {
        const auto dialog = MakeModule(Db(), entity);
        dialog->FormRefresh();
        if (begin) begin(*dialog);
        dialog->FormSave();
    }
};

// Each button of the dialog and of its lines, but for the one that copies a line.
QStringList ChangesByLooking(const Document& document, unsigned seed, QStringList& story)
{
    Dice dice(seed);
    story << document.name + ':';
    Entry entry(document, story);
    entry.TypeAll(dice);
    if (document.finish && !RefusalOf([&] { document.finish(*entry.module); }).isEmpty()) return {};
    QStringList before = ShownBy(*entry.module) + entry.Stored(), changes;
    const std::function<void(const Fields&, const QString&)> press = [&](const Fields& fields, const QString& grid) {
        for (const Field& field : fields) {
            if (!field.fields.empty()) press(field.fields, field.column.isEmpty() ? grid : field.column);
            const Row row = entry.module->Set(grid).Current();
            if (!field.press || !row || field.caption.startsWith("Copy")) continue;
            Looker looker;
            const QString refusal = RefusalOf([&] { field.press->run(row, looker); });
            story << "    " + field.caption + (refusal.isEmpty() ? "" : "    refused: " + refusal);
            const QStringList after = ShownBy(*entry.module) + entry.Stored();
            for (int i = 0; i < std::max(before.size(), after.size()); ++i)
                if (before.value(i) != after.value(i)) changes << field.caption + ": " + before.value(i) + ", then " + after.value(i);
            before = after;
        }
    };
    for (const entity::Page& page : entry.module->entity.pages) press(page.fields, {});
    return changes;
}

QStringList WordsOf(const Entity& report, const QVariant& record)
{
    const auto settings = MakeModule(Db(), report);
    settings->FormRefresh();
    settings->Set().Current()["record"] = record;
    QStringList words;
    for (const auto& page : print::LayOut(std::make_shared<const print::Report>(settings->entity.report(settings->Set().Current()))).pages)
        for (const auto& item : page.items) words << item.text;
    return words;
}

// The lines of a saved offer whose sum or premium its paper doesn't tell.
QStringList NotPrinted(const Document& document, unsigned seed, const SavedChanges& saved, QStringList& story)
{
    QStringList missing;
    story << document.name + ':';
    saved.By([&] {
        Dice dice(seed);
        Entry entry(document, story);
        entry.TypeAll(dice);
        entry.module->FormSave();
        const QVariant key = entry.module->Key();
        const auto lines = document.name == "Quotation"            ? &quotationLines
                           : document.name == "Keyman"             ? &keymanLine
                           : document.name == "Group presentation" ? &planning::groupLines
                                                                   : &goals::combinationLines;
        const Entity paper = document.name == "Quotation"            ? presentations::MultiPlanPresentation()
                             : document.name == "Keyman"             ? presentations::KeymanPresentation()
                             : document.name == "Group presentation" ? planning::GroupPreview()
                                                                     : goals::OptaraPresentation();
        Entry again(document, story, key);
        const QString words = WordsOf(paper, key).join(' ');
        for (const Row& row : again.module->Set(lines->name).Rows()) {
            const lines::PlanLine line = lines->Read(row);
            const Money tax = lines::FirstYearTax(line);
            const auto tells = [&](Money amount) { return words.contains(FormatAmount("#,0", amount)); };
            if (!tells(line.SumAssured)) missing << "sum of " + QString::number(line.PlanInternalNo) + " = " + line.SumAssured.ToText();
            if (!tells(line.Premium) && !tells(line.Premium + tax))
                missing << "premium of " + QString::number(line.PlanInternalNo) + " = " + line.Premium.ToText();
        }
    });
    return missing;
}

class Corrections : public sample::SampleTest {
protected:
    Corrections()
    {
        if (db.inSave.empty()) ledger::Attach(db);
        if (qEnvironmentVariable("RATES") != "0") return;
        db.Run("delete from BasicPremium");
        plans::ForgetTariff();
    }

    // Opened again, an offer shows what stood there when it was saved. Saved once more, it changes nothing.
    static QStringList DifferencesWhenOpened(const Document& document, unsigned seed, const SavedChanges& saved, QStringList& story)
    {
        QStringList before, after;
        const auto save = [&] {
            Dice dice(seed);
            Entry entry(document, story);
            entry.TypeAll(dice);
            if (document.finish) document.finish(*entry.module);    // A goal works out its plans.
            before = ShownBy(*entry.module);
            entry.module->FormSave();
            return entry.module->Key();
        };
        story << document.name + ':';
        const QStringList once = saved.By([&] { save(); });
        if (once.isEmpty() || !once.filter(QRegularExpression("^refused")).isEmpty()) return {};
        const QStringList twice = saved.By([&] {
            Entry again(document, story, save());
            after = ShownBy(*again.module);
            again.module->FormSave();
        });
        QStringList differences;
        for (int i = 0; i < std::max(before.size(), after.size()); ++i)
            if (before.value(i) != after.value(i)) differences << "shown   " + before.value(i) + ", opened again: " + after.value(i);
        for (const QString& change : once)
            if (!twice.contains(change)) differences << "lost    " + change;
        for (const QString& change : twice)
            if (!once.contains(change)) differences << "changed " + change;
        return differences;
    }

    // What was typed while the records of the people were wrong, which are put right while the document is open.
    QStringList DifferencesOfRecords(const Document& document, unsigned seed, QStringList& story)
    {
        Dice dice(seed);
        std::map<size_t, QVariant> paper;
        {
            Entry chosen(document, story);
            chosen.TypeAll(dice);
            for (const size_t field : chosen.typed) paper[field] = chosen.Read(document.inputs[field]);
        }
        const auto typeAll = [&](Entry& entry) {
            for (const auto& [field, value] : paper) entry.Type(field, value);
        };
        story = {document.name + ", with wrong records:"};
        Entry corrected(document, story);
        {
            const WrongRecords wrong(db, dice);
            typeAll(corrected);
        }
        story << "with the right ones:";
        Entry right(document, story);
        typeAll(right);
        story << "and once they are right:";
        CompareWithPaper(corrected, right);
        return Differences(right, corrected);
    }
};
BOTH_ENGINES(Corrections);

TEST_P(Corrections, OfAPolicy) { Try({Policies()}, 30); }
TEST_P(Corrections, OfAProposal) { Try({Proposals()}, 30); }
TEST_P(Corrections, OfACommissionBill) { Try({Bills()}, 10); }
TEST_P(Corrections, OfAQuotation) { Try({Quotations()}, 30); }
TEST_P(Corrections, OfAGroupPresentation) { Try({OfAFamily("Group presentation", Module<planning::GroupPresentation>, planning::groupLines)}, 30); }
TEST_P(Corrections, OfAnOptara) { Try({OfAFamily("Optara", Module<goals::Optara>, goals::combinationLines)}, 20); }
TEST_P(Corrections, OfAGoal) { Try(Goals(), 36); }
TEST_P(Corrections, OfAPlanner) { Try({Planners()}, 30); }

TEST_P(Corrections, OfThePeoplesRecordsWhileAnOfferIsOpen)
{
    const std::vector<Document> documents = Offers();
    TryEach(int(documents.size()), [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, DifferencesOfRecords(document, unsigned(seed), story));
    });
}

TEST_P(Corrections, OffersOpenAsTheyWereSaved)
{
    const std::vector<Document> documents = Offers();
    const SavedChanges saved(db);
    TryEach(int(documents.size()), [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, DifferencesWhenOpened(document, unsigned(seed), saved, story));
    });
}

TEST_P(Corrections, WindowsThatAreOnlyLookedAtChangeNothing)
{
    const std::vector<Document> documents = Offers();
    TryEach(int(documents.size()), [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, ChangesByLooking(document, unsigned(seed), story));
    });
}

TEST_P(Corrections, PapersTellWhatTheOffersShow)
{
    std::vector<Document> documents = Offers();
    std::erase_if(documents, [](const Document& document) { return document.name == "Planner"; });    // It has no paper.
    const SavedChanges saved(db);
    TryEach(int(documents.size()), [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, NotPrinted(document, unsigned(seed), saved, story));
    });
}
