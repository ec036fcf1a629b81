#pragma once
#include "platform/data/Entity.h"

// The reports, each with its settings: what the report browser offers under these names.
namespace reports {

Entity PremiumDue();

std::vector<Entity> All();

}
