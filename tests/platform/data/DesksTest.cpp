/*
 * Lets several desks work on one database at once, or kills them at random moments, and then
 * checks that what is stored is whole. SaveDocument writes a header with its lines in one
 * transaction, and Documents counts the results and checks them against each other. Each desk
 * opens a connection of its own, and the test looks at the database only after the desks are done.
 * The last test cuts off the creation of a new database and lets a second start complete it.
 */
#include "platform/data/RecordSet.h"
#include "support/Answers.h"
#include "support/Desk.h"
#include "support/TestDatabase.h"
#include <atomic>
#include <random>
#include <sys/mman.h>
#include <thread>

namespace {
// A numbered document of one to eight lines; its header says how many.
void SaveDocument(Database& db, int lines)
{
    // The condition is never true: the set opens without rows and serves only to add new ones.
    RecordSet header(db, "select * from InsuranceTransaction where 0 = 1", "InsuranceTransaction");
    RecordSet rows(db, "select * from SubAgency where 0 = 1", "SubAgency");
    const int key = db.GetNextId("InsuranceTransaction");
    const Row document = header.Add();
    document["TransactionInternalNo"] = key;
    document["Type"] = "PRO";
    document["No"] = db.GetNextTransactionNo("PRO");
    document["Remark"] = QString::number(lines);
    for (int i = 0; i < lines; ++i) {
        const Row row = rows.Add();
        row["SubAgencyInternalNo"] = db.GetNextId("SubAgency");
        row["AgencyInternalNo"] = key;
        row["Name"] = "Line";
    }
    // Desks that save at the same moment can be proposed the same number, so the final one is
    // taken inside the transaction. If that is rolled back, the number goes back with it, and no
    // gap remains.
    db.ApplyUpdatesInTransaction({&header, &rows}, [&] { document["No"] = db.TakeTransactionNo("PRO"); });
}

// How many there are, each whole and with a number of its own.
int Documents(Database& db)
{
    const int count = db.Int("select count(*) from InsuranceTransaction where Type = 'PRO'");
    EXPECT_EQ(db.Int("select count(distinct No) from InsuranceTransaction where Type = 'PRO'"), count);
    // Together with the distinct numbers above, this shows that no number was used up by a save
    // that failed.
    EXPECT_EQ(db.Int("select TransactionLastNo from LastTranNo where Type = 'PRO'"), count);
    EXPECT_EQ(db.Int("select count(*) from InsuranceTransaction as t where Type = 'PRO' and Remark <> "
                     "cast((select count(*) from SubAgency where AgencyInternalNo = t.TransactionInternalNo) as varchar(9))"),
              0);
    // The query before starts from the headers and can't see lines whose header is missing; this
    // one finds those.
    EXPECT_EQ(db.Int("select count(*) from SubAgency where AgencyInternalNo not in (select TransactionInternalNo from InsuranceTransaction)"), 0);
    return count;
}

void Wait(double milliseconds) { std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(milliseconds)); }
}

class Desks : public DatabaseTest {};
BOTH_ENGINES(Desks);

TEST_P(Desks, SaveDocumentsAtTheSameMoment)
{
    constexpr int each = 60;
    // The fixture's connection is closed, so that none is open while the desks start and work.
    db.Close();
    const auto work = [&] {
        const auto own = db.Connect();
        for (int i = 0; i < each; ++i) SaveDocument(*own, i % 8 + 1);
    };
    Desk first(work), second(work), third(work);
    EXPECT_TRUE(first.Finished());
    EXPECT_TRUE(second.Finished());
    EXPECT_TRUE(third.Finished());
    db.Open();
    EXPECT_EQ(Documents(*db), 3 * each);
}

// A document that was reported as saved is there; the one it died in is there whole or not at all.
TEST_P(Desks, KilledWhileSavingLoseNothingThatWasSaved)
{
    std::mt19937 dice(20240610);
    // The counter lies in shared memory, so that what the desk adds is seen here and outlasts its
    // death. The mapping begins as zeros.
    auto* const said = static_cast<std::atomic<int>*>(mmap(nullptr, sizeof(int), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    while (*said < 200) {
        const int before = *said;
        db.Close();
        Desk desk([&] {
            const auto own = db.Connect();
            // The counter goes up only after SaveDocument has returned, so it never counts a
            // document that wasn't reported as saved.
            for (int i = 0;; ++i, ++*said) SaveDocument(*own, i % 8 + 1);
        });
        for (int i = 0; *said == before && i < 60'000; ++i) Wait(1);    // it is at work
        ASSERT_GT(*said, before);
        // The random wait lets the kill hit a different point of a save in each round; the fixed
        // seed repeats the same waits in every run.
        Wait(std::uniform_real_distribution(0.0, 25.0)(dice));
        desk.Kill();
        db.Open();
        const int found = Documents(*db);
        ASSERT_GE(found, *said);
        // One more than counted is right if the desk died between the commit and the counting:
        // with 57 counted, 57 or 58 may be found. The counter is then set to what was found, or
        // the difference would add up over the rounds.
        ASSERT_LE(found, *said + 1);
        *said = found;
        if (!db->IsServer()) {
            ASSERT_EQ(db->Value("pragma integrity_check"), "ok");
        }
    }
}

TEST_P(Desks, KilledAtTheFirstStartLeaveADatabaseThatTheNextOneCompletes)
{
    const auto contents = [](Database& any) {
        QStringList counts;
        // Each entry joins a table's name and its number of rows, so a missing or half-filled
        // table shows by name.
        for (const TableInfo& table : Schema::Get().Tables()) counts << table.name + any.Value("select count(*) from " + table.name).toString();
        return counts;
    };
    const QStringList complete = contents(*db);
    const QTemporaryDir folder;
    Answers agrees;
    DatabasePlace place = db.Place();
    const bool server = GetParam() == Engine::Server;
    std::mt19937 dice(1);
    for (int round = 0; round < (server ? 2 : 5); ++round) {
        (server ? place.name : place.file) = (server ? db.Place().name : folder.filePath("new")) + '_' + QString::number(round);
        {
            Desk desk([&] { Database first(place); });
            // The wait ends at a random point of the first start, which may even be complete by
            // then. Either way the next start must arrive at the same contents.
            Wait(std::uniform_real_distribution(0.0, server ? 700.0 : 200.0)(dice));
        }
        {
            Database next(place);
            EXPECT_EQ(contents(next), complete);
        }
        // The temporary folder removes its files itself, but a database on the server has to be
        // dropped. By now next is closed, and PostgreSQL doesn't drop a database that is in use.
        if (server) DropOnServer(place.name);
    }
}
