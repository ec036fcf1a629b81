#include "transactions/screens.h"
#include "platform/data/Screens.h"
#include "transactions/PremiumDeposit.h"

void AddTransactionScreens(Screens& screens)
{
    for (const auto entity : {PremiumDeposit, ChequeReturn}) screens.Add(entity());
}
