#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcAnnuityAmount(const BenefitArgs&, Working&) const { NotYet(); }

Money TDMPlan::GetCashOptionRate(const TPolicyDetail&, int, Money, bool) const { NotYet(); }

}
