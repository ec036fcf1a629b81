#pragma once
#include "ledger/Records.h"
#include "ledger/Schedule.h"

// What is kept of a policy beside its premiums whenever these are posted.
namespace ledger {

// The units that deposits have bought.
void KeepUnits(Database& db, RecordSet& units, Row policy, const std::vector<Row>& stored, const std::vector<Row>& deposits);

// The terms of a converted policy by period. Its own row gets those of its first unpaid premium.
void KeepPeriods(RecordSet& periods, Row policy, const std::vector<Row>& stored, const Schedule& made);

// What stood on the policy before each of its conversions.
void KeepHistory(RecordSet& history, Row policy, const std::vector<Row>& stored, const std::vector<Row>& conversions, const Schedule& made);

}
