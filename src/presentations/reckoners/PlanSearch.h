#pragma once
#include "illustration/Illustration.h"

namespace presentations {

// What a client asks for: a sum assured or, without one, the most for a premium.
struct Wish {
    int holder;
    QString mode;
    int maxTerm;
    Money premium{}, sum{};
    bool withAccident = true;
    bool orSmallest = false;    // A plan that can't meet the wish is offered with the nearest sum that it takes.
    Money taxSlab{};
};

struct Answer {
    // The line with the longest term, and then the longest premium-paying term, that meets the wish. None if the plan doesn't sell the
    // longest term wished, objects, or has no rate.
    std::optional<illustration::Line> line{};
    bool lacksRates = false;
};
// `holder` is a line with the holder's lives loaded and today as commencement.
Answer BestLineOf(const plans::TDMPlan& plan, const Wish& wish, const illustration::Line& holder);
illustration::Line LineOfHolder(const Wish& wish);
// The plans on sale that are open to him, in their order, each with its category. Without a holder, all on sale.
std::vector<std::pair<const plans::TDMPlan*, QString>> PlansFor(const illustration::Line& holder);

}
