#pragma once
#include "platform/forms/ScreenWindows.h"
#include "platform/system/Signals.h"
#include <QWidget>
class Database;
class LoginPanel;
class PageStack;
class SidePanel;
class StatusBar;
class TfrmBase;
class TopBar;

// The main window: one bar, the favourites, and pages that fill it. Here names become pages, dialogs and tools, whoever asks for them:
// menus, favourites, popups or signals.
class TfrmMain : public QWidget {
    Q_OBJECT
public:
    TfrmMain();
    ~TfrmMain() override;

    // The first login, without a question. A desk that needs a name and a password shows the door.
    void Start();
    // Closes what was open. The window comes into sight when the database is open or was refused.
    void Login(const QString& user, const QString& password);
    const Screens& AllScreens() const { return screens; }

signals:
    void Appeared();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void Furnish();
    void Speak(const QString& language);
    void ShowHomePage();
    void AddCommands();
    void Subscribe();
    void CompleteLogin();
    bool CheckAgencyExists();
    void ChooseConnectionFile();
    void Logout();
    void ExitProgram();
    void Appear();
    void FollowPage();

    ScreenWindows screens;
    TSignalClient bus;
    std::unique_ptr<Database> db;
    TopBar* bar = nullptr;
    SidePanel* side = nullptr;
    PageStack* pages;
    LoginPanel* door = nullptr;
    StatusBar* status;
    int previews = 0;    // each run has its own
};
