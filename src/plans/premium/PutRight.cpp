#include "plans/PutRight.h"
#include "plans/Plan.h"
#include "plans/RiderTerms.h"
#include "plans/Rounds.h"

namespace plans {
namespace {

// Where a plan has only one term for each age, nobody has chosen it. So are the years of premiums that go with it.
void FollowAge(const TDMPlan& plan, TPolicyDetail& policy, const TPolicyDetail& entered)
{
    if (policy.PlanInternalNo != entered.PlanInternalNo || !IsKnown(plan, plan.traits.terms) || !IsKnown(plan, plan.traits.ppts)) return;
    const int before = plan.GetAge(entered.HolderBirthDate, entered.DOC), now = plan.GetAge(policy.HolderBirthDate, policy.DOC);
    if (now == before) return;
    const auto follow = [&](int TPolicyDetail::*years, const std::vector<int>& offeredBefore, const std::vector<int>& offered) {
        const auto place = std::ranges::find(offeredBefore, entered.*years);
        const bool stays = offered.size() != offeredBefore.size() || std::ranges::count(offered, policy.*years);
        if (policy.*years == entered.*years && place != offeredBefore.end() && !stays) policy.*years = offered[size_t(place - offeredBefore.begin())];
    };
    if (const auto terms = plan.GetEntryTermList(before, entered.NomineeAge, entered.DOC); terms.size() == 1)
        follow(&TPolicyDetail::Term, terms, plan.GetEntryTermList(now, policy.NomineeAge, policy.DOC));
    follow(&TPolicyDetail::PremiumPayingTerm, plan.GetPPTList(before, entered.Term, entered.DOC), plan.GetPPTList(now, policy.Term, policy.DOC));
}

// Goes by the life assured of its policy. So does a waiver of premiums, which names the proposer once he has died.
bool IsOfHolder(const TPolicyDetail& policy, const TRider& rider)
{
    return rider.HolderInternalNo == policy.HolderInternalNo || rider.RiderInternalNo == premiumWaiver;
}

TRider UsualIn(const TDMPlan& plan, const TPolicyDetail& policy, TRider rider)
{
    rider.RiderTerm = rider.RiderPremiumPayingTerm = 0;
    if (IsOfHolder(policy, rider)) rider.HolderBirthDate = policy.HolderBirthDate;
    return WithUsualYears(plan, policy, rider);
}

// Riders that were as long as the plan had them are as long as it has them now.
void FollowYears(const TDMPlan& plan, TPolicyDetail& policy, const TDMPlan& formerPlan, const TPolicyDetail& entered)
{
    for (TRider& rider : policy.Riders) {
        const auto before = std::ranges::find_if(entered.Riders, [&](const TRider& other) {
            return other.RiderInternalNo == rider.RiderInternalNo &&
                   (other.HolderInternalNo == rider.HolderInternalNo || (IsOfHolder(policy, rider) && IsOfHolder(entered, other)));
        });
        if (before == entered.Riders.end()) continue;
        const TRider then = UsualIn(formerPlan, entered, *before), now = UsualIn(plan, policy, rider);
        for (const auto years : {&TRider::RiderTerm, &TRider::RiderPremiumPayingTerm})
            if (rider.*years == (*before).*years && rider.*years == then.*years && now.*years > 0) rider.*years = now.*years;
    }
}

// Which of two accident covers the premium pays for, which may differ from the tariff by a few rupees. None: it was agreed otherwise, or there is no
// rate. In a unit-linked plan the client chooses it.
std::optional<Money> CoverPaidFor(const TDMPlan& plan, TPolicyDetail policy, std::array<Money, 2> covers)
{
    if (policy.Premium <= 0 || plan.traits.unitLinked) return {};
    std::array<Money, 2> premiums;
    for (size_t i = 0; i < 2; ++i) {
        policy.AccidentAmount = covers[i];
        premiums[i] = plan.CalcPremiumWithWorking(policy);
    }
    const auto distance = [](Money one, Money other) { return std::max(one - other, other - one); };
    for (size_t i = 0; i < 2; ++i)
        if (distance(policy.Premium, premiums[i]) * 2 < distance(premiums[0], premiums[1])) return covers[i];
    return {};
}

// A smaller cover than the usual one was chosen, and stays as far as the plan sells it. A larger one is that of the paper. None grows beyond what
// other policies of the life leave.
void FollowCover(const TDMPlan& plan, TPolicyDetail& policy, const TPolicyDetail& entered, Change change)
{
    const Money before = entered.AccidentAmount, usualBefore = UsualAccidentCover(entered), usual = UsualAccidentCover(policy);
    if (policy.AccidentAmount != before || before > usualBefore) return;
    Money now = before == usualBefore ? usual : std::min(before, usual);
    if (now > before) now = std::max(before, std::min(now, plan.GetMaxAccidentSA(policy)));
    const Money onPaper = now > 0 ? now : before;    // If it has any. Nobody has the usual cover of a wrong sum.
    if (now != before) policy.AccidentAmount = CoverPaidFor(plan, policy, {Money(), onPaper}).value_or(change == Change::Seen ? now : before);
}

void FollowLaterPremium(const TDMPlan& plan, TPolicyDetail& policy, const TPolicyDetail& entered)
{
    if (policy.PlanInternalNo != entered.PlanInternalNo || policy.Premium2 <= 0 || policy.Premium2 != entered.Premium2) return;
    const std::vector<int> years = plan.traits.switches.FUsesRatePeriods ? plan.GetApplicableYearList() : std::vector<int>();
    if (years.size() < 2 || plan.CalcPremiumWithWorking(entered, years[1]) != entered.Premium2) return;    // It is from elsewhere.
    if (const Money later = plan.CalcPremiumWithWorking(policy, years[1]); later > 0) policy.Premium2 = later;
}
}

bool CoversAccident(const TPolicyDetail& policy)
{
    const TDMPlan* plan = FindPlan(policy.PlanInternalNo);
    return plan && plan->Row().AccidentDeathBenefit >= 1 && !std::ranges::count(policy.Riders, accidentRider, &TRider::RiderInternalNo);
}

Money AccidentCoverOfSum(const TPolicyDetail& policy, Money most)
{
    const TDMPlan& plan = *FindPlan(policy.PlanInternalNo);
    const bool coversAll = most >= policy.SumAssured && !plan.traits.sumStep;    // Older policies may have sums between the steps of today.
    return coversAll ? policy.SumAssured : CutTo(std::min(policy.SumAssured, most), plan.GetSAStep());
}

Money UsualAccidentCover(const TPolicyDetail& policy)
{
    if (!CoversAccident(policy)) return {};
    TPolicyDetail alone = policy;
    alone.Held.emplace();
    return AccidentCoverOfSum(policy, FindPlan(policy.PlanInternalNo)->GetMaxAccidentSA(alone));
}

void PutRight(TPolicyDetail& policy, const TPolicyDetail& entered, Change change)
{
    const TDMPlan *plan = FindPlan(policy.PlanInternalNo), *formerPlan = FindPlan(entered.PlanInternalNo);
    if (!plan || !formerPlan) return;    // A newer tariff may list a plan that this program doesn't know.
    FollowAge(*plan, policy, entered);
    FollowYears(*plan, policy, *formerPlan, entered);
    FollowCover(*plan, policy, entered, change);
    FollowLaterPremium(*plan, policy, entered);
}

}
