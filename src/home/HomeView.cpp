/*
 * Puts one HomeList on screen, with its choices above, its actions below and, between them, a grid
 * of rows, a table or a chart. A choice runs through Choose, which keeps it, and Read to Fill,
 * which asks the list for what to show; Follow then brings title and controls in line. Buttons,
 * menus and Enter end in Run, which tells the page through Begins and Done when it may read the
 * list anew. Handlers hold references into `list.choices` and `actions`, so the list must outlive
 * the view and neither may change.
 */
#include "home/HomeView.h"
#include "core/Codes.h"
#include "platform/forms/chart/ChartView.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/grid/Export.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/grid/GridTable.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/print/Report.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QStylePainter>

namespace {
// A drop-down that shows its caption before the value: "Agency:  All".
class Dropdown : public QComboBox {
public:
    Dropdown(const QString& caption, const QStringList& texts) : caption(caption.isEmpty() ? caption : caption + ":  ")
    {
        addItems(texts);
        setSizeAdjustPolicy(AdjustToContents);
    }
    // The box measures its items only, so the width of the caption is added; otherwise the painted
    // text would be cut off.
    QSize sizeHint() const override { return QComboBox::sizeHint() + QSize(fontMetrics().horizontalAdvance(caption), 0); }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QStylePainter painter(this);
        QStyleOptionComboBox option;
        initStyleOption(&option);
        option.currentText = caption + currentText();
        painter.drawComplexControl(QStyle::CC_ComboBox, option);
        painter.drawControl(QStyle::CE_ComboBoxLabel, option);
    }

private:
    const QString caption;
};

// The lines of a table belong together: only the first one of an agency names it.
class LinesInOrder : public GridTable {
public:
    using GridTable::GridTable;
    bool IsSortable() const override { return false; }
};

// In a new book nothing can be due yet, so the page tells how to begin.
QString EmptyText(Database& db)
{
    return db.Int("select count(*) from Family")
               ? "No records"
               : "Your book is new. Read in your policies with File > Import, or enter your first family under Go > Masters > Family.";
}
}

HomeView::HomeView(Database& db, Screens& screens, const HomeList& list, QWidget* parent)
    : QWidget(parent), db(db), screens(screens), list(list), actions(list.actions(list.name)), set(list.MakeSet(db)), grid(new Grid(list.columns)),
      find(*grid), chart(new ChartView), title(new TitleLabel), footer(new QLabel), search(new SearchBox)
{
    auto* all = look::Borderless<QVBoxLayout>(this);
    auto* head = new QVBoxLayout;
    constexpr int flat = 10;    // inside a flat button: its icon or text stands on the margin
    head->setContentsMargins(look::margin, 12, look::margin - flat, 12);
    head->setSpacing(10);
    auto *first = new QHBoxLayout, *second = new QHBoxLayout;
    title->setFont(look::Font(18, true));
    title->setObjectName("lblTitle");
    first->addWidget(title, 1);
    first->setSpacing(8);
    first->setContentsMargins(0, 0, flat, 0);
    second->setSpacing(16);
    auto* choices = new FlowLayout;
    choices->setSpacing(16);
    second->addLayout(choices, 1);
    for (const HomeChoice& choice : list.choices) AddChoice(choice, *first, *choices);
    head->addLayout(first);
    head->addLayout(second);
    all->addLayout(head);

    filters = look::Button(Tr("Enable Filter"), "filter", look::Flat);
    filters->setCheckable(true);
    second->addWidget(filters, 0, Qt::AlignTop);
    connect(filters, &QPushButton::toggled, this, [this](bool on) {
        // If all 40 rows shown are ticked, filtering begins with none ticked; 12 ticks among 40
        // stay.
        if (on && grid->Ticked().size() == grid->Shown().Rows().size()) grid->TickAll(false);
        grid->ShowFilters(on);
    });
    connect(search, &QLineEdit::returnPressed, this, &HomeView::Search);
    connect(search, &QLineEdit::textEdited, this, [this](const QString& text) {
        if (text.isEmpty()) Search();
    });
    first->addWidget(search);
    title->setMinimumHeight(search->sizeHint().height());    // stays where it is when a graph hides the search

    grid->SetEmptyIcon(list.icon);
    all->addWidget(grid, 1);
    all->addWidget(chart, 1);
    footer->setObjectName("pnlFooter1");
    footer->setTextFormat(Qt::PlainText);
    footer->setWordWrap(true);
    footer->setContentsMargins(look::margin, 10, look::margin, 10);
    look::SetGround(footer, look::canvas);
    footer->hide();
    all->addWidget(footer);
    AddActions(*all);
    setFocusProxy(grid);
    // Finds only buttons that exist by now, so it must come after AddChoice and AddActions.
    for (auto* button : findChildren<QAbstractButton*>()) button->setFocusPolicy(Qt::TabFocus);    // a click leaves the list its keys
    connect(grid, &Grid::Opened, this, [this] {
        for (const HomeAction& action : actions)
            if (action.onEnter) Run(action);
    });
    // Not Read, since an error has to leave the constructor: HomePage then stays without a view
    // until it is shown or reloaded.
    Fill();    // A list that can't be read must not look like an empty one.
    grid->KeepAs("Home " + list.name);
    for (const auto& [kept, column] : list.hidden)
        if (chosen[kept].toBool()) grid->ShowColumn(column, false);    // Others may be hidden, too: that is up to the user.
    grid->Show(set.get(), list.key);
    Follow();
    // Keys and clicks go to the widgets inside and not to this one, so it watches the whole
    // application. Qt takes the filter off when the view is destroyed.
    qApp->installEventFilter(this);
}

HomeView::~HomeView() = default;

// ---- what is chosen

void HomeView::AddChoice(const HomeChoice& choice, QLayout& beside, QLayout& below)
{
    chosen[choice.kept] = ReadRegValue(choice.kept, choice.start);
    if (!choice.offers) {
        auto* box = new QCheckBox(Tr(choice.caption));
        box->setChecked(chosen[choice.kept].toBool());
        connect(box, &QCheckBox::toggled, this, [this, &choice](bool on) { Choose(choice, on); });
        below.addWidget(box);
        controls.push_back({&choice, box});
        return;
    }
    const Codes offers = choice.offers(db);
    offered.emplace_back(&choice, offers);
    QStringList texts;
    for (const auto& [text, value] : offers) texts << text;
    // A kept value that is no longer offered, such as an agency since deleted, gives way to the
    // first offer. So there must be at least one. The setting itself is only overwritten when the
    // user chooses.
    const auto kept = std::find_if(offers.begin(), offers.end(), [&](const auto& offer) { return offer.second == chosen[choice.kept]; });
    const int at = kept == offers.end() ? 0 : int(kept - offers.begin());
    chosen[choice.kept] = offers[size_t(at)].second;
    // The value counts all the same, and when a second offer turns up, HasItsChoices is false and
    // HomePage::Reload builds a new view.
    if (offers.size() == 1) return;    // nothing to choose
    const auto choose = [this, &choice, offers](int index) { Choose(choice, offers[size_t(index)].second); };
    if (choice.caption.isEmpty() && offers.size() <= 5) {
        auto* few = new Segments(texts);
        few->Choose(at);
        connect(few, &Segments::Changed, this, choose);
        below.addWidget(few);
        controls.push_back({&choice, few});
    } else {
        auto* many = new Dropdown(Tr(choice.caption), texts);
        // Set before the signal is connected; afterwards it would call Choose, which reads the
        // list while the view is still being built.
        many->setCurrentIndex(at);
        connect(many, &QComboBox::currentIndexChanged, this, choose);
        (choice.caption.isEmpty() ? below : beside).addWidget(many);
        controls.push_back({&choice, many});
    }
}

bool HomeView::HasItsChoices() const
{
    // Asks for the offers anew and compares texts, values and order. If they are the same,
    // HomePage::Reload reads just the rows; otherwise it replaces the view, as the controls are
    // only filled when made.
    return std::ranges::all_of(offered, [this](const auto& one) { return one.first->offers(db) == one.second; });
}

void HomeView::Choose(const HomeChoice& choice, const QVariant& value)
{
    // Compared before the new value replaces the old one. Choosing the same again, or a tick box,
    // leaves the ticks alone.
    if (choice.offers && chosen[choice.kept] != value) grid->BeginWithoutTicks();    // Another period is another list.
    chosen[choice.kept] = value;
    WriteRegValue(choice.kept, value);
    for (const auto& [kept, column] : list.hidden)
        if (kept == choice.kept) grid->ShowColumn(column, !value.toBool());
    // Another offer starts at the top of its list, while a tick box leaves the user where he was.
    // Read has already set the new title, even if it failed.
    if (Read()) return choice.offers ? grid->GoTop() : void();
    // What stood there is not what the new title says.
    set->Clear();
    grid->SetEmptyText("The list could not be read. Please choose again.");
    tableGrid.reset();
    table.reset();
    chart->hide();
    grid->show();
}

// Everything around the rows follows what is chosen.
void HomeView::Follow()
{
    title->setText(Tr(list.title(chosen)));
    for (const auto& [choice, control] : controls)
        if (choice->on) control->setEnabled(choice->on(chosen));
}

void HomeView::Fill()
{
    const BusyCursor busy;
    // Graph and table are worked out before the old ones are touched, so if one of them throws,
    // what stood there stays. Rows are read last, and only if there is neither.
    const std::optional<Chart> drawn = list.chart ? list.chart(db, chosen) : std::nullopt;
    ShowTable(list.table ? list.table(db, chosen) : std::nullopt);
    if (drawn)
        chart->Show(*drawn);
    else if (!table)
        list.read(*set, chosen);
    footer->setText(table ? table->footer : drawn || !list.note ? QString() : list.note(*set));
    footer->setVisible(!footer->text().isEmpty());
    if (!set->Count()) grid->SetEmptyText(EmptyText(db));
    chart->setVisible(drawn.has_value());
    for (QWidget* part : std::initializer_list<QWidget*>{grid, search, filters}) part->setVisible(!drawn && !table);
    // A list just read counts as untouched, so the next quiet look may replace it. After an error
    // the old time stays.
    touched = {};
}

bool HomeView::Read()
{
    const bool isRead = Try([this] { Fill(); });
    ShowRows();
    return isRead;
}

void HomeView::ReadQuietly()
{
    // Without Try, an error goes on to HomePage, which stops its timer and says nothing.
    Fill();
    ShowRows();
}

void HomeView::ShowRows()
{
    if (list.sql.isEmpty()) grid->Show(set.get(), list.key);    // whose rows came one by one
    Follow();
}

// Who has left his desk doesn't hold up the list.
bool HomeView::IsInUse() const { return touched.isValid() && touched.secsTo(Now()) < 600; }

bool HomeView::eventFilter(QObject* watched, QEvent* event)
{
    // Only presses on widgets inside the view count, and IsInUse holds them for 600 seconds, so
    // ten minutes. Events are noted and passed on.
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
        if (const auto* widget = qobject_cast<QWidget*>(watched); widget && isAncestorOf(widget)) touched = Now();
    return QWidget::eventFilter(watched, event);
}

void HomeView::ShowTable(std::optional<HomeTable> next)
{
    // The grid shows the set that the old table owns, so it has to go first.
    tableGrid.reset();
    table = std::move(next);
    if (!table) return;
    tableGrid = std::make_unique<Grid>(new LinesInOrder(table->columns));
    tableGrid->SetEmptyIcon(list.icon);
    auto* all = static_cast<QBoxLayout*>(layout());
    all->insertWidget(all->indexOf(footer), tableGrid.get(), 1);
    tableGrid->Show(table->set.get());
}

// ---- the rows

void HomeView::Search()
{
    grid->BeginWithoutTicks();
    // Blanks alone end the search; any other text is passed with its blanks, so "Ann " keeps the
    // one at its end.
    grid->Search(search->text().trimmed().isEmpty() ? QString() : search->text());
    grid->GoTop();
}

void HomeView::FormSearch(bool again)
{
    if (grid->isVisible()) again ? find.Next() : find.First();
}

// Whoever reads the paper doesn't see what is chosen above the list.
QString HomeView::Restrictions() const
{
    QStringList parts{footer->text()};
    for (const HomeChoice& choice : list.choices) {
        // A choice at its start value is not printed. Of the others a tick box gives its caption,
        // a drop-down also its value, as in "Branch : North".
        if (!choice.leavesOut || chosen[choice.kept] == choice.start) continue;
        parts << Tr(choice.caption);
        for (const auto& [of, offers] : offered)
            if (of == &choice) parts.back() += " : " + codes::Text(offers, chosen[choice.kept]);
    }
    parts.removeAll("");
    return parts.join("   ·   ");
}

void HomeView::FormPrint()
{
    if (ShownGrid().isVisible()) return void(Try([&] { PrintGrid(ShownGrid(), title->text(), screens, Restrictions()); }));
    // A graph becomes a page of its own. The function given to Preview holds a copy of the report,
    // so it can be called after this method has returned.
    const print::Report report{.name = title->text(),
                               .page = print::A4(QPageLayout::Landscape),
                               .body = {{.text = title->text(), .role = print::Role::Title}, {.height = 4}, print::ChartBlock(chart->Shown(), 160)}};
    screens.Preview({.name = "Chart", .caption = title->text(), .report = [report](Row) { return report; }});
}

void HomeView::ExportTo()
{
    if (ShownGrid().isVisible()) Try([&] { AskAndExport(ShownGrid(), title->text(), Tr(list.caption), Restrictions()); });
}

void HomeView::AddActions(QBoxLayout& all)
{
    if (actions.empty()) return;
    auto* strip = new ButtonRow;
    look::SetGround(strip, look::canvas);
    QHBoxLayout& row = strip->Row();
    row.setContentsMargins(look::margin - 10, 5, look::margin, 5);
    row.setSpacing(4);
    std::vector<std::pair<const HomeAction*, QPushButton*>> buttons;
    for (const HomeAction& action : actions) {
        if (action.caption.isEmpty()) {
            QWidget* line = Hairline(Qt::Vertical);
            line->setFixedHeight(20);
            row.addSpacing(6);
            row.addWidget(line);
            row.addSpacing(6);
            continue;
        }
        QPushButton* button = look::Button(Tr(action.caption), action.icon, look::Flat);
        connect(button, &QPushButton::clicked, this, [this, &action, button] {
            if (!action.offers) return Run(action);
            // Filled at each click, as the offers depend on the row chosen then. If that fails, no
            // menu opens. It opens upwards by its own height, so its size is asked once it is
            // filled.
            QMenu menu;
            if (Try([&] { FillOffers(menu, action); })) OpenMenu(menu, *button, QPoint(0, -menu.sizeHint().height()));
        });
        row.addWidget(button);
        buttons.emplace_back(&action, button);
    }
    row.addStretch();
    all.addWidget(strip);
    for (const auto signal : {&Grid::Moved, &Grid::TicksChanged})
        connect(grid, signal, this, [this, buttons] {
            for (const auto& [action, button] : buttons) button->setEnabled(CanRun(*action));
        });
}

void HomeView::Run(const HomeAction& action, const QVariant& offer)
{
    // Enter and menu entries don't look at whether a button is enabled, so it is asked here again.
    if (CanRun(action))
        Try([&] {
            // While this is set, HomePage::Reload reads only the rows. Replacing the view would
            // delete it, and `action` with it, in the middle of running. It is reset on an
            // exception as well, and before Done is emitted.
            const QScopedValueRollback running(isRunning, true);
            // On Begins HomePage hears of what was saved and reads the rows anew if needed, so
            // that the action works on current ones.
            const ChosenRows chosen = grid->Take(action.runAll ? Grid::AllChosen : Grid::TheCurrent, [this] { emit Begins(); });
            action.runAll ? action.runAll(chosen, screens, offer) : action.run(chosen.rows[0], screens, offer);
        });
    emit Done();
}

bool HomeView::CanRun(const HomeAction& action) const { return action.runAll ? grid->HasChosen() : bool(grid->Current()); }

void HomeView::FillOffers(QMenu& menu, const HomeAction& action)
{
    if (!CanRun(action)) return;
    // The offers are gone after the loop, so each entry copies its own, while `action` lives as
    // long as the view. A single & would mark the next letter as a shortcut; doubled, it shows as
    // itself.
    for (const auto& [text, offer] : action.offers(action.runAll ? grid->Chosen().rows[0] : grid->Current()))
        if (text.isEmpty())
            menu.addSeparator();
        else
            menu.addAction(QString(text).replace('&', "&&"), this, [=, this, &action] { Run(action, offer); });
}

void HomeView::contextMenuEvent(QContextMenuEvent* event)
{
    if (actions.empty() || !grid->geometry().contains(event->pos()) || !grid->Current()) return;
    QMenu menu;
    for (const HomeAction& action : actions)
        if (action.caption.isEmpty())
            menu.addSeparator();
        else if (action.offers) {
            // Submenus are filled before the menu opens, so one that the database refuses gets a
            // disabled entry with the message, and the other actions remain usable.
            QMenu* offers = menu.addMenu(Icon(action.icon), Tr(action.caption));
            try {
                FillOffers(*offers, action);
            } catch (const DatabaseError& refusal) {    // Only who opens this part of the menu needs to know.
                offers->addAction(Tr(refusal.message))->setEnabled(false);
            }
        } else
            menu.addAction(Icon(action.icon), Tr(action.caption), this, [this, &action] { Run(action); });
    menu.exec(event->globalPos());
}
