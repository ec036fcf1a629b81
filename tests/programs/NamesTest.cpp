/*
 * Checks that the names by which screens are opened lead somewhere. Menu entries of two main
 * windows are looked up among their registered screens, then the report names in the database and
 * the favourites of the lists. Reports are checked both ways: a listed name must have an answer,
 * and a registered report must be listed.
 */
#include "companion/ui/TfrmMain.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "support/TestDatabase.h"

// Screens are opened by name. Every name that the user can choose must have somebody to answer it.
namespace {
bool Answers(const Screens& screens, const QString& name)
{
    const Screens::Tool* tool = screens.FindTool(name);
    const Entity* entity = screens.Find(name);
    // Finding the name is not enough: a tool needs something to open and an entity needs the SQL
    // of a list.
    return (tool && tool->open) || (entity && !entity->list.sql.isEmpty());
}

bool AnswersReport(const Screens& screens, const QString& name) { return screens.FindReport(name) || Answers(screens, name); }

TEST(Names, EveryMenuEntryIsAnswered)
{
    TfrmMain main(AddMainScreens);
    companion::TfrmMain plus(AddCompanionScreens);
    for (const Screens* screens : {&main.AllScreens(), &plus.AllScreens()})
        for (const Screens::Place& place : screens->Places())
            EXPECT_TRUE(place.name.isEmpty() || Answers(*screens, place.name)) << qPrintable(place.menu);
}

TEST(Names, EveryReportAndFavouriteIsAnswered)
{
    TestDatabase db(Engine::BuiltIn);
    TfrmMain main(AddMainScreens);
    const Screens& screens = main.AllScreens();
    auto listed = db->Column<QStringList>("select ReportName from ReportOption");
    for (const QString& report : listed) EXPECT_TRUE(AnswersReport(screens, report)) << qPrintable(report);
    // Added after the loop above, so it counts as listed below without being looked up itself.
    listed << "Group Plan Presentation";    // The settings of a group presentation open it.
    // An entity that FindReport does not return for its own name passes.
    for (const Entity* report : screens.Entities())
        EXPECT_TRUE(screens.FindReport(report->name) != report || listed.contains(report->name))
            << "Nobody can open the report " << qPrintable(report->name) << ": resources/data/ReportOption.tsv has no row for it.";
    for (const Entity* entity : screens.Entities())
        for (const QString& favourite : entity->list.favourites) {
            const bool isButton = std::ranges::any_of(entity->list.buttons, [&](const entity::Button& b) { return b.caption == favourite; });
            EXPECT_TRUE(isButton || AnswersReport(screens, favourite)) << qPrintable(entity->name + ": " + favourite);
        }
}
}
