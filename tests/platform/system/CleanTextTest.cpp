#include "platform/system/CleanText.h"
#include "support/Print.h"
#include <gtest/gtest.h>

TEST(CleanText, Routines)
{
    const auto spaced = [](const QString& text) { return ReplaceNonLetters(text, " "); };
    const struct {
        QString (*clean)(const QString&);
        QString text, result;
    } cases[] = {
        // clang-format off
        {KeepDigits, "Tel. 0253-25 71", "02532571"},
        {KeepLettersAndSpaces, "R. K. Patil, 2nd", "R K Patil nd"},
        {StripToAlphanumeric, "96-F / Nashik", "96FNashik"},
        {KeepAlphanumeric, "96F Nashik", "96F"},
        {KeepAlphanumeric, "96F", "96F"},
        {KeepAlphanumeric, " 96F", ""},
        {RemoveControlChars, "a\tb\r\nc\x01 \u00a0d~", "ab\r\nc d~"},
        {spaced, "AZ-az", "AZ az"},
        {ProperCase, "raMESH  pATIL-more", "Ramesh  Patil-more"},
        {StripHonorific, "SMT. SUNITA PATIL", "SUNITA PATIL"},
        {StripHonorific, "Shri Ramesh Patil", "Ramesh Patil"},
        {StripHonorific, "MR.SHAH", "SHAH"},
        {StripHonorific, "SHRIKANT MORE", "SHRIKANT MORE"},
        {StripHonorific, "WILLIAMS JOHN", "JOHN"},    // looked for anywhere
        {ExtractPinCode, "Nashik 422001", "422001"},
        {ExtractPinCode, "Nashik 42201", ""},
        {ExtractPinCode, "4220", "4220"},
        {TrimLeadingPunctuation, " ,.- a.b, ", "a.b,"},
        {TrimTrailingPunctuation, " ,a.b - ,", ",a.b"},
        {TrimEdgePunctuation, "-, a.b .,", "a.b"},
        {TrimEdgePunctuation, " -.,", ""},
        // clang-format on
    };
    for (const auto& c : cases) EXPECT_EQ(c.clean(c.text), c.result) << qPrintable(c.text);
}

TEST(CleanText, PartsAreFoundInAnyCase)
{
    for (const auto& [text, before, after] : {std::tuple{"12 Main Road Nashik", "12 Main ", " Nashik"}, {"12 Main", "12 Main", "12 Main"}}) {
        EXPECT_EQ(CopyBefore(text, "ROAD"), before);
        EXPECT_EQ(CopyAfter(text, "ROAD"), after);
    }
}

TEST(CleanText, MobileNumbers)
{
    for (const auto& [text, is] :
         {std::pair{" 5822014567 ", true}, {"58220 14567", false}, {"582201456", false}, {"+915822014567", false}, {"", false}})
        EXPECT_EQ(IsMobileNumber(text), is) << text;
}
