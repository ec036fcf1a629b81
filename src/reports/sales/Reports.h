#pragma once
#include "platform/entity/Entity.h"

// The reports on what the agencies sell, each with its settings.
namespace reports {

Entity AgencyPerformance();
Entity TargetVsCompleted();
Entity ActivitiesSummary();
Entity BonusChart();
Entity ProposalRegister();
Entity ProposalForm();

}
