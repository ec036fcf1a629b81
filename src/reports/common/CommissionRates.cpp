/*
 * Values premiums by the rates in CommissionRate, and gives bills their dates and premiums their
 * bands. On searches the list that RatesOf reads at the first request for a plan and then keeps,
 * so later changes in the table don't reach the same object.
 */
#include "reports/common/CommissionRates.h"
#include "core/Codes.h"
#include "reports/common/Query.h"

namespace reports {

std::optional<Earning> CommissionRates::On(Row policy, const QString& mode, int policyYear, Money premium)
{
    const int term = policy.Int("PremiumPayiTerm");
    // The first match counts: of overlapping rates, the one with the lowest
    // CommissionRateInternalNo.
    for (const Rate& rate : RatesOf(policy.Int("PlanInternalNo"))) {
        if (term < rate.fromTerm || term > rate.toTerm || policyYear < rate.fromYear || policyYear > rate.toYear || rate.mode != mode) continue;
        const Money commission = Percent(premium, rate.percent);
        return Earning{commission, commission * rate.bonusFactor};
    }
    return {};
}

const std::vector<CommissionRates::Rate>& CommissionRates::RatesOf(int plan)
{
    const auto [found, isNew] = rates.try_emplace(plan);
    if (!isNew) return found->second;
    Query query;
    for (const Row& row : query.Rows("select * from CommissionRate where PlanInternalNo = :plan order by CommissionRateInternalNo", {{"plan", plan}}))
        found->second.push_back({row.Text("Mode"), row.Int("FromTerm"), row.Int("ToTerm"), row.Int("FromPolicyYear"), row.Int("ToPolicyYear"),
                                 row.Amount("Percentage"), row.Amount("BonusRate")});
    return found->second;
}

int MonthsBetween(QDate from, QDate to) { return (to.year() - from.year()) * 12 + to.month() - from.month(); }

QDate BillDate(Row bill)
{
    const auto month = std::ranges::find(codes::billMonths, QVariant(bill.Text("Month").toUpper()), &Codes::value_type::second);
    const QDate first(bill.Int("Year"), int(month - codes::billMonths.begin()) + 1, 1);
    // An invalid date has no days in its month; the max keeps clamp's upper bound from falling
    // below 1.
    return first.addDays(std::clamp(bill.Int("BillNo"), 1, std::max(1, first.daysInMonth())) - 1);
}

Band BandOf(QDate commencement, QDate due)
{
    const int months = MonthsBetween(commencement, due);
    // 31 January 2020 to 1 January 2021 makes 12 months, so that premium is SecondOrThirdYear.
    return months < 12 ? FirstYear : months < 36 ? SecondOrThirdYear : SubsequentYear;
}

}
