#pragma once
#include "shell/TfrmBaseMain.h"
#include <QDate>
#include <QTimer>

namespace companion {

// The companion's main window. After the login and on each new day it posts the SMS schedules, and every minute it looks for due appointments and
// for messages that other desks have queued.
class TfrmMain : public TfrmBaseMain {
    Q_OBJECT
public:
    explicit TfrmMain(const AddScreensTo& addScreens);

protected:
    std::unique_ptr<Database> Connect(const QString& user, const QString& password) override;
    void LoggedIn() override;
    bool MayExit() override;

private:
    void BeginDay();
    int LastQueued() const;
    void SendForOthers();
    void PollReminders();
    void AwaitNextMinute();
    QString Unasked(const std::function<void()>& work);
    void FollowOtherPrograms();

    QTimer minute;
    QDate day;             // for which the schedules were posted
    QDate unaskedDay;      // for which those without confirmation were, while a dialog was open
    int lastQueued = 0;    // the newest message of the queue at the last look
    bool isReminding = false;
    bool hasAnotherBook = false;    // Another desk has restored a backup, so this program logs in anew.
    bool outdated = false;          // something was saved since the list in sight was read
};

}
