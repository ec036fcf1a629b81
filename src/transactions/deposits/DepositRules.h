#pragma once
#include "platform/entity/Entity.h"
#include "platform/system/Errors.h"

struct TdmPolicy;

// The user doesn't want to deposit a premium that falls due later.
struct NotAhead : Abort {};

// What follows from the fields of a premium deposit, and what it must pass.
namespace deposit {

std::vector<entity::Rule> Rules();
void Check(Row deposit);
// Says so when the policy just chosen takes no premiums, or when they can't be priced.
void WarnOfPolicy(Row deposit);

// Nobody has entered the day of what the insurer told of, so the client may have paid other premiums on that day. Of two stored deposits, each may
// have a receipt of its own: older books have several of one day. And what is paid after a conversion is no part of a deposit from before it.
bool IsAnotherPayment(Row deposit, Row stored);
bool IsTopUp(Row deposit);
bool TakesPremiums(const TdmPolicy& policy);
// Refuses a deposit whose amounts were worked out from dues that have changed since.
void Recheck(Row deposit);

}
