#pragma once
#include "platform/print/Chart.h"
#include <QPainter>
class QPainterPath;

namespace print {

// Paints one chart once. PaintChart is its only user.
class ChartPainter {
public:
    ChartPainter(QPainter& painter, const Chart& chart, const ChartLook& look);

    // Paints the title, the legend and the note on two scales, and takes their room off the top of `place`.
    void PaintHead(QRectF& place);
    void PaintBars(const QRectF& place);
    void PaintLines(const QRectF& place);
    void PaintPie(const QRectF& place);

    ChartMarks marks;

private:
    struct Axis;
    QRectF PaintValueAxis(QRectF place, const Axis& axis);
    void PaintFoot(const std::vector<std::pair<qreal, QString>>& labels);
    void PaintLine(int series, const QPolygonF& points);
    void PaintKey(QPointF at, int series);
    void PaintUpright(QPointF foot, const QString& text);
    void Fill(const QPainterPath& area, int series);
    QPen PenOf(int series) const;
    qreal KeyWidth(int series) const;
    bool Shows(int series) const { return !chart.series[size_t(series)].hidden; }
    // How high a value is drawn: its amount, multiplied if its series is enlarged.
    double Drawn(const Chart::Value& value) const;
    QString Text(Money amount) const;
    QString Hint(const Chart::Group& group, const Chart::Value& value) const;

    QPainter& painter;
    const Chart& chart;
    const ChartLook& look;
    const QFontMetricsF metrics;
    const qreal dot, gap, line;    // A twelfth of the font's size, the room between things, and the height of a text.
    const int enlargement;
};

}
