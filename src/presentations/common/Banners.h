#pragma once
#include "platform/print/Report.h"

// Painted pictures as wide as a presentation's page.
namespace presentations {

print::Block ChildPlanBanner(const QString& title);    // A family on a meadow, with the title in the sky.
print::Block HealthBanner();                           // A family under an umbrella, and a heartbeat.
// Stands above the highlights, in the colours of the cover. Only the styles that HasBandCover have one.
print::Block HighlightsBanner(const QString& style);

}
