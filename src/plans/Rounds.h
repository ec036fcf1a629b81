#pragma once
#include "platform/data/Money.h"

namespace plans {

// Ends a search that gets nowhere.
class Rounds {
public:
    bool Go(Money reached)    // false: 200 rounds without a change, or 10,000 in all
    {
        same = reached == last ? same + 1 : 0;
        last = reached;
        return ++count <= 10'000 && same < 200;
    }

private:
    Money last = Money::OfUnits(-1);
    int count = 0, same = 0;
};

// Whole multiples of a step; 0 without one.
constexpr Money CutTo(Money amount, Money step) { return step > 0 ? amount - Money::OfUnits(amount.Units() % step.Units()) : Money(); }
constexpr Money ToThousandths(Money amount)    // a half counts as one more, as in counts of units
{
    return Money::OfUnits((amount.Units() + (amount < 0 ? -5 : 5)) / 10 * 10);
}
// Units have three decimals; a half counts as one more.
constexpr Money UnitsFor(Money amount, Money price)
{
    if (price == 0) return {};
    const __int128 twice = __int128(amount.Units()) * 2000 / price.Units();
    return Money::OfUnits(qint64((twice + (twice < 0 ? -1 : 1)) / 2) * 10);
}
constexpr Money ToNearest(Money amount, Money step)    // an exact half to the even one
{
    return Money::OfUnits(Money::MulDiv(amount, Money::OfUnits(1), step).Units() * step.Units());
}

}
