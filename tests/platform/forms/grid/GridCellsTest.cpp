/*
 * Drives a grid of editable lines inside entity dialogs with real key presses and clicks, then
 * checks the record set behind it, the focused field and the messages raised. The fixture holds a
 * ready agency dialog whose third page lists sub-agencies; tests that need other columns or rules
 * describe a small dialog inline and share the fixture's screens and database. A dialog is
 * refreshed first, then shown on top, and then typed into, because keys go to whatever widget has
 * the focus. Texts that are typed but not yet entered matter throughout: many tests leave one in
 * an open cell and check what a click, a filter or a rule makes of it.
 */
#include "platform/forms/grid/GridCells.h"
#include "clients/Masters.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/Print.h"
#include "support/TestDatabase.h"
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>

using namespace entity;

namespace {
// The fields are built in the order in which they are declared, before the constructor body runs:
// look, database, screens, answers and finally the dialog, which takes the screens. They go in the
// reverse order, so the dialog is gone before anything declared ahead of it.
class GridCellsKeys : public testing::Test {
protected:
    // The dialog exists already when the screens are added, but it is filled and shown after that,
    // so they are in place before the first key arrives.
    GridCellsKeys()
    {
        for (auto entity : {Agency, Branch, Caption, Company}) screens.Add(entity());
        dialog.FormRefresh();
        ShowOnTop(dialog);
    }
    // The sub-agencies are on the third page, two steps of Ctrl+PageDown from the first. Call it
    // while the dialog still stands on its first page.
    static void TurnToSubAgencies()
    {
        for (int page = 0; page < 2; ++page) PressKey(Qt::Key_PageDown, Qt::ControlModifier);
    }
    GridCells& Cells() { return *dialog.findChild<GridCells*>(); }
    // Reads the record set and not the grid, so sorting and filters in the grid do not change the
    // result. A line without a licence number ends in the bar, as in "M. K. Sonar|".
    QStringList Lines()
    {
        const RecordSet& set = dialog.Module().Set("SubAgency");
        QStringList lines;
        for (int i = 0; i < set.Count(); ++i)
            lines << set.Value(i, set.ColumnIndex("Name")).toString() + '|' + set.Value(i, set.ColumnIndex("LicenceNo")).toString();
        return lines;
    }

    // The comma expression runs ApplyLook for its effect and yields true. As the first field it
    // makes sure that the look is set before any widget of the dialog is built.
    const bool look = (ApplyLook(*qApp), true);
    TestDatabase db{Engine::BuiltIn};
    ScreenWindows screens;
    // Takes the place of the message boxes and gathers their texts in said. A test that expects no
    // message compares said with an empty list.
    Answers answers;
    EntityDialog dialog{screens, Agency()};
};
}

TEST_F(GridCellsKeys, LinesAreTypedOneAfterTheOther)
{
    // EnterText goes on to the next field after its text, so the order of the texts must be the
    // order of the fields on the page.
    for (auto* text : {"S. V. Kulkarni", "0123A", "L-77", "D12", "1/4/20"}) EnterText(text);
    TurnToSubAgencies();
    EXPECT_EQ(Focused(), "Name");
    // Four texts make two lines of name and licence number. Entering the licence number of a line
    // begins the next one, with no key of its own for adding.
    for (auto* text : {"R. D. Ahire", "77/1", "M. K. Sonar", "77/2"}) EnterText(text);
    KeepPicture(dialog, "lines");
    // The next line has begun; left empty it goes, and the keys are the dialog's again.
    EXPECT_EQ(Cells().Current(), 2);
    PressKey(Qt::Key_Return);
    EXPECT_EQ(Lines(), (QStringList{"R. D. Ahire|77/1", "M. K. Sonar|77/2"}));
    ASSERT_TRUE(qobject_cast<QPushButton*>(QApplication::focusWidget()));
    // The focus is on a button now, so this Return saves the dialog with both lines, as the count
    // in the database shows.
    PressKey(Qt::Key_Return);
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_EQ(db->Int("select count(*) from SubAgency where Name in ('R. D. Ahire', 'M. K. Sonar')"), 2);
}

TEST_F(GridCellsKeys, WhereNoCellIsCurrentAnArrowBeginsAtTheFirstLine)
{
    TurnToSubAgencies();
    for (auto* text : {"R. D. Ahire", "77/1"}) EnterText(text);
    Cells().Forget();
    Cells().setCurrentIndex({});
    PressKey(Qt::Key_Down);
    EXPECT_EQ(Cells().Current(), 0);
    EXPECT_EQ(Focused(), "Name");
}

TEST_F(GridCellsKeys, PageKeysGoThroughALongListAndAddNoLine)
{
    TurnToSubAgencies();
    for (int i = 0; i < 40; ++i)
        for (const QString& text : {"Agent " + QString::number(i), QString::number(i)}) EnterText(text);
    // The name is typed but not entered. PageUp has to take it over when it leaves the line,
    // otherwise the last check would find no "Last|".
    TypeText("Last");
    PressKey(Qt::Key_PageUp);
    const int up = Cells().Current();
    EXPECT_TRUE(up > 10 && up < 39) << up;
    EXPECT_EQ(Focused(), "Name");
    for (int i = 0; i < 10; ++i) PressKey(Qt::Key_PageDown);
    EXPECT_EQ(Cells().Current(), 40);
    EXPECT_EQ(Lines().size(), 41);
    EXPECT_EQ(Lines().back(), "Last|");
}

TEST_F(GridCellsKeys, EnterLeadsOutOfAListWhoseFilterHidesEmptyLines)
{
    TurnToSubAgencies();
    for (auto* text : {"R. D. Ahire", "77/1"}) EnterText(text);
    // Leaves the empty second line, which is dropped, so the filter starts with a single record.
    PressKey(Qt::Key_Return);
    auto choice = Cells().Shown().Chosen();
    // The filters run parallel to the columns, with one text for each column, so the same index
    // finds the filter that belongs to Name.
    for (size_t i = 0; i < choice.filters.size(); ++i)
        if (Cells().Shown().Columns()[i].column == "Name") choice.filters[i] = "ahire";
    Cells().Shown().Choose(choice);
    Cells().GoTo(0, 0);
    Cells().setFocus();
    // Three presses are enough for the name, the licence number and an empty line that may follow.
    // The limit lets the test fail at the check below, where an endless loop would hang if Enter
    // never led out.
    for (int i = 0; i < 3 && !qobject_cast<QPushButton*>(QApplication::focusWidget()); ++i) PressKey(Qt::Key_Return);
    EXPECT_TRUE(qobject_cast<QPushButton*>(QApplication::focusWidget())) << qPrintable(Focused());
    EXPECT_EQ(Lines(), QStringList("R. D. Ahire|77/1"));
}

TEST_F(GridCellsKeys, AFilterWakesTheRulesOnceAndHiddenLinesKeepTheirTicks)
{
    int counts = 0;
    // Carries the tick of the form over to the lines, but just when "all" itself has changed and
    // just for lines that the filter shows. Without the first condition a change of filter would
    // also overwrite the ticks.
    const auto tick = [](Row form) {
        for (const Row& line : form.Lines("People").Rows())
            if (form.Woke("all") && !line.Bit("IsFilteredOut")) line["Select"] = form.Bit("all");
    };
    EntityDialog people(
        screens, {.name = "People",
                  .caption = "People",
                  .rules = {{{"all"}, tick}, {{"People"}, [&](Row) { ++counts; }}},
                  .save = [](Row) {},
                  .pages = {{"Main",
                             {{"All", "all", Start{true}},
                              {"Enable Filter", "EnableFilter", Start{true}},
                              {"", "People", Fields{{"", "Select", Start{true}}, {"Name", "Name"}, {"", "IsFilteredOut", Hidden, Start{false}}}}}}}});
    people.FormRefresh();
    ShowOnTop(people);
    RecordSet& set = people.Module().Set("People");
    set.Append({"Name"}, {{"Asha"}, {"Ravi"}, {"Meena"}, {"Kiran"}});
    ::Lines& shown = people.findChild<GridCells*>()->Shown();
    // Index 1 is the Name column, behind Select. The counter is set to zero right before Choose,
    // so it holds the runs of the People rule caused by this one change: with "asha" three lines
    // are hidden, yet the rule may run once and not three times.
    const auto filter = [&](const QString& name) {
        auto choice = shown.Chosen();
        choice.filters[1] = name;
        counts = 0;
        shown.Choose(choice);
        EXPECT_EQ(counts, 1) << qPrintable(name);
    };
    filter("asha");
    EXPECT_FALSE(people.HasUnsaved()) << "what is hidden is no change";
    // Asha alone is visible at this moment, so she alone loses her tick. The other three still
    // have it when the filter is emptied.
    people.Module().Set().Current()["all"] = false;
    filter("");
    QStringList ticked;
    for (const Row& line : set.Rows())
        if (line.Bit("Select")) ticked << line.Text("Name");
    EXPECT_EQ(ticked, QStringList({"Ravi", "Meena", "Kiran"}));
}

TEST_F(GridCellsKeys, AClickThatSortsTakesOverWhatIsBeingTyped)
{
    EntityDialog people(screens, {.name = "People",
                                  .caption = "People",
                                  .save = [](Row) {},
                                  .pages = {{"Main", {{"", "People", Ticks, Fields{{"Name", "Name"}, {"Town", "Town"}}}}}}});
    people.FormRefresh();
    ShowOnTop(people);
    RecordSet& set = people.Module().Set("People");
    set.Append({"Name"}, {{"Ravi"}, {"Asha"}});
    GridCells& cells = *people.findChild<GridCells*>();
    // Opens the Town cell of Ravi's record. The text typed next stays in the editor until
    // something takes it over.
    cells.OpenCell(set.At(0), "Town");
    TypeText("Nashik");
    // The point lies 20 pixels from the left edge, in the caption of Name, and half way down the
    // header, so the click sorts by name.
    QTest::mouseClick(cells.Header().viewport(), Qt::LeftButton, {}, {20, look::HeaderHeight() / 2});
    EXPECT_EQ(cells.Shown().Text(cells.Shown().Rows()[0], 0), "Asha");
    // Sorting changes the order of the grid and not that of the record set. Record 0 is still
    // Ravi, although Asha stands first on the screen, and his town must have arrived.
    EXPECT_EQ(set.At(0).Text("Town"), "Nashik");
}

TEST_F(GridCellsKeys, ALineIsCheckedWhenItIsLeft)
{
    TurnToSubAgencies();
    PressKey(Qt::Key_Tab);    // an empty line: on to the buttons
    ASSERT_TRUE(qobject_cast<QPushButton*>(QApplication::focusWidget()));
    EXPECT_EQ(Lines(), QStringList());
    // Going back from the buttons enters the list at its last cell, with an empty line to type
    // into again.
    PressKey(Qt::Key_Tab, Qt::ShiftModifier);
    EXPECT_EQ(Focused(), "LicenceNo");
    PressKey(Qt::Key_Tab, Qt::ShiftModifier);
    EXPECT_EQ(Focused(), "Name");
    TypeText("Ahire");
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(static_cast<QLineEdit*>(QApplication::focusWidget())->text(), "") << "only what was being typed is gone";
    EXPECT_TRUE(dialog.isVisible());

    // The name is missing: the message, and back to its cell.
    const auto cell = [&](int line, int column) { return Cells().visualRect(Cells().Shown().index(line, column)).center(); };
    QTest::mouseClick(Cells().viewport(), Qt::LeftButton, {}, cell(0, 1));
    EXPECT_EQ(Focused(), "LicenceNo");
    // Entering the licence number leaves the line, and that is when the missing name is noticed.
    // Moving between cells of the same line, as the click above did, raises no message.
    EnterText("77/1");
    EXPECT_EQ(answers.said, QStringList("Name must have a value"));
    EXPECT_EQ(Focused(), "Name");
    EnterText("R. D. Ahire");
    // Types nothing into the licence cell, so the "77/1" entered before stays and the keys go on
    // to the next line.
    EnterText("");
    EnterText("M. K. Sonar");
    EXPECT_EQ(Lines(), (QStringList{"R. D. Ahire|77/1", "M. K. Sonar|"}));

    QTest::mouseClick(Cells().viewport(), Qt::LeftButton, {}, cell(0, 0));
    MessageBoxes boxes;
    // Real message boxes are put in place for this part, since the test reads the window and
    // answers it with a key. The pointer refers to a local object and is set back to the fixture's
    // answers further down, before that object goes.
    ask = &boxes;
    // Has to be set up before Ctrl+Delete, which opens the window that these steps read and
    // answer.
    InNextWindow([] {
        EXPECT_EQ(TopWindow()->findChild<QLabel*>("message")->text(), "Delete record?\nR. D. Ahire, 77/1");
        PressKey(Qt::Key_Y);
    });
    PressKey(Qt::Key_Delete, Qt::ControlModifier);
    ask = &answers;
    EXPECT_EQ(Lines(), QStringList("M. K. Sonar|"));
    // Asks the dialog for its focus widget and not the application, so the answer does not depend
    // on which window is active after the box has closed.
    EXPECT_TRUE(Cells().isAncestorOf(dialog.focusWidget()) || dialog.focusWidget() == &Cells()) << "the keys stay with the lines";
}

// A plan that is closed to the client's age leaves its line without a term, and the name or the age was wrong.
TEST_F(GridCellsKeys, FromAnUnfinishedLineKeysAndLinksLeadToTheCause)
{
    int opened = 0;
    const Press open{[&](Row, Screens&) { ++opened; }};
    EntityDialog form(screens, {.name = "People",
                                .caption = "People",
                                .save = [](Row) {},
                                .pages = {{"First", {{"Place :", "Place", Start{QString()}}}},
                                          {"Main",
                                           {{"Client :", "Client", Start{QString()}, Link, open},
                                            {"", "People", Fields{{"Name", "Name", Start{QString()}}, {"Town", "Town", Start{QString()}}}}}}}});
    form.FormRefresh();
    ShowOnTop(form);
    RecordSet& people = form.Module().Set("People");
    // Refuses a line without a town when it is posted, and names the field to return to. A line
    // with a name alone is therefore the unfinished line of this test.
    people.beforePost = [](Row line) { Refuse(!line.Has("Town"), "Town must have a value", "Town"); };
    // Place is on the first page and Client on the second, so entering the last field of a page
    // leads on to the next page.
    EnterText("Pune");
    EnterText("Anil");
    TypeText("Meera");
    // The link works although the line cannot be posted yet: the typed name reaches the record,
    // the press is counted and no message appears.
    QTest::mouseClick(form.findChild<LinkLabel*>(), Qt::LeftButton);
    EXPECT_EQ(opened, 1);
    EXPECT_EQ(people.At(0).Text("Name"), "Meera");
    // The keys go back from the cell to Client and then across the page border to Place, still
    // without a complaint about the town.
    for (const char* field : {"Client", "Place"}) {
        PressKey(Qt::Key_Tab, Qt::ShiftModifier);
        EXPECT_EQ(Focused(), field);
    }
    EXPECT_EQ(answers.said, QStringList());
    // Saving has to post the line, so the refusal comes now and leads to the Town cell.
    PressButton(Qt::Key_S);
    EXPECT_EQ(answers.said, QStringList("Town must have a value"));
    EXPECT_EQ(Focused(), "Town");
    // Turning the page stays possible after the refusal and does not repeat the message, so the
    // count remains 1.
    PressKey(Qt::Key_PageUp, Qt::ControlModifier);
    EXPECT_EQ(Focused(), "Place");
    EXPECT_EQ(answers.said.size(), 1);
}

// Commission bills have such a link. The cell that was open would else stand on one of the other lines.
TEST_F(GridCellsKeys, ALinkThatFillsTheListFindsNoEmptyLine)
{
    const Press fill{[](Row form, Screens&) { form.Lines("People").Add({{"Name", "Anil"}}); }};
    EntityDialog form(screens, {.name = "People",
                                .caption = "People",
                                .save = [](Row) {},
                                .pages = {{"Main",
                                           {{"Place :", "Place", Start{QString()}},
                                            {"Fill", "Filled", ReadOnly, Start{QString()}, Link, fill},
                                            {"", "People", Fields{{"Name", "Name", Start{QString()}}}}}}}});
    form.FormRefresh();
    ShowOnTop(form);
    EnterText("Pune");
    // The read-only field is passed over, and the cell of a new, empty line is open when the link
    // is clicked.
    EXPECT_EQ(Focused(), "Name");
    QTest::mouseClick(form.findChild<LinkLabel*>(), Qt::LeftButton);
    const RecordSet& people = form.Module().Set("People");
    // The empty line has to go before the link adds its own. If it stayed, there would be two
    // lines and Anil would not be the first.
    ASSERT_EQ(people.Count(), 1);
    EXPECT_EQ(people.Value(0, people.ColumnIndex("Name")), "Anil");
}

// A branch with its agencies as lines: records to pick, codes, ticks and a button.
TEST_F(GridCellsKeys, CellsHaveTheEditorsOfAPage)
{
    int pressed = 0;
    const Press press{[&](Row, Screens&) { ++pressed; }};
    const Codes clubs{{"Chairman", "C"}, {"Zonal Manager", "Z"}};
    // One column for each kind of editor: a record to pick, a list of codes, a tick, a button
    // without a field of its own, and a date.
    const Fields columns{{"Company", "CompanyShortName", Pick{"Company", "The Company Record of "}},
                         {"Club", "Club", clubs},
                         {"In Use", "InUse"},
                         {"More", "", press},
                         {"Agent Since", "AgentSince"}};
    EntityDialog branch(screens, {.name = "Branch",
                                  .caption = "Branch",
                                  .tables = {{"Branch"}, {"Agency"}},
                                  .rules = {{{"Agency.Club"}, [](Row agency) { agency["AgentSince"] = QDate(2020, 4, 1); }}},
                                  .pages = {{"Main", {{"Branch No :", "BranchNo"}, {"Agencies", "Agency", columns}}}}});
    branch.FormRefresh();
    ShowOnTop(branch);
    EnterText("962");
    EXPECT_EQ(Focused(), "CompanyShortName");
    // The beginnings of the texts are enough: "life" finds the company and "zo" the Zonal Manager.
    EnterText("life");
    EnterText("zo");
    const Row agency = branch.Module().Set("Agency").Current();
    // The tick is compared with its earlier value, so the test holds whether a new agency starts
    // in use or not.
    const bool before = agency.Bit("InUse");
    PressKey(Qt::Key_Space);
    EXPECT_NE(agency.Bit("InUse"), before);
    PressKey(Qt::Key_Return);
    PressKey(Qt::Key_Space);
    EXPECT_EQ(pressed, 1);
    PressKey(Qt::Key_Return);
    // The rule on Agency.Club set 1 April 2020 when the club was entered, and the editor shows it
    // with the day first.
    EXPECT_EQ(static_cast<QLineEdit*>(QApplication::focusWidget())->text(), "01/04/2020") << "what a rule worked out";
    // The record keeps the short forms, "LIC" for the company and "Z" for the club, while the grid
    // shows the long texts checked next.
    EXPECT_EQ(agency.Text("CompanyShortName") + agency.Text("Club"), "LICZ");
    const auto& shown = branch.findChild<GridCells*>()->Shown();
    EXPECT_EQ(shown.Text(0, 0) + '|' + shown.Text(0, 1), "Life Insurance Corporation of India|Zonal Manager");
    KeepPicture(branch, "cells");
}

TEST_F(GridCellsKeys, ADialogOpensAsLargeAsTheLinesThatItsRulesList)
{
    // Twelve lines with names far wider than the caption, so both the height and the width of the
    // dialog depend on them.
    const auto list = [](Row form) {
        for (int i = 0; i < 12; ++i)
            form.Lines("People").Add()["Name"] = QString("A name that needs much more room than its caption " + QString::number(i));
    };
    EntityDialog people(screens, {.name = "People",
                                  .caption = "People",
                                  .newRow = [](Row form) { form["Wanted"] = "A"; },
                                  .rules = {{{"Wanted"}, list}},
                                  .save = [](Row) {},
                                  .pages = {{"Main", {{"Wanted :", "Wanted"}, {"", "People", Fields{{"Name", "Name", ReadOnly}}}}}}});
    people.FormRefresh();
    ShowOnTop(people);
    const auto* lines = people.findChild<GridCells*>();
    // A scroll bar whose maximum is 0 has nothing to scroll, so the whole list is visible in this
    // direction.
    EXPECT_EQ(lines->horizontalScrollBar()->maximum(), 0);
    EXPECT_EQ(lines->verticalScrollBar()->maximum(), 0);
}

TEST_F(GridCellsKeys, ARightClickOffersToDeleteTheLineOnly)
{
    for (auto* text : {"S. V. Kulkarni", "0123A", "L-77", "D12", "1/4/20"}) EnterText(text);
    TurnToSubAgencies();
    for (auto* text : {"R. D. Ahire", "77/1", "M. K. Sonar", "77/2"}) EnterText(text);
    // The steps are handed over before the click that opens the menu. Down goes to the single
    // action and Return triggers it.
    InNextMenu([](QMenu& menu) {
        ASSERT_EQ(menu.actions().size(), 1);
        QTest::keyClick(&menu, Qt::Key_Down);
        QTest::keyClick(&menu, Qt::Key_Return);
    });
    // The click goes to the window and not to the viewport, hence the point in the dialog's
    // coordinates. Qt makes the context menu event from the mouse events of a window; a click sent
    // straight to a widget brings none.
    const QPoint inFirstLine = Cells().viewport()->mapTo(&dialog, QPoint(30, 10));
    QTest::mouseClick(dialog.windowHandle(), Qt::RightButton, {}, inFirstLine);
    // Menu and question come by way of the event loop, so the test waits until the question has
    // been recorded.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !answers.said.isEmpty(); }));
    EXPECT_EQ(answers.said, QStringList("Delete record?\nR. D. Ahire, 77/1"));
    // Unlike an index, value(0) gives an empty text when the list is empty, so the check fails
    // without stopping the program.
    EXPECT_EQ(Lines().value(0), "M. K. Sonar|77/2");
}

TEST_F(GridCellsKeys, AClickInAnEmptyGridBeginsALineBehindItsTick)
{
    QStringList lines;
    // Serves as the save action and notes the lines at that moment, because the dialog belongs to
    // Fill and the test has no hold on it afterwards.
    const auto keep = [&](Row form) {
        for (const Row& line : form.Lines("People").Rows()) lines << line.Text("Name") + (line.Bit("Select") ? " ticked" : " not ticked");
    };
    InNextWindow([] {
        QTest::mouseClick(QApplication::activeWindow()->findChild<GridCells*>()->viewport(), Qt::LeftButton, {}, {90, 40});
        // The first text fills the name, the second leaves the empty line that follows, and the
        // third presses the button that has the focus by then.
        for (const char* text : {"Asha", "", ""}) EnterText(text);
    });
    screens.Fill({.name = "People",
                  .caption = "People",
                  .save = keep,
                  .pages = {{"Main", {{"", "People", Fields{{"", "Select", Start{true}}, {"Name", "Name", Start{QString()}}}}}}}});
    EXPECT_EQ(lines, QStringList{"Asha ticked"});
}

// Another month, or another client, may need other lines than those that stood there.
TEST_F(GridCellsKeys, WhatWasTypedElsewhereCountsBeforeAClickAddsALine)
{
    const auto clear = [](Row form) {
        if (!form.Woke("Client")) return;
        for (const Row& line : form.Lines("People").Rows()) form.Lines("People").Remove(line);
    };
    EntityDialog form(screens, {.name = "People",
                                .caption = "People",
                                .rules = {{{"Client"}, clear}},
                                .save = [](Row) {},
                                .pages = {{"Main", {{"Client :", "Client"}, {"", "People", Fields{{"Name", "Name", Start{QString()}}}}}}}});
    form.FormRefresh();
    ShowOnTop(form);
    RecordSet& lines = form.Module().Set("People");
    auto* adds = form.findChild<QWidget*>("AddingRow");
    // The first round starts with an empty list, the second adds 40 lines, so that the row for
    // adding is also tried in a list longer than its window.
    for (const bool isFull : {false, true}) {
        SCOPED_TRACE(isFull);
        for (int i = 0; isFull && i < 40; ++i) lines.Add()["Name"] = "Asha";
        form.findChild<QLineEdit*>("Client")->setFocus(Qt::TabFocusReason);
        TypeText(isFull ? "Bela" : "Anil");
        ASSERT_TRUE(adds->isVisible()) << "however many lines there are";
        // The client is still being typed. It has to count first, since its rule removes the lines
        // that stand there; a line added before that would be removed too, and "Meera" with it.
        QTest::mouseClick(adds, Qt::LeftButton);
        TypeText("Meera");
        LetPass(50);    // The field that was left has had its time.
        PressKey(Qt::Key_Tab);
        EXPECT_EQ(lines.At(0).Text("Name"), "Meera");
        KeepPicture(form, "adding-row");
    }
}

// While the program is busy, clicks and keys queue up: the cell is typed into before the field that was left has brought other lines.
TEST_F(GridCellsKeys, WhatWasTypedIntoALineGoesWithIt)
{
    // A new client replaces the list by a single line with the client's name, so the line that was
    // open before is no longer there.
    const auto list = [](Row form) {
        RecordSet& people = form.Lines("People");
        if (!form.Woke("Client")) return;
        people.Quietly([&] {
            people.Open();
            people.Append({"Name"}, {{form.Text("Client")}});
        });
    };
    EntityDialog form(screens, {.name = "People",
                                .caption = "People",
                                .rules = {{{"Client"}, list}},
                                .save = [](Row) {},
                                .pages = {{"Main", {{"Client :", "Client"}, {"", "People", Fields{{"Name", "Name", Start{QString()}}}}}}}});
    form.FormRefresh();
    ShowOnTop(form);
    EnterText("Anil");    // goes on in the cell of his line
    // Keeps the editor of the open cell, so that the click and the keys below reach it even after
    // the focus has moved to the client.
    QWidget* cell = QApplication::focusWidget();
    auto* client = form.findChild<QLineEdit*>("Client");
    client->setFocus(Qt::TabFocusReason);
    TypeText("Bela");
    QTest::mouseClick(cell, Qt::LeftButton);
    // The x goes into the old line, whose place is then taken by the line for Bela. Had it been
    // carried over, the name would not be plain "Bela".
    for (const Qt::Key key : {Qt::Key_X, Qt::Key_Return}) QTest::keyClick(cell, key);
    EXPECT_EQ(form.Module().Set("People").At(0).Text("Name"), "Bela");
}

TEST_F(GridCellsKeys, ADoubleClickOnAddSavesOnce)
{
    EntityDialog caption(screens, Caption());
    caption.FormRefresh();
    ShowOnTop(caption);
    for (const char* text : {"Holi", "Happy Holi"}) EnterText(text);
    auto* save = caption.findChild<QPushButton*>("pbSave");
    QTest::mouseClick(save, Qt::LeftButton);
    const QPointF at = save->rect().center();
    // A platform reports the second press of a double click as an event of its own kind, so it is
    // built by hand here between the first click and the last release.
    QMouseEvent again(QEvent::MouseButtonDblClick, at, save->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(save, &again);
    QTest::mouseRelease(save, Qt::LeftButton);
    EXPECT_EQ(answers.said, QStringList());
    // The first click has saved the caption. The second must neither add another record nor, as
    // the check before shows, raise a message about the fields.
    EXPECT_EQ(db->Int("select count(*) from Caption where ShortCaption = 'Holi'"), 1);
}
