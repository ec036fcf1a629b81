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

void RefuseDeleted(Database& db, const QString& table, const QString& column, const Keys& keys)
{
    if (db.Int("select count(distinct " + column + ") from " + table + " where " + column + " in (:keys)", {{"keys", List(keys)}}) < int(keys.size()))
        throw DatabaseError{"Another user has deleted this " + WordFor(table)};
}

void CheckReferences(Database& db, const std::vector<Row>& written)
{
    std::map<std::pair<QString, QString>, Keys> named;    // For each table and its key column, the keys that the rows name.
    for (const Row& row : written) {
        if (row.IsRemoved()) continue;
        const RecordSet& set = row.In();
        for (int i = 0; i < set.columnCount(); ++i)
            if (const ColumnInfo* c = set.Stored(i); c && !c->refTable.isEmpty() && c->type == Type::Int && row.Has(c->name) && row.Changed(c->name))
                named[{c->refTable, c->refColumn}].insert(row.Int(c->name));
    }
    for (const auto& [place, keys] : named) RefuseDeleted(db, place.first, place.second, keys);
}

}
