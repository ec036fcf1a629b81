/*
 * Drives the preview of a report as a person does: settings are typed, OK makes the pages, and
 * these are turned, searched, edited, printed, exported and mailed. A small report of numbered
 * lines stands for real ones, because its one setting decides the number of pages and whether it
 * is refused or empty. The fixture opens its preview on that report, and tests that need other
 * settings build a second one from a changed copy. Where a dialog waits for an answer, what is to
 * be done in it is arranged before the call that opens it. Answers holds the replies given to
 * questions and gathers the messages shown.
 */
#include "platform/forms/preview/Preview.h"
#include "platform/entity/Options.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Form.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/PageView.h"
#include "platform/forms/preview/Printing.h"
#include "platform/forms/preview/ReportSettings.h"
#include "platform/print/Table.h"
#include "platform/system/Files.h"
#include "platform/system/Mail.h"
#include "platform/system/Tr.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/Print.h"
#include "support/TestDatabase.h"
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPrinter>
#include <QPushButton>
#include <QRadioButton>
#include <QTreeWidget>
#include <gmock/gmock.h>

using namespace entity;

namespace {

struct Line {
    QString name;
    int number;
};

// As many lines as the settings ask for.
print::Report Make(Row settings)
{
    // Stops the report before any line is made. Naming the field lets the preview take the user
    // back to it.
    Refuse(settings.Int("lines") > 1'000, "Too many lines", "lines");
    std::vector<Line> lines;
    // Each fiftieth line is a Bela with her number, the others are Anil. The usual 200 lines thus
    // hold four names to search for: 50, 100, 150 and 200.
    for (int i = 1; i <= settings.Int("lines"); ++i) lines.push_back({i % 50 ? "Anil" : "Bela " + QString::number(i), i});
    return {
        "Lines", print::A4(),
        {},      {},
        {},      {{.text = "All Lines", .role = print::Role::Title}, print::MakeTable<Line>(lines, {{"Name", &Line::name}, {"No", &Line::number}})}};
}
const Entity lines{.name = "Lines",
                   .caption = "Lines",
                   .pages = {{"Main", {{"Lines :", "lines", Start{200}}}}},
                   .list = {.buttons = {{"Count", [](Row, Screens& screens) { screens.Show("Count"); }}}},
                   .report = Make};

struct PreviewTest : testing::Test {
    PreviewTest()
    {
        ApplyLook(*qApp);
        preview.resize(1280, 650);
        preview.show();
        preview.activateWindow();
        preview.setFocus();
        // Focus and layout have to settle before a test presses its first key.
        QApplication::processEvents();
    }
    void Press(const QString& text)
    {
        // Buttons that show just an icon are found by their tooltip, such as "Last page". The
        // first match is clicked and ends the search, and a name that fits none fails the test.
        for (QPushButton* button : preview.findChildren<QPushButton*>())
            if (button->text() == text || button->toolTip() == text) return button->click();
        ADD_FAILURE() << "no button " << qPrintable(text);
    }
    // Clicks on a text and chooses from the menu that opens.
    void Choose(const QString& text, const QString& entry)
    {
        const print::Pages& pages = view.Pages();
        const auto item =
            std::find_if(pages.pages[0].items.begin(), pages.pages[0].items.end(), [&](const print::Item& i) { return i.text == text; });
        ASSERT_NE(item, pages.pages[0].items.end());
        // The menu runs a loop of its own while the click is handled, so the choice is queued
        // before the click is sent. The entry is copied, as the timer could run after this method
        // has ended if no menu opened.
        QTimer::singleShot(0, [entry] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            ASSERT_TRUE(menu);
            // Closed before the entry is triggered, so that the menu is out of the way of a
            // question the entry asks.
            menu->close();
            for (QAction* action : menu->actions())
                if (action->text() == entry) return action->trigger();
            ADD_FAILURE() << "no entry " << qPrintable(entry);
        });
        emit view.Clicked(*item, {});
    }
    bool Shows(const QString& text) const
    {
        // Looks at all pages, but an item must have exactly this text: "60" is not found in "Bela
        // 60".
        for (const print::Page& page : view.Pages().pages)
            for (const print::Item& item : page.items)
                if (item.text == text) return true;
        return false;
    }

    TestDatabase db{Engine::BuiltIn};
    ScreenWindows screens;
    Answers answers;
    // The preview is built from the database and the screens, so they stand before it and outlive
    // it. The view below is a child of the preview and can be looked up once that exists.
    Preview preview{*db, lines, screens};
    PageView& view = *preview.findChild<PageView*>();
};

}

TEST_F(PreviewTest, SettingsComeFirstAndStay)
{
    EXPECT_EQ(view.Count(), 0);
    EXPECT_EQ(Focused(), "lines");
    // The field begins with 200, which has to be selected for the new number to take its place.
    PressKey(Qt::Key_A, Qt::ControlModifier);
    EnterText("2000");
    PressKey(Qt::Key_Return);    // OK
    EXPECT_THAT(answers.said, testing::ElementsAre("Too many lines"));
    EXPECT_EQ(Focused(), "lines");
    // Typed without selecting first: had the refused 2000 stayed in front of it, this would be
    // refused too and not give two pages.
    EnterText("60");
    PressKey(Qt::Key_Return);
    EXPECT_EQ(view.Count(), 2);
    EXPECT_EQ(preview.Hint(), "Page 1 of 2");
    PressKey(Qt::Key_Escape);
    EXPECT_TRUE(view.hasFocus());
    KeepPicture(preview, "preview");
    Press("Customize...");
    EXPECT_EQ(preview.findChild<QLineEdit*>("lines")->text(), "60");
    // Put straight into the chosen settings, past the field, so that OK gets a number that is
    // refused while good pages are on view.
    preview.findChild<ReportSettings*>()->Chosen()["lines"] = 2'000;
    Press("&OK");
    EXPECT_EQ(view.Count(), 0) << "the pages of other settings, maybe of another client, go when a report is refused";
}

TEST_F(PreviewTest, TurningPages)
{
    Press("&OK");
    ASSERT_GT(view.Count(), 2);
    view.setFocus();
    // Each key goes on from where the one before it ended, counted from page 0. Home and End keep
    // to the page: End stays on 2, and Home stays on 1 without going back to 0.
    const std::vector<std::pair<int, int>> keys = {
        {Qt::Key_PageDown, 1}, {Qt::Key_PageDown, 2}, {Qt::Key_End, 2}, {Qt::Key_PageUp, 1}, {Qt::Key_Home, 1}};
    for (const PageView::Zoom zoom : {PageView::PageWidth, PageView::WholePage, PageView::ActualSize}) {
        view.SetZoom(zoom);
        view.GoTo(0);
        for (const auto& [key, page] : keys) {
            PressKey(key);
            EXPECT_EQ(view.Current(), page) << "zoom " << zoom;
        }
    }
    Press("Last page");
    EXPECT_EQ(view.Current(), view.Count() - 1);
    preview.resize(640, 2'000);    // several pages are in sight together
    view.SetZoom(PageView::PageWidth);
    Press("Last page");
    Press("Prev page");
    // With more than one page in sight, going back must still count from the page asked for last.
    EXPECT_EQ(view.Current(), view.Count() - 2);
    Press("First page");
    EXPECT_EQ(view.Current(), 0);
    const struct {
        const char* typed;
        int page;
        bool refused;
    } cases[] = {{"2", 1, false}, {"0", 1, false}, {"x", 1, true}, {"99", view.Count() - 1, false}};
    for (const auto& c : cases) {
        answers.said.clear();
        answers.text = c.typed;
        Press("Goto Page");
        EXPECT_EQ(view.Current(), c.page) << c.typed;
        EXPECT_EQ(answers.said.contains("Invalid Page No"), c.refused) << c.typed;
    }
}

TEST_F(PreviewTest, SearchingGoesOnWhereOneReads)
{
    Press("&OK");
    answers.text = "bela";
    // False asks for a text and searches for it, true goes on with the same text. Small letters
    // find "Bela 50" too.
    preview.FormSearch(false);
    const int first = view.Current();
    std::vector<int> pages;
    for (int i = 0; i < 3; ++i) {
        preview.FormSearch(true);
        pages.push_back(view.Current());
    }
    EXPECT_TRUE(std::is_sorted(pages.begin(), pages.end()));
    EXPECT_GT(pages.back(), first);
    preview.FormSearch(true);    // no more
    // Going on past the last match leaves the view where it is and says nothing, unlike a new
    // search that finds nothing at all.
    EXPECT_EQ(view.Current(), pages.back());
    EXPECT_TRUE(answers.said.isEmpty());
    view.GoTo(0);
    // Going on starts from the page being read, so after a return to the beginning the first match
    // comes up again.
    preview.FormSearch(true);
    EXPECT_EQ(view.Current(), first);

    answers.text = "";
    preview.FormSearch(false);
    answers.text = "nobody";
    preview.FormSearch(false);
    EXPECT_THAT(answers.said, testing::ElementsAre("Please enter some text to search for.", "No matches were found."));
}

TEST_F(PreviewTest, ClicksChangeTheReportUntilItIsMadeAnew)
{
    Press("&OK");
    answers.text = "My Lines";
    Choose("All Lines", "Edit...");
    EXPECT_TRUE(Shows("My Lines"));
    answers.text = "Client";
    Choose("Name", "Edit...");
    EXPECT_TRUE(Shows("Client"));
    answers.text = QString();    // cancelled
    Choose("Client", "Edit...");
    EXPECT_TRUE(Shows("Client"));
    // Taken before the size is changed, to compare with both the larger report and the one made
    // anew.
    const int pages = view.Count();
    Choose("My Lines", "Apply to All");    // data as large as the title
    EXPECT_GT(view.Count(), pages);
    // Making the report anew drops all changes by hand, the texts as well as the sizes, so the
    // number of pages is the old one again.
    Press("&OK");
    EXPECT_TRUE(Shows("All Lines"));
    EXPECT_EQ(view.Count(), pages);
}

TEST_F(PreviewTest, AFontIsOfferedAsItIs)
{
    for (const bool bold : {false, true}) {
        const QFont before = print::PaperFont(11, bold);
        InNextWindow([] { TopWindow()->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click(); });
        const QFont after = AskForFont(before, &preview);
        EXPECT_EQ(after.weight(), before.weight());
        EXPECT_FALSE(after.italic());
        // A font whose size was set in points gives -1 here, so this also shows that the size came
        // back in pixels.
        EXPECT_EQ(after.pixelSize(), before.pixelSize());
    }
}

TEST_F(PreviewTest, WhoCancelsItsSettingsHearsNothingOfWhatHeHasTyped)
{
    Press("&OK");
    for (const bool byKey : {true, false}) {
        Press("Customize...");
        auto* box = preview.findChild<QLineEdit*>("lines");
        box->setFocus();
        box->selectAll();
        // Not a number, so a field that was checked on being left would complain about it.
        QTest::keyClicks(box, "many");
        byKey ? PressKey(Qt::Key_Escape) : Press("&Cancel");
        // Leaves time for a message that comes after the settings have gone.
        QTest::qWait(50);
        EXPECT_EQ(answers.said, QStringList());
        // Cancelling brings back the value the report was last made with.
        EXPECT_EQ(box->text(), "200");
    }
}

TEST_F(PreviewTest, WhoCancelsPrintingIsStillAskedBeforeHisChangesAreLost)
{
    Press("&OK");
    answers.text = "My Lines";
    Choose("All Lines", "Edit...");
    InNextWindow([] { PressKey(Qt::Key_Escape); });
    preview.FormPrint();
    // The cancelled printing must not count as if the changed report had been dealt with, so
    // closing still asks. A no keeps the preview open, a yes lets it go.
    answers.yes = false;
    EXPECT_FALSE(preview.close());
    answers.yes = true;
    EXPECT_TRUE(preview.close());
}

TEST_F(PreviewTest, WhoExportsBeforeOkGetsTheReportAsItIsChosen)
{
    PressKey(Qt::Key_A, Qt::ControlModifier);
    TypeText("60");
    InNextWindow([] { PressKey(Qt::Key_Escape); });
    // OK was not pressed, so there are no pages yet. The export has to make them from what is in
    // the field before its window comes up, which is then closed by Escape.
    preview.ExportTo();
    EXPECT_TRUE(Shows("60"));
    bool isAsked = false;
    InNextWindow([&] {
        // Stays false if no window opens or if it is another one than the file dialog.
        isAsked = qobject_cast<QFileDialog*>(TopWindow());
        PressKey(Qt::Key_Escape);
    });
    Press("Export to PDF");
    EXPECT_TRUE(isAsked);
}

TEST_F(PreviewTest, AReportWithoutRowsIsNeitherPrintedNorExported)
{
    PressKey(Qt::Key_A, Qt::ControlModifier);
    TypeText("0");
    Press("&OK");
    preview.FormPrint();
    preview.ExportTo();
    // Once each for OK, printing and exporting. No window is arranged for, as the message comes in
    // place of one. The title alone doesn't make it a report with records.
    EXPECT_EQ(answers.said.count("No records to print"), 3);
}

TEST_F(PreviewTest, ExportOfOnePage)
{
    Press("&OK");
    view.GoTo(1);
    const QTemporaryDir folder;
    const auto type = [&](const QString& file) {
        PressKey(Qt::Key_A, Qt::ControlModifier);
        TypeText(file);
    };
    // All three tries go through the same window. A wrong ending or a folder that isn't there
    // keeps it open with the focus back in the file name, so the next name can be typed at once.
    InNextWindow([&] {
        EXPECT_EQ(Focused(), "file");
        type(folder.filePath("lines.html"));
        TopWindow()->findChild<QCheckBox*>()->click();    // not opened afterwards
        PressButton(Qt::Key_G);
        ASSERT_EQ(answers.said.size(), 1);
        EXPECT_TRUE(answers.said[0].startsWith("\"lines.html\" is not a .pdf"));
        EXPECT_EQ(Focused(), "file");
        type(folder.filePath("no folder/lines.gif"));
        PressButton(Qt::Key_G);
        EXPECT_TRUE(answers.said.last().contains("can't be written"));
        EXPECT_EQ(Focused(), "file");
        type(folder.filePath("lines.gif"));
        for (QRadioButton* which : TopWindow()->findChildren<QRadioButton*>())
            if (which->text() == "C&urrent") which->click();
        KeepPicture(*TopWindow(), "export");
        PressButton(Qt::Key_G);
    });
    preview.ExportTo();
    EXPECT_TRUE(QFileInfo::exists(folder.filePath("lines.gif")));
}

// Each page becomes a file of its own, and one of that name may be there already.
TEST_F(PreviewTest, ExportAsksBeforeItReplacesAPagesFile)
{
    Press("&OK");
    ASSERT_GT(view.Count(), 1);
    const QTemporaryDir folder;
    ReplaceFile(folder.filePath("lines-2.gif"), "a photo");
    // No has to come first, since a yes replaces the photo that the no must leave alone.
    for (const bool yes : {false, true}) {
        answers.said.clear();
        answers.yes = yes;
        InNextWindow([&] {
            TypeText(folder.filePath("lines.gif"));
            TopWindow()->findChild<QCheckBox*>()->click();    // not opened afterwards
            PressButton(Qt::Key_G);
            // After a no the window is still open for another name and has to be closed, or
            // ExportTo would not come back.
            if (!yes) PressKey(Qt::Key_Escape);
        });
        preview.ExportTo();
        EXPECT_EQ(answers.said.value(0), "lines-2.gif exists already. Do you want to overwrite ?");
        // "a photo" has 7 bytes, so this size means the old file is still there, while a page
        // drawn as a picture has another.
        EXPECT_EQ(QFileInfo(folder.filePath("lines-2.gif")).size() == 7, !yes);

        ReplaceFile(folder.filePath("Patil.pdf"), "a letter");
        // The name is typed without its ending. The question must be about Patil.pdf, the file
        // that would really be written, and a no gives back no name.
        InNextWindow([&] { EnterText(folder.filePath("Patil")); });
        EXPECT_EQ(AskForFile(&preview, "Lines", "PDF Files (*.pdf)"), yes ? folder.filePath("Patil.pdf") : QString());
        EXPECT_EQ(answers.said.last(), "Patil.pdf exists already. Do you want to overwrite ?");
    }
}

TEST_F(PreviewTest, EmailHandsOverTheFiles)
{
    Press("&OK");
    // Long enough to run over several lines in the box; it must arrive without breaks added at
    // their ends.
    const QString message = QString("Please pay by the last day of grace. ").repeated(20).trimmed();
    const auto write = [&] {
        TopWindow()->findChild<QCheckBox*>()->click();    // not opened afterwards
        TopWindow()->findChild<QLineEdit*>("person")->setFocus();
        EnterText("Bela, bela@example.com");    // One name can be that of two people.
        TopWindow()->findChild<QLineEdit*>("subject")->setFocus();
        EnterText("Your dues");
        TopWindow()->findChild<QPlainTextEdit*>("message")->setFocus();
        TypeText(message);
        KeepPicture(*TopWindow(), "email");
        PressButton(Qt::Key_E);
    };
    const Codes addressBook{{"Anil", "anil@example.com"}, {"Bela", "other@example.com"}, {"Bela", "bela@example.com"}};

    std::vector<Mail> tried;
    screens.Add(Screens::Tool{Mail::Sender, {}, [&](Screens&, const QVariant& mail) {
                                  tried.push_back(mail.value<Mail>());
                                  // The first try fails and later ones go through, so the window
                                  // has to survive a failure with all its entries.
                                  Refuse(tried.size() == 1, "No connection");
                              }});
    InNextWindow([&] {
        // Pressed while no address is entered yet: nothing is sent, and the focus goes to the
        // field that lacks one.
        PressButton(Qt::Key_E);
        EXPECT_EQ(Focused(), "to");
        write();
        PressButton(Qt::Key_E);    // nothing has to be typed again
    });
    preview.Email(addressBook);
    EXPECT_THAT(answers.said, testing::ElementsAre("To must have a value", "Email Failed\nNo connection"));
    ASSERT_EQ(tried.size(), 2u);
    // Two entries are called Bela. The address typed along with the name picks the second, not the
    // first that fits.
    EXPECT_EQ(tried[1].to, "bela@example.com");
    EXPECT_EQ(tried[1].subject, "Your dues");
    EXPECT_EQ(tried[1].text, message);
    ASSERT_THAT(tried[1].attachments, testing::SizeIs(1));
    EXPECT_EQ(QFileInfo(tried[1].attachments[0]).fileName(), "Lines.pdf");
    EXPECT_GT(QFileInfo(tried[1].attachments[0]).size(), 1'000);
}

TEST_F(PreviewTest, AMailIsSentOnceMoreWithTheFileThatWasMadeForIt)
{
    Press("&OK");
    const QTemporaryDir folder;
    int tries = 0;
    // Counts the tries and refuses just the first.
    screens.Add(Screens::Tool{Mail::Sender, {}, [&](Screens&, const QVariant&) { Refuse(++tries == 1, "No connection"); }});
    InNextWindow([&] {
        EnterText(folder.filePath("dues.pdf"));
        TopWindow()->findChild<QCheckBox*>()->click();    // not opened afterwards
        TopWindow()->findChild<QLineEdit*>("to")->setFocus();
        EnterText("bela@example.com");
        // The first press writes dues.pdf and fails to send it. The second finds that file there,
        // and as it was made for this very mail it may not ask about replacing it.
        for (int press = 0; press < 2; ++press) PressButton(Qt::Key_E);
    });
    preview.Email({});
    EXPECT_THAT(answers.said, testing::ElementsAre("Email Failed\nNo connection")) << "without asking whether to replace the file";
    EXPECT_EQ(tries, 2);
}

TEST_F(PreviewTest, ButtonsWorkOnlyOnAReportThatWasMade)
{
    int pressed = 0;
    screens.Add(Screens::Tool{"Count", [&](Screens&) { ++pressed; }});
    // No OK is pressed between them, so the button itself has to make the report from the field.
    // 2000 is refused by the report, 0 gives no rows and "x" is no number. Each gives its own
    // message, and just 5 lets the button do its work.
    for (const char* count : {"2000", "0", "x", "5"}) {
        preview.findChild<QLineEdit*>("lines")->setFocus();
        PressKey(Qt::Key_A, Qt::ControlModifier);
        TypeText(count);
        Press("Count");
    }
    EXPECT_EQ(pressed, 1);
    EXPECT_THAT(answers.said, testing::ElementsAre("Too many lines", "No records to print", "\"x\" is not a number"));
}

TEST_F(PreviewTest, SettingsBeginWhereTheReportWantsIt)
{
    Entity report = lines;
    // Put in front of the lines, this field would have the focus if the first one were simply
    // taken.
    report.pages[0].fields.insert(report.pages[0].fields.begin(), {"Title :", "title", Start{""}});
    report.beginAt = "lines";
    Preview other(*db, report, screens);
    other.show();
    other.activateWindow();
    other.setFocus();
    // The second window must really be the active one before the focus is read, as the fixture's
    // preview is open too.
    QApplication::processEvents();
    EXPECT_EQ(Focused(), "lines");
}

// Reports are written in English, and some change their settings on the way.
TEST_F(PreviewTest, SettingsKeepTheLanguageOfTheScreen)
{
    const InLanguage marathi("MAR");
    Entity report = lines;
    // Begins with 0 lines, which alone would give no report. The one page counted below shows that
    // the 3 set by the report was used.
    report.pages = {{"Main", {{"Mode :", "mode", Codes{{"Yearly", "Y"}, {"Monthly", "M"}}, Start{"Y"}}, {"Lines :", "lines", Start{0}}}}};
    report.report = [](Row settings) {
        settings["lines"] = 3;
        return Make(settings);
    };
    Preview other(*db, report, screens);
    const auto* mode = other.findChild<QLineEdit*>();
    ASSERT_EQ(mode->text(), Tr("Yearly"));
    // Press looks in the fixture's preview, so the button of this one is found by hand, under its
    // translated text.
    for (QPushButton* button : other.findChildren<QPushButton*>())
        if (button->text() == Tr("&OK")) button->click();
    EXPECT_EQ(other.findChild<PageView*>()->Count(), 1);
    // The report has changed its settings by now, and the field must still show the mode in the
    // user's language.
    EXPECT_EQ(mode->text(), Tr("Yearly"));
}

TEST_F(PreviewTest, SettingsThatWouldScrollStandInTwoColumnsUntilThereIsAReport)
{
    Codes orders;
    for (int i = 0; i < 6; ++i) orders.push_back({"An order whose name is as long as a line " + QString::number(i), i});
    Fields boxes, fields;
    for (int i = 0; i < 4; ++i) boxes.push_back({"Order", "order" + QString::number(i), orders, Radio, Start{0}});
    for (int i = 0; i < 18; ++i) fields.push_back({"Amount :", "amount" + QString::number(i), Start{0}});
    // Two ways to be too tall for the window: four groups of six long choices, and eighteen plain
    // fields.
    for (const Fields& added : {boxes, fields}) {
        Entity report = lines;
        std::ranges::copy(added, std::back_inserter(report.pages[0].fields));
        Preview other(*db, report, screens);
        const auto* settings = other.findChild<ReportSettings*>();
        // Wide and narrow in turn, as the columns have to go back to one when the window shrinks
        // and come again when it grows. Two fit at 1280 but not at 1000.
        for (const int width : {1000, 1280, 1000, 1280}) {
            other.resize(width, 650);
            other.show();
            QApplication::processEvents();
            EXPECT_EQ(settings->width() > 2 * Form::WidthOfPanel(), width == 1280) << width;
        }
        for (QPushButton* button : other.findChildren<QPushButton*>())
            if (button->text() == "&OK") button->click();
        // The window is still 1280 wide here, so it is the report that takes the room back.
        EXPECT_LT(settings->width(), 2 * Form::WidthOfPanel());
    }
}

TEST_F(PreviewTest, EnterInASearchFindsTheNextMatchAndRunsNothing)
{
    Entity report = lines;
    report.pages[0].fields.push_back({"All", "plans",
                                      Tree{{"select PlanInternalNo, PlanName from InsurancePlan order by OrderNo",
                                            "select PlanInternalNo, PlanNo from InsurancePlan where PlanInternalNo in (:parent)"}},
                                      Start{everything}});
    Preview other(*db, report, screens);
    other.resize(1280, 650);
    ShowOnTop(other);
    auto* search = other.findChild<QLineEdit*>("edtSearch");
    search->setFocus();
    TypeText("jeevan");
    QStringList found;
    for (int i = 0; i < 3; ++i) {
        // Typing has already gone to the first match, so the entry is noted before each Enter
        // moves on to the next.
        found << other.findChild<QTreeWidget*>()->currentItem()->text(0);
        PressKey(Qt::Key_Return);
    }
    // The result is how many doubles were taken out. None means that each Enter reached an entry
    // with another name.
    EXPECT_EQ(found.removeDuplicates(), 0) << qPrintable(found.join(", "));
    EXPECT_TRUE(search->hasFocus());
    // Enter would make the report if it reached the OK button, and there would be pages.
    EXPECT_EQ(other.findChild<PageView*>()->Count(), 0);
}

TEST_F(PreviewTest, ATreeOfOptionsThatWouldScrollIsSeenWholeUntilThereIsAReport)
{
    std::vector<Option> groups;
    for (int group = 0; group < 12; ++group) {
        groups.push_back({"The options of group " + QString::number(group), "group" + QString::number(group)});
        // Each option gets a name of its own, such as option3_1 for the second one in the group
        // with number 3.
        for (int i = 0; i < 4; ++i) groups.back().below.push_back({"An option with its name", QString("option%1_%2").arg(group).arg(i)});
    }
    Entity report = lines;
    report.pages.push_back({"Sections", {OptionTree(groups)}});
    Preview other(*db, report, screens);
    other.resize(1280, 650);
    other.show();
    other.activateWindow();
    other.setFocus();
    QApplication::processEvents();
    // Turns from the first page of the settings to the one with the options, which would otherwise
    // be hidden and have nothing visible to measure.
    PressKey(Qt::Key_PageDown, Qt::ControlModifier);
    QApplication::processEvents();
    KeepPicture(other, "options");
    const auto boxes = other.findChildren<QCheckBox*>();
    // Twelve groups with a box each and four options below them: 12 * 5.
    EXPECT_EQ(boxes.size(), 60);
    // A box that is partly scrolled away or covered has a visible part smaller than itself.
    for (const QCheckBox* box : boxes) EXPECT_EQ(box->visibleRegion().boundingRect(), box->rect()) << qPrintable(box->objectName());

    for (QPushButton* button : other.findChildren<QPushButton*>())
        if (button->text() == "&OK") button->click();
    QApplication::processEvents();
    EXPECT_LT(other.findChild<ReportSettings*>()->width(), 2 * Form::WidthOfPanel());
}

TEST_F(PreviewTest, APrinterThatIsGone)
{
    Press("&OK");
    QPrinter printer;
    // Printing into a file needs no printer on the machine that runs the test.
    printer.setOutputFormat(QPrinter::PdfFormat);
    const QTemporaryDir folder;
    printer.setOutputFileName(folder.filePath("lines.pdf"));
    PrintPages(view.Pages(), printer);
    EXPECT_GT(QFileInfo(folder.filePath("lines.pdf")).size(), 1'000);
    printer.setOutputFileName("/no such folder/lines.pdf");
    // A printer that can't begin its work must end in an error, so that the user hears of it and
    // doesn't wait for paper.
    EXPECT_THROW(PrintPages(view.Pages(), printer), DatabaseError);
    QPrinter gone;
    // No printer of this name is expected to exist, as when one saved in the settings has since
    // been removed.
    gone.setPrinterName("Sold last year");
    EXPECT_THROW(PrintPages(view.Pages(), gone), DatabaseError);
}
