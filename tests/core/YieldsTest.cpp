/*
 * Checks two ways to find a yearly rate: SolveReturnRate lets payments grow for their years up to
 * a target, and InternalRateOfReturn balances yearly or dated flows, where money paid in is
 * negative. Both give no value when no rate fits.
 */
#include "core/Yields.h"
#include <gtest/gtest.h>

namespace {
using Flows = std::vector<Money>;

// The first premium grows for 20 years and the last for one, 200,000 in all, so a target of
// 100,000 needs a negative rate.
std::vector<Payment> TwentyPremiums()
{
    std::vector<Payment> payments;
    for (int years = 20; years > 0; --years) payments.push_back({10'000, years});
    return payments;
}
}

TEST(Yields, RateThatReachesATarget)
{
    for (const auto& [target, rate] : {std::pair{300'000, 3.72}, {400'000, 6.22}, {500'000, 8.10}, {100'000, -7.19}, {0, -100.0}})
        EXPECT_EQ(SolveReturnRate(TwentyPremiums(), target), Money(rate)) << target;
    // This would take 150 %. CalcReturnRate answers 100 here, while this function gives no value.
    EXPECT_FALSE(SolveReturnRate({{1'000, 1}}, 2'500));
    EXPECT_FALSE(SolveReturnRate({{0, 5}}, 100));
    EXPECT_FALSE(SolveReturnRate({{1'000, 0}}, 1'100));
    // The payment of zero years stays 1,000 at any rate, so a target of 0 is out of reach.
    EXPECT_FALSE(SolveReturnRate({{1'000, 1}, {1'000, 0}}, 0));
}

TEST(Yields, YearlyFlowsFromAnyGuess)
{
    Flows lifelong(100, -1'000);
    lifelong.push_back(2'740'526);    // 1,000 a year for 100 years at 5 %.
    // The guess may only change the way to the rate, not the result, even from -150 or 900. In the
    // first case 1,210 after two years is 1,000 at 10 %.
    const std::pair<Flows, double> cases[] = {{{-1'000, 0, 1'210}, 10},
                                              {{-1'000, 500}, -50},
                                              {{-1'000, 1'000}, 0},
                                              {{-5'000, 1'000'000}, 19'900},
                                              {{-70'000, 12'000, 15'000, 18'000, 21'000, 26'000}, 8.6631},
                                              {lifelong, 5}};
    for (const auto& [flows, rate] : cases)
        for (const int guess : {-150, 0, 2, 10, 900}) EXPECT_EQ(InternalRateOfReturn(flows, guess), Money(rate)) << rate << " from " << guess;
}

TEST(Yields, NoRateFits)
{
    // Flows of one sign never balance, and the last set changes sign twice without reaching zero
    // at any rate.
    for (const Flows& flows : {Flows{}, Flows{0, 0}, Flows{-10, -10}, Flows{10, 10}, Flows{-100, 100, -100}})
        EXPECT_FALSE(InternalRateOfReturn(flows));
}

TEST(Yields, DatedFlows)
{
    std::vector<DatedFlow> flows{
        {{2008, 1, 1}, -10'000}, {{2008, 3, 1}, 2'750}, {{2008, 10, 30}, 4'250}, {{2009, 2, 15}, 3'250}, {{2009, 4, 1}, 2'750}};
    EXPECT_EQ(InternalRateOfReturn(flows, 2), Money(37.3363));
    // The list no longer begins with the payment of 1 January, its earliest date, and then there
    // is no answer.
    std::swap(flows[0], flows[1]);
    EXPECT_FALSE(InternalRateOfReturn(flows));
}
