/*
 * Reads from the settings which backups are due at exit and makes them one after another. The
 * making itself is left to whatever function stands in makeExitBackup.
 */
#include "shell/ExitBackup.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/system/Errors.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"

std::function<void(ExitBackup)> makeExitBackup;

std::vector<ExitBackup> BackupsDue()
{
    std::vector<ExitBackup> due;
    if (ReadRegValue("Auto Backup", false).toBool()) due.push_back(ExitBackup::HardDisk);
    // Zero days switches this off. With 7 days and a last date of 1 March, the backup is due from
    // 8 March on.
    if (const int days = ReadRegValue("Backup Days", 0).toInt(); days && ReadRegValue("Auto Floppy Backup", false).toBool()) {
        const QDate last = QDate::fromString(ReadRegValue("Floppy Backup Date", "").toString(), Qt::ISODate);
        if (!last.isValid())
            WriteRegValue("Floppy Backup Date", Today().toString(Qt::ISODate));    // the days count from now on
        else if (Today() >= last.addDays(days))
            due.push_back(ExitBackup::Removable);
    }
    if (ReadRegValue("Prompt Me", false).toBool()) due.push_back(ExitBackup::Offer);
    return due;
}

void RunExitBackup()
{
    // Each backup has its own Try, so an error in one doesn't keep the next from its turn.
    for (const ExitBackup backup : BackupsDue())
        Try([&] {
            if (!makeExitBackup) throw DatabaseError{"This version can't make backups yet. Nothing was backed up"};
            makeExitBackup(backup);
        });
}
