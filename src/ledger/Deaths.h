#pragma once
#include "ledger/Records.h"

// Who has died, by the death claims on his policies, and whom he has left.
namespace ledger {

// May this row tell that somebody has died, or that he lives after all?
bool ConcernsDeaths(Row row);
// A claim on a couple's policy names who has died. If he never was one of the couple, it was the one who takes his place.
void PutDeathsRight(Database& db, const std::vector<Row>& written);

// Notes the day of each death and the widow. Returns the policies that may stand in another way now: those on which one of these people is a life or
// pays the premiums. Post them, or the ledger judges them by the former deaths.
Keys FollowDeaths(Database& db);
// Whom the dead of a family have widowed is worked out anew whenever one of its people is written or moved, whatever has changed.
void FollowPeople(Database& db, const std::vector<Row>& written);

}
