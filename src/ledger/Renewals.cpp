#include "ledger/Renewals.h"
#include "core/Modes.h"
#include "ledger/Ledger.h"

namespace ledger {
namespace {
constexpr int paidEarly = 45;    // as many days as the home page looks ahead
}

bool Renewals::AreOf(Row otherPolicy) { return IsGeneralInsurance(otherPolicy) && otherPolicy.Text("Mode") == "Y"; }

// A year after the commencement, or near that day where the agent wants to be reminded on another one.
QDate Renewals::First(QDate reminder) const { return GetNearestDueDate("Y", reminder, begun.addYears(1)); }

QDate Renewals::Asked(QDate asked, QDate paidOn) const
{
    if (!asked.isValid() || !paidOn.isValid() || IsOwnPremium(asked)) return asked;
    if (!IsOfCommencement(paidOn)) return std::max(asked, First(asked));
    while (asked > std::min(HalfYear(), paidOn.addMonths(6))) asked = asked.addYears(-1);
    return asked;
}

QDate Renewals::Paid(QDate asked, QDate paidOn) const
{
    QDate due = Asked(asked, paidOn);
    if (due.isValid() && paidOn.isValid() && !IsOwnPremium(due))
        while (due.addYears(1) <= paidOn.addDays(paidEarly)) due = due.addYears(1);
    return due;
}

QDate Renewals::After(QDate asked, QDate paidOn) const { return std::max(Paid(asked, paidOn).addYears(1), First(asked)); }

QDate Renewals::Follow(const std::vector<Row>& paid, const std::vector<QDate>& paidOn) const
{
    QDate next = paid.front().Date("DueDate");
    for (size_t i = 0; i < paid.size(); ++i) {
        const QDate asked = IsOfCommencement(paidOn[i]) ? paid[i].Date("DueDate") : next;
        paid[i]["DueDate"] = Asked(asked, paidOn[i]);
        next = After(asked, paidOn[i]);
    }
    return next;
}

QString MonthsUntilAskedAgain(const QString& policy, const QString& due, const QString& day)
{
    return QString("case when %1.CompanyShortName = 'GIC' and %1.Mode = 'Y' and %2 = %1.LastUnPaidPremium "
                   "then MonthsBetween(%2, %3) / 12 * 12 else 0 end")
        .arg(policy, due, day);
}

// The new policy may have been renewed since by moving its Comm. Date on.
QString IsRenewedByAnother(const QString& policy, const QString& due)
{
    return QString("exists (select 1 from OtherPolicy n join InsuranceTransaction b on b.TransactionInternalNo = n.OtherPolicyInternalNo "
                   "where n.HolderInternalNo = %1.HolderInternalNo and n.CompanyShortName = %1.CompanyShortName and n.PlanName = %1.PlanName "
                   "and n.OtherPolicyInternalNo <> %1.OtherPolicyInternalNo and b.Date >= AddDays(%2, -%3) "
                   "and abs(DaysBetween(AddMonths(%2, (MonthsBetween(%2, b.Date) + 6) / 12 * 12), b.Date)) <= %3)")
        .arg(policy, due)
        .arg(paidEarly);
}

}
