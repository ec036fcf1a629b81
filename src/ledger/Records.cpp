/*
 * Loads the rows of many owners with one statement and deals them out by owner, so that the
 * services needn't ask once for each policy. What is a key and what is a document is read from the
 * schema, so a table has to stand there with at least one key column.
 */
#include "ledger/Records.h"
#include "platform/data/Changes.h"

namespace ledger {
namespace {
QString Statement(const QString& table, const QString& owner)
{
    const TableInfo& info = *Schema::Get().Find(table);
    QString order;
    for (const ColumnInfo* key : info.Keys()) order += ", r." + key->name;
    const QString key = info.Keys()[0]->name;
    const QString header = " left join InsuranceTransaction t on t.TransactionInternalNo = r." + key;
    return "select r.*" + QString(IsDocument(info) ? ", t.Date, t.Type" : "") + " from " + table + " r" + (IsDocument(info) ? header : QString()) +
           " where r." + owner + " in (:keys) order by r." + owner + order;
}
}

QString KeyOf(const QString& table) { return Schema::Get().Find(table)->Keys()[0]->name; }

std::vector<Keys> InParts(const Keys& keys, size_t size)
{
    std::vector<Keys> parts;
    for (const int key : keys) {
        if (parts.empty() || parts.back().size() == size) parts.emplace_back();
        parts.back().insert(parts.back().end(), key);
    }
    return parts;
}

// The statement sorts by owner and then by key, so each owner's rows arrive in order of key. They
// are dealt out only here: a row added to the set later doesn't show up in Of.
Belongings::Belongings(Database& db, const QString& table, const QString& owner, const Keys& keys) : RecordSet(db, Statement(table, owner), table)
{
    if (keys.empty()) return;
    Open({{"keys", List(keys)}});
    const int column = ColumnIndex(owner);
    for (int i = 0; i < Count(); ++i) rows[data(index(i, column), Qt::EditRole).toInt()].push_back(At(i));
}

void Write(Database& db, std::initializer_list<RecordSet*> sets)
{
    std::vector<Row> written;
    for (RecordSet* set : sets) std::ranges::move(db.Write(*set), std::back_inserter(written));
}

// TransactionAttachment is excepted so that Removal, which passes over documents when it takes a
// transaction, still reaches the attachments.
bool IsDocument(const TableInfo& table) { return table.Keys()[0]->refTable == "InsuranceTransaction" && table.name != "TransactionAttachment"; }

}
