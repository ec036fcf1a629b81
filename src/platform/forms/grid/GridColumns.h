#pragma once
#include "platform/forms/grid/Lines.h"
class GridHeader;
class QWidget;

// The columns of a list as its user has them: their order, widths and which of them are shown, kept for him by name, so that a new
// version may add some.
//
// A column is as wide as its content. Names share what is left, or give way a little when that saves scrolling sideways.
class GridColumns {
public:
    GridColumns(Lines& lines, GridHeader& header);

    void Measure();    // after the rows were read anew; takes nothing back, so that columns don't jump from letter to letter
    void Share(int room);
    void SetWidth(int column, int width);    // by the user; 0 gives it back
    void Move(int column, int before);       // before that one; -1: to the end
    void SetShown(int column, bool shown);
    std::vector<int> Shown() const;             // in their order
    int WholeWidth() const { return whole; }    // in which no text is cut
    void Choose(QWidget* parent);               // with a dialog

    // Sorting and groups as well.
    void Keep(const QString& name) const;
    void Restore(const QString& name);

private:
    void SetHidden(Lines::Choice& choice, int column, bool hidden);
    bool IsTypedInto(int column) const;
    int RoomToType(int column) const;
    bool IsName(int column) const;
    QStringList Orders(bool groups) const;

    Lines& lines;
    GridHeader& header;
    std::vector<int> content, own;
    int whole = 0;
};
