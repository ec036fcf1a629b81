#include "plans/Status.h"
#include "core/PolicyStatus.h"
#include "plans/units/UnitLinkedPlan.h"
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

// The insurer soon discontinues some policies, whose funds it then holds or pays out. None: it doesn't.
QDate Discontinued(const Unit& plan, const StatusTerms& t)
{
    if (plan.frozenGrowth == 0) return {};
    BenefitArgs args;
    std::tie(args.Mode, args.Term, args.PremiumPayingTerm, args.DOC, args.FUP) = std::tie(t.Mode, t.Term, t.PremiumPayingTerm, t.DOC, t.FUP);
    if (t.Mode == "P") args.Mode = "Y";    // A single premium that is still owed is as patient as a yearly one.
    return GraceEnd(plan.discontinued, args);
}

// The last day on which the policy counts as in force. A short month doesn't cut the months that follow it.
QDate CoverEnd(const PlanTraits& plan, const StatusTerms& t, int yearsPaid)
{
    const Standing& rule = plan.standing;
    const bool isEarly = yearsPaid < rule.yearsPaid || (rule.waitsForRisk && RiskDate(t) > t.AsOnDate);
    if (const QDate end = isEarly ? QDate() : Discontinued(plan.unit, t); end.isValid()) return end;
    const int months = isEarly ? rule.earlyMonths : rule.coverMonths;
    return months ? OnFullDay(t.DOC, t.FUP.addMonths(months)) : GetGraceEnd(rule.graceAsMonthly ? "M" : t.Mode, t.FUP);
}
}

QString GetPolicyStatus(const PlanTraits& plan, const StatusTerms& t)
{
    const bool paid = t.Mode == "P" || !t.FUP.isValid() || t.DOC.addYears(t.PremiumPayingTerm) <= t.FUP;
    if (paid && !t.OwesSingle) return t.DOC.addYears(t.Term) > t.AsOnDate ? "F" : "M";

    const int yearsPaid = CompletedYears(t.DOC, OnFullDay(t.DOC, t.FUP));
    if (CoverEnd(plan, t, yearsPaid) >= t.AsOnDate) return "I";
    if (yearsPaid < (t.DOC < QDate(1973, 4, 1) ? 2 : plan.standing.yearsToPaidUp)) return "L";
    return yearsPaid >= 5 && t.AsOnDate < OnFullDay(t.DOC, t.FUP.addYears(1)) ? "E" : "R";
}

QString GetPolicyStatus(int planNo, const StatusTerms& terms)
{
    static const PlanTraits ofMost;
    const TDMPlan* plan = FindPlan(planNo);
    return GetPolicyStatus(plan ? plan->traits : ofMost, terms);
}

}
