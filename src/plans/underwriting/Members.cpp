/*
 * Values the health benefits of a policy's members as percentages of their sums assured. A
 * hospital or operation claim has to pass IsCovered, else it comes to zero. The daily benefit,
 * raised for the years gone, then feeds hospital claims, and operations where the plan lets them
 * rise. Years are whole ones from DOC to AsOnDate, so ages and amounts change on anniversaries,
 * not in between.
 */
#include "plans/Plan.h"
#include "platform/data/Dates.h"

namespace plans {

Money TDMPlan::GetIDBFromSA(Money sum) const { return Percent(sum, traits.dailyBenefit); }

Money TDMPlan::GetSAFromIDB(Money dailyBenefit) const { return Money::MulDiv(dailyBenefit, 100, traits.dailyBenefit); }

Money TDMPlan::GetSAOfMembers(const TPolicyDetail& policy) const
{
    Money sum;
    for (const THolderDetail& member : policy.Members) {
        if (traits.policySum == MemberTraits::AllMembers) sum += member.SumAssured;
        if (member.Relationship != "P") continue;
        // The first principal ends the search, while LastPrincipal overwrites the sum until the
        // list ends: principals of 300,000 and 500,000 give 300,000 or 500,000.
        if (traits.policySum == MemberTraits::FirstPrincipal) return member.SumAssured;
        if (traits.policySum == MemberTraits::LastPrincipal) sum = member.SumAssured;
    }
    return sum;
}

// By the member's age on the last anniversary. A child may have been born since the policy began.
bool TDMPlan::IsCovered(const TPolicyDetail& policy, const THolderDetail& member, bool forSurgery) const
{
    const QDate anniversary = policy.DOC.addYears(WholeYears(policy.DOC, policy.AsOnDate));
    if (anniversary < member.BirthDate) return false;
    int age = GetAge(member.BirthDate, anniversary);
    if (member.Relationship != "C") return traits.adults.contains(member.Relationship) && age < traits.coverEndAge;
    if (forSurgery && age == 18) age = GetAgeOnDate(false, member.BirthDate, anniversary);
    return age < 25 && (!forSurgery || age >= traits.childSurgeryFrom);
}

// 5 % more for each year gone, up to ten of them.
Money TDMPlan::DailyBenefit(const TPolicyDetail& policy, const THolderDetail& member) const
{
    const int gone = WholeYears(policy.DOC, policy.AsOnDate);
    // After 7 years 35 % are added, and 5 * (7 / 3) = 10 % more where it rises every third year:
    // 145 %. That second part has no cap.
    return Percent(GetIDBFromSA(member.SumAssured), 100 + std::min(5 * gone, 50) + (traits.risesEveryThirdYear ? 5 * (gone / 3) : 0));
}

Money TDMPlan::CalcHospitalBenefit(const TPolicyDetail& policy, const THolderDetail& member, const HospitalBenefit& benefit) const
{
    if (!IsCovered(policy, member, false)) return {};
    const HospitalDays& days = traits.hospital[benefit.type];
    const bool firstYear = WholeYears(policy.DOC, policy.AsOnDate) <= 0;
    return DailyBenefit(policy, member) * (days.times * (!benefit.mostOfAYear ? 1 : firstYear ? days.firstYear : days.later));
}

Money TDMPlan::CalcOperationBenefit(const TPolicyDetail& policy, const THolderDetail& member, int group) const
{
    if (group < 0 || group >= int(traits.surgery.size()) || !IsCovered(policy, member, true)) return {};
    // A risen daily benefit is turned back into a sum: at 1 % a day, 100,000 gives 1,100 after two
    // years, hence 110,000.
    return Percent(traits.surgeryRises ? GetSAFromIDB(DailyBenefit(policy, member)) : member.SumAssured, traits.surgery[group]);
}

}
