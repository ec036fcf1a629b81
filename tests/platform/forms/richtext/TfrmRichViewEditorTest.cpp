#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "support/Keys.h"
#include <QAction>
#include <QTest>
#include <QTextTable>

namespace {
QStringList TagsOf(const QByteArray& html)
{
    QStringList tags;
    for (const print::MergeItem& item : print::MergeItemsOf(*print::LoadRichText(html))) tags << item.tag;
    return tags;
}
}

TEST(RichViewEditor, AMergeItemStaysWholeThroughDeleteUndoPasteAndSaving)
{
    TfrmRichViewEditor editor("Editor", "<p>Sum:</p>", {{"Sum Assured", "SumAssured"}});
    const auto* edit = editor.findChild<RichTextEdit*>();
    InNextWindow([&] {
        PressKey(Qt::Key_End);
        editor.InsertMergeField("Sum &Assured", "SumAssured");
        TypeText("x");
        PressKey(Qt::Key_Left);
        PressKey(Qt::Key_Backspace);
        EXPECT_EQ(edit->toPlainText(), "Sum:x");
        PressKey(Qt::Key_Z, Qt::ControlModifier);
        EXPECT_EQ(TagsOf(edit->Saved()), QStringList{"SumAssured"});
        PressKey(Qt::Key_A, Qt::ControlModifier);
        PressKey(Qt::Key_C, Qt::ControlModifier);
        PressKey(Qt::Key_End);
        PressKey(Qt::Key_V, Qt::ControlModifier);
        KeepPicture(editor, "rich-editor");
        PressKey(Qt::Key_Escape);
    });
    const QByteArray saved = editor.Edit();
    EXPECT_EQ(TagsOf(saved), QStringList({"SumAssured", "SumAssured"}));
    EXPECT_EQ(print::LoadRichText(saved)->toPlainText().replace(QChar::ObjectReplacementCharacter, '#'), "Sum:#xSum:#x");
    EXPECT_THAT(saved.toStdString(), testing::HasSubstr("{Sum Assured}"));
}

TEST(RichViewEditor, ABorderAndTheRulersIndentAreSavedWithTheParagraph)
{
    TfrmRichViewEditor editor("Editor", "<p>One</p><p>Two <a href=\"field:Term\">{Term}</a></p><p>Three</p>");
    editor.show();
    QCoreApplication::processEvents();
    auto* edit = editor.findChild<RichTextEdit*>();
    const QString before = edit->toPlainText();
    edit->moveCursor(QTextCursor::NextBlock);
    auto* ruler = editor.findChild<QWidget*>("ruler");
    const QPoint leftMarker(edit->viewport()->x() + 12, ruler->height() - 2);
    QTest::mousePress(ruler, Qt::LeftButton, {}, leftMarker);
    QTest::mouseRelease(ruler, Qt::LeftButton, {}, leftMarker + QPoint(50, 0));
    const QList<QAction*> actions = editor.findChildren<QAction*>();
    QAction* border = *std::ranges::find(actions, "B&order", &QAction::text);
    border->trigger();
    KeepPicture(editor, "rich-editor-border");

    const print::RichText saved = print::LoadRichText(edit->Saved());
    EXPECT_TRUE(saved->find("Two").currentTable());
    EXPECT_EQ(saved->find("Two").blockFormat().leftMargin(), 50);
    EXPECT_FALSE(saved->find("Three").currentTable());
    border->trigger();
    EXPECT_FALSE(edit->textCursor().currentTable());
    EXPECT_EQ(edit->toPlainText(), before);
    EXPECT_EQ(TagsOf(edit->Saved()), QStringList{"Term"});
}
