/*
 * Overrides the value rules of TDMPlan for policies that hold units of a fund. The projection
 * calls the price, allocation and charge methods as it walks through the months, and these read
 * units and price from the args they are given. Each takes the policy by const reference, so the
 * steps of a projection work on copies and leave the caller's policy alone.
 */
#pragma once
#include "plans/Plan.h"

namespace plans {

// Premiums buy units of a fund, charges cancel them month by month. Its traits start from UnitLinked(n).
class UnitLinkedPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;
    // The result is a number of units; the price from ProjectFundGrowth turns it into money.
    Money ProjectFundValue(const BenefitArgs& args, const Growth& growth) const override;
    Money ProjectFundGrowth(const BenefitArgs& args, const Growth& growth) const override;
    Money CalcUnitsAllocated(const BenefitArgs& args, const FundPayment& payment) const override;
    Money GetULIPMaturityAddition(const BenefitArgs& args, int type, const FundPayment& payment) const override;
    std::optional<Money> GetULIPSurrenderCharge(const BenefitArgs& args, const Growth& growth) const override;
    Money GetFundValueAdjustment(const BenefitArgs& args) const override;
    bool IsPastLockIn(const BenefitArgs& args, QDate date) const override;
    QDate GetLockInEndDate(const BenefitArgs& args, QDate date) const override;

    Found CalcSAForTargetAmount(const BenefitArgs& args, Money target) const override;
    Money CalcMaturityValue(const BenefitArgs& args) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcPaidUpValue(const BenefitArgs& args) const override;
    Money CalcSurrenderValue(const BenefitArgs& args, Working& working) const override;

protected:
    // ProjectFundValue and YearCharges both call this, so an override changes both.
    virtual Money CalcMonthCharges(const BenefitArgs& args, QDate month) const;    // with tax, on args.Units at args.NAV
};

}
