/*
 * Paints a garland along the top of a rectangle and builds the title with the mark. PaintGarland
 * works out one curve, draws the string along it and then hangs flowers and leaves on points of
 * the same curve, so they stay on the string at any width. The helpers draw around the origin, and
 * the caller moves the painter there.
 */
#include "platform/forms/look/Garland.h"
#include "platform/forms/look/Look.h"
#include <QLabel>
#include <QPainterPath>
#include <QtMath>

namespace {
constexpr QColor petals{0xE0, 0x8E, 0x0B}, heart{0xF9, 0xC6, 0x59}, leafBehind{0x2C, 0x73, 0x55}, twine{0x6E, 0x7F, 0x4A};

void PaintLeaf(QPainter& painter, qreal aside, qreal width, qreal length, const QColor& colour, const QColor& vein)
{
    painter.save();
    painter.translate(aside, 0);
    // A leaf 7.5 to the right turns by -11.25 degrees and one to the left by as much the other
    // way, so their tips swing outwards.
    painter.rotate(-1.5 * aside);
    QPainterPath leaf;
    leaf.cubicTo(width * 0.72, length * 0.28, width * 0.64, length * 0.66, 0, length);
    leaf.cubicTo(-width * 0.64, length * 0.66, -width * 0.72, length * 0.28, 0, 0);
    painter.fillPath(leaf, colour);
    painter.setPen(QPen(vein, 1));
    painter.drawLine(QPointF(0, 8), QPointF(0, length * 0.84));
    painter.restore();
}

void PaintFlower(QPainter& painter, qreal radius)
{
    QPainterPath edge;
    constexpr int count = 14;
    for (int i = 0; i < count; ++i) {
        const qreal turn = 2 * M_PI * i / count;
        edge.addEllipse(QPointF(qCos(turn), qSin(turn)) * (radius * 0.8), radius * 0.2, radius * 0.2);
    }
    edge.addEllipse(QPointF(), radius * 0.9, radius * 0.9);
    // The circles overlap, and the default odd-even rule would leave holes where they do.
    edge.setFillRule(Qt::WindingFill);
    painter.fillPath(edge, petals);
    painter.setPen(Qt::NoPen);
    painter.setBrush(look::marigold);
    painter.drawEllipse(QPointF(), radius * 0.72, radius * 0.72);
    painter.setBrush(heart);
    painter.drawEllipse(QPointF(), radius * 0.27, radius * 0.27);
}
}

void PaintGarland(QPainter& painter, const QRect& under)
{
    // Swags of about this width between nails that stand at both ends.
    const int swags = std::max(1, qRound(under.width() / 427.0)), steps = swags * 10;
    const auto at = [&](qreal step) {
        // The share of the way from one nail to the next. The parabola below is 0 at both nails
        // and 34 in the middle, so the string hangs between 6 and 40 under the top.
        const qreal along = step / 10 - std::floor(step / 10);
        return QPointF(under.left() + under.width() * step / steps, under.top() + 6 + 4 * 34 * along * (1 - along));
    };
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setClipRect(under);
    QPainterPath string(at(0));
    for (int step = 1; step <= steps; ++step) string.lineTo(at(step));
    painter.setPen(QPen(twine, 1.4));
    painter.drawPath(string);
    for (int step = 0; step <= steps; ++step) {
        painter.save();
        painter.translate(at(step));
        if (step % 2 == 0) {
            // The side leaves come first, so that the middle one lies over them and the flower
            // over all three.
            for (const qreal aside : {-7.5, 7.5}) PaintLeaf(painter, aside, 14, 43, leafBehind, look::leaf);
            PaintLeaf(painter, 0, 16.6, 51, look::leaf, leafBehind);
        }
        PaintFlower(painter, step % 2 ? 9.3 : 11.3);
        painter.restore();
    }
    painter.restore();
}

QWidget* MakeTitle()
{
    auto* title = new QWidget;
    auto* row = new QHBoxLayout(title);
    row->setContentsMargins(-2, 0, 0, 4);
    row->setSpacing(11);
    auto *mark = new QLabel, *name = new QLabel("Trivenska");
    mark->setPixmap(Icon("mark", look::leaf).pixmap(QSize(34, 34), mark->devicePixelRatio()));
    name->setFont(look::Font(30, true));
    row->addWidget(mark);
    row->addWidget(name, 1);
    return title;
}
