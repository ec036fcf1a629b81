/*
 * Drives the rich text editor as a user would, by menu entries, keys and dialogs, and checks the
 * letter that comes out. Most tests build an editor from a little HTML, act on it and load what
 * Saved returns, so that they judge the stored letter and not only the one on screen. What has to
 * happen while a window is open is handed to InNextWindow first, and the call that opens the
 * window follows. Clipboard and list tests often use a bare RichTextEdit, which needs no menus.
 */
#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "platform/forms/look/Look.h"
#include "support/Keys.h"
#include <QAction>
#include <QClipboard>
#include <QColorDialog>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QStringEncoder>
#include <QTemporaryDir>
#include <QTest>
#include <QTextList>
#include <QTextTable>

namespace {
// Keeps order and duplicates: an item that stands twice in the letter gives its tag twice, which
// shows whether copying worked.
QStringList TagsOf(const QByteArray& html)
{
    QStringList tags;
    for (const print::MergeItem& item : print::MergeItemsOf(*print::LoadRichText(html))) tags << item.tag;
    return tags;
}

// Takes the first entry whose text is exactly the command, ampersand included. Where several menus
// have an entry of the same text, pass the menu itself. A missing entry ends only this function,
// so the test goes on after the failure.
void Choose(QObject& menu, const QString& command)
{
    const QList<QAction*> actions = menu.findChildren<QAction*>();
    const auto found = std::ranges::find(actions, command, &QAction::text);
    ASSERT_NE(found, actions.end()) << qPrintable(command);
    (*found)->trigger();
}
}

TEST(RichViewEditor, AMergeItemStaysWholeThroughDeleteUndoPasteAndSaving)
{
    ApplyLook(*qApp);
    TfrmRichViewEditor editor("Editor", "<p>Sum:</p>", {{"Sum &Assured", "SumAssured"}});
    const auto* edit = editor.findChild<RichTextEdit*>();
    // The steps run once Edit has opened the window. Escape at their end closes it, and Edit still
    // returns the changed letter.
    InNextWindow([&] {
        PressKey(Qt::Key_End);
        Choose(editor, "Sum &Assured");
        TypeText("x");
        PressKey(Qt::Key_Q, Qt::AltModifier);    // nothing has this letter
        // Steps back over the "x", so the cursor stands right behind the merge item. One Backspace
        // must then take the whole item and nothing else.
        PressKey(Qt::Key_Left);
        PressKey(Qt::Key_Backspace);
        EXPECT_EQ(edit->toPlainText(), "Sum:x");
        PressKey(Qt::Key_Z, Qt::ControlModifier);
        EXPECT_EQ(TagsOf(edit->Saved()), QStringList{"SumAssured"});
        // Everything is copied and pasted behind itself, so the restored item must come out twice.
        PressKey(Qt::Key_A, Qt::ControlModifier);
        PressKey(Qt::Key_C, Qt::ControlModifier);
        PressKey(Qt::Key_End);
        PressKey(Qt::Key_V, Qt::ControlModifier);
        KeepPicture(editor, "rich-editor");
        PressKey(Qt::Key_Escape);
    });
    const QByteArray saved = editor.Edit();
    EXPECT_EQ(TagsOf(saved), QStringList({"SumAssured", "SumAssured"}));
    // A merge item is a single object character in the plain text, shown here as "#".
    EXPECT_EQ(print::LoadRichText(saved)->toPlainText().replace(QChar::ObjectReplacementCharacter, '#'), "Sum:#xSum:#x");
    // The name in braces is the menu text without its ampersand.
    EXPECT_THAT(saved.toStdString(), testing::HasSubstr("{Sum Assured}"));
}

TEST(RichViewEditor, TabGoesFromCellToCellOfATable)
{
    TfrmRichViewEditor editor("Editor", "<table><tr><td colspan=2></td></tr><tr><td></td><td></td></tr></table><p></p>");
    const auto* edit = editor.findChild<RichTextEdit*>();
    InNextWindow([&] {
        // The table need not begin at the very start of the document, so the cursor goes right
        // until it is inside. Without a table the loop would not end.
        PressKey(Qt::Key_Home, Qt::ControlModifier);
        while (!edit->textCursor().currentTable()) PressKey(Qt::Key_Right);
        // There are only three cells: "a" goes into the wide one, "b" and "c" into those below.
        // Tab in the last cell stays there, so "d" follows "c".
        for (const char* text : {"a", "b", "c", "d"}) {
            TypeText(text);
            PressKey(Qt::Key_Tab);
        }
        // Going back from the last cell puts the cursor before the "b", hence "eb".
        PressKey(Qt::Key_Backtab, Qt::ShiftModifier);
        TypeText("e");
        EXPECT_EQ(edit->toPlainText().simplified(), "a eb cd");
        PressKey(Qt::Key_Escape);
    });
    editor.Edit();
}

TEST(RichViewEditor, ABorderAndTheRulersIndentAreSavedWithTheParagraph)
{
    TfrmRichViewEditor editor("Editor", "<p>One</p><p>Two <a href=\"field:Term\">{Term}</a></p><p>Three</p>");
    editor.show();
    // The positions of the ruler and the text area are read below, so the layout has to be done
    // first.
    QCoreApplication::processEvents();
    auto* edit = editor.findChild<RichTextEdit*>();
    const QString before = edit->toPlainText();
    edit->moveCursor(QTextCursor::NextBlock);
    auto* ruler = editor.findChild<QWidget*>("ruler");
    const QPoint leftMarker(edit->viewport()->x() + 12, ruler->height() - 2);
    QTest::mousePress(ruler, Qt::LeftButton, {}, leftMarker);
    // Dragged 50 pixels to the right, which must arrive as a left margin of 50 in the saved
    // paragraph.
    QTest::mouseRelease(ruler, Qt::LeftButton, {}, leftMarker + QPoint(50, 0));
    Choose(editor, "B&order");
    KeepPicture(editor, "rich-editor-border");

    const print::RichText saved = print::LoadRichText(edit->Saved());
    EXPECT_TRUE(saved->find("Two").currentTable());
    EXPECT_EQ(saved->find("Two").blockFormat().leftMargin(), 50);
    EXPECT_FALSE(saved->find("Three").currentTable());
    // The same entry takes the border off again. The text must be as before, and the merge item
    // must have survived both changes.
    Choose(editor, "B&order");
    EXPECT_FALSE(edit->textCursor().currentTable());
    EXPECT_EQ(edit->toPlainText(), before);
    EXPECT_EQ(TagsOf(edit->Saved()), QStringList{"Term"});
}

TEST(RichViewEditor, ACellLosesOneLineOfTheGridAndItsNeighbourTheSame)
{
    TfrmRichViewEditor editor("Editor", "<table border=1><tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table>");
    editor.show();
    auto* edit = editor.findChild<RichTextEdit*>();
    edit->setTextCursor(edit->document()->find("a"));
    Choose(editor, "&Bottom");
    KeepPicture(editor, "rich-editor-cells");

    // Gives the cells a, b, c and d in this order, each as four digits for top, right, bottom and
    // left. "1101" is a cell without its bottom line.
    const auto lines = [&] {
        const print::RichText saved = print::LoadRichText(edit->Saved());
        const QTextTable& table = *saved->find("a").currentTable();
        // The lines now belong to the single cells. A border left on the table as well would draw
        // the removed one again.
        EXPECT_EQ(table.format().border(), 0);
        QStringList sides;
        for (const auto& [row, column] : {std::pair(0, 0), {0, 1}, {1, 0}, {1, 1}}) {
            const QTextTableCellFormat cell = table.cellAt(row, column).format().toTableCellFormat();
            sides << QString("%1%2%3%4").arg(cell.topBorder()).arg(cell.rightBorder()).arg(cell.bottomBorder()).arg(cell.leftBorder());
        }
        return sides;
    };
    // The line between a and c belongs to both, so a loses its bottom and c its top, while b and d
    // keep all four.
    EXPECT_EQ(lines(), QStringList({"1101", "1111", "0111", "1111"}));
    // One undo must be enough to turn the lines of the cells back into the border of the table.
    edit->undo();
    EXPECT_EQ(edit->document()->find("a").currentTable()->format().border(), 1);
    Choose(editor, "&Row");
    Choose(editor, "&Bottom");
    EXPECT_EQ(lines(), QStringList({"1101", "1101", "0111", "0111"})) << "of all cells that are selected";
}

// Whoever copies cells or a picture offers the other kind as well.
TEST(RichViewEditor, CellsArePastedAsATableAndPicturesAsPictures)
{
    // Both rounds offer HTML, text and a picture at once, so the HTML has to decide: a table wins
    // over the picture, but a mere image tag does not.
    for (const auto& [html, isTable] :
         {std::pair("<table><tr><td>Premium</td></tr></table>", true), {"<img src='https://a.example/b.png'>", false}}) {
        auto* copied = new QMimeData;
        copied->setHtml(html);
        copied->setText("Premium");
        copied->setImageData(QImage(20, 10, QImage::Format_RGB32));
        // The clipboard takes ownership of the data, which is why each round makes a new object
        // and deletes none.
        QGuiApplication::clipboard()->setMimeData(copied);
        RichTextEdit edit;
        edit.paste();
        EXPECT_EQ(edit.toPlainText().contains("Premium"), isTable);
        EXPECT_EQ(edit.Saved().contains("<img"), !isTable);
    }
    // A table without a word in it is still a table and must not be passed over as empty.
    auto* emptyTable = new QMimeData;
    emptyTable->setHtml("<table><tr><td></td></tr></table>");
    QGuiApplication::clipboard()->setMimeData(emptyTable);
    RichTextEdit edit;
    edit.paste();
    EXPECT_TRUE(edit.Saved().contains("<table"));
    edit.selectAll();
    edit.copy();
    EXPECT_EQ(QGuiApplication::clipboard()->text().trimmed(), "");
}

TEST(RichViewEditor, AListIsPastedIntoTheEmptyLineAndNotBelowIt)
{
    RichTextEdit edit;
    edit.Load("<ul><li>a</li><li>b</li></ul><p style='-qt-paragraph-type:empty'><br></p>");
    QTextCursor items(edit.document());
    // find returns a cursor with the match selected, and its position is the end of the match. The
    // selection therefore runs from the start of the letter to behind "b".
    items.setPosition(edit.document()->find("b").position(), QTextCursor::KeepAnchor);
    edit.setTextCursor(items);
    edit.copy();
    edit.moveCursor(QTextCursor::End);
    edit.paste();
    // Four paragraphs and no empty one among them: the first pasted item has taken over the empty
    // line.
    EXPECT_EQ(edit.toPlainText(), "a\nb\na\nb");
    EXPECT_TRUE(edit.textCursor().currentList());
}

TEST(RichViewEditor, TheEndOfAnItemCanBeCopied)
{
    RichTextEdit edit;
    edit.Load("<ul><li>a</li><li>b</li></ul>");
    QTextCursor end = edit.document()->find("a");
    // Position 1 is behind "a" and 2 is before "b", so only the break between the items is
    // selected. Pasting it over itself must not pull "b" into the item above or change its text.
    end.setPosition(1);
    end.setPosition(2, QTextCursor::KeepAnchor);
    edit.setTextCursor(end);
    edit.copy();
    edit.paste();
    EXPECT_EQ(edit.document()->find("b").block().text(), "b");
}

TEST(RichViewEditor, ATableBelowTheEndOfAnItemIsCopiedWithIt)
{
    RichTextEdit edit;
    edit.Load("<ul><li>a</li></ul><table><tr><td>cell</td></tr></table>");
    QTextCursor end(edit.document());
    // From behind "a" to the end, so the selection begins inside a list item and ends below the
    // table. Cutting and pasting it must bring back a real table and not just the word.
    end.setPosition(1);
    end.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
    edit.setTextCursor(end);
    edit.cut();
    edit.paste();
    EXPECT_TRUE(edit.document()->find("cell").currentTable());
}

TEST(RichViewEditor, ALinkKeepsTheTextAndItsItems)
{
    Answers answers;
    answers.text = "https://lic.example";
    TfrmRichViewEditor editor("Editor", "<p>Dear <a href=\"field:PrintName\">{Name}</a>, look here</p>");
    auto* edit = editor.findChild<RichTextEdit*>();
    edit->selectAll();
    Choose(editor, "&Hyperlink...");
    // The object character is plain text here, with no merge item behind it. It must not be saved
    // as one, so the only tag is still PrintName.
    edit->insertPlainText(QString(" \uFFFC and there"));
    const QByteArray saved = edit->Saved();
    EXPECT_EQ(TagsOf(saved), QStringList{"PrintName"});
    const print::RichText text = print::LoadRichText(saved);
    EXPECT_EQ(text->toPlainText().remove(QChar::ObjectReplacementCharacter), "Dear , look here  and there");
    EXPECT_TRUE(text->find("look").charFormat().isAnchor());
    // Typed directly behind the link, yet not part of it.
    EXPECT_FALSE(text->find("there").charFormat().isAnchor());
}

// Whatever is typed after an insertion is a paragraph of its own, or plain text, and is saved.
TEST(RichViewEditor, TextGoesOnAfterALineAndAfterALink)
{
    Answers answers;
    answers.text = "https://lic.example";
    TfrmRichViewEditor editor("Editor", "<p>One</p>");
    editor.show();
    auto* edit = editor.findChild<RichTextEdit*>();
    edit->moveCursor(QTextCursor::End);
    Choose(editor, "Horizontal &Line");
    // Lands in a paragraph below the line: block 0 is "One", block 1 the line and block 2 the new
    // text.
    edit->insertPlainText("Two ");
    // Nothing is selected, so the address itself becomes the text of the link.
    Choose(editor, "&Hyperlink...");
    edit->insertPlainText(" three");
    const print::RichText saved = print::LoadRichText(edit->Saved());
    EXPECT_EQ(saved->toPlainText(), "One\n\nTwo https://lic.example three");
    EXPECT_TRUE(saved->findBlockByNumber(1).blockFormat().hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth));
    EXPECT_TRUE(saved->find("example").charFormat().isAnchor());
    EXPECT_FALSE(saved->find("three").charFormat().isAnchor());

    // Now the cursor is on the line itself. Only that the words are saved is checked, not where
    // they end up.
    edit->setTextCursor(QTextCursor(edit->document()->findBlockByNumber(1)));
    edit->insertPlainText("on the line");
    EXPECT_TRUE(print::LoadRichText(edit->Saved())->toPlainText().contains("on the line"));
}

TEST(RichViewEditor, OnlyTheParagraphThatWasToldToBeginsANewPage)
{
    TfrmRichViewEditor editor("Editor", "<p>One</p>");
    const auto* edit = editor.findChild<RichTextEdit*>();
    InNextWindow([&] {
        Choose(editor, "Begins a New &Page");
        // The paragraph begun behind "a" could easily inherit the page break along with the rest
        // of the format. Then the property would be counted twice.
        PressKey(Qt::Key_End);
        EnterText("a");
        TypeText("b");
        PressKey(Qt::Key_Escape);
    });
    editor.Edit();
    EXPECT_EQ(edit->Saved().count("page-break-before"), 1);
}

TEST(RichViewEditor, EnterKeepsTheStyleAndReplacesWhatIsSelected)
{
    TfrmRichViewEditor editor(
        "Editor", "<p><b>Dear <a href=\"field:PrintName\">{Name}</a></b></p><p style='-qt-paragraph-type:empty'><br></p><ul><li>a</li></ul>");
    auto* edit = editor.findChild<RichTextEdit*>();
    InNextWindow([&] {
        PressKey(Qt::Key_End);
        // Enter twice behind the merge item puts "b" into block 2, and it must be bold like the
        // greeting.
        EnterText("");
        EnterText("");
        TypeText("b");
        PressKey(Qt::Key_End, Qt::ControlModifier);
        EnterText("");
        // The second Enter falls on an empty item and ends the list instead of adding another
        // item, so "c" is an ordinary paragraph.
        EnterText("");
        TypeText("c");
        EXPECT_EQ(edit->document()->find("b").blockNumber(), 2);
        EXPECT_EQ(edit->document()->find("b").charFormat().fontWeight(), QFont::Bold);
        EXPECT_FALSE(edit->document()->find("c").currentList());
        QTextCursor selection = edit->document()->find("b");
        // Selects "b" together with the break behind it. Enter replaces both by one new break, so
        // three empty paragraphs remain between "Dear" and "a".
        selection.movePosition(QTextCursor::NextBlock, QTextCursor::KeepAnchor);
        edit->setTextCursor(selection);
        EnterText("");
        PressKey(Qt::Key_Escape);
    });
    const QByteArray saved = editor.Edit();
    EXPECT_EQ(TagsOf(saved), QStringList{"PrintName"});
    EXPECT_EQ(print::LoadRichText(saved)->toPlainText().remove(QChar::ObjectReplacementCharacter), "Dear \n\n\n\na\nc");
}

TEST(RichViewEditor, ChangesAllCellsThatAreSelected)
{
    TfrmRichViewEditor editor("Editor", "<table border=1><tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></table>");
    editor.show();
    auto* edit = editor.findChild<RichTextEdit*>();
    edit->setTextCursor(edit->document()->find("a"));
    Choose(editor, "&Row");
    Choose(editor, "Alig&n Cell Bottom");
    Choose(editor, "&Bullets");
    const print::RichText saved = print::LoadRichText(edit->Saved());
    const QTextTable& table = *saved->find("a").currentTable();
    // Row 0 must have changed in both cells. The cell below stands for those that were not
    // selected.
    for (const auto& [row, column] : {std::pair(0, 0), {0, 1}, {1, 0}}) {
        EXPECT_EQ(table.cellAt(row, column).format().verticalAlignment() == QTextCharFormat::AlignBottom, row == 0) << row << column;
        EXPECT_EQ(table.cellAt(row, column).firstCursorPosition().currentList() != nullptr, row == 0) << row << column;
    }
    edit->setTextCursor(edit->document()->find("a"));
    Choose(editor, "C&olumn");
    Choose(editor, "C&hange Case");
    EXPECT_EQ(edit->toPlainText().simplified(), "A b C d");
    // Works on the same selection as before, without choosing the column again. Had it been lost,
    // "A" and "C" would stay capitals.
    Choose(editor, "C&hange Case");
    EXPECT_EQ(edit->toPlainText().simplified(), "a b c d") << "of the cells that are still selected";
    // A selected row touches every column, and a selected column every row, so each pair deletes
    // the whole table. A single undo must bring it all back.
    for (const auto& [part, command] : {std::pair("&Row", "Delete &Column"), {"C&olumn", "&Delete Row"}}) {
        edit->setTextCursor(edit->document()->find("a"));
        Choose(editor, part);
        Choose(editor, command);
        EXPECT_EQ(edit->toPlainText().simplified(), "") << command;
        edit->undo();
        EXPECT_EQ(edit->toPlainText().simplified(), "a b c d");
    }
}

TEST(RichViewEditor, AListThroughATableIsOneOfItsOwnInEachCell)
{
    TfrmRichViewEditor editor("Editor", "<p>a</p><table><tr><td>b</td><td>c</td></tr></table><p>d</p>");
    auto* edit = editor.findChild<RichTextEdit*>();
    edit->selectAll();
    Choose(editor, "&Numbering");
    const print::RichText saved = print::LoadRichText(edit->Saved());
    for (const char* item : {"a", "b", "c", "d"}) {
        const QTextBlock block = saved->find(item).block();
        // Stops the test when the item is in no list, as the next check uses the list.
        ASSERT_TRUE(block.textList()) << item;
        // Each item is the first of its list, even "d", which does not go on from "a" across the
        // table.
        EXPECT_EQ(block.textList()->itemText(block), "1.") << item;
    }
}

TEST(RichViewEditor, ALineIsTakenAwayFromAboveAndBelow)
{
    for (const Qt::Key key : {Qt::Key_Delete, Qt::Key_Backspace}) {
        RichTextEdit edit;
        edit.Load("<p align=right>a</p><hr><p align=right>b</p>");
        // Block 1 is the line and block 2 the paragraph below it. Delete is pressed on the line
        // itself, Backspace at the start of "b".
        edit.setTextCursor(QTextCursor(edit.document()->findBlockByNumber(key == Qt::Key_Delete ? 1 : 2)));
        QTest::keyClick(&edit, key);
        EXPECT_FALSE(edit.Saved().contains("<hr")) << key;
        // Only the line goes. Its paragraph stays behind empty, and "a" and "b" are not joined.
        EXPECT_EQ(edit.toPlainText(), "a\n\nb") << key;
    }
}

TEST(RichViewEditor, PassingTheSizeOfTheFontChangesNothing)
{
    const QByteArray html = "<p><span style='font-size:18pt'>Large</span> <span style='font-size:9pt'>small</span></p>";
    TfrmRichViewEditor editor("Editor", html);
    InNextWindow([&] {
        PressKey(Qt::Key_A, Qt::ControlModifier);
        // The selection has two sizes, but a box holds one value. A box that applied it when the
        // focus moves on would give all the text the same size.
        for (QComboBox* box : editor.findChildren<QComboBox*>()) box->setFocus();
        PressKey(Qt::Key_Escape);
    });
    // Compared byte by byte, so a letter nobody changed must come back exactly as it was given.
    EXPECT_EQ(editor.Edit(), html);
}

TEST(RichViewEditor, NumbersGoOnFromTheListAbove)
{
    TfrmRichViewEditor editor("Editor", "<p>a</p><p>b</p><p>c</p>");
    auto* edit = editor.findChild<RichTextEdit*>();
    // "b" is numbered between two items of the list, so it has to rejoin them as the second. A
    // list of its own would give it the number 0 again.
    for (const char* paragraph : {"a", "b", "c", "b", "b"}) {    // "b" is taken out and put back.
        edit->setTextCursor(edit->document()->find(paragraph));
        Choose(editor, "&Numbering");
    }
    const print::RichText saved = print::LoadRichText(edit->Saved());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(saved->findBlockByNumber(i).textList()->itemNumber(saved->findBlockByNumber(i)), i);
}

TEST(RichViewEditor, AnOpenedFileBringsTheBackgroundOfItsPages)
{
    const QTemporaryDir folder;
    const QString name = folder.filePath("a.html");
    QFile file(name);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("<body bgcolor=yellow><p>Opened</p></body>");
    // Closed before the editor opens it, so that all of the content has been written.
    file.close();
    TfrmRichViewEditor editor("Editor", "<p>Before</p>");
    editor.show();
    const auto* edit = editor.findChild<RichTextEdit*>();
    InNextWindow([&] {
        auto* dialog = qobject_cast<QFileDialog*>(TopWindow());
        dialog->findChild<QLineEdit*>()->setText(name);
        // accept is protected in QFileDialog but public in QDialog. Called through the base it
        // still reaches the override, as it is virtual.
        static_cast<QDialog*>(dialog)->accept();
    });
    Choose(editor, "&Open...");
    EXPECT_EQ(edit->toPlainText(), "Opened");
    EXPECT_TRUE(edit->Saved().contains("bgcolor=\"#ffff00\"")) << edit->Saved().toStdString();
    // A new letter must not keep the background of the file that was open before.
    Choose(editor, "&New");
    EXPECT_FALSE(edit->Saved().contains("bgcolor"));
}

TEST(RichViewEditor, ATextOfAnotherProgramKeepsItsLetters)
{
    const QTemporaryDir folder;
    // The two Unicode files begin with a byte order mark. The windows-1252 file has none, and its
    // apostrophe is a single byte that is not valid UTF-8, so the encoding has to be found from
    // the content.
    for (const auto& [encoding, text] : {std::pair("UTF-8", "प्रिय ग्राहक"), {"UTF-16", "प्रिय ग्राहक"}, {"windows-1252", "It’s due"}}) {
        QFile file(folder.filePath(encoding + QString(".txt")));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        const QByteArray bytes = QStringEncoder(encoding, QStringEncoder::Flag::WriteBom)(QString(text));
        file.write(bytes);
        file.close();
        TfrmRichViewEditor editor("Editor", "");
        editor.show();
        InNextWindow([&] {
            auto* dialog = qobject_cast<QFileDialog*>(TopWindow());
            dialog->findChild<QLineEdit*>()->setText(file.fileName());
            static_cast<QDialog*>(dialog)->accept();
        });
        Choose(editor, "&Open...");
        EXPECT_EQ(editor.findChild<RichTextEdit*>()->toPlainText(), text) << encoding;
    }
}

TEST(RichViewEditor, ALineTakesThePlaceOfTheSelectionAlone)
{
    TfrmRichViewEditor editor("Editor", "<p align=right>One two</p><p>three</p><p>four</p>");
    auto* edit = editor.findChild<RichTextEdit*>();
    QTextCursor selection = edit->document()->find("two");
    // Drops the selection of the match and puts the anchor before "two". The next call extends it
    // over "three" up to the start of "four".
    selection.setPosition(selection.selectionStart());
    selection.setPosition(edit->document()->find("four").selectionStart(), QTextCursor::KeepAnchor);
    edit->setTextCursor(selection);
    Choose(editor, "Horizontal &Line");
    const print::RichText saved = print::LoadRichText(edit->Saved());
    // The line is the empty paragraph in the middle. "One " keeps its blank and its alignment, and
    // "four" is not touched.
    EXPECT_EQ(saved->toPlainText(), "One \n\nfour");
    EXPECT_TRUE(saved->begin().blockFormat().alignment().testFlag(Qt::AlignRight));
}

TEST(RichViewEditor, ABorderAroundAnItemAddsNoEmptyOne)
{
    TfrmRichViewEditor editor("Editor", "<p>One</p><ul><li>Two</li></ul><p>Three</p>");
    auto* edit = editor.findChild<RichTextEdit*>();
    const QString before = edit->toPlainText();
    edit->setTextCursor(edit->document()->find("Two"));
    Choose(editor, "B&order");
    // Only the paragraph "Two" may be in a list. An empty paragraph left in the list beside the
    // table would show up as an extra bullet.
    for (QTextBlock block = edit->document()->begin(); block.isValid(); block = block.next())
        EXPECT_EQ(block.textList() != nullptr, block.text() == "Two") << block.blockNumber();
    // The item must be the very first thing in the cell, with no empty paragraph above it.
    EXPECT_EQ(edit->document()->find("Two").currentTable()->firstPosition(), edit->document()->find("Two").selectionStart());
    Choose(editor, "B&order");
    EXPECT_EQ(edit->toPlainText(), before);
}

TEST(RichViewEditor, AnotherColourLeavesNothingOfTheOldOne)
{
    const QByteArray html = "<p style='background-color:yellow'>Line</p><table><tr><td bgcolor=yellow>a<span style='background-color:red'>b</span>"
                            "</td></tr></table>";
    TfrmRichViewEditor editor("Editor", html);
    editor.show();
    auto* edit = editor.findChild<RichTextEdit*>();
    const QList<QMenu*> menus = editor.findChildren<QMenu*>();
    for (const auto& [menu, text] : {std::pair("&Paragraph", "Line"), {"&Table", "a"}}) {
        edit->setTextCursor(edit->document()->find(text));
        // Types the selected word over itself. Nothing is selected afterwards, and the letters are
        // new ones, which must not hold on to the old colour either.
        edit->insertPlainText(text);
        InNextWindow([] {
            qobject_cast<QColorDialog*>(TopWindow())->setCurrentColor(Qt::blue);
            PressKey(Qt::Key_Return);
        });
        // Looked up within its own menu, because the paragraph and the table menu both have an
        // entry of this text.
        Choose(**std::ranges::find(menus, menu, &QMenu::title), "&Fill Color...");
    }
    const QByteArray saved = edit->Saved();
    // The red behind "b" was set on the letters themselves and stays. Only the yellow of the
    // paragraph and of the cell gives way to blue.
    EXPECT_TRUE(saved.contains("#0000ff") && saved.contains("#ff0000"));
    EXPECT_FALSE(saved.contains("#ffff00")) << saved.toStdString();
}
