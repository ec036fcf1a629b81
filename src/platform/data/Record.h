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
    std::unique_ptr<std::vector<QVariant>> asRead, asPosted;    // kept from the first change on
    bool isBeginning = false;                                   // What a new line begins with doesn't touch it.
};
