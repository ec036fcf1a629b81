/*
 * Leads one Find through a grid of policies: the first search asks for a text, Next goes on with
 * it, and First asks anew.
 */
#include "platform/forms/grid/Find.h"
#include "platform/forms/PolicyList.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/Print.h"
#include "support/TestDatabase.h"
#include <QCheckBox>

TEST(Find, AsksOnceAndGoesOn)
{
    ApplyLook(*qApp);
    TestDatabase db{Engine::BuiltIn};
    Answers answers;
    RecordSet set(*db, PolicyRows());
    set.Open();
    Grid grid(PolicyColumns());
    grid.Show(&set);
    ShowOnTop(grid);
    Find find(grid);
    const auto name = [&] { return grid.Current().Text("Name"); };

    InNextWindow([] {
        KeepPicture(*TopWindow(), "find");
        EnterText("patil");
    });
    find.Next();    // nothing was looked for yet
    EXPECT_EQ(name(), "Abhijit Ramesh Patil");
    // No keys are queued, so it must go on without asking.
    find.Next();
    EXPECT_EQ(name(), "Aditya Ramesh Patil");
    find.Next();
    EXPECT_EQ(answers.said, QStringList("No more record found"));
    // A search that finds nothing more leaves the user on the last match.
    EXPECT_EQ(name(), "Aditya Ramesh Patil");

    InNextWindow([] {
        // Now a text has to begin with "patil", which stands last in these names.
        TopWindow()->findChild<QCheckBox*>("chbFindAnywhere")->setChecked(false);
        EnterText("patil");
    });
    find.First();
    EXPECT_EQ(answers.said.last(), "No matching record found") << "no text begins so";
    InNextWindow([] { PressKey(Qt::Key_Escape); });
    find.First();
    // Escape gives up the search without a third message.
    EXPECT_EQ(answers.said.size(), 2);
}
