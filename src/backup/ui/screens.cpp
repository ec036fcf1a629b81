/*
 * Registers the backup dialogs and the exit backups under the names that open them, and hooks
 * RestoreAtStart into the start.
 */
#include "backup/ui/screens.h"
#include "backup/ui/BackupDialogs.h"
#include "backup/ui/Options.h"
#include "core/StartUp.h"
#include "platform/forms/ScreenWindows.h"

using namespace backup;

void AddBackupScreens(ScreenWindows& screens)
{
    screens.Add({"Backup", [](Screens&) { TfrmBackUp(QApplication::activeWindow()).exec(); }});
    // Captured by reference, so closePages is read when the dialog opens and screens must live
    // until then.
    screens.Add({"Restore", [&screens](Screens&) { TfrmRestore(screens.closePages, QApplication::activeWindow()).exec(); }});
    screens.Add({"BackupOption", [](Screens&) { TfrmBackupOption(QApplication::activeWindow()).exec(); }});
    screens.Add({"ExitBackups", [](Screens&) { RunExitBackups(); }});
    restoreArchive = RestoreAtStart;
}
