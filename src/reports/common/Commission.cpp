#include "reports/common/Commission.h"
#include "plans/premium/Commission.h"
#include "platform/data/SqlFunctions.h"

namespace reports {

std::optional<Earning> EarningOn(const ledger::Terms& terms, int policyYear, Money premium)
{
    const auto* rate = plans::FindCommissionRate(terms.plan, terms.mode, terms.payingYears, policyYear);
    if (!rate) return {};
    const Money commission = Percent(premium, rate->Percentage);
    return Earning{commission, commission * rate->BonusRate};
}

QDate BillDate(Row bill)
{
    const QDate first = plans::GetBillMonth(bill.Text("Month"), bill.Int("Year"));
    return first.addDays(std::clamp(bill.Int("BillNo"), 1, std::max(1, first.daysInMonth())) - 1);
}

Band BandOf(QDate commencement, QDate due)
{
    const int months = MonthsBetween(commencement, due);
    return months < 12 ? FirstYear : months < 36 ? SecondOrThirdYear : SubsequentYear;
}

}
