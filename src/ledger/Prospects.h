#pragma once
#include "platform/data/Database.h"

namespace ledger {

// What stays of a prospect when he becomes a client: his wedding, his own numbers at the office address, and where he lives as the permanent one.
struct KnownOfProspect {
    Values client{}, office{}, permanent{};
};
// Empty for who is no prospect.
KnownOfProspect GetKnownOfProspect(Database& db, int member);

}
