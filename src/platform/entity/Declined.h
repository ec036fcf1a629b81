#pragma once
#include "platform/system/Errors.h"

// The user has said No to what would follow from the value that he has just typed. Its field shows again what stood there; after any other
// Abort the text stays, so that he can put it right.
struct Declined : Abort {};
