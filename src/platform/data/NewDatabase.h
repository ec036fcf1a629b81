#pragma once
#include <QStringList>
class Database;

bool HasTables(Database& db);
// Creates the tables and loads the reference rows and the starter tariff, all in one transaction.
void MakeNewDatabase(Database& db);
// Loads one file of tab-separated rows (first line: the columns) into its table. Without the key column the rows are numbered on
// from `key`; gives the next free one.
int LoadRows(Database& db, const QString& table, const QStringList& lines, int key = 1);
// Raises the key counters to the largest keys in use and adds those that are missing.
void RaiseKeyCounters(Database& db);
// A plain text as a document of the program: {Holder Print Name|PrintName} becomes a merge item with this caption and tag.
QString DocumentFromText(const QString& text);
