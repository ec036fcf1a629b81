#include "plans/premium/Arrears.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/PolicyStatus.h"
#include "core/ServiceTax.h"
#include "plans/units/StoppedFund.h"
#include "platform/data/Dates.h"
#include "platform/data/RecordSet.h"
#include "platform/system/Today.h"
#include <numeric>

namespace plans {
namespace {
constexpr int yearsToRevive = 6;

// What each open premium adds to the late fee, if they are paid on that day.
std::vector<Money> LateFeesOn(QDate day, const TDMPlan& plan, const UnpaidPolicy& policy)
{
    TPolicyDetail then = policy;
    then.AsOnDate = day;
    if (policy.FeeDues.empty()) return CalcLateFees(plan, then, policy.Dues);
    const std::vector<Money> fees = CalcLateFees(plan, then, {policy.FeeDues.begin(), policy.FeeDues.end()});
    std::vector<Money> open;
    for (size_t i = 0; i < fees.size(); ++i)
        if (!policy.FeeDues[i].IsPaid) open.push_back(fees[i]);
    return open;
}

// The fee of these premiums may rise before the day that follows from the FUP, since the grace of the later ones ends on days of their own.
QDate LastDayOf(const Arrears& owed, const TDMPlan& plan, const UnpaidPolicy& policy)
{
    const auto isDearer = [&](QDate day) {
        const std::vector<Money> fees = LateFeesOn(day, plan, policy);
        return std::accumulate(fees.begin(), fees.begin() + owed.Count, Money()) > owed.LateFee;
    };
    QDate last = GetLateFeeValidity(policy.FUP, policy.AsOnDate);
    if (!policy.IsOver(policy.AsOnDate)) last = std::min(last, policy.End().addDays(-1));
    while (last > policy.AsOnDate && isDearer(last)) last = last.addDays(-1);
    return last;
}
}

// Nor is anything owed once the insurer has paid out the fund or begun a pension with it.
QDate UnpaidPolicy::End() const
{
    QDate end = FUP.addYears(yearsToRevive);
    if (Term > 0) end = std::min(end, DOC.addYears(Term));
    const TDMPlan* plan = FindPlan(PlanInternalNo);
    const QDate fundEnd = plan && Status != "I" && Status != "C" ? GetFundEnd(*plan, *this) : QDate();
    return fundEnd.isValid() ? std::min(end, fundEnd) : end;
}

bool UnpaidPolicy::IsOver(QDate day) const { return Status == "M" || Status == "C" || Status == "S" || day >= End(); }

int UnpaidPolicy::CountUpTo(QDate day) const
{
    return int(std::ranges::count_if(Dues, [&](const Flow& due) { return due.Date <= day; }));
}

Arrears Arrears::Since(const Arrears& before) const
{
    Arrears rest = *this;
    rest.Dues.erase(rest.Dues.begin(), rest.Dues.begin() + before.Count);
    rest.Count -= before.Count;
    rest.Premiums -= before.Premiums;
    rest.LateFee -= before.LateFee;
    rest.ServiceTax -= before.ServiceTax;
    rest.LateFeeServiceTax -= before.LateFeeServiceTax;
    if (rest.LateFee == 0) rest.ValidUpto = {};
    return rest;
}

QString OwesPremiums(const QString& firstUnpaid) { return CanBePaid(firstUnpaid) + "and p.EndedOn is null "; }

QString CanBePaid(const QString& firstUnpaid)
{
    return IsRunning() + "and coalesce(p.FundEndsOn > :today, true) " +
           QString("and %1 > AddMonths(:today, %2) ").arg(firstUnpaid).arg(-12 * yearsToRevive);
}

QDate GetLateFeeValidity(QDate fup, QDate asOnDate)
{
    const QDate start = fup.addMonths(WholeMonths(fup, asOnDate));
    return start.addDays(start.daysTo(asOnDate) <= 14 ? 14 : 44);
}

Money CalcLoanLateFee(const UnpaidInterest& interest, QDate paidOn)
{
    const TDMPlan* plan = FindPlan(interest.PlanInternalNo);
    if (!plan || !interest.Count || !interest.FirstDue.isValid() || !interest.LoanDate.isValid()) return {};
    if (paidOn <= interest.FirstDue) return {};    // The insurer's paper may name a lower instalment, which makes nobody late.
    // A short month may have cut the day of the loan's first due, and that of all others with it. Nobody is late by the days between it and the
    // policy's own day, so interest is counted here from the day of the dues. A loan given after that keeps its own day, or its interest would begin
    // to compound half a year too late.
    const int dueDay = GetNextHalfYearlyDate(interest.DOC, interest.LoanDate).day();
    const int day = std::min(interest.DOC.day(), std::max(dueDay, interest.LoanDate.day()));
    const QDate commencement(interest.DOC.year(), interest.DOC.month(), day);
    const auto since = [&](QDate due) {
        return plan->CalcLoanInterest(commencement, interest.LoanDate, due, paidOn, interest.Principal, interest.GrantedOn);
    };
    const Money grown = since(interest.FirstDue) - since(interest.FirstDue.addMonths(6 * interest.Count));
    return std::max(RoundAmount(grown - interest.Amount), Money());
}

// A bank takes premiums on a day that lies ahead. What is owed today is owed until then, but at the price of the last day on which there is one.
Arrears GetArrears(const UnpaidPolicy& policy, QDate upTo)
{
    if (policy.Dues.empty() || policy.IsOver(std::min(policy.AsOnDate, Today()))) return {};
    UnpaidPolicy then = policy;
    then.AsOnDate = std::min(policy.AsOnDate, policy.End().addDays(-1));
    return GetPrice(then, then.CountUpTo(upTo));
}

Arrears GetPrice(const UnpaidPolicy& policy, int count)
{
    Arrears owed{.Count = std::min(count, int(policy.Dues.size()))};
    if (owed.Count <= 0) return owed;
    const TDMPlan* plan = FindPlan(policy.PlanInternalNo);    // Other insurers have none: neither fee nor tax.
    const std::vector<Money> fees = plan ? LateFeesOn(policy.AsOnDate, *plan, policy) : std::vector<Money>(policy.Dues.size());
    const bool isTaxed = plan && policy.IsTaxed && plan->IsServiceTaxApplicable(policy.AsOnDate);
    for (size_t i = 0; i < size_t(owed.Count); ++i) {
        const auto& [date, premium] = policy.Dues[i];
        const int year = PolicyYearOf(policy.DOC, date);
        const Money tax = isTaxed ? Percent(premium, plan->GetPlanTaxPercent(year, policy.PremiumPayingTerm, policy.AsOnDate)) : Money();
        owed.Dues.push_back({date, premium, fees[i], tax});
        owed.Premiums += premium;
        owed.LateFee += fees[i];
        owed.ServiceTax += tax;
    }
    owed.ServiceTax = RoundAmount(owed.ServiceTax);
    owed.LateFeeServiceTax = RoundAmount(owed.LateFee * TDMPlan::GetGSTRate(policy.AsOnDate));
    if (plan) owed.GraceDays = plan->GetGraceDays(policy.Mode);
    if (owed.LateFee != 0) owed.ValidUpto = LastDayOf(owed, *plan, policy);
    return owed;
}

std::vector<Flow> EqualDues(const TPolicyDetail& policy, int count)
{
    std::vector<Flow> dues;
    for (QDate due = policy.FUP; int(dues.size()) < count; due = AddOneInstalment(policy.Mode, due)) dues.push_back({due, policy.Premium});
    return dues;
}

// Which of these dues the deposits of a policy leave unpaid, or those before the one named. In the order of their entry each has paid the first ones
// that were unpaid then. If its cheque came back, they are owed again from the first deposit on that was entered after that.
static std::vector<Flow> GetUnpaid(std::vector<Flow> dues, int policyPropInternalNo, int beforeDeposit)
{
    std::vector<std::pair<int, std::vector<Flow>>> returned;    // the last deposit before the return, and what is owed again
    const auto giveBack = [&](int nextDeposit) {
        for (auto& [lastDeposit, owedAgain] : returned)
            if (lastDeposit < nextDeposit) dues.insert(dues.end(), owedAgain.begin(), owedAgain.end()), owedAgain.clear();
        std::ranges::sort(dues, {}, &Flow::Date);
    };
    RecordSet deposits(Db(), "select PremiumDepositInternalNo, ReturnedAfter, case when BounceDate is not null then NoOfInstallment else "
                             "(select count(*) from PremiumDue as u where u.PolicyPropInternalNo = x.PolicyPropInternalNo "
                             "and u.PremiumDepositInternalNo = x.PremiumDepositInternalNo "
                             "and u.PremiumDepositDetailInternalNo = x.PremiumDepositDetailInternalNo) end as Dues from PremiumDeposit as x "
                             "where PolicyPropInternalNo = :policy and PremiumDepositInternalNo < :before and DepositType = 'P' "
                             "and (BounceDate is null or ReturnedAfter is not null) "
                             "order by PremiumDepositInternalNo, PremiumDepositDetailInternalNo");
    deposits.Open({{"policy", policyPropInternalNo}, {"before", beforeDeposit}});
    for (const Row& deposit : deposits.Rows()) {
        giveBack(deposit.Int("PremiumDepositInternalNo"));
        const auto end = dues.begin() + std::min(std::ptrdiff_t(deposit.Int("Dues")), std::ssize(dues));
        if (deposit.Has("ReturnedAfter")) returned.push_back({deposit.Int("ReturnedAfter"), {dues.begin(), end}});
        dues.erase(dues.begin(), end);
    }
    giveBack(beforeDeposit);
    return dues;
}

QString HasReturn()
{
    return "case when exists (select 1 from PremiumDeposit as x where x.PolicyPropInternalNo = p.PolicyPropInternalNo "
           "and x.ReturnedAfter is not null) then 1 else 0 end as HasReturn";
}

void PriceAfterReturn(UnpaidPolicy& policy, int policyPropInternalNo, int beforeDeposit)
{
    if (policy.Dues.empty()) return;
    RecordSet settled(Db(), "select DueDate, PremiumAmount from PremiumDue where PolicyPropInternalNo = :policy "
                            "and PremiumDepositInternalNo < :before order by DueDate");
    settled.Open({{"policy", policyPropInternalNo}, {"before", beforeDeposit}});
    std::vector<Flow> all;
    for (const Row& due : settled.Rows()) all.push_back({due.Date("DueDate"), due.Amount("PremiumAmount")});
    all.insert(all.end(), policy.Dues.begin(), policy.Dues.end());
    const std::vector<Flow> unpaid = GetUnpaid(all, policyPropInternalNo, beforeDeposit);
    if (unpaid.empty()) return;
    policy.Dues.resize(std::min(policy.Dues.size(), unpaid.size()));    // Before the cheque came back, fewer were unpaid.
    for (size_t i = 0; i < policy.Dues.size(); ++i) policy.Dues[i].Amount = unpaid[i].Amount;
    for (const Flow& due : all)
        if (due.Date >= unpaid[0].Date) policy.FeeDues.push_back({due, std::ranges::find(unpaid, due.Date, &Flow::Date) == unpaid.end()});
}

QHash<int, UnpaidPolicy> ReadUnpaidPolicies(const QVariantList& keys, QDate upTo)
{
    QHash<int, UnpaidPolicy> policies;
    RecordSet rows(Db(),
                   "select p.PolicyPropInternalNo, p.PlanInternalNo, t.Date as DOC, p.Term, p.PremiumPayiTerm, p.Mode, p.Premium, p.PolicyStatus, "
                   "c.IsServiceTaxApplicable, " +
                       HasReturn() +
                       " from PolicyProposal p "
                       "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                       "left join Client c on c.MemberInternalNo = p.HolderInternalNo where p.PolicyPropInternalNo in (:policies)"),
        dues(Db(), "select PolicyPropInternalNo, DueDate, PremiumAmount from PremiumDue where PolicyPropInternalNo in (:policies) "
                   "and PremiumAmount > AdjustAmount and DueDate <= :upTo order by PolicyPropInternalNo, DueDate");
    rows.Open({{"policies", keys}});
    for (const Row& row : rows.Rows()) {
        UnpaidPolicy& policy = policies[row.Int("PolicyPropInternalNo")];
        policy.PlanInternalNo = row.Int("PlanInternalNo");
        policy.DOC = row.Date("DOC");
        policy.AsOnDate = Today();
        policy.Term = row.Int("Term");
        policy.PremiumPayingTerm = row.Int("PremiumPayiTerm");
        policy.Mode = row.Text("Mode");
        policy.Premium = row.Amount("Premium");
        policy.Status = row.Text("PolicyStatus");
        policy.IsTaxed = row.Bit("IsServiceTaxApplicable");
    }
    dues.Open({{"policies", keys}, {"upTo", std::max(upTo, Today()).addYears(1)}});
    for (const Row& due : dues.Rows()) policies[due.Int("PolicyPropInternalNo")].Dues.push_back({due.Date("DueDate"), due.Amount("PremiumAmount")});
    for (UnpaidPolicy& policy : policies)
        if (!policy.Dues.empty()) policy.FUP = policy.Dues.front().Date;
    for (const Row& row : rows.Rows())
        if (row.Bit("HasReturn")) PriceAfterReturn(policies[row.Int("PolicyPropInternalNo")], row.Int("PolicyPropInternalNo"));
    return policies;
}

}
