/*
 * Draws one chip for each column the list is grouped by and turns the mouse on them into signals;
 * the grouping itself is only read here. No chip is stored: Chips() works the places out from the
 * chosen groups, and painting, ChipAt() and LevelAt() all use it, so what is hit is what was
 * drawn. A press hands the column to the CaptionDrag, moves feed it, and the release tells a drop
 * from a click.
 */
#include "platform/forms/grid/GridGroups.h"
#include "platform/forms/grid/Lines.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include "platform/system/Tr.h"
#include <QContextMenuEvent>

using namespace look;

GridGroups::GridGroups(const Lines& lines, QWidget* parent) : QWidget(parent), lines(lines)
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

QSize GridGroups::sizeHint() const { return {0, LineHeight() + 20}; }

QString GridGroups::Caption(size_t level) const { return lines.Caption(lines.Chosen().groups[level].column); }

std::vector<QRect> GridGroups::Chips() const
{
    const QFontMetrics metrics(Font(12, true));
    std::vector<QRect> chips;
    int x = margin;
    for (size_t i = 0; i < lines.Chosen().groups.size(); ++i) {
        // The 40 pixels beyond the text hold the 11 before it and the arrow, which begins 23 from
        // the right edge and is 13 wide.
        chips.push_back({x, 6, metrics.horizontalAdvance(Caption(i)) + 40, height() - 12});
        x += chips.back().width() + 8;
    }
    return chips;
}

int GridGroups::ChipAt(const QPoint& at) const
{
    const std::vector<QRect> chips = Chips();
    const auto found = std::find_if(chips.begin(), chips.end(), [&](const QRect& chip) { return chip.contains(at); });
    return found == chips.end() ? -1 : int(found - chips.begin());
}

int GridGroups::LevelAt(const QPoint& at) const
{
    int level = 0;
    // Counts the chips whose middle lies to the left: a drop on the left half of the second chip
    // gives 1, one behind the last gives the number of groups.
    for (const QRect& chip : Chips()) level += at.x() > chip.center().x();
    return level;
}

void GridGroups::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), canvas);
    const std::vector<QRect> chips = Chips();
    for (size_t i = 0; i < chips.size(); ++i) {
        PaintBox(painter, chips[i], paper, edge);
        painter.setFont(Font(12, true));
        painter.setPen(ink);
        DrawText(painter, chips[i].adjusted(11, 0, 0, 0), Qt::AlignVCenter, Caption(i));
        const QIcon arrow = Icon(lines.Chosen().groups[i].falling ? "falling" : "rising");
        arrow.paint(&painter, chips[i].right() - 23, chips[i].center().y() - 6, 13, 13);
    }
    painter.setFont(Font(12));
    painter.setPen(softInk);
    DrawText(painter, rect().adjusted(chips.empty() ? margin : chips.back().right() + 10, 0, 0, 0), Qt::AlignVCenter,
             Tr("Drag a column header here to group by that column"));
}

void GridGroups::mousePressEvent(QMouseEvent* event)
{
    // A press beside the chips starts nothing, so Column() stays -1 and both the move and the
    // release pass without effect.
    if (const int level = ChipAt(event->position().toPoint()); level >= 0 && event->button() == Qt::LeftButton)
        drag.Press(lines.Chosen().groups[size_t(level)].column, event->globalPosition().toPoint());
}

void GridGroups::mouseMoveEvent(QMouseEvent* event)
{
    if (drag.Column() >= 0) drag.Move(window(), lines.Columns()[size_t(drag.Column())].caption, event->globalPosition().toPoint());
}

void GridGroups::mouseReleaseEvent(QMouseEvent* event)
{
    // Read before Drop(), which sets the column back to -1; a press that never became a drag is
    // still known here and turns the order.
    const int pressed = drag.Column();
    if (const int dropped = drag.Drop(); dropped >= 0) return emit Dropped(dropped, event->globalPosition().toPoint());
    if (pressed >= 0) emit Turn(pressed);
}

void GridGroups::contextMenuEvent(QContextMenuEvent* event)
{
    if (const int level = ChipAt(event->pos()); level >= 0) emit Menu(lines.Chosen().groups[size_t(level)].column, event->globalPos());
}
