/*
 * Lets rules write into a row while the host of its set remembers what the user typed. The filling
 * functions look at that memory, write the column and then note its standing anew. The note comes
 * last because the write itself can clear it.
 */
#include "platform/entity/FillIn.h"
#include "platform/data/UndoLog.h"

namespace entity {

Rule FilledIn(const QString& column, const QStringList& choices, std::function<QVariant(Row)> value)
{
    return {choices, [=](Row row) { FillIn(row, column, value(row)); }};
}

void FillIn(Row row, const QString& column, const QVariant& value)
{
    RecordSet& set = row.In();
    // A value equal to the rule's counts as filled in even if typed, so a later choice replaces
    // it.
    const bool isFilledIn = row.Value(column) == Normal(set.ColumnType(set.ColumnIndex(column)), value);
    if (!isFilledIn && (set.onlyExtra || IsTyped(row, column))) return;
    row[column] = value;
    set.host->NoteTyped(row, column, {});
}

void FillInUpTo(Row row, const QString& column, Money usual, Money most)
{
    const QVariant typed = row.In().host->TypedValue(row, column);
    const Money wanted = Normal(Type::Money, typed).value<Money>();
    const bool isHis = !typed.isNull() && wanted != usual;
    // With usual 20 and most 10, a typed 15 gives 10; once most is 18, the noted 15 returns.
    row[column] = isHis ? std::min(wanted, most) : usual;
    row.In().host->NoteTyped(row, column, isHis ? typed : QVariant());
}

void FillInWhile(Row row, const QString& column, bool canBe, const QVariant& usual)
{
    const QVariant typed = row.In().host->TypedValue(row, column);
    SetOver(row, column, canBe && !typed.isNull() ? typed : usual);
}

void SetOver(Row row, const QString& column, const QVariant& value)
{
    RecordSet::Host& host = *row.In().host;
    // Read before the write, which can make EntityModule::Change note null here.
    const QVariant typed = host.TypedValue(row, column);
    row[column] = value;
    host.NoteTyped(row, column, typed);
}

// A noted null differs from no note, for which `Of` takes a stored row's value as typed.
void TypedValues::Note(UndoLog& undo, Row row, const QString& column, const QVariant& typed) { undo.Put(cells, {row.Id(), column.toLower()}, typed); }

bool IsTyped(Row row, const QString& column) { return !row.In().host->TypedValue(row, column).isNull(); }

}
