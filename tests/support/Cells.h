#pragma once
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include "support/Refusal.h"
#include <QSqlRecord>

// A query's rows, each as a text with '|' between its values. An amount behind the first column reads alike on both engines.
inline QStringList RowsOf(Database& db, const QString& sql)
{
    QStringList rows;
    for (QSqlQuery row = db.Run(sql); row.next();) {
        QStringList cells;
        for (int i = 0; i < row.record().count(); ++i) {
            bool isNumber = false;
            const double number = row.value(i).toDouble(&isNumber);
            cells << (isNumber && i > 0 ? Money(number).ToText() : row.value(i).toString());
        }
        rows << cells.join('|');
    }
    return rows;
}

// Every cell of a table in one form for both engines, a row to a line, sorted.
inline QStringList CellsOf(Database& db, const TableInfo& table)
{
    QStringList names, lines;
    for (const ColumnInfo& column : table.columns) names << Schema::Sql(column.name);
    for (QSqlQuery row = db.Run("select " + names.join(", ") + " from " + table.name); row.next();) {
        QString line = table.name;
        for (int i = 0; i < names.size(); ++i) {
            const Type type = table.columns[size_t(i)].type;
            const QVariant cell = Normal(type, row.value(i));
            line += '|' + (row.isNull(i) ? "null" : type == Type::Blob ? QString(cell.toByteArray().toHex()) : Normal(Type::Text, cell).toString());
        }
        lines << line;
    }
    lines.sort();
    return lines;
}

// The same of all tables but those named.
inline QStringList AllCells(Database& db, const QStringList& except = {})
{
    QStringList lines;
    for (const TableInfo& table : Schema::Get().Tables())
        if (!except.contains(table.name)) lines << CellsOf(db, table);
    return lines;
}

// The first row in which two such lists differ; empty when they are equal.
inline QString Difference(const QStringList& a, const QStringList& b)
{
    const auto [left, right] = std::ranges::mismatch(a, b);
    return left == a.end() && right == b.end() ? QString()
                                               : a.value(left - a.begin()).left(300) + "\n  against " + b.value(right - b.begin()).left(300);
}
