/*
 * Puts the rules on a policy's end, its premiums and their grace into SQL conditions for larger
 * queries, which must supply the names p, t and :today where a fragment uses them, and into small
 * functions on dates and codes.
 */
#include "core/PolicyStatus.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"

QString GetPolicyStatusText(const QString& status) { return codes::Text(codes::statuses, status); }

QString ClosesPolicy(const QString& claim)
{
    // Where DiedInternalNo is null the comparison yields null, no couple is found, and the claim
    // closes the policy.
    return QString("(%1.MaturityType in ('SU', 'MA', 'DT', 'ND', 'AD') and not exists (select 1 from PolicyProposal as couple "
                   "where couple.PolicyPropInternalNo = %1.PolicyPropInternalNo and couple.PlanInternalNo = %2 "
                   "and couple.HolderInternalNo <> %1.DiedInternalNo))")
        .arg(claim, QString::number(planOfOwnSums));
}

QString FirstUnpaid()
{
    return "(select min(DueDate) as Unpaid from PremiumDue where PolicyPropInternalNo = p.PolicyPropInternalNo and PremiumAmount > AdjustAmount)";
}

QString PayableFrom(const QString& firstUnpaid)
{
    return "case when p.EndedOn is null and p.PolicyStatus not in ('C', 'S') then " + firstUnpaid + " end";
}

QString IsRunning() { return " p.PolicyStatus not in ('M', 'C', 'S') and (p.Term < 1 or AddMonths(t.Date, 12 * p.Term) > :today) "; }

QString FallsDueInLife(const QString& day) { return " coalesce(p.PaysUntil >= " + day + ", true) "; }

bool HasStoppedPaying(const QString& status) { return status == "L" || status == "R" || status == "E"; }

QDate GetGracePeriodEnd(QAnyStringView mode, QDate dueDate)
{
    if (GetModeMonths(mode) > 1) return dueDate.addMonths(1);
    return GetModeMonths(mode) == 1 && mode != u"P" ? dueDate.addDays(15) : dueDate;
}

QDate GetGraceEnd(QAnyStringView mode, QDate dueDate)
{
    const int months = mode == u"P" ? 12 : GetModeMonths(mode);    // A single premium is as patient as a yearly one.
    if (!months) return dueDate;
    // For a premium due on 31 January 2023 a month gives 28 February and 30 days give 2 March, so
    // the later one counts.
    return months == 1 ? dueDate.addDays(15) : std::max(dueDate.addMonths(1), dueDate.addDays(30));
}
