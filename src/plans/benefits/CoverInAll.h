#pragma once
#include "plans/Policy.h"

namespace plans {
class TDMPlan;
struct PlanTraits;

// The policy with another accident cover for the premium that it pays. Where the tariff has no rate, the sum costs what covers leave of the premium,
// so the price of what has gone stays, as that of a rider.
BenefitArgs WithAccidentCover(const TDMPlan& plan, const BenefitArgs& args, Money amount);
// The policy with the covers that it has beside its sum assured on the as-on date. Term riders end with the premiums; of its accident cover a
// reduced policy keeps the share that was paid for, and a lapsed one nothing, nor a loyalty addition.
BenefitArgs WithCoversLeft(const TDMPlan& plan, BenefitArgs args);
// What the heirs get in all when the holder dies on the as-on date. Nearly all plans pay it at once, as their claim; a few pay later.
Money CalcCoverInAll(const TDMPlan& plan, const BenefitArgs& args);
// The same where the second figure of illustrations counts, which includes the accident cover.
Money CalcAccidentCoverInAll(const TDMPlan& plan, const BenefitArgs& args);
// What follows the claim, with its days: an income in some plans, the rest of a pension that is sure for some years, and the maturity value.
std::vector<Flow> PaidAfterClaim(const TDMPlan& plan, const BenefitArgs& args);
// Whether the plan's maturity is paid after a death, too. Pensions have none.
bool MaturesAfterClaim(const PlanTraits& plan);

}
