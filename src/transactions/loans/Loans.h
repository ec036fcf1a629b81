#pragma once
#include "platform/entity/Screens.h"

struct TdmPolicy;

// A loan that the insurer grants on a policy. It includes the policy's loan before it.
Entity Loan();
// A payment of interest on that loan, perhaps with a part or all of the loan itself.
Entity InterestPayment();
// An advance that the agent's own agency has taken.
Entity AgencyLoan();

// The loan that a document of the policy follows: the latest one before it, which a newer loan includes and a deposit repays. What a deposit left of
// a loan counts from the day of the deposit.
struct PreviousLoan {
    int key = 0;
    Money amount{};
    QDate date{}, grantedOn{};
    // The terms of its interest. Its rate is that of the day on which the insurer granted it.
    QDate firstDue{};
    Money firstInstallment{}, remainingInstallment{};
    bool isClosed = false;
};
PreviousLoan FindPreviousLoan(int policyPropInternalNo, int document, QDate day);

// The dues of that loan that the document finds open on its day, whatever was paid later. Once another document has closed the loan, the ledger keeps
// no unpaid ones: these have the amount here that the loan had agreed.
using OpenDues = std::map<QDate, std::optional<Money>>;
OpenDues FindOpenDues(int policyPropInternalNo, int document, const PreviousLoan& loan, QDate day);

// The interest that has run on the loan by a day, of which only the dues before the `unpaid` ones are paid.
Money InterestOwed(const TdmPolicy& policy, const PreviousLoan& loan, const OpenDues& unpaid, QDate day);

// When interest first falls due on what is lent or left on a day: on the policy's next half-yearly date after it. What was paid some weeks ahead
// isn't asked for again. The document itself pays it up to `paidNow`.
QDate FirstUnpaidInterest(int policyPropInternalNo, int document, QDate commencement, QDate day, QDate paidNow = {});
// Refuses a first due date of a loan, or of what a deposit leaves of it, that can't be: interest would be asked for a century, or never.
void CheckFirstInterest(Row document);
// Begins today's payment of all the interest that is due on a policy's loan.
void BeginInterestPayment(EntityModule& module, int policyPropInternalNo);
// Opens the dialog for that payment.
void DepositLoanInterest(Screens& screens, int policyPropInternalNo);
