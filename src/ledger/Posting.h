#pragma once
#include "ledger/Records.h"
#include "ledger/Schedule.h"

// What is kept of a policy beside its premiums whenever these are posted.
namespace ledger {

// The units that deposits have bought.
void KeepUnits(Database& db, RecordSet& units, Row policy, const std::vector<Row>& stored, const std::vector<Row>& deposits);

// What stood on the policy before each of its conversions. The policy still has the terms of its last posting; its pension becomes that of the new
// ones.
void KeepHistory(RecordSet& history, Row policy, const std::vector<Row>& stored, const std::vector<Row>& conversions, const Schedule& made);

}
