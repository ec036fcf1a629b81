#pragma once
#include "platform/data/RecordSet.h"

struct Row::Standing {
    enum State { Stored, New, Removed };
    State state = Stored;
    bool editing = false, touched = false;
};

// What a Row points to. Only the source files of Row and RecordSet include this.
struct Row::Record : Standing {
    std::vector<QVariant> values;
    std::unique_ptr<std::vector<QVariant>> asRead;    // kept from the first change on
    bool isBeginning = false;                         // What a new line begins with doesn't touch it.
};

// Any of the columns that are stored has another value than it was read with. Ticks and figures are no change, but in rows that are never stored.
template<class Columns> bool HasOtherValues(const Row::Record& record, const Columns& columns, bool isNeverStored)
{
    for (size_t i = 0; record.asRead && i < columns.size(); ++i)
        if ((isNeverStored || !columns[i].extra) && record.values[i] != (*record.asRead)[i]) return true;
    return false;
}
