#include "ledger/Loans.h"
#include "core/PolicyStatus.h"
#include "ledger/Records.h"
#include "plans/Plan.h"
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

struct InterestDue {
    QDate date{};
    size_t loan = 0;    // its place in the chain
    Money amount{};
    Row payer{};    // the deposit
};

// Interest falls due every half year until the last loan ends.
std::vector<InterestDue> Schedule(const Rows& chain)
{
    std::vector<InterestDue> dues;
    for (size_t i = 0; i < chain.size(); ++i) {
        const QDate first = chain[i].Date("FirstUnpaidLoanInstallmentDate"), end = chain.back().Date("ToDate");
        if (!first.isValid() || chain[i].Amount("Amount") <= 0) continue;
        for (int months = 0; first.addMonths(months) <= end; months += 6)
            dues.push_back({first.addMonths(months), i, chain[i].Amount(months ? "RemainingInstallment" : "FirstInstallment")});
    }
    return dues;
}

QDate MonthOf(QDate due) { return due.addDays(1 - due.day()); }    // February may have cut its day.

// Each deposit pays the first dues that are open on its day, of the loan that ran then, and none more than two months ahead. Where that leaves some
// of its instalments, it has paid what was owed on the loan before. `kept` names the deposit of each due that was paid and isn't among these.
void Pay(std::vector<InterestDue>& dues, const Rows& chain, Rows deposits, const std::multiset<int>& kept)
{
    std::ranges::stable_sort(deposits, {}, [](Row deposit) { return deposit.Date("Date"); });
    std::set<QDate> paid;
    size_t running = 0;
    for (const Row& deposit : deposits) {
        const QDate day = deposit.Date("Date"), ahead = day.addMonths(2);
        const int key = deposit.Int("InterestPaymentInternalNo");
        const auto isBefore = [&](Row loan) { return std::pair(loan.Date("Date"), loan.Int("LoanInternalNo")) < std::pair(day, key); };
        while (running + 1 < chain.size() && isBefore(chain[running + 1])) ++running;
        const auto firstOpen = [&](size_t loan, QDate last) {
            return std::ranges::find_if(
                dues, [&](const InterestDue& due) { return due.loan == loan && due.date <= last && !paid.contains(MonthOf(due.date)); });
        };
        for (int left = deposit.Int("NoOfInstallment") - int(kept.count(key)); left > 0; --left) {
            auto due = firstOpen(running, ahead);
            for (size_t loan = running; due == dues.end() && loan > 0;) due = firstOpen(--loan, ahead);
            if (due == dues.end()) due = firstOpen(running, QDate(9999, 12, 31));
            if (due == dues.end()) break;
            due->payer = deposit;
            paid.insert(MonthOf(due->date));
        }
    }
    // What is open when a loan is closed is settled by the document that closes it.
    const bool runs = !chain.empty() && !chain.back().Has("InterestPaymentInternalNo");
    std::erase_if(dues,
                  [&](const InterestDue& due) { return !due.payer && (!runs || due.loan + 1 < chain.size() || paid.contains(MonthOf(due.date))); });
}

void KeepInterest(Database& db, RecordSet& dues, const Rows& stored, const Rows& chain, const Rows& deposits)
{
    const QString payer = "InterestPaymentInternalNo";
    std::vector<InterestDue> schedule = Schedule(chain);
    std::map<QDate, Row> known;
    std::multiset<int> kept;
    for (const Row& due : stored) {
        const QDate month = MonthOf(due.Date("DueDate"));
        const bool isPaid = std::ranges::any_of(deposits, [&](Row deposit) { return deposit.Int(payer) == due.Int(payer); });
        // In older books the first due date of a loan may have been moved on with each payment.
        if (isPaid && !chain.empty() && std::ranges::none_of(schedule, [&](const InterestDue& asked) { return MonthOf(asked.date) == month; }))
            kept.insert(due.Int(payer));
        else if (!known.try_emplace(month, due).second)
            dues.Remove(due);
    }
    Pay(schedule, chain, deposits, kept);
    for (const InterestDue& now : schedule) {
        const auto found = known.extract(MonthOf(now.date));
        const Row due = found ? found.mapped() : dues.Add();
        if (!found) due["LoanInterestDueInternalNo"] = db.GetNextId("LoanInterestDue");
        due["LoanInternalNo"] = chain[now.loan].Value("LoanInternalNo");
        due["DueDate"] = now.date;
        due["Amount"] = QVariant::fromValue(now.amount);
        for (const char* column : {"InterestPaymentInternalNo", "InterestPaymentDetailInternalNo"})
            due[column] = now.payer ? now.payer.Value(column) : QVariant();
    }
    for (const auto& [month, due] : known) dues.Remove(due);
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
