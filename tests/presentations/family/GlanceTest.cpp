/*
 * Exercises the family overview at three levels: the page definitions filled straight from the
 * database, the totalling of grid lines, and the window with its tree, tabs and search box. The
 * fixture stores a small book of policies, loans, messages and attachments, and the tests select a
 * family, member or policy and compare what the pages list. Window tests send keys and clicks and
 * then read the heading label and the current grid. Later steps in a test build on rows and
 * selections left by earlier ones, so their order matters.
 */
#include "plans/RiderNo.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include "presentations/family/FamilyBook.h"
#include "presentations/ui/TfrmFamilyGlance.h"
#include "support/Keys.h"
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTreeWidget>

using namespace family;

// Adds a second family and a few dependent rows to the book. The counts expected in the tests
// include these rows, so one more row here can change several expectations.
class Glance : public FamilyBook {
protected:
    Glance()
    {
        ApplyLook(*qApp);
        Put(*db, "Family", {{"FamilyInternalNo", 2}, {"Name", "Apte"}, {"AddressInternalNo", 1}});
        Put(*db, "Loan", {{"LoanInternalNo", AddHeader("LON", {2025, 1, 1})}, {"PolicyPropInternalNo", his}, {"Amount", 9'000}});
        Put(*db, "Conversion", {{"ConversionInternalNo", AddHeader("CON", {2025, 1, 1})}, {"PolicyPropInternalNo", hers}, {"Mode", "Q"}});
        Put(*db, "Proposal",
            {{"ProposalInternalNo", AddHeader("PRO", {2026, 1, 1})}, {"HolderInternalNo", client}, {"PlanInternalNo", 814}, {"Mode", "Y"}});
        Put(*db, "PremiumDue", {{"PolicyPropInternalNo", his}, {"PremiumDueInternalNo", 1}, {"DueDate", QDate(2028, 6, 15)}, {"PremiumAmount", 1}});
        // One message is addressed to the family and one to a member. The family's page lists
        // both, the member's page one and the policy's page none.
        Put(*db, "SMSQueue", {{"SMSID", 1}, {"FamilyInternalNo", 1}, {"Message", "To all"}});
        Put(*db, "SMSQueue", {{"SMSID", 2}, {"MemberInternalNo", client}, {"Message", "To him"}});
        for (const int key : {1, 2}) Put(*db, "Attachment", {{"AttachmentInternalNo", key}, {"Description", "Scan"}, {"SavedAs", "gone.jpg"}});
        Put(*db, "MemberAttachment", {{"MemberInternalNo", client}, {"AttachmentInternalNo", 1}});
        Put(*db, "TransactionAttachment", {{"TransactionInternalNo", his}, {"AttachmentInternalNo", 2}});
    }
    // Default member initialisers run before the constructor body, so both keys exist when the
    // rows above refer to them. The second policy is held by the wife with the client as joint
    // holder, which is why his summary counts two policies but his premiums page only one.
    const int his = Add({.plan = 75}), hers = Add({.plan = 89, .holder = wife, .more = {{"JointHolderInternalNo", client}}});
};
BOTH_ENGINES(Glance);

TEST_P(Glance, EachPageListsWhatBelongsToTheSelection)
{
    // Summary, details, premiums, proposals, returns, conversions, loans, messages, documents
    const std::vector<std::pair<Selection, QList<int>>> cases{{{Selection::Family, 1}, {2, 2, 2, 1, 5, 1, 2, 2, 2}},
                                                              {{Selection::Member, client}, {2, 2, 1, 1, 4, 0, 1, 1, 1}},
                                                              {{Selection::Policy, his}, {1, 1, 1, 0, 4, 0, 1, 0, 1}},
                                                              {{Selection::Family, 2}, {0, 0, 0, 0, 0, 0, 0, 0, 0}}};
    // The numbers in each expected list stand in the order of GlancePages(), so a page that is
    // added or moved there shifts them all. Family 2 has no members with policies, and each of its
    // pages must come out empty.
    for (const auto& [selection, expected] : cases) {
        TDmFamilyGlance glance(selection);
        QList<int> counts;
        for (const GlancePage& page : GlancePages()) {
            const auto set = page.MakeSet(*db);
            page.fill(*set, glance);
            counts << set->Count();
            // A page names its columns separately from the set that feeds them. A name the set
            // doesn't have gives a negative index.
            for (const Field& column : page.columns) EXPECT_GE(set->ColumnIndex(column.column), 0) << qPrintable(column.column);
        }
        EXPECT_EQ(counts, expected) << selection.kind;
    }
}

TEST_P(Glance, NobodyOwesAnythingAfterASurrenderAndAPaidPolicyIsPaidUpToItsEnd)
{
    // Builds a new glance and a new set on each call, so the result reflects the rows stored up to
    // that moment. That lets the test add rows between two calls for the same policy.
    const auto listed = [&](PageNo page, int policy, const QString& column) {
        TDmFamilyGlance glance({Selection::Policy, policy});
        const auto set = GlancePages()[page].MakeSet(*db);
        GlancePages()[page].fill(*set, glance);
        QVariantList values;
        for (const Row& row : set->Rows()) values << row.Value(column);
        return values;
    };
    const int surrendered = Add({.status = "S"}), single = Add({.plan = 817, .ppt = 1, .mode = "P", .status = "F", .fup = {}});
    EXPECT_EQ(listed(PremiumPage, his, "DueDate").size(), 1);
    EXPECT_EQ(listed(PremiumPage, surrendered, "DueDate").size(), 0);
    EXPECT_EQ(listed(PremiumPage, Add({.doc = {2015, 6, 15}, .status = "R", .fup = {2020, 6, 15}}), "DueDate").size(), 0) << "too late to revive it";
    // AdjustAmount equals PremiumAmount, 1 against 1, so this instalment counts as paid, unlike
    // the one the fixture stores for the first policy. No receipt is stored with it, and the page
    // gives the due date as the day of payment.
    Put(*db, "PremiumDue",
        {{"PolicyPropInternalNo", single}, {"PremiumDueInternalNo", 1}, {"DueDate", QDate(2021, 6, 15)}, {"PremiumAmount", 1}, {"AdjustAmount", 1}});
    EXPECT_EQ(listed(PremiumPage, single, "PaidOn"), QVariantList{QDate(2021, 6, 15)}) << "with the proposal";
    Put(*db, "Loan", {{"LoanInternalNo", AddHeader("LON", {2025, 1, 1})}, {"PolicyPropInternalNo", surrendered}, {"Amount", 7'000}});
    // For an empty list value(0) returns an invalid QVariant, which is null as well. This check
    // therefore needs a row with an amount, while the next one also holds if there is no row.
    EXPECT_FALSE(listed(LoanPage, his, "Amount").value(0).isNull());
    EXPECT_TRUE(listed(LoanPage, surrendered, "Amount").value(0).isNull()) << "the surrender has settled its loan";
    EXPECT_EQ(listed(DetailsPage, his, "FUP"), QVariantList{QDate(2027, 6, 15)});
    const int childs = Add({.fup = {2030, 6, 15}});
    Put(*db, "PremiumDue",
        {{"PolicyPropInternalNo", childs}, {"PremiumDueInternalNo", 1}, {"DueDate", QDate(2027, 6, 15)}, {"PremiumAmount", 1}, {"AdjustAmount", 1}});
    // The paid instalment is due in 2027 but the policy's own date is 2030. With the waiver rider
    // the details must show the later of the two.
    Put(*db, "PolicyProposalRider",
        {{"PolicyPropInternalNo", childs}, {"PolicyProposalRiderInternalNo", 1}, {"RiderInternalNo", plans::premiumWaiver}, {"Term", 9}});
    EXPECT_EQ(listed(DetailsPage, childs, "FUP"), QVariantList{QDate(2030, 6, 15)}) << "Until then its premiums are waived.";
    // The claim is entered on the surrendered policy, yet it also empties the premiums and the FUP
    // of the first one. The checks that expect values there have to come before this line.
    AddClaim(surrendered, "DT", {2026, 9, 1}, 0);
    EXPECT_EQ(listed(PremiumPage, his, "DueDate").size(), 0) << "His heirs have still to claim it.";
    EXPECT_TRUE(listed(DetailsPage, his, "FUP").value(0).isNull());
    EXPECT_EQ(listed(PremiumPage, single, "PaidOn").size(), 1);
    EXPECT_EQ(listed(DetailsPage, single, "FUP"), QVariantList{QDate(2022, 6, 15)});
}

TEST_P(Glance, ATotalThatLacksAPartIsMissing)
{
    const GlancePage& page = GlancePages()[SummaryPage];
    const auto set = page.MakeSet(*db);
    set->Open();
    // The rows are put into the set by hand, without the page's fill, so that exactly one cover is
    // missing. The first column then has 100 and a null and shows "n/a", while the second adds 100
    // and 50 to 150.00.
    set->Append({"HolderName", "NormalRiskCover", "AccidentRiskCover"}, {{"Ramesh", QVariant::fromValue(Money(100)), QVariant::fromValue(Money(100))},
                                                                         {"Sunita", QVariant(), QVariant::fromValue(Money(50))}});
    Lines lines(page.columns);
    lines.Show(set.get());
    // Total() takes a position, so the column is looked up by name among the page's columns. A
    // name that isn't there would give the position one past the last.
    const auto total = [&](const char* column) {
        return lines.Total(int(std::ranges::find(page.columns, column, &Field::column) - page.columns.begin()));
    };
    EXPECT_EQ(total("NormalRiskCover"), "n/a");
    EXPECT_EQ(total("AccidentRiskCover"), "150.00");
}

TEST_P(Glance, TheWindowFollowsTheTree)
{
    ScreenWindows screens;
    TfrmFamilyGlance window(*db, screens);
    window.resize(1280, 640);
    window.show();
    window.activateWindow();
    window.setFocus();
    QApplication::processEvents();
    auto* tabs = window.findChild<QTabWidget*>();
    auto* tree = window.findChild<QTreeWidget*>();
    const auto heading = [&] { return window.findChild<QLabel*>("Heading")->text(); };
    // Apte has the higher key but comes first in the tree, so top-level item 0 is Apte and item 1
    // is Patil throughout this test.
    EXPECT_EQ(heading(), "Policy Summary of Apte family.");

    PressKey(Qt::Key_Down);
    // The heading follows the arrow keys with a delay, so right after the key it must still be the
    // old one. The next check waits for the change.
    EXPECT_EQ(heading(), "Policy Summary of Apte family.") << "the keys have not come to rest";
    EXPECT_TRUE(QTest::qWaitFor([&] { return heading() == "Policy Summary of Patil family."; }));
    EXPECT_EQ(qobject_cast<Grid*>(tabs->currentWidget())->Shown().TotalValue(3).value<Money>(), 2'00'000);

    // Opens the family, steps to its first member, opens that and steps to its first policy.
    // Return shows the selection at once, so the heading is read without waiting.
    for (const int key : {Qt::Key_Right, Qt::Key_Down, Qt::Key_Right, Qt::Key_Down, Qt::Key_Return}) PressKey(key);
    EXPECT_EQ(heading(), "Policy Details of Policy 501");
    EXPECT_FALSE(tabs->isTabVisible(SummaryPage));
    PressKey(Qt::Key_Plus);
    EXPECT_EQ(tree->currentItem()->childCount(), 0) << "nothing lies below a policy";
    const Lines& details = qobject_cast<Grid*>(tabs->currentWidget())->Shown();
    const auto instalment = std::ranges::find(details.Columns(), "ActPremium", &Field::column) - details.Columns().begin();
    EXPECT_EQ(details.Total(int(instalment)), "") << "instalments of different modes have no sum";

    QTest::mouseClick(tree->viewport(), Qt::LeftButton, {}, tree->viewport()->rect().bottomLeft());
    EXPECT_EQ(tree->selectedItems().size(), 1) << "a click beside the nodes";

    // The update goes past the window, which shows the new sum only after Reload(). Item 0 is
    // opened although the selection lies under item 1, to tell nodes the user opened from those
    // that merely hold the selection.
    db->Run("update PolicyProposal set SumAssured = 300000");
    tree->topLevelItem(0)->setExpanded(true);
    window.Reload();
    EXPECT_TRUE(tree->topLevelItem(0)->isExpanded()) << "what the user has opened stays open";
    EXPECT_EQ(heading(), "Policy Details of Policy 501");
    EXPECT_EQ(qobject_cast<Grid*>(tabs->currentWidget())->Current().Amount("SumAssured"), 3'00'000);

    // The selection has to leave the second family before that is closed, or Reload() could open
    // it again to reach the selected policy.
    tree->setCurrentItem(tree->topLevelItem(0));
    tree->topLevelItem(1)->setExpanded(false);
    window.Reload();
    EXPECT_FALSE(tree->topLevelItem(1)->isExpanded()) << "one of its members was open";

    window.ShowFamily(1);
    EXPECT_EQ(tree->topLevelItemCount(), 1);
    EXPECT_TRUE(tabs->isTabVisible(SummaryPage));
    tabs->setCurrentIndex(AttachmentPage);
    // The button is found by its caption. The comparison after it covers the whole list of
    // messages, so it also proves that nothing else was said earlier in the test.
    for (QPushButton* button : tabs->currentWidget()->findChildren<QPushButton*>())
        if (button->text() == "Attach Document...") button->click();
    EXPECT_EQ(answers.said, QStringList{"Attachment cannot be done for Family."});
}

TEST_P(Glance, EnterLeadsToEachOfSeveralNamesakes)
{
    AddMember(21, "Vijay Joshi", {1980, 1, 1});
    AddMember(22, "Vijay Joshi", {1950, 1, 1});
    AddMember(23, "Vijay Joshi", {1990, 1, 1});
    // The case has no else, so member 22 moves to family 2 and member 21 gets a null family.
    // Member 23 is left as AddMember stored it.
    db->Run("update Member set FamilyInternalNo = case MemberInternalNo when 22 then 2 end where MemberInternalNo in (21, 22)");
    ScreenWindows screens;
    TfrmFamilyGlance window(*db, screens);
    ShowOnTop(window);
    auto* search = window.findChild<QLineEdit*>("Search");
    search->setFocus();
    TypeText("Vijay");
    QVariantList shown;
    // Two of the three namesakes can be reached, so the third Return has to wrap round to the
    // first, 22.
    for (int i = 0; i < 3; ++i) {
        PressKey(Qt::Key_Return);
        shown << window.findChild<QTreeWidget*>()->currentItem()->data(0, Qt::UserRole);
    }
    EXPECT_EQ(shown, QVariantList({22, 23, 22})) << "a prospect without a family isn't in the tree";
    PressKey(Qt::Key_Down);
    EXPECT_TRUE(window.findChild<QTreeWidget*>()->hasFocus());
}

TEST_P(Glance, TheWindowHearsOtherDesksAndFindsNoStranger)
{
    ScreenWindows screens;
    TfrmFamilyGlance window(*db, screens, 1);
    ShowOnTop(window);
    auto* tabs = window.findChild<QTabWidget*>();
    const auto heading = [&] { return window.findChild<QLabel*>("Heading")->text(); };
    const auto listed = [&] { return qobject_cast<Grid*>(tabs->currentWidget())->Shown().Count(); };
    tabs->setCurrentIndex(CommunicationPage);
    const int before = listed();
    const auto other = db.Connect();
    Put(*other, "SMSQueue", {{"SMSID", 3}, {"FamilyInternalNo", 1}, {"Message", "From another desk"}});
    other->Tell({"SMSQueue"});
    // Each attempt leaves the page and comes back to it, so that the grid is shown afresh before
    // its rows are counted.
    EXPECT_TRUE(QTest::qWaitFor([&] {    // A server passes the news on in its own time.
        tabs->setCurrentIndex(DetailsPage);
        tabs->setCurrentIndex(CommunicationPage);
        return listed() == before + 1;
    }));

    // Zero lifts the restriction to one family, so the searches below can reach the whole tree
    // again.
    window.ShowFamily(0);
    auto* search = window.findChild<QLineEdit*>("Search");
    search->setFocus();
    EnterText(db->Value("select Name from Member where MemberInternalNo = :key", {{"key", wife}}).toString());
    EXPECT_EQ(window.findChild<QTreeWidget*>()->currentItem()->data(0, Qt::UserRole), wife) << "a member of a family that was closed";
    search->setFocus();
    search->clear();
    TypeText("Pa");
    EXPECT_TRUE(QTest::qWaitFor([&] { return heading().endsWith("Patil family."); }));
    // Added to what is already in the box, this makes "Pawar". The "Pa" before it matched Patil,
    // and that family's rows must not stay on the page once nothing matches.
    TypeText("war");
    EXPECT_EQ(heading(), "\"Pawar\" is not in the list");
    EXPECT_EQ(listed(), 0) << "those of nobody";
    Put(*other, "Family", {{"FamilyInternalNo", 3}, {"Name", "Pawar"}, {"AddressInternalNo", 1}});
    other->Tell({"Family"});
    search->clear();
    EnterText("Pawar");
    EXPECT_TRUE(heading().endsWith("Pawar family.")) << qPrintable(heading());
}

// Leaves out the rows of FamilyBook, so the window has to cope with a database in which no family
// has been entered.
class WithoutFamilies : public DatabaseTest {};
BOTH_ENGINES(WithoutFamilies);

TEST_P(WithoutFamilies, EveryPageOpensAndSpeaksTheUsersLanguage)
{
    Answers answers;
    ScreenWindows screens;
    // Must stand before the window, whose texts are set while it is built, and stays in force
    // until the end of the test.
    const InLanguage hindi("HIN");
    TfrmFamilyGlance window(*db, screens);
    for (int number = 0; const GlancePage& page : GlancePages()) {
        window.findChild<QTabWidget*>()->setCurrentIndex(number++);
        QStringList texts{page.caption, page.heading().arg("X")};
        // A column caption can consist of several parts divided by a bar. Each part is looked up
        // as a text of its own. "ECS" is taken out below because it may read the same in both
        // languages.
        for (const Field& column : page.columns) texts << column.caption.split('|');
        texts.removeAll("ECS");
        for (const QString& text : texts) EXPECT_NE(Tr(text), text);
    }
    EXPECT_EQ(answers.said, QStringList());
}
