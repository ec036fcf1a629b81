/*
 * Paints the captions with their sort arrow, shared headings and the tick for all rows, and
 * handles the mouse itself instead of leaving it to QHeaderView. A left press either takes hold of
 * a column's edge (resizing) or arms the CaptionDrag; moves then widen the column or carry the
 * caption, and the release ends it with Resized, Dropped, Sort or TickAll. Sorting, dropping and
 * ticking are only signalled, while the filter boxes write their text into the choice of the lines
 * directly. Columns are meant by logical index throughout; visual indexes serve only to find
 * neighbours.
 */
#include "platform/forms/grid/GridHeader.h"
#include "platform/forms/grid/Lines.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QStyleOption>

using namespace entity;

namespace {
constexpr int gap = 7;    // beside the text of a cell, as in the list
// The heading above the caption, empty if there is none: "Units|Sale" gives "Units", and the
// caption below it is read elsewhere as section('|', -1), "Sale".
QString Shared(const QString& caption) { return caption.contains('|') ? caption.section('|', 0, 0) : QString(); }
}

// ---- dragging a caption

void CaptionDrag::Press(int pressed, const QPoint& at)
{
    column = pressed;
    from = at;
}

bool CaptionDrag::Move(QWidget* window, const QString& caption, const QPoint& at)
{
    // The distance counts only until the label exists. After that the caption stays in the hand
    // even if it is brought back to where it was pressed.
    if (column < 0 || (!label && (at - from).manhattanLength() < QApplication::startDragDistance())) return false;
    if (!label) {
        const QFont font = look::Font(12, true);
        const qreal scale = window->devicePixelRatioF();
        // Made in device pixels and then told its ratio, so that the painting below can reckon in
        // logical ones: at a scale of 2, a chip 100 wide gets 200 pixels and stays sharp.
        QPixmap chip(QSize(QFontMetrics(font).horizontalAdvance(caption) + 24, look::RowHeight()) * scale);
        chip.setDevicePixelRatio(scale);
        chip.fill(Qt::transparent);
        QPainter painter(&chip);
        const QRect all(QPoint(), chip.deviceIndependentSize().toSize());
        look::PaintBox(painter, all, look::paper, look::edge);
        painter.setFont(font);
        painter.setPen(look::ink);
        look::DrawText(painter, all, Qt::AlignCenter, caption);
        painter.end();
        // A child of the whole window, not of the band or header it came from, so that it can be
        // carried across both. Drop() deletes it.
        label = new QLabel(window);
        label->setPixmap(chip);
        label->adjustSize();
        label->show();
    }
    label->move(window->mapFromGlobal(at) + QPoint(8, 8));
    return true;
}

int CaptionDrag::Drop()
{
    // The label is what tells a drag from a click: without one the answer is -1, even though a
    // column was pressed.
    const int dropped = label ? column : -1;
    delete label;
    label = nullptr;
    column = -1;
    return dropped;
}

// ---- the header

GridHeader::GridHeader(Lines& lines, QWidget* parent) : QHeaderView(Qt::Horizontal, parent), lines(lines)
{
    setFont(look::Font(12, true));
    setMinimumSectionSize(24);
    setHighlightSections(false);
    setMouseTracking(true);
}

int GridHeader::CaptionHeight() const
{
    // One shown column with a heading above it is enough to make room for a second line over all
    // of them.
    for (int i = 0; i < count(); ++i)
        if (!isSectionHidden(i) && !Shared(lines.Columns()[size_t(i)].caption).isEmpty()) return look::HeaderHeight() + look::LineHeight() + 2;
    return look::HeaderHeight();
}

QSize GridHeader::sizeHint() const { return {QHeaderView::sizeHint().width(), CaptionHeight() + (ShowsFilters() ? look::RowHeight() + 4 : 0)}; }

int GridHeader::CaptionWidth(int column) const
{
    const auto& sorts = lines.Chosen().sorts;
    // Only the first sort has an arrow. Its 13 pixels are reserved here, and paintSection() goes
    // back from this width to find the place behind the text.
    const int arrow = !sorts.empty() && sorts[0].column == column ? 13 : 0;
    return fontMetrics().horizontalAdvance(lines.Columns()[size_t(column)].caption.section('|', -1)) + arrow + 2 * gap + 1;
}

int GridHeader::ShareOfHeading(int column) const
{
    const Fields& fields = lines.Columns();
    const QString shared = Shared(fields[size_t(column)].caption);
    if (shared.isEmpty()) return 0;
    const auto under = std::count_if(fields.begin(), fields.end(), [&](const auto& field) { return Shared(field.caption) == shared; });
    // The division rounds down, so each share gets one pixel more: 100 pixels over 3 columns give
    // 34 each, 102 together, and the heading fits.
    return (fontMetrics().horizontalAdvance(shared) + 2 * gap) / int(under) + 1;
}

int GridHeader::Lead(int column) const
{
    // Asks for the first shown column in the user's order, not the first one defined. Since every
    // text begins a gap inside its cell, a lead of margin - gap puts the first text exactly at the
    // margin.
    for (int v = visualIndex(column) - 1; v >= 0; --v)
        if (!isSectionHidden(logicalIndex(v))) return 0;
    return look::margin - gap;
}

QRect GridHeader::CellRect(int column, int top, int height) const
{
    const int lead = Lead(column);
    return {sectionViewportPosition(column) + lead, top, sectionSize(column) - lead, height};
}

// The place of a heading over several columns.
QRect GridHeader::SharedRect(int column, const QRect& rect) const
{
    const QString shared = Shared(lines.Columns()[size_t(column)].caption);
    QRect all = rect;
    // Grows the rectangle to the left and then to the right. Hidden columns are stepped over, and
    // the first one with another heading ends the walk, so columns of one heading that were moved
    // apart get it once for each group of neighbours.
    for (int step : {-1, 1})
        for (int v = visualIndex(column) + step; v >= 0 && v < count(); v += step) {
            const int other = logicalIndex(v);
            if (isSectionHidden(other)) continue;
            if (Shared(lines.Columns()[size_t(other)].caption) != shared) break;
            step < 0 ? all.setLeft(all.left() - sectionSize(other)) : all.setRight(all.right() + sectionSize(other));
        }
    return all;
}

void GridHeader::paintSection(QPainter* painter, const QRect& rect, int column) const
{
    using namespace look;
    const Field& field = lines.Columns()[size_t(column)];
    painter->fillRect(rect, palette().alternateBase());
    painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, line);
    // The column's own caption takes the lower part of the caption area; a shared heading stands
    // above it and the filter box below.
    QRect place = CellRect(column, rect.top() + CaptionHeight() - HeaderHeight(), HeaderHeight());
    if (field.Is(Ticks)) {
        QStyleOption tick;
        const auto& rows = lines.Rows();
        // Without the test for rows an empty list would show the tick as set, since all_of() is
        // true of nothing.
        const bool all = !rows.empty() && std::all_of(rows.begin(), rows.end(), [&](int row) { return lines.Value(row, column).toBool(); });
        tick.state = QStyle::State_Enabled | (all ? QStyle::State_On : QStyle::State_Off);
        tick.rect = QRect(place.right() - 15 - gap, place.center().y() - 7, 16, 16);
        return style()->drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &tick, painter, this);
    }
    if (column == target) painter->fillRect(rect.left(), rect.top(), 2, rect.height(), leaf);
    painter->setFont(font());
    painter->setPen(softInk);
    if (const QString shared = Shared(field.caption); !shared.isEmpty()) {
        const QRect all = SharedRect(column, rect);
        // Every column under the heading draws the whole of it, cut to its own section. The pieces
        // join into one centred text, whichever of the sections is painted anew.
        painter->setClipRect(rect);
        DrawText(*painter, QRect(all.left(), rect.top() + 5, all.width(), LineHeight()), Qt::AlignCenter, shared);
        painter->fillRect(QRect(all.left() + gap, place.top() + 2, all.width() - 2 * gap, 1), edge);
    }
    place.adjust(gap, 0, -gap, 0);
    const auto& sorts = lines.Chosen().sorts;
    const bool right = lines.IsRight(column);
    if (!sorts.empty() && sorts[0].column == column) {
        // In a column aligned to the right the arrow stands at the left end. Otherwise it follows
        // the text, but no further than the right edge, so that a narrow column cuts its caption
        // and keeps the arrow.
        const int x = right ? place.left() : std::min(place.left() + CaptionWidth(column) - 2 * gap - 9, place.right() - 8);
        static const QIcon up = Icon("rising", softInk), down = Icon("falling", softInk);
        (sorts[0].falling ? down : up).paint(painter, x - 2, place.center().y() - 5, 12, 12);
        right ? place.setLeft(x + 11) : place.setRight(x - 3);
    }
    const QString caption = field.caption.section('|', -1);
    DrawText(*painter, place, Qt::AlignVCenter | (right ? Qt::AlignRight : Qt::AlignLeft),
             fontMetrics().elidedText(caption, Qt::ElideRight, place.width() + 1));
}

// ---- clicks, widths and dragging

int GridHeader::EdgeAt(int x) const
{
    // An edge can be taken within 3 pixels on either side, so the pointer may already be over the
    // next column. Hidden columns are passed over.
    for (int i = 0; i < count(); ++i)
        if (const int edge = sectionViewportPosition(i) + sectionSize(i); !isSectionHidden(i) && std::abs(x - edge) <= 3) return i;
    return -1;
}

void GridHeader::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton) return;
    const QPoint at = event->position().toPoint();
    // The edge goes first: only a press away from every edge may become a click or a drag.
    resizing = EdgeAt(at.x());
    if (resizing < 0) drag.Press(logicalIndexAt(at), event->globalPosition().toPoint());
}

void GridHeader::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint at = event->position().toPoint();
    if (resizing >= 0) {
        // The new width runs from the column's left edge to the pointer: with the edge at 120 and
        // the pointer at 200 it becomes 80.
        resizeSection(resizing, std::max(minimumSectionSize(), at.x() - sectionViewportPosition(resizing)));
    } else if (event->buttons() & Qt::LeftButton && drag.Column() >= 0 && !lines.Columns()[size_t(drag.Column())].Is(Ticks)) {
        const bool moves = drag.Move(window(), lines.Columns()[size_t(drag.Column())].caption.section('|', -1), event->globalPosition().toPoint());
        // Outside the header there is no target, and the mark that paintSection() draws at its
        // left edge disappears.
        target = moves && rect().contains(at) ? logicalIndexAt(at) : -1;
        viewport()->update();
    } else {
        // Reached without a button as well, because the constructor turned mouse tracking on.
        viewport()->setCursor(EdgeAt(at.x()) >= 0 ? Qt::SplitHCursor : Qt::ArrowCursor);
    }
}

void GridHeader::mouseReleaseEvent(QMouseEvent* event)
{
    // The exchange ends the resizing before the signal goes out, so its receivers find the header
    // at rest.
    if (resizing >= 0) return emit Resized(std::exchange(resizing, -1), false);
    const int pressed = drag.Column();
    target = -1;
    if (const int dropped = drag.Drop(); dropped >= 0) return emit Dropped(dropped, event->globalPosition().toPoint());
    // A click counts only if the button is let go over the column it was pressed on.
    if (pressed < 0 || event->button() != Qt::LeftButton || pressed != logicalIndexAt(event->position().toPoint())) return;
    lines.Columns()[size_t(pressed)].Is(Ticks) ? emit TickAll() : emit Sort(pressed);
}

void GridHeader::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (const int column = EdgeAt(event->position().toPoint().x()); column >= 0) return emit Resized(column, true);
    // Qt sends the second of two quick presses as a double click. Handled as a press, it lets two
    // quick clicks on a caption sort twice.
    mousePressEvent(event);
}

void GridHeader::contextMenuEvent(QContextMenuEvent* event) { emit Menu(logicalIndexAt(event->pos()), event->globalPos()); }

// ---- the filter row

void GridHeader::ShowFilters(bool on)
{
    // Boxes that are already there stay, with the text in them.
    if (on == ShowsFilters()) return;
    qDeleteAll(filters);
    filters.clear();
    for (int i = 0; on && i < count(); ++i) {
        const Field& column = lines.Columns()[size_t(i)];
        if (column.Is(Ticks) || column.Is(Picture) || column.caption.isEmpty()) continue;
        auto* box = filters[i] = new QLineEdit(viewport());    // As a child of the viewport, it scrolls sideways with its column.
        box->setFont(look::Font());
        box->setTextMargins(-5, 0, -5, 0);    // It must hold what its column holds, which has less padding.
        box->setObjectName("filter" + column.column);
        // textEdited comes only from typing. ClearFilter() therefore empties the box without
        // touching the choice.
        connect(box, &QLineEdit::textEdited, this, [this, i](const QString& text) {
            Lines::Choice choice = lines.Chosen();
            choice.filters[size_t(i)] = text.trimmed();
            lines.Choose(choice);
        });
    }
    // The filters go with their boxes, or rows would stay away with nothing on the screen to tell
    // why. The list of filters keeps its length, since it is indexed by column.
    if (!on) {
        Lines::Choice choice = lines.Chosen();
        choice.filters.assign(choice.filters.size(), {});
        lines.Choose(choice);
    }
    // The table must hear of the changed height first, to give the header its room; then the boxes
    // are put in place.
    emit geometriesChanged();
    updateGeometries();
}

void GridHeader::ClearFilter(int column)
{
    // Columns of ticks or pictures and those without a caption have no box, and value() gives null
    // for them.
    if (QLineEdit* box = filters.value(column)) box->clear();
}

// What a filter's box leaves over. The list would take its Enter for an order to open the first row.
void GridHeader::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    isEnter ? emit Done() : QHeaderView::keyPressEvent(event);
}

void GridHeader::updateGeometries()
{
    QHeaderView::updateGeometries();
    // The boxes are not part of the sections, so they have to be placed again whenever the
    // sections change.
    for (auto [column, box] : filters.asKeyValueRange()) {
        box->setVisible(!isSectionHidden(column));
        box->setGeometry(sectionViewportPosition(column) + 2, CaptionHeight() - 1, sectionSize(column) - 4, look::RowHeight());
    }
}
