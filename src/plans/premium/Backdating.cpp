/*
 * Looks for an earlier start within the financial year at which the policy is priced for a younger
 * age, and charges the interest that backdating costs. CalcSuggestedBackdate picks the day, then
 * asks the entry rules, FindBackdatedTermAndPPT and KeepsCover whether the policy could still be
 * had; if not, it returns the DOC itself. CalcBackdatingInterest takes no part in that search and
 * goes by the DOC and AsOnDate of the policy it gets.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {
// Who comes of age between the two dates would lose his accident cover or a rider, and what he no longer pays for them is no saving.
bool KeepsCover(const TDMPlan& plan, const TPolicyDetail& policy, const TPolicyDetail& earlier)
{
    if (policy.AccidentAmount > 0 && plan.GetMaxAccidentSA(earlier) <= 0) return false;
    // An empty answer means that the rider is allowed. One refused already on the present date
    // doesn't count against the earlier one.
    return std::ranges::none_of(
        policy.Riders, [&](const TRider& rider) { return plan.ValidateRider(policy, rider).empty() && !plan.ValidateRider(earlier, rider).empty(); });
}
}

QDate TDMPlan::EarliestBackdate(QDate proposed) { return GetFinancialYear(proposed).StartDate; }

int TDMPlan::CalcBackdatingMonths(QDate fromDate, QDate toDate) const
{
    switch (traits.backdating) {
    case Backdating::Seasonal: return GetMonthsElapsedSeasonal(fromDate, toDate);
    case Backdating::Rounded: return GetMonthsElapsedRounded(fromDate, toDate);
    case Backdating::Zero: return 0;
    default: return GetMonthsElapsedLessOne(fromDate, toDate);
    }
}

// The age that a policy would be priced for if it began on a date.
int TDMPlan::AgeIfBegunOn(const TPolicyDetail& policy, QDate date) const
{
    const int age = GetAge(policy.HolderBirthDate, date);
    return Row().JointLife ? GetJointLifeAge(age, GetAge(policy.JointHolderBirthDate, date)) : age;
}

QDate TDMPlan::CalcSuggestedBackdate(const TPolicyDetail& policy) const
{
    const QDate doc = policy.DOC;
    if (!doc.isValid()) return doc;
    // The last day on which the lives are as young as on the earliest.
    const int age = AgeIfBegunOn(policy, doc), youngest = AgeIfBegunOn(policy, EarliestBackdate(doc));
    // Past this line the loop below must end, at the latest on the earliest date, whose age is the
    // youngest.
    if (youngest >= age) return doc;
    QDate date = doc.addDays(-1);
    while (AgeIfBegunOn(policy, date) > youngest) date = date.addDays(-1);
    // The 31st becomes the 28th, so the age is asked again below for the day that counts.
    if (date.day() > 28) date = {date.year(), date.month(), 28};
    if (date < Row().StartDate) return doc;    // Nobody could buy the plan then.

    const int younger = AgeIfBegunOn(policy, date);
    TPolicyDetail earlier = policy;
    earlier.DOC = date;
    const bool isSold = !FindEntryRefusal(earlier) && (policy.Term ? FindBackdatedTermAndPPT(policy, date) > 0 : !GetTermList(younger, date).empty());
    return younger < age && isSold && KeepsCover(*this, policy, earlier) ? date : doc;
}

int TDMPlan::FindBackdatedTermAndPPT(const TPolicyDetail& policy, QDate backDate) const
{
    if (backDate == policy.DOC) return policy.Term;
    // Keeps the age at the end: 20 years from 36 become 21 from 35.
    const int age = AgeIfBegunOn(policy, backDate), sameEnd = AgeIfBegunOn(policy, policy.DOC) + policy.Term - age;
    const auto has = [](const std::vector<int>& years, int wanted) { return std::ranges::find(years, wanted) != years.end(); };
    const std::vector<int> terms = GetTermList(age, backDate);
    if (has(terms, policy.Term)) return policy.Term;
    return has(terms, sameEnd) && has(GetPPTList(age, sameEnd, backDate), policy.PremiumPayingTerm) ? sameEnd : 0;
}

Money TDMPlan::CalcBackdatingInterest(const TPolicyDetail& policy) const
{
    const int instalments = policy.Mode == "P" ? 1 : GetDueInstalmentCount(policy.Mode, policy.DOC, policy.AsOnDate);
    int months = 0;
    for (int i = 0; i < instalments; ++i) {
        // Counted from the DOC, not from the due before, so a short month doesn't cut the day of
        // later ones: 31 January, 28 February, 31 March.
        const QDate due = policy.DOC.addMonths(i * GetModeMonths(policy.Mode));
        months += i ? GetMonthsBetween(true, due, policy.AsOnDate) : CalcBackdatingMonths(due, policy.AsOnDate);
    }
    // 12 months times 100 percent: 1,000 rupees over 6 months in all at 8 percent cost 40.
    const Money interest = RoundAmount(Money::MulDiv(policy.Premium * months, traits.backdatingInterest, 1'200));
    return interest < 5 ? Money() : interest;
}

}
