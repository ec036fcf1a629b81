#pragma once
#include "plans/Policy.h"
#include <map>

class Database;
class Row;

namespace plans {
class TDMPlan;
}

namespace ledger {

// The place of a document among others of its policy. Those of one day follow each other as they were entered, in the order of their keys.
struct Place {
    QDate day{};
    int document = 0;
    std::strong_ordering operator<=>(const Place&) const = default;
};

constexpr int monthsAhead = 2;    // Interest can be paid so long before it falls due.
struct InterestDue {
    QDate date{};
    Money amount{};
    int loan = 0;
    Place receipt{};    // that has paid it
    bool IsPaid() const { return receipt.document; }
    bool IsPaidInTime() const { return IsPaid() && date <= receipt.day.addMonths(monthsAhead); }
};

// The papers of the loans on a policy. Which receipt pays which interest follows from them alone, so that one that is corrected, moved or deleted
// leaves no trace.
struct LoanPapers {
    // It runs until the next one, which includes what is owed of it. What a deposit leaves of a loan is one under the deposit's own key.
    struct Loan {
        Money amount{};
        QDate grantedOn{};    // gives the rate, also of what a deposit has left
        QDate firstDue{};
        Money firstInstallment{}, remainingInstallment{};
    };
    std::map<Place, Loan> loans{};
    std::map<Place, int> receipts{};    // with the number of their instalments
    QDate end{};                        // of the last loan

    // What is paid, and what the last loan still asks for. A receipt pays the first dues that are open on the loan of its day, up to two months
    // ahead. Where none is, it has paid what was owed on the loans before, or else what comes next.
    std::vector<InterestDue> Dues() const;
    QDate PaidUpTo(Place place) const;    // The last due that the receipts until then have paid.
    void Remove(int document);
    LoanPapers Before(Place place) const;
};
LoanPapers ReadLoanPapers(Database& db, int policy);
// The same from the rows of loans and of deposits.
LoanPapers LoanPapersOf(const std::vector<Row>& loans, const std::vector<Row>& deposits);

// What the insurer takes off a maturity: the loan, unless it was repaid since, and the interest that is overdue today or falls due on that day, since
// nobody pays that before. Money that is lent anew on cover that goes on isn't taken off, and a death claim that came first has settled all.
struct LoanDebt {
    Money loan{}, interest{};
};
QHash<int, LoanDebt> ReadDebtsAtMaturity(Database& db, const QVariantList& policies);    // by their keys, of those that owe something

// What is lent on a policy on a day, or left of a loan by a repayment then. Its interest falls due on the half-yearly dates of the policy.
struct Lent {
    const plans::TDMPlan* plan = nullptr;
    QDate commencement{}, day{};
    Money amount{};
    QDate grantedOn{};    // gives the rate of what is left; else it is that of the day

    // The first of these dates after the day. What was paid some weeks ahead isn't asked for again.
    QDate FirstDue(QDate paid = {}) const;
    // What an instalment comes to that falls due then.
    Money InterestOn(QDate due) const;
};

// Up to when interest falls due on a loan: the day on which the policy matures. Some plans go on covering the life, and lend after that day, too.
QDate LoanEnd(const plans::TPolicyDetail& policy, QDate matures, QDate granted);

// For a query on the policy p and its header t: the condition that a loan `granted` then is one of those after the term.
QString IsLentAfterTerm(const QString& granted);
// The condition that its holder still owes interest by :today, on a loan that was `granted` then.
QString OwesInterest(const QString& granted);

// For a query on a policy's loan, or the policy itself, under that name: when the insurer granted the loan that ran on a day. Interest is charged at
// the rate of then, also on what a deposit has left of the loan, though that is dated by the deposit.
QString GrantedOn(const QString& loan, const QString& day);

}
