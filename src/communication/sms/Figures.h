#pragma once
#include "ledger/Payers.h"
#include "platform/data/NamedValues.h"

// The figures that messages name and that no query can give, since they come from the plans. A plan without a module gives 0.
namespace sms {

// What a message says in place of an amount that rests on missing rates: it has no room for a note.
inline const QString notAvailable = "n/a";

// From PlanInternalNo, DOC, LoanDate, GrantedOn, DueDate, PrincipalAmount, InterestAmount and NoOfInterestPending: sets LateFee and NetDueAmount.
// The late fee is what the plan's interest has grown beyond the instalments up to the due date, or up to today if that is over.
// NetDueAmount is what it costs to repay the loan on that day, with the interest since its last due.
void AddLoanLateFee(NamedValues& loan, QDate firstUnpaid);

// Whether a premium is paid by ECS. A conversion may have changed that for later ones. What an employer has left unpaid, the bank doesn't take.
bool IsPaidByBank(const QString& policyNo, QDate due);
// When the bank next takes such a premium. A debit that failed is tried again a month later. There is no such day once the policy has lapsed or was
// reduced: what it costs to revive it, the client pays himself.
QDate GetDebitDay(const QString& policyNo, QDate due);
// What it takes on that day of the policy of a row: also what it has failed to take before, with the late fee of that day. Empty: the row lacks the
// policy's key, or nothing is taken then.
plans::Arrears GetDebit(const NamedValues& row, QDate debitDay);
// A row that asks for the premiums of a stored policy up to its DueDate: once for each who pays some of them, with what he owes. What the employer
// pays is left out where there is more. Of one payer the row stays as it is.
std::vector<NamedValues> ForEachPayer(const NamedValues& row);
// What some policies still have to pay.
class OpenPremiums {
public:
    OpenPremiums(const QVariantList& policies, QDate upTo);
    // What messages say of the next premium, as a part of a sentence, since some policies have none: "unpaid since 13/12/2026". Nobody is to pay at
    // the counter what his bank or employer pays.
    QString Next(int policy) const;
    // Whether time has changed what a message about this due says that was written on an earlier day: today's would name another sum, or the debit
    // is over.
    bool HaveChanged(int policy, QDate due, QDate writtenOn) const;

private:
    QHash<int, plans::UnpaidPolicy> unpaid;
    ledger::PremiumPayers payers;
};
// The next premium of each policy, in the words of a message.
QHash<int, QString> NextDues(const QVariantList& policies);
// Gives a row what is owed, and the last due date of it, under the names that messages know.
void SetOwed(NamedValues& row, const plans::Arrears& owed);

// Completes the row of a schedule's list. Each computation runs only where the list has all its columns. What is owed counts up to the row's
// DueDate; alone, it is only what falls due on that day.
// Tax, late fee, net premium and ECS date, where they are empty. False: nothing is owed on the policy any more.
bool AddPremiumFigures(NamedValues& row, bool alone = false);
void AddLoanFigures(NamedValues& row, bool alone = false);
// What the policy pays on its MaturityDate. False: there is nothing to tell of it.
bool AddMaturityAmount(NamedValues& row);

}
