#pragma once
#include "platform/data/Schema.h"
class Database;

namespace backup {
class SqliteFile;

// A table as a database really has it, so that it can be made anew on the other engine. The dictionary only tells what the engines keep
// differently, the types and the spelling: a database of an older version has other tables and columns.
struct Shape {
    struct Column {
        QString name;
        Type type;
        bool ignoresCase = false, required = false;
        QString start{};    // The default as a literal of SQL.
    };
    struct Index {
        QString name;
        bool primary, unique;
        QStringList columns;
    };
    QString name;
    std::vector<Column> columns{};
    std::vector<Index> indexes{};

    QString Quoted(bool server) const;
    QString ColumnList(bool server) const;
    QString CreateTable(bool server) const;
    // On the server these include the primary key, which is quicker made after the rows.
    QStringList CreateIndexes(bool server) const;
};

std::vector<Shape> ShapesOf(SqliteFile& file);
std::vector<Shape> ShapesOnServer(Database& db);

}
