#include "shell/TfrmMain.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/Preview.h"
#include "platform/forms/preview/Printing.h"
#include "platform/system/Programs.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include "session/Login.h"
#include "session/LoginPanel.h"
#include "session/Users.h"
#include "shell/NewVersion.h"
#include "shell/PageStack.h"
#include "shell/SidePanel.h"
#include "shell/StatusBar.h"
#include "shell/TfrmAboutScreen.h"
#include "shell/TfrmFavoriteScreen.h"
#include "shell/TfrmLicenseAgreement.h"
#include "shell/TopBar.h"
#include <QApplication>
#include <QCloseEvent>
#include <QFileDialog>
#include <QProcess>
#include <QScreen>
#include <QStandardPaths>
#include <QTimer>

namespace {
constexpr int WideEnough = 1500;    // for the favourites to stand beside the page

// The desktop's own.
void StartCalculator()
{
    for (const char* name : {"gnome-calculator", "kcalc", "mate-calc", "galculator", "qalculate-gtk", "xcalc"})
        if (const QString program = QStandardPaths::findExecutable(name); !program.isEmpty() && QProcess::startDetached(program, {})) return;
    throw DatabaseError{"There is no calculator on this computer"};
}

void StartCompanion()
{
    const QFileInfo program(QCoreApplication::applicationDirPath() + "/TrivenskaPlus");
    if (!program.exists()) return ask->Say(program.filePath() + " does not exists.", Ask::Error);
    StartProgramFile(program.fileName(), program.path());
}

// What Cut, Copy and Paste do is up to the box with the cursor.
void TellFocused(const char* slot)
{
    if (QWidget* focused = QApplication::focusWidget(); focused && focused->metaObject()->indexOfSlot(QByteArray(slot) + "()") >= 0)
        QMetaObject::invokeMethod(focused, slot);
}
}

TfrmMain::TfrmMain(const std::function<void(ScreenWindows&)>& addScreens)
{
    setWindowTitle("Trivenska");
    setObjectName("frmMain");
    screens.activePage = [this] { return pages->Active(); };
    screens.showPage = [this](const QString& name, const ScreenWindows::MakePage& make) {
        const BusyCursor busy;
        pages->Show(name, make);
    };
    screens.showReport = [this](const Entity& report, const QVariant& record) {
        const BusyCursor busy;
        pages->Show("frmBasePreview" + QString::number(++previews), [&] { return new Preview(*db, report, screens, record); });
    };
    AddCommands();
    addScreens(screens);
    Subscribe();

    pages = new PageStack;
    status = new StatusBar;
    auto* all = new QGridLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(pages, 1, 1);
    all->addWidget(status, 2, 0, 1, 2);
    all->setRowStretch(1, 1);
    all->setColumnStretch(1, 1);
    BuildBars();
    connect(pages, &PageStack::Turned, this, [this] {
        FollowPage();
        if (const TfrmBase* page = pages->Active()) status->DisplayHint(page->Hint());
    });
}

// Makes the top bar, the favourites and the login panel anew, in the current language.
void TfrmMain::BuildBars()
{
    for (QWidget* old : std::initializer_list<QWidget*>{bar, side, loginPanel}) delete old;
    bar = new TopBar(screens, this);
    side = new SidePanel(screens, this);
    loginPanel = new LoginPanel;
    auto* all = static_cast<QGridLayout*>(layout());
    all->addWidget(bar, 0, 0, 1, 2);
    all->addWidget(side, 1, 0);
    pages->addWidget(loginPanel);
    connect(loginPanel, &LoginPanel::Login, this, [this](const QString& user, const QString& password) { Try([&] { Login(user, password); }); });
    bar->EnableMainMenu(db != nullptr);
    FollowPage();
}

void TfrmMain::ChangeLanguage(const QString& language)
{
    WriteRegValue("Language", language);
    SetLanguage(language);
    pages->Clear();
    BuildBars();
    screens.Show("HomePage");
}

TfrmMain::~TfrmMain() { Logout(); }

// ---- commands and signals

void TfrmMain::AddCommands()
{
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
             const auto* preview = qobject_cast<const Preview*>(pages->Active());
             screens.Hand("Send SMS", preview ? preview->Recipients() : QVariant());
         }},
        {"PageSetup", [this](auto&) { AskForPageSetup(this); }},
        {"Cut", [](auto&) { TellFocused("cut"); }},
        {"Copy", [](auto&) { TellFocused("copy"); }},
        {"Paste", [](auto&) { TellFocused("paste"); }},
        {"ConnectionFile", [this](auto&) { ChooseConnectionFile(); }},
        {"Exit", [this](auto&) { ExitProgram(); }},
        {"FavoriteScreen",
         [this](auto&) {
             if (TfrmBase* page = pages->Active(); page && TfrmFavoriteScreen(screens, *page, this).exec()) FollowPage();
         }},
        {"About", [this](auto&) { TfrmAboutScreen(CurrentUser(*db), this).exec(); }},
        {"CheckNewVersion",
         [this](auto&) {
             if (CheckNewVersion(false)) QCoreApplication::quit();
         }},
        {"Calculator", [](auto&) { StartCalculator(); }},
        {"TrivenskaPlus", [](auto&) { StartCompanion(); }},
    };
    for (const Screens::Tool& command : commands) screens.Add(command);
    // Not before the key or click is over: the page that got it is about to go.
    for (const QString code : {"ENG", "MAR", "GUJ", "HIN"})
        screens.Add({"Language" + code, [this, code](auto&) { QTimer::singleShot(0, this, [this, code] { Try([&] { ChangeLanguage(code); }); }); }});
}

void TfrmMain::Subscribe()
{
    const auto on = [this](const QString& name, const TSignalClient::Handler& handler) {
        bus.Subscribe(name, [handler](const Signal& signal) { Try([&] { handler(signal); }); });
    };
    on(Signal::DisplayHint, [this](const Signal& s) { status->DisplayHint(s.text); });
    on(Signal::ShowProgress, [this](const Signal& s) { status->ShowProgress(s.number, s.text); });
    on(Signal::Login, [this](const Signal&) { QTimer::singleShot(0, this, &TfrmMain::Start); });    // The sender's window closes first.
    on(Signal::ShowRegister, [this](const Signal& s) { screens.Show(s.text); });
    on(Signal::ShowReport, [this](const Signal& s) { screens.ShowReport(s.text, s.number ? s.number : QVariant()); });
    on(Signal::SystemMenuClick, [this](const Signal& s) { screens.Open(s.text, s.number ? s.number : QVariant()); });
    on(Signal::Search, [this](const Signal& s) { screens.Show(s.number == 1 ? "Find" : "FindNext"); });
    on(Signal::OpenExe, [this](const Signal& s) {
        if (s.text.compare("TrivenskaPlus", Qt::CaseInsensitive) == 0) screens.Show("TrivenskaPlus");
    });
    on(Signal::DisplayFavoriteScreen, [this](const Signal&) { screens.Show("FavoriteScreen"); });
    for (const QString name : {Signal::Home, Signal::Back, Signal::Print, Signal::ExportTo, Signal::ImmediateSMS})
        on(name, [this, name](const Signal&) { screens.Show(name); });
}

// ---- login

void TfrmMain::Start()
{
    Try([this] {
        try {
            Login({}, {});
        } catch (const LoginRefused&) {    // it takes a name and a password
        }
    });
}

void TfrmMain::Login(const QString& user, const QString& password)
{
    Logout();
    status->DisplayHint(Tr("Connecting to database..."));
    status->repaint();
    try {
        {
            const BusyCursor busy;
            db = OpenDatabase(user, password);
        }
        status->DisplayHint(Tr("Connected..."));
        loginPanel->AskForUser(false);
        Appear();
        CompleteLogin();
    } catch (...) {
        Logout();
        status->DisplayHint({});
        loginPanel->AskForUser(true);
        Appear();
        throw;
    }
}

void TfrmMain::Logout()
{
    pages->Clear();
    db.reset();
    bar->EnableMainMenu(false);
}

void TfrmMain::CompleteLogin()
{
    BeginSession(*db);
    bar->EnableMainMenu(true);
    bus.Send(Signal::AfterLogin);
    if (!CheckAgencyExists()) return ExitProgram();
    screens.Show("HomePage");
    StartUpdateAgent();
    if (CheckNewVersion(true)) return QCoreApplication::quit();
    if (!TfrmLicenseAgreement::IsDue()) return;
    auto* history = new TfrmLicenseAgreement(this);
    history->setAttribute(Qt::WA_DeleteOnClose);
    history->show();
}

bool TfrmMain::CheckAgencyExists()
{
    return db->Int("select count(*) from Agency") ||
           (ask->Yes("There is no Agency Registered in the software.\nWould you like to register a new Agency?") && screens.Edit("Agency"));
}

void TfrmMain::ChooseConnectionFile()
{
    const QString file =
        QFileDialog::getOpenFileName(this, Tr("Please specify connection file name"), GetConnectionFileName(), "Ini Files (*.ini);;All Files (*)");
    if (file.isEmpty()) return;
    WriteRegValue("ConnectionFile1", file);
    Start();
}

// ---- the window

void TfrmMain::Appear()
{
    if (isVisible()) return;
    setGeometry(screen()->availableGeometry());    // also where no window manager maximises it
    showMaximized();
    emit Appeared();
}

// The favourites are those of the page in sight.
void TfrmMain::FollowPage()
{
    const TfrmBase* page = pages->Active();
    const bool shown = page && page->hasFavorites, wide = width() >= WideEnough;
    const QStringList names = shown ? page->Favorites() : QStringList();
    side->setVisible(shown && wide);
    side->Show(names);
    bar->ShowFavorites(shown && !wide, names);
    bar->EnableEntry("ExportToPDF", qobject_cast<const Preview*>(page));
}

void TfrmMain::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    if ((event->size().width() >= WideEnough) != (event->oldSize().width() >= WideEnough)) FollowPage();
}

void TfrmMain::closeEvent(QCloseEvent* event)
{
    event->ignore();
    if (ask->Yes("Do you really want to exit")) ExitProgram();
}

void TfrmMain::ExitProgram()
{
    // After a backup that has failed the user may choose to stay.
    if (db && screens.FindTool("ExitBackups") && !Try([this] { screens.Show("ExitBackups"); })) return;
    pages->Clear();
    QCoreApplication::quit();
}
