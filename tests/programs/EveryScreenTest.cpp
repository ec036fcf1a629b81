/*
 * Opens the dialogs, registers and reports that AddMainScreens registers, on the sample book and
 * on an empty one, and then looks closer at what the reports print. OpenAll hands each chosen
 * screen to Open, which makes a report in its variants or tries the dialog and the register. One
 * test plants slips in a copy of a screen to prove that these checks name them. The paper tests go
 * through EachPaper, which changes the book inside a transaction, shows each report to a callback
 * and rolls back. The last test leaves its changes in the book and so has to stay last.
 */
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/preview/ReportSettings.h"
#include "platform/forms/register/Register.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/print/Pages.h"
#include "programs/MainScreens.h"
#include "programs/ReportChoices.h"
#include "support/Answers.h"
#include "support/Faults.h"
#include "support/Refusal.h"
#include "support/Texts.h"
#include <QPushButton>
#include <QTreeWidget>

// Opens whatever is registered, so that a slip in a declaration fails here by name. SCREEN=Loan keeps to the screens with Loan in their name.

using namespace entity;

namespace {
// How many lines the grids of its settings have.
int LinesIn(const Entity& report, Row settings)
{
    // A field that has fields of its own is a grid, and its lines are counted; a plain field adds
    // nothing. A report without grids gives 0.
    int lines = 0;
    for (const Page& page : report.pages)
        EachField(page.fields, [&](const Field& field) { lines += field.fields.empty() ? 0 : settings.Lines(field.column).Count(); });
    return lines;
}

// The report, or a refusal that the user can answer in these settings.
print::Report MadeOrAskedFor(const Entity& report, const ReportSettings& settings)
{
    try {
        return settings.Make();
    } catch (const DatabaseError& refusal) {
        // A refusal that names no field passes, as there is no box to look for.
        bool canAnswer = refusal.field.isEmpty();
        for (const Page& page : report.pages)
            EachField(page.fields, [&](const Field& field) {
                // The box must be one the user can reach now: not hidden, and if it depends on a
                // condition, that condition must hold for the present choices.
                canAnswer |= field.column == refusal.field && !field.Is(Hidden) && (!field.only || field.only->holds(settings.Chosen()));
            });
        EXPECT_TRUE(canAnswer) << qPrintable(refusal.message) << ": there is no box for " << qPrintable(refusal.field);
        // The refusal goes on to the caller, so the checks of the finished report are skipped.
        throw;
    }
}

void MakeReports(const Entity& report, Screens& screens)
{
    Try([&] { MadeOrAskedFor(report, ReportSettings(Db(), report, screens)); });    // As it opens from the menu.
    // Without policies a tree of things to tick may rightly be empty.
    const bool isEmptyBook = !Db().Int("select count(*) from PolicyProposal");
    for (const Values& variant : Variants(report))
        Try([&] {
            ReportSettings settings(Db(), report, screens);
            for (const auto* tree : settings.findChildren<QTreeWidget*>())
                EXPECT_TRUE(tree->topLevelItemCount() || isEmptyBook) << "there is nothing to tick";
            // The records come first and the variant after them, so that the codes of the variant
            // stand where both set the same field.
            ChooseRecords(report, settings.Chosen(), screens);
            for (const auto& [field, code] : variant) settings.Chosen().Set(field, code);
            // Counted before Confirm and again after it, since OK must not add or drop lines of a
            // grid.
            const int lines = LinesIn(report, settings.Chosen());
            // Takes the place of showing the report, which is made and examined below instead.
            settings.showReport = [] { return true; };
            settings.Confirm();
            EXPECT_EQ(LinesIn(report, settings.Chosen()), lines) << "OK has changed the settings";
            const auto made = std::make_shared<const print::Report>(MadeOrAskedFor(report, settings));
            for (const print::Blocks* part : {&made->firstHeader, &made->header, &made->footer, &made->cover, &made->list, &made->body})
                EachText(*part, [](const QString& where, const QString& text) { EXPECT_FALSE(IsInternal(text)) << qPrintable(where + ": " + text); });
            if (!Db().IsServer()) print::LayOut(made);    // The pages don't depend on the engine.
        });
}

void OpenDialog(const Entity& entity, Screens& screens)
{
    EntityDialog dialog(screens, entity, nullptr);
    dialog.FormRefresh();
    EXPECT_FALSE(entity.HasRecord() && dialog.Module().Changed()) << "a new record has changes before anything was typed";
    // What follows needs stored records and a list to find them in.
    if (!entity.HasRecord() || entity.list.sql.isEmpty()) return;
    RecordSet list(Db(), entity.list.sql);
    list.Open(RegisterFilter(entity.list).WideOpen());
    const QString key = Schema::Get().Find(entity.MainTable()->name)->Keys()[0]->name;
    // Takes three records at most, spread over the list: of ten, those at 0, 4 and 8. The added 1
    // keeps the step from being 0 in a list of fewer than three.
    for (int i = 0; i < list.Count(); i += list.Count() / 3 + 1) {
        // A list may have rows that stand for no record, and these cannot be shown.
        if (!list.At(i).Has(key)) continue;
        dialog.FormShowRecord(list.At(i).Value(key));
        EXPECT_FALSE(dialog.Module().Changed()) << "showing a record has changed it";
    }
    // After a save the register finds the record, wherever its filter stands.
    if (const Row last = list.Count() ? list.At(list.Count() - 1) : Row(); last && last.Has(key)) {
        Register shown(Db(), entity, screens);
        // From the last row back over 13 rows, or down to row 0 in a shorter list. With 20 rows
        // these are 19 to 7.
        for (int i = list.Count() - 1; i >= std::max(0, list.Count() - 13); --i) {    // Bills of 13 months belong to two years.
            const QVariant record = list.At(i).Value(key);
            shown.ShowRecord(record);
            // A row without a key is passed to ShowRecord all the same, but need not be found.
            EXPECT_TRUE(record.isNull() || shown.Set().Find({{key, record}})) << record.toInt();
        }
        shown.ShowRecord(last.Value(key));
        // OpenAll sets the answer to No. The record is then read again and must still be in the
        // register.
        shown.Delete();    // The answer is No.
        shown.Set().ReadAgain(key, last.Value(key));
        EXPECT_TRUE(shown.Set().Find({{key, last.Value(key)}}));
    }
}

// A letter that a button shares with a menu or with another button only moves the focus, each second time.
void CheckLetters(const Register& shown)
{
    // Grows with the letter of each button, so a button is compared with the menus and with the
    // buttons before it.
    QString taken = "FEGTH";    // the menus
    for (const QPushButton* button : shown.findChildren<QPushButton*>()) {
        // The mnemonic of "&Modify" reads "Alt+M", of which the last character is the letter. A
        // button without one gives an empty text, which has to be excluded below because every
        // string contains it.
        const QString letter = QKeySequence::mnemonic(button->text()).toString().right(1);
        EXPECT_FALSE(!letter.isEmpty() && taken.contains(letter)) << qPrintable(button->text());
        taken += letter;
    }
}

void Open(const Entity& entity, Screens& screens)
{
    SCOPED_TRACE(qPrintable(entity.name));
    // A report has no dialog or register of its own to open here, only its settings.
    if (entity.report) return MakeReports(entity, screens);
    if (!entity.pages.empty()) Try([&] { OpenDialog(entity, screens); });
    if (!entity.list.sql.isEmpty()) Try([&] { CheckLetters(Register(Db(), entity, screens)); });
}

void OpenAll()
{
    Answers answers;
    // Keeps the records in place when OpenDialog asks a register to delete one.
    answers.yes = false;
    ScreenWindows screens;
    AddMainScreens(screens);
    // SCREEN is read as a regular expression. When it is not set, the empty pattern matches every
    // name.
    for (const Entity* entity : screens.Entities())
        if (entity->name.contains(QRegularExpression(qEnvironmentVariable("SCREEN")))) Open(*entity, screens);
}
}

class OnTheSampleBook : public sample::SampleTest {};
BOTH_ENGINES(OnTheSampleBook);

TEST_P(OnTheSampleBook, EveryDialogRegisterAndReportOpens) { OpenAll(); }

class OnAnEmptyBook : public DatabaseTest {};
BOTH_ENGINES(OnAnEmptyBook);

TEST_P(OnAnEmptyBook, EveryDialogRegisterAndReportOpens)
{
    // Has to come before the screens are opened on this book.
    ledger::Attach(*db);
    OpenAll();
}

TEST_P(OnTheSampleBook, APlantedSlipIsToldByName)
{
    // Each slip is the text that the log must contain and a function that spoils the screen. The
    // two rules differ in that one has the wrong name alone and the other has it behind a right
    // one.
    const std::vector<std::pair<QString, void (*)(Entity&)>> slips{
        {"Adress", [](Entity& e) { e.tables[0].name = "Adress"; }},
        {"Office.Cty",
         [](Entity& e) {
             e.rules.push_back({{"Office.Cty"}, [](Row) {}});
         }},
        {"Address.Cty",
         [](Entity& e) {
             e.rules.push_back({{"Manager", "Address.Cty"}, [](Row) {}});
         }},
        {"Manger",
         [](Entity& e) {
             e.pages[0].fields.push_back({"Manager", "Manger"});
         }},
        {"Mobil",
         [](Entity& e) {
             e.list.columns.push_back({"Mobile", "Mobil"});
         }},
        {":sprmNam", [](Entity& e) { e.list.sql.replace("order by", "where Manager like :sprmNam order by"); }},
        {"LastDate", [](Entity& e) { e.list.sql.replace("select", "select (select max(Date) from InsuranceTransaction) as LastDate,"); }},
        {"as Limit", [](Entity& e) { e.list.sql.replace("select", "select Limit as Limit,"); }},
    };
    ScreenWindows screens;
    AddMainScreens(screens);
    for (const auto& [name, plant] : slips) {
        Answers answers;
        // Made anew for each slip, so a fault logged for one cannot pass for the next.
        const Faults faults;
        // A copy, so the registered screen stays whole for the following slips.
        Entity branch = *screens.Find("Branch");
        plant(branch);
        Open(branch, screens);
        // The name belongs in the log, for whoever has to mend the declaration. The user must not
        // get to see it.
        EXPECT_FALSE(faults.logged.filter(name).isEmpty()) << qPrintable(name + " is not in: " + faults.logged.join('\n'));
        EXPECT_TRUE(answers.said.filter(name).isEmpty()) << "the user hears one plain sentence";
    }
}

// Each report in each of its orders, of half a year and with everything ticked that starts unticked. What `change` does to the book is undone.
void EachPaper(Database& db, const std::function<void()>& change, const std::function<void(const QString& name, const print::Report&)>& see)
{
    ScreenWindows screens;
    AddMainScreens(screens);
    // Makes one report and passes it on with a name built from the report and its variant, such as
    // "Report field=code", which tells the papers apart.
    const auto make = [&](const Entity& report, const Values& variant) {
        ReportSettings settings(db, report, screens);
        ChooseRecords(report, settings.Chosen(), screens);
        QStringList name{report.name};
        for (const auto& [field, code] : variant) {
            settings.Chosen().Set(field, code);
            name << field + '=' + code.toString();
        }
        // Runs after the variant is set, so a tree is ticked in full only where the variant has
        // left it empty.
        for (const Page& page : report.pages)
            EachField(page.fields, [&](const Field& field) {
                if (field.tree && settings.Chosen().Text(field.column).isEmpty()) settings.Chosen()[field.column] = everything;
                // A period that begins on 1 December and lasts a month now begins on 1 July and
                // covers six.
                if (field.column == "from" && settings.Chosen().Has("from")) settings.Chosen()["from"] = settings.Chosen().Date("from").addMonths(-5);
            });
        see(name.join(' '), settings.Make());
    };
    const auto makeAll = [&] {
        // Inside the transaction, so the reports are made from the changed book.
        change();
        for (const Entity* report : screens.Entities())
            for (const Values& variant : report->report ? Variants(*report) : std::vector<Values>())
                RefusalOf([&] { make(*report, variant); });    // Some want an amount first.
        // Thrown even when all went well: leaving the transaction by an exception is what undoes
        // the change.
        throw Abort{};
    };
    EXPECT_THROW(db.Transaction(makeAll), Abort);
}

// It is for the lists on the screen.
TEST_P(OnTheSampleBook, NoPaperHasTheNumberThatTellsNamesakesApart)
{
    const QString number = "(907)";
    const auto change = [&] {
        // Each entry is split at the dot into table and column. The number has five characters, so
        // a text of up to 45 grows to 50 at most; longer and empty ones are left as they are.
        for (const QString name : {"Member.Name", "Family.Name", "PolicyProposal.Nominee", "PolicyProposal.Appointee", "PolicyProposal.TaxBenefitTo",
                                   "Proposal.Nominee", "Proposal.Appointee", "Proposal.FatherName"})
            db.Run(QString("update %1 set %2 = %2 || :number where %2 <> '' and length(%2) <= 45").arg(name.section('.', 0, 0), name.section('.', 1)),
                   {{"number", number}});
    };
    EachPaper(db, change, [&](const QString& name, const print::Report& report) {
        for (const print::Blocks* part : {&report.firstHeader, &report.header, &report.cover, &report.list, &report.body})
            EachText(*part, [&](const QString& where, const QString& text) {
                EXPECT_FALSE(text.contains(number)) << qPrintable(name + ", " + where + ": " + text);
            });
    });
}

static void EachTable(const print::Blocks& blocks, const std::function<void(const print::Sheet&)>& see)
{
    // Blocks can hold further blocks, so the search goes down into each of them, after the table
    // of the block itself.
    for (const print::Block& block : blocks) {
        if (block.table) see(*block.table);
        EachTable(block.blocks, see);
    }
}

// A total is the sum of what stands above it, but for the rounding of each row. What belongs to the policy counts once, with its last row, and
// nothing that is struck out counts. Totals with a unit add up another figure.
TEST_P(OnTheSampleBook, EachTotalIsThatOfItsRows)
{
    using print::Add;
    // Takes the figure as the reader sees it, rounded by its format and without the commas:
    // "1,00,000.00" gives 100000.
    const auto printed = [](const QVariant& value, const QString& format) { return print::ShownText(value, format).remove(',').toDouble(); };
    int checked = 0;
    const auto check = [&](const print::Sheet& list, int first, int last, const QVariantList& totals) {
        const auto isNumber = [](const auto& column) { return QString(column.caption).remove(' ') == "PolicyNo"; };
        // If no column has this caption, the index is one past the last column, and at() below
        // throws instead of reading beyond the row.
        const auto policyNo = size_t(std::ranges::find_if(list.columns, isNumber) - list.columns.begin());
        for (size_t c = 0; c < list.columns.size(); ++c) {
            const auto& [caption, format, sum, hideRepeats, unit] = list.columns[c];
            const QVariant total = totals.value(qsizetype(c));
            // Leaves out columns that are not added up, those with a unit, and places where a text
            // stands instead of a total.
            if (sum == Add::No || !unit.isEmpty() || total.typeId() == QMetaType::QString) continue;
            double above = 0;
            std::set<QString> policies;
            // From the bottom up, because the last row of a policy is the one that counts. With
            // 100 and 100 for policy A and 50 for B, the sum is 50 + 100 = 150. The policy is
            // noted before the strike is looked at, so a struck last row does not let an earlier
            // one count.
            for (int row = last; row >= first; --row) {
                const std::vector<print::Cell>& cells = list.rows[size_t(row)];
                if (sum == Add::OncePerKey && !policies.insert(cells.at(policyNo).value.toString()).second) continue;
                if (!cells[c].strike) above += printed(cells[c].value, format);
            }
            // Each row may be off by 0.5 through rounding, and so may the total. Three rows allow
            // 2.0.
            EXPECT_NEAR(printed(total, format), above, 0.5 * (last - first + 2)) << qPrintable(caption);
            // Only sums of two or more rows count as checked, since a single row proves little.
            checked += last > first;
        }
    };
    EachPaper(
        db, [] {},
        [&](const QString& name, const print::Report& report) {
            SCOPED_TRACE(qPrintable(name));
            EachTable(report.body, [&](const print::Sheet& list) {
                // A table without rows gives a last index of -1, so nothing is added and its total
                // must be near 0. Groups give their first and last row, both included.
                if (!list.grandTotal.isEmpty()) check(list, 0, int(list.rows.size()) - 1, list.totals);
                for (const print::Sheet::Group& group : list.groups)
                    if (group.hasFoot) check(list, group.first, group.last, group.totals);
            });
        });
    EXPECT_GT(checked, 1'000);
}

// A name that stands for several lines is printed once. Whoever has the name of the client before him is named all the same.
TEST_P(OnTheSampleBook, EveryPaperNamesNamesakesEach)
{
    // Renames everybody by the two SQL expressions and counts, for each paper, the printed items
    // that begin with such a name.
    const auto countNames = [&](const QString& member, const QString& family) {
        std::map<QString, int> names;
        const auto change = [&] {
            db.Run("update Member set Name = 'Client ' || " + member);
            // A statement of its own, since within one update the right side would still read the
            // old Name. The families avoid this by repeating the expression.
            db.Run("update Member set PrintName = Name");
            db.Run("update Family set Name = 'Client ' || " + family + ", PrintName = 'Client ' || " + family);
        };
        EachPaper(db, change, [&](const QString& name, const print::Report& report) {
            // Counts on the finished pages. An item without a name adds 0, so a paper that prints
            // no names still has its entry to compare.
            for (const print::Page& page : print::LayOut(std::make_shared<const print::Report>(report)).pages)
                for (const print::Item& item : page.items) names[name] += item.text.contains(QRegularExpression("^Client \\d"));
        });
        return names;
    };
    // Counts the relatives with a lower number: members 4, 7 and 9 of a family become 10000, 10001
    // and 10002, and the next family begins at 10000 again. Namesakes thus stand in different
    // families, never in the same one.
    const QString rankInFamily = "(10000 + (select count(*) from Member as o where o.FamilyInternalNo = Member.FamilyInternalNo and "
                                 "o.MemberInternalNo < Member.MemberInternalNo))";
    // Here each member and each family has a name of its own, so no name can be taken for a
    // repeat. The same papers with namesakes must print just as many.
    const std::map<QString, int> unlike = countNames("(10000 + MemberInternalNo)", "(10000 + FamilyInternalNo)");
    for (const auto& [name, count] : countNames(rankInFamily, "10000")) EXPECT_EQ(count, unlike.at(name)) << qPrintable(name);
}

// Half of the people, their addresses and proposals have only what must be entered. The gaps stay in the book, so this test is the last one.
TEST_P(OnTheSampleBook, ReportsAreWholeWhereRecordsHaveGaps)
{
    for (const char* name :
         {"Member", "Client", "Address", "Family", "Doctor", "Agency", "Branch", "ProspectiveClient", "Proposal", "ProposalFemale"}) {
        const TableInfo& table = *Schema::Get().Find(name);
        QStringList empty;
        // Only columns that may be empty: keys, required ones and references to other tables keep
        // their values.
        for (const ColumnInfo& column : table.columns)
            if (!column.key && !column.required && column.refTable.isEmpty()) empty << Schema::Sql(column.name) + " = null";
        // Records with an even key lose these values and the odd ones keep them, so a report meets
        // both kinds.
        db.Run("update " + table.name + " set " + empty.join(", ") + " where " + table.Keys()[0]->name + " % 2 = 0");
    }
    Answers answers;
    answers.yes = false;
    ScreenWindows screens;
    AddMainScreens(screens);
    for (const Entity* entity : screens.Entities())
        if (entity->report) Open(*entity, screens);
}
