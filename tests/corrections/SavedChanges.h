#pragma once
#include "platform/data/Schema.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Resource.h"
#include "support/Cells.h"
#include "support/Refusal.h"

namespace corrections {

// Tells what the save of a record changes in the whole database, which then stays as it was.
class SavedChanges {
public:
    explicit SavedChanges(Database& db) : db(db)
    {
        db.Execute(db.IsServer() ? "create schema untouched" : "attach ':memory:' as untouched");
        const QStringList tariff = ResourceNames("tariff");
        QStringList differ;
        for (const TableInfo& table : Schema::Get().Tables()) {
            if (tariff.contains(table.name + ".tsv") || table.name == "IdGenerator") continue;
            db.Execute("create table untouched." + table.name + " as select * from " + table.name);
            differ << "select '" + table.name + "' where exists (select 1" + RowsOnlyIn(Before, table) + ") or (select count(*) from " + table.name +
                          ") <> (select count(*) from untouched." + table.name + ')';
        }
        changedTables = differ.join(" union ");
        if (db.IsServer())    // It counts what a transaction writes.
            changedTables = "select w.relname from pg_stat_xact_user_tables w join pg_stat_user_tables c on c.relname = w.relname "
                            "where w.schemaname = 'public' and c.schemaname = 'untouched' and w.n_tup_ins + w.n_tup_upd + w.n_tup_del > 0";
        for (QSqlQuery row = db.Run("select TableName, Id from IdGenerator"); row.next();)
            lastKeys[row.value(0).toString().toLower()] = row.value(1).toInt();
    }
    ~SavedChanges() { db.Execute(db.IsServer() ? "drop schema untouched cascade" : "detach untouched"); }

    // A changed value is a line of its own, and so is a row that has come or gone. A refusal stands alone.
    QStringList By(EntityModule& module) const
    {
        return By([&] { module.FormSave(); });
    }
    QStringList By(const std::function<void()>& save) const
    {
        QStringList changes;
        try {
            db.Transaction([&] {
                const QString refusal = RefusalOf(save);
                if (!refusal.isEmpty())
                    changes << "refused = " + refusal;
                else
                    for (QSqlQuery table = db.Run(changedTables); table.next();) changes << In(*Schema::Get().Find(table.value(0).toString()));
                throw Abort{};
            });
        } catch (const Abort&) {
        }
        return changes;
    }

private:
    using Rows = std::map<QStringList, QStringList>;    // by their keys

    // Keys that the save has handed out may be others the next time.
    QString Shown(const TableInfo& table, const ColumnInfo& column, const QVariant& value) const
    {
        auto last = lastKeys.find((column.refTable.isEmpty() ? table.name : column.refTable).toLower());
        if (last == lastKeys.end()) last = lastKeys.find("insurancetransaction");    // A document has the key of its header.
        const bool isKey = column.type == Type::Int && (column.key || column.name.endsWith("InternalNo")) && last != lastKeys.end();
        return value.isNull() ? "empty" : isKey && value.toInt() > last->second ? "new" : Normal(Type::Text, Normal(column.type, value)).toString();
    }

    // The rows of one side that the other lacks or that it has with other values. The copies tell capital letters apart on both engines.
    enum Side { Before, Now };
    static QString RowsOnlyIn(Side side, const TableInfo& table)
    {
        QStringList keys, before, now;
        for (const ColumnInfo& column : table.columns) {
            before << "was." + Schema::Sql(column.name);
            now << "present." + Schema::Sql(column.name);
            if (column.key) keys << before.back() + " = " + now.back();
        }
        const QString copy = "untouched." + table.name + " as was", own = table.name + " as present";
        return " from " + (side == Before ? copy + " left join " + own : own + " left join " + copy) + " on " + keys.join(" and ") + " where (" +
               before.join(", ") + ") is distinct from (" + now.join(", ") + ')';
    }

    Rows Read(Side side, const TableInfo& table) const
    {
        Rows rows;
        for (QSqlQuery row = db.Run((side == Before ? "select was.*" : "select present.*") + RowsOnlyIn(side, table)); row.next();) {
            QStringList key, cells;
            for (int i = 0; i < int(table.columns.size()); ++i) {
                const ColumnInfo& column = table.columns[size_t(i)];
                const QVariant value = row.value(column.name);
                if (column.key) key << value.toString();
                cells << Shown(table, column, value);
            }
            rows[key] = cells;
        }
        return rows;
    }

    QStringList In(const TableInfo& table) const
    {
        const Rows before = Read(Before, table), now = Read(Now, table);
        QStringList changes;
        const auto tell = [&](const QString& what, const QStringList& cells) {
            QStringList row;
            for (int i = 0; i < cells.size(); ++i)
                if (!table.columns[size_t(i)].key && cells[i] != "empty") row << table.columns[size_t(i)].name + ' ' + cells[i];
            changes << table.name + ' ' + what + " = " + row.join(", ");
        };
        // What is still to come of a loan or of another insurer's policy may be written anew.
        const bool isKnownByKey = !QStringList{"LoanInterestDue", "OtherPolicyPremium"}.contains(table.name);
        for (const auto& [key, cells] : before)
            if (!isKnownByKey || !now.contains(key)) tell("row gone", cells);
        for (const auto& [key, cells] : now)
            if (const auto old = before.find(key); !isKnownByKey || old == before.end())
                tell("row added", cells);
            else
                for (int i = 0; i < cells.size(); ++i)
                    if (cells[i] != old->second[i])
                        changes << table.name + '.' + table.columns[size_t(i)].name + " = " + cells[i] + "  (" + key.join(' ') + ", before " +
                                       old->second[i] + ')';
        // A row that was written anew under another key is the same row.
        for (const QString& change : QStringList(changes))
            if (const QString again = QString(change).replace(" row gone = ", " row added = "); again != change && changes.removeOne(again))
                changes.removeOne(change);
        return changes;
    }

    Database& db;
    QString changedTables;
    std::map<QString, int> lastKeys;
};

// The columns one by one of the new rows that the other save hasn't added.
inline QStringList Cells(const QStringList& changes, const QStringList& other)
{
    QStringList cells;
    std::map<QString, int> rows;
    for (const QString& change : changes) {
        const QString table = change.section(' ', 0, 0);
        if (!change.startsWith(table + " row added = ")) {
            cells << change;
            continue;
        }
        if (other.contains(change)) continue;
        const QString row = QString::number(++rows[table]) + ". ";
        for (const QString& cell : change.section(" = ", 1).split(", "))
            cells << table + '.' + cell.section(' ', 0, 0) + " = " + row + cell.section(' ', 1);
    }
    return cells;
}

}
