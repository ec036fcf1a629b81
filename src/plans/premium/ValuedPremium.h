#pragma once
#include "plans/Plan.h"

namespace plans {

// Surrender value and loan count what the sum assured alone costs, so the policy is left with that premium, and without accident cover and
// riders. Where the tariff has no rate, their price is taken off what the policy pays.
void UseValuedPremium(const TDMPlan& plan, TPolicyDetail& policy);

// What its withdrawals leave of the sum assured, in plans where each one surrenders a part of it.
Money SumLeft(const TDMPlan& plan, const BenefitArgs& policy);

}
