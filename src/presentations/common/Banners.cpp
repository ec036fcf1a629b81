/*
 * Composes banners 184.6 mm wide from the painted motifs. Each scene is a function that paints in
 * mm from the top left corner, from the sky at the back to the figures in front; it runs when the
 * block is drawn, not when it is made. Trees and families stand on a ground level that must lie
 * within the nearest ridge of the hills. The finished pictures are marked as ornaments.
 */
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
    // The nearest ridge of these 14 mm stays at least 3.2 mm above the lower edge, so feet at 2.8
    // stand on it and not in the air.
    return height - 2.8;
}

void PaintHeartbeat(QPainter& painter, QPointF start)
{
    QPainterPath beat(start);
    // Two equal beats, 18.5 mm long, start at 14 and 56; the lines between them come from joining
    // the points.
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
    picture.role = Role::Ornament;
    // The title starts at 8 and is 104 wide, so it ends at 112 mm, before the birds around 122.
    return {.blocks = {picture, {.text = title, .style = Style{PaperFont(17, true), deep}, .place = {8, 8, 104, 0}}}, .space = 7, .keep = true};
}

Block StyleBanner(const QString& style)
{
    constexpr double height = 34;
    const auto paintDay = [](QPainter& painter) {
        const double ground = PaintLand(painter, height);
        Sun(painter, {40, 13}, 6, {0xFF, 0xD3, 0x6B});
        Birds(painter, {62, 14}, {0x4A, 0x6E, 0x88});
        Tree(painter, {108, ground}, 28, deep, {deep, {0x3C, 0x8D, 0x62}, {0x7D, 0xB8, 0x8F}, marigold});
        // The stick ends at 3 + 1.18 * 17 = 23.1 mm, where the parents join hands: 31.2 - 0.47 *
        // 17 = 23.2. Umbrella and family must share their x and be changed together.
        Umbrella(painter, {146, 3}, 17, {0xD9, 0x6C, 0x12});
        Family(painter, {146, ground}, 17, deep);
    };
    const auto paintMorning = [](QPainter& painter) {
        const QColor night(0x16, 0x26, 0x3A);
        Sky(painter, {0, 0, width, height}, {0x3F, 0x5E, 0x82}, {0xF6, 0xC0, 0x83});
        // Painted before the hills, which cover its lower part; the family stands in front of it
        // at the same x.
        Sun(painter, {128, 20}, 8, {0xFF, 0xDD, 0x92});
        Birds(painter, {92, 13}, night);
        Hills(painter, {0, height - 15, width, 15}, {0x93, 0x8F, 0xA6}, night);
        Tree(painter, {30, height - 3}, 27, night, {night, {0x24, 0x50, 0x7A}, {0x5B, 0x8D, 0xB8}, marigold});
        Family(painter, {128, height - 3}, 17, night);
    };
    const auto paintGrove = [](QPainter& painter) {
        const QColor pine(0x0F, 0x42, 0x45);
        Sky(painter, {0, 0, width, height}, {0x9F, 0xCF, 0xCC}, {0xFA, 0xF6, 0xE4});
        Birds(painter, {70, 12}, {0x2C, 0x74, 0x76});
        Hills(painter, {0, height - 15, width, 15}, {0xB4, 0xD6, 0xCC}, {0x1B, 0x5F, 0x62});
        for (const auto& [x, tall] : {std::pair{24., 29.}, {48., 22.}, {164., 27.}})
            Tree(painter, {x, height - 3}, tall, pine, {{0x1B, 0x5F, 0x62}, {70, 159, 160}, {0x7D, 0xB8, 0x8F}, marigold});
        Family(painter, {120, height - 3}, 17, pine);
    };
    const auto paintTown = [](QPainter& painter) {
        Sky(painter, {0, 0, width, height}, {0xFD, 0xF6, 0xEE}, {0xF8, 0xCF, 0xA6});
        Sun(painter, {148, 14}, 7, {0xF7, 0xB2, 0x5E});
        // The unbroken far row is at least 15.4 mm high, so it hides the foot of the sun, which
        // reaches down to 21 mm.
        Skyline(painter, {0, 6, width, height - 6}, {0xB5, 0xBB, 0xCB}, {0x24, 0x3F, 0x5E}, {0xFF, 0xD9, 0x8A});
    };
    // The map holds plain function pointers, so the scenes must capture nothing. They can use the
    // height because it is constexpr.
    static const std::map<QString, void (*)(QPainter&)> pictures{{"N1", paintDay}, {"N2", paintMorning}, {"N3", paintGrove},
                                                                 {"N4", paintDay}, {"NE", paintTown},    {"KM", paintTown}};
    // An unknown style throws std::out_of_range; the codes must match in case, too.
    Block picture = Painting({width, height}, pictures.at(style));
    picture.role = Role::Ornament;
    return picture;
}

Block HealthBanner()
{
    constexpr double height = 36;
    Block picture = Painting({width, height}, [](QPainter& painter) {
        const double ground = PaintLand(painter, height);
        PaintHeartbeat(painter, {12, 15});
        // As in the day scene, the stick ends in the parents' hands: 3.5 + 1.18 * 18 and 33.2 -
        // 0.47 * 18 both give 24.74.
        Umbrella(painter, {146, 3.5}, 18, {0xD9, 0x6C, 0x12});
        Family(painter, {146, ground}, 18, deep);
    });
    picture.name = "HealthPicture";
    picture.role = Role::Ornament;
    picture.space = 2;
    return picture;
}

}
