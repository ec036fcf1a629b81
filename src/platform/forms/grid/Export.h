#pragma once
#include <QString>
class Grid;
class Screens;

// `part` tells which part of a list it is that is written. What was searched for is added to it.

// Writes a list as it is shown, by the file's ending: .xls for Excel, .html or .htm as a web page, .xml with the rows alone.
void Export(const Grid& grid, const QString& title, const QString& file, const QString& part = {});
// The same, into the file that the user chooses; `name` is proposed for it.
void AskAndExport(Grid& grid, const QString& title, const QString& name, const QString& part = {});
// Opens its pages in the preview, with its groups, totals and colours.
void PrintGrid(const Grid& grid, const QString& title, Screens& screens, const QString& part = {});
