#pragma once
#include <QStringList>

// The lines of a text file that another program has written: Unicode where a byte order mark says so or its letters are UTF-8, else
// Windows-1252. A damaged letter becomes U+FFFD. Lines end with CR LF, CR or LF. Throws a DatabaseError for a file that can't be read or holds no
// text.
QStringList ReadTextLines(const QString& file);
// The same for a file whose last line must end too, as that of a whole one does. One that was cut, or is empty, is refused.
QStringList ReadWholeTextLines(const QString& file);
// The cells of a line between tabs. Spreadsheets put those that hold a comma or a quotation mark in quotation marks.
QStringList CellsOf(const QString& line);
