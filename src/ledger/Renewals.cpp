#include "ledger/Renewals.h"
#include "core/Modes.h"
#include "ledger/Records.h"

namespace ledger {
namespace {
constexpr int paidEarly = 45, begunLate = 45;    // as many days as the home page looks ahead
constexpr int begunEarly = 7;
}

Renewals::Renewals(QDate commencement, int payingYears)
    : begun(commencement), halfYear(begun.addMonths(6)), ownEnd(begun.addYears(std::max(1, payingYears)).addMonths(-6))
{
}

bool Renewals::AreOf(Row otherPolicy)
{
    if (otherPolicy.Text("Mode") != "Y") return false;
    const QString ofType = "select count(*) from Company where CompanyShortName = :company and CompanyType = 'G'";
    return IsGeneralInsurance(otherPolicy) ||
           (otherPolicy.Int("Term") == 1 && otherPolicy.In().Base().Int(ofType, {{"company", otherPolicy.Value("CompanyShortName")}}));
}

// The same for a query.
static QString AreRenewed(const QString& policy)
{
    return QString("%1.Mode = 'Y' and (%1.CompanyShortName = 'GIC' or (%1.Term = 1 and %1.CompanyShortName in "
                   "(select CompanyShortName from Company where CompanyType = 'G')))")
        .arg(policy);
}

// A year after the commencement, or near that day where the agent wants to be reminded on another one.
QDate Renewals::First(QDate reminder) const { return GetNearestDueDate("Y", reminder, begun.addYears(1)); }

QDate Renewals::Asked(QDate due, QDate paidOn) const
{
    // The first premium of a book that is typed late is paid by a deposit of today.
    const bool isPaidLate = IsOfCommencement(due) && paidOn < begun.addYears(1).addDays(-paidEarly);
    if (!IsOfCommencement(paidOn) && !isPaidLate) return std::max(due, First(due));
    while (due > std::min(halfYear, paidOn.addMonths(6))) due = due.addYears(-1);
    return due;
}

QDate Renewals::Paid(QDate asked, QDate paidOn) const
{
    if (IsOwnPremium(asked)) return asked;
    while (asked.addYears(1) <= paidOn.addDays(paidEarly)) asked = asked.addYears(1);
    return asked;
}

Renewals::Reckoned Renewals::Reckon(const std::vector<QDate>& dues, const std::vector<QDate>& paidOn) const
{
    Reckoned found{dues, dues, dues.empty() ? QDate() : dues.front()};
    for (size_t i = 0; i < dues.size() && begun.isValid() && dues[i].isValid() && paidOn[i].isValid(); ++i) {
        if (i && paidOn[i] == paidOn[i - 1]) {    // one deposit of several years
            found.asked[i] = found.paid[i] = found.paid[i - 1].addYears(1);
        } else {
            found.asked[i] = Asked(IsOfCommencement(paidOn[i]) ? dues[i] : found.next, paidOn[i]);
            found.paid[i] = Paid(found.asked[i], paidOn[i]);
        }
        found.next = std::max(found.paid[i].addYears(1), First(found.asked[i]));
    }
    return found;
}

// Earlier versions let agents renew only policies of GIC by a deposit. Others were entered anew each year.
void PostRenewals(Database& db)
{
    const Keys lacking = db.Column<Keys>("select OtherPolicyInternalNo from OtherPolicy as p where LastUnPaidPremium is not null and " +
                                         AreRenewed("p") + " and (CompanyShortName = 'GIC' or not " + IsRenewedByAnother("p", "p.LastUnPaidPremium") +
                                         ") and OtherPolicyInternalNo not in (select OtherPolicyInternalNo from OtherPolicyPremium "
                                         "where OtherPremiumDepositInternalNo is null)");
    if (!lacking.empty()) PostOtherPremiums(db, lacking);
}

QString MonthsUntilAskedAgain(const QString& policy, const QString& due, const QString& day)
{
    return QString("case when %2 = %1.LastUnPaidPremium and %4 then MonthsBetween(%2, %3) / 12 * 12 else 0 end")
        .arg(policy, due, day, AreRenewed(policy));
}

// It begins about the day on which a year of the former policy is over. One that begins earlier insures something else, such as a second vehicle.
// Since then it may have been renewed itself, by moving its Comm. Date on.
QString IsRenewedByAnother(const QString& policy, const QString& due)
{
    // From the beginning of the former policy to the end of that year.
    const QString months = QString("MonthsBetween(f.Date, AddDays(b.Date, %1)) / 12 * 12").arg(begunEarly);
    return QString("(coalesce(%6, false) and exists (select 1 from OtherPolicy n "
                   "join InsuranceTransaction b on b.TransactionInternalNo = n.OtherPolicyInternalNo "
                   "join InsuranceTransaction f on f.TransactionInternalNo = %1.OtherPolicyInternalNo "
                   "where n.HolderInternalNo = %1.HolderInternalNo and n.CompanyShortName = %1.CompanyShortName and n.PlanName = %1.PlanName "
                   "and n.OtherPolicyInternalNo <> %1.OtherPolicyInternalNo and %3 > MonthsBetween(f.Date, %2) - 6 "
                   "and DaysBetween(AddMonths(f.Date, %3), b.Date) between %4 and %5))")
        .arg(policy, due, months, QString::number(-begunEarly), QString::number(begunLate), AreRenewed(policy));
}

}
