#pragma once
#include "platform/entity/Screens.h"

// Premiums paid for a policy of another insurer.
Entity OtherPremiumDeposit();
// Opens the dialog for the premiums of such a policy that are due today.
void DepositOtherPremiums(Screens& screens, int otherPolicyInternalNo);
