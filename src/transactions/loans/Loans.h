#pragma once
#include "ledger/Loans.h"
#include "platform/entity/Screens.h"

struct TdmPolicy;

// A loan that the insurer grants on a policy. It includes the policy's loan before it.
Entity Loan();
// A payment of interest on that loan, perhaps with a part or all of the loan itself.
Entity InterestPayment();
// An advance that the agent's own agency has taken.
Entity AgencyLoan();

// The loan that a document of the policy finds on its day, whatever was entered for later: the latest one before it, which a newer loan includes and
// a deposit repays. What a deposit left of a loan counts from the day of the deposit.
struct PreviousLoan {
    Money amount{};
    QDate date{}, grantedOn{};    // Its rate is that of the day on which the insurer granted it.
    std::vector<ledger::InterestDue> unpaid{};
    QDate paidUpTo{};    // the last due that is paid
};
PreviousLoan FindPreviousLoan(int policyPropInternalNo, int document, QDate day);

// The interest that has run on the loan by a day. The document itself pays so many dues.
Money InterestOwed(const TdmPolicy& policy, const PreviousLoan& loan, QDate day, int paidNow = 0);

// Refuses a first due date of a loan, or of what a deposit leaves of it, that can't be: interest would be asked for a century, or never.
void CheckFirstInterest(Row document);
// Begins today's payment of all the interest that is due on a policy's loan.
void BeginInterestPayment(EntityModule& module, int policyPropInternalNo);
// Opens the dialog for that payment.
void DepositLoanInterest(Screens& screens, int policyPropInternalNo);
