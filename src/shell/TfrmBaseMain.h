#pragma once
#include "platform/forms/ScreenWindows.h"
#include "platform/system/Signals.h"
#include <QWidget>
class Database;
class LoginPanel;
class PageStack;
class QTimer;
class StatusBar;
class TopBar;

// What the windows of the main program and of the companion share: the top bar, the status bar, the pages between them, and the login. It
// owns the database connection and the registry of screens, but knows no subsystem: the program tells it which screens there are.
class TfrmBaseMain : public QWidget {
    Q_OBJECT
public:
    // Fills the registry. The tool "HomePage" among the screens is shown after the login.
    using AddScreensTo = std::function<void(ScreenWindows&)>;
    ~TfrmBaseMain() override;

    // Tries to log in without a name. If the database wants a name and a password, the login panel shows.
    void Start();
    // Closes the open database and logs in. The window appears as soon as the login has succeeded or failed.
    void Login(const QString& user, const QString& password);
    void ComeForward();
    void ComeForwardForOther();    // asked by a program that the user is at
    // The desktop logs out: the work ends while there is somebody to answer. False: the user stays.
    bool EndSession();
    ScreenWindows& AllScreens() { return screens; }

protected:
    // `menus` is the resource that lists the entries of the menus. A subclass adds its own tools and then calls Build.
    TfrmBaseMain(const QString& title, const QString& menus);
    void Build(const AddScreensTo& addScreens);

    virtual void BuildBars();
    virtual void FollowPage() {}    // Another page is in sight.
    virtual std::unique_ptr<Database> Connect(const QString& user, const QString& password);
    virtual void LoggedIn() = 0;    // The home page is in sight.
    virtual bool MayExit() { return true; }
    // Before the program ends: closes the pages, which may save something, and then does the last work on the database. False: the user stays.
    bool EndWork();
    // Stands in the status bar in place of the page's own hint, until another text comes; an empty one ends it.
    void ShowNotice(const QString& text);
    void closeEvent(QCloseEvent* event) override;

    ScreenWindows screens;
    TSignalClient bus;
    std::unique_ptr<Database> db;
    TopBar* bar = nullptr;
    PageStack* pages = nullptr;

private:
    void AddCommands();
    void Subscribe();
    void CompleteLogin();
    void CheckAgencyExists();
    void ChooseConnectionFile();
    void Logout();
    void ExitProgram();
    void Appear();
    void ShowHint();

    QString notice;
    LoginPanel* loginPanel = nullptr;
    StatusBar* status = nullptr;
    QTimer* news = nullptr;       // What was just done is told for so long.
    int previews = 0;             // Counts the previews, so that each gets a page of its own.
    bool isLoggingOut = false;    // The desktop ends the session, and the work has ended.
};
