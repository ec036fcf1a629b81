/*
 * Shows the reports of one group at a time and opens the chosen one. A change of tab runs
 * ShowGroup, which reads the group's names and descriptions from ReportOption into the list.
 * Activating a row, the button and Ctrl+S run ShowReport, which passes the report's name to
 * Screens. The table `all` ties this together: a tab's index is the index into it. Takes gets the
 * keys both from the window and, through the event filter, from the list.
 */
#include "reports/ui/TfrmReport.h"
#include "platform/data/Database.h"
#include "platform/entity/Screens.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include "platform/system/Tr.h"
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QStyledItemDelegate>
#include <QTabBar>

namespace {
struct Group {
    const char* caption;
    Qt::Key key;    // with Ctrl; with Alt it is the caption's letter
};
// The order here is the order of the tabs, and the captions double as keys of the database:
// "Polic&y" without its ampersand is looked up as "Policy" in ReportGroup. A caption that is
// changed here alone leaves its tab without reports.
constexpr Group all[] = {{"Polic&y", Qt::Key_Y},  {"Propos&al", Qt::Key_R},   {"Correspon&dence", Qt::Key_D}, {"&Presentation", Qt::Key_P},
                         {"Pre&mium", Qt::Key_E}, {"&Commission", Qt::Key_C}, {"&Others", Qt::Key_O},         {"&Loan", Qt::Key_L}};
// The tab shown at the start, counted from 0, so "&Presentation". With 0 the list would stay
// empty: a QTabBar stands on its first tab already, and setCurrentIndex(0) would emit no signal.
constexpr int First = 3;

// A report's name, and below it what it tells.
class TwoLines : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    // Of the 18 pixels beside the two lines, paint keeps 8 above and 9 below, and the lowest of
    // these is the rule between the rows. Change both places together.
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {0, 2 * look::LineHeight() + 18}; }
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QRect& all = option.rect;
        const bool chosen = option.state & QStyle::State_Selected;
        painter->fillRect(all, chosen ? look::marigoldPale : option.state & QStyle::State_MouseOver ? look::leafPale : look::paper);
        painter->fillRect(QRect(all.left(), all.bottom(), all.width(), 1), look::rowLine);
        const QRect text = all.adjusted(look::margin, 8, -look::margin, -9);
        painter->setFont(look::Font(13, true));
        painter->setPen(look::ink);
        look::DrawText(*painter, text, Qt::AlignTop, Tr(index.data().toString()));
        painter->setFont(look::Font());
        painter->setPen(look::softInk);
        // The text is measured in the painter's current font, so the small font has to be set
        // before this.
        const QString about = painter->fontMetrics().elidedText(Tr(index.data(Qt::UserRole).toString()), Qt::ElideRight, text.width());
        look::DrawText(*painter, text, Qt::AlignBottom, about);
    }
};
}

TfrmReport::TfrmReport(Database& db, Screens& screens, QWidget* parent)
    : TfrmBase(parent), db(db), screens(screens), groups(new QTabBar), reports(new QListWidget)
{
    setWindowTitle(Tr("Reports"));
    auto *strip = new QWidget, *head = new QWidget;
    look::SetGround(strip, look::canvas);
    auto* tabs = new QHBoxLayout(strip);
    tabs->setContentsMargins(0, 4, 0, 0);
    tabs->addWidget(groups);
    tabs->addStretch();
    groups->setDrawBase(false);
    groups->setExpanding(false);
    // The focus stays in the list when a tab is clicked, so the arrow keys go on moving through
    // the reports.
    groups->setFocusPolicy(Qt::NoFocus);
    for (const Group& group : all) groups->addTab(Tr(group.caption));

    auto* title = new QLabel(windowTitle());
    title->setFont(look::Font(18, true));
    QPushButton* show = look::Button(Tr("&Show Report"), {}, look::Main);
    auto* row = new QHBoxLayout(head);
    row->setContentsMargins(look::margin, 14, look::margin, 14);
    row->addWidget(title);
    row->addStretch();
    row->addWidget(show);

    reports->setObjectName("grdReport");
    reports->setFrameShape(QFrame::NoFrame);
    reports->setItemDelegate(new TwoLines(reports));
    reports->setMouseTracking(true);
    reports->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    reports->installEventFilter(this);
    auto* page = look::Borderless<QVBoxLayout>(this);
    page->addWidget(strip);
    page->addWidget(head);
    page->addWidget(reports, 1);
    setFocusProxy(reports);

    // Connected only after the tabs are in, since adding the first one makes it current and would
    // already run a query. The setCurrentIndex below brings the first list.
    connect(groups, &QTabBar::currentChanged, this, [this](int group) { Try([&] { ShowGroup(group); }); });
    connect(reports, &QListWidget::itemActivated, this, &TfrmReport::ShowReport);
    connect(show, &QPushButton::clicked, this, &TfrmReport::ShowReport);
    groups->setCurrentIndex(First);
}

void TfrmReport::ShowGroup(int group)
{
    reports->clear();
    QSqlQuery found =
        db.Run("select ReportName, ReportDescription from ReportOption where ReportGroup = :sprmGroupName and InUse = 1 order by ListOrder",
               {{"sprmGroupName", QString(all[group].caption).remove('&')}});
    while (found.next()) {
        auto* item = new QListWidgetItem(found.value(0).toString(), reports);
        item->setData(Qt::UserRole, found.value(1));
    }
    // In a group without reports there is no row 0: the current item stays null, and ShowReport
    // does nothing.
    reports->setCurrentRow(0);
}

void TfrmReport::ShowReport()
{
    const QListWidgetItem* report = reports->currentItem();
    if (report) Try([&] { screens.ShowReport(report->text()); });
}

// These keys are the menus' elsewhere; here they choose a group.
bool TfrmReport::Takes(QEvent* event)
{
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::ShortcutOverride) return false;
    const auto* key = static_cast<QKeyEvent*>(event);
    const auto group = std::find_if(std::begin(all), std::end(all), [&](const Group& g) { return g.key == key->key(); });
    // Ctrl must be the only modifier, so Ctrl+Shift+E passes on. Ctrl+E alone finds index 4,
    // "Pre&mium". Ctrl+S is in no group and is let through separately.
    if (key->modifiers() != Qt::ControlModifier || (group == std::end(all) && key->key() != Qt::Key_S)) return false;
    // Qt sends ShortcutOverride before it looks for a shortcut. Accepting it keeps the key from
    // the menus and brings it back as a KeyPress. Only then is anything done, or one stroke would
    // act twice.
    event->accept();
    if (event->type() == QEvent::KeyPress) key->key() == Qt::Key_S ? ShowReport() : groups->setCurrentIndex(int(group - std::begin(all)));
    return true;
}

bool TfrmReport::event(QEvent* event) { return Takes(event) || TfrmBase::event(event); }
bool TfrmReport::eventFilter(QObject* watched, QEvent* event) { return Takes(event) || TfrmBase::eventFilter(watched, event); }
