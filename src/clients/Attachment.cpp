/*
 * Keeps scans and PDF files as files in the documents folder, with a row for each in Attachment
 * and a link row to its member or transaction. FromFile makes a new document with key 0 and its
 * content in memory; ReadDocuments lists the stored ones without content, which Read fetches on
 * demand. SaveDocuments compares the list as it was read, the list as edited and the rows as they
 * are now. Files are written before the rows, so that a stored row has its file, and they are
 * removed again if the transaction fails.
 */
#include "clients/Attachment.h"
#include "ledger/Deletes.h"
#include "platform/entity/Screens.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include <QDir>
#include <QFileInfo>

using namespace entity;

namespace {
// Counts the dot and the extension too.
constexpr int longestDescription = 30;

// The names from these two functions are put into the SQL text itself, since a table or column
// can't be a bound value. They come from fixed choices here, not from input.
const char* LinkTable(DocumentsOf kind) { return kind == DocumentsOf::Member ? "MemberAttachment" : "TransactionAttachment"; }
const char* OwnerColumn(DocumentsOf kind) { return kind == DocumentsOf::Member ? "MemberInternalNo" : "TransactionInternalNo"; }

// "policy.pdf" with the key 57 is stored as policy-57.pdf.
QString FileNameOf(const Document& document, int key)
{
    QString name = document.description;
    // The description can end otherwise than the file's own extension, so both endings are cut
    // before the right one is added at the end.
    for (const QString& extension : {QFileInfo(name).suffix(), document.extension})
        if (!extension.isEmpty()) name.remove('.' + extension, Qt::CaseInsensitive);
    try {
        name = MakeSafeFileName(name);
    } catch (const DatabaseError&) {    // nothing is left of it
        name.clear();
    }
    while (name.startsWith('.') || name.startsWith(' ')) name.remove(0, 1);    // it would be hidden
    // The key keeps documents of the same description apart. A description of which nothing is
    // left gives document-57.pdf for the key 57.
    return (name.isEmpty() ? "document" : name) + '-' + QString::number(key) + '.' + document.extension;
}
}

Document Document::FromFile(const QString& name)
{
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly)) throw DatabaseError{name + " can't be read: " + file.errorString()};
    const QString extension = QFileInfo(name).suffix();
    Refuse(!QStringList{"jpg", "jpeg", "pdf"}.contains(extension, Qt::CaseInsensitive), "Only .jpg, .jpeg and .pdf files can be attached");
    const QByteArray content = file.readAll();
    Refuse(content.isEmpty() || file.error() != QFile::NoError, name + " can't be read");
    // The base name is cut so that the whole fits the limit: 26 characters and ".pdf", or 25 and
    // ".jpeg", make 30. The key stays 0, which marks the document as new for SaveDocuments and
    // Read.
    return {.description = QFileInfo(name).completeBaseName().left(longestDescription - 1 - int(extension.size())) + '.' + extension,
            .extension = extension,
            .lastModify = Today(),
            .content = content};
}

QByteArray Document::Read() const
{
    // A new document has no file in the folder yet, so its bytes come from memory. For a stored
    // one, a missing name or a file that can't be opened gives empty bytes and no error.
    if (!key) return content;
    QFile file(FileInFolder(GetDocumentsFolder(), savedAs));
    return !savedAs.isEmpty() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QString DocumentsFolder()
{
    const QString folder = GetDocumentsFolder();
    if (!QFileInfo(folder).isDir()) throw DatabaseError{"Attachment path '" + folder + "' does not exists"};
    return folder;
}

std::vector<Document> ReadDocuments(Database& db, DocumentsOf kind, int owner)
{
    std::vector<Document> documents;
    // The columns are selected in the order of the members of Document, because the rows below are
    // built by position.
    QSqlQuery row = db.Run(QString("select a.AttachmentInternalNo, Description, Extension, SavedAs, LastModify from Attachment a "
                                   "join %1 o on o.AttachmentInternalNo = a.AttachmentInternalNo where o.%2 = :owner order by a.AttachmentInternalNo")
                               .arg(LinkTable(kind), OwnerColumn(kind)),
                           {{"owner", owner}});
    while (row.next())
        documents.push_back({row.value(0).toInt(), row.value(1).toString(), row.value(2).toString(), row.value(3).toString(),
                             Normal(Type::Date, row.value(4)).toDate()});
    return documents;
}

void SaveDocuments(Database& db, DocumentsOf kind, int owner, const std::vector<Document>& read, const std::vector<Document>& documents)
{
    // Throws before anything is written if the folder is out of reach.
    const QString folder = DocumentsFolder();
    std::vector<Document> added;
    std::ranges::copy_if(documents, std::back_inserter(added), [](const Document& document) { return !document.key; });
    QStringList files;
    try {
        for (Document& document : added) {
            document.key = db.GetNextId("Attachment");
            // The path is noted before the content is written, so that the cleanup below also
            // finds a file whose writing failed halfway.
            files << MakeFreeFile(folder + '/' + FileNameOf(document, document.key));
            ReplaceFile(files.back(), document.content);
            // Taken from the path that was really used, which may differ from the name that was
            // asked for.
            document.savedAs = QFileInfo(files.back()).fileName();
        }
        db.Transaction([&] {
            // Checked inside the transaction, so that no links are made to an owner who was
            // deleted while the dialog was open.
            Refuse(!db.Int(QString("select count(*) from %1 where %2 = :owner")
                               .arg(kind == DocumentsOf::Member ? "Member" : "InsuranceTransaction", OwnerColumn(kind)),
                           {{"owner", owner}}),
                   "Another user has deleted this record");
            // Read afresh to see what other desks did. Only the documents in `read` are visited
            // below, so one that was attached elsewhere meanwhile is neither changed nor removed.
            const std::vector<Document> stored = ReadDocuments(db, kind, owner);
            for (const Document& before : read) {
                const auto now = std::ranges::find(stored, before.key, &Document::key);
                const auto kept = std::ranges::find(documents, before.key, &Document::key);
                const bool isGone = now == stored.end(), isRemoved = kept == documents.end();
                // Nothing to do if a removed document is already gone, or if a kept one has its
                // old description.
                if (isRemoved ? isGone : kept->description == before.description) continue;
                // Suppose "a.pdf" was read and is now renamed to "b.pdf" here. If another desk has
                // already made it "c.pdf", this throws instead of overwriting that name.
                Refuse(isGone || now->description != before.description,
                       "Another user has changed or deleted the document " + before.description + ". Please open the documents again.");
                // With a new description the file keeps its name, by which a restored backup looks for it.
                if (isRemoved)
                    ledger::Delete{LinkTable(kind), "AttachmentInternalNo"}(db, before.key);
                else
                    db.Run("update Attachment set Description = :text where AttachmentInternalNo = :key",
                           {{"text", kept->description}, {"key", before.key}});
            }
            for (const Document& d : added) {
                db.Insert("Attachment", {"AttachmentInternalNo", "ImageType", "Description", "LastModify", "Extension", "SavedAs"},
                          {{d.key, "O", d.description, d.lastModify, d.extension, d.savedAs}});
                db.Insert(LinkTable(kind), {"AttachmentInternalNo", OwnerColumn(kind)}, {{d.key, owner}});
            }
        });
    } catch (const CommitUnanswered&) {
        // The commit may have gone through, and then the rows need their files, so these must not
        // be removed.
        throw;    // They may be stored.
    } catch (...) {
        for (const QString& file : files) QFile::remove(file);
        throw;
    }
    db.Tell({"Attachment", LinkTable(kind)});
}

// The documents are read when the picture is pressed, so the list shows what is stored at that
// moment.
Field DocumentAttached(DocumentsOf kind, const QString& key)
{
    return {" ", "DocumentAttached", Picture, Press{[kind, key](Row row, Screens& screens) {
                QStringList descriptions;
                for (const Document& document : ReadDocuments(row.In().Base(), kind, row.Int(key))) descriptions << document.description;
                screens.Choose(descriptions);
            }}};
}

Button AttachDocument(DocumentsOf kind, const QString& key)
{
    // The screen to open bears the name of the link table, and the owner's key is handed to it.
    return {"Attach Document...", [kind, key](Row row, Screens& screens) { screens.Open(LinkTable(kind), row.Value(key)); }, "clip"};
}
