/*
 * Builds real forms over a small branch database and checks that what is clicked, typed or ticked
 * ends up as the right value in the settings record. Each test hands a list of fields to Show,
 * works the widgets that come out, and reads the record back through Chosen. The later tests also
 * change the tables while a form is open, or measure layout and tooltips. Expected keys follow
 * from the rows the fixture inserts, so changing those rows means changing the expectations.
 */
#include "platform/forms/dialogs/Form.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/editors/Editor.h"
#include "platform/forms/editors/ListBox.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include "support/Keys.h"
#include "support/Print.h"
#include "support/TestDatabase.h"
#include <QCheckBox>
#include <QHelpEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTextDocumentFragment>
#include <QTreeWidget>

using namespace entity;

namespace {
// The settings of a report: check lists and trees over the record sets that reports read.
struct SettingsForm : testing::Test {
    SettingsForm()
    {
        // Applied before a form exists, so that the widths and positions measured further down are
        // taken in this look.
        ApplyLook(*qApp);
        db->Run("insert into Address (AddressInternalNo) values (1)");
        for (int branch : {1, 2, 3}) {
            db->Run("insert into Branch (BranchInternalNo, BranchNo, AddressInternalNo) values (:key, :name, 1)",
                    {{"key", branch}, {"name", branch == 3 ? QString("Others") : "96" + QString::number(branch)}});
            // Detail keys carry their branch in the tens: branch 2 gets 21 and 22. An expected
            // list such as 11, 12, 22 can thus be read as both people of branch 1 and the second
            // of branch 2.
            for (int i : {1, 2})
                db->Run("insert into BranchDetail (BranchDetaInternalNo, BranchInternalNo, ContactPerson) values (:key, :branch, 'A')",
                        {{"key", branch * 10 + i}, {"branch", branch}});
        }
    }
    // Replaces the module of an earlier call, which destroys it. A test that calls this more than
    // once must therefore be done with the previous form first, as the loops below are by keeping
    // the form local to one round.
    std::unique_ptr<Form> Show(const Fields& fields)
    {
        settings = std::make_unique<EntityModule>(*db, Entity{.name = "Settings", .pages = {{"Main", fields}}});
        auto form = std::make_unique<Form>(fields, Editor::Place{*settings, screens}, Form::PanelWidth);
        // The form is the receiver, so Qt drops the connection when the form goes, and the module
        // can outlive it.
        QObject::connect(settings.get(), &EntityModule::Waved, form.get(), &Form::Follow);
        settings->FormRefresh();
        form->Follow();
        form->show();
        return form;
    }
    // The row is returned by value but still stands for the record itself: the tooltip test writes
    // through it and the form then shows the text.
    Row Chosen() { return settings->Set().Current(); }

    // Declared first and so destroyed last, because the module in settings is built on this
    // database.
    TestDatabase db{Engine::BuiltIn};
    ScreenWindows screens;
    std::unique_ptr<EntityModule> settings;
};

// Sorting by name gives 961, 962, Others, so in a tree the items 0, 1 and 2 are the branches 1, 2
// and 3.
const QString branches = "select BranchInternalNo, BranchNo from Branch order by BranchNo";
}

TEST_F(SettingsForm, ACheckListHoldsTheLettersTicked)
{
    auto form = Show({{"Types Of Policies", "status", Ticks, Codes{{"Inforce", "I"}, {"Reduced Paidup", "R,E"}, {"Matured", "M"}}, Start{"I,R,E"}}});
    const auto boxes = form->findChildren<QCheckBox*>();
    ASSERT_EQ(boxes.size(), 3);
    EXPECT_TRUE(boxes[1]->isChecked());
    EXPECT_FALSE(boxes[2]->isChecked());
    boxes[0]->click();
    boxes[2]->click();
    EXPECT_EQ(Chosen().Text("status"), "R,E,M");
    EXPECT_EQ(Ticked(Chosen(), "status"), QVariantList({"R", "E", "M"}));
}

TEST_F(SettingsForm, OneLevelStartsTickedButForOne)
{
    auto form = Show({{"Select All Agency", "branches", Tree{{branches}, "Others"}}});
    EXPECT_EQ(Ticked(Chosen(), "branches"), QVariantList({1, 2}));
    // The box starts clear because Others is not ticked, so one click ticks all three branches.
    // Unticking a single branch afterwards must clear it again.
    form->findChild<QCheckBox*>()->click();
    EXPECT_EQ(Ticked(Chosen(), "branches"), QVariantList({1, 2, 3}));
    form->findChild<QTreeWidget*>()->topLevelItem(0)->setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(Ticked(Chosen(), "branches"), QVariantList({2, 3}));
    EXPECT_FALSE(form->findChild<QCheckBox*>()->isChecked());
}

TEST_F(SettingsForm, OnlyHeadingsAmongTheRecordsAreTranslated)
{
    const InLanguage hindi("HIN");
    // The heading has key 0 and sorts first. It is the row expected in Hindi, while the branch
    // called Others must keep its name as stored.
    auto form = Show(
        {{"Select All", "people", Tree{{"select 0, 'Prospective Clients' union all select BranchInternalNo, BranchNo from Branch order by 1"}}}});
    QStringList shown;
    for (const auto* tree = form->findChild<QTreeWidget*>(); shown.size() < tree->topLevelItemCount();)
        shown << tree->topLevelItem(int(shown.size()))->text(0);
    EXPECT_EQ(shown.first(), "संभावित ग्राहक");
    EXPECT_TRUE(shown.contains("Others")) << shown.join(", ").toStdString();
}

TEST_F(SettingsForm, OneLevelCanBeNarrowedByAnotherField)
{
    // The parameter is named after the other field, whose ticked branches decide which people are
    // listed.
    const QString staff =
        "select BranchDetaInternalNo, ContactPerson from BranchDetail where BranchInternalNo in (:branches) order by BranchDetaInternalNo";
    auto form = Show({{"Branches", "branches", Tree{{branches}}, Start{everything}}, {"Staff", "staff", Tree{{staff}}, Start{everything}}});
    const auto trees = form->findChildren<QTreeWidget*>();
    EXPECT_EQ(trees[0]->topLevelItem(2)->checkState(0), Qt::Checked) << "what starts with everything shows it";
    // Without Others the people 11, 12, 21 and 22 remain, hence four items. The staff value stays
    // at everything, since nobody was unticked by hand.
    trees[0]->topLevelItem(2)->setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(Ticked(Chosen(), "branches"), QVariantList({1, 2}));
    EXPECT_EQ(trees[1]->topLevelItemCount(), 4);
    EXPECT_EQ(Chosen().Text("staff"), everything);

    // Unticks 11 and 21, leaving 12 and 22. Dropping branch 1 then takes 12 off the list, and 22
    // is what remains.
    for (const int i : {0, 2}) trees[1]->topLevelItem(i)->setCheckState(0, Qt::Unchecked);
    trees[0]->topLevelItem(0)->setCheckState(0, Qt::Unchecked);
    QApplication::processEvents();
    EXPECT_EQ(Ticked(Chosen(), "staff"), QVariantList{22}) << "who is still listed stays ticked";
    trees[0]->topLevelItem(0)->setCheckState(0, Qt::Checked);
    trees[0]->topLevelItem(2)->setCheckState(0, Qt::Checked);
    // With each branch ticked again the value returns to everything instead of a list of three
    // keys.
    EXPECT_EQ(Chosen().Text("branches"), everything);
}

TEST_F(SettingsForm, ChoicesCanFollowADayOfTheRecord)
{
    const QString open = "select BranchInternalNo, BranchNo from Branch where '2020-06-15' <= :day order by BranchNo";
    // The day before the limit offers nothing, the limit itself does, and an empty day fails the
    // comparison, so no branch can be chosen.
    for (const auto& [day, isOffered] : {std::pair{QDate(2020, 6, 14), false}, {QDate(2020, 6, 15), true}, {QDate(), false}}) {
        auto form = Show({{"Branch", "branch", Pick{.sql = open}, Start{0}}, {"Day", "day", Start{day}}});
        auto* box = form->findChild<ListBox*>();
        ASSERT_TRUE(box);
        box->setText("961");
        EXPECT_EQ(box->Chosen().has_value(), isOffered) << day.toString().toStdString();
    }
}

TEST_F(SettingsForm, AboveAndBelowAreTickedAlike)
{
    // The third column names the branch a person belongs to, which is how the rows of the second
    // level find their node.
    const QString people = "select BranchDetaInternalNo, ContactPerson, BranchInternalNo from BranchDetail where BranchInternalNo in (:parent) order "
                           "by BranchDetaInternalNo";
    // Gives the search a name that occurs once, under a branch this test never opens itself.
    db->Run("update BranchDetail set ContactPerson = 'Zubin' where BranchDetaInternalNo = 32");
    auto form = Show({{"Select All", "people", Tree{{branches, people}}, Start{everything}}});
    auto* all = form->findChild<QCheckBox*>();
    QTreeWidgetItem* top = form->findChild<QTreeWidget*>()->invisibleRootItem();
    const auto states = [&] { return std::vector{top->child(0)->checkState(0), top->child(1)->checkState(0), top->child(2)->checkState(0)}; };
    EXPECT_EQ(states(), std::vector(3, Qt::Checked));

    top->child(1)->setExpanded(true);
    EXPECT_EQ(Chosen().Text("people"), everything) << "looking into a node ticks nothing";
    // Unticks 21 while 22 stays, so branch 2 becomes partly ticked and its people have to be
    // listed one by one.
    top->child(1)->child(0)->setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(states(), (std::vector{Qt::Checked, Qt::PartiallyChecked, Qt::Checked}));
    EXPECT_FALSE(all->isChecked());
    EXPECT_THAT(Ticked(Chosen(), "people"), testing::UnorderedElementsAre(11, 12, 22, 31, 32)) << "also what was never opened";

    auto* search = form->findChild<QLineEdit*>();
    const auto* tree = form->findChild<QTreeWidget*>();
    // Emitted by hand because QLineEdit sends textEdited for typing but not for setText.
    emit search->textEdited("zub");
    ASSERT_TRUE(tree->currentItem());
    EXPECT_EQ(tree->currentItem()->text(0), "Zubin") << "though his branch was never opened";
    EXPECT_THAT(Ticked(Chosen(), "people"), testing::UnorderedElementsAre(11, 12, 22, 31, 32));

    all->click();
    EXPECT_EQ(Chosen().Text("people"), everything);
    EXPECT_EQ(states(), std::vector(3, Qt::Checked));
    all->click();
    EXPECT_EQ(states(), std::vector(3, Qt::Unchecked));
    EXPECT_EQ(Ticked(Chosen(), "people"), QVariantList());
    top->child(0)->setCheckState(0, Qt::Checked);
    EXPECT_EQ(Ticked(Chosen(), "people"), QVariantList({11, 12}));
}

// A report stays open behind other pages.
TEST_F(SettingsForm, TicksStandForWhatLiesBelowThemByNow)
{
    const QString people = "select BranchDetaInternalNo, ContactPerson, BranchInternalNo from BranchDetail where BranchInternalNo in (:parent)";
    auto form = Show({{"Select All", "people", Tree{{branches, people}}, Start{everything}}});
    QTreeWidgetItem* top = form->findChild<QTreeWidget*>()->invisibleRootItem();
    top->child(0)->setCheckState(0, Qt::Unchecked);
    top->child(1)->setExpanded(true);
    top->child(1)->child(0)->setCheckState(0, Qt::Unchecked);
    const auto add = [&](int branch, const QString& name) {
        db->Run("insert into Branch (BranchInternalNo, BranchNo, AddressInternalNo) values (:key, :name, 1)", {{"key", branch}, {"name", name}});
    };
    add(4, "960");
    // Adds 15, 25, 35 and 45. Just 35 joins the value, as branch 3 was ticked whole; branch 1 was
    // unticked, branch 2 only partly ticked, and branch 4 is new.
    for (const int branch : {1, 2, 3, 4})
        db->Run("insert into BranchDetail (BranchDetaInternalNo, BranchInternalNo, ContactPerson) values (:key, :branch, 'New')",
                {{"key", branch * 10 + 5}, {"branch", branch}});
    db->Tell({"Branch", "BranchDetail"});
    ASSERT_TRUE(form->TakeOver());
    EXPECT_THAT(Ticked(Chosen(), "people"), testing::UnorderedElementsAre(22, 31, 32, 35));
    EXPECT_EQ(top->child(0)->text(0), "960");

    // An empty value would mean everybody.
    db->Run("delete from BranchDetail where BranchInternalNo = 4");
    // The tables are changed here without Tell, and branch 960 has nobody below it. Ticking it
    // must give key 0, which matches no person, whether or not the node has been opened.
    for (const bool isOpened : {false, true}) {
        // The first click ticks everything and the second clears it, so both rounds start from no
        // ticks.
        form->findChild<QCheckBox*>()->click();
        form->findChild<QCheckBox*>()->click();
        EXPECT_EQ(Chosen().Text("people"), "");
        top->child(0)->setExpanded(isOpened);
        top->child(0)->setCheckState(0, Qt::Checked);
        EXPECT_EQ(Ticked(Chosen(), "people"), QVariantList{0});
    }

    top->child(0)->setCheckState(0, Qt::Unchecked);
    // Since 960 now sorts first, item 1 is branch 1 and its first person is 11.
    top->child(1)->setExpanded(true);
    top->child(1)->child(0)->setCheckState(0, Qt::Checked);
    EXPECT_EQ(Ticked(Chosen(), "people"), QVariantList{11});
    db->Run("delete from BranchDetail where BranchDetaInternalNo = 11");
    db->Tell({"BranchDetail"});
    ASSERT_TRUE(form->TakeOver());
    EXPECT_EQ(Ticked(Chosen(), "people"), QVariantList{0}) << "the one that was ticked is gone";
}

TEST_F(SettingsForm, ABlankInsideANameTicksNobody)
{
    for (const auto& [branch, name] : {std::pair(1, "Asha Rao"), {2, "Asha Shah"}, {3, "Ravi"}})
        db->Run("update Branch set BranchNo = :name where BranchInternalNo = :branch", {{"name", name}, {"branch", branch}});
    // A blank that can continue a name belongs to the search, as in Asha Sh. After the full name
    // Ravi, or after aa, which steps to the second name with A, it ticks the current item. The
    // mistyped Ashok Rao must tick nobody.
    const std::tuple<const char*, const char*, QVariantList> cases[] = {
        {"Asha Sh", "Asha Shah", {}}, {"Ravi ", "Ravi", {3}}, {"Ashok Rao", "Asha Rao", {}}, {"aa ", "Asha Shah", {2}}};
    for (const auto& [keys, current, ticked] : cases) {
        auto form = Show({{"Branches", "branches", Tree{{branches}}, Start{""}}});
        auto* tree = form->findChild<QTreeWidget*>();
        QTest::keyClicks(tree, keys);
        EXPECT_EQ(tree->currentItem()->text(0), current) << keys;
        EXPECT_EQ(Ticked(Chosen(), "branches"), ticked) << keys;
    }
    auto form = Show({{"Branches", "branches", Tree{{branches}}, Start{""}}});
    auto* tree = form->findChild<QTreeWidget*>();
    QTest::keyClicks(tree, "Asha");
    // Asha could still go on with a blank, but End moves to Ravi and ends that search, so the
    // blank ticks branch 3.
    for (const Qt::Key key : {Qt::Key_End, Qt::Key_Space}) QTest::keyClick(tree, key);
    EXPECT_EQ(Ticked(Chosen(), "branches"), QVariantList{3}) << "the one gone to since";
}

TEST_F(SettingsForm, OnlyTwoDatesShareALine)
{
    auto form = Show({{"From :", "from", Start{QDate()}},
                      {"To :", "to", Start{QDate()}},
                      {"Date :", "date", Start{QDate()}},
                      {"Holder :", "holder", ReadOnly, Start{"Venkatanarasimha Subrahmanyam Chandrasekharan Iyer"}},
                      {"Paid :", "paid", ReadOnly, Start{"1,12,324.00"}},
                      {"Bonus :", "bonus", ReadOnly, Start{"1,37,760.00"}},
                      {"Reasons", "reasons", Memo, entity::Wide, ReadOnly, Start{QString("a long reason ").repeated(20)}}});
    // Lets the pending layout work finish before positions and widths are read.
    QApplication::processEvents();
    const auto dates = form->findChildren<Editor*>();
    EXPECT_EQ(dates[0]->y(), dates[1]->y());
    // The third date has no partner and gets a line to itself, so its editor is more than twice as
    // wide as one of the pair.
    EXPECT_GT(dates[2]->width(), 2 * dates[0]->width());
    EXPECT_EQ(form->findChild<QLabel*>("paid")->x(), form->findChild<QLabel*>("bonus")->x());
    // Neither the long holder name nor the 280 characters of reasons may push the form's minimum
    // width up.
    EXPECT_LT(form->minimumSizeHint().width(), 364);
}

TEST_F(SettingsForm, ALongTextIsReadAsItStandsUnderTheMouse)
{
    auto form = Show({{"Remark", "remark"}});
    // Holds characters that mean something in HTML. Turning the tooltip back into plain text must
    // return them unchanged, which fails if the tags are taken as markup.
    const QString text = QString("Paid < 5,000 & <b>not</b> <img src=\"file:///etc/hosts\"> ").repeated(5).trimmed();
    Chosen()["remark"] = text;
    // The text was written straight to the record, so the form has to be told to pick it up.
    form->Follow();
    auto* box = form->findChild<QLineEdit*>();
    QHelpEvent rest(QEvent::ToolTip, {5, 5}, box->mapToGlobal(QPoint(5, 5)));
    QApplication::sendEvent(box, &rest);
    EXPECT_EQ(QTextDocumentFragment::fromHtml(box->toolTip()).toPlainText(), text);
}
