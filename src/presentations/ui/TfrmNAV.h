#pragma once
#include "platform/data/Dates.h"
#include "platform/entity/Screens.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/grid/Find.h"
class NAVGraph;
class QCalendarWidget;
class QLabel;
class QPushButton;
class QTabWidget;

// The NAV register: the fund values of the month or of the day chosen in the calendar, and their graph.
class TfrmNAV : public TfrmBase {
    Q_OBJECT
public:
    TfrmNAV(Database& db, Screens& screens, QWidget* parent = nullptr);
    ~TfrmNAV() override;

    void Reload() override;
    void FormPrint() override;
    void FormSearch(bool again) override { again ? find.Next() : find.First(); }
    void ExportTo() override;

private:
    QLayout* MakeHead();
    void List(const Period& wanted);
    void Add();
    void Modify();
    void Delete();

    Database& db;
    Screens& screens;
    RecordSet set;
    Period days;
    Grid* grid;
    Find find;
    NAVGraph* graph;
    QCalendarWidget* calendar;
    QTabWidget* tabs;
    QLabel* title;
};
