/*
 * Brings the changes of a set into its table and then resets the set to a stored state. PostAll
 * settles which rows count, CheckUnchanged compares the stored values with those read, and Write
 * sends deletes, updates and inserts. Written must come last, because it drops the values as read,
 * on which the other steps rely to find rows and changes. Write itself alters no record, so a
 * failure leaves the changes pending in memory.
 */
#include "platform/data/Record.h"
#include <map>

// The steps of the save that a RecordSet takes for its own rows.

void RecordSet::PostAll()
{
    // Runs backwards, so that a removal doesn't shift the rows still to be looked at.
    for (int i = Count() - 1; i >= 0; --i)
        if (const Row row = At(i); row.IsNew() && !row.Live().touched && !writesUntouched) Remove(row);
    for (int i = 0; i < Count(); ++i) Post(At(i));
}

// The condition that finds a stored row, and its values.
QString RecordSet::Identity(const Row::Record& record, QVariantList& values) const
{
    // The values as read identify the row, since a changed key is not in the table yet.
    const std::vector<QVariant>& read = record.asRead ? *record.asRead : record.values;
    QStringList terms;
    for (size_t i = 0; i < columns.size(); ++i) {
        const ColumnInfo* c = columns[i].stored;
        if (!c || (!c->key && (match == ByKey || c->type == Type::Blob))) continue;
        const QString name = Schema::Sql(c->name);
        // In SQL, "= ?" never matches a null. This term binds nothing, so `values` stays in step
        // with the question marks.
        if (read[i].isNull()) {
            terms << name + " is null";
        } else {
            terms << name + " = ?";
            values << read[i];
        }
    }
    return " where " + terms.join(" and ");
}

// Refuses a change of a column to which another save has given another value since the row was read.
void RecordSet::CheckUnchanged() const
{
    // With ByAll, the condition of the update itself compares the values read.
    if (!info || match == ByAll) return;
    for (const auto& record : rows) {
        if (record->state != Row::Record::Stored || !record->asRead) continue;
        const std::vector<QVariant>& read = *record->asRead;
        std::vector<size_t> changes;
        QStringList names;
        for (size_t i = 0; i < columns.size(); ++i)
            if (columns[i].stored && record->values[i] != read[i]) {
                changes.push_back(i);
                names << Schema::Sql(columns[i].name);
            }
        if (changes.empty()) continue;
        QVariantList key;
        const QString where = Identity(*record, key);
        QSqlQuery stored = db.Prepared("select " + names.join(", ") + " from " + table + where);
        for (int i = 0; i < key.size(); ++i) stored.bindValue(i, Bound(key[i], db.IsServer()));
        if (!stored.exec()) db.Fail(stored);
        if (!stored.next()) continue;    // The update will find that it is gone.
        // If 100 was read and 120 typed, a stored 110 is refused, but a stored 120 passes because
        // both users agree.
        for (int place = 0; const size_t i : changes)
            if (const QVariant now = Normal(columns[i].type, stored.value(place++)); now != read[i] && now != record->values[i])
                throw DatabaseError{"Another user has changed " + captionOf(columns[i].name) + " meanwhile. Please open the record again.",
                                    columns[i].name};
    }
}

void RecordSet::Write(std::vector<Row>& written)
{
    if (!info) return;
    std::map<QString, QSqlQuery> prepared;    // rows differ in the columns they fill
    const auto run = [&](const QString& statement, const QVariantList& values) {
        auto found = prepared.find(statement);
        if (found == prepared.end()) found = prepared.emplace(statement, db.Prepared(statement)).first;
        QSqlQuery& query = found->second;
        for (int i = 0; i < values.size(); ++i) query.bindValue(i, Bound(values[i], db.IsServer()));
        if (!query.exec()) db.Fail(query);
        // The condition names what was read, so no affected row means that the record no longer
        // matches.
        if (query.numRowsAffected() == 0) throw DatabaseError{"Another user has changed or deleted this record. Please open it again."};
    };
    // Deletes go first, so a new row can take a unique value that a removed one held.
    for (auto& record : removed) {
        QVariantList values;
        const QString where = Identity(*record, values);
        run("delete from " + table + where, values);
        written.push_back({this, record.get()});
    }
    std::map<QStringList, std::vector<QVariantList>> fresh;    // by the columns they fill
    for (auto& record : rows) {
        const Row row{this, record.get()};
        if (!row.IsChanged()) continue;
        QStringList names;
        QVariantList values;
        for (size_t i = 0; i < columns.size(); ++i) {
            const ColumnInfo* c = columns[i].stored;
            // A new row leaves out its nulls, except where the column has a start value: there the
            // null is sent explicitly. A stored row sends only what differs from the values read.
            if (!c || (row.IsNew() ? record->values[i].isNull() && !c->start.isValid() : record->values[i] == (*record->asRead)[i])) continue;
            names << c->name;
            values << record->values[i];
        }
        if (names.isEmpty()) continue;
        if (row.IsNew()) {
            // Rows that fill the same columns share one Insert: two rows with A and one with A and
            // B make two calls.
            fresh[names].push_back(values);
        } else {
            // Appends the key values behind the new ones, matching the order of the question marks
            // in set and where.
            const QString where = Identity(*record, values);
            for (QString& name : names) name = Schema::Sql(name);
            run("update " + table + " set " + names.join(" = ?, ") + " = ?" + where, values);
        }
        written.push_back(row);
    }
    for (const auto& [names, values] : fresh) db.Insert(table, names, values);
}

void RecordSet::Written()
{
    // The records stay alive here, because handles, also those in `written`, still point to them.
    std::move(removed.begin(), removed.end(), std::back_inserter(gone));
    removed.clear();
    for (auto& record : rows) {
        record->state = Row::Record::Stored;
        record->asRead.reset();
        record->touched = false;
    }
    // Only a DatabaseError is absorbed; any other exception passes on.
    try {
        if (!sql.isEmpty()) Reopen();    // the ledger may have changed them
    } catch (const DatabaseError&) {
        // The save has succeeded; the rows are as they were written.
    }
}
