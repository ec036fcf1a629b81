#pragma once
#include "platform/print/Chart.h"
#include <QWidget>

// Shows a chart, and the value under the mouse. Lines can be zoomed by dragging to the right (to the left shows all again) and moved by
// dragging with the right button.
class ChartView : public QWidget {
    Q_OBJECT
public:
    explicit ChartView(QWidget* parent = nullptr);
    void Show(const Chart& wanted);
    const Chart& Shown() const { return chart; }
    const print::ChartMarks& Marks() const { return marks; }    // As of the last painting.

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    double ShareAt(qreal x) const;
    void ShowValueAt(const QMouseEvent& event);

    Chart chart;
    print::ChartLook look;
    print::ChartMarks marks;
    std::optional<qreal> dragFrom;    // Where a drag began; while lines are moved, where it was last.
    qreal zoomTo = -1;                // Where a drag with the left button has got to.
};
