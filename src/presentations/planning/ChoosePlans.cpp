/*
 * Lets the user tick plans from a query and returns the saved plans text; the result stays nullopt
 * when the screen ends without its save handler running.
 */
#include "presentations/planning/Planning.h"

using namespace entity;

namespace planning {

std::optional<QString> ChoosePlans(Screens& screens, const QString& sql, const QString& ticked, const QString& button)
{
    std::optional<QString> chosen;
    screens.Fill({.name = "PlanSelection",
                  .caption = "Plan Selection",
                  .save = [&](Row row) { chosen = row.Text("plans"); },
                  .button = button,
                  .pages = {{"Main", {{"Select All", "plans", Tree{{sql}}, Start{ticked}}}}}});
    return chosen;
}

}
