#include "ledger/Follow.h"

namespace ledger {
namespace {
// What the user calls a record of this table.
QString WordFor(const QString& table)
{
    static const QHash<QString, QString> words{{"PolicyProposal", "policy"}, {"OtherPolicy", "policy"}, {"InsuranceTransaction", "document"}};
    return words.value(table, ColumnCaption(table).toLower());
}
}

void RefuseDeleted(Database& db, const QString& table, const QString& column, const QVariantList& keys)
{
    if (db.Int("select count(distinct " + column + ") from " + table + " where " + column + " in (:keys)", {{"keys", keys}}) < keys.size())
        throw DatabaseError{"Another user has deleted this " + WordFor(table)};
}

void CheckReferences(Database& db, const std::vector<Row>& written)
{
    // For each table and its key column, the keys that the rows name. A company's is a text, in whatever letters.
    std::map<std::pair<QString, QString>, QMap<QString, QVariant>> named;
    for (const Row& row : written) {
        if (row.IsRemoved()) continue;
        const RecordSet& set = row.In();
        for (int i = 0; i < set.columnCount(); ++i)
            if (const ColumnInfo* c = set.Stored(i); c && !c->refTable.isEmpty() && row.Has(c->name) && row.Changed(c->name))
                named[{c->refTable, c->refColumn}].insert(row.Text(c->name).toLower(), row.Value(c->name));
    }
    for (const auto& [place, keys] : named) RefuseDeleted(db, place.first, place.second, keys.values());
}

}
