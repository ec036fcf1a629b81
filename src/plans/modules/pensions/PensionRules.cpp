/*
 * Builds rows that several pensions copy into their own tables, so a change here reaches each plan
 * that calls the function.
 */
#include "plans/modules/pensions/PensionRules.h"

namespace plans {

Rates AnnuityIncentive810()
{
    return ForModes({{{.sum = {2'50'000, Below(5'00'000)}}, 3.75, 3.45, 3.35, 2.9},
                     {{.sum = {5'00'000, Below(7'50'000)}}, 4, 3.7, 3.6, 3.5},
                     {{.sum = {7'50'000, Below(10'00'000)}}, 4.3, 4, 3.9, 3.8},
                     {{.sum = {10'00'000, Most}}, 4.35, 4.05, 3.95, 3.9}});
}

Rates AnnuityIncentive()
{
    // The dated rows must stand before those of plan 810, which carry no date and would fit an old
    // policy too. A yearly annuity on a price of 2,60,000 gets 3 before that day and 3.75 from
    // then on.
    const Dates before = Before({2012, 5, 16});
    Rates rates = ForModes({{{.doc = before, .sum = {1'50'000, Below(3'00'000)}}, 3, 2.5, 2.5, 2},
                            {{.doc = before, .sum = {3'00'000, Below(5'00'000)}}, 3.75, 3.5, 3.5, 3.25},
                            {{.doc = before, .sum = {5'00'000, Most}}, 4, 3.75, 3.75, 3.5}});
    for (const auto& rate : AnnuityIncentive810()) rates.push_back(rate);
    return rates;
}

Table<int> SureFrom(int option, int options)
{
    Table<int> years;
    for (int i = 0; i < options; ++i) years.push_back({{.annuityOption = option + i}, 5 * (i + 1)});
    return years;
}

std::vector<Refusal> BetweenVestingAges()
{
    const QString text = "Pension Age Must be between %1 and %2";
    return {{text, Of::VestingAge, Is::Below, {1, Base::PlanMinVestingAge}}, {text, Of::VestingAge, Is::Above, {1, Base::PlanMaxVestingAge}}};
}

Checks ForModes(Of what, const std::vector<LimitByMode>& limits, Modes monthly)
{
    // Each limit becomes four checks with one message. A caller may put another mode in place of M
    // for the last amount.
    Checks checks;
    for (const LimitByMode& limit : limits)
        for (const auto& [mode, amount] : {std::pair(Y, limit.yearly), {H, limit.halfYearly}, {Q, limit.quarterly}, {monthly, limit.monthly}})
            checks.push_back({limit.message, what, limit.test, {amount}, {.modes = mode, .doc = limit.doc}});
    return checks;
}

}
