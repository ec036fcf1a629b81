#pragma once
#include <QString>
class Database;

// An archive holds the whole database as one file of the built-in engine, whichever engine it came from, so it restores on either. Its
// title is that file's SHA-256. Attached documents are files beside the database and are not in it.
namespace backup {

// Where the backup dialog suggests to write.
QString DefaultArchive();
// A target that is a folder gets the usual file name.
QString ArchiveIn(const QString& target);

// Writes the archive, reads it back and has the engine check it; only then it replaces an earlier one. Other desks may go on working.
// Shows its progress. Throws a DatabaseError, or Abort when the user cancels. It must not be called inside a transaction.
void BackupDatabase(Database& db, const QString& archive);

// The backup before work that changes much at once: an import, a bulk update, an upgrade. Throws like BackupDatabase, and the work must
// then not begin. The start of the program offers this archive when the data was left improper. Without a name it is Backup/TrivenskaBack.bak in
// the data folder.
void WriteSafetyArchive(Database& db, const QString& archive = {});
// Another book of this desk may have written its own to the same place since. Then this is the one that was kept beside it.
QString ArchiveOfBook(Database& db, const QString& archive);

}
