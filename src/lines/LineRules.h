#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Entity.h"

namespace lines {

// What follows from a choice in an offered line, down to its price.
std::vector<entity::Rule> LineRules(const LineTable& table);

}
