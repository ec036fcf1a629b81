#include "platform/system/CleanText.h"
#include "support/Print.h"
#include <gtest/gtest.h>

TEST(CleanText, KeepsOnlyWhatIsWanted)
{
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
