#pragma once
#include "platform/data/RecordSet.h"

// What a Row points to. Only the source files of Row and RecordSet include this.
struct Row::Record {
    enum State { Stored, New, Removed };
    std::vector<QVariant> values;
    std::unique_ptr<std::vector<QVariant>> asRead, asPosted;    // kept from the first change on
    State state = Stored;
    bool editing = false, touched = false;
};
