/*
 * Throws DatabaseError for plans whose class doesn't override the paid-up value.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcPaidUpValue(const BenefitArgs&) const { NotYet(); }

}
