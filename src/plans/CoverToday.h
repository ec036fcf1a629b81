#pragma once
#include "platform/data/RecordSet.h"

// What stored policies cover today, for the limits that count it.
namespace plans {

// Gives policies the sums that hold until the first premium of a conversion falls due. The ledger, which knows them, puts itself here.
extern std::function<void(Database& db, const std::vector<Row>& policies)> setSumsInForce;

// The policies p that meet a condition, with plan and sums. Ended: they cover nobody any more.
std::unique_ptr<RecordSet> PoliciesToday(const QString& condition, const Values& values);
Money AccidentCoverToday(const QString& condition, const Values& values);
// Of the riders r on them that have not ended. A conversion doesn't name the riders, and none covers more than what it has left of the policy.
Money RiderCoverToday(const QString& condition, Values values);

}
