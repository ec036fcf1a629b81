/*
 * Makes a block that draws a pie chart and its key. The block keeps its own copy of the slices and
 * draws them whenever it is painted. Each slice shares one path with its sample in the key, so
 * both get the same colour or hatching.
 */
#include "platform/print/Pie.h"
#include "platform/print/Look.h"
#include <QPainter>
#include <QPainterPath>

namespace print {
namespace {
constexpr int thickness = 15;    // of lines

// Lines of our own: Qt's patterns are made of a device's dots, and so come out grey on a printer.
void Hatch(QPainter& painter, const QPainterPath& area, int pattern)
{
    const QRectF box = area.boundingRect();
    // Width plus height exceeds the diagonal, so the lines cover the box at every angle. Patterns
    // 0 to 3 are 70 apart, 4 to 7 are 120.
    const qreal reach = box.width() + box.height(), step = 70 + 50 * (pattern / 4);
    painter.save();
    painter.setClipPath(area, Qt::IntersectClip);
    painter.translate(box.center());
    // Patterns 0 to 3 run at 45, 180, 315 and 450 degrees, four different directions; pattern 4
    // repeats the first with wider gaps.
    painter.rotate(45 + 135 * pattern);
    for (qreal y = -reach; y < reach; y += step) painter.drawLine(QLineF(-reach, y, reach, y));
    painter.restore();
}

void PaintPie(QPainter& painter, const QRectF& box, const Look& look, const std::vector<Slice>& slices)
{
    Money total;
    for (const Slice& slice : slices) total += slice.amount;
    painter.setFont(look.roles.at(Role::Data).font);
    painter.setPen(QPen(Qt::black, thickness));
    const qreal size = std::min(box.height(), box.width() / 2), key = painter.font().pixelSize() * 1.5, line = key * 1.3;
    const QRectF disc = QRectF(box.topLeft(), QSizeF(size, size)).adjusted(thickness, thickness, -thickness, -thickness);
    QRectF sample(disc.right() + 2 * key, disc.center().y() - line * qreal(slices.size()) / 2, 2 * key, key);
    qreal angle = 90;
    for (int pattern = 0; const Slice& slice : slices) {
        // Qt counts angles anticlockwise from the right, so 90 is the top and a negative sweep
        // goes clockwise: 25 of 100 sweeps from 90 to 0.
        const qreal sweep = -360 * slice.amount.ToDouble() / total.ToDouble();
        QPainterPath area(disc.center());
        area.arcTo(disc, angle, sweep);
        area.closeSubpath();
        area.addRect(sample);
        look.hasPatterns ? Hatch(painter, area, pattern++) : painter.fillPath(area, slice.colour);
        painter.strokePath(area, painter.pen());
        painter.drawText(sample.bottomRight() + QPointF(key / 2, -key / 4), slice.label);
        angle += sweep;
        sample.translate(0, line);
    }
}

}

Block Pie(std::vector<Slice> slices, double height)
{
    // Leaves the total above 0 whenever there is a slice to divide by it.
    std::erase_if(slices, [](const Slice& slice) { return slice.amount <= 0; });
    return {.drawing = [slices](QPainter& painter, const QRectF& box, const Look& look) { PaintPie(painter, box, look, slices); }, .height = height};
}

}
