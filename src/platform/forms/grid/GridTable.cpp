/*
 * Shows the lines of a Lines model, which are records, heads of groups and feet with totals, and
 * paints them itself, line by line and then cell by cell, at the places the GridHeader gives. Keys
 * and mouse end in a few steps: GoTo() changes the current line, Toggle() opens or closes a group,
 * Tick() sets the tick of a row, and Opened or Pressed tell the owner. Typed letters search for a
 * row through keyboardSearch(), and because a blank may either tick or belong to a name, it shares
 * typed, typedAt and tickedByBlank with TakeBlank(). The field marked holds the column that GoTo()
 * was sent to, or -1, and decides whether the list may move sideways.
 */
#include "platform/forms/grid/GridTable.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include "platform/system/Tr.h"
#include <QHeaderView>
#include <QHelpEvent>
#include <QScrollBar>
#include <QStyleOption>
#include <QTextDocument>
#include <QToolTip>

using namespace entity;

using namespace look;

namespace {
constexpr int gap = 7;

// Asked for at every cell, so both fonts are made once, at the first call, and handed out by
// reference.
const QFont& CellFont(bool semibold)
{
    static const QFont plain = Font(), strong = Font(13, true);
    return semibold ? strong : plain;
}

void PaintPicture(QPainter& painter, const QPixmap& picture, const QRect& place)
{
    // The size in logical pixels: at a ratio of 2, a picture of 32 pixels is 16 wide, and only so
    // does it end up in the middle.
    QRectF rect(QPointF(), picture.deviceIndependentSize());
    rect.moveCenter(QRectF(place).center());
    painter.drawPixmap(rect.topLeft(), picture);
}
}

GridTable::GridTable(const Fields& columns, QWidget* parent)
    : QTableView(parent), lines(*new Lines(columns, this)), header(new GridHeader(lines, this))
{
    setModel(&lines);
    setHorizontalHeader(header);
    setFrameShape(QFrame::NoFrame);
    setSelectionMode(SingleSelection);
    setSelectionBehavior(SelectRows);
    setEditTriggers(NoEditTriggers);
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerPixel);
    setTabKeyNavigation(false);
    // A widget of our own in the corner between the scroll bars, so that it can be given the same
    // ground as they have.
    setCornerWidget(new QWidget);
    for (QWidget* edge : std::initializer_list<QWidget*>{horizontalScrollBar(), verticalScrollBar(), cornerWidget()}) SetGround(edge, canvas);
    verticalHeader()->hide();
    verticalHeader()->setMinimumSectionSize(RowHeight());
    verticalHeader()->setDefaultSectionSize(RowHeight());
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
}

void GridTable::GoTo(int line, int column)
{
    // A line outside the list is ignored, -1 among them. Callers rely on that: a search that finds
    // nothing leaves the current row alone.
    if (line < 0 || line >= lines.Count()) return;
    // Set before the current index, because changing that may call scrollTo(), which looks at it.
    marked = column;
    // Without a column the current one is kept, or the first if there is no current cell yet.
    setCurrentIndex(CellFor(line, column >= 0 ? column : std::max(0, currentIndex().column())));
    viewport()->update();
}

// The keys find no way out of a hidden column, nor into the foot of a group.
QModelIndex GridTable::CellFor(int line, int column) const
{
    while (lines.At(line).kind == Lines::Foot) --line;
    // A shown column is left as it is; for a hidden one, the first shown in the user's order is
    // taken.
    for (int v = 0; isColumnHidden(column) && v < header->count(); ++v) column = header->logicalIndex(v);
    return lines.index(line, column);
}

int GridTable::TickColumn() const
{
    const Fields& columns = lines.Columns();
    const auto found = std::find_if(columns.begin(), columns.end(), [](const Field& f) { return f.Is(Ticks); });
    return found == columns.end() ? -1 : int(found - columns.begin());
}

void GridTable::Tick(int line)
{
    const int column = TickColumn();
    const Row row = lines.RowAt(line);
    if (column < 0 || !row) return;
    row.Set(lines.Columns()[size_t(column)].column, !row.Bit(lines.Columns()[size_t(column)].column));
    viewport()->update();
    emit TicksChanged();
}

// ---- painting

void GridTable::paintEvent(QPaintEvent* event)
{
    QPainter painter(viewport());
    const QRect wanted = event->rect();
    // The hint for an empty list appears only if an icon was set and the list is enabled. Below a
    // height of 90 the icon is left out and the text moves to the middle.
    if (!lines.Count()) {
        if (emptyIcon.isEmpty() || !isEnabled()) return;
        const QPoint middle = viewport()->rect().center();
        const bool isLow = viewport()->height() < 90;
        if (!isLow)
            PaintPicture(painter, Icon(emptyIcon, edge).pixmap({32, 32}, devicePixelRatioF()), QRect(middle.x() - 16, middle.y() - 34, 32, 32));
        painter.setFont(CellFont(false));
        painter.setPen(softInk);
        DrawText(painter, QRect(0, middle.y() + (isLow ? -LineHeight() / 2 : 8), viewport()->width(), LineHeight()), Qt::AlignCenter, Tr(emptyText));
        return;
    }
    int line = std::max(0, rowAt(wanted.top()));
    // The height is added before the line number grows, so y is always the top of the line about
    // to be painted. Each line gets the full width of the viewport, beyond the last column too.
    for (int y = rowViewportPosition(line); line < lines.Count() && y <= wanted.bottom(); y += rowHeight(line++))
        PaintLine(painter, line, {0, y, viewport()->width(), rowHeight(line)}, wanted);
}

void GridTable::PaintLine(QPainter& painter, int line, const QRect& place, const QRect& wanted)
{
    const Lines::Line& shown = lines.At(line);
    const bool chosen = line == Current();
    painter.fillRect(place, palette().color(chosen ? QPalette::Highlight : shown.kind == Lines::Head ? QPalette::AlternateBase : QPalette::Base));
    painter.fillRect(QRect(place.left(), place.bottom(), place.width(), 1), shown.kind == Lines::Foot ? look::line : rowLine);
    const int base = place.top() + (place.height() - LineHeight()) / 2 + QFontMetrics(CellFont(false)).ascent();
    if (shown.kind == Lines::Head) {
        // Reckoned from the edge of the window and not from a column, so heads don't move sideways
        // with the cells; each level is 16 further in.
        const int x = margin + 16 * shown.level;
        static const QIcon open = Icon("down"), closed = Icon("right");
        PaintPicture(painter, (lines.IsOpen(line) ? open : closed).pixmap({16, 16}, devicePixelRatioF()), {x, place.top(), 16, place.height()});
        painter.setFont(CellFont(true));
        painter.setPen(ink);
        painter.drawText(x + 24, base, lines.HeadText(line));
        return;
    }
    QColor rowInk = ink;
    // A colour on the column of ticks holds for the text of the whole row. PaintCell() puts a
    // cell's own colour before it.
    if (const int tick = TickColumn(); shown.kind == Lines::Record && tick >= 0 && lines.Columns()[size_t(tick)].colour)
        if (const QColor colour = lines.Columns()[size_t(tick)].colour->of(lines.RowAt(line)); colour.isValid()) rowInk = colour;
    // Goes by visual index, thus from left to right, which is why the first cell beyond the wanted
    // part can end the loop. visualIndexAt() gives -1 where there is no column.
    for (int v = std::max(0, header->visualIndexAt(wanted.left())); v < header->count(); ++v) {
        const int column = header->logicalIndex(v);
        if (header->isSectionHidden(column)) continue;
        const QRect cell = header->CellRect(column, place.top(), place.height());
        if (cell.left() > wanted.right()) break;
        PaintCell(painter, line, column, cell, rowInk);
    }
}

void GridTable::PaintCell(QPainter& painter, int line, int column, const QRect& place, const QColor& rowInk)
{
    const Field& field = lines.Columns()[size_t(column)];
    const Lines::Line& shown = lines.At(line);
    const bool isFoot = shown.kind == Lines::Foot, isCurrent = line == Current() && column == currentIndex().column();
    // A list that is typed into frames its current cell while it has the focus; any other frames
    // only a cell that GoTo() was expressly sent to.
    if (isCurrent && (IsTypedInto() ? hasFocus() : marked == column)) PaintBox(painter, place.adjusted(0, 0, 0, -1), Qt::transparent, leaf, 2);
    if (!isFoot && (field.Is(Ticks) || lines.ColumnType(column) == Type::Bit)) {
        const bool on = lines.Value(shown.index, column).toBool();
        // A box is drawn where it can be changed. A bit that is only shown gets a bare tick when
        // set and nothing when not.
        if (field.Is(Ticks) || (IsTypedInto() && !field.Is(ReadOnly))) {
            QStyleOption tick;
            tick.state = QStyle::State_Enabled | (on ? QStyle::State_On : QStyle::State_Off);
            // In the column of ticks the box stands at the right, reckoned as in the header, so
            // that it lies straight under the tick for all rows.
            tick.rect = QRect(field.Is(Ticks) ? place.right() - 15 - gap : place.left() + gap, place.center().y() - 7, 16, 16);
            style()->drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &tick, &painter, this);
        } else if (on) {
            static const QIcon tick = Icon("tick", leaf);
            PaintPicture(painter, tick.pixmap({16, 16}, devicePixelRatioF()), {place.left() + gap, place.top(), 16, place.height()});
        }
        return;
    }
    if (!isFoot && field.Is(Picture)) {
        if (lines.RowAt(line).Has(field.column)) PaintPicture(painter, Icon("clip", softInk).pixmap({15, 15}, devicePixelRatioF()), place);
        return;
    }
    QColor own = !isFoot && field.colour ? field.colour->of(lines.RowAt(line)) : QColor();
    // Must come before the next line: here a valid colour can only have come from field.colour, so
    // its strong can be read.
    const bool strong = isFoot || field.press || (own.isValid() && field.colour->strong);
    if (!isFoot && field.press) own = leaf;    // it can be pressed
    painter.setFont(CellFont(strong));
    painter.setPen(own.isValid() ? own : rowInk);
    PaintText(painter, place, isFoot ? lines.FootText(line, column) : lines.Text(shown.index, column), lines.IsRight(column));
}

void GridTable::PaintText(QPainter& painter, const QRect& cell, const QString& text, bool right)
{
    if (text.isEmpty()) return;
    const QFontMetrics metrics = painter.fontMetrics();
    // In a cell from 100 to 179 the room is 66. A text 40 wide, aligned to the right, begins at
    // 179 + 1 - 7 - 40 = 133 and ends a gap before the edge. One wider than the room is cut at its
    // end and begins at the left, whatever the alignment.
    const int room = cell.width() - 2 * gap, base = cell.top() + (cell.height() - metrics.height()) / 2 + metrics.ascent();
    const int width = metrics.horizontalAdvance(text);
    if (width > room)
        painter.drawText(cell.left() + gap, base, metrics.elidedText(text, Qt::ElideRight, room));
    else
        painter.drawText(right ? cell.right() + 1 - gap - width : cell.left() + gap, base, text);
}

void GridTable::scrollContentsBy(int dx, int dy)
{
    QTableView::scrollContentsBy(dx, dy);
    // Qt moves the pixels already painted and asks only for the strip laid bare, which would carry
    // the heads along.
    if (dx) viewport()->update();    // the heads of the groups stay where they are
}

// Going to another row leaves the list where it was moved sideways.
void GridTable::scrollTo(const QModelIndex& index, ScrollHint hint)
{
    // Qt may scroll both ways to show the cell. The sideways place is put back, unless the list is
    // typed into or GoTo() named a column, when that very cell must come into sight.
    const int x = horizontalScrollBar()->value();
    QTableView::scrollTo(index, hint);
    if (!IsTypedInto() && marked < 0) horizontalScrollBar()->setValue(x);
}

bool GridTable::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip) return QTableView::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const QModelIndex at = indexAt(help->pos());
    const QString text = at.isValid() && lines.At(at.row()).kind == Lines::Record ? lines.Text(lines.At(at.row()).index, at.column()) : QString();
    // Only a text that doesn't fit gets a tip. For the others an empty text is passed, which hides
    // a tip still showing.
    const bool cut = !text.isEmpty() && QFontMetrics(CellFont(false)).horizontalAdvance(text) > columnWidth(at.column()) - 2 * gap;
    // Turned into rich text so that long texts wrap, and with its special characters escaped, so
    // that a "<" in the data is shown as it is.
    QToolTip::showText(help->globalPos(), cut ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : QString(), this, visualRect(at));
    return true;
}

// ---- keys and mouse

void GridTable::keyPressEvent(QKeyEvent* event)
{
    const int line = Current();
    const bool onHead = line >= 0 && lines.At(line).kind == Lines::Head;
    // This range of Qt's key codes holds Home, End, the four arrows and both page keys.
    if (event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown) typed.clear();    // He has left the name that he was typing.
    const auto scroll = [&](int step) { horizontalScrollBar()->setValue(horizontalScrollBar()->value() + step); };
    // With Ctrl or Alt held, the keys go on to QTableView.
    if (!(event->modifiers() & ~(Qt::KeypadModifier | Qt::ShiftModifier))) {
        switch (event->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter: return onHead ? lines.Toggle(line) : emit Opened();
        case Qt::Key_Space: return onHead ? lines.Toggle(line) : TakeBlank(line);
        case Qt::Key_Left:
        case Qt::Key_Right:
            if (!onHead) return scroll(event->key() == Qt::Key_Left ? -100 : 100);
            // Left closes an open group and Right opens a closed one; in the other two cases
            // nothing happens.
            return lines.IsOpen(line) == (event->key() == Qt::Key_Left) ? lines.Toggle(line) : void();
        case Qt::Key_Home: return GoTo(0);
        case Qt::Key_End: return GoTo(lines.Count() - 1);
        default: break;
        }
    }
    // The keys left over go to QTableView without a marked column, so moving up and down keeps the
    // sideways place.
    marked = -1;
    QTableView::keyPressEvent(event);
}

// A pause of more than a second ends the word, and the next letter begins a new one.
bool GridTable::IsTyping() const { return !typed.isEmpty() && QDateTime::currentMSecsSinceEpoch() - typedAt <= 1000; }

// Typed letters go to the first row that has a text beginning with them, the columns from left to right.
void GridTable::keyboardSearch(const QString& letters)
{
    // Taken and reset at once: only the first letter after a blank may decide what it meant.
    const int blank = std::exchange(tickedByBlank, -1);
    // After "Anil" and a blank, the row found is ticked and typed is "Anil ". If an R follows and
    // some row begins with "Anil R", the blank belonged to the name and the tick is taken back by
    // a second Tick(). If none does, the tick stays and R begins a new word.
    if (!IsTyping() || (blank >= 0 && LineBeginning(typed + letters) < 0))
        typed.clear();
    else if (blank >= 0)
        Tick(blank);    // The blank stood in a name.
    typed += letters;
    typedAt = QDateTime::currentMSecsSinceEpoch();
    GoTo(LineBeginning(typed));
}

// It ticks the row, or stands in a name: "Anil Rao". Behind letters that have found a row, only the next one tells.
void GridTable::TakeBlank(int line)
{
    const bool isTyping = IsTyping(), isFound = isTyping && LineBeginning(typed) >= 0;
    // Outside a word the blank just ticks. In a word that has found a row it ticks for the time
    // being, and in one that has found none it is only added to the text.
    if (!isTyping || isFound) Tick(line);
    tickedByBlank = isFound ? line : -1;
    if (isTyping) typed += ' ';
}

int GridTable::LineBeginning(const QString& text) const
{
    // The columns are the outer loop, so a match far down in the first column goes before one at
    // the top of the second.
    for (int v = 0; v < header->count(); ++v) {
        const int column = header->logicalIndex(v);
        if (isColumnHidden(column)) continue;
        for (int line = 0; line < lines.Count(); ++line)
            if (lines.At(line).kind == Lines::Record && lines.Text(lines.At(line).index, column).startsWith(text, Qt::CaseInsensitive)) return line;
    }
    return -1;
}

// A line runs across the window, so a click beyond its last column chooses it as well.
void GridTable::mousePressEvent(QMouseEvent* event)
{
    const QPoint at = event->position().toPoint();
    // Taken before QTableView handles the press, since that may scroll the list under the pointer.
    const int line = rowAt(at.y()), column = columnAt(at.x());
    marked = -1;
    QTableView::mousePressEvent(event);
    // Beyond the last column there is no cell for QTableView to choose, but the line is still
    // known by its height.
    if (line >= 0 && column < 0) GoTo(line);
    // Any button chooses the line; only the left one opens groups, ticks or presses.
    if (line < 0 || event->button() != Qt::LeftButton) return;
    if (lines.At(line).kind == Lines::Head) return lines.Toggle(line);
    if (column < 0) return;
    const Field& field = lines.Columns()[size_t(column)];
    if (field.Is(Ticks)) return Tick(line);
    if (field.press && lines.RowAt(line)) emit Pressed(column);
}

void GridTable::mouseDoubleClickEvent(QMouseEvent* event)
{
    const QPoint at = event->position().toPoint();
    const int line = rowAt(at.y()), column = columnAt(at.x());
    // On a tick, a head or empty ground a double click is just a second press, so two quick clicks
    // tick and untick again. Only a record is opened.
    if (line < 0 || (column >= 0 && lines.Columns()[size_t(column)].Is(Ticks)) || !lines.RowAt(line)) return mousePressEvent(event);
    emit Opened();
}
