/*
 * Builds the traits of plans 89 and 117 on top of Traditional() and registers them under their
 * numbers. Plan 89 is data alone, while plan 117 adds a class that cuts maturity and paid-up
 * amounts to a third and prices two lives as one. Field changes must follow the Traditional()
 * call, which fills the whole struct.
 */
#include "plans/Modules.h"
#include "plans/modules/Rebates.h"

namespace plans {
namespace {

PlanTraits Plan89()
{
    PlanTraits t = Traditional(89);
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    t.accidentRate = {{{}, 2}};
    t.loyaltyNotes = {"IDS_20"};
    t.death.planFactor = Death::Unused;
    t.death.parts = WithAccident;
    t.death.restAsInLife = true;    // for the one who is left
    t.jointAge = {1, 3, 5, 7, 8, 10, 11, 12, 14, 15, 16, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30};
    return t;
}

PlanTraits Plan117()
{
    PlanTraits t = Traditional(117);
    t.accidentRate = {{{}, 2}};
    t.sumChecks = {{56, Of::SumAssured, Is::Below, {37'500}}, {55, Of::SumAssured, Is::NotMultiple, {7'500}}};
    t.ridersInPremium = false;
    t.maturity = {.of = Maturity::MaturitySum, .parts = WithFinalBonus};
    t.death.reduced = Death::PaidUpCover;
    return t;
}

class TDMPlan117 : public TDMPlan {
public:
    TDMPlan117() : TDMPlan(Plan117()) {}

    // A third of the sum is paid to the living.
    Money CalcMaturitySA(const TPolicyDetail&, Money sum) const override { return sum / 3; }
    Money CalcPaidUpValue(const BenefitArgs& args) const override { return TDMPlan::CalcPaidUpValue(args) / 3; }
    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int, Working& working) const override    // by the elder life
    {
        working.Clear();
        if (!Row().PlanInternalNo || policy.Term == -1) return {};
        const bool joint = Row().JointLife && policy.JointHolderBirthDate.isValid();
        TPolicyDetail elder = policy;
        // Class and joint birth date are cleared so that the breakup sees a single life; the rate
        // below is still looked up with the untouched policy, at the chosen age.
        elder.ClassType = 0;
        elder.JointHolderBirthDate = {};
        int age = GetAge(policy.HolderBirthDate, policy.DOC);
        // Without a joint holder the age compared is 0 and the first holder stays. With ages 40
        // and 45 the second birth date replaces the first and 45 sets the rate.
        if (const int jointAge = joint ? GetAge(policy.JointHolderBirthDate, policy.DOC) : 0; jointAge > age) {
            elder.HolderBirthDate = policy.JointHolderBirthDate;
            age = jointAge;
        }
        if (joint) working.Add("Elder Holder Age : ", age);
        AddPolicyLine(policy, working);
        return CalcPremiumBreakup(elder, 0, GetBasicPremiumRate(policy, age), working);
    }
};
}

Modules JointLifePlans() { return {{89, Data<Plan89>}, {117, New<TDMPlan117>}}; }

}
