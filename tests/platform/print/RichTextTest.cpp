/*
 * Turns HTML into rich text and pages and checks what survives on the way. Some tests lay the HTML
 * out and look at the placed items, their boxes and styles; others edit the document through Qt's
 * cursors, save it, load it again and compare the result with the edit. Saving and loading is
 * often done twice, because a loss or an addition that grows with each round may not show after
 * the first. Tests of pictures and backgrounds join both ways and lay out what was saved.
 */
#include "platform/print/RichText.h"
#include "platform/print/writers/Write.h"
#include <QTemporaryDir>
#include <QTextBlock>
#include <QTextTable>

using namespace print;
using namespace testing;

namespace {
// The HTML becomes the sole block of an A4 report without header or footer, so the items found on
// the pages stem from it.
Pages Laid(const QString& html) { return LayOut(std::make_shared<const Report>(Report{.page = A4(), .body = {RichBlock(html.toUtf8())}})); }

std::vector<Item> ItemsOf(const Pages& pages, Item::Kind kind)
{
    std::vector<Item> items;
    for (const Page& page : pages.pages) std::ranges::copy_if(page.items, back_inserter(items), [&](const Item& item) { return item.kind == kind; });
    return items;
}
}

TEST(RichText, EveryWordIsPrintedOnceAndInsideTheMargins)
{
    QString words;
    // Each seventh word changes its style in the middle without a space, as in a bold "w" followed
    // by an italic "7", and must still come out as the one word "w7".
    for (int i = 0; i < 3000; ++i) words += QString(i % 7 ? "w%1 " : "<b>w</b><i>%1</i> ").arg(i);
    for (const QString frame :
         {"<p>%1</p>", "<p align=justify>%1</p>", "<ul><li>%1</li></ul>", "<table border=1><tr><td>%1</td><td></td></tr></table>"}) {
        const Pages pages = Laid(frame.arg(words));
        EXPECT_GT(pages.pages.size(), 1u);
        QString printed;
        for (const Item& item : ItemsOf(pages, Item::Text)) {
            // A null joint means that the item goes on where the last one ended, as between the
            // two halves of "w7"; otherwise a space is put back. Doubled spaces vanish in
            // simplified() below.
            printed += item.joint.isNull() ? item.text : ' ' + item.text;
            ASSERT_TRUE(QRect({}, pages.paper).marginsRemoved({440, 440, 440, 440}).contains(item.box.adjusted(0, 0, 1, 0))) << qPrintable(frame);
        }
        // Bullets are added by the layout and tags are not printed, so both are taken out. What
        // remains must be equal as a whole, which finds lost, doubled and exchanged words alike.
        EXPECT_EQ(printed.remove("•").simplified(), QString(words).remove(QRegularExpression("<.*?>")).simplified()) << qPrintable(frame);
    }
}

TEST(RichText, WritersKeepParagraphsStylesAndTables)
{
    const Pages pages =
        Laid("<p>Dear <b>Asha</b>,<br>thanks</p><table><tr><td>No</td><td>123</td></tr></table><p style='page-break-before:always'>End</p>");
    ASSERT_EQ(pages.pages.size(), 2u);
    // Both patterns also fix the order: the line break stays inside its paragraph, and the two
    // cells follow it one after the other.
    EXPECT_THAT(Html(pages, {0}).toStdString(),
                ContainsRegex("<p[^>]*><span[^>]*>Dear </span><span[^>]*>Asha</span>.*<br>thanks.*<td.*No.*<td.*123"));
    EXPECT_THAT(Rtf(pages, {0}).toStdString(), ContainsRegex(R"(\\b\\cf1 Asha.*\\line thanks.*No\}\\cell.*123\}\\cell)"));
}

TEST(RichText, ARowBeginsAPageIfTheTextOfItsCellDoes)
{
    const QString page = "<p style='page-break-before:always'>";
    // In the second case an empty paragraph before the table asks for a new page and so does the
    // text in the cell. Together they may turn the page once, hence two pages in both cases.
    for (const QString above : {"<p>a</p>", "<p>a</p><p style='-qt-paragraph-type:empty; page-break-before:always'><br></p>"}) {
        const Pages pages = Laid(above + "<table border=1><tr><td>" + page + "b</p></td><td>c</td></tr></table>");
        ASSERT_EQ(pages.pages.size(), 2u) << qPrintable(above);
        EXPECT_EQ(pages.pages[1].items[0].text, "b");
        // Both texts stand at the top of their page. Had the empty paragraph taken a line, "b"
        // would begin below the bottom of "a".
        EXPECT_LT(pages.pages[1].items[0].box.top(), pages.pages[0].items[0].box.bottom()) << "no empty line stands above it";
    }
}

TEST(RichText, ATableEndsWhereTheLinesDo)
{
    // The 2 is aligned right in a table of full width and the 3 in a plain paragraph, so their
    // right edges show where the table ends and where the lines do.
    const std::vector<Item> words =
        ItemsOf(Laid("<table width=100%><tr><td>1</td><td align=right>2</td></tr></table><p align=right>3</p>"), Item::Text);
    ASSERT_EQ(words.size(), 3u);
    EXPECT_NEAR(words[1].box.right(), words[2].box.right(), words[1].box.width()) << "but for the padding of its cell";
}

TEST(RichText, ATableStandsRightBesideTheTextAroundIt)
{
    const auto linesBetween = [](const QByteArray& middle) {
        const Pages pages = Laid("<p style='margin:0'>Above</p>" + middle + "<p style='margin:0'>Below</p>");
        int above = 0, below = 0, height = 0;
        for (const Item& item : pages.pages[0].items) {
            if (item.text == "Above") above = item.box.bottom(), height = item.box.height();
            if (item.text == "Below") below = item.box.top();
        }
        // The gap is measured in heights of a line and rounded, so small paddings don't count: one
        // line of table gives 1, and an additional empty paragraph beside it would give 2.
        return qRound(double(below - above) / height);
    };
    EXPECT_EQ(linesBetween("<table cellpadding=0 cellspacing=0><tr><td>1</td></tr></table>"), 1);
    EXPECT_EQ(linesBetween("<p style='-qt-paragraph-type:empty; margin:0'><br></p>"), 1) << "an empty line of the text stays";
}

TEST(RichText, ItemsKeepTagAndStyleThroughSaving)
{
    // The text ends in bold superscript, and the items inserted at its end have to take over that
    // style.
    const RichText text = LoadRichText("<p>Due <b><sup>on</sup></b></p>");
    QTextCursor cursor(text.get());
    cursor.movePosition(QTextCursor::End);
    // The first two items are equal and stand side by side, where Qt joins neighbouring text of
    // equal format; they must still be found as two. The third has quotes, markup and Devanagari
    // letters in its tag, which saving has to escape.
    for (const MergeItem& item : {MergeItem{"FUP", "DueDate"}, {"FUP", "DueDate"}, {"a \"<b>\" नाव", "a \"<b>\" नाव"}}) InsertMergeItem(cursor, item);
    const RichText again = LoadRichText(SaveRichText(*LoadRichText(SaveRichText(*text))));
    const std::vector<MergeItem> items = MergeItemsOf(*again);
    ASSERT_THAT(items, ElementsAre(Field(&MergeItem::tag, "DueDate"), Field(&MergeItem::caption, "FUP"), Field(&MergeItem::tag, "a \"<b>\" नाव")));
    // Filling from the last to the first leaves the text ahead of the filled item as it was, so
    // the places of the items still to come hold. The value looks like markup and must arrive as
    // plain letters.
    for (int i : {2, 1, 0}) FillMergeItem(*again, items[size_t(i)], "<i>");
    EXPECT_EQ(again->toPlainText(), "Due on<i><i><i>");
    // The block's end() lies behind its last piece of text, so one step back gives the value
    // filled in last.
    const QTextCharFormat last = (--again->begin().end()).fragment().charFormat();
    EXPECT_EQ(last.fontWeight(), QFont::Bold);
    EXPECT_EQ(last.verticalAlignment(), QTextCharFormat::AlignSuperScript);
    // A value that has been filled in keeps the style of its surroundings, but no underline,
    // colour or size of its own.
    EXPECT_FALSE(last.fontUnderline() || last.hasProperty(QTextFormat::ForegroundBrush) || last.hasProperty(QTextFormat::FontPointSize));
}

TEST(RichText, AnItemOfAListIsNoBolderThanItsWords)
{
    const RichText text = LoadRichText("<ul><li>One</li></ul>");
    QTextCursor cursor(text.get());
    cursor.movePosition(QTextCursor::End);
    QTextCharFormat large, bold;
    large.setFontPointSize(18);
    large.setBackground(Qt::yellow);
    bold = large;
    bold.setFontWeight(QFont::Bold);
    // The format given to the block is the one its bullet is drawn with. It is bold while only
    // "Premium:" is; if the weight were saved for the whole list item, "due" would inherit it on
    // loading.
    cursor.insertBlock(cursor.blockFormat(), bold);
    cursor.insertText("Premium:", bold);
    cursor.insertText(" due", large);
    const RichText again = LoadRichText(SaveRichText(*text));
    EXPECT_EQ(again->find("Premium").charFormat().fontWeight(), QFont::Bold);
    EXPECT_NE(again->find("due").charFormat().fontWeight(), QFont::Bold);
    EXPECT_EQ(again->find("due").charFormat().background(), QBrush(Qt::yellow));
    EXPECT_EQ(again->find("due").blockFormat().background(), QBrush()) << "only the words are marked, not the whole line";
    EXPECT_EQ(again->find("due").block().charFormat().fontPointSize(), 18) << "of its bullet or number";
}

TEST(RichText, KeepsLinesBesideATableAndTheSpaceInItsCells)
{
    const RichText text = LoadRichText("<table><tr><td>a</td><td>b</td></tr></table>");
    QTextBlockFormat line;
    // A block with this property is shown as a horizontal line, which is how Qt reads <hr>.
    line.setProperty(QTextFormat::BlockTrailingHorizontalRulerWidth, QTextLength(QTextLength::PercentageLength, 100));
    QTextCursor(text->lastBlock()).setBlockFormat(line);
    for (const char* word : {"a", "b"}) {
        QTextCursor top = text->find(word);
        // find() leaves the word selected. Splitting at the start of the selection puts an empty
        // line above the word within the same cell; in the second cell that line becomes a ruler.
        top.setPosition(top.selectionStart());
        top.insertBlock();
        if (*word == 'b') QTextCursor(top.block().previous()).setBlockFormat(line);
    }
    const RichText again = LoadRichText(SaveRichText(*LoadRichText(SaveRichText(*text))));
    // The table's first position must still be that of the empty line above "a", or the line was
    // lost.
    EXPECT_EQ(again->find("a").currentTable()->firstPosition(), again->find("a").block().previous().position());
    EXPECT_TRUE(again->find("b").block().previous().blockFormat().hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth));
    EXPECT_TRUE(again->lastBlock().blockFormat().hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth));

    const RichText other = LoadRichText("<table><tr><td>a</td></tr></table>");
    QTextBlockFormat page;
    page.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
    QTextCursor below(other->lastBlock());
    below.setBlockFormat(page);
    // The break stays with the empty paragraph right below the table, while "c" follows in a
    // paragraph without one. After two rounds it must be found exactly once, neither dropped nor
    // handed on to "c".
    below.insertBlock({});
    below.insertText("c");
    other->find("a").currentTable()->appendColumns(1);
    other->find("a").currentTable()->cellAt(0, 1).firstCursorPosition().createList(QTextListFormat::ListDisc);
    const QByteArray saved = SaveRichText(*LoadRichText(SaveRichText(*other)));
    EXPECT_EQ(saved.count("page-break-before"), 1);
    EXPECT_EQ(saved.count("<li"), 1) << "an empty item shows, too";
}

TEST(RichText, AnEmptyCellKeepsTheStyleOfWhatWillBeTypedThere)
{
    const RichText text = LoadRichText("<table><tr><td></td><td>b</td></tr></table>");
    QTextCursor cell = text->find("b").currentTable()->cellAt(0, 0).firstCursorPosition();
    QTextBlockFormat right;
    right.setAlignment(Qt::AlignRight);
    cell.setBlockFormat(right);
    QTextCharFormat large;
    large.setFontPointSize(18);
    // An empty cell has no text to carry a format, so the size is held by its block.
    cell.mergeBlockCharFormat(large);
    const RichText again = LoadRichText(SaveRichText(*LoadRichText(SaveRichText(*text))));
    cell = again->find("b").currentTable()->cellAt(0, 0).firstCursorPosition();
    EXPECT_TRUE(cell.blockFormat().alignment().testFlag(Qt::AlignRight));
    EXPECT_EQ(cell.charFormat().fontPointSize(), 18);
    // Whatever keeps the style may add no character to the text.
    EXPECT_EQ(again->toPlainText(), text->toPlainText());
}

TEST(RichText, ShowsOnlyPicturesThatItHolds)
{
    const QTemporaryDir folder;
    QImage picture(40, 20, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(folder.filePath("secret.png")));
    // Both addresses lead to a picture that really exists, so a loader that read files would show
    // it.
    const RichText text = LoadRichText(QString("<p><img src='%1'><img src='file://%1'>x</p>").arg(folder.filePath("secret.png")).toUtf8());
    QTextCursor cursor(text.get());
    InsertPicture(cursor, picture, 100);
    // One character for the inserted picture, one for "x" and one for the end of the paragraph,
    // which Qt counts too; nothing is left of the two references.
    EXPECT_EQ(text->characterCount(), 3);
    const Pages pages = Laid(QString::fromUtf8(SaveRichText(*text)));
    const std::vector<Item> shown = ItemsOf(pages, Item::Picture);
    ASSERT_EQ(shown.size(), 1u);
    // The sides keep the ratio of 40 to 20.
    EXPECT_EQ(shown[0].box.size(), QSize(600, 300));
    EXPECT_EQ(pages.PictureOf(shown[0]).pixelColor(1, 1), QColor(Qt::red));
}

TEST(RichText, TheBackgroundIsKeptAndColoursEveryPage)
{
    const RichText edited = LoadRichText("<body bgcolor=\"#ffeecc\">" + QByteArray("<p>Line</p>").repeated(100));
    edited->setDocumentMargin(12);
    const Pages pages = Laid(QString::fromUtf8(SaveRichText(*edited)));
    EXPECT_GT(pages.pages.size(), 1u);
    for (const Page& page : pages.pages) {
        // The ground is the first item of a page and as large as the paper; the margin set above
        // must not make it smaller.
        EXPECT_EQ(page.items.at(0).box.size(), pages.paper);
        EXPECT_EQ(pages.styles[page.items.at(0).style].ground, QColor("#ffeecc"));
    }
}

TEST(RichText, APagePictureStandsBehindEveryPageAndNotInTheCells)
{
    QImage picture(600, 300, QImage::Format_RGB32);
    picture.fill(Qt::green);
    const RichText edited = LoadRichText("<table border=1><tr><td>Cell</td></tr></table>" + QByteArray("<p>Line</p>").repeated(100));
    SetPagePicture(*edited, picture);
    const QByteArray saved = SaveRichText(*LoadRichText(SaveRichText(*edited)));
    // The picture belongs to the page as a whole, so it is written once and not again for the
    // table or its cell.
    EXPECT_EQ(saved.count("background="), 1);
    const Pages pages = Laid(QString::fromUtf8(saved));
    EXPECT_GT(pages.pages.size(), 1u);
    for (const Page& page : pages.pages) {
        EXPECT_EQ(page.items.at(0).kind, Item::Paper);
        EXPECT_EQ(page.items.at(0).box.size(), pages.paper);
        EXPECT_EQ(pages.PictureOf(page.items.at(0)).pixelColor(1, 1), QColor(Qt::green));
    }
    EXPECT_FALSE(Html(pages, {0}).contains("<img"));
}
