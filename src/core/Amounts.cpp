/*
 * Turns instalments into lump sums, grows an amount over time and searches for the rate that
 * reaches a target. The table of factors serves the lump sum; the other two calculations stand
 * alone.
 */
#include "core/Amounts.h"
#include "platform/data/Dates.h"
#include <algorithm>
#include <cmath>

Money GetInstalmentFactor(int count, QAnyStringView instalmentMode, QAnyStringView option)
{
    static constexpr double yearly[] = {514.56, 352.93, 272.26, 223.96, 191.85, 169.00, 151.92, 138.70, 128.18};
    static constexpr double halfYearly[] = {261.03, 179.04, 138.11, 113.61, 97.32, 85.73, 77.07, 70.36, 65.02};
    // The tables begin at 2 instalments, so 5 yearly ones read yearly[3], 223.96.
    if (option != u"A" || count < 2 || count > 10) return 0;
    return instalmentMode == u"Y" ? yearly[count - 2] : instalmentMode == u"H" ? halfYearly[count - 2] : 0;
}

Money GetLumpSumForInstalments(int count, QAnyStringView instalmentMode, QAnyStringView option, Money instalment)
{
    return RoundAmount(Money::MulDiv(instalment, 1'000, GetInstalmentFactor(count, instalmentMode, option)));
}

Money CompoundAmount(QDate fromDate, QDate toDate, Money amount, Money rate)
{
    int months = WholeMonths(fromDate, toDate);
    // 1,000 at 10% for 18 months: 1,100 after the year, then half of 110 on top, 1,155.
    for (; months >= 12; months -= 12) amount += RoundAmount(Percent(amount, rate));
    return months > 0 ? amount + RoundAmount(Money::MulDiv(Percent(amount, rate), months, 12)) : amount;
}

Money CalcReturnRate(const std::vector<Payment>& payments, Money target)
{
    const auto total = [&](Money rate) {
        Money sum;
        for (const Payment& p : payments) sum += p.Amount.ToDouble() * std::pow(1 + rate.ToDouble() / 100, p.Years);
        return sum;
    };
    // First to the whole percent below the target, then by hundredths.
    Money rate = 9;
    while (rate >= -100 && total(rate) >= target) rate -= 1;
    while (rate < 100 && total(rate + 1) < target) rate += 1;
    // No rate in the range fits: the searches above ended at -101 or at 100.
    if (rate < -100 || rate >= 100) return std::max(rate, Money(-100));
    while (total(rate) < target) rate += 0.01;
    // A single 100 over one year with target 110.455 gives 10, then 10.46.
    return rate;
}
