/*
 * Registers with the given Screens a dialog for every goal in Goals(), along with Quorvane, Optara
 * and the report presentations of both.
 */
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/Goal.h"
#include "presentations/goals/GoalDialog.h"
#include "presentations/goals/OlderCombination.h"

namespace goals {

void AddGoalScreens(Screens& screens)
{
    screens.Add(Quorvane());
    screens.Add(Optara());
    for (const auto& goal : Goals()) screens.Add(GoalDialog(*goal));
    screens.AddReport(OptaraPresentation());
    screens.AddReport(QuorvanePresentation());
}

}
