#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "support/Keys.h"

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
