/*
 * Lists the plans with the best yield for each age and term from stored returns. One button works
 * these returns out anew for ticked plans, the other compares a single plan with a folder of
 * reference cases.
 */
#include "core/Codes.h"
#include "platform/system/Ask.h"
#include "platform/system/Settings.h"
#include "presentations/planning/Planning.h"
#include "quotations/PlanReturns.h"
#include "worth/Figure.h"

using namespace entity;

namespace planning {
namespace {

void UpdateReturns(Row, Screens& screens)
{
    const std::optional<QString> ticked = ChoosePlans(screens, PlansWithReturns(), {}, "&Save");
    if (!ticked) return;
    std::vector<int> plans;
    // SkipEmptyParts keeps an empty text from giving one empty part, which toInt would turn into
    // plan 0.
    for (const QString& key : ticked->split(',', Qt::SkipEmptyParts)) plans.push_back(key.toInt());
    if (const std::set<QString> unrated = RebuildPlanReturns(plans); !unrated.empty()) ask->Say(MissingRates(unrated));
}

void Compare(Row, Screens&)
{
    const QString plan = ask->Text("Compare", "Plan No :", {});
    if (plan.isNull()) return;
    // Text that is not a number becomes 0 in toInt and is looked up as that.
    Refuse(!plans::FindPlan(plan.trimmed().toInt()), "Please select plan no");
    const QString folder = ask->Folder("Folder of the reference cases", ReadRegValue("PlanCheckFolder", QString()).toString());
    if (folder.isEmpty()) return;
    // Remembered so that the next comparison starts in the same folder.
    WriteRegValue("PlanCheckFolder", folder);
    const int differing = ComparePlanResults(plan.trimmed().toInt(), folder);
    ask->Say(differing ? QString("Finished. Cases that disagree: %1").arg(differing) : "Finished");
}
}

Entity PlanReturn()
{
    const Format rupees{"#,0"};
    // A plan may have been withdrawn since they were worked out.
    const QString returns = "(select * from PlanReturn where PlanInternalNo in (select PlanInternalNo from (" + PlansWithReturns() + ") as sold))";
    // With yields of 6.1, 6.4 and 6.4 for one age and term, both plans at 6.4 are listed. The same
    // filtered returns must be used on both sides of the join: if a withdrawn plan could set the
    // maximum, no row would match it and that age and term would vanish from the list.
    return {.name = "PlanReturn",
            .caption = "Plan Return ",
            .tables = {{"PlanReturn"}},
            .list = {.sql = "select r.*, p.PlanNo, p.PlanName from " + returns +
                            " as r join InsurancePlan p on p.PlanInternalNo = r.PlanInternalNo join (select Age, Term, max(IRR) as IRR from " +
                            returns +
                            " as a group by Age, Term) best "
                            "on best.Age = r.Age and best.Term = r.Term and best.IRR = r.IRR order by r.Age, r.Term, p.OrderNo, r.PPT, r.FromSA",
                     .columns = {{"Age", "Age", Count},
                                 {"Term", "Term"},
                                 {"PPT", "PPT"},
                                 {"Mode", "Mode", codes::longModes},
                                 {"From SA", "FromSA", rupees},
                                 {"To SA", "ToSA", rupees},
                                 {"Plan No", "PlanNo"},
                                 {"Plan Name", "PlanName"},
                                 {"Yield", "IRR"}},
                     .buttons = {{"Update Return", UpdateReturns, "edit", true}, {"Compare", Compare, "status", true}}}};
}

}
