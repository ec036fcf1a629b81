#pragma once
#include <QFont>
#include <QPainter>
#include <QPainterPath>
#include <variant>

namespace print {

// What the drawing commands of a metafile draw on, with the state they change.
class Canvas {
public:
    using Object = std::variant<std::monostate, QPen, QBrush, QFont>;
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
    explicit Canvas(const QRectF& frame);
    QImage Finish() { return painter.end(), image; }

    void Select(const Object& object);
    void Save();
    void Restore(int relative);    // -1: what was saved last

    void Draw(QPainterPath shape, bool isArea);
    void Draw(const QPainterPath& shape, const QBrush& brush, const QPen& pen);
    void Lines(const QPolygonF& points, bool isArea);
    void MoveTo(QPointF to);
    // Goes on from where the last line ended; `curved` takes three points for each curve.
    void LinesTo(const QPolygonF& points, bool curved);
    // Both points say in which direction from the middle the arc begins and ends; it runs against the clock.
    void Arc(const QRectF& box, QPointF from, QPointF to, bool isPie, bool isArea);
    void Text(QPointF at, const QString& text);
    void Picture(const QRectF& box, const QImage& picture);
    void ClipToPath();

    State now;
    QHash<int, Object> objects;
    int freeNumber = 0;    // No lower number than this is free for an object.
    QPainterPath path;
    bool isPath = false;    // What is drawn goes into the path.

private:
    void SetTransform();

    QImage image;
    QPainter painter;
    QTransform toImage;
    std::vector<State> saved;
};

// Objects as both kinds of file describe them.
QPen PenOf(int style, double width, const QColor& colour);
QBrush BrushOf(int style, const QColor& colour);
QFont FontOf(int height, int weight, bool isItalic, const QString& family);
// A bitmap without the head that files have. Its dots begin at `bitsAt`; 0: right after the colours.
QImage BitmapOf(const QByteArray& bitmap, int bitsAt = 0);

}
