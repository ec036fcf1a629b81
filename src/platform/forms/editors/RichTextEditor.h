#pragma once
#include "platform/forms/editors/Editor.h"
class RichTextEdit;

// A Memo field over a column of bytes: it shows the rich text, and its button or a double click opens the editor, which bears the
// field's caption. The field's codes are the merge items that the editor offers, as caption and tag.
class RichTextEditor : public Editor {
    Q_OBJECT
public:
    RichTextEditor(const Field& field, const Place& place, QWidget* parent);

protected:
    void ShowValue() override;
    void Enter() override;
    void SetOn(bool on) override;

private:
    void Edit();

    RichTextEdit* view;
    QByteArray text;    // What the view shows.
};
