#pragma once
#include "lines/Checks.h"
#include "lines/LineTable.h"
#include "platform/entity/Screens.h"

// Planning for a whole family: the life planner, group presentations, and the plan mixes that best combinations follow.
namespace planning {

Entity Planner();
Entity GroupPresentation();
Entity GroupPreview();    // The newsletter over the lines of a stored group presentation.
Entity PlanMix();
Entity PlanReturn();    // The register of the plans that yield most for each age and term.

extern const lines::LineTable plannerLines, groupLines;
// What a line of a planner or a group presentation must pass, in the order of the messages.
std::vector<lines::LineCheck> FamilyLineChecks();

// Lets the user tick some of the plans that the query gives (key and text). Keys are joined by commas. None: he cancelled.
std::optional<QString> ChoosePlans(Screens& screens, const QString& sql, const QString& ticked, const QString& button);

}
