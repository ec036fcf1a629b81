/*
 * Steps a date forward by one annuity instalment. The other calculations throw DatabaseError with
 * their own name, so no caller takes a made-up amount or date for a result.
 */
#include "plans/NotYet.h"
#include "plans/Plan.h"

namespace plans {

Money TDMPlan::CalcAnnuityAmount(const BenefitArgs&, Working&) const { NotYet(); }

Money TDMPlan::GetCashOptionRate(const TPolicyDetail&, int, Money, bool) const { NotYet(); }

Money TDMPlan::CalcAnnuityWithWorking(const BenefitArgs&, Working&) const { NotYet(); }

QDate TDMPlan::CalcAnnuityInstalment(const TPolicyDetail&) const { NotYet(); }

QDate TDMPlan::AddModeMonths(const QString& annuityMode, QDate date)
{
    const Modes mode = ModeOf(annuityMode);
    // Q takes 15 January to 15 April. A mode outside these four adds 0 months and returns the date
    // unchanged. QDate shortens to the month's end: 31 January plus one month is the last of
    // February.
    return date.addMonths(mode == Y ? 12 : mode == H ? 6 : mode == Q ? 3 : mode == M ? 1 : 0);
}

}
