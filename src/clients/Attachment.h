#pragma once
#include "platform/entity/Entity.h"

// Scans and PDF files that belong to a member or to a transaction. Their contents are files in the documents folder.

enum class DocumentsOf { Member, Transaction };

struct Document {
    int key = 0;    // none: it is new
    QString description, extension, savedAs{};
    QDate lastModify{};
    QByteArray content{};    // of a new one

    static Document FromFile(const QString& file);
    QByteArray Read() const;    // nothing when the file is gone
    bool IsPicture() const { return extension.startsWith("jp", Qt::CaseInsensitive); }
};

// The folder; throws when it is out of reach.
QString DocumentsFolder();
std::vector<Document> ReadDocuments(Database& db, DocumentsOf kind, int owner);
// Stores what was changed between the documents that were read and these. What other desks have attached meanwhile stays, and what was
// removed goes only when the new ones are safe. Throws when another desk has changed the same one, or deleted the owner.
void SaveDocuments(Database& db, DocumentsOf kind, int owner, const std::vector<Document>& read, const std::vector<Document>& documents);

// For registers, whose rows bring the count as DocumentAttached: the column, which tells what there is, and the button that opens them.
Field DocumentAttached(DocumentsOf kind, const QString& key);
entity::Button AttachDocument(DocumentsOf kind, const QString& key);
