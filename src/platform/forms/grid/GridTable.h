#pragma once
#include "platform/forms/grid/GridHeader.h"
#include "platform/forms/grid/Lines.h"
#include <QTableView>

// Paints the lines of a list, line by line instead of cell by cell, and gives it the keys of a list.
class GridTable : public QTableView {
    Q_OBJECT
public:
    explicit GridTable(const Fields& columns, QWidget* parent = nullptr);
    Lines& Shown() { return lines; }
    GridHeader& Header() { return *header; }
    virtual bool IsTypedInto() const { return false; }    // its columns stay in their order
    virtual bool IsSortable() const { return true; }      // else its lines keep the order of the set
    virtual bool TakeOver() { return true; }              // What is being typed into it. False: refused
    virtual QWidget* UnderLines() { return nullptr; }     // What stands below them, however many there are.
    void SetEmptyIcon(const QString& icon) { emptyIcon = icon; }
    void SetEmptyText(const QString& text) { emptyText = text; }
    int Current() const { return currentIndex().row(); }
    int TickColumn() const;                             // -1: none
    void GoTo(int line, int column = -1);               // with a column: its cell is marked until the next step
    QModelIndex CellFor(int line, int column) const;    // This one, or the nearest that can be the current one.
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

    Lines& lines;
    GridHeader* header;

private:
    void PaintLine(QPainter& painter, int line, const QRect& place, const QRect& wanted);
    void PaintCell(QPainter& painter, int line, int column, const QRect& place, const QColor& rowInk);
    bool IsTyping() const;
    int LineBeginning(const QString& text) const;
    void TakeBlank(int line);

    QString emptyIcon = "search", emptyText = "No records";
    int marked = -1;
    QString typed;
    qint64 typedAt = 0;
    int tickedByBlank = -1;    // The line ticked by a blank that may belong to a name.
};
