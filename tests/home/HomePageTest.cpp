/*
 * Drives the home page with clicks and key presses over a small database and checks what a user
 * would notice: title, listed policies, ticks, focus, messages and requested screens. The fixture
 * sets the clock to 10 June 2024, fills the tables and shows a HomePage; its helpers read the list
 * by policy number and click buttons by their text. Opened records the screens and printed text
 * the page asks for, and Answers records its messages. Several tests move the clock, write through
 * another connection or bring the window back to the front, to see when the page reads its data
 * again.
 */
#include "home/HomePage.h"
#include "ledger/Ledger.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/print/Report.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/TestDatabase.h"
#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTabBar>
#include <QTableView>
#include <QTimer>

namespace {
// Remembers what was opened.
struct Opened : Screens {
    // Show and Open append to one list, so a test checks the order of the calls along with the
    // names. Open puts a blank between name and key, and an empty key leaves that blank at the
    // end, which is why tests expect "PremiumDeposit ".
    void Show(const QString& name) override { names << name; }
    void Open(const QString& name, const QVariant& key) override { names << name + ' ' + key.toString(); }
    // Records the call as Open does and returns false without calling Begin, so no dialog waits
    // for input during a test.
    bool Edit(const QString& name, const QVariant& key, const QString&, const Begin&) override
    {
        Open(name, key);
        return false;
    }
    void Preview(const Entity& list) override
    {
        // A block without text still adds an empty entry, so an expected list has to name it too,
        // as the one in PaperTellsWhatIsLeftOut does at its end.
        for (const print::Block& block : list.report({}).body) printed << block.text;
    }
    QStringList names, printed;
};

// The page over four premiums due: of Patil and Shah, one of them with the post office.
class HomePages : public testing::Test {
protected:
    // Sets up the due dates that the tests count on. On 10 June, 952 (due 8 June), 953 (7 June)
    // and PLI4 (1 June) are due already, while 951 follows on 20 June and so appears under the
    // next 15 days but not under today's. Policies 951 and 952 belong to Sunita Patil, 953 and
    // PLI4 to Pooja Shah.
    HomePages()
    {
        ApplyLook(*qApp);
        // Settings outlive a page, as ChoicesAreKept shows, so they go back to 0 before the first
        // page is built. Otherwise the choices of one test would decide what the next one sees.
        for (const char* kept : {"Due", "ExcludeOthers", "ExcludeECS", "ExcludeOtherPolicy", "CommissionHide"}) WriteRegValue(kept, 0);
        ledger::Attach(*db);
        Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Kulkarni & Sons"}, {"AgencyCode", "1"}});
        Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Deshpande"}, {"AgencyCode", "2"}});
        for (int i = 1; i <= 2; ++i) {
            // Family, office and permanent address share one number per person, so for person 2
            // the dial menu finds 0253 2 under each of them and 982 as the cellular number.
            Put(*db, "Address", {{"AddressInternalNo", i}, {"Phone1", QString("0253 %1").arg(i)}, {"Cellular", QString("98%1").arg(i)}});
            Put(*db, "Family", {{"FamilyInternalNo", i}, {"Name", i == 1 ? "Patil" : "Shah"}, {"AddressInternalNo", i}});
            Put(*db, "Member", {{"MemberInternalNo", i}, {"Name", i == 1 ? "Sunita" : "Pooja"}, {"FamilyInternalNo", i}});
            Put(*db, "Client", {{"MemberInternalNo", i}, {"OfficeAddressInternalNo", i}, {"PermanentAddressInternalNo", i}});
        }
        for (int i = 1; i <= 3; ++i) {
            Put(*db, "InsuranceTransaction",
                {{"TransactionInternalNo", i}, {"Date", QDate(2020, 6, i)}, {"No", QString::number(i)}, {"Type", "POL"}});
            Put(*db, "PolicyProposal",
                {{"PolicyPropInternalNo", i},
                 {"PolicyNo", QString("95%1").arg(i)},
                 {"HolderInternalNo", i == 3 ? 2 : 1},
                 {"AgencyInternalNo", 1},
                 {"PlanInternalNo", 14},
                 {"Mode", "Y"},
                 {"Term", 20},
                 {"PremiumPayiTerm", 20},
                 {"Premium", 1'000 * i},
                 {"LastUnPaidPremium", QDate(2024, 6, i == 1 ? 20 : 10 - i)}});
        }
        // Comes after the loop because it works on the three policies written there. PLI4 isn't
        // among them and gets its due premium of 500 as a row of its own below.
        ledger::spPostPremiumDue(*db, {1, 2, 3});
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 4}, {"Date", QDate(2020, 6, 1)}, {"No", "4"}, {"Type", "OTP"}});
        Put(*db, "OtherPolicy",
            {{"OtherPolicyInternalNo", 4},
             {"PolicyNo", "PLI4"},
             {"CompanyShortName", "PST"},
             {"HolderInternalNo", 2},
             {"AgencyInternalNo", 1},
             {"Mode", "Y"},
             {"LastUnPaidPremium", QDate(2024, 6, 1)}});
        Put(*db, "OtherPolicyPremium",
            {{"OtherPolicyInternalNo", 4}, {"OtherPolicyPremiumInternalNo", 1}, {"DueDate", QDate(2024, 6, 1)}, {"Premium", 500}});
        Open();
    }

    void Open()
    {
        // The new page is built before the assignment destroys the old one, so both exist for a
        // moment over the same database. Pointers that a test took from the old page are dead
        // afterwards.
        page = std::make_unique<HomePage>(*db, screens);
        page->resize(1416, 800);
        ShowOnTop(*page);
        // Several tests press Down, Return or Tab right after this and expect the list to react,
        // so the keyboard has to start out in the page.
        page->setFocus();
    }
    // Looks the grid up anew in each call, so it stays right after Open has replaced the page. It
    // takes the first grid found, whether visible or not; a tab with several grids needs the
    // search for the visible one that the target test makes.
    Grid& List() const { return *page->findChild<Grid*>(); }
    QStringList Policies() const
    {
        QStringList numbers;
        // Rows() holds indexes into the record set in the order shown, with filtered rows left
        // out. Going through it gives what the user sees; counting through the set itself would
        // not.
        for (int row : List().Shown().Rows()) numbers << List().Shown().Set()->At(row).Text("PolicyNo");
        return numbers;
    }
    // Deposits the premium of policy 953.
    static void Pay(Database& desk)
    {
        // Nothing has the key 9 yet, so both sets open empty and serve just for adding. The
        // deposit uses the same number as its header. The connection is a parameter so that a test
        // can let another desk pay.
        RecordSet headers(desk, "select * from InsuranceTransaction where TransactionInternalNo = 9", "InsuranceTransaction"),
            deposits(desk, "select * from PremiumDeposit where PremiumDepositInternalNo = 9", "PremiumDeposit");
        headers.Open();
        deposits.Open();
        const Row header = headers.Add(), deposit = deposits.Add();
        header["TransactionInternalNo"] = 9;
        header["Date"] = Today();
        header["No"] = "9";
        header["Type"] = "PDP";
        for (const auto& [column, value] : WithRequired("PremiumDeposit", {{"PremiumDepositInternalNo", 9},
                                                                           {"PremiumDepositDetailInternalNo", 1},
                                                                           {"PolicyPropInternalNo", 3},
                                                                           {"DepositType", "P"},
                                                                           {"NoOfInstallment", 1}}))
            deposit[column] = value;
        // One transaction for both records, so that no reader meets the header without its
        // deposit.
        desk.ApplyUpdatesInTransaction({&headers, &deposits});
    }
    QString Title() const { return page->findChild<QLabel*>("lblTitle")->text(); }
    // Finds push buttons and check boxes alike by their exact text. A missing text throws with its
    // name in the message, where a null pointer would crash the test run without saying which
    // button was meant.
    QAbstractButton* Button(const QString& text) const
    {
        const QList<QAbstractButton*> buttons = page->findChildren<QAbstractButton*>();
        const auto found = std::ranges::find(buttons, text, &QAbstractButton::text);
        if (found == buttons.end()) throw ProgramFault("There is no button " + text);
        return *found;
    }
    void Click(const QString& text) const
    {
        QAbstractButton* button = Button(text);
        // Clicks near the left edge because a check box reacts on its box and label, not on the
        // empty space to the right of them. The middle of a wide check box could miss.
        QTest::mouseClick(button, Qt::LeftButton, {}, {8, button->height() / 2});
    }
    // Sends a click instead of setting the index, since setting the index that is current already
    // changes nothing, and ANewAgencyCanBeChosenAtOnce needs the click on the shown tab to arrive.
    void Turn(int tab) const
    {
        auto* tabs = page->findChild<QTabBar*>();
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(tab).center());
    }

    // The order of these members matters. The clock is set before the database and the page are
    // made, and destruction runs backwards, so the page goes first, while the screens and the
    // database it refers to still exist.
    const ClockAt today{QDate(2024, 6, 10)};
    TestDatabase db{Engine::BuiltIn};
    Opened screens;
    Answers answers;
    std::unique_ptr<HomePage> page;
};
}

TEST_F(HomePages, ANewAgencyCanBeChosenAtOnce)
{
    Turn(3);
    // Finds the combo box again at each call, so the count doesn't depend on the page keeping the
    // same widget when it reads the agencies anew.
    const auto agencies = [&] { return page->findChildren<QComboBox*>().value(0)->count(); };
    const int before = agencies();
    Put(*db, "Agency", {{"AgencyInternalNo", 3}, {"AgencyName", "Meena Joshi"}, {"AgencyCode", "3"}});
    Turn(3);    // the tab that is shown already
    EXPECT_EQ(agencies(), before + 1);
    db->Run("delete from Agency where AgencyInternalNo = 3");
    page->Reload();
    EXPECT_EQ(agencies(), before);
}

TEST_F(HomePages, ChoicesAreKept)
{
    EXPECT_EQ(Title(), "Premium Pending : Today");
    EXPECT_EQ(Policies(), (QStringList{"952", "953", "PLI4"}));
    // The period now reaches from 10 to 25 June and takes in 951, due on the 20th.
    Click("Next 15 days");
    EXPECT_EQ(Title(), "Premium Pending During the next 15 days");
    EXPECT_EQ(Policies(), (QStringList{"951", "952", "953", "PLI4"}));
    EXPECT_EQ(List().Current().Text("PolicyNo"), "951") << "another list begins at its top";
    Click("Exclude Other Policy");
    EXPECT_EQ(Policies(), (QStringList{"951", "952", "953"}));
    Click("Hide Commission");
    // Shown() of the columns gives positions, which are turned into names here, so the checks
    // don't depend on the order of the columns.
    const auto shown = [&] {
        QStringList columns;
        for (int c : List().Columns().Shown()) columns << List().Shown().Columns()[size_t(c)].column;
        return columns;
    };
    // CompanyShortName went with the tick at Exclude Other Policy, Commission with the one at Hide
    // Commission.
    EXPECT_FALSE(shown().contains("Commission") || shown().contains("CompanyShortName"));
    KeepPicture(*page, "home-page");

    Turn(1);
    EXPECT_EQ(Title(), "Birthday / Wedding Anniversary Wishing List : Today");
    // The page was left on the birthday tab but comes back on the premiums: period and exclusions
    // are kept, the tab is not.
    Open();    // the next day
    EXPECT_EQ(Title(), "Premium Pending During the next 15 days");
    EXPECT_EQ(Policies(), (QStringList{"951", "952", "953"}));
    EXPECT_FALSE(shown().contains("Commission"));
    Click("Hide Commission");
    EXPECT_TRUE(shown().contains("Commission"));

    // A stored value that fits none of the periods must not leave the page without a list, so it
    // falls back to today's.
    WriteRegValue("Due", 60);    // no window of this list
    Open();
    EXPECT_EQ(Title(), "Premium Pending : Today");
}

// He may have a client beside him.
TEST_F(HomePages, AColumnThatTheUserHidesStaysHidden)
{
    const auto isShown = [&](const QString& column) {
        return std::ranges::any_of(List().Columns().Shown(), [&](int c) { return List().Shown().Columns()[size_t(c)].column == column; });
    };
    List().ShowColumn("Commission", false);
    Click("Next 15 days");
    EXPECT_FALSE(isShown("Commission"));
    Open();
    EXPECT_FALSE(isShown("Commission"));
    // The first click ticks the box and the second takes the tick away. Unticking shows the column
    // again even though the user had hidden it in the grid itself.
    Click("Hide Commission");
    Click("Hide Commission");
    EXPECT_TRUE(isShown("Commission"));
}

TEST_F(HomePages, AgenciesAreChosenByKey)
{
    Turn(3);
    auto* agencies = page->findChildren<QComboBox*>().value(0);
    ASSERT_TRUE(agencies && agencies->itemText(0) == "All");
    // The focus is set once for two keys. Choosing an agency reads the list anew, and the second
    // key gets to the combo box only if that leaves the focus alone.
    agencies->setFocus();
    PressKey(Qt::Key_Down);
    PressKey(Qt::Key_Down);
    EXPECT_EQ(Title(), "Kulkarni & Sons Performance in the Last 7  'Financial Year'");
    EXPECT_EQ(List().Shown().Rows().size(), 7u);
    // Leaving the tab and coming back must not reset the agency to All.
    Turn(0);
    Turn(3);
    EXPECT_EQ(Title(), "Kulkarni & Sons Performance in the Last 7  'Financial Year'");

    // Index 6 is the last of the seven financial years, the one that today's deposit falls into.
    // The expected growth of 3'000 is the yearly premium of policy 953, 1'000 * 3.
    const auto collected = [&] { return List().Shown().Set()->At(6).Amount("TotalPremium"); };
    const Money before = collected();
    Pay(*db);
    // A second window has to take the front first, because activating a page that is active
    // already would be no change and give it no reason to read again.
    QWidget other;
    ShowOnTop(other);
    page->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(page.get()));
    EXPECT_EQ(collected(), before + 3'000) << "the figures follow what was saved elsewhere";
}

// Only its first line names an agency.
TEST_F(HomePages, FiguresAgainstATargetStayWithTheirAgency)
{
    Put(*db, "TargetCriteria",
        {{"TargetInternalNo", 1},
         {"TargetCriteriaInternalNo", 1},
         {"StartDate", QDate(2020, 4, 1)},
         {"EndDate", QDate(2021, 3, 31)},
         {"AllPlan", true},
         {"InUse", true}});
    for (const auto& [number, criterion] : {std::pair(1, "POL"), {2, "FPI"}})
        Put(*db, "TargetCriteriaDetail",
            {{"TargetInternalNo", 1},
             {"TargetCriteriaInternalNo", 1},
             {"TargetCriteriaDetailInternalNo", number},
             {"Sno", number},
             {"Criteria", criterion},
             {"Value", 5}});
    Turn(3);
    // findText returns -1 in a box without this entry, and max turns that into 0, the first
    // choice. So one loop serves the box for the criterion and the others.
    for (auto* choice : page->findChildren<QComboBox*>()) choice->setCurrentIndex(std::max(0, choice->findText("Club Membership")));    // else all
    QApplication::processEvents();
    const QList<Grid*> grids = page->findChildren<Grid*>();
    const auto shown = std::ranges::find_if(grids, &Grid::isVisible);
    ASSERT_NE(shown, grids.end());
    const Lines& lines = (*shown)->Shown();
    // A copy, while lines is a reference to what the grid holds now. After the clicks the two are
    // compared, so a sort would show as a difference.
    const std::vector<int> rows = lines.Rows();
    ASSERT_EQ(rows.size(), 4u);
    const auto* heads = (*shown)->findChild<QTableView*>()->horizontalHeader();
    for (const QString column : {"Sno", "Complete"}) {
        const int at = int(std::ranges::find(lines.Columns(), column, &Field::column) - lines.Columns().begin());
        // The point is measured from the left edge of the column's own section, so it hits the
        // right head whatever the widths of the columns before it.
        const QPoint head(heads->sectionViewportPosition(at) + 9, heads->height() - 9);
        // One click could sort into the order that is there already and go unnoticed, so the head
        // is clicked twice before the rows are compared.
        for (int click = 0; click < 2; ++click) QTest::mouseClick(heads->viewport(), Qt::LeftButton, {}, head);
        EXPECT_EQ(lines.Rows(), rows) << qPrintable(column);
    }
}

TEST_F(HomePages, TheKeysGoOnInTheTabsOrInTheListThatWasClicked)
{
    auto* tabs = page->findChild<QTabBar*>();
    tabs->setFocus();
    // The second key moves on to index 2 only if turning to the next tab left the focus in the tab
    // bar. A click on a tab, below, takes the focus into the list instead.
    PressKey(Qt::Key_Right);
    PressKey(Qt::Key_Right);
    EXPECT_EQ(tabs->currentIndex(), 2);
    page->findChild<QLineEdit*>("edtSearch")->setFocus();
    Turn(0);
    // The focus sits in a widget inside the grid, so the test asks for an ancestor and not for the
    // grid itself.
    EXPECT_TRUE(List().isAncestorOf(QApplication::focusWidget()));
}

TEST_F(HomePages, TabLeadsFromTheListToAllThatStandsAboveIt)
{
    std::set<QWidget*> reached;
    // Forty steps are meant to go round the page more than far enough. Were Tab to move from cell
    // to cell in the grid, the widgets above it would not be reached.
    for (int i = 0; i < 40; ++i) {
        PressKey(Qt::Key_Tab);
        reached.insert(QApplication::focusWidget());
    }
    for (QWidget* above :
         std::initializer_list<QWidget*>{page->findChild<QTabBar*>(), page->findChild<QLineEdit*>("edtSearch"), page->findChild<QCheckBox*>()})
        EXPECT_TRUE(reached.contains(above)) << above->metaObject()->className();
}

TEST_F(HomePages, SearchAndTicks)
{
    auto* search = page->findChild<QLineEdit*>("edtSearch");
    List().TickAll(true);
    search->setFocus();
    // Capitals find the family Shah, so case doesn't matter; the blank typed in front further down
    // does.
    EnterText("SHAH");
    EXPECT_EQ(Policies(), (QStringList{"953", "PLI4"}));
    EXPECT_TRUE(List().Ticked().empty()) << "a search takes the ticks back";
    search->clear();
    EnterText(" shah");
    EXPECT_EQ(Policies(), QStringList()) << "the blank counts";
    EXPECT_FALSE(Button("Premium Deposit")->isEnabled()) << "there is no row to act on";
    // Empties the box by keys, as a user would, where clear() above did it from the program.
    search->selectAll();
    PressKey(Qt::Key_Backspace);
    EXPECT_EQ(Policies().size(), 3) << "an emptied box ends the search";
    EXPECT_TRUE(Button("Premium Deposit")->isEnabled());

    List().TickAll(true);
    Click("Enable Filter");
    EXPECT_TRUE(List().Ticked().empty());

    Click("Next 15 days");
    List().TickAll(true);
    Click("Next 15 days");
    EXPECT_FALSE(List().Ticked().empty()) << "the same period is the same list";
    // The filter is on at this point, so its box for the policy number is there to type into. It
    // leaves PLI4 in view while 951 to 953 are hidden with their ticks.
    page->findChild<QLineEdit*>("filterPolicyNo")->setFocus();
    EnterText("PLI4");
    Click("Today's");
    // Taking the filter off brings the hidden rows back into view. Had the change of period
    // cleared the ticks of visible rows alone, the others would turn up here still ticked.
    Click("Enable Filter");    // off again
    EXPECT_GT(Policies().size(), 1);
    EXPECT_TRUE(List().Ticked().empty()) << "another period is another list, also for what the filter left out";
}

TEST_F(HomePages, ActionsBeginOnTheMarginInAnyWidth)
{
    for (const int width : {1416, 1024, 700}) {
        page->resize(width, 700);
        // A resize takes effect on the layout through events, so positions read without this would
        // be those of the width before.
        QApplication::processEvents();
        const ButtonRow* actions = page->findChild<ButtonRow*>();
        const QWidget* first = actions->Row().itemAt(0)->widget();
        EXPECT_EQ(first->x() + 10, look::margin) << width;
        EXPECT_GT(first->y(), 0) << width;
    }
}

TEST_F(HomePages, RowsAreActedOn)
{
    PressKey(Qt::Key_Return);
    Click("Premium Deposit");
    // End leads to PLI4, the last row. The same button that opened PremiumDeposit for 952 now has
    // to open OtherPremiumDeposit, and the calculator refuses the row with a message.
    PressKey(Qt::Key_End);
    Click("Premium Deposit");
    Click("Insurance Calculator");
    EXPECT_EQ(screens.names, (QStringList{"FamilyGlance 1", "PremiumDeposit ", "OtherPremiumDeposit "}));
    EXPECT_EQ(std::exchange(answers.said, {}), QStringList("The calculator covers LIC policies only"));

    QStringList numbers;
    // The handler is set before the click, because a menu that is open keeps control until it
    // closes and the test could not reach it afterwards. The empty texts in the result are the
    // separators.
    InNextMenu([&](QMenu& menu) {
        for (const QAction* action : menu.actions()) numbers << action->text();
        menu.close();
    });
    Click("Dial up");
    EXPECT_EQ(numbers,
              (QStringList{"Residence 1 (0253 2)", "", "Office 1    (0253 2)", "", "Permanent 1 (0253 2)", "", "Cellular    (982)", "Others     "}));
}

TEST_F(HomePages, TheMenuOfARowTellsOnlyUnderSmsThatNoneIsInUse)
{
    db->Run("update SMS set InUse = :no", {{"no", false}});
    QStringList sms;
    InNextMenu([&](QMenu& menu) {
        for (const QAction* entry : menu.actions())
            if (entry->text() == "SMS")
                for (const QAction* offer : entry->menu()->actions()) sms << offer->text();
        menu.close();
    });
    const QPoint row = List().geometry().center();
    // geometry() is measured in the parent of the grid, so the event goes to that parent and the
    // global position is mapped from it as well.
    QContextMenuEvent click(QContextMenuEvent::Mouse, row, List().parentWidget()->mapToGlobal(row));
    QApplication::sendEvent(List().parentWidget(), &click);
    EXPECT_TRUE(sms.value(0).startsWith("There is no SMS in use for this list.")) << qPrintable(sms.join('|'));
    EXPECT_EQ(answers.said, QStringList());
}

TEST_F(HomePages, PaperTellsWhatIsLeftOut)
{
    Click("Exclude Other Policy");
    Click("Hide Commission");
    page->FormPrint();
    // Excluding policies shortens the list and is printed below the title. Hiding the commission
    // takes out a column and leaves no such note.
    EXPECT_EQ(screens.printed, QStringList({Title(), "Exclude Other Policy", ""}));
}

// A premium paid elsewhere leaves the list when one comes back to it; the next row takes the place of the one that went.
TEST_F(HomePages, FollowsWhatWasSaved)
{
    // Goes to 953, the second row, which is the one that Pay settles.
    PressKey(Qt::Key_Down);
    Pay(*db);
    // Saving alone doesn't change the list; it still shows 953 until the window is activated
    // again. Then PLI4 moves up to the second place and becomes current.
    EXPECT_EQ(Policies(), (QStringList{"952", "953", "PLI4"}));
    QWidget other;
    ShowOnTop(other);
    page->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(page.get()));
    EXPECT_EQ(Policies(), (QStringList{"952", "PLI4"}));
    EXPECT_EQ(List().Current().Text("PolicyNo"), "PLI4");
}

TEST_F(HomePages, FollowsOtherDesksUnlessSomebodyIsAtWorkInIt)
{
    const auto other = db.Connect();
    const auto rename = [&](const QString& policy) {
        other->Run("update PolicyProposal set PolicyNo = :policy where PolicyPropInternalNo = 3", {{"policy", policy}});
        // Shortens the wait of the page's own timer to a millisecond, and 50 milliseconds of
        // events let it fire. value(1) then names the second row, policy 953 under its latest
        // number, or under the old one if the page held back.
        page->findChild<QTimer*>()->start(1);
        LetPass(50);
        return Policies().value(1);
    };
    EXPECT_EQ(rename("953a"), "953a");
    PressKey(Qt::Key_Down);
    EXPECT_EQ(rename("953b"), "953a") << "he may be phoning about this row";
    // 660 seconds are eleven minutes after the key press, long enough for the page to count its
    // user as idle and follow the other desk again.
    const ClockAt later(QDateTime(Today(), Now().time().addSecs(660)));
    EXPECT_EQ(rename("953c"), "953c");
    EXPECT_EQ(List().Current().Text("PolicyNo"), "953c") << "the row stays chosen";
    page->findChild<QLineEdit*>("edtSearch")->setFocus();
    // S occurs in Sunita as well as in Shah, so 952 stays in the list and 953 remains the second
    // row that rename reads.
    EnterText("S");
    EXPECT_EQ(rename("953d"), "953c") << "nor while one types";
}

TEST_F(HomePages, NoRowIsActedOnThatAnotherDeskHasSettled)
{
    PressKey(Qt::Key_Down);
    ASSERT_EQ(List().Current().Text("PolicyNo"), "953");
    const auto other = db.Connect();
    // This desk pays a premium, so its connection gets the ledger as db did in the constructor.
    // The plain update in the test before does without it.
    ledger::Attach(*other);
    Pay(*other);
    Click("Premium Deposit");
    EXPECT_EQ(screens.names, QStringList());
    EXPECT_EQ(answers.said, QStringList("Another user has changed this list. Please choose again."));
    EXPECT_EQ(Policies(), (QStringList{"952", "PLI4"}));
    // The refused click has read the list anew and PLI4 has taken the place of 953, so the same
    // button works at once on a row that is still due.
    Click("Premium Deposit");
    EXPECT_EQ(screens.names, QStringList("OtherPremiumDeposit "));
}

// The birthday and the anniversary of one person are two rows: who has ticked the one that is over doesn't mean the other.
TEST_F(HomePages, ATickGoesWithItsRow)
{
    db->Run("update Member set ActualBirthDate = :day where MemberInternalNo = 1", {{"day", QDate(1980, 6, 10)}});
    db->Run("update Client set WeddingAnniversary = :day where MemberInternalNo = 1", {{"day", QDate(2005, 6, 11)}});
    WriteRegValue("Wishing", 7);
    Turn(1);
    PressKey(Qt::Key_Space);
    ASSERT_EQ(List().Ticked()[0].Text("Description"), "Birthday");
    // On 11 June the birthday of the 10th is over and its row is gone. Both rows belong to member
    // 1, so a tick remembered by the member would jump to the anniversary.
    const ClockAt tomorrow(QDate(2024, 6, 11));
    page->Reload();
    EXPECT_EQ(List().Current().Text("Description"), "Wedding Anniversary");
    EXPECT_TRUE(List().Ticked().empty());
}

TEST_F(HomePages, ANewDayBringsItsPremiums)
{
    // 951 falls due on this day. Nobody chooses anything; coming back to the window is enough to
    // bring it in.
    const ClockAt later(QDate(2024, 6, 20));
    QWidget other;
    ShowOnTop(other);
    page->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(page.get()));
    EXPECT_EQ(Policies(), (QStringList{"951", "952", "953", "PLI4"}));
}

// A click on what is chosen already asks for the list as it is now.
TEST_F(HomePages, TodaysIsReadAnewByItsButton)
{
    const ClockAt later(QDate(2024, 6, 20));
    Click("Today's");
    EXPECT_EQ(Policies(), (QStringList{"951", "952", "953", "PLI4"}));
}
