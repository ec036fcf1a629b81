/*
 * Paints the head, the bars and the pie of a chart, in colours or, if the look asks for it, in
 * patterns. PaintHead comes first, as it takes its room off the rectangle that the body is then
 * painted in. Sizes derive from the font, so a chart keeps its proportions on each device. The
 * painter's font and ink are shared state: a function that changes them for a while has to put
 * them back for the texts that follow. Where things were painted is gathered in marks.
 */
#include "platform/print/chart/ChartPainter.h"
#include "platform/data/Show.h"
#include "platform/system/Tr.h"
#include <QPainterPath>

namespace print {

// The font needs a size in pixels: at 24, dot is 2 and gap 16. The order of the members in the
// class matters, since gap is made from dot and line from metrics.
ChartPainter::ChartPainter(QPainter& painter, const Chart& chart, const ChartLook& look)
    : painter(painter), chart(chart), look(look), metrics(look.font), dot(look.font.pixelSize() / 12.0), gap(8 * dot), line(metrics.height()),
      enlargement(chart.Enlargement())
{
    painter.setFont(look.font);
    painter.setPen(look.ink);
}

// Only the height is multiplied. With an enlargement of 10, an amount of 25 is drawn as 250, but
// its text and hint still say 25.
double ChartPainter::Drawn(const Chart::Value& value) const
{
    return value.amount.ToDouble() * (chart.series[size_t(value.series)].enlarged ? enlargement : 1);
}

QString ChartPainter::Text(Money amount) const { return FormatAmount(chart.format, amount); }

QString ChartPainter::Hint(const Chart::Group& group, const Chart::Value& value) const
{
    return Tr(chart.series[size_t(value.series)].name) + ", " + (group.date.isValid() ? FormatDate(group.date) : group.label) + " : " +
           Text(value.amount);
}

QPen ChartPainter::PenOf(int series) const
{
    if (!look.hasPatterns) return QPen(chart.ColourOf(series), 2 * dot, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    // Five styles take turns, so series 5 looks like series 0. Flat caps keep the gaps between
    // dashes open.
    return QPen(look.ink, 1.5 * dot, Qt::PenStyle(Qt::SolidLine + series % 5), Qt::FlatCap, Qt::RoundJoin);
}

// The hatching is made of lines of our own: Qt's patterns consist of a device's dots, and so come out grey on a printer.
void ChartPainter::Fill(const QPainterPath& area, int series)
{
    // An area in the colour of its edge would not be seen.
    const QPen edge(!look.hasPatterns && chart.ColourOf(series) == look.edge ? look.ink : look.edge, 1.2 * dot);
    // The clip, the turn and the pen are for the hatching alone. They must be undone before the
    // outline is drawn, because the area isn't turned.
    painter.save();
    if (look.hasPatterns) {
        const QRectF box = area.boundingRect();
        const qreal reach = box.width() + box.height(), step = (5.5 + 4 * (series / 4)) * dot;
        painter.setClipPath(area, Qt::IntersectClip);
        painter.translate(box.center());
        // Gives four directions in turn: 45, 0, 135 and 90 degrees. Series 4 has that of series 0
        // again and differs by its wider step.
        painter.rotate(45 + 135 * series);
        painter.setPen(edge);
        for (qreal y = -reach; y < reach; y += step) painter.drawLine(QLineF(-reach, y, reach, y));
    } else {
        painter.fillPath(area, chart.ColourOf(series));
    }
    painter.restore();
    painter.strokePath(area, edge);
}

// Three gaps for the sample and one before the name, as PaintKey places them; change both
// together.
qreal ChartPainter::KeyWidth(int series) const { return 4 * gap + metrics.horizontalAdvance(Tr(chart.series[size_t(series)].name)); }

void ChartPainter::PaintKey(QPointF at, int series)
{
    const QRectF sample(at.x(), at.y() + line / 2 - 6 * dot, 3 * gap, 12 * dot);
    if (chart.kind == Chart::Lines) {
        painter.setPen(PenOf(series));
        painter.drawLine(QLineF(sample.left(), sample.center().y(), sample.right(), sample.center().y()));
    } else {
        QPainterPath area;
        area.addRect(sample);
        Fill(area, series);
    }
    // PaintKey may have set the pen of a series, and names are written in ink.
    painter.setPen(look.ink);
    painter.drawText(QPointF(sample.right() + gap, at.y() + metrics.ascent()), Tr(chart.series[size_t(series)].name));
}

// The text runs upwards from `foot`.
void ChartPainter::PaintUpright(QPointF foot, const QString& text)
{
    painter.save();
    painter.translate(foot);
    painter.rotate(-90);
    // After the turn, x runs up the page and y to the right, so this shift centres the letters on
    // the foot.
    painter.drawText(QPointF(0, metrics.ascent() / 2 - dot), text);
    painter.restore();
}

void ChartPainter::PaintHead(QRectF& place)
{
    // Each line moves the top of `place` down while its bottom stays. An empty text takes no room,
    // not even the gap.
    const auto strongLines = [&](const QString& text, Qt::Alignment align) {
        if (text.isEmpty()) return;
        QFont strong = look.font;
        strong.setWeight(QFont::DemiBold);
        painter.setFont(strong);
        for (const QString& one : text.split('\n')) {
            painter.drawText(place, int(align | Qt::AlignTop), Tr(one));
            place.setTop(place.top() + line);
        }
        painter.setFont(look.font);
        place.setTop(place.top() + gap);
    };
    strongLines(chart.title, chart.kind == Chart::Lines ? Qt::AlignHCenter : Qt::AlignLeft);
    // PaintPie puts the keys beside the pie instead.
    if (chart.kind == Chart::Pie) return;
    if (chart.showsLegend) {
        QPointF at = place.topLeft();
        for (int series = 0; series < int(chart.series.size()); ++series) {
            if (!Shows(series)) continue;
            // The first key of a line stays there even if it is too wide, as a new line would not
            // help. With 300 of room, keys of 120 and a gap of 16, two fit and the third wraps.
            if (at.x() > place.left() && at.x() + KeyWidth(series) > place.right()) at = {place.left(), at.y() + line};
            PaintKey(at, series);
            at.rx() += KeyWidth(series) + 3 * gap;
        }
        place.setTop(at.y() + line + gap);
    }
    strongLines(chart.ScaleNote(), Qt::AlignLeft);
}

void ChartPainter::PaintBars(const QRectF& place)
{
    double most = 0;
    qreal widestValue = 0, widestLabel = 0;
    size_t places = 0, fullest = 1;
    for (const Chart::Group& group : chart.groups) {
        places += std::max<size_t>(group.values.size(), 1);
        fullest = std::max(fullest, group.values.size());
        widestLabel = std::max(widestLabel, metrics.horizontalAdvance(group.label));
        // Hidden series are measured too and keep their places, so hiding one neither moves nor
        // rescales the other bars.
        for (const Chart::Value& value : group.values) {
            most = std::max(most, Drawn(value));
            widestValue = std::max(widestValue, metrics.horizontalAdvance(Text(value.amount)));
        }
    }
    if (!places) return;
    // Groups of several bars stand apart; single bars stand close.
    const qreal between = fullest > 1 ? 0.6 : 0;
    // Three groups of two bars in a width of 780 give 780 / (6 + 3 * 0.6) = 100 for each bar,
    // unless 64 dots are less.
    const qreal width = std::min(64 * dot, place.width() / (qreal(places) + qreal(chart.groups.size()) * between));
    // One text that is too wide turns all texts of its kind upright, so that they look alike.
    const bool flatValues = widestValue < width - 4 * dot, flatLabels = widestLabel < width * qreal(fullest) - 6 * dot;
    // Upright texts need their length as room instead of a line's height, below the bars for
    // labels and above the tallest bar for values.
    const qreal foot = place.bottom() - (flatLabels ? line : widestLabel) - gap;
    const qreal height = foot - place.top() - (flatValues ? line : widestValue) - gap;

    qreal x = place.left();
    for (const Chart::Group& group : chart.groups) {
        const qreal from = x;
        for (const Chart::Value& value : group.values) {
            if (value.amount > 0 && Shows(value.series)) {
                const qreal tall = height * Drawn(value) / most;
                const QRectF bar(x + 1.5 * dot, foot - tall, width - 3 * dot, tall);
                QPainterPath area;
                area.addRect(bar);
                Fill(area, value.series);
                if (flatValues)
                    painter.drawText(QRectF(x, bar.top() - line - 2 * dot, width, line), Qt::AlignCenter, Text(value.amount));
                else
                    PaintUpright({bar.center().x(), bar.top() - 5 * dot}, Text(value.amount));
                marks.values.push_back({bar, Hint(group, value)});
            }
            x += width;
        }
        // An empty group was counted as one place above and has to take it here, too.
        if (group.values.empty()) x += width;
        if (flatLabels)
            painter.drawText(QRectF(from, foot + 4 * dot, x - from, line), Qt::AlignCenter, group.label);
        else
            PaintUpright({(from + x) / 2, foot + 4 * dot + metrics.horizontalAdvance(group.label)}, group.label);
        x += width * between;
    }
    // x has passed the last group by now, so the plot ends where the groups end and not at the
    // edge of `place`.
    marks.plot = QRectF(QPointF(place.left(), foot - height), QPointF(x, foot));
    painter.setPen(QPen(look.edge, dot));
    painter.drawLine(marks.plot.bottomLeft(), marks.plot.bottomRight());
}

void ChartPainter::PaintPie(const QRectF& place)
{
    if (chart.groups.empty()) return;
    // A pie shows the first group only. This is a copy, because the slices left out are erased
    // from it.
    std::vector<Chart::Value> slices = chart.groups[0].values;
    std::erase_if(slices, [this](const Chart::Value& slice) { return slice.amount <= 0 || !Shows(slice.series); });
    // Hidden slices don't count, so the others grow: of 50, 30 and 20 with the last hidden, 50
    // gets 225 degrees and 30 gets 135.
    Money total;
    for (const Chart::Value& slice : slices) total += slice.amount;
    // The pie takes at most half the width, which leaves the rest for the keys.
    const qreal size = std::min(place.height(), place.width() / 2), step = line + gap;
    marks.plot = QRectF(place.topLeft(), QSizeF(size, size)).adjusted(dot, dot, -dot, -dot);
    QPointF key(marks.plot.right() + 4 * gap, marks.plot.center().y() - step * qreal(slices.size()) / 2);
    // Qt counts angles from three o'clock against the clock: 90 is the top, and the negative
    // sweeps run clockwise.
    qreal angle = 90;
    for (const Chart::Value& slice : slices) {
        const qreal sweep = -360 * slice.amount.ToDouble() / total.ToDouble();
        QPainterPath area(marks.plot.center());
        // A full arc from the centre would show a line from there to the edge.
        if (slices.size() == 1)
            area.addEllipse(marks.plot);
        else
            area.arcTo(marks.plot, angle, sweep);
        area.closeSubpath();
        Fill(area, slice.series);
        PaintKey(key, slice.series);
        angle += sweep;
        key.ry() += step;
    }
}

}
