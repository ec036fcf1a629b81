#pragma once
#include "plans/Plan.h"

namespace plans {

// A pension: premiums build up a purchase price, which buys an annuity at the vesting age. Its traits start from Annuity(n).
class TdmAnnuityPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;
    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const override;
    Money CalcMaturityValue(const BenefitArgs& args) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcVestedAmount(const BenefitArgs& args) const override;

private:
    Money CalcPriceSoFar(const BenefitArgs& args) const;
};

}
