#include "plans/premium/Arrears.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

// In whole rupees, on the first `count` dues.
Money TaxOnDues(const TDMPlan& plan, const UnpaidPolicy& policy, int count)
{
    const QDate taxDate = policy.TaxDate.isValid() ? policy.TaxDate : policy.AsOnDate;
    if (!policy.IsTaxed || !plan.IsServiceTaxApplicable(taxDate)) return {};
    const QDate last = DateAddMonths(GetModeMonths(policy.Mode) * std::max(0, count - 1), policy.FUP);
    Money tax, before;
    TPolicyDetail one = policy;
    for (const Flow& due : policy.Dues) {
        if (due.Date < policy.FUP || due.Date > last) continue;
        const int year = WholeYearsApart(due.Date, policy.DOC) + 1;
        Money taxed = due.Amount;
        if (due.Date > policy.AsOnDate) {    // paid ahead: what it changes the price by is taxed, too
            one.FUP = due.Date;
            one.Premium = due.Amount;
            const Money fee = plan.CalcRevivalLateFee(one, GetDueInstalmentCount(policy.Mode, policy.AsOnDate, due.Date));
            taxed += fee - std::exchange(before, fee);
        }
        tax += Percent(taxed, TaxOf(policy.PlanInternalNo).On({policy.PlanInternalNo, year, policy.PremiumPayingTerm, taxDate}));
    }
    return RoundAmount(tax);
}
}

QDate GetLateFeeValidity(QDate fup, QDate asOnDate)
{
    const QDate start = DateAddMonths(WholeMonthsApart(asOnDate, fup), fup);
    return start.addDays(start.daysTo(asOnDate) <= 14 ? 14 : 44);
}

Arrears GetLateCharges(const UnpaidPolicy& policy, int count)
{
    Arrears owed{.Count = count};
    const TDMPlan* plan = FindPlan(policy.PlanInternalNo);
    if (!plan) return owed;
    owed.GraceDays = plan->GetGraceDays(policy.Mode);
    owed.LateFee = plan->CalcRevivalLateFee(policy, count);
    owed.LateFeeServiceTax = plan->CalcLateFeeWithTax(policy, count);
    owed.ServiceTax = TaxOnDues(*plan, policy, count);
    if (owed.LateFee != 0) owed.ValidUpto = GetLateFeeValidity(policy.FUP, policy.AsOnDate);
    return owed;
}

Arrears GetArrears(const UnpaidPolicy& policy, QDate lastDue, QDate upTo)
{
    // A single premium is owed only where a conversion put it in the place of the others.
    if (policy.Mode == "P" && !policy.Dues.empty()) {
        Arrears owed = GetLateCharges(policy, 1);
        owed.Premiums = policy.Dues[0].Amount;
        return owed;
    }
    Arrears owed = GetLateCharges(policy, GetDueInstalmentCount(policy.Mode, policy.FUP, lastDue));
    owed.Premiums = SumPremiumsDue(policy.Mode, policy.FUP, std::min(upTo, LastDue(policy)), policy.Premium2DOC, policy.Premium, policy.Premium2);
    // Where the dues are known, they tell also of a change of mode that is still to come.
    int count = 0;
    Money premiums;
    for (const Flow& due : policy.Dues) {
        if (due.Date < policy.FUP) continue;
        count += due.Date <= lastDue;
        if (due.Date == policy.FUP || due.Date <= upTo) premiums += due.Amount;
    }
    if (count) std::tie(owed.Count, owed.Premiums) = std::pair(count, premiums);
    return owed;
}

}
