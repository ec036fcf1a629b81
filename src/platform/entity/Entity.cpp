/*
 * Finds the main table of a declaration and gives checks and rules their small helpers: stopping
 * with a message, reading a list of ticks, and looking for a value in other stored records.
 */
#include "platform/entity/Entity.h"

using namespace entity;

const Table* Entity::MainTable() const
{
    const Table* main = nullptr;
    const auto bears = [this](const Table& t) { return t.name.startsWith(name, Qt::CaseInsensitive); };
    for (const Table& t : tables)
        if (t.name != Schema::Get().DocumentHeader() && (!main || (!bears(*main) && bears(t)))) main = &t;
    return main;
}

void Refuse(bool when, const QString& message, const QString& field)
{
    if (when) throw DatabaseError{message, field};
}

// "3,AB" gives the number 3 and the text "AB". An empty list means either that nothing is ticked
// or that everything is.
QVariantList Ticked(Row row, Name column)
{
    QVariantList ticked;
    const QString value = row.Text(column);
    if (value != everything)
        for (const QString& one : value.split(',', Qt::SkipEmptyParts)) {
            bool isKey = false;
            const int key = one.toInt(&isKey);
            ticked << (isKey ? QVariant(key) : QVariant(one));
        }
    return ticked;
}

// An empty value is never taken. A stored row leaves itself out by the key it had before any edit.
bool Taken(Row row, const QString& column)
{
    if (!row.Has(column)) return false;
    Values values{{"value", row.Value(column)}};
    QString sql = "select count(*) from " + row.Table() + " where " + column + " = :value";
    if (!row.IsNew()) {
        const QString key = Schema::Get().Find(row.Table())->Keys()[0]->name;
        sql += " and " + key + " <> :key";
        values.push_back({"key", row.Before(key)});
    }
    return row.In().Base().Int(sql, values) > 0;
}
