#include "plans/Status.h"
#include "core/PolicyStatus.h"
#include "plans/Policy.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

// Children's plans carry the full risk only some years after a young child's entry.
QDate RiskDate(const StatusTerms& t)
{
    const int age = GetAgeOnDate(false, t.HolderBirthDate, t.DOC);
    const int wait = age < 1 || age > 11 ? 0 : age < 5 ? 7 - age : age < 11 ? 2 : 1;
    return t.DOC.addYears(wait);
}

// The last day on which the policy counts as in force. A short month doesn't cut the months that follow it.
QDate CoverEnd(const Standing& plan, const StatusTerms& t, int yearsPaid)
{
    const bool isEarly = yearsPaid < plan.yearsPaid || (plan.waitsForRisk && RiskDate(t) > t.AsOnDate);
    const int months = isEarly ? plan.earlyMonths : plan.coverMonths;
    return months ? OnFullDay(t.DOC, t.FUP.addMonths(months)) : GetGraceEnd(plan.graceAsMonthly ? "M" : t.Mode, t.FUP);
}
}

QString GetPolicyStatus(const Standing& plan, const StatusTerms& t)
{
    const bool paid = t.Mode == "P" || !t.FUP.isValid() || t.DOC.addYears(t.PremiumPayingTerm) <= t.FUP;
    if (paid && !t.OwesSingle) return t.DOC.addYears(t.Term) > t.AsOnDate ? "F" : "M";

    const int yearsPaid = CompletedYears(t.DOC, OnFullDay(t.DOC, t.FUP));
    if (CoverEnd(plan, t, yearsPaid) >= t.AsOnDate) return "I";
    if (yearsPaid < (t.DOC < QDate(1973, 4, 1) ? 2 : plan.yearsToPaidUp)) return "L";
    return yearsPaid >= 5 && t.AsOnDate < OnFullDay(t.DOC, t.FUP.addYears(1)) ? "E" : "R";
}

}
