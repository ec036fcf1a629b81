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

// The main window: the top bar, the favourites, the status bar and the pages between them. It owns the database connection and the registry
// of screens, but knows no subsystem: the program tells it which screens there are.
class TfrmMain : public QWidget {
    Q_OBJECT
public:
    // `addScreens` fills the registry. The tool "HomePage" among them is shown after the login.
    explicit TfrmMain(const std::function<void(ScreenWindows&)>& addScreens);
    ~TfrmMain() override;

    // Tries to log in without a name. If the database wants a name and a password, the login panel shows.
    void Start();
    // Closes the open database and logs in. The window appears as soon as the login has succeeded or failed.
    void Login(const QString& user, const QString& password);
    ScreenWindows& AllScreens() { return screens; }

signals:
    void Appeared();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void BuildBars();
    void ChangeLanguage(const QString& language);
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
    LoginPanel* loginPanel = nullptr;
    StatusBar* status;
    int previews = 0;    // Counts the previews, so that each gets a page of its own.
};
