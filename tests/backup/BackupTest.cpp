/*
 * Checks that a backup archive brings back the whole database, and that trouble on the way costs
 * neither the earlier archive nor the live data. A test fills or marks the database of the
 * fixture, writes an archive into a temporary folder, then changes, damages or interrupts
 * something and compares cells, files or the wording of a refusal. Answers plays the user: it
 * replies to questions and keeps what was said, and Interrupter steps in through its signs of
 * progress. Work that may end a process runs in a child at another desk, so that the test itself
 * lives on to look at what is left.
 */
#include "backup/Backup.h"
#include "backup/Restore.h"
#include "backup/Snapshot.h"
#include "backup/archive/TBackupFile.h"
#include "backup/engines/SqliteFile.h"
#include "core/Setting.h"
#include "fixtures/SampleBook.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "session/Users.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Desk.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <QThread>
#include <csignal>
#include <sys/resource.h>

using namespace backup;
using testing::HasSubstr;

namespace {
// Does something at the nth sign of progress.
struct Interrupter : Answers {
    Interrupter(int at, const std::function<bool()>& act) : left(at), act(act) {}
    // Texts that don't begin with `during` aren't counted; while it is unset, each text counts.
    // The count meets zero once, so `act` runs once unless it sets `left` again. With at = 2 the
    // first sign leaves 1 and goes on, the second leaves 0 and returns what `act` says, the third
    // leaves -1 and goes on. A false is the wish to stop.
    bool ShowProgress(const QString& text, int, bool) override { return !text.startsWith(during) || --left != 0 || act(); }
    int left;
    std::function<bool()> act;
    QString during;
};

class Backups : public DatabaseTest {
protected:
    // The name on the letterhead marks a state of the database. A test writes one name before the
    // backup and another after it, and the name found at the end tells which state is there.
    void Mark(const QString& name) { db->Run("update LetterHead set Name = :name", {{"name", name}}); }
    QString Marked() { return db->Value("select Name from LetterHead").toString(); }
    // The refusal of a restore as text. It is empty when the restore went through, so tests that
    // expect success compare it with "".
    std::string RefusedRestore()
    {
        return RefusalOf([&] { RestoreDatabase(*db, archive); }).toStdString();
    }
    // Runs `work` in a process of its own, on its own connection.
    bool AtAnotherDesk(const std::function<void(Database&)>& work)
    {
        // The fixture lets go of its connection first: the child must not share it, and a restore
        // is refused while somebody else uses the database. It is opened again even if the child
        // was killed.
        db.Close();
        const bool finished = Desk([&] { work(*db.Connect()); }).Finished();
        db.Open();
        return finished;
    }

    Answers user;
    // This has to stand before `archive`, as members are initialised in the order of their
    // declaration and the path is built from the folder.
    QTemporaryDir folder;
    const QString archive = folder.filePath("Trivenska.Bak"), temporary = TempFolder();
};
}
BOTH_ENGINES(Backups);

// The archive of one engine is restored into a database of each engine, so values, defaults, keys
// and indexes have to survive the change from one to the other.
TEST_P(Backups, RestoreEveryCellOnEitherEngine)
{
    sample::FillSampleBook(*db, 12);
    // The text holds what a copy in text form could take for its own signs: a tab, a quote, \N, a
    // line break and \. at the end, which mean null and end of data to PostgreSQL's COPY. The
    // bytes include a zero, so their number is given.
    db->Run("update LetterHead set Name = :text, SubHeading = '', Prefix = null, LetterHeadTemplate = :bytes",
            {{"text", "कुलकर्णी\t'a\\N'\r\n\\."}, {"bytes", QByteArray("\0\\\xFF\n", 4)}});
    // What an older version had, and the dictionary doesn't know.
    db->Execute("create table Older (OlderNo integer primary key, Since date, Rate numeric(19,4) not null default 1.5)");
    db->Execute("insert into Older values (1, '2004-06-10', 0.0001)");
    const QStringList cells = AllCells(*db);
    BackupDatabase(*db, folder.path());
    const int policies = db->Int("select count(*) from PolicyProposal");

    for (const Engine engine : Engines()) {
        TestDatabase target(engine);
        // A table that the target alone has. The restore replaces the whole content, so selecting
        // from it must fail afterwards.
        target->Execute("create table Newer (n integer)");
        AddUser(*target, "restoring", "secret");
        RestoreDatabase(*target, archive);
        EXPECT_TRUE(user.said.last().contains(QString("Policies in it: %1.").arg(policies)));
        DatabasePlace place = target.Place();
        // On a server the desk logs in as the user who was added before the restore, so opening
        // the connection already shows that the login outlived it.
        if (target->IsServer()) place.user = "restoring", place.password = "secret";
        {
            Database desk(place);
            EXPECT_EQ(Difference(AllCells(desk, {"DatabaseUser"}), cells), "");
            EXPECT_EQ(desk.Int("select count(*) from (" + UsersSql(desk) + ") as listed where UserName = 'restoring'"), 1) << "the logins stay";
            desk.Run("insert into Older (OlderNo) values (:key)", {{"key", desk.GetNextId("Member")}});
            // The stored row has 0.0001 and the new one takes the default of 1.5, together 1.5001.
            // So the fourth decimal and the default of the column have both come across.
            EXPECT_EQ(desk.Amount("select sum(Rate) from Older"), Money(1.5001));
            EXPECT_EQ(desk.Int("select count(*) from Company where CompanyShortName = 'lic'"), 1);
            // The rules of the table must come back with its rows: key 1 is taken by the row from
            // the archive, and Rate still accepts no null.
            EXPECT_THAT(RefusalOf([&] { desk.Run("insert into Older (OlderNo) values (1)"); }).toStdString(), HasSubstr("exists already"));
            EXPECT_ANY_THROW(desk.Run("update Older set Rate = null"));
            EXPECT_ANY_THROW(desk.Run("select * from Newer"));
            // Each engine lists its indexes in a catalogue of its own, with other details, so just
            // the number of those with this prefix is compared.
            const auto indexes = [](Database& of) {
                return of.Int(of.IsServer() ? "select count(*) from pg_indexes where indexname like 'ix%'"
                                            : "select count(*) from sqlite_master where name like 'ix%'");
            };
            EXPECT_EQ(indexes(desk), indexes(*db));
            // The added user must be able to take a backup too. On a server this needs rights on
            // the tables that the restore has made.
            BackupDatabase(desk, folder.filePath("by any user"));
        }
        // A PostgreSQL login belongs to the server and not to one database, so it would outlast
        // the target. The desk that used it was closed with the block above.
        if (target->IsServer()) DeleteUser(*target, "restoring");
    }
}

// Another connection saves a pair of rows at each sign of progress while the backup runs. The
// archive must hold both rows of a pair or neither.
TEST_P(Backups, ShowOneMomentWhileAnotherDeskSaves)
{
    const auto other = db.Connect();
    int saves = 0;
    Interrupter desk(1, [&] {
        other->Transaction([&] {    // These two tables lie far apart.
            Put(*other, "Address", {{"AddressInternalNo", ++saves}});
            Put(*other, "Target", {{"TargetInternalNo", 1000 + saves}});
        });
        // Puts the count back to 1, so that the next sign saves again. The 1 also becomes the true
        // that lets the backup go on.
        return desk.left = 1;
    });
    BackupDatabase(*db, archive);
    // From 0 the count just falls further below zero, so nothing more is saved while the archive
    // is unpacked.
    desk.left = 0;
    const Snapshot snapshot = Snapshot::Unpack(archive);
    SqliteFile file(snapshot.File());
    // The keys of this test's targets begin at 1001, which keeps lower ones out of the count.
    EXPECT_EQ(file.Value("select count(*) from Address"), file.Value("select count(*) from Target where TargetInternalNo > 1000"));
    // Some pairs must have been saved too late for the archive. If it held them all, the equal
    // counts would not show that one moment was kept.
    EXPECT_LT(file.Value("select count(*) from Address").toInt(), saves);
}

// A cancel, a kill and a disk that takes nothing strike at several points of a backup and of a
// restore. After each, the archive must be the earlier one byte for byte and the database must
// hold its live cells.
TEST_P(Backups, LeaveTheEarlierArchiveAndTheDataWhenInterrupted)
{
    Mark("earlier");
    BackupDatabase(*db, archive);
    const QByteArray earlier = FileContent(archive);
    Mark("live");
    const QStringList live = AllCells(*db);
    // With a limit of 0 a write that would lengthen a file fails. SIGXFSZ is ignored, or the
    // signal would end the process before the write could return its error. The hard limit is
    // lowered as well and can't be raised again without privileges, so this belongs in a child
    // process.
    const auto limitFiles = [](rlim_t size) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{size, size};
        return setrlimit(RLIMIT_FSIZE, &limit) == 0;
    };
    const std::function<bool()> troubles[] = {[] { return false; }, [] { return raise(SIGKILL) == 0; }, [&] { return limitFiles(0); }};
    for (const auto& trouble : troubles) {
        // Each count has to be reached during the backup. An interruption that never came would
        // let the child finish, and the expectation would fail.
        for (const int at : {2, 10, 40}) {
            EXPECT_FALSE(AtAnotherDesk([&](Database& own) {
                Interrupter interrupter(at, trouble);
                BackupDatabase(own, archive);
            }));
            EXPECT_EQ(FileContent(archive), earlier);
        }
        // The server's disk is not this program's.
        if (db->IsServer() && &trouble == &troubles[2]) continue;
        // The start of the progress text picks the stage of the restore, and the second sign
        // within that stage brings the trouble.
        for (const QString during : {"Reading", "Restoring"}) {
            EXPECT_FALSE(AtAnotherDesk([&](Database& own) {
                Interrupter interrupter(2, trouble);
                interrupter.during = during;
                RestoreDatabase(own, archive);
            }));
            EXPECT_EQ(Difference(AllCells(*db), live), "") << &trouble - troubles << qPrintable(during);
        }
    }
    // One undisturbed backup must also clear away what the interrupted runs left: hidden files are
    // listed too, and the archive has to be alone in the folder.
    BackupDatabase(*db, archive);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList{"Trivenska.Bak"});
}

TEST_P(Backups, AskBeforeCancelEndsThem)
{
    // Yes comes before No, because the archive that the second round writes would spoil the check
    // that an aborted backup leaves none.
    for (const bool aborts : {true, false}) {
        Interrupter cancel(1, [] { return false; });
        cancel.during = "Reading";
        cancel.yes = aborts;
        if (aborts)
            EXPECT_THROW(BackupDatabase(*db, archive), Abort);
        else
            BackupDatabase(*db, archive);
        EXPECT_EQ(cancel.said, QStringList{"Do you want to abort the Backup?"});
        EXPECT_EQ(QFile::exists(archive), !aborts);
    }
}

// An agent loses his database, starts with an empty one and closes the program, which backs it up.
TEST_P(Backups, KeepAnotherBooksArchiveBesideTheirOwn)
{
    sample::FillSampleBook(*db, 12);
    BackupDatabase(*db, archive);
    const QByteArray good = FileContent(archive);
    const auto archives = [&] { return QDir(folder.path()).entryList(QDir::Files, QDir::Name); };
    {
        const TestDatabase empty(GetParam());
        BackupDatabase(Db(), archive);
        // The second backup of the empty book takes the place of its own first one. If it were set
        // aside as well, there would be three files instead of two.
        BackupDatabase(Db(), archive);
    }
    ASSERT_EQ(archives().size(), 2);
    // The archive of the sample book was moved to a name with the day of the run, and its bytes
    // are unchanged.
    EXPECT_EQ(FileContent(folder.filePath("Trivenska " + QDate::currentDate().toString(Qt::ISODate) + ".Bak")), good);
    EXPECT_EQ(Snapshot::Unpack(archive).policies, 0);
    // Asked with the usual path, ArchiveOfBook leads to the archive that belongs to this database,
    // which is the one set aside and not the one now at that path.
    EXPECT_EQ(FileContent(ArchiveOfBook(*db, archive)), good);

    // A later state of the same book takes its archive's place.
    BackupDatabase(*db, archive);
    // With a policy less it is a later state and still the same book, so the number of files stays
    // at two.
    db->Run("delete from PolicyProposal where PolicyPropInternalNo = (select min(PolicyPropInternalNo) from PolicyProposal)");
    BackupDatabase(*db, archive);
    EXPECT_EQ(archives().size(), 2);
    // A file that is no archive at all isn't overwritten either: it is kept beside the new one and
    // makes the third.
    ReplaceFile(archive, "a letter");
    BackupDatabase(*db, archive);
    EXPECT_EQ(archives().size(), 3);
}

// An agent restores the wrong archive, and closes the program before he notices.
TEST_P(Backups, KeepWhatWasEnteredAfterTheStateThatWasRestored)
{
    const QString old = folder.filePath("March.Bak");
    BackupDatabase(*db, old);
    // A key is drawn and the mark is changed, so the next archive holds a state that March.Bak
    // doesn't have.
    db->GetNextId("Family");
    Mark("entered since");
    BackupDatabase(*db, archive);
    const QByteArray newer = FileContent(archive);
    RestoreDatabase(*db, old);
    // The database now goes on from March.Bak. Its backup would wipe out what was entered since,
    // so the newer archive has to move to a dated name first.
    BackupDatabase(*db, archive);
    EXPECT_EQ(FileContent(folder.filePath("Trivenska " + QDate::currentDate().toString(Qt::ISODate) + ".Bak")), newer);
    // Backed up once more, the restored book replaces its own archive. That leaves three files:
    // March.Bak, the dated one and the one at the usual path.
    BackupDatabase(*db, archive);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 3);
}

// Each archive differs from a good one in one respect. The refusal must name the right kind of
// trouble, and the mark must still be "live" at the end.
TEST_P(Backups, RefuseADamagedOrForeignArchive)
{
    Mark("earlier");
    const Snapshot earlier = Snapshot::Take(*db);
    Mark("live");
    // Uncompressed blocks have no check value of their own.
    const auto pack = [&](const Snapshot& snapshot, qint64 pieces = 0) {
        // The checksum of the snapshot travels as the title. Without compression the words of the
        // database stand in the archive as they are, so a test can find and change them. A size
        // above 0 splits the archive into pieces.
        TBackupFile{.BackupTitle = snapshot.Checksum(), .CompressionLevel = clNone, .MaxSize = pieces}.Backup({snapshot.File()}, archive);
        return FileContent(archive);
    };
    const QByteArray whole = pack(earlier);
    // In turn: one letter is changed, half the file is cut off, a file name leads out of the
    // folder, and the content is plain text. The first and third keep the length, 13 characters
    // for the name, so the length fields still fit.
    for (const QByteArray& bytes : {QByteArray(whole).replace("earlier", "Earlier"), whole.left(whole.size() / 2),
                                    QByteArray(whole).replace("/Trivenska.db", "/../../../.db"), QByteArray("no archive")}) {
        ReplaceFile(archive, bytes);
        EXPECT_THAT(RefusedRestore(), HasSubstr("Could not restore Zip File"));
    }

    // The first piece of one backup is put before the later pieces of another. Each piece is well
    // formed by itself, so the mixture shows only when the content is checked as a whole.
    const QByteArray firstPiece = pack(earlier, 300'000);
    db->Run("update Underwritting set LongRemark = upper(LongRemark)");
    pack(Snapshot::Take(*db), 300'000);
    ReplaceFile(archive, firstPiece);
    EXPECT_THAT(RefusedRestore(), HasSubstr("The backup is damaged"));

    // Here the archive is sound and the database in it can be read, but it brings a trigger that
    // would delete families while the members are filled in. The snapshot's own file is altered,
    // so this has to follow the cases that need it as it was.
    SqliteFile(earlier.File()).Execute("create trigger t after insert on Member begin delete from Family; end");
    pack(earlier);
    EXPECT_THAT(RefusedRestore(), HasSubstr("no backup of this program"));

    // What an archive of the earlier product holds begins so.
    const QString dump = folder.filePath("Tmp1.bak");
    ReplaceFile(dump, "TAPE" + QByteArray(10'000, 1));
    // The packing is in order here, so the refusal rests on the content alone.
    TBackupFile().Backup({dump}, archive);
    EXPECT_THAT(RefusedRestore(), HasSubstr("no backup of this program"));
    EXPECT_EQ(Marked(), "live");

    // A desk that has the next version already has written it.
    SqliteFile(earlier.File()).Execute("drop trigger t; update Setting set Version = Version + 0.001");
    pack(earlier);
    // What was said so far is dropped, so that the empty list below shows that this refusal comes
    // without any question to the user.
    user.said.clear();
    EXPECT_THAT(RefusedRestore(), HasSubstr("Please install the new version"));
    EXPECT_EQ(user.said, QStringList());
    EXPECT_EQ(Marked(), "live");
}

TEST_P(Backups, AreRestoredOnlyAfterYesAndAlone)
{
    Mark("earlier");
    WriteSafetyArchive(*db, archive);
    EXPECT_EQ(ReadRegValue("DataImportBackup", "").toString(), archive);
    Mark("live");
    user.yes = false;
    // The restore calls this when the pages are to be left. Neither a No nor a missing file may
    // get that far.
    const auto stay = [] { FAIL() << "the pages are left only after a Yes"; };
    EXPECT_THROW(RestoreDatabase(*db, archive, stay), Abort);
    // The user would still say No, yet a missing file ends in an error and not in Abort: the file
    // is looked at before the question is put.
    EXPECT_THROW(RestoreDatabase(*db, archive + 'x', stay), DatabaseError);
    user.yes = true;
    {
        const auto other = db.Connect();
        // An SQLite connection touches its file at the first statement, so this read makes the
        // other desk a real user of the database.
        other->Value("select Name from LetterHead");
        EXPECT_THAT(RefusedRestore(), HasSubstr("Another program is using the database"));
    }
    EXPECT_EQ(Marked(), "live");
    // The other connection ended with its block, so the same restore now goes through.
    EXPECT_EQ(RefusedRestore(), "");
    EXPECT_EQ(db.Connect()->Value("select Name from LetterHead"), "earlier");
}

// What was sent after the backup must not go out again after a restore. Message 1 waits in the
// archive but comes back as sent, and 2 still waits. Messages 5 and 6 aren't in the archive and
// are kept as sent. Member 3 isn't in it either, so 6 loses its member and its schedule, while 5
// keeps both.
TEST_P(Backups, KnowWhichMessagesHaveGoneOutSince)
{
    const auto message = [&](int key, int member, const QVariant& sentOn) {
        Put(*db, "SMSQueue",
            {{"SMSID", key},
             {"MemberInternalNo", member},
             {"MobileNo", "91980000000" + QString::number(key)},
             {"SentOn", sentOn},
             {"SMSScheduleID", 1},
             {"Subject", "wish"}});
    };
    for (const int member : {1, 2}) Put(*db, "Member", {{"MemberInternalNo", member}, {"Name", "M" + QString::number(member)}});
    Put(*db, "SMSSchedule", {{"SMSScheduleID", 1}});
    for (const int key : {1, 2}) message(key, key, {});
    // The rows above were given their keys by hand, past the counter. At 10 it stays clear of the
    // keys 1 to 6.
    db->Run("update IdGenerator set Id = 10 where TableName = 'SMSQueue'");
    BackupDatabase(*db, archive);
    // A minute ahead, so that the sending surely counts as later than the backup taken just
    // before.
    const QDateTime sent = Now().addSecs(60);
    db->Run("update SMSQueue set SentOn = :sent where SMSID = 1", {{"sent", sent}});
    Put(*db, "Member", {{"MemberInternalNo", 3}, {"Name", "M3"}});
    message(5, 2, sent);
    message(6, 3, sent);
    EXPECT_EQ(RefusedRestore(), "");
    // Each number ends with the key that the message had at first, so sorting by it gives a fixed
    // order whatever keys the restore assigns.
    EXPECT_EQ(RowsOf(*db, "select coalesce(MemberInternalNo, 0), MobileNo, case when SentOn is null then 'waits' else 'sent' end, Subject, "
                          "coalesce(SMSScheduleID, 0) from SMSQueue order by 2"),
              QStringList({"1|919800000001|sent|wish|1", "2|919800000002|waits|wish|1", "2|919800000005|sent|wish|1", "0|919800000006|sent|wish|0"}));
}

// An agent restores an archive and then, to look something up, the same one again.
TEST_P(Backups, SendNoMessageAgainHoweverOftenTheyAreRestored)
{
    Put(*db, "Member", {{"MemberInternalNo", 1}, {"Name", "M1"}});
    const QDateTime queued = Now().addDays(-1);
    const auto message = [&](int key, const QVariant& member, const char* text, const QDateTime& receivedOn) {
        Put(*db, "SMSQueue",
            {{"SMSID", key}, {"MemberInternalNo", member}, {"MobileNo", "919800000001"}, {"Message", text}, {"ReceivedOn", receivedOn}});
    };
    message(1, 1, "to a client", queued);
    message(2, {}, "to a typed name", queued);
    // The same number and text as the message before and no member either, so the day it was
    // received is all that tells the two apart.
    message(3, {}, "to a typed name", queued.addDays(-7));
    message(4, {}, "still waiting", queued);
    db->Run("update IdGenerator set Id = 10 where TableName = 'SMSQueue'");
    BackupDatabase(*db, archive);
    db->Run("update SMSQueue set SentOn = :sent where SMSID in (1, 2)", {{"sent", Now().addSecs(60)}});
    // The second restore starts from what the first one left. The archive knows messages 1 and 2
    // as waiting both times, so the knowledge that they were sent has to survive the first round.
    for (const int time : {1, 2}) {
        EXPECT_EQ(RefusedRestore(), "");
        // count(SentOn) passes over nulls, so the last number is that of the messages sent: one of
        // the two to a typed name.
        EXPECT_EQ(RowsOf(*db, "select Message, count(*), count(SentOn) from SMSQueue group by Message order by 1"),
                  QStringList({"still waiting|1|0", "to a client|1|1", "to a typed name|2|1"}))
            << time;
        // Of the two alike, the one still waiting must be message 3, whose day lies seven days
        // before the other's. Had the wrong one been marked as sent, the day would tell.
        EXPECT_EQ(db->Date("select ReceivedOn from SMSQueue where SentOn is null and Message like 'to%'"), queued.date().addDays(-7)) << time;
    }
}

TEST_P(Backups, RefuseWhatCannotHoldOne)
{
    const QString far = folder.filePath("no/disk/x.bak");
    // A name of blanks counts as none, and a bare file name has no folder, so neither says where
    // to write.
    EXPECT_EQ(RefusalOf([&] { BackupDatabase(*db, " "); }), "Please enter the Backup file name");
    EXPECT_EQ(RefusalOf([&] { BackupDatabase(*db, "x.bak"); }), "Please enter a valid path");
    EXPECT_EQ(RefusalOf([&] { BackupDatabase(*db, far); }), "The File couldnot be created. Could not take backup at " + far);
    if (!db->IsServer()) {
        // The link has another path than the database but leads to the same file, so comparing the
        // names would not stop the backup from overwriting the live data.
        QFile::link(db.Place().file, folder.filePath("link"));
        EXPECT_TRUE(RefusalOf([&] { BackupDatabase(*db, folder.filePath("link")); }).startsWith("This is the database itself"));
    }
    // Once the data is marked as not proper, a good path doesn't help: the backup is refused and
    // no file is left there.
    SetDataProper(false);
    EXPECT_EQ(RefusalOf([&] { BackupDatabase(*db, archive); }), "It seems data has become corrupt while importing Data. Can't Backup");
    EXPECT_FALSE(QFile::exists(archive));
}

// The full disk is staged within PostgreSQL. An event trigger gives each newly created table a row
// trigger that raises disk_full, so the restore fails at the first row for a new table. The backup
// has to be taken before that.
TEST_P(Backups, SayThatTheDiskOfTheServerIsFull)
{
    if (!db->IsServer()) GTEST_SKIP() << "LeaveTheEarlierArchiveAndTheDataWhenInterrupted fills that of this desk";
    BackupDatabase(*db, archive);
    // No new table takes a row.
    db->Execute("create function refuse_row() returns trigger language plpgsql as $$ begin raise disk_full; end $$; "
                "create function fill_disk() returns event_trigger language plpgsql as $$ begin "
                "execute 'create trigger no_space before insert on ' || (select object_identity from pg_event_trigger_ddl_commands() "
                "where object_type = 'table') || ' for each row execute function refuse_row()'; end $$; "
                "create event trigger no_space on ddl_command_end when tag in ('CREATE TABLE') execute function fill_disk()");
    EXPECT_EQ(RefusedRestore(), "Could not restore the data base. The disk is full. Nothing was saved.");
}

// The file is spoilt in two places in turn. With a bad page inside, the database still opens and
// is restored in the usual way. With a bad header it can't be opened, so RestoreOverWreck works on
// the file itself.
TEST(WreckedDatabase, SpoilsNoArchiveAndCanBeRestoredOver)
{
    Answers user;
    TestDatabase db(Engine::BuiltIn);
    const QString file = db.Place().file, archive = file + ".bak";
    const QStringList cells = AllCells(*db);
    BackupDatabase(*db, archive);
    // SQLite counts pages from 1, so with pages of 4096 bytes a table whose root is page 5 begins
    // at 4 * 4096 = 16,384.
    const qsizetype page = db->Int("select rootpage - 1 from sqlite_master where name = 'CommissionRate'") * 4096;
    db.Close();
    for (const qsizetype at : {page, qsizetype(0)}) {
        // The child holds a connection open until it is killed. The file it writes tells the test
        // that the connection stands.
        Desk companion([&] {
            const auto open = db.Connect();
            ReplaceFile(file + ".open", "");    // It holds the lock now.
            pause();
        });
        while (!QFile::exists(file + ".open")) QThread::msleep(10);
        // Removed at once, or the next round would take the old signal for its own and go on
        // before its companion is ready.
        QFile::remove(file + ".open");
        // In the first round the companion goes before the damage. In the second it stays, to show
        // that a wreck isn't replaced while another desk has it open.
        if (at) companion.Kill();
        // At 0 the hundred bytes cover the whole header of an SQLite file, which is what IsWrecked
        // has to notice. At the other place they spoil the start of one table's page and leave the
        // header whole.
        if (QFile wreck(file); wreck.open(QIODevice::ReadWrite) && wreck.seek(at)) wreck.write(QByteArray(100, 'x'));
        EXPECT_EQ(IsWrecked(file), at == 0);
        if (at == 0) {
            // What it saves from now on would be lost with the wreck.
            EXPECT_EQ(RefusalOf([&] { RestoreOverWreck(file, archive); }),
                      "Another program is using the database. Please close it on every desk and try again.");
            companion.Kill();
            RestoreOverWreck(file, archive);
            db.Open();
        } else {
            db.Open();
            // The backup checks what it has read and refuses, so the good archive is still in its
            // place for the restore that follows.
            EXPECT_TRUE(RefusalOf([&] { BackupDatabase(*db, archive); }).startsWith("Backup failed verification test.("));
            RestoreDatabase(*db, archive);
        }
        EXPECT_EQ(Difference(AllCells(*db), cells), "");
        db.Close();
        // What can still be read of the damaged book is kept.
        QDir folder = QFileInfo(file).dir();
        const QStringList kept = folder.entryList({"*.damaged"});
        EXPECT_EQ(kept.size(), 1);
        // Taken away, so that the next round counts just the damaged file that it has set aside
        // itself.
        folder.remove(kept.value(0));
    }
}
