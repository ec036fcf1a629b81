#pragma once
#include "platform/forms/TfrmBase.h"
class Database;
class QListWidget;
class QTabBar;
class Screens;

// The report browser: the catalogue of reports, one group at a time.
class TfrmReport : public TfrmBase {
    Q_OBJECT
public:
    TfrmReport(Database& db, Screens& screens, QWidget* parent = nullptr);

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ShowGroup(int group);
    void ShowReport();
    bool Takes(QEvent* event);

    Database& db;
    Screens& screens;
    QTabBar* groups;
    QListWidget* reports;
};
