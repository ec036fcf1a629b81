#pragma once
#include "plans/PlanTraits.h"
#include "plans/Policy.h"

// What several unit-linked plans have in common.
namespace plans {

std::vector<Refusal> OldestAtEntry(int age);    // nearest birthday

// Critical illness is charged from the fund, at rates by age alone.
void ChargeIllness(PlanTraits& t, int ratePlan);

// Charges are worked out once a year, from a monthly fee that bears no tax.
void ChargeOnceAYear(Unit& u, Money firstYear, Money later);
// In the first two years: 1 ‰ of the sum assured, 1,000 at most.
Money FirstYearsCharge(const TPolicyDetail& policy, int year);

// The rules of 2008: two years to revive a policy that lapses in its first three, which pays only its administration meanwhile. Later
// it ends when the fund falls below a premium.
void EndAfterRevivalPeriod(Unit& u, Base premium);

}
