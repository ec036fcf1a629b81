/*
 * Throws DatabaseError for plans whose class doesn't override the loan calculation.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcLoanAmount(const BenefitArgs&, Working&) const { NotYet(); }

}
