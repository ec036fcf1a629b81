#include "plans/AnnuityPlan.h"
