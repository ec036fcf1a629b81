#include "ledger/Loans.h"
#include "core/PolicyStatus.h"
#include "ledger/Records.h"
#include "plans/Plan.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Dates.h"

namespace ledger {
namespace {
using Rows = std::vector<Row>;

// What is left of a loan after a deposit that repays principal: a loan under the deposit's own key.
void KeepBalance(Row balance, Row deposit, Row loan)
{
    const QDate first = deposit.Date("FirstUnpaidLoanInstallmentDate");
    balance["LoanInternalNo"] = deposit.Value("InterestPaymentInternalNo");
    balance["PolicyPropInternalNo"] = deposit.Value("PolicyPropInternalNo");
    balance["Date"] = deposit.Date("Date");
    balance["Amount"] = loan.Amount("Amount") - deposit.Amount("Principal");
    balance["FirstUnpaidLoanInstallmentDate"] = first.isValid() ? first : deposit.Date("Date");
    balance["FirstInstallment"] = deposit.Amount("FirstInstallment");
    balance["RemainingInstallment"] = deposit.Amount("RemainingInstallment");
}

// The loans of a policy by date, each closed by the document that followed it: a newer loan, which includes it, or a deposit
// that repays principal.
Rows Chain(RecordSet& loans, const Rows& stored, const Rows& deposits)
{
    std::map<int, Row> balances;
    std::map<std::pair<QDate, int>, Row> documents;
    for (const Row& loan : stored) {
        const int key = loan.Int("LoanInternalNo");
        if (loan.Text("Type") == "PLN")
            documents[{loan.Date("Date"), key}] = loan;
        else
            balances[key] = loan;
    }
    for (const Row& deposit : deposits)
        if (deposit.Amount("Principal") > 0) documents[{deposit.Date("Date"), deposit.Int("InterestPaymentInternalNo")}] = deposit;
    Rows chain;
    for (const auto& [place, document] : documents) {
        Row loan = document;
        if (document.Table() == "InterestPayment") {
            if (chain.empty()) continue;
            const auto known = balances.extract(place.second);
            loan = known ? known.mapped() : loans.Add();
            KeepBalance(loan, document, chain.back());
        }
        if (!chain.empty()) chain.back()["InterestPaymentInternalNo"] = place.second;
        chain.push_back(loan);
    }
    for (const auto& [key, balance] : balances) loans.Remove(balance);
    if (!chain.empty()) {    // one repaid in full closes itself
        const Row last = chain.back();
        last["InterestPaymentInternalNo"] = last.Amount("Amount") > 0 ? QVariant() : last.Value("LoanInternalNo");
    }
    return chain;
}

// A loan runs until the next document closes it.
void KeepEnds(const Rows& chain, const plans::TPolicyDetail& policy)
{
    const auto lastEnd = [&](Row loan) { return LoanEnd(policy, policy.DOC.addYears(policy.Term), loan.Date("Date")); };
    for (size_t i = 0; i < chain.size(); ++i)
        if (const QDate end = i + 1 < chain.size() ? chain[i + 1].Date("Date") : lastEnd(chain[i]); end.isValid()) chain[i]["ToDate"] = end;
}

// Paid dues stay; of the others only those of the running loan.
void KeepInterest(Database& db, RecordSet& dues, const Rows& stored, const Rows& chain, const Rows& deposits)
{
    if (chain.empty()) {
        for (const Row& due : stored) dues.Remove(due);
        return;
    }
    std::set<QDate> paid;
    const auto monthOf = [](QDate day) { return day.addDays(1 - day.day()); };    // February may have cut the day of a due.
    std::map<QDate, Row> open;
    for (const Row& due : stored) {
        const QDate date = due.Date("DueDate");
        if (std::any_of(deposits.begin(), deposits.end(),
                        [&](Row d) { return d.Int("InterestPaymentInternalNo") == due.Int("InterestPaymentInternalNo"); })) {
            const auto later = std::find_if(chain.begin(), chain.end(), [&](Row loan) { return loan.Date("Date") >= date; });
            due["LoanInternalNo"] = (later == chain.begin() ? *later : *(later - 1)).Value("LoanInternalNo");
            paid.insert(monthOf(date));
        } else if (open.try_emplace(date, due).second) {
            due["InterestPaymentInternalNo"] = due["InterestPaymentDetailInternalNo"] = QVariant();
        } else {
            dues.Remove(due);
        }
    }
    const Row latest = chain.back();
    const QDate first = latest.Date("FirstUnpaidLoanInstallmentDate");
    const bool runs = first.isValid() && !latest.Has("InterestPaymentInternalNo");
    for (int months = 0; runs && first.addMonths(months) <= latest.Date("ToDate"); months += 6) {    // Interest falls due every half year.
        const QDate date = first.addMonths(months);
        if (paid.contains(monthOf(date))) continue;
        const auto known = open.extract(date);
        const Row due = known ? known.mapped() : dues.Add();
        if (!known) due["LoanInterestDueInternalNo"] = db.GetNextId("LoanInterestDue");
        due["LoanInternalNo"] = latest.Value("LoanInternalNo");
        due["DueDate"] = date;
        due["Amount"] = latest.Amount(months ? "RemainingInstallment" : "FirstInstallment");
    }
    for (const auto& [date, due] : open) dues.Remove(due);
}
}

QDate Lent::FirstDue(QDate paid) const
{
    const QDate from = std::max(day, plans::OnFullDay(commencement, paid)), next = GetNextHalfYearlyDate(commencement, from);
    return next == from ? GetNextHalfYearlyDate(commencement, from.addDays(1)) : next;
}

Money Lent::InterestOn(QDate due) const
{
    return plan && day.isValid() && due.isValid() ? plan->CalcLoanInterest(commencement, day, due, due, amount, grantedOn) : Money();
}

QDate LoanEnd(const plans::TPolicyDetail& policy, QDate matures, QDate granted)
{
    const plans::TDMPlan* plan = plans::FindPlan(policy.PlanInternalNo);
    const bool isCoveredLonger = plan && plan->traits.surrenderToAge && policy.Term > 0 && policy.HolderBirthDate.isValid();
    return isCoveredLonger && granted >= matures ? std::max(matures, plan->GetLoanDates(policy).to.addDays(1)) : matures;
}

QString IsLentAfterTerm(const QString& granted) { return " (p.Term > 0 and " + granted + " >= AddMonths(t.Date, 12 * p.Term)) "; }

QString OwesInterest(const QString& granted)
{
    return " (p.EndedOn is null and ((" + IsRunning() +
           "and coalesce(coalesce(p.MaturesOn, p.FundEndsOn) > :today, true)) "
           "or (p.PolicyStatus not in ('C', 'S') and" +
           IsLentAfterTerm(granted) + "))) ";
}

QString GrantedOn(const QString& loan, const QString& day)
{
    return "(select max(Date) from Loan join InsuranceTransaction on TransactionInternalNo = LoanInternalNo where Type = 'PLN' "
           "and PolicyPropInternalNo = " +
           loan + ".PolicyPropInternalNo and Date <= " + day + ")";
}

void PostLoans(Database& db, const Keys& policies)
{
    db.Transaction([&] {
        for (const Keys& some : InParts(policies, 200)) {
            Belongings loans(db, "Loan", "PolicyPropInternalNo", some);
            if (!loans.Count()) continue;    // as of most policies
            Belongings deposits(db, "InterestPayment", "PolicyPropInternalNo", some);
            Keys keys;
            for (int i = 0; i < loans.Count(); ++i) keys.insert(loans.At(i).Int("LoanInternalNo"));
            Belongings dues(db, "LoanInterestDue", "LoanInternalNo", keys);
            const auto terms = ReadTermsOfLife(db, some);
            for (const int policy : some) {
                Rows stored;
                for (const Row& loan : loans.Of(policy)) {
                    const Rows& its = dues.Of(loan.Int("LoanInternalNo"));
                    stored.insert(stored.end(), its.begin(), its.end());
                }
                const Rows chain = Chain(loans, loans.Of(policy), deposits.Of(policy));
                KeepEnds(chain, terms.value(policy));
                KeepInterest(db, dues, stored, chain, deposits.Of(policy));
            }
            Write(db, {&loans, &dues});
        }
    });
}

}
