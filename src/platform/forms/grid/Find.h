#pragma once
#include <QString>
class Grid;

// Edit > Find and Find Next over the texts of a list.
class Find {
public:
    explicit Find(Grid& grid) : grid(grid) {}
    void First();    // asks what to look for
    void Next();     // asks too while nothing was looked for yet

private:
    void Look(bool next);

    Grid& grid;
    QString text;
    bool anywhere = true;
};
