#pragma once
#include "platform/print/Report.h"

// A chart is data, and one function paints it for paper and screen. ChartBlock puts it into a report, ChartView (platform/forms) into a
// window.
//
//     Chart chart{.kind = Chart::Lines, .series = {{"Normal Risk Cover"}, {"Total Premium"}}};
//     for (const Year& year : years) chart.Add(QString::number(year.number), {year.cover, year.paid});
struct Chart {
    enum Kind { Bars, Lines, Pie };
    struct Series {
        QString name;
        QColor colour{};    // Without one, the series takes the next colour of the palette.
        // Its values are too small to be seen beside the others. They are drawn enlarged, and the chart says by how much.
        bool enlarged = false;
        bool hidden = false;
    };
    struct Value {
        int series;
        Money amount;
    };
    // One place along the foot. A group without values is a gap; a pie has a slice for each value of its only group.
    struct Group {
        QString label{};
        std::vector<Value> values{};
        QDate date{};    // Lines whose groups have dates run over a calendar. The groups must then be in the order of their dates.
    };

    Kind kind = Bars;
    QString title{};
    std::vector<Series> series{};
    std::vector<Group> groups{};
    QString axis{};            // Names the values of lines: "NAV".
    QString format = "#,0";    // As FormatAmount takes it.
    bool fromZero = true;      // Otherwise the axis of lines spans only their values.
    bool showsLegend = true;

    // Adds a group with one amount for each series, in their order.
    void Add(const QString& label, const std::vector<Money>& amounts);
    QColor ColourOf(int index) const;
    // By how much the enlarged series are multiplied: 1, 2, 5, 10, 20 ..., so that they stay below the largest other value.
    int Enlargement() const;
    // The sentence that tells the reader of the two scales; empty if there is only one.
    QString ScaleNote() const;
};

namespace print {

// How a chart is painted. All its measures follow the size of the font.
struct ChartLook {
    QFont font;
    QColor ink = Qt::black, edge = Qt::black, grid{0xD0, 0xD0, 0xD0};
    bool hasPatterns = false;    // Hatching and dashes take the place of colours.
    double from = 0, to = 1;     // The part of the foot that lines show.
};
// Where a chart has painted what, for the mouse.
struct ChartMarks {
    QRectF plot;
    std::vector<std::pair<QRectF, QString>> values;
};
ChartMarks PaintChart(QPainter& painter, QRectF place, const Chart& chart, const ChartLook& look);

// The height is in mm. The chart's texts are translated now, in the language of the report.
Block ChartBlock(Chart chart, double height);

struct Slice {
    QString label;
    Money amount;    // Only an amount above 0 gets a slice.
    QColor colour{};
};
// A pie that runs clockwise from the top, with its labels to the right.
Block Pie(const std::vector<Slice>& slices, double height);

}
