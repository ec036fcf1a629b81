#include "corrections/Dialogs.h"
#include "corrections/Documents.h"
#include "corrections/SavedChanges.h"
#include "corrections/WrongRecords.h"
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"

// What happens to an open document beside the typing.

using namespace corrections;

namespace {
// Some plans ask for an option or the age of a child as soon as they are chosen. Where nobody has answered, OK in the window of riders does.
bool LacksAnswers(const Document& document, Row record)
{
    const bool asks = document.name == "Policy" || document.name == "Proposal";
    const plans::TDMPlan* plan = asks ? plans::FindPlan(record.Int("PlanInternalNo")) : nullptr;
    return plan && ((!plan->traits.options.empty() && !record.Has("SurvivalBenefitOption")) ||
                    (plan->traits.switches.FNeedsDependantAge && record.Value("HandicapChildAge").isNull()));
}

// Presses each button of the dialog and of its lines, but for the one that copies a line.
QStringList ChangedByLooking(const Document& document, unsigned seed, QStringList& story)
{
    Dice dice(seed);
    story << document.name + ':';
    Entry entry(document, story);
    entry.TypeAll(dice);
    if (LacksAnswers(document, entry.module->Set().Current())) return {};
    if (document.finish && !RefusalOf([&] { document.finish(*entry.module); }).isEmpty()) return {};
    const QStringList before = ShownBy(*entry.module) + entry.Stored();
    const std::function<void(const Fields&, const QString&)> press = [&](const Fields& fields, const QString& grid) {
        for (const Field& field : fields) {
            if (!field.fields.empty()) press(field.fields, field.column.isEmpty() ? grid : field.column);
            const Row row = entry.module->Set(grid).Current();
            if (!field.press || !row || field.caption.startsWith("Copy")) continue;
            Looker looker;
            story << "    " + field.caption + ' ' + RefusalOf([&] { field.press->run(row, looker); });
        }
    };
    for (const entity::Page& page : entry.module->entity.pages) press(page.fields, {});
    return Differences(before, ShownBy(*entry.module) + entry.Stored());
}

// Types the same from a paper while the records of its people are wrong and once they are right.
QStringList DifferencesAfterWrongRecords(const Document& document, unsigned seed, QStringList& story)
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
        WrongRecords wrong(Db(), dice);
        typeAll(corrected);
        if (dice.Chance(50)) wrong.MakeOthersWrong(dice);
    }
    story << "with the right ones:";
    Entry right(document, story);
    typeAll(right);
    story << "and once they are right:";
    CompareWithPaper(corrected, right);
    return Differences(right, corrected);
}

// What differs in an open document after something that must leave it as it is.
QStringList ChangedBy(const std::function<void(Dice&)>& meanwhile, const Document& document, unsigned seed, QStringList& story)
{
    Dice dice(seed);
    story << document.name + ':';
    Entry entry(document, story);
    entry.TypeAll(dice);
    const QStringList before = ShownBy(*entry.module) + entry.Stored();
    meanwhile(dice);
    return Differences(before, ShownBy(*entry.module) + entry.Stored());
}

// The records of some people are made wrong and put right again.
QStringList TracesOfWrongRecords(const Document& document, unsigned seed, QStringList& story)
{
    const auto meanwhile = [](Dice& dice) {
        WrongRecords wrong(Db(), dice);
        if (dice.Chance(50)) wrong.MakeOthersWrong(dice);
    };
    return ChangedBy(meanwhile, document, seed, story);
}

// Another desk saves something else. All that is heard of it is that people, too, may have been changed.
QStringList ChangedByOthers(const Document& document, unsigned seed, QStringList& story)
{
    return ChangedBy([](Dice&) { Db().Tell({"Member", "Client", "ProspectiveClient"}); }, document, seed, story);
}

// What the save may still ask for, and what the agent answers.
const std::map<QString, QVariant> answers{
    {"PolicyNo", "998877665"}, {"Term", 15},        {"PremiumPayiTerm", 15},        {"PremiumPayingTerm", 15}, {"Mode", "Y"},
    {"SumAssured", 5'00'000},  {"Premium", 50'000}, {"AnnuityOptionInternalNo", 1}, {"AnnuityMode", "Y"},      {"Annuity", 50'000},
    {"FundInternalNo", 1},     {"ServiceLength", 5}};

using Tell = std::function<QStringList(Entry&)>;

// Gives what `tell` says of the document that was saved.
QStringList Save(Entry& entry, const Tell& tell)
{
    for (int asked = 0;; ++asked) {
        const QStringList told = tell(entry);
        const QString refusal = RefusalWithField([&] { entry.module->FormSave(); }), field = refusal.section('@', -1).section('.', -1);
        if (refusal == " @") return told;
        const Row row = entry.module->Set().Current();
        Refuse(asked == 10 || !answers.contains(field) || row.In().ColumnIndex(field) < 0, refusal);
        entry.story << "    " + refusal;
        row[field] = answers.at(field);
    }
}

// Opened again, a document is as it was when it was saved. Saved once more, it changes nothing.
QStringList ChangedBySaving(const Document& document, unsigned seed, const SavedChanges& saved, const Tell& tell, QStringList& story)
{
    QStringList before, after;
    const auto enter = [&] {
        Dice dice(seed);
        Entry entry(document, story);
        entry.TypeAll(dice);
        if (document.finish) document.finish(*entry.module);    // A goal works out its plans.
        before = Save(entry, tell);
        return entry.module->Key();
    };
    story << document.name + ':';
    const QStringList once = saved.By([&] { enter(); });
    if (!once.filter(QRegularExpression("^refused")).isEmpty()) return {};
    const QStringList twice = saved.By([&] {
        Entry again(document, story, enter());
        after = tell(again);
        again.module->FormSave();
    });
    return Differences(before, after) + Differences(once, twice);
}

// It was saved for the right people, and opened while their records were wrong. Windows hear of these only outside a transaction.
QStringList TracesOfWrongRecordsAtOpening(const Document& document, unsigned seed, QStringList& story)
{
    Dice dice(seed);
    story << document.name + ':';
    Entry entry(document, story);
    if (entry.module->Set().ColumnIndex("PricedFor") < 0) return {};    // Once stored, it costs what its paper says.
    entry.TypeAll(dice);
    const auto save = [&] {
        if (document.finish) document.finish(*entry.module);
        Save(entry, [](Entry&) { return QStringList(); });
    };
    if (!RefusalOf(save).isEmpty()) return {};
    const QVariant key = entry.module->Key();
    const auto shown = [](Entry& opened) { return ShownBy(*opened.module) + opened.Stored(); };
    Entry right(document, story, key);
    std::optional<WrongRecords> wrong(std::in_place, Db(), dice);
    Entry again(document, story, key);
    wrong.reset();
    const QStringList differences = Differences(shown(right), shown(again));
    again.module->FormDelete();
    return differences;
}
}

class OpenDocuments : public sample::SampleTest {
protected:
    OpenDocuments()
    {
        if (db.inSave.empty()) ledger::Attach(db);
        AddMainScreens(screens);
        others = OtherRecords(screens);
        // Its check runs the user's query in a transaction of its own, which would end the one that is taken back after the save.
        std::erase_if(others, [](const Document& document) { return document.name == "EmailSMSMember"; });
        for (std::vector<Document>* documents : {&ofPlans, &others})
            std::erase_if(*documents, [](const Document& document) { return !document.name.contains(qEnvironmentVariable("RECORD")); });
    }

    static void TryAll(const std::vector<Document>& documents, const Question& question)
    {
        if (!documents.empty()) Try(documents, int(documents.size()), question);
    }

    ScreenWindows screens;
    std::vector<Document> ofPlans = DocumentsOfPlans(), others;
};
BOTH_ENGINES(OpenDocuments);

TEST_P(OpenDocuments, FollowTheRecordsOfTheirPeople)
{
    TryAll(ofPlans, DifferencesAfterWrongRecords);
    TryAll(others, DifferencesAfterWrongRecords);
}

TEST_P(OpenDocuments, KeepNoTraceOfRecordsThatWereWrongMeanwhile)
{
    TryAll(ofPlans, TracesOfWrongRecords);
    TryAll(others, TracesOfWrongRecords);
}

// A minor can't be the proposer, so by then the line names another one.
TEST_P(OpenDocuments, KeepWhatIsTypedIntoALineWhileABirthDateIsWrong)
{
    const int life = db.Int("select min(m.MemberInternalNo) from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo "
                            "where m.BirthDate between '1990-01-01' and '1996-01-01'");
    const auto read = [&](const QString& column) {
        return db.Value("select " + column + " from Member where MemberInternalNo = :life", {{"life", life}});
    };
    const QVariant family = read("FamilyInternalNo"), right = read("BirthDate");
    const auto setBirthDate = [&](const QVariant& born) {
        db.Run("update Member set BirthDate = :born where MemberInternalNo = :life", {{"born", born}, {"life", life}});
        db.Tell({"Member.BirthDate"}, {{"Member", {life}}});
    };
    int tried = 0;
    for (const Document& document : ofPlans) {
        const auto holder = std::ranges::find_if(document.inputs, [](const Input& input) { return input.name.endsWith(".HolderInternalNo"); });
        if (holder == document.inputs.end()) continue;
        ++tried;
        const Answers answers;
        const auto module = document.module();
        module->FormRefresh();
        module->Set().Current()["FamilyInternalNo"] = family;
        const Row line = RowOf(*module, holder->name);
        for (const auto& [column, value] : Values{{"HolderInternalNo", life}, {"PlanInternalNo", 848}, {"SumAssured", 25'00'000}})
            line[column] = value;
        setBirthDate(day.addYears(-11));
        line["SumAssured"] = 30'00'000;
        setBirthDate(right);
        EXPECT_EQ(line.Amount("SumAssured"), 30'00'000) << qPrintable(document.name);
    }
    EXPECT_TRUE(tried >= 3 || qEnvironmentVariableIsSet("RECORD")) << tried;
}

TEST_P(OpenDocuments, AreAsTheyWereSavedOnceWrongRecordsAreRight) { TryAll(ofPlans, TracesOfWrongRecordsAtOpening); }

TEST_P(OpenDocuments, AreNotChangedByWhatOtherDesksSave)
{
    TryAll(ofPlans, ChangedByOthers);
    TryAll(others, ChangedByOthers);
}

TEST_P(OpenDocuments, StayAsTheyAreWhenTheirWindowsAreLookedAt)
{
    TryAll(ofPlans, ChangedByLooking);
    TryAll(others, ChangedByLooking);
}

TEST_P(OpenDocuments, OpenAsTheyWereSaved)
{
    const SavedChanges saved(db);
    const auto compare = [&](const std::vector<Document>& documents, const Tell& tell) {
        TryAll(documents,
               [&](const Document& document, unsigned seed, QStringList& story) { return ChangedBySaving(document, seed, saved, tell, story); });
    };
    // A grid may begin with an empty line.
    compare(ofPlans, [](Entry& entry) { return ShownBy(*entry.module).filter(QRegularExpression("^(?!PolicyProposalUnit|PendingApplications)")); });
    // A deposit or a claim also shows the policy, which its save changes. Its status and its units follow by themselves, and a loan ends with the
    // next. Interest that is paid ahead belongs to what is left of the loan once a part is repaid.
    compare(others, [](Entry& entry) {
        return entry.Stored()
            .replaceInStrings(QRegularExpression("^LoanInterestDue: LoanInternalNo = \"\\d+\"(, )?"), "LoanInterestDue: ")
            .filter(QRegularExpression("^(?!PolicyProposal: (PolicyStatus|EndedOn|PaysUntil|MaturesOn|FundEndsOn|Unit)|Loan: ToDate)"));
    });
}
