/*
 * Reads the plan names entered for the current language once, on construction, and falls back on
 * translating the plan's own name.
 */
#include "presentations/common/PlanNames.h"
#include "platform/data/RecordSet.h"
#include "platform/system/Tr.h"

namespace presentations {

PlanNames::PlanNames()
{
    // English needs no query: the map stays empty, and Of uses its fallback for each plan.
    if (LanguageCode() == "ENG") return;
    RecordSet names(Db(), "select PlanInternalNo, PlanName from PlanDescription where Language = :language");
    names.Open({{"language", LanguageCode()}});
    for (const Row& row : names.Rows())
        if (row.Has("PlanName")) translated[row.Int("PlanInternalNo")] = row.Text("PlanName");
}

QString PlanNames::Of(const plans::TDMPlan& plan) const
{
    const auto name = translated.find(plan.traits.planNo);
    return name == translated.end() ? Tr(plans::PlanRow(plan.traits.planNo).PlanName) : name->second;
}

}
