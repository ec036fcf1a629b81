#pragma once
#include "platform/data/UndoLog.h"
#include "platform/entity/FillIn.h"

namespace entity {

// Fills in what the record chosen in the column `choice` has itself, such as the name of the employer whose code it is. It takes the place of what
// the user has typed there: that may have been for a record chosen by mistake. So it isn't entered again either when he puts the choice right.
inline void FillInFrom(const QString& choice, Row row, const QString& column, const QVariant& value)
{
    RecordSet& set = row.In();
    set.host->undo->choices[{&set, column}] = choice;
    if (set.onlyExtra) return FillIn(row, column, value);    // What is stored may be the user's.
    row[column] = value;
    set.host->NoteTyped(row, column, {});
}

}
