#include "ledger/Follow.h"
#include "ledger/Ledger.h"
#include "platform/system/Today.h"

namespace ledger {

// Some older imports wrote a deposit in two rows, but it is one payment: its cheque comes back for both, and both are of one policy.
void FollowDeposit(Database& db, Row deposit)
{
    if (deposit.IsNew() || deposit.IsRemoved()) return;
    for (const QString column : {"BounceDate", "PaidWhenDue", "PolicyPropInternalNo"})
        if (Touched(deposit, column))
            db.Run("update PremiumDeposit set " + column + " = :now where PremiumDepositInternalNo = :deposit and PolicyPropInternalNo = :policy",
                   {{"now", deposit.Value(column)},
                    {"deposit", deposit.Value("PremiumDepositInternalNo")},
                    {"policy", deposit.Before("PolicyPropInternalNo")}});

    // The deposits entered until its cheque came back were for later premiums. On another policy it has never paid any.
    const bool isMoved = Touched(deposit, "PolicyPropInternalNo"), isReturned = deposit.Has("BounceDate"),
               wasReturned = !deposit.Before("BounceDate").isNull();
    if (!isMoved && isReturned == wasReturned) return;
    const QString latest = "(select max(later.PremiumDepositInternalNo) from PremiumDeposit as later where later.PolicyPropInternalNo = :policy "
                           "and later.DepositType = 'P' and later.PremiumDepositInternalNo > :deposit)";
    db.Run("update PremiumDeposit set ReturnedAfter = " + (isReturned && !isMoved ? latest : "null") +
               " where PremiumDepositInternalNo = :deposit and PolicyPropInternalNo = :policy",
           {{"deposit", deposit.Value("PremiumDepositInternalNo")}, {"policy", deposit.Value("PolicyPropInternalNo")}});
}

bool SettleReturns(Database& db, int policy)
{
    int settled = 0;
    db.Transaction([&] {
        settled = db.Run("update PremiumDeposit set ReturnedAfter = null where PolicyPropInternalNo = :policy and ReturnedAfter is not null",
                         {{"policy", policy}})
                      .numRowsAffected();
        if (settled) db.Tell({"PremiumDeposit"});
    });
    return settled > 0;
}

void NoteUnpaid(Database& db, const Keys& policies, QDate day)
{
    db.Transaction([&] {
        for (const Keys& some : InParts(policies, 5000))
            db.Run("update PremiumDue set UnpaidOn = :day where PolicyPropInternalNo in (:policies) and PremiumAmount > AdjustAmount "
                   "and DueDate <= :day and coalesce(UnpaidOn < :day, true)",
                   {{"day", day}, {"policies", List(some)}});
    });
}

void NoteReturns(Database& db)
{
    db.Transaction([&] {
        // What a bank or an employer collects is paid on its due day, though the insurer's next file doesn't have it yet. A bank debits it within two
        // weeks, and a week later a file has it. Where one still has the policy behind after that, the debit has come back.
        db.Run("update PremiumDue set UnpaidOn = null where UnpaidOn is not null and PremiumAmount > AdjustAmount and DueDate <= :today and "
               "exists (select 1 from PolicyProposal as p where p.PolicyPropInternalNo = PremiumDue.PolicyPropInternalNo and (p.Mode = 'S' or "
               "((p.ECS = 1 or p.Mode = 'E') and PremiumDue.UnpaidOn <= AddDays(p.LastUnPaidPremium, 21))))",
               {{"today", Today()}});
        db.Run("update PremiumDue set UnpaidOn = Day from (select PolicyPropInternalNo as Policy, max(BounceDate) as Day from PremiumDeposit "
               "join PolicyProposal using (PolicyPropInternalNo) where DepositType = 'P' and BounceDate is not null and Mode <> 'S' "
               "group by PolicyPropInternalNo) as returned where PolicyPropInternalNo = Policy "
               "and PremiumAmount > AdjustAmount and DueDate <= Day and coalesce(UnpaidOn < Day, true)");
    });
}

}
