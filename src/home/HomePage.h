#pragma once
#include "home/HomeList.h"
#include "platform/forms/TfrmBase.h"
class Database;
class HomeView;
class QTabBar;
class QTimer;

// What the agent sees first: what falls due, whom to wish or to meet, and how business goes. One list at a time.
class HomePage : public TfrmBase {
    Q_OBJECT
public:
    HomePage(Database& db, Screens& screens, std::vector<HomeList> lists = HomeLists(), QWidget* parent = nullptr);

    void FormPrint() override;
    void FormSearch(bool again) override;
    void ExportTo() override;
    void Reload() override;

protected:
    bool event(QEvent* event) override;

private:
    void ShowList(int tab);
    void ReadRows();
    void LookQuietly();

    Database& db;
    Screens& screens;
    const std::vector<HomeList> lists;
    QTabBar* tabs;
    HomeView* view = nullptr;
    QTimer* halfMinute;
    bool outdated = false;    // something that the list shows was saved
};
