/*
 * Lists fund values for the period picked in a calendar, as a grid and as a graph on two tabs. The
 * calendar's signals lead through List, which keeps the period and its title, to Reload, which
 * queries again for the grid and has the graph reread. Adding, modifying and deleting work on
 * whole days, not on single rows, and each ends in Reload so that both tabs follow the database.
 * The grid reads from the record set, so the set must be open before the grid shows it and must
 * outlive it.
 */
#include "presentations/ui/TfrmNAV.h"
#include "platform/data/Show.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/Calendar.h"
#include "platform/forms/grid/Export.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "presentations/ui/NAVGraph.h"
#include <QCalendarWidget>
#include <QLabel>
#include <QPushButton>

using namespace entity;

namespace {
// Both bounds are inclusive, so a single day is asked for with the same date as from and to.
const QString values = R"(select n.Date, i.PlanNo, i.PlanName, f.Name, n.NAV from InsurancePlanNAV as n
    join InsurancePlan as i on i.PlanInternalNo = n.PlanInternalNo join Fund as f on f.FundInternalNo = n.FundInternalNo
    where n.Date between :from and :to order by n.Date, n.PlanInternalNo, f.Name)";

// The tick column is bound to "Delete", which the query does not yield; the constructor adds it to
// the set.
const Fields columns{{"", "Delete", Ticks},     {"Date", "Date", Count}, {"Plan", "PlanNo"},
                     {"Plan Name", "PlanName"}, {"Fund Name", "Name"},   {"NAV", "NAV", Format{"#,0.0000"}}};

// Going a month on and a day back finds the last day whatever the length of the month: for
// February 2024 it is 1 March less a day, 29 February.
Period MonthOf(int year, int month) { return {{year, month, 1}, QDate(year, month, 1).addMonths(1).addDays(-1)}; }
}

TfrmNAV::TfrmNAV(Database& db, Screens& screens, QWidget* parent)
    : TfrmBase(parent), db(db), screens(screens), set(db, values), grid(new Grid(columns)), find(*grid), graph(new NAVGraph(db, screens)),
      calendar(MakeCalendar(Today())), tabs(new TabPages), title(new QLabel)
{
    setWindowTitle(Tr("NAV Register"));
    setObjectName("frmNAV");
    hasFavorites = false;
    set.AddColumn("Delete", Type::Bit, false);
    tabs->addTab(grid, Tr("NAV Register"));
    tabs->addTab(graph, Tr("Graph"));
    calendar->setFixedSize(calendar->sizeHint());
    auto* below = new QHBoxLayout;
    below->setContentsMargins(look::margin, 0, 0, 0);
    below->setSpacing(look::margin);
    below->addWidget(calendar, 0, Qt::AlignTop);
    below->addWidget(tabs, 1);
    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addLayout(MakeHead());
    all->addLayout(below);
    setFocusProxy(grid);

    // Turning the calendar's page lists the whole month, choosing a day only that day.
    const auto showMonth = [this](int year, int month) {
        // List comes first, since it sets the days that the graph is then given. Choosing a single
        // day skips SetMonth.
        List(MonthOf(year, month));
        graph->SetMonth(days);
    };
    const auto showDay = [this] { List({calendar->selectedDate(), calendar->selectedDate()}); };
    connect(calendar, &QCalendarWidget::currentPageChanged, this, showMonth);
    connect(calendar, &QCalendarWidget::selectionChanged, this, showDay);
    // A click on the day already selected changes no selection, yet after the page was turned it
    // must lead from the month back to that day.
    connect(calendar, &QCalendarWidget::clicked, this, showDay);
    connect(grid, &Grid::Opened, this, [this] { Try([this] { Modify(); }); });
    // The connection is queued, so the graph is asked to choose only after the change of tab has
    // run its course.
    connect(
        tabs, &QTabWidget::currentChanged, this,
        [this] {
            if (tabs->currentWidget() == graph && !graph->IsDrawn()) graph->Choose();
        },
        Qt::QueuedConnection);
    // The calendar was made with today's date before its signals were connected, so the first
    // month is listed by hand. This also gives the set its period before the grid shows it.
    showMonth(Today().year(), Today().month());
    grid->Show(&set, "Date,PlanNo,Name");
    grid->KeepAs("NAV");
}

TfrmNAV::~TfrmNAV()
{
    // Child widgets would otherwise be deleted by the base class, when the members, and the set
    // with them, are already gone. The tabs are disconnected first, so that taking them down sends
    // no change of page to this half-destroyed form.
    tabs->disconnect(this);
    delete tabs;    // The grid goes before its set.
}

QLayout* TfrmNAV::MakeHead()
{
    auto* name = new QLabel(windowTitle());
    name->setFont(look::Font(18, true));
    title->setObjectName("Title");
    title->setForegroundRole(QPalette::PlaceholderText);
    // The top margin is the difference between the two ascents, which lowers the smaller text
    // towards the baseline of the larger.
    title->setContentsMargins(8, QFontMetrics(name->font()).ascent() - fontMetrics().ascent(), 0, 0);
    auto* head = new QHBoxLayout;
    head->setContentsMargins(look::margin, 14, look::margin, 12);
    head->setSpacing(8);
    head->addWidget(name);
    head->addWidget(title, 1);
    const auto add = [&](const QString& text, const QString& icon, look::Kind kind, const std::function<void()>& press) {
        QPushButton* button = look::Button(Tr(text), icon, kind);
        connect(button, &QPushButton::clicked, this, [press] { Try(press); });
        head->addWidget(button);
        return button;
    };
    add("&Add", "add", look::Main, [this] { Add(); });
    QPushButton *modify = add("&Modify", "edit", look::Plain, [this] { Modify(); }),
                *remove = add("&Delete", "delete", look::Plain, [this] { Delete(); });
    // Modify needs a current row and Delete a chosen one, so the buttons follow both signals. The
    // button pointers are captured by value because they are locals of this method.
    for (const auto signal : {&Grid::Moved, &Grid::TicksChanged})
        connect(grid, signal, this, [=, this] {
            modify->setEnabled(bool(grid->Current()));
            remove->setEnabled(grid->HasChosen());
        });
    add("Down&load NAV...", "update", look::Flat, [this] {
        screens.Fill(funds::DownloadDialog(db));
        Reload();
    });
    return head;
}

void TfrmNAV::List(const Period& wanted)
{
    // The period must be one day or lie within one month, since a longer one is titled by the
    // month and year of its start alone.
    days = wanted;
    title->setText(Tr("View Net Asset Value : As on " +
                      (days.StartDate == days.EndDate ? FormatDate(days.StartDate)
                                                      : ShortMonthName(days.StartDate.month()) + ", " + QString::number(days.StartDate.year()))));
    Reload();
}

void TfrmNAV::Reload()
{
    const BusyCursor busy;
    Try([this] { set.Open({{"from", days.StartDate}, {"to", days.EndDate}}); });
    graph->Reread();
}

void TfrmNAV::Add()
{
    // The listed period stays as it was, so values entered for a day outside it appear only when
    // the calendar is turned there.
    screens.Fill(funds::DayEntry(), true);
    Reload();
}

void TfrmNAV::Modify()
{
    if (!grid->Current()) return;
    const QDate day = grid->Current().Date("Date");
    screens.Fill(funds::DayEntry(), false, [day](EntityModule& entry) { funds::OpenDay(entry, day); });
    Reload();
}

void TfrmNAV::Delete()
{
    // Several rows can share a day. The set names each day once and in order: two rows of 5 March
    // and one of 2 March give 2 March, 5 March.
    std::set<QDate> chosen;
    for (const Row& row : grid->Chosen().rows) chosen.insert(row.Date("Date"));
    QStringList texts;
    for (const QDate day : chosen) texts << FormatDate(day);
    if (chosen.empty() ||
        !ask->MayLose("Deleting this record will delete all the records of date " + texts.join(", ") + ". Do you still want to continue ?"))
        return;
    funds::DeleteDays(db, chosen);
    Reload();
}

void TfrmNAV::FormPrint()
{
    Try([this] {
        if (tabs->currentWidget() == grid) return PrintGrid(*grid, title->text(), screens);
        // The chart is taken once, here. The preview's callback holds its own copy of the report,
        // as this local one ends with the call.
        const print::Report report{
            .name = "NAV Graph", .page = print::A4(QPageLayout::Landscape), .body = {print::ChartBlock(graph->ForPaper(), 170)}};
        screens.Preview({.name = "Chart", .caption = "NAV Graph", .report = [report](Row) { return report; }});
    });
}

void TfrmNAV::ExportTo()
{
    // The grid is exported even while the graph is in front.
    Try([this] { AskAndExport(*grid, title->text(), windowTitle()); });
}
