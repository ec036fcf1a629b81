/*
 * Reduces written rows to table and column names, and matches these against a query's text, where
 * a chance match counts as a hit.
 */
#include "platform/data/Changes.h"
#include "platform/data/RecordSet.h"

bool Changes::Touch(const QString& sql) const
{
    const auto names = [&](const QString& word) { return sql.contains(word, Qt::CaseInsensitive); };
    return std::ranges::any_of(tables, [&](const QString& change) {
        // Empty for a bare table name, so any query that names the table is touched.
        const QString column = change.section('.', 1);
        return names(change.section('.', 0, 0)) && (column.isEmpty() || sql.contains('*') || names(column));
    });
}

QSet<QString> TablesOf(const std::vector<Row>& written)
{
    QSet<QString> tables;
    for (const Row& row : written)
        if (row.IsNew() || row.IsRemoved()) tables.insert(row.Table());
    // Runs second, because a table already listed whole needs no columns.
    for (const Row& row : written) {
        if (tables.contains(row.Table())) continue;
        const RecordSet& set = row.In();
        for (int i = 0; i < set.columnCount(); ++i)
            if (set.Stored(i) && row.Changed(set.ColumnName(i))) tables.insert(row.Table() + '.' + set.ColumnName(i));
    }
    return tables;
}
