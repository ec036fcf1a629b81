/*
 * Checks how documents attached to a member are stored as rows and files, read back, renamed,
 * removed and refused. The fixture uses a temporary folder as the documents folder and member 7 as
 * the owner. Scan makes a document out of bytes, Save replaces the stored list with a new one, and
 * Read and Files then show the two sides that must agree: the database and the disk. Where two
 * desks or two databases meet, tests call SaveDocuments themselves, to hand it an earlier reading
 * or another database.
 */
#include "clients/Attachment.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <QDir>

class Documents : public DatabaseTest {
protected:
    // Both must stand before a test saves: without the folder a save is refused as out of reach,
    // and without the member's row as that of a deleted owner.
    Documents()
    {
        QDir(folder.path()).mkdir("Documents");
        WriteRegValue("DocumentsFolder", folder.filePath("Documents"));
        Put(*db, "Member", {{"MemberInternalNo", 7}});
    }
    // QTemporaryDir deletes the folder when the members are destroyed, after this body, so the
    // setting must not go on naming it.
    ~Documents() override { WriteRegValue("DocumentsFolder", {}); }
    // The source file lies beside the Documents folder, not in it, so Files() doesn't count it.
    Document Scan(const QString& name, const QByteArray& content)
    {
        ReplaceFile(folder.filePath(name), content);
        return Document::FromFile(folder.filePath(name));
    }
    std::vector<Document> Read() { return ReadDocuments(*db, DocumentsOf::Member, 7); }
    // Reads the stored list just before saving, so this desk is up to date and no conflict with
    // another can arise. What is stored but absent from the argument is removed.
    void Save(const std::vector<Document>& documents) { SaveDocuments(*db, DocumentsOf::Member, 7, Read(), documents); }
    // Sorted by name, so that two listings can be compared as they are.
    QStringList Files() { return QDir(folder.filePath("Documents")).entryList(QDir::Files, QDir::Name); }

    QTemporaryDir folder;
    // The first test relies on this date when it expects the year 2026 in lastModify.
    const ClockAt today{QDate(2026, 12, 26)};
};
BOTH_ENGINES(Documents);

TEST_P(Documents, AreFilesNamedAfterTheirDescription)
{
    Save({Scan("scan.jpeg", "one"), Scan("policy.pdf", "two")});
    std::vector<Document> stored = Read();
    ASSERT_EQ(stored.size(), 2u);
    // The key goes between name and extension: with key 5, "scan-%1.jpeg" becomes "scan-5.jpeg".
    const auto name = [](const Document& d, const QString& base) { return base.arg(d.key); };
    EXPECT_EQ(stored[0].savedAs, name(stored[0], "scan-%1.jpeg"));
    EXPECT_EQ(stored[1].savedAs, name(stored[1], "policy-%1.pdf"));
    EXPECT_EQ(stored[0].extension + stored[0].lastModify.toString(" yyyy"), "jpeg 2026");
    EXPECT_EQ(stored[1].Read(), "two");

    // A backup that is restored knows the files by these names, whatever they have been called since.
    const QStringList files = Files();
    stored[0].description = "../../Aadhaar";
    Save(stored);
    EXPECT_EQ(Read().at(0).description, "../../Aadhaar");
    EXPECT_EQ(Files(), files);

    // A path in a description leads nowhere.
    Document odd = Scan("bond.pdf", "three");
    // Nothing of ".." can serve as a file name, so the file is expected as "document-" and the
    // key, still with the extension of its source.
    odd.description = "..";
    stored = Read();
    stored.push_back(odd);
    Save(stored);
    stored = Read();
    EXPECT_EQ(stored[0].Read() + stored[1].Read() + stored[2].Read(), "onetwothree");
    EXPECT_TRUE(Files().contains(name(stored[2], "document-%1.pdf"))) << qPrintable(Files().join(' '));

    // An empty list removes the documents, rows and files alike. Counts can't be negative, so a
    // sum of 0 means that both tables are empty.
    Save({});
    EXPECT_EQ(Files(), QStringList());
    EXPECT_EQ(db->Int("select count(*) from Attachment") + db->Int("select count(*) from MemberAttachment"), 0);
}

TEST_P(Documents, NoneIsLostWhenASaveFails)
{
    Save({Scan("scan.jpeg", "one")});
    const QStringList before = Files();
    Document bad = Scan("policy.pdf", "two");
    // The null date makes the database refuse the row. The list also leaves out scan.jpeg, so this
    // save was about to remove that one: after the failure its row and file must still be there,
    // and no file of the new ones.
    bad.lastModify = {};
    EXPECT_THROW(Save({bad, bad}), DatabaseError);
    EXPECT_EQ(Files(), before);
    EXPECT_EQ(Read().size(), 1u);

    // One whose file is out of reach keeps its row.
    QFile::remove(folder.filePath("Documents/" + before[0]));
    std::vector<Document> stored = Read();
    stored[0].description = "Passport";
    Save(stored);
    EXPECT_EQ(Read().at(0).description, "Passport");
}

// What one desk stored in a folder of its own, no other desk would find.
TEST_P(Documents, AreRefusedWhileTheFolderOfTheOfficeIsOutOfReach)
{
    const Document scan = Scan("scan.jpeg", "one");
    QDir(folder.path()).rename("Documents", "Off");
    EXPECT_EQ(RefusalOf([&] { Save({scan}); }), "Attachment path '" + folder.filePath("Documents") + "' does not exists");
    // The save must not create the missing folder by itself.
    EXPECT_FALSE(QFile::exists(folder.filePath("Documents")));
    QDir(folder.path()).rename("Off", "Documents");
    // The same scan is accepted once the folder is back; RefusalOf gives an empty text when
    // nothing was refused.
    EXPECT_EQ(RefusalOf([&] { Save({scan}); }), "");
}

// A copy or a download that broke off, for example.
TEST_P(Documents, AnEmptyFileIsRefused)
{
    // The refusal comes from reading the file in Scan, before a save is tried.
    EXPECT_EQ(RefusalOf([&] { Scan("scan.jpg", ""); }), folder.filePath("scan.jpg") + " can't be read");
}

TEST_P(Documents, TakeNoOthersPlace)
{
    Save({Scan("pan.pdf", "own")});
    const QString own = Read().at(0).savedAs;
    // A second book counts its documents from 1 too.
    TestDatabase office(GetParam());
    Put(*office, "Member", {{"MemberInternalNo", 7}});
    SaveDocuments(*office, DocumentsOf::Member, 7, {}, {Scan("pan.pdf", "another's")});
    const std::vector<Document> theirs = ReadDocuments(*office, DocumentsOf::Member, 7);
    EXPECT_EQ(Read().at(0).Read(), "own");
    EXPECT_EQ(theirs.at(0).Read(), "another's");
    // The number is added after the key: if the first file is pan-1.pdf, the second becomes
    // pan-1-2.pdf.
    EXPECT_EQ(theirs.at(0).savedAs, QString(own).replace(".pdf", "-2.pdf"));
    // Removing the document of the second database must delete its own file and leave the one with
    // the similar name.
    SaveDocuments(*office, DocumentsOf::Member, 7, theirs, {});
    EXPECT_EQ(Files(), QStringList{own});
}

TEST_P(Documents, OfADeletedOwnerAreRefused)
{
    db->Run("delete from Member");
    EXPECT_EQ(RefusalOf([&] { Save({Scan("scan.jpeg", "one")}); }), "Another user has deleted this record");
    EXPECT_EQ(db->Int("select count(*) from Attachment") + Files().size(), 0);
}

TEST_P(Documents, OfAnotherDeskStayAsItLeftThem)
{
    Save({Scan("scan.jpeg", "one"), Scan("policy.pdf", "two"), Scan("photo.jpg", "three")});
    // Kept to the end as what this desk last saw; the saves below are measured against it and not
    // against the current rows.
    const std::vector<Document> read = Read();

    // Another desk removes one, renames one and attaches one. This desk still shows them as they were.
    std::vector<Document> others = read;
    others.erase(others.begin());
    // After the erase, index 0 is policy.pdf, which is read[1]. So read[0] is now deleted, read[1]
    // renamed and read[2] untouched.
    others[0].description = "Bond.pdf";
    others.push_back(Scan("cheque.jpg", "four"));
    Save(others);
    // Pairs each description with its content, so that a file under the wrong row would show.
    // Sorting makes the result independent of the order of reading.
    const auto contents = [this] {
        QStringList all;
        for (const Document& document : Read()) all << document.description + '=' + document.Read();
        all.sort();
        return all.join(' ');
    };
    const auto save = [&](const std::vector<Document>& documents) {
        return RefusalOf([&] { SaveDocuments(*db, DocumentsOf::Member, 7, read, documents); });
    };
    // A list equal to the earlier reading asks for no change: it neither brings back the deleted
    // scan nor undoes the new name.
    EXPECT_EQ(save(read), "");
    // Index 0 was deleted by the other desk and index 1 renamed; changing either one here is
    // refused.
    for (const size_t changed : {0, 1}) {
        std::vector<Document> own = read;
        own[changed].description = "Passport.jpeg";
        EXPECT_EQ(save(own), "Another user has changed or deleted the document " + read[changed].description + ". Please open the documents again.");
    }
    EXPECT_EQ(contents(), "Bond.pdf=two cheque.jpg=four photo.jpg=three");
    // Compared with the earlier reading, this leaves policy.pdf alone, drops scan.jpeg and
    // photo.jpg and adds pan.pdf. The scan is gone already, which is no conflict. Bond.pdf keeps
    // its new name, and cheque.jpg stays because this desk never saw it.
    EXPECT_EQ(save({read[1], Scan("pan.pdf", "five")}), "");
    EXPECT_EQ(contents(), "Bond.pdf=two cheque.jpg=four pan.pdf=five");
    EXPECT_EQ(Files().size(), 3);
}
