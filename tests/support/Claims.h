#pragma once
#include "ledger/Deaths.h"
#include "support/TestDatabase.h"

// For tests that write claims past the save.

// Lets the ledger follow them as after a save: who has died, and what that has ended.
inline void FollowClaims(Database& db) { ledger::SetStatus(db, ledger::FollowDeaths(db)); }

inline void PutClaim(Database& db, int key, int policy, const char* type, QDate date, const QVariant& died = {})
{
    Put(db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", date}, {"Type", "CLA"}, {"No", QString::number(key)}});
    Put(db, "Maturity", {{"MaturityInternalNo", key}, {"PolicyPropInternalNo", policy}, {"MaturityType", type}, {"DiedInternalNo", died}});
    FollowClaims(db);
}
