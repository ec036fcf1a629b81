#pragma once
#include "platform/data/Money.h"
#include <QColor>
#include <QWidget>

// Bars in groups with a text below each group, or one pie.
struct Chart {
    struct Series {
        QString name;
        QColor colour;
        int scale = 0;    // series of one scale are measured alike
    };
    struct Bar {
        int series;
        Money value;
    };
    struct Group {
        QString label{};
        std::vector<Bar> bars{};    // none: a gap
    };
    QString title{};
    std::vector<Series> series;
    std::vector<Group> groups;
    bool isPie = false;    // a slice for each bar of the one group
};

// Shows a chart with its legend and the value of each bar, in ink on paper.
class ChartView : public QWidget {
    Q_OBJECT
public:
    using QWidget::QWidget;
    void Show(const Chart& wanted);
    void Paint(QPainter& painter, const QRectF& place) const;

protected:
    void paintEvent(QPaintEvent*) override;
    bool event(QEvent* event) override;

private:
    void PaintBars(QPainter& painter, QRectF place) const;
    void PaintPie(QPainter& painter, const QRectF& place) const;

    Chart chart;
    mutable std::vector<std::pair<QRectF, QString>> bars;    // where they stand, for the value under the mouse
};
