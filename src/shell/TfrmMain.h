#pragma once
#include "shell/TfrmBaseMain.h"
#include <QDate>
class SidePanel;

// The window of the main program. It adds the favourites, the choice of language, the check for a new version and the backup at the end.
class TfrmMain : public TfrmBaseMain {
    Q_OBJECT
public:
    explicit TfrmMain(const AddScreensTo& addScreens);

protected:
    void BuildBars() override;
    void FollowPage() override;
    void LoggedIn() override;
    bool MayExit() override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void ChangeLanguage(const QString& language);

    SidePanel* side = nullptr;
    QDate day;    // on which the user was last warned of licences
};
