/*
 * Gives a commission bill its date and a premium its band; the band depends only on the months
 * from commencement to due date.
 */
#include "reports/common/Commission.h"
#include "plans/premium/Commission.h"
#include "platform/data/SqlFunctions.h"

namespace reports {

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
