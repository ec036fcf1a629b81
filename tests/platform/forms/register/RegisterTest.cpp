/*
 * Drives a whole register page through its keys, buttons and child widgets, and compares what the
 * list, the dialogs and the database then hold. A fixture refills one table with five captions for
 * each test and supplies the fixed date, the screens and the recorded answers that the page works
 * with. The tests open the page on an entity, act on it, and read the shown names, the current row
 * or the recorded messages. Where a dialog will open, its steps are handed to InNextWindow first,
 * and then comes the key or click that opens it.
 */
#include "platform/forms/register/Register.h"
#include "clients/Masters.h"
#include "platform/forms/PolicyList.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/print/Report.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/Print.h"
#include "support/TestDatabase.h"
#include <QContextMenuEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>

namespace {
// The members are set up in the order in which they are declared, before the constructor's body
// runs. So the look and the date are in force when the database and the screens are made, and the
// body can already use both.
class RegisterPage : public testing::Test {
protected:
    RegisterPage()
    {
        db->Run("delete from Caption");
        // The 5 has to agree with the number of names below, since key++ uses up one number for
        // each. The names aren't inserted in alphabetical order: "Thank you" comes before "Pay on
        // time", so a sorted list shows that the page's own query did the sorting.
        int key = db->GetNextId("Caption", 5);
        for (const char* name : {"Anniversary", "Appreciation", "Birthday", "Thank you", "Pay on time"})
            db->Run("insert into Caption (CaptionInternalNo, ShortCaption, Caption1) values (:key, :name, :line)",
                    {{"key", key++}, {"name", name}, {"line", QString(name) + " line"}});
        screens.Add(Caption());
    }
    // Adds rows straight to the table, with keys counting up from 1000: AddAdvice(1'500) makes
    // keys 1000 to 2499, named "Advice 1000" to "Advice 2499". Call it before Open, so that the
    // page reads them with its first list. The tests use key 1005 as the record to change, so
    // count must be at least 6 for them.
    void AddAdvice(int count)
    {
        std::vector<QVariantList> rows;
        for (int i = 0; i < count; ++i) rows.push_back({1'000 + i, "Advice " + QString::number(1'000 + i), "line"});
        db->Insert("Caption", {"CaptionInternalNo", "ShortCaption", "Caption1"}, rows);
    }
    // The focus goes to the page itself and not to its search box, as the tests begin with keys
    // that are meant for the list, such as Ctrl with a letter or the Down key.
    std::unique_ptr<Register> Open(const Entity& entity, int width = 1600)
    {
        auto page = std::make_unique<Register>(*db, entity, screens);
        page->resize(width, 700);
        ShowOnTop(*page);
        page->setFocus();
        return page;
    }
    // Reads the rows as the grid shows them now, after letter, search and filters, in their order
    // on the screen. Only column 1 is taken, so a list used with this must have its name there.
    static QStringList Names(const Register& page)
    {
        const Lines& lines = page.findChild<Grid*>()->Shown();
        QStringList names;
        for (int row : lines.Rows()) names << lines.Text(row, 1);
        return names;
    }
    static bool Says(const Register& page, const QString& text)
    {
        const auto labels = page.findChildren<QLabel*>();
        return std::any_of(labels.begin(), labels.end(), [&](const QLabel* label) { return label->text() == text; });
    }
    // The caption must match in full, including the & of a shortcut, as in "&Modify". If no button
    // has this text, nothing happens and nothing fails here, and QPushButton::click does nothing
    // on a disabled button either. A test therefore has to check the effect of the click.
    static void Click(const Register& page, const QString& button)
    {
        for (auto* b : page.findChildren<QPushButton*>())
            if (b->text() == button) b->click();
    }

    // The comma expression is there for its first half: it applies the look while the members are
    // being set up. The value true only gives the member something to hold.
    const bool look = (ApplyLook(*qApp), true);
    // Stays in force as long as the fixture lives. The expected periods in
    // ParametersOfTheListMakeItsFilter, such as November 2026 for choice 13, are counted from this
    // date and change with it.
    const ClockAt today{QDate(2026, 12, 26)};
    TestDatabase db{Engine::BuiltIn};
    ScreenWindows screens;
    Answers answers;
};
}

TEST_F(RegisterPage, LettersAndSearch)
{
    const Entity caption = Caption();
    auto page = Open(caption);
    EXPECT_TRUE(Says(*page, "Caption Register"));
    EXPECT_TRUE(Says(*page, "View Details: Short Caption starting with A"));
    EXPECT_EQ(Names(*page), (QStringList{"Anniversary", "Appreciation"}));
    PressKey(Qt::Key_B, Qt::ControlModifier);
    EXPECT_EQ(Names(*page), QStringList("Birthday"));
    PressKey(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(Names(*page), QStringList());
    // EXPECT_NE on two truth values demands that exactly one is true: &Modify and &Delete must be
    // disabled on an empty list, and every other button of the page must be enabled.
    for (auto* button : page->findChildren<QPushButton*>())
        EXPECT_NE(button->isEnabled(), button->text() == "&Modify" || button->text() == "&Delete");
    KeepPicture(*page, "register-empty");

    // A search looks through all letters; in its box Ctrl with a letter belongs to the text.
    auto* search = page->findChild<QLineEdit*>("edtSearch");
    search->setFocus();
    // Capitals find "Pay on time", so the search ignores case and looks inside the name, not only
    // at its start. The letter Z, under which nothing stood, no longer limits the list.
    EnterText("TIME");
    EXPECT_EQ(Names(*page), QStringList("Pay on time"));
    EXPECT_TRUE(Says(*page, "View Details: All Short Captions"));
    PressKey(Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(search->selectedText(), "TIME");
    PressKey(Qt::Key_Delete);
    // Five names are the whole list: the page doesn't go back to the letter that was chosen before
    // the search.
    EXPECT_EQ(Names(*page).size(), 5) << "an emptied box ends the search";
    page->setFocus();
    // The same key as above, but now the page has the focus, so it chooses the letter A. This
    // leaves two names and also empties the search box.
    PressKey(Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(Names(*page).size(), 2);
    EXPECT_EQ(search->text(), "");
}

TEST_F(RegisterPage, PaperTellsWhichPartOfTheListItShows)
{
    const Entity caption = Caption();
    auto page = Open(caption);
    QStringList texts;
    // Takes the place of the window that would show the report, and keeps the text of each block
    // in its body. The list is cleared on every call, so each comparison below sees only the
    // latest print.
    screens.showReport = [&](const Entity& list, const QVariant&) {
        texts.clear();
        for (const print::Block& block : list.report({}).body) texts << block.text;
    };
    page->FormPrint();
    EXPECT_EQ(texts, QStringList({"Caption Register", "View Details: Short Caption starting with A", ""}));
    // With all letters chosen there is no part to tell of, so the second line is left out of the
    // report instead of being printed empty.
    page->findChild<RegisterFilter*>()->ChooseAll();
    page->FormPrint();
    EXPECT_EQ(texts, QStringList({"Caption Register", ""}));

    page->findChild<QLineEdit*>("edtSearch")->setFocus();
    EnterText("time");
    Lines& lines = *page->findChild<Lines*>();
    // The choice is copied, changed in one place and given back, so everything else in it stays as
    // it was. Index 1 of the filters belongs to column 1, whose caption the report then puts
    // before "pay".
    Lines::Choice choice = lines.Chosen();
    choice.filters[1] = "pay";
    lines.Choose(choice);
    page->FormPrint();
    EXPECT_EQ(texts, QStringList({"Caption Register", "Search : time   ·   " + lines.Caption(1) + " : pay", ""}));
}

TEST_F(RegisterPage, ARowThatAnotherEntityMadeOpensThere)
{
    Entity caption = Caption();
    // The case has no else, so EnteredAs is null for every row but Appreciation. A row with null
    // opens with the page's own entity, Caption, and the one with 'Letter' opens the screen of
    // that name.
    caption.list.sql.replace("select", "select case when ShortCaption = 'Appreciation' then 'Letter' end as EnteredAs,");
    QStringList opened;
    // A Tool named Caption is added although the fixture has already added the entity of that
    // name. The click must reach this later one, which only notes its name, so no dialog opens.
    // The lambda copies name, since the loop variable is gone when the lambda runs.
    for (const char* name : {"Letter", "Caption"})
        screens.Add(Screens::Tool{name, {}, [&opened, name](Screens&, const QVariant&) { opened << name; }});
    auto page = Open(caption);
    Click(*page, "&Modify");
    PressKey(Qt::Key_Down);
    Click(*page, "&Modify");
    EXPECT_EQ(opened, QStringList({"Caption", "Letter"}));
}

TEST_F(RegisterPage, RecordsAreOpenedChangedAndAdded)
{
    const Entity caption = Caption();
    auto page = Open(caption);
    PressKey(Qt::Key_Down);
    // The steps must be handed over before the Return below that opens the dialog. The first
    // Return inside goes past the short caption, so "Well done" lands in the next field and the
    // name remains Appreciation.
    InNextWindow([] {
        PressKey(Qt::Key_Return);
        EnterText("Well done");
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);    // it stands ready for the next one
    });
    PressKey(Qt::Key_Return);
    const Row row = page->Set().Current();
    // The two texts are joined to check both in one comparison. "Well done" was typed and "Well
    // Done" is expected, because the dialog capitalises the words of this line.
    EXPECT_EQ(row.Text("ShortCaption") + row.Text("Caption1"), "AppreciationWell Done");

    InNextWindow([] {
        for (auto* text : {"Advice", "call us", ""}) EnterText(text);
        PressKey(Qt::Key_Return);
        PressKey(Qt::Key_Escape);
    });
    Click(*page, "&Add");
    EXPECT_EQ(Names(*page), (QStringList{"Advice", "Anniversary", "Appreciation"}));
    EXPECT_EQ(page->Set().Current().Text("ShortCaption"), "Advice") << "the new record is the current one";
    EXPECT_EQ(answers.said, QStringList());
}

// Who searches in vain and then adds the record must not think that it wasn't saved, nor who corrects the one that he found.
TEST_F(RegisterPage, WhatWasSavedIsShownThoughTheSearchLeavesItOut)
{
    const Entity caption = Caption();
    auto page = Open(caption);
    const auto search = [&](const QString& text) {
        ShowOnTop(*page);
        page->findChild<QLineEdit*>("edtSearch")->setFocus();
        EnterText(text);
    };
    const auto enter = [&](const QString& button, const char* name) {
        InNextWindow([name] {
            for (auto* text : {name, "line", ""}) EnterText(text);
            PressKey(Qt::Key_Return);
            PressKey(Qt::Key_Escape);
        });
        Click(*page, button);
    };
    search("birth");
    enter("&Add", "Birth of a child");
    // Birthday and "Birth of a child" both match "birth", so the new record can be seen without
    // giving up the search.
    EXPECT_EQ(Names(*page).size(), 2) << "the search goes on";
    enter("&Add", "Reminder");
    // "Reminder" doesn't match "birth", so the search has to give way. The page then shows the
    // whole list, the five captions of the fixture and the two added here, and stands on the new
    // one.
    EXPECT_EQ(Names(*page).size(), 7);
    EXPECT_EQ(page->findChild<Grid*>()->Current().Text("ShortCaption"), "Reminder");
    search("reminder");
    enter("&Modify", "Recall");
    EXPECT_EQ(page->findChild<Grid*>()->Current().Text("ShortCaption"), "Recall");
    ShowOnTop(*page);
    // The button is found by its tooltip and not by its text. The events have to be processed
    // after the click, before the filter's box is looked up and given the focus.
    for (auto* button : page->findChildren<QPushButton*>())
        if (button->toolTip() == "Enable Filter") button->click();
    QApplication::processEvents();
    page->findChild<QLineEdit*>("filterShortCaption")->setFocus();
    EnterText("birth");
    enter("&Add", "Advice");
    EXPECT_EQ(page->findChild<Grid*>()->Current().Text("ShortCaption"), "Advice");
}

// As the clients of one agent: whoever was misspelt stands by his name again.
TEST_F(RegisterPage, ARenamedRecordOfAnOrdinaryListMovesToItsPlace)
{
    // With 1,500 rows this is still an ordinary list; the test after this one uses 2,100 rows for
    // a long one. Keep the count below that, or the renamed row is no longer tested in the way an
    // ordinary list treats it.
    AddAdvice(1'500);
    const Entity caption = Caption();
    auto page = Open(caption);
    page->ShowRecord(1'005);
    InNextWindow([] {
        EnterText("Zeal");
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    Click(*page, "&Modify");
    EXPECT_EQ(Names(*page).last(), "Zeal");
}

// Only the record that was saved is read again, unless something else in the list has changed with it.
TEST_F(RegisterPage, ALongListFollowsItsDialogAndWhatIsSavedMeanwhile)
{
    AddAdvice(2'100);
    const Entity caption = Caption();
    auto page = Open(caption);
    const auto line = [&](int key) { return page->Set().Find({{"CaptionInternalNo", key}}).Text("Caption1"); };
    // Changes the second field of record 1005 through its dialog and runs meanwhile while the
    // dialog is open, just before saving. So whatever meanwhile does to the table falls between
    // the opening of the record and its save. Afterwards the page must stand on the changed record
    // with its new text.
    const auto change = [&](const QString& text, const std::function<void()>& meanwhile) {
        page->ShowRecord(1'005);
        InNextWindow([&] {
            PressKey(Qt::Key_Return);
            EnterText(text);
            meanwhile();
            PressButton(Qt::Key_A);
            PressKey(Qt::Key_Escape);
        });
        PressKey(Qt::Key_Return);
        EXPECT_EQ(page->Set().Current().Text("Caption1"), text);
    };
    page->findChild<Grid*>()->TickAll(true);
    const size_t all = page->findChild<Grid*>()->Ticked().size();
    // This update goes straight to the table and isn't announced. Since only record 1005 is read
    // again after the save, the page goes on showing the old "line" for 1007.
    change("First", [&] { db->Run("update Caption set Caption1 = 'Untold' where CaptionInternalNo = 1007"); });
    EXPECT_EQ(page->findChild<Grid*>()->Ticked().size(), all) << "the changed one is still meant";
    EXPECT_EQ(line(1'007), "line");
    // Here nothing is written meanwhile, but a change of Caption1 is announced. That makes the
    // page read more than the saved record, and the text stored for 1007 in the first round now
    // appears.
    change("Second", [&] { db->Tell({"Caption.Caption1"}); });
    EXPECT_EQ(line(1'007), "Untold");
}

TEST_F(RegisterPage, DeletesTickedRowsAndTellsWhichStay)
{
    Entity caption = Caption();
    caption.list.question = "Delete this?";
    // Gives one row a different fate from the others. Deleting Birthday first asks a further
    // question, and then the count inside the transaction is 0, so Refuse stops it and the row
    // stays. For any other row Birthday is still there, the count is 1 and the delete goes
    // through.
    caption.remove = [](Database& base, const QVariant& key) {
        if (base.Int("select count(*) from Caption where ShortCaption = 'Birthday' and CaptionInternalNo = :key", {{"key", key}}))
            ask->MayLose("With its letters?");
        base.Transaction([&] {
            base.Run("delete from Caption where CaptionInternalNo = :key", {{"key", key}});
            Refuse(base.Int("select count(*) from Caption where ShortCaption = 'Birthday'") == 0, "This caption is in use");
        });
    };
    auto page = Open(caption);
    answers.yes = false;
    Click(*page, "&Delete");
    EXPECT_EQ(db->Int("select count(*) from Caption"), 5);

    answers.yes = true;
    Click(*page, "&Delete");
    // The same question stands there twice, once for the No and once for the Yes. With no row
    // ticked, the current one is meant, and the entity's own question is used.
    EXPECT_EQ(answers.said, (QStringList{"Delete this?\nAnniversary, Anniversary line", "Delete this?\nAnniversary, Anniversary line"}));
    EXPECT_EQ(Names(*page), QStringList("Appreciation"));

    answers.said.clear();
    page->findChild<QLineEdit*>("edtSearch")->setFocus();
    // Return in the empty search box leads from the letter A to the whole list, so that TickAll
    // reaches all four captions that are left.
    PressKey(Qt::Key_Return);
    page->setFocus();
    page->findChild<Grid*>()->TickAll(true);
    Click(*page, "&Delete");
    // Three messages in their order: for several ticked rows a general question with their number
    // in place of "Delete this?", then the further question for Birthday, and at the end the row
    // that stayed with its reason. The refusal doesn't stop the rows after it: Pay on time and
    // Thank you are deleted too.
    EXPECT_EQ(answers.said,
              (QStringList{"Do you Really want to delete selected record(s) (4)\nAppreciation, Appreciation line\nBirthday, Birthday line\n"
                           "Pay on time, Pay on time line\nThank you, Thank you line",
                           "With its letters?", "These records were not deleted:\nBirthday, Birthday line: This caption is in use"}));
    EXPECT_EQ(Names(*page), QStringList("Birthday"));
}

TEST_F(RegisterPage, TellsWhatWentBeforeTheUserStoppedADelete)
{
    Entity caption = Caption();
    caption.remove = [](Database& base, const QVariant& key) {
        // Abort ends the whole run, where a refusal would end only one row. The rows go in list
        // order, so Anniversary, Appreciation and Birthday are already deleted and stay so, while
        // Thank you is never reached.
        if (base.Int("select count(*) from Caption where CaptionInternalNo = :key and ShortCaption = 'Pay on time'", {{"key", key}})) throw Abort{};
        base.Run("delete from Caption where CaptionInternalNo = :key", {{"key", key}});
    };
    auto page = Open(caption);
    page->findChild<RegisterFilter*>()->ChooseAll();
    page->findChild<Grid*>()->TickAll(true);
    Click(*page, "&Delete");
    EXPECT_EQ(Names(*page), QStringList({"Pay on time", "Thank you"}));
    EXPECT_EQ(answers.said.last(), "These records were deleted:\nAnniversary, Anniversary line\nAppreciation, Appreciation line\n"
                                   "Birthday, Birthday line");
}

// Else an action would also take rows that were ticked in the former list.
TEST_F(RegisterPage, AnotherLetterBeginsWithoutTicksButASearchKeepsThem)
{
    const Entity caption = Caption();
    auto page = Open(caption);
    auto* grid = page->findChild<Grid*>();
    // setText replaces what the box held before, so the second search is for "Thank" alone. Return
    // then starts the search, also with an empty text, which brings back the whole list.
    const auto search = [&](const QString& text) {
        auto* box = page->findChild<QLineEdit*>("edtSearch");
        box->setFocus();
        box->setText(text);
        PressKey(Qt::Key_Return);
    };
    grid->TickAll(true);
    ASSERT_FALSE(grid->Ticked().empty());
    grid->ShowFilters(true);
    QApplication::processEvents();
    page->findChild<QLineEdit*>("filterShortCaption")->setFocus();
    // No row under the letter A matches this filter, so the ticked rows are out of sight when the
    // letter changes. Their ticks must go all the same, or they would come back once the filter is
    // closed.
    EnterText("Birthday");
    page->findChild<RegisterFilter*>()->ChooseAll();
    grid->ShowFilters(false);
    EXPECT_TRUE(grid->Ticked().empty()) << "also what a filter left out";

    for (const char* one : {"Birthday", "Thank"}) {
        search(one);
        grid->TickAll(true);
    }
    search("");
    EXPECT_EQ(grid->Ticked().size(), 2) << "Several are found and ticked one after another.";
}

TEST_F(RegisterPage, AfterADeleteTheNextRowIsChosen)
{
    const Entity caption = Caption();
    auto page = Open(caption);
    page->findChild<RegisterFilter*>()->ChooseAll();
    auto* grid = page->findChild<Grid*>();
    RecordSet& all = *grid->Shown().Set();
    // Ticks the named rows through the Delete field of the record set and puts the cursor on the
    // last of them, then deletes and tells where the cursor went. The names must be given in list
    // order for the last one to be the lowest.
    const auto remove = [&](const QStringList& names) {
        for (const QString& name : names) all.Find({{"ShortCaption", name}}).Set("Delete", true);
        grid->GoTo(all.Find({{"ShortCaption", names.last()}}));
        Click(*page, "&Delete");
        return grid->Current().Text("ShortCaption");
    };
    // Birthday stood at index 2, counted from 0. Once it and Anniversary are gone, index 2 is
    // Thank you, so keeping the bare position would choose the wrong row. The rows deleted above
    // the cursor have to be taken off: 2 - 1 = 1, which is Pay on time.
    EXPECT_EQ(remove({"Anniversary", "Birthday"}), "Pay on time") << "whatever went above it";
    EXPECT_EQ(remove({"Appreciation", "Thank you"}), "Pay on time") << "the last one that is left";
}

// A presentation stands on a row for each of its plans.
static Entity CaptionOnTwoRows()
{
    Entity caption = Caption();
    caption.list.sql = "select c.CaptionInternalNo, c.ShortCaption, c.Caption1, p.PlanNo, p.PlanName from Caption as c "
                       "join InsurancePlan as p on p.PlanNo in (14, 75) where case p.PlanNo when '14' then 'A' else 'B' end like :sprmName "
                       "order by c.ShortCaption, p.PlanNo";
    caption.list.columns = {
        {"Short Caption", "ShortCaption"}, {"Line1", "Caption1"}, {"Name", "ShortCaption"}, {"Plan", "PlanNo"}, {"Of", "PlanName"}};
    return caption;
}

// It goes with all of them, also with those of people under another letter.
TEST_F(RegisterPage, ADeleteNamesAllRowsOfTheRecord)
{
    const Entity caption = CaptionOnTwoRows();
    auto page = Open(caption);
    answers.yes = false;
    // The page stands on the letter A, where only the row of plan 14 is shown. The question must
    // still name the row of plan 75, so the rows of the record have to be looked up beyond the
    // chosen letter.
    Click(*page, "&Delete");
    EXPECT_EQ(answers.said, QStringList("Do you Really want to delete selected record(s)\nAnniversary, Anniversary line, Anniversary, 14\n"
                                        "Anniversary, Anniversary line, Anniversary, 75"));
}

TEST_F(RegisterPage, ASavedRecordKeepsTheRowThatWasChosen)
{
    const Entity caption = CaptionOnTwoRows();
    auto page = Open(caption);
    page->findChild<RegisterFilter*>()->ChooseAll();
    // From Anniversary with plan 14 to Anniversary with plan 75. Both have the same key, so a page
    // that looked for the saved record by key alone would come back to the first of them, and the
    // last check would read 14.
    PressKey(Qt::Key_Down);
    InNextWindow([] {
        PressKey(Qt::Key_Return);
        EnterText("Well done");
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    Click(*page, "&Modify");
    const Row row = page->findChild<Grid*>()->Current();
    EXPECT_EQ(row.Text("Caption1") + ' ' + row.Text("PlanNo"), "Well Done 75");
}

TEST_F(RegisterPage, ParametersOfTheListMakeItsFilter)
{
    struct Case {
        QString sql, title;
        int choose;
        Values values;
        QString says;
    };
    const QDate nov(2026, 11, 1), april(2025, 4, 1);
    // Each case gives the condition in the query, the title of the list, the choice made, and the
    // parameters and title that must come out. The names of the parameters decide the kind of
    // filter: a name, a number, a month or a financial year. A query without parameters gives no
    // values and no title, whatever is chosen.
    const Case cases[] = {{"Name like :sprmName", "", 2, {{"sprmName", "B%"}}, "View Details: Client Name starting with B"},
                          {"Name like :sprmName", "", 0, {{"sprmName", "%"}}, "View Details: All Clients"},
                          {"No like :sprmNo", "", 9, {{"sprmNo", "9%"}}, "View Details: Client Name starting with 9"},
                          {"between :dtprmStartDate and :dtprmEndDate",
                           "View Premium Deposit Details : Deposit during Month",
                           13,
                           {{"dtprmStartDate", nov}, {"dtprmEndDate", QDate(2026, 11, 30)}},
                           "View Premium Deposit Details : Deposit during Month Nov, 2026"},
                          {"between :dtprmFromDate and :dtprmToDate",
                           "View Commission Receipt Details",
                           0,
                           {{"dtprmFromDate", april}, {"dtprmToDate", QDate(2026, 3, 31)}},
                           "View Commission Receipt Details From : 01/04/2025 To : 31/03/2026"},
                          {"nothing", "", 3, {}, ""}};
    for (const Case& c : cases) {
        RegisterFilter filter({.title = c.title, .sql = c.sql});
        filter.Choose(c.choose);
        EXPECT_EQ(filter.Parameters(), c.values) << qPrintable(c.sql);
        EXPECT_EQ(filter.Title(), c.says);
    }
    // A second clock covers the fixture's one until the end of the test. It needs a name, as a
    // temporary would be gone before the next line. Nothing is chosen in the new filter, so this
    // checks its initial period: in January 2027 it starts on 1 April 2027, though the year that
    // began in April 2026 is still running.
    const ClockAt january{QDate(2027, 1, 10)};
    EXPECT_EQ(RegisterFilter({.sql = ":dtprmFromDate"}).Parameters()[0].second, QDate(2027, 4, 1)) << "the financial year that begins in this one";
}

TEST_F(RegisterPage, ReadsAnewWhatWasSavedMeanwhile)
{
    const Entity caption = Caption();
    auto page = Open(caption);
    const std::unique_ptr<EntityModule> module = MakeModule(*db, caption);
    // Saves through a module of its own, past the page. FormRefresh before each save makes it
    // start a new record: the second call adds Agenda and leaves Advice as it is.
    const auto save = [&](const QString& name) {
        module->FormRefresh();
        module->Set().Current()["ShortCaption"] = name;
        module->Set().Current()["Caption1"] = "Call us";
        module->FormSave();
    };
    page->hide();
    save("Advice");
    page->show();
    EXPECT_EQ(Names(*page), (QStringList{"Advice", "Anniversary", "Appreciation"}));

    // Also below the window of a tool, where it stays in sight.
    QWidget tool;
    ShowOnTop(tool);
    save("Agenda");
    page->activateWindow();
    // The window system may activate a window later than it is asked to, and the page reads its
    // list again only on becoming active. Without the wait the names could be compared too early.
    ASSERT_TRUE(QTest::qWaitForWindowActive(page.get()));
    EXPECT_EQ(Names(*page), (QStringList{"Advice", "Agenda", "Anniversary", "Appreciation"}));
}

TEST_F(RegisterPage, FindsAndActsOnWhatAnotherDeskHasStored)
{
    Entity caption = Caption();
    QStringList pressed;
    caption.list.buttons = {{"Use", [&](Row row, Screens&) { pressed << row.Text("ShortCaption"); }}};
    auto page = Open(caption);
    // A second connection to the same database stands for the other desk. What it writes reaches
    // the page only when the page reads the table again.
    const auto other = db.Connect();
    auto* search = page->findChild<QLineEdit*>("edtSearch");
    const auto searchFor = [&](const QString& text) {
        search->setFocus();
        search->clear();
        EnterText(text);
        return Names(*page);
    };
    EXPECT_EQ(searchFor("Advice"), QStringList());
    other->Run("insert into Caption (CaptionInternalNo, ShortCaption, Caption1) values (900, 'Advice', 'Call us')");
    // The same text is searched for twice, and in between the row was stored. The earlier empty
    // result must not be used again.
    EXPECT_EQ(searchFor("Advice"), QStringList("Advice"));

    // A click on "All" ends the search.
    search->clear();
    QTest::mouseClick(page->findChild<RegisterFilter*>(), Qt::LeftButton, {}, {5, 5});
    EXPECT_EQ(Names(*page).size(), 6);

    // The row that takes the place of a deleted one is not acted on.
    page->setFocus();
    PressKey(Qt::Key_Home, Qt::ControlModifier);
    other->Run("delete from Caption where CaptionInternalNo = 900");
    Click(*page, "Use");
    EXPECT_EQ(pressed, QStringList());
    EXPECT_EQ(answers.said, QStringList("Another user has changed this list. Please choose again."));
    // The first click has read the list again and left the cursor on Anniversary. Now that the
    // user has seen this, a second click acts on it.
    Click(*page, "Use");
    EXPECT_EQ(pressed, QStringList("Anniversary"));
}

TEST_F(RegisterPage, FavouritesHaveKeys)
{
    QStringList shown;
    for (const char* name : {"Policy", "Proposal", "Agency"}) screens.Add(Screens::Tool{name, [&shown, name](Screens&) { shown << name; }});
    Entity caption = Caption();
    caption.list.favourites = {"Policy", "Proposal"};
    auto page = Open(caption);
    PressKey(Qt::Key_F2);
    // Written while the page is open, so the stored favourite must be read when the key is
    // pressed. It takes the place of Policy under F1, and "agency" finds the screen Agency in
    // spite of its small letter.
    WriteRegValue(page->objectName() + "Favorite 1", "agency");
    PressKey(Qt::Key_F1);
    EXPECT_EQ(shown, (QStringList{"Proposal", "Agency"}));

    page->SetFavorites({});
    EXPECT_EQ(page->Favorites(), QStringList());
    caption.list.firstFavourite = "Policy";
    EXPECT_EQ(Open(caption)->Favorites(), QStringList("Policy"));
    page->SetFavorites({"Agency", "Policy"});
    // The entity's first favourite is put at the front and isn't repeated: the stored Agency,
    // Policy becomes Policy, Agency.
    EXPECT_EQ(Open(caption)->Favorites(), (QStringList{"Policy", "Agency"}));
}

// Neither captions nor icons decide where a button stands.
TEST_F(RegisterPage, ButtonsStandWhereTheyAreMeantTo)
{
    QStringList sent;
    const auto send = [&](Row row, Screens&) { sent << row.Text("ShortCaption"); };
    Entity caption = Caption();
    caption.list.buttons = {{.caption = "Greet", .press = send, .inMenu = true}, {.caption = "Call", .press = send, .icon = "sms"}};
    // The buttons that open reports share the one button &Reports, so their own captions must not
    // appear on the page.
    for (const char* name : {"Short", "Long", "Yearly"}) caption.list.buttons.push_back({.caption = name, .press = send, .opensReport = true});
    auto page = Open(caption);
    QStringList shown;
    for (const auto* button : page->findChildren<QPushButton*>()) shown << button->text();
    for (const char* own : {"Greet", "Call", "&Reports"}) EXPECT_TRUE(shown.contains(own)) << own;
    for (const char* shared : {"Short", "Long", "Yearly"}) EXPECT_FALSE(shown.contains(shared)) << shared;

    const QPoint row = page->findChild<Grid*>()->geometry().center();
    QContextMenuEvent click(QContextMenuEvent::Mouse, row, page->mapToGlobal(row));
    // sendEvent returns only after the page has handled the event, so the menu exists when it is
    // looked up in the next line.
    QApplication::sendEvent(page.get(), &click);
    auto* menu = page->findChild<QMenu*>();
    ASSERT_TRUE(menu);
    EXPECT_EQ(menu->actions()[0]->text(), "Greet");
    EXPECT_TRUE(menu->actions()[1]->isSeparator());
    menu->actions()[0]->trigger();
    menu->close();
    EXPECT_EQ(sent, QStringList("Anniversary"));
}

TEST_F(RegisterPage, LooksAsDrawn)
{
    const Entity policy{.name = "Policy",
                        .caption = "Policy",
                        .tables = {{"PolicyProposal"}},
                        .list = {.caption = "Policy Register",
                                 .sql = "select * from (" + PolicyRows() + ") as p where Name like :sprmName",
                                 .columns = PolicyColumns(),
                                 .buttons = {{"Attach Document...", {}, "clip"}, {"Send Sms...", {}, "sms"}}}};
    // Must be written before Open, for the grid to be grouped by agency when the pictures are
    // taken. It is stored outside the page, so it is emptied again at the end, or later lists of
    // policies would come up grouped.
    WriteRegValue("Grid/PolicyGroups", QStringList{"AgencyName"});
    for (int width : {1600, 1280}) {
        auto page = Open(policy, width);
        KeepPicture(*page, "register-" + QString::number(width));
        // The first things of each row stand on the margin of the page, the last ones end there.
        EXPECT_EQ(page->findChild<QLineEdit*>("edtSearch")->geometry().right() + 1, width - look::margin);
        EXPECT_EQ(page->findChild<RegisterFilter*>()->x(), look::margin);
    }
    WriteRegValue("Grid/PolicyGroups", QStringList());
}
