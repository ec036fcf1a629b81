/*
 * Edits a list of documents in memory and hands it over for storing in one go. The constructor
 * reads them into both read and documents. Rows of the list and entries of documents go in step,
 * so a row number is also an index, and whatever adds or removes one must do so to both. A change
 * of the current row runs Show, which fills the viewer and the field and sets the buttons.
 * HasUnsaved compares the two vectors, and Save passes both to SaveDocuments.
 */
#include "clients/ui/TfrmPolicyAttachmentDlg.h"
#include "clients/ui/DocumentView.h"
#include "platform/data/TextLength.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

TfrmPolicyAttachmentDlg::TfrmPolicyAttachmentDlg(Database& db, DocumentsOf kind, int owner, QWidget* parent)
    : Dialog("Attached Documents", parent), db(db), kind(kind), owner(owner), list(new QListWidget), description(new QLineEdit),
      view(new DocumentView), actual(new QRadioButton(Tr("Actual Size"))), fit(new QRadioButton(Tr("Fit to Page")))
{
    // Documents are read and stored by the key of their owner, so the dialog doesn't open without
    // one.
    if (!owner) throw DatabaseError{"Invalid TransactionInternalNo"};
    setObjectName("frmPolicyAttachmentDlg");
    auto* add = look::Button(Tr("&Add"), "add");
    remove = look::Button(Tr("&Delete"), "delete");
    print = look::Button(Tr("&Print"), "print");
    description->setObjectName("sleDescription");
    auto* caption = new QLabel(Tr("Description :"));
    caption->setForegroundRole(QPalette::PlaceholderText);
    fit->setChecked(true);

    auto *left = new QVBoxLayout, *right = new QVBoxLayout;
    auto *buttons = new QHBoxLayout, *sizes = new QHBoxLayout, *all = new QHBoxLayout;
    buttons->addWidget(add);
    buttons->addWidget(remove);
    left->addWidget(list, 1);
    left->addWidget(caption);
    left->addWidget(description);
    left->addLayout(buttons);
    list->setFixedWidth(250);
    sizes->addWidget(fit);
    sizes->addSpacing(12);
    sizes->addWidget(actual);
    sizes->addStretch();
    sizes->addWidget(print);
    right->addLayout(sizes);
    right->addWidget(view, 1);
    all->setSpacing(16);
    all->addLayout(left);
    all->addLayout(right, 1);
    content->addLayout(all, 1);
    // Save itself calls accept once all went through, so a refused description leaves the dialog
    // open with its changes.
    connect(AddButton("&OK", -1, true), &QPushButton::clicked, this, [this] { Try([this] { Save(); }); });
    AddButton("&Cancel", Rejected);

    connect(add, &QPushButton::clicked, this, &TfrmPolicyAttachmentDlg::Choose);
    connect(remove, &QPushButton::clicked, this, &TfrmPolicyAttachmentDlg::Delete);
    connect(print, &QPushButton::clicked, this, [this] { Try([this] { view->Print(this); }); });
    // Show turned the button off, since a locked file has no pages yet.
    connect(view, &DocumentView::Unlocked, this, [this] { print->setEnabled(true); });
    connect(fit, &QRadioButton::toggled, view, &DocumentView::SetFit);
    connect(list, &QListWidget::currentRowChanged, this, &TfrmPolicyAttachmentDlg::Show);
    // textEdited comes from typing alone, not from the setText in Show, so moving to another row
    // writes nothing back. Without a row the field is disabled, which keeps the index valid.
    connect(description, &QLineEdit::textEdited, this, [this](const QString& text) {
        const int index = list->currentRow();
        documents[size_t(index)].description = text.trimmed();
        list->item(index)->setText(text);
    });
    resize(980, 620);

    Try([&] {
        DocumentsFolder();
        // Both start out equal, so HasUnsaved is false until something changes.
        documents = read = ReadDocuments(db, kind, owner);
    });
    for (const Document& document : documents) list->addItem(document.description);
    list->setCurrentRow(documents.empty() ? -1 : 0);
    // An empty list changes no row and sends no signal, so Show must be called here to turn off
    // the field and the buttons.
    Show(list->currentRow());
    list->setFocus();
}

void TfrmPolicyAttachmentDlg::Show(int index)
{
    // The pointer holds only until documents grows or shrinks, so it must not be kept beyond this
    // call.
    const Document* document = index >= 0 ? &documents[size_t(index)] : nullptr;
    const BusyCursor busy;
    view->Show(document);
    description->setText(document ? document->description : QString());
    description->setEnabled(document);
    remove->setEnabled(document);
    print->setEnabled(!view->IsEmpty());
    // The choice of size is for pictures; DocumentView fits a PDF file to the width either way.
    for (QWidget* size : {actual, fit}) size->setEnabled(document && document->IsPicture());
}

void TfrmPolicyAttachmentDlg::Choose()
{
    const QString file = AskForFileToRead(this, Tr("Please select the Image File"), "JPEG Image (*.jpg *.jpeg);;Adobe Acorbat File (*.pdf)");
    if (!file.isEmpty()) Try([&] { Add(file); });
}

void TfrmPolicyAttachmentDlg::Add(const QString& file)
{
    // The document goes in before its row is chosen, since choosing runs Show, which looks it up
    // by the row number.
    documents.push_back(Document::FromFile(file));
    list->addItem(documents.back().description);
    list->setCurrentRow(list->count() - 1);
}

void TfrmPolicyAttachmentDlg::Delete()
{
    const int index = list->currentRow();
    if (index < 0 || !ask->MayLose("Do you want to delete Desc : " + documents[size_t(index)].description)) return;
    {
        // Taking out an item moves the current row while the list is still changing, and the
        // signal could bring Show a number that doesn't match documents. It is called once below,
        // when both agree again.
        const QSignalBlocker quiet(list);
        documents.erase(documents.begin() + index);
        // takeItem gives the item out of the list's ownership, so it must be deleted here.
        delete list->takeItem(index);
    }
    Show(list->currentRow());
}

// Compares keys and descriptions in order, and a different count is a change as well. A file that
// was added and deleted again leaves nothing unsaved.
bool TfrmPolicyAttachmentDlg::HasUnsaved() const
{
    return !std::ranges::equal(read, documents,
                               [](const Document& a, const Document& b) { return a.key == b.key && a.description == b.description; });
}

void TfrmPolicyAttachmentDlg::reject()
{
    if (!HasUnsaved() || ask->MayLose("Changes were made. Do you really want to close")) Dialog::reject();
}

void TfrmPolicyAttachmentDlg::Save()
{
    const ColumnInfo& column = *Schema::Get().Find("Attachment")->Find("Description");
    // Stops at the first description that is empty or longer than its column. Its row is selected,
    // so the user sees which one is meant, and the error goes on to the Try around Save before
    // anything is stored.
    for (size_t i = 0; i < documents.size(); ++i) try {
            Refuse(documents[i].description.isEmpty(), "Description must have a value");
            RefuseTooLong(column, documents[i].description, ColumnCaption(column.name));
        } catch (const DatabaseError&) {
            list->setCurrentRow(int(i));
            description->setFocus();
            throw;
        }
    const BusyCursor busy;
    SaveDocuments(db, kind, owner, read, documents);
    accept();
}
