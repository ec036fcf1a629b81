/*
 * Enters a member and, on the way, the family that member belongs to, by key presses alone. The
 * fixture adds both screens and opens one as a register page with the focus; its static helpers
 * type into the window on top. The callback given to InNextWindow is handed over before the key
 * that opens its window, so the code nests as the windows do: the member's block contains the
 * family's. When both windows have closed, the register must list the new member.
 */
#include "clients/Masters.h"
#include "ledger/Ledger.h"
#include "platform/forms/Grid.h"
#include "platform/forms/Keys.h"
#include "platform/forms/Look.h"
#include "platform/forms/Pictures.h"
#include "platform/forms/Register.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/system/Today.h"
#include "support/TestDatabase.h"
#include <QLineEdit>
#include <QPushButton>

// An agent enters a family and its members with the keyboard.
class FamilyBook : public DatabaseTest {
protected:
    FamilyBook()
    {
        ApplyLook(*qApp);
        ledger::Attach(*db);
        for (auto entity : {Family, Member}) screens.Add(entity());
    }
    std::unique_ptr<Register> Open(const QString& entity)
    {
        // Find's result is dereferenced at once, so the entity must be among those the constructor
        // added.
        auto page = std::make_unique<Register>(*db, *screens.Find(entity), screens);
        page->resize(1280, 600);
        page->show();
        page->activateWindow();
        page->setFocus();
        // Keys go to the active window, so typing before this wait ends could be lost.
        EXPECT_TRUE(QTest::qWaitForWindowActive(page.get()));
        return page;
    }
    static QStringList Names(const Register& page)
    {
        const Lines& lines = page.findChild<Grid*>()->Shown();
        QStringList names;
        for (int row : lines.Rows()) names << lines.Text(row, 1);
        return names;
    }
    // A button by its letter; the click comes a moment after the key.
    static void Press(Qt::Key letter)
    {
        PressKey(letter, Qt::AltModifier);
        QTest::qWait(150);
    }
    static QString Shown(const QString& column) { return TopWindow()->findChild<QLineEdit*>(column)->text(); }
    // Types into one field after the other; an empty text leaves it as it is.
    static void Enter(const QStringList& texts)
    {
        for (const QString& text : texts) EnterText(text);
    }

    const ClockAt today{QDate(2026, 12, 26)};
    ScreenWindows screens;
    Answers answers;
};
BOTH_ENGINES(FamilyBook);

TEST_P(FamilyBook, ByKeysAlone)
{
    // The member's family is created on the way.
    auto members = Open("Member");
    // This whole block runs once Alt+A below the block has opened the member window.
    InNextWindow([&] {
        KeepPicture(*TopWindow(), "Member-new");
        // Armed before the family name is typed, because that name is what opens this window.
        InNextWindow([&] {
            EXPECT_EQ(Shown("Name") + '/' + Shown("PrintName"), "Patil Wadi/Patil Wadi");
            EXPECT_EQ(Focused(), "Name");
            // Typing starts at Name, so the first empty text keeps "Patil Wadi", which the window
            // has taken over from the member's entry.
            Enter({"", "Shri", "", "", "12 station road", "", "", "satana", "423301"});
            KeepPicture(*TopWindow(), "Family-new");
            Press(Qt::Key_A);
        });
        Enter({"anu ramesh patil", "Patil Wadi"});
        EXPECT_EQ(answers.said, QStringList("The Family Recored of Patil Wadi does not exist. Do You want to create ?"));
        EXPECT_EQ(Focused(), "Salutation");
        Enter({"Smt.", "", "15.3.80", "", "f", "y", "4.5.2005"});
        EXPECT_EQ(Focused(), "Relation");
        KeepPicture(*TopWindow(), "Member");
        PressKey(Qt::Key_PageDown, Qt::ControlModifier);
        KeepPicture(*TopWindow(), "Member-history");
        PressKey(Qt::Key_PageDown, Qt::ControlModifier);
        KeepPicture(*TopWindow(), "Member-address");
        PressKey(Qt::Key_PageDown, Qt::ControlModifier);
        KeepPicture(*TopWindow(), "Member-bank");
        // Inside the window Alt+A saves and leaves an empty form open, so Escape is needed to get
        // back to the register.
        Press(Qt::Key_A);
        EXPECT_EQ(Shown("Name"), "") << "ready for the next one";
        PressKey(Qt::Key_Escape);
    });
    Press(Qt::Key_A);
    EXPECT_EQ(Names(*members), QStringList("Anu Ramesh Patil"));
    KeepPicture(*members, "Member-register");
}
