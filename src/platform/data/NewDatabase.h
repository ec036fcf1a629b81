#pragma once
#include <QStringList>
#include <vector>
class Database;
class TableFile;
struct TableInfo;

bool HasTables(Database& db);
// Creates the tables and loads the reference rows and the starter tariff, all in one transaction.
void MakeNewDatabase(Database& db);
// Loads the lines of one of the program's own table files (TableFile.h), which may leave out the empty cells at a line's end. Without the key
// column the rows are numbered on from `key`. Gives the next free key.
int LoadRows(Database& db, const QString& table, QStringList lines, int key = 1);
// The rows of a table file that the program carries with it: "data/Mode.tsv".
TableFile CarriedRows(const QString& file);
// Raises the key counters to the largest keys in use and adds those that are missing.
void RaiseKeyCounters(Database& db);
void RaiseKeyCounter(Database& db, const TableInfo& table);
std::vector<const TableInfo*> CountedTables();
// A plain text as a document of the program: {Holder Print Name|PrintName} becomes a merge item with this caption and tag.
// What begins with a tag, a drawing in SVG or a text in HTML, is a document already; only its items are made.
QString DocumentFromText(const QString& text);
