#pragma once
#include "platform/data/Database.h"
#include <source_location>

namespace plans {

// Stands in a function that is still to be written, and tells whoever calls it. Gone when all are.
[[noreturn]] inline void NotYet(const std::source_location& where = std::source_location::current())
{
    throw DatabaseError(QString("Not written yet: ") + where.function_name());
}

}
