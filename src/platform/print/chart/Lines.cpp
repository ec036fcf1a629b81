/*
 * Draws a chart as lines over a foot of days or group labels. PaintLines gathers the shown values,
 * builds an Axis with round steps from them, and lets PaintValueAxis paint the scale and give back
 * the rectangle left for the lines. That rectangle goes into marks.plot, which PaintFoot and
 * PaintLine read, so it has to be set before they run. Points and labels are placed by day or
 * group number and turned into x by the same function, so that they agree.
 */
#include "platform/data/Show.h"
#include "platform/print/chart/ChartPainter.h"
#include "platform/system/Tr.h"
#include <cmath>

// The part of ChartPainter that paints lines with their two axes.
namespace print {

// Round values from at most the least to at least the most of what is drawn.
struct ChartPainter::Axis {
    Axis(double least, double most)
    {
        if (most <= least) most = least + 1;
        // Aims at six intervals: the rough step is rounded up to 1, 2, 5 or 10 times a power of
        // ten. From 130 to 870, rough is 123.3 and power 100, so step becomes 200, low 0, and five
        // steps reach 1000.
        const double rough = (most - least) / 6, power = std::pow(10, std::floor(std::log10(rough)));
        step = std::max(0.0001, power * (rough <= power ? 1 : rough <= 2 * power ? 2 : rough <= 5 * power ? 5 : 10));
        low = std::floor(least / step) * step;
        // The 1e-9 keeps rounding noise from adding an empty interval when most falls on a step.
        steps = std::max(1, int(std::ceil((most - low) / step - 1e-9)));
    }
    double At(int i) const { return low + i * step; }
    qreal Y(double value, const QRectF& plot) const { return plot.bottom() - plot.height() * (value - low) / (steps * step); }

    double low, step;
    int steps;
};

namespace {
// A group's place along the foot: its day, or else its number.
double PlaceOf(const Chart& chart, size_t group)
{
    // The first group decides for the whole chart, so there must be one, and days never mix with
    // numbers.
    return chart.groups[0].date.isValid() ? double(chart.groups[group].date.toJulianDay()) : double(group);
}

// Every day of a span of up to 30 days; the first of every month of a longer one.
std::vector<std::pair<qreal, QString>> Calendar(double from, double to)
{
    // Holds days, not yet x: PaintLines converts them.
    std::vector<std::pair<qreal, QString>> labels;
    const bool months = to - from > 30;
    for (auto day = qint64(std::ceil(from)); day <= qint64(to); ++day)
        if (const QDate date = QDate::fromJulianDay(day); !months || date.day() == 1)
            labels.push_back({qreal(day), months ? ShortMonthName(date.month()) + date.toString(" yyyy") : FormatDate(date)});
    return labels;
}
}

// Gives the room that is left for the lines.
QRectF ChartPainter::PaintValueAxis(QRectF place, const Axis& axis)
{
    qreal widest = 0;
    for (int i = 0; i <= axis.steps; ++i) widest = std::max(widest, metrics.horizontalAdvance(Text(axis.At(i))));
    if (!chart.axis.isEmpty()) {
        const QString name = Tr(chart.axis);
        PaintUpright({place.left() + line / 2, place.center().y() + metrics.horizontalAdvance(name) / 2}, name);
        place.setLeft(place.left() + line + gap);
    }
    // Leaves room for the widest number on the left, half a line above for the topmost number, and
    // a line below for the foot.
    const QRectF plot = place.adjusted(widest + gap, line / 2, -4 * gap, -line - gap);
    for (int i = 0; i <= axis.steps; ++i) {
        const qreal y = axis.Y(axis.At(i), plot);
        painter.setPen(QPen(i ? look.grid : look.edge, dot * 0.75));
        painter.drawLine(QLineF(plot.left(), y, plot.right(), y));
        painter.setPen(look.ink);
        painter.drawText(QRectF(place.left() - gap, y - line / 2, widest + gap, line), Qt::AlignRight | Qt::AlignVCenter, Text(axis.At(i)));
    }
    return plot;
}

// Paints every label, or every second, third ..., so that none touches the next.
void ChartPainter::PaintFoot(const std::vector<std::pair<qreal, QString>>& labels)
{
    if (labels.empty()) return;
    qreal widest = 0;
    for (const auto& label : labels) widest = std::max(widest, metrics.horizontalAdvance(label.second));
    // The average distance between neighbours, which takes the labels to be in order from left to
    // right.
    const qreal apart = labels.size() > 1 ? (labels.back().first - labels.front().first) / qreal(labels.size() - 1) : widest;
    // With labels 50 wide, a gap of 5 and 25 between them, 60 / 25 rounds up to 3, so every third
    // is painted. The dot / 100 avoids a division by zero when they share one x.
    const auto every = size_t(std::max(1.0, std::ceil((widest + 2 * gap) / std::max(apart, dot / 100))));
    const qreal foot = marks.plot.bottom();
    for (size_t i = 0; i < labels.size(); i += every) {
        const auto& [x, text] = labels[i];
        painter.setPen(QPen(look.edge, dot * 0.75));
        painter.drawLine(QLineF(x, foot, x, foot + 4 * dot));
        painter.setPen(look.ink);
        painter.drawText(QPointF(x - metrics.horizontalAdvance(text) / 2, foot + gap - 2 * dot + metrics.ascent()), text);
    }
}

// The points get dots where these have room.
void ChartPainter::PaintLine(int series, const QPolygonF& points)
{
    painter.save();
    // Points out of sight are in the polygon too, so that lines run on to the edge; the clip cuts
    // them there. It is 3 dots wider because a dot has a radius of 2.5.
    painter.setClipRect(marks.plot.adjusted(-3 * dot, -gap, 3 * dot, gap), Qt::IntersectClip);
    painter.setPen(PenOf(series));
    for (qsizetype i = 0; i + 1 < points.size() && !look.hasPatterns; ++i) painter.drawLine(points[i], points[i + 1]);    // Quicker than a polyline.
    if (look.hasPatterns) painter.drawPolyline(points);
    // Has to come before the pen is set to none, which would lose its colour.
    painter.setBrush(painter.pen().color());
    painter.setPen(Qt::NoPen);
    // A single point has no width and no line, so without its dot it would be invisible.
    if (points.size() == 1 || points.boundingRect().width() > 12 * dot * qreal(points.size()))
        for (const QPointF& point : points) painter.drawEllipse(point, 2.5 * dot, 2.5 * dot);
    painter.restore();
}

void ChartPainter::PaintLines(const QRectF& place)
{
    std::vector<double> drawn;
    // Groups out of sight count too, so the scale stays the same whichever part is shown.
    for (const Chart::Group& group : chart.groups)
        for (const Chart::Value& value : group.values)
            if (Shows(value.series)) drawn.push_back(Drawn(value));
    if (drawn.empty()) return;
    if (chart.fromZero) drawn.push_back(0);
    const auto [least, most] = std::minmax_element(drawn.begin(), drawn.end());
    const Axis axis(*least, *most);
    const QRectF plot = marks.plot = PaintValueAxis(place, axis);

    const double first = PlaceOf(chart, 0), span = PlaceOf(chart, chart.groups.size() - 1) - first;
    // Both are parts of the span: with 100 days from day 1000, 0.25 and 0.5 show days 1025 to
    // 1050.
    const double from = first + span * look.from, to = first + span * look.to;
    // A single day or group has no span to divide by and stands in the middle.
    const auto xOf = [&](double at) { return to > from ? plot.left() + plot.width() * (at - from) / (to - from) : plot.center().x(); };
    const bool dated = chart.groups[0].date.isValid();
    std::vector<std::pair<qreal, QString>> labels = dated ? Calendar(from, to) : decltype(labels)();
    std::vector<QPolygonF> lines(chart.series.size());
    for (size_t i = 0; i < chart.groups.size(); ++i) {
        const double at = PlaceOf(chart, i);
        const bool inSight = at >= from && at <= to;
        if (inSight && !dated) labels.push_back({at, chart.groups[i].label});
        for (const Chart::Value& value : chart.groups[i].values) {
            if (!Shows(value.series)) continue;
            const QPointF point(xOf(at), axis.Y(Drawn(value), plot));
            lines[size_t(value.series)] << point;
            if (inSight && value.amount != 0)
                marks.values.push_back({QRectF(point, point).adjusted(-5 * dot, -5 * dot, 5 * dot, 5 * dot), Hint(chart.groups[i], value)});
        }
    }
    // Until here the labels hold days or group numbers.
    for (auto& label : labels) label.first = xOf(label.first);
    PaintFoot(labels);
    for (size_t series = 0; series < lines.size(); ++series) PaintLine(int(series), lines[series]);
}

}
