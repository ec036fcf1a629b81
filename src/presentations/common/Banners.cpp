#include "presentations/common/Banners.h"
#include "platform/print/Look.h"
#include "presentations/common/Art.h"
#include <QPainterPath>

namespace presentations {
using namespace print;
using namespace art;

namespace {
constexpr double width = 184.6;
const QColor deep(0x16, 0x43, 0x36), marigold(0xF2, 0xA7, 0x1B);

// Paints sky and hills, and gives the level of the ground.
double PaintLand(QPainter& painter, double height)
{
    Sky(painter, {0, 0, width, height}, {0xCB, 0xE5, 0xF5}, {0xFD, 0xF8, 0xE8});
    Hills(painter, {0, height - 14, width, 14}, {0xBF, 0xDD, 0xC6}, {0x3C, 0x8D, 0x62});
    return height - 2.8;
}

void PaintHeartbeat(QPainter& painter, QPointF start)
{
    QPainterPath beat(start);
    for (const double x : {14., 56.})
        for (const QPointF step : {QPointF(0, 0), {3, -2.5}, {6, 0}, {9, 0}, {12, -10}, {16, 6}, {18.5, 0}})
            beat.lineTo(start + QPointF(x, 0) + step);
    beat.lineTo(start + QPointF(94, 0));
    painter.strokePath(beat, QPen(QColor(0xC8, 0x40, 0x2F), 0.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}
}

Block ChildPlanBanner(const QString& title)
{
    constexpr double height = 48;
    Block picture = Painting({width, height}, [](QPainter& painter) {
        const double ground = PaintLand(painter, height);
        Birds(painter, {122, 13}, {0x4A, 0x6E, 0x88});
        Tree(painter, {167, ground}, 42, deep, {deep, {0x3C, 0x8D, 0x62}, {0x7D, 0xB8, 0x8F}, marigold});
        Family(painter, {134, ground}, 22, deep);
    });
    picture.place = {0, 0, width, height};
    return {.blocks = {picture, {.text = title, .style = Style{PaperFont(17, true), deep}, .place = {8, 8, 104, 0}}}, .space = 7, .keep = true};
}

Block HealthBanner()
{
    constexpr double height = 36;
    Block picture = Painting({width, height}, [](QPainter& painter) {
        const double ground = PaintLand(painter, height);
        PaintHeartbeat(painter, {12, 15});
        Umbrella(painter, {146, 3.5}, 18, {0xD9, 0x6C, 0x12});
        Family(painter, {146, ground}, 18, deep);
    });
    picture.name = "HealthPicture";
    picture.space = 2;
    return picture;
}

}
