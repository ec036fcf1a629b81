#pragma once
#include "quotations/glance/PlanTables.h"
#include <QWidget>
class Grid;
class QStackedWidget;

// A page with several views, of which a row of buttons chooses one. A view is filled only when it comes into sight.
class TablePanel : public QWidget {
public:
    struct View {
        QString caption;
        glance::PlanTable (*table)(Row plan) = nullptr;
        QWidget* own = nullptr;    // Shows in place of a table.
    };
    explicit TablePanel(const std::vector<View>& views, QWidget* parent = nullptr);
    ~TablePanel() override;

    void Show(const std::function<Row()>& planInSight);
    const Grid* ShownGrid() const;    // Null while a view of its own is in sight.
    QString ShownCaption() const;

private:
    void Fill();

    std::vector<View> views;
    std::function<Row()> plan;
    int chosen = 0;
    QStackedWidget* stack;
    std::unique_ptr<RecordSet> set;
    Grid* grid = nullptr;
};
