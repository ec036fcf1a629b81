#pragma once
#include "platform/entity/Screens.h"

namespace goals {

class Goal;

// The dialog of one goal, registered under GoalName.
Entity GoalDialog(const Goal& goal);
QString GoalName(int goal);

// Opens a stored combination in the dialog of its goal.
void OpenGoal(Screens& screens, const QVariant& key);

// Registers the goals, Optara and their presentations.
void AddGoalScreens(Screens& screens);

}
