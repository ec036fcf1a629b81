/*
 * The base plan's rider premium goes straight to NotYet.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcRiderPremium(const TPolicyDetail&, const TRider&, Working&) const { NotYet(); }

}
