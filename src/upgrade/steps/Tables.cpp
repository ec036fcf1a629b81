#include "platform/system/TextFile.h"
#include "upgrade/steps/Toolkit.h"

namespace upgrade {
namespace {
void DropStoredKeys(Database& db, TableFile& file)
{
    QStringList keys;
    for (const ColumnInfo* key : file.table.Keys()) keys << key->name;
    QSet<QString> stored;
    for (QSqlQuery query = db.Run("select " + keys.join(", ") + " from " + file.table.name); query.next();) {
        QVariantList row(file.columns.size());
        for (int i = 0; i < keys.size(); ++i)
            if (const qsizetype at = file.IndexOf(keys[i]); at >= 0) row[at] = Normal(file.table.Find(keys[i])->type, query.value(i));
        stored << file.Joined(row, keys);
    }
    std::erase_if(file.rows, [&](const QVariantList& row) {
        const qsizetype before = stored.size();
        stored << file.Joined(row, keys);
        return stored.size() == before;
    });
}
}

// An older version may have columns that the dictionary no longer knows. They are taken as texts, which the database converts.
TableFile Toolkit::ReadTable(const QString& table, const QString& file) const
{
    static const QRegularExpression plainName("^\\w+$");
    const QStringList lines = ReadTextLines(Needed(file));
    TableInfo info = *Schema::Get().Find(table);
    for (const QString& column : lines.value(0).split('\t'))
        if (!info.Find(column) && column.contains(plainName)) info.columns.push_back({column});
    TableFile rows(info, file, lines);
    rows.RefuseErrors();
    return rows;
}

int Toolkit::NextInternalNo(const QString& table, const QString& key) const { return db.Int("select max(" + key + ") from " + table) + 1; }

void Toolkit::ImportTable(const QString& table, const QString& file, Keys keys)
{
    log.LogLine("Inserting Records in " + table);
    log.Logged("Copied records to " + file, "Could not copy records to " + file, [&] {
        TableFile rows = ReadTable(table, file);
        if (const QString key = rows.CountedKey(); !key.isEmpty() && (keys == NewKeys || rows.IndexOf(key) < 0))
            rows.Renumber(NextInternalNo(table, key));
        else
            DropStoredKeys(db, rows);
        rows.Insert(db);
    });
}

void Toolkit::UpdateFromTable(const QString& table)
{
    const QString file = table + ".tsv";
    log.LogLine("Updating Records in " + table);
    log.Logged("Updated records to " + file, "Could not Update records to " + file, [&] { ReadTable(table, file).Update(db); });
}

void Toolkit::InsertRecord(const QString& table, const QStringList& values)
{
    QStringList columns, cells;
    for (const QString& value : values) {
        columns << value.section('=', 0, 0);
        cells << value.section('=', 1);
    }
    log.Logged("Insert Record into " + table, [&] {
        TableFile row(*Schema::Get().Find(table), "steps.tsv", {columns.join('\t'), cells.join('\t')});
        row.RefuseErrors();
        row.Renumber(NextInternalNo(table, row.CountedKey()));
        row.Insert(db);
    });
}

}
