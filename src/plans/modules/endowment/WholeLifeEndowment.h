#pragma once
#include "plans/Plan.h"

namespace plans {

// The sum assured is paid when premiums end, and once more on death after that or at age 100.
class WholeLifeEndowment : public TDMPlan {
public:
    using TDMPlan::TDMPlan;
    Money CalcMaturityValue(const BenefitArgs& args) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override;

protected:
    Money CoverForLife(const BenefitArgs& args) const;    // on death after the end of premiums
};

}
