#include "core/PolicyStatus.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"
#include <algorithm>

namespace {
bool In(int plan, std::initializer_list<int> plans) { return std::find(plans.begin(), plans.end(), plan) != plans.end(); }

QDate OrdinaryGraceEnd(const StatusTerms& t)
{
    const QDate end = GetGracePeriodEnd(t.Mode, t.FUP);
    return GetModeMonths(t.Mode) > 1 ? std::max(end, DateAddDays(30, t.FUP)) : end;
}

// Children's plans carry the full risk only some years after a young child's entry.
QDate RiskDate(const StatusTerms& t)
{
    const int age = GetAgeOnDate(false, t.HolderBirthDate, t.DOC);
    const int wait = age < 1 || age > 11 ? 0 : age < 5 ? 7 - age : age < 11 ? 2 : 1;
    return DateAddYears(wait, t.DOC);
}

// The last day on which the policy counts as in force.
QDate CoverEnd(const StatusTerms& t, int yearsPaid)
{
    const int plan = t.PlanInternalNo;
    if (plan == 153) return DateAddDays(15, t.FUP);
    if (plan == 172) return yearsPaid >= 3 ? t.AsOnDate : DateAddMonths(6, t.FUP);
    if (std::ranges::count(plansOfLaterRisk, plan) && RiskDate(t) > t.AsOnDate) return OrdinaryGraceEnd(t);

    // Once so many years are paid, the cover goes on for so many months.
    int years = 3, months = 6;
    if (In(plan, {91, 128, 160, 192}))
        years = 2, months = 36;
    else if (In(plan, {184, 185}))
        years = 2, months = 24;
    else if (In(plan, {187, 188, 191, 193}))
        months = 24;
    else if (plan == 165)
        months = 12;
    return yearsPaid >= years ? DateAddMonths(months, t.FUP) : OrdinaryGraceEnd(t);
}

// The years paid from which a policy is paid up for a reduced sum instead of lapsing.
int YearsToPaidUp(const StatusTerms& t)
{
    if (t.DOC < QDate(1973, 4, 1)) return 2;
    switch (t.PlanInternalNo) {
    case 153: return INT_MAX;
    case 847: return 1;
    case 848: return 2;
    default: return 3;
    }
}
}

QString GetPolicyStatus(const StatusTerms& t)
{
    const bool paid = t.Mode == "P" || !t.FUP.isValid() || DateAddYears(t.PremiumPayingTerm, t.DOC) <= t.FUP;
    if (paid) return DateAddYears(t.Term, t.DOC) > t.AsOnDate ? "F" : "M";

    const int yearsPaid = CompletedYears(t.DOC, t.FUP);
    if (CoverEnd(t, yearsPaid) >= t.AsOnDate) return "I";
    if (yearsPaid < YearsToPaidUp(t)) return "L";
    return yearsPaid >= 5 && WholeMonthsApart(t.AsOnDate, t.FUP) < 12 ? "E" : "R";
}

QString GetPolicyStatusText(const QString& status) { return codes::Text(codes::statuses, status); }

QDate GetGracePeriodEnd(QAnyStringView mode, QDate dueDate)
{
    if (GetModeMonths(mode) > 1) return DateAddMonths(1, dueDate);
    return GetModeMonths(mode) == 1 && mode != u"P" ? DateAddDays(15, dueDate) : dueDate;
}
