#include "plans/premium/Arrears.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"

namespace plans {

QDate GetLateFeeValidity(QDate fup, QDate asOnDate)
{
    const QDate start = DateAddMonths(WholeMonthsApart(asOnDate, fup), fup);
    return start.addDays(start.daysTo(asOnDate) <= 14 ? 14 : 44);
}

Money GetServiceTaxOnDues(const TDMPlan& plan, const PlanTariff& tariff, const UnpaidPolicy& policy, int count)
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
        tax += Percent(taxed, tariff.On({policy.PlanInternalNo, year, policy.PremiumPayingTerm, taxDate}));
    }
    return RoundAmount(tax);
}

Arrears ArrearsBook::Of(const UnpaidPolicy& policy, QDate lastDue, QDate upTo)
{
    auto found = known.find(policy.PlanInternalNo);
    if (found == known.end())
        found = known.emplace(policy.PlanInternalNo, Known{MakePlan(policy.PlanInternalNo), PlanTariff(db, policy.PlanInternalNo)}).first;

    Arrears owed;
    owed.Count = GetDueInstalmentCount(policy.Mode, policy.FUP, lastDue);
    if (const auto& plan = found->second.plan) {
        owed.GraceDays = plan->GetGraceDays(policy.Mode);
        owed.LateFee = plan->CalcRevivalLateFee(policy, owed.Count);
        owed.LateFeeServiceTax = plan->CalcLateFeeWithTax(policy, owed.Count);
        owed.ServiceTax = GetServiceTaxOnDues(*plan, found->second.tax, policy, owed.Count);
    }
    if (owed.LateFee != 0) owed.ValidUpto = GetLateFeeValidity(policy.FUP, policy.AsOnDate);
    owed.Premiums = SumPremiumsDue(policy.Mode, policy.FUP, std::min(upTo, GetLastPremiumDate(policy.PremiumPayingTerm, policy.Mode, policy.DOC)),
                                   policy.Premium2DOC, policy.Premium, policy.Premium2);
    return owed;
}

}
