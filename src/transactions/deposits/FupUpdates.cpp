/*
 * Turns the new FUP dates that the caller hands over into premium deposits, one policy after
 * another. Each policy is read afresh, compared with the date the user saw, and entered through a
 * single deposit form that is refreshed between policies. A policy that can't be paid goes into
 * the returned list, while a database error on one whose FUP still stands ends the run.
 */
#include "transactions/deposits/FupUpdates.h"
#include "clients/policies/TdmPolicy.h"
#include "ledger/Ledger.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "transactions/deposits/DepositRules.h"
#include "transactions/deposits/PremiumDeposit.h"

static bool HasPaidToday(int policy)
{
    return Db().Int("select count(*) from PremiumDeposit join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo "
                    "where PolicyPropInternalNo = :policy and DepositType = 'P' and Date = :today",
                    {{"policy", policy}, {"today", Today()}});
}

QStringList SaveFupUpdates(const std::vector<NewFup>& updates)
{
    Progress progress("Saving FUP", std::ssize(updates));
    EntityModule deposit(Db(), PremiumDeposit());
    ledger::NoteReturns(Db());
    // False if the policy is not behind, has another date than the user has seen or a deposit of today already, if he says No to it, or if the date
    // is no news.
    const auto save = [&](const NewFup& update, const TdmPolicy& policy) {
        // Counts the dues before the new date, since that one stays unpaid: with dues on 1 Jan, 1
        // Apr and 1 Jul, a new FUP of 1 Jul pays two.
        const int count = policy.CountUpTo(update.NewFUPDate.addDays(-1));
        if (HasPaidToday(update.PolicyPropInternalNo)) return false;
        if (policy.Dues.empty() || policy.FUP >= Today() || update.NewFUPDate < policy.FUP || (update.seen.isValid() && policy.FUP != update.seen))
            return false;
        if (!count) return ledger::SettleReturns(Db(), update.PolicyPropInternalNo);
        progress.SetText("Saving FUP of Policy No " + policy.PolicyNo);
        deposit.FormRefresh();
        const Row paid = deposit.Set().Current();
        paid["PaidWhenDue"] = true;
        paid["PolicyPropInternalNo"] = update.PolicyPropInternalNo;
        try {
            paid["NoOfInstallment"] = count;
            for (const char* fee : {"LateFee", "LateFeeServiceTax"}) paid[fee] = Money();
            deposit.FormSave();
            ledger::SettleReturns(Db(), update.PolicyPropInternalNo);
            return true;
        } catch (const NotAhead&) {
            return false;
        } catch (const DatabaseError& refusal) {
            // Read again, because `policy` holds the state from before the save. If the FUP still
            // stands, nobody else has paid, so the error is passed on with the policy number.
            if (TdmPolicy(update.PolicyPropInternalNo).FUP == policy.FUP)
                throw DatabaseError{"Policy No " + policy.PolicyNo + " : " + refusal.message};
            return false;    // Another desk has just paid it.
        }
    };
    QStringList skipped;
    for (const NewFup& update : updates) {
        const TdmPolicy policy(update.PolicyPropInternalNo);
        if (!save(update, policy)) skipped << policy.PolicyNo;
        progress.Step();
    }
    return skipped;
}
