#pragma once
#include "shell/TfrmBaseMain.h"
#include <QTimer>

namespace companion {

// The companion's main window. After the login it posts the SMS schedules, and from then on it looks for due appointments every minute.
class TfrmMain : public TfrmBaseMain {
    Q_OBJECT
public:
    explicit TfrmMain(const AddScreensTo& addScreens);

protected:
    std::unique_ptr<Database> Connect(const QString& user, const QString& password) override;
    void LoggedIn() override;

private:
    void PollReminders();
    void AwaitNextMinute();
    void FollowOtherPrograms();

    QTimer minute;
    bool outdated = false;    // something was saved since the list in sight was read
};

}
