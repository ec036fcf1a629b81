#include "transactions/deposits/FupUpdates.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Modes.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "transactions/deposits/PremiumDeposit.h"

int SaveFupUpdates(const std::vector<NewFup>& updates)
{
    Progress progress("Saving FUP", std::ssize(updates));
    EntityModule deposit(Db(), PremiumDeposit());
    int skipped = 0;
    const auto save = [&](const NewFup& update) {
        const TdmPolicy policy(update.PolicyPropInternalNo);
        const bool isBehind = !policy.Dues.empty() && policy.FUP < Today();
        const int count = GetDueInstalmentCount(policy.Mode, policy.FUP, update.NewFUPDate.addDays(-1));
        if (!isBehind || count <= 0 ||
            Db().Int("select count(*) from PremiumDeposit join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo "
                     "where PolicyPropInternalNo = :policy and Date = :today",
                     {{"policy", update.PolicyPropInternalNo}, {"today", Today()}}))
            return void(++skipped);
        progress.SetText("Saving FUP of Policy No " + policy.PolicyNo);
        deposit.FormRefresh();
        deposit.Set().Current()["PolicyPropInternalNo"] = update.PolicyPropInternalNo;
        deposit.Set().Current()["NoOfInstallment"] = count;
        deposit.FormSave();
    };
    for (const NewFup& update : updates) {
        save(update);
        progress.Step();
    }
    return skipped;
}
