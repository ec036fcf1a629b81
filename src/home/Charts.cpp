/*
 * Draws a chart as grouped bars or as a pie and shows a bar's value under the mouse. Show keeps a
 * copy and asks for a repaint; paintEvent then calls Paint, which picks PaintBars or PaintPie.
 * After the legend, PaintBars measures the texts and values, derives from them the width of a bar
 * and the room above and below, and only then draws the bars. It also records each drawn bar with
 * its text in bars, which event searches when a tooltip is due, so tooltips depend on the last
 * painting.
 */
#include "home/Charts.h"
#include "platform/data/Show.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QHelpEvent>
#include <QToolTip>

namespace {
constexpr qreal square = 12, gap = 8;

// Upwards, ending at x.
void PaintUpright(QPainter& painter, QPointF foot, const QString& text)
{
    painter.save();
    // The origin moves to foot before the turn, so that the text is drawn from 0 along an axis
    // that now points up.
    painter.translate(foot);
    painter.rotate(-90);
    painter.drawText(QPointF(0, painter.fontMetrics().ascent() / 2.0 - 1), text);
    painter.restore();
}

QString Text(Money value) { return FormatAmount("#,0", value); }

void PaintKey(QPainter& painter, QPointF at, const QColor& colour, const QString& text)
{
    const qreal line = painter.fontMetrics().height();
    painter.setPen(look::edge);
    painter.setBrush(colour);
    painter.drawRect(QRectF(at.x(), at.y() + (line - square) / 2, square, square));
    painter.setPen(look::ink);
    painter.drawText(QPointF(at.x() + square + gap, at.y() + painter.fontMetrics().ascent()), text);
}
}

void ChartView::Show(const Chart& wanted)
{
    chart = wanted;
    update();
}

void ChartView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), look::paper);
    Paint(painter, QRectF(rect()).adjusted(look::margin, 8, -look::margin, -8));
}

void ChartView::Paint(QPainter& painter, const QRectF& place) const
{
    // Emptied for either kind of chart, so that a pie shows no tooltips of bars drawn before it.
    bars.clear();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(look::Font(12));
    if (chart.isPie)
        PaintPie(painter, place);
    else
        PaintBars(painter, place);
}

void ChartView::PaintBars(QPainter& painter, QRectF place) const
{
    const QFontMetricsF metrics(painter.font());
    qreal x = place.left();
    for (const Chart::Series& series : chart.series) {
        const QString name = Tr(series.name);
        PaintKey(painter, {x, place.top()}, series.colour, name);
        x += square + gap + metrics.horizontalAdvance(name) + 3 * gap;
    }
    place.setTop(place.top() + metrics.height() + 2 * gap);

    std::map<int, Money> most;    // by scale
    qreal widestValue = 0, widestLabel = 0;
    size_t places = 0;
    for (const Chart::Group& group : chart.groups) {
        places += std::max<size_t>(group.bars.size(), 1);
        widestLabel = std::max(widestLabel, metrics.horizontalAdvance(group.label));
        for (const auto& [series, value] : group.bars) {
            Money& m = most[chart.series[size_t(series)].scale];
            m = std::max(m, value);
            widestValue = std::max(widestValue, metrics.horizontalAdvance(Text(value)));
        }
    }
    // Also keeps groups[0] and the division below from meeting an empty chart.
    if (!places) return;
    // Half a bar's room between groups of several, none between single ones.
    const bool several = chart.groups[0].bars.size() > 1;
    // Two groups of two bars take 4 + 2 * 0.6 = 5.2 widths, so 260 pixels give bars of 50; 64 is
    // the most.
    const qreal width = std::min(64.0, place.width() / (qreal(places) + (several ? qreal(chart.groups.size()) * 0.6 : 0)));
    // The widest text decides for all: if it doesn't fit, every value, or every label, is written
    // upright.
    const bool flatValues = widestValue < width - 4, flatLabels = widestLabel < width * (several ? 2 : 1) - 6;
    // Upright texts need their length as height. Setting it aside keeps the tallest bar's value
    // below the legend.
    const qreal above = (flatValues ? metrics.height() : widestValue) + 6, below = (flatLabels ? metrics.height() : widestLabel) + 6;
    const qreal foot = place.bottom() - below, height = foot - place.top() - above;

    x = place.left();
    for (const Chart::Group& group : chart.groups) {
        const qreal from = x;
        for (const auto& [series, value] : group.bars) {
            const Chart::Series& of = chart.series[size_t(series)];
            const Money& m = most[of.scale];
            // Each scale has its own maximum: with 200 as the greatest, 50 gets a quarter of the
            // height. A maximum of 0 would divide by zero.
            const qreal tall = m == 0 ? 0 : height * value.ToDouble() / m.ToDouble();
            const QRectF bar(x + 1.5, foot - tall, width - 3, tall);
            // A zero keeps its place but gets neither bar nor text nor tooltip.
            if (value != 0) {
                painter.setPen(look::edge);
                painter.setBrush(of.colour);
                painter.drawRect(bar);
                painter.setPen(look::ink);
                if (flatValues)
                    painter.drawText(QRectF(x, bar.top() - metrics.height() - 2, width, metrics.height()), Qt::AlignCenter, Text(value));
                else
                    PaintUpright(painter, {bar.center().x(), bar.top() - 5}, Text(value));
                bars.push_back({bar, Tr(of.name) + " : " + Text(value)});
            }
            x += width;
        }
        if (group.bars.empty()) x += width;
        painter.setPen(look::ink);
        // Upright text grows upwards from its foot, so each label starts its own length further
        // down and all end just below the line.
        if (flatLabels)
            painter.drawText(QRectF(from, foot + 4, x - from, metrics.height()), Qt::AlignCenter, group.label);
        else
            PaintUpright(painter, {(from + x) / 2, foot + 4 + metrics.horizontalAdvance(group.label)}, group.label);
        if (several) x += width * 0.6;
    }
    painter.setPen(look::edge);
    painter.drawLine(QPointF(place.left(), foot), QPointF(x, foot));
}

// Needs one group at least, since it reads groups[0].
void ChartView::PaintPie(QPainter& painter, const QRectF& place) const
{
    painter.setFont(look::Font(13, true));
    painter.setPen(look::ink);
    painter.drawText(place, Qt::AlignTop | Qt::AlignLeft, Tr(chart.title));
    painter.setFont(look::Font(13));
    const qreal line = painter.fontMetrics().height() + gap, top = place.top() + 2 * line;
    const qreal size = std::min(place.bottom() - top, place.width() * 0.6);
    const QRectF circle(place.left(), top, size, size);
    Money total;
    for (const Chart::Bar& slice : chart.groups[0].bars) total += slice.value;
    // Qt counts in sixteenths of a degree, counterclockwise from three o'clock: this is twelve
    // o'clock, and the negative span goes clockwise. A quarter of the total spans 1440.
    int from = 90 * 16;
    qreal y = top;
    for (const auto& [series, value] : chart.groups[0].bars) {
        const Chart::Series& of = chart.series[size_t(series)];
        const int angle = int(std::lround((value / total).ToDouble() * 360 * 16));
        painter.setPen(look::edge);
        painter.setBrush(of.colour);
        painter.drawPie(circle, from, -angle);
        from -= angle;
        PaintKey(painter, {circle.right() + 4 * gap, y}, of.colour, Tr(of.name) + " (" + value.ToText() + " )");
        y += line;
    }
}

bool ChartView::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip) return QWidget::event(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    for (const auto& [bar, text] : bars)
        if (bar.contains(help->pos())) return QToolTip::showText(help->globalPos(), text, this, bar.toRect()), true;
    QToolTip::hideText();
    return true;
}
