/*
 * Turns the operations of an upgrade step, each a name with text arguments, into actions and
 * carries them out. ActionsOf asks ActionsOnData first and ActionsOnFiles only if that gives
 * nothing. Building the actions changes no data, so NeededFiles uses the same lists to tell
 * beforehand which files a step wants, and RunStep builds them again to run them. RunStep puts the
 * whole step and its new version number into one transaction.
 */
#include "upgrade/steps/Operations.h"
#include "ledger/Deaths.h"
#include "ledger/Renewals.h"
#include "platform/data/NewDatabase.h"
#include "platform/system/Progress.h"
#include "upgrade/steps/Toolkit.h"
#include <QStandardPaths>

namespace upgrade {
namespace {
using Arguments = const QStringList&;
using Kit = Toolkit&;

// One thing to do, with the file that it needs, if any.
struct Action {
    // Empty when no file has to be there beforehand; NeededFiles then passes over the action.
    QString needs;
    // May be empty as well, for an action that only names a file. RunStep tests for that before
    // calling it.
    std::function<void(Kit)> run;
};
using Actions = std::vector<Action>;

// The text is captured by value, here and in the functions below, because the action is run after
// the arguments of this call are gone.
Action Script(const QString& file)
{
    return {file, [file](Kit kit) { kit.RunScriptFile(file); }};
}

// Also used for operations that have nothing left to do. They still need an action, since an empty
// list would be taken for an unknown name.
Action Note(const QString& text)
{
    return {{}, [text](Kit kit) { kit.log.LogLine(text); }};
}

// The file is named once and used for both the check and the import, so the two can't drift apart.
Action Load(const QString& table, const QString& file, Toolkit::Keys keys)
{
    return {file, [=](Kit kit) { kit.ImportTable(table, file, keys); }};
}

Action Document(const QString& table, const Values& row, const QString& column, const QString& file, const QString& done, const QString& failed)
{
    return {file, [=](Kit kit) { kit.LoadFileIntoBlob(table, row, column, file, done, failed); }};
}

// Gives one action for each argument. Without arguments the list is empty, which ActionsOf takes
// for a name it doesn't know, and the step ends in a ProgramFault. So these operations need at
// least one argument.
Actions Each(Arguments arguments, const std::function<Action(const QString&)>& make)
{
    Actions actions;
    for (const QString& argument : arguments) actions.push_back(make(argument));
    return actions;
}

// "174 175, D, F=Features of #.rtf": plans, then codes. A code names column and language, and has its usual file unless another follows.
Actions PlanDocuments(Arguments arguments, bool inLanguages)
{
    struct Kind {
        QString column, language, file;
    };
    // The # stands for the number of the plan.
    static const std::map<QString, Kind> kinds{{"D", {"Description", "ENG", "Plan #.rtf"}},
                                               {"F", {"MainFeature", "ENG", "Plan # Main Feature.rtf"}},
                                               {"I", {"PlanImage", "ENG", "Plan #.jpg"}},
                                               {"DM", {"Description", "MAR", "Plan # Marathi.rtf"}},
                                               {"FM", {"MainFeature", "MAR", "Plan # Main Feature Marathi.rtf"}},
                                               {"FH", {"MainFeature", "HIN", "Plan # Main Feature Hindi.rtf"}},
                                               {"FG", {"MainFeature", "GUJ", "Plan # Main Feature Gujrati.rtf"}}};
    Actions actions;
    for (const QString& plan : arguments[0].split(' '))
        for (const QString& code : arguments.mid(1)) {
            // at() throws for a code that isn't in the table, so a wrong code is found when the
            // actions are built and not while they run.
            const Kind& kind = kinds.at(code.section('=', 0, 0));
            // The example above gives four files: Plan 174.rtf, Features of 174.rtf, Plan 175.rtf
            // and Features of 175.rtf. All after the first = is the file's name, so the name may
            // hold another one.
            const QString file = QString(code.contains('=') ? code.section('=', 1) : kind.file).replace('#', plan);
            // For "planrow" the language stays empty, while "plan" passes the one that belongs to
            // the code.
            actions.push_back(
                {file, [=](Kit kit) { kit.LoadPlanDocument(plan.toInt(), file, kind.column, inLanguages ? kind.language : QString()); }});
        }
    return actions;
}

// The ledger knows only today's tables, so whatever earlier steps would post anew is posted once, in the last step.
void PostAllDues(Kit kit)
{
    kit.log.Logged("Repost Premium Deposit", [&] {
        // Comes first, because earlier operations may have loaded rows with keys of their own, and
        // the postings below add new rows.
        RaiseKeyCounters(kit.db);
        const auto policies = kit.db.Column<ledger::Keys>("select PolicyPropInternalNo from PolicyProposal");
        ledger::FollowDeaths(kit.db);
        ledger::spPostPremiumDue(kit.db, policies);
        ledger::PostLoans(kit.db, policies);
        ledger::PostRenewals(kit.db);
    });
}

// An empty result means that the name isn't known here, so each known name has to return at least
// one action.
Actions ActionsOnData(const QString& name, Arguments a, const Toolkit& step)
{
    if (name == "script") return Each(a, [&](const QString& number) { return Script(step.ScriptName(number)); });
    if (name == "run") return {Script(a[0] + ".txt")};
    if (name == "execute") return {Script(a[0] + ".txt"), Note("Successfully " + a[1])};
    if (name == "load") return Each(a, [](const QString& table) { return Load(table, table + ".tsv", Toolkit::ShippedKeys); });
    if (name == "append") return Each(a, [](const QString& table) { return Load(table, table + ".tsv", Toolkit::NewKeys); });
    if (name == "bulk") return {Load(a[0], a[1], Toolkit::ShippedKeys), Note("Successfully Insert Record in " + a[0])};
    if (name == "update") return {{a[0] + ".tsv", [a](Kit kit) { kit.UpdateFromTable(a[0]); }}};
    if (name == "insert") return {{{}, [a](Kit kit) { kit.InsertRecord(a[0], a.mid(1)); }}};
    if (name == "column") return {{{}, [a](Kit kit) { kit.AddColumn(a[0], a[1]); }}};
    if (name == "tables") return {{{}, &Toolkit::AddMissingTables}};
    if (name == "newplans") return {{{}, &Toolkit::AddNewPlans}};
    if (name == "newrows") return Each(a, [](const QString& table) { return Action{{}, [table](Kit kit) { kit.AddNewRows(table); }}; });
    if (name == "renewplans") return {{{}, [a](Kit kit) { kit.RenewPlanRows(a[0], a.mid(1)); }}};
    if (name == "renew") return Each(a, [](const QString& table) { return Action{table + ".tsv", [table](Kit kit) { kit.RenewSupplied(table); }}; });
    if (name == "grant") return {{{}, &Toolkit::GrantAll}, Note("Successfully execute grantall")};
    // The first two only name files that must be there too, and do nothing by themselves. The
    // third does the import.
    if (name == "doctors") return {{"OffAdd.tsv", {}}, {"ResAdd.tsv", {}}, {"Doctor.tsv", &Toolkit::ImportShippedDoctors}};
    if (name == "families") return {{{}, &Toolkit::RepairFamilyAddresses}};
    if (name == "dues") return {{{}, PostAllDues}};
    // What procedures and triggers did is part of the programs now, and both engines keep their logs short by themselves.
    if (name == "recreate") return {Note("Nothing to re-create for " + a.join(", "))};
    if (name == "repost") return {Note("Left to the last step: " + a[0])};
    if (name == "shrink") return {Note("The Log File needs no shrinking")};
    if (name == "note") return {Note(a.join(", "))};
    return {};
}

Actions ActionsOnFiles(const QString& name, Arguments a, const Toolkit& step)
{
    if (name == "plan" || name == "planrow") return PlanDocuments(a, name == "plan");
    // The first argument is the rider, and each further one is a language with its file:
    // "ENG=Rider.rtf" loads Rider.rtf as the description in ENG.
    if (name == "rider")
        return Each(a.mid(1), [&](const QString& text) {
            return Document("RiderDescription", {{"RiderInternalNo", a[0].toInt()}, {"Language", text.section('=', 0, 0)}}, "Description",
                            text.section('=', 1), "Added Description For Rider ", "Could not update Rider Description For Riders ");
        });
    if (name == "keyman")
        return {Document("Setting", {}, "KeymanDescription", a[0], "Added Description For Keyman ", "Could not add Description for Keyman ")};
    if (name == "highlight")
        return {Document("CombinationPlan", {{"CombinationPlanInternalNo", a[0].toInt()}}, "Highlight", a[1],
                         "Added HighLight For Combinationplan " + a[0], "Could not update HighLight For Combinationplan " + a[0])};
    // Has to stand before the next line. A picture that isn't there becomes a line in the log and
    // is not listed as needed, so it doesn't stop the upgrade.
    if (name == "picture" && step.Find(a[1]).isEmpty()) return {Note(a[1] + " not found")};
    if (name == "picture")
        return {Document("LetterHeadStyleObject", {{"LetterHeadStyleObjectInternalNo", a[0].toInt()}}, "Sample", a[1],
                         "Inserted File contents To Table LetterHeadStyleObject", "Could not update Sample For Table LetterHeadStyleObject")};
    if (name == "letters") return {{{}, &Toolkit::LoadLetterBodies}};
    // This action and those of "replace" and "font" name no needed file, so NeededFiles doesn't
    // report theirs.
    if (name == "copy")
        return Each(a, [](const QString& file) { return Action{{}, [file](Kit kit) { kit.CopyFileLogged(file, kit.databaseFolder); }}; });
    if (name == "replace") return {{{}, [a](Kit kit) { kit.ReplaceFileSet(a); }}};
    if (name == "font") return {{{}, [a](Kit kit) { kit.CopyFileLogged(a[0], QStandardPaths::writableLocation(QStandardPaths::FontsLocation)); }}};
    // RefuseMissingFiles builds the actions of all steps before the backup, so a misspelt name
    // shows up there, before any data change.
    throw ProgramFault("steps.tsv has the unknown operation " + name);
}

Actions ActionsOf(const Operation& operation, const Toolkit& step)
{
    const Actions actions = ActionsOnData(operation.name, operation.arguments, step);
    return actions.empty() ? ActionsOnFiles(operation.name, operation.arguments, step) : actions;
}
}

// Builds the actions without running them. Files of operations that may fail are left out, since
// their absence must not refuse the upgrade. A file that serves several operations is named once.
QStringList NeededFiles(const Step& step, const Toolkit& kit)
{
    QStringList files;
    for (const Operation& operation : step.operations)
        for (const Action& action : ActionsOf(operation, kit))
            if (!operation.mayFail && !action.needs.isEmpty()) files << action.needs;
    files.removeDuplicates();
    return files;
}

// Runs one step and calls `last`, if given, before the transaction ends. What `last` does to the
// database thus stands or falls with the step, and an exception from it undoes the step.
void RunStep(const Step& step, Toolkit& kit, const std::function<void()>& last)
{
    Progress progress("Upgrading to version - " + step.writes.ToText(), std::ssize(step.operations), Progress::ToTheEnd);
    const auto run = [&](const Operation& operation) {
        for (const Action& action : ActionsOf(operation, kit))
            if (action.run) action.run(kit);
    };
    try {
        kit.log.Logged("Upgrade from " + step.upgrade, [&] {
            kit.db.Transaction([&] {
                for (const Operation& operation : step.operations) {
                    // Attempt covers the whole operation, so its first action that fails also ends
                    // the rest of that operation, while the step goes on. An error in any other
                    // operation ends the step.
                    operation.mayFail ? void(kit.db.Attempt([&] { run(operation); })) : run(operation);
                    progress.Step();
                }
                kit.GrantAll();
                // Written after all operations and in their transaction. If a step breaks off, the
                // old version stays stored, and the next run begins with this same step.
                kit.db.Run("update Setting set Version = :version", {{"version", QVariant::fromValue(step.writes)}});
                kit.db.NoteEdition();
                if (last) last();
            });
        });
    } catch (const std::exception&) {
        // The step's own text takes the place of the cause in what the caller gets. By now the
        // exception has left the transaction.
        kit.log.LogLine(step.failure);
        throw DatabaseError{step.failure};
    }
}

}
