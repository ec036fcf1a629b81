/*
 * Shows formatted text in a read-only view and has it edited in a window of its own, opened by the
 * button or a double click. `text` holds the bytes last loaded into the view: ShowValue takes them
 * from the record, Edit from the window, and Enter writes them back, empty text as null.
 */
#include "platform/forms/editors/RichTextEditor.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "platform/system/Tr.h"
#include <QPushButton>

RichTextEditor::RichTextEditor(const Field& field, const Place& place, QWidget* parent)
    : Editor(field, place, look::Button(Tr("Edit..."), "edit"), parent), view(new RichTextEdit)
{
    view->setReadOnly(true);
    view->setFocusPolicy(Qt::NoFocus);
    view->setMinimumHeight(6 * look::LineHeight());
    auto* line = static_cast<QBoxLayout*>(layout());
    line->insertWidget(0, view, 1);
    line->setAlignment(control, Qt::AlignTop | Qt::AlignLeft);
    if (place.room < 400) line->setDirection(QBoxLayout::TopToBottom);    // a panel is too narrow for text and button
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    connect(static_cast<QPushButton*>(control), &QPushButton::clicked, this, &RichTextEditor::Edit);
    connect(view, &RichTextEdit::DoubleClicked, this, &RichTextEditor::Edit);
}

void RichTextEditor::SetOn(bool can)
{
    control->setEnabled(can);
    control->setVisible(!field.Is(entity::ReadOnly));
}

void RichTextEditor::ShowValue()
{
    // The view is loaded again only if the bytes differ.
    if (text != Value().toByteArray()) view->Load(text = Value().toByteArray());
}

void RichTextEditor::Enter() { row.Set(ColumnName(), text.isEmpty() ? QVariant() : QVariant(text)); }

void RichTextEditor::Edit()
{
    // A double click on the view comes here even while the button is disabled.
    if (!IsOn()) return;
    std::vector<print::MergeItem> items;
    for (const auto& [caption, tag] : field.codes) items.push_back({caption, tag.toString()});
    const QString title = QString(field.caption).remove(':').trimmed();
    view->Load(text = TfrmRichViewEditor(title.isEmpty() ? "Editor" : title, text, items, window()).Edit());
    // If the window gives back the bytes that the record holds, `typed` is false.
    typed = text != Value().toByteArray();
    TakeOver();
}
