/*
 * Works entry dialogs as a user does, by keys, clicks and drops, and checks the focus, the boxes,
 * the messages and the stored rows. The fixture holds a fixed date, a test database, the
 * registered screens and the answers given to questions; messages gather in one list that tests
 * empty when they want to look at later ones alone. Many tests take a copy of a real entity and
 * replace its pages, so that a field has just the traits in question. A handler for a window or
 * menu is set up before the key that opens it.
 */
#include "platform/forms/dialogs/EntityDialog.h"
#include "clients/Masters.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Secrets.h"
#include "platform/system/Settings.h"
#include "platform/system/Signals.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/TestDatabase.h"
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTabBar>

using namespace entity;

namespace {
// The members are built before the constructor's body runs, so the date and the database stand
// before the first entity is made and outlast the screens that use them.
class EntityDialogKeys : public testing::Test {
protected:
    EntityDialogKeys()
    {
        ApplyLook(*qApp);
        // The list holds functions, and calling them here gives the entities. Screens that a
        // dialog opens by name, such as a missing branch, must be among them.
        for (auto entity : {Agency, Branch, Caption, Company}) screens.Add(entity());
    }
    // A null key begins a blank record and another key loads its row, which must be stored before
    // the call. An entity given here needs no registration.
    std::unique_ptr<EntityDialog> Open(const Entity& entity, const QVariant& key = {})
    {
        auto dialog = std::make_unique<EntityDialog>(screens, entity);
        key.isNull() ? dialog->FormRefresh() : dialog->FormShowRecord(key);
        ShowOnTop(*dialog);
        return dialog;
    }
    // Boxes carry the name of their column, without a table in front: "Address.City" is found as
    // "City". The name must exist and belong to a line edit, as the result is used unchecked.
    static QString Text(const QWidget& dialog, const QString& column) { return dialog.findChild<QLineEdit*>(column)->text(); }

    // Dates are judged against this day: 27/12/26 lies in the future for the tests below.
    ClockAt today{QDate(2026, 12, 26)};
    TestDatabase db{Engine::BuiltIn};
    ScreenWindows screens;
    // Questions are answered with its "yes", and what was asked or told gathers in its "said".
    Answers answers;
};
}

TEST_F(EntityDialogKeys, EnterMovesOnAndSaves)
{
    auto dialog = Open(Caption());
    KeepPicture(*dialog, "Caption");
    EXPECT_EQ(Focused(), "ShortCaption");
    EnterText("New year");
    EXPECT_EQ(Focused(), "Caption1");
    // The focus must stay and no X may get into the text, or the comparison below fails.
    PressKey(Qt::Key_X, Qt::AltModifier);    // nothing has this letter
    EnterText("happy new year");
    EnterText("d'souza & co, st. anne's: we're open, i'll come");
    EXPECT_EQ(Text(*dialog, "Caption1"), "Happy New Year");
    bool isFull = true;
    // Refuses the first save and lets the next pass, because the exchange returns the old value
    // and leaves false behind.
    db->inSave.push_back([&](const auto&) { Refuse(std::exchange(isFull, false), "The disk is full"); });
    PressKey(Qt::Key_Return);    // on the button
    EXPECT_EQ(std::exchange(answers.said, {}), QStringList("The disk is full"));
    // The entry and the focus have outlived the failed save, so the same key tries again.
    PressKey(Qt::Key_Return);    // and again
    EXPECT_EQ(db->Value("select Caption2 from Caption where ShortCaption = 'New year'"), "D'Souza & Co, St. Anne's: We're Open, I'll Come");
    // Ready for the next one, and says so until something stands there.
    EXPECT_EQ(Focused(), "ShortCaption");
    EXPECT_EQ(Text(*dialog, "Caption1"), "");
    // A hidden label may still hold the words, so being visible counts too.
    const auto tells = [&] {
        return std::ranges::any_of(dialog->findChildren<QLabel*>(), [](const QLabel* label) {
            return label->isVisible() && label->text() == "Saved: New year. The next one can be entered here.";
        });
    };
    EXPECT_TRUE(tells());
    KeepPicture(*dialog, "Caption-saved");
    EnterText("Onam");
    EXPECT_FALSE(tells());
    // Gives up the entry of Onam, so that the next name starts on a blank record.
    dialog->FormRefresh();

    // The name of a stored caption opens it, with its texts as they are.
    db->Run("insert into Caption (CaptionInternalNo, ShortCaption, Caption1) values (900, 'Door', 'wing b')");
    // The row went in by plain SQL, so the news of it is given by hand.
    db->Tell({"Caption"});
    EnterText("door");
    // Capitals are put on what is typed, not on what is loaded.
    EXPECT_EQ(Text(*dialog, "Caption1"), "wing b");
    dialog->FormRefresh();
    EnterText("NEW YEAR");
    EXPECT_EQ(Text(*dialog, "Caption1"), "Happy New Year");
    // Opened for change, so saving now would not add a second caption of this name.
    EXPECT_FALSE(dialog->Module().IsNew());
    // Nothing was said since the full disk, whose message was taken out of the list above.
    EXPECT_EQ(answers.said, QStringList());
}

TEST_F(EntityDialogKeys, AnAgencyByKeysAlone)
{
    auto dialog = Open(Agency());
    for (auto* text : {"Sunil Kulkarni", "0123A", "L-77", "D12"}) EnterText(text);
    EnterText("31/2/26");
    EXPECT_EQ(answers.said, QStringList("\"31/2/26\" is not a date"));
    EXPECT_EQ(Focused(), "LicenceDate");
    KeepPicture(*dialog, "Agency-refused");
    EnterText("10.6.24");    // the refused text was selected
    EXPECT_EQ(Text(*dialog, "LicenceDate"), "10/06/2024");
    // Three fields between the licence date and Club are passed over with Enter.
    for (int i = 0; i < 3; ++i) PressKey(Qt::Key_Return);
    EXPECT_EQ(Focused(), "Club");
    // Two letters are enough to pick the line of the list.
    EnterText("ch");
    EXPECT_EQ(Text(*dialog, "Club"), "Chairman");

    // A branch that does not exist is created on the way.
    InNextWindow([&] {
        // The number typed in the agency is already filled in, so Enter just passes over it.
        EXPECT_EQ(Text(*TopWindow(), "BranchNo"), "962");
        PressKey(Qt::Key_Return);
        EnterText("Meena Joshi");
        PressKey(Qt::Key_A, Qt::AltModifier);
    });
    EnterText("962");
    EXPECT_EQ(answers.said.last(), "This Branch Number 962 does not exist. Do You want to create ?");
    // The column holds the branch's internal number, while the box shows the number that people
    // know.
    EXPECT_EQ(Text(*dialog, "BranchInternalNo"), "962");
    EXPECT_EQ(Focused(), "CompanyShortName");
    // The empty entry leaves the company as it is; the last one is the password checked below.
    for (auto* text : {"", "suresh", "green mango"}) EnterText(text);
    KeepPicture(*dialog, "Agency");
    PressButton(Qt::Key_A);
    EXPECT_EQ(db->Value("select Manager from Agency join Branch on Branch.BranchInternalNo = Agency.BranchInternalNo"), "Meena Joshi");
    // The password is stored sealed, so the typed words may not be found in the row, yet unsealing
    // gives them back.
    const QString password = db->Value("select PortalPassword from Agency where AgencyCode = '0123A'").toString();
    EXPECT_FALSE(password.contains("mango"));
    EXPECT_EQ(Unseal(password), "green mango");
}

TEST_F(EntityDialogKeys, APasswordOfAnotherComputerIsReplacedOnlyAfterAQuestion)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 900}, {"AgencyName", "Sunil"}, {"AgencyCode", "0123A"}, {"PortalPassword", Seal("green mango")}});
    // Without the key that sealed it the stored password can't be read, just as if the data had
    // come from elsewhere.
    QFile::remove(DataFolder() + "/Secrets.key");
    auto dialog = Open(Agency(), 900);
    // Looks at the record being edited, as nothing is saved in this test.
    const auto stored = [&] { return dialog->Module().Set().Current().Text("PortalPassword"); };
    const QString before = stored();
    auto* box = dialog->findChild<QLineEdit*>("PortalPassword");
    for (const bool yes : {false, true}) {
        // Box and placeholder are joined, since it does not matter which of the two shows the
        // note.
        EXPECT_EQ(box->text() + box->placeholderText(), "stored elsewhere");
        KeepPicture(*dialog, "Agency-other-key");
        answers.yes = yes;
        box->setFocus();
        EnterText("ripe mango");
        // After "no" the old sealed text is still there; after "yes" it has been replaced.
        EXPECT_EQ(stored() == before, !yes);
    }
    EXPECT_EQ(Unseal(stored()), "ripe mango");
    // One question per round. The password entered after this is readable here and is replaced
    // without asking.
    EXPECT_EQ(answers.said.size(), 2);
    box->setFocus();
    box->selectAll();
    // These are 34 characters, so the entry is refused and the password before it stays.
    EnterText("more letters than the portals take");
    EXPECT_TRUE(answers.said.last().endsWith("may have at most 20 characters"));
    EXPECT_EQ(Unseal(stored()), "ripe mango");
}

TEST_F(EntityDialogKeys, TheScreenFollowsTheRecord)
{
    Entity branch = Branch();
    // Two ways to be off: a plain condition greys the field, while one with "true" behind it hides
    // the field. Division and Phone 3 have opposite conditions, so the manager's name switches
    // both at once.
    branch.pages[0].fields = {{"Branch No :", "BranchNo", OwnName},
                              {"Manager :", "Manager", Words},
                              {"Division :", "Division", If{[](Row b) { return b.Has("Manager"); }}},
                              {"Phone 3:", "Phone3", If{[](Row b) { return !b.Has("Manager"); }, true}},
                              {"City :", "Address.City", Recalls},
                              {"Zip :", "Address.Zip"}};
    db->Run("insert into Address (AddressInternalNo, City, District, State, Zip) values (900, 'Satana', 'Nashik', 'Maharashtra', '423301')");
    auto dialog = Open(branch);
    const auto* division = dialog->findChild<QLineEdit*>("Division");
    const auto* phone = dialog->findChild<QLineEdit*>("Phone3");
    EXPECT_FALSE(division->isEnabled());
    EXPECT_TRUE(phone->isVisible());
    EnterText("962");
    EnterText("meena joshi");
    EXPECT_TRUE(division->isEnabled());
    EXPECT_FALSE(phone->isVisible());
    EXPECT_EQ(Focused(), "Division");
    // Leads from Division to City, since the hidden phone is no stop on the way.
    PressKey(Qt::Key_Return);
    TypeText("sat");
    // Typing opens the list of known cities; the arrow marks the line and Enter takes it.
    PressKey(Qt::Key_Down);
    PressKey(Qt::Key_Return);
    EXPECT_EQ(Text(*dialog, "City"), "Satana");
    // Choosing a city brings the zip of the address that it was recalled from.
    EXPECT_EQ(Text(*dialog, "Zip"), "423301");
}

TEST_F(EntityDialogKeys, AFieldThatSwitchesItselfOffLeadsOnToTheNext)
{
    Entity branch = Branch();
    branch.pages[0].fields = {{"Branch No :", "BranchNo", OwnName},
                              {"Manager :", "Manager", If{[](Row b) { return !b.Has("Manager"); }}},
                              {"Division :", "Division"},
                              {"Phone 3:", "Phone3"}};
    // Both keys that leave a field are tried, each in a new dialog.
    for (const int key : {Qt::Key_Return, Qt::Key_Tab}) {
        auto dialog = Open(branch);
        EnterText("962");
        // Typed without Enter, so that the key under test is what takes the text over.
        TypeText("Meena");
        PressKey(key);
        EXPECT_FALSE(dialog->findChild<QLineEdit*>("Manager")->isEnabled());
        // The way on must be found from a field that can no longer hold the focus.
        EXPECT_EQ(Focused(), "Division");
    }
}

TEST_F(EntityDialogKeys, AWordOfTheProgramShowsInTheUsersLanguageAndStaysEnglish)
{
    Entity branch = Branch();
    branch.pages[0].fields = {{"Branch No :", "BranchNo", OwnName}, {"Manager :", "Manager", Recalls, Translated}, {"Division :", "Division"}};
    db->Run("insert into Address (AddressInternalNo, City) values (900, 'Satana')");
    // Recalls offers what other records hold, so a branch with this word must exist beforehand.
    db->Run("insert into Branch (BranchInternalNo, BranchNo, Manager, AddressInternalNo) values (900, '961', 'Wife', 900)");
    const InLanguage marathi("MAR");
    auto dialog = Open(branch);
    EnterText("962");
    // The English letters find the line although the list shows it in Marathi.
    TypeText("wi");    // few keyboards have Marathi letters
    PressKey(Qt::Key_Down);
    PressKey(Qt::Key_Return);
    EXPECT_EQ(Text(*dialog, "Manager"), "पत्नी");
    // The record keeps the English word, so the stored data does not depend on the language in
    // use.
    EXPECT_EQ(dialog->Module().Set().Current().Text("Manager"), "Wife");
}

TEST_F(EntityDialogKeys, ANameThatTheUserHasGivenStaysWhenItIsOffered)
{
    Entity branch = Branch();
    branch.pages[0].fields = {{"Branch No :", "BranchNo", OwnName}, {"Manager :", "Manager", AsTyped}, {"Division :", "Division"}};
    // Runs when the branch number is set and offers one manager, shown as "Wife" and stored as
    // "W".
    branch.rules = {{{"BranchNo"}, [](Row b) { b.Suggest("Manager", {{"Wife", "W"}}); }}};
    const InLanguage marathi("MAR");
    auto dialog = Open(branch);
    EnterText("962");
    for (const int key : {Qt::Key_F4, Qt::Key_Return}) PressKey(key);
    // The word has a translation, as the test before shows, but this field is marked to show names
    // as they were given.
    EXPECT_EQ(Text(*dialog, "Manager"), "Wife");
    EXPECT_EQ(dialog->Module().Set().Current().Text("Manager"), "W");
}

TEST_F(EntityDialogKeys, ALineOfAListIsTakenWithArrowsAlone)
{
    auto dialog = Open(Agency());
    dialog->findChild<QWidget*>("Club")->setFocus(Qt::TabFocusReason);
    // F4 opens the list and Enter takes a line without any letter being typed. Which line it is
    // does not matter here.
    for (const int key : {Qt::Key_F4, Qt::Key_Return}) PressKey(key);
    EXPECT_TRUE(dialog->Module().Set().Current().Has("Club"));
}

TEST_F(EntityDialogKeys, TheMouseMayLeaveAFieldAtAnyTime)
{
    auto dialog = Open(Agency());
    // Goes by the widget's name, so boxes and other fields are reached alike.
    const auto click = [&](const QString& name) { QTest::mouseClick(dialog->findChild<QWidget*>(name), Qt::LeftButton); };
    click("LicenceDate");
    // There is no month 13, so the text must be refused once the field is left.
    TypeText("1/13/26");
    click("DOCode");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !answers.said.isEmpty(); }));    // The text is taken over once the click has ended.
    EXPECT_EQ(answers.said, QStringList("\"1/13/26\" is not a date"));
    EXPECT_EQ(Focused(), "LicenceDate");
    // Replaces the refused text, which is selected when the focus returns to it.
    TypeText("1/12/26");
    click("DOCode");
    EXPECT_TRUE(QTest::qWaitFor([&] { return Text(*dialog, "LicenceDate") == "01/12/2026"; }));
    EXPECT_EQ(Focused(), "DOCode");

    // Cancel works whatever was typed, after one question.
    click("BirthDate");
    TypeText("nonsense");
    answers.said.clear();
    click("DOCode");
    // Opened right after the click, before the text left behind has been taken over, so the
    // refusal falls due while another window is in front.
    QDialog question(dialog.get());
    // Tied to the question, so it can't fire once that window is gone. By 100 ms the refusal would
    // have shown itself.
    QTimer::singleShot(100, &question, [&] {
        EXPECT_EQ(answers.said, QStringList()) << "not above another window";
        question.accept();
    });
    question.exec();
    ShowOnTop(*dialog);    // as a window manager does
    // With the dialog in front again the delayed message appears and the focus goes back.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !answers.said.isEmpty(); }));
    EXPECT_EQ(Focused(), "BirthDate");
    answers.said.clear();
    answers.yes = false;
    // Answered with "no", closing is called off and the dialog stays, with the nonsense still in
    // its field.
    PressKey(Qt::Key_Escape);
    EXPECT_TRUE(dialog->isVisible());
    answers.yes = true;
    QTest::mouseClick(dialog->findChild<QPushButton*>("pbCancel"), Qt::LeftButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog->isVisible(); }));
    // One question for each attempt, and no further word about the text that is not a date.
    EXPECT_EQ(answers.said, QStringList(2, "Changes were made. Do you really want to close"));
}

TEST_F(EntityDialogKeys, WhatStaysIsToldWhenTheEntryIsGivenUp)
{
    int told = 0;
    Entity caption = Caption();
    // Counts how often an entry is given up. It refers to the local counter, which outlives the
    // dialogs.
    caption.dropped = [&] { ++told; };
    auto dialog = Open(caption);
    dialog->closeOnSave = true;
    EnterText("New year");
    answers.yes = false;
    // Closing is answered with "no", so the entry is not dropped.
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(told, 0) << "the user goes on with it";
    EnterText("Happy New Year");
    PressButton(Qt::Key_A);
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_EQ(told, 0) << "it was saved";
    // Giving up is reported whether or not a save would have closed the dialog.
    for (const bool closesOnSave : {false, true}) {
        answers.yes = true;
        dialog = Open(caption);
        dialog->closeOnSave = closesOnSave;
        EnterText("Old year");
        QTest::mouseClick(dialog->findChild<QPushButton*>("pbCancel"), Qt::LeftButton);
        // Exactly one report, and the counter is back at 0 for the next round.
        EXPECT_EQ(std::exchange(told, 0), 1);
    }
}

TEST_F(EntityDialogKeys, TheCalendarOpensOverAHalfTypedDate)
{
    auto dialog = Open(Agency());
    dialog->findChild<QWidget*>("LicenceDate")->setFocus(Qt::TabFocusReason);
    // Not a date yet. Opening the calendar takes the focus out of the box, which must not count as
    // leaving it.
    TypeText("12");
    for (const int key : {Qt::Key_Escape, Qt::Key_Return}) {
        PressKey(Qt::Key_F4, Qt::NoModifier, 100);    // A text that was left would be taken over by now.
        // The key goes to the calendar's own window, since one sent to the dialog would not reach
        // the popup.
        QTest::keyClick(QApplication::activePopupWidget()->windowHandle(), Qt::Key(key));
        EXPECT_EQ(answers.said, QStringList());
        EXPECT_EQ(Focused(), "LicenceDate");
        // Escape puts nothing in the box; Enter picks the day the calendar opens on, which is the
        // fixed today.
        EXPECT_EQ(Text(*dialog, "LicenceDate"), key == Qt::Key_Escape ? "12" : "26/12/2026");
    }
    EnterText("1/12/26");
    EXPECT_EQ(Text(*dialog, "LicenceDate"), "01/12/2026") << "typed over the one that was picked";
}

TEST_F(EntityDialogKeys, ANewRecordIsNotMarkedWithWhatWasRefusedBefore)
{
    auto dialog = Open(Agency());
    for (auto* text : {"Sunil Kulkarni", "0123A", "L-77", "D12", "31/2/26"}) EnterText(text);
    // The mark is a property of the widget and not of the record, so a fresh record doesn't clear
    // it by itself.
    const auto isMarked = [&] { return dialog->findChild<QWidget*>("LicenceDate")->property("refused").toBool(); };
    EXPECT_TRUE(isMarked());
    dialog->FormRefresh();
    EXPECT_EQ(Text(*dialog, "LicenceDate"), "");
    EXPECT_FALSE(isMarked());
}

// What is wrong may stand there.
TEST_F(EntityDialogKeys, FromARefusedTextKeysLeadBackToTheFieldsBefore)
{
    auto dialog = Open(Agency());
    for (auto* text : {"Sunil Kulkarni", "0123A", "L-77", "D12", "31/2/26"}) EnterText(text);
    // Two steps back from the date, with its refused text still in place.
    for (auto* field : {"DOCode", "LicenceNo"}) {
        PressKey(Qt::Key_Tab, Qt::ShiftModifier);
        EXPECT_EQ(Focused(), field);
    }
    // Going back brings no second message about the date.
    EXPECT_EQ(answers.said.size(), 1);
    EnterText("L-78");
    // Enter in the licence number does not stop at DOCode, the next field, because the refused
    // date comes first.
    EXPECT_EQ(Focused(), "LicenceDate") << "still refused";
}

TEST_F(EntityDialogKeys, ARefusedSaveGoesToItsField)
{
    auto dialog = Open(Agency());
    for (auto* text : {"Sunil Kulkarni", "0123A", "L-77", "D12"}) EnterText(text);
    // Turns the page, so that the refused field is out of sight when the save is tried.
    PressKey(Qt::Key_PageDown, Qt::ControlModifier);
    PressButton(Qt::Key_A);
    EXPECT_EQ(answers.said, QStringList("You cannot Leave \"Licence Date\" blank!"));
    // The page with the date has been brought back, as a field on a covered page can't hold the
    // focus.
    EXPECT_EQ(Focused(), "LicenceDate");
    EXPECT_EQ(db->Int("select count(*) from Agency where AgencyCode = '0123A'"), 0);
    // One day after the fixed today, so it is a proper date that the entity's rule still refuses.
    EnterText("27/12/26");
    PressButton(Qt::Key_A);
    EXPECT_EQ(answers.said.last(), "Licence Date <= Today");
    EXPECT_EQ(Text(*dialog, "AgencyCode"), "0123A");
}

TEST_F(EntityDialogKeys, ARefusedButtonGoesToItsFieldToo)
{
    // The third argument names the column at fault, and the focus follows it to the second page.
    const Field test{"&Test", "", Press{[](Row, Screens&) { Refuse(true, "Please enter the host", "host"); }}};
    auto dialog = Open({.name = "Account", .save = [](Row) {}, .pages = {{"New", {{"Name :", "name"}, test}}, {"Old", {{"Host :", "host"}}}}});
    PressButton(Qt::Key_T);
    EXPECT_EQ(answers.said, QStringList("Please enter the host"));
    EXPECT_EQ(Focused(), "host");
}

TEST_F(EntityDialogKeys, ANameThatAnotherDeskHasJustEnteredIsKnown)
{
    auto dialog = Open(Agency());
    // Written over a second connection, so this dialog learns of it by looking in the database
    // again.
    Put(*db.Connect(), "Branch", {{"BranchInternalNo", 900}, {"BranchNo", "96K"}});
    dialog->findChild<QWidget*>("BranchInternalNo")->setFocus(Qt::TabFocusReason);
    EnterText("96k");
    // No offer to create the branch: small letters found the stored "96K", and the box now shows
    // its spelling.
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_EQ(dialog->Module().Set().Current().Int("BranchInternalNo"), 900);
    EXPECT_EQ(Text(*dialog, "BranchInternalNo"), "96K");
}

// Else the client would be entered a second time.
TEST_F(EntityDialogKeys, TwoBlanksInANameCountAsOne)
{
    // Stored with one blank and looked for below with two.
    Put(*db, "Branch", {{"BranchInternalNo", 900}, {"BranchNo", "Nashik 1"}});
    auto dialog = Open(Agency());
    EnterText("Sunil  Kulkarni");
    EXPECT_EQ(Text(*dialog, "AgencyName"), "Sunil Kulkarni");
    dialog->findChild<QWidget*>("BranchInternalNo")->setFocus(Qt::TabFocusReason);
    EnterText("nashik  1");
    // A failed search would have asked whether to create the branch.
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_EQ(Text(*dialog, "BranchInternalNo"), "Nashik 1");
}

TEST_F(EntityDialogKeys, AMissingCompanyIsCreatedUnderItsTypedKey)
{
    auto dialog = Open(Agency());
    dialog->findChild<QWidget*>("CompanyShortName")->setFocus(Qt::TabFocusReason);
    answers.yes = false;
    EnterText("Bharat General");
    EXPECT_EQ(answers.said, QStringList("The Company Record of Bharat General does not exist. Do You want to create ?"));
    EXPECT_EQ(Focused(), "CompanyShortName");    // refused, with its text selected
    // The record still holds the company it began with, whatever text the box shows.
    EXPECT_EQ(dialog->Module().Set().Current().Text("CompanyShortName"), "LIC");
    answers.yes = true;
    InNextWindow([&] {
        // The empty entry keeps the name brought along. Then come the short name, a number and the
        // type, which leads to the save button.
        for (auto* text : {"", "bgi", "7", "gic"}) EnterText(text);
        EXPECT_EQ(Focused(), "pbSave");
        PressKey(Qt::Key_Return);
    });
    EnterText("Bharat General");
    // The short name given in the new window is the key that the agency stores, while its box
    // shows the full name.
    EXPECT_EQ(dialog->Module().Set().Current().Text("CompanyShortName"), "bgi");
    EXPECT_EQ(Text(*dialog, "CompanyShortName"), "Bharat General");
    // The list is searched by the typed "gic" and the code G is stored.
    EXPECT_EQ(db->Value("select CompanyType from Company where CompanyShortName = 'bgi'"), "G");
}

TEST_F(EntityDialogKeys, ANewCodeOfAKnownCompanyLeavesItsOtherCodesAlone)
{
    Put(*db, "CompanyPACode", {{"CompanyPACodeInternalNo", 3}, {"CompanyName", "Ambad Tools"}, {"PACode", "4523"}});
    auto dialog = Open(CompanyPACode());
    // Name and new code, then an Enter that leads to the save.
    for (const char* text : {"ambad tools", "9999", ""}) EnterText(text);
    // Sorted inside the inner select, so the joined text has a fixed order.
    const auto codes = [&] { return db->Value("select group_concat(PACode) from (select PACode from CompanyPACode order by PACode) as known"); };
    EXPECT_EQ(codes(), "4523,9999");

    // A code typed by mistake opens its record, and the right one leads away from it.
    for (const char* text : {"bhosari castings", "4523"}) EnterText(text);
    // Company and code together name a stored row, which is row 3, put in above.
    EXPECT_EQ(dialog->Module().Key(), 3);
    dialog->findChild<QWidget*>("PACode")->setFocus(Qt::TabFocusReason);
    EnterText("4524");
    EXPECT_TRUE(dialog->Module().IsNew());
    EXPECT_EQ(Text(*dialog, "PACode"), "4524");
    // Leaving for 4524 began a new record and did not rename 4523 to it. As nothing was saved
    // since, the table is unchanged.
    EXPECT_EQ(codes(), "4523,9999");
}

TEST_F(EntityDialogKeys, TheGoMenuOpensWhatBelongsToTheRecord)
{
    const QVariant branch = db->GetNextId("Branch");
    db->Run("insert into Address (AddressInternalNo) values (900)");
    db->Run("insert into Branch (BranchInternalNo, BranchNo, AddressInternalNo) values (:key, '962', 900)", {{"key", branch}});
    // Stands in for the program's own lookup: the branch opens with its key, other names with none
    // and so as a new record.
    screens.openRelated = [&](const QString& name, Row) { screens.Open(name, name == "Branch" ? branch : QVariant()); };
    auto dialog = Open(Caption());
    const auto goToBranch = [&] {
        // Prepared first, because the menu's entry opens this window. Escape closes it again, so
        // the entry's call can return.
        InNextWindow([&] {
            EXPECT_EQ(Text(*TopWindow(), "BranchNo"), "962");
            PressKey(Qt::Key_Escape);
        });
        InNextMenu([&](QMenu& menu) {
            const auto entry = [&](const QString& name) {
                const QList<QAction*> all = menu.findChildren<QAction*>();
                // The wanted entry must be in the menu, as a failed search would be used
                // unchecked.
                return *std::find_if(all.begin(), all.end(), [&](const QAction* a) { return a->data() == name; });
            };
            // The entry for the dialog's own kind is greyed, as it would lead nowhere new.
            EXPECT_EQ(entry("Caption")->isEnabled(), dialog->Module().entity.name != "Caption");
            QAction* other = entry("Branch");
            // Closed before the entry runs, so that the branch window doesn't open beneath a menu
            // that holds the keys.
            menu.close();
            other->trigger();
        });
        PressKey(Qt::Key_G, Qt::AltModifier);
        // Gives the menu and the window behind it time to come and go.
        LetPass(400);
    };
    goToBranch();
    EXPECT_EQ(answers.said, QStringList());

    // The first dialog must be gone before the next opens. Assigning alone would build the new one
    // while the old still stood.
    dialog.reset();
    dialog = Open(Agency());
    dialog->findChild<QLineEdit*>("LicenceDate")->setFocus(Qt::TabFocusReason);
    EnterText("31/2/26");
    goToBranch();
    EXPECT_EQ(answers.said.size(), 1) << "what was refused may be put right there";
    // Neither the menu nor the visit to the branch has taken the refused text away.
    EXPECT_EQ(Text(*dialog, "LicenceDate"), "31/2/26");
}

TEST_F(EntityDialogKeys, ALinkBesideAnEmptyBoxOpensANewRecord)
{
    InNextWindow([] {
        // The button says "Add" for a record that is not stored yet, so the key 0 was taken as no
        // record.
        EXPECT_EQ(TopWindow()->findChild<QPushButton*>("pbSave")->text(), "&Add");
        PressKey(Qt::Key_Escape);
    });
    // Zero is not null, yet it must not be looked up as a stored caption.
    screens.Open("Caption", 0);    // as the settings of a report hold it
}

TEST_F(EntityDialogKeys, TabReachesTheWorkingsThatEnterPassesOver)
{
    int shown = 0, cleared = 0;
    Entity branch = Branch();
    branch.pages[0].fields = {{"Branch No :", "BranchNo", OwnName},
                              {"Manager :", "Manager", ReadOnly, Link, Press{[&](Row b, Screens&) { shown += b.Text("BranchNo") == "962"; }}},
                              {"Division :", "Division"},
                              {"C&lear", "", Link, Press{[&](Row, Screens&) { ++cleared; }}}};
    auto dialog = Open(branch);
    EnterText("962");
    // Enter went past the read-only manager.
    EXPECT_EQ(Focused(), "Division");
    PressKey(Qt::Key_Tab, Qt::ShiftModifier);
    // Space presses the link, while Enter on it merely moves on and leaves the count alone.
    PressKey(Qt::Key_Space);
    EXPECT_EQ(shown, 1);
    PressKey(Qt::Key_Return);
    EXPECT_EQ(Focused(), "Division");
    PressKey(Qt::Key_Return);    // on to the buttons
    // Back from the buttons to the link that Enter has just passed.
    PressKey(Qt::Key_Tab, Qt::ShiftModifier);
    PressKey(Qt::Key_Space);
    EXPECT_EQ(cleared, 1);
}

TEST_F(EntityDialogKeys, ACaptionThatComesUpWithAnotherPageUnchangedShows)
{
    // Makes the condition for a page. The column's name is kept as a pointer, so it must be a
    // literal or live as long as the dialog.
    const auto has = [](const char* column) { return If{[column](Row branch) { return branch.Has(column); }}; };
    Entity branch = Branch();
    branch.pages = {{"Main", {{"Branch No :", "BranchNo", OwnName}, {"Manager :", "Manager"}, {"Division :", "Division"}}},
                    {"Female", {{"Phone 3:", "Phone3"}}, has("Manager")},
                    {"Minor", {{"City :", "Address.City"}}, has("Division")}};
    auto dialog = Open(branch);
    EnterText("962");
    // The manager brings up the second page; the empty division keeps the third away.
    EnterText("Meena Joshi");
    auto* tabs = dialog->findChild<QTabBar*>();
    EXPECT_GT(tabs->tabRect(1).width(), 0);
    // The bar must have grown with the new caption, or it would be there but cut off.
    EXPECT_GE(tabs->width(), tabs->tabRect(1).right());
    EXPECT_FALSE(tabs->isTabVisible(2));

    auto* button = dialog->findChild<QPushButton*>();
    // The focus starts outside the pages, and a click on a tab may not draw it into one.
    button->setFocus();
    QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(1).center());
    EXPECT_EQ(tabs->currentIndex(), 1);
    EXPECT_TRUE(button->hasFocus()) << "only who types in a page goes on in the next";
}

// A page that is a little too high for the screen needs no scroll bar: its lines stand closer together.
TEST_F(EntityDialogKeys, APageThatJustFitsIsNotScrolled)
{
    // Ten lines fit, fifteen fit when set closer and twenty-five do not. The entity is made anew
    // each time.
    for (const int lines : {10, 15, 25}) {
        Entity branch = Branch();
        branch.pages[0].fields = {{"Branch No :", "BranchNo", OwnName}};
        while (int(branch.pages[0].fields.size()) < lines) branch.pages[0].fields.push_back({"Manager :", "Manager", Wide});
        auto dialog = Open(branch);
        // Even the longest page leaves 60 pixels of the screen's height free.
        EXPECT_LE(dialog->height(), dialog->screen()->availableSize().height() - 60);
        EXPECT_EQ(dialog->findChild<QScrollArea*>()->verticalScrollBar()->maximum() > 0, lines == 25) << lines;
    }
}

TEST_F(EntityDialogKeys, ALongNameIsWholeUnlessTwoOfThemAreWiderThanTheScreen)
{
    db->Run("insert into Address (AddressInternalNo) values (900)");
    db->Run("insert into Branch (BranchInternalNo, BranchNo, AddressInternalNo, Manager) values (900, '961', 900, :name)",
            {{"name", QString(50, 'W')}});
    Entity branch = Branch();
    // Both names share one line, so their widths add up.
    branch.pages[0].fields = {{"", "", Fields{{"Manager :", "Manager", ReadOnly}, {"Division :", "Division", ReadOnly}}}};
    for (const bool hasTwo : {false, true}) {
        // Changed before the dialog opens, so the second round loads two long names.
        if (hasTwo) db->Run("update Branch set Division = Manager");
        auto dialog = Open(branch, 900);
        // The sizes are settled by events still waiting, so they are handled before anything is
        // measured.
        QApplication::processEvents();
        EXPECT_LE(dialog->findChild<QScrollArea*>()->widget()->width(), dialog->width());
        // A read-only field is a label, and it is cut when it is narrower than its text asks for.
        const auto isCut = [&](const char* column) {
            const auto* name = dialog->findChild<QLabel*>(column);
            return name->width() < name->sizeHint().width();
        };
        EXPECT_EQ(isCut("Manager") || isCut("Division"), hasTwo);
    }
}

TEST_F(EntityDialogKeys, FieldsThatComeUpStayInSight)
{
    Entity branch = Branch();
    branch.pages[0].fields = {{"Branch No :", "BranchNo", OwnName}};
    // Hidden until the branch has a number, so the dialog opens with room for one line and must
    // grow by six.
    for (int i = 0; i < 6; ++i) branch.pages[0].fields.push_back({"Manager :", "Manager", Wide, If{[](Row b) { return b.Has("BranchNo"); }, true}});
    auto dialog = Open(branch);
    EnterText("962");
    QApplication::processEvents();
    // A maximum of 0 means that there is nothing to scroll.
    EXPECT_EQ(dialog->findChild<QScrollArea*>()->verticalScrollBar()->maximum(), 0);
}

// What is entered into columns that are not stored serves the save all the same.
TEST_F(EntityDialogKeys, NothingEnteredIsLostWithoutAQuestion)
{
    db->Run("insert into Address (AddressInternalNo) values (900)");
    db->Run("insert into Branch (BranchInternalNo, BranchNo, AddressInternalNo) values (900, '961', 900)");
    Entity branch = Branch();
    // Two columns that the record carries without the table having them.
    for (Table& table : branch.tables)
        if (table.name == "Branch") table.extra = {{"Wish", Type::Money}, {"ShownFor", Type::Text}};
    branch.pages = {
        {"Main", {{"Branch No :", "BranchNo"}, {"Wish :", "Wish"}, {"Preview For :", "ShownFor", Start{""}}, {"Manager :", "Manager", Memo}}}};
    auto dialog = Open(branch, 900);
    dialog->findChild<QWidget*>("ShownFor")->setFocus(Qt::TabFocusReason);
    EnterText("Meena Joshi");
    // ShownFor has a starting value and does not count as a change, unlike Wish below, though
    // neither is stored.
    EXPECT_FALSE(dialog->Module().Changed()) << "it only says what to show";
    dialog->findChild<QWidget*>("Wish")->setFocus(Qt::TabFocusReason);
    EnterText("5000");
    answers.yes = false;
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(answers.said, QStringList("Changes were made. Do you really want to close"));
    EXPECT_TRUE(dialog->isVisible());
    dialog->findChild<QWidget*>("Wish")->setFocus(Qt::TabFocusReason);
    // Takes the amount out again, and Enter passes the empty box on to the record.
    PressKey(Qt::Key_Delete);
    PressKey(Qt::Key_Return);
    dialog->findChild<QWidget*>("Manager")->setFocus();
    // A letter typed and removed, then Tab to leave the memo, whose own text counts once it is
    // left.
    for (const int key : {Qt::Key_X, Qt::Key_Backspace, Qt::Key_Tab}) PressKey(key);
    // What counts is the difference from the loaded record, not that boxes were touched.
    EXPECT_FALSE(dialog->Module().Changed()) << "as it was";
}

TEST_F(EntityDialogKeys, AClickSelectsAnAmountOrAChosenNameAndNoOtherText)
{
    auto dialog = Open(Agency());
    EnterText("Sunil Kulkarni");
    auto* date = dialog->findChild<QLineEdit*>("LicenceDate");
    date->setFocus(Qt::TabFocusReason);
    EnterText("1/4/2020");
    // Clicks well inside the text, since a click at its edge could set the cursor there without
    // telling the cases apart.
    const auto click = [](QLineEdit* field) { QTest::mouseClick(field, Qt::LeftButton, {}, QPoint(30, field->height() / 2)); };
    click(date);
    EnterText("1/5/2021");
    // The click had selected the whole date, otherwise the new one would have been put into the
    // old.
    EXPECT_EQ(date->text(), "01/05/2021");
    auto* name = dialog->findChild<QLineEdit*>("AgencyName");
    click(name);
    EXPECT_FALSE(name->hasSelectedText());
    auto* company = dialog->findChild<QLineEdit*>("CompanyShortName");
    click(company);
    EXPECT_EQ(company->selectedText(), company->text());
    // Needed beside the comparison, which would hold for two empty texts too.
    EXPECT_TRUE(company->hasSelectedText());
}

TEST_F(EntityDialogKeys, TwoOrThreeQuickClicksSelectAWholeAmount)
{
    const Start start{QVariant::fromValue(Money(1'35'000))};
    auto dialog =
        Open({.name = "Loan", .caption = "Loan", .save = [](Row) {}, .pages = {{"Main", {{"Name :", "name"}, {"Amount :", "amount", start}}}}});
    auto* amount = dialog->findChild<QLineEdit*>("amount");
    // A double click alone selects one part of a number with separators, and a third click may
    // undo the selection.
    for (const int clicks : {2, 3})
        for (const int fromRight : {20, 30, 45}) {
            const QPoint at(amount->width() - fromRight, amount->height() / 2);
            QTest::mouseClick(amount, Qt::LeftButton, {}, at);
            QTest::mouseDClick(amount, Qt::LeftButton, {}, at);
            if (clicks == 3) QTest::mouseClick(amount, Qt::LeftButton, {}, at);
            TypeText("40000");
            PressKey(Qt::Key_Tab);
            // Digits left over from 1,35,000 would show here if part of it had not been selected.
            EXPECT_EQ(amount->text(), "40,000.00") << clicks << ' ' << fromRight;
        }
}

TEST_F(EntityDialogKeys, AClickOnATickComesAfterTheTextThatItLeaves)
{
    auto dialog = Open({.name = "Letter",
                        .caption = "Letter",
                        .rules = {{{"urgent"}, [](Row letter) { letter["heading"] = "To " + letter.Text("name"); }}},
                        .save = [](Row) {},
                        .pages = {{"Main", {{"Name :", "name"}, {"Urgent", "urgent", Start{false}}, {"Heading :", "heading"}}}}});
    TypeText("Asha");
    auto* tick = dialog->findChild<QWidget*>("urgent");
    // Eight pixels from the left, where the box of the tick is.
    QTest::mouseClick(tick, Qt::LeftButton, {}, {8, tick->height() / 2});
    // Had the tick come first, the heading would be "To " with no name.
    EXPECT_EQ(Text(*dialog, "heading"), "To Asha");
}

TEST_F(EntityDialogKeys, ATextThatWasRefusedGoesWithItsFieldOrPage)
{
    const If isDated{[](Row letter) { return letter.Bit("dated"); }, true};
    const Field tick{"Dated", "dated", Start{true}}, day{"Day :", "day", Start{Today()}}, dayIfDated{"Day :", "day", Start{Today()}, isDated};
    // The same condition hangs once on the field and once on its whole page.
    for (const std::vector<Page>& pages : {std::vector<Page>{{"Main", {tick, dayIfDated}}}, {{"Main", {tick}}, {"Day", {day}, isDated}}}) {
        QDate saved;
        auto dialog = Open({.name = "Letter", .caption = "Letter", .save = [&](Row letter) { saved = letter.Date("day"); }, .pages = pages});
        // Goes to the field by its column, on whichever page it lies.
        dialog->BeginAt("day");
        EnterText("31/2/2026");
        EXPECT_EQ(std::exchange(answers.said, {}), QStringList("\"31/2/2026\" is not a date"));
        dialog->findChild<QTabBar*>()->setCurrentIndex(0);
        dialog->findChild<QWidget*>("dated")->setFocus();
        // Unticking hides the date and with it the refused text, which would otherwise stop the
        // save.
        PressKey(Qt::Key_Space);
        PressButton(Qt::Key_S);
        EXPECT_EQ(answers.said, QStringList());
        // The refused text never reached the record, so the day it started with is saved.
        EXPECT_EQ(saved, Today());
    }
}

// Clicks and keys that come meanwhile are there before the end of the first click is noticed.
TEST_F(EntityDialogKeys, WhatIsTypedWhileTheProgramIsBusyIsTakenInItsOrder)
{
    auto dialog = Open({.name = "Letter",
                        .caption = "Letter",
                        .rules = {{{"name"}, [](Row letter) { letter["heading"] = letter["text"] = letter["place"] = letter.Value("name"); }}},
                        .save = [](Row) {},
                        .pages = {{"Main", {{"Name :", "name"}}}, {"Letter", {{"Heading :", "heading"}, {"Text :", "text"}, {"Place :", "place"}}}}});
    TypeText("Asha");
    auto* tabs = dialog->findChild<QTabBar*>();
    // Pressed and not released, so the name is left while the click is still going on.
    QTest::mousePress(tabs, Qt::LeftButton, {}, tabs->tabRect(1).center());
    const std::pair<const char*, const char*> later[]{{"heading", "Hello"}, {"text", "Come"}, {"place", "Pune"}};
    for (const auto& [field, typed] : later) {
        // More presses without a release, each followed by its text, as when input piles up.
        QTest::mousePress(dialog->findChild<QWidget*>(field), Qt::LeftButton);
        TypeText(typed);
    }
    QTest::mouseRelease(dialog->findChild<QWidget*>("place"), Qt::LeftButton);
    // Leaves the last field too, so that its text is taken over like the others.
    dialog->focusWidget()->clearFocus();
    LetPass(50);
    // The rule for the name ran before these texts were taken, or "Asha" would stand here.
    for (const auto& [field, typed] : later) EXPECT_EQ(Text(*dialog, field), typed);
}

TEST_F(EntityDialogKeys, ARefusedLineLeadsToItsPage)
{
    Entity branch = Branch();
    branch.pages = {{"Main", {{"Branch No :", "BranchNo"}}},
                    {"Contacts", {{"", "BranchDetail", Fields{{"Name", "ContactPerson"}, {"Phone", "Phone1"}}}}}};
    auto dialog = Open(branch);
    // Checks a contact before it goes into the set, and names the column so the focus can find it.
    dialog->Module().Set("BranchDetail").beforePost = [](Row contact) { Refuse(!contact.Has("Phone1"), "Phone must have a value", "Phone1"); };
    auto* tabs = dialog->findChild<QTabBar*>();
    // The one field of the first page, so Enter leads on to the contacts.
    EnterText("962");
    ASSERT_EQ(tabs->currentIndex(), 1);
    EnterText("Meena Joshi");
    // Away from the unfinished line, so that the refusal has to turn the page back.
    QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(0).center());
    PressButton(Qt::Key_A);
    EXPECT_EQ(answers.said, QStringList("Phone must have a value"));
    EXPECT_EQ(tabs->currentIndex(), 1);
    // Typed without choosing a field: the refusal has put the focus on the phone.
    TypeText("0253 1");
    PressButton(Qt::Key_A);
    EXPECT_EQ(db->Value("select Phone1 from BranchDetail"), "0253 1");
}

// A text that is dragged into the box doesn't bring it the focus.
TEST_F(EntityDialogKeys, WhatIsDroppedOnAMemoIsSaved)
{
    Entity branch = Branch();
    branch.pages = {{"Main", {{"Branch No :", "BranchNo"}, {"Manager :", "Manager", Memo}}}};
    auto dialog = Open(branch);
    // A dialog just opened has nothing to lose.
    EXPECT_FALSE(dialog->HasUnsaved());
    TypeText("951");
    // Put in by code while the focus stays in the branch number, as with a drop. The memo is never
    // left, so the save must fetch its text itself.
    dialog->findChild<QPlainTextEdit*>("Manager")->insertPlainText("Mr Rao");
    PressButton(Qt::Key_A);
    EXPECT_EQ(db->Value("select Manager from Branch where BranchNo = '951'"), "Mr Rao");
}

TEST_F(EntityDialogKeys, EnterPassesOverAnEmptyTextAndBeginsALineInAnother)
{
    Entity branch = Branch();
    branch.pages = {{"Main", {{"Branch No :", "BranchNo"}, {"Manager :", "Manager", Memo}}}};
    auto dialog = Open(branch);
    EnterText("951");
    EXPECT_EQ(Focused(), "Manager");
    // In an empty memo Enter moves on like in any one-line field.
    PressKey(Qt::Key_Return);
    EXPECT_EQ(Focused(), "pbSave");
    PressKey(Qt::Key_Backtab);
    EnterText("Mr Rao");
    EnterText("till June");
    // Both Enters stayed in the text, so it ends with a line break.
    EXPECT_EQ(dialog->findChild<QPlainTextEdit*>("Manager")->toPlainText(), "Mr Rao\ntill June\n");
}

TEST_F(EntityDialogKeys, TheStatusBarNamesWhatWasSaved)
{
    QStringList hints;
    TSignalClient bar;
    bar.Subscribe(Signal::DisplayHint, [&](const Signal& hint) { hints << hint.text; });
    Entity nameless = Branch();
    // Without a field marked as the record's own name there is nothing to call it by, and the hint
    // falls back on the entity's name.
    nameless.pages = {{"Main", {{"Branch No :", "BranchNo"}}}};
    for (const auto& [entity, number] : {std::pair{Branch(), "951"}, {nameless, "952"}}) {
        auto dialog = Open(entity);
        EnterText(number);
        PressButton(Qt::Key_A);
    }
    // The first entity's number is its name, so it appears in the hint.
    EXPECT_EQ(hints, QStringList({"Saved: 951", "Saved: Branch"}));
}

// What the record allows may have changed since a slip was refused, and another desk may save while somebody types.
TEST_F(EntityDialogKeys, WhatIsTypedIsWhatIsTakenHoweverTheListHasChanged)
{
    const auto add = [&](int key) { Put(*db, "Branch", {{"BranchInternalNo", key}, {"BranchNo", QString::number(key)}}); };
    for (const int key : {915, 920, 925}) add(key);
    const auto offerTerms = [](Row row) {
        Codes terms;
        // From 20 this gives 20, 25 and 30 years, shown with the unit and stored as plain numbers.
        for (int term = row.Int("least"); term <= 30; term += 5) terms.emplace_back(QString::number(term) + " years", term);
        row.Offer("term", terms);
    };
    // Takes the least from the record: 20 leaves the branches 920 and 925.
    const QString branches = "select BranchInternalNo, BranchNo from Branch where BranchInternalNo >= 900 + :least order by BranchInternalNo";
    const Entity form{.name = "Terms",
                      .caption = "Terms",
                      .rules = {{{"least"}, offerTerms}},
                      .save = [](Row) {},
                      .pages = {{"Main",
                                 {{"Least :", "least", Start{10}},
                                  {"Term :", "term", Start{0}},
                                  {"Branch :", "branch", Pick{.sql = branches}, Start{0}, Link},
                                  {"Remark :", "remark", Start{QString()}}}}}};
    auto dialog = Open(form);
    // Selects the old text, so that what is typed next replaces it.
    const auto begin = [&](const char* column) {
        auto* box = dialog->findChild<QLineEdit*>(column);
        box->setFocus(Qt::TabFocusReason);
        box->selectAll();
    };
    const auto into = [&](const char* column, const char* text) {
        begin(column);
        EnterText(text);
    };
    const Row row = dialog->Module().Set().Current();
    // The wanted line changes its place with the list: 25 is second from 20, first from 25 and
    // third from 15. A remembered position would give a wrong value.
    for (const char* least : {"20", "25", "15"}) {
        // Refused on purpose, so that the list changes while a refused text still stands in both
        // boxes.
        for (const char* column : {"term", "branch"}) into(column, "zz");
        const QStringList said = std::exchange(answers.said, {});
        EXPECT_TRUE(said.contains("\"zz\" is not in the list"));
        // The branch has a link to its own screen, so its message also says how to add one.
        EXPECT_TRUE(said.contains("\"zz\" is not in the list. To add it, empty this field and click on its caption"));
        into("least", least);
        into("term", "25");
        into("branch", "925");
        EXPECT_EQ(row.Int("term"), 25) << "from " << least;
        EXPECT_EQ(row.Int("branch"), 925) << "from " << least;
    }
    begin("branch");
    // Half typed, so the save below falls between two keys.
    TypeText("92");
    EntityModule other(*db, Branch());
    other.FormRefresh();
    // 916 sorts between 915 and 920, so the later lines move down by one.
    other.Set().Current()["BranchNo"] = "916";
    other.FormSave();
    EnterText("0");
    // "92" and "0" make 920, whatever line it is now on.
    EXPECT_EQ(row.Int("branch"), 920);
}

// Such as the reminder of an appointment.
TEST_F(EntityDialogKeys, WhoGoesOnTypingAnswersNoDialogThatComesByItself)
{
    int taken = 0;
    const Entity reminder{.name = "Reminder",
                          .caption = "Reminder",
                          .save = [&](Row) { ++taken; },
                          .button = "&Ok",
                          .comesByItself = true,
                          .pages = {{"Main", {{"", "runs", Ticks, Fields{{"", "IsActive", Start{true}}, {"Title", "Title", ReadOnly}}}}}}};
    auto dialog = Open(reminder);
    // The line starts ticked, because its column has true as the starting value.
    dialog->Module().Set("runs").Append({"Title"}, {{"Birthdays"}});
    // Both texts end with Enter, which would press Ok in an ordinary dialog.
    EnterText("12 Main Road");
    EnterText(" Nashik ");
    EXPECT_EQ(taken, 0);
    EXPECT_TRUE(dialog->isVisible());
    // The two texts hold four blanks, an even number, so the tick ends as it began.
    EXPECT_TRUE(dialog->Module().Set("runs").At(0).Bit("IsActive")) << "a blank ticks and unticks";
    // Asking for the button by its letter still works.
    PressButton(Qt::Key_O);
    EXPECT_EQ(taken, 1);
}

TEST_F(EntityDialogKeys, NoMenuOpensWhereThereIsNothingToChoose)
{
    // Runs while a menu would be open, and closes one that came up so that the test can't hang.
    QTimer::singleShot(0, [] {
        QWidget* menu = QApplication::activePopupWidget();
        EXPECT_FALSE(menu);
        if (menu) menu->close();
    });
    // No entries give -1, the answer for nothing chosen.
    EXPECT_EQ(screens.Choose({}), -1);
    // Lets the timer run if the call above returned without handling events.
    LetPass(1);
}

TEST_F(EntityDialogKeys, ANameThatMayBeNewTakesTheOneMatchOnEnter)
{
    // One stored name, so a beginning matches this one or none.
    db->Run("insert into Address (AddressInternalNo, City) values (900, 'Anthony Almeida')");
    Entity branch = Branch();
    branch.pages = {{"Main", {{"Branch No :", "BranchNo"}, {"Manager :", "Manager", Recalls, Words, Names{"select City from Address"}}}}};
    // Typed text, whether Escape closes the list, and the name kept. "Anthony Alm" is completed,
    // "Anthony Alb" matches nothing and stays, and after Escape the typed "Anthony Al" counts as
    // it is.
    for (const auto& [typed, escapes, kept] : {std::tuple{"Anthony Al", false, "Anthony Almeida"},
                                               {"Anthony Al", true, "Anthony Al"},
                                               {"Anthony Alm", false, "Anthony Almeida"},
                                               {"Anthony Alb", false, "Anthony Alb"}}) {
        auto dialog = Open(branch);
        EnterText("962");
        TypeText(typed);
        if (escapes) PressKey(Qt::Key_Escape);
        EXPECT_TRUE(dialog->isVisible()) << "Escape closes the list first";
        PressKey(Qt::Key_Return);
        // Read from the record, since the box might show an offer that was not taken.
        EXPECT_EQ(dialog->Module().Set().Current().Text("Manager"), kept);
    }
}
