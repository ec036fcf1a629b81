#pragma once
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/dialogs/HoldsUnsaved.h"
#include "platform/forms/richtext/RichTextEdit.h"
class QMenu;
class QMenuBar;
class QToolBar;

// The window in which a rich text is edited. What was written is kept, however the window is closed.
class TfrmRichViewEditor : public Dialog, public HoldsUnsaved {
    Q_OBJECT
public:
    // `fields` are the merge items that the menu Insert offers. One without a tag is a separator; "Address/City" stands in a submenu.
    TfrmRichViewEditor(const QString& title, const QByteArray& html, const std::vector<print::MergeItem>& fields = {}, QWidget* parent = nullptr);

    // Shows the window, and gives the text as it stands afterwards.
    QByteArray Edit();
    void InsertMergeField(const QString& caption, const QString& tag);
    bool HasUnsaved() const override;

private:
    using Work = std::function<void()>;
    QAction* Add(QMenu* menu, const QString& text, const Work& work, const QKeySequence& keys = {});
    // A command that is ticked, in the menu and on the tool bar, while `holds` is true at the caret.
    QAction* AddSwitch(QMenu* menu, const QString& text, const QString& icon, const std::function<bool()>& holds,
                       const std::function<void(bool)>& set, const QKeySequence& keys = {});
    void AddFileMenu();
    void AddEditMenu();
    void AddFontBoxes();
    void AddFontMenu();
    void AddParagraphMenu();
    void AddInsertMenu(const std::vector<print::MergeItem>& fields);
    void AddTableMenu();
    void AddSelectMenu(QMenu* menu);
    void AddBorderMenu(QMenu* menu);
    void AddStatusBar();
    void FollowCaret();
    void FindNext();
    void Replace();
    void ChangeChars(const std::function<void(QTextCharFormat&)>& change);
    void ChangeParagraphs(const std::function<void(QTextBlockFormat&)>& change);
    QColor AskForColour(const QBrush& start);
    int AskForNumber(const QString& title, const QString& prompt, int start, int most);

    const QByteArray opened;
    RichTextEdit* edit;
    QMenuBar* menus;
    QToolBar* tools;
    std::vector<Work> followers;    // They show the state at the caret.
    QString sought;
};
