/*
 * Packs a list of files into one archive, written either to a stream or as numbered pieces on
 * disk. Backup picks the files, writes a header, passes the files one by one to Writer::Entry and
 * closes with a zero. The writer starts a new piece when the size limit leaves no room for another
 * block, so the blocks of one file can run across disks. Pieces keep passing names until the last
 * is finished and the caller's check, if given, has passed. A run that fails before then leaves a
 * former archive under its own name.
 */
#include "backup/archive/ArchiveFlag.h"
#include "backup/archive/Format.h"
#include "backup/archive/TBackupFile.h"
#include "platform/system/Files.h"
#include "platform/system/Progress.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QLockFile>
#include <QRandomGenerator>
#include <QtEndian>
#include <fcntl.h>
#include <unistd.h>
#include <zlib.h>

namespace backup {
namespace {
void CollectFiles(const QString& entry, QStringList& files)
{
    const bool deep = entry.endsWith(" /s", Qt::CaseInsensitive);
    const QFileInfo mask(deep ? entry.chopped(3).trimmed() : entry);
    const QDir folder = mask.absoluteDir();
    if (deep)
        for (const QString& inner : folder.entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks))
            CollectFiles(folder.filePath(inner + '/' + mask.fileName() + " /s"), files);
    const QString pattern = mask.fileName() == "*.*" ? "*" : mask.fileName();
    // An entry that names an existing file is taken literally, so brackets in its name do not act
    // as a pattern.
    for (const QString& name : mask.isFile() ? QStringList{mask.fileName()} : folder.entryList({pattern}, QDir::Files | QDir::Hidden))
        files << folder.filePath(name);
}

// The files to store, each once and with the time and size that it has now. The archive and its unfinished pieces are not among them.
QFileInfoList FilesToStore(const QStringList& fileList, const QString& archive, TBackupMode mode)
{
    QStringList names;
    for (const QString& entry : fileList) CollectFiles(entry, names);
    names.removeDuplicates();
    QFileInfoList files;
    for (const QString& name : names) {
        QFileInfo file(name);
        // Reads the time and size now and keeps them, so that the total in the header, the file
        // list and the entry agree even if the file changes later.
        file.stat();
        if (name != archive && !name.startsWith(PassingName(archive)) && (mode == bmAll || HasArchiveFlag(file))) files << file;
    }
    return files;
}

// Writes the pieces under their passing names, and removes them when it ends before the first has taken its own name.
class Writer {
public:
    Writer(const TBackupFile& options, const QString& archive)
        : options(options), archive(archive), out(archive == streamName ? options.BackupStream : &file)
    {
        if (!out) Fail();
        // Nothing on a disk that the user has taken out tells that its run is still at work.
        alone.setStaleLockTime(0);
        if (options.MaxSize && WritesFiles() && !alone.tryLock())
            throw DatabaseError{"Another backup is being written to " + archive + ". Please try again when it is done."};
        // CompressionLevel is an index from 0 to 3 and not a zlib level: 1 stands for storing
        // without compression, 3 for the strongest.
        const int levels[] = {1, 0, Z_DEFAULT_COMPRESSION, 9};
        if (deflateInit(&zlib, levels[options.CompressionLevel]) != Z_OK) throw ArchiveError(ArchiveError::Compression);
    }
    ~Writer()
    {
        deflateEnd(&zlib);
        // Once a piece has taken its own name, the former archive may already be overwritten. The
        // pieces still under passing names are then kept, as the new archive needs them.
        for (int number = 1; number <= pieces && !replacedEarlier; ++number) QFile::remove(Passing(number));
    }

    bool WritesFiles() const { return out == &file; }
    void BeginPiece()
    {
        if (!WritesFiles()) return;
        file.setFileName(Passing(++pieces));
        if (pieces == 1)
            RemoveLeftovers("1");
        else
            file.remove();    // A run that was killed has left it.
        if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner)) Fail();
        // Held while it is written, so that RemoveLeftovers in another run does not take it for a
        // leftover.
        if (pieces == 1) hold.Take(file.fileName());
    }
    // An empty piece may be about to be held. So if this run is killed from now on, the next one knows what it has left.
    void ShowItself()
    {
        if (WritesFiles()) file.flush();
    }
    void EndPiece()
    {
        // flush() only hands Qt's buffer to the system; fsync() waits for the disk, which the user
        // may take out right after this.
        if (!file.flush() || fsync(file.handle()) != 0) Fail();
        file.close();
    }
    // Four bytes, lowest first: 300 becomes 2C 01 00 00. Larger values are cut to 2147483647, so a
    // total beyond 2 GB is stored as that. Negative values pass unchanged, and WriteFileBlocks
    // relies on it.
    void Number(qint64 number)
    {
        const qint32_le bytes(qint32(std::min<qint64>(number, std::numeric_limits<qint32>::max())));
        Bytes(reinterpret_cast<const char*>(&bytes), 4);
    }
    void Text(const QByteArray& text)
    {
        Number(text.size());
        Bytes(text.constData(), text.size());
    }
    // Writes name and time once, then the blocks. If data is left over, the piece was full: a
    // marker goes where the next name would stand, and the next piece goes on with the blocks,
    // without repeating the name.
    void Entry(const QString& name, const QDateTime& date, QIODevice& data, Progress& progress)
    {
        if (!data.open(QIODevice::ReadOnly)) throw ArchiveError(ArchiveError::ReadFile);
        Text(name.toUtf8());
        Number(ToDosTime(date));
        for (WriteFileBlocks(data, progress); !data.atEnd(); WriteFileBlocks(data, progress)) {
            if (pieces == lastPiece) Fail();
            Text(nextDisk + QByteArray::number(pieces + 1).rightJustified(3, '0'));
            EndPiece();
            // Needs the first piece closed and its disk still in place, and must precede
            // BeginPiece, because the passing names from the second piece on contain it.
            if (pieces == 1) fingerprint = Fingerprint(Passing(1));
            hold.Release();    // The user takes the disk out.
            AskForDisk(pieces + 1);
            BeginPiece();
        }
    }
    // Where the disks were changed, each is asked for once more.
    QString Written(int piece) const
    {
        while (!QFile::exists(Passing(piece))) AskForDisk(piece);
        return Passing(piece);
    }
    void TakeOwnNames()
    {
        for (int number = 1; number <= pieces; ++number) {
            if (rename(QFile::encodeName(Written(number)), QFile::encodeName(PieceName(archive, number))) != 0) Fail();
            replacedEarlier = true;
            RemoveLeftovers("\\d+");
            // The new name must be on the disk before the user takes that out.
            const int folder = open(QFile::encodeName(QFileInfo(archive).path()), O_RDONLY | O_DIRECTORY);
            // rename() alone may still sit in the system's cache; syncing the folder makes the new
            // name last.
            fsync(folder);
            close(folder);
        }
    }

private:
    [[noreturn]] void Fail() const
    {
        ArchiveError error(ArchiveError::WriteArchive);
        if (file.error() != QFile::NoError) error.message = WhyNotWritten(archive, error.message + ": " + file.errorString());
        throw error;
    }
    QString Passing(int piece) const { return PassingName(archive, piece == 1 ? run : fingerprint, piece); }
    // Removes the pieces with these numbers that killed runs have left on this disk.
    void RemoveLeftovers(const QString& numbers) const
    {
        const QFileInfo all(PassingName(archive));
        const QRegularExpression piece('^' + QRegularExpression::escape(all.fileName()) + "\\.([0-9a-f]{16})\\." + numbers + '$');
        for (const QString& name : all.dir().entryList(QDir::Files | QDir::Hidden)) {
            const auto found = piece.match(name);
            // Pieces with this run's fingerprint are still waiting for their own names in
            // TakeOwnNames and must survive.
            if (!found.hasMatch() || found.captured(1) == fingerprint) continue;
            const QString left = all.dir().filePath(name);
            if (!QFileInfo(left).size()) continue;    // Its run may only be about to hold it.
            if (Hold nobody; nobody.Take(left)) QFile::remove(left);
        }
    }
    void Bytes(const char* bytes, qint64 count)
    {
        if (out->write(bytes, count) != count) Fail();
    }
    // A block is started only while a full one and 100 bytes more fit below MaxSize. Those 100
    // leave room for the block's length, the zero after the last block and the marker for the next
    // disk. Streams have no limit.
    bool HasRoom() const
    {
        constexpr int closingRecords = 100;
        return !options.MaxSize || !WritesFiles() || file.pos() < options.MaxSize - blockSize - closingRecords;
    }
    void WriteFileBlocks(QIODevice& data, Progress& progress)
    {
        Bytes(segmentMark, 4);
        char plain[blockSize], packed[blockSize];
        while (!data.atEnd() && HasRoom()) {
            const qint64 count = data.read(plain, blockSize);
            if (count <= 0) throw ArchiveError(ArchiveError::ReadFile);
            // A fresh start for each block, so that one can be unpacked without those before it.
            deflateReset(&zlib);
            zlib.next_in = reinterpret_cast<Bytef*>(plain);
            zlib.avail_in = uInt(count);
            zlib.next_out = reinterpret_cast<Bytef*>(packed);
            zlib.avail_out = blockSize;
            const int result = deflate(&zlib, Z_FINISH);
            if (result == Z_STREAM_ERROR) throw ArchiveError(ArchiveError::Compression);
            // The output buffer is no larger than a full block, so data that hardly compresses may
            // not fit. It is then stored plain, with its length negated: 400 announces 400 packed
            // bytes, -1000 announces 1000 plain ones.
            const bool fits = result == Z_STREAM_END;
            Number(fits ? qint64(zlib.total_out) : -count);
            Bytes(fits ? packed : plain, fits ? qint64(zlib.total_out) : count);
            progress.Step(count);
        }
        Number(0);
    }

    const TBackupFile& options;
    const QString archive;
    QFile file;
    QIODevice* const out;
    // Padded to 16 digits, as the pattern in RemoveLeftovers expects: 255 gives fourteen zeros and
    // "ff".
    const QString run = QString::number(QRandomGenerator::system()->generate64(), 16).rightJustified(16, '0');
    QString fingerprint;
    Hold hold;
    // Named by a hash of the archive's path, so runs for the same archive meet at one lock file.
    // It must be declared after archive, which its name is made from.
    QLockFile alone{DataFolder() + '/' + QCryptographicHash::hash(archive.toUtf8(), QCryptographicHash::Sha256).toHex().left(16) + ".lock"};
    int pieces = 0;
    bool replacedEarlier = false;
    z_stream zlib{};
};
}

void TBackupFile::Backup(const QStringList& fileList, const QString& archiveName, const std::function<void(const QString&)>& check) const
{
    const QString archive = archiveName == streamName ? archiveName : QFileInfo(archiveName).absoluteFilePath();
    const QFileInfoList files = FilesToStore(fileList, archive, BackupMode);
    QBuffer list;
    qint64 total = 0;
    for (const QFileInfo& file : files) {
        total += file.size();
        if (SaveFileID) list.buffer() += (file.filePath() + QString("\t%1=%2\r\n").arg(ToDosTime(file.lastModified())).arg(file.size())).toUtf8();
    }
    // The list is stored as an entry of its own and moves the progress too, so its bytes count;
    // the number of files leaves it out.
    total += list.size();

    Writer writer(*this, archive);
    writer.BeginPiece();
    writer.Text(BackupTitle.toUtf8());
    writer.Number(total);
    writer.Number(files.size());
    writer.ShowItself();
    {
        Progress progress("Backup in progress...", total);
        if (SaveFileID) writer.Entry(fileListName, Now(), list, progress);
        for (const QFileInfo& file : files) {
            QFile data(file.filePath());
            writer.Entry(file.filePath(), file.lastModified(), data, progress);
        }
    }
    // Stands where the length of the next name would be, and so ends the archive.
    writer.Number(0);
    if (writer.WritesFiles()) {
        writer.EndPiece();
        if (check) check(writer.Written(1));
        writer.TakeOwnNames();
    }
    // Comes last, so that after a failed run the files still count as changed for the next
    // incremental one.
    if (SetArchiveFlag || BackupMode == bmIncremental) std::ranges::for_each(files, ClearArchiveFlag);
}

}
