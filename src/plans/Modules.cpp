#include "plans/Modules.h"
#include <QHash>
#include <map>

namespace plans {

std::unique_ptr<TDMPlan> MakePlan(int planNo)
{
    static const auto all = [] {
        QHash<int, std::unique_ptr<TDMPlan> (*)()> makers;
        for (const auto& family : {
                 AlternateYearPlans,
                 AnnuityPlans,
                 BestPricePlans,
                 BonusPensionPlans,
                 CancerCoverPlans,
                 BonusOnPremiumPlans,
                 ChildrenPlans,
                 ChildrensIncomePlans,
                 ConvertiblePlans,
                 CoverAfterMaturityPlans,
                 DeferredRiskPlans,
                 EarlyFundPlans,
                 EndowmentPlans,
                 FundAccountPlans,
                 GuaranteedAdditionPlans,
                 GuaranteedMaturityPlans,
                 GuaranteedPensionPlans,
                 HealthPlans,
                 IncomeForLifePlans,
                 JointLifePlans,
                 LatePayoutPlans,
                 LimitedPremiumPlans,
                 LinkedEndowmentPlans,
                 LinkedFamilyPlans,
                 LinkedHealthPlans,
                 LinkedPensionPlans,
                 MaturitySumPlans,
                 MoneyBackPlans,
                 MultipleCoverPlans,
                 OlderUnitLinkedPlans,
                 PensionPlans,
                 PremiumReturnPlans,
                 ProtectionPlans,
                 RecentEndowmentPlans,
                 RecentMoneyBackPlans,
                 SinglePremiumPlans,
                 SurvivalBenefitPlans,
                 TwoLifePlans,
                 UnitLinkedPlans,
                 WholeLifePlans,
             })
            for (const Module& module : family()) makers.insert(module.planNo, module.make);
        return makers;
    }();
    const auto make = all.value(planNo);
    return make ? make() : nullptr;
}

const TDMPlan* FindPlan(int planNo)
{
    static std::map<int, std::unique_ptr<TDMPlan>> known;
    const auto [plan, isNew] = known.try_emplace(planNo);
    if (isNew) plan->second = MakePlan(planNo);
    return plan->second.get();
}

}
