/*
 * Brings a database from its stored version to the target in steps, then installs new programs and
 * loads new rates. StartUpgrade puts what can refuse the upgrade first: other programs running,
 * missing files and unsigned programs are found before the backup is written. UpgradeLoop then
 * runs the steps with the data marked improper under the name of this tool. A later run that finds
 * that mark goes on from the stored version and keeps the old backup.
 */
#include "upgrade/Upgrade.h"
#include "backup/Alone.h"
#include "backup/Backup.h"
#include "core/LookUps.h"
#include "core/Setting.h"
#include "core/StartUp.h"
#include "platform/data/NewDatabase.h"
#include "platform/system/Ask.h"
#include "platform/system/Progress.h"
#include "platform/system/Settings.h"
#include "platform/system/Signature.h"
#include "platform/system/Tr.h"
#include "upgrade/TariffFiles.h"
#include "upgrade/steps/Operations.h"
#include "upgrade/steps/Toolkit.h"
#include <QDir>

namespace upgrade {
namespace {
// Stored with the improper mark and compared in StartUpgrade. Under another name a run that broke
// off wouldn't be recognised, and BackupBeforeUpgrade would then refuse the improper data.
const QString thisTool = "upgrade";

QString OthersRunning(const Database& db)
{
    return db.IsServer() ? "Upgrade can't continue when trivenska is running. Please close Trivenska on every desk"
                         : "Upgrade can't continue when trivenska is running. Please close Trivenska";
}

// A server's data have no file at hand, so its log and copied files go to the data folder instead.
QString DatabaseFolder(const Database& db) { return db.IsServer() ? DataFolder() : QFileInfo(db.Place().file).absolutePath(); }
// For /opt/desk/Update this gives /opt/desk. toolFolder must not end with a slash, or the folder
// itself would come back.
QString ProgramFolder(const Upgrade& run) { return QFileInfo(run.toolFolder).absolutePath(); }

// Asks for the files of all steps before the first one runs, so a gap in a late step can't stop
// the upgrade halfway. The kit gets no database folder, since it only looks for files here.
void RefuseMissingFiles(const Upgrade& run, const std::vector<Step>& steps)
{
    QStringList missing;
    for (const Step& step : steps) {
        const Toolkit kit(run.db, run.log, run.toolFolder, {}, step);
        QStringList lacking;
        for (const QString& file : NeededFiles(step, kit))
            if (kit.Find(file).isEmpty()) lacking << kit.scriptFolder + '/' + file + " not found";
        // If the whole folder of a step is absent, one line says so in place of one for each file.
        missing << (lacking.isEmpty() || QFileInfo(kit.scriptFolder).isDir() ? lacking : QStringList{kit.scriptFolder + " not found"});
    }
    for (const QString& line : missing) run.log.LogLine(line);
    if (!missing.isEmpty()) throw DatabaseError{Tr("Files of the upgrade are missing. Nothing was changed.") + "\n\n" + FirstErrors(missing)};
}

// The companion is replaced only where it is in use.
QStringList NewPrograms(const Upgrade& run)
{
    if (QDir(run.toolFolder).dirName() != "Update") return {};
    QStringList programs;
    for (const QString name : {"Trivenska2", "TrivenskaPlus", "Ledgerkeep"}) {
        const QString file = run.toolFolder + '/' + name;
        if (!QFile::exists(file) || (name == "TrivenskaPlus" && !QFile::exists(ProgramFolder(run) + '/' + name))) continue;
        // One unsigned program stops the entire run, not just its own copy, and does so before the
        // backup and the steps.
        if (!IsSigned(file)) throw DatabaseError{"The program " + file + " is not signed by the publisher. Nothing was changed."};
        programs << name;
    }
    return programs;
}

void CopyNewFile(const Upgrade& run, const QString& name)
{
    const QString where = "New " + name + " to Folder " + ProgramFolder(run), target = ProgramFolder(run) + '/' + name;
    run.log.LogLine("Copying " + where);
    run.log.Logged("Copied " + where, "Could not copy New " + name, [&] {
        CopyOver(run.toolFolder + '/' + name, target);
        // Only adds the right to execute and keeps the rest: 644 becomes 755.
        QFile::setPermissions(target, QFile::permissions(target) | QFile::ExeOwner | QFile::ExeGroup | QFile::ExeOther);
    });
}

// Improper data are refused, as an archive of them would be no state to return to. Each failure
// here is thrown before a step or a load of rates has begun.
void BackupBeforeUpgrade(const Upgrade& run)
{
    if (!IsDataProper())
        throw DatabaseError{"It seems the data has become corrupt. it is not possible to take backup of corrupt data and therefore upgrade can't "
                            "continue any further"};
    const QString connection = GetConnectionFileName();
    const QString archive = connection.isEmpty() ? UsualSafetyArchive() : QFileInfo(connection).absolutePath() + "/Backup/TrivenskaBack.bak";
    run.log.LogLine("Taking Backup of Databse to file " + archive);
    try {
        backup::WriteSafetyArchive(run.db, archive);
    } catch (const DatabaseError& error) {
        throw DatabaseError{Tr("Error while taking backup. Unable to upgrade") + '\n' + Tr(error.message)};
    }
}

// An older version lacks some of today's tables.
void RefreshIdGenerators(const Upgrade& run)
{
    // Each table is tried by itself, so one that is lacking costs a line in the log and not the
    // step.
    for (const TableInfo* table : CountedTables())
        run.log.LogLine((run.db.Attempt([&] { RaiseKeyCounter(run.db, *table); }) ? "Updated" : "Countnot updated") +
                        (" IdGenerator for " + table->name));
}

// The data are proper again with the last step, unless there are programs to install, whose failure the next run mends.
void UpgradeLoop(const Upgrade& run, const std::vector<Step>& steps, bool hasPrograms)
{
    // A named object, so it lives until all steps are done, unlike the temporary one in
    // StartUpgrade that ends with its statement.
    const backup::Alone alone(run.db, OthersRunning(run.db));
    // Takes the first step unasked, so `steps` must not be empty.
    Progress progress("Upgrading From version - " + steps[0].version.ToText(), std::ssize(steps), Progress::ToTheEnd);
    // Set before the first step, so that a crash at any later point leaves the mark behind.
    SetDataProper(false, thisTool);
    for (const Step& step : steps) {
        Toolkit kit(run.db, run.log, run.toolFolder, DatabaseFolder(run.db), step);
        RunStep(step, kit, [&] {
            // RunStep calls this inside the transaction of each step, but only the last step goes
            // on. The new version is written in that same transaction.
            if (&step != &steps.back()) return;
            RefreshIdGenerators(run);
            if (!hasPrograms) SetDataProper(true);
        });
        progress.Step();
    }
}
}

void Upgrade::StartUpgrade()
{
    const bool isCurrentBuild = target == Money::FromText(Database::Version);
    // Empty when the database already has the target's version. Then the log for upgrades, the
    // loop and its backup are left out, and only programs and rates remain.
    const std::vector<Step> steps = StepsBetween(GetDatabaseVersion(), target);
    backup::Alone(db, OthersRunning(db));    // This only asks: the archive needs a connection of its own.
    RefuseMissingFiles(*this, steps);
    const QStringList programs = isCurrentBuild ? NewPrograms(*this) : QStringList();
    log.LogLine("Found the database in directory " + DatabaseFolder(db));
    if (!steps.empty()) {
        log.CreateUpgradeLog(DatabaseFolder(db));
        // A run that broke off has left a whole version, and its archive holds the data from before the first step.
        if (WhoLeftDataImproper() == thisTool)
            log.LogLine("Continuing the upgrade that broke off. Its backup is kept");
        else
            BackupBeforeUpgrade(*this);
        UpgradeLoop(*this, steps, !programs.isEmpty());
    }
    for (const QString& program : programs) CopyNewFile(*this, program);
    // Reached after the programs are copied. It ends the improper state that UpgradeLoop left for
    // their sake, also in a later run that has no steps left and only copies them.
    if (!IsDataProper()) SetDataProper(true);
    // After an upgrade the safety archive stays that of the old version.
    if (!isCurrentBuild) return;
    if (steps.empty() && programs.isEmpty() && TariffFiles().isEmpty())    // Nothing at all was done, though the user may have meant his new rates.
        ask->Say(Tr("No rates were loaded, since this folder has no files with rates:") + "\n\n" + QDir::toNativeSeparators(TariffFolder()));
    try {
        LoadTariffFiles(db, log, [&] { steps.empty() ? BackupBeforeUpgrade(*this) : void(); });
    } catch (const Abort&) {
        if (steps.empty() && programs.isEmpty()) throw;    // Else there is a success to tell: the rates alone were declined.
    }
}

}
