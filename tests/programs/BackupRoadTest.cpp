/*
 * Drives backup and restore through the main window, from the dialogs down to the files. The
 * fixture puts a fresh database with a known agency name in the data folder; tests change that
 * name and see from it whether the old book has come back. Messages are collected and questions
 * answered by an Answers object. A test calls Start to open the book, and again after tampering
 * with it.
 */
#include "backup/Backup.h"
#include "backup/ExitBackups.h"
#include "core/Setting.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/FileBox.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "programs/MainScreens.h"
#include "session/Users.h"
#include "shell/TfrmMain.h"
#include "support/Keys.h"
#include "support/TestDatabase.h"

namespace {
class BackupRoad : public testing::Test {
protected:
    BackupRoad()
    {
        WriteRegValue("LastVersionUsed", Database::Version);
        // QFile::copy doesn't overwrite, so a database left by an earlier test has to go first.
        // The window already exists by now but opens the book at Start.
        QFile::remove(database);
        QFile::copy(TestDatabase(Engine::BuiltIn).Place().file, database);
        Database db({.file = database});
        Put(db, "Agency", {{"AgencyName", "Sunil Kulkarni"}});
    }
    // Opens a dialog, types into it and presses Enter. A dialog that stays open is cancelled.
    void Use(const QString& tool, const std::function<void()>& type)
    {
        window.activateWindow();
        QApplication::processEvents();
        // The steps are queued before Show, which doesn't return while the dialog is open. Enter
        // may destroy the dialog; the QPointer then becomes null and the check below skips it.
        InNextWindow([&] {
            const QPointer<QWidget> dialog = TopWindow();
            KeepPicture(*dialog, tool);
            type();
            PressKey(Qt::Key_Return);
            if (dialog && dialog->isVisible()) dialog->close();
        });
        window.AllScreens().Show(tool);
        QApplication::processEvents();
    }
    void Restore()
    {
        Use("Restore", [] { TypeText(backup::DefaultArchive()); });
    }
    static QString Agent() { return Db().Value("select AgencyName from Agency where AgencyName <> 'Others'").toString(); }

    Answers user;
    const QString database = DataFolder() + "/Trivenska.db";
    TfrmMain window{AddMainScreens};
};
}

TEST_F(BackupRoad, BringsTheBookBackAlsoWhenTheDatabaseWontOpen)
{
    window.Start();
    Use("Backup", [] {});
    EXPECT_EQ(user.said.last(), "Backup Successful");
    // Three states to restore from: a sound book, one marked with another version, and a file that
    // is no database. The name is changed before the mishap, as the last one leaves nothing to
    // update.
    const std::function<void()> mishaps[] = {[] {}, [] { Db().Run("update Setting set Version = 2.4"); },
                                             [&] { ReplaceFile(database, QByteArray(9000, 'x')); }};
    for (const auto& mishap : mishaps) {
        Db().Run("update Agency set AgencyName = 'Changed'");
        mishap();
        window.Start();
        // The address matches for the first mishap alone, so the book is expected to open just
        // there. Restoring has to work without an open database too.
        EXPECT_EQ(IsDatabaseOpen(), &mishap == mishaps);
        Restore();
        EXPECT_EQ(user.said.last(), "Database Restored successfully");
        EXPECT_EQ(Agent(), "Sunil Kulkarni");
    }
}

TEST_F(BackupRoad, OnlyAnAdministratorRestores)
{
    window.Start();
    // The archive is written before the users are added and so holds no logins. The last check of
    // this test relies on it.
    backup::BackupDatabase(Db(), backup::DefaultArchive());
    AddUser(Db(), "owner", "one");
    AddUser(Db(), "clerk", "two");
    window.Login("clerk", "two");
    Restore();
    EXPECT_EQ(user.said.last(), "Only an administrator can restore a backup");

    window.Start();    // The login panel shows, and the restore asks for itself.
    Use("Restore", [] {
        TypeText(backup::DefaultArchive());
        // Queued while typing, because the password window appears after Use presses Enter. A
        // wrong password is tried first, and the same window must then accept the right one.
        InNextWindow([] {
            EnterText("owner");
            KeepPicture(*TopWindow(), "TfrmPassword");
            EnterText("wrong");
            PressKey(Qt::Key_Tab);
            EnterText("one");
        });
    });
    EXPECT_TRUE(user.said.contains("Invalid User name or password."));
    EXPECT_EQ(user.said.last(), "Database Restored successfully");
    window.Start();
    EXPECT_FALSE(IsDatabaseOpen()) << "the backup has no logins, but the book has";
}

TEST_F(BackupRoad, TheStartOffersTheSafetyArchive)
{
    window.Start();
    backup::WriteSafetyArchive(Db());
    Db().Run("update Agency set AgencyName = 'Half done'");
    SetDataProper(false);
    struct Hesitant : Answers {
        // Accepts the offer at the start but declines the question that begins with "This backup".
        // The book must then stay as it was and the offer must come again at the next start.
        bool Yes(const QString& question) override { return !question.startsWith("This backup"); }
    };
    {
        const Hesitant secondThoughts;
        window.Start();
        EXPECT_EQ(Agent(), "Half done");
    }
    window.Start();
    EXPECT_EQ(Agent(), "Sunil Kulkarni");
    EXPECT_TRUE(IsDataProper());
}

TEST_F(BackupRoad, TheExitBacksUpAsTheOptionsSay)
{
    window.Start();
    Use("BackupOption", [] { PressKey(Qt::Key_Space); });
    EXPECT_EQ(user.said.last(), "Successfully saved the settings");
    // Removed so that its presence later shows that the exit wrote it.
    QFile::remove(backup::DefaultArchive());
    WriteRegValue("Prompt Me", true);
    const QTemporaryDir stick;
    Use("ExitBackups", [&] { TypeText(stick.path()); });
    EXPECT_TRUE(QFile::exists(backup::DefaultArchive()) && QFile::exists(stick.filePath("Trivenska.Bak")));
    // The next exit offers the same place. What is chosen in its options holds at once.
    const QTemporaryDir other;
    Use("ExitBackups", [&] {
        EXPECT_EQ(TopWindow()->findChild<FileBox*>("edtBackUpPath")->File(), stick.filePath("Trivenska.Bak"));
        // Queued before the button is pressed, since the options open on top of this dialog.
        // Enter, pressed by Use afterwards, must already back up to the new place.
        InNextWindow([&] {
            auto* place = TopWindow()->findChild<FileBox*>("edtSaveIn");
            EXPECT_TRUE(place->isEnabled());
            place->SetFile(other.path());
            PressKey(Qt::Key_Return);
        });
        PressButton(Qt::Key_O);
    });
    EXPECT_TRUE(QFile::exists(other.filePath("Trivenska.Bak")));
    WriteRegValue("Floppy Backup Date", "");
    backup::AutomaticBackup(backup::ExitBackup::Removable, stick.path());
    EXPECT_EQ(ReadRegValue("Floppy Backup Date", "").toString(), Today().toString(Qt::ISODate)) << "the days until the next one count from here";

    WriteRegValue("Prompt Me", false);
    SetDataProper(false);
    EXPECT_NO_THROW(window.AllScreens().Show("ExitBackups"));
    EXPECT_TRUE(user.said.join(' ').contains("It seems data has become corrupt"));
    // With the data marked as damaged, the exit asks first: yes lets it go on, and no stops it by
    // throwing Abort.
    user.yes = false;
    EXPECT_THROW(window.AllScreens().Show("ExitBackups"), Abort);
}
