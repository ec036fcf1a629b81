/*
 * Checks the database layer on both engines: binding of values, transactions, bulk inserts, keys
 * and numbers, lost connections, and the refusal of databases that don't fit. Most tests change
 * the fixture's database through db and read it back with plain queries. Where a second party is
 * needed, db.Connect() opens another connection to the same database. The tests of a lost server
 * and of kept answers return at once on the built-in engine. Damaged and foreign files are tested
 * apart, without the fixture.
 */
#include "platform/data/AskOnce.h"
#include "platform/data/RecordSet.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <libpq-fe.h>
#include <poll.h>
#include <sys/socket.h>

class DatabaseRun : public DatabaseTest {};
BOTH_ENGINES(DatabaseRun);

TEST_P(DatabaseRun, TakesLists)
{
    // The name :types is also the beginning of :typesNot, so a list put in place of the first must
    // not touch the second.
    const QString sql = "select count(*) from LastTranNo where Type in (:types) and Type <> :typesNot";
    // POL and PDP are in the list and PDP is taken out again, which leaves one. The third entry
    // matches nothing, but its apostrophe must not end a literal.
    EXPECT_EQ(db->Int(sql, {{"types", QStringList{"POL", "PDP", "it's none"}}, {"typesNot", "PDP"}}), 1);
    EXPECT_EQ(db->Int(sql, {{"types", QStringList{"pol"}}, {"typesNot", "PDP"}}), 1);
    // An empty list must still make a valid condition, one that no row meets.
    EXPECT_EQ(db->Int(sql, {{"types", QStringList()}, {"typesNot", ""}}), 0);
    const QVariantList days{QDate(2014, 1, 1), QDate(2017, 7, 1)};
    EXPECT_EQ(db->Int("select count(distinct StartDate) from PlanServiceTax where StartDate in (:days)", {{"days", days}}), 2);
    QVariantList keys;
    // The keys 0 to 19,999 go into a single list, and the query must still run as one.
    for (int i = 0; i < 20'000; ++i) keys << i;
    EXPECT_GT(db->Int("select count(*) from InsurancePlan where PlanInternalNo in (:keys)", {{"keys", keys}}), 100);
}

TEST_P(DatabaseRun, WorkWaitsForTheCommitAndIsDroppedWithARollback)
{
    QStringList seen;
    db->Transaction([&] {
        // The end of the inner transaction is no commit yet: its work has to wait for the outer
        // one, which is why seen is still empty after it.
        db->Transaction([&] { db->AfterCommit([&] { seen << "kept"; }); });
        EXPECT_TRUE(seen.isEmpty());
    });
    EXPECT_THROW(db->Transaction([&] {
        db->AfterCommit([&] { seen << "dropped"; });
        throw Abort{};
    }),
                 Abort);
    // An empty transaction that commits would run whatever the rolled-back one had left waiting.
    db->Transaction([] {});
    EXPECT_EQ(seen, QStringList{"kept"});
}

TEST_P(DatabaseRun, WritesADateThatIsNoneAsNull)
{
    RecordSet plans(*db, "select PlanInternalNo, ExpiryDate from InsurancePlan where PlanInternalNo = 814", "InsurancePlan");
    plans.Open();
    // The real date comes first, so that the second round has something to clear.
    for (const QDate date : {QDate(2030, 1, 31), QDate()}) {
        plans.At(0)["ExpiryDate"] = date;
        db->ApplyUpdatesInTransaction({&plans});
        EXPECT_EQ(plans.At(0).Date("ExpiryDate"), date);
    }
    EXPECT_FALSE(plans.At(0).Has("ExpiryDate"));
}

// Many rows go to a server in another way than few.
TEST_P(DatabaseRun, InsertsFewAndManyRowsAlike)
{
    // Tab, backslash and line break have a meaning in text formats for bulk data. In that of
    // PostgreSQL's COPY, \N stands for null. Here they're part of the value and must come back
    // unchanged.
    const QString text = "O'Brien\t\"R\\n\\N\"\r\nशाह";
    // The length is given because the first byte is zero, where a plain C string would end. The
    // byte FF can't occur in UTF-8, so the value can't pass as text either.
    const QByteArray bytes("\0\\\xFF\n", 4);
    const auto rows = [&](int from, int count) {
        std::vector<QVariantList> made;
        for (int key = from; key < from + count; ++key)
            made.push_back({key, "S" + QString::number(key), text, QVariant(), key % 2 ? QVariant(bytes) : QVariant()});
        return made;
    };
    const auto insert = [&](int from, int count) {
        db->Transaction([&] {
            db->Insert("LetterHead", {"LetterHeadInternalNo", "LetterHeadName", "SubHeading", "Prefix", "LetterHeadTemplate"}, rows(from, count));
        });
    };
    // Keys 1001 and 1002 go in as a small batch, 2001 to 2300 as a large one, which makes the 302
    // rows counted below.
    insert(1'001, 2);
    insert(2'001, 300);
    QSqlQuery stored =
        db->Run("select SubHeading, Prefix, LetterHeadTemplate, LetterHeadInternalNo from LetterHead where LetterHeadInternalNo > 1000");
    int count = 0;
    for (; stored.next(); ++count) {
        ASSERT_EQ(stored.value(0).toString(), text);
        ASSERT_TRUE(stored.isNull(1));
        // Odd keys carry the bytes and even keys null, which reads back as an empty array.
        ASSERT_EQ(stored.value(2).toByteArray(), stored.value(3).toInt() % 2 ? bytes : QByteArray());
    }
    EXPECT_EQ(count, 302);
    // Keys 1900 to 2000 are free, but 2001 to 2099 are taken. The insert must fail as a whole, so
    // the count stays at 302 and none of the 101 free keys is left behind.
    EXPECT_TRUE(RefusalOf([&] { insert(1'900, 200); }).endsWith("exists already"));
    EXPECT_EQ(db->Int("select count(*) from LetterHead where LetterHeadInternalNo > 1000"), 302);
}

TEST_P(DatabaseRun, HandsOutKeysAndProposesNumbers)
{
    const int key = db->GetNextId("Caption");
    // A request for several keys returns the first of them. If key is 10, this call reserves 11 to
    // 15 and the next one gets 16, which is also what IdGenerator then holds: the last key given
    // out.
    EXPECT_EQ(db->GetNextId("Caption", 5), key + 1);
    EXPECT_EQ(db->GetNextId("Caption"), key + 6);
    EXPECT_EQ(db->Int("select Id from IdGenerator where TableName = 'Caption'"), key + 6);
    EXPECT_EQ(RefusalOf([&] { db->GetNextId("Nothing"); }), "Invalid Table Name passed");

    db->Run("update LastTranNo set TransactionLastNo = 41 where Type = 'POL'");
    // GetNextTransactionNo only proposes and may repeat itself; TakeTransactionNo uses the number
    // up. A braced list is evaluated from left to right, so both proposals surely come before the
    // taking.
    for (const int number : {db->GetNextTransactionNo("POL"), db->GetNextTransactionNo("POL"), db->TakeTransactionNo("POL")}) EXPECT_EQ(number, 42);
    EXPECT_EQ(db->GetNextTransactionNo("POL"), 43);
    EXPECT_EQ(db->GetNextTransactionNo("NEW"), 1);
    EXPECT_EQ(db->TakeTransactionNo("NEW"), 1);
    EXPECT_EQ(db->TakeTransactionNo("NEW"), 2);
    EXPECT_EQ(RefusalOf([&] { db->GetNextTransactionNo(""); }), "Invalid Transaction Type");
}

TEST_P(DatabaseRun, ASaveStaysASuccessWhenWhatFollowsItFails)
{
    RecordSet set(*db, "select * from Setting", "Setting");
    set.Open();
    set.At(0)["Value"] = "kept";
    db->OnSave(&*db, [](const auto&) { throw DatabaseError{"a list can't be read"}; });
    // Both the listener and the work after the commit throw, but the data is stored by then. An
    // error passed on to the caller would look like a failed save and invite a second one.
    EXPECT_NO_THROW(db->ApplyUpdatesInTransaction({&set}, [&] { db->AfterCommit([] { throw DatabaseError{"a file can't be deleted"}; }); }));
    EXPECT_FALSE(set.IsChanged());
    EXPECT_EQ(db->Value("select Value from Setting"), "kept");
}

TEST_P(DatabaseRun, ServerLostBetweenTwoStepsIsFoundAgainInSilence)
{
    if (!db->IsServer()) return;
    // The other connection is opened once, when the lambda is made, and serves both calls. The
    // process number is asked anew each time, since a reconnected db has a different one.
    const auto lose = [&, other = db.Connect()] { other->Run("select pg_terminate_backend(:id)", {{"id", db->Int("select pg_backend_pid()")}}); };
    lose();
    EXPECT_EQ(db->Int("select 7"), 7);
    lose();
    db->Transaction([&] { db->Run("update Setting set Value = 'kept'"); });
    EXPECT_EQ(db->Value("select Value from Setting"), "kept");
}

// A server that crashes says a last word to each desk. The desk can't send any more then, but has something to read, and takes the connection for
// a sound one.
TEST_P(DatabaseRun, ServerThatCrashedIsFoundAgainInSilence)
{
    if (!db->IsServer()) return;
    // The message from the other connection gives db's socket something to read, and poll waits up
    // to five seconds for it. Shutting the sending half then leaves a connection that can be read
    // but not written.
    const auto crash = [&, other = db.Connect()] {
        other->Tell({"Caption"});
        pollfd news{PQsocket(db->Native<PGconn>()), POLLIN, 0};
        ASSERT_EQ(poll(&news, 1, 5'000), 1);
        shutdown(news.fd, SHUT_WR);
    };
    crash();
    EXPECT_EQ(db->Int("select 7"), 7);
    crash();
    db->Transaction([&] { db->Run("update Setting set Value = 'kept'"); });
    EXPECT_EQ(db->Value("select Value from Setting"), "kept");
    // A single write outside a transaction is the third way to meet the dead connection, after a
    // query and a transaction.
    crash();
    db->Run("update Setting set Value = 'written'");
    EXPECT_EQ(db->Value("select Value from Setting"), "written");
}

// What a step has read is good for that step, but never for a save.
TEST_P(DatabaseRun, AsksAServerOnceUntilItWrites)
{
    if (!db->IsServer()) return;
    const auto other = db.Connect();
    const auto captions = [&] { return db->Int("select count(*) from Caption"); };
    const auto add = [](Database& by, int key) { Put(by, "Caption", {{"CaptionInternalNo", key}, {"ShortCaption", QString::number(key)}}); };
    const AskOnce once;
    // One of the three queries is wrong on purpose and must not spoil the others. The first has
    // the very text that captions() asks later.
    AskOnce::Ahead(*db, {{"select count(*) from Caption", {}}, {"select Wrong from Caption", {}}, {"select 7", {}}});
    const int before = captions();
    add(*other, 901);
    // The count kept from before is now one too low. A transaction must see the real one, or a
    // save could rest on old data.
    db->Transaction([&] { EXPECT_EQ(captions(), before + 1); });
    add(*other, 902);
    EXPECT_EQ(captions(), before + 2) << "after a transaction everything is asked anew";
    // The change is made through the other connection, and yet the count asked through db must
    // follow it.
    other->Run("delete from Caption where CaptionInternalNo > 900");
    EXPECT_EQ(captions(), before) << "and after any other change";
}

TEST_P(DatabaseRun, OtherDatabasesAreRefusedAndLeftAlone)
{
    // Versions compare part by part, not as decimals: 2.99 is older than 2.132 because 99 is less
    // than 132, so it leads to the upgrade too.
    for (const auto& [version, wayOut] :
         std::map<QString, QString>{{"2.132", "Please start the program Trivenska Upgrade, which brings it to this version"},
                                    {"2.99", "Please start the program Trivenska Upgrade, which brings it to this version"},
                                    {"2.134", "Please install the new version of Trivenska on this computer"}}) {
        db->Execute("update Setting set Version = " + version);
        EXPECT_EQ(RefusalOf([&] { db.Connect(); }),
                  QString("Your Database is from Ver %1 whereas EXE file is from Ver %2. ").arg(version, Database::Version) + wayOut);
    }
    // Without its Setting table the database isn't recognised, and AnyVersion must not get round
    // that: it waives the version only.
    db->Execute("alter table Setting rename to Settings");
    for (const auto opening : {Database::ThisVersion, Database::AnyVersion})
        EXPECT_EQ(RefusalOf([&] { Database(db.Place(), opening); }),
                  (db->IsServer() ? db.Place().name : db.Place().file) + " is no database of this program");
}

TEST(DatabaseFile, ThatIsNoneIsRefusedAndLeftAlone)
{
    const QTemporaryDir folder;
    const QString name = folder.filePath("letter.txt"), text = QString("Dear Sir, ").repeated(500);
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.write(text.toUtf8());
    // The text must be in the file before the database opens it, not in the buffer of QFile.
    file.flush();
    EXPECT_EQ(RefusalOf([&] { Database({.file = name}); }), "The database is damaged. Please restore a backup.");
    file.seek(0);
    EXPECT_EQ(file.readAll(), text);
    // A folder can't be opened at all, which is told apart from a file with the wrong contents.
    EXPECT_EQ(RefusalOf([&] { Database({.file = folder.path()}); }), "The database " + folder.path() + " can't be opened");
}

TEST(DatabaseFile, ThatIsDamagedSaysSo)
{
    for (const int from : {44, 4096}) {    // the format in its header, and all behind it
        TestDatabase db(Engine::BuiltIn);
        db.Close();
        QFile file(db.Place().file);
        // ReadWrite keeps what the file has; WriteOnly alone would empty it. Both rounds overwrite
        // in place, so the size stays the same.
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.seek(from);
        file.write(QByteArray(from == 44 ? 4 : int(file.size()) - from, 'x'));
        file.close();
        EXPECT_EQ(RefusalOf([&] { db.Connect(); }), "The database is damaged. Please restore a backup.") << from;
    }
}
