#pragma once
#include "platform/entity/Screens.h"

// A loan that the insurer grants on a policy. It includes the policy's loan before it.
Entity Loan();
// A payment of interest on that loan, perhaps with a part or all of the loan itself.
Entity InterestPayment();
// An advance that the agent's own agency has taken.
Entity AgencyLoan();

// When interest first falls due on what is lent or left on a day: on the policy's next half-yearly date after it.
QDate FirstInterestDate(QDate commencement, QDate day);
// Begins today's payment of all the interest that is due on a policy's loan.
void BeginInterestPayment(EntityModule& module, int policyPropInternalNo);
// Opens the dialog for that payment.
void DepositLoanInterest(Screens& screens, int policyPropInternalNo);
