#include "clients/Attachment.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "support/TestDatabase.h"
#include <QDir>

class Documents : public DatabaseTest {
protected:
    Documents()
    {
        WriteRegValue("DocumentsFolder", folder.filePath("Documents"));
        Put(*db, "Member", {{"MemberInternalNo", 7}});
    }
    ~Documents() override { WriteRegValue("DocumentsFolder", {}); }
    Document Scan(const QString& name, const QByteArray& content)
    {
        ReplaceFile(folder.filePath(name), content);
        return Document::FromFile(folder.filePath(name));
    }
    std::vector<Document> Read() { return ReadDocuments(*db, DocumentsOf::Member, 7); }
    void Save(const std::vector<Document>& documents) { SaveDocuments(*db, DocumentsOf::Member, 7, Read(), documents); }
    QStringList Files() { return QDir(folder.filePath("Documents")).entryList(QDir::Files, QDir::Name); }

    QTemporaryDir folder;
    const ClockAt today{QDate(2026, 12, 26)};
};
BOTH_ENGINES(Documents);

TEST_P(Documents, AreFilesNamedAfterTheirDescription)
{
    Save({Scan("scan.jpeg", "one"), Scan("policy.pdf", "two")});
    std::vector<Document> stored = Read();
    ASSERT_EQ(stored.size(), 2u);
    const auto name = [](const Document& d, const QString& base) { return base.arg(d.key); };
    EXPECT_EQ(stored[0].savedAs, name(stored[0], "scan-%1.jpeg"));
    EXPECT_EQ(stored[1].savedAs, name(stored[1], "policy-%1.pdf"));
    EXPECT_EQ(stored[0].extension + stored[0].lastModify.toString(" yyyy"), "jpeg 2026");
    EXPECT_EQ(stored[1].Read(), "two");

    // A new description names the file anew; a path in it leads nowhere.
    stored[0].description = "../../Aadhaar";
    stored[1].description = "..";
    Save(stored);
    stored = Read();
    EXPECT_EQ(Files().size(), 2);
    EXPECT_EQ(stored[0].Read() + stored[1].Read(), "onetwo");
    EXPECT_TRUE(Files().contains(name(stored[1], "document-%1.pdf"))) << qPrintable(Files().join(' '));

    Save({});
    EXPECT_EQ(Files(), QStringList());
    EXPECT_EQ(db->Int("select count(*) from Attachment") + db->Int("select count(*) from MemberAttachment"), 0);
}

TEST_P(Documents, NoneIsLostWhenASaveFails)
{
    Save({Scan("scan.jpeg", "one")});
    const QStringList before = Files();
    Document bad = Scan("policy.pdf", "two");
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

TEST_P(Documents, OfAnotherDeskStayAsItLeftThem)
{
    Save({Scan("scan.jpeg", "one"), Scan("policy.pdf", "two"), Scan("photo.jpg", "three")});
    const std::vector<Document> read = Read();

    // Another desk removes one, renames one and attaches one. This desk still shows them as they were, and renames the one that is gone.
    std::vector<Document> others = read;
    others.erase(others.begin());
    others[0].description = "Bond.pdf";
    others.push_back(Scan("cheque.jpg", "four"));
    Save(others);
    const auto contents = [this] {
        QStringList all;
        for (const Document& document : Read()) all << document.description + '=' + document.Read();
        all.sort();
        return all.join(' ');
    };
    std::vector<Document> own = read;
    SaveDocuments(*db, DocumentsOf::Member, 7, read, own);
    EXPECT_EQ(contents(), "Bond.pdf=two cheque.jpg=four photo.jpg=three");
    own[0].description = "Passport.jpeg";
    own.pop_back();
    own.push_back(Scan("pan.pdf", "five"));
    SaveDocuments(*db, DocumentsOf::Member, 7, read, own);
    EXPECT_EQ(contents(), "Bond.pdf=two cheque.jpg=four pan.pdf=five");
    EXPECT_EQ(Files().size(), 3);
}
