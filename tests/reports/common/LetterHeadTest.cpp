/*
 * Checks what stands at the head of a printed report and where. A letterhead is a row with a name
 * and a stored design, a list of placed texts and pictures; the tests write designs into that row,
 * lay out a report and measure the items of its first page. Upright paper follows the design,
 * while wide paper takes the name from the row. The places are given in millimetres, and those of
 * the printed items are divided by print::unitsPerMm to be compared with them.
 */
#include "core/LetterHead.h"
#include "ledger/Ledger.h"
#include "platform/entity/EntityModule.h"
#include "platform/print/Pages.h"
#include "reports/common/Frame.h"
#include "support/TestDatabase.h"
#include <gtest/gtest.h>

namespace {
// Where a text starts on the first page, in mm from the margin.
double LeftOf(const QString& text, QPageLayout::Orientation orientation)
{
    const print::Pages pages = print::LayOut(std::make_shared<print::Report>(reports::ListReport("Test", orientation, {})));
    // The whole text of an item has to match, so a text that was broken into two lines isn't found
    // under its full wording. Taking off the 8 mm of the margin makes the result comparable with
    // the left edge in a design.
    for (const print::Item& item : pages.pages[0].items)
        if (item.text == text) return item.box.left() / print::unitsPerMm - 8;
    // The failure is recorded without ending the test. The -1 then fails the caller's comparison
    // as well, as the places expected here are 0 or more and the tolerance is half a millimetre.
    ADD_FAILURE() << qPrintable(text) << " is missing";
    return -1;
}
}

class LetterHeads : public DatabaseTest {};
BOTH_ENGINES(LetterHeads);

TEST_P(LetterHeads, AnEmptyOneShowsTheAgency)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "S. V. Kulkarni"}});
    EXPECT_EQ(reports::LetterHeadName(*db), "S. V. Kulkarni");
    EXPECT_NEAR(LeftOf("S. V. Kulkarni", QPageLayout::Portrait), 0, 0.5);
    // An empty name falls back on the agency, but a table without a row doesn't: the report is
    // refused with an exception.
    db->Run("delete from LetterHead");
    EXPECT_THROW(reports::ListReport("Test", QPageLayout::Portrait, {}), DatabaseError);
}

TEST_P(LetterHeads, ANewDefaultOneHoldsAtOnce)
{
    ledger::Attach(*db);
    EntityModule letterhead(*db, LetterHead());
    letterhead.FormRefresh();
    letterhead.Set().Current()["LetterHeadName"] = "Festive";
    letterhead.Set().Current()["Name"] = "Kulkarni & Sons";
    letterhead.FormSave();
    EXPECT_EQ(reports::LetterHeadName(*db), "Kulkarni & Sons");
    // However many letterheads there are, one row alone may be the default. The save has to take
    // the mark from a former default in the same step.
    EXPECT_EQ(db->Int("select count(*) from LetterHead where IsDefault = 1"), 1);
}

TEST_P(LetterHeads, ADesignedOneStaysWhereItWasPut)
{
    print::Style bold{print::PaperFont(14, true), Qt::red};
    bold.font.setItalic(true);
    QImage logo(20, 10, QImage::Format_RGB32);
    logo.fill(Qt::blue);
    // Each object tries something that could get lost on the way through the stored text: a colour
    // with bold and italic, a line break and a '|' inside a text, a picture, and the mark of a
    // hidden object. The '|' matters because it also parts the fields of a stored font.
    const reports::LetterHeadObjects designed = {{"rplblName", {20, 2, 60, 8}, "Kulkarni & Sons", Qt::AlignLeft, bold},
                                                 {"rplblSubHeading", {100, 2, 60, 8}, "Advisors\nLife | Health", Qt::AlignLeft, bold},
                                                 {"rpImgLogo", {0, 0, 15, 10}, {}, Qt::AlignLeft, {}, logo},
                                                 {"rpmleaddress1", {0, 0, 50, 5}, "Secret", Qt::AlignRight, {}, {}, true}};
    const reports::LetterHeadObjects read = reports::ReadLetterHead(reports::LetterHeadText(designed));
    // The lines below index into what was read, so a wrong count has to end the test here.
    ASSERT_EQ(read.size(), designed.size());
    EXPECT_EQ(read[1].text, "Advisors\nLife | Health");
    EXPECT_EQ(read[0].place, designed[0].place);
    EXPECT_EQ(read[0].style.ink, QColor(Qt::red));
    EXPECT_EQ(read[0].style.font.pixelSize(), bold.font.pixelSize());
    EXPECT_TRUE(read[0].style.font.italic() && read[0].style.font.weight() == QFont::DemiBold);
    EXPECT_EQ(read[2].picture.size(), logo.size());
    EXPECT_TRUE(read[3].hidden);
    // Designs are kept with the height of the letters on the screen, too.
    EXPECT_EQ(reports::FontText(bold), "1|255|-18|" + bold.font.families()[0] + "|0|14|fsBold,fsItalic");

    // The row says "Kulkarni" and the design "Kulkarni & Sons", so the text that is found tells
    // which of the two was printed.
    db->Run("update LetterHead set Name = 'Kulkarni', LetterHeadTemplate = :design", {{"design", reports::LetterHeadText(designed).toUtf8()}});
    EXPECT_NEAR(LeftOf("Kulkarni & Sons", QPageLayout::Portrait), 20, 0.5);
    EXPECT_NEAR(LeftOf("Advisors", QPageLayout::Portrait), 100, 0.5);
    EXPECT_NEAR(LeftOf("Kulkarni", QPageLayout::Landscape), 20, 0.5) << "wide paper names the letterhead as it is now";
    // The subheading stood 100 mm from the margin on upright paper. On wide paper it moves to 8 *
    // 25.4 = 203.2 mm, while the name keeps its 20 mm.
    EXPECT_NEAR(LeftOf("Advisors", QPageLayout::Landscape), 8 * 25.4, 0.5) << "what stood right goes on standing there";
}

TEST_P(LetterHeads, NothingCoversWhatStandsBesideIt)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "S. V. Kulkarni"}});
    // The picture has the proportions of its place, 220 to 160 as 22 to 16, so it fills the place
    // and its left edge can be measured.
    QImage logo(220, 160, QImage::Format_RGB32);
    logo.fill(Qt::blue);
    const print::Style large{print::PaperFont(15, true)}, small{print::PaperFont(8)};
    const QString longName = "Venkatanarasimha Subrahmanyam & Sons";
    // The name may use 94 mm and the picture begins at 96, which leaves 2 mm between them. The
    // address has a width of 0 and is set to the right, beyond the picture.
    reports::LetterHeadObjects classic{{"rpImgLogo", {96, 0, 22, 16}, {}, Qt::AlignLeft, {}, logo},
                                       {"rplblName", {0, 0, 94, 7}, longName, Qt::AlignLeft, large},
                                       {"rplblSubHeading", {0, 7.5, 94, 4}, "Advisors", Qt::AlignLeft, small},
                                       {"rpmleAddress1", {120, 1, 0, 4}, "House 1", Qt::AlignRight, small}};
    // The design is captured by reference. Each call stores what it holds at that moment, so every
    // change to it below needs another call before the next print.
    const auto store = [&] {
        db->Run("update LetterHead set LetterHeadTemplate = :design", {{"design", reports::LetterHeadText(classic).toUtf8()}});
    };
    store();
    db->Run("update LetterHead set Name = :name", {{"name", longName}});
    for (const auto orientation : {QPageLayout::Portrait, QPageLayout::Landscape}) {
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(reports::ListReport("Test", orientation, {})));
        // A name broken in two would give one item with "Venkata" and another with "Sons", and the
        // count would be 2.
        int picture = 0, names = 0;
        for (const print::Item& item : pages.pages[0].items) {
            if (item.kind == print::Item::Picture) picture = item.box.left();
            names += item.text.contains("Venkata") || item.text.contains("Sons");
        }
        EXPECT_NEAR(picture / print::unitsPerMm - 8, 96, 0.5) << "the address stands at its right";
        EXPECT_EQ(names, 1) << "a long name stays on its line";
    }

    // Also one that just fits: its letters stand closer together than each by itself.
    const QString name = "Sou. Chandrakala Dattatray Deshpande";
    // Growing the name letter by letter, from 20 to all 36, passes the widths at which it just
    // fits. A second item on the page would mean that it was wrapped.
    for (qsizetype letters = 20; letters <= name.size(); ++letters) {
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(
            print::Report{.name = "Test",
                          .page = print::A4(),
                          .body = {reports::DesignedLetterHead({{"rplblName", {0, 0, 94, 7}, name.left(letters), Qt::AlignLeft, large}})}}));
        EXPECT_EQ(pages.pages[0].items.size(), 1u) << letters;
    }

    // At the right of a wide paper, too, the name ends before the margin.
    reports::LetterHeadObjects right{{"rplblName", {94, 0, 92, 7}, "Kulkarni", Qt::AlignRight, large}};
    // Storing works on the other variable, so the two designs change places for this part and
    // change back afterwards. The rest of the test goes on with the four objects.
    std::swap(classic, right);
    store();
    db->Run("update LetterHead set Name = 'Kulkarni'");
    const print::Pages wide = print::LayOut(std::make_shared<print::Report>(reports::ListReport("Test", QPageLayout::Landscape, {})));
    const auto atRight = std::ranges::find(wide.pages[0].items, "Kulkarni", &print::Item::text);
    // The next line reads through the iterator, which it may not do at the end of the list.
    ASSERT_NE(atRight, wide.pages[0].items.end());
    EXPECT_LE(atRight->box.right() / print::unitsPerMm, wide.report->page.paintRect().right() + 0.5);
    std::swap(classic, right);

    // Emptied, the name is the agency's on every paper, and below every letter.
    classic[1].text.clear();
    store();
    // Both the design and the row have to be emptied, as each kind of paper takes the name from a
    // different one of them.
    db->Run("update LetterHead set Name = ''");
    EXPECT_NEAR(LeftOf("S. V. Kulkarni", QPageLayout::Portrait), 0, 0.5);
    EXPECT_NEAR(LeftOf("S. V. Kulkarni", QPageLayout::Landscape), 0, 0.5);
    EXPECT_EQ(reports::LetterHeadName(*db), "S. V. Kulkarni");
}

// The style "Plain" has the first address in the middle and the second at the right.
TEST_P(LetterHeads, AddressesStandBesideEachOtherOrBelow)
{
    const print::Style small{print::PaperFont(8)};
    // Both addresses start 12 mm down and have a width of 0, so nothing in the design itself keeps
    // long ones apart.
    const auto plain = [&](const QString& first, const QString& second) {
        return reports::LetterHeadObjects{{"rpmleAddress1", {0, 12, 0, 4}, first, Qt::AlignHCenter, small},
                                          {"rpmleAddress2", {130, 12, 0, 4}, second, Qt::AlignRight, small}};
    };
    // Each pair of texts is compared once, by the order of the items in memory. The first is
    // widened by 1 mm on either side, so texts with less than that between them count as touching;
    // above and below nothing is added.
    const auto expectApart = [](const print::Report& report) {
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(report));
        const std::vector<print::Item>& items = pages.pages[0].items;
        for (const print::Item& a : items)
            for (const print::Item& b : items)
                if (&a < &b && a.kind == print::Item::Text && b.kind == print::Item::Text) {
                    EXPECT_FALSE(pages.InkOf(a).adjusted(-print::unitsPerMm, 0, print::unitsPerMm, 0).intersects(pages.InkOf(b)))
                        << qPrintable(a.text) << " and " << qPrintable(b.text);
                }
    };
    const QString house = "House No 115, Opp. St. Anne's Church, Subhash Nagar, Nashik-422007, Phone 0253 239156",
                  branch = "Branch: Shop No 5, Main Road, Panchavati, Nashik 422003";
    // The first pair has two long lines that compete for the width. In the second, two short lines
    // stand against a single one that is longer still.
    for (const auto& [first, second] :
         {std::pair(house, branch),
          {"House No 115\nNashik-422007", branch + ", Near Ganesh Temple, Opposite State Bank of India, Phone 0253 2512345"}}) {
        db->Run("update LetterHead set LetterHeadTemplate = :design", {{"design", reports::LetterHeadText(plain(first, second)).toUtf8()}});
        for (const auto orientation : {QPageLayout::Portrait, QPageLayout::Landscape}) expectApart(reports::ListReport("Test", orientation, {}));
    }
    // Nor does one that ends just before the other run on into it.
    for (qsizetype letters = 40; letters < house.size(); ++letters)
        expectApart({.name = "Test", .page = print::A4(), .body = {reports::DesignedLetterHead(plain(house.left(letters), branch))}});
}
