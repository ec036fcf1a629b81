/*
 * Works the main window from its first start to its exit by keys, menus and signals, and checks
 * what it shows, says and stores. The fixture gives each test a copy of a new built-in database,
 * and a test writes its settings, agency or connection file before Start, which opens the database
 * they lead to. Start may be called again on the same window, and several tests use this to go
 * from one login state to the next. Dialogs are worked by InNextWindow, arranged before the step
 * that opens them, or answered by an Answers object that keeps what was said.
 */
#include "shell/TfrmMain.h"
#include "platform/data/Database.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/PageView.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Signals.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "programs/MainScreens.h"
#include "shell/PageStack.h"
#include "shell/SidePanel.h"
#include "support/Faults.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/TestDatabase.h"
#include <QAbstractButton>
#include <QLabel>
#include <QListWidget>
#include <QMenuBar>
#include <QProgressBar>
#include <QTabBar>

namespace {
// A desk that has just been set up, worked with keys alone.
class MainWindow : public testing::Test {
protected:
    MainWindow() : before(std::exchange(ask, &boxes))
    {
        WriteRegValue("ConnectionFile1", "");
        WriteRegValue("LastVersionUsed", Database::Version);
        QFile::remove(database);
        // The temporary test database lives until the end of this statement, so its file is there
        // while it is copied.
        QFile::copy(TestDatabase(Engine::BuiltIn).Place().file, database);
    }
    // The former handler comes back before boxes is destroyed, so ask never points to a dead
    // object.
    ~MainWindow() override { ask = before; }

    // Has to come before Start, which otherwise asks to register an agency. The connection closes
    // on return, so the window opens the file with the row in it.
    void AddAgency(const Values& more = {})
    {
        Database db({.file = database});
        Values values{{"AgencyName", "Sunil Kulkarni"}};
        values.insert(values.end(), more.begin(), more.end());
        Put(db, "Agency", values);
    }
    void Start(const QSize& size = {1280, 720})
    {
        window.Start();
        window.showNormal();
        window.resize(size);
        window.activateWindow();    // as a window manager does once the dialogs have closed
        QApplication::processEvents();
    }
    // Empty while no page is open, which is how the tests recognise that a login has not gone
    // through.
    QString Page() const
    {
        const TfrmBase* page = window.findChild<PageStack*>()->Active();
        return page ? page->objectName() : QString();
    }
    static QString Value(const QString& sql) { return Db().Value(sql).toString(); }
    static QString Text()
    {
        const QLabel* message = TopWindow()->findChild<QLabel*>("message");
        return message ? message->text() : TopWindow()->windowTitle();
    }
    QStringList Favorites() const
    {
        // Pending events come first, so that the panel has its new links. Only visible ones count,
        // among them the heading My Favorite.
        QApplication::processEvents();
        QStringList shown;
        for (const QAbstractButton* link : window.findChild<SidePanel*>()->findChildren<QAbstractButton*>())
            if (link->isVisible()) shown << link->text();
        return shown;
    }

    // A member rather than a line in the constructor, because members are built in order and the
    // look has to be applied before the window is made.
    const bool looks = (ApplyLook(*qApp), true);
    const QString database = DataFolder() + "/Trivenska.db";
    MessageBoxes boxes;
    // Its initialiser also installs boxes, so it stands after them and before the window, which
    // then finds the handler in place.
    Ask* before;
    TfrmMain window{AddMainScreens};
};
}

TEST_F(MainWindow, FromTheFirstStartToTheExit)
{
    // Each level works one window: the outer one answers the question with Y, and the inner one,
    // arranged before that key, fills in the agency that Y opens.
    InNextWindow([&] {
        window.resize(1280, 720);
        KeepPicture(window, "first-start");
        InNextWindow([] {
            for (const char* text : {"Sunil Kulkarni", "0123A", "L-77", "D12", "10/6/24"}) EnterText(text);
            PressKey(Qt::Key_A, Qt::AltModifier);
        });
        PressKey(Qt::Key_Y);
    });
    Start();
    // The table also has a row named Others, which is not the one entered here.
    EXPECT_EQ(Value("select AgencyName from Agency where AgencyName <> 'Others'"), "Sunil Kulkarni");
    EXPECT_EQ(Page(), "frmMainChild");
    KeepPicture(window, "home");

    // Finds a caption and changes it.
    Db().Run("insert into Caption (CaptionInternalNo, ShortCaption, Caption1) values (900, 'Monsoon', 'Stay Dry')");
    ChooseEntry(Qt::Key_G, {"Masters", "Caption"});
    EXPECT_EQ(Page(), "frmCaption");
    // Ctrl with a letter takes the list to the names with that letter, so the Return below opens
    // Monsoon.
    PressKey(Qt::Key_M, Qt::ControlModifier);
    InNextWindow([] {
        KeepPicture(*TopWindow(), "caption");
        // Return passes over the short caption, so the text goes into Caption1.
        PressKey(Qt::Key_Return);
        EnterText("Stay Dry, Stay Well");
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    PressKey(Qt::Key_Return);
    EXPECT_EQ(Value("select Caption1 from Caption where ShortCaption = 'Monsoon'"), "Stay Dry, Stay Well");
    KeepPicture(window, "captions");
    const auto* hint = window.findChild<QLabel*>("msgPanel");
    EXPECT_EQ(hint->text(), "Saved: Monsoon");
    // Answers the question that the delete button brings up.
    InNextWindow([] { PressKey(Qt::Key_Y); });
    PressButton(Qt::Key_D);
    EXPECT_EQ(Value("select count(*) from Caption where ShortCaption = 'Monsoon'"), "0");
    EXPECT_EQ(hint->text(), "") << "it was saved, and is gone";

    // Goes back home, closes the program.
    ChooseEntry(Qt::Key_G, {"Masters", "Branch"});
    ChooseEntry(Qt::Key_G, {"Masters", "Caption"});
    EXPECT_EQ(Page(), "frmCaption");    // the one that was there
    PressKey(Qt::Key_Home, Qt::AltModifier);
    EXPECT_EQ(Page(), "frmMainChild");
    // Posted, so that it runs inside exec(): an exit chosen before the loop has started would have
    // nothing to end.
    QTimer::singleShot(0, [] { ChooseEntry(Qt::Key_F, {"Exit"}); });    // asks nothing
    EXPECT_EQ(QApplication::exec(), 0);
    // N keeps the window open, so close() returns false. The same question answered with Y below
    // ends the loop with 0.
    InNextWindow([] { PressKey(Qt::Key_N); });
    EXPECT_FALSE(window.close());
    QTimer::singleShot(0, [this] {
        InNextWindow([] { PressKey(Qt::Key_Y); });
        window.close();
    });
    EXPECT_EQ(QApplication::exec(), 0);
}

TEST_F(MainWindow, ReportsAndFavourites)
{
    AddAgency();
    Start({1600, 900});
    ChooseEntry(Qt::Key_G, {"Reports"});
    EXPECT_EQ(Page(), "frmReport");
    const auto* reports = window.findChild<QListWidget*>("grdReport");
    EXPECT_EQ(reports->item(0)->text(), "Multi-Plan Presentation");
    // Each key changes the list itself, so its first item tells which reports are offered.
    PressKey(Qt::Key_M, Qt::AltModifier);
    EXPECT_EQ(reports->item(0)->text(), "Premium Due");
    PressKey(Qt::Key_L, Qt::ControlModifier);
    EXPECT_EQ(reports->item(0)->text(), "Loan Reminder");
    PressKey(Qt::Key_S, Qt::ControlModifier);
    EXPECT_TRUE(Page().startsWith("frmBasePreview"));
    // Back leads from the preview to the list it was started from, not home.
    TSignalClient().Send(Signal::Back);
    EXPECT_EQ(Page(), "frmReport");

    // Favourites stand beside the page for which they were chosen.
    InNextWindow([] {
        KeepPicture(*TopWindow(), "favourites");
        // Ticks two entries, Policy and Proposal, as the check of the panel below shows.
        for (const int key : {Qt::Key_Down, Qt::Key_Space, Qt::Key_Down, Qt::Key_Space}) PressKey(key);
        PressKey(Qt::Key_S, Qt::AltModifier);
    });
    TSignalClient().Send(Signal::DisplayFavoriteScreen);
    window.activateWindow();
    EXPECT_EQ(Favorites(), QStringList({"My Favorite", "Policy", "Proposal"}));
    // A share of 42 shows the bar, and 100 hides it again.
    TSignalClient().Send(Signal::ShowProgress, "Printing Page No 3", 42);
    const auto* progress = window.findChild<QProgressBar*>();
    EXPECT_TRUE(progress->isVisible());
    KeepPicture(window, "reports");
    TSignalClient().Send(Signal::ShowProgress, {}, 100);
    EXPECT_FALSE(progress->isVisible());
    PressKey(Qt::Key_Left, Qt::AltModifier);
    EXPECT_EQ(Page(), "frmMainChild");
    // Home has favourites of its own, so the two chosen for the reports do not replace them.
    EXPECT_TRUE(Favorites().contains("Premium Deposit"));
    // Home is the first page of the history, so going back once more stays there.
    PressKey(Qt::Key_Left, Qt::AltModifier);
    EXPECT_EQ(Page(), "frmMainChild");
}

// Whatever is wrong, it is told and the panel waits for the next try.
TEST_F(MainWindow, RefusedLogins)
{
    Answers answers;
    const QString file = DataFolder() + "/office.ini";
    struct Case {
        QString content, told;
    };
    // The first two files are refused for what they lack, with a message. The third is complete
    // but leads nowhere: the start says nothing and just leaves the login panel.
    const std::vector<Case> cases = {
        {"", "Connection File " + file + " has no section General"},
        {"[General]\nServerName=somewhere\n", "Connection File " + file + " names no database"},
        {"[General]\nServerName=/nowhere\nDatabaseName=office\n", ""},
    };
    WriteRegValue("ConnectionFile1", file);
    Start();
    // The file is not written until the loop below, so the first start tells that it is missing.
    EXPECT_EQ(answers.said, QStringList("Connection File " + file + " does not exist"));
    for (const Case& c : cases) {
        // Start is repeated on the same window, so the messages of the case before have to go.
        answers.said.clear();
        ReplaceFile(file, c.content.toUtf8());
        Start();
        EXPECT_EQ(answers.said.join('|'), c.told);
        EXPECT_EQ(Focused(), "edtUser");
        EXPECT_EQ(Page(), "");
    }
    KeepPicture(window, "login");
    // Another file can be chosen; all else waits.
    PressKey(Qt::Key_F, Qt::AltModifier);
    QStringList offered;
    // Collects the data of the enabled entries, which unlike their texts do not depend on the
    // language.
    for (const QAction* entry : QApplication::activePopupWidget()->actions())
        if (entry->isEnabled() && !entry->isSeparator()) offered << entry->data().toString();
    EXPECT_EQ(offered, QStringList({"ConnectionFile", "Restore", "Exit"}));
    PressKey(Qt::Key_Escape);
    PressKey(Qt::Key_Escape);

    // From now on a refusal is told in a message.
    EnterText("suresh");
    EnterText("monsoon");
    // The last case said nothing, so this one message comes from the login just tried.
    ASSERT_EQ(answers.said.size(), 1);
    EXPECT_TRUE(answers.said[0].contains("/nowhere")) << qPrintable(answers.said[0]);
    EnterText("suresh");
    // TypeText leaves the password field open, so it is Tab alone that ends it.
    TypeText("monsoon");
    PressKey(Qt::Key_Tab);
    EXPECT_EQ(answers.said.size(), 2) << "Tab ends the password as Enter does";

    // Also when the database fails after it was opened.
    Database({.file = database}).Execute("drop table LetterHead");
    // Back to the built-in database, which opens as before but fails when the dropped table is
    // read.
    WriteRegValue("ConnectionFile1", "");
    answers.said.clear();
    const Faults faults;
    Start();
    EXPECT_EQ(answers.said.size(), 1);
    // One failure is logged once and told once, although the start cannot go on.
    EXPECT_EQ(faults.logged.filter("LetterHead").size(), 1);
    EXPECT_EQ(Focused(), "edtUser");
}

TEST_F(MainWindow, LeftOpenWarnsOfALicenceOnTheNextDay)
{
    Answers answers;
    // The licence ends on 1 April 2027, which is 91 days after this date and 90 days after the
    // next one.
    const ClockAt today(QDate(2026, 12, 31));
    AddAgency({{"LicenceRenewalDate", QDate(2027, 4, 1)}});
    Start();
    // Drops what the start itself said, so that only the pages shown later count.
    answers.said.clear();
    const auto showPage = [&] {
        ChooseEntry(Qt::Key_G, {"Masters", "Branch"});
        // The warning may come a moment after the page, so the events get time to run.
        LetPass(50);
    };
    showPage();
    EXPECT_EQ(answers.said, QStringList());
    const ClockAt tomorrow(QDate(2027, 1, 1));
    // The page is shown twice on the new day, but the warning is expected once.
    for (int i = 0; i < 2; ++i) showPage();
    EXPECT_EQ(answers.said, QStringList("Licence of the following Agent(s)  is about to expire : \nSunil Kulkarni on 01/04/2027"));
}

TEST_F(MainWindow, TellsOnceWhatIsNewAlsoAfterARestore)
{
    Answers answers;
    // Any version but the present one makes the start tell what is new. The fixture stores the
    // present one to keep other tests free of it.
    WriteRegValue("LastVersionUsed", "0");
    AddAgency();
    Start();
    // Logs in again without a new start, as happens after a restore. A second window would raise
    // the count below to 2.
    TSignalClient().Send(Signal::Login);
    LetPass(50);
    EXPECT_EQ(window.findChildren<QWidget*>("frmLicenseAgreement").size(), 1);
}

TEST_F(MainWindow, ShowsTheMedicalChartOverTheCalculatorOfAPolicy)
{
    Answers answers;
    AddAgency();
    Start();
    int charts = 0;
    const auto showChart = [&] {
        InNextWindow([&] {
            const auto* chart = QApplication::activeWindow()->findChild<PageView*>();
            // Adds 1 only if the window has a page view with at least one page, so an empty chart
            // is not counted.
            charts += chart && chart->Count() > 0;
            KeepPicture(*QApplication::activeWindow(), "medical chart");
            PressKey(Qt::Key_Escape);
        });
        // Looks in the active window, so the calculator has to be active when this is called.
        const auto buttons = QApplication::activeWindow()->findChildren<QAbstractButton*>();
        (*std::ranges::find(buttons, "Print Medical Chart...", &QAbstractButton::text))->click();
        // The chart has been closed by its own Escape, so this one closes the calculator.
        PressKey(Qt::Key_Escape);
    };
    window.AllScreens().Open("InsuranceCalculator", 0);
    // The calculator opened from the main window must not block it.
    EXPECT_FALSE(QApplication::activeModalWidget()) << "the main window could not be reached";
    QApplication::processEvents();    // It becomes the active window.
    showChart();
    // The second round is nested: the outer action runs in the agency window, opens the calculator
    // over it and shows the chart over that. It is arranged here and runs when Agency is opened
    // below.
    InNextWindow([&] {
        InNextWindow(showChart);
        window.AllScreens().Open("InsuranceCalculator", 0);
        PressKey(Qt::Key_Escape);
    });
    window.AllScreens().Open("Agency");
    // One chart from each round, so neither was empty or hidden behind another window.
    EXPECT_EQ(charts, 2);
}

TEST_F(MainWindow, KeepsItsDatabaseWhenAWrongConnectionFileIsChosen)
{
    Answers answers;
    AddAgency();
    Start();
    answers.said.clear();
    // The answer to the question which file to use. It exists and can be read, but has no section
    // General.
    answers.text = DataFolder() + "/notes.txt";
    ReplaceFile(answers.text, QByteArray("Call Asha\n"));
    ChooseEntry(Qt::Key_F, {"Connection File..."});
    LetPass(50);    // a login would have begun by now
    EXPECT_EQ(answers.said, QStringList("Connection File " + answers.text + " has no section General"));
    EXPECT_EQ(Page(), "frmMainChild");
    // The refused file is not stored either, so the next start opens the same database as before.
    EXPECT_EQ(GetConnectionFileName(), "");
}

TEST_F(MainWindow, UsersOfTheBuiltInDatabase)
{
    Answers answers;
    AddAgency();
    Start();
    ChooseEntry(Qt::Key_G, {"Masters", "Users"});
    InNextWindow([] {
        // The name, the password and the password once more.
        for (const char* text : {"suresh", "monsoon", "monsoon"}) EnterText(text);
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    // The name is stored with a capital, yet the login below accepts it as typed, in small
    // letters.
    EXPECT_EQ(Value("select UserName from DatabaseUser"), "Suresh");
    // The start before opened the home page at once. Now that there is a user, it stops at the
    // login and says nothing.
    Start();
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_EQ(Focused(), "edtUser");
    EnterText("suresh");
    EnterText("summer");
    EXPECT_EQ(answers.said, QStringList("Login failed for user suresh"));
    EXPECT_EQ(Page(), "");
    EnterText("suresh");
    EnterText("monsoon");
    EXPECT_EQ(Page(), "frmMainChild");

    // Without users the start needs no login and comes straight to the check of the version.
    Db().Run("delete from DatabaseUser");
    Db().Run("update Setting set Version = 2.121");
    answers.said.clear();
    Start();
    EXPECT_EQ(answers.said, QStringList(QString("Your Database is from Ver 2.121 whereas EXE file is from Ver %1. Please start the program "
                                                "Trivenska Upgrade, which brings it to this version")
                                            .arg(Database::Version)));
    EXPECT_EQ(Page(), "");
}

TEST_F(MainWindow, ANewOfficeServer)
{
    if (Engines().size() < 2) GTEST_SKIP() << "no server";
    struct : Answers {
        // The base class is called first, so that it notes the question even if the answer is no.
        // With yes set, a new database is agreed to and a new agency declined.
        bool Yes(const QString& question) override { return Answers::Yes(question) && !question.contains("Agency"); }
    } answers;
    // The process number keeps test runs on the same server from using one another's database.
    const QString file = DataFolder() + "/office.ini", name = "office_" + QString::number(QCoreApplication::applicationPid());
    ReplaceFile(file, ("[General]\nServerName=" + qEnvironmentVariable("PGHOST") + "\nDatabaseName=" + name + '\n').toUtf8());
    WriteRegValue("ConnectionFile1", file);
    const QString makes = "The server has no database " + name + ". Do you want to make a new, empty one?",
                  registers = "There is no Agency Registered in the software.\nWould you like to register a new Agency?";
    // Declined, so no database is made and none is open. The next start therefore asks the same
    // again.
    answers.yes = false;
    Start();
    EXPECT_FALSE(IsDatabaseOpen());
    EXPECT_EQ(answers.said, QStringList(makes));

    // A new desk can go on without an agency, to restore a backup or to choose its connection file.
    answers.yes = true;
    Start();
    EXPECT_TRUE(Db().IsServer());
    // Empty means without clients: the insurance plans are already in it.
    EXPECT_GT(Db().Int("select count(*) from InsurancePlan"), 0);
    // The list was not cleared, so the first question is the one declined before.
    EXPECT_EQ(answers.said, QStringList({makes, makes, registers}));
    EXPECT_EQ(Page(), "frmMainChild");
    // Starting on the built-in database leaves the one on the server, which cannot be dropped
    // while it is in use.
    WriteRegValue("ConnectionFile1", "");
    Start();
    EXPECT_EQ(Page(), "frmMainChild");
    DropOnServer(name);
}

TEST_F(MainWindow, SpeaksTheLanguageChosen)
{
    AddAgency();
    Start();
    const auto choose = [this](const QString& language) {
        // Leaves the home page first, so that finding it below shows that the change of language
        // leads there.
        TSignalClient().Send(Signal::ShowRegister, "Policy");
        TSignalClient().Send(Signal::SystemMenuClick, language);
        QApplication::processEvents();
        EXPECT_EQ(Page(), "frmMainChild");
        // Counted from 0, these are the third menu and the fifth tab, which gives &Go|Maturity in
        // English.
        return window.findChild<QMenuBar*>()->actions()[2]->text() + '|' + window.findChild<QTabBar*>()->tabText(4);
    };
    const QString marathi = choose("मराठी");
    // Tr is called after the switch, so it gives the Marathi words.
    EXPECT_EQ(marathi, Tr("&Go") + '|' + Tr("Maturity"));
    EXPECT_EQ(ReadRegValue("ScreenLanguage", ""), "MAR");
    KeepPicture(window, "marathi");
    // Longer words must not have widened the window.
    EXPECT_EQ(window.width(), 1280);
    EXPECT_EQ(choose("English"), "&Go|Maturity");
    // Needed because a missing translation would satisfy the first comparison with the English
    // words on both sides.
    EXPECT_NE(marathi, "&Go|Maturity");
}

// At 1024 x 768 the search and the window's own buttons are within reach, whatever the page and however long its title.
TEST_F(MainWindow, EveryPageFitsASmallScreen)
{
    AddAgency();
    Start({1024, 768});
    Screens& screens = window.AllScreens();
    for (const char* language : {"ENG", "MAR"}) {
        // Holds until the end of this round, so each language goes through all the pages.
        const InLanguage speaking(language);
        QStringList pages{"HomePage", "PlanGlance", "NAV", "Reports", "User", "Import"};
        // Takes the entities that have a list of their own. Reports follow below, as they open in
        // another way, and tools are left out.
        for (const Entity* entity : screens.Entities())
            if (!entity->report && !entity->list.sql.isEmpty() && !screens.FindTool(entity->name)) pages << entity->name;
        const auto check = [&](const QString& name) {
            const TfrmBase* page = window.findChild<PageStack*>()->Active();
            QApplication::processEvents();
            // Takes the wider of two: the window may have grown to fit the page, or the page may
            // need more than the window gives it.
            EXPECT_LE(std::max(window.width(), page->minimumSizeHint().width()), 1024) << qPrintable(name) << " in " << language;
            // Back to the small size and to the home page, so that one page that is too wide does
            // not make the following ones fail.
            window.resize(1024, 768);
            screens.Show("Home");
        };
        for (const QString& name : pages) {
            screens.Show(name);
            check(name);
        }
        for (const Entity* report : screens.Entities()) {
            // A report without pages has no settings to show.
            if (!report->report || report->pages.empty()) continue;
            screens.ShowReport(report->name);
            check(report->name);
        }
    }
}
