/*
 * Paints charts into a widget and checks them by the rectangles and hints that the view reports
 * for its values, so that no test depends on exact pixels of the layout. A test fills a chart,
 * hands it to the view and reads the places after a fresh painting. Zooming and moving are tried
 * with mouse drags. Changes to a chart are followed by another Show before the view is read again.
 */
#include "platform/forms/chart/ChartView.h"
#include "platform/forms/look/Look.h"
#include "support/Keys.h"
#include "support/Print.h"

namespace {
struct ChartViewTest : testing::Test {
    ChartViewTest()
    {
        ApplyLook(*qApp);
        // The drags below use fixed x positions that must lie within this width.
        view.resize(900, 500);
    }
    // The places of the values by their hints, as they are painted now.
    QMap<QString, QRectF> Painted()
    {
        // Grabbing paints the widget at once, which brings the marks up to date without a visible
        // window.
        view.grab();
        QMap<QString, QRectF> places;
        // Values with the same hint would fall together here, so each needs its own series, date
        // or label.
        for (const auto& [place, hint] : view.Marks().values) places[hint] = place;
        return places;
    }
    void Drag(Qt::MouseButton button, int from, int to)
    {
        QTest::mousePress(&view, button, {}, {from, 200});
        // The move names the button as held, not as the one that caused the event, which is how a
        // drag arrives.
        QMouseEvent move(QEvent::MouseMove, QPointF(to, 200), QPointF(to, 200), Qt::NoButton, button, {});
        QApplication::sendEvent(&view, &move);
        QTest::mouseRelease(&view, button, {}, {to, 200});
    }
    ChartView view;
};
}

TEST_F(ChartViewTest, BarsOnASecondScaleAreAsMuchTallerAsTheNoteSays)
{
    Chart chart{.series = {{"Sum"}, {"Commission", {}, true}}};
    chart.Add("2023", {4'00'00'000, 12'00'000});
    chart.Add("2024", {1'00'00'000, 0});
    view.Show(chart);
    KeepPicture(view, "chart-bars");
    const auto bars = Painted();
    EXPECT_EQ(bars.size(), 3) << "0 has no bar";
    EXPECT_EQ(chart.ScaleNote(), "Two scales: Commission drawn 20 times as tall");
    // 12 lakh against 400 lakh, drawn 20 times as tall, gives 20 * 12 / 400 = 0.6 of the height.
    EXPECT_NEAR(bars["Commission, 2023 : 12,00,000"].height() / bars["Sum, 2023 : 4,00,00,000"].height(), 20 * 12 / 400.0, 1e-6);

    chart.Add("2025", {0, 3'00'00'000});
    EXPECT_EQ(chart.ScaleNote(), "") << "values of like size share one scale";
}

TEST_F(ChartViewTest, LinesRunOverTheCalendarAndCanBeZoomedAndMoved)
{
    Chart chart{.kind = Chart::Lines, .title = "Values", .series = {{"Bond"}, {"Growth"}}, .axis = "NAV", .format = "0.00", .fromZero = false};
    for (const int day : {0, 10, 50, 100}) {
        // The bond rises from 20 to 21 while growth falls from 30 to 28.
        chart.Add({}, {20 + day / 100.0, 30 - day / 50.0});
        chart.groups.back().date = QDate(2024, 1, 1).addDays(day);
    }
    view.Show(chart);
    KeepPicture(view, "chart-lines");
    const QString first = "Bond, 01/01/2024 : 20.00", second = "Bond, 11/01/2024 : 20.10", last = "Bond, 10/04/2024 : 21.00";
    auto points = Painted();
    ASSERT_EQ(points.size(), 8);
    // Day 10 of 100 lies a tenth along, although it is the second of four points.
    EXPECT_NEAR((points[second].x() - points[first].x()) / (points[last].x() - points[first].x()), 0.1, 1e-6);
    // The higher value has the smaller y, as y grows downwards.
    EXPECT_LT(points[last].y(), points[first].y());

    Drag(Qt::LeftButton, 1, 300);
    points = Painted();
    EXPECT_TRUE(points.contains(second) && !points.contains(last));
    // More moves than the range needs, so the last ones run against its end.
    for (int i = 0; i < 4; ++i) Drag(Qt::RightButton, 880, 1);
    points = Painted();
    EXPECT_TRUE(!points.contains(second) && points.contains(last)) << "moving stops at the end";
    // A drag to the left brings the whole range back.
    Drag(Qt::LeftButton, 300, 100);
    EXPECT_EQ(Painted().size(), 8);

    chart.series[1].hidden = true;
    view.Show(chart);
    EXPECT_EQ(Painted().size(), 4);
}

TEST_F(ChartViewTest, ChartsWithLittleOrNothingToShowArePainted)
{
    QStringList inks;
    for (const Chart::Kind kind : {Chart::Bars, Chart::Lines, Chart::Pie}) {
        Chart chart{.kind = kind, .series = {{"One"}}};
        view.Show(chart);
        EXPECT_EQ(Painted().size(), 0);
        chart.Add("Only", {5});
        view.Show(chart);
        for (const QRectF& place : Painted()) {
            EXPECT_TRUE(QRectF(view.rect()).contains(place));
            inks << view.grab().toImage().pixelColor(place.center().toPoint()).name();
        }
        EXPECT_FALSE(view.Marks().plot.isEmpty());
    }
    // Two inks from three kinds: one of them reports no place for its value.
    EXPECT_EQ(inks, QStringList(2, inks[0])) << "a single point is a dot, as a line can't show it";
}
