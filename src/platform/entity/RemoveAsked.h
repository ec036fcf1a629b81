#pragma once
#include "platform/data/Database.h"

namespace entity {

using Question = std::function<QString(Database&, const QVariant& key)>;
using Removal = std::function<void(Database&, const QVariant& key)>;

// Deletes a record with others that its user wouldn't expect. The question names them; it is empty where there are none. If another desk has changed
// them while it stood open, nothing is deleted.
Removal RemoveAsked(const Question& question, const Removal& remove);

}
