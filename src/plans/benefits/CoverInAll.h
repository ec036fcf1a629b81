#pragma once
#include "platform/data/Money.h"

namespace plans {
class TDMPlan;
struct BenefitArgs;

// What the heirs get in all when the holder dies on the as-on date. Nearly all plans pay it at once, as their claim; a few pay later.
Money CalcCoverInAll(const TDMPlan& plan, const BenefitArgs& args);
// The same where the second figure of illustrations counts, which includes the accident cover.
Money CalcAccidentCoverInAll(const TDMPlan& plan, const BenefitArgs& args);

}
