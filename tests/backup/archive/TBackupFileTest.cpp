/*
 * Checks the archive byte by byte, and what reading and writing do to the files around it: pieces
 * on several disks, runs that are stopped or overlap, the choice of files by mode, and malformed
 * input. Tests put files with a fixed time into a temporary folder, write an archive and mostly
 * read it back into `out`. A function passed to Backup is called when the new archive is complete
 * but doesn't have its final name yet, and tests use that moment to stop a run or start another.
 */
#include "backup/archive/TBackupFile.h"
#include "backup/archive/Format.h"
#include "platform/system/Files.h"
#include "support/Answers.h"
#include "support/Desk.h"
#include "support/Print.h"
#include "support/Refusal.h"
#include <QBuffer>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QtEndian>
#include <sys/xattr.h>

using namespace backup;

namespace {
// Four bytes with the lowest first on any machine, so 5 gives 05 00 00 00. The parameter is
// overwritten with the swapped value, because its address is needed.
QByteArray Number(qint32 number) { return {reinterpret_cast<const char*>(&(number = qToLittleEndian(number))), 4}; }
// The length stands before the bytes and no zero closes them. Compressed blocks have the same
// form.
QByteArray Text(const QByteArray& text) { return Number(int(text.size())) + text; }
const QByteArray mark("EC2\0", 4), end = Number(0);

// Bytes that compression can't shorten, the same in each run because of the fixed seed. The size
// should be a multiple of 4, as the bytes beyond the last full group stay zero.
QByteArray Noise(int size)
{
    QByteArray bytes(size, 0);
    QRandomGenerator(7).fillRange(reinterpret_cast<quint32*>(bytes.data()), size / 4);
    return bytes;
}

class Archive : public testing::Test {
protected:
    static inline const QDateTime noon{{2024, 6, 10}, {12, 30, 58}};
    // The DOS form of `noon`: years count from 1980, so 2024 is 44, and seconds go in steps of
    // two, so 58 is 29. An odd second would not come back the same.
    static inline const QByteArray dosNoon = Number(44 << 25 | 6 << 21 | 10 << 16 | 12 << 11 | 30 << 5 | 29);

    QString Put(const QString& name, const QByteArray& content, const QDateTime& date = noon)
    {
        QFile file(folder.filePath(name));
        QDir().mkpath(QFileInfo(file).path());
        // Unbuffered, so that the content is written before the time is set. A later flush would
        // change the time again.
        EXPECT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) && file.write(content) >= 0);
        file.setFileTime(date, QFile::FileModificationTime);
        return file.fileName();
    }
    QStringList Files(const QString& inner = {}) const { return QDir(folder.filePath(inner)).entryList(QDir::Files | QDir::Hidden); }

    Answers user;
    QTemporaryDir folder;
    const QString archive = folder.filePath("x.bak"), out = folder.filePath("out");
};
}

TEST_F(Archive, HasTheseBytes)
{
    // A block takes 16,384 bytes, so the text makes two, of 16,384 and 3,616 bytes. The noise
    // fills one block exactly.
    const QByteArray text(20'000, 'a'), noise = Noise(16'384);
    const QString a = Put("A.txt", text), b = Put("b.bin", noise), c = Put("empty", {});
    TBackupFile{.BackupTitle = "Title"}.Backup({a, b, c, a}, archive);
    // qCompress puts four bytes with the length before the zlib data. The archive doesn't hold
    // them, so they are cut off.
    const auto block = [](const QByteArray& plain) { return Text(qCompress(plain, 1).mid(4)); };
    // A.txt is named twice and stored once: 3 files with 20,000 + 16,384 = 36,384 bytes. Noise
    // that compression can't shorten is stored as it is, with its length negative. A zero closes
    // each file, and one more stands at the end, where a piece with a successor names the next
    // disk.
    EXPECT_EQ(FileContent(archive), Text("Title") + Number(36'384) + Number(3) +                                                          //
                                        Text(a.toUtf8()) + dosNoon + mark + block(text.left(16'384)) + block(text.mid(16'384)) + end +    //
                                        Text(b.toUtf8()) + dosNoon + mark + Number(-16'384) + noise + end +                               //
                                        Text(c.toUtf8()) + dosNoon + mark + end + end);
    // The mask covers group and others, so the archive is open to its owner alone.
    EXPECT_EQ(QFile::permissions(archive) & 0x0077, 0);

    TBackupFile().Restore(archive, out);
    EXPECT_EQ(Files("out"), (QStringList{"A.txt", "b.bin", "empty"}));
    EXPECT_EQ(FileContent(out + "/A.txt") + FileContent(out + "/b.bin"), text + noise);
    EXPECT_EQ(QFileInfo(out + "/A.txt").lastModified(), noon);
}

TEST_F(Archive, IsSplitOverDisks)
{
    const QByteArray noise = Noise(3'000'000);
    const TBackupFile writer{.MaxSize = 1'400'000};
    writer.Backup({Put("in/data", noise)}, archive);
    EXPECT_EQ(Files(), (QStringList{"x.002", "x.003", "x.bak"}));
    const QByteArray first = FileContent(archive), second = FileContent(folder.filePath("x.002"));
    // A piece with a successor ends with a zero and the name of the next disk. The next piece has
    // no header and goes on with the mark.
    EXPECT_TRUE(first.endsWith(end + Text("NEXT:DISK002")) && second.startsWith(mark) && second.endsWith("NEXT:DISK003"));
    EXPECT_LT(std::max(first.size(), second.size()), 1'400'000);

    TBackupFile().Restore(archive, out);
    EXPECT_EQ(FileContent(out + "/data"), noise);
    const QStringList asked{"Please insert disk 2 and click OK to continue.", "Please insert disk 3 and click OK to continue."};
    // The user is asked for disks 2 and 3 once while writing and once while reading, but not for
    // the first.
    EXPECT_EQ(user.said, asked + asked);

    user.yes = false;
    // Nine bytes before the noise shift all that follows, so the pieces would differ from the
    // earlier ones. The unchanged first piece shows that the cancelled run hasn't replaced it.
    EXPECT_THROW(writer.Backup({Put("in/data", QByteArray(noise).fill(1, 9) + noise)}, archive), Abort);
    EXPECT_EQ(Files(), (QStringList{"x.002", "x.003", "x.bak"}));
    EXPECT_EQ(FileContent(archive), first);
    EXPECT_THROW(TBackupFile().Restore(archive, out), Abort);
    // The cancelled restore has left the file from the earlier one untouched.
    EXPECT_EQ(FileContent(out + "/data"), noise);
}

TEST_F(Archive, StaysWholeWhenStoppedBetweenTheRenamesOfItsPieces)
{
    // 120,000 bytes without compression need a third piece, as the headers take some of the 60,000
    // in each.
    const TBackupFile writer{.CompressionLevel = clNone, .MaxSize = 60'000};
    const auto restored = [&] {
        TBackupFile().Restore(archive, out);
        return FileContent(out + "/data");
    };
    writer.Backup({Put("in/data", QByteArray(120'000, 'a'))}, archive);
    for (const int piece : {1, 2, 3}) {
        const QByteArray before = restored(), after(120'000, char('a' + piece));
        // The disk of this piece is out when its turn comes, and the user cancels.
        QString passing;
        const auto takeOut = [&](const QString& first) {
            EXPECT_EQ(restored(), before);
            TBackupFile().Restore(first, out);
            EXPECT_EQ(FileContent(out + "/data"), after);
            // Until it is renamed, a piece has a passing name made from the archive's path, the
            // fingerprint of the first piece and its number. Moving it away plays the disk that is
            // out.
            passing = piece == 1 ? first : PassingName(archive, Fingerprint(first), piece);
            EXPECT_TRUE(QFile::rename(passing, folder.filePath("out/disk")));
            user.yes = false;
        };
        EXPECT_THROW(writer.Backup({Put("in/data", after)}, archive, takeOut), Abort);
        QFile::rename(folder.filePath("out/disk"), passing);
        user.yes = true;
        // The first piece decides. Without it the earlier archive still stands. Once it has its
        // final name the new archive counts, and a later piece is found even under its passing
        // name. So the content goes from a to a, then to c, then to d.
        EXPECT_EQ(restored(), piece == 1 ? before : after) << piece;
    }
    writer.Backup({Put("in/data", QByteArray(120'000, 'z'))}, archive);
    EXPECT_EQ(Files(), (QStringList{"x.002", "x.003", "x.bak"}));
}

TEST_F(Archive, TwoRunsAtOnceLeaveEachOtherAlone)
{
    const QString one = Put("in/one", "1"), two = Put("in/two", "2");
    // The leftover has the form of a passing name. The later runs must clear it away, as the
    // listing of hidden files at the end shows.
    Put(".new.x.bak.0123456789abcdef.1", "left by a killed run");
    const auto restored = [&](const QString& from) {
        QDir(out).removeRecursively();
        TBackupFile().Restore(from, out);
        return Files("out").join(' ');
    };
    // The second run begins and ends while the first waits to rename its archive. Neither touches
    // the other's file, and the last to rename has its content at the path.
    TBackupFile().Backup({one}, archive, [&](const QString& first) {
        TBackupFile().Backup({two}, archive);
        EXPECT_EQ(restored(archive), "two");
        EXPECT_EQ(restored(first), "one");
    });
    EXPECT_EQ(restored(archive), "one");

    const auto work = [&] {
        for (int i = 0; i < 100; ++i) TBackupFile().Backup({one}, archive);
        // What was said in the child isn't seen by the test, so it is thrown to keep Finished from
        // being true.
        if (!user.said.isEmpty()) throw DatabaseError{user.said[0]};
    };
    Desk first(work), second(work);
    EXPECT_TRUE(first.Finished() && second.Finished());
    EXPECT_EQ(restored(archive), "one");
    EXPECT_EQ(Files(), QStringList("x.bak"));
    EXPECT_EQ(user.said, QStringList());
}

TEST_F(Archive, OfSeveralDisksIsWrittenByOneRunAtATime)
{
    const TBackupFile writer{.CompressionLevel = clNone, .MaxSize = 60'000};
    const QString one = Put("in/one", QByteArray(120'000, '1')), two = Put("in/two", QByteArray(120'000, '2'));
    int refused = 0;
    struct Second : Answers {
        // The user is asked here when a disk has to be changed, so the second run is tried while
        // the first is in the midst of its pieces.
        bool GoesOn(const QString&) override { return other(), true; }
        std::function<void()> other;
    } disks;
    disks.other = [&] {
        // The first question tries the other run, and later ones are just counted. A count above 1
        // shows that the first run went on after the refusal.
        if (refused++) return;
        EXPECT_EQ(RefusalOf([&] { writer.Backup({two}, archive); }),
                  "Another backup is being written to " + archive + ". Please try again when it is done.");
    };
    writer.Backup({one}, archive);
    EXPECT_GT(refused, 1);
    EXPECT_EQ(Files(), (QStringList{"x.002", "x.003", "x.bak"}));
    TBackupFile().Restore(archive, out);
    EXPECT_EQ(FileContent(out + "/one"), QByteArray(120'000, '1'));
    // The first run is over, so the same backup that was refused before is now accepted.
    writer.Backup({two}, archive);
    TBackupFile().Restore(archive, out);
    EXPECT_EQ(FileContent(out + "/two"), QByteArray(120'000, '2'));
}

TEST_F(Archive, IncrementalTakesWhatChangedSinceTheFlagsWereCleared)
{
    if (setxattr(QFile::encodeName(Put("in/a", "1")), "user.test", "", 0, 0) != 0) GTEST_SKIP() << "This file system has no extended attributes";
    Put("in/b", "1");
    const auto stored = [&](const TBackupFile& writer) {
        writer.Backup({folder.filePath("in/*")}, archive);
        QDir(out).removeRecursively();
        TBackupFile().Restore(archive, out);
        return Files("out").join(' ');
    };
    const TBackupFile incremental{.BackupMode = bmIncremental};
    // A full backup takes both files and, as asked, clears their flags, so the incremental one
    // after it finds nothing.
    EXPECT_EQ(stored({.SetArchiveFlag = true}), "a b");
    EXPECT_EQ(stored(incremental), "");
    Put("in/b", "2", noon.addSecs(1));
    Put("in/c", "1");
    // A plain backup takes all three files and leaves the flags as they are. So does an
    // incremental one that is stopped before its archive has its name, and the next must still
    // find b and c. That one clears the flags itself.
    EXPECT_EQ(stored({}), "a b c");
    EXPECT_THROW(incremental.Backup({folder.filePath("in/*")}, archive, [](auto&) { throw Abort{}; }), Abort);
    EXPECT_EQ(stored(incremental), "b c");
    EXPECT_EQ(stored(incremental), "");
}

TEST_F(Archive, GoesThroughAStream)
{
    const QString data = Put("in/data", Noise(40'000));
    TBackupFile().Backup({data}, archive);
    QBuffer stream;
    ASSERT_TRUE(stream.open(QIODevice::ReadWrite));
    // The 40,000 bytes are more than the size given, yet a stream gets them in one piece, with the
    // same bytes as the file.
    TBackupFile{.MaxSize = 20'000, .BackupStream = &stream}.Backup({data}, ":STREAM");
    EXPECT_EQ(stream.data(), FileContent(archive));
    // Writing has left the position at the end, where there would be nothing to read.
    stream.seek(0);
    TBackupFile{.RestoreStream = &stream}.Restore(":STREAM", out);
    EXPECT_EQ(FileContent(out + "/data"), FileContent(data));
}

TEST_F(Archive, TakesSubfoldersFirstAndNeverItself)
{
    for (const char* name : {"a.txt", "sub/b.txt", "sub/deep/c.txt"}) Put(name, name);
    // The archive's own path matches the pattern too. It must not be taken in, though a file is
    // already there.
    Put("x.bak", "earlier");
    TBackupFile{.SaveFileID = true}.Backup({folder.filePath("*.* /s")}, archive);
    // An empty title, the total and the number of files take four bytes each, so the first entry
    // begins at 12.
    EXPECT_TRUE(FileContent(archive).mid(12).startsWith(Text("FILE:LIST")));
    QStringList order;
    // With the full path, a file goes below `out` under its whole former path. Both parts are cut
    // off to leave the name within the folder.
    TBackupFile reader{.RestoreFullPath = true,
                       .OnRestoreFile = [&](QString& file, auto&, bool&) { order << file.mid(out.size() + folder.path().size()); }};
    reader.Restore(archive, out);
    EXPECT_EQ(order, (QStringList{"/sub/deep/c.txt", "/sub/b.txt", "/a.txt"}));
    EXPECT_EQ(FileContent(out + folder.filePath("sub/b.txt")), "sub/b.txt");
}

TEST_F(Archive, RestoresByMode)
{
    for (const char* name : {"in/missing", "in/older", "in/same"}) Put(name, "1");
    TBackupFile().Backup({folder.filePath("in/*")}, archive);
    // The digits stand for missing, older and same, in this order. A 1 came from the archive, a 0
    // was kept, and a file that isn't there adds nothing: rmExisting gives "11" because it doesn't
    // create the missing one.
    const std::pair<TRestoreMode, QByteArray> cases[] = {
        {rmAll, "111"}, {rmNoOverwrite, "100"}, {rmNewer, "110"}, {rmExisting, "11"}, {rmExistingNewer, "10"}};
    for (const auto& [mode, expected] : cases) {
        QDir(out).removeRecursively();
        // Two seconds is the smallest difference that the stored time can show.
        Put("out/older", "0", noon.addSecs(-2));
        Put("out/same", "0");
        TBackupFile{.RestoreMode = mode}.Restore(archive, out);
        EXPECT_EQ(FileContent(out + "/missing") + FileContent(out + "/older") + FileContent(out + "/same"), expected) << mode;
    }
}

TEST_F(Archive, TrustsNothingThatItReads)
{
    // Put together, these make a sound archive with one file of one byte. Each case below but the
    // shortest ones changes one part of it.
    const QByteArray head = end + Number(1) + Number(1), entry = Text("/a") + dosNoon, data = mark + Number(-1) + "x" + end + end;
    // The limits are passed by one: a name of 4,097 bytes, a stored block of 16,385, and a
    // compressed one that unpacks to 16,385. INT_MIN has no positive counterpart in an int, so
    // turning its sign would overflow.
    const std::pair<QByteArray, QString> cases[] = {
        {{}, "Cannot read archive"},
        {Number(0x7FFF'FFFF), "Cannot read archive"},
        {head + Text(QByteArray(4097, 'a')) + dosNoon + data, "Cannot read archive"},
        {head + Text("c:\\..\\..\\a") + dosNoon + data, "Cannot read archive"},
        {head + entry + mark + Number(-16'385) + QByteArray(16'385, 0) + end + end, "Cannot read archive"},
        {head + entry + mark + Number(INT_MIN), "Cannot read archive"},
        {head + entry + data.chopped(1), "Cannot read archive"},
        {head + entry + mark + end + Text("NEXT:DISK001"), "Cannot read archive"},
        {head + end, "Cannot read archive"},
        {head + entry + "ZIP!" + end + end, "Invalid archive type"},
        {head + entry + mark + Text(qCompress(QByteArray(16'385, 0)).mid(4)) + end + end, "Compression error"},
    };
    for (const auto& [bytes, message] : cases) {
        Put("x.bak", bytes);
        EXPECT_EQ(RefusalOf([&] { TBackupFile{.RestoreFullPath = true}.Restore(archive, out); }), message) << bytes.left(40).toHex().data();
        // No file may be left, not even where the damage comes after a good block, as with the
        // archive that lacks its last byte.
        EXPECT_EQ(Files("out"), QStringList());
    }
}
