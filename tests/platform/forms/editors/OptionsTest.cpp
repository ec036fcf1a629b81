/*
 * Builds a settings panel from an entity made up for the test, works it by keys and opens a second
 * one to see what was kept. The entity joins a tree of tick boxes and choices with two rules, one
 * that lets an option follow another and one that refuses a choice. TickedIn turns the state of
 * the buttons into one string, which is compared after each round of keys.
 */
#include "platform/entity/Options.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/ReportSettings.h"
#include "platform/system/Settings.h"
#include "support/Answers.h"
#include "support/Keys.h"
#include "support/TestDatabase.h"
#include <QAbstractButton>

using namespace entity;

namespace {
const Field tree = OptionTree({{"Analysis with a caption that is far too long for one line & wraps", "analysis", 0, {{"Use Loan", "loan"}}},
                               {"For this time only", "once", NotKept},
                               {"Simple", "simple", OneOf | On},
                               {"Advance", "advance", OneOf, {{"Each Year", "eachYear", On}}},
                               Heading("Size", {{"Large", "large", OneOf}, {"Small", "small", OneOf | On}})},
                              KeptByCaption);
const Entity report{.name = "Options",
                    .rules = {{{"analysis"}, [](Row s) { s["loan"] = s.Woke("analysis") ? s.Bit("analysis") : s.Bit("loan"); }},
                              {{"large"}, [](Row s) { Refuse(s.Bit("large"), "There is no room"); }}},
                    .pages = {{"Main",
                               {{"Rate :", "rate", Start{QVariant::fromValue(Money(8))}, Kept{"Rate"}},
                                tree,
                                {"Language :", "language", Codes{{"English", "ENG"}, {"Hindi", "HIN"}}, Start{"ENG"}, Kept{"Spoken"}}}}}};

QString TickedIn(const QWidget& panel)
{
    QStringList names;
    for (const QAbstractButton* button : panel.findChildren<QAbstractButton*>())
        if (button->isChecked()) names << button->objectName();
    return names.join(' ');
}
}

class OptionsTest : public DatabaseTest {};
INSTANTIATE_TEST_SUITE_P(, OptionsTest, testing::Values(Engine::BuiltIn));

TEST_P(OptionsTest, AreChosenByKeysFollowTheirRulesAndAreKept)
{
    ApplyLook(*qApp);
    Answers answers;
    ScreenWindows screens;
    {
        ReportSettings panel(*db, report, screens);
        panel.show();
        panel.activateWindow();
        panel.setFocus();
        QApplication::processEvents();
        EXPECT_EQ(TickedIn(panel), "simple eachYear small");
        EnterText("7.25");
        // EnterText leaves the focus on analysis. Space ticks it, and loan follows by the rule.
        // Two Downs reach once, which is ticked, and two more pass simple and reach advance. The
        // second Space there must change nothing: one of a group can't be unticked by itself.
        for (const int key : {Qt::Key_Space, Qt::Key_Down, Qt::Key_Down, Qt::Key_Space, Qt::Key_Down, Qt::Key_Down, Qt::Key_Space, Qt::Key_Space})
            PressKey(key);
        KeepPicture(panel, "options");
        EXPECT_EQ(TickedIn(panel), "analysis loan once advance eachYear small");
        EXPECT_FALSE(panel.Chosen().Bit("simple"));
        // From advance the Downs go over eachYear to large, whose rule refuses it, so small stays
        // chosen.
        for (const int key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Space}) PressKey(key);
        EXPECT_EQ(answers.said, QStringList("There is no room"));
        EXPECT_EQ(Focused(), "large") << "The user is where he was.";
        PressKey(Qt::Key_Tab);
        EXPECT_EQ(Focused(), "language");
    }
    // Damages what was kept: no size is ticked now, and no language has the code XYZ. Both have to
    // fall back to their start values.
    WriteRegValue("Small", false);
    WriteRegValue("Spoken", "XYZ");
    const ReportSettings again(*db, report, screens);
    // once is missing because it is NotKept.
    EXPECT_EQ(TickedIn(again), "analysis loan advance eachYear small");
    EXPECT_EQ(again.Chosen().Amount("rate"), 7.25);
    EXPECT_EQ(again.Chosen().Text("language"), "ENG");
}
