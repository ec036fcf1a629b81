#include "presentations/screens.h"
#include "presentations/family/Presentation.h"
#include "presentations/goals/GoalDialog.h"
#include "presentations/planning/Planning.h"

void AddPresentationScreens(Screens& screens)
{
    for (const auto entity : {planning::Planner, planning::GroupPresentation, planning::PlanMix, planning::PlanReturn}) screens.Add(entity());
    screens.AddReport(family::PolicyPresentation());
    goals::AddGoalScreens(screens);
}
