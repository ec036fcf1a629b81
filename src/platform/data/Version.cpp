#include "platform/data/Database.h"

// Alone in this file, so that a new version compiles next to nothing.
const char* const Database::Version = VERSION;
