/*
 * Paints shapes, texts and pictures given in logical coordinates onto a transparent image that has
 * the proportions of a frame. Pen, brush, font, alignment and mapping stand in one current state,
 * which Save and Restore keep in step with the painter's own. Lines, curves and arcs become
 * painter paths that meet in Draw, which either adds them to an open path or paints them. The
 * mapping is set anew before each painting, since the state may have changed in between. The
 * functions at the end turn plain numbers and bitmap bytes into Qt objects.
 */
#include "platform/print/metafiles/Canvas.h"
#include "platform/print/metafiles/Numbers.h"
#include "platform/print/writers/Bytes.h"
#include <QFontMetricsF>

namespace print {
namespace {

QSize SizeOf(const QRectF& frame)
{
    // The longer side becomes 1200 pixels, for small frames too: 300 by 100 gives 1200 by 400. A
    // very flat frame could round to a height of 0, which makes a null image, so each side is at
    // least 1.
    constexpr int longest = 1200;
    return frame.size().scaled(longest, longest, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
}

// The part of an area that lies within a frame: it is cut at one side after the other.
QPolygonF CutTo(const QRectF& frame, QPolygonF area)
{
    // Each function gives the distance from one side, negative outside. Cutting at one side hands
    // its result to the next.
    for (const auto inside : std::initializer_list<double (*)(const QRectF&, QPointF)>{
             [](const QRectF&f, QPointF p) { return p.x() - f.left(); }, [](const QRectF&f, QPointF p) { return f.right() - p.x(); },
             [](const QRectF&f, QPointF p) { return p.y() - f.top(); }, [](const QRectF&f, QPointF p) { return f.bottom() - p.y(); }}) {
        const QPolygonF whole = std::exchange(area, {});
        for (qsizetype i = 0; i < whole.size(); ++i) {
            // The first point is paired with the last, so the closing edge is cut as well.
            const QPointF from = whole[i ? i - 1 : whole.size() - 1], to = whole[i];
            const double before = inside(frame, from), now = inside(frame, to);
            // Distances of -2 and 6 put the crossing at -2 / -8, a quarter of the way. The signs
            // differ here, so the divisor cannot be 0.
            if ((before < 0) != (now < 0)) area << from + (to - from) * (before / (before - now));
            if (now >= 0) area << to;
        }
    }
    return area;
}

}

Canvas::Canvas(const QRectF& frame) : image(SizeOf(frame), QImage::Format_ARGB32_Premultiplied)
{
    // A new QImage has undefined pixels.
    image.fill(Qt::transparent);
    painter.begin(&image);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    toImage =
        QTransform::fromTranslate(-frame.x(), -frame.y()) * QTransform::fromScale(image.width() / frame.width(), image.height() / frame.height());
}

void Canvas::Select(const Object& object)
{
    if (const auto* pen = std::get_if<QPen>(&object)) now.pen = *pen;
    if (const auto* brush = std::get_if<QBrush>(&object)) now.brush = *brush;
    if (const auto* font = std::get_if<QFont>(&object)) now.font = *font;
}

void Canvas::Save()
{
    saved.push_back(now);
    painter.save();
}

void Canvas::Restore(int relative)
{
    // Here -1 takes back the latest Save and -3 the latest three; 0 or more does nothing. Surplus
    // steps end with the saved states.
    for (; relative < 0 && !saved.empty(); ++relative) {
        now = saved.back();
        saved.pop_back();
        painter.restore();
    }
}

void Canvas::Draw(QPainterPath shape, bool isArea)
{
    // Within an open path nothing is painted yet, and the shape goes in unmapped.
    if (isPath) return path.addPath(shape);
    shape.setFillRule(now.rule);
    Draw(shape, isArea ? now.brush : QBrush(), now.pen);
}

void Canvas::Draw(const QPainterPath& shape, const QBrush& brush, const QPen& pen)
{
    SetTransform();
    const QTransform& shown = painter.transform();
    // The root of the determinant is the mean scale: a pen 3 wide at a scale of 0.25 would cover
    // 0.75 pixels. It gets width 0, which Qt draws one pixel wide at any scale.
    const bool isThin = pen.widthF() * std::sqrt(std::abs(shown.determinant())) < 1;
    const QRectF box = shown.mapRect(shape.boundingRect().adjusted(-pen.widthF(), -pen.widthF(), pen.widthF(), pen.widthF()));
    constexpr int vast = 5'000;
    painter.setPen(isThin ? QPen(pen.color(), 0, pen.style()) : pen);
    painter.setBrush(brush);
    if (box.width() < vast && box.height() < vast) return painter.drawPath(shape);

    // Of a shape far larger than the picture the painter would work out every part, which takes seconds. So its area is cut to the picture first,
    // and its outline is a plain thin line.
    QPainterPath seen;
    seen.setFillRule(shape.fillRule());
    for (const QPolygonF& area : shape.toSubpathPolygons(shown)) seen.addPolygon(CutTo(image.rect(), area));
    painter.setPen(Qt::NoPen);
    // The cut polygons are already in pixels and must not be mapped again.
    painter.resetTransform();
    painter.drawPath(seen);
    if (pen.style() == Qt::NoPen) return;
    SetTransform();
    painter.setPen(QPen(pen.color(), 0));
    painter.setBrush(Qt::NoBrush);
    // The uncut shape is outlined, otherwise lines would appear along the picture's edges where
    // the area was cut.
    painter.drawPath(shape);
}

void Canvas::Lines(const QPolygonF& points, bool isArea)
{
    QPainterPath shape;
    shape.addPolygon(points);
    if (isArea) shape.closeSubpath();
    Draw(shape, isArea);
}

void Canvas::MoveTo(QPointF to)
{
    now.at = to;
    if (isPath) path.moveTo(to);
}

void Canvas::LinesTo(const QPolygonF& points, bool curved)
{
    QPainterPath own;
    own.moveTo(now.at);
    QPainterPath& line = isPath ? path : own;
    // Three points make one curve, two controls and an end; one or two left over draw nothing.
    if (curved)
        for (qsizetype i = 2; i < points.size(); i += 3) line.cubicTo(points[i - 2], points[i - 1], points[i]);
    else
        for (const QPointF& point : points) line.lineTo(point);
    if (!points.isEmpty()) now.at = points.last();
    if (!isPath) Draw(own, false);
}

void Canvas::Arc(const QRectF& box, QPointF from, QPointF to, bool isPie, bool isArea)
{
    const auto angle = [&](QPointF p) {
        const QPointF way = p - box.center();
        // Weighting by the box's sides turns the ellipse into a circle, as Qt counts arc angles.
        // The minus is there because y grows downwards.
        return qRadiansToDegrees(std::atan2(-way.y() * box.width(), way.x() * box.height()));
    };
    // From 90 to 0 degrees this gives 630, then 270, counterclockwise. Equal angles give 0, which
    // is drawn as the full ellipse.
    const double start = angle(from), sweep = std::fmod(angle(to) - start + 720, 360);
    QPainterPath shape;
    isPie ? shape.moveTo(box.center()) : shape.arcMoveTo(box, start);
    shape.arcTo(box, start, sweep > 0 ? sweep : 360);
    if (isArea) shape.closeSubpath();
    Draw(shape, isArea);
}

void Canvas::Text(QPointF at, const QString& text)
{
    enum { FromLastPoint = 1, Right = 2, Center = 6, Bottom = 8, OnTheLine = 24 };
    if (now.align & FromLastPoint) at = now.at;
    const QFontMetricsF size(now.font);
    const double width = size.horizontalAdvance(text);
    // Center contains the bit of Right, and OnTheLine that of Bottom, so the wider value is
    // compared in full first.
    at.rx() -= (now.align & Center) == Center ? width / 2 : now.align & Right ? width : 0;
    at.ry() += (now.align & OnTheLine) == OnTheLine ? 0 : now.align & Bottom ? -size.descent() : size.ascent();
    // Letters drawn as text would be made in the size on the picture, and an uneven scale can make that larger than the font library bears.
    QPainterPath letters;
    letters.addText(at, now.font, text);
    SetTransform();
    constexpr int legible = 20'000;    // Of letters far larger than the picture nothing can be read, and to fill them takes seconds.
    const QSizeF shown = painter.transform().mapRect(letters.boundingRect()).size();
    if (shown.width() < legible && shown.height() < legible) painter.fillPath(letters, now.ink);
}

void Canvas::Picture(const QRectF& box, const QImage& picture)
{
    SetTransform();
    painter.drawImage(box, picture);
}

void Canvas::ClipToPath()
{
    SetTransform();
    painter.setClipPath(path);
}

void Canvas::SetTransform()
{
    const auto share = [](double view, double window) { return window ? view / window : 1; };
    // The leftmost step applies first. With a window from 100, 1000 wide, and a view from 50, 200
    // wide, x = 500 becomes 400 * 0.2 + 50 = 130, before toImage.
    painter.setTransform(now.world * QTransform::fromTranslate(-now.window.x(), -now.window.y()) *
                         QTransform::fromScale(share(now.view.width(), now.window.width()), share(now.view.height(), now.window.height())) *
                         QTransform::fromTranslate(now.view.x(), now.view.y()) * toImage);
}

QPen PenOf(int style, double width, const QColor& colour)
{
    constexpr int none = 5;
    constexpr Qt::PenStyle styles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine, Qt::NoPen};
    // Only the low four bits choose the line; kinds above 5 become solid.
    const int kind = style & 15;
    return {colour, std::max(0., width), styles[kind > none ? 0 : kind]};
}

QBrush BrushOf(int style, const QColor& colour) { return style == 1 ? QBrush(Qt::NoBrush) : QBrush(colour); }

QFont FontOf(int height, int weight, bool isItalic, const QString& family)
{
    QFont font(family);
    // Clamping comes first, as the absolute value of the lowest int would overflow. Qt wants a
    // pixel size above 0.
    font.setPixelSize(std::max(1, std::abs(std::clamp(height, -20'000, 20'000))));
    font.setBold(weight > 500);
    font.setItalic(isItalic);
    return font;
}

QImage BitmapOf(const QByteArray& bitmap, int bitsAt)
{
    Numbers head(bitmap);
    const int size = std::clamp(head.Long(), 0, 1'000), depth = head.Skip(10).Word(), compression = head.Long();
    const int used = std::clamp(head.Skip(12).Long(), 0, 256);
    // The pixels follow the header, any colour masks and the palette: 40 bytes and 8 bits per
    // pixel without a colour count give 40 + 4 * 256 = 1064.
    if (!bitsAt) bitsAt = size + (compression == 3 ? 12 : 0) + 4 * (used ? used : depth <= 8 ? 1 << std::max(0, depth) : 0);
    bitsAt = std::clamp(bitsAt, 0, int(bitmap.size()));
    // The BMP reader expects a file header of 14 bytes in front, so both size and offset grow by
    // 14.
    return QImage::fromData(Bytes("BM").Longs({int(bitmap.size()) + 14, 0, bitsAt + 14}).Plus(bitmap), "BMP");
}

}
