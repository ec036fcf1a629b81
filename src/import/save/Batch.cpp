/*
 * Collects rows in groups that share a table and a list of columns, and on Write inserts group
 * after group in the order in which they began. Keys and document numbers are handed out at once,
 * so rows can refer to each other before any is in the database.
 */
#include "import/save/Batch.h"

namespace importing {
namespace {
QVariant Fitted(const ColumnInfo& column, const QVariant& value)
{
    if (column.type != Type::Text) return Normal(column.type, value);
    const QString text = value.toString();
    // A required column can't take null, so it gets an empty text.
    if (text.isEmpty()) return column.required ? QVariant("") : QVariant();
    return column.length ? text.left(column.length) : text;
}
}

void Batch::Add(const QString& table, const Values& row)
{
    // The order of the columns counts as well, since cells are kept by position.
    auto same = std::ranges::find_if(
        gathered, [&](const Rows& rows) { return rows.table == table && std::ranges::equal(rows.columns, row, {}, {}, &Values::value_type::first); });
    if (same == gathered.end()) {
        same = gathered.insert(same, {table, {}});
        for (const auto& [column, value] : row) {
            same->columns << column;
            same->infos.push_back(Schema::Get().Find(table)->Find(column));
        }
        tables << table;
    }
    QVariantList& cells = same->rows.emplace_back();
    // The number of cells so far is the index of the column that comes next.
    for (const auto& [column, value] : row) cells << Fitted(*same->infos[size_t(cells.size())], value);
}

// Keys are taken in growing lots, so that a small import wastes few and a large one seldom asks.
int Batch::NextKey(const QString& table)
{
    Counter& counter = keys[table];
    if (counter.next == counter.end) {
        // The lots are 1, 3, 7 and so on up to 511, then 1000 each.
        counter.lot = std::min(2 * counter.lot + 1, 1000);
        counter.next = Db().GetNextId(table, counter.lot);
        counter.end = counter.next + counter.lot;
    }
    return counter.next++;
}

int Batch::AddDocument(const QString& type, QDate date)
{
    // Only the first number of a type comes from the database. The later ones count on from it,
    // also after a Write.
    const int number = lastNumbers.contains(type) ? lastNumbers[type] + 1 : Db().TakeTransactionNo(type), key = NextKey("InsuranceTransaction");
    lastNumbers[type] = number;
    Add("InsuranceTransaction", {{"TransactionInternalNo", key}, {"Type", type}, {"No", QString::number(number)}, {"Date", date}});
    return key;
}

void Batch::Write()
{
    // The list is emptied first, so another Write inserts only what was added since.
    for (const Rows& rows : std::exchange(gathered, {})) Db().Insert(rows.table, rows.columns, rows.rows);
    // The condition lets a counter only rise: one that stands higher already keeps its value.
    for (auto last = lastNumbers.cbegin(); last != lastNumbers.cend(); ++last)
        Db().Run("update LastTranNo set TransactionLastNo = :last, TransactionTempNo = :last where Type = :type and TransactionLastNo < :last",
                 {{"last", *last}, {"type", last.key()}});
}

}
