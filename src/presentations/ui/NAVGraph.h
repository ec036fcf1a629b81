#pragma once
#include "presentations/funds/FundValues.h"
#include <QWidget>
class ChartView;
class QCheckBox;
class QListWidget;

// The graph page of the NAV register: a line for each chosen fund, and a list whose ticks show and hide the lines.
class NAVGraph : public QWidget {
    Q_OBJECT
public:
    NAVGraph(Database& db, Screens& screens, QWidget* parent = nullptr);

    // The days that the settings propose. A graph that has lines is drawn anew over them.
    void SetMonth(const Period& days);
    void Reread();    // Its prices may have changed.
    void Choose();    // Opens the settings and draws what was chosen.
    bool IsDrawn() const { return !chart.groups.empty(); }
    Chart ForPaper() const;

private:
    void Draw(const funds::GraphChoice& wanted, bool anew);
    void FollowTicks();

    Database& db;
    Screens& screens;
    Period month;
    funds::GraphChoice choice;
    Chart chart;
    ChartView* view;
    QListWidget* series;
    QCheckBox* all;
};
