/*
 * The base plan's surrender values and special factor: each hands over to NotYet and takes nothing
 * from its arguments.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcSurrenderValue(const BenefitArgs&, Working&) const { NotYet(); }

Money TDMPlan::CalcGuaranteedSurrenderValue(const BenefitArgs&, Working&) const { NotYet(); }

Money TDMPlan::CalcSpecialSurrenderValue(const BenefitArgs&, Working&) const { NotYet(); }

Money TDMPlan::GetSpecialSurrenderFactor(const TPolicyDetail&, QDate) const { NotYet(); }

}
