/*
 * Lists the premiums of policies from the present financial year on and sets them, year by year,
 * against what the policies return. DueDays works out the days for one policy, AddDues prices them
 * and fills its calendar row, and BuildPremiumDue gathers and sorts them. BuildCashFlow groups
 * dues and returns by financial year and carries each closing balance into the next row, so it
 * must go through the years in rising order.
 */
#include "presentations/family/CashFlow.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <cmath>
#include <map>
#include <numeric>

namespace family {
namespace {

// The days on which the premiums of a policy fall due, from its commencement to the last one.
std::vector<QDate> DueDays(const StoredPolicy& policy)
{
    const plans::BenefitArgs& args = policy.args;
    const int shifted = policy.terms.HaveChanged() ? 0 : GetMonthsToFirstDue(args.Mode, args.DOC, args.FUP);
    const QDate end = args.DOC.addYears(100), unpaid = policy.unpaid.isValid() ? policy.unpaid : end;
    std::vector<QDate> days;
    // The days are counted in two parts, up to the first unpaid day and from that day on. Without
    // a valid unpaid day the second part runs from end to end and is empty.
    for (const auto& [from, before] : {std::pair(args.DOC.addMonths(shifted), unpaid), std::pair(unpaid, end)})
        for (const plans::Flow& due : policy.terms.Instalments(from, before))    // each in the mode of its time
            if (const ledger::Terms& terms = policy.terms.On(due.Date);
                terms.mode == "P" ? policy.terms.AsksAtOnce(args.DOC, due.Date, days.empty() ? args.DOC : days.back())
                                  : !IsAfterLastPremium(terms.payingYears, terms.mode, args.DOC, due.Date))
                days.push_back(due.Date);
    // The posted dues keep a day that the end of a month has cut, also in longer months. The first unpaid one tells it.
    int last = args.DOC.day() > 28 && args.FUP.day() >= 28 ? args.FUP.day() : 31;
    for (QDate& due : days) {
        // With DOC on the 31st and FUP on 30 November, last is 30, and a due on 31 May moves by
        // min(0, 30 - 31) = -1 day. A last of 31 moves nothing.
        const QDate cut = due.addDays(std::min(0, last - due.day()));
        if (due > args.DOC && policy.terms.ChangeAfter(cut) != due) due = cut;    // Where new terms begin, their first premium has set the day.
        // From FUP on, a short month lowers the limit for good: after 28 February no later due is
        // left beyond the 28th, unless new terms begin on it.
        if (due >= args.FUP && due.day() >= 28) last = std::min(last, due.day());
    }
    return days;
}

void AddDues(const PolicyDetail& detail, const Period& year, Premiums& premiums)
{
    const StoredPolicy& policy = detail.policy;
    const plans::BenefitArgs& args = policy.args;
    const bool isPaidUp = policy.status == "F" && !policy.IsSingle();    // A single premium stands in its year although it is paid.
    if ((!policy.IsSingle() && !GetModeMonths(args.Mode)) || isPaidUp || detail.isJointRow) return;

    CalendarRow calendar{&detail};
    const bool isGivenUp = policy.IsGivenUp();
    for (const QDate due : DueDays(policy)) {
        if (due < year.StartDate || policy.waived.Has(due) || (isGivenUp && due >= policy.unpaid)) continue;
        // Three days make good the longest cut, from the 31st to the 28th. The tax goes by the
        // policy year: 12 whole months give 12 / 12 + 1 = 2.
        const int months = WholeMonths(args.DOC, due.addDays(3));    // The end of a month may have cut its day.
        const Money percent = policy.taxed ? policy.plan->GetPlanTaxPercent(months / 12 + 1, args.PremiumPayingTerm, due) : Money();
        const auto withTax = [&](Money premium) { return premium + RoundAmount(Percent(premium, percent)); };
        premiums.dues.push_back({&detail, due, withTax(policy.PremiumOn(due))});
        // April has index (4 + 8) % 12 = 0 and March 11. The months wrap round, so a policy begun
        // in January finds room for its dues from April to December.
        if (policy.terms.On(due).mode != "P" && (due <= year.EndDate || (args.DOC >= year.StartDate && months < 12)))
            calendar.months[size_t(due.month() + 8) % 12] += withTax(policy.terms.HaveChanged() ? policy.PremiumOn(due) : detail.instalment);
    }
    if (calendar.Total() != 0) premiums.calendar.push_back(calendar);
}

}

Money CalendarRow::Total() const { return std::accumulate(months.begin(), months.end(), Money()); }

Premiums BuildPremiumDue(const std::vector<PolicyDetail>& details)
{
    Premiums premiums;
    for (const PolicyDetail& detail : details) AddDues(detail, GetFinancialYear(Today()), premiums);
    // The key holds references, so the projection has to take the due itself and not a copy.
    std::ranges::stable_sort(premiums.dues, {}, [](const PremiumDue& due) { return std::tie(due.date, due.detail->holder); });
    return premiums;
}

QString CashFlowYear::Name() const { return QString::number(year).right(2) + '-' + QString::number(year + 1).right(2); }

std::vector<CashFlowYear> BuildCashFlow(const std::vector<PremiumDue>& dues, const std::vector<Return>& returns, Money rate, bool everyYear)
{
    const auto yearOf = [](QDate date) { return GetFinancialYear(date).StartDate.year(); };
    std::map<int, CashFlowYear> years;
    for (const PremiumDue& due : dues)
        if (!due.detail || due.detail->policy.IsPaidOn()) years[yearOf(due.date)].cashOut += due.premium;
    for (const Return& one : returns)
        if (yearOf(one.date) >= yearOf(Today())) AddUp(years[yearOf(one.date)].cashIn, one.amount);
    // Only years between the first and the last are added, and try_emplace leaves those that
    // already have amounts as they are.
    if (everyYear && !years.empty())
        for (int year = years.begin()->first; year < years.rbegin()->first; ++year) years.try_emplace(year);

    std::vector<CashFlowYear> rows;
    for (auto& [year, row] : years) {
        row.year = year;
        if (!rows.empty()) {
            // Years without a row still bear interest: at 6 percent and a gap of two years, growth
            // is 1.06 * 1.06 - 1 = 0.1236. The first row keeps an opening and interest of 0.
            const double growth = std::pow(1 + rate.ToDouble() / 100, year - rows.back().year) - 1;
            row.opening = rows.back().closing;
            row.interest = row.opening ? Figure(RoundAmount(row.opening->ToDouble() * growth)) : Figure();
        }
        if (row.opening && row.cashIn) {    // A return that nobody can tell leaves all later balances unknown.
            row.total = *row.opening + *row.cashIn + *row.interest;
            // With a total of 5000 and premiums of 8000, 5000 comes from the balance, 3000 from
            // the own fund, and the closing is 0.
            row.fromBalance = std::min(row.cashOut, *row.total);
            row.fromOwnFund = row.cashOut - *row.fromBalance;
            row.closing = *row.total - *row.fromBalance;
        }
        rows.push_back(row);
    }
    return rows;
}

}
