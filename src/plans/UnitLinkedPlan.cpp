#include "plans/UnitLinkedPlan.h"
