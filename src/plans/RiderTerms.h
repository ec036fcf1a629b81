#pragma once
#include "plans/Policy.h"

namespace plans {

// Riders that were as long as the plan had them for the former terms are as long as it has them now. Both need their lives loaded.
void FollowTerms(TPolicyDetail& policy, const TPolicyDetail& former);

}
