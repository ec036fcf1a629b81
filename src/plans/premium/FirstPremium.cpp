#include "plans/premium/FirstPremium.h"
#include "plans/Plan.h"

namespace plans {

Money FirstPremium(int plan, Money later)
{
    const TDMPlan* found = FindPlan(plan);
    // Others are priced by the tariff in each year.
    if (!found || !found->traits.unitLinked || !found->traits.switches.FUsesRatePeriods) return later;
    const TPolicyDetail any{.Premium = 1'00'000};
    return Money::MulDiv(later, any.Premium, found->CalcPremiumWithWorking(any, found->GetApplicableYearList().back()));
}

}
