/*
 * Drives the quotation dialog, the calculator and the plan page by key presses, then checks the
 * screen, the database and the questions that were asked. The fixture prepares the look, the rates
 * and the screens; a test builds its window from these screens, brings it on top and types. Typing
 * goes to whatever has the focus, so a list of texts depends on where the step before it ended.
 * The shared answers object decides how questions are answered and collects their texts in said.
 */
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/print/Report.h"
#include "platform/system/Tr.h"
#include "quotations/QuotationBook.h"
#include "quotations/screens.h"
#include "quotations/ui/TfrmCalculator.h"
#include "quotations/ui/TfrmPlanGlance.h"
#include "support/Keys.h"
#include <QImageWriter>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabBar>
#include <QTemporaryDir>
#include <QTest>
#include <QTreeWidget>

class ByKeys : public QuotationBook {
protected:
    ByKeys()
    {
        ApplyLook(*qApp);
        LoadRates();
        AddQuotationScreens(screens);
    }
    // An empty text passes a field over.
    static void EnterAll(const QStringList& texts)
    {
        // The focus moves on after each text, so the list has to follow the order of the fields. A
        // failed ASSERT leaves this helper only; the calling test runs on with its next step.
        for (const QString& text : texts) {
            // Enter on a button would open a window that nobody closes.
            ASSERT_FALSE(qobject_cast<QPushButton*>(QApplication::focusWidget())) << "no field is left for " << qPrintable(texts.join('|'));
            EnterText(text);
        }
    }
    ScreenWindows screens;
};
BOTH_ENGINES(ByKeys);

TEST_P(ByKeys, AQuotationOfThreePlansWithARider)
{
    EntityDialog dialog(screens, Quotation());
    dialog.FormRefresh();
    ShowOnTop(dialog);
    EnterAll({"Ramesh", "", "", ""});
    EnterAll({"814", "20", "", "500000", ""});
    // The steps for the rider's window are handed over first, because the Space after them is what
    // opens it. The 300000 typed there is the rider's sum, read back after the save.
    InNextWindow([] {
        PressKey(Qt::Key_Space);
        EnterAll({"", "", "", "300000"});
        PressButton(Qt::Key_O);
    });
    PressKey(Qt::Key_Space);
    // Down leads to the line of the next plan, where "H" in the third field is its mode.
    PressKey(Qt::Key_Down);
    EnterAll({"815", "25", "H", "400000"});
    PressKey(Qt::Key_Down);
    EnterAll({"823", "30", "", "", "", "", "12000"});    // Here the client names the premium.
    KeepPicture(dialog, "quotation");
    EXPECT_LE(dialog.width(), 1280);
    // No to the offer of a preview, so that no further window opens after the save.
    answers.yes = false;
    PressButton(Qt::Key_A);

    EXPECT_EQ(answers.said, QStringList({"Presentation saved as No. 1", "Do You Want to See Preview of Presentation"}));
    // The query has no condition and relies on this quotation being the only one stored.
    const std::vector<lines::PlanLine> saved = quotationLines.Load(db->Int("select QuotationInternalNo from Quotation"));
    ASSERT_EQ(saved.size(), 3);
    EXPECT_EQ(saved[0].Riders.at(0).RiderSumAssured, 3'00'000);
    EXPECT_EQ(saved[1].Mode, "H");
    // The sum was passed over for the third plan, so it is worked out from the premium of 12000. A
    // lower bound is enough to show that.
    EXPECT_GE(saved[2].SumAssured, 25'00'000);
    EXPECT_EQ(Focused(), "HolderInternalNo") << "the next quotation begins";
}

TEST_P(ByKeys, WhoKeepsHisPlansGetsTheFormerHolderBack)
{
    EntityDialog dialog(screens, Quotation());
    dialog.FormRefresh();
    ShowOnTop(dialog);
    EnterAll({"Ramesh", "", "", "", "814", "20", "", "500000", ""});
    auto* holder = dialog.findChild<QLineEdit*>("HolderInternalNo");
    // Qt selects the whole text of a line edit that gets the focus by Tab, so the new name
    // replaces the old one instead of being added to it.
    holder->setFocus(Qt::TabFocusReason);
    // Answering no takes the change of holder back and leaves the plans as they are.
    answers.yes = false;
    EnterText("Sunita");
    ASSERT_EQ(answers.said.size(), 1);
    EXPECT_EQ(holder->text(), "Ramesh Patil");
    // The list of what was said keeps growing; emptied here, it has the message of the save as its
    // first entry.
    answers.said.clear();
    PressButton(Qt::Key_A);
    EXPECT_EQ(answers.said.value(0), "Presentation saved as No. 1");
}

// As where a record is entered on the way to another one.
TEST_P(ByKeys, EscapeAsksBeforeItDropsWhatWasTyped)
{
    EntityDialog dialog(screens, Quotation());
    dialog.closeOnSave = true;
    dialog.FormRefresh();
    ShowOnTop(dialog);
    // Nothing is typed yet, so Escape closes at once. The later check for exactly one question
    // also proves that none was asked here.
    PressKey(Qt::Key_Escape);
    EXPECT_FALSE(dialog.isVisible());
    ShowOnTop(dialog);
    EnterAll({"Ramesh"});
    answers.yes = false;
    PressKey(Qt::Key_Escape);
    EXPECT_EQ(answers.said, QStringList("Changes were made. Do you really want to close"));
    EXPECT_TRUE(dialog.isVisible());
    // A refresh begins the record anew, so the next Escape closes the dialog although the answer
    // is still no.
    dialog.FormRefresh();
    PressKey(Qt::Key_Escape);
    EXPECT_FALSE(dialog.isVisible()) << "nothing of it is left";
    ShowOnTop(dialog);
    EnterAll({"Ramesh"});
    PressButton(Qt::Key_C);
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(answers.said.size(), 1) << "Cancel says it clearly";
}

TEST_P(ByKeys, WithoutAPlanTheWayLeadsIntoTheGrid)
{
    EntityDialog dialog(screens, Quotation());
    dialog.FormRefresh();
    ShowOnTop(dialog);
    EnterAll({"Ramesh"});
    PressButton(Qt::Key_A);
    EXPECT_EQ(answers.said, QStringList("Please enter Presentation details"));
    const auto* grid = dialog.findChild<Grid*>();
    // The focus is on an editor inside the grid, hence the question whether the grid is its
    // ancestor.
    EXPECT_TRUE(grid->isAncestorOf(QApplication::focusWidget())) << qPrintable(Focused());
}

TEST_P(ByKeys, APremiumFromTheCalculator)
{
    TfrmCalculator window(screens);
    ShowOnTop(window);
    EnterAll({"", "", "", "35", "814", "20", "", "500000"});
    const Row page = window.Pages().Module(0).Set().Current();
    EXPECT_GT(page.Amount("Premium"), 20'000);
    KeepPicture(window, "calculator");
    PressButton(Qt::Key_L);
    PressButton(Qt::Key_A);
    // Only the beginning is compared, since the message goes on after the fields named here.
    EXPECT_TRUE(answers.said.value(0).startsWith("Please enter Date Of Comm., FUP"));
    // The row is fetched again after this button, and it then holds no premium at all.
    PressButton(Qt::Key_R);
    EXPECT_FALSE(window.Pages().Module(0).Set().Current().Has("Premium"));
}

TEST_P(ByKeys, AnOpenCalculatorFollowsTheLanguageAndKeepsItsFigures)
{
    TfrmCalculator window(screens);
    ShowOnTop(window);
    EnterAll({"", "", "", "35"});
    const QString english = window.windowTitle();
    SetLanguage("HIN");
    // The window takes up the new language while events are processed, so its title is read only
    // afterwards.
    QApplication::processEvents();
    EXPECT_EQ(window.windowTitle(), Tr("Calculator"));
    // The comparison with Tr alone would also hold if the text had no translation; this one proves
    // that the title changed.
    EXPECT_NE(window.windowTitle(), english);
    // The focus is back at the first field. Four fields are passed over, the fourth being the one
    // with 35, and the premium below can only come out if that figure was kept.
    EnterAll({"", "", "", "", "814", "20", "", "500000"});
    SetLanguage("ENG");
    QApplication::processEvents();
    EXPECT_EQ(window.windowTitle(), english);
    EXPECT_GT(window.Pages().Module(0).Set().Current().Amount("Premium"), 20'000);
}

TEST_P(ByKeys, EnterFillsAPremiumDownAndTabDoesNot)
{
    TfrmCalculator window(screens);
    ShowOnTop(window);
    PressButton(Qt::Key_Y);
    EnterAll({"5", "10000"});
    const int page = window.Pages().IndexOf("tsYield");
    const auto premiums = [&] {
        QStringList all;
        for (const Row& year : window.Pages().Module(page).Set("Year").Rows()) all << year.Amount("AnnualPremium").ToText();
        return all.join(' ');
    };
    // A term of 5 gives six rows: five years with a premium and a last one without. The 10000
    // confirmed by Enter in the first year was copied to the other four.
    EXPECT_EQ(premiums(), "10000 10000 10000 10000 10000 0");
    EnterAll({"700"});    // the return of the first year; then the premium of the second
    EXPECT_EQ(window.Pages().Module(page).Set("Year").At(0).Amount("ReturnValue"), 700);
    // The text is left by Tab, so 20000 stays in the second year and the third keeps its 10000.
    TypeText("20000");
    PressKey(Qt::Key_Tab);
    EXPECT_EQ(premiums(), "10000 20000 10000 10000 10000 0");
}

// Clicks and keys queue up while the program is busy: the shorter term counts only once its last year is typed into.
TEST_P(ByKeys, WhatWasTypedIntoAYearGoesWithIt)
{
    TfrmCalculator window(screens);
    ShowOnTop(window);
    PressButton(Qt::Key_Y);
    QWidget* term = QApplication::focusWidget();
    EnterAll({"5"});
    // Four steps down from the first year lead to the fifth, which a term of 2 no longer has.
    for (int year = 1; year < 5; ++year) PressKey(Qt::Key_Down);
    QWidget* cell = QApplication::focusWidget();
    term->setFocus(Qt::TabFocusReason);
    TypeText("2");
    QTest::mouseClick(cell, Qt::LeftButton);
    // The keys are sent to the cell itself and not to the focus, as if they had been waiting for
    // it since the click.
    for (const Qt::Key key : {Qt::Key_7, Qt::Key_Return}) QTest::keyClick(cell, key);
    RecordSet& years = window.Pages().Module(window.Pages().IndexOf("tsYield")).Set("Year");
    // Two years and the closing row, as a term of 5 gave six rows. The 7 must not turn up in any
    // of them.
    EXPECT_EQ(years.Count(), 3);
    for (const Row& year : years.Rows()) EXPECT_EQ(year.Amount("AnnualPremium"), 0);
}

TEST_P(ByKeys, APlansChangedFeaturesAreSavedOnTheWayToTheNextPlan)
{
    TfrmPlanGlance page(screens);
    page.resize(1280, 640);
    ShowOnTop(page);
    auto* tree = page.findChild<QTreeWidget*>();
    // The tree keeps the plan's number in the item's user data; it is noted before the selection
    // moves on.
    const int first = tree->currentItem()->data(0, Qt::UserRole).toInt();
    EXPECT_EQ(db->Int("select UseInPresentation from InsurancePlan where PlanInternalNo = :plan", {{"plan", first}}), 1)
        << "the tree begins with what is sold";
    KeepPicture(page, "plan-at-a-glance");
    page.findChild<Grid*>()->setFocus(Qt::TabFocusReason);
    EnterAll({db->Value("select Name from Feature where FeatureInternalNo = 1").toString(), "From 18 to 55"});
    tree->setFocus();
    // The page follows the tree with a delay, so this key press is given 600 to let the question
    // come up before the checks.
    PressKey(Qt::Key_Down, Qt::NoModifier, 600);
    EXPECT_EQ(answers.said, QStringList("Data has been modified. Would you like to save the changes"));
    // The answer was left at its default, which saves. The text must be stored under the plan that
    // was left, not under the one just reached.
    EXPECT_EQ(db->Value("select Description from PlanFeature where PlanInternalNo = :plan", {{"plan", first}}), "From 18 to 55");
    EXPECT_EQ(page.findChild<Grid*>()->Shown().Count(), 0);
}

TEST_P(ByKeys, APlansPictureStandsUprightAndIsAsLargeAsPaperNeeds)
{
    const QTemporaryDir folder;
    // A quarter turn makes 2,000 x 4,000 of this picture, and storing it reduces both sides by the
    // factor 0.8 to 1,600 x 3,200.
    QImage lying(4'000, 2'000, QImage::Format_RGB32);
    lying.fill(Qt::red);
    QImageWriter phone(folder.filePath("phone.jpg"));
    phone.setTransformation(QImageIOHandler::TransformationRotate90);
    ASSERT_TRUE(phone.write(lying));
    TfrmPlanGlance page(screens);
    ShowOnTop(page);
    page.findChild<QTabBar*>()->setCurrentIndex(3);
    // The file window is opened by the double click below, so the name to type into it is handed
    // over before.
    InNextWindow([&] { EnterText(phone.fileName()); });
    for (auto* label : page.findChildren<QLabel*>())
        if (label->toolTip() == "Double Click to change") QTest::mouseDClick(label, Qt::LeftButton);
    // The file window had the focus in the meantime; the page comes on top again before its button
    // is pressed.
    ShowOnTop(page);
    PressButton(Qt::Key_S);
    const QByteArray stored = db->Value("select PlanImage from InsurancePlan where PlanImage is not null").toByteArray();
    EXPECT_EQ(QImage::fromData(stored).size(), QSize(1'600, 3'200));
}

TEST_P(ByKeys, PaperTellsWhichTableOfThePlanItShows)
{
    QStringList told;
    // Instead of opening a report, this notes the second text of its body, which names the table
    // shown on the current tab.
    screens.showReport = [&](const Entity& list, const QVariant&) { told << list.report({}).body.at(1).text; };
    TfrmPlanGlance page(screens);
    ShowOnTop(page);
    for (const int tab : {0, 1, 2}) {
        page.findChild<QTabBar*>()->setCurrentIndex(tab);
        page.FormPrint();
    }
    EXPECT_EQ(told, QStringList({"Features", "Bonus History", "Basic Rates"}));
}

TEST_P(ByKeys, APlanWhoseChangesAreRefusedStaysChosenInTheTree)
{
    TfrmPlanGlance page(screens);
    ShowOnTop(page);
    auto* tree = page.findChild<QTreeWidget*>();
    const QTreeWidgetItem* changed = tree->currentItem();
    const QString feature = db->Value("select Name from Feature where FeatureInternalNo = 1").toString();
    page.findChild<Grid*>()->setFocus(Qt::TabFocusReason);
    // The same feature in two rows is what makes the save fail.
    EnterAll({feature, "From 18 to 55", feature, "Up to 60"});
    tree->setFocus();
    PressKey(Qt::Key_Down, Qt::NoModifier, 600);
    // The question whether to save comes first, so the refusal is the last thing said.
    EXPECT_EQ(answers.said.last(), "The plan has this feature already");
    EXPECT_EQ(tree->currentItem(), changed);
}

// The page follows the tree a moment later, when a description may be in edit already.
TEST_P(ByKeys, ADescriptionBelongsToThePlanChosenJustBefore)
{
    TfrmPlanGlance page(screens);
    ShowOnTop(page);
    page.findChild<QTabBar*>()->setCurrentIndex(4);
    auto* tree = page.findChild<QTreeWidget*>();
    tree->setFocus();
    // The wait inside the editor lets the page's delayed change of plan fall due while the text is
    // still open. Escape closes the editor and keeps the text, as the count below shows.
    InNextWindow([] {
        LetPass(400);
        TypeText("Pays twice");
        PressKey(Qt::Key_Escape);
    });
    PressKey(Qt::Key_Down);
    // Buttons with this caption may exist on hidden tabs too, so only a visible one is clicked.
    // This happens right after the key, before the page has followed the tree.
    for (auto* button : page.findChildren<QPushButton*>())
        if (button->isVisible() && button->text() == "&Edit...") button->click();
    page.findChild<QPushButton*>("pbSave")->click();
    const QVariant plan = tree->currentItem()->data(0, Qt::UserRole);
    EXPECT_EQ(db->Int("select count(*) from PlanDescription where PlanInternalNo = :plan and Description is not null", {{"plan", plan}}), 1);
}
