#pragma once
#include "plans/units/UnitLinkedPlan.h"

namespace plans {

// A pension whose purchase price is the value of its fund. Its traits start from LinkedPension(n).
class LinkedPensionPlan : public UnitLinkedPlan {
public:
    using UnitLinkedPlan::UnitLinkedPlan;
    Money CalcMaturityValue(const BenefitArgs& args) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcAnnuityAmount(const BenefitArgs& args, Working& working) const override;
    Money CalcVestedAmount(const BenefitArgs& args) const override { return args.Units * args.NAV; }

protected:
    Money AnnuityFrom(QDate vesting, const BenefitArgs& args) const;    // what is due on the as-on date
};

}
