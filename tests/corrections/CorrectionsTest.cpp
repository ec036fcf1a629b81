#include "clients/policies/Policy.h"
#include "core/Namesakes.h"
#include "corrections/Typist.h"
#include "fixtures/SampleTest.h"
#include "lines/LineGrid.h"
#include "lines/Riders.h"
#include "lines/options/PlanOptions.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/Goal.h"
#include "presentations/goals/GoalDialog.h"
#include "presentations/planning/Planning.h"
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
const Pick agency = AnyFrom("select AgencyInternalNo from Agency where InUse = 1 and coalesce(CompanyShortName, 'LIC') = 'LIC' order by 1");
const Pick sum = AnyOf({1'00'000, 2'00'000, 5'00'000, 10'00'000, 25'00'000});
const Pick nominee = [](EntityModule& module, Dice& dice) {
    return dice.Chance(30) ? AnyOf({"Baby Aarav", "Kamala Devi"})(module, dice)
                           : AnyFrom("select Name from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo order by 1")(module, dice);
};
// The client chooses what he pays into a unit-linked plan.
Pick PremiumOfFund(const QString& set = {})
{
    return [set](EntityModule& module, Dice& dice) -> QVariant {
        const plans::TDMPlan* plan = plans::FindPlan(module.Set(set).Current().Int("PlanInternalNo"));
        return plan && plan->traits.unitLinked ? QVariant(10'000 * dice.Roll(1, 9)) : QVariant();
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
    return {Offered(column("PlanInternalNo")),
            Offered(column("Term")),
            Offered(column("PremiumPayiTerm")),
            Offered(column("Mode")),
            {column("SumAssured"), sum},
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
    Document document{"Quotation", Module<Quotation>, {{"HolderInternalNo", client}, {"ProposerInternalNo", client, 10}}};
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
                                       isPerson   ? client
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

// ---- what happens beside the typing

std::vector<int> PeopleIn(Row document)
{
    std::vector<int> people{MemberNamed(document.Text("Nominee"), document.Int("HolderInternalNo")).key};
    for (const char* column : {"HolderInternalNo", "ProposerInternalNo", "JointHolderInternalNo"}) people.push_back(document.Int(column));
    std::erase(people, 0);
    return people;
}

// The agent types from a paper while the record of one of its people is wrong, and puts that right in another window.
QStringList AfterARecordIsPutRight(Database& db, const Document& document, unsigned seed, QStringList& story)
{
    Dice dice(seed);
    story << document.name + ", typed at once:";
    Entry right(document, story);
    right.TypeAll(dice);
    const std::vector<int> people = PeopleIn(right.module->Set().Current());
    if (people.empty()) return {};
    const int person = dice.Pick(people);
    const QString column = dice.Chance(70) ? "BirthDate" : dice.Chance(50) ? "Sex" : "AnnualIncome";
    const QVariant is = db.Value("select " + column + " from Member where MemberInternalNo = :person", {{"person", person}});
    const QVariant wrong = column == "Sex"            ? QVariant(is == "M" ? "F" : "M")
                           : column == "AnnualIncome" ? QVariant(77'000)
                           : dice.Chance(10)          ? QVariant()
                                                      : Normal(Type::Date, is).toDate().addDays(dice.Roll(-9'000, 3'000));
    const auto save = [&](const QVariant& value) {
        db.Run("update Member set " + column + " = :value where MemberInternalNo = :person", {{"value", value}, {"person", person}});
        db.Tell({"Member." + column}, {{"Member", {person}}});
    };
    story << QString("typed while the %1 of %2 is %3:").arg(column).arg(person).arg(Shown(wrong));
    save(wrong);
    Entry other(document, story);
    for (const size_t field : right.typed) other.Type(field, right.Read(document.inputs[field]));
    save(is);
    for (int round = 0; round < 3; ++round)
        for (const size_t field : right.typed)
            if (const QVariant wanted = right.Read(document.inputs[field]); other.Read(document.inputs[field]) != wanted) other.Type(field, wanted);
    return Unlike(right.Stored(), other.Stored());
}

// Answers a window with OK, and changes nothing in it.
struct Content : Screens {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    void Fill(const Entity& entity, bool, const Begin& begin) override
    {
        const auto dialog = MakeModule(Db(), entity);
        dialog->FormRefresh();
        if (begin) begin(*dialog);
        dialog->FormSave();
    }
};

QStringList ChangedByLookingAtRiders(const Document& document, const lines::LineTable& table, unsigned seed, QStringList& story)
{
    Dice dice(seed);
    story << document.name + ':';
    Entry entry(document, story);
    entry.TypeAll(dice);
    const QStringList before = entry.Stored();
    Content desk;
    const Row line = LineOf(*entry.module, table);
    story << "the riders: " + RefusalOf([&] { lines::EditPlanOptions(table, line, desk); });
    return Unlike(before, entry.Stored());
}

// What the save may still ask for.
const std::map<QString, QVariant> answered{
    {"Term", 15},         {"PremiumPayiTerm", 15},        {"PremiumPayingTerm", 15}, {"Mode", "Y"},       {"SumAssured", 5'00'000},
    {"Premium", 50'000},  {"AnnuityOptionInternalNo", 1}, {"AnnuityMode", "Y"},      {"Annuity", 50'000}, {"FundInternalNo", 1},
    {"ServiceLength", 5}, {"Appointee", "Kamala Devi"}};

// What is stored is what the screen has shown, and it opens as it was.
QStringList ChangedBySaving(Database& db, const Document& document, unsigned seed, QStringList& story)
{
    Dice dice(seed);
    story << document.name + ':';
    Entry entry(document, story);
    entry.TypeAll(dice);
    QStringList differences;
    const auto save = [&] {
        for (int asked = 0; asked < 10; ++asked) {
            const QStringList shown = entry.Stored();
            const QString refusal = RefusalWithField([&] { entry.module->FormSave(); }), field = refusal.section('@', -1).section('.', -1);
            story << "    the save: " + refusal;
            if (refusal == " @") {
                Entry again(document, story, entry.module->Key());
                differences = Unlike(shown, again.Stored());
                if (again.module->Changed()) differences << "opens changed";
                return;
            }
            const Row row = entry.module->Set().Current();
            if (!answered.contains(field) || row.In().ColumnIndex(field) < 0 || !RefusalOf([&] { row[field] = answered.at(field); }).isEmpty())
                return;
            if (field == "Appointee" && row.In().ColumnIndex("ApointeeAge") >= 0) {
                row["ApointeeAge"] = 50;
                row["AppointeeRelationWithNominee"] = "Aunt";
            }
        }
    };
    RefusalOf([&] {
        db.Transaction([&] {
            save();
            throw Abort{};
        });
    });
    differences.removeIf([](const QString& one) { return one.contains("PolicyProposalUnit"); });    // Of some plans the save opens the account.
    return differences;
}
}

class Corrections : public sample::SampleTest {};
BOTH_ENGINES(Corrections);

TEST_P(Corrections, OfAPolicy) { Try({Policies()}, 30); }
TEST_P(Corrections, OfAProposal) { Try({Proposals()}, 30); }
TEST_P(Corrections, OfACommissionBill) { Try({Bills()}, 10); }
TEST_P(Corrections, OfAQuotation) { Try({Quotations()}, 30); }
TEST_P(Corrections, OfAGroupPresentation) { Try({OfAFamily("Group presentation", Module<planning::GroupPresentation>, planning::groupLines)}, 30); }
TEST_P(Corrections, OfAnOptara) { Try({OfAFamily("Optara", Module<goals::Optara>, goals::combinationLines)}, 20); }
TEST_P(Corrections, OfAGoal) { Try(Goals(), 36); }

TEST_P(Corrections, OfARecordOfAPersonReachWhatIsOpen)
{
    const std::vector<Document> documents{Policies(), Proposals()};
    TryEach(30, [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, AfterARecordIsPutRight(db, document, unsigned(seed), story));
    });
}

TEST_P(Corrections, AreNotMadeByTheSave)
{
    const std::vector<Document> documents{Policies(), Proposals()};
    TryEach(30, [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, ChangedBySaving(db, document, unsigned(seed), story));
    });
}

TEST_P(Corrections, AreNotMadeByALookAtTheRiders)
{
    const std::vector<std::pair<Document, const lines::LineTable*>> documents{{Policies(), &lines::policyLine}, {Proposals(), &proposal::planLine}};
    TryEach(30, [&](int seed, QStringList& story) {
        const auto& [document, table] = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, ChangedByLookingAtRiders(document, *table, unsigned(seed), story));
    });
}
