#pragma once
#include <QHeaderView>
class Lines;
class QLabel;
class QLineEdit;

// Follows a caption while it is dragged. A press that goes nowhere stays a click.
class CaptionDrag {
public:
    void Press(int column, const QPoint& at);
    bool Move(QWidget* window, const QString& caption, const QPoint& at);    // true while it is being dragged
    int Drop();                                                              // the column let go, or -1
    int Column() const { return column; }

private:
    int column = -1;
    QPoint from;
    QLabel* label = nullptr;
};

// The captions over a list, with the tick for all rows, headings over several columns ("Units|Sale") and a row to filter by.
class GridHeader : public QHeaderView {
    Q_OBJECT
public:
    GridHeader(Lines& lines, QWidget* parent);
    void ShowFilters(bool on);
    bool ShowsFilters() const { return !filters.isEmpty(); }
    void ClearFilter(int column);
    int CaptionWidth(int column) const;
    int ShareOfHeading(int column) const;    // its part of the width that the heading over several columns needs
    int Lead(int column) const;              // the first column begins at the margin of the page
    QRect CellRect(int column, int top, int height) const;
    QSize sizeHint() const override;

signals:
    void Sort(int column);                         // its caption was clicked
    void TickAll();                                // the tick over the ticks was
    void Resized(int column, bool back);           // by the user; back: to the width of its content
    void Dropped(int column, const QPoint& at);    // on the screen
    void Menu(int column, const QPoint& at);
    void Done();    // filtering: on to the list

protected:
    void paintSection(QPainter* painter, const QRect& rect, int column) const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void updateGeometries() override;

private:
    int CaptionHeight() const;
    int EdgeAt(int x) const;    // the column whose right edge can be dragged here, or -1
    QRect SharedRect(int column, const QRect& rect) const;

    Lines& lines;
    QHash<int, QLineEdit*> filters;
    CaptionDrag drag;
    int resizing = -1, target = -1;
};
