/*
 * Shows one view at a time below a row of buttons: a widget that the view brings along, or a grid
 * built from its table function. Show keeps a function that yields the current row, and Fill calls
 * it whenever a table is wanted, so a switch of view reads the row afresh. Grid and record set are
 * replaced as a pair, the grid going first.
 */
#include "quotations/ui/TablePanel.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QStackedWidget>

TablePanel::TablePanel(const std::vector<View>& all, QWidget* parent) : QWidget(parent), views(all), stack(new QStackedWidget)
{
    QStringList captions;
    for (const View& view : views) {
        captions << Tr(view.caption);
        if (view.own) stack->addWidget(view.own);
    }
    auto* choice = new Segments(captions);
    // Chosen before the signal is connected, so this cannot reach Fill while there is no plan.
    choice->Choose(0);
    connect(choice, &Segments::Changed, this, [this](int index) {
        chosen = index;
        Try([this] { Fill(); });
    });
    auto* above = new QHBoxLayout;
    above->setContentsMargins(look::margin, 12, look::margin, 4);
    above->addWidget(choice);
    above->addStretch();
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(above);
    column->addWidget(stack, 1);
}

// The grid goes before the rows that it shows.
TablePanel::~TablePanel() { delete grid; }

void TablePanel::Show(const std::function<Row()>& planInSight)
{
    plan = planInSight;
    Fill();
}

const Grid* TablePanel::ShownGrid() const { return stack->currentWidget() == grid ? grid : nullptr; }
QString TablePanel::ShownCaption() const { return Tr(views[size_t(chosen)].caption); }

void TablePanel::Fill()
{
    const View& view = views[size_t(chosen)];
    // A view of its own needs no row, so it can appear even before the first Show.
    if (view.own) return stack->setCurrentWidget(view.own);
    if (!plan) return;
    const glance::PlanTable table = view.table(plan());
    // The new table is already computed here, so if that throws, the old grid stays. The exchange
    // leaves grid null, not dangling, if a later step throws.
    delete std::exchange(grid, nullptr);
    set = std::make_unique<RecordSet>(Db(), QString());
    QStringList names;
    for (const Field& column : table.columns) {
        set->AddColumn(column.column, glance::TypeOf(column));
        names << column.column;
    }
    set->Append(names, table.rows);
    Fields columns = table.columns;
    for (Field& column : columns)    // A few columns of figures would huddle at the left.
        if (columns.size() < 8 && glance::TypeOf(column) != Type::Text) column.dots = 110;
    grid = new Grid(columns);
    grid->Show(set.get());
    stack->setCurrentIndex(stack->addWidget(grid));
}
