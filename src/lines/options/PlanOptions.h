#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Screens.h"

namespace lines {

// Opens the rider and option dialog for a line. False: it was cancelled, and nothing has changed.
bool EditPlanOptions(PlanLine& line, Screens& screens);
// The same for a row of a policy or a proposal. What the user changed is written into it, and wakes its rules.
void EditPlanOptions(const LineTable& table, Row row, Screens& screens);

// The plan is sold with one of several options, and the line's table can keep the choice.
bool HasOptions(const PlanLine& line);
// The plan has options, and none is chosen.
bool LacksOption(const PlanLine& line);
// Asks for the age of the child, if the row's plan needs it and the row has none.
void AskChildAge(const LineTable& table, Row row);
// Asks for the sum at maturity, by which some plans are sold. None: the user cancelled. A text that is no whole number clears the sum assured.
std::optional<Money> AskMaturitySum(Row row, Money proposed);

}
