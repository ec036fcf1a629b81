/*
 * Checks how amounts, dates and times are shown as text and how typed text is read back. Shown
 * text is compared with exact strings. Reading is lenient about separators and outer spaces, but
 * text without a clear meaning must give a false or invalid result.
 */
#include "platform/data/Show.h"
#include "platform/system/Tr.h"
#include <gtest/gtest.h>

TEST(Show, AmountsAreGroupedInLakhs)
{
    struct Case {
        const char *format, *amount, *shown;
    };
    // The last three digits form one group and those before them go in pairs: 12345678 becomes
    // 1,23,45,678.00. The minus stands before a quoted prefix, as in -Rs. 1,00,000, and goes when
    // the amount rounds to zero.
    const Case cases[] = {
        {"#,0.00", "123456.5", "1,23,456.50"},
        {"", "123456.5", "1,23,456.50"},
        {"#,#", "123456.5", "1,23,457"},
        {"#,0.00", "99999", "99,999.00"},
        {"#,0.00", "100000", "1,00,000.00"},
        {"#,0.00", "99999.996", "100,000.00"},
        {"#,0", "-250000", "-2,50,000"},
        {"#,0.00;-#,0.00", "-250000", "-2,50,000.00"},
        {"#,#", "0", "0"},
        {"#,0", "999", "999"},
        {"0.00", "12345", "12345.00"},
        {"#0.00", "0.005", "0.01"},
        {"0.00", "-0.001", "0.00"},
        {"#", "0", ""},
        {"#", "1234567.4", "1234567"},
        {"#,0.00", "12345678", "1,23,45,678.00"},
        {"#,0.00", "123456789012", "1,23,45,67,89,012.00"},
        {"#,0.00", "500000000000", "5,00,00,00,00,000.00"},
        {"#,0", "123456789012345", "123,456,789,012,345.00"},
        {"#,0.0000", "1.2345", "1.2345"},
        {"0.0##", "1.5", "1.5"},
        {"#,0.00%", "12.5", "12.50%"},
        {"\"Rs. \"#,0", "-100000", "-Rs. 1,00,000"},
    };
    for (const Case& c : cases) EXPECT_EQ(FormatAmount(c.format, Money::FromText(c.amount)), c.shown) << c.format << " of " << c.amount;
}

TEST(Show, TypedAmounts)
{
    EXPECT_EQ(ParseAmount("250000"), Money(250'000));
    EXPECT_EQ(ParseAmount(" 2,50,000.50 "), Money(250'000.5));
    EXPECT_EQ(ParseAmount("-.5"), Money(-0.5));
    for (const char* wrong : {"", "-", ".", "12a", "1.2.3", "--5", "123456789012345678"}) EXPECT_FALSE(ParseAmount(wrong)) << wrong;
}

TEST(Show, AMissingDateShowsNothing)
{
    EXPECT_EQ(FormatDate({2024, 6, 1}), "01/06/2024");
    EXPECT_EQ(FormatDate({}), "");
    EXPECT_EQ(FormatDateInWords({2024, 6, 1}), "Jun 01, 2024");
    // There is no 29 February in 2021, so the last day of that month is shown. Zero years give
    // dashes and not the date itself.
    EXPECT_EQ(FormatDateAfterYears(1, {2020, 2, 29}), "28/02/2021");
    EXPECT_EQ(FormatDateAfterYears(0, {2020, 2, 29}), "---");
    // The English month has to be checked before this object exists, since the next line expects
    // the Hindi one.
    const InLanguage hindi("HIN");
    EXPECT_EQ(FormatDateInWords({2024, 6, 1}), "जून 01, 2024");
}

TEST(Show, TypedDates)
{
    for (const char* typed : {"10/6/24", "10.6.2024", "100624", "10062024", " 10-06-24"}) EXPECT_EQ(ParseDate(typed), QDate(2024, 6, 10)) << typed;
    // Two-digit years turn at 50: 50 is 1950, but 49 is 2049.
    EXPECT_EQ(ParseDate("1/1/50"), QDate(1950, 1, 1));
    EXPECT_EQ(ParseDate("1/1/49"), QDate(2049, 1, 1));
    for (const char* wrong : {"", "10", "31/2/2024", "10/13/24", "1/1/024", "10624", "10/6/24x"}) EXPECT_FALSE(ParseDate(wrong).isValid()) << wrong;
    // Three bare digits are enough for a time, 930 being 9:30, while the five of 10624 are refused
    // as a date.
    for (const char* typed : {"9:30", "9.30", "930", "0930", "9:30 am"}) EXPECT_EQ(ParseTime(typed), QTime(9, 30)) << typed;
    for (const char* typed : {"16", "1600", "4pm", "4:00 PM"}) EXPECT_EQ(ParseTime(typed), QTime(16, 0)) << typed;
    EXPECT_EQ(ParseTime("12:05 am"), QTime(0, 5));
    for (const char* wrong : {"", "25", "9:60", "13 pm", "10300", "soon"}) EXPECT_FALSE(ParseTime(wrong).isValid()) << wrong;
}
