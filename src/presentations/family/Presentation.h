#pragma once
#include "platform/entity/Entity.h"
#include "platform/print/Report.h"
#include "presentations/family/StoredPolicy.h"

namespace family {

// The report "Family Policy Presentation" with its settings.
Entity PolicyPresentation();

// The presentation of a family or of one holder, with the sections that the settings' options ask for.
print::Report Present(const Selection& selection, const std::vector<FundValue>& funds, Row settings);

}
