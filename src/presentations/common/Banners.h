#pragma once
#include "platform/print/Report.h"

// Painted pictures as wide as a presentation's page.
namespace presentations {

print::Block ChildPlanBanner(const QString& title);    // A family on a meadow, with the title in the sky.
print::Block HealthBanner();                           // A family under an umbrella, and a heartbeat.
print::Block StyleBanner(const QString& style);        // In the colours of the style's cover. "N5" to "N7" have none.

}
