/*
 * Turns an enhanced Windows metafile into an image by replaying its records on a Canvas. ReadEmf
 * checks the head, works out the frame in dots and then walks the records, offering each one to a
 * chain of functions until one takes it. These functions share only the Canvas: some records
 * change its state or its objects, and later drawing records depend on what was left there, so the
 * order of the file must be kept. Numbers are handed on by value, so a function that declines a
 * record leaves the next one to read it from the beginning.
 */
#include "platform/print/metafiles/Canvas.h"
#include "platform/print/metafiles/MetafileReader.h"
#include "platform/print/metafiles/Numbers.h"
#include "platform/print/metafiles/Records.h"

namespace print {
namespace {

QPointF Point(Numbers& record) { return record.Point(false); }

QRectF Box(Numbers& record)    // its corners
{
    const QPointF first = Point(record);
    // The corners may come in either order: (30, 40) and (10, 20) give a box of 20 by 20 at (10,
    // 20).
    return QRectF(first, Point(record)).normalized();
}

QTransform Transform(Numbers& record)
{
    double m[6];
    for (double& one : m) one = double(record.Take<float>());
    return QTransform(m[0], m[1], m[2], m[3], m[4], m[5]);
}

Canvas::Object StockObject(quint32 number)
{
    // The subtraction leaves the place in the enum: 0x80000005 gives 5, NoBrush. The caller sends
    // only numbers from stockObjects up, so it can't wrap round. A number that isn't listed gives
    // an empty object.
    switch (number - emf::stockObjects) {
    case emf::WhiteBrush: return QBrush(Qt::white);
    case emf::LightBrush: return QBrush(QColor(0xC0C0C0));
    case emf::GreyBrush: return QBrush(QColor(0x808080));
    case emf::DarkBrush: return QBrush(QColor(0x404040));
    case emf::BlackBrush: return QBrush(Qt::black);
    case emf::NoBrush: return QBrush(Qt::NoBrush);
    case emf::WhitePen: return QPen(Qt::white, 0);
    case emf::BlackPen: return QPen(Qt::black, 0);
    case emf::NoPen: return QPen(Qt::NoPen);
    }
    return {};
}

// Each of these does what a record of its sort says. False: the record is of another sort.

bool MakeObject(Canvas& canvas, int kind, Numbers record)
{
    const int number = record.Long();
    switch (kind) {
    // This kind has 16 more bytes before the style; from there on both are laid out alike.
    case emf::CreateLongPen: record.Skip(16); [[fallthrough]];
    case emf::CreatePen: {
        const int style = record.Long(), width = record.Long();
        canvas.objects[number] = PenOf(style, width, record.Skip(4).Colour());
        return true;
    }
    case emf::CreateBrush: {
        const int style = record.Long();
        canvas.objects[number] = BrushOf(style, record.Colour());
        return true;
    }
    case emf::CreateFont: {
        const int height = record.Long(), weight = record.Skip(12).Long();
        const bool isItalic = record.Take<qint8>();
        // The name comes without a count and ends at the first zero. Numbers gives 0 past the end,
        // so a name that lacks its zero ends with the record.
        QString family;
        record.Skip(7);
        while (const int letter = record.Take<quint16>()) family += QChar(letter);
        canvas.objects[number] = FontOf(height, weight, isItalic, family);
        return true;
    }
    }
    return false;
}

bool ChangeState(Canvas& canvas, int kind, Numbers record)
{
    Canvas::State& now = canvas.now;
    switch (kind) {
    // setSize keeps the corner and moveTopLeft keeps the size, so records for size and origin can
    // come in either order.
    case emf::SetWindowSize: now.window.setSize(AsSize(Point(record))); return true;
    case emf::SetWindowOrigin: now.window.moveTopLeft(Point(record)); return true;
    case emf::SetViewSize: now.view.setSize(AsSize(Point(record))); return true;
    case emf::SetViewOrigin: now.view.moveTopLeft(Point(record)); return true;
    case emf::SetFillRule: now.rule = record.Long() == 2 ? Qt::WindingFill : Qt::OddEvenFill; return true;
    case emf::SetTextAlign: now.align = record.Long(); return true;
    case emf::SetTextColour: now.ink = record.Colour(); return true;
    case emf::SaveState: canvas.Save(); return true;
    case emf::RestoreState: canvas.Restore(record.Long()); return true;
    case emf::SetTransform: now.world = Transform(record); return true;
    case emf::ChangeTransform: {
        enum { Reset = 1, Before = 2 };
        const QTransform change = Transform(record);
        const int how = record.Long();
        // Qt applies the left factor first. With a change that doubles and a world that moves by
        // 10, x = 3 becomes 16 for Before, but 26 when the change comes last.
        now.world = how == Reset ? QTransform() : how == Before ? change * now.world : now.world * change;
        return true;
    }
    case emf::SelectObject: {
        const quint32 number = record.Take<quint32>();
        // Below stockObjects the number fits an int and is a key of the table. value() gives an
        // empty object for an unknown key and doesn't add one.
        canvas.Select(number < emf::stockObjects ? canvas.objects.value(int(number)) : StockObject(number));
        return true;
    }
    }
    return false;
}

bool UsePath(Canvas& canvas, int kind)
{
    switch (kind) {
    // The path is gathered from here to EndPath, then stays in the canvas for the records that
    // fill, stroke or clip to it. It gets the fill rule that is in force at EndPath.
    case emf::BeginPath:
        canvas.path.clear();
        canvas.isPath = true;
        return true;
    case emf::EndPath:
        canvas.isPath = false;
        canvas.path.setFillRule(canvas.now.rule);
        return true;
    case emf::CloseFigure: canvas.path.closeSubpath(); return true;
    case emf::FillPath: canvas.Draw(canvas.path, canvas.now.brush, Qt::NoPen); return true;
    case emf::StrokeAndFillPath: canvas.Draw(canvas.path, canvas.now.brush, canvas.now.pen); return true;
    case emf::StrokePath: canvas.Draw(canvas.path, Qt::NoBrush, canvas.now.pen); return true;
    case emf::ClipToPath: canvas.ClipToPath(); return true;
    }
    return false;
}

bool DrawInBox(Canvas& canvas, int kind, Numbers record)
{
    const QRectF box = Box(record);
    QPainterPath shape;
    switch (kind) {
    case emf::Ellipse: shape.addEllipse(box); break;
    case emf::Rectangle: shape.addRect(box); break;
    case emf::RoundRectangle: {
        // The record holds the full width and height of the corner's ellipse, while Qt wants
        // radii: 20 by 10 becomes 10 and 5.
        const QPointF corner = Point(record) / 2;
        shape.addRoundedRect(box, corner.x(), corner.y());
        break;
    }
    case emf::Arc:
    case emf::Chord:
    case emf::Pie: {
        // Read in a statement of its own, since C++ doesn't fix the order in which arguments are
        // worked out: with two reads in the call, the ends of the arc could be swapped.
        const QPointF from = Point(record);
        canvas.Arc(box, from, Point(record), kind == emf::Pie, kind != emf::Arc);
        return true;
    }
    default: return false;
    }
    canvas.Draw(shape, true);
    return true;
}

// Several lines or areas as one shape: first how many points each has, then all points.
QPainterPath Shapes(Numbers record, bool isArea, bool isShort)
{
    QPainterPath shape;
    // The limits keep a negative count out and 4 * count within an int.
    const int count = std::clamp(record.Long(), 0, 1'000'000);
    // Two readers go through the same record side by side, one over the sizes and one over the
    // points. For two shapes the sizes take 8 bytes and the points begin right after them.
    Numbers sizes = record.Skip(4), points = record.Skip(4 * count);
    for (int i = 0; i < count; ++i) {
        shape.addPolygon(points.Points(sizes.Long(), isShort));
        if (isArea) shape.closeSubpath();
    }
    return shape;
}

bool DrawLines(Canvas& canvas, int kind, Numbers record)
{
    if (kind == emf::MoveTo) return canvas.MoveTo(Point(record)), true;
    if (kind == emf::LineTo) return canvas.LinesTo({Point(record)}, false), true;
    const bool isShort = kind >= emf::PolyBezier16 && kind <= emf::PolyPolygon16;
    // Both groups have the same order, so a fixed step of -83 leads from the 16-bit kind to the
    // plain one: 87 becomes 4, Polyline. The code below then needs only isShort to tell them
    // apart.
    if (isShort) kind += emf::PolyBezier - emf::PolyBezier16;
    if (kind < emf::PolyBezier || kind > emf::PolyPolygon) return false;

    record.Skip(16);    // the box around it
    if (kind == emf::PolyPolyline || kind == emf::PolyPolygon) {
        const bool isArea = kind == emf::PolyPolygon;
        canvas.Draw(Shapes(record, isArea, isShort), isArea);
        return true;
    }
    const int count = record.Long();
    QPolygonF points = record.Points(count, isShort);
    // PolyBezier brings its own starting point. Once that is taken off, the rest is handled like
    // PolyBezierTo, three points for each curve. takeFirst needs a list that isn't empty.
    if (kind == emf::PolyBezier && !points.isEmpty()) canvas.MoveTo(points.takeFirst());
    if (kind == emf::Polygon || kind == emf::Polyline)
        canvas.Lines(points, kind == emf::Polygon);
    else
        canvas.LinesTo(points, kind != emf::PolylineTo);
    return true;
}

// What these records point at counts from their start, 8 bytes before their numbers.
QByteArray Part(const Numbers& record, qsizetype from, int size) { return record.Bytes(from - 8, size); }

bool DrawText(Canvas& canvas, int kind, Numbers record)
{
    if (kind != emf::Text) return false;
    const Numbers whole = record;
    const QPointF at = Point(record.Skip(28));
    const int count = record.Long(), from = record.Long();
    // The offset counts from the start of the record: 76 means byte 68 of the content. An offset
    // below 8 gives no bytes, and text that runs past the end is cut.
    const QByteArray letters = Part(whole, from, 2 * std::clamp(count, 0, 10'000));
    QString text;
    // Runs by the bytes really found, not by the stored count; an odd byte at the end is dropped.
    for (Numbers letter(letters); text.size() < letters.size() / 2;) text += QChar(letter.Take<quint16>());
    canvas.Text(at, text);
    return true;
}

bool DrawPicture(Canvas& canvas, int kind, Numbers record)
{
    const bool isBitmap = kind == emf::StretchBitmap;
    if (!isBitmap && kind != emf::CopyBits && kind != emf::StretchBits) return false;
    const Numbers whole = record;
    QRectF box(Point(record.Skip(16)), QSizeF());
    if (!isBitmap) box.setSize(AsSize(Point(record)));
    // StretchBitmap has its source box here and its target size only after the four offsets and
    // sizes; the other two kinds have the target size first and more fields in between.
    record.Skip(isBitmap ? 16 : 44);
    const int headAt = record.Long(), headSize = record.Long(), bitsAt = record.Long(), bits = record.Long();
    if (isBitmap) box.setSize(AsSize(Point(record.Skip(8))));
    if (bits > 0) {
        // Head and dots may lie apart in the record, so they are joined, and the dots then begin
        // at headSize.
        canvas.Picture(box, BitmapOf(Part(whole, headAt, headSize) + Part(whole, bitsAt, bits), headSize));
    } else {
        // Without dots the record fills its box with the current brush, with no outline.
        QPainterPath area;
        area.addRect(box);
        canvas.Draw(area, canvas.now.brush, Qt::NoPen);
    }
    return true;
}

}

QImage ReadEmf(const QByteArray& file)
{
    // A file too short for these fields reads as 0 and so fails the test.
    if (Numbers(file).Long() != emf::Header || Numbers(file, 40).Take<quint32>() != emf::signature) return {};
    Numbers head(file, 24);
    const QRectF frame = Box(head);    // in hundredths of a mm
    const QPointF dots = Point(head.Skip(32)), mm = Point(head);
    if (frame.isEmpty() || dots.x() <= 0 || dots.y() <= 0 || mm.x() <= 0 || mm.y() <= 0) return {};
    // Dots for each hundredth of a mm: 1920 dots on 480 mm give 0.04, so a frame 2540 wide becomes
    // 101.6 dots. The test above keeps zero out of the division.
    const double across = dots.x() / mm.x() / 100, down = dots.y() / mm.y() / 100;
    Canvas canvas({frame.x() * across, frame.y() * down, frame.width() * across, frame.height() * down});
    for (qsizetype at = 0; at + 8 <= file.size();) {
        Numbers record(file, at);
        const int kind = record.Long(), size = record.Long();
        // The size includes these 8 bytes. A smaller one could keep the loop from moving on, and a
        // larger one than what is left would slice past the end.
        if (size < 8 || size > file.size() - at) break;
        const Numbers content(QByteArrayView(file).sliced(at + 8, size - 8));
        at += size;
        // The first function that returns true ends the chain; a kind that none of them knows is
        // passed over.
        MakeObject(canvas, kind, content) || ChangeState(canvas, kind, content) || UsePath(canvas, kind) || DrawInBox(canvas, kind, content) ||
            DrawLines(canvas, kind, content) || DrawText(canvas, kind, content) || DrawPicture(canvas, kind, content);
    }
    return canvas.Finish();
}

}
