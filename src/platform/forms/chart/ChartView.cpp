/*
 * Draws a chart, shows the value under the mouse as a tool tip, and lets line charts be zoomed and
 * shifted. look.from and look.to are the shares of the foot between which the chart is shown, 0
 * and 1 for the whole. Painting leaves the plot and the places of the values in marks, and the
 * mouse handlers rely on these, so they answer for what was painted last. Dragging right with the
 * left button zooms in, dragging left shows everything again, and the right button shifts.
 */
#include "platform/forms/chart/ChartView.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include "platform/system/Tr.h"
#include <QMouseEvent>
#include <QPainter>
#include <QToolTip>

namespace {
// In pixels, to either side; a shorter drag with the left button counts as a click and leaves the
// zoom alone.
constexpr qreal shortestDrag = 12;
// The narrowest stretch to zoom into, 0.2 percent of the foot; it keeps from and to apart however
// often the user zooms.
constexpr double smallestShare = 0.002;

// The years of a new book count nothing.
bool HasAmounts(const Chart& chart)
{
    return std::ranges::any_of(chart.groups, [](const Chart::Group& group) {
        return std::ranges::any_of(group.values, [](const Chart::Value& value) { return value.amount != 0; });
    });
}
}

ChartView::ChartView(QWidget* parent) : QWidget(parent), look{look::Font(12), look::ink, look::edge, look::line}
{
    setMouseTracking(true);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void ChartView::Show(const Chart& wanted)
{
    chart = wanted;
    look.from = 0;
    look.to = 1;
    update();
}

void ChartView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), look::paper);
    if (!HasAmounts(chart)) {
        // Otherwise the places of the chart before would still give tool tips. The empty plot also
        // keeps a press from starting a drag.
        marks = {};
        painter.setFont(look::Font());
        painter.setPen(look::softInk);
        return look::DrawText(painter, rect(), Qt::AlignCenter, Tr("No records"));
    }
    // The band uses the plot of the last painting and is drawn before the chart, so that the lines
    // lie over it. A drag to the left shows none.
    if (dragFrom && zoomTo > *dragFrom)
        painter.fillRect(QRectF(*dragFrom, marks.plot.top(), zoomTo - *dragFrom, marks.plot.height()), look::marigoldPale);
    marks = print::PaintChart(painter, QRectF(rect()).adjusted(look::margin, 8, -look::margin, -8), chart, look);
}

// The share of the whole foot that lies to the left of this place.
double ChartView::ShareAt(qreal x) const
{
    // With 0.2 to 0.6 in sight, the middle of the plot gives 0.2 + 0.4 * 0.5 = 0.4. Places beside
    // the plot count as its nearer edge.
    return look.from + (look.to - look.from) * std::clamp((x - marks.plot.left()) / marks.plot.width(), 0.0, 1.0);
}

void ChartView::ShowValueAt(const QMouseEvent& event)
{
    for (const auto& [place, text] : marks.values)
        if (place.contains(event.position())) return QToolTip::showText(event.globalPosition().toPoint(), text, this, place.toAlignedRect());
    QToolTip::hideText();
}

void ChartView::mousePressEvent(QMouseEvent* event)
{
    if (chart.kind == Chart::Lines && !marks.plot.isEmpty()) dragFrom = event->position().x();
    ShowValueAt(*event);
}

void ChartView::mouseMoveEvent(QMouseEvent* event)
{
    if (!dragFrom) return ShowValueAt(*event);
    const qreal x = event->position().x();
    if (event->buttons() & Qt::RightButton) {
        // The stretch follows the mouse and keeps its width. With 0.25 to 0.75 in sight on 400
        // pixels, 100 to the right shift it by -0.125, to 0.125 to 0.625; the limits stop it at
        // both ends of the foot.
        const double shift = std::clamp((*dragFrom - x) / marks.plot.width() * (look.to - look.from), -look.from, 1 - look.to);
        look.from += shift;
        look.to += shift;
        // The next move counts from here, since this one is already in the shift.
        dragFrom = x;
    } else {
        zoomTo = x;
    }
    update();
}

void ChartView::mouseReleaseEvent(QMouseEvent* event)
{
    const qreal x = event->position().x();
    if (dragFrom && event->button() == Qt::LeftButton) {
        // Both shares are worked out from the old stretch, before either end of it changes.
        const double from = ShareAt(*dragFrom), to = ShareAt(x);
        if (x < *dragFrom - shortestDrag)
            std::tie(look.from, look.to) = std::pair(0.0, 1.0);
        else if (x > *dragFrom + shortestDrag && to - from > smallestShare)
            std::tie(look.from, look.to) = std::pair(from, to);
    }
    dragFrom.reset();
    zoomTo = -1;
    update();
}
