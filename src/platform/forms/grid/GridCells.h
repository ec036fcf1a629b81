#pragma once
#include "platform/forms/editors/Editor.h"
#include "platform/forms/grid/GridTable.h"
#include <QPointer>

// The lines of a dialog: cells are typed into with the editors of its pages. Enter and Tab go from cell to cell, and after the last one
// a new line begins; left empty, that one goes and the keys are the dialog's again. Ctrl+Delete removes a line. A click below the lines adds
// one, and where they fill the grid, on the row that always stands there.
class GridCells : public GridTable {
    Q_OBJECT
public:
    // A field with columns; with Ticks its lines are given, so none comes or goes.
    GridCells(const Field& field, const Editor::Place& place);
    bool IsTypedInto() const override { return true; }
    QWidget* UnderLines() override;
    bool IsSortable() const override { return field.Is(entity::Ticks); }

    void Follow();               // after a change of the record
    bool TakeOver() override;    // what is being typed, and its line. False: refused, and the cell is open
    bool TakeOverSoFar();        // The line may be unfinished.
    void OpenCell(Row row, const QString& column);
    void Forget();
    bool IsTyped() const { return editor && editor->IsTyped(); }

signals:
    void Refused();
    void Entered(Row row, const QString& column);    // typed into a cell and left with Enter

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void focusInEvent(QFocusEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void updateGeometries() override;
    void reset() override;

private:
    void Open(int line, int column);
    void Close();
    bool Step(int by);    // false: out of the table
    bool LeaveLine();
    bool IsSpare(Row row) const { return row.IsUntouched() && !field.Is(entity::Ticks); }    // a new line that nobody wanted
    bool MayAdd() const { return !field.Is(entity::Ticks) && !field.Is(entity::ReadOnly); }
    bool AddLine();
    void AddByClick();
    void RemoveLine();
    void Press(int line, int column);    // a tick or a button
    bool CanEnter(int line, int column) const;
    int First(int line) const;                      // Where the typing of a line begins.
    int Next(int line, int place, int by) const;    // -1: no cell on this line

    // Names of the records in the lines, by column and key.
    using Names = std::map<std::pair<QString, QString>, QString>;
    QString NameIn(Names& known, const Field& column, Row row) const;

    const Field field;
    const Editor::Place place;
    RecordSet& set;
    QPointer<Editor> editor;
    Names names;    // Painting takes no others: a wait for the server opens a window, which no paint survives.
    bool isPainting = false;
};

// Stands for such a grid among the fields of a page.
class LinesEditor : public Editor {
    Q_OBJECT
public:
    LinesEditor(const Field& field, const Place& place, QWidget* parent);
    bool TakeOver() override { return cells->TakeOver(); }
    bool TakeOverSoFar() override { return cells->TakeOverSoFar(); }
    void Refuse(const QString& cell) override;
    bool IsTyped() const override { return cells->IsTyped(); }
    void Forget() override { cells->Forget(); }
    QSize sizeHint() const override;

protected:
    void ShowValue() override { cells->Follow(); }
    void Enter() override {}
    void SetOn(bool on) override { control->setEnabled(on || field.Is(entity::ReadOnly)); }
    void paintEvent(QPaintEvent*) override;

private:
    LinesEditor(const Field& field, const Place& place, GridCells* cells, QWidget* parent);
    GridCells* cells;
};
