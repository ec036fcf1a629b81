#pragma once
#include "platform/data/Money.h"

namespace plans {
class TDMPlan;
struct BenefitArgs;

// In the last months of some policies the formula of their surrender value gives more than waiting for the maturity does: it doesn't take off what
// was paid out, or it counts bonus that a reduced policy never gets. No client may be told so.
//
// The value, or all that the policy still pays in life after its as-on date, if that is less. Nothing limits the value of a policy that has matured,
// of funds and pensions, of plans that cover the life after the term or pay nothing at its end, nor where the tariff lacks rates or guaranteed
// additions for what is to come.
Money AtMostLeftInLife(const TDMPlan& plan, const BenefitArgs& args, Money value);

}
