#include "platform/data/Version.h"
#include "platform/data/Database.h"

// Alone in this file, so that a new version compiles next to nothing.
const char* const Database::Version = VERSION;

int PlaceOfVersion(Money version)
{
    const qint64 above = version.Units() - 20'000;
    return int(above / (above % 100 ? 10 : 100));
}
