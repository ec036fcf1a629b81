#pragma once
#include "platform/data/UndoLog.h"

namespace entity {

// The user has clicked on the box of `row` that ticks all these lines, or none. Each click counts: the box is no value that could be put right,
// which would tick again what was ticked before.
inline void TickAll(Row row, const QString& box, const std::vector<Row>& lines, const QString& tick)
{
    row.In().host->undo->withoutSlips.insert({&row.In(), box});
    for (const Row& line : lines) line[tick] = row.Bit(box);
}

}
