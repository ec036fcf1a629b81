#pragma once
#include "platform/system/Errors.h"
#include <QDateTime>
#include <QStringList>
#include <functional>
class QIODevice;

namespace backup {

struct ArchiveError : DatabaseError {
    enum Code { ReadFile = 1, Overwrite, ReadArchive, WriteArchive, InvalidType, Compression };
    explicit ArchiveError(Code code);
    Code code;
};

enum TBackupMode { bmAll, bmIncremental };
enum TRestoreMode { rmAll, rmNoOverwrite, rmNewer, rmExisting, rmExistingNewer };
enum TCompressionLevel { clFastest, clNone, clDefault, clMax };

// Packs files into an archive of blocks that are compressed one by one, and unpacks it. Format.h describes the bytes.
// Both operations show their progress, throw an ArchiveError when they fail and Abort when the user cancels.
struct TBackupFile {
    QString BackupTitle{};             // Restore reads it from the archive.
    TBackupMode BackupMode = bmAll;    // An incremental backup takes the files that have the archive flag, and clears it.
    TCompressionLevel CompressionLevel = clFastest;
    TRestoreMode RestoreMode = rmAll;
    qint64 MaxSize = 0;              // The size of one piece, for small disks; 0 gives one piece of any size.
    bool SetArchiveFlag = false;     // A full backup clears the archive flags too.
    bool RestoreFullPath = false;    // The stored folders are made below the target folder.
    bool SaveFileID = false;         // The first entry lists the others with their dates and sizes.
    bool AsksForEveryDisk = true;    // Otherwise Restore asks only for a piece that it doesn't find.
    // The archive name ":STREAM" stands for these open devices of the caller. A stream has one piece.
    QIODevice *BackupStream = nullptr, *RestoreStream = nullptr;
    // May change where a file goes and whether it is restored.
    std::function<void(QString& file, const QDateTime& date, bool& restore)> OnRestoreFile{};

    // An entry of `fileList` is a file or a mask; a final " /s" takes the subfolders too. The archive is written under a passing name, which
    // `check` gets, and takes its own name last: whatever fails before leaves the earlier archive.
    void Backup(const QStringList& fileList, const QString& archiveName, const std::function<void(const QString& written)>& check = {}) const;
    // Without a target folder the files go back to their stored paths. A file is replaced only once it has been read whole.
    void Restore(const QString& archiveName, const QString& targetFolder);
};

}
