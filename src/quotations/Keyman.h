#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Entity.h"

// A quotation of a policy that a company takes on the life of a key employee. It has no riders and no accident cover.
Entity Keyman();
extern const lines::LineTable keymanLine;
