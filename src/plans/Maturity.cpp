/*
 * Throws DatabaseError for plans whose class doesn't override these payout calculations.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcMaturityValue(const BenefitArgs&) const { NotYet(); }

Money TDMPlan::CalcSurvivalBenefit(const BenefitArgs&) const { NotYet(); }

}
