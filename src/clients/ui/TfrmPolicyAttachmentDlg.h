#pragma once
#include "clients/Attachment.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/dialogs/HoldsUnsaved.h"
class DocumentView;
class QLineEdit;
class QListWidget;
class QRadioButton;

// The documents of a member or a transaction: shows, prints, adds, renames and removes them. Nothing is stored before OK.
class TfrmPolicyAttachmentDlg : public Dialog, public HoldsUnsaved {
    Q_OBJECT
public:
    TfrmPolicyAttachmentDlg(Database& db, DocumentsOf kind, int owner, QWidget* parent = nullptr);

    void Add(const QString& file);
    bool HasUnsaved() const override;
    void reject() override;    // Escape may have been a slip; the button Cancel is none.

private:
    void Choose();
    void Delete();
    void Show(int index);
    void Save();

    Database& db;
    const DocumentsOf kind;
    const int owner;
    std::vector<Document> read, documents;
    QListWidget* list;
    QLineEdit* description;
    DocumentView* view;
    QRadioButton *actual, *fit;
    QPushButton *remove, *print;
};
