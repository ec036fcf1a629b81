/*
 * Follows the save of a record spread over Address, Agency and SubAgency, from edits in memory to
 * the news that listeners get. Sets holds the three sets, and Edit turns the stored before state
 * into after. During a save, the inSave hooks see the written rows and can still stop it by
 * throwing; OnSave listeners are told after it has succeeded. A refused save leaves the database
 * and the typed edits as they were. Further tests use a second connection to hear of changes, or
 * to be blocked by them.
 */
#include "platform/data/RecordSet.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

namespace {
// A record as the dialogs edit it: an agency with its address and its lines.
struct Sets {
    explicit Sets(Database& db)
        : db(db), address(db, "select * from Address where AddressInternalNo = 900", "Address"),
          agency(db, "select * from Agency where AgencyInternalNo = 900", "Agency"),
          lines(db, "select * from SubAgency where AgencyInternalNo = 900 order by SubAgencyInternalNo", "SubAgency")
    {
        for (RecordSet* set : All()) set->Open();
    }
    // The order here is also the order in which the sets are written.
    std::vector<RecordSet*> All() { return {&address, &agency, &lines}; }
    void Save() { db.ApplyUpdatesInTransaction(All()); }
    // The rows as a user sees them.
    QString Shown()
    {
        QStringList all{address.At(0).Text("City"), agency.At(0).Text("AgencyName"), agency.At(0).Text("AgencyCode")};
        for (int i = 0; i < lines.Count(); ++i) all << lines.At(i).Text("Name");
        return all.join(", ");
    }

    Database& db;
    RecordSet address, agency, lines;
};

// A new Sets reads the tables again, so edits not yet saved elsewhere don't show.
QString Stored(Database& db) { return Sets(db).Shown(); }
}

class Save : public DatabaseTest {
protected:
    Save()
    {
        Put(*db, "Address", {{"AddressInternalNo", 900}, {"City", "Pune"}});
        Put(*db, "Agency",
            {{"AgencyInternalNo", 900},
             {"AgencyName", "Asha"},
             {"AgencyCode", "A1"},
             {"DOCode", "D"},
             {"LicenceNo", "L"},
             {"AddressInternalNo", 900}});
        // Holds the code that the refusal tests collide with.
        Put(*db, "Agency", {{"AgencyInternalNo", 901}, {"AgencyName", "Other"}, {"AgencyCode", "TAKEN"}});
        for (int i = 1; i <= 2; ++i)
            Put(*db, "SubAgency", {{"SubAgencyInternalNo", i}, {"AgencyInternalNo", 900}, {"Name", "Line " + QString::number(i)}});
    }
    // Changes rows of all sets, removes one and adds one.
    static void Edit(Sets& sets)
    {
        sets.address.At(0)["City"] = "Nashik";
        sets.agency.At(0)["AgencyName"] = "Asha Rao";
        sets.lines.Remove(sets.lines.At(0));
        sets.lines.At(0)["Name"] = "Second";
        const Row added = sets.lines.Add();
        added["SubAgencyInternalNo"] = 3;
        added["AgencyInternalNo"] = 900;
        added["Name"] = "Third";
    }
    const QString before = "Pune, Asha, A1, Line 1, Line 2", after = "Nashik, Asha Rao, A1, Second, Third";
};
BOTH_ENGINES(Save);

TEST_P(Save, WritesAllSetsAndTellsTheLedgerWhatTheyHeld)
{
    QStringList seen;
    QSet<QString> told;
    db->inSave.push_back([&](const std::vector<Row>& written) {
        for (const Row& row : written)
            seen << row.Table() + (row.IsNew()       ? " new"
                                   : row.IsRemoved() ? " removed " + row.Text("Name")
                                                     : " " + row.Before(row.Table() == "Address"  ? "City"
                                                                        : row.Table() == "Agency" ? "AgencyName"
                                                                                                  : "Name")
                                                                 .toString());
    });
    db->OnSave(&*db, [&](const Changes& changes) { told = changes.tables; });
    Sets sets(*db);
    Edit(sets);
    sets.Save();
    EXPECT_EQ(seen.join("; "), "Address Pune; Agency Asha; SubAgency removed Line 1; SubAgency Line 2; SubAgency new");
    // A changed row is told as Table.Column, an added or removed one by the bare table name, since
    // it can affect any column.
    EXPECT_EQ(told, (QSet<QString>{"Address.City", "Agency.AgencyName", "SubAgency"}));
    EXPECT_EQ(Stored(*db), after);
    for (RecordSet* set : sets.All()) EXPECT_FALSE(set->IsChanged());
}

// Whatever goes wrong: the database stays as it was, every edit is still there, one message says why, and the next try goes through.
TEST_P(Save, RefusedAnywhereLeavesEverythingAndCanBeRepeated)
{
    const auto second = db.Connect();    // ends the first one's connection
    int pages = 0;
    const struct {
        const char* what;
        QString message;
        // before spoils or prepares things ahead of the first try, inHook runs inside the save,
        // and mended removes the obstacle ahead of the second try.
        std::function<void(Sets&)> inHook, before = {}, mended = {};
        bool only[2] = {true, true};    // on SQLite, on PostgreSQL
    } obstacles[] = {
        {"a value taken in the second set",
         "Agency Code exists already",
         {},
         [](Sets& s) { s.agency.At(0)["AgencyCode"] = "taken"; },
         [](Sets& s) { s.agency.At(0)["AgencyCode"] = "A1"; }},
        {"a required value missing in the last set",
         "Name must have a value",
         {},
         [](Sets& s) { s.lines.At(1)["Name"] = ""; },
         [](Sets& s) { s.lines.At(1)["Name"] = "Third"; }},
        {"a value too long",
         "Licence No may have at most 10 characters",
         {},
         [](Sets& s) { s.lines.At(1)["LicenceNo"] = "12345678901"; },
         [](Sets& s) { s.lines.At(1)["LicenceNo"] = ""; }},
        {"the ledger", "Date is before the last deposit", [](Sets&) { throw DatabaseError{"Date is before the last deposit"}; }},
        {"a question of the ledger answered No", "stopped", [](Sets&) { throw Abort{}; }},
        {"a failed statement that nobody reported", "Agency Code exists already",
         [](Sets& s) { RefusalOf([&] {
                           // The hook swallows this error, but the save must still fail with its
                           // message instead of going on to commit.
                           Put(s.db, "Agency", {{"AgencyInternalNo", 902}, {"AgencyCode", "TAKEN"}});
                       }); }},
        {"a full disk",
         "The disk is full. Nothing was saved.",
         [](Sets& s) {
             // At 50 characters each, these rows need 150,000, more than the two pages allowed on
             // top can hold.
             for (int i = 0; i < 3000; ++i) Put(s.db, "SubAgency", {{"SubAgencyInternalNo", 1000 + i}, {"Name", QString(50, 'x')}});
         },
         [&](Sets& s) { pages = s.db.Int("pragma page_count"), s.db.Execute("pragma max_page_count = " + QString::number(pages + 2)); },
         [](Sets& s) { s.db.Execute("pragma max_page_count = 1000000"); },
         {true, false}},
        {"a lost server",
         "The connection to the database was lost. Please try again.",
         [&](Sets& s) {
             second->Run("select pg_terminate_backend(:id)", {{"id", s.db.Int("select pg_backend_pid()")}});
             // This statement meets the broken connection inside the save; in the next case
             // nothing does before the commit.
             s.db.Run("select 1");
         },
         {},
         {},
         {false, true}},
        {"a server lost at the commit",
         "The connection to the database was lost. Please try again.",
         [&](Sets& s) {
             second->Run("select pg_terminate_backend(:id)", {{"id", s.db.Int("select pg_backend_pid()")}});
         },
         {},
         {},
         {false, true}},
    };
    for (const auto& obstacle : obstacles) {
        if (!obstacle.only[int(GetParam())]) continue;
        SCOPED_TRACE(obstacle.what);
        Sets sets(*db);
        Edit(sets);
        if (obstacle.before) obstacle.before(sets);
        const QString typed = sets.Shown();
        // The hook refers to sets and obstacle, so it has to be cleared before this round ends,
        // and before the second try, which it could refuse again.
        if (obstacle.inHook) db->inSave.push_back([&](const auto&) { obstacle.inHook(sets); });
        EXPECT_EQ(RefusalOf([&] { sets.Save(); }), obstacle.message);
        EXPECT_EQ(sets.Shown(), typed);
        // Read through the other connection, which sees committed rows only and is still alive
        // when the first was cut off.
        EXPECT_EQ(Stored(*second), before);
        db->inSave.clear();
        if (obstacle.mended) obstacle.mended(sets);
        EXPECT_EQ(RefusalOf([&] { sets.Save(); }), "");
        EXPECT_EQ(Stored(*second), after);

        Sets back(*db);    // for the next obstacle
        back.address.At(0)["City"] = "Pune";
        back.agency.At(0)["AgencyName"] = "Asha";
        back.lines.At(0)["Name"] = "Line 2";
        back.lines.Remove(back.lines.At(1));
        back.Save();
        Put(*db, "SubAgency", {{"SubAgencyInternalNo", 1}, {"AgencyInternalNo", 900}, {"Name", "Line 1"}});
        ASSERT_EQ(Stored(*db), before);
    }
}

// Whatever the ledger and others write with it. A window that has closed is not told any more.
TEST_P(Save, IsToldOnceWhenItIsDone)
{
    std::vector<Changes> told;
    int toldClosed = 0;
    db->OnSave(&*db, [&](const Changes& changes) {
        EXPECT_EQ(Stored(*db), after);
        told.push_back(changes);
    });
    auto window = std::make_unique<QObject>();
    db->OnSave(window.get(), [&](const Changes&) { ++toldClosed; });
    bool isRefused = true;
    db->inSave.push_back([&](const auto&) {
        RecordSet tariff(*db, "select * from PlanServiceTax where PlanInternalNo = 814", "PlanServiceTax");
        tariff.Open();
        // Refusing the first save rolls this back too, so on the second try it is a change again
        // and is told.
        tariff.At(0)["Tax"] = Money(7);
        db->Write(tariff);
        db->Tell({"Caption"}, {{"Agency", {900}}});
        // The exchange gives true once, so the first save is refused and the second passes.
        if (std::exchange(isRefused, false)) throw DatabaseError{"Not yet"};
    });
    Sets sets(*db);
    Edit(sets);
    EXPECT_EQ(RefusalOf([&] { sets.Save(); }), "Not yet");
    // What the hook had already told is dropped with the refused save.
    EXPECT_EQ(told.size(), 0);
    sets.Save();
    ASSERT_EQ(told.size(), 1);
    // The edits of the sets, the tariff written by the hook and its own Tell arrive together in
    // one call.
    EXPECT_EQ(told[0].tables, (QSet<QString>{"Address.City", "Agency.AgencyName", "SubAgency", "PlanServiceTax.Tax", "Caption"}));
    EXPECT_EQ(told[0].keys, (QHash<QString, QVariantList>{{"Agency", {900}}}));
    EXPECT_EQ(toldClosed, 1);
    window.reset();
    // Outside a save, Tell reaches listeners by itself; the destroyed window is no longer among
    // them.
    db->Tell({"Caption"});
    EXPECT_EQ(told.size(), 2);
    EXPECT_EQ(toldClosed, 1);
}

TEST_P(Save, OtherDesksHearOfIt)
{
    Changes heard;
    db->OnSave(&*db, [&](const Changes& changes) { heard = changes; });
    const auto second = db.Connect();
    Sets sets(*second);
    Edit(sets);
    sets.Save();
    // Waits at most 500 times 10 ms, five seconds, and stops as soon as news is in.
    for (int i = 0; i < 500 && heard.IsEmpty(); ++i) {    // The server's news takes its time.
        QThread::msleep(10);
        db->Hear();
    }
    EXPECT_TRUE(heard.Touch("select AgencyName from Agency") && heard.Touch("select Name from SubAgency"));
    // News already heard must not come a second time.
    heard = {};
    db->Hear();
    EXPECT_TRUE(heard.IsEmpty());
}

// A new row followed by a changed column, and more columns than a server passes on at once: a list that shows others of the table is outdated.
TEST_P(Save, OtherDesksHearOfNewRowsWhateverElseWasTold)
{
    bool isOutdated = false;
    // LicenceNo is never named in the news, so just news about the whole table can outdate this
    // query.
    db->OnSave(&*db, [&](const Changes& changes) { isOutdated |= changes.Touch("select LicenceNo from SubAgency"); });
    const auto second = db.Connect();
    QSet<QString> columns;
    for (int i = 0; i < 1'000; ++i) columns << "SubAgency.Column" + QString::number(i);
    for (const QSet<QString>& last : {QSet<QString>{"SubAgency.Name"}, columns}) {
        isOutdated = false;
        Put(*second, "SubAgency", {{"SubAgencyInternalNo", 10 + int(last.size())}, {"AgencyInternalNo", 900}, {"Name", "New"}});
        // In the first round the later, narrower news of Name must not hide that of the table. In
        // the second, the thousand columns alone must count as the whole table.
        if (last.size() == 1) second->Tell({"SubAgency"});
        second->Tell(last);
        for (int i = 0; i < 500 && !isOutdated; ++i) {
            QThread::msleep(10);
            db->Hear();
        }
        EXPECT_TRUE(isOutdated) << last.size();
    }
}

// No desk waits for another for ever.
TEST_P(Save, TellsWhenAnotherDeskHoldsTheRows)
{
    const auto second = db.Connect();
    // A short wait keeps the test quick; the lock is held for the whole of the failed save.
    second->Execute(second->IsServer() ? "set lock_timeout = '50ms'" : "pragma busy_timeout = 50");
    Sets sets(*second);
    Edit(sets);
    db->Transaction([&] {
        db->Run("update Address set State = 'MH' where AddressInternalNo = 900");
        EXPECT_EQ(RefusalOf([&] { sets.Save(); }), "Somebody else is writing to the database. Please try again.");
    });
    // The first desk has committed by now. It changed State, which these edits don't touch, so the
    // same sets go through.
    sets.Save();
    EXPECT_EQ(Stored(*db), after);
}
