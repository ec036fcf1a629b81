#include "transactions/screens.h"
#include "platform/entity/Screens.h"
#include "transactions/deposits/PremiumDeposit.h"

void AddTransactionScreens(Screens& screens)
{
    screens.Add(PremiumDeposit());
    // Who goes from a policy to its deposits wants to pay what is due; only when nothing is, he sees the last one.
    screens.openRelated = [&screens, open = screens.openRelated](const QString& entity, Row shown) {
        const int policy = entity == "PremiumDeposit" ? PolicyWithPremiumsDue(shown) : 0;
        policy ? DepositPremiums(screens, policy) : open(entity, shown);
    };
}
