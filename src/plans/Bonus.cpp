/*
 * Throws DatabaseError from each bonus calculation of the base plan, so a caller gets an exception
 * and not a zero that it might add up. All are virtual: a plan's class can answer instead.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcAccruedBonus(const BenefitArgs&, QDate) const { NotYet(); }

Money TDMPlan::CalcVestedBonus(const BenefitArgs&) const { NotYet(); }

Money TDMPlan::CalcInterimBonus(const BenefitArgs&) const { NotYet(); }

Money TDMPlan::CalcFinalAdditionalBonus(const BenefitArgs&) const { NotYet(); }

Money TDMPlan::CalcGuaranteedAddition(const BenefitArgs&, QDate) const { NotYet(); }

Money TDMPlan::CalcLoyaltyAddition(const BenefitArgs&) const { NotYet(); }

Money TDMPlan::GetBonusRate(const TPolicyDetail&) const { NotYet(); }

}
