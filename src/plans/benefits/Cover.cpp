/*
 * Limits the accident cover that a policy may take and works out its benefit sum. GetMaxAccidentSA
 * turns away policies by plan, mode, holder and age before it sets the cover already held against
 * two ceilings. GetBenefitSATotal builds on GetBenefitSA with premium and term riders.
 */
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "plans/Plan.h"
#include "plans/Rounds.h"
#include "platform/data/Dates.h"
#include "platform/system/Ask.h"

namespace plans {

Money TDMPlan::GetMaxAccidentSA(const TPolicyDetail& policy, const std::vector<std::pair<int, Money>>& otherCover) const
{
    const AccidentLimit& limit = traits.accident;
    if (Row().InBuiltAccident || limit.ceiling == 0 || !(limit.modes & ModeOf(policy.Mode))) return {};
    if (limit.equalsSum) return policy.SumAssured;

    const int holder = policy.HolderInternalNo;
    if (limit.holderOnly && holder <= 0) return {};
    const QDate birthDate = policy.HolderBirthDate;
    const auto age = [&](bool nearest) {
        return birthDate.isValid() ? GetAgeOnDate(nearest, birthDate, policy.DOC) : GetMemberAge(nearest, holder, policy.DOC);
    };
    if (limit.fromAge && holder <= 0 && !birthDate.isValid()) {
        ask->Say("To Calculate Accident Amount either holder or his birth date is compulsory");
        return {};
    }
    // The lower limit is tested with nearest off and the upper one with it on, so the two ages may
    // differ. A topAge of 0 sets no upper limit.
    if (age(false) < limit.fromAge || (limit.topAge && age(true) > limit.topAge)) return {};

    Money all, own;
    const auto add = [&](int plan, Money sum) {
        const bool isSister = std::ranges::find(traits.sisters, plan) != traits.sisters.end();
        const bool isOwn = limit.ownPlan ? plan == limit.ownPlan : plan == traits.planNo || isSister;
        if (isOwn) own += sum;
        // With an ownPlan its cover uses up the own ceiling alone; otherwise own cover counts
        // against both.
        if (!isOwn || !limit.ownPlan) all += sum;
    };
    if (holder > 0 && limit.countsOthers && age(false) >= limit.countedFromAge) {
        for (const HeldPolicy& held : HeldPolicies(policy))
            if (!held.Ended || limit.countsEnded) add(held.PlanInternalNo, held.AccidentAmount);
        for (const auto& [plan, sum] : otherCover)
            if (!PlanRow(plan).InBuiltAccident) add(plan, sum);
    }
    // With ceilings of 1,000,000 in all and 500,000 own, 800,000 held in all and 200,000 own leave
    // 200,000, the smaller rest. Overdrawn ceilings give 0.
    const Money allowed = std::max(std::min(limit.ceiling - all, limit.ownCeiling - own), Money());
    return limit.step > 0 ? CutTo(allowed, limit.step) : allowed;
}

Money TDMPlan::GetBenefitSA(const TPolicyDetail& policy) const
{
    const BenefitSum& benefit = traits.benefitSum;
    const Money base = benefit.of == BenefitSum::Sum       ? policy.SumAssured
                       : benefit.of == BenefitSum::Premium ? policy.Premium
                                                           : std::max(policy.SumAssured - policy.Premium, Money());
    const Money sum = Percent(base, benefit.percent) / benefit.dividedBy;
    return benefit.rounded ? RoundAmount(sum) : sum;
}

Money TDMPlan::GetBenefitSATotal(const TPolicyDetail& policy) const
{
    if (!traits.benefitSum.inTotal) return {};
    Money sum = GetBenefitSA(policy);
    // The premium goes off before riders are added, so the floor of 0 can't swallow their cover.
    if (traits.benefitSum.lessPremium && policy.PremiumPayingTerm <= 5) sum = std::max(sum - policy.Premium, Money());
    if (traits.benefitSum.withRiders)
        for (const TRider& rider : policy.Riders)
            if (rider.RiderInternalNo == termRider || rider.RiderInternalNo == newTermRider) sum += rider.RiderSumAssured;
    return sum;
}

}
