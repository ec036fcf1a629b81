#pragma once
#include "lines/AnotherAge.h"
#include "lines/Checks.h"
#include "lines/LineRules.h"
#include "platform/entity/Screens.h"

// The grid of offered lines that quotation, planner, group presentation and best combination share. A document takes these from here:
//
//     .tables = {{"Planner"}, LineSet(plannerLines, {CheckPlan, CheckMode, CheckPriced}), {"PlannerPolicyRider"}, planFunds},
//     .rules = LineRules(plannerLines),
//     .pages = {{"Plans", {LineGrid("", plannerLines)}}}
//
// Showing a stored line changes none of its figures.
namespace lines {

// The set of the lines. A line must pass `checks` when the user leaves it, and takes its riders along when it goes. Bonus, maturity amount and
// option text are worked out where the table does not store them.
entity::Table LineSet(const LineTable& table, const std::vector<LineCheck>& checks);
Field LineGrid(const QString& caption, const LineTable& table);
// The plans' funds, whose prices and returns the option dialog may change. They are stored when the document is, and then hold for everybody.
extern const entity::Table planFunds;

// Opens the rider and option dialog, and prices the line anew after OK.
void EditOptions(const LineTable& table, Row row, Screens& screens);
void ShowPremiumWorking(const LineTable& table, Row row);
// Prices a line anew, after something outside its row has changed. It wakes no rule.
void Reprice(const LineTable& table, Row row);
// The record of one of its people was put right. The line becomes what it would be for him now, but what the user has typed stays as far as it
// can. Another age may mean other terms. `former` tells by which birth dates it was priced until now.
void FollowRecords(const LineTable& table, Row row, const BirthDates& former);

}
