/*
 * Tries file replacing, temporary files and folders, and the making of names on a real disk,
 * inside QTemporaryDir folders that go with the test. ReplaceFile is both the thing tested and the
 * tool that lays out files for the other tests. Failures are expected as DatabaseError, whose text
 * RefusalOf gives back.
 */
#include "platform/system/Files.h"
#include "support/Print.h"
#include "support/Refusal.h"
#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
// Hidden files are listed too, so that a temporary file left behind under a dotted name is
// noticed.
QStringList Everything(const QTemporaryDir& folder) { return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden, QDir::Name); }
}

TEST(Files, AReplacedFileIsWholeOrTheOldOne)
{
    const QTemporaryDir folder;
    const QString name = folder.filePath("Report.pdf");
    ReplaceFile(name, "old");
    // Only the owner may read the old file. The replacement is a new file, so these permissions
    // have to be carried over to it; they are compared further down.
    QFile::setPermissions(name, QFile::ReadOwner | QFile::WriteOwner);

    // The writer gets the name of a temporary file and fails after writing half of it. The old
    // content must survive, because the real name is touched only after the writer has succeeded.
    EXPECT_THROW(ReplaceFile(name,
                             [&](const QString& temporary) {
                                 EXPECT_TRUE(temporary.endsWith(".pdf"));    // writers look at the extension
                                 ReplaceFile(temporary, "half");
                                 throw DatabaseError{"cancelled"};
                             }),
                 DatabaseError);
    EXPECT_EQ(FileContent(name), "old");
    EXPECT_THROW(ReplaceFile(name, [](const QString&) {}), DatabaseError);    // nothing was written
    EXPECT_EQ(FileContent(name), "old");
    EXPECT_THROW(ReplaceFile(folder.filePath("missing/Report.pdf"), "new"), DatabaseError);

    ReplaceFile(name, "new");
    EXPECT_EQ(FileContent(name), "new");
    EXPECT_EQ(QFile::permissions(name) & (QFile::ReadGroup | QFile::ReadOther), 0);
    // After three failures and one success nothing but the report may lie in the folder.
    EXPECT_EQ(Everything(folder), QStringList{"Report.pdf"});
}

TEST(Files, AFullDiskIsCalledFull)
{
    // /proc has no room for anything.
    EXPECT_EQ(RefusalOf([] { ReplaceFile("/proc/Report.pdf", "new"); }), "The disk with /proc/Report.pdf is full");
    const QTemporaryDir folder;
    // This folder has room, so the reason handed in comes back unchanged.
    EXPECT_EQ(WhyNotWritten(folder.filePath("Report.pdf"), "It is open elsewhere"), "It is open elsewhere");
}

TEST(Files, ALinkedFileIsReplacedWhereItLies)
{
    const QTemporaryDir folder, disk;
    ReplaceFile(disk.filePath("book.db"), "old");
    QFile::link(disk.filePath("book.db"), folder.filePath("Trivenska.db"));
    // Putting the new file in the place of the link would leave the book on the other disk old,
    // and cut the two apart.
    ReplaceFile(folder.filePath("Trivenska.db"), "new");
    EXPECT_EQ(FileContent(disk.filePath("book.db")), "new");
}

TEST(Files, TemporaryFiles)
{
    const QString one = CreateTempFile("pdf"), two = CreateTempFile(".pdf");
    EXPECT_NE(one, two);
    EXPECT_TRUE(two.endsWith(".pdf") && !two.endsWith("..pdf"));
    EXPECT_TRUE(QFileInfo::exists(one));
}

TEST(Files, FoldersOfKilledRunsGo)
{
    const QTemporaryDir temporary;
    const QByteArray before = qgetenv("TMPDIR");
    // The search for left folders is turned to an empty place, so that the test can't remove those
    // of programs that are running.
    qputenv("TMPDIR", temporary.path().toUtf8());
    const auto leave = [&](const QString& name) {
        EXPECT_TRUE(QDir(temporary.path()).mkdir(name));
        ReplaceFile(temporary.filePath(name) + "/Trivenska.db", "a whole book");
        return temporary.filePath(name);
    };
    // Only the first may go. The second is held below; the third is held by nobody, yet must stay.
    const QString killed = leave("Trivenska-killed"), living = leave("Trivenska-living"), foreign = leave("Trivenska-of others");
    Hold hold;
    // The hold must live until after RemoveLeftFolders, for it is what tells a living run's folder
    // from a killed one's.
    EXPECT_TRUE(hold.Take(living));
    RemoveLeftFolders();
    EXPECT_FALSE(QFile::exists(killed));
    EXPECT_TRUE(QFile::exists(living) && QFile::exists(foreign));
    // A variable that was not set comes back null and is unset again, which differs from setting
    // it to an empty text.
    before.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", before);

    EXPECT_FALSE(Hold().Take(TempFolder())) << "a run holds its own";
}

TEST(Files, SafeNames)
{
    // A forbidden character becomes a blank and the ends are trimmed: of the two quotes around HUF
    // the first leaves a second blank, the last one disappears.
    for (const auto& [text, name] : {std::pair{"a/b:c", "a b c"}, {" R. Patil\t", "R. Patil"}, {"../x", ".. x"}, {"शाह \"HUF\"", "शाह  HUF"}})
        EXPECT_EQ(MakeSafeFileName(text), name);
    for (const QString text : {"", " ?*", "..", "."})
        EXPECT_EQ(RefusalOf([&] { MakeSafeFileName(text); }), "Resulting FileName was empty Input string was: " + text);
    const QTemporaryDir folder;
    // A hundred of these letters take 300 bytes in UTF-8, while Linux file systems commonly allow
    // 255 for a name. The name must be cut by bytes, with room left for the extension.
    const QString longest = folder.filePath(MakeSafeFileName(QString(100, u'क')) + ".pdf");
    ReplaceFile(longest, "a presentation");
    EXPECT_TRUE(QFile::exists(longest));
}

TEST(Files, NamesStayInTheirFolder)
{
    // An empty result means refused. Backslashes separate folders too, and ".." may be used as
    // long as the path ends inside. "../data2/a.pdf" shows that comparing with "/data" as a mere
    // beginning of the text is not enough.
    for (const auto& [name, file] : {std::pair{"a.pdf", "/data/a.pdf"},
                                     {"Documents\\a.pdf", "/data/Documents/a.pdf"},
                                     {"b/../a.pdf", "/data/a.pdf"},
                                     {"..a.pdf", "/data/..a.pdf"},
                                     {"../a.pdf", ""},
                                     {"b\\..\\..\\a.pdf", ""},
                                     {"../data2/a.pdf", ""},
                                     {"/etc/passwd", ""},
                                     {"C:\\a.pdf", ""},
                                     {"", ""},
                                     {".", ""}})
        EXPECT_EQ(FileInFolder("/data/", name), file) << name;
}
