#include "platform/forms/grid/GridCells.h"
#include "platform/data/UndoLog.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/Editors.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include "platform/system/Tr.h"
#include <QLineEdit>
#include <QMenu>
#include <QScopedValueRollback>

using namespace entity;

namespace {
// "Click here to add a new row".
class AddingRow : public QWidget {
public:
    AddingRow(QWidget* lines, const std::function<void()>& press) : press(press)
    {
        setObjectName("AddingRow");
        setFixedHeight(look::RowHeight());
        setCursor(Qt::PointingHandCursor);
        setFocusPolicy(Qt::ClickFocus);
        setFocusProxy(lines);    // whatever was being typed elsewhere is left
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), palette().base());
        painter.fillRect(0, 0, width(), 1, look::rowLine);
        if (!isEnabled()) return;
        constexpr int icon = 16, gap = 8;
        Icon("add", look::leaf).paint(&painter, look::margin, (height() - icon) / 2, icon, icon);
        painter.setPen(look::softInk);
        look::DrawText(painter, rect().adjusted(look::margin + icon + gap, 0, 0, 0), Qt::AlignVCenter, Tr("Click here to add a new row"));
    }
    void mousePressEvent(QMouseEvent* event) override
    {
        if (event->button() == Qt::LeftButton) press();
    }

private:
    const std::function<void()> press;
};
}

GridCells::GridCells(const Field& field, const Editor::Place& place)
    : GridTable(field.fields), field(field), place(place), set(place.module.Set(field.column))
{
    SetEmptyIcon({});
    lines.textOf = [this](const Field& column, Row row) { return column.pick ? NameIn(names, column, row) : ShownText(column, this->place, row); };
}

QString GridCells::NameIn(Names& known, const Field& column, Row row) const
{
    const std::pair key(column.column, row.Value(EntityModule::ColumnOf(column.column)).toString());
    if (isPainting && !known.contains(key)) return {};    // It comes with Follow.
    if (!known.contains(key)) known[key] = ShownText(column, place, row);
    return known[key];
}

void GridCells::paintEvent(QPaintEvent* event)
{
    const QScopedValueRollback painting(isPainting, true);
    GridTable::paintEvent(event);
}

QWidget* GridCells::UnderLines()
{
    return MayAdd() ? new AddingRow(this, [this] { AddByClick(); }) : nullptr;
}

bool GridCells::CanEnter(int line, int column) const
{
    const Field& cell = lines.Columns()[size_t(column)];
    const Row row = lines.RowAt(line);
    return row && !isColumnHidden(column) && !cell.Is(ReadOnly) && !field.Is(ReadOnly) && (!cell.only || cell.only->holds(row));
}

int GridCells::Next(int line, int at, int by) const
{
    for (at += by; at >= 0 && at < header->count(); at += by)
        if (const int column = header->logicalIndex(at); CanEnter(line, column)) return column;
    return -1;
}

// A new line that comes with its date or its tick begins behind it, since Enter in the first cell leaves the grid.
int GridCells::First(int line) const
{
    const int first = Next(line, -1, 1);
    const Row row = lines.RowAt(line);
    const auto isGiven = [&] {
        const Type type = lines.ColumnType(first);
        return type == Type::Bit || (type == Type::Date && row.Has(lines.Columns()[size_t(first)].column));
    };
    const int second = first >= 0 && IsSpare(row) && isGiven() ? Next(line, header->visualIndex(first), 1) : -1;
    return second >= 0 ? second : first;
}

// ---- the open cell

void GridCells::Open(int line, int column)
{
    Close();
    GoTo(line, column);
    scrollTo(currentIndex(), EnsureVisible);
    setFocus(Qt::NoFocusReason);
    const Field& cell = lines.Columns()[size_t(column)];
    if (!CanEnter(line, column) || cell.press || lines.ColumnType(column) == Type::Bit) return;
    Field inSet = cell;
    inSet.column = field.column + '.' + cell.column;
    editor = Editor::Make(inSet, place, viewport());
    editor->isCell = true;
    editor->setAutoFillBackground(true);
    editor->Show(lines.RowAt(line));
    connect(editor, &Editor::Refused, this, &GridCells::Refused);
    editor->focusProxy()->installEventFilter(this);
    updateGeometries();
    editor->show();
    editor->setFocus(Qt::TabFocusReason);
    if (auto* text = qobject_cast<QLineEdit*>(editor->focusProxy())) {    // also right after a message
        if (lines.IsRight(column)) text->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        text->end(false);
        text->home(true);    // selected backwards, so that what is too long shows its beginning
    }
}

void GridCells::Close()
{
    if (!editor) return;
    Editor* closed = editor;
    editor = nullptr;
    // First, since hiding would hand it on. Right after a message the window isn't active yet.
    if (closed->isAncestorOf(window()->focusWidget())) setFocus(Qt::NoFocusReason);
    closed->hide();
    closed->deleteLater();
}

void GridCells::updateGeometries()
{
    GridTable::updateGeometries();
    if (!editor) return;
    const QRect cell = visualRect(currentIndex());
    editor->setGeometry(header->CellRect(currentIndex().column(), cell.top(), cell.height()).adjusted(0, 0, 0, -1));
}

void GridCells::reset()
{
    Close();
    GridTable::reset();
}

void GridCells::Follow()
{
    Names now;
    for (const Field& column : lines.Columns())
        if (column.pick)
            for (const Row& row : set.Rows()) NameIn(now, column, row);
    names = now;    // If the server is away, the former ones stay.
    viewport()->update();
    if (!editor) return;
    if (const Row row = lines.RowAt(Current())) editor->Show(row);
}

void GridCells::Forget()
{
    if (editor) editor->Forget();
    Close();
}

// ---- from cell to cell and from line to line

bool GridCells::TakeOver()
{
    if ((editor && !editor->TakeOver()) || !LeaveLine()) return false;
    Close();
    return true;
}

// A line that nobody typed into goes here, too. Else its cell would stay open, on the line that takes its place.
bool GridCells::TakeOverSoFar()
{
    if (editor && !editor->TakeOverSoFar()) return false;
    const Row row = lines.RowAt(Current());
    return IsTyped() || !row || !IsSpare(row) || LeaveLine();
}

// A line that nobody typed into goes; another one is checked.
bool GridCells::LeaveLine()
{
    const int line = Current();
    const Row row = lines.RowAt(line);
    if (!row) return true;
    if (IsSpare(row)) {
        Close();
        return Try([&] { set.Remove(row); });
    }
    return Try([&] { set.Post(row); }, [&](const QString& name) { OpenCell(row, EntityModule::ColumnOf(name)); });
}

void GridCells::OpenCell(Row row, const QString& column)
{
    const Fields& columns = lines.Columns();
    const auto at = std::find_if(columns.begin(), columns.end(), [&](const Field& f) { return f.column == column; });
    Open(lines.LineOf(set.IndexOf(row)), at == columns.end() ? std::max(0, currentIndex().column()) : int(at - columns.begin()));
}

// An empty line that the list's filter hides at once goes again: Enter would look for it for ever, adding more.
bool GridCells::AddLine()
{
    const int before = lines.Count();
    Row added;
    if (!MayAdd() || !Try([&] { added = set.Add(); })) return false;
    if (lines.Count() > before) return true;
    Try([&] { set.Remove(added); });
    return false;
}

void GridCells::RemoveLine()
{
    const Row row = lines.RowAt(Current());
    if (!row || !MayAdd()) return;
    if (!row.IsUntouched() && !ask->MayLose((Tr("Delete record?") + '\n' + lines.Naming(set.IndexOf(row))).trimmed())) return;
    Forget();
    Try([&] { set.Remove(row); });
}

bool GridCells::Step(int by)
{
    const bool typed = IsTyped();    // perhaps what stood there already
    if (editor && !editor->TakeOver()) return true;
    int line = Current(), column = Next(line, header->visualIndex(currentIndex().column()), by);
    const bool isFirst = First(line) == currentIndex().column();
    if (by > 0 && isFirst && !typed && IsSpare(lines.RowAt(line))) column = -1;
    while (column < 0) {
        const bool goes = IsSpare(lines.RowAt(line));
        if (by < 0 && line == 0 && !goes) {    // What an unfinished line lacks may follow from a field above the grid.
            Close();
            return false;
        }
        if (!LeaveLine()) return true;
        line += by;
        if (line < 0 || (by > 0 && goes) || (line >= lines.Count() && !AddLine())) return false;
        column = by > 0 ? First(line) : Next(line, header->count(), by);
        if (column < 0 && !field.Is(Ticks) && lines.RowAt(line).IsNew()) return false;
    }
    Open(line, column);
    return true;
}

void GridCells::Press(int line, int column)
{
    const Field& cell = lines.Columns()[size_t(column)];
    const Row row = lines.RowAt(line);
    if (!CanEnter(line, column)) return;
    Try([&] { cell.press ? cell.press->run(row, place.screens) : row.Set(cell.column, !row.Bit(cell.column)); });
    Follow();
}

void GridCells::keyPressEvent(QKeyEvent* event)
{
    const int column = currentIndex().column();
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: {
        const Row typed = IsTyped() ? lines.RowAt(Current()) : Row();
        if (!Step(1)) event->ignore();
        if (set.IndexOf(typed) >= 0 && !IsTyped()) emit Entered(typed, lines.Columns()[size_t(column)].column);
        return;
    }
    case Qt::Key_Up:
    case Qt::Key_Down: {
        const int line = Current() + (event->key() == Qt::Key_Up ? -1 : 1);
        if ((editor && !editor->TakeOver()) || line < 0 || !LeaveLine()) return;
        if (line < lines.Count())
            Open(line, column >= 0 ? column : std::max(0, First(line)));    // After a new reading no cell is the current one.
        else if (AddLine())
            Open(lines.Count() - 1, std::max(0, First(lines.Count() - 1)));
        return;
    }
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: {
        if (event->modifiers() & Qt::ControlModifier) break;    // turns the dialog's pages
        if (!TakeOver() || !lines.Count()) return;
        const int page = viewport()->height() / look::RowHeight(), line = Current() + (event->key() == Qt::Key_PageUp ? -page : page);
        return Open(std::clamp(line, 0, lines.Count() - 1), std::max(0, column));
    }
    case Qt::Key_Space:
        if (!editor && column >= 0) Press(Current(), column);
        return;
    case Qt::Key_Delete:
        if (event->modifiers() & Qt::ControlModifier) return RemoveLine();
        break;
    case Qt::Key_Escape:
        if (!IsTyped()) break;
        editor->Forget();
        return Follow();
    }
    event->ignore();
}

// In a text box Ctrl+Delete would remove a word.
bool GridCells::eventFilter(QObject* watched, QEvent* event)
{
    const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
    if (!key || key->key() != Qt::Key_Delete || !(key->modifiers() & Qt::ControlModifier)) return GridTable::eventFilter(watched, event);
    RemoveLine();
    return true;
}

bool GridCells::focusNextPrevChild(bool next) { return Step(next ? 1 : -1) || GridTable::focusNextPrevChild(next); }

void GridCells::focusInEvent(QFocusEvent* event)
{
    GridTable::focusInEvent(event);
    if (editor) return editor->setFocus(event->reason());
    const Qt::FocusReason by = event->reason();
    if (by != Qt::TabFocusReason && by != Qt::BacktabFocusReason && by != Qt::OtherFocusReason) return;
    if (!lines.Count() && !AddLine()) return;
    const bool back = by == Qt::BacktabFocusReason;
    const int line = back ? lines.Count() - 1 : 0, column = back ? Next(line, header->count(), -1) : First(line);
    if (column >= 0) Open(line, column);
}

void GridCells::mousePressEvent(QMouseEvent* event)
{
    const QPoint at = event->position().toPoint();
    if (rowAt(at.y()) < 0) return AddByClick();
    if ((editor && !editor->TakeOver()) || !Editor::TakeOverLeft()) return;
    if (rowAt(at.y()) != Current() && !LeaveLine()) return;
    const int line = rowAt(at.y());    // the line left may be gone
    if (line < 0) return AddByClick();
    const bool isInCell = columnAt(at.x()) >= 0;
    const int column = isInCell ? columnAt(at.x()) : First(line);
    if (column < 0) return;
    Open(line, column);
    if (event->button() == Qt::LeftButton && !editor && isInCell) Press(line, column);
}

void GridCells::AddByClick()
{
    if ((editor && !editor->TakeOver()) || !Editor::TakeOverLeft() || !LeaveLine() || !AddLine()) return;
    const int line = lines.Count() - 1;
    if (const int column = First(line); column >= 0) Open(line, column);
}

// The line's own menu. Where lines can't be deleted, the dialog shows its menu.
void GridCells::contextMenuEvent(QContextMenuEvent* event)
{
    if (!MayAdd() || !lines.RowAt(Current())) return event->ignore();
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(Icon("delete"), Tr("Delete"), Qt::CTRL | Qt::Key_Delete, this, &GridCells::RemoveLine);
    menu->popup(event->globalPos());
}

// ---- among the fields of a page

namespace {
// A grid that declares the hidden column IsFilteredOut has its filter row while the dialog's field EnableFilter is ticked. That column
// tells the save which lines the filters hide.
void FollowFilters(Grid& grid, EntityModule& module, RecordSet& set)
{
    for (const auto signal : {&EntityModule::Shown, &EntityModule::Waved})
        QObject::connect(&module, signal, &grid, [&] { grid.ShowFilters(module.Set().Current().Bit("EnableFilter")); });
    const auto mark = [&] {
        std::vector<bool> hidden(size_t(set.Count()), true);
        for (const int row : grid.Shown().Rows()) hidden[size_t(row)] = false;
        Row marked;
        {
            const QScopedValueRollback noRules(set.changed, {});
            const QScopedValueRollback noChange(set.onlyExtra, true);
            for (int row = 0; row < set.Count(); ++row) {
                if (set.At(row).Bit("IsFilteredOut") == hidden[size_t(row)]) continue;
                marked = set.At(row);
                marked["IsFilteredOut"] = bool(hidden[size_t(row)]);
            }
        }
        if (!marked) return;
        // Rules may count the lines that are left. They wake once for all lines, and the marks are no entries of the user's.
        const QScopedValueRollback began(set.host->undo->began, set.host->undo->Now());
        set.changed(marked, "IsFilteredOut", !marked.Bit("IsFilteredOut"));
    };
    QObject::connect(&grid.Shown(), &QAbstractItemModel::modelReset, &grid, mark);
}
}

LinesEditor::LinesEditor(const Field& field, const Place& place, QWidget* parent) : LinesEditor(field, place, new GridCells(field, place), parent) {}

LinesEditor::LinesEditor(const Field& field, const Place& place, GridCells* cells, QWidget* parent)
    : Editor(field, place, new Grid(cells), parent), cells(cells)
{
    RecordSet& set = place.module.Set(field.column);
    static_cast<Grid*>(control)->Show(&set);
    connect(&set, &QAbstractItemModel::modelReset, this, &QWidget::updateGeometry);    // the columns are known now
    connect(&set, &QAbstractItemModel::rowsInserted, this, [this] {
        if (!isVisible()) updateGeometry();    // A dialog opens as high as its rows need, and keeps its size then.
    });
    connect(&place.module, &EntityModule::Shown, this, [this, &set] {    // The rules have filled the figures since the set was read.
        static_cast<Grid*>(control)->Show(&set);
        updateGeometry();
    });
    if (std::ranges::count(field.fields, QString("IsFilteredOut"), &Field::column)) FollowFilters(*static_cast<Grid*>(control), place.module, set);
    layout()->setContentsMargins(1, 1, 1, 1);
    setMinimumHeight(look::HeaderHeight() + 6 * look::RowHeight());
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    connect(cells, &GridCells::Refused, this, &Editor::Refused);
}

void LinesEditor::Refuse(const QString& cell)
{
    if (const Row row = place.module.Set(field.column).Current())
        cells->OpenCell(row, cell);
    else
        cells->setFocus(Qt::TabFocusReason);    // begins a line
}

QSize LinesEditor::sizeHint() const
{
    const int most = 14;
    const int whole = static_cast<Grid*>(control)->Columns().WholeWidth() + style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    return {std::min(std::max(cells->Header().length(), whole) + 2, 1180),
            std::max(minimumHeight(), look::HeaderHeight() + (std::min(place.module.Set(field.column).Count(), most) + 1) * look::RowHeight() + 2)};
}

void LinesEditor::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(look::edge);
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
