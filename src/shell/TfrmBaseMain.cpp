/*
 * Runs the main window: it holds the database connection, the stack of pages, the bars and the
 * commands, and ties them together. The constructor only registers callbacks, commands and signal
 * handlers; Build makes the widgets that these use and so must run before any of them is called.
 * Start and the login panel both lead to Login, which drops the old session, connects and opens
 * the home page, or goes back to the panel on failure. Menus and signals mostly end in screens,
 * which calls back to show pages. Leaving goes through EndWork, which lets pages with unsaved
 * changes object.
 */
#include "shell/TfrmBaseMain.h"
#include "platform/forms/dialogs/HoldsUnsaved.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/PageSetup.h"
#include "platform/forms/preview/Preview.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include "session/Login.h"
#include "session/LoginPanel.h"
#include "session/Users.h"
#include "shell/PageStack.h"
#include "shell/StatusBar.h"
#include "shell/TfrmAboutScreen.h"
#include "shell/TopBar.h"
#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QScreen>
#include <QSessionManager>
#include <QTimer>

namespace {
// What Cut, Copy and Paste do is up to the box with the cursor.
void TellFocused(const char* slot)
{
    // The slot is looked up first, so a widget that has no such slot is passed over.
    if (QWidget* focused = QApplication::focusWidget(); focused && focused->metaObject()->indexOfSlot(QByteArray(slot) + "()") >= 0)
        QMetaObject::invokeMethod(focused, slot);
}
}

TfrmBaseMain::TfrmBaseMain(const QString& title, const QString& menus) : screens(menus)
{
    setWindowTitle(title);
    setObjectName("frmMain");
    screens.activePage = [this] { return pages->Active(); };
    screens.showPage = [this](const QString& name, const ScreenWindows::MakePage& make) {
        const BusyCursor busy;
        pages->Show(name, make);
    };
    screens.showReport = [this](const Entity& report, const QVariant& record) {
        const BusyCursor busy;
        // The counter gives each preview a name of its own, such as frmBasePreview3 and then
        // frmBasePreview4. Under one shared name, PageStack would bring the old report to the
        // front instead of making the new one.
        pages->Show("frmBasePreview" + QString::number(++previews), [&] { return new Preview(*db, report, screens, record); });
    };
    screens.closePages = [this] { return pages->CloseAll(); };
    AddCommands();
    Subscribe();
    // When the windows are closed later, their manager has gone, and nobody could answer a question.
    const auto endSession = [this](QSessionManager& desktop) {
        // If the desktop allows no questions, nothing is closed here, since unsaved work couldn't
        // be asked about.
        if (!desktop.allowsInteraction()) return;
        EndSession() ? desktop.release() : desktop.cancel();
    };
    // The desktop needs its answer before the signal returns, so the handler has to run directly
    // and can't be queued.
    connect(qApp, &QGuiApplication::commitDataRequest, this, endSession, Qt::DirectConnection);
}

void TfrmBaseMain::Build(const AddScreensTo& addScreens)
{
    addScreens(screens);
    pages = new PageStack;
    status = new StatusBar;
    auto* all = look::Borderless<QGridLayout>(this);
    all->addWidget(pages, 1, 1);
    all->addWidget(status, 2, 0, 1, 2);
    all->setRowStretch(1, 1);
    all->setColumnStretch(1, 1);
    BuildBars();
    connect(pages, &PageStack::Turned, this, [this] {
        isLoggingOut = false;    // Another program has stopped that, and the user goes on.
        FollowPage();
        ShowHint();
    });
    // Every new hint restarts the ten seconds; when they are over, the page's own hint returns.
    news = new QTimer(this);
    news->setSingleShot(true);
    news->setInterval(10'000);
    connect(news, &QTimer::timeout, this, &TfrmBaseMain::ShowHint);
}

// The page's own again, in place of what was told meanwhile.
void TfrmBaseMain::ShowHint()
{
    // A notice takes the place of the page's hint for as long as it isn't empty. With no page
    // open, the status bar is left as it is.
    if (const TfrmBase* page = pages->Active()) status->DisplayHint(notice.isEmpty() ? page->Hint() : notice);
}

void TfrmBaseMain::ShowNotice(const QString& text)
{
    // exchange returns the old text, so repeating the same notice doesn't wipe out a hint that was
    // shown meanwhile.
    if (std::exchange(notice, text) != text) ShowHint();
}

// Makes the top bar and the login panel anew, in the current language.
void TfrmBaseMain::BuildBars()
{
    // Both are deleted at once, so this mustn't be called from a signal that one of them is still
    // sending.
    for (QWidget* old : std::initializer_list<QWidget*>{bar, loginPanel}) delete old;
    bar = new TopBar(screens, windowTitle(), this);
    loginPanel = new LoginPanel;
    auto* all = static_cast<QGridLayout*>(layout());
    all->addWidget(bar, 0, 0, 1, 2);
    // Added to the widget but not to PageStack's own list, so Back and Home never close the panel.
    // After Clear has deleted the pages, it is what remains in sight.
    pages->addWidget(loginPanel);
    connect(loginPanel, &LoginPanel::Login, this, [this](const QString& user, const QString& password) { Try([&] { Login(user, password); }); });
    bar->EnableMainMenu(db != nullptr);
    FollowPage();
}

TfrmBaseMain::~TfrmBaseMain() { Logout(); }

// ---- commands and signals

void TfrmBaseMain::AddCommands()
{
    // Wraps an action on the page in sight as a command that does nothing while no page is open.
    const auto onPage = [this](void (*run)(TfrmBase&)) {
        return [this, run](Screens&) {
            if (TfrmBase* page = pages->Active()) run(*page);
        };
    };
    const std::vector<Screens::Tool> commands = {
        {"Home", [this](auto&) { pages->Home(); }},
        {"Back", [this](auto&) { pages->Back(); }},
        {"Print", onPage([](TfrmBase& page) { page.FormPrint(); })},
        {"Find", onPage([](TfrmBase& page) { page.FormSearch(false); })},
        {"FindNext", onPage([](TfrmBase& page) { page.FormSearch(true); })},
        {"Refresh", onPage([](TfrmBase& page) { page.Reload(); })},
        {"ExportTo", onPage([](TfrmBase& page) { page.ExportTo(); })},
        {"ExportToPDF", onPage([](TfrmBase& page) { page.ExportToPDF(); })},
        {"ImmediateSMS",
         [this](auto&) {
             // Null both without a page and on a page that is no preview; the recipients are then
             // left empty.
             const auto* preview = qobject_cast<const Preview*>(pages->Active());
             screens.Hand("Send SMS", preview ? preview->Recipients() : QVariant());
         }},
        {"PageSetup", AskForPageSetup},
        {"Cut", [](auto&) { TellFocused("cut"); }},
        {"Copy", [](auto&) { TellFocused("copy"); }},
        {"Paste", [](auto&) { TellFocused("paste"); }},
        {"ConnectionFile", [this](auto&) { ChooseConnectionFile(); }},
        {"Exit", [this](auto&) { ExitProgram(); }},
        {"About", [this](auto&) { TfrmAboutScreen(CurrentUser(*db), this).exec(); }},
    };
    for (const Screens::Tool& command : commands) screens.Add(command);
}

void TfrmBaseMain::Subscribe()
{
    const auto on = [this](const QString& name, const TSignalClient::Handler& handler) {
        // Each handler runs inside Try, so that an error is dealt with here and not passed through
        // the bus to the sender.
        bus.Subscribe(name, [handler](const Signal& signal) { Try([&] { handler(signal); }); });
    };
    on(Signal::DisplayHint, [this](const Signal& s) {
        status->DisplayHint(s.text);
        news->start();
    });
    on(Signal::ShowProgress, [this](const Signal& s) { status->ShowProgress(s.number, s.text); });
    on(Signal::Login, [this](const Signal&) { QTimer::singleShot(0, this, &TfrmBaseMain::Start); });    // The sender's window closes first.
    on(Signal::ShowRegister, [this](const Signal& s) { screens.Show(s.text); });
    // A number of 0 stands for no record and becomes an empty QVariant.
    on(Signal::ShowReport, [this](const Signal& s) { screens.ShowReport(s.text, s.number ? s.number : QVariant()); });
    on(Signal::SystemMenuClick, [this](const Signal& s) { screens.Open(s.text, s.number); });
    on(Signal::Search, [this](const Signal& s) { screens.Show(s.number == 1 ? "Find" : "FindNext"); });
    on(Signal::OpenExe, [this](const Signal& s) {
        if (s.text.startsWith("Trivenska", Qt::CaseInsensitive)) screens.Show(s.text);
    });
    on(Signal::DisplayFavoriteScreen, [this](const Signal&) { screens.Show("FavoriteScreen"); });
    // These signals carry the names of commands, so a signal and its menu entry run the same code.
    for (const QString name : {Signal::Home, Signal::Back, Signal::Print, Signal::ExportTo, Signal::ImmediateSMS})
        on(name, [this, name](const Signal&) { screens.Show(name); });
}

// ---- login

void TfrmBaseMain::Start()
{
    Try([this] {
        try {
            // Tries without a name first. By the time a refusal arrives here, Login has already
            // put up the panel, so no message is needed; other errors go on to Try.
            Login({}, {});
        } catch (const LoginRefused&) {    // it takes a name and a password
        }
    });
}

void TfrmBaseMain::Login(const QString& user, const QString& password)
{
    Logout();
    status->DisplayHint(Tr("Connecting to database..."));
    // Paints the text now: connecting keeps this thread busy, and an ordinary update would wait
    // until it is over.
    status->repaint();
    try {
        {
            // Lives only in this inner block, so the cursor is normal again before CompleteLogin
            // may ask a question.
            const BusyCursor busy;
            db = Connect(user, password);
        }
        status->DisplayHint(Tr("Connected..."));
        loginPanel->AskForUser(false);
        Appear();
        CompleteLogin();
    } catch (...) {
        // Undoes whatever part of the login was done. The window with its panel is up before the
        // error goes on, so the caller's message appears over something the user can act on.
        Logout();
        status->DisplayHint({});
        loginPanel->AskForUser(true);
        Appear();
        throw;
    }
}

std::unique_ptr<Database> TfrmBaseMain::Connect(const QString& user, const QString& password) { return OpenDatabase(user, password); }

void TfrmBaseMain::Logout()
{
    // Pages go first, because they may hold a reference to the database, as Preview does.
    pages->Clear();
    db.reset();
    bar->EnableMainMenu(false);
}

void TfrmBaseMain::CompleteLogin()
{
    // An error in this or a later step goes back to Login, which ends the session again.
    BeginSession(*db);
    db->OnSave(this, [this](const Changes&) { ShowHint(); });    // "Policy Saved" is no longer true of one that was deleted.
    bar->EnableMainMenu(true);
    bus.Send(Signal::AfterLogin);
    CheckAgencyExists();
    screens.Show("HomePage");
    LoggedIn();
}

// A new desk may go on without one: it has a connection file to choose, or a backup to restore.
void TfrmBaseMain::CheckAgencyExists()
{
    // An agency called Others doesn't count as one. Answering no is allowed, and the login goes
    // on.
    if (!db->Int("select count(*) from Agency where AgencyName <> 'Others'") &&
        ask->Yes("There is no Agency Registered in the software.\nWould you like to register a new Agency?"))
        screens.Edit("Agency");
}

void TfrmBaseMain::ChooseConnectionFile()
{
    const QString before = GetConnectionFileName();
    const QString file = ask->FileName("Please specify connection file name", before, "Ini Files (*.ini);;All Files (*)", Ask::ToRead);
    if (file.isEmpty()) return;
    // Stored before it is checked, so that PlaceOfDatabase works with the new file. keep puts the
    // old name back when that fails.
    WriteRegValue("ConnectionFile1", file);
    const auto keep = [&] { WriteRegValue("ConnectionFile1", before); };
    try {
        PlaceOfDatabase();
    } catch (const DatabaseError&) {    // Some other file was picked. The desk keeps its database.
        keep();
        throw;
    }
    // If a page with unsaved changes stays open, the session goes on with the old database, so the
    // old file name has to come back too.
    pages->CloseAll() ? Start() : keep();
}

// ---- the window

void TfrmBaseMain::Appear()
{
    // Later logins find the window visible and leave its size and place alone.
    if (isVisible()) return;
    setGeometry(screen()->availableGeometry());    // also where no window manager maximises it
    showMaximized();
    ComeForward();    // Started from the companion, the main program would open behind that.
}

// X11's window managers refuse a window whose last event is older than the click in the program in front. Setting a property, even to what it was,
// brings this one an event with the time of now.
void TfrmBaseMain::ComeForwardForOther()
{
    setWindowRole(objectName());
    QGuiApplication::sync();    // sends it off
    QTimer::singleShot(50, this, &TfrmBaseMain::ComeForward);
}

void TfrmBaseMain::ComeForward()
{
    // An open modal dialog is raised after the window and gets the focus; otherwise the window
    // would cover the one thing that takes input.
    QWidget* top = QApplication::activeModalWidget();
    setWindowState(windowState() & ~Qt::WindowMinimized);
    raise();
    if (top) top->raise();
    (top ? top : this)->activateWindow();
}

void TfrmBaseMain::closeEvent(QCloseEvent* event)
{
    // The close is accepted only when the desktop session is ending. Otherwise the window stays,
    // and after a yes ExitProgram ends the event loop.
    event->setAccepted(isLoggingOut);
    if (!isLoggingOut && ask->Yes("Do you really want to exit")) ExitProgram();
}

void TfrmBaseMain::ExitProgram()
{
    if (!EndWork()) return;
    // CloseAll leaves the home page open; this deletes it too.
    pages->Clear();
    QCoreApplication::exit();    // quit() would close the window, and that asks
}

// The pages are asked first, and MayExit only when they have all agreed and a database is open.
bool TfrmBaseMain::EndWork() { return pages->CloseAll() && (!db || MayExit()); }

bool TfrmBaseMain::EndSession()
{
    // Closes modal dialogs from the top one down, since the pages beneath can't be dealt with
    // before. The QPointer turns null if the dialog is deleted while a question is open.
    while (const QPointer<QDialog> dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
        const auto* work = dynamic_cast<const HoldsUnsaved*>(dialog.data());
        const bool isLost = work && work->HasUnsaved();
        if (isLost && !ask->MayLose("Changes were made. Do you really want to close")) return false;
        // Once the user has agreed to lose the changes, done() is used because it sends no close
        // event and so can't cause a second question. Other dialogs are closed the normal way and
        // may refuse.
        if (dialog) isLost ? dialog->done(QDialog::Rejected) : void(dialog->close());
        if (dialog && dialog->isVisible()) return false;
    }
    // Set after EndWork has returned, because closing pages emits Turned, which resets the flag.
    // closeEvent then lets the window close without asking.
    return isLoggingOut = EndWork();
}
