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
constexpr Money ToNearest(Money amount, Money step)    // an exact half to the even one
{
    return Money::OfUnits(Money::MulDiv(amount, Money::OfUnits(1), step).Units() * step.Units());
}

}
