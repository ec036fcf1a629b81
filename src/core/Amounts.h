#pragma once
#include "platform/data/Money.h"
#include <QDate>
#include <vector>

// Arithmetic that plans, reports and screens share. Rates are in percent.

// Whole rupees, an exact half to the even neighbour.
constexpr Money RoundAmount(Money amount) { return Money::MulDiv(amount, Money::OfUnits(1), Money(1)).Units(); }
// Whole rupees, rounded up only from .51 on.
constexpr Money RoundAmountHalfDown(Money amount) { return (amount + Money(0.49)).Units() / 10'000; }

// Option "A" pays a sum out in instalments, 2 to 10 of them, yearly (Y) or half-yearly (H): what one pays for each 1,000.
Money GetInstalmentFactor(int count, QAnyStringView instalmentMode, QAnyStringView option);
Money GetLumpSumForInstalments(int count, QAnyStringView instalmentMode, QAnyStringView option, Money instalment);

// Grown year by year in whole rupees, the months left over at simple interest.
Money CompoundAmount(QDate fromDate, QDate toDate, Money amount, Money rate);

struct Payment {
    Money Amount;
    int Years;    // that it grows
};
// The yearly rate at which the payments grow to the target, in steps of 0.01 from -100 to 100.
Money CalcReturnRate(const std::vector<Payment>& payments, Money target);
