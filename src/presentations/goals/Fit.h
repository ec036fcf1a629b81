#pragma once
#include "presentations/goals/Build.h"

namespace goals {

// How closely a search comes to a budget.
struct Steps {
    Money step = 1'000;
    Money largeStep{};    // Taken while the premium is off by more than this.
    Money tolerance = 3'000;
};

// Finds the proposal that costs a budget. A goal builds proposals for an amount; the search scales that amount in proportion while the
// premium is far off, and then goes step by step to the last premium that keeps to the budget, or with `notBelow` to the first that reaches
// it. Where the least proposal costs more than the budget, that one stands.
struct Fit {
    std::function<Proposal(Money amount)> build;       // For the amount 0 it gives the least proposal.
    std::function<Money(const Proposal&)> amountOf;    // The amount that a proposal stands for.
    Steps steps{};
    std::function<Money(const Proposal&)> reached = GetPremiumWithTax;    // What is compared with the budget.
    bool notBelow = false;                                                // The budget is an amount that the client wants at least.

    Proposal To(Money budget) const;
};

}
