#pragma once
#include "ledger/Deaths.h"
#include "support/TestDatabase.h"

// For tests that write claims and policies past the save.

// Lets the ledger follow them as after a save: who has died, and what that has ended.
inline void FollowClaims(Database& db)
{
    ledger::Keys policies = ledger::FollowDeaths(db);
    db.Run("update Member set DiedOn = null");    // Who is his widow may have changed, too.
    policies.merge(ledger::FollowDeaths(db));
    ledger::SetStatus(db, policies);
}

// When policies and their funds end, for tests that say themselves which status a policy has.
inline void FollowDates(Database& db)
{
    std::map<QString, QVariantList> letters;
    for (QSqlQuery policy = db.Run("select PolicyPropInternalNo, PolicyStatus from PolicyProposal"); policy.next();)
        letters[policy.value(1).toString()] << policy.value(0);
    ledger::SetStatus(db);
    for (const auto& [letter, policies] : letters)
        db.Run("update PolicyProposal set PolicyStatus = :letter where PolicyPropInternalNo in (:policies)",
               {{"letter", letter}, {"policies", policies}});
}

inline void PutClaim(Database& db, int key, int policy, const char* type, QDate date, const QVariant& died = {})
{
    Put(db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", date}, {"Type", "CLA"}, {"No", QString::number(key)}});
    Put(db, "Maturity", {{"MaturityInternalNo", key}, {"PolicyPropInternalNo", policy}, {"MaturityType", type}, {"DiedInternalNo", died}});
    FollowClaims(db);
}
