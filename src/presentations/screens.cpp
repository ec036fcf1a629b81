/*
 * Enters the presentations' screens and reports in the Screens that it is given, calling each
 * one's maker once.
 */
#include "presentations/screens.h"
#include "presentations/family/Presentation.h"
#include "presentations/goals/GoalDialog.h"
#include "presentations/newsletter/Newsletter.h"
#include "presentations/planning/Planning.h"
#include "presentations/reckoners/Reckoners.h"

void AddPresentationScreens(Screens& screens)
{
    for (const auto entity : {planning::Planner, planning::GroupPresentation, planning::PlanMix, planning::PlanReturn}) screens.Add(entity());
    screens.AddReport(family::PolicyPresentation());
    screens.AddReport(planning::GroupPreview());
    goals::AddGoalScreens(screens);
    using namespace presentations;
    // The list holds functions, not finished entities. They must share one signature, and each is
    // called only when its turn comes.
    for (const auto report :
         {SpecificPlanPresentation, MultiPlanPresentation, GroupPresentationReport, KeymanPresentation, BestSuitablePlan, ProductReturnPresentation,
          ProposalAnnexure, ReadyReckoner, SummarisedReadyReckoner, VarishtaPensionReckoner, JeevanVriddhiReckoner})
        screens.AddReport(report());
}
