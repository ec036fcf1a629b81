/*
 * Throws DatabaseError from the base death calculations; LinkedPensionPlan, for one, overrides
 * CalcDeathClaimValue.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcDeathClaimValue(const BenefitArgs&) const { NotYet(); }

Money TDMPlan::CalcDeathClaimValueAlt(const BenefitArgs&) const { NotYet(); }

Money TDMPlan::CalcClaimValueOnDate(const BenefitArgs&, int) const { NotYet(); }

}
