/*
 * Checks that the paper and margins entered in the page setup are used for reports afterwards, and
 * which reports are left as they are. The one test is a chain: it fills in the dialog, asks
 * WithPageSetup for reports of several kinds, then opens the dialog again on what was kept and
 * changes to A5. The later checks therefore depend on the entries made before them.
 */
#include "platform/forms/preview/PageSetup.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/look/Look.h"
#include "support/Keys.h"
#include "support/Readable.h"
#include "support/TestDatabase.h"
#include <QLineEdit>
#include <gmock/gmock.h>

TEST(PageSetup, PaperAndMarginsHoldForReportsAsTheyTurnIt)
{
    ApplyLook(*qApp);
    const TestDatabase db(Engine::BuiltIn);
    ScreenWindows screens;
    Answers answers;
    const auto enter = [](const QString& from, const QStringList& texts) {
        TopWindow()->findChild<QLineEdit*>(from)->setFocus(Qt::TabFocusReason);
        for (const QString& text : texts) EnterText(text);
    };
    // Arranged before the dialog is asked for, since AskForPageSetup waits until it is closed.
    InNextWindow([&] {
        KeepPicture(*TopWindow(), "page-setup");
        // After the paper come width, height, and the left, right, upper and lower margins. Side
        // margins of 90 and 80 leave 30 of a width of 200, which is refused, while a width of 300
        // would have left 130.
        enter("paper", {"Custom", "300", "200", "90", "80", "12", "14"});
        PressKey(Qt::Key_Return);    // OK
        EXPECT_EQ(Focused(), "left") << "the paper is 200 wide, whichever way it was entered";
        enter("left", {"9", "10"});
        PressButton(Qt::Key_O);
    });
    AskForPageSetup(screens);
    EXPECT_THAT(answers.said, testing::ElementsAre("The margins leave no room on the paper"));

    // This report lies on its side, so the paper is 300 wide again, yet the margins keep the sides
    // they were entered for.
    const print::Report list = WithPageSetup({.page = print::A4(QPageLayout::Landscape)});
    EXPECT_EQ(list.page.fullRect(QPageLayout::Millimeter).size(), QSizeF(300, 200));
    EXPECT_EQ(list.page.margins(QPageLayout::Millimeter), QMarginsF(9, 12, 10, 14));
    // A report with paper of its own is not touched by the setup.
    EXPECT_EQ(WithPageSetup({.page = print::A4(), .ownPaper = true}).page, print::A4());

    InNextWindow([&] {
        // The second opening shows what the first one kept.
        EXPECT_EQ(TopWindow()->findChild<QLineEdit*>("paper")->text(), "Custom");
        enter("paper", {"A5"});
        EXPECT_EQ(TopWindow()->findChild<QLineEdit*>("width")->text(), "148");
        PressButton(Qt::Key_O);
    });
    AskForPageSetup(screens);
    EXPECT_EQ(WithPageSetup({.page = print::A4()}).page.pageSize().id(), QPageSize::A5);

    print::Report drawn{.page = print::A4()};    // All of it has its place on that paper.
    const print::Block column{.text = QString("A line\n").repeated(50)};
    drawn.body = {
        {.blocks = {{.text = "Policies that are paid by the quarter", .role = print::Role::Title, .align = Qt::AlignHCenter, .place = {0, 1, 0, 8}},
                    {.text = "Date : 26/12/2026", .align = Qt::AlignRight, .place = {0, 2, 0, 0}}}},
        {.blocks = print::Blocks(6, {.text = "Nashik 422101"}), .tracks = {0, 64, 128}, .rowByRow = true},
        {.blocks = {column, column}}};
    drawn.body[2].blocks[0].place = {0, 0, 90, 0};
    // The second column ends at 190, far beyond the 148 of A5, so the report can't go onto the
    // small paper unchanged.
    drawn.body[2].blocks[1].place = {100, 0, 90, 0};
    const auto small = std::make_shared<const print::Report>(WithPageSetup(drawn));
    ExpectReadable(*small, print::LayOut(small), 5);

    print::Report offer{.page = print::A4()};
    offer.cover.push_back({.text = "For You"});
    EXPECT_EQ(WithPageSetup(offer).page, print::A4()) << "a smaller paper would cut the cover off";
    // The pages keep the size they were laid out for, and just the paper they are meant for is A5.
    EXPECT_EQ(PaperFor(offer).pageSize().id(), QPageSize::A5);
}
