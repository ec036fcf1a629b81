/*
 * Registers three screens and a tool, then looks them up by name or, for screens, by the last part
 * of the menu path, whatever the case. Screens and tools are found separately, though Places
 * counts both.
 */
#include "platform/data/Screens.h"
#include <gtest/gtest.h>

TEST(Screens, AreFoundByNameAndByMenuEntry)
{
    struct : Screens {
        void Show(const QString&) override {}
        void Open(const QString&, const QVariant&) override {}
        bool Edit(const QString&, const QVariant&, const QString&) override { return false; }
    } screens;
    screens.Add({.name = "Member", .caption = "Family Member Detail", .menu = "Go/&Masters/Family Member"});
    // The slash with blanks around it belongs to the entry's text; just the bare slashes separate
    // menu levels.
    screens.Add({.name = "Maturity", .caption = "Policy Claim", .menu = "Go/Maturity / Claim"});
    screens.Add({.name = "Family", .caption = "Family", .menu = "Go/&Masters/Family"});
    screens.Add(Screens::Tool{"Backup", "File/Backup...", {}});
    const std::vector<std::pair<QString, QString>> cases{
        {"member", "Member"}, {"FAMILY MEMBER", "Member"}, {"Family", "Family"}, {"MATURITY / CLAIM", "Maturity"}};
    for (const auto& [asked, name] : cases) {
        ASSERT_TRUE(screens.Find(asked)) << qPrintable(asked);
        EXPECT_EQ(screens.Find(asked)->name, name);
    }
    EXPECT_FALSE(screens.Find("Backup"));
    EXPECT_TRUE(screens.FindTool("backup"));
    EXPECT_EQ(screens.Places().size(), 4u);
}
