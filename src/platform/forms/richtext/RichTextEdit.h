#pragma once
#include "platform/print/RichText.h"
#include <QTextEdit>

// Shows and edits a rich text. Its merge items show as shaded captions, and stay whole on their way through the clipboard.
class RichTextEdit : public QTextEdit {
    Q_OBJECT
public:
    static constexpr int paperWidth = 680;    // The dots between the margins of a letter.
    explicit RichTextEdit(QWidget* parent = nullptr);
    ~RichTextEdit() override;

    void Load(const QByteArray& html);
    QByteArray Saved() const;
    void Insert(const QByteArray& html);
    void Link(QTextCursor text, const QString& address);    // What is typed next is no part of the link.

signals:
    void DoubleClicked();

protected:
    QMimeData* createMimeDataFromSelection() const override;
    bool canInsertFromMimeData(const QMimeData* source) const override;
    void insertFromMimeData(const QMimeData* source) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    bool GoToCell(int step);
    void LinkTypedAddress();
    void BeginParagraph();
    bool RemoveLine(int key);

    print::RichText text;
};
