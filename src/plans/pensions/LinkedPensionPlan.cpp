/*
 * Pays out pensions whose price is the fund, units times NAV. UnitLinkedPlan handles death before
 * vesting and cash at vesting; after that the annuity rules here apply.
 */
#include "plans/pensions/LinkedPensionPlan.h"
#include "core/Amounts.h"
#include "plans/pensions/AnnuityPlan.h"

namespace plans {

Money LinkedPensionPlan::CalcAnnuityAmount(const BenefitArgs& args, Working& working) const
{
    working.Clear();
    return RoundAmount(CalcVestedAmount(args));
}

// The fund in cash in the year of vesting, or an instalment of the annuity that it buys.
Money LinkedPensionPlan::CalcMaturityValue(const BenefitArgs& args) const
{
    return VestsInCash(*this, args) ? UnitLinkedPlan::CalcMaturityValue(args) : AnnuityFrom(GetVestingDate(args), args);
}

Money LinkedPensionPlan::AnnuityFrom(QDate vesting, const BenefitArgs& args) const
{
    // The first instalment comes one period after vesting: a monthly annuity vested on 1 April
    // pays nothing before 1 May.
    if (args.AsOnDate < AddModeMonths(args.AnnuityMode, vesting)) return {};
    const bool priceBack = Among(traits.priceAt100, args.AnnuityOptionInternalNo) && GetAge(args.HolderBirthDate, args.AsOnDate) == 100;
    // A positive NCO stands for the price here; without one the fund's present value is taken.
    if (priceBack) return args.NCO > 0 ? args.NCO : CalcAnnuityAmount(args, NoWorking);
    return InstalmentDue(*this, args);
}

Money LinkedPensionPlan::CalcDeathClaimValue(const BenefitArgs& args) const
{
    if (args.AsOnDate < GetVestingDate(args)) return UnitLinkedPlan::CalcDeathClaimValue(args);
    // After vesting, death pays only under options that return the price, and never after vesting
    // in cash.
    const bool comesBack = Among(traits.priceBack, args.AnnuityOptionInternalNo) && !VestsInCash(*this, args);
    const bool isRest = args.StoredKey && args.NCO > 0;    // A part was taken in cash.
    return !comesBack ? Money() : isRest ? args.NCO : CalcAnnuityAmount(args, NoWorking);
}

}
