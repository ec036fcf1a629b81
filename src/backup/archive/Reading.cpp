/*
 * Unpacks an archive in one forward pass. Restore reads the header, then decides for each entry
 * where it goes and whether it is wanted, while Reader turns the pieces into one run of numbers,
 * texts and blocks. The name of the next entry comes only after the blocks of the present one, so
 * Reader::File must run once for each entry, even an unwanted one, and hands that name back to the
 * loop. Failures leave as exceptions from whatever depth they occur.
 */
#include "backup/archive/Format.h"
#include "backup/archive/TBackupFile.h"
#include "platform/system/Files.h"
#include "platform/system/Progress.h"
#include <QDir>
#include <QtEndian>
#include <zlib.h>

namespace backup {
namespace {
[[noreturn]] void Unwritable(const QFile& out)
{
    ArchiveError error(ArchiveError::Overwrite);
    error.message = WhyNotWritten(out.fileName(), error.message);
    throw error;
}

[[noreturn]] void Unreadable() { throw ArchiveError(ArchiveError::ReadArchive); }

// Reads the pieces one after the other. No length that it reads is trusted.
class Reader {
public:
    Reader(const TBackupFile& options, const QString& archive)
        : archive(archive), asksForEveryDisk(options.AsksForEveryDisk), file(archive), in(archive == streamName ? options.RestoreStream : &file)
    {
        if (!in || (in == &file && !file.open(QIODevice::ReadOnly))) Unreadable();
    }

    qint32 Number()
    {
        qint32_le number;
        Bytes(reinterpret_cast<char*>(&number), 4);
        return number;
    }
    QString Text()
    {
        const qint32 length = Number();
        // Checked before the buffer is made, so a damaged length can't ask for gigabytes.
        if (length < 0 || length > longestName) Unreadable();
        QByteArray text(length, 0);
        Bytes(text.data(), length);
        return QString::fromUtf8(text);
    }
    // Reads all segments of one file into `out`, or past them. Gives the name of the next entry, which is empty at the end.
    QString File(QFile* out, Progress& progress)
    {
        for (;;) {
            ReadFileBlocks(out, progress);
            const QString next = Text();
            if (!next.startsWith(nextDisk)) return next;
            // After piece 1 only "NEXT:DISK002" is accepted. A stream has no further piece to go
            // to.
            if (next.right(3).toInt() != piece + 1 || in != &file) Unreadable();
            OpenNextPiece();
        }
    }

private:
    void OpenNextPiece()
    {
        // Taken before the user is asked to change disks, while the first piece can still be read.
        if (piece == 1) fingerprint = Fingerprint(archive);
        file.close();
        ++piece;
        if (asksForEveryDisk) AskForDisk(piece);
        const QString passing = PassingName(archive, fingerprint, piece), own = PieceName(archive, piece);
        while (!QFile::exists(passing) && !QFile::exists(own)) AskForDisk(piece);
        // The fingerprint ties a passing name to this first piece, whereas a piece under the plain
        // name may be left from an earlier archive. So the passing one goes first.
        file.setFileName(QFile::exists(passing) ? passing : own);
        if (!file.open(QIODevice::ReadOnly)) Unreadable();
    }
    void Bytes(char* bytes, qint64 count)
    {
        if (in->read(bytes, count) != count) Unreadable();
    }
    void ReadFileBlocks(QFile* out, Progress& progress)
    {
        char stored[blockSize], plain[blockSize];
        Bytes(stored, 4);
        if (memcmp(stored, segmentMark, 4) != 0) throw ArchiveError(ArchiveError::InvalidType);
        // Held in 64 bits, so that even the lowest 32-bit number can be negated. Zero ends the
        // segment.
        while (const qint64 length = Number()) {
            // Both buffers hold one block, so a longer one would run past them.
            if (std::abs(length) > blockSize) Unreadable();
            Bytes(stored, std::abs(length));
            if (!out) continue;
            // A length of -100 means 100 bytes stored as they are. Otherwise this is the room that
            // uncompress may fill, and a block that needs more fails.
            uLongf count = length < 0 ? uLongf(-length) : blockSize;
            if (length > 0 && uncompress(reinterpret_cast<Bytef*>(plain), &count, reinterpret_cast<Bytef*>(stored), uLong(length)) != Z_OK)
                throw ArchiveError(ArchiveError::Compression);
            if (out->write(length < 0 ? stored : plain, qint64(count)) != qint64(count)) Unwritable(*out);
            progress.Step(qint64(count));
        }
    }

    const QString archive;
    const bool asksForEveryDisk;
    QFile file;
    // Declared after `file`, whose address it may take.
    QIODevice* const in;
    QString fingerprint;
    int piece = 1;
};

// Archives of other systems have backslashes and a drive.
QString Destination(QString stored, const QString& targetFolder, bool fullPath)
{
    // Done first, so that the test for ".." also sees the folders of a path with backslashes.
    stored.replace('\\', '/');
    if (stored.split('/').contains("..") || stored.contains(QChar(0))) Unreadable();
    if (targetFolder.isEmpty()) return stored;
    static const QRegularExpression root("^(\\w:)?/+");
    // "C:\data\x.txt" becomes "data/x.txt" with the full path and "x.txt" without it.
    const QString file = FileInFolder(targetFolder, fullPath ? stored.remove(root) : stored.section('/', -1));
    if (file.isEmpty()) Unreadable();
    return file;
}

bool IsWanted(TRestoreMode mode, const QFileInfo& file, qint32 date)
{
    if (!file.exists()) return mode != rmExisting && mode != rmExistingNewer;
    // Both times are in DOS form, so a difference within the same two seconds doesn't count.
    // Unsigned, because years from 2044 on would compare as negative.
    if (mode == rmNewer || mode == rmExistingNewer) return quint32(ToDosTime(file.lastModified())) < quint32(date);
    return mode != rmNoOverwrite;
}
}

void TBackupFile::Restore(const QString& archiveName, const QString& targetFolder)
{
    Reader reader(*this, archiveName);
    BackupTitle = reader.Text();
    Progress progress("Reading the backup...", reader.Number());
    int filesLeft = reader.Number();
    for (QString name = reader.Text(); !name.isEmpty();) {
        const qint32 date = reader.Number();
        QString file;
        bool wanted = false;
        // The list of files isn't part of the count in the header, and stays unwanted, so its
        // blocks are passed over.
        if (name != fileListName) {
            --filesLeft;
            file = Destination(name, targetFolder, RestoreFullPath);
            wanted = IsWanted(RestoreMode, QFileInfo(file), date);
            // Called after the mode has been applied, so the caller has the last word on both path
            // and choice.
            if (OnRestoreFile) OnRestoreFile(file, FromDosTime(date), wanted);
        }
        if (!wanted) {
            name = reader.File(nullptr, progress);
            continue;
        }
        QDir().mkpath(QFileInfo(file).path());
        ReplaceFile(file, [&](const QString& temporary) {
            QFile out(temporary);
            if (!out.open(QIODevice::WriteOnly)) Unwritable(out);
            name = reader.File(&out, progress);
            // Written out before the time is set, since a later write would change the time again,
            // and a full disk shows up here.
            if (!out.flush()) Unwritable(out);
            out.setFileTime(FromDosTime(date), QFile::FileModificationTime);
        });
    }
    // Three files announced but two found means a damaged archive. Files that were replaced by
    // then stay replaced.
    if (filesLeft) Unreadable();
}

}
