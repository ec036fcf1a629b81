/*
 * Draws the prices of chosen funds over a period, beside a list with a tick for each line. Choose,
 * SetMonth and Reread all lead to Draw, which reads the chart and brings the list up to date;
 * FollowTicks then carries the ticks into the chart and shows it. Row i of the list,
 * chart.series[i] and choice.pairs[i] stand for the same line, so their order must stay the same.
 */
#include "presentations/ui/NAVGraph.h"
#include "platform/data/Show.h"
#include "platform/forms/chart/ChartView.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

NAVGraph::NAVGraph(Database& db, Screens& screens, QWidget* parent)
    : QWidget(parent), db(db), screens(screens), view(new ChartView), series(new QListWidget), all(new QCheckBox(Tr("&Select All")))
{
    auto* help = new QLabel(Tr("To Scroll through the graph, click right mouse button & drag it to right or left.") + '\n' +
                            Tr("To Zoom the graph, click left mouse button at desired point & drag to the right or drag left to unzoom."));
    help->setFont(look::Font(12));
    help->setWordWrap(true);
    help->setForegroundRole(QPalette::PlaceholderText);
    help->setContentsMargins(look::margin, 0, 0, 0);
    QPushButton* reset = look::Button(Tr("&Reset "), "sliders");
    all->setChecked(true);
    series->setFixedWidth(250);
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(0, 8, look::margin, 8);
    grid->addWidget(view, 0, 0, 2, 1);
    grid->addWidget(help, 2, 0);
    grid->addWidget(all, 0, 1);
    grid->addWidget(series, 1, 1);
    grid->addWidget(reset, 2, 1);
    look::SetGround(this, look::paper);

    connect(reset, &QPushButton::clicked, this, &NAVGraph::Choose);
    connect(series, &QListWidget::itemChanged, this, &NAVGraph::FollowTicks);
    // Uses clicked, which only the user causes. FollowTicks sets this box by code, and with
    // toggled that would tick or untick the whole list.
    connect(all, &QCheckBox::clicked, this, [this](bool on) {
        for (int i = 0; i < series->count(); ++i) series->item(i)->setCheckState(on ? Qt::Checked : Qt::Unchecked);
    });
}

void NAVGraph::SetMonth(const Period& days)
{
    // The new days are stored even if nothing is drawn yet, so that Choose can propose them later.
    if (std::exchange(month, days) != days && !choice.pairs.isEmpty()) Draw({days, choice.pairs}, false);
}

void NAVGraph::Reread()
{
    if (IsDrawn()) Draw(choice, false);
}

// Proposes the ticked lines only, over the days last set by SetMonth.
void NAVGraph::Choose()
{
    funds::GraphChoice wanted{month};
    for (int i = 0; i < series->count(); ++i)
        if (series->item(i)->checkState() == Qt::Checked) wanted.pairs << choice.pairs[i];
    if (funds::ChooseGraph(screens, wanted)) Draw(wanted, true);
}

// Lines that the user has hidden stay hidden, unless he has chosen them anew. What can't be read leaves the graph as it is.
void NAVGraph::Draw(const funds::GraphChoice& wanted, bool anew)
{
    const auto read = [&] {
        const BusyCursor busy;
        // If the reading throws, nothing is assigned, and chart and choice still belong together.
        chart = funds::ReadGraph(db, wanted);
    };
    if (!Try(read)) return;
    choice = wanted;
    if (anew) series->clear();
    // Starts after the rows already there. A redraw with 4 rows and 4 series adds none and keeps
    // the ticks; after clear it adds all 4.
    for (int i = series->count(); i < int(chart.series.size()); ++i) {
        QPixmap key(16, 4);
        key.fill(chart.ColourOf(i));
        auto* item = new QListWidgetItem(key, chart.series[size_t(i)].name);
        // Set before the item joins the list, so itemChanged isn't raised while the list is only
        // half filled.
        item->setCheckState(Qt::Checked);
        series->addItem(item);
    }
    FollowTicks();
    // A page out of sight stays silent, since SetMonth and Reread can also draw while it is
    // hidden.
    if (!IsDrawn() && isVisible())
        ask->Say("NAV rates are not available from " + FormatDate(choice.range.StartDate) + " To " + FormatDate(choice.range.EndDate) +
                 ". Graph can not be generated.");
}

void NAVGraph::FollowTicks()
{
    int shown = 0;
    for (int i = 0; i < series->count(); ++i) {
        chart.series[size_t(i)].hidden = series->item(i)->checkState() != Qt::Checked;
        shown += !chart.series[size_t(i)].hidden;
    }
    // With 3 of 4 lines shown the box is unticked; with an empty list 0 equals 0 and it is ticked.
    all->setChecked(shown == series->count());
    chart.title = QString("NAV between '%1'  and '%2'\n(Total %3 Series)")
                      .arg(FormatDateInWords(choice.range.StartDate), FormatDateInWords(choice.range.EndDate))
                      .arg(shown);
    view->Show(chart);
}

Chart NAVGraph::ForPaper() const
{
    // A copy, so that the legend for paper doesn't turn up on the screen.
    Chart printed = chart;
    printed.showsLegend = true;
    return printed;
}
