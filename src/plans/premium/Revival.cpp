#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {
namespace {

// What instalments due since up to six years have grown to, as the insurer prints it: interest is added every half year.
// The tables grow whole instalment periods at compound interest, but the months since the latest instalment at simple interest, which is a
// little more. So the fee on monthly and quarterly arrears drops by a few rupees on each due date, as it does at the insurer's counter.
struct GrowthTable {
    Money rate;
    double halfYear, places;
    double late[13];    // by the months since the latest instalment
};
const GrowthTable growthTables[] = {
    {8, 1.04, 1e3, {1, 1.00667, 1.01334, 1.02001, 1.02668, 1.03335, 1.04002, 1.04696, 1.05389, 1.06083, 1.06777, 1.0747, 1.08164}},
    {9.5, 1.0475, 1e5, {1, 1.00792, 1.01583, 1.02375, 1.03167, 1.03958, 1.0475, 1.05579, 1.06409, 1.07238, 1.08067, 1.08896, 1.09726}}};

// Of `count` instalments of one rupee.
double Grown(const GrowthTable& table, int months, int count, int late)
{
    if (count * months > 72) return 0;
    double sum = 0;
    for (int i = 0; i < count; ++i) sum += std::pow(table.halfYear, i * months / 6.0);
    return std::round(sum * table.places) / table.places * table.late[std::clamp(late, 0, 12)];
}

// The interest on all instalments for one rupee of each, from the tariff.
Money RateOfDelay(const QString& mode, int months, Money rate)
{
    const auto rows = Rows<tariff::Revival>(mode, months);
    if (rows.empty()) return {};
    return rate == 6 ? rows.front().Percent6 : rate == 7.5 ? rows.front().Percent75 : Money();
}
}

int TDMPlan::CalcMonthsInArrears(const QString& mode, QDate dueDate, QDate onDate) const
{
    const qint64 days = dueDate.daysTo(onDate);
    if (traits.arrearsFrom15) return days > 15 ? GetMonthsBetween(true, dueDate, onDate) : 0;
    if (ModeOf(mode) & (M | S | E)) return GetMonthsBetween(days > 15, dueDate, onDate);
    const bool late = days > 30 && onDate != DateAddMonths(1, dueDate) && WholeMonthsApart(onDate, dueDate) > 0;
    return late ? GetMonthsBetween(true, dueDate, onDate) : 0;
}

Money TDMPlan::GetRevivalInterestRate(QDate doc) const { return Answer(traits.revival, {.doc = doc}); }

Money TDMPlan::CalcRevivalLateFee(const TPolicyDetail& policy, int count) const
{
    const QString& mode = policy.Mode;
    const int months = GetModeMonths(mode), due = GetDueInstalmentCount(mode, policy.FUP, policy.AsOnDate);
    const Money rate = GetRevivalInterestRate(policy.DOC), premium = policy.Premium;
    const auto delay = [&](int instalment) { return CalcMonthsInArrears(mode, DateAddMonths(instalment * months, policy.FUP), policy.AsOnDate); };

    Money fee;
    if (const int longest = delay(0); longest <= 6) {
        for (int i = 0; i < due; ++i) fee += Money::MulDiv(premium * delay(i), rate, 1'200);
    } else if (const auto table = std::ranges::find(growthTables, rate, &GrowthTable::rate); table != std::end(growthTables)) {
        const int latest = longest - (due - 1) * months;
        const Money grown = premium.ToDouble() * Grown(*table, months, due, latest);
        if (grown > 0) fee = grown - premium * due;
        // The table knows no grace. Where the rest has it, what the table charged for the latest instalment must go with the rest.
        if (grown > 0 && due > count && delay(count) <= 6 && delay(due - 1) == 0) fee -= premium.ToDouble() * (Grown(*table, months, 1, latest) - 1);
    } else {
        fee = premium * RateOfDelay(mode, longest, rate);
    }
    if (due > count) {    // the rest isn't paid now
        TPolicyDetail rest = policy;
        rest.FUP = DateAddMonths(count * months, policy.FUP);
        fee -= CalcRevivalLateFee(rest, GetDueInstalmentCount(mode, rest.FUP, policy.AsOnDate));
    }
    fee = RoundAmountHalfDown(fee);
    return fee > 0 ? std::max(fee, Money(5)) : Money();    // below 0 where the tables reach the rest, but not the first ones
}

Money TDMPlan::CalcLateFeeWithTax(const TPolicyDetail& policy, int count) const
{
    if (CalcRevivalLateFee(policy, count) == 0) return {};    // After six years there is none, though single instalments would have one.
    TPolicyDetail one = policy;
    Money fees;
    for (int i = 0; i < count; ++i, one.FUP = AddOneInstalment(policy.Mode, one.FUP)) fees += CalcRevivalLateFee(one, 1);
    return RoundAmount(fees * GetGSTRate(policy.AsOnDate));
}

}
