/*
 * Without a maturity term in the traits, the maturity sum is the given sum.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Found TDMPlan::CalcSAForTargetAmount(const BenefitArgs&, Money) const { NotYet(); }

Money TDMPlan::CalcMaturitySA(const TPolicyDetail&, Money sum) const
{
    if (!traits.maturitySum.term) return sum;
    NotYet();
}

}
