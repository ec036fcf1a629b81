#pragma once
#include "plans/Policy.h"

namespace plans {
class TDMPlan;
}

namespace ledger {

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
