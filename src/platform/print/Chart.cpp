/*
 * Turns chart data into a painting for paper or screen. A value names its series by index, and
 * from there come its colour, its name and whether it is enlarged. PaintChart works through a
 * ChartPainter made for that one call; ChartBlock wraps it in a drawing that the report runs
 * later, and Pie only builds the data and goes the same way.
 */
#include "platform/print/Chart.h"
#include "platform/print/Look.h"
#include "platform/print/chart/ChartPainter.h"
#include "platform/system/Tr.h"

void Chart::Add(const QString& label, const std::vector<Money>& amounts)
{
    Group& group = groups.emplace_back(Group{label});
    for (const Money amount : amounts) group.values.push_back({int(group.values.size()), amount});
}

QColor Chart::ColourOf(int index) const
{
    static constexpr QRgb palette[] = {0x1F6FB2, 0xD1495B, 0x2E8B57, 0xE09F1F, 0x7B4FA3, 0x00838F, 0x8C564B, 0xC2559C, 0x6B7A12, 0x555555};
    // The index counts hidden series too, so hiding one doesn't recolour the rest. The eleventh
    // series starts the palette again.
    const QColor& own = series[size_t(index)].colour;
    return own.isValid() ? own : QColor(palette[size_t(index) % std::size(palette)]);
}

int Chart::Enlargement() const
{
    Money large, little;
    for (const Group& group : groups)
        for (const auto& [index, amount] : group.values) {
            const Series& of = series[size_t(index)];
            Money& most = of.enlarged ? little : large;
            if (!of.hidden) most = std::max(most, amount);
        }
    int times = 1;
    // With 1000 as the largest other value and 30 as the largest enlarged one, 20 fits (600) and
    // 50 doesn't (1500), so the result is 20. The products only grow, so the last that fits is the
    // largest.
    for (int power = 1; little > 0 && power <= 1'000'000; power *= 10)
        for (const int step : {1, 2, 5})
            if (little * (step * power) <= large) times = step * power;
    return times;
}

QString Chart::ScaleNote() const
{
    const int times = Enlargement();
    if (times == 1) return {};
    QStringList names;
    for (const Series& one : series)
        if (one.enlarged && !one.hidden) names << Tr(one.name);
    return Tr(QString("Two scales: %1 drawn %2 times as tall").arg(names.join(", ")).arg(times));
}

namespace print {

ChartMarks PaintChart(QPainter& painter, QRectF place, const Chart& chart, const ChartLook& look)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing, !look.hasPatterns);    // Hatching must stay black.
    ChartPainter chartPainter(painter, chart, look);
    chartPainter.PaintHead(place);
    switch (chart.kind) {
    case Chart::Bars: chartPainter.PaintBars(place); break;
    case Chart::Lines: chartPainter.PaintLines(place); break;
    case Chart::Pie: chartPainter.PaintPie(place); break;
    }
    painter.restore();
    return std::move(chartPainter.marks);
}

Block ChartBlock(Chart chart, double height)
{
    // The language is taken now and set again while painting, because another one may be in force
    // by then.
    const auto paint = [chart = std::move(chart), language = LanguageCode()](QPainter& painter, const QRectF& box, const Look& look) {
        const InLanguage speaking(language);
        const QColor edge = chart.kind == Chart::Pie && !look.hasPatterns ? Qt::white : Qt::black;
        PaintChart(painter, box, chart, {.font = look.roles.at(Role::Data).font, .edge = edge, .hasPatterns = look.hasPatterns});
    };
    return {.drawing = paint, .height = height};
}

Block Pie(const std::vector<Slice>& slices, double height)
{
    Chart chart{.kind = Chart::Pie, .groups = {{}}};
    for (const Slice& slice : slices) {
        // The index is the place that the series is about to take, so the value goes in before the
        // series.
        chart.groups[0].values.push_back({int(chart.series.size()), slice.amount});
        chart.series.push_back({slice.label, slice.colour});
    }
    return ChartBlock(std::move(chart), height);
}

}
