#pragma once
#include <set>

namespace plans {

// Asks a server at once for what each plan line needs of its plan: the plan, its premiums and modes. They are found within the same AskOnce.
void AskPlansAhead(const std::set<int>& plans);

}
