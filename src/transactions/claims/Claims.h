#pragma once
#include "platform/entity/Entity.h"

// Money that the insurer has paid out on a policy: at maturity, as a survival benefit, on death, disability or surrender.
Entity Claim();
// A change of a policy's terms or nominee from a date on. What it leaves empty stays as it is.
Entity Conversion();
