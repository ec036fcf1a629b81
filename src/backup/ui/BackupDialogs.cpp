/*
 * Builds the dialogs that make and restore a backup, and picks the way a restore takes.
 * AskForArchive lays out both dialogs and hands the chosen name to the work that each constructor
 * supplies. A restore goes into the open database, over a wrecked file, or into a database reached
 * by a login first; the first and the last of these demand an administrator. RestoreAtStart needs
 * no dialog and works on the database that is already open.
 */
#include "backup/ui/BackupDialogs.h"
#include "backup/Backup.h"
#include "backup/Restore.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/system/Signals.h"
#include "session/Login.h"
#include "session/TfrmPassword.h"
#include "session/Users.h"

namespace backup {
namespace {
// Lays out a dialog that asks for one archive. `work` gets its name, and the dialog stays open if that fails.
void AskForArchive(Dialog& dialog, const QString& caption, FileBox* box, const std::function<void(const QString&)>& work)
{
    dialog.AddCaption(caption, box);
    dialog.content->addWidget(box);
    dialog.AddNote("A backup holds the whole database. Attached documents are files of their own and are not in it.");
    dialog.AddAction("O.K", [box, work] {
        // When the work fails and the dialog stays open, the focus is already on the name to
        // correct.
        box->setFocus();
        work(box->File());
    });
    dialog.AddButton("Cancel", QDialog::Rejected);
    box->setFocus();
}

void RestoreAsAdministrator(Database& db, const QString& archive, const std::function<void()>& agreed = {})
{
    if (!IsAdministrator(db)) throw DatabaseError{"Only an administrator can restore a backup"};
    RestoreDatabase(db, archive, agreed);
}

void Restore(const QString& archive, const std::function<void()>& agreed, QWidget* dialog)
{
    // Only without an open database is its file looked at, and a wrecked one is turned aside
    // before a login is tried.
    if (IsDatabaseOpen()) return RestoreAsAdministrator(Db(), archive, agreed);
    if (const QString file = PlaceOfDatabase().file; IsWrecked(file)) return RestoreOverWreck(file, archive, agreed);
    RestoreAsAdministrator(*LoginToAnyVersion(dialog), archive, agreed);
}
}

FileBox* ArchiveBox(const QString& name, const QString& file, FileBox::Purpose purpose)
{
    auto* box = new FileBox(purpose, "All Files (*);;Data Files (*.dta);;BackupFiles (*.bak *.Bak)", DefaultArchive());
    box->setObjectName(name);
    box->SetFile(file);
    return box;
}

TfrmBackUp::TfrmBackUp(QWidget* parent) : Dialog("Backup Database", parent)
{
    AskForArchive(*this, "Backup File Name :", ArchiveBox("EditBackup", DefaultArchive(), FileBox::ToWrite), [](const QString& archive) {
        BackupDatabase(Db(), archive);
        ask->Say("Backup Successful");
    });
}

TfrmRestore::TfrmRestore(const std::function<bool()>& closePages, QWidget* parent) : Dialog("Restore Database", parent)
{
    // The action gets its own copy of closePages, since it runs after the constructor has
    // returned.
    AskForArchive(*this, "Enter the file to be restored", ArchiveBox("EditRestoreDevice", {}, FileBox::ToRead), [=, this](const QString& archive) {
        // If the pages refuse to close, Abort leaves the action, so neither the success message
        // nor the login signal follows.
        const auto leavePages = [&] {
            if (!closePages()) throw Abort{};
        };
        Restore(archive, leavePages, this);
        ask->Say("Database Restored successfully");
        TSignalClient().Send(Signal::Login);
    });
}

void RestoreAtStart(const QString& archive)
{
    RestoreAsAdministrator(Db(), ArchiveOfBook(Db(), archive));
    ask->Say("Database Restored successfully");
    Db().CheckVersion();    // The safety archive of an upgrade holds the version before it.
}

}
