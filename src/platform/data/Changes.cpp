#include "platform/data/Changes.h"

QSet<QString> ChangesOf(const std::vector<Row>& written)
{
    QSet<QString> changes, withOtherRows;
    for (const Row& row : written) {
        changes.insert(row.Table());
        if (row.IsNew() || row.IsRemoved()) withOtherRows.insert(row.Table());
    }
    for (const Row& row : written) {
        if (withOtherRows.contains(row.Table())) continue;
        const RecordSet& set = row.In();
        for (int i = 0; i < set.columnCount(); ++i)
            if (set.Stored(i) && row.Changed(set.ColumnName(i))) changes.insert(row.Table() + '.' + set.ColumnName(i));
    }
    return changes;
}

bool Touches(const QSet<QString>& changes, const QString& sql)
{
    const auto names = [&](const QString& word) { return sql.contains(word, Qt::CaseInsensitive); };
    for (const QString& table : changes) {
        if (table.contains('.') || !names(table)) continue;
        QStringList columns;
        for (const QString& change : changes)
            if (change.startsWith(table + '.')) columns << change.section('.', 1);
        if (columns.isEmpty() || sql.contains('*') || std::ranges::any_of(columns, names)) return true;
    }
    return false;
}
