/*
 * Builds a new database from the schema and the table files among the program's resources, and
 * keeps the key counters in step with the rows. MakeNewDatabase runs the steps in a fixed order,
 * because the rows need their tables and the counters need the loaded keys. ReadRows stands behind
 * both LoadRows and CarriedRows.
 */
#include "platform/data/NewDatabase.h"
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include "platform/data/SqlFunctions.h"
#include "platform/data/TableFile.h"
#include "platform/system/Resource.h"
#include <QFileInfo>
#include <QRegularExpression>

bool HasTables(Database& db)
{
    return db.Int(db.IsServer() ? "select count(*) from information_schema.tables where table_schema = current_schema()"
                                : "select count(*) from sqlite_master where type = 'table'") > 0;
}

QString DocumentFromText(const QString& text)
{
    static const QRegularExpression item("\\{([^}|]+)\\|(\\w+)\\}");
    const bool isDocument = text.startsWith('<');
    QString html = isDocument ? text : text.toHtmlEscaped();
    html.replace(item, "<a href=\"field:\\2\">{\\1}</a>");
    // Double line breaks must go first, or they would become two <br>: "a\n\nb\nc" gives one
    // paragraph for a and one for b and c.
    return isDocument ? html : "<p>" + html.replace("\n\n", "</p><p>").replace('\n', "<br>") + "</p>";
}

namespace {
// The lines may leave out the empty cells at their end.
TableFile ReadRows(const QString& table, QStringList lines)
{
    const TableInfo* info = Schema::Get().Find(table);
    if (!info) throw DatabaseError{"There is no table " + table};
    // The first line sets the width: if it has three tabs, a line with one gets two more.
    const qsizetype tabs = lines.value(0).count('\t');
    for (QString& line : lines) line += QString(std::max<qsizetype>(0, tabs - line.count('\t')), '\t');
    TableFile file(*info, table + ".tsv", lines);
    file.RefuseErrors();
    return file;
}
}

TableFile CarriedRows(const QString& file) { return ReadRows(QFileInfo(file).baseName(), ResourceLines(file)); }

int LoadRows(Database& db, const QString& table, QStringList lines, int key)
{
    TableFile file = ReadRows(table, lines);
    // Rows are numbered only if the file leaves the key column out. Three rows from key 1 then
    // give back 4; otherwise the key comes back as it was.
    const bool counted = !file.CountedKey().isEmpty() && file.IndexOf(file.CountedKey()) < 0;
    if (counted) file.Renumber(key);
    file.Insert(db);
    return counted ? key + int(file.rows.size()) : key;
}

std::vector<const TableInfo*> CountedTables()
{
    std::vector<const TableInfo*> counted;
    for (const TableInfo& table : Schema::Get().Tables())
        if (const auto keys = table.Keys(); keys.size() == 1 && keys[0]->type == Type::Int && keys[0]->refTable.isEmpty()) counted.push_back(&table);
    return counted;
}

void RaiseKeyCounter(Database& db, const TableInfo& table)
{
    const int largest = db.Int("select max(" + table.Keys()[0]->name + ") from " + table.name);
    // The update needs a row to work on, so one is put in at 0 first. It only ever raises: a
    // counter at 7 stays there when the largest key is 5.
    db.Run("insert into IdGenerator (TableName, Id) values (:name, 0) on conflict do nothing", {{"name", table.name}});
    db.Run("update IdGenerator set Id = :id where TableName = :name and Id < :id", {{"id", largest}, {"name", table.name}});
}

void RaiseKeyCounters(Database& db)
{
    for (const TableInfo* table : CountedTables()) RaiseKeyCounter(db, *table);
}

void MakeNewDatabase(Database& db)
{
    db.Transaction([&] {
        // Asked inside the transaction; leaving here skips the loading and the counters too.
        if (HasTables(db)) return;    // another desk was faster
        for (const QString& statement : Schema::Get().Statements(db.IsServer())) db.Execute(statement);
        if (db.IsServer()) db.Execute(serverFunctions);
        for (const QString folder : {"data", "tariff"})
            for (const QString& file : ResourceNames(folder)) LoadRows(db, file.section('.', 0, 0), ResourceLines(folder + '/' + file));
        db.Run("update Setting set Version = :version", {{"version", QVariant::fromValue(Money::FromText(Database::Version))}});
        RaiseKeyCounters(db);
    });
}
