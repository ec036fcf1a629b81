/*
 * Prices the waiver on the proposer's life and works out the yearly premium that a waiver covers.
 * The second result is the rider's sum, which CheckRiderSA compares and CalcWaiverPremium takes
 * its percentage of.
 */
#include "core/Modes.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"

namespace plans {

// The premium for a waiver that depends on the proposer's life.
Money TDMPlan::CalcWaiverPremium(const TPolicyDetail& policy, const TRider& rider, const RiderRow& row, Working& working) const
{
    const int proposerAge = GetAgeOnDate(true, policy.ProposerBirthDate, policy.DOC);
    // An age of zero means no price, as does a plan that does not offer the waiver.
    if (!Row().PremiumWaiver || !proposerAge) return {};
    const auto rows = Rows<tariff::ChildRiderPremium>(row.ratePlan, row.no, rider.RiderTerm, proposerAge);
    const auto found = std::ranges::find_if(rows, [&](const auto& premium) { return premium.Applicable.Has(policy.DOC); });
    if (found == rows.end() || found->Rate == 0) return {};

    const Money waived = rider.RiderSumAssured;
    working.Add(row.title, rider.RiderTerm, ", ", rider.RiderPremiumPayingTerm, ", ", waived, ") : ", Fixed{found->Rate, 3});
    const Money rebate = CalcModeRebate(policy.Mode, found->Rate);
    if (rebate != 0) working.Add("PWB Mode Rebate : ", rebate);
    // With 12'000 waived, a rate of 2.5 and no rebate, the year costs 300, or 25 in each of twelve
    // instalments.
    const Money premium = Percent(waived, found->Rate + rebate) / std::max(GetInstalmentsInYears(policy.Mode, 1), 1);
    working.Add(row.instalmentTitle, premium);
    return premium;
}

// The yearly premium that a waiver covers: that of the bare policy, or of as much of it as the life may have critical illness cover.
Money TDMPlan::CalcWaivedPremium(const TPolicyDetail& policy, const TRider& rider) const
{
    TPolicyDetail bare = Bare(policy);
    // The premium is priced on the life the rider covers, which need not be the policy holder.
    bare.HolderInternalNo = rider.HolderInternalNo;
    bare.HolderBirthDate = rider.HolderBirthDate;
    bare.HolderSex = rider.HolderSex;
    // The rider must have a row on this date; GetRiderMaxSA and CheckRiderSA make sure of it
    // before they call.
    if (Rider(rider.RiderInternalNo, policy.DOC)->kind == RiderRow::IllnessWaiver) {
        TRider illness = rider;
        illness.RiderInternalNo = criticalIllness;
        bare.SumAssured = GetRiderMaxSA(policy, illness);
        bare.AccidentAmount = std::min(bare.SumAssured, policy.AccidentAmount);
        if (Row().PlanType == "A") {
            bare.MaturityAge = GetAge(rider.HolderBirthDate, policy.DOC) + policy.Term;
            if (traits.sumFromMaturity) bare.NCO = policy.SumAssured;
        }
    }
    return GetAnnualisedAmount(policy.Mode, CalcPremiumWithWorking(bare));
}

}
