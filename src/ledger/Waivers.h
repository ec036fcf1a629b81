#pragma once
#include "ledger/Records.h"
#include "ledger/Schedule.h"

// A rider on a child's policy insures its proposer for the premiums: from his death on they are waived. A death claim on any policy tells of it.
namespace ledger {

// Those premiums of a policy that were waived: they count as paid, but nobody pays them.
struct Waived {
    QDate first{}, last{};
    // A month's end may have cut its day.
    bool Has(QDate due) const { return first.isValid() && due.addDays(3) >= first && due <= last.addDays(3); }
};
QHash<int, Waived> ReadWaived(Database& db, const QVariantList& policies);

// What takes effect on the dues of these policies, by their keys.
std::map<int, Entry> ReadWaivers(Database& db, const Keys& policies);

// Notes on whose life each rider was once that has died, since another proposer may follow. Returns the policies on which it has changed.
Keys NameInsuredProposers(Database& db);

}
