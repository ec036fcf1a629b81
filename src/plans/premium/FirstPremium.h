#pragma once
#include "platform/data/Money.h"

namespace plans {

// What the first year of a policy has cost, where later ones cost so much. The rules of a plan go by the first.
Money FirstPremium(int plan, Money later);

}
