#include "shell/TfrmMain.h"
#include "core/StartUp.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/preview/Preview.h"
#include "platform/system/Running.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "shell/NewVersion.h"
#include "shell/PageStack.h"
#include "shell/SidePanel.h"
#include "shell/TfrmFavoriteScreen.h"
#include "shell/TfrmLicenseAgreement.h"
#include "shell/TopBar.h"
#include <QProcess>
#include <QStandardPaths>
#include <QTimer>

namespace {
constexpr int WideEnough = 1500;    // for the favourites to stand beside the page

// Opens the calculator that the desktop brings along.
void StartCalculator()
{
    for (const char* name : {"gnome-calculator", "kcalc", "mate-calc", "galculator", "qalculate-gtk", "xcalc"})
        if (const QString program = QStandardPaths::findExecutable(name); !program.isEmpty() && QProcess::startDetached(program, {})) return;
    throw DatabaseError{"There is no calculator on this computer. Please install one"};
}
}

TfrmMain::TfrmMain(const AddScreensTo& addScreens) : TfrmBaseMain("Trivenska", "menus.tsv")
{
    const std::vector<Screens::Tool> commands = {
        {"FavoriteScreen",
         [this](auto&) {
             if (TfrmBase* page = pages->Active(); page && TfrmFavoriteScreen(screens, *page, this).exec()) FollowPage();
         }},
        {"CheckNewVersion",
         [this](auto&) {
             if (CheckNewVersion(false, [this] { return EndWork(); })) QCoreApplication::exit();
         }},
        {"Calculator", [](auto&) { StartCalculator(); }},
        {"TrivenskaPlus", [](auto&) { ActivateOrLaunch(companionProgram); }},
    };
    for (const Screens::Tool& command : commands) screens.Add(command);
    // The language changes once the key or click is over, since the page that got it is replaced.
    for (const QString code : {"ENG", "MAR", "GUJ", "HIN"})
        screens.Add({"Language" + code, [this, code](auto&) { QTimer::singleShot(0, this, [this, code] { Try([&] { ChangeLanguage(code); }); }); }});
    Build(addScreens);
}

void TfrmMain::BuildBars()
{
    delete side;
    side = new SidePanel(screens, this);
    static_cast<QGridLayout*>(layout())->addWidget(side, 1, 0);
    TfrmBaseMain::BuildBars();
}

void TfrmMain::ChangeLanguage(const QString& language)
{
    if (!pages->CloseAll()) return;
    for (const char* name : {"ScreenLanguage", "Language"}) WriteRegValue(name, language);    // The second is that of presentations.
    SetLanguage(language);
    pages->Clear();
    BuildBars();
    screens.Show("HomePage");
}

void TfrmMain::LoggedIn()
{
    // The program may stay open over weeks. The first work of a new day is done before the message comes, since timers wait for it.
    day = Today();
    db->OnSave(this, [this](const Changes&) {
        if (std::exchange(day, Today()) == Today()) return;
        QTimer::singleShot(1, this, [this] {
            if (db) WarnOfLicences();
        });
    });
    StartUpdateAgent();
    if (CheckNewVersion(true, [this] { return EndWork(); })) return QCoreApplication::exit();
    if (!TfrmLicenseAgreement::IsDue() || findChild<TfrmLicenseAgreement*>()) return;    // It may still be open from the login before.
    auto* history = new TfrmLicenseAgreement(this);
    history->setAttribute(Qt::WA_DeleteOnClose);
    history->show();
}

// After a backup that has failed the user may choose to stay.
bool TfrmMain::MayExit()
{
    return !screens.FindTool("ExitBackups") || Try([this] { screens.Show("ExitBackups"); });
}

// The favourites are those of the page in sight.
void TfrmMain::FollowPage()
{
    const TfrmBase* page = pages->Active();
    const bool shown = page && page->hasFavorites;
    const QStringList names = shown ? page->Favorites() : QStringList();
    const bool wide = width() >= WideEnough && !names.isEmpty();    // An empty panel would take room from the list.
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
