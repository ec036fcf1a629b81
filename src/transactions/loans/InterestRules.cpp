#include "transactions/loans/InterestRules.h"
#include "clients/policies/PolicyParties.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/PolicyStatus.h"
#include "ledger/Loans.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/data/UndoLog.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Today.h"
#include "transactions/PolicyDocument.h"
#include "transactions/loans/Loans.h"

using namespace entity;
using namespace document;

namespace interest {
namespace {
const QString ownKey = "InterestPaymentInternalNo", firstDue = "FirstUnpaidLoanInstallmentDate";

RecordSet& Dues(Row payment) { return payment.Lines("LoanInterestDue"); }
PreviousLoan LoanBefore(Row payment) { return FindPreviousLoan(payment.Int(policyKey), payment.Int(ownKey), DateOf(payment)); }
bool IsMoved(Row payment) { return payment.Woke(policyKey) || payment.Woke(date); }

QDate FirstOf(const std::vector<ledger::InterestDue>& dues) { return dues.empty() ? QDate() : dues.front().date; }
int CountUpTo(QDate day, const std::vector<ledger::InterestDue>& dues)
{
    return int(std::ranges::upper_bound(dues, day, {}, &ledger::InterestDue::date) - dues.begin());
}
int CountTicked(Row payment)
{
    return int(std::ranges::count_if(Dues(payment).Rows(), [](Row due) { return due.Bit("Selected"); }));
}

// The dues that the deposit can pay: those that it has paid as it is stored, and as many more as still fit. Later deposits that were entered first
// then move on to the next dues, of which each must still be paid in time: else one of them is this deposit, entered twice. What was owed on a loan
// before is none of them.
std::vector<ledger::InterestDue> PayableDues(Row payment, const PreviousLoan& loan)
{
    const ledger::Place own{DateOf(payment), payment.Int(ownKey)};
    ledger::LoanPapers others = ledger::ReadLoanPapers(Db(), payment.Int(policyKey));
    others.Remove(own.document);
    // What a stored repayment has left is lent since. One that is new, or for another policy now, pays what the loan before it owes.
    if (!payment.Changed(policyKey) && payment.Has(firstDue))
        others.loans[own] = {loan.amount - payment.Amount("Principal"), loan.grantedOn, payment.Date(firstDue)};
    const auto duesWith = [&](int instalments) {
        ledger::LoanPapers papers = others;
        papers.receipts[own] = instalments;
        return papers.Dues();
    };
    const auto paidInTimeWith = [&](int instalments) {
        return std::ranges::count_if(duesWith(instalments),
                                     [&](const ledger::InterestDue& due) { return due.IsPaidInTime() && due.date > loan.date; });
    };
    const auto paidByOthers = paidInTimeWith(0);
    const auto doFit = [&](int instalments) { return paidInTimeWith(instalments) == paidByOthers + instalments; };
    const int unpaid = CountUpTo(own.day.addMonths(ledger::monthsAhead), loan.unpaid);
    const bool isElsewhere = payment.IsNew() || payment.Changed(policyKey) || IsDateChanged(payment);
    int count = isElsewhere ? 0 : payment.Before("NoOfInstallment").toInt();
    while (count < unpaid && doFit(count + 1)) ++count;
    std::vector<ledger::InterestDue> dues = duesWith(count);
    std::erase_if(dues, [&](const ledger::InterestDue& due) { return due.receipt != own; });
    return dues;
}

void ShowLoan(Row payment)
{
    const bool known = payment.Has(policyKey) && DateOf(payment).isValid();
    const PreviousLoan loan = LoanBefore(payment);
    ShowPolicy(payment, TdmPolicy(payment.Int(policyKey)), DateOf(payment));
    payment["FULI"] = known ? FirstOf(loan.unpaid) : QDate();
    payment["InstallmentDue"] = known ? QVariant(CountUpTo(DateOf(payment), loan.unpaid)) : QVariant();
    payment["LoanAmount"] = loan.amount;
    payment["LoanPending"] = known ? FormatAmount("#,0", payment.Amount("LoanAmount")) : QString();

    RecordSet& dues = Dues(payment);
    for (const Row& former : dues.Rows()) dues.Remove(former);
    for (const ledger::InterestDue& due : PayableDues(payment, loan))
        dues.Add({{"DueDate", due.date}, {"InstallmentCount", dues.Count() + 1}, {"Amount", QVariant::fromValue(due.amount)}});
}

// The dues are paid in their order, so whoever ticks one pays those before it, too. He may take back the last one alone, so no tick is a slip.
void CountTicks(Row due)
{
    if (!due.Woke("Selected")) return;
    due.In().host->undo->withoutSlips.insert({&due.In(), "Selected"});
    due.In("InterestPayment")["NoOfInstallment"] = due.Int("InstallmentCount") - !due.Bit("Selected");
}

// A stored deposit goes on paying as many dues as it can on its corrected date or of its right policy. With principal, it has to pay all that are
// pending.
void TickDues(Row payment)
{
    const int pending = payment.Int("InstallmentDue"), most = Dues(payment).Count();
    if (IsMoved(payment)) {
        const bool paysAll = pending > 0 && payment.Amount("Principal") > 0;
        payment["NoOfInstallment"] = payment.IsNew() ? 0 : paysAll ? pending : std::min(payment.Int("NoOfInstallment"), most);
    }
    const int count = payment.Int("NoOfInstallment");
    if (payment.Woke("NoOfInstallment")) {
        RefuseNegative(payment, {"NoOfInstallment"});
        Refuse(count > pending + 1, "Maximum Installment pending is " + QString::number(pending), "NoOfInstallment");
    }
    for (int i = 0; i < most; ++i) Dues(payment).At(i)["Selected"] = i < count;
}

// Who repays the loan or a part of it also pays the interest that has run since the last due, for which no later due asks any more.
void CalcInterest(Row payment)
{
    Money amount;
    for (const Row& due : Dues(payment).Rows())
        if (due.Bit("Selected")) amount += due.Amount("Amount");
    if (payment.Amount("Principal") > 0)
        amount += InterestOwed(TdmPolicy(payment.Int(policyKey)), LoanBefore(payment), DateOf(payment), CountTicked(payment));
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
    const int count = CountTicked(payment);
    return ledger::Lent{.commencement = policy.DOC, .day = day}.FirstDue(count ? Dues(payment).At(count - 1).Date("DueDate")
                                                                               : LoanBefore(payment).paidUpTo);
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

void CalcNetAmount(Row payment) { payment["NetAmount"] = AddUp(payment, {"InterestAmount", "LateFee", "Principal"}); }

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
    return {{{policyKey, date}, ShowLoan},
            {{"LoanInterestDue.Selected"}, CountTicks},
            {{"NoOfInstallment", policyKey, date}, TickDues},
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
    Refuse(isReckonedAnew && CountTicked(payment) != count, "No of Installment must match Due Dates ticked", "NoOfInstallment");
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
    const bool isOutdated = loan.amount != payment.Amount("LoanAmount") || CountUpTo(DateOf(payment), loan.unpaid) != payment.Int("InstallmentDue") ||
                            FirstOf(loan.unpaid) != payment.Date("FULI") || int(PayableDues(payment, loan).size()) < CountTicked(payment);
    RefuseOutdated(isOutdated && payment.IsNew(), "Another user has changed the loan of this policy. Please check the amounts.", policyKey);
    Refuse(isOutdated, "Another user has changed the loan of this policy. Please open it again.");
}

}
