/*
 * Drives the import wizard of the main window with keys and buttons, from a data file to the rows
 * in the book. The fixture copies the test database into the data folder, starts the window and
 * opens the import screen. A test then types the path that FileOf returns, moves on with Next,
 * which gives the first three words of the page's heading, and checks the book through Value and
 * the messages gathered in user. Each test has its own copy of the data lines and may alter them
 * before the file is written.
 */
#include "import/OtherPrograms.h"
#include "import/sources/Layout.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "support/Cells.h"
#include "support/Keys.h"
#include "support/TestDatabase.h"
#include <QAbstractItemView>
#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QTreeWidget>

namespace {
// Members are made in the order they are declared, so the clock, the answers and the look are in
// place before the window. The constructor's body runs after that: the database has to be ready
// for window.Start(), not for the making of the window.
class ImportRoad : public testing::Test {
protected:
    ImportRoad()
    {
        // Written before Start, so that a test begins with the same settings whatever ran before
        // it.
        WriteRegValue("LastVersionUsed", Database::Version);
        WriteRegValue("DefaultDataFormat", "");
        const QString database = DataFolder() + "/Trivenska.db";
        // QFile::copy doesn't overwrite, so the book of the previous test has to go first.
        QFile::remove(database);
        QFile::copy(TestDatabase(Engine::BuiltIn).Place().file, database);
        {
            // The inner block closes this connection before the window opens the same file.
            Database db({.file = database});
            Put(db, "Agency", {{"AgencyInternalNo", db.GetNextId("Agency")}, {"AgencyName", "Sunil Kulkarni"}, {"AgencyCode", "0123A"}});
        }
        window.Start();
        window.showNormal();
        window.resize(1280, 720);
        Open("Import");
    }
    void Open(const QString& screen)
    {
        // Events are handled before and after Show, so that the keys a test presses next don't
        // overtake the activation of the window or the opening of the screen.
        window.activateWindow();
        QApplication::processEvents();
        window.AllScreens().Show(screen);
        QApplication::processEvents();
    }
    static QString FileOf(const QStringList& text)
    {
        const QString file = CreateTempFile("fil");
        ReplaceFile(file, text.join("\r\n").toUtf8());
        return file;
    }
    // Presses Next and gives the first words of the page that follows; nothing when the wizard has closed.
    QString Next()
    {
        PressButton(Qt::Key_N);
        LetPass(20);
        const QLabel* heading = window.findChild<QLabel*>("heading");
        // The empty result equals "" in a comparison, which is how the tests recognise that the
        // import is through.
        if (!heading || !heading->isVisible()) return {};
        // A shorter heading comes back whole, as "Other Settings" does.
        const QString words = heading->text().section(' ', 0, 2);
        KeepPicture(window, "import " + words);
        return words;
    }
    void TypeInto(const QString& name, const QString& text)
    {
        // Pages may hold fields of the same name, so the visible one is taken. With the Tab reason
        // a line edit selects its contents, so the new text replaces the old one instead of being
        // added to it.
        for (QWidget* field : window.findChildren<QWidget*>(name))
            if (field->isVisible()) field->setFocus(Qt::TabFocusReason);
        EnterText(text);
        LetPass(20);
    }
    static QString Value(const QString& sql) { return Db().Value(sql).toString(); }

    // The tests rely on this order: lines[0] is policy 901, lines[1] is 902 and lines[2] is 903.
    std::vector<DataLine> lines{{.policyNo = "901", .holder = "ANIL RAO", .birth = {1970, 1, 2}},
                                {.policyNo = "902", .holder = "USHA RAO", .add2 = "NEAR TEMPLE"},
                                {.policyNo = "903", .holder = "VIJAY SHAH", .add1 = "7 STATION ROAD"}};
    // Fixes today's date, against which ages and licence dates are judged: 01/01/2030 lies ahead
    // of it, 01/01/2020 behind.
    const ClockAt today{QDate(2026, 12, 26)};
    Answers user;
    // The comma runs ApplyLook and stores true; the member exists to give that call its place in
    // the order.
    const bool looks = (ApplyLook(*qApp), true);    // before the window is made
    TfrmMain window{AddMainScreens};
};
}

TEST_F(ImportRoad, FromADataFileToItsPoliciesAndLaterChanges)
{
    // A code that the book doesn't know brings up the page for new agencies.
    lines[2].agency = "0456B";
    // The extra line is no whole record, so the page of errors comes up; the three others are
    // still imported.
    TypeText(FileOf(TextOf(lines) << "cut short"));
    EXPECT_EQ(Next(), "Please specify the");
    EXPECT_EQ(Next(), "Other Settings");
    EXPECT_EQ(Next(), "Following Errors occured");
    EXPECT_EQ(Next(), "New agency(s) that");
    PressKey(Qt::Key_Return);
    EnterText("meena joshi");
    for (int i = 0; i < 2; ++i) PressKey(Qt::Key_Tab, Qt::ShiftModifier);
    // The first press takes the tick off and the second puts it back, so the agency is created
    // after all.
    for (int i = 0; i < 2; ++i) PressKey(Qt::Key_Space);    // unticked by mistake
    EXPECT_EQ(Next(), "Click the Next");

    auto* tree = window.findChild<QTreeWidget*>("trvFamily");
    tree->setCurrentItem(tree->findItems("Usha Rao", Qt::MatchRecursive)[0]);
    // A member who is given another family moves below it in the tree, which the parent of the
    // current item shows.
    TypeInto("Family", "Vijay Shah");
    KeepPicture(window, "import member");
    EXPECT_EQ(tree->currentItem()->parent()->text(0), "Vijay Shah");
    EXPECT_TRUE(tree->hasFocus());
    tree->setCurrentItem(tree->findItems("902", Qt::MatchRecursive)[0]);
    // Typed in small letters; the query below finds the name with capitals.
    TypeInto("Nominee", "anil rao");
    KeepPicture(window, "import policy");
    EXPECT_EQ(Next(), "");
    EXPECT_EQ(user.said, QStringList("Data imported Successfully"));
    // Joins the family and the nominee into one text, so that one query checks both corrections.
    EXPECT_EQ(Value("select f.Name || Nominee from PolicyProposal join Member on MemberInternalNo = HolderInternalNo "
                    "join Family f using (FamilyInternalNo) where PolicyNo = '902'"),
              "Vijay ShahAnil Rao");
    EXPECT_EQ(Value("select AgencyName from Agency join PolicyProposal using (AgencyInternalNo) where PolicyNo = '903'"), "Meena Joshi");

    Open("Import");
    // The same lines once more: since they are in the book already, the comparison finds nothing
    // to do.
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    EXPECT_EQ(Next(), "There is nothing");
    // Three steps back undo the three Next above and lead to the page with the file name.
    for (int i = 0; i < 3; ++i) PressButton(Qt::Key_P);
    // Amounts of a data line are in paise: 600'000 / 100 is the premium of 6000 that the query
    // looks for.
    for (DataLine& line : lines) line.paise = 600'000;
    // The file now names another nominee than the one typed during the first import; the last
    // check expects the typed one to stay.
    lines[1].nominee = "MEERA SHAH";
    PressKey(Qt::Key_A, Qt::ControlModifier);
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    EXPECT_EQ(Next(), "Policy To Convert");
    // Takes the tick off the first change, that of 901, so the new premium reaches 902 and 903
    // alone.
    PressKey(Qt::Key_Space);
    KeepPicture(window, "import changes");
    Next(), Next();
    EXPECT_EQ(Value("select group_concat(PolicyNo) from PolicyProposal where Premium = 6000"), "902,903");
    EXPECT_EQ(Value("select Nominee from PolicyProposal where PolicyNo = '902'"), "Anil Rao") << "whom the user has not given up";
}

TEST_F(ImportRoad, OfNothingTellsNoSuccess)
{
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    ASSERT_EQ(Next(), "Click the Next");
    auto* tree = window.findChild<QTreeWidget*>("trvFamily");
    // Space toggles the family that is current, so the tree gets the focus back before each press.
    for (int i = 0; i < tree->topLevelItemCount(); ++i) {
        tree->setFocus();
        tree->setCurrentItem(tree->topLevelItem(i));
        PressKey(Qt::Key_Space);
    }
    EXPECT_EQ(Next(), "Click the Next") << "the user can tick them again";
    EXPECT_EQ(user.said, QStringList("Nothing that is ticked is new, so nothing was imported"));
    // The two counts are joined as text, so "00" means that neither a family nor a policy was
    // written.
    EXPECT_EQ(Value("select count(*) from Family") + Value("select count(*) from PolicyProposal"), "00");
}

TEST_F(ImportRoad, ReadsAFileAnewThatWasCorrectedMeanwhile)
{
    const QString file = FileOf(TextOf(lines) << "cut short");
    TypeText(file);
    Next(), Next();
    ASSERT_EQ(Next(), "Following Errors occured");
    // The path stays the same and the contents change, so rows kept from the first reading would
    // show the error page again.
    ReplaceFile(file, TextOf(lines).join("\r\n").toUtf8());
    for (int i = 0; i < 3; ++i) PressButton(Qt::Key_P);
    Next(), Next();
    EXPECT_EQ(Next(), "Click the Next");
}

TEST_F(ImportRoad, ARefusedMoveIsTakenBack)
{
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    ASSERT_EQ(Next(), "Click the Next");
    auto* tree = window.findChild<QTreeWidget*>("trvFamily");
    tree->setCurrentItem(tree->findItems("901", Qt::MatchRecursive)[0]);
    TypeInto("Holder", "Vijay Shah");
    // An assertion, because the next line reads the first message.
    ASSERT_EQ(user.said.size(), 1);
    EXPECT_TRUE(user.said[0].startsWith("This Policy Cannot be Transfered")) << qPrintable(user.said[0]);
    for (const QLineEdit* box : window.findChildren<QLineEdit*>("Holder")) EXPECT_EQ(box->text(), "Anil Rao");
    // If the refused name still stood in the field, leaving it for another policy could bring up
    // the same message again.
    tree->setFocus();
    tree->setCurrentItem(tree->findItems("903", Qt::MatchRecursive)[0]);
    LetPass(50);
    EXPECT_EQ(user.said.size(), 1) << "the next click has nothing more to say";
}

TEST_F(ImportRoad, AnUncleOfAnotherHouseIsNoProposer)
{
    // Born in 2010, the holder is 16 on the fixed date of 2026 and so needs a proposer. The
    // address, unlike that of 903, keeps the two in separate families.
    lines[0].birth = {2010, 1, 2};
    lines[0].add1 = "9 LAKE VIEW";
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    ASSERT_EQ(Next(), "Click the Next");
    auto* tree = window.findChild<QTreeWidget*>("trvFamily");
    tree->setCurrentItem(tree->findItems("901", Qt::MatchRecursive)[0]);
    TypeInto("Proposer", "Vijay Shah");
    EXPECT_EQ(user.said, QStringList("Only a grown-up of the same family can be the proposer"));
}

TEST_F(ImportRoad, AKeyDoesNotThrowTheCorrectionsAway)
{
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    ASSERT_EQ(Next(), "Click the Next");
    const auto* heading = window.findChild<QLabel*>("heading");
    for (int i = 0; i < 3; ++i) PressButton(Qt::Key_P);    // They are still there when he comes back.
    // First he declines to leave, then he agrees. The order matters, since agreeing gives up the
    // page that the first round needs.
    for (const bool leave : {false, true}) {
        user.yes = leave;
        PressKey(Qt::Key_Home, Qt::AltModifier);
        LetPass(20);
        // Compares the label itself and not its words: the same object means that the wizard was
        // left standing.
        EXPECT_EQ(window.findChild<QLabel*>("heading") == heading, !leave);
    }
    EXPECT_EQ(user.said.size(), 2);
}

TEST_F(ImportRoad, WhatOtherDialogsRefuseIsRefusedHere)
{
    lines[2].agency = "0456B";
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    ASSERT_EQ(Next(), "New agency(s) that");
    PressKey(Qt::Key_Return);
    PressKey(Qt::Key_Delete);
    EXPECT_EQ(Next(), "New agency(s) that");
    // The exchange hands over the messages and empties the list, so that each check sees just the
    // refusal of its own step.
    EXPECT_EQ(std::exchange(user.said, {}), QStringList("Agency Name must have a value"));
    // The first name is one letter over the limit of 50, the second is one that the book has
    // already.
    for (const auto& [name, refusal] :
         {std::pair(QString(51, 'x'), "Agency Name may have at most 50 characters"), {"others", "Agency Name exists already"}}) {
        // After a refusal the focus is in the refused field, so selecting and typing replaces what
        // was wrong there.
        PressKey(Qt::Key_A, Qt::ControlModifier);
        TypeText(name);
        EXPECT_EQ(Next(), "New agency(s) that");
        EXPECT_EQ(std::exchange(user.said, {}), QStringList(refusal));
    }
    PressKey(Qt::Key_A, Qt::ControlModifier);
    EnterText("meena joshi");
    PressKey(Qt::Key_Tab);
    TypeText("01/01/2030");
    EXPECT_EQ(Next(), "New agency(s) that");
    EXPECT_EQ(std::exchange(user.said, {}), QStringList("Licence Date <= Today"));
    PressKey(Qt::Key_A, Qt::ControlModifier);
    EnterText("01/01/2020");
    ASSERT_EQ(Next(), "Click the Next");
    auto* tree = window.findChild<QTreeWidget*>("trvFamily");
    tree->setCurrentItem(tree->findItems("Usha Rao", Qt::MatchRecursive)[0]);
    for (QWidget* box : window.findChildren<QWidget*>("PrintName")) box->setFocus();
    PressKey(Qt::Key_A, Qt::ControlModifier);
    PressKey(Qt::Key_Backspace);
    EXPECT_EQ(Next(), "Click the Next");
    EXPECT_EQ(std::exchange(user.said, {}), QStringList("Print Name must have a value"));
    // Needs no selecting first, since the field was emptied above.
    TypeText(QString(51, 'x'));
    EXPECT_EQ(Next(), "Click the Next");
    EXPECT_EQ(std::exchange(user.said, {}), QStringList("Print Name may have at most 50 characters"));
    PressKey(Qt::Key_A, Qt::ControlModifier);
    TypeText("usha r");
    EXPECT_EQ(Next(), "");
    EXPECT_EQ(Value("select PrintName from Member where Name = 'Usha Rao'"), "Usha R");
}

// Whatever is typed beside the tree stands there again after Previous and Next, and then in the book.
TEST_F(ImportRoad, KeepsAllThatIsTypedBesideTheTree)
{
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    ASSERT_EQ(Next(), "Click the Next");
    auto* tree = window.findChild<QTreeWidget*>("trvFamily");
    // Selects the node, because the fields beside the tree belong to the current one, and gives
    // those that can be typed into at that moment.
    const auto boxes = [&](QTreeWidgetItem* node) {
        tree->setCurrentItem(node);
        QList<QLineEdit*> open;
        for (QLineEdit* box : window.findChildren<QLineEdit*>())
            if (box->isVisible() && box->isEnabled() && !box->isReadOnly()) open << box;
        return open;
    };
    // Asked for anew at each step of the loops, so that no item or field is held on to while
    // typing may change the tree.
    const auto nodes = [&] {
        QList<QTreeWidgetItem*> all;
        for (QTreeWidgetItemIterator node(tree); *node; ++node) all << *node;
        return all;
    };
    // These don't take free text. They are left out both when typing and when reading back, or the
    // two lists would no longer match place by place.
    const QStringList choices{"Family", "Sex", "Holder", "Proposer", "Mode"};
    QStringList typed;
    for (int n = 0; n < nodes().size(); ++n)
        for (int i = 0; i < boxes(nodes()[n]).size(); ++i) {
            QLineEdit* box = boxes(nodes()[n])[i];
            if (choices.contains(box->objectName())) continue;
            box->setFocus(Qt::TabFocusReason);
            box->selectAll();
            // Texts are numbered from Q10 on, each different, so that one landing in the wrong
            // field shows up.
            typed << QString("Q%1").arg(typed.size() + 10);
            EnterText(typed.last());
        }
    PressButton(Qt::Key_P);
    EXPECT_EQ(Next(), "Click the Next");
    QStringList shown;
    for (QTreeWidgetItem* node : nodes())
        for (const QLineEdit* box : boxes(node))
            if (!choices.contains(box->objectName())) shown << box->text();
    EXPECT_EQ(shown, typed);
    KeepPicture(window, "typed");
    Next();
    EXPECT_EQ(user.said, QStringList("Data imported Successfully"));
    // The bars make the search match a whole cell: without them Q10 would also be found within
    // Q100.
    const QString cells = AllCells(Db()).join('|') + '|';
    for (const QString& text : typed) EXPECT_TRUE(cells.contains('|' + text + '|')) << qPrintable(text);
}

TEST_F(ImportRoad, ComparesAnewWhatWasChangedMeanwhile)
{
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    ASSERT_EQ(Next(), "Click the Next");
    // Adds a member of the same name behind the wizard's back, after it has compared the file with
    // the book.
    Db().Run("insert into Member (MemberInternalNo, Name, PrintName) values (9000, 'Usha Rao', 'Usha Rao')");
    // Instead of importing, the wizard goes back one page. The next step compares anew, and the
    // one after that imports.
    EXPECT_EQ(Next(), "Other Settings");
    ASSERT_EQ(user.said.size(), 1);
    EXPECT_TRUE(user.said[0].startsWith("Another user has changed Usha Rao")) << qPrintable(user.said[0]);
    EXPECT_EQ(Next(), "Click the Next");
    EXPECT_EQ(Next(), "");
    EXPECT_EQ(user.said.last(), "Data imported Successfully");
}

TEST_F(ImportRoad, WithALayoutOfOnesOwn)
{
    // Five characters in front shift all fields of the line, so it can be read only by a layout
    // that skips them.
    TypeText(FileOf({"#####" + lines[0].Text()}));
    Next();
    PressButton(Qt::Key_C);
    PressButton(Qt::Key_K);
    PressButton(Qt::Key_D);
    PressButton(Qt::Key_U);
    // The width of the field to skip, one column for each of the five characters in front.
    TypeInto("Columns", "5");
    KeepPicture(window, "import editor");
    // The answer given when the wizard asks for a name; the layout is then loaded under it.
    user.text = "Mine";
    PressButton(Qt::Key_V);
    EXPECT_EQ(importing::LoadDataFormat("Mine").columns[0], (importing::LayoutColumn{"Skip Field", "SkipField1", "C", 5}));
    // Declining must keep the layout, as the import below still needs it to read the shifted line.
    user.yes = false;
    PressButton(Qt::Key_L);
    EXPECT_EQ(user.said.last(), "Do you want to delete the data format Mine?");
    user.yes = true;
    Next();
    EXPECT_EQ(Next(), "Click the Next");
}

TEST_F(ImportRoad, TheMenuBeginsWithTheFirstPage)
{
    // Looks the label up at each call, since opening the screen again may have made another one.
    const auto heading = [this] { return window.findChild<QLabel*>("heading")->text().section(' ', 0, 2); };
    TypeText(FileOf(TextOf(lines)));
    Next(), Next();
    ASSERT_EQ(Next(), "Click the Next");
    Open("Policy");
    Open("Import");
    EXPECT_EQ(heading(), "Please specify the");
    // No file name is typed this time: the earlier one still stands in its field.
    Next(), Next();
    EXPECT_EQ(Next(), "Click the Next");
}

TEST_F(ImportRoad, FromAnotherProgramWithItsPassword)
{
    // A fourth line that the import refuses, which brings up the page of rows left out; three
    // policies remain.
    lines.push_back({.policyNo = "904", .holder = "MEENA JOSHI", .plan = 999});
    TypeText(WriteOtherProgram(importing::OtherProgram::Magic, lines, "secret"));
    PressButton(Qt::Key_M);
    // Set up before Next, because the window opens during that call and waits there for its
    // answers. The wrong entry gives the one complaint that is checked below.
    InNextWindow([] {
        EnterText("wrong");
        EnterText("secret");
    });
    EXPECT_EQ(Next(), "Following Errors occured");
    const QList<QLabel*> texts = window.findChildren<QLabel*>();
    EXPECT_TRUE(std::ranges::any_of(texts, [](const QLabel* label) { return label->text() == "These rows will be left out."; }));
    EXPECT_EQ(Next(), "Click the Next");
    PressButton(Qt::Key_P);
    KeepPicture(window, "import other");
    Next(), Next();
    EXPECT_EQ(user.said, (QStringList{"Not a valid password", "Data imported Successfully"}));
    EXPECT_EQ(Value("select count(*) from PolicyProposal"), "3");
}

TEST_F(ImportRoad, ThePortalsWindowsFetchNothing)
{
    QString title;
    // The title is noted while the window is open; Escape then closes it, which lets Show return.
    InNextWindow([&] {
        title = TopWindow()->windowTitle();
        PressKey(Qt::Key_Escape);
    });
    window.AllScreens().Show("ImportNew");
    EXPECT_EQ(title, "Download From Portal");

    InNextWindow([&] {
        KeepPicture(*TopWindow(), "portal download");
        TopWindow()->findChild<QWidget*>("slePortalFileName")->setFocus();
        EnterText(FileOf({"anything"}));
    });
    PressButton(Qt::Key_O);
    EXPECT_EQ(window.findChild<QAbstractItemView*>("lstDataFormat")->currentIndex().data(), "LIC Portal");

    InNextWindow([] {
        TypeText("file:///etc/passwd");
        PressKey(Qt::Key_Tab);
        KeepPicture(*TopWindow(), "portal certificate");
        EnterText("901");
        PressKey(Qt::Key_A, Qt::ControlModifier);
        TypeText("file://desk/etc/passwd");
        PressKey(Qt::Key_Tab);
        PressKey(Qt::Key_Return);
        PressKey(Qt::Key_Escape);
    });
    window.AllScreens().ShowReport("Premium Certificate Online");
    // The constructor with a count repeats the text: the refusal must have come exactly twice, in
    // the same words.
    EXPECT_EQ(user.said, QStringList(2, "Please enter the address of the portal"));
    EXPECT_EQ(QApplication::clipboard()->text(), "901");
}
