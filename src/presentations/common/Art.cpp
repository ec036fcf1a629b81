/*
 * Paints decorative motifs with QPainter paths. Painting wraps a paint function in a print block
 * and scales the painter so that the function can work in mm. Several motifs then open a Local, in
 * which a height or radius counts 100 or 1 and the scale brings it to the size asked for. What
 * looks irregular comes from Scatter or fixed sines, so that a picture is the same whenever it is
 * painted. Later shapes cover earlier ones, so each motif paints from back to front.
 */
#include "presentations/common/Art.h"
#include <QPainterPath>
#include <cmath>
#include <numbers>

namespace presentations::art {
namespace {

// Paints in coordinates of its own while it lives.
struct Local {
    // A point is turned first, then scaled, then moved to the origin. Pens scale too. Since save
    // and restore work as a stack, Locals must end in the reverse order of their making, as those
    // in nested scopes do.
    Local(QPainter& painter, QPointF origin, double scale = 1, double angle = 0) : painter(painter)
    {
        painter.save();
        painter.translate(origin);
        painter.scale(scale, scale);
        painter.rotate(angle);
    }
    ~Local() { painter.restore(); }
    QPainter& painter;
};

// A number from 0 to 1 that looks random, but is the same on every page.
double Scatter(int index) { return std::fmod(index * index * 0.381966 + index * 0.754877, 1); }

void Disc(QPainter& painter, QPointF centre, double radius, const QBrush& brush)
{
    QPainterPath disc;
    disc.addEllipse(centre, radius, radius);
    painter.fillPath(disc, brush);
}

void Limb(QPainter& painter, const QLineF& limb, double width, const QColor& colour)
{
    painter.setPen(QPen(colour, width, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(limb);
}

// It points upwards from the origin, and is 100 long.
QPainterPath Petal(double width)
{
    // The width places the control points; the curve itself goes about two thirds as far to each
    // side. Petal(38) is some 51 across.
    QPainterPath petal;
    petal.cubicTo(width, -25, width * 0.8, -65, 0, -100);
    petal.cubicTo(-width * 0.8, -65, -width, -25, 0, 0);
    return petal;
}

// Stands with its feet at y = 0. The head is given by its radius, and the hands are points in the
// family's coordinates, not relative to x.
struct Person {
    double x, height, head;
    bool wearsSkirt;
    QPointF leftHand, rightHand;
};

void Figure(QPainter& painter, const Person& person, const QColor& colour)
{
    // As y grows downwards, heights are negative. A height of 100 with a head of 7.2 puts the
    // shoulders at -82 and the hips at -46, and makes half the body's breadth 9.5.
    const double x = person.x, h = person.height, shoulders = -h + 2.5 * person.head, hips = -0.46 * h, half = 0.095 * h;
    Disc(painter, {x, -h + person.head}, person.head, colour);
    // A tall person's skirt reaches almost to the ground, a child's about to the knee: 92 gives a
    // hem at -4.6, 64 one at -17.3. Without a skirt the body ends at the hips.
    const double hem = person.wearsSkirt ? (h > 80 ? -0.05 : -0.27) * h : hips, flare = person.wearsSkirt ? 1.6 * half : 0.9 * half;
    QPainterPath body({x - half, shoulders + 0.04 * h});
    body.cubicTo(x - half, shoulders - 0.025 * h, x + half, shoulders - 0.025 * h, x + half, shoulders + 0.04 * h);
    body.quadTo(x + (person.wearsSkirt ? 0.45 : 0.9) * half, hips - 0.12 * h, x + flare, hem);
    body.lineTo(x - flare, hem);
    body.quadTo(x - (person.wearsSkirt ? 0.45 : 0.9) * half, hips - 0.12 * h, x - half, shoulders + 0.04 * h);
    painter.fillPath(body, colour);
    if (person.wearsSkirt) Disc(painter, {x + person.head, -h + 1.25 * person.head}, 0.48 * person.head, colour);
    // -1 is the left side, 1 the right. The legs stop short of the ground because their round ends
    // reach half a pen's width further.
    for (const int side : {-1, 1}) {
        Limb(painter, {{x + side * 0.046 * h, hips}, {x + side * 0.055 * h, -0.02 * h}}, (person.wearsSkirt ? 0.055 : 0.078) * h, colour);
        Limb(painter, {{x + side * 0.8 * half, shoulders + 0.035 * h}, side < 0 ? person.leftHand : person.rightHand}, 0.052 * h, colour);
    }
}

}

print::Block Painting(const QSizeF& size, const std::function<void(QPainter&)>& paint)
{
    // Size and function are captured by value, since the drawing runs after Painting has returned.
    const auto drawing = [size, paint](QPainter& painter, const QRectF& box, const print::Look&) {
        painter.setRenderHint(QPainter::Antialiasing);
        // Set before the scale, as the box is in the printer's coordinates. Intersecting keeps a
        // clip that was there already.
        painter.setClipRect(box, Qt::IntersectClip);
        // The width alone gives the scale, so it must not be 0, and a box of other proportions
        // cuts the picture or leaves a rest.
        const Local inMm(painter, box.topLeft(), box.width() / size.width());
        paint(painter);
    };
    return {.drawing = drawing, .height = size.height()};
}

QColor Mix(const QColor& from, const QColor& to, double share)
{
    // A share of 0 gives `from`, 1 gives `to`; from 0 to 100, 0.35 gives 35. Transparency is not
    // carried over.
    const auto mixed = [&](int a, int b) { return qRound(a + (b - a) * share); };
    return {mixed(from.red(), to.red()), mixed(from.green(), to.green()), mixed(from.blue(), to.blue())};
}

void Sky(QPainter& painter, const QRectF& area, const QColor& top, const QColor& bottom)
{
    QLinearGradient shades(area.topLeft(), area.bottomLeft());
    shades.setStops({{0, top}, {1, bottom}});
    painter.fillRect(area, shades);
}

void Sun(QPainter& painter, QPointF centre, double radius, const QColor& colour)
{
    QColor glow = colour;
    glow.setAlpha(38);
    // The halos overlap, so the glow grows towards the sun: one layer covers about 15 %, all three
    // together 38 %.
    for (const double halo : {2.1, 1.7, 1.32}) Disc(painter, centre, radius * halo, glow);
    Disc(painter, centre, radius, colour);
}

void Hills(QPainter& painter, const QRectF& area, const QColor& far, const QColor& near)
{
    constexpr int ridges = 4, steps = 120;
    for (int ridge = 0; ridge < ridges; ++ridge) {
        // Levels run 0.22, 0.397, 0.574, 0.751 from the top. The wave stays within -1 and 1, so
        // the last ridge keeps between 0.731 and 0.771, flat enough to stand figures on.
        const double level = 0.22 + 0.177 * ridge, swing = ridge + 1 == ridges ? 0.02 : 0.17 - 0.035 * ridge;
        QPainterPath land(area.bottomLeft());
        for (int step = 0; step <= steps; ++step) {
            const double x = double(step) / steps, wave = 0.75 * std::sin(6.5 * x + 2.3 * ridge + 3.4) + 0.25 * std::sin(15 * x + 4.1 * ridge);
            land.lineTo(area.left() + x * area.width(), area.top() + (level + swing * wave) * area.height());
        }
        land.lineTo(area.bottomRight());
        painter.fillPath(land, Mix(far, near, double(ridge) / (ridges - 1)));
    }
}

void Birds(QPainter& painter, QPointF first, const QColor& colour)
{
    QPainterPath wings({-30, -8});
    wings.quadTo(-12, -16, 0, 2);
    wings.quadTo(12, -16, 30, -8);
    // The wings are 60 across, so 0.11 makes the first bird 6.6 mm wide, with a line of about 0.5
    // mm.
    for (const auto& [away, size] : {std::pair{QPointF(0, 0), 0.11}, {{10, -6}, 0.085}, {{17, 2}, 0.07}}) {
        const Local bird(painter, first + away, size, -8);
        painter.strokePath(wings, QPen(colour, 4.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    }
}

void Family(QPainter& painter, QPointF feet, double height, const QColor& colour)
{
    const Local family(painter, feet, height / 100);
    // Each right hand is the left hand of the next person, which joins them. Whoever moves one
    // must move the other. Umbrellas may rely on the parents' hands at {0, -47}.
    for (const Person& person : {Person{-55, 64, 6.2, true, {-68, -31}, {-39, -44}},
                                 {-20, 100, 7.2, false, {-39, -44}, {0, -47}},
                                 {19, 92, 6.8, true, {0, -47}, {38, -42}},
                                 {52, 52, 5.8, false, {38, -42}, {66, -47}}})
        Figure(painter, person, colour);
}

void Umbrella(QPainter& painter, QPointF top, double radius, const QColor& colour)
{
    const Local umbrella(painter, top, radius / 100);
    // The stick comes first, so that the cloth covers its upper part. It ends 1.18 radii below the
    // top.
    Limb(painter, {{0, -7}, {0, 118}}, 1.8, colour.darker(260));
    constexpr int panels = 5;
    for (int panel = 0; panel < panels; ++panel) {
        const double left = -100 + 200.0 * panel / panels, right = left + 200.0 / panels;
        QPainterPath cloth;
        // The control points depend on the edge alone, so neighbouring panels share the same curve
        // and leave no gap. The edges lie at -100, -60, -20, 20, 60 and 100.
        cloth.cubicTo(left * 0.55, 0, left * 0.92, 22, left, 56);
        cloth.quadTo((left + right) / 2, 42, right, 56);
        cloth.cubicTo(right * 0.92, 22, right * 0.55, 0, 0, 0);
        painter.fillPath(cloth, panel % 2 ? Mix(colour, Qt::white, 0.35) : colour);
    }
}

// The leaves stand like the seeds of a sunflower.
void Tree(QPainter& painter, QPointF root, double height, const QColor& trunk, const std::vector<QColor>& leaves)
{
    const Local tree(painter, root, height / 100);
    QPainterPath stem({-6, 1});
    stem.cubicTo(-1.5, -6, -2.2, -30, -0.4, -62);
    stem.lineTo(0.4, -62);
    stem.cubicTo(2.2, -30, 1.5, -6, 6, 1);
    painter.fillPath(stem, trunk);
    // A branch leaves the stem 27 below its tip: the one to (-19, -55) starts at (0, -28).
    for (const QPointF tip : {QPointF(-19, -55), {20, -58}, {-10, -72}, {9, -76}}) {
        QPainterPath branch({0, tip.y() + 27});
        branch.quadTo(tip.x() * 0.3, tip.y() + 10, tip.x(), tip.y());
        painter.strokePath(branch, QPen(trunk, 1.1, Qt::SolidLine, Qt::RoundCap));
    }
    for (int i = 2; i < 130; ++i) {
        // The root keeps the leaves equally dense from the middle outwards. The last one is 29
        // away before stretching, which makes the crown about 65 wide and 53 high.
        const double angle = i * 137.508, turn = angle * std::numbers::pi / 180, away = 2.55 * std::sqrt(i);
        const QPointF at(1.12 * away * std::sin(turn), -67 - 0.92 * away * std::cos(turn));
        // Leaves low in the middle are left out, so that the stem shows.
        if (at.y() > -48 && std::abs(at.x()) < 9) continue;
        const Local leaf(painter, at, 0.055 + 0.025 * Scatter(i), angle);
        // Scatter is below 1, so the index stays within the list, which must not be empty.
        painter.fillPath(Petal(38), leaves[size_t(Scatter(i + 7) * double(leaves.size()))]);
    }
}

void Rangoli(QPainter& painter, QPointF centre, double radius, const std::vector<QColor>& colours)
{
    // `from` and `to` are shares of the radius, `width` is that of a petal 100 long. The rings
    // overlap, so the outer ones must come first.
    const struct {
        int petals;
        double from, to, width;
    } rings[] = {{24, 0.62, 0.94, 36}, {16, 0.40, 0.76, 44}, {12, 0.22, 0.56, 42}, {8, 0.06, 0.35, 42}};
    // Starts again when the colours run out; there must be at least one.
    const auto colour = [&](size_t index) { return colours[index % colours.size()]; };
    for (size_t index = 0; const auto& ring : rings) {
        for (int petal = 0; petal < ring.petals; ++petal) {
            // Every second ring is turned by half a petal: 16 petals stand 22.5 degrees apart and
            // start at 11.25.
            const Local turned(painter, centre, radius, (petal + 0.5 * double(index % 2)) * 360 / ring.petals);
            if (index == 0) Disc(painter, {0, -0.985}, 0.014, colour(1));
            const Local outer(painter, {0, -ring.from}, (ring.to - ring.from) / 100);
            painter.fillPath(Petal(ring.width), colour(index));
            // Nested in the petal's own coordinates: the inner one runs from 34 to 79 of its 100.
            const Local inner(painter, {0, -34}, 0.45);
            painter.fillPath(Petal(ring.width * 0.8), colour(index + 2));
        }
        ++index;
    }
    Disc(painter, centre, radius * 0.075, colour(1));
}

void Skyline(QPainter& painter, const QRectF& area, const QColor& far, const QColor& near, const QColor& windows)
{
    // Counts on through both rows, so that the near houses don't repeat the far ones.
    int house = 0;
    // The far row has no gaps and comes first. Both rows start left of the area and may end right
    // of it, which needs a clip such as Painting's.
    for (const bool isNear : {false, true})
        for (double x = area.left() - (isNear ? 4 : 9); x < area.right(); ++house) {
            const int across = 3 + house % 3;
            // Leaves the same margin on both sides: three panes make 13.2 mm, the last ends at
            // 10.9, and 2.3 remain, as on the left.
            const double width = 3.4 * across + 3, height = area.height() * (isNear ? 0.25 + 0.5 * Scatter(house) : 0.55 + 0.45 * Scatter(house));
            const QRectF front(x, area.bottom() - height, width, height);
            painter.fillRect(front, isNear ? Mix(near, far, 0.22 * (house % 2)) : far);
            // Far houses get no panes. A front 20 mm high has rows at 4, 9 and 14; one at 19 would
            // be too near the ground.
            for (int pane = 0; isNear && 4 + 5 * (pane / across) < height - 5; ++pane)
                painter.fillRect(QRectF(x + 2.3 + 3.4 * (pane % across), front.top() + 4 + 5 * (pane / across), 1.8, 2.6),
                                 Scatter(pane + 31 * house) > 0.55 ? windows : Mix(near, far, 0.5));
            x += width + (isNear ? 1.5 : 0);
        }
}

}
