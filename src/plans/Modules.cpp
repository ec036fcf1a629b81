/*
 * Maps plan numbers to functions that make their modules, and answers questions about plans from
 * that map. AllPlans() gathers the makers from the families on first use. MakePlan() calls one for
 * a fresh object, while FindPlan() keeps what it made and shares it. The list functions build each
 * module just long enough to read its traits.
 */
#include "plans/Modules.h"
#include <map>

namespace plans {

namespace {
using Makers = std::map<int, std::unique_ptr<TDMPlan> (*)()>;

const Makers& AllPlans()
{
    // Built once, on the first call, and constant afterwards. A new family must be named in this
    // list, or its plans can't be found.
    static const Makers all = [] {
        Makers makers;
        // A plan number that occurs twice keeps the maker of the later family, since the
        // assignment replaces the earlier one.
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
            for (const Module& module : family()) makers[module.planNo] = module.make;
        return makers;
    }();
    return all;
}
}

std::unique_ptr<TDMPlan> MakePlan(int planNo)
{
    const auto make = AllPlans().find(planNo);
    // The caller owns the new module; an unknown number gives null.
    return make == AllPlans().end() ? nullptr : make->second();
}

const TDMPlan* FindPlan(int planNo)
{
    static std::map<int, std::unique_ptr<TDMPlan>> known;
    // A new key starts with a null pointer. If MakePlan() finds nothing, the null stays as the
    // remembered answer. Entries are never removed, so the pointers handed out stay valid until
    // the program ends.
    const auto [plan, isNew] = known.try_emplace(planNo);
    if (isNew) plan->second = MakePlan(planNo);
    return plan->second.get();
}

const Standing& StandingOf(int planNo)
{
    // Static because a reference to it is returned; it holds the defaults of Standing.
    static const Standing ofMost;
    const TDMPlan* plan = FindPlan(planNo);
    return plan ? plan->traits.standing : ofMost;
}

// These two run at every start. They keep no module, since all of them together take megabytes.
std::vector<int> PlansWhere(const std::function<bool(const PlanTraits&)>& holds)
{
    // Each module is gone once its test is done, so `holds` must not keep a reference to the
    // traits. The numbers come out in ascending order, as the map is sorted.
    std::vector<int> plans;
    for (const auto& [planNo, make] : AllPlans())
        if (holds(make()->traits)) plans.push_back(planNo);
    return plans;
}

QString SqlOfPlansWhere(const std::function<bool(const PlanTraits&)>& holds)
{
    // When no plan meets the condition, the text is "()".
    QStringList keys;
    for (const int plan : PlansWhere(holds)) keys << QString::number(plan);
    return '(' + keys.join(", ") + ')';
}

QString PlansOfferedIn(PlanLists list)
{
    // Keeps only a number for each plan, so the modules are built once, whichever lists are asked
    // for later.
    static const auto leftOutOf = [] {
        std::map<int, unsigned> lists;
        for (const auto& [planNo, make] : AllPlans()) lists[planNo] = make()->traits.leftOutOf;
        return lists;
    }();
    QStringList leftOut;
    // Each bit stands for a list: a plan with 5 (binary 101) is left out of lists 1 and 4 but
    // stays in list 2. A plan without a module is never named here and so passes the condition.
    for (const auto& [planNo, lists] : leftOutOf)
        if (lists & list) leftOut << QString::number(planNo);
    return "PlanInternalNo not in (" + leftOut.join(", ") + ')';
}

}
