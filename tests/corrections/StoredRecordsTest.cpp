#include "corrections/Dialogs.h"
#include "corrections/SavedChanges.h"
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/editors/ListBox.h"
#include "platform/forms/register/RegisterFilter.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"
#include <QLineEdit>
#include <QPushButton>

// An agent opens a stored record, types a wrong value over the right one, notices it and types the right one again. Whatever else he has changed,
// the save must do what it would have done without the slip. RECORD=Loan keeps to the dialogs with Loan in their name, FIELD=Mode to that field.

using namespace corrections;

namespace {
struct Dialog {
    const Entity* entity;
    Document document;
    QVariantList keys;    // of its stored records
};

// The records of its register. A goal has none, and its dialog offers the numbers of its own.
QVariantList KeysOf(const Entity& entity, Database& db)
{
    const QString key = Schema::Get().Find(entity.MainTable()->name)->Keys()[0]->name;
    const Field* number = NameLists::OwnName(entity);
    const bool hasRegister = !entity.list.sql.isEmpty();
    if (!hasRegister && !number) return {};
    RecordSet list(db, hasRegister ? entity.list.sql : NameLists::SqlOfNames(entity, *number));
    list.Open(hasRegister ? RegisterFilter(entity.list).WideOpen() : Values());
    QVariantList keys;
    for (const Row& row : list.Rows())
        if (const QVariant& one = row.Value(key); !one.isNull() && (list.ColumnIndex("EnteredAs") < 0 || !row.Has("EnteredAs"))) keys << one;
    return keys;
}

std::vector<Dialog> Dialogs(const Screens& screens, Database& db)
{
    std::vector<Dialog> dialogs;
    for (const Entity* entity : screens.Entities())
        if (entity->HasRecord() && !entity->pages.empty() && entity->name != "LetterHead" && entity->name.contains(qEnvironmentVariable("RECORD")))
            if (Dialog dialog{entity, RecordOf(*entity, screens), KeysOf(*entity, db)}; !dialog.keys.isEmpty()) dialogs.push_back(std::move(dialog));
    return dialogs;
}

// A value that the agent might type here in place of the present one; null if he can't.
QVariant Another(Entry& entry, const Input& input, Dice& dice)
{
    for (int attempt = 0; attempt < 5 && input.isOpen(*entry.module); ++attempt)
        if (const QVariant value = input.pick(*entry.module, dice); !value.isNull() && value != entry.Read(input)) return value;
    return {};
}

// The same, or he empties the box.
std::optional<QVariant> Wrong(Entry& entry, const Input& input, Dice& dice)
{
    if (dice.Chance(20) && input.isOpen(*entry.module) && !entry.Read(input).isNull()) return QVariant();
    const QVariant value = Another(entry, input, dice);
    return value.isNull() ? std::nullopt : std::optional(value);
}

// He works in one line of each grid, which is the same whatever the slip does to the other grids.
void ChooseLines(EntityModule& module, unsigned seed)
{
    for (const entity::Table& table : module.entity.tables)
        if (RecordSet& set = module.Set(table.as.isEmpty() ? table.name : table.as); set.Count() > 1)
            set.SetCurrent(Dice(seed).Roll(0, set.Count() - 1));
}

QStringList Traces(const QStringList& right, const std::function<QStringList()>& saveCorrected)
{
    if (!right.filter(QRegularExpression("^refused")).isEmpty()) return {};    // Nobody could save it without the slip either.
    return Differences(right, saveCorrected());
}

QStringList KeyOfLine(Entry& entry, const Input& input)
{
    QStringList key;
    const Row row = entry.module->SetOf(input.name).Current();
    if (!row) return key;
    for (const ColumnInfo* column : Schema::Get().Find(row.Table())->Keys()) key << row.Text(column->name);
    return key;
}

// What the save of a record with a slip does and that of the same record without it doesn't, and the other way round.
QStringList TracesOf(const Dialog& dialog, size_t slip, unsigned seed, const SavedChanges& saved, QStringList& story)
{
    Dice dice(seed);
    const QVariant key = dice.Pick(dialog.keys);
    const std::vector<Input>& inputs = dialog.document.inputs;
    story << dialog.document.name + ' ' + key.toString() + ", without the slip:";
    Entry right(dialog.document, story, key), corrected(dialog.document, story, key);
    for (Entry* entry : {&right, &corrected}) ChooseLines(*entry->module, seed);

    const size_t change = size_t(dice.Roll(0, int(inputs.size()) - 1));
    const QVariant changed = change != slip && dice.Chance(50) ? Another(right, inputs[change], dice) : QVariant();
    const bool isInGrid = inputs[slip].name.contains('.') && !inputs[slip].name.startsWith("InsuranceTransaction");
    const QStringList line = KeyOfLine(right, inputs[slip]);
    if (!changed.isNull()) right.Type(change, changed);
    ChooseLines(*right.module, seed);    // This may have opened another record.
    const bool isChanged = !right.typed.empty();
    // The lines of a member who leaves a presentation go with him, and others may come. Nobody looks at a slip in them any more.
    if (isInGrid && KeyOfLine(right, inputs[slip]) != line) return {};
    std::vector<size_t> fields{slip};
    if (isChanged) fields.push_back(change);

    story << "with it:";
    enum { Before, Between, After };
    const int when = dice.Roll(Before, After);
    const auto isOpen = [&](const Entry& entry, size_t field) { return !inputs[field].isOpen || inputs[field].isOpen(*entry.module); };
    const auto type = [&](size_t field, const QVariant& value) {
        ChooseLines(*corrected.module, seed);    // The slip may have led him to another.
        if (isOpen(corrected, field) && corrected.Read(inputs[field]) != value) corrected.Type(field, value);
    };
    if (isChanged && when == Before) type(change, changed);
    const std::optional<QVariant> wrong = Wrong(corrected, inputs[slip], dice);
    if (!wrong) return {};
    type(slip, *wrong);
    // A goal shows what its plans reach, which may be the same for another amount. Nobody puts right what he doesn't see.
    if (dialog.document.name.startsWith("Goal") && corrected.Read(inputs[slip]) == right.Read(inputs[slip])) return {};
    // With the slip, another line may stand where he works.
    ChooseLines(*corrected.module, seed);
    if (isChanged && when == Between && isOpen(corrected, change) && KeyOfLine(corrected, inputs[change]) == KeyOfLine(right, inputs[change]))
        type(change, changed);
    // He compares what he has typed with the paper, and once more if that has changed something else.
    type(slip, right.Read(inputs[slip]));
    if (isChanged && !corrected.typed.contains(change)) type(change, changed);
    for (int round = 0; round < 2; ++round)
        for (const size_t field : fields) type(field, right.Read(inputs[field]));
    if (!isOpen(right, slip) && !isOpen(corrected, slip)) return {};    // The other change has closed the box before he noticed.

    return Traces(saved.By(*right.module), [&] { return saved.By(*corrected.module); });
}

// A presentation is worked out anew from what is typed, and a confirmation takes its policy from the proposal.
bool IsWorkedOut(const QString& document)
{
    return QStringList{"BestCombination", "GroupPresentation", "PolicyConfirmation"}.contains(document) || document.startsWith("Goal");
}

// Refusals that tell the user what stands in the way of the second save, and what he has to change first.
const QRegularExpression namesTheCause("already claimed under|Details exists for this Policy No|No payment pending|advance Isntallment|"
                                       "was entered first and has paid|Use Policy Conversion|Covnersion date must be between|This Policy is Matured|"
                                       "This Policy  is Surrendered|Appointee Name, Age and Relation|"
                                       "choose the option of the plan");
// An alarm that is set anew rings again. Another account became the default one. A nominee who is named anew has the age of today.
const QRegularExpression staysRightly("^Appointment.(ShowAlert|AppointmentTime)|^ClientBankDetail.IsDefault|^Proposal.NomineeAge");

// He answers No where something would be lost.
struct Careful : Answers {
    bool MayLose(const QString&) override { return false; }
};

const char* const policyKeys[] = {"PolicyPropInternalNo", "OtherPolicyInternalNo"};

// He saves a slip, and then puts it right. `isStored`: he could save it.
void SaveWithSlip(const Dialog& dialog, const QVariant& key, size_t slip, Dice& dice, QStringList& story, bool& isStored)
{
    story << dialog.document.name + ' ' + key.toString() + ", with the slip:";
    Entry first(dialog.document, story, key);
    const Paper paper(first);
    const std::optional<QVariant> wrong = Wrong(first, dialog.document.inputs[slip], dice);
    if (!wrong) return;
    first.Type(slip, *wrong);
    paper.CompareWith(first, slip);
    if (first.module->Key() != key) return;
    first.module->FormSave();
    isStored = true;

    story << "opened again:";
    Entry again(dialog.document, story, key);
    again.Type(slip, paper.fields.contains(slip) ? paper.fields.at(slip) : QVariant());
    paper.CompareWith(again);
    again.module->FormSave();
}

// He notices the slip only after he has saved it. What the first save has changed, the second one must take back.
QStringList TracesOfSaved(const Dialog& dialog, size_t slip, unsigned seed, const SavedChanges& saved, QStringList& story)
{
    Dice dice(seed);
    const QVariant key = dice.Pick(dialog.keys);
    if (IsWorkedOut(dialog.document.name)) return {};
    const Careful answers;
    bool isStored = false;
    QStringList traces = saved.By([&] { SaveWithSlip(dialog, key, slip, dice, story, isStored); });
    if (!isStored || !(story + traces).filter(namesTheCause).isEmpty()) return {};
    // He ticks the riders of the right plan anew.
    const bool isOtherPlan = dialog.document.inputs[slip].name.endsWith("PlanInternalNo");
    if (!traces.filter(isOtherPlan ? "Rider row gone" : "QuotationDetailRider row gone").isEmpty()) return {};
    traces.removeIf([](const QString& trace) { return trace.contains(staysRightly); });
    return traces;
}

// He deletes a document by mistake and enters it again from its paper. `isDeleted`: he could, since no other rests on it.
void EnterAgain(const Dialog& dialog, const QVariant& key, QStringList& story, bool& isDeleted)
{
    story << dialog.document.name + ' ' + key.toString() + " again:";
    Entry first(dialog.document, story, key);
    const Paper paper(first);
    first.module->FormDelete();
    isDeleted = true;
    Entry again(dialog.document, story);
    paper.CompareWith(again);
    again.module->FormSave();
}

// Its number and its keys are others then.
QStringList TracesOfDeletion(const Dialog& dialog, unsigned seed, const SavedChanges& saved, QStringList& story)
{
    bool isDeleted = false;
    const QStringList changes = saved.By([&] { EnterAgain(dialog, Dice(seed).Pick(dialog.keys), story, isDeleted); });
    if (!isDeleted) return {};    // Others rest on it.
    QStringList gone, added;
    for (QString change : changes) {
        static const QRegularExpression keys("\\w+InternalNo [^,]+(, )?"), numbers("^(InsuranceTransaction|LastTranNo)|^\\S+InternalNo = ");
        if (change.contains(numbers)) continue;
        change.remove(keys);
        (change.contains(" row gone = ") ? gone : added) << change.replace(" row gone = ", " row added = ");
    }
    return Differences(gone, added);
}

// Several documents of one policy, as the dialogs take them. Those of one day follow each other as they were entered, so each has its own. There is
// only one claim: a maturity is begun on today's date, where it would open another one.
std::vector<std::pair<const Dialog*, Paper>> AnyPapers(const std::vector<const Dialog*>& dialogs, const QVariant& policy, Dice& dice,
                                                       const SavedChanges& saved)
{
    std::vector<std::pair<const Dialog*, Paper>> papers;
    std::set<QDate> days;
    saved.By([&] {
        for (int attempt = 0; attempt < 20 && papers.size() < 5; ++attempt) {
            const Dialog* dialog = dice.Pick(dialogs);
            if (dialog->entity->name == "Claim" && std::ranges::count(papers, dialog, &std::pair<const Dialog*, Paper>::first)) continue;
            const std::vector<Input>& inputs = dialog->document.inputs;
            QStringList unheard;
            Entry entry(dialog->document, unheard);
            for (size_t field = 0; field < inputs.size(); ++field)
                if (inputs[field].name == policyKeys[0])
                    entry.Type(field, policy);
                else if (dice.Chance(inputs[field].often))
                    entry.TypeAny(field, dice);
            if (!entry.module->IsNew() || !days.insert(entry.module->Set("InsuranceTransaction").Current().Date("Date")).second) continue;
            const Paper paper(entry);
            if (Db().Attempt([&] { entry.module->FormSave(); })) papers.emplace_back(dialog, paper);
        }
    });
    return papers;
}

// They are entered in another order. Or one of them is saved with a slip, or deleted and entered again, while the later ones stand behind it.
std::pair<QString, QStringList> TracesAmongOthers(const std::vector<const Dialog*>& dialogs, const QVariant& policy, unsigned seed,
                                                  const SavedChanges& saved, QStringList& story)
{
    Dice dice(seed);
    auto papers = AnyPapers(dialogs, policy, dice, saved);
    if (papers.size() < 2) return {};
    std::vector<std::pair<const Dialog*, QVariant>> entered;
    const auto enter = [&] {
        entered.clear();
        for (const auto& [dialog, paper] : papers) {
            story << dialog->document.name;
            Entry entry(dialog->document, story);
            paper.CompareWith(entry);
            entry.module->FormSave();
            entered.emplace_back(dialog, entry.module->Key());
        }
    };
    const QStringList right = saved.By(enter);
    enum { InAnotherOrder, Again, WithSlip };
    const int what = dice.Roll(InAnotherOrder, WithSlip);
    if (what == InAnotherOrder) std::ranges::shuffle(papers, std::mt19937(seed));
    story << "the other way:";
    bool isDone = what == InAnotherOrder;
    QString name = "Another order";
    const QStringList other = saved.By([&] {
        enter();
        if (isDone) return;
        const auto& [dialog, key] = dice.Pick(entered);
        name = dialog->document.name + (what == Again ? " again" : "");
        if (what == Again) return EnterAgain(*dialog, key, story, isDone);
        const Careful answers;
        SaveWithSlip(*dialog, key, size_t(dice.Roll(0, int(dialog->document.inputs.size()) - 1)), dice, story, isDone);
    });
    const bool isRefused = !other.filter(QRegularExpression("^refused")).isEmpty();
    const QStringList otherWay = story.mid(story.indexOf("the other way:"));
    if (!isDone || (isRefused && what == InAnotherOrder) || !(otherWay + other).filter(namesTheCause).isEmpty()) return {};
    QStringList differences = Differences(right, other);
    differences.removeIf([](const QString& one) { return one.contains(" InsuranceTransaction") || one.contains(" LastTranNo"); });
    return {name, differences};
}

struct Record {
    const Dialog* dialog;
    QVariant key;    // Null: a new one.
    bool operator==(const Record&) const = default;
};

// By what they are or name, such as a policy, an agency or an advance. What is about a person follows his record by itself as soon as the desk hears
// of the other.
using Related = std::map<QString, std::vector<Record>>;

Related RelatedRecords(const std::vector<Dialog>& dialogs, Database& db)
{
    static const QStringList people{"Member", "Family", "ProspectiveClient"};
    Related related;
    for (const Dialog& dialog : dialogs) {
        const QString key = Schema::Get().Find(dialog.entity->MainTable()->name)->Keys()[0]->name;
        const auto add = [&](const QString& column, const QVariant& value, const QVariant& record) {
            std::vector<Record>& about = related[column + value.toString()];
            if (dialog.keys.contains(record) && (about.empty() || about.back() != Record{&dialog, record})) about.push_back({&dialog, record});
        };
        for (const QVariant& record : dialog.keys) add(key, record, record);
        for (const entity::Table& table : dialog.entity->tables)
            for (const ColumnInfo& column : Schema::Get().Find(table.name)->columns) {
                const bool isNamed = std::ranges::any_of(dialogs, [&](const Dialog& other) {
                    return !people.contains(column.refTable) && other.entity->MainTable()->name == column.refTable;
                });
                if (!isNamed || column.refColumn == key || !Schema::Get().Find(table.name)->Find(key)) continue;
                for (QSqlQuery row =
                         db.Run("select distinct " + column.name + ", " + key + " from " + table.name + " where " + column.name + " is not null");
                     row.next();)
                    add(column.refColumn, row.value(0), row.value(1));
            }
    }
    std::erase_if(related, [](const auto& about) { return about.second.empty(); });
    return related;
}

// What somebody types into a record at one of the desks. Nothing: he deletes it.
struct Work {
    Record record;
    std::map<size_t, QVariant> typed{};

    // False if the screen doesn't let him, what he types changes nothing, or it is the name of another record.
    bool Do(Entry& entry) const
    {
        if (typed.empty()) return entry.module->FormDelete(), true;
        for (const auto& [field, value] : typed) entry.Type(field, value);
        return !entry.typed.empty() && entry.module->Changed() && entry.module->Key() == record.key;
    }
    void Save(Entry& entry) const
    {
        if (!typed.empty()) entry.module->FormSave();
    }
};

// He enters a new document, about this policy if one is given, and gives its policy as `Related` names it.
QString EnterAny(Work& work, Dice& dice, const QString& about = {})
{
    QStringList unheard;
    Entry entry(work.record.dialog->document, unheard);
    for (size_t field = 0; field < entry.of.inputs.size(); ++field)
        if (const Input& input = entry.of.inputs[field]; !about.isEmpty() && about.startsWith(input.name))
            entry.Type(field, about.mid(input.name.size()).toInt());
        else if (dice.Chance(input.often))
            entry.TypeAny(field, dice);
    for (const size_t field : entry.typed) work.typed[field] = entry.Read(entry.of.inputs[field]);
    const Row row = entry.module->Set().Current();
    for (const QString policy : policyKeys)
        if (row.In().ColumnIndex(policy) >= 0 && row.Has(policy)) return policy + row.Text(policy);
    return {};
}

bool ChangeAny(Work& work, Dice& dice)
{
    const std::vector<Input>& inputs = work.record.dialog->document.inputs;
    const size_t field = size_t(dice.Roll(0, int(inputs.size()) - 1));
    QStringList unheard;
    Entry entry(work.record.dialog->document, unheard, work.record.key);
    const QVariant value = Another(entry, inputs[field], dice);
    if (!value.isNull()) work.typed[field] = value;
    return !value.isNull();
}

// Two desks have the same record open, or two records about one policy. Whoever saves last is refused, or his save does what it would have
// done if he had begun only then.
std::pair<QString, QStringList> DifferencesOfTwoDesks(const Related& related, unsigned seed, const SavedChanges& saved, QStringList& story)
{
    Dice dice(seed);
    const std::vector<Record>& records = std::next(related.begin(), dice.Roll(0, int(related.size()) - 1))->second;
    Work first, second;
    if (dice.Chance(50)) {
        second.record.dialog = dice.Pick(records).dialog;
        const auto about = related.find(EnterAny(second, dice));
        if (second.typed.empty() || about == related.end()) return {};
        first.record = dice.Pick(about->second);
        if (dice.Chance(50)) {
            first.record.key = {};
            if (EnterAny(first, dice, about->first) != about->first) return {};
        }
    } else {
        first.record = dice.Pick(records);
        second.record = dice.Chance(40) ? first.record : dice.Pick(records);
        if (!ChangeAny(second, dice)) return {};
    }
    if (!first.record.key.isNull() && !dice.Chance(10) && !ChangeAny(first, dice)) return {};

    const auto open = [&](const Work& work) {
        story << work.record.dialog->document.name + ' ' + work.record.key.toString() + (work.typed.empty() ? " deleted" : "");
        return Entry(work.record.dialog->document, story, work.record.key);
    };
    story << "at once:";
    bool isDone = false;
    const QStringList atOnce = saved.By([&] {
        Entry one = open(first), other = open(second);
        isDone = second.Do(other) && first.Do(one);
        first.Save(one);
        second.Save(other);
    });
    if (!isDone || !atOnce.filter(QRegularExpression("^refused")).isEmpty()) return {};
    story << "one after the other:";
    const auto enter = [&](const Work& work) {
        Entry entry = open(work);
        work.Do(entry);
        work.Save(entry);
    };
    const QStringList inTurn = saved.By([&] {
        enter(first);
        enter(second);
    });
    const QString name = (first.record.key.isNull() ? "new " : "") + first.record.dialog->document.name +
                         (first.typed.empty() ? " deleted, " : ", ") + (second.record.key.isNull() ? "new " : "");
    QStringList differences = Differences(inTurn, atOnce);
    // Nothing rests on these. They are only filled in from the holder and the agency.
    static const QRegularExpression filledIn("\\.(TaxBenefitTo|EmployeeCode|PaysheetCode|BranchInternalNo|SubAgencyInternalNo)");
    differences.removeIf([](const QString& one) { return one.contains(filledIn); });
    // An amount below the least one leads to the figures that he found. Then his save has nothing to write.
    if (!differences.isEmpty() && saved.By([&] { enter(second); }).isEmpty()) return {};
    return {name + second.record.dialog->document.name, differences};
}

// The same by keys: he reads what stands in a box, types over it what another record has there, and then the former text.
QStringList TracesOnScreen(const Dialog& dialog, Screens& screens, Dice& dice, const SavedChanges& saved, QStringList& story)
{
    EntityDialog window(screens, *dialog.entity);
    window.closeOnSave = true;
    const auto box = [&](const QString& column) -> QLineEdit* {
        window.BeginAt(column);
        return window.focusWidget() && window.focusWidget()->objectName() == EntityModule::ColumnOf(column)
                   ? qobject_cast<QLineEdit*>(window.focusWidget())
                   : nullptr;
    };
    const QString column = dice.Pick(dialog.document.inputs).name;
    const QVariant other = dice.Pick(dialog.keys), key = dice.Pick(dialog.keys);
    window.FormShowRecord(other);
    ShowOnTop(window);
    const QString wrong = box(column) ? box(column)->text() : QString();
    window.FormShowRecord(key);
    const QString right = box(column) ? box(column)->text() : QString();
    if (!box(column) || wrong == right) return {};
    story << QString("%1 %2, %3 = \"%4\", then \"%5\"").arg(dialog.document.name, key.toString(), column, wrong, right);
    for (const QString& text : {wrong, right}) {
        if (!box(column)) return {"closed = " + column};
        box(column)->selectAll();
        if (text.isEmpty()) PressKey(Qt::Key_Delete);
        EnterText(text);
        if (const auto* list = dynamic_cast<ListBox*>(window.focusWidget()); list && list->IsOpen()) return {};    // He must choose among namesakes.
    }
    const QString now = box(column) ? box(column)->text() : QString();
    if (now != right && now.compare(right, Qt::CaseInsensitive) == 0) return {};    // The dialog gives each word its capital.
    const auto untouched = dialog.document.module();
    untouched->FormShowRecord(key);
    return Traces(saved.By(*untouched), [&] {
        return saved.By([&] {
            window.findChild<QPushButton*>("pbSave")->click();
            Refuse(window.isVisible(), "The dialog stays open");
        });
    });
}
}

// Some fields open a window with more to enter, which he leaves by Cancel.
struct Desk : ScreenWindows {
    void Fill(const Entity&, bool, const Begin&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
};

class StoredRecords : public sample::SampleTest {
protected:
    StoredRecords()
    {
        if (db.inSave.empty()) ledger::Attach(db);
        AddMainScreens(screens);
        dialogs = Dialogs(screens, db);
    }

    void TryFields(int records, const std::function<decltype(TracesOf)>& tracesOf)
    {
        std::vector<std::pair<const Dialog*, size_t>> fields;
        for (const Dialog& dialog : dialogs)
            for (size_t i = 0; i < dialog.document.inputs.size(); ++i)
                if (dialog.document.inputs[i].name.contains(qEnvironmentVariable("FIELD"))) fields.emplace_back(&dialog, i);
        if (fields.empty()) return;
        TryEach(records, [&](int seed, QStringList& story) {
            const auto& [dialog, field] = fields[Dice(unsigned(seed)).Roll(0, int(fields.size()) - 1)];
            return std::pair(dialog->document.name + ", " + dialog->document.inputs[field].name,
                             tracesOf(*dialog, field, unsigned(seed), saved, story));
        });
    }

    Desk screens;
    std::vector<Dialog> dialogs;
    const SavedChanges saved{db};
};
BOTH_ENGINES(StoredRecords);

TEST_P(StoredRecords, KeepNoTraceOfASlip) { TryFields(300, TracesOf); }
TEST_P(StoredRecords, KeepNoTraceOfASlipThatWasSaved) { TryFields(300, TracesOfSaved); }

TEST_P(StoredRecords, EndAlikeWhenTwoDesksSaveThemAtOnceOrOneAfterTheOther)
{
    const Related related = RelatedRecords(dialogs, db);
    if (related.empty()) return;
    TryEach(100, [&](int seed, QStringList& story) { return DifferencesOfTwoDesks(related, unsigned(seed), saved, story); });
}

TEST_P(StoredRecords, CanBeDeletedAndEnteredAgain)
{
    std::erase_if(dialogs, [](const Dialog& dialog) {
        return !QStringList{"Claim", "Conversion", "Loan", "InterestPayment", "AgencyLoan"}.contains(dialog.entity->name);
    });
    if (dialogs.empty()) return;
    TryEach(20, [&](int seed, QStringList& story) {
        const Dialog& dialog = dialogs[size_t(seed) % dialogs.size()];
        return std::pair(dialog.document.name, TracesOfDeletion(dialog, unsigned(seed), saved, story));
    });
}

// Two digits of a year change places, or last year is typed in January.
TEST_P(StoredRecords, AreNotDatedAYearBeforeTheirPolicy)
{
    const Answers answers;
    for (const auto& [about, records] : RelatedRecords(dialogs, db))
        for (const auto& [dialog, key] : records) {
            const Entity& entity = *dialog->entity;
            if (entity.document.isEmpty() || QStringList{"POL", "OTP", "PRO"}.contains(entity.document)) continue;
            EntityModule module(db, entity);
            module.FormShowRecord(key);
            const QString policy = about.startsWith("Other") ? policyKeys[1] : policyKeys[0];
            if (module.Set().ColumnIndex(policy) < 0) continue;
            const QDate began = db.Date("select Date from InsuranceTransaction where TransactionInternalNo = :policy",
                                        {{"policy", module.Set().Current().Value(policy)}});
            const QString refusal = RefusalOf([&] {
                module.Set("InsuranceTransaction").Current()["Date"] = began.addYears(-1);
                module.FormSave();
            });
            EXPECT_NE(refusal, "") << qPrintable(entity.name + ' ' + key.toString());
        }
}

TEST_P(StoredRecords, KeepNoTraceOfASlipByKeys)
{
    if (dialogs.empty()) return;
    TryEach(50, [&](int seed, QStringList& story) {
        Dice dice{unsigned(seed)};
        const Dialog& dialog = dice.Pick(dialogs);
        return std::pair(dialog.document.name, TracesOnScreen(dialog, screens, dice, saved, story));
    });
}

// A premium is paid on the terms that were entered before it, so conversions and deposits don't change places.
TEST_P(StoredRecords, AreTheSameAmongOthersInWhateverWayTheyWereEntered)
{
    const auto policies = db.Column("select PolicyPropInternalNo from PolicyProposal order by 1");
    TryEach(20, [&](int seed, QStringList& story) {
        const QStringList names{"Claim", "Loan", "InterestPayment", seed % 2 ? "Conversion" : "PremiumDeposit"};
        std::vector<const Dialog*> some;
        for (const Dialog& dialog : dialogs)
            if (names.contains(dialog.entity->name)) some.push_back(&dialog);
        if (some.empty()) return std::pair<QString, QStringList>();
        return TracesAmongOthers(some, policies[Dice(unsigned(seed)).Roll(0, int(policies.size()) - 1)], unsigned(seed), saved, story);
    });
}
