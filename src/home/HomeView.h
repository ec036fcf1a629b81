#pragma once
#include "home/HomeList.h"
#include "platform/forms/grid/Find.h"
#include <QDateTime>
#include <QWidget>
class ChartView;
class Grid;
class QBoxLayout;
class QLabel;
class QLayout;
class QLineEdit;
class QMenu;
class QPushButton;

// One list of the home page: its title and choices, the rows or a chart, and what can be done with a row.
class HomeView : public QWidget {
    Q_OBJECT
public:
    HomeView(Database& db, Screens& screens, const HomeList& list, QWidget* parent = nullptr);
    ~HomeView() override;

    bool Read();    // False if it failed, which the user has been told. The old rows stay.
    // The same while nobody asks for it. It throws what Read tells.
    void ReadQuietly();
    bool IsRunning() const { return isRunning; }    // An action goes on, perhaps in a window of its own.
    bool HasItsChoices() const;                     // They are still those that it offers: an agency may have come since.
    // Somebody has typed or clicked here since the list was read: he may be on the phone about the row that he has chosen.
    bool IsInUse() const;
    void FormPrint();
    void FormSearch(bool again);
    void ExportTo();

signals:
    void Begins();    // an action: the list must be as it is stored
    void Done();      // an action, which may have saved something

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void AddChoice(const HomeChoice& choice, QLayout& beside, QLayout& below);
    void Choose(const HomeChoice& choice, const QVariant& value);
    void Follow();
    void ShowRows();
    void Fill();    // Throws what Read tells the user.
    void ShowTable(std::optional<HomeTable> next);
    Grid& ShownGrid() const { return tableGrid ? *tableGrid : *grid; }
    void AddActions(QBoxLayout& all);
    void Run(const HomeAction& action, const QVariant& offer = {});
    bool CanRun(const HomeAction& action) const;
    void FillOffers(QMenu& menu, const HomeAction& action);
    void Search();
    QString Restrictions() const;

    bool isRunning = false;
    Database& db;
    Screens& screens;
    const HomeList& list;
    const std::vector<HomeAction> actions;
    HomeChosen chosen;
    std::vector<std::pair<const HomeChoice*, QWidget*>> controls;
    std::vector<std::pair<const HomeChoice*, Codes>> offered;
    std::unique_ptr<RecordSet> set;
    Grid* grid;
    Find find;
    ChartView* chart;
    QLabel* title;
    std::optional<HomeTable> table;
    std::unique_ptr<Grid> tableGrid;    // It takes the place of the grid while there is a table.
    QLabel* footer;
    QLineEdit* search;
    QPushButton* filters;
    QDateTime touched;    // when somebody last typed or clicked here; null since the list was read
};
