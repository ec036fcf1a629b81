#pragma once
#include "ledger/Loans.h"
#include "worth/Worth.h"

// A few plans go on paying after the death claim has closed the policy: an income, the rest of a pension that is sure for some years, the maturity.
// Whoever lists or takes such payments asks here. The rows are those that Worth takes.

struct HeirsPayment {
    QDate date;
    Figure amount;
    bool isPriceBack = false;    // What a pension for a couple cost, paid when both have died.
};
std::vector<HeirsPayment> PaidToHeirs(Row policy);    // Nothing for nearly all policies.
std::vector<HeirsPayment> PaidToHeirs(int policy);

// The widow or widower who gets the pension of a holder who has died; 0 if nobody does.
int PensionGoesOnFor(int policy);

// What the policy pays on that day, in life or to the heirs.
Figure PaidOn(Row policy, QDate date);
Figure PaidOn(int policy, QDate date);
// The cheque for it: in whole rupees, less the loan with its interest.
Figure Cheque(Figure paid, const ledger::LoanDebt& owed);

// The death after which a claim has closed the policy. Of a couple the first one counts. Each death is one day, however late this claim was paid.
QDate ClosedByDeathOn(Row policy);
// The last day on which the policy stood as in life. None, unless a death claim has closed it, or one on another policy tells that it is left to
// claim.
QDate DayOfDeath(Row policy);
