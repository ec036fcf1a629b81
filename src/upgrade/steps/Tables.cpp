/*
 * Brings the rows of table files into the database, from the files of a step as well as from those
 * that the program carries. The methods read a file into a TableFile, drop the rows that must not
 * go in, settle the keys and then insert or update. Keys are settled in two ways: Renumber gives
 * new numbers above the stored ones, and DropStoredKeys keeps the file's keys but leaves out rows
 * whose key is taken. Which one applies depends on whether anything else may know a row by its
 * key.
 */
#include "platform/data/NewDatabase.h"
#include "platform/system/Resource.h"
#include "platform/system/TextFile.h"
#include "upgrade/steps/Toolkit.h"

namespace upgrade {
namespace {
// Leaves in the file only rows with a key that is not stored yet. Of rows in the file that share a
// key, the first stays.
void DropStoredKeys(Database& db, TableFile& file)
{
    QStringList keys;
    for (const ColumnInfo* key : file.table.Keys()) keys << key->name;
    QSet<QString> stored;
    for (QSqlQuery query = db.Run("select " + keys.join(", ") + " from " + file.table.name); query.next();) {
        // The stored key is laid out like a row of the file and brought to normal form, so that
        // Joined gives comparable texts for both.
        QVariantList row(file.columns.size());
        for (int i = 0; i < keys.size(); ++i)
            if (const qsizetype at = file.IndexOf(keys[i]); at >= 0) row[at] = Normal(file.table.Find(keys[i])->type, query.value(i));
        stored << file.Joined(row, keys);
    }
    // The set does not grow if the key was stored or came earlier in the file, and then the row
    // goes.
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
    const QStringList lines = ReadWholeTextLines(Needed(file));
    // This is a copy, so the columns added below do not reach the dictionary. The table itself
    // must be known there.
    TableInfo info = *Schema::Get().Find(table);
    // For an empty file, value(0) gives an empty text where an index would go out of range.
    for (const QString& column : lines.value(0).split('\t'))
        if (!info.Find(column) && column.contains(plainName)) info.columns.push_back({column});
    TableFile rows(info, file, lines);
    rows.RefuseErrors();
    return rows;
}

// Nothing reserves the number: until a row with it is inserted, the next call returns the same
// one.
int Toolkit::NextInternalNo(const QString& table, const QString& key) const { return db.Int("select max(" + key + ") from " + table) + 1; }

void Toolkit::ImportTable(const QString& table, const QString& file, Keys keys)
{
    log.LogLine("Inserting Records in " + table);
    log.Logged("Copied records to " + file, "Could not copy records to " + file, [&] {
        TableFile rows = ReadTable(table, file);
        // Numbers are given anew if the caller wants that or if the file has no key column.
        // Otherwise the keys in the file count, and rows that are already stored are left alone.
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

// Each value reads "Column=text". The table must have a counted key, which is set here.
void Toolkit::InsertRecord(const QString& table, const QStringList& values)
{
    QStringList columns, cells;
    for (const QString& value : values) {
        // Only the first equals sign separates: "Note=a=b" gives the column Note and the text
        // "a=b".
        columns << value.section('=', 0, 0);
        cells << value.section('=', 1);
    }
    log.Logged("Insert Record into " + table, [&] {
        // The record is put as a file of two lines, headings and cells, so it gets the same checks
        // as a real one. A value can therefore hold no tab.
        TableFile row(*Schema::Get().Find(table), "steps.tsv", {columns.join('\t'), cells.join('\t')});
        row.RefuseErrors();
        row.Renumber(NextInternalNo(table, row.CountedKey()));
        row.Insert(db);
    });
}

// Adds the plans that the database lacks, with their rows in the other carried tables. Rows of
// plans that are already stored stay as they are.
void Toolkit::AddNewPlans()
{
    const QString owner = "PlanInternalNo";
    const auto valuesOf = [&](const QString& table, const QString& column) {
        return db.Column<QSet<QString>>("select distinct " + column + " from " + table);
    };
    // Taken before anything is inserted: once the new plans are in InsurancePlan, they could no
    // longer be told from the old ones.
    const QSet<QString> known = valuesOf("InsurancePlan", owner);
    // Rates that several plans may share have a code, which these plans name. They come with the first of them.
    struct Shared {
        // Rows of `table` carry the code in the column `code`, and a plan names it in its column
        // `namedBy`. Surrender has it in FactorTable, InsurancePlan in SurrenderTable.
        QString table, code, namedBy;
        QSet<QString> wanted{};
    };
    std::vector<Shared> shared{{"Bonus", "BonusType", "BonusType"},
                               {"FinalAdditionalBonus", "FinalAdditionalBonusType", "FinalAdditionalBonusType"},
                               {"Surrender", "FactorTable", "SurrenderTable"}};
    const TableFile plans = CarriedRows("data/InsurancePlan.tsv");
    for (Shared& rates : shared) {
        for (const QVariantList& plan : plans.rows)
            if (!known.contains(plan[plans.IndexOf(owner)].toString())) rates.wanted << plan[plans.IndexOf(rates.namedBy)].toString();
        // If a stored plan names the code too, its rates are not new and are left as they are.
        rates.wanted -= valuesOf("InsurancePlan", rates.namedBy);
    }
    const auto add = [&](TableFile rows) {
        const auto rates = std::ranges::find(shared, rows.table.name, &Shared::table);
        const bool isShared = rates != shared.end();
        const QString column = isShared ? rates->code : owner;
        const qsizetype at = rows.IndexOf(column);
        // A table without the column has nothing that belongs to a plan.
        if (at < 0) return;
        // Once a plan or code has rows in this table, it gets no more of them.
        const QSet<QString> stored = valuesOf(rows.table.name, column);
        std::erase_if(rows.rows, [&](const QVariantList& row) {
            const QString value = row[at].toString();
            return value.isEmpty() || stored.contains(value) || (isShared ? !rates->wanted.contains(value) : known.contains(value));
        });
        if (rows.rows.empty()) return;
        // A key by which other tables know the row stays.
        const QString key = rows.CountedKey();
        // New numbers are given only if the key is neither a reference itself nor referred to by
        // another table. Otherwise a new number would cut the link.
        if (!key.isEmpty() && rows.table.Find(key)->refTable.isEmpty() && Schema::Get().ReferencesTo(rows.table.name).empty())
            rows.Renumber(NextInternalNo(rows.table.name, key));
        else
            DropStoredKeys(db, rows);
        rows.Insert(db);
        log.LogLine(QString("Copied %1 records of new plans to %2").arg(rows.rows.size()).arg(rows.table.name));
    };
    log.Logged("Add the new plans", [&] {
        for (const QString folder : {"data", "tariff"})
            for (const QString& file : ResourceNames(folder)) add(CarriedRows(folder + '/' + file));
        // The rates of plan 905 have a table of their own, which names no plan.
        if (db.Int("select count(*) from BasicPremium905")) return;
        // The loop above passed this file over, as it has no plan column. It goes in whole and
        // only into an empty table, so its numbers can start at 1.
        TableFile rates = CarriedRows("tariff/BasicPremium905.tsv");
        rates.Renumber(1);
        rates.Insert(db);
    });
}

// Rows are compared by key alone: one that is stored stays, even if its other cells differ from
// the carried file.
void Toolkit::AddNewRows(const QString& table)
{
    log.Logged("Add what is new in " + table, [&] {
        TableFile rows = CarriedRows("data/" + table + ".tsv");
        DropStoredKeys(db, rows);
        rows.Insert(db);
    });
}

// Replaces the rows of the given plans, including those that were changed since. Other plans keep
// theirs.
void Toolkit::RenewPlanRows(const QString& table, const QStringList& plans)
{
    log.Logged("Renew what " + table + " holds of the plans " + plans.join(", "), [&] {
        TableFile rows = CarriedRows("data/" + table + ".tsv");
        const qsizetype plan = rows.IndexOf("PlanInternalNo");
        // Rows of other plans were not deleted, so inserting them would double them.
        std::erase_if(rows.rows, [&](const QVariantList& row) { return !plans.contains(row[plan].toString()); });
        for (const QString& number : plans) db.Run("delete from " + table + " where PlanInternalNo = :plan", {{"plan", number.toInt()}});
        rows.Renumber(NextInternalNo(table, rows.CountedKey()));
        rows.Insert(db);
    });
}

// Brings rows up to date that still are as they were supplied. If 5 was supplied and 5 is stored,
// today's 6 replaces it; if a user made it 7, the whole row stays.
void Toolkit::RenewSupplied(const QString& table)
{
    const QString file = table + ".tsv";
    log.Logged("Renew what was supplied in " + table, [&] {
        const TableFile before = ReadTable(table, file), today = CarriedRows("data/" + file);
        QStringList keys, conditions;
        for (const ColumnInfo* key : before.table.Keys()) {
            keys << key->name;
            conditions << key->name + " = :" + key->name;
        }
        for (const QVariantList& row : before.rows) {
            // Each supplied row must have a successor with the same key, whether or not it is
            // still stored.
            const auto now = std::ranges::find(today.rows, before.Joined(row, keys), [&](const QVariantList& r) { return today.Joined(r, keys); });
            if (now == today.rows.end()) throw ProgramFault("resources/data/" + file + " lacks a row that is to be renewed");
            Values values;
            for (const QString& key : keys) values.emplace_back(key, row[before.IndexOf(key)]);
            const QString where = " where " + conditions.join(" and ");
            // This must be settled before the first update, which would itself make the row differ
            // from what was supplied.
            const bool isUnchanged = std::ranges::all_of(before.columns, [&](const QString& column) {
                const QVariant stored = db.Value("select " + Schema::Sql(column) + " from " + table + where, values);
                return keys.contains(column) || Normal(before.table.Find(column)->type, stored) == row[before.IndexOf(column)];
            });
            // Only columns of the earlier file are written. A row that was deleted since does not
            // come back, because an update finds nothing to change.
            for (const QString& column : before.columns) {
                if (!isUnchanged || keys.contains(column)) continue;
                Values changed = values;
                changed.emplace_back("today", (*now)[today.IndexOf(column)]);
                db.Run("update " + table + " set " + Schema::Sql(column) + " = :today" + where, changed);
            }
        }
    });
}

}
