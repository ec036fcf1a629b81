#pragma once
#include "platform/forms/GridHeader.h"
#include "platform/forms/Lines.h"
#include <QTableView>

// Paints the lines of a list, line by line instead of cell by cell, and gives it the keys of a list. With a delegate of its own its
// cells can be typed into; then it has the keys of a form.
class GridTable : public QTableView {
    Q_OBJECT
public:
    explicit GridTable(Lines& lines, QWidget* parent = nullptr);
    GridHeader& Header() { return *header; }
    // The delegate makes the editors: for an index of the Lines it finds the row and the field there.
    void TypeInto(QAbstractItemDelegate* editors);
    void SetEmptyIcon(const QString& icon) { emptyIcon = icon; }
    int Current() const { return currentIndex().row(); }
    int TickColumn() const;                  // -1: none
    void GoTo(int line, int column = -1);    // with a column: its cell is marked until the next step
    void Tick(int line);
    // Beside the gaps of a cell; what is too long ends in "...".
    static void PaintText(QPainter& painter, const QRect& cell, const QString& text, bool right);

signals:
    void Opened();
    void Pressed(int column);    // a cell of the current row that does something
    void TicksChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyboardSearch(const QString& typed) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void scrollTo(const QModelIndex& index, ScrollHint hint) override;

private:
    void PaintLine(QPainter& painter, int line, const QRect& place, const QRect& wanted);
    void PaintCell(QPainter& painter, int line, int column, const QRect& place, const QColor& rowInk);

    void Next(int step);    // in a form: the next cell, after the last one a new line

    Lines& lines;
    GridHeader* header;
    QString emptyIcon = "search";
    int marked = -1;
    QString typed;
    qint64 typedAt = 0;
};
