#pragma once
#include "platform/data/Entity.h"

// Premiums received for policies of the agent's book.
Entity PremiumDeposit();
// The same, opened to enter on which day the cheque came back unpaid.
Entity ChequeReturn();

// Begins the deposit of a policy's premiums that are due today.
void BeginDeposit(EntityModule& deposit, int policyPropInternalNo);
