#pragma once
#include "platform/entity/EntityModule.h"

// Premiums received for policies of the agent's book.
Entity PremiumDeposit();

// Begins the deposit of a policy's premiums that are due today.
void BeginDeposit(EntityModule& module, int policyPropInternalNo);
// The dialog for that.
void DepositPremiums(Screens& screens, int policyPropInternalNo);
// The dialog of a stored deposit, to enter on which day its cheque came back unpaid.
void ReturnCheque(Screens& screens, int premiumDepositInternalNo);

// The policy that a record belongs to, while a premium can be paid for it; else 0.
int PolicyWithPremiumsDue(Row shown);
