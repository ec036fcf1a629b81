/*
 * Checks what a ListBox offers while the user types and which line it takes when he presses Enter,
 * Tab or Escape, clicks, pastes or drops. Most tests put a box on top, give it lines with values,
 * type, press keys and then compare three things: the text in the box, the value that Chosen() or
 * TakenValue() gives, and whether the list is open. The kind of the box decides how readily a line
 * is taken, so many cases differ in little else. The last test leaves lists aside and picks a date
 * from the calendar by keys.
 */
#include "platform/forms/editors/ListBox.h"
#include "platform/forms/editors/Calendar.h"
#include "platform/forms/look/Look.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include <QClipboard>
#include <QListView>
#include <QMimeData>
#include <gtest/gtest.h>

namespace {
struct ListBoxKeys : testing::Test {
    ListBoxKeys() { ApplyLook(*qApp); }
    void Show(ListBox& box)
    {
        // The arguments are the lines, the texts beside them and the values. The values equal the
        // row numbers here, so a test can name the expected row.
        box.SetList({"Anita Patil", "Sunita Ramesh Patil", "Sunita Rao", "Yusuf Pathan", "Rao"}, {}, {0, 1, 2, 3, 4});
        box.setFixedWidth(220);
        ShowOnTop(box);
        box.setFocus();
    }
    // Stands in -1 for "nothing chosen", which is no row number and so can't be mistaken for one.
    static int Chosen(const ListBox& box) { return box.Chosen().value_or(-1).toInt(); }
    static QListView* List(ListBox& box) { return box.findChild<QListView*>(); }
};
}

TEST_F(ListBoxKeys, ANumberTypedInFullIsThatPlan)
{
    ListBox box(ListBox::Closed);
    Show(box);
    box.SetList({"149   Jeevan Anand", "14   Endowment", "814   New Endowment"}, {}, {0, 1, 2});
    // 14 also begins "149" and ends "814", and the line with 149 comes first. Row 1 has to win
    // because its number is 14 in full.
    TypeText("14");
    EXPECT_EQ(Chosen(box), 1);
    PressKey(Qt::Key_Return);
    EXPECT_EQ(box.text(), "14   Endowment");
}

// Whoever types a term of 40 years doesn't mean the one of 18 that ends at that age.
TEST_F(ListBoxKeys, ATypedNumberIsTheOneThatALineBeginsWith)
{
    const QStringList terms{"14 (age 36)", "18 (age 40)", "50 (age 72)"}, plans{"75   Money Back 20 Years", "815   Jeevan Anand"};
    // chosen is an index into lines, or -1 if the typed text picks none. So "40" doesn't pick "18
    // (age 40)" though it occurs there, and "5" doesn't pick "50 (age 72)" since that number goes
    // on. "age 40" is more than a number and may match inside the line. "15" picks "Next 15 days",
    // where neither line begins with a number. A date beside a line picks it when typed in full,
    // but not by its day.
    const struct {
        ListBox::Kind kind;
        QStringList lines, beside;
        QString typed;
        int chosen;
    } cases[] = {{ListBox::Closed, terms, {}, "18", 1},
                 {ListBox::Closed, terms, {}, "40", -1},
                 {ListBox::Closed, terms, {}, "5", -1},
                 {ListBox::Closed, terms, {}, "age 40", 1},
                 {ListBox::Closed, {"5.15 %", "20.6 %"}, {}, "15", -1},
                 {ListBox::Closed, {"5.15 %", "20.6 %"}, {}, "20", 1},
                 {ListBox::Closed, {"Today's", "Next 15 days"}, {}, "15", 1},
                 {ListBox::Names, plans, {}, "20", -1},
                 {ListBox::Names, plans, {}, "back 20", 0},
                 {ListBox::Names, {"3  Ramesh Patil"}, {"12/05/2026"}, "12", -1},
                 {ListBox::Names, {"3  Ramesh Patil"}, {"12/05/2026"}, "12/05/2026", 0}};
    for (const auto& c : cases)
        for (const int key : {Qt::Key_Return, Qt::Key_Escape}) {
            ListBox box(c.kind);
            Show(box);
            box.SetList(c.lines, c.beside);
            TypeText(c.typed);
            EXPECT_TRUE(box.IsOpen()) << "all that has the number is offered";
            PressKey(key);
            // A Closed box knows its line as soon as the text fits, so Escape doesn't undo it. A
            // Names box has to be told by Enter.
            const bool isTaken = c.chosen >= 0 && (key == Qt::Key_Return || c.kind == ListBox::Closed);
            // SetList got no values here, so the line itself is the value.
            EXPECT_EQ(box.Chosen(), isTaken ? std::optional<QVariant>(c.lines[c.chosen]) : std::nullopt) << qPrintable(c.typed) << key;
            // Only Enter writes the line into the box. After "18" and Escape a Closed box still
            // reads "18", although Chosen() gives "18 (age 40)".
            EXPECT_EQ(box.text(), c.chosen >= 0 && key == Qt::Key_Return ? c.lines[c.chosen] : c.typed);
        }
}

// Whoever presses the space bar to empty a box would get the first plan, or the first person with initials.
TEST_F(ListBoxKeys, ABlankInFrontOfATextDoesNotCount)
{
    // A blank alone occurs in all three lines and must pick none. In front of "814" or "r. d" it
    // is passed over, and the rest finds rows 1 and 2.
    for (const auto& [typed, chosen] : {std::pair(" ", -1), {" 814", 1}, {" r. d", 2}}) {
        ListBox box(ListBox::Names);
        Show(box);
        box.SetList({"149   Jeevan Anand", "814   New Endowment", "R. D. Ahire"}, {}, {0, 1, 2});
        TypeText(typed);
        PressKey(Qt::Key_Tab);
        EXPECT_EQ(Chosen(box), chosen) << typed;
    }
}

TEST_F(ListBoxKeys, ALongLineShowsItsNumberOnceItIsLeft)
{
    ListBox box(ListBox::Closed);
    Show(box);
    box.SetList({"820   New Money Back Plan 20 Years"});
    TypeText("820");
    PressKey(Qt::Key_Return);
    box.clearFocus();
    // The line is too long for a box 220 wide. With the cursor at the end the text would be
    // scrolled, and the number in front would be out of sight.
    EXPECT_EQ(box.cursorPosition(), 0);
}

TEST_F(ListBoxKeys, WhatIsTypedIntoAnOpenListReplacesTheText)
{
    ListBox box(ListBox::Closed);
    Show(box);
    box.Choose(4, "Rao");
    // Without a selection, typed letters would normally be added to "Rao". The text must be
    // replaced because the list was opened, not because it happened to be selected.
    box.deselect();
    PressKey(Qt::Key_F4);
    TypeText("Anita");
    EXPECT_EQ(box.text(), "Anita");
}

// A policy would go to the grandson who bears the name of his grandfather.
TEST_F(ListBoxKeys, EnterLetsTheUserTellNamesakesApart)
{
    for (const bool second : {false, true}) {
        ListBox box(ListBox::Names);
        Show(box);
        // The first two lines read alike and differ only in the date beside them and in their
        // value.
        box.SetList({"Ramesh Patil", "Ramesh Patil", "Ramesh Rao"}, {"01/06/2019", "06/09/1957", "02/02/1990"}, {0, 1, 2});
        TypeText("ramesh");
        PressKey(Qt::Key_Return);
        ASSERT_TRUE(box.IsOpen());
        // The first Enter takes nobody. It leaves the list open with the two namesakes, without
        // Ramesh Rao, who also fits "ramesh".
        EXPECT_EQ(List(box)->model()->rowCount(), 2);
        if (second) PressKey(Qt::Key_Down);
        PressKey(Qt::Key_Return);
        EXPECT_FALSE(box.IsOpen());
        // Without Down the first namesake is taken, value 0; with Down the second, value 1.
        EXPECT_EQ(box.TakenValue(), QVariant(int(second)));
    }
}

TEST_F(ListBoxKeys, ALineIsFoundByItsOtherWordsAndByWhatStandsBeside)
{
    // The right line is the second in each case, so taking the first line blindly would fail.
    const struct {
        ListBox::Kind kind;
        QStringList lines, beside;
        QString typed;
    } cases[] = {{ListBox::Names, {"149   Jeevan Anand", "836   Jeevan Labh"}, {}, "jeevan labh"},
                 {ListBox::Names, {"953352311", "958612340"}, {"Krishnan Iyengar", "Sunita Ramesh Patil"}, "ramesh"},
                 // In other languages the English text stands beside. Its beginning counts more than a word within.
                 {ListBox::Closed, {"પંચાયતનો દાખલો", "પાન કાર્ડ"}, {"Certificate By Panchayat", "PAN Card"}, "pan"}};
    for (const auto& c : cases) {
        ListBox box(c.kind);
        Show(box);
        box.SetList(c.lines, c.beside, {0, 1});
        TypeText(c.typed);
        PressKey(Qt::Key_Return);
        EXPECT_EQ(Chosen(box), 1) << qPrintable(c.typed);
        EXPECT_EQ(box.text(), c.lines[1]);
    }
}

TEST_F(ListBoxKeys, APersonIsNotTakenForTheNameOfHisFamily)
{
    ListBox box(ListBox::Names);
    Show(box);
    // In the test above "ramesh" found a line by the text beside it. Here the typed text is that
    // text in full, hence another person's name, and Enter must keep it as typed.
    box.SetList({"Meera Prakash Lele"}, {"Prakash Gajanan Lele"}, {0});
    TypeText("Prakash Gajanan Lele");
    EXPECT_TRUE(box.IsOpen()) << "she is offered";
    PressKey(Qt::Key_Return);
    EXPECT_EQ(box.text(), "Prakash Gajanan Lele");
}

// Das is a surname of its own, and no beginning of Dasgupta; a brother is no brother-in-law.
TEST_F(ListBoxKeys, AWholeNameIsNotCompleted)
{
    // Whether a last word is complete is judged by the other lines. "amit das" stays because "Rina
    // Das" has Das as a whole word; with "Rina Dasgupta" instead it becomes "Amit Dasgupta".
    // "sunita ramesh" is completed, as no line ends with Ramesh. The hyphen after "Brother" ends a
    // word. The first Devanagari case stops before a vowel sign, which isn't a letter in Unicode
    // but mustn't count as the end of a word.
    const struct {
        ListBox::Kind kind;
        QString typed;
        QStringList lines;
        QString taken;
    } cases[] = {{ListBox::Names, "amit das", {"Amit Dasgupta", "Rina Das"}, "amit das"},
                 {ListBox::Names, "amit das", {"Amit Dasgupta", "Rina Dasgupta"}, "Amit Dasgupta"},
                 {ListBox::Names, "jaswant singh", {"Harpal Singh", "Jaswant Singh Gill"}, "jaswant singh"},
                 {ListBox::Names, "sunita ramesh", {"Sunita Ramesh Patil", "Usha Rao"}, "Sunita Ramesh Patil"},
                 {ListBox::Names, "jeevan lab", {"836   Jeevan Labh"}, "836   Jeevan Labh"},
                 {ListBox::Recalled, "brother", {"Brother-in-law", "Son"}, "brother"},
                 {ListBox::Recalled, "\u092a", {"\u092a\u093e\u091f\u0940\u0932"}, "\u092a\u093e\u091f\u0940\u0932"},
                 {ListBox::Recalled, "\u092a\u093e", {"\u092a\u093e\u091f\u0940\u0932"}, "\u092a\u093e\u091f\u0940\u0932"}};
    for (const auto& c : cases) {
        ListBox box(c.kind);
        Show(box);
        box.SetList(c.lines);
        // The text goes in at once instead of key by key, and the signal reports it as an edit.
        box.insert(c.typed);
        emit box.textEdited(box.text());
        PressKey(Qt::Key_Return);
        EXPECT_EQ(box.text(), c.taken);
    }
}

TEST_F(ListBoxKeys, HiddenSignsOfACopiedTextAreLeftOut)
{
    ListBox box(ListBox::Names);
    Show(box);
    // U+200E is invisible and U+00A0 looks like a blank, so either would keep the name from
    // matching its line. The first has to go and the second has to become a plain blank.
    QApplication::clipboard()->setText(QString(QChar(0x200E)) + "Anita" + QChar(0xA0) + "Patil\r\n");
    PressKey(Qt::Key_V, Qt::ControlModifier);
    // trimmed() allows for a blank that the line break may leave at the end.
    EXPECT_EQ(box.text().trimmed(), "Anita Patil");
    EXPECT_EQ(Chosen(box), 0);
}

TEST_F(ListBoxKeys, AWordThatMayBeAllIsCompletedOnlyByASecondEnter)
{
    for (const auto& [kind, typed, line] : {std::tuple{ListBox::Names, "Mitali Dutt", "Mitali Dutta"}, {ListBox::Recalled, "Khed", "Khedgaon"}}) {
        ListBox box(kind);
        Show(box);
        box.SetList({line});
        TypeText(typed);
        PressKey(Qt::Key_Return);
        // The first Enter leaves the text alone and shows the longer line; the second one takes
        // it.
        EXPECT_TRUE(box.IsOpen());
        EXPECT_EQ(box.text(), typed);
        PressKey(Qt::Key_Return);
        EXPECT_EQ(box.text(), line);
    }
}

TEST_F(ListBoxKeys, TypingFindsAndEnterTakes)
{
    // The keys are pressed in order after typing. chosen is a row of the list that Show sets, or
    // -1 where the text stays the user's own.
    struct Case {
        ListBox::Kind kind;
        QString typed;
        std::vector<int> keys;
        QString text;
        int chosen;
    };
    // With "pat" the list has rows 0, 1 and 3 and starts at the first, so two Downs reach Yusuf
    // Pathan. A Free box starts with no line marked: its first Down goes to the first match, and
    // Enter without it keeps "sun". The same holds for "ramesh patil" in a Names box. A Recalled
    // box completes "yu", which one line continues, but not "sun", which two do.
    const std::vector<Case> cases{
        {ListBox::Names, "sun", {Qt::Key_Return}, "Sunita Ramesh Patil", 1},
        {ListBox::Names, "sun", {Qt::Key_Down, Qt::Key_Return}, "Sunita Rao", 2},
        {ListBox::Names, "pat", {Qt::Key_Down, Qt::Key_Down, Qt::Key_Return}, "Yusuf Pathan", 3},
        {ListBox::Names, "rao", {Qt::Key_Tab}, "Rao", 4},                        // what begins so comes first
        {ListBox::Names, "sun", {Qt::Key_Escape, Qt::Key_Return}, "sun", -1},    // a new name
        {ListBox::Names, "ramesh patil", {Qt::Key_Tab}, "ramesh patil", -1},     // the father of Sunita Ramesh Patil
        {ListBox::Names, "ramesh patil", {Qt::Key_Down, Qt::Key_Return}, "Sunita Ramesh Patil", 1},
        {ListBox::Free, "sun", {Qt::Key_Return}, "sun", -1},    // only offered
        {ListBox::Free, "sun", {Qt::Key_Down, Qt::Key_Return}, "Sunita Ramesh Patil", 1},
        {ListBox::Recalled, "yu", {Qt::Key_Return}, "Yusuf Pathan", 3},    // the only one that goes on so
        {ListBox::Recalled, "sun", {Qt::Key_Return}, "sun", -1},
        {ListBox::Recalled, "anita", {Qt::Key_Tab}, "anita", -1},    // a whole word, which may be all
        {ListBox::Closed, "yu", {Qt::Key_Escape, Qt::Key_Return}, "yu", 3},
        {ListBox::Closed, "", {Qt::Key_F4, Qt::Key_Return}, "Anita Patil", 0},
        {ListBox::Free, "", {Qt::Key_Down, Qt::Key_Return}, "Anita Patil", 0},
        {ListBox::Free, "", {Qt::Key_Down, Qt::Key_Escape, Qt::Key_Return}, "", -1},
    };
    for (const Case& c : cases) {
        ListBox box(c.kind);
        Show(box);
        TypeText(c.typed);
        for (int key : c.keys) PressKey(key);
        EXPECT_EQ(box.text(), c.text) << qPrintable(c.typed);
        EXPECT_EQ(Chosen(box), c.chosen) << qPrintable(c.typed);
        EXPECT_FALSE(box.IsOpen());
    }
}

// Another desk saves a client, or another field changes what is allowed.
TEST_F(ListBoxKeys, WhatIsTakenIsWhatTheUserReadsThoughAnotherListHasCome)
{
    ListBox box(ListBox::Names);
    Show(box);
    TypeText("sunita");
    // The new list comes while the old one is open. Down must still move from Sunita Ramesh Patil
    // to Sunita Rao, as the user sees them, and not within the new lines.
    box.SetList({"Anil Rao", "Anita Patil"}, {}, {5, 0});
    PressKey(Qt::Key_Down);
    PressKey(Qt::Key_Return);
    EXPECT_EQ(box.text(), "Sunita Rao");
    // TakenValue() keeps the value from the time of taking, while Chosen() looks for it in the
    // present list.
    EXPECT_EQ(box.TakenValue(), QVariant(2));
    EXPECT_FALSE(box.Chosen()) << "the list no longer has her";
    box.SetList({"Anil Rao", "Anita Patil", "Sunita Rao", "Sunita Rao"}, {}, {5, 0, 6, 2});
    // Two lines now read "Sunita Rao". The value taken before, 2, decides between them; by text
    // alone the first would win with 6.
    EXPECT_EQ(Chosen(box), 2);
}

TEST_F(ListBoxKeys, ANumberIsNeverCompleted)
{
    ListBox box(ListBox::Recalled);
    Show(box);
    box.SetList({"50", "Lakh"});
    // "50" is the one line that goes on from "5", which would be enough for a word such as "yu".
    TypeText("5");
    PressKey(Qt::Key_Return);
    EXPECT_EQ(box.text(), "5");
}

TEST_F(ListBoxKeys, AClickPicksAndOneElsewhereCloses)
{
    ListBox box(ListBox::Names);
    Show(box);
    int picked = 0;
    QObject::connect(&box, &ListBox::Picked, [&] { ++picked; });
    PressKey(Qt::Key_Down);
    ASSERT_TRUE(box.IsOpen());
    KeepPicture(*List(box), "list");
    // The empty box offers all five lines. Three row heights and 5 pixels down is inside the
    // fourth row, which is index 3.
    QTest::mouseClick(List(box)->viewport(), Qt::LeftButton, {}, {20, look::RowHeight() * 3 + 5});
    EXPECT_EQ(box.text(), "Yusuf Pathan");
    EXPECT_EQ(picked, 1);
    PressKey(Qt::Key_Down);
    QWidget elsewhere;
    elsewhere.show();
    QTest::mouseClick(&elsewhere, Qt::LeftButton);
    EXPECT_FALSE(box.IsOpen());
    box.Help();
    ASSERT_TRUE(box.IsOpen());
    // One notch of the wheel, sent to the other window and not to the list.
    QWheelEvent turned({5, 5}, elsewhere.mapToGlobal(QPointF(5, 5)), {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&elsewhere, &turned);
    EXPECT_FALSE(box.IsOpen()) << "the page may have moved under it";
}

TEST_F(ListBoxKeys, WhatIsDroppedCountsAsTyped)
{
    QWidget page;
    auto* other = new QLineEdit(&page);
    auto* box = new ListBox(ListBox::Names, &page);
    box->move(0, 50);
    box->SetList({"Anita Patil", "Sunita Rao"}, {}, {0, 1});
    ShowOnTop(page);
    // The box must open its list on a drop even though the focus was in the other field.
    other->setFocus();
    QMimeData name;
    name.setText("sunita");
    // A drop follows a drag that has entered the widget, so both events are sent in that order.
    QDragEnterEvent enter({5, 5}, Qt::CopyAction, &name, Qt::LeftButton, {});
    QApplication::sendEvent(box, &enter);
    QDropEvent drop({5, 5}, Qt::CopyAction, &name, Qt::LeftButton, {});
    QApplication::sendEvent(box, &drop);
    EXPECT_TRUE(box->IsOpen());
    PressKey(Qt::Key_Tab);
    EXPECT_FALSE(box->IsOpen());
    EXPECT_EQ(box->text(), "Sunita Rao");
}

TEST_F(ListBoxKeys, APushToTheRestingMouseChoosesNothing)
{
    ListBox box(ListBox::Names);
    Show(box);
    // One and a half rows below the box is the middle of the second row, once the list opens under
    // it.
    const QPoint rests = box.mapToGlobal(QPoint(20, box.height() + look::RowHeight() * 3 / 2));
    QCursor::setPos(rests);
    TypeText("su");
    const auto moveTo = [&](const QPoint& at) { QTest::mouseMove(List(box)->viewport(), List(box)->viewport()->mapFromGlobal(at)); };
    // One pixel is too little to count as a move of the user's, so the first row stays marked.
    moveTo(rests + QPoint(1, 0));
    EXPECT_EQ(List(box)->currentIndex().row(), 0);
    // Going up a row and coming back is a real move, after which the row under the mouse is
    // marked.
    moveTo(rests - QPoint(0, look::RowHeight()));
    moveTo(rests + QPoint(30, 0));
    EXPECT_EQ(List(box)->currentIndex().row(), 1);
}

TEST_F(ListBoxKeys, TheCalendarAnswersToKeys)
{
    ListBox box(ListBox::Free);
    Show(box);
    QDate picked;
    // Turns null when the calendar is deleted, so the test can ask whether it still exists.
    QPointer<QWidget> calendar;
    PickDate(&box, QDate(2026, 12, 26), [&](const QDate& date) {
        picked = date;
        QApplication::processEvents();    // As while a message is open that follows from the date.
        EXPECT_TRUE(calendar) << "its key isn't over yet";
    });
    calendar = QApplication::activePopupWidget();
    ASSERT_TRUE(calendar);
    KeepPicture(*calendar, "calendar");
    // Up goes back a week, from the 26th to the 19th, and Left one day more, to the 18th.
    for (int key : {Qt::Key_Up, Qt::Key_Left, Qt::Key_Return}) QTest::keyClick(calendar->windowHandle(), Qt::Key(key));
    EXPECT_EQ(picked, QDate(2026, 12, 18));
    QApplication::processEvents();
    EXPECT_FALSE(calendar);
}
