#pragma once
#include "plans/underwriting/Check.h"

// Rules that several pensions and annuities share, unit-linked ones too.
namespace plans {

// ‰ on the annuity rate of a large purchase price, by annuity mode: that of plan 810, and that of plan 189, which most pensions borrow at
// vesting. They differ before 16 May 2012 only.
Rates AnnuityIncentive810();
Rates AnnuityIncentive();

// Guaranteed years of annuity options that are numbered one after the other: 5 under the first, then 10, 15 and 20.
Table<int> SureFrom(int option, int options = 4);

std::vector<Refusal> BetweenVestingAges();    // of the plan row

struct LimitByMode {
    int message;
    Is test;
    Money yearly, halfYearly, quarterly, monthly;
    Dates doc = Always;
};
Checks ForModes(Of what, const std::vector<LimitByMode>& limits, Modes monthly = M);

}
