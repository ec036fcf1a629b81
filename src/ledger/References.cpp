#include "ledger/Follow.h"

namespace ledger {
namespace {
// What the user calls a record of this table.
QString WordFor(const QString& table)
{
    static const QHash<QString, QString> words{{"PolicyProposal", "policy"}, {"OtherPolicy", "policy"}, {"InsuranceTransaction", "document"}};
    return words.value(table, ColumnCaption(table).toLower());
}

using Named = std::map<std::pair<QString, QString>, QVariantList>;    // keys by their table and its key column

// One question counts what is left of them all: a server may be far away.
void RefuseDeleted(Database& db, const Named& named)
{
    if (named.empty()) return;
    QStringList counts;
    Values values;
    for (const auto& [place, keys] : named) {
        values.emplace_back("keys" + QString::number(counts.size()), keys);
        counts << QString("(select count(distinct %1) from %2 where %1 in (:%3))").arg(place.second, place.first, values.back().first);
    }
    QSqlQuery left = db.Run("select " + counts.join(", "), values);
    left.next();
    for (int i = 0; const auto& [place, keys] : named)
        if (left.value(i++).toInt() < keys.size()) throw DatabaseError{"Another user has deleted this " + WordFor(place.first)};
}
}

void RefuseDeleted(Database& db, const QString& table, const QString& column, const QVariantList& keys)
{
    RefuseDeleted(db, Named{{{table, column}, keys}});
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
    Named keys;
    for (const auto& [place, its] : named) keys[place] = its.values();
    RefuseDeleted(db, keys);
}

}
