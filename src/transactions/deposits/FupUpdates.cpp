#include "transactions/deposits/FupUpdates.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Modes.h"
#include "platform/system/Signals.h"
#include "platform/system/Today.h"
#include "transactions/deposits/PremiumDeposit.h"

void SaveFupUpdates(const std::vector<NewFup>& updates)
{
    TSignalClient bus;
    EntityModule deposit(Db(), PremiumDeposit());
    const auto save = [&](const NewFup& update, int percent) {
        const TdmPolicy policy(update.PolicyPropInternalNo);
        const bool isBehind = !policy.Dues.empty() && policy.FUP < Today();
        const int count = GetDueInstalmentCount(policy.Mode, policy.FUP, update.NewFUPDate.addDays(-1));
        if (!isBehind || count <= 0 ||
            Db().Int("select count(*) from PremiumDeposit join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo "
                     "where PolicyPropInternalNo = :policy and Date = :today",
                     {{"policy", update.PolicyPropInternalNo}, {"today", Today()}}))
            return;
        bus.Send(Signal::ShowProgress, "Saving FUP of Policy No " + policy.PolicyNo, percent);
        deposit.FormRefresh();
        deposit.Set().Current()["PolicyPropInternalNo"] = update.PolicyPropInternalNo;
        deposit.Set().Current()["NoOfInstallment"] = count;
        deposit.FormSave();
    };
    try {
        for (size_t i = 0; i < updates.size(); ++i) save(updates[i], int(100 * i / updates.size()));
    } catch (...) {
        bus.Send(Signal::ShowProgress, {}, 100);
        throw;
    }
    bus.Send(Signal::ShowProgress, {}, 100);
}
