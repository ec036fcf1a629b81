#pragma once
#include "platform/entity/Entity.h"

struct TdmPolicy;

// What follows from the fields of a premium deposit, and what it must pass.
namespace deposit {

std::vector<entity::Rule> Rules();
void Check(Row deposit);
// Says so when the policy just chosen takes no premiums, or when they can't be priced.
void WarnOfPolicy(Row deposit);

bool IsTopUp(Row deposit);
bool TakesPremiums(const TdmPolicy& policy);
// Refuses a deposit whose amounts were worked out from dues that have changed since.
void Recheck(Row deposit);

}
