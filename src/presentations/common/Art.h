#pragma once
#include "platform/print/Report.h"
#include <QPainter>

// The motifs from which covers are painted. All places and sizes are in mm.
namespace presentations::art {

// A block that lets `paint` paint in mm, from its top left corner and within its bounds.
print::Block Painting(const QSizeF& size, const std::function<void(QPainter&)>& paint);

QColor Mix(const QColor& from, const QColor& to, double share);
void Sky(QPainter& painter, const QRectF& area, const QColor& top, const QColor& bottom);
void Sun(QPainter& painter, QPointF centre, double radius, const QColor& colour);
// Ridges from the far colour to the near one. The nearest is level with three quarters of the area's height.
void Hills(QPainter& painter, const QRectF& area, const QColor& far, const QColor& near);
void Birds(QPainter& painter, QPointF first, const QColor& colour);
// Parents and two children hand in hand; `feet` is the middle of the ground that they stand on.
void Family(QPainter& painter, QPointF feet, double height, const QColor& colour);
void Umbrella(QPainter& painter, QPointF top, double radius, const QColor& colour);
void Tree(QPainter& painter, QPointF root, double height, const QColor& trunk, const std::vector<QColor>& leaves);
void Rangoli(QPainter& painter, QPointF centre, double radius, const std::vector<QColor>& colours);
void Skyline(QPainter& painter, const QRectF& area, const QColor& far, const QColor& near, const QColor& windows);

}
