/*
 * Drives the main window by keys and menu calls on a fresh copy of the test database, and checks
 * what leaving a window asks, keeps and loses. A test calls Start first, brings a page or dialog
 * into a changed state and then leaves it. CarefulUser answers the questions and records them in
 * said, so that their wording and number can be compared. The tests cover the window's pages, the
 * dialogs for settings, the backup on exit, and a log-out while a dialog is open.
 */
#include "backup/Backup.h"
#include "backup/Snapshot.h"
#include "clients/ui/TfrmPolicyAttachmentDlg.h"
#include "import/OtherPrograms.h"
#include "import/sources/Layout.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/PageView.h"
#include "platform/forms/preview/Preview.h"
#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "platform/print/Report.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Signature.h"
#include "programs/MainScreens.h"
#include "shell/PageStack.h"
#include "shell/TfrmMain.h"
#include "support/Keys.h"
#include "support/Publisher.h"
#include "support/TestDatabase.h"
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QStandardPaths>

// Leaves each window that can hold something unsaved by each way out of it. None of them may lose it without a question.

namespace {
// Agrees to whatever is asked, but wants to lose nothing.
struct CarefulUser : Answers {
    // False means that the window must stay. The question about a backup's date is let through
    // even so, or a restore would stop there before it came to the unsaved page.
    bool MayLose(const QString& question) override
    {
        said << question;
        return loses || question.startsWith("This backup was taken on");
    }
    bool loses = false;
};

class WaysOut : public testing::Test {
protected:
    WaysOut()
    {
        // The window is a member and already built when this body runs. It is started later by the
        // test itself, when the settings and the database file are in place.
        WriteRegValue("ConnectionFile1", "");
        WriteRegValue("LastVersionUsed", Database::Version);
        WriteRegValue("VersionOnNet", "");
        // QFile::copy doesn't overwrite, so the file that the last test left has to go first.
        QFile::remove(database);
        QFile::copy(TestDatabase(Engine::BuiltIn).Place().file, database);
        Database db({.file = database});
        Put(db, "Agency", {{"AgencyInternalNo", db.GetNextId("Agency")}, {"AgencyName", "Sunil Kulkarni"}, {"AgencyCode", "0123A"}});
    }
    void Start()
    {
        window.Start();
        window.showNormal();
        window.resize(1280, 720);
        Activate();
    }
    void Activate()
    {
        window.activateWindow();
        QApplication::processEvents();
    }
    Screens& All() { return window.AllScreens(); }
    TfrmBase* Page() const { return window.findChild<PageStack*>()->Active(); }

    void ShowPaperWithATypedText()
    {
        window.AllScreens().Preview({.name = "Paper", .caption = "Paper", .report = [](Row) {
                                         return print::Report{
                                             .name = "Paper", .page = print::A4(), .body = {{.text = "Dear client", .role = print::Role::Title}}};
                                     }});
        auto* view = Page()->findChild<PageView*>();
        // The menu runs its own event loop, so Clicked doesn't return while it is open. The timer
        // is set beforehand and fires inside that loop. It closes the menu before it triggers the
        // entry, which then asks for the text given below.
        QTimer::singleShot(0, [] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            menu->close();
            for (QAction* action : menu->actions())
                if (action->text() == "Edit...") action->trigger();
        });
        user.text = "Dear Asha";
        emit view->Clicked(view->Pages().pages[0].items[0], {});
    }
    void ShowChangedPlan()
    {
        All().Show("PlanGlance");
        Activate();
        Page()->findChild<Grid*>()->setFocus(Qt::TabFocusReason);
        // The feature's name and its description are typed into the grid and left unsaved.
        EnterText(Db().Value("select Name from Feature where FeatureInternalNo = 1").toString());
        EnterText("From 18 to 55");
    }
    void ShowAnalysedImport()
    {
        All().Show("Import");
        Activate();
        const QString file = CreateTempFile("fil");
        ReplaceFile(file, TextOf({{.policyNo = "901", .holder = "ANIL RAO", .birth = {1970, 1, 2}}}).join("\r\n").toUtf8());
        TypeText(file);
        // Presses Next until the heading says that the file has been analysed, with a pause for
        // the work between the pages. Nine rounds are the limit, so a wizard that is stuck fails
        // at the assertion instead of looping for ever.
        for (int i = 0; i < 9 && !window.findChild<QLabel*>("heading")->text().startsWith("Click the Next"); ++i) {
            PressButton(Qt::Key_N);
            LetPass(20);
        }
        ASSERT_TRUE(window.findChild<QLabel*>("heading")->text().startsWith("Click the Next"));
    }
    // Offers a new version, whose installer is signed.
    void OfferUpdate()
    {
        const QString installer = CreateTempFile("sh");
        // When run, the script writes into the file started, which is empty until then. Its size
        // tells later whether the installer ran.
        ReplaceFile(installer, "#!/bin/sh\necho yes > " + started.toUtf8() + "\n");
        QFile::setPermissions(installer, QFile::ReadOwner | QFile::ExeOwner);
        SignAsPublisher(installer);
        WriteRegValue("VersionOnNet", QString(Database::Version) + ".999.0");
        WriteRegValue("NewVersionPath", installer);
    }

    // Members are initialised in the order of their declaration. The comma expression applies the
    // look before the window is built, and the user stands ready to answer before it, too.
    const bool looks = (ApplyLook(*qApp), true);
    const QString database = DataFolder() + "/Trivenska.db", started = CreateTempFile("txt");
    CarefulUser user;
    TfrmMain window{AddMainScreens};
};
}

TEST_F(WaysOut, EachAsksForWhatIsNotSaved)
{
    Start();
    OfferUpdate();
    const QString office = DataFolder() + "/office.ini", archive = DataFolder() + "/Trivenska.bak";
    // A connection to a place that doesn't exist. The program must not switch to it while a page
    // is unsaved.
    ReplaceFile(office, "[General]\nServerName=/nowhere\nDatabaseName=office\n");
    backup::BackupDatabase(Db(), archive);
    const std::vector<std::pair<const char*, std::function<void()>>> ways{
        {"Back", [&] { All().Show("Back"); }},
        {"Home", [&] { All().Show("Home"); }},
        {"File > Exit", [&] { All().Show("Exit"); }},
        {"the window", [&] { window.close(); }},
        {"another language",
         [&] {
             All().Show("LanguageMAR");
             QApplication::processEvents();
         }},
        {"another connection file",
         [&] {
             user.text = office;
             All().Show("ConnectionFile");
         }},
        {"a restore",
         [&] {
             // The action is arranged before the call, because Restore doesn't return while its
             // window is open. Escape then leaves that window, which stays when the restore is
             // declined.
             InNextWindow([&] {
                 EnterText(archive);
                 PressKey(Qt::Key_Escape);
             });
             All().Show("Restore");
         }},
        {"a new version", [&] { All().Show("CheckNewVersion"); }},
        {"the desktop's log-out", [&] { EXPECT_FALSE(window.EndSession()); }},
    };
    const std::function<void()> pages[] = {[&] { ShowPaperWithATypedText(); }, [&] { ShowAnalysedImport(); }, [&] { ShowChangedPlan(); }};
    for (const auto& show : pages) {
        show();
        Db().Execute("pragma query_only = 1");    // The plan's page offers to save, and stays if that fails.
        const TfrmBase* page = Page();
        for (const auto& [name, leave] : ways) {
            SCOPED_TRACE(name);
            user.said.clear();
            Activate();
            leave();
            // The same page must still be in front, and exactly one question about unsaved work
            // must have been asked: none would mean a silent loss, two a user asked twice.
            EXPECT_EQ(Page(), page);
            EXPECT_EQ(user.said.filter(QRegularExpression("^Changes were made|^Nothing has been imported yet|^Data has been modified")).size(), 1)
                << qPrintable(user.said.join('|'));
        }
        Db().Execute("pragma query_only = 0");
        All().Show("HomePage");
    }
    // Says for the ways with an effect outside the page that they stopped as well: no other
    // connection, no other language, no installer.
    EXPECT_EQ(GetConnectionFileName(), "");
    EXPECT_EQ(ReadRegValue("ScreenLanguage", "ENG"), "ENG");
    EXPECT_EQ(QFileInfo(started).size(), 0) << "the installer has not started";
}

TEST_F(WaysOut, NoSettingIsKeptFromAWindowThatWasLeft)
{
    Start();
    user.loses = true;    // He says that he wants to leave it.
    QFile settings(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/Korvell/Trivenska.conf");
    const auto stored = [&] {
        // The file is compared byte by byte, so a change to a setting that the dialog doesn't show
        // is noticed, too.
        EXPECT_TRUE(settings.open(QIODevice::ReadOnly));
        const QByteArray text = settings.readAll();
        settings.close();
        return text;
    };
    const auto changeAll = [] {
        int changed = 0;
        // The ticks come first. Whether a box is enabled is looked up afterwards, when the clicks
        // have had their effect.
        for (auto* tick : TopWindow()->findChildren<QCheckBox*>())
            if (tick->isVisible() && tick->isEnabled()) tick->click(), ++changed;
        for (auto* box : TopWindow()->findChildren<QLineEdit*>()) {
            if (!box->isVisible() || !box->isEnabled() || box->isReadOnly()) continue;
            box->setFocus(Qt::TabFocusReason);
            box->selectAll();
            TypeText("17");
            ++changed;
        }
        // A window in which nothing could be changed would pass the comparison without proving
        // anything.
        EXPECT_GT(changed, 1);
    };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"Escape", [] { PressKey(Qt::Key_Escape); }}, {"Cancel", [] { PressButton(Qt::Key_C); }}, {"X", [] { TopWindow()->close(); }}};
    for (const char* name : {"MobileSetting", "BackupOption", "PageSetup"}) {
        InNextWindow([] { PressKey(Qt::Key_Escape); });    // The first look at a setting stores its usual value.
        All().Show(name);
        const QByteArray before = stored();
        for (const auto& [way, leave] : ways) {
            Activate();
            // Again arranged before Show, which returns once the window has been left. The file is
            // read after that.
            InNextWindow([&] {
                changeAll();
                leave();
            });
            All().Show(name);
            EXPECT_EQ(stored(), before) << name << ", " << way;
        }
    }
}

// The pages are closed first, so that the exit backup holds what they save.
TEST_F(WaysOut, WhatIsSavedOnTheWayOutIsInTheBackup)
{
    Start();
    const QString archive = DataFolder() + "/exit.bak";
    WriteRegValue("Auto Backup", true);
    WriteRegValue("Backup Path", archive);
    ShowChangedPlan();
    All().Show("Agency");    // The plan is behind another page.
    // exec() blocks until the program quits, so the exit is queued first and takes place inside
    // the loop.
    QTimer::singleShot(0, [this] { All().Show("Exit"); });
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_EQ(user.said, QStringList("Data has been modified. Would you like to save the changes"));
    WriteRegValue("Auto Backup", false);
    // The database file belongs to the snapshot, so the snapshot stays in a variable. It is
    // declared before stored and is thus destroyed after it.
    const backup::Snapshot snapshot = backup::Snapshot::Unpack(archive);
    Database stored({.file = snapshot.File()});
    EXPECT_EQ(stored.Int("select count(*) from PlanFeature where Description = 'From 18 to 55'"), 1);
}

// Also one that would discard a record without a question when it is cancelled, and one that hands its text back to the dialog under it.
TEST_F(WaysOut, EachDialogIsAskedWhenTheDesktopLogsOut)
{
    Start();
    // The attached documents below need a member to belong to.
    Put(Db(), "Member", {{"MemberInternalNo", 7}});
    const QString scan = DataFolder() + "/scan.jpg";
    QImage(60, 80, QImage::Format_RGB32).save(scan);
    const std::pair<const char*, std::function<void()>> dialogs[] = {
        {"a record", [&] { All().Open("Agency"); }},
        {"a record that another one needs", [&] { All().Edit("Agency"); }},
        {"a letter", [&] { TfrmRichViewEditor("Letter", {}, {}, &window).Edit(); }},
        {"attached documents",
         [&] {
             TfrmPolicyAttachmentDlg dialog(Db(), DocumentsOf::Member, 7, &window);
             // A document is added before the dialog opens, so that it has something unsaved
             // without any typing.
             dialog.Add(scan);
             dialog.exec();
         }},
    };
    for (const auto& [name, open] : dialogs) {
        SCOPED_TRACE(name);
        user.loses = false;
        user.said.clear();
        Activate();
        InNextWindow([&] {
            TypeText("Asha Travels");
            // The first log-out is refused and the dialog stays open. After the user agrees to
            // lose his changes, the second one closes it, which lets the blocked call to open
            // return.
            EXPECT_FALSE(window.EndSession());
            EXPECT_EQ(user.said, QStringList("Changes were made. Do you really want to close"));
            EXPECT_TRUE(QApplication::activeModalWidget());
            user.loses = true;
            EXPECT_TRUE(window.EndSession());
        });
        open();
        EXPECT_FALSE(QApplication::activeModalWidget());
    }
    user.said.clear();
    // Once the log-out has been agreed to, neither another one nor closing the window may ask
    // again.
    EXPECT_TRUE(window.EndSession());
    EXPECT_TRUE(window.close()) << "nobody could answer any more";
    EXPECT_EQ(user.said, QStringList());
}
