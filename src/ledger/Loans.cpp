/*
 * Rebuilds the stored loans of policies from their loan papers and deposits, and works out which
 * deposit pays which half-yearly interest. Posting orders a policy's documents into a chain in
 * which each closes the one before, sets the end dates, and only then derives the interest dues
 * from both. The same calculation also runs on papers held in memory, without writing. Beside it
 * stand the rules for a loan's first due, interest and end, and the SQL for debts.
 */
#include "ledger/Loans.h"
#include "core/PolicyStatus.h"
#include "ledger/Records.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace ledger {
namespace {
using Rows = std::vector<Row>;

Place PlaceOf(Row document) { return {document.Date("Date"), document.Int(KeyOf(document.Table()))}; }

// What is left of a loan after a deposit that repays principal: a loan under the deposit's own key.
void KeepBalance(Row balance, Row deposit, Row loan)
{
    const QDate first = deposit.Date("FirstUnpaidLoanInstallmentDate");
    balance["LoanInternalNo"] = deposit.Value("InterestPaymentInternalNo");
    balance["PolicyPropInternalNo"] = deposit.Value("PolicyPropInternalNo");
    balance["Date"] = deposit.Date("Date");
    // A loan of 50,000 with 20,000 of principal repaid leaves 30,000. Zero is stored too; `Chain`
    // then closes such a loan by its own key.
    balance["Amount"] = loan.Amount("Amount") - deposit.Amount("Principal");
    balance["FirstUnpaidLoanInstallmentDate"] = first.isValid() ? first : deposit.Date("Date");
    balance["FirstInstallment"] = deposit.Amount("FirstInstallment");
    balance["RemainingInstallment"] = deposit.Amount("RemainingInstallment");
}

// The loans of a policy by date, each closed by the document that followed it: a newer loan, which includes it, or a deposit
// that repays principal.
Rows Chain(RecordSet& loans, const Rows& stored, const Rows& deposits)
{
    // Loans that aren't of type PLN are balances, stored under the key of their deposit. They are
    // reused, not treated as documents.
    std::map<int, Row> balances;
    std::map<Place, Row> documents;
    for (const Row& loan : stored)
        if (loan.Text("Type") == "PLN")
            documents[PlaceOf(loan)] = loan;
        else
            balances[loan.Int("LoanInternalNo")] = loan;
    for (const Row& deposit : deposits)
        if (deposit.Amount("Principal") > 0) documents[PlaceOf(deposit)] = deposit;
    Rows chain;
    for (const auto& [place, document] : documents) {
        Row loan = document;
        if (document.Table() == "InterestPayment") {
            // A repayment before the first loan has nothing to reduce. A balance stored for it
            // isn't extracted, so it is removed below.
            if (chain.empty()) continue;
            const auto known = balances.extract(place.document);
            loan = known ? known.mapped() : loans.Add();
            KeepBalance(loan, document, chain.back());
        }
        if (!chain.empty()) chain.back()["InterestPaymentInternalNo"] = place.document;
        chain.push_back(loan);
    }
    for (const auto& [key, balance] : balances) loans.Remove(balance);
    if (!chain.empty()) {    // one repaid in full closes itself
        const Row last = chain.back();
        // Null marks a loan that is still open, and `ReadDebtsAtMaturity` selects by it.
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

QDate MonthOf(QDate due) { return due.addDays(1 - due.day()); }    // February may have cut its day.

void KeepInterest(Database& db, RecordSet& dues, const Rows& stored, const Rows& chain, const Rows& deposits)
{
    std::map<QDate, Row> known;
    for (const Row& due : stored)
        if (!known.try_emplace(MonthOf(due.Date("DueDate")), due).second) dues.Remove(due);
    for (const InterestDue& now : LoanPapersOf(chain, deposits).Dues()) {
        // A due whose day, loan or amount has changed is found by its month and keeps its key.
        const auto found = known.extract(MonthOf(now.date));
        const Row due = found ? found.mapped() : dues.Add();
        if (!found) due["LoanInterestDueInternalNo"] = db.GetNextId("LoanInterestDue");
        due["LoanInternalNo"] = now.loan;
        due["DueDate"] = now.date;
        due["Amount"] = now.amount;
        const auto deposit = std::ranges::find(deposits, now.receipt.document, [](Row one) { return one.Int("InterestPaymentInternalNo"); });
        for (const char* column : {"InterestPaymentInternalNo", "InterestPaymentDetailInternalNo"})
            due[column] = now.IsPaid() ? deposit->Value(column) : QVariant();
    }
    for (const auto& [month, due] : known) dues.Remove(due);
}
}

// Walks the loans in order, lists what each asks for in `open`, and lets the receipts of its time
// take dues from the front of `open` or `owed`. Dues of former loans are returned only once a
// receipt pays them. The result follows the payments, not necessarily the dates.
std::vector<InterestDue> LoanPapers::Dues() const
{
    std::vector<InterestDue> dues, owed;    // `owed`: on the loans before
    QDate paid;
    auto receipt = loans.empty() ? receipts.end() : receipts.lower_bound(loans.begin()->first);
    for (auto loan = loans.begin(); loan != loans.end(); ++loan) {
        const auto& [place, terms] = *loan;
        std::vector<InterestDue> open;
        int months = 0;
        // Each date is counted from the first one, so a short month doesn't shift those after it:
        // 31 August, 28 February, 31 August.
        for (QDate due = terms.firstDue; terms.amount > 0 && due.isValid() && due <= end; due = terms.firstDue.addMonths(months += 6))
            if (MonthOf(due) > MonthOf(paid))    // It may have been paid ahead on the loan before.
                open.push_back({due, months ? terms.remainingInstallment : terms.firstInstallment, place.document});
        const auto next = std::next(loan);
        // The bound includes the next loan's own place. A balance shares day and key with its
        // deposit, so the instalments of that deposit still count for the loan it reduced.
        for (; receipt != receipts.end() && (next == loans.end() || receipt->first <= next->first); ++receipt)
            for (int left = receipt->second; left > 0; --left) {
                // A receipt of 10 January reaches dues up to 10 March on the current loan. If the
                // first open one is later, older debts come first; with none owed, it pays the
                // later one after all.
                const bool isInTime = !open.empty() && open.front().date <= receipt->first.day.addMonths(monthsAhead);
                std::vector<InterestDue>& from = isInTime || owed.empty() ? open : owed;
                if (from.empty()) break;
                from.front().receipt = receipt->first;
                // `paid` outlives the loan, so the next one doesn't ask again for a month already
                // covered.
                paid = std::max(paid, from.front().date);
                dues.push_back(from.front());
                from.erase(from.begin());
            }
        // They are owed until the next loan asks for interest itself.
        const auto isOwed = [&](const InterestDue& due) { return next == loans.end() || MonthOf(due.date) < MonthOf(next->second.firstDue); };
        std::ranges::copy_if(open, std::back_inserter(next == loans.end() ? dues : owed), isOwed);
    }
    return dues;
}

QDate LoanPapers::PaidUpTo(Place place) const
{
    QDate last;
    // The latest date needn't come last, as an older debt can be paid after a newer due.
    for (const InterestDue& due : Dues())
        if (due.IsPaid() && due.receipt <= place) last = std::max(last, due.date);
    return last;
}

void LoanPapers::Remove(int document)
{
    const auto isIt = [&](const auto& paper) { return paper.first.document == document; };
    std::erase_if(loans, isIt);
    std::erase_if(receipts, isIt);
}

LoanPapers LoanPapers::Before(Place place) const
{
    LoanPapers before = *this;
    // A document that is being moved to a later day still stands before `place`, where the cuts
    // below would miss it.
    before.Remove(place.document);
    before.loans.erase(before.loans.lower_bound(place), before.loans.end());
    before.receipts.erase(before.receipts.lower_bound(place), before.receipts.end());
    return before;
}

LoanPapers LoanPapersOf(const Rows& loans, const Rows& deposits)
{
    std::map<Place, Row> chain;
    for (const Row& loan : loans) chain[PlaceOf(loan)] = loan;
    LoanPapers papers;
    QDate grantedOn;
    for (const auto& [place, loan] : chain) {
        // A balance carries on the day of the last PLN loan: granted in 2020 and reduced in 2022,
        // it keeps the day of 2020.
        if (loan.Text("Type") == "PLN") grantedOn = place.day;
        papers.loans[place] = {loan.Amount("Amount"), grantedOn, loan.Date("FirstUnpaidLoanInstallmentDate"), loan.Amount("FirstInstallment"),
                               loan.Amount("RemainingInstallment")};
        papers.end = loan.Date("ToDate");
    }
    for (const Row& deposit : deposits) papers.receipts[PlaceOf(deposit)] = deposit.Int("NoOfInstallment");
    return papers;
}

LoanPapers ReadLoanPapers(Database& db, int policy)
{
    Belongings loans(db, "Loan", "PolicyPropInternalNo", {policy});
    if (!loans.Count()) return {};
    Belongings deposits(db, "InterestPayment", "PolicyPropInternalNo", {policy});
    return LoanPapersOf(loans.Rows(), deposits.Rows());
}

// Only the open loan of a policy counts. The status is coalesced since a comparison with null
// would drop a policy that has none.
QHash<int, LoanDebt> ReadDebtsAtMaturity(Database& db, const QVariantList& policies)
{
    // A due that February has cut to the 28th comes up to three days before the maturity.
    QSqlQuery loans = db.Run(R"(
        select p.PolicyPropInternalNo, n.Amount,
            (select earlier.Amount from Loan as earlier join InsuranceTransaction as t on t.TransactionInternalNo = earlier.LoanInternalNo
                where earlier.PolicyPropInternalNo = p.PolicyPropInternalNo and t.Date <= coalesce(p.MaturesOn, :today)
                order by t.Date desc, earlier.LoanInternalNo desc limit 1),
            (select sum(d.Amount) from LoanInterestDue as d
                where d.LoanInternalNo = n.LoanInternalNo and d.InterestPaymentInternalNo is null and d.DueDate <= coalesce(p.MaturesOn, :today)
                and (d.DueDate <= :today or DaysBetween(d.DueDate, p.MaturesOn) <= 3))
        from Loan as n join PolicyProposal as p on p.PolicyPropInternalNo = n.PolicyPropInternalNo
        where p.PolicyPropInternalNo in (:policies) and n.InterestPaymentInternalNo is null and coalesce(p.PolicyStatus, '') <> 'C')",
                             {{"policies", policies}, {"today", Today()}});
    const auto amount = [&](int column) { return Normal(Type::Money, loans.value(column)).value<Money>(); };
    QHash<int, LoanDebt> debts;
    // The smaller amount wins: 50,000 at maturity and 80,000 now counts as 50,000, but once repaid
    // down to 30,000 it counts as 30,000.
    while (loans.next())
        debts[loans.value(0).toInt()] = {std::min(amount(1), amount(2)), amount(3)};    // A loan that has grown since the maturity counts as it was.
    return debts;
}

QDate Lent::FirstDue(QDate paid) const
{
    const QDate from = std::max(day, plans::OnFullDay(commencement, paid)), next = GetNextHalfYearlyDate(commencement, from);
    // The lookup can return `from` itself. Asking again from a day later gives the date after it:
    // for a loan made on the half-yearly date 15 July, that is 15 January.
    return next == from ? GetNextHalfYearlyDate(commencement, from.addDays(1)) : next;
}

Money Lent::InterestOn(QDate due) const
{
    return plan && day.isValid() && due.isValid() ? plan->CalcLoanInterest(commencement, day, due, due, amount, grantedOn) : Money();
}

// Only a loan granted on or after maturity gets the longer end; one from before stops at maturity
// even if the cover goes on.
QDate LoanEnd(const plans::TPolicyDetail& policy, QDate matures, QDate granted)
{
    const plans::TDMPlan* plan = plans::FindPlan(policy.PlanInternalNo);
    const bool isCoveredLonger = plan && plan->traits.surrenderToAge && policy.Term > 0 && policy.HolderBirthDate.isValid();
    return isCoveredLonger && granted >= matures ? std::max(matures, plan->GetLoanDates(policy).to.addDays(1)) : matures;
}

// `granted` is pasted in as an SQL expression, not bound as a value. A term of 20 years counts as
// 240 months, and a term of zero never matches.
QString IsLentAfterTerm(const QString& granted) { return " (p.Term > 0 and " + granted + " >= AddMonths(t.Date, 12 * p.Term)) "; }

// Beyond not having ended, the policy must either run and not have matured, where a missing date
// counts as still to come, or have lent after its term. The query must bind :today.
QString OwesInterest(const QString& granted)
{
    return " (p.EndedOn is null and ((" + IsRunning() +
           "and coalesce(coalesce(p.MaturesOn, p.FundEndsOn) > :today, true)) "
           "or (p.PolicyStatus not in ('C', 'S') and" +
           IsLentAfterTerm(granted) + "))) ";
}

// Gives a subquery in brackets, null where no PLN loan is dated up to that day.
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
                // The dues of all its loans are pooled, since a month's due can pass from one loan
                // to another.
                for (const Row& loan : loans.Of(policy)) {
                    const Rows& its = dues.Of(loan.Int("LoanInternalNo"));
                    stored.insert(stored.end(), its.begin(), its.end());
                }
                const Rows chain = Chain(loans, loans.Of(policy), deposits.Of(policy));
                // The order matters: `Chain` settles the loans, `KeepEnds` writes ToDate, and
                // `KeepInterest` reads it as the last day for dues.
                KeepEnds(chain, terms.value(policy));
                KeepInterest(db, dues, stored, chain, deposits.Of(policy));
            }
            Write(db, {&loans, &dues});
        }
    });
}

}
