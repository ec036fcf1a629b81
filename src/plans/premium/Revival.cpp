#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/premium/Arrears.h"
#include "platform/data/Dates.h"
#include "platform/data/SqlFunctions.h"
#include <cmath>
#include <numeric>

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

// A premium that has fallen due.
struct Overdue {
    QString mode;    // in which it was due
    QDate date;
    Money premium;
    int delay = 0;       // in months, by the plan's grace
    int toLatest = 0;    // months from it to the latest one
    double grown = 0;    // what one rupee of it and of each later one have become by then
};
using Overdues = std::vector<Overdue>;

// A premium was due in the mode that leads from it to the next one.
QString ModeOfDue(const TPolicyDetail& policy, const std::vector<Flow>& dues, size_t i)
{
    if (!i || dues.size() < 2) return policy.Mode;
    const size_t from = std::min(i, dues.size() - 2);
    const int months = MonthsBetween(dues[from].Date, dues[from + 1].Date);
    if (months == GetModeMonths(policy.Mode)) return policy.Mode;
    return months < 3 ? "M" : months < 6 ? "Q" : months < 12 ? "H" : "Y";
}

// Those that are due by the day of payment. After the last premium of all they go on with nothing to pay, since the tables count back from the
// latest due.
// A short month cuts the day of later premiums, but their months in arrears are counted by the day of the first one. Else those that stay unpaid
// would count a month more than it does for a few days, and a part of the arrears would cost less on these.
Overdues OverdueOn(const TDMPlan& plan, const TPolicyDetail& policy, const std::vector<Flow>& dues)
{
    Overdues overdue;
    const auto add = [&](const QString& mode, QDate date, Money premium) {
        const bool isLate = plan.CalcMonthsInArrears(mode, date, policy.AsOnDate) > 0;
        const int delay = isLate ? GetMonthsBetween(true, dues[0].Date, policy.AsOnDate) - MonthsBetween(dues[0].Date, date) : 0;
        overdue.push_back({mode, date, premium, delay});
    };
    for (size_t i = 0; i < dues.size() && dues[i].Date <= policy.AsOnDate; ++i) add(ModeOfDue(policy, dues, i), dues[i].Date, dues[i].Amount);
    if (overdue.empty()) return overdue;
    const QString mode = overdue.back().mode;
    if (overdue.size() == dues.size())
        for (QDate next = AddOneInstalment(mode, dues.back().Date); next <= policy.AsOnDate; next = AddOneInstalment(mode, next)) add(mode, next, {});
    for (Overdue& one : overdue) one.toLatest = MonthsBetween(one.date, overdue.back().date);
    return overdue;
}

// The interest on one rupee of each instalment from `i` on, by a table that doesn't reach beyond six years.
double InterestByGrowth(const GrowthTable& table, const Overdues& dues, size_t first, size_t i)
{
    if (dues.back().date >= dues[first].date.addYears(6)) return 0;    // February may have cut the day of the latest one.
    const double grown = std::round(dues[i].grown * table.places) / table.places;
    return grown * table.late[std::clamp(dues[first].delay - dues[first].toLatest, 0, 12)] - double(dues.size() - i);
}

// The same from the tariff.
double InterestByTariff(const Overdue& due, Money rate)
{
    const auto rows = Rows<tariff::Revival>(due.mode, due.delay);
    if (rows.empty()) return 0;
    return (rate == 6 ? rows.front().Percent6 : rate == 7.5 ? rows.front().Percent75 : Money()).ToDouble();
}

// On the premiums from `first` on, once those before it are paid: simple interest for up to six months, else by the tables. These know one
// premium alone, so where it changes, the difference is charged from there on.
Money InterestFrom(const Overdues& dues, size_t first, const GrowthTable* table, Money rate)
{
    Money interest, before;
    for (size_t i = first; i < dues.size(); ++i) {
        const Overdue& due = dues[i];
        if (dues[first].delay <= 6)
            interest += Money::MulDiv(due.premium * due.delay, rate, 1'200);
        else if (due.premium != before)
            interest += (due.premium - before).ToDouble() * (table ? InterestByGrowth(*table, dues, first, i) : InterestByTariff(due, rate));
        before = due.premium;
    }
    return interest;
}

// In whole rupees, of which a half goes down, and never less than five.
Money AsCharged(Money interest)
{
    const Money fee = RoundAmountHalfDown(interest);
    return fee > 0 ? std::max(fee, Money(5)) : Money();    // below 0 where the tables reach the rest, but not the first ones
}
}

int TDMPlan::CalcMonthsInArrears(const QString& mode, QDate dueDate, QDate onDate) const
{
    const qint64 days = dueDate.daysTo(onDate);
    if (traits.arrearsFrom15) return days > 15 ? GetMonthsBetween(true, dueDate, onDate) : 0;
    if (ModeOf(mode) & (M | S | E)) return GetMonthsBetween(days > 15, dueDate, onDate);
    const bool late = days > 30 && onDate != dueDate.addMonths(1) && WholeMonths(dueDate, onDate) > 0;
    return late ? GetMonthsBetween(true, dueDate, onDate) : 0;
}

Money TDMPlan::GetRevivalInterestRate(QDate doc) const { return Answer(traits.revival, {.doc = doc}); }

std::vector<Money> CalcLateFees(const TDMPlan& plan, const TPolicyDetail& policy, const std::vector<Flow>& dues)
{
    std::vector<Money> fees(dues.size());
    const Money rate = plan.GetRevivalInterestRate(policy.DOC);
    if (rate == 0 || policy.Mode == "P" || !GetModeMonths(policy.Mode)) return fees;
    Overdues overdue = OverdueOn(plan, policy, dues);
    const auto found = std::ranges::find(growthTables, rate, &GrowthTable::rate);
    const GrowthTable* table = found == std::end(growthTables) ? nullptr : found;
    if (table)
        for (size_t i = overdue.size(); i-- > 0;)
            overdue[i].grown = std::pow(table->halfYear, overdue[i].toLatest / 6.0) + (i + 1 < overdue.size() ? overdue[i + 1].grown : 0);

    const Money all = InterestFrom(overdue, 0, table, rate);
    Money before;
    for (size_t paid = 1; paid <= std::min(dues.size(), overdue.size()); ++paid) {
        Money interest = all;
        if (paid < overdue.size()) {    // The rest isn't paid now.
            interest -= AsCharged(InterestFrom(overdue, paid, table, rate));
            // The growth tables know no grace. Where the rest has it, what they charged for the latest instalment must go with the rest.
            const Overdue& latest = overdue.back();
            if (table && all > 0 && overdue[0].delay > 6 && overdue[paid].delay <= 6 && latest.delay == 0)
                interest -= latest.premium.ToDouble() * (table->late[std::clamp(overdue[0].delay - overdue[0].toLatest, 0, 12)] - 1);
        }
        const Money fee = AsCharged(interest);
        fees[paid - 1] = fee - std::exchange(before, fee);
    }
    return fees;
}

Money TDMPlan::CalcRevivalLateFee(const TPolicyDetail& policy, int count) const
{
    const int due = GetDueInstalmentCount(policy.Mode, policy.FUP, policy.AsOnDate);
    const std::vector<Money> fees = CalcLateFees(*this, policy, EqualDues(policy, std::max(count, due)));
    return std::accumulate(fees.begin(), fees.begin() + count, Money());
}

}
