#include "plans/benefits/LeftInLife.h"
#include "core/Amounts.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"

namespace plans {

// The tariff lacks the guaranteed additions of some plans without bonus, so what these pay in the end looks too small.
static bool KnowsAdditions(const TDMPlan& plan)
{
    const bool earnsThem = plan.traits.maturity.parts & WithAdditions && plan.traits.additions.form == Additions::PlanRow;
    return !earnsThem || plan.Row().WithProfit || plan.Row().GuranteedAddition > 0;
}

Money AtMostLeftInLife(const TDMPlan& plan, const BenefitArgs& args, Money value)
{
    const Timeline t(args, plan.traits);
    const bool goesOn = plan.traits.surrenderToAge || plan.GetExtendedCoverYears(args) > 0;
    if (value <= 0 || !args.Term || args.AsOnDate >= t.maturity || plan.IsAnnuity() || plan.traits.unitLinked || goesOn || !KnowsAdditions(plan))
        return value;
    RateWatch rates;
    const auto paysAfter = [&](int years) {
        BenefitArgs then = args;
        then.AsOnDate = args.DOC.addYears(years);
        if (t.IsInForce()) then.FUP = then.AsOnDate;    // Premiums are kept up.
        return plan.CalcMaturityValue(then);
    };
    // The maturity alone pays more than nearly every value, so it comes first.
    Money left = paysAfter(args.Term);
    for (int years = args.Term - 1; left > 0 && left < value && years > t.years; --years) left += paysAfter(years);
    const bool isKnown = !rates.lacks && !rates.lacksAddition;
    rates.lacks = rates.lacksAddition = false;    // The value itself doesn't rest on them.
    return isKnown && left > 0 ? std::min(value, RoundAmount(left)) : value;
}

}
