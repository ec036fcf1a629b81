#pragma once
#include "platform/data/RecordSet.h"
#include "platform/system/Errors.h"

namespace entity {

// A refusal because another desk has changed the record that `field` names since it was chosen. The module chooses it again before the user
// reads this, so that he sees how it stands now.
struct Outdated : DatabaseError {
    using DatabaseError::DatabaseError;
};

inline void RefuseOutdated(bool when, const QString& message, const QString& field)
{
    if (when) throw Outdated{message, field};
}

// Refuses a stored record if another desk has changed any of these columns since it was opened, or the date of a document; without columns, anything
// of it. They rest on each other, so what two desks have entered in different fields wouldn't fit together.
void RefuseChangedMeanwhile(Row record, const QStringList& columns = {});

}
