#include "platform/forms/preview/PageSetup.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/look/Look.h"
#include "support/Keys.h"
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
    InNextWindow([&] {
        KeepPicture(*TopWindow(), "page-setup");
        enter("paper", {"Custom", "300", "200", "90", "80", "12", "14"});
        PressKey(Qt::Key_Return);    // OK
        EXPECT_EQ(Focused(), "left") << "the paper is 200 wide, whichever way it was entered";
        enter("left", {"9", "10"});
        PressButton(Qt::Key_O);
    });
    AskForPageSetup(screens);
    EXPECT_THAT(answers.said, testing::ElementsAre("The margins leave no room on the paper"));

    const print::Report list = WithPageSetup({.page = print::A4(QPageLayout::Landscape)});
    EXPECT_EQ(list.page.fullRect(QPageLayout::Millimeter).size(), QSizeF(300, 200));
    EXPECT_EQ(list.page.margins(QPageLayout::Millimeter), QMarginsF(9, 12, 10, 14));
    EXPECT_EQ(WithPageSetup({.page = print::A4(), .ownPaper = true}).page, print::A4());

    InNextWindow([&] {
        EXPECT_EQ(TopWindow()->findChild<QLineEdit*>("paper")->text(), "Custom");
        enter("paper", {"A5"});
        EXPECT_EQ(TopWindow()->findChild<QLineEdit*>("width")->text(), "148");
        PressButton(Qt::Key_O);
    });
    AskForPageSetup(screens);
    EXPECT_EQ(WithPageSetup({.page = print::A4()}).page.pageSize().id(), QPageSize::A5);

    print::Report offer{.page = print::A4()};
    offer.cover.push_back({.text = "For You"});
    EXPECT_EQ(WithPageSetup(offer).page, print::A4()) << "a smaller paper would cut the cover off";
    EXPECT_EQ(PaperFor(offer).pageSize().id(), QPageSize::A5);
}
