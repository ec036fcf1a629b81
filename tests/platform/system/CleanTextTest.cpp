/*
 * Runs the text cleaners over small tables of input and expected result: filters for characters,
 * cutting at a word, and the reading of mobile numbers. IsMobileNumber takes bare ten digits only,
 * while NormaliseMobileNo accepts what people type and brings it to 91 and ten digits.
 */
#include "platform/system/CleanText.h"
#include "support/Print.h"
#include <gtest/gtest.h>

TEST(CleanText, KeepsOnlyWhatIsWanted)
{
    // WithoutNumber drops a closing bracket only if digits stand in it: "(12)" and "[7]" go,
    // "(Raju)" and "[HUF]" are part of the name.
    const struct {
        QString (*clean)(const QString&);
        QString text, result;
    } cases[] = {
        // clang-format off
        {KeepDigits, "Tel. 0253-25 71", "02532571"},
        {StripToAlphanumeric, "96-F / Nashik", "96FNashik"},
        {WithoutNumber, "Anil Rao(12)", "Anil Rao"},
        {WithoutNumber, "Anil (Raju)", "Anil (Raju)"},
        {WithoutNumber, "Anil Rao[7]", "Anil Rao"},
        {WithoutNumber, "Anil Rao [HUF]", "Anil Rao [HUF]"},
        {ProperCase, "raMESH  pATIL-more", "Ramesh  Patil-more"},
        // clang-format on
    };
    for (const auto& c : cases) EXPECT_EQ(c.clean(c.text), c.result) << qPrintable(c.text);
}

TEST(CleanText, PartsAreFoundInAnyCase)
{
    // The word is sought whatever its case, but the rest keeps its own. Without the word both
    // functions give the whole text.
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

    // All of these must give the same number: prefixes 0, 91 and 0091 are taken off, landline and
    // foreign numbers are passed over, and of two mobile numbers the first counts. "+98220 12345"
    // has ten digits after the plus, so it is read as a number without a country code.
    for (const char* typed : {"09822012345", "+91 98220 12345", "0091 98220 12345", "+91 098220 12345", "9822012345", "9822012345/9822054321",
                              "98220 12345, 98220 54321", "2345678 / 9822012345", "0253 2345678 / 9822012345", "9822012345 9822054321",
                              "+98220 12345", "+1 7325551234 / 9822012345", "98220 12345, +65 9123 4567"})
        EXPECT_EQ(NormaliseMobileNo(typed), "919822012345") << typed;
    for (const char* abroad : {"+1 7325551234", "001 7325551234", "+6591234567", "+971 501234567", "+1 (732) 5551234"})
        EXPECT_FALSE(IsValidMobileNo(abroad)) << abroad;
    // The leading 91 belongs to these ten digits and must not be taken for the country code.
    EXPECT_EQ(NormaliseMobileNo("9122012345"), "919122012345");
    EXPECT_FALSE(IsValidMobileNo("2345678"));
}
