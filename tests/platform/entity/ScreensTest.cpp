/*
 * Checks how screens and tools are found by name, caption or menu entry regardless of case, and
 * that the menus hold no doubles. A small subclass stands in for the part that opens windows, so
 * no window is needed.
 */
#include "platform/entity/Screens.h"
#include "support/Answers.h"
#include "support/Print.h"
#include <gtest/gtest.h>

namespace {
// Screens leaves these to its subclass. Doing nothing is enough for tests that only look things
// up.
class Registry : public Screens {
public:
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
};
}

TEST(Screens, AreFoundByNameAndByMenuEntry)
{
    Registry screens;
    screens.Add({.name = "Member", .caption = "Family Member Detail"});
    screens.Add({.name = "Claim", .caption = "Policy Claim"});
    screens.Add({.name = "Family", .caption = "Family"});
    screens.Add(Screens::Tool{"Backup", {}});
    // FAMILY MEMBER has to lead to Member though Family is registered too. MATURITY / CLAIM is
    // neither a name nor a caption here, so it must be found through the menus.
    const std::vector<std::pair<QString, QString>> cases{
        {"member", "Member"}, {"FAMILY MEMBER", "Member"}, {"Family", "Family"}, {"MATURITY / CLAIM", "Claim"}};
    for (const auto& [asked, name] : cases) {
        ASSERT_TRUE(screens.Find(asked)) << qPrintable(asked);
        EXPECT_EQ(screens.Find(asked)->name, name);
    }
    // Tools are kept apart: Find must not return one.
    EXPECT_FALSE(screens.Find("Backup"));
    EXPECT_TRUE(screens.FindTool("backup"));
}

// Each name stands once in the menus, and no menu offers two entries of one text.
TEST(Screens, MenusAreWithoutDoubles)
{
    const Registry screens;
    QStringList names, entries;
    for (const auto& place : screens.Places())
        if (!place.name.isEmpty()) {
            names << place.name.toLower();
            // The & marks the shortcut letter in a Qt menu and is no part of the text, so entries
            // that differ only in it are doubles.
            entries << QString(place.menu).remove('&').toLower();
        }
    // Without a lower limit, empty menus would pass the two checks below.
    EXPECT_GT(names.size(), 60);
    EXPECT_EQ(names.removeDuplicates(), 0);
    EXPECT_EQ(entries.removeDuplicates(), 0);
}

TEST(Screens, AnUnknownToolIsAFault) { EXPECT_THROW(Registry().Hand("Send Pigeon", {}), ProgramFault); }
