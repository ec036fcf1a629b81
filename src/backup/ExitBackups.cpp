/*
 * Decides which backups are due when the program ends and carries out those that need no dialog.
 * Both halves share the stored settings: a finished removable backup writes the date from which
 * the next one is counted.
 */
#include "backup/ExitBackups.h"
#include "backup/Backup.h"
#include "platform/data/Database.h"
#include "platform/system/Progress.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "platform/system/Try.h"
#include <QFileInfo>

namespace backup {

std::vector<ExitBackup> BackupsDue()
{
    std::vector<ExitBackup> due;
    if (ReadRegValue("Auto Backup", false).toBool()) due.push_back(ExitBackup::HardDisk);
    if (ReadRegValue("Auto Floppy Backup", false).toBool()) {
        const QDate last = QDate::fromString(ReadRegValue("Floppy Backup Date", "").toString(), Qt::ISODate);
        // Without a valid date nothing is due yet. With a last backup on 10 June and 7 days
        // between, the next is due from 17 June; with 0 days it is due at every exit.
        if (!last.isValid())
            Try([] { WriteRegValue("Floppy Backup Date", Today().toString(Qt::ISODate)); });           // The days count from now on.
        else if (last > Today() || Today() >= last.addDays(ReadRegValue("Backup Days", 0).toInt()))    // The clock may have been ahead.
            due.push_back(ExitBackup::Removable);
    }
    if (ReadRegValue("Prompt Me", false).toBool()) due.push_back(ExitBackup::Offer);
    return due;
}

void AutomaticBackup(ExitBackup kind, const QString& target)
{
    const bool toHardDisk = kind == ExitBackup::HardDisk;
    // A given target goes before the stored path. With neither, the hard disk falls back on the
    // usual archive, but a removable disk has no such place and the backup is refused.
    QString archive = ArchiveIn(target.isEmpty() ? ReadRegValue(toHardDisk ? "Backup Path" : "Save In", "").toString() : target);
    if (archive.isEmpty() && !toHardDisk) throw DatabaseError{"Please select the path for backup"};
    if (archive.isEmpty()) archive = DefaultArchive();
    // Nobody knows whose book that one holds, so it would be kept, and each exit of the one and the other would add an archive to the folder.
    if (const QFileInfo other(archive); other.exists() && !other.isReadable())
        throw DatabaseError{"The backup " + archive + " belongs to another user. Please choose another file for yours"};
    try {
        const Progress progress("Trivenska is copying your backup file at " + archive + "...");
        BackupDatabase(Db(), archive);
    } catch (const DatabaseError& error) {
        // A message that already names the archive goes on as it is; others get the place put
        // before them.
        if (error.message.contains(archive)) throw;
        throw DatabaseError{Tr("Could not take backup at " + archive) + '\n' + Tr(error.message)};
    }
    if (toHardDisk) return;
    // Reached only after success, so a failed removable backup stays due at the next exit.
    WriteRegValue("Save In", archive);
    WriteRegValue("Floppy Backup Date", Today().toString(Qt::ISODate));
}

}
