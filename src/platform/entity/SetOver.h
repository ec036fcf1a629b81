#pragma once
#include "platform/entity/Entity.h"

namespace entity {

// Puts what follows from another field in the place of what the user has typed. That stays known as typed (`TypedValue`), so that the rule can let
// it come back: the other field may have been a slip.
inline void SetOver(Row row, const QString& column, const QVariant& value)
{
    RecordSet::Host& host = *row.In().host;
    const QVariant typed = host.TypedValue(row, column);
    row[column] = value;
    host.NoteTyped(row, column, typed);
}

// What the user has typed goes where it can't be, and comes back where it can.
inline void FillInWhile(Row row, const QString& column, bool canBe, const QVariant& usual)
{
    const QVariant typed = row.In().host->TypedValue(row, column);
    SetOver(row, column, canBe && !typed.isNull() ? typed : usual);
}

}
