#pragma once
#include "platform/data/Schema.h"
class Database;

// The rows of a tab-separated file for one table. The first line names the columns. A number is written as 1234.50, a date as 2020-04-01, a
// line break as \n and a backslash as two; an empty cell is the column's default. Nothing is guessed: whatever else stands there is an error.
class TableFile {
public:
    // `name` is the file's name for the errors.
    TableFile(const TableInfo& table, const QString& name, const QStringList& lines);

    // Notes an error as: BasicPremium.tsv, line 12, Amount: "1,234.50" is no number. Row -1 is the first line.
    void Complain(qsizetype row, const QString& column, const QString& what);
    // Throws a DatabaseError with the errors, if there are any.
    void RefuseErrors() const;

    qsizetype IndexOf(const QString& column) const;    // -1 if the file lacks it.
    // The cells of these columns in one text, to tell rows apart.
    QString Joined(const QVariantList& row, const QStringList& of) const;
    // The table's one key column if that is a counted number; else empty.
    QString CountedKey() const;
    // Numbers the rows on from `first`, whatever keys the file gives them.
    void Renumber(int first);

    void Insert(Database& db) const;
    // Overwrites the stored rows that have the same key.
    void Update(Database& db) const;

    TableInfo table;
    QString name;
    QStringList columns;    // They are spelled as the table spells them.
    std::vector<QVariantList> rows;
    QStringList errors;

private:
    QVariant Cell(const ColumnInfo& column, const QString& text);
    std::vector<qsizetype> lineNumbers;
};

// The errors as one message of a length that a box can show.
QString FirstErrors(const QStringList& errors);
