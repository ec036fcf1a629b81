#include "core/Yields.h"
#include <cmath>

namespace {

struct Flow {
    double years, amount;
};

// The search runs over log(1 + rate), where every number stands for a rate above -100 %.
double PresentValue(const std::vector<Flow>& flows, double logGrowth)
{
    double sum = 0;
    for (const Flow& flow : flows) sum += flow.amount * std::exp(-logGrowth * flow.years);
    return sum;
}

// Closes in on the zero between two points whose values differ in sign, by false position with the Illinois step.
double ZeroBetween(const std::vector<Flow>& flows, double a, double valueA, double b, double valueB)
{
    for (int round = 0; round < 200 && std::abs(b - a) > 1e-10; ++round) {
        // Every third step halves the interval, since the values at its ends can differ by many powers of ten.
        const double next = round % 3 == 2 ? (a + b) / 2 : b - valueB * (b - a) / (valueB - valueA);
        const double value = PresentValue(flows, next);
        if ((value < 0) != (valueB < 0))
            a = b, valueA = valueB;
        else
            valueA /= 2;
        b = next, valueB = value;
    }
    return b;
}

// Walks away from the guess in both directions, in growing steps, until the present value changes its sign.
std::optional<Money> RateOf(const std::vector<Flow>& flows, Money guess)
{
    const auto has = [&](int sign) { return std::ranges::any_of(flows, [&](const Flow& f) { return f.amount * sign > 0; }); };
    if (!has(1) || !has(-1)) return {};
    constexpr double Farthest = 14;    // A rate of a hundred million percent, or the loss of all but a millionth.
    const double start = std::log1p(std::max(guess.ToDouble() / 100, -0.99)), startValue = PresentValue(flows, start);
    double last[] = {start, start}, lastValue[] = {startValue, startValue};
    for (double distance = 0.02; distance < 2 * Farthest; distance *= 1.5)
        for (const int side : {0, 1}) {
            const double at = std::clamp(side ? start - distance : start + distance, -Farthest, Farthest), value = PresentValue(flows, at);
            if (!std::isfinite(value)) continue;
            if ((value < 0) != (lastValue[side] < 0)) return std::expm1(ZeroBetween(flows, last[side], lastValue[side], at, value)) * 100;
            last[side] = at, lastValue[side] = value;
        }
    return {};
}

}

std::optional<Money> SolveReturnRate(const std::vector<Payment>& payments, Money target)
{
    Money paid, atOnce;
    for (const Payment& payment : payments) (payment.Years > 0 ? paid : atOnce) += payment.Amount;
    if (paid <= 0 || target < atOnce) return {};
    const Money rate = CalcReturnRate(payments, target);
    return rate < 100 ? std::optional(rate) : std::nullopt;
}

std::optional<Money> InternalRateOfReturn(const std::vector<Money>& yearlyFlows, Money guess)
{
    std::vector<Flow> flows;
    for (size_t year = 0; year < yearlyFlows.size(); ++year)
        if (yearlyFlows[year] != 0) flows.push_back({double(year), yearlyFlows[year].ToDouble()});
    return RateOf(flows, guess);
}

std::optional<Money> InternalRateOfReturn(const std::vector<DatedFlow>& dated, Money guess)
{
    std::vector<Flow> flows;
    for (const DatedFlow& flow : dated) {
        if (!flow.Date.isValid() || flow.Date < dated.front().Date) return {};
        if (flow.Amount != 0) flows.push_back({double(dated.front().Date.daysTo(flow.Date)) / 365, flow.Amount.ToDouble()});
    }
    return RateOf(flows, guess);
}
