#include "corrections/Dialogs.h"
#include "corrections/Documents.h"
#include "corrections/SavedChanges.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"

// An agent saves a new record with a slip in one field and leaves alone what the program proposes. He opens the record again and puts the slip right,
// and with it what no longer stands as he had typed it. The book must be the one in which the record was right at once. RECORD=Proposal keeps to the
// dialogs with Proposal in their name, FIELD=Mode to slips in that field.

using namespace corrections;

namespace {
// What rightly differs. All three are patterns: the dialog, the field with the slip, and the difference.
const struct {
    QString record, slip, difference;
} rules[]{
    // The client has paid this amount.
    {"^Proposal$", "", "AmountDeposited"},
    // The policy may have a branch of its own, so it stays where the right agency proposes none.
    {"Policy$", "^AgencyInternalNo$", "BranchInternalNo"},
    // The save asks about the F. U. P., or names it, since it may have been typed from the insurer's paper.
    {"^Policy$", "", "^refused = (stopped|.*Please enter an F. U. P.)"},
    // It can't be told whose employment this is, once proposer and life assured were one person.
    {"^Proposal$", "^(RelationWithHolder|ProposerInternalNo|HolderInternalNo)$", "HolderEmploymentType"},
    // Riders of a stored policy cover and cost what its paper says.
    {"^Policy$", "", "PolicyProposalRider.(SumAssured|Premium) "},
    // The save asks for the units that the wrong plan had no place for.
    {"^Policy$", "^PlanInternalNo$", "^refused = For Unit Linked Plans, Fund Details must be entered"},
    // A stored conversion keeps its day, and the save names the days that the right mode allows.
    {"^Conversion$", "^Mode$", "^refused = Covnersion date must be between"},
    // A stored bill keeps its number, which is that of the insurer's bill and its day.
    {"^Commission bill$", "^(AgencyInternalNo|Month|Year)$", "Commission.BillNo |InsuranceTransaction.Date "},
};

bool IsRule(const QString& record, const QString& slip, const QString& difference)
{
    const auto fits = [](const QString& pattern, const QString& text) { return text.contains(QRegularExpression(pattern)); };
    return std::ranges::any_of(
        rules, [&](const auto& rule) { return fits(rule.record, record) && fits(rule.slip, slip) && fits(rule.difference, difference); });
}

// He has no retirement goal to name in a planner, and heeds what is said about the F. U. P.
struct Agent : Answers {
    bool Yes(const QString& question) override
    {
        return Answers::Yes(question) && !question.contains(QRegularExpression("retirement Goal|F. U. P. may be wrong"));
    }
};

bool IsRefused(const QStringList& changes) { return changes.value(0).startsWith("refused"); }
}

class NewRecords : public sample::SampleTest {
protected:
    NewRecords()
    {
        if (db.inSave.empty()) {
            ledger::Attach(db);
            sample::LoadTariffOfEveryPlan(db);
        }
        saved.emplace(db);
        AddMainScreens(screens);
        records = DocumentsOfPlans();
        records.push_back(Bills());
        RecordNamed("Policy") = WholePolicies(screens);
        for (const Document& other : OtherRecords(screens))
            if (std::ranges::find(records, other.name, &Document::name) == records.end()) records.push_back(other);

        // What the saves ask for besides.
        std::vector<Input>&bill = RecordNamed("Commission bill").inputs, &proposal = RecordNamed("Proposal").inputs;
        bill.push_back({"ReceivedOn", [](EntityModule&, Dice&) { return QVariant(Today()); }});
        InputOf("Commission bill", "Year").pick = AnyOf({2025, 2026});
        proposal.insert(proposal.end(), {{"DepositDate", AnyDay(20)}, {"FatherName", AnyOf({"Anil", "Sunil"})}, {"ServiceLength", AnyOf({3, 5})}});
        InputOf("Proposal", "Premium") = {"Premium", [](EntityModule& module, Dice& dice) {
                                              const QVariant ofFund = PremiumOfFund()(module, dice);
                                              return ofFund.isNull() && !module.Set().Current().Has("SuggestedPremium") ? 10'000 : ofFund;
                                          }};
        InputOf("PolicyConfirmation", "PolicyNo").pick = AnyOf({"958999001", "958999017"});
        InputOf("PolicyConfirmation", "FirstProposal") = {
            "FirstProposal", AnyFrom("select ProposalInternalNo from Proposal where PolicyPropInternalNo is null order by 1")};
        std::erase_if(records, [](const Document& record) { return !record.name.contains(qEnvironmentVariable("RECORD")); });
    }

    Document& RecordNamed(const QString& name) { return *std::ranges::find(records, name, &Document::name); }
    Input& InputOf(const QString& record, const QString& name) { return *std::ranges::find(RecordNamed(record).inputs, name, &Input::name); }

    // What he types into a record that can be saved. It is empty if he can't think of one.
    Paper AnyPaper(const Document& record, Dice& dice)
    {
        const bool isBrief = dice.Chance(50);    // He types little more than he must.
        for (int attempt = 0; attempt < 10; ++attempt) {
            Paper paper;
            QStringList unheard;
            const QStringList changes = saved->By([&] {
                Entry entry(record, unheard);
                for (size_t field = 0; field < record.inputs.size(); ++field)
                    if (const int often = record.inputs[field].often; dice.Chance(isBrief && often < 100 ? 10 : often)) entry.TypeAny(field, dice);
                paper = Paper(entry);
                std::erase_if(paper.fields, [&](const auto& field) { return !entry.typed.contains(field.first); });
                Save(entry);
            });
            if (!IsRefused(changes)) return paper;
        }
        return {};
    }

    // Some numbers and names open a stored record, and he sees that.
    static void Save(Entry& entry, const QVariant& key = {})
    {
        Refuse(key.isNull() ? !entry.module->IsNew() : entry.module->Key() != key, "another record");
        entry.module->FormSave();
    }

    std::pair<QString, QStringList> TracesOfASlip(const Document& record, unsigned seed, QStringList& story)
    {
        Dice dice(seed);
        const Agent agent;
        const Paper paper = AnyPaper(record, dice);
        std::vector<size_t> fields;
        for (const auto& [field, value] : paper.fields)
            if (record.inputs[field].name.contains(qEnvironmentVariable("FIELD"))) fields.push_back(field);
        if (fields.empty()) return {};
        const size_t slip = dice.Pick(fields);
        const Input& input = record.inputs[slip];

        story << record.name + ", right at once:";
        const QStringList right = saved->By([&] {
            Entry entry(record, story);
            for (const auto& [field, value] : paper.fields) entry.Type(field, value);
            Save(entry);
        });
        bool isPutRight = false;
        const QStringList other = saved->By([&] {
            story << "with a slip:";
            Entry entry(record, story);
            for (const auto& [field, value] : paper.fields) field == slip ? entry.TypeAny(field, dice) : entry.Type(field, value);
            Save(entry);
            story << "put right:";
            const QVariant key = entry.module->Key();
            Entry again(record, story, key);
            if (again.Read(input) == paper.fields.at(slip)) return;
            again.Type(slip, paper.fields.at(slip));
            paper.CompareWith(again);
            isPutRight = again.typed.contains(slip) && again.module->Key() == key;    // Or the dialog has told him why not.
            Save(again, key);
        });
        if (IsRefused(right) || !isPutRight) return {};
        story << "he was told: " + agent.said.join(" | ");
        ++compared;
        QStringList differences = IsRefused(other) ? other : Differences(Cells(right, other), Cells(other, right));
        differences.removeIf([&](const QString& one) { return IsRule(record.name, input.name, one); });
        return {record.name + ", " + input.name, differences};
    }

    ScreenWindows screens;
    std::vector<Document> records;
    std::optional<SavedChanges> saved;
    int compared = 0;
};
BOTH_ENGINES(NewRecords);

TEST_P(NewRecords, SavedWithASlipEndAsIfTheyHadBeenRightAtOnce)
{
    if (records.empty()) return;
    TryEach(40, [&](int seed, QStringList& story) { return TracesOfASlip(records[size_t(seed) % records.size()], unsigned(seed), story); });
    EXPECT_TRUE(compared || qEnvironmentVariableIsSet("CORRECTIONS"));
}
