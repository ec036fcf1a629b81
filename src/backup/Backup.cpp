/*
 * Writes the database into an archive and finds the archive that belongs to a book. A backup first
 * turns down targets it can't use, then takes a snapshot, and everything after works on that copy:
 * its checksum becomes the title, its file the content. The writer hands over what it has written
 * to be unpacked, and only when that succeeds is another book's archive moved out of the way.
 */
#include "backup/Backup.h"
#include "backup/Snapshot.h"
#include "backup/archive/TBackupFile.h"
#include "core/Setting.h"
#include "core/StartUp.h"
#include "platform/data/Database.h"
#include "platform/system/Files.h"
#include "platform/system/Progress.h"
#include "platform/system/Settings.h"
#include <QDir>
#include <QStorageInfo>
#include <filesystem>

namespace backup {
namespace {
// Canonical paths see through links. A path that doesn't exist gives an empty one, so without the
// check for an empty `file`, a database without a file and a new archive would both be empty and
// count as the same.
bool IsPartOfDatabase(const QString& archive, const Database& db)
{
    const QString target = QFileInfo(archive).canonicalFilePath(), file = QFileInfo(db.Place().file).canonicalFilePath();
    return !file.isEmpty() && QStringList{file, file + "-wal", file + "-shm"}.contains(target);
}

// A floppy disk takes the archive in pieces.
qint64 PieceSize(const QString& folder)
{
    // The total is negative when the volume can't be found, and then, as on any larger disk, 0
    // stands for an archive in one piece.
    const qint64 room = QStorageInfo(folder).bytesTotal();
    return room > 0 && room < 3'000'000 ? 1'400'000 : 0;
}

void Verify(const QString& written)
{
    try {
        Snapshot::Unpack(written, Snapshot::JustWritten);
    } catch (const DatabaseError& error) {
        throw DatabaseError{"Backup failed verification test.(\n" + error.message + ')'};
    }
}

// What stands at the archive's place and is no earlier state of this book is kept beside it, under its date.
void KeepOther(const Snapshot& snapshot, const QString& archive)
{
    const QFileInfo other(archive);
    // An earlier state of the same book needs no keeping: the new archive takes its place.
    if (!other.exists() || snapshot.Continues(archive)) return;
    const QString extension = other.suffix().isEmpty() ? "" : '.' + other.suffix();
    // "Trivenska.Bak", last changed on 10 June 2024, goes to "Trivenska 2024-06-10.Bak".
    // `ArchiveOfBook` searches by this pattern, so the two must change together.
    const QString aside = MakeFreeFile(archive.chopped(extension.size()) + other.lastModified().toString(" yyyy-MM-dd") + extension);
    std::error_code failed;
    std::filesystem::rename(archive.toStdString(), aside.toStdString(), failed);
    if (failed) throw DatabaseError{archive + " holds another book and can't be renamed"};
}
}

QString DefaultArchive() { return ArchiveIn(DataFolder("Backup")); }

// A trailing slash means a folder even if it doesn't exist yet. An empty target stays empty, which
// callers rely on to notice that no place was given.
QString ArchiveIn(const QString& target)
{
    return target.endsWith('/') || QFileInfo(target).isDir() ? QDir(target).filePath("Trivenska.Bak") : target;
}

QString ArchiveOfBook(Database& db, const QString& archive)
{
    const QFileInfo file(archive);
    // The given archive is tried first, then those set aside, newest first. If none continues this
    // book, the given name is returned.
    QStringList candidates{archive};
    for (const QFileInfo& kept : file.dir().entryInfoList({file.completeBaseName() + " *." + file.suffix()}, QDir::Files, QDir::Time))
        candidates << kept.filePath();
    const Snapshot now = Snapshot::Take(db);
    const auto own = std::ranges::find_if(candidates, [&](const QString& one) { return now.Continues(one, true); });
    return own == candidates.end() ? archive : *own;
}

void BackupDatabase(Database& db, const QString& target)
{
    if (!IsDataProper()) throw DatabaseError{"It seems data has become corrupt while importing Data. Can't Backup"};
    const QString archive = ArchiveIn(target.trimmed()), folder = QFileInfo(archive).path();
    if (archive.isEmpty()) throw DatabaseError{"Please enter the Backup file name"};
    if (!QDir::isAbsolutePath(archive)) throw DatabaseError{"Please enter a valid path"};
    if (IsPartOfDatabase(archive, db)) throw DatabaseError{"This is the database itself. Please choose another file for the backup"};
    // One level only: a longer path that is missing is most likely a disk that is not plugged in.
    if (!QFileInfo(folder).isDir() && !QDir().mkdir(folder)) throw DatabaseError{"The File couldnot be created. Could not take backup at " + archive};

    Progress progress("Backup in progress...", 3);
    const Snapshot snapshot = Snapshot::Take(db);
    progress.Step();
    progress.questionBeforeCancel = "Do you want to abort the Backup?";
    const TBackupFile writer{.BackupTitle = snapshot.Checksum(), .MaxSize = PieceSize(folder)};
    // Verification comes before `KeepOther`: if the new archive can't be read back, the error
    // leaves before the other one is renamed.
    writer.Backup({snapshot.File()}, archive, [&](const QString& written) {
        progress.Step();
        Verify(written);
        if (!writer.MaxSize) KeepOther(snapshot, archive);    // A small disk has no room for two.
    });
}

void WriteSafetyArchive(Database& db, const QString& archive)
{
    const QString file = archive.isEmpty() ? UsualSafetyArchive() : archive;
    // The setting is written only after the backup has succeeded, so it doesn't come to name an
    // archive that failed.
    BackupDatabase(db, file);
    WriteRegValue("DataImportBackup", file);
}

}
