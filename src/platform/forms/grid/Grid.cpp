/*
 * Joins a table with its header, group box and totals, and keeps the user's choices and place
 * while the rows change. Show hands a record set to Lines; sorting, grouping and searching change
 * a copy of Lines::Choice and give it back through Lines::Choose. Around a reset of the model,
 * Remember notes the current row, the scroll position and the ticks, and Return restores what it
 * can. Keep saves the columns under the name given to KeepAs, and does nothing before that.
 */
#include "platform/forms/grid/Grid.h"
#include "platform/entity/Entity.h"
#include "platform/forms/grid/GridColumns.h"
#include "platform/forms/grid/GridGroups.h"
#include "platform/forms/grid/GridHeader.h"
#include "platform/forms/grid/GridTable.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include <QMenu>
#include <QScrollBar>
#include <QTimer>

using namespace entity;

// The totals under the list, which move sideways with it.
class Grid::Footer : public QWidget {
public:
    Footer(const Lines& lines, const GridHeader& header, QWidget* parent) : QWidget(parent), lines(lines), header(header)
    {
        setFixedHeight(look::RowHeight() + 4);
        setVisible(lines.Has(Count) || lines.Has(Sum));
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), palette().alternateBase());
        painter.fillRect(0, 0, width(), 1, look::edge);
        painter.setFont(look::Font(13, true));
        painter.setPen(look::ink);
        // The places come from the header, so the totals stand below their columns, but the footer
        // doesn't hear of changes by itself: whatever moves or resizes columns has to update it,
        // as ShareWidth does.
        for (int c = 0; c < header.count(); ++c)
            if (!header.isSectionHidden(c)) GridTable::PaintText(painter, header.CellRect(c, 1, height() - 1), lines.Total(c), lines.IsRight(c));
    }

private:
    const Lines& lines;
    const GridHeader& header;
};

Grid::Grid(const Fields& fields, QWidget* parent) : Grid(new GridTable(fields), parent) {}

// Takes over `made`, which must not be null, since lines and header are taken from it. The layout
// makes it a child of the grid, which then deletes it.
Grid::Grid(GridTable* made, QWidget* parent)
    : QWidget(parent), table(made), lines(&table->Shown()), header(table->Header()), columns(*lines, header), groups(new GridGroups(*lines, this)),
      footer(new Footer(*lines, header, this))
{
    auto* all = look::Borderless<QVBoxLayout>(this);
    // From top to bottom; UnderLines() may be null, which the check below lets pass.
    for (QWidget* part : std::initializer_list<QWidget*>{groups, table, table->UnderLines(), footer})
        if (part) all->addWidget(part);
    groups->hide();
    setFocusProxy(table);
    // Columns share the width of the viewport, which also changes when a scroll bar comes or goes
    // while the grid keeps its size.
    table->viewport()->installEventFilter(this);
    for (int i = 0; i < header.count(); ++i) header.setSectionHidden(i, lines->Chosen().hidden[size_t(i)]);

    // Remember needs the old lines and Return the new ones, hence the two signals on either side
    // of a reset.
    connect(lines, &QAbstractItemModel::modelAboutToBeReset, this, &Grid::Remember);
    connect(lines, &QAbstractItemModel::modelReset, this, &Grid::Return);
    connect(lines, &QAbstractItemModel::rowsRemoved, this, [this](const QModelIndex&, int first, int last) {
        QScrollBar* bar = table->verticalScrollBar();    // The lines in sight stay there when others above them go.
        if (first * look::RowHeight() < bar->value()) bar->setValue(bar->value() - (last - first + 1) * look::RowHeight());
    });
    for (const auto change : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(lines, change, footer, qOverload<>(&QWidget::update));
    connect(lines, &QAbstractItemModel::dataChanged, this, &Grid::Refresh);
    connect(table->selectionModel(), &QItemSelectionModel::currentRowChanged, this, [this](const QModelIndex& now) {
        // On the head of a group there is no row, so the set keeps its former current record,
        // though Moved is still emitted.
        if (lines->RowAt(now.row())) lines->Set()->SetCurrent(lines->At(now.row()).index);
        table->viewport()->update();
        emit Moved();
    });
    connect(table, &GridTable::Opened, this, &Grid::Opened);
    connect(table, &GridTable::Pressed, this, &Grid::Pressed);
    connect(table, &GridTable::TicksChanged, this, &Grid::Refresh);
    connect(table, &GridTable::TicksChanged, this, &Grid::TicksChanged);
    connect(table->horizontalScrollBar(), &QScrollBar::valueChanged, footer, qOverload<>(&QWidget::update));

    // With 3 of 5 rows ticked this ticks them all; only when none lacks a tick does it clear them.
    connect(&header, &GridHeader::TickAll, this, [this] { TickAll(Ticked().size() < lines->Rows().size()); });
    connect(&header, &GridHeader::Done, table, qOverload<>(&QWidget::setFocus));
    connect(&header, &GridHeader::Resized, this, [this](int column, bool back) {
        columns.SetWidth(column, back ? 0 : header.sectionSize(column));
        ShareWidth();
        Keep();
    });
    if (table->IsSortable()) connect(&header, &GridHeader::Sort, this, &Grid::Sort);
    // A table that is typed into gets none of what follows: no grouping, no moving of columns and
    // no menu.
    if (table->IsTypedInto()) return;
    // Gives -1 outside the group box or while it is hidden. Group takes a negative level as a wish
    // to ungroup, so dragging a column out of the box frees it.
    const auto levelAt = [this](const QPoint& at) {
        const QPoint inside = groups->mapFromGlobal(at);
        return groups->isVisible() && groups->rect().contains(inside) ? groups->LevelAt(inside) : -1;
    };
    connect(&header, &GridHeader::Dropped, this, [=, this](int column, const QPoint& at) {
        if (const int level = levelAt(at); level >= 0) return Group(column, level);
        const QPoint inside = header.mapFromGlobal(at);
        if (!header.rect().contains(inside)) return;
        columns.Move(column, header.logicalIndexAt(inside));
        ShareWidth();
        Keep();
    });
    connect(groups, &GridGroups::Dropped, this, [=, this](int column, const QPoint& at) { Group(column, levelAt(at)); });
    connect(groups, &GridGroups::Turn, this, &Grid::Sort);
    connect(&header, &GridHeader::Menu, this, &Grid::ShowMenu);
    connect(groups, &GridGroups::Menu, this, &Grid::ShowMenu);
}

Grid::~Grid() = default;

void Grid::Show(RecordSet* set, const QString& key)
{
    // This has to happen before lines->Show, after which Set() no longer gives the old set, whose
    // signals would go on reaching this grid.
    if (lines->Set()) lines->Set()->disconnect(this);
    keyColumns = key.split(',', Qt::SkipEmptyParts);
    place = {};
    lines->Show(set);
    const auto read = [this] {
        columns.Measure();
        ShareWidth();
    };
    if (!set) return;
    connect(set, &QAbstractItemModel::modelReset, this, read);
    if (table->IsTypedInto()) {
        connect(set, &QAbstractItemModel::rowsInserted, this, read);
        connect(set, &QAbstractItemModel::rowsRemoved, this, read);
        // A rule may fill a cell with a long text. Several changes are measured once.
        connect(set, &QAbstractItemModel::dataChanged, this, [this, read, waits = std::make_shared<bool>(false)] {
            // The first change sets the flag and queues one reading for the next turn of the event
            // loop; further changes until then find it set. It is cleared before read() runs, so a
            // change made during the reading queues another.
            if (!std::exchange(*waits, true)) QTimer::singleShot(0, this, [read, waits] { *waits = false, read(); });
        });
    }
    read();
}

void Grid::KeepAs(const QString& name)
{
    columns.Restore(name);
    keptAs = name;
    if (!lines->Chosen().groups.empty()) ShowGroupBox(true);
    GoTop();
}

void Grid::Keep() const
{
    if (!keptAs.isEmpty()) columns.Keep(keptAs);
}

void Grid::ShareWidth()
{
    columns.Share(table->viewport()->width());
    footer->update();
}

bool Grid::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == table->viewport() && event->type() == QEvent::Resize) ShareWidth();
    return QWidget::eventFilter(watched, event);
}

void Grid::SetEmptyIcon(const QString& icon) { table->SetEmptyIcon(icon); }
void Grid::SetEmptyText(const QString& text) { table->SetEmptyText(text); }

// ---- the chosen row, which stays where it stood on the screen when the list is read anew or filtered

Row Grid::Current() const { return lines->RowAt(table->Current()); }

void Grid::GoTop()
{
    int line = 0;
    while (line < lines->Count() && !lines->RowAt(line)) ++line;
    table->GoTo(line < lines->Count() ? line : 0);    // All groups may be closed.
    // The first record may stand below the heads of its groups, and this brings them into sight
    // too.
    table->scrollToTop();
}

void Grid::GoTo(Row row)
{
    if (!row) return;
    // The index comes from the row's own set, so the row must belong to the set shown here.
    const int index = row.In().IndexOf(row);
    // Opening comes first: a row in a closed group has no line yet, and opening shifts the lines
    // below.
    lines->OpenGroups(index);
    table->GoTo(lines->LineOf(index));
}

// For the key "Order,Line" a row may give "17,3". Without key columns every row gives an empty
// text.
QString Grid::KeyOf(const Row& row) const
{
    QStringList key;
    for (const QString& column : keyColumns) key << row.Text(column);
    return key.join(',');
}

// Each row of the set by its key. Where several bear the same one, their order tells them apart.
QStringList Grid::Marks() const
{
    RecordSet* set = lines->Set();
    if (!set || keyColumns.isEmpty()) return {};
    QStringList marks;
    QHash<QString, int> seen;
    marks.reserve(set->Count());
    seen.reserve(set->Count());
    for (int row = 0; row < set->Count(); ++row) {
        const QString key = KeyOf(set->At(row));
        // Rows with the keys A, B, A, A get the marks "A", "B", "A#1", "A#2". A mark's place in
        // the list is the index of its row in the set.
        const int before = seen[key]++;
        marks << (before ? key + '#' + QString::number(before) : key);
    }
    return marks;
}

void Grid::Remember()
{
    const QStringList marks = Marks();
    const int row = Current() ? lines->At(table->Current()).index : -1, tick = table->TickColumn();
    place = {{}, row, table->Current(), std::max(0, table->currentIndex().column()), table->verticalScrollBar()->value(), {}};
    // The current row comes first, then the records on the lines below it, in the order in which
    // FirstLeft tries them. On a head row is -1 and nothing is noted.
    for (int line = table->Current(); row >= 0 && !marks.isEmpty() && line < lines->Count(); ++line)
        if (lines->At(line).kind == Lines::Record) place.marks << marks.value(lines->At(line).index);
    // Ticks are noted by mark too, as the index of a row may be another one after the reset.
    for (int i = 0; tick >= 0 && i < marks.size(); ++i)
        if (lines->Value(i, tick).toBool()) place.ticked << marks[i];
}

// Where the chosen row is gone, the next one below it takes its place. Its line may be higher now, since others can have gone above it.
static int FirstLeft(const QStringList& wanted, const QStringList& marks)
{
    // `wanted` must not be empty; its first entry is the row that was current. If C, D, E were
    // wanted and A, B, E are left, the result is 2, the index of E.
    if (const qsizetype row = marks.indexOf(wanted[0]); row >= 0) return int(row);
    const QSet<QString> left(marks.begin(), marks.end());
    const auto next = std::ranges::find_if(wanted, [&](const QString& mark) { return left.contains(mark); });
    return next == wanted.end() ? -1 : int(marks.indexOf(*next));
}

void Grid::Return()
{
    const QStringList marks = place.marks.isEmpty() && place.ticked.isEmpty() ? QStringList() : Marks();
    // Without marks the old index is all there is to go by.
    const int row = place.marks.isEmpty() ? place.row : FirstLeft(place.marks, marks);
    for (int i = 0; !place.ticked.isEmpty() && i < marks.size(); ++i)
        if (place.ticked.contains(marks[i])) lines->Set()->At(i).Set(lines->Columns()[size_t(table->TickColumn())].column, true);
    int line = row < 0 ? -1 : lines->LineOf(row);
    if (line < 0) line = std::clamp(place.line, 0, std::max(0, lines->Count() - 1));
    ShareWidth();
    if (lines->Count()) {
        table->setCurrentIndex(table->CellFor(line, place.column));
        const int y = line * look::RowHeight();
        const bool staysOnTop = place.top == 0 && y + look::RowHeight() <= table->viewport()->height();
        table->verticalScrollBar()->setValue(staysOnTop ? 0 : y - place.line * look::RowHeight() + place.top);
    }
    if (place.line < 0) GoTop();
    groups->update();
    footer->update();
    emit Moved();
}

// ---- what the user chooses

// Another order begins at its first row: whoever sorts by the amount wants to see the largest.
void Grid::Choose(const std::function<void(Lines::Choice&)>& change)
{
    // If the table doesn't agree, the choice stays as it was and nothing is saved.
    if (!table->TakeOver()) return;
    Lines::Choice choice = lines->Chosen();
    change(choice);
    lines->Choose(choice);
    Keep();
    GoTop();
}

void Grid::SetOrder(int column, bool falling)
{
    Choose([&](Lines::Choice& choice) {
        const auto by = [column](const Lines::Order& order) { return order.column == column; };
        // A grouped column only turns its group. It needs no entry among the sorts, from which
        // Group removes it.
        if (const auto group = std::find_if(choice.groups.begin(), choice.groups.end(), by); group != choice.groups.end()) {
            group->falling = falling;
            return;
        }
        std::erase_if(choice.sorts, by);    // what was sorted before decides among equals
        choice.sorts.insert(choice.sorts.begin(), {column, falling});
        // After sorting by A, B and C, a sort by D leaves D, A, B.
        if (choice.sorts.size() > 3) choice.sorts.pop_back();
    });
}

// A click sorts, the next one turns the order.
void Grid::Sort(int column)
{
    for (const Lines::Order& group : lines->Chosen().groups)
        if (group.column == column) return SetOrder(column, !group.falling);
    const auto& sorts = lines->Chosen().sorts;
    // Falling is chosen only if the column already leads and rises. One that stood second begins
    // rising again, whatever its order was.
    SetOrder(column, !sorts.empty() && sorts[0].column == column && !sorts[0].falling);
}

void Grid::Group(int column, int level)
{
    Choose([&](Lines::Choice& choice) {
        const auto by = [column](const Lines::Order& order) { return order.column == column; };
        const auto now = std::find_if(choice.groups.begin(), choice.groups.end(), by);
        // The level was counted with the column still in its old place. With groups A, B, C and A
        // dropped on level 2, removing A shifts the others, so level 1 gives B, A, C.
        if (now != choice.groups.end() && now - choice.groups.begin() < level) --level;
        std::erase_if(choice.groups, by);
        std::erase_if(choice.sorts, by);
        // The menu passes 99, which is cut to the number of groups and so puts the column last.
        if (level >= 0) choice.groups.insert(choice.groups.begin() + std::min(level, int(choice.groups.size())), {column});
    });
    if (level >= 0) ShowGroupBox(true);
}

void Grid::ShowMenu(int column, const QPoint& at)
{
    // popup() returns at once, so the menu can't live on the stack; it deletes itself when it
    // closes.
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // Without a column, or on ticks and pictures, only Customize is offered.
    if (column >= 0 && !lines->Columns()[size_t(column)].Is(Ticks) && !lines->Columns()[size_t(column)].Is(Picture)) {
        if (table->IsSortable()) {
            menu->addAction(Icon("rising"), Tr("Sort Ascending"), this, [=, this] { SetOrder(column, false); });
            menu->addAction(Icon("falling"), Tr("Sort Descending"), this, [=, this] { SetOrder(column, true); });
            menu->addSeparator();
            const auto& by = lines->Chosen().groups;
            const bool grouped = std::any_of(by.begin(), by.end(), [&](const Lines::Order& order) { return order.column == column; });
            QAction* group = menu->addAction(Icon("group"), Tr("Group By This Column"), this, [=, this] { Group(column, grouped ? -1 : 99); });
            group->setCheckable(true);
            group->setChecked(grouped);
        }
        menu->addAction(Tr("Hide This Column"), this, [=, this] {
            columns.SetShown(column, false);
            Keep();
        });
        menu->addSeparator();
    }
    menu->addAction(Icon("sliders"), Tr("Customize..."), this, &Grid::Customize);
    menu->popup(at);
}

void Grid::Customize()
{
    columns.Choose(this);
    ShareWidth();
    Keep();
}

void Grid::ShowColumn(const QString& column, bool on)
{
    // The loop doesn't stop at the first match, so all fields over the same column are switched
    // together.
    for (int c = 0; c < lines->columnCount(); ++c)
        if (lines->Columns()[size_t(c)].column == column) columns.SetShown(c, on);
    Keep();
}

void Grid::ShowGroupBox(bool on)
{
    // isVisibleTo tells whether the box would show within the grid, which also works while the
    // grid itself isn't on the screen yet. The signal goes out only on a real change.
    if (on == groups->isVisibleTo(this)) return;
    groups->setVisible(on);
    emit GroupBoxShown(on);
}

void Grid::ShowFilters(bool on) { header.ShowFilters(on); }

// ---- ticks and searches

std::vector<Row> Grid::Ticked() const
{
    std::vector<Row> ticked;
    const int column = table->TickColumn();
    for (int row : lines->Rows())
        if (column >= 0 && lines->Value(row, column).toBool()) ticked.push_back(lines->Set()->At(row));
    return ticked;
}

ChosenRows Grid::Chosen() const
{
    ChosenRows chosen{Ticked()};
    const Row current = Current();
    if (chosen.rows.empty()) {
        if (current) chosen.rows.push_back(current);
        return chosen;
    }
    for (const Row& row : chosen.rows) chosen.inClosedGroups.insert(row.Id());
    // Rows that have a line are struck out, which leaves the ticked ones hidden in closed groups.
    for (int line = 0; line < lines->Count(); ++line) chosen.inClosedGroups.erase(lines->RowAt(line).Id());
    // Brings the current row to the front and keeps the order of the others: 1, 2, 3, 4 with 3
    // current becomes 3, 1, 2, 4.
    if (const auto at = std::ranges::find(chosen.rows, current); at != chosen.rows.end()) std::rotate(chosen.rows.begin(), at, at + 1);
    return chosen;
}

ChosenRows Grid::Take(Taking taking, const std::function<void()>& hear) const
{
    const auto take = [&] { return taking == AllChosen ? Chosen() : Current() ? ChosenRows{{Current()}} : ChosenRows(); };
    const auto keys = [this](const ChosenRows& chosen) {
        QStringList all;
        for (const Row& row : chosen.rows) all << KeyOf(row);
        all.sort();
        return all;
    };
    // hear() may change the list, so the choice is taken again after it and compared by key. The
    // keys are sorted, so another order alone is no difference. Without key columns only the
    // number of rows is compared.
    const QStringList before = keys(take());
    hear();
    ChosenRows now = take();
    Refuse(keys(now) != before, "Another user has changed this list. Please choose again.");
    return now;
}

void Grid::Tick(const std::vector<Row>& rows, bool on)
{
    const int column = table->TickColumn();
    if (column < 0) return;
    // The signal follows once after all rows, not for each of them.
    for (const Row& row : rows) row.Set(lines->Columns()[size_t(column)].column, on);
    Refresh();
    emit TicksChanged();
}

void Grid::TickAll(bool on)
{
    std::vector<Row> rows;
    for (const int row : lines->Rows()) rows.push_back(lines->Set()->At(row));
    Tick(rows, on);
}

// Takes the rows of the whole set and not lines->Rows() as TickAll does, so ticks on rows that the
// list leaves out go as well. A set must have been shown before.
void Grid::BeginWithoutTicks() { Tick(lines->Set()->Rows(), false); }

void Grid::Refresh()
{
    // Table and header paint on their viewports, so these have to be updated rather than the
    // widgets themselves.
    for (QWidget* part : {table->viewport(), header.viewport(), static_cast<QWidget*>(footer)}) part->update();
}

void Grid::Search(const QString& text)
{
    // Unlike Choose, this neither saves the choice nor goes to the top.
    Lines::Choice choice = lines->Chosen();
    choice.search = text;
    lines->Choose(choice);
}

bool Grid::Find(const QString& text, bool anywhere, bool next)
{
    std::vector<int> shown = columns.Shown();
    std::erase_if(shown, [&](int column) { return !lines->CanHold(column, text); });
    const QStringMatcher wanted(text, Qt::CaseInsensitive);
    const auto goIfFound = [&](int row) {
        const auto hit = std::ranges::find_if(shown, [&](int column) { return lines->Holds(row, column, wanted, anywhere); });
        if (hit == shown.end()) return false;
        lines->OpenGroups(row);
        table->GoTo(lines->LineOf(row), *hit);
        return true;
    };
    for (int line = next ? std::max(0, table->Current() + (Current() ? 1 : 0)) : 0; line < lines->Count(); ++line) {
        if (lines->At(line).kind == Lines::Record && goIfFound(lines->At(line).index)) return true;
        // Rows of closed groups are searched where they belong. A hit opens groups and shifts the
        // lines, so the loop must end with it.
        if (!lines->IsOpen(line) && std::ranges::any_of(lines->RowsBelow(line), goIfFound)) return true;
    }
    return false;
}
