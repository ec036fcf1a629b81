#include "platform/entity/FillIn.h"

namespace entity {

Rule FilledIn(const QString& column, const QStringList& choices, std::function<QVariant(Row)> value)
{
    return {choices, [=](Row row) { FillIn(row, column, value(row)); }};
}

void FillIn(Row row, const QString& column, const QVariant& value)
{
    RecordSet& set = row.In();
    const bool isFilledIn = row.Value(column) == Normal(set.ColumnType(set.ColumnIndex(column)), value);
    if (!isFilledIn && (set.onlyFigures || IsTyped(row, column))) return;
    row[column] = value;
    set.host->NoteFilledIn(row, column);
}

bool IsTyped(Row row, const QString& column) { return row.In().host->IsTyped(row, column); }

}
