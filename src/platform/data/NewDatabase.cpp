#include "platform/data/NewDatabase.h"
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Resource.h"
#include <QRegularExpression>

namespace {
// Cells write a line break as \n and a backslash as two.
QString Unescaped(const QString& cell)
{
    if (!cell.contains('\\')) return cell;
    QString text;
    for (qsizetype i = 0; i < cell.size(); ++i) {
        if (cell[i] != '\\' || i + 1 == cell.size())
            text += cell[i];
        else
            text += cell[++i] == 'n' ? QChar('\n') : cell[i];
    }
    return text;
}
}

bool HasTables(Database& db)
{
    return db.Int(db.IsServer() ? "select count(*) from information_schema.tables where table_schema = current_schema()"
                                : "select count(*) from sqlite_master where type = 'table'") > 0;
}

QString DocumentFromText(const QString& text)
{
    static const QRegularExpression item("\\{([^}|]+)\\|(\\w+)\\}");
    QString html = text.toHtmlEscaped();
    html.replace(item, "<a href=\"field:\\2\">{\\1}</a>");
    return "<p>" + html.replace("\n\n", "</p><p>").replace('\n', "<br>") + "</p>";
}

int LoadRows(Database& db, const QString& table, const QStringList& lines, int key)
{
    const TableInfo* info = Schema::Get().Find(table);
    if (!info) throw DatabaseError{"There is no table " + table};
    QStringList names = lines.value(0).split('\t');
    std::vector<const ColumnInfo*> columns;
    for (const QString& name : names) {
        columns.push_back(info->Find(name));
        if (!columns.back()) throw DatabaseError{"There is no column " + name + " in " + table};
    }
    const ColumnInfo* counted = info->Keys().size() == 1 && !names.contains(info->Keys()[0]->name, Qt::CaseInsensitive) ? info->Keys()[0] : nullptr;
    if (counted) names << counted->name;
    std::vector<QVariantList> rows;
    for (const QString& line : lines.mid(1)) {
        const QStringList cells = line.split('\t');
        QVariantList row;
        for (size_t i = 0; i < columns.size(); ++i) {
            const QString cell = Unescaped(cells.value(int(i)));
            const bool document = columns[i]->type == Type::Blob;
            row << (cell.isEmpty() ? columns[i]->start : Normal(columns[i]->type, document ? DocumentFromText(cell) : cell));
        }
        if (counted) row << key++;
        rows.push_back(row);
    }
    db.Insert(table, names, rows);
    return key;
}

void RaiseKeyCounters(Database& db)
{
    for (const TableInfo& table : Schema::Get().Tables()) {
        const auto keys = table.Keys();
        if (keys.size() != 1 || keys[0]->type != Type::Int || !keys[0]->refTable.isEmpty()) continue;
        const int largest = db.Int("select max(" + keys[0]->name + ") from " + table.name);
        db.Run("insert into IdGenerator (TableName, Id) values (:name, 0) on conflict do nothing", {{"name", table.name}});
        db.Run("update IdGenerator set Id = :id where TableName = :name and Id < :id", {{"id", largest}, {"name", table.name}});
    }
}

void MakeNewDatabase(Database& db)
{
    db.Transaction([&] {
        if (HasTables(db)) return;    // another desk was faster
        for (const QString& statement : Schema::Get().Statements(db.IsServer())) db.Execute(statement);
        if (db.IsServer()) db.Execute(serverFunctions);
        for (const QString folder : {"data", "tariff"})
            for (const QString& file : ResourceNames(folder)) LoadRows(db, file.section('.', 0, 0), ResourceLines(folder + '/' + file));
        RaiseKeyCounters(db);
    });
}
