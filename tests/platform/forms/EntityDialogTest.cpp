/*
 * Drives the entry dialogs of captions and agencies by keystrokes and checks where the focus goes,
 * what the boxes show and what reaches the database. The fixture fixes the date, opens a test
 * database, registers four entities and collects the messages that come up. A test types through
 * the fields in their order, so a field added or moved in an entity shifts the keys that follow.
 */
#include "platform/forms/EntityDialog.h"
#include "Keys.h"
#include "Pictures.h"
#include "clients/Masters.h"
#include "platform/forms/Look.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/system/Today.h"
#include "support/TestDatabase.h"
#include <QLineEdit>

namespace {
class EntityDialogKeys : public testing::Test {
protected:
    EntityDialogKeys()
    {
        ApplyLook(*qApp);
        for (auto entity : {Agency, Branch, Caption, Company}) screens.Add(entity());
    }
    // Without a key the dialog starts on a blank record, else it loads the stored one. The window
    // must be active before it is handed over, since keys go to whatever has the focus.
    std::unique_ptr<EntityDialog> Open(const Entity& entity, const QVariant& key = {})
    {
        auto dialog = std::make_unique<EntityDialog>(screens, entity);
        key.isNull() ? dialog->FormRefresh() : dialog->FormShowRecord(key);
        dialog->show();
        dialog->activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(dialog.get()));
        return dialog;
    }
    static QString Text(const QWidget& dialog, const QString& column) { return dialog.findChild<QLineEdit*>(column)->text(); }

    ClockAt today{QDate(2026, 12, 26)};
    TestDatabase db{Engine::BuiltIn};
    ScreenWindows screens;
    Answers answers;
};
}

TEST_F(EntityDialogKeys, EnterMovesOnAndSaves)
{
    auto dialog = Open(Caption());
    KeepPicture(*dialog, "Caption");
    EXPECT_EQ(Focused(), "ShortCaption");
    Enter("New year");
    EXPECT_EQ(Focused(), "Caption1");
    Enter("happy new year");
    Enter("from all of us");
    EXPECT_EQ(Text(*dialog, "Caption1"), "Happy New Year");
    Press(Qt::Key_Return);    // on the button
    // Read from the table, because the boxes are emptied after the save.
    EXPECT_EQ(db->Value("select Caption2 from Caption where ShortCaption = 'New year'"), "From All Of Us");
    // Ready for the next one.
    EXPECT_EQ(Focused(), "ShortCaption");
    EXPECT_EQ(Text(*dialog, "Caption1"), "");

    // The name of a stored caption opens it.
    Enter("NEW YEAR");
    EXPECT_EQ(Text(*dialog, "Caption1"), "Happy New Year");
    EXPECT_FALSE(dialog->Module().IsNew());
    EXPECT_EQ(answers.said, QStringList());
}

TEST_F(EntityDialogKeys, AnAgencyByKeysAlone)
{
    auto dialog = Open(Agency());
    for (auto* text : {"Sunil Kulkarni", "0123A", "L-77", "D12"}) Enter(text);
    Enter("31/2/26");
    EXPECT_EQ(answers.said, QStringList("\"31/2/26\" is not a date"));
    EXPECT_EQ(Focused(), "LicenceDate");
    KeepPicture(*dialog, "Agency-refused");
    Enter("10.6.24");    // the refused text was selected
    EXPECT_EQ(Text(*dialog, "LicenceDate"), "10/06/2024");
    // Three more fields lie between the licence date and Club.
    for (int i = 0; i < 3; ++i) Press(Qt::Key_Return);
    EXPECT_EQ(Focused(), "Club");
    Enter("ch");
    EXPECT_EQ(Text(*dialog, "Club"), "Chairman");

    // A branch that does not exist is created on the way.
    InNextWindow([&] {
        EXPECT_EQ(Text(*TopWindow(), "BranchNo"), "962");
        Press(Qt::Key_Return);
        Enter("Meena Joshi");
        Press(Qt::Key_A, Qt::AltModifier);
    });
    Enter("962");
    EXPECT_EQ(answers.said.last(), "This Branch Number 962 does not exist. Do You want to create ?");
    EXPECT_EQ(Text(*dialog, "BranchInternalNo"), "962");
    EXPECT_EQ(Focused(), "CompanyShortName");
    KeepPicture(*dialog, "Agency");
    Press(Qt::Key_A, Qt::AltModifier);
    QTest::qWait(150);
    EXPECT_EQ(db->Value("select Manager from Agency join Branch on Branch.BranchInternalNo = Agency.BranchInternalNo"), "Meena Joshi");
}
