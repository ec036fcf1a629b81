/*
 * Pins down the arithmetic of Money, which counts in units of 0.0001 in a signed 64-bit integer
 * and so reaches 922337203685477.5807 either way. The tests build amounts from text, whole and
 * floating numbers, then compare results after rounding, at the limits, and where a double would
 * drift. Text that is no plain decimal, such as 1e5, reads as 0, and text or results beyond the
 * range stop at the limit instead of wrapping.
 */
#include "platform/data/Money.h"
#include "support/Print.h"
#include <gtest/gtest.h>

namespace {
Money M(const char* text) { return Money::FromText(text); }
}

TEST(Money, ReadsAndShowsPlainDecimals)
{
    // clang-format off
    const struct { const char *typed, *shown; } cases[] = {
        {"12.50", "12.5"}, {"-0.0001", "-0.0001"}, {".5", "0.5"}, {" +7 ", "7"}, {"99999999999.9999", "99999999999.9999"},
        {"1.00005", "1"}, {"1.00015", "1.0002"}, {"1.000150000000000000000001", "1.0002"},
        {"", "0"}, {"-", "0"}, {"1.2.3", "0"}, {"12 rupees", "0"}, {"1e5", "0"}, {"1.-5", "0"}, {"--5", "0"},
        {"999999999999999999", "922337203685477.5807"}, {"-9999999999999999999999.99", "-922337203685477.5807"},
        {"999999999999999999.999999999999999999", "922337203685477.5807"}};
    // clang-format on
    for (const auto& c : cases) EXPECT_EQ(M(c.typed).ToText(), QString(c.shown)) << c.typed;
}

TEST(Money, ProductsAndQuotientsRoundHalfToEven)
{
    // The product is half a unit, which goes to the even 0; the next one is 1.5 units and goes to
    // the even 2, so 0.0002.
    EXPECT_EQ(M("0.0001") * M("0.5"), M("0"));
    EXPECT_EQ(M("0.0003") * M("0.5"), M("0.0002"));
    EXPECT_EQ(M("-0.0003") * M("0.5"), M("-0.0002"));
    EXPECT_EQ(Money(2) / 3, M("0.6667"));
    EXPECT_EQ(Money(-1) / 8 / 10, M("-0.0125"));
    EXPECT_EQ(M("0.0005") / 10, M("0"));
    EXPECT_EQ(M("0.0015") / 10, M("0.0002"));
    EXPECT_EQ(Percent(M("1234.5"), M("12.36")), M("152.5842"));
    EXPECT_EQ(Money::MulDiv(100, 1, 3) * 3, M("99.9999"));
    EXPECT_EQ(Money::MulDiv(M("99999999999.9999"), M("99999999999.9999"), M("99999999999.9999")), M("99999999999.9999"));    // no overflow between
    // Dividing by zero gives 0 rather than a fault.
    EXPECT_EQ(Money(5) / 0, 0);
    EXPECT_EQ(Money::MulDiv(5, 5, 0), 0);
}

TEST(Money, IsExactWhereFloatingNumbersAreNot)
{
    Money sum;
    for (int i = 0; i < 1'000'000; ++i) sum += M("0.1");
    EXPECT_EQ(sum, 100'000);
    EXPECT_EQ(Money(0.1 + 0.2), M("0.3"));
    EXPECT_EQ(Money(M("99999999999.9999").ToDouble()), M("99999999999.9999"));
    EXPECT_EQ(Money(-2.5).ToText(), "-2.5");
}

TEST(Money, StopsAtItsLargestAmount)
{
    const Money largest = Money::OfUnits(std::numeric_limits<qint64>::max());
    // The true quotient is 900,000,000,000,000,000, nearly a thousand times the limit.
    EXPECT_EQ(Money(90'000'000'000'000) / M("0.0001"), largest);
    EXPECT_EQ(Money(-90'000'000'000'000) * 1'000'000, -largest);
    EXPECT_EQ(Money(1e300), largest);
}
