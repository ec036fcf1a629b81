/*
 * Turns the older kind of Windows metafile into an image by replaying its records on a Canvas.
 * ReadWmf recognises the file by its first four bytes and needs the window before it can make the
 * canvas. Window takes it from the frame or, without one, from a first pass over the records; a
 * second pass then draws. ForRecords does the walking for both. Objects, state and the current
 * position live in the Canvas between records, so they must be replayed in order.
 */
#include "platform/print/metafiles/Canvas.h"
#include "platform/print/metafiles/MetafileReader.h"
#include "platform/print/metafiles/Numbers.h"
#include "platform/print/metafiles/Records.h"

namespace print {
namespace {

// These files give the y before the x, and the last corner of a box before the first.
QPointF Point(Numbers& record) { return record.Point(true).transposed(); }

QRectF Box(Numbers& record)
{
    const QPointF last = Point(record);
    return QRectF(Point(record), last).normalized();
}

// Each of these does what a record of its sort says. False: the record is of another sort.

bool MakeObject(Canvas& canvas, int kind, Numbers record)
{
    Canvas::Object object;
    switch (kind) {
    case wmf::CreatePen: {
        const int style = record.Word(), width = record.Word();
        object = PenOf(style, width, record.Skip(2).Colour());
        break;
    }
    case wmf::CreateBrush: {
        const int style = record.Word();
        object = BrushOf(style, record.Colour());
        break;
    }
    case wmf::CreateFont: {
        const int height = record.Word(), weight = record.Skip(6).Word();
        const bool isItalic = record.Take<qint8>();
        // constData() ends in a zero even if the record has none, so the name stops at its own
        // zero or at the end of the record.
        object = FontOf(height, weight, isItalic, QString::fromLatin1(record.Skip(7).Rest().constData()));
        break;
    }
    case wmf::CreatePalette:    // These aren't drawn with, but take a number too.
    case wmf::CreateRegion:
    case wmf::CreateBitmapBrush:
    case wmf::CreatePatternBrush: break;
    default: return false;
    }
    while (canvas.objects.contains(canvas.freeNumber)) ++canvas.freeNumber;
    // The record doesn't say its number: an object gets the lowest free one, and later records
    // count on that. With 0, 1 and 2 taken and 1 deleted, the next object becomes 1 and the one
    // after it 3.
    canvas.objects[canvas.freeNumber] = object;
    return true;
}

bool ChangeState(Canvas& canvas, int kind, Numbers record)
{
    Canvas::State& now = canvas.now;
    switch (kind) {
    // Only the window changes here; the view stays as ReadWmf set it.
    case wmf::SetWindowOrigin: now.window.moveTopLeft(Point(record)); return true;
    case wmf::SetWindowSize: now.window.setSize(AsSize(Point(record))); return true;
    case wmf::SetFillRule: now.rule = record.Word() == 2 ? Qt::WindingFill : Qt::OddEvenFill; return true;
    case wmf::SetTextAlign: now.align = record.Word(); return true;
    case wmf::SetTextColour: now.ink = record.Colour(); return true;
    case wmf::SaveState: canvas.Save(); return true;
    case wmf::RestoreState: canvas.Restore(record.Word()); return true;
    case wmf::SelectObject: canvas.Select(canvas.objects.value(record.Word())); return true;
    case wmf::DeleteObject: {
        const int number = record.Word();
        // Only a number that was in use may lower freeNumber, which keeps the rule that nothing
        // below it is free.
        if (canvas.objects.remove(number)) canvas.freeNumber = std::min(canvas.freeNumber, number);
        return true;
    }
    }
    return false;
}

bool DrawShape(Canvas& canvas, int kind, Numbers record)
{
    QPainterPath shape;
    switch (kind) {
    case wmf::MoveTo: canvas.MoveTo(Point(record)); return true;
    case wmf::LineTo: canvas.LinesTo({Point(record)}, false); return true;
    case wmf::Polygon:
    case wmf::Polyline: {
        const int count = record.Word();
        canvas.Lines(record.Points(count, true), kind == wmf::Polygon);
        return true;
    }
    case wmf::Arc:
    case wmf::Pie:
    case wmf::Chord: {
        // The end of the arc is stored before its beginning, and the box comes last.
        const QPointF to = Point(record), from = Point(record);
        canvas.Arc(Box(record), from, to, kind == wmf::Pie, kind != wmf::Arc);
        return true;
    }
    case wmf::PolyPolygon: {
        const int count = record.Take<quint16>();
        // One reader goes over the sizes and the other over the points behind them. With two
        // shapes the sizes are at bytes 2 to 5 and the points begin at 6.
        Numbers sizes = record, points = record.Skip(2 * count);
        for (int i = 0; i < count; ++i) {
            shape.addPolygon(points.Points(sizes.Take<quint16>(), true));
            shape.closeSubpath();
        }
        break;
    }
    case wmf::Rectangle: shape.addRect(Box(record)); break;
    case wmf::Ellipse: shape.addEllipse(Box(record)); break;
    case wmf::RoundRectangle: {
        // The corner comes before the box here, and must be read first. It is a full width and
        // height, so half of it gives the radii.
        const QPointF corner = Point(record) / 2;
        shape.addRoundedRect(Box(record), corner.x(), corner.y());
        break;
    }
    default: return false;
    }
    canvas.Draw(shape, true);
    return true;
}

bool DrawTextOrPicture(Canvas& canvas, int kind, Numbers record)
{
    switch (kind) {
    case wmf::ShortText: {
        const int count = record.Word();
        const QString text = QString::fromLatin1(record.Rest().left(count));
        // The place follows the text, which is filled up to an even length: 5 letters take 6
        // bytes, 4 take 4. Rest() above didn't move the position.
        canvas.Text(Point(record.Skip((count + 1) & ~1)), text);
        return true;
    }
    case wmf::Text: {
        const QPointF at = Point(record);
        // Either of these two bits means that a box of 8 bytes stands before the letters.
        const int count = record.Word(), hasBox = record.Word() & 6;
        canvas.Text(at, QString::fromLatin1(record.Skip(hasBox ? 8 : 0).Rest().left(count)));
        return true;
    }
    case wmf::StretchBits:
    case wmf::StretchBitmap: {
        // The target size comes before the place, and the bitmap takes up the rest of the record.
        // What is skipped is 2 bytes longer for StretchBitmap.
        const QSizeF size = AsSize(Point(record.Skip(kind == wmf::StretchBitmap ? 14 : 12)));
        const QPointF at = Point(record);
        canvas.Picture({at, size}, BitmapOf(record.Rest()));
        return true;
    }
    }
    return false;
}

// Calls `use` with the kind and the numbers of each record, until that says false.
void ForRecords(const QByteArray& file, qsizetype at, const std::function<bool(int, Numbers)>& use)
{
    while (at + 6 <= file.size()) {
        Numbers record(file, at);
        // Sizes count 16-bit words and include the 6 bytes of head: 5 words are 10 bytes, 4 of
        // them numbers. The wide type keeps the doubling from overflowing.
        const qint64 size = 2 * qint64(record.Take<quint32>());
        const int kind = record.Take<quint16>();
        // A size below 6 could keep the walk in one place for ever.
        if (size < 6 || size > file.size() - at || kind == wmf::EndOfFile) return;
        if (!use(kind, QByteArrayView(file).sliced(at + 6, size - 6))) return;
        at += size;
    }
}

// The box that the picture fills, by the frame before the records or else by the first record that sets a window.
QRectF Window(const QByteArray& file, qsizetype start, bool hasFrame)
{
    if (hasFrame) {
        // The frame gives x before y, unlike the records, so Point() of this file isn't used.
        Numbers frame(file, 6);
        const QPointF first = frame.Point(true);
        return QRectF(first, frame.Point(true)).normalized();
    }
    QRectF window;
    ForRecords(file, start, [&](int kind, Numbers record) {
        if (kind != wmf::SetWindowSize) return true;
        window.setSize(AsSize(Point(record)));
        return false;
    });
    // A window may have a negative size: 200 by -100 becomes 200 by 100 with its top at -100. If
    // no record sets one, the box stays empty and ReadWmf gives a null image.
    return window.normalized();
}

}

QImage ReadWmf(const QByteArray& file)
{
    const quint32 first = Numbers(file).Take<quint32>();
    const bool hasFrame = first == wmf::signature;
    if (!hasFrame && first != 0x00090001 && first != 0x00090002) return {};    // A file without a frame starts with its own head.
    constexpr int frame = 22, head = 18;
    const qsizetype start = head + (hasFrame ? frame : 0);
    const QRectF window = Window(file, start, hasFrame);
    if (window.isEmpty()) return {};
    // As large as the window but starting at 0, 0: a window from (100, 50) to (500, 350) gives an
    // image frame of 400 by 300.
    const QRectF shown(QPointF(), window.size());
    Canvas canvas(shown);
    // Set before the replay, so that records can still change the window.
    canvas.now.window = window;
    canvas.now.view = shown;
    ForRecords(file, start, [&](int kind, Numbers record) {
        MakeObject(canvas, kind, record) || ChangeState(canvas, kind, record) || DrawShape(canvas, kind, record) ||
            DrawTextOrPicture(canvas, kind, record);
        return true;
    });
    return canvas.Finish();
}

}
