#pragma once
#include "plans/Plan.h"

namespace plans {

// The plans of one file in modules/: {14, Data<Plan14>} for one that is a row of data, {189, Data<Plan189, TdmAnnuityPlan>} for one
// of another kind, {137, New<TDMPlan137>} for one with functions of its own.
struct Module {
    int planNo;
    std::unique_ptr<TDMPlan> (*make)();
};
using Modules = std::vector<Module>;

template<PlanTraits (*traits)(), class Kind = TDMPlan> std::unique_ptr<TDMPlan> Data() { return std::make_unique<Kind>(traits()); }
template<int planNo> std::unique_ptr<TDMPlan> Common() { return std::make_unique<TDMPlan>(Traditional(planNo)); }    // nothing of its own
template<class Plan> std::unique_ptr<TDMPlan> New() { return std::make_unique<Plan>(); }

Modules AlternateYearPlans();
Modules AnnuityPlans();
Modules BestPricePlans();
Modules BonusPensionPlans();
Modules CancerCoverPlans();
Modules BonusOnPremiumPlans();
Modules ChildrenPlans();
Modules ChildrensIncomePlans();
Modules ConvertiblePlans();
Modules CoverAfterMaturityPlans();
Modules DeferredRiskPlans();
Modules EarlyFundPlans();
Modules EndowmentPlans();
Modules FundAccountPlans();
Modules GuaranteedAdditionPlans();
Modules GuaranteedMaturityPlans();
Modules GuaranteedPensionPlans();
Modules HealthPlans();
Modules IncomeForLifePlans();
Modules JointLifePlans();
Modules LatePayoutPlans();
Modules LimitedPremiumPlans();
Modules LinkedEndowmentPlans();
Modules LinkedFamilyPlans();
Modules LinkedHealthPlans();
Modules LinkedPensionPlans();
Modules MaturitySumPlans();
Modules MoneyBackPlans();
Modules MultipleCoverPlans();
Modules OlderUnitLinkedPlans();
Modules PensionPlans();
Modules PremiumReturnPlans();
Modules ProtectionPlans();
Modules RecentEndowmentPlans();
Modules RecentMoneyBackPlans();
Modules SinglePremiumPlans();
Modules SurvivalBenefitPlans();
Modules TwoLifePlans();
Modules UnitLinkedPlans();
Modules WholeLifePlans();

}
