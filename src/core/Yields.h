#pragma once
#include "core/Amounts.h"
#include <optional>

// The yearly return of money paid and received, in percent. Each function gives nothing where no rate fits.

// The rate of CalcReturnRate, but nothing where that stops at one of its bounds without meeting the target.
std::optional<Money> SolveReturnRate(const std::vector<Payment>& payments, Money target);

// The rate at which flows a year apart, discounted to the first, add up to 0. What is paid is negative, what is received positive.
// The search starts from the guess, which decides between several rates that fit.
std::optional<Money> InternalRateOfReturn(const std::vector<Money>& yearlyFlows, Money guess = 10);

struct DatedFlow {
    QDate Date;
    Money Amount;
};
// The same for flows on any dates, with years of 365 days. No flow may lie before the first.
std::optional<Money> InternalRateOfReturn(const std::vector<DatedFlow>& flows, Money guess = 10);
