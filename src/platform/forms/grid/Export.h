#pragma once
#include <QString>
class Grid;
class Screens;

// Writes a list as it is shown, by the file's ending: .xls for Excel, .html or .htm as a web page, .xml with the rows alone.
void Export(const Grid& grid, const QString& title, const QString& file);
// The same, into the file that the user chooses; `name` is proposed for it.
void AskAndExport(Grid& grid, const QString& title, const QString& name);
// Opens its pages in the preview, with its groups, totals and colours; `part` tells which part of the list they show.
void PrintGrid(const Grid& grid, const QString& title, Screens& screens, const QString& part = {});
