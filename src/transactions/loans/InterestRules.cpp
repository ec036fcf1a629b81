#include "transactions/loans/InterestRules.h"
#include "clients/policies/PolicyParties.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/PolicyStatus.h"
#include "ledger/Loans.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Today.h"
#include "transactions/PolicyDocument.h"
#include "transactions/loans/Loans.h"

using namespace entity;
using namespace document;

namespace interest {
namespace {
const QString ownKey = "InterestPaymentInternalNo", detailKey = "InterestPaymentDetailInternalNo", firstDue = "FirstUnpaidLoanInstallmentDate";

RecordSet& Dues(Row payment) { return payment.Lines("LoanInterestDue"); }
PreviousLoan LoanBefore(Row payment) { return FindPreviousLoan(payment.Int(policyKey), payment.Int(ownKey), DateOf(payment)); }

// On another day than it was stored with, a deposit may come after a newer loan, which has settled the interest that it had paid until then.
QDate SettledBefore(Row payment, const PreviousLoan& loan) { return !payment.IsNew() && IsDateChanged(payment) ? loan.date : QDate(); }

OpenDues DuesOn(Row payment, const PreviousLoan& loan)
{
    OpenDues dues = FindOpenDues(payment.Int(policyKey), payment.Int(ownKey), loan, DateOf(payment));
    dues.erase(dues.begin(), dues.lower_bound(SettledBefore(payment, loan)));
    return dues;
}
QDate FirstOf(const OpenDues& dues) { return dues.empty() ? QDate() : dues.begin()->first; }
int CountUpTo(QDate day, const OpenDues& dues) { return int(std::distance(dues.begin(), dues.upper_bound(day))); }

int CountTicked(Row payment)
{
    return int(std::ranges::count_if(Dues(payment).Rows(), [](Row due) { return due.Bit("Selected"); }));
}

void RefreshPendingDues(Row payment)
{
    const bool known = payment.Has(policyKey) && DateOf(payment).isValid();
    const PreviousLoan loan = LoanBefore(payment);
    const OpenDues dues = DuesOn(payment, loan);
    ShowPolicy(payment, TdmPolicy(payment.Int(policyKey)), DateOf(payment));
    payment["FULI"] = known ? FirstOf(dues) : QDate();
    payment["InstallmentDue"] = known ? QVariant(CountUpTo(DateOf(payment), dues)) : QVariant();
    payment["LoanAmount"] = loan.amount;
    payment["LoanPending"] = known ? FormatAmount("#,0", payment.Amount("LoanAmount")) : QString();
}

// Up to when it may pay dues: two months ahead. Later deposits that were entered first have taken dues of this one, which then leaves them what has
// fallen due until the last of them.
QDate LastPayableDay(Row payment, const PreviousLoan& loan)
{
    const QDate ahead = DateOf(payment).addMonths(2);
    const QDate later = Db().Date("select max(t.Date) from LoanInterestDue d join InsuranceTransaction t on t.TransactionInternalNo = "
                                  "d.InterestPaymentInternalNo where d.LoanInternalNo = :loan and t.TransactionInternalNo <> :key",
                                  {{"loan", loan.key}, {"key", payment.Value(ownKey)}});
    return std::max(ahead, later);
}

// Lists the dues that this deposit has taken and the unpaid ones that it may pay.
void LoadInterestDues(Row payment)
{
    RecordSet& dues = Dues(payment);
    const PreviousLoan loan = LoanBefore(payment);
    const QDate upTo = LastPayableDay(payment, loan);
    dues.OpenBy(
        "select d.* from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo where l.PolicyPropInternalNo = :policy "
        "and (d.InterestPaymentInternalNo = :key or (d.InterestPaymentInternalNo is null and d.LoanInternalNo = :loan and d.DueDate <= :upTo)) "
        "order by d.DueDate",
        {{"policy", payment.Int(policyKey)}, {"key", payment.Value(ownKey)}, {"loan", loan.key}, {"upTo", upTo}});
    OpenDues dropped = DuesOn(payment, loan);
    std::erase_if(dropped, [&](const auto& due) { return !due.second || due.first > upTo; });
    int key = dropped.empty() ? 0 : Db().GetNextId("LoanInterestDue", int(dropped.size()));
    for (const auto& [day, amount] : dropped)
        dues.Add({{"LoanInterestDueInternalNo", key++}, {"LoanInternalNo", loan.key}, {"DueDate", day}, {"Amount", QVariant::fromValue(*amount)}});
    for (const Row& due : dues.Rows()) {
        // The 31st that February has cut to the 28th may have stayed there, three days short of a whole half-year.
        due["InstallmentCount"] = WholeMonths(payment.Date("FULI"), due.Date("DueDate").addDays(3)) / 6 + 1;
        due["Selected"] = !due.IsNew() && due.Has(ownKey);
    }
}

bool IsMoved(Row payment) { return payment.Woke(policyKey) || payment.Woke(date); }

// A stored deposit goes on paying as many dues as it can on its corrected date or of its right policy. With principal, it has to pay all that are
// pending.
int CountWhenPutRight(Row payment)
{
    const int policy = payment.Before(policyKey).toInt(), own = payment.Int(ownKey), count = payment.Int("NoOfInstallment"),
              pending = payment.Int("InstallmentDue");
    const QDate former = payment.In("InsuranceTransaction").Before("Date").toDate();
    const auto paidAllPending = [&] { return count == CountUpTo(former, FindOpenDues(policy, own, FindPreviousLoan(policy, own, former), former)); };
    if (payment.Amount("Principal") > 0 && paidAllPending()) return pending;
    const PreviousLoan loan = LoanBefore(payment);
    const QDate from = SettledBefore(payment, loan), upTo = LastPayableDay(payment, loan);
    const auto payable =
        std::ranges::count_if(Dues(payment).Rows(), [&](Row due) { return due.Date("DueDate") >= from && due.Date("DueDate") <= upTo; });
    return std::min({count, pending + 1, int(payable)});
}

// The count ticks the first dues, and ticks made by hand set the count.
void TieCountAndTicks(Row payment)
{
    if (IsMoved(payment)) payment["NoOfInstallment"] = payment.IsNew() ? 0 : CountWhenPutRight(payment);
    const bool byCount = IsMoved(payment) || payment.Woke("NoOfInstallment");
    if (!byCount && !payment.Woke("LoanInterestDue.Selected")) return;
    const int count = byCount ? payment.Int("NoOfInstallment") : CountTicked(payment), pending = payment.Int("InstallmentDue");
    RefuseNegative(payment, {"NoOfInstallment"});
    Refuse(count > pending + 1, "Maximum Installment pending is " + QString::number(pending), "NoOfInstallment");
    payment["NoOfInstallment"] = count;
    int place = 0;
    const QDate settled = SettledBefore(payment, LoanBefore(payment));
    std::vector<Row> dues = Dues(payment).Rows();
    std::ranges::stable_sort(dues, {}, [](Row due) { return due.Date("DueDate"); });
    for (const Row& due : dues) {
        if (byCount) due["Selected"] = due.Date("DueDate") >= settled && place++ < count;
        const bool taken = due.Bit("Selected");
        due[ownKey] = taken ? payment.Value(ownKey) : QVariant();
        due[detailKey] = taken ? payment.Value(detailKey) : QVariant();
    }
}

// Who repays the loan or a part of it also pays the interest that has run since the last due, for which no later due asks any more.
void CalcInterest(Row payment)
{
    Money amount;
    for (const Row& due : Dues(payment).Rows())
        if (due.Bit("Selected")) amount += due.Amount("Amount");
    if (payment.Amount("Principal") > 0) {
        const PreviousLoan loan = LoanBefore(payment);
        OpenDues unpaid = DuesOn(payment, loan);
        unpaid.erase(unpaid.begin(), std::next(unpaid.begin(), std::min(CountTicked(payment), int(unpaid.size()))));
        amount += InterestOwed(TdmPolicy(payment.Int(policyKey)), loan, unpaid, DateOf(payment));
    }
    // The insurer's receipt may name another interest, whatever is repaid.
    Propose(payment, "InterestAmount", QVariant::fromValue(amount), IsMoved(payment) || payment.Woke("NoOfInstallment"));
}

// What is paid ahead with the overdue interest makes that no less late.
void CalcLateFee(Row payment)
{
    const TdmPolicy policy(payment.Int(policyKey));
    const PreviousLoan loan = LoanBefore(payment);
    const QDate day = DateOf(payment);
    int overdue = 0;
    Money amount;
    for (const Row& due : Dues(payment).Rows()) {
        if (!due.Bit("Selected") || due.Date("DueDate") > day) continue;
        ++overdue;
        amount += due.Amount("Amount");
    }
    const Money fee = plans::CalcLoanLateFee({.PlanInternalNo = policy.PlanInternalNo,
                                              .DOC = policy.DOC,
                                              .LoanDate = loan.date,
                                              .GrantedOn = loan.grantedOn,
                                              .FirstDue = payment.Date("FULI"),
                                              .Count = overdue,
                                              .Principal = payment.Amount("LoanAmount"),
                                              .Amount = amount},
                                             day);
    Propose(payment, "LateFee", QVariant::fromValue(fee), payment.Woke("NoOfInstallment") || payment.Woke(policyKey));
}

// When interest first falls due on what a repayment leaves.
QDate FirstDueOfBalance(Row payment)
{
    const TdmPolicy policy(payment.Int(policyKey));
    const QDate day = DateOf(payment);
    if (payment.Amount("Principal") <= 0 || !policy.PolicyPropInternalNo || !day.isValid()) return {};
    QDate paidNow;
    for (const Row& due : Dues(payment).Rows())
        if (due.Bit("Selected")) paidNow = std::max(due.Date("DueDate"), paidNow);
    return FirstUnpaidInterest(policy.PolicyPropInternalNo, payment.Int(ownKey), policy.DOC, day, paidNow);
}

void FollowPaidInterest(Row payment)
{
    if (payment.Has(firstDue)) FillIn(payment, firstDue, FirstDueOfBalance(payment));
}

// Works out the instalments of the loan that a repayment leaves, which keeps its rate.
void CalcBalanceLoan(Row payment)
{
    const Money balance = payment.Amount("LoanAmount") - payment.Amount("Principal");
    payment.Set("BalanceLoanAmount", payment.Has(policyKey) ? QVariant::fromValue(balance) : QVariant());
    const TdmPolicy policy(payment.Int(policyKey));
    const QDate day = DateOf(payment);
    const bool repays = payment.Amount("Principal") > 0 && policy.PolicyPropInternalNo && day.isValid();
    const QDate grantedOn = repays ? LoanBefore(payment).grantedOn : QDate();
    const bool isRepaidAnew = payment.Woke("Principal") || IsMoved(payment);
    if (isRepaidAnew || !payment.Woke(firstDue))    // Else it was typed just now.
        Propose(payment, firstDue, FirstDueOfBalance(payment), isRepaidAnew);
    const ledger::Lent left{policy.plan, policy.DOC, day, repays ? std::max(balance, Money()) : Money(), grantedOn};
    const QDate due = payment.Date(firstDue);
    Propose(payment, "FirstInstallment", QVariant::fromValue(left.InterestOn(due)), isRepaidAnew);
    Propose(payment, "RemainingInstallment", QVariant::fromValue(left.InterestOn(due.addMonths(6))), isRepaidAnew);
}

void CalcNetAmount(Row payment)
{
    Money net;
    for (const char* amount : {"InterestAmount", "LateFee", "Principal"}) {
        payment[amount] = payment.Amount(amount);
        net += payment.Amount(amount);
    }
    payment["NetAmount"] = net;
}

// A surrender or a death settles the loan. What was paid before may be entered late.
void RefuseAfterClaim(Row payment)
{
    if (!payment.Changed(policyKey) && !IsDateChanged(payment)) return;
    const bool isSettled = Db().Int("select count(*) from Maturity join InsuranceTransaction on TransactionInternalNo = MaturityInternalNo "
                                    "where PolicyPropInternalNo = :policy and Date < :day and MaturityType <> 'MA' and " +
                                        ClosesPolicy("Maturity"),
                                    {{"policy", payment.Value(policyKey)}, {"day", DateOf(payment)}});
    if (isSettled) RefuseClosed(TdmPolicy(payment.Int(policyKey)));
}
}

bool IsPartRepayment(Row payment) { return payment.Amount("Principal") > 0 && payment.Amount("Principal") < payment.Amount("LoanAmount"); }

std::vector<Rule> Rules()
{
    return {{{policyKey, date}, RefreshPendingDues},
            {{policyKey, date}, LoadInterestDues},
            {{"NoOfInstallment", "LoanInterestDue.Selected", policyKey, date}, TieCountAndTicks},
            {{"NoOfInstallment", "Principal", policyKey, date}, CalcInterest},
            {{"NoOfInstallment", policyKey, date}, CalcLateFee},
            {{"NoOfInstallment"}, FollowPaidInterest},
            {{"Principal", firstDue, policyKey, date}, CalcBalanceLoan},
            {{"InterestAmount", "LateFee", "Principal"}, CalcNetAmount}};
}

void ValidatePayment(Row payment)
{
    RequirePolicyAndDate(payment);
    const Money principal = payment.Amount("Principal"), loan = payment.Amount("LoanAmount");
    const int count = payment.Int("NoOfInstallment"), pending = payment.Int("InstallmentDue");
    // A stored deposit whose amounts stay may be saved, although an earlier payment was entered since, which has repaid the loan, or was deleted,
    // which has opened its dues again.
    const bool isReckonedAnew =
        payment.Changed(policyKey) || payment.Changed("Principal") || payment.Changed("NoOfInstallment") || IsDateChanged(payment);
    Refuse(isReckonedAnew && loan <= 0 && GetLoanDateOnDate(payment.Int(policyKey), DateOf(payment)) != DateOf(payment),
           "This policy has no loan on the Deposit Date", policyKey);
    RefuseNegative(payment, {"Principal", "LateFee", "InterestAmount", "FirstInstallment", "RemainingInstallment"});
    Refuse(CountTicked(payment) != count, "No of Installment must match Due Dates ticked", "NoOfInstallment");
    Refuse(isReckonedAnew && principal > 0 && pending > 0 && count != pending, "Principal Amount can be paid only when Pending Installments are paid",
           "NoOfInstallment");
    Refuse(principal > loan, "Principal Payment can not be more than Loan Pending", "Principal");
    Refuse(principal > 0 && !payment.Has(firstDue), "First Unpaid Loan Installment must be specified in case of Principal Payment", firstDue);
    if (IsPartRepayment(payment) && (isReckonedAnew || payment.Changed(firstDue))) CheckFirstInterest(payment);
    Refuse(IsPartRepayment(payment) && !(payment.Has("FirstInstallment") && payment.Has("RemainingInstallment")),
           "Since you are returning loan partially, please enter new First Loan Installment & Remaining Loan Installment.", "FirstInstallment");
    Refuse(principal == loan && (payment.Has("FirstInstallment") || payment.Has("RemainingInstallment")),
           "Since full loan is being returned, First Installment & Remaing Installment must be 0");
    Refuse(!count && payment.Amount("NetAmount") == 0, "Please enter the No of installments", "NoOfInstallment");
    if (DateOf(payment) > Today() && IsDateChanged(payment)) AskOfDayAhead(DateOf(payment));
}

void Recheck(Row payment)
{
    RefuseChangedMeanwhile(payment);
    RefuseAfterClaim(payment);
    const PreviousLoan loan = LoanBefore(payment);
    const OpenDues dues = DuesOn(payment, loan);
    const bool isOutdated = loan.amount != payment.Amount("LoanAmount") || CountUpTo(DateOf(payment), dues) != payment.Int("InstallmentDue") ||
                            FirstOf(dues) != payment.Date("FULI");
    RefuseOutdated(isOutdated && payment.IsNew(), "Another user has changed the loan of this policy. Please check the amounts.", policyKey);
    Refuse(isOutdated, "Another user has changed the loan of this policy. Please open it again.");
}

}
