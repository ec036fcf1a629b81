#pragma once
#include "lines/options/PlanOptions.h"

// The grids of the rider and option dialog.
namespace lines::options {

// One of them: its columns, its lines, what follows from a value, what a line and all together must pass, and what goes back into the plan line.
struct Grid {
    Field field;
    std::function<void(Row options)> fill;
    std::vector<entity::Rule> rules{};
    std::function<void(Row line)> check{}, checkRemove{};
    std::function<void(Row options)> checkAll{};
    std::function<void(Row options)> take;
};
// Each may be asked for once; none where the plan has no use for it.
std::optional<Grid> RiderGrid(PlanLine& line);
std::optional<Grid> MemberGrid(PlanLine& line);
std::optional<Grid> FundGrid(PlanLine& line);
std::optional<Grid> AdvanceGrid(PlanLine& line);
std::optional<Grid> PostponeGrid(PlanLine& line);

// The policy with the lives that stand in the dialog, and all that is known of them.
plans::TPolicyDetail PolicyWith(const PlanLine& line, std::vector<plans::TRider> riders);

}
