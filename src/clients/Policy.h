#pragma once
#include "plans/Plan.h"
#include "platform/data/Entity.h"

// The policies of the agent's book.
Entity Policy();

// What a policy's row is to the plan engine. Both need the row of a module, or of a list that has its columns.
const plans::TDMPlan* PlanOf(Row policy);    // none: no plan is chosen yet
plans::TPolicyDetail PolicyInput(Row policy);
