/*
 * Paints Windows metafiles, EMF and WMF, into a transparent image. ReadMetafile tells the kind
 * from the first bytes; ReadEmf or ReadWmf finds out which frame to show, makes a Canvas for it
 * and goes through the records in order. Numbers reads the fields of a record, and the functions
 * for each format turn them into calls on the Canvas, which holds the current pen, brush, font,
 * mapping and path. Order matters: a record draws with what earlier ones have selected, and fields
 * have to be taken in the order in which they are stored.
 */
#include "platform/print/MetafileReader.h"
#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>
#include <QtEndian>
#include <variant>

namespace print {
namespace {

// The numbers of a record, one after the other. Past the end all are 0, so that a damaged file does no harm.
class Numbers {
public:
    Numbers(QByteArrayView data, qsizetype at = 0) : data(data), at(at) {}
    template<class T> T Take()
    {
        // The position moves on even past the end, so the reads that follow give 0 too and no read
        // returns half a number.
        const qsizetype from = std::exchange(at, at + qsizetype(sizeof(T)));
        return from < 0 || at > data.size() ? T(0) : qFromLittleEndian<T>(data.data() + from);
    }
    int Word() { return Take<qint16>(); }
    int Long() { return Take<qint32>(); }
    QPointF Point(bool isShort)
    {
        const double first = isShort ? Word() : Long();
        return {first, double(isShort ? Word() : Long())};
    }
    QPolygonF Points(int count, bool isShort)
    {
        QPolygonF points;
        // The count comes from the file; stopping at the end of the data keeps a wrong one from
        // filling the memory.
        for (; count > 0 && at < data.size(); --count) points << Point(isShort);
        return points;
    }
    QRectF Box()    // Its corners.
    {
        const QPointF first = Point(false);
        return QRectF(first, Point(false)).normalized();
    }
    QColor Colour()
    {
        // Red is in the lowest byte: 0x0000FF is pure red. The top byte is ignored.
        const quint32 c = Take<quint32>();
        return QColor(int(c & 255), int(c >> 8 & 255), int(c >> 16 & 255));
    }
    QByteArray Bytes(qsizetype from, qsizetype size) const
    {
        return from < 0 || size < 0 || from > data.size() ? QByteArray() : data.sliced(from).first(std::min(size, data.size() - from)).toByteArray();
    }
    QByteArray Rest() const { return Bytes(at, data.size()); }
    Numbers& Skip(int bytes) { return at += bytes, *this; }

private:
    QByteArrayView data;
    qsizetype at;
};

QPen PenOf(int style, double width, const QColor& colour)
{
    constexpr int none = 5;
    constexpr Qt::PenStyle styles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine, Qt::NoPen};
    // Only the low four bits pick the dashes, and a kind above 5 becomes solid.
    const int kind = style & 15;
    return {colour, width, styles[kind > none ? 0 : kind]};
}

// Any style but 1 fills with the plain colour, hatched brushes included.
QBrush BrushOf(int style, const QColor& colour) { return style == 1 ? QBrush(Qt::NoBrush) : QBrush(colour); }

QFont FontOf(int height, int weight, bool isItalic, const QString& family)
{
    QFont font(family);
    // The sign of the height is dropped, and 0 becomes 1 because Qt refuses a pixel size below
    // that.
    font.setPixelSize(std::clamp(std::abs(height), 1, 20'000));
    font.setBold(weight > 500);
    font.setItalic(isItalic);
    return font;
}

// A bitmap without the head that files have.
QImage BitmapOf(const QByteArray& bitmap, int bitsAt = 0)
{
    Numbers head(bitmap);
    const int size = std::clamp(head.Long(), 0, 1'000), depth = head.Skip(10).Word(), compression = head.Long();
    const int used = std::clamp(head.Skip(12).Long(), 0, 256);
    // Without a given place, that of the pixels is worked out from the head: its size, 12 bytes of
    // masks for compression 3, and 4 bytes for each colour of the palette. A head of 40 bytes with
    // depth 8 and no stated number of colours gives 40 + 4 * 256 = 1064.
    if (!bitsAt) bitsAt = size + (compression == 3 ? 12 : 0) + 4 * (used ? used : depth <= 8 ? 1 << std::max(0, depth) : 0);
    QByteArray file("BM");
    // Completes the file head of 14 bytes that the BMP reader expects: two letters, then the whole
    // size, a zero and the place of the pixels, each in 4 bytes.
    for (const int number : {int(bitmap.size()) + 14, 0, bitsAt + 14}) {
        const qint32 little = qToLittleEndian(number);
        file.append(reinterpret_cast<const char*>(&little), 4);
    }
    return QImage::fromData(file + bitmap, "BMP");
}

// What both kinds of file draw with.
class Canvas {
public:
    using Object = std::variant<std::monostate, QPen, QBrush, QFont>;
    // What Save puts aside and Restore brings back; the objects and the path are not part of it.
    // The equal window and view leave coordinates unscaled until a record sets them.
    struct State {
        QPen pen{Qt::black, 0};
        QBrush brush{Qt::white};
        QFont font{};
        QColor ink = Qt::black;
        int align = 0;
        Qt::FillRule rule = Qt::OddEvenFill;
        QPointF at{};
        QRectF window{0, 0, 1, 1}, view{0, 0, 1, 1};
        QTransform world{};
    };

    // `frame` is what the image shows, in the units of the views.
    explicit Canvas(const QRectF& frame) : image(SizeOf(frame), QImage::Format_ARGB32_Premultiplied)
    {
        image.fill(Qt::transparent);
        painter.begin(&image);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        toImage =
            QTransform::fromTranslate(-frame.x(), -frame.y()) * QTransform::fromScale(image.width() / frame.width(), image.height() / frame.height());
    }
    QImage Finish() { return painter.end(), image; }

    // An empty object, as an unknown number gives, changes nothing.
    void Select(const Object& object)
    {
        if (const auto* pen = std::get_if<QPen>(&object)) now.pen = *pen;
        if (const auto* brush = std::get_if<QBrush>(&object)) now.brush = *brush;
        if (const auto* font = std::get_if<QFont>(&object)) now.font = *font;
    }
    void Save()
    {
        // The painter saves as well, because the clip lives only there.
        saved.push_back(now);
        painter.save();
    }
    void Restore(int relative)
    {
        // -1 goes back one step, -2 two. Going back further than was saved stops at the oldest
        // saved state, and a positive number does nothing.
        for (; relative < 0 && !saved.empty(); ++relative) {
            now = saved.back();
            saved.pop_back();
            painter.restore();
        }
    }

    void Draw(QPainterPath shape, bool isArea)
    {
        if (isPath) return path.addPath(shape);
        shape.setFillRule(now.rule);
        Draw(shape, isArea ? now.brush : QBrush(), now.pen);
    }
    void Draw(const QPainterPath& shape, const QBrush& brush, const QPen& pen)
    {
        SetTransform();
        // Of a line far longer than the picture each dash would be worked out.
        const QSizeF size = painter.transform().mapRect(shape.boundingRect()).size();
        // Written as a negation so that a size that isn't a number counts as endless too. Solid
        // lines keep their pen at any length.
        const bool isEndless = pen.style() > Qt::SolidLine && !(size.width() + size.height() < 100'000);
        painter.setPen(isEndless ? QPen(pen.color(), pen.widthF()) : pen);
        painter.setBrush(brush);
        painter.drawPath(shape);
    }
    void Lines(const QPolygonF& points, bool isArea)
    {
        QPainterPath shape;
        shape.addPolygon(points);
        if (isArea) shape.closeSubpath();
        Draw(shape, isArea);
    }
    void MoveTo(QPointF to)
    {
        now.at = to;
        if (isPath) path.moveTo(to);
    }
    // Goes on from where the last line ended; `curved` takes three points for each curve.
    void LinesTo(const QPolygonF& points, bool curved)
    {
        // A path knows its last point itself; outside one, the line has to start at the kept
        // point.
        QPainterPath own;
        own.moveTo(now.at);
        QPainterPath& line = isPath ? path : own;
        if (curved)
            for (qsizetype i = 2; i < points.size(); i += 3) line.cubicTo(points[i - 2], points[i - 1], points[i]);
        else
            for (const QPointF& point : points) line.lineTo(point);
        if (!points.isEmpty()) now.at = points.last();
        if (!isPath) Draw(own, false);
    }
    // Both points say in which direction from the middle the arc begins and ends; it runs against the clock.
    void Arc(const QRectF& box, QPointF from, QPointF to, bool isPie, bool isArea)
    {
        // The y is turned round because it grows downwards in the picture, and the box's sides
        // even out the ellipse into a circle, as Qt counts arc angles. In a box 200 wide and 100
        // high, the direction 100 right and 50 up gives 45 degrees.
        const auto angle = [&](QPointF p) {
            const QPointF way = p - box.center();
            return qRadiansToDegrees(std::atan2(-way.y() * box.width(), way.x() * box.height()));
        };
        // From 90 to 0 degrees: -90 + 720 = 630, and the rest by 360 is a sweep of 270. Adding 720
        // keeps the rest from going negative; equal angles give a whole turn.
        const double start = angle(from), sweep = std::fmod(angle(to) - start + 720, 360);
        QPainterPath shape;
        isPie ? shape.moveTo(box.center()) : shape.arcMoveTo(box, start);
        shape.arcTo(box, start, sweep > 0 ? sweep : 360);
        if (isArea) shape.closeSubpath();
        Draw(shape, isArea);
    }
    void Text(QPointF at, const QString& text)
    {
        // Center contains the bit of Right, and OnTheLine that of Bottom, so the wider value is
        // compared whole and first. Qt draws from the left end of the base line, hence the shifts:
        // with no flags the point is the top left corner of the text.
        enum { FromLastPoint = 1, Right = 2, Center = 6, Bottom = 8, OnTheLine = 24 };
        if (now.align & FromLastPoint) at = now.at;
        const QFontMetricsF size(now.font);
        const double width = size.horizontalAdvance(text);
        at.rx() -= (now.align & Center) == Center ? width / 2 : now.align & Right ? width : 0;
        at.ry() += (now.align & OnTheLine) == OnTheLine ? 0 : now.align & Bottom ? -size.descent() : size.ascent();
        SetTransform();
        painter.setFont(now.font);
        painter.setPen(now.ink);
        painter.drawText(at, text);
    }
    void Picture(const QRectF& box, const QImage& picture)
    {
        SetTransform();
        painter.drawImage(box, picture);
    }
    void ClipToPath()
    {
        SetTransform();
        painter.setClipPath(path);
    }

    State now;
    // EMF gives the numbers itself; WMF objects take the lowest free one.
    QHash<int, Object> objects;
    QPainterPath path;
    bool isPath = false;    // What is drawn goes into the path.

private:
    static QSize SizeOf(const QRectF& frame)
    {
        // The longer side gets 1200 dots: a frame of 200 by 100 becomes 1200 by 600. A very thin
        // one keeps at least one dot.
        constexpr int longest = 1200;
        return frame.size().scaled(longest, longest, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    }
    void SetTransform()
    {
        const auto share = [](double view, double window) { return window ? view / window : 1; };
        // Applied from the left: world, window to view, then view to image. With both corners at
        // 0, a window 1000 wide and a view 500 wide, x = 100 lands at 50 in the view.
        painter.setTransform(now.world * QTransform::fromTranslate(-now.window.x(), -now.window.y()) *
                             QTransform::fromScale(share(now.view.width(), now.window.width()), share(now.view.height(), now.window.height())) *
                             QTransform::fromTranslate(now.view.x(), now.view.y()) * toImage);
    }

    // Declared before the painter so that it is destroyed after it.
    QImage image;
    QPainter painter;
    QTransform toImage;
    std::vector<State> saved;
};

// ---- EMF

Canvas::Object StockObject(int number)
{
    constexpr QRgb grounds[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0};
    if (number < 5) return QBrush(QColor(grounds[number]));
    if (number == 5) return QBrush(Qt::NoBrush);
    if (number < 9) return PenOf(number == 8 ? 5 : 0, 0, number == 6 ? Qt::white : Qt::black);
    return {};
}

void EmfObject(Canvas& canvas, int kind, Numbers record)
{
    const int number = record.Long();
    Canvas::Object& object = canvas.objects[number];
    if (kind == 38) {
        const int style = record.Long(), width = record.Long();
        object = PenOf(style, width, record.Skip(4).Colour());
    } else if (kind == 95) {
        const int style = record.Skip(16).Long(), width = record.Long();
        object = PenOf(style, width, record.Skip(4).Colour());
    } else if (kind == 39) {
        const int style = record.Long();
        object = BrushOf(style, record.Colour());
    } else {
        const int height = record.Long(), weight = record.Skip(12).Long();
        const bool isItalic = record.Take<qint8>();
        QString family;
        // The name ends at a zero, which Numbers also gives past the end, so the loop stops in a
        // cut record too.
        record.Skip(7);
        while (const int letter = record.Take<quint16>()) family += QChar(letter);
        object = FontOf(height, weight, isItalic, family);
    }
}

void EmfState(Canvas& canvas, int kind, Numbers record)
{
    Canvas::State& now = canvas.now;
    const auto transform = [&] {
        // Filled one by one, since C++ doesn't fix the order in which the arguments of a call are
        // evaluated.
        double m[6];
        for (double& one : m) one = double(record.Take<float>());
        return QTransform(m[0], m[1], m[2], m[3], m[4], m[5]);
    };
    const auto size = [&] {
        const QPointF point = record.Point(false);
        return QSizeF(point.x(), point.y());
    };
    switch (kind) {
    case 9: now.window.setSize(size()); break;
    case 10: now.window.moveTopLeft(record.Point(false)); break;
    case 11: now.view.setSize(size()); break;
    case 12: now.view.moveTopLeft(record.Point(false)); break;
    case 19: now.rule = record.Long() == 2 ? Qt::WindingFill : Qt::OddEvenFill; break;
    case 22: now.align = record.Long(); break;
    case 24: now.ink = record.Colour(); break;
    case 33: canvas.Save(); break;
    case 34: canvas.Restore(record.Long()); break;
    case 35: now.world = transform(); break;
    case 36: {
        const QTransform change = transform();
        const int how = record.Long();
        // 1 resets, 2 puts the change before the present transform, and other values put it after.
        now.world = how == 1 ? QTransform() : how == 2 ? change * now.world : now.world * change;
        break;
    }
    case 37: {
        const int number = record.Long();
        // The top bit marks a stock object: 0x80000005 is negative as an int and gives number 5,
        // the empty brush.
        canvas.Select(number < 0 ? StockObject(number & 0xFFFF) : canvas.objects.value(number));
        break;
    }
    case 59:
        canvas.path.clear();
        canvas.isPath = true;
        break;
    // The finished path stays until the next one begins, so it can be filled, stroked or used as a
    // clip. It takes the filling rule here because the Draw that paints it sets none.
    case 60:
        canvas.isPath = false;
        canvas.path.setFillRule(now.rule);
        break;
    case 61: canvas.path.closeSubpath(); break;
    case 62: canvas.Draw(canvas.path, now.brush, Qt::NoPen); break;
    case 63: canvas.Draw(canvas.path, now.brush, now.pen); break;
    case 64: canvas.Draw(canvas.path, Qt::NoBrush, now.pen); break;
    case 67: canvas.ClipToPath(); break;
    }
}

void EmfShape(Canvas& canvas, int kind, Numbers record)
{
    // Kinds from 85 are the same shapes with 16-bit points: 86 - 83 = 3, the polygon.
    const bool isShort = kind >= 85;
    QPainterPath shape;
    if (kind == 42 || kind == 43 || kind == 44) {
        const QRectF box = record.Box();
        const QPointF corner = kind == 44 ? record.Point(false) / 2 : QPointF();
        kind == 42 ? shape.addEllipse(box) : shape.addRoundedRect(box, corner.x(), corner.y());
        return canvas.Draw(shape, true);
    }
    if (kind >= 45 && kind <= 47) {
        const QRectF box = record.Box();
        const QPointF from = record.Point(false);
        return canvas.Arc(box, from, record.Point(false), kind == 47, kind != 45);
    }
    const int count = record.Skip(16).Long();
    switch (isShort ? kind - 83 : kind) {
    case 2: {
        const QPolygonF points = record.Points(count, isShort);
        if (points.isEmpty()) return;
        canvas.MoveTo(points[0]);
        return canvas.LinesTo(points.mid(1), true);
    }
    case 3: return canvas.Lines(record.Points(count, isShort), true);
    case 4: return canvas.Lines(record.Points(count, isShort), false);
    case 5: return canvas.LinesTo(record.Points(count, isShort), true);
    case 6: return canvas.LinesTo(record.Points(count, isShort), false);
    }
    const bool isArea = kind == 8 || kind == 91;
    // Two readers are needed: record walks the list of lengths while points starts behind it. With
    // 3 outlines the list takes 12 bytes and the number before it 4, so the points begin 16
    // further on. One shape holds all outlines, which lets an inner one cut a hole.
    Numbers points = record;
    points.Skip(4 + 4 * std::clamp(count, 0, 1'000'000));
    record.Skip(4);
    for (int i = 0; i < count && i < 1'000'000; ++i) {
        shape.addPolygon(points.Points(record.Long(), isShort));
        if (isArea) shape.closeSubpath();
    }
    canvas.Draw(shape, isArea);
}

// The places of texts and bitmaps count from the start of the record, which has 8 bytes before its numbers.
void EmfTextOrPicture(Canvas& canvas, int kind, Numbers record)
{
    const auto bytes = [whole = record](int from, int size) { return whole.Bytes(from - 8, size); };
    record.Skip(16);
    if (kind == 84) {
        const QPointF at = record.Skip(12).Point(false);
        const int count = record.Long(), from = record.Long();
        const QByteArray letters = bytes(from, 2 * std::clamp(count, 0, 10'000));
        QString text;
        // Runs over the bytes that were there, not over the count, so a text cut short ends early.
        for (Numbers letter(letters); text.size() < letters.size() / 2;) text += QChar(letter.Take<quint16>());
        return canvas.Text(at, text);
    }
    QPointF at = record.Point(false), size;
    // Kind 81 states the size of the box behind the places of head and pixels, the others before
    // them.
    if (kind == 81)
        record.Skip(16);
    else
        size = record.Point(false), record.Skip(44);
    const int headAt = record.Long(), headSize = record.Long(), bitsAt = record.Long(), bits = record.Long();
    if (kind == 81) size = record.Skip(8).Point(false);
    const QRectF box(at, QSizeF(size.x(), size.y()));
    // The head with its palette and the pixels are put together without a gap, so the pixels begin
    // at headSize. A record without pixels fills the box with the brush.
    if (bits > 0) return canvas.Picture(box, BitmapOf(bytes(headAt, headSize) + bytes(bitsAt, bits), headSize));
    QPainterPath area;
    area.addRect(box);
    canvas.Draw(area, canvas.now.brush, Qt::NoPen);
}

QImage ReadEmf(const QByteArray& file)
{
    Numbers head(file, 24);
    QRectF frame = head.Box();    // In hundredths of a mm.
    const QPointF dots = head.Skip(32).Point(false), mm = head.Point(false);
    if (frame.isEmpty() || dots.x() <= 0 || dots.y() <= 0 || mm.x() <= 0 || mm.y() <= 0) return {};
    // Dots for each hundredth of a mm: 1920 dots over 480 mm give 0.04, so a frame of 10000 is 400
    // dots wide.
    const double across = dots.x() / mm.x() / 100, down = dots.y() / mm.y() / 100;
    Canvas canvas({frame.x() * across, frame.y() * down, frame.width() * across, frame.height() * down});
    for (qsizetype at = 0; at + 8 <= file.size();) {
        Numbers record(file, at);
        const int kind = record.Long(), size = record.Long();
        // A size of 0 would keep the loop in one place. What was drawn before a bad record is
        // still returned.
        if (size < 8 || size > file.size() - at) break;
        const Numbers content(QByteArrayView(file).sliced(at + 8, size - 8));
        at += size;
        if (kind == 38 || kind == 39 || kind == 82 || kind == 95)
            EmfObject(canvas, kind, content);
        else if (kind == 27)
            canvas.MoveTo(Numbers(content).Point(false));
        else if (kind == 54)
            canvas.LinesTo({Numbers(content).Point(false)}, false);
        else if ((kind >= 2 && kind <= 8) || (kind >= 42 && kind <= 47) || (kind >= 85 && kind <= 91))
            EmfShape(canvas, kind, content);
        else if (kind == 76 || kind == 77 || kind == 81 || kind == 84)
            EmfTextOrPicture(canvas, kind, content);
        else
            EmfState(canvas, kind, content);
    }
    return canvas.Finish();
}

// ---- WMF, which gives the y before the x

QPointF Swapped(QPointF point) { return point.transposed(); }

QRectF SwappedBox(Numbers& record)
{
    // These records store the far corner first.
    const QPointF last = Swapped(record.Point(true));
    return QRectF(Swapped(record.Point(true)), last).normalized();
}

bool WmfObject(Canvas& canvas, int kind, Numbers record)
{
    Canvas::Object object;
    if (kind == 0x2FA) {
        const int style = record.Word(), width = record.Word();
        object = PenOf(style, width, record.Skip(2).Colour());
    } else if (kind == 0x2FC) {
        const int style = record.Word();
        object = BrushOf(style, record.Colour());
    } else if (kind == 0x2FB) {
        const int height = record.Word(), weight = record.Skip(6).Word();
        const bool isItalic = record.Take<qint8>();
        object = FontOf(height, weight, isItalic, QString::fromLatin1(record.Skip(7).Rest().constData()));
    } else if (kind != 0xF7 && kind != 0x6FF && kind != 0x142 && kind != 0x1F9) {    // These take a number too.
        return false;
    }
    // Later records name an object by the number it gets here. After 0, 1 and 2, removing 1 makes
    // the next object number 1, so even the kinds that aren't drawn with must take a place.
    int number = 0;
    while (canvas.objects.contains(number)) ++number;
    canvas.objects[number] = object;
    return true;
}

void WmfDraw(Canvas& canvas, int kind, Numbers record)
{
    Canvas::State& now = canvas.now;
    QPainterPath shape;
    switch (kind) {
    case 0x20B: return now.window.moveTopLeft(Swapped(record.Point(true)));
    case 0x20C: {
        const QPointF size = Swapped(record.Point(true));
        return now.window.setSize({size.x(), size.y()});
    }
    case 0x106: now.rule = record.Word() == 2 ? Qt::WindingFill : Qt::OddEvenFill; return;
    case 0x12E: now.align = record.Word(); return;
    case 0x209: now.ink = record.Colour(); return;
    case 0x01E: return canvas.Save();
    case 0x127: return canvas.Restore(record.Word());
    case 0x12D: return canvas.Select(canvas.objects.value(record.Word()));
    // A removed pen or brush that is selected stays in use, since the state has a copy.
    case 0x1F0: canvas.objects.remove(record.Word()); return;
    case 0x214: return canvas.MoveTo(Swapped(record.Point(true)));
    case 0x213: return canvas.LinesTo({Swapped(record.Point(true))}, false);
    case 0x324:
    case 0x325: {
        // Lists of points have x first, so they aren't swapped.
        const int count = record.Word();
        return canvas.Lines(record.Points(count, true), kind == 0x324);
    }
    case 0x538: {
        const int count = record.Take<quint16>();
        Numbers points = record;
        points.Skip(2 * count);
        for (int i = 0; i < count; ++i) {
            shape.addPolygon(points.Points(record.Take<quint16>(), true));
            shape.closeSubpath();
        }
        return canvas.Draw(shape, true);
    }
    case 0x41B: shape.addRect(SwappedBox(record)); return canvas.Draw(shape, true);
    case 0x418: shape.addEllipse(SwappedBox(record)); return canvas.Draw(shape, true);
    case 0x61C: {
        const QPointF corner = Swapped(record.Point(true)) / 2;
        shape.addRoundedRect(SwappedBox(record), corner.x(), corner.y());
        return canvas.Draw(shape, true);
    }
    case 0x817:
    case 0x81A:
    case 0x830: {
        // The end of the arc is stored before its start.
        const QPointF to = Swapped(record.Point(true)), from = Swapped(record.Point(true));
        return canvas.Arc(SwappedBox(record), from, to, kind == 0x81A, kind != 0x817);
    }
    case 0x521: {
        const int count = record.Word();
        const QString text = QString::fromLatin1(record.Rest().left(count));
        // The text is filled up to an even number of bytes: 5 letters take 6, and the point stands
        // behind them.
        return canvas.Text(Swapped(record.Skip((count + 1) & ~1).Point(true)), text);
    }
    case 0xA32: {
        const QPointF at = Swapped(record.Point(true));
        // Either of two flags says that a box of 8 bytes stands before the text.
        const int count = record.Word(), hasBox = record.Word() & 6;
        return canvas.Text(at, QString::fromLatin1(record.Skip(hasBox ? 8 : 0).Rest().left(count)));
    }
    case 0xF43:
    case 0xB41: {
        const QPointF size = Swapped(record.Skip(kind == 0xF43 ? 14 : 12).Point(true)), at = Swapped(record.Point(true));
        return canvas.Picture({at, QSizeF(size.x(), size.y())}, BitmapOf(record.Rest()));
    }
    }
}

// Calls `use` with the kind and the numbers of each record, until that says false.
void ForWmfRecords(const QByteArray& file, qsizetype at, const std::function<bool(int, Numbers)>& use)
{
    while (at + 6 <= file.size()) {
        Numbers record(file, at);
        // Sizes count 16-bit words, the record's head of 6 bytes included: 5 words are 10 bytes, 4
        // of them content. In 64 bits the doubling can't overflow.
        const qint64 size = 2 * qint64(record.Take<quint32>());
        const int kind = record.Take<quint16>();
        if (size < 6 || size > file.size() - at || !kind || !use(kind, QByteArrayView(file).sliced(at + 6, size - 6))) return;
        at += size;
    }
}

QImage ReadWmf(const QByteArray& file, bool hasFrame)
{
    constexpr int frameHead = 22, head = 18;
    const qsizetype start = head + (hasFrame ? frameHead : 0);
    QRectF window;
    if (hasFrame) {
        Numbers frame(file, 6);
        const QPointF first = frame.Point(true);
        window = QRectF(first, frame.Point(true)).normalized();
    } else {
        // Without a frame, the first record with a window size tells how large the picture is; the
        // false ends the search there.
        ForWmfRecords(file, start, [&](int kind, Numbers record) {
            if (kind == 0x20C) window.setBottomRight(Swapped(record.Point(true)));
            return kind != 0x20C;
        });
        window = window.normalized();
    }
    if (window.isEmpty()) return {};
    const QRectF shown(QPointF(), window.size());
    Canvas canvas(shown);
    canvas.now.window = window;
    canvas.now.view = shown;
    ForWmfRecords(file, start, [&](int kind, Numbers record) {
        if (!WmfObject(canvas, kind, record)) WmfDraw(canvas, kind, record);
        return true;
    });
    return canvas.Finish();
}

}

QImage ReadMetafile(const QByteArray& file)
{
    // A file too short for the first number reads as 0 and, like any unknown kind, gives a null
    // image.
    const quint32 first = Numbers(file).Take<quint32>();
    if (first == 1 && Numbers(file, 40).Take<quint32>() == 0x464D4520) return ReadEmf(file);
    if (first == 0x9AC6CDD7) return ReadWmf(file, true);
    if (first == 0x00090001 || first == 0x00090002) return ReadWmf(file, false);
    return {};
}

}
