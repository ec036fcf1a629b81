/*
 * Drives RecordSet against a database on both engines: rows are read into memory, edited there,
 * and reach the table when the set is handed to ApplyUpdatesInTransaction. A helper reads the
 * table afresh, so that checks see what was stored and not what a set still holds. Two connections
 * act as two desks where edits collide. The later tests cover what a set remembers between reading
 * and saving, when a Row stops being usable, and how column types are found.
 */
#include "platform/data/RecordSet.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

class RecordSets : public DatabaseTest {
protected:
    RecordSets()
    {
        db->Run("delete from Caption");
        for (int i = 1; i <= 3; ++i)
            Put(*db, "Caption",
                {{"CaptionInternalNo", i}, {"ShortCaption", "Name " + QString::number(i)}, {"Caption1", "first"}, {"Caption2", "second"}});
    }
    static std::unique_ptr<RecordSet> Captions(Database& db, Match match = ByKey)
    {
        auto set = std::make_unique<RecordSet>(db, "select * from Caption order by CaptionInternalNo", "Caption", match);
        set->Open();
        return set;
    }
    static QString Texts(Database& db)
    {
        QStringList all;
        const auto set = Captions(db);
        for (int i = 0; i < set->Count(); ++i)
            all << set->At(i).Text("ShortCaption") + '/' + set->At(i).Text("Caption1") + '/' + set->At(i).Text("Caption2");
        return all.join(", ");
    }
};
BOTH_ENGINES(RecordSets);

TEST_P(RecordSets, OfTwoDesksTheSecondKeepsOrOverwritesWhatTheFirstChanged)
{
    const auto other = db.Connect();
    // Both sets are read before either saves, and each changes another column of caption 1. By
    // key, the two edits merge into there/here; by all columns, the second save looks for Caption1
    // as first, which it no longer is, and is refused.
    for (const Match match : {ByKey, ByAll}) {
        const auto here = Captions(*db, match), there = Captions(*other, match);
        there->At(0)["Caption1"] = "there";
        other->ApplyUpdatesInTransaction({there.get()});
        here->At(0)["Caption2"] = "here";
        if (match == ByKey) {    // only what was changed is written
            db->ApplyUpdatesInTransaction({here.get()});
            EXPECT_TRUE(Texts(*other).startsWith("Name 1/there/here, "));
            other->Run("update Caption set Caption1 = 'first', Caption2 = 'second'");
        } else {
            EXPECT_THROW(db->ApplyUpdatesInTransaction({here.get()}), DatabaseError);
            EXPECT_EQ(here->At(0).Text("Caption2"), "here");
            EXPECT_TRUE(Texts(*other).startsWith("Name 1/there/second, "));
        }
    }
    // What both enter alike is no contradiction.
    for (const auto& [first, second] : {std::pair("put right", "put right"), {"there", "here"}}) {
        const auto here = Captions(*db), there = Captions(*other);
        there->At(2)["Caption1"] = first;
        other->ApplyUpdatesInTransaction({there.get()});
        here->At(2)["Caption1"] = second;
        // Even by key, a column that both changed is compared: there against here is refused, the
        // same text twice passes.
        EXPECT_EQ(RefusalOf([&] { db->ApplyUpdatesInTransaction({here.get()}); }).isEmpty(), QString(first) == second);
    }
    const auto here = Captions(*db), there = Captions(*other);
    there->Remove(there->At(1));
    other->ApplyUpdatesInTransaction({there.get()});
    // The other desk has deleted caption 2, so there is no row left to update, and that must not
    // pass silently.
    here->At(1)["Caption1"] = "gone";
    EXPECT_THROW(db->ApplyUpdatesInTransaction({here.get()}), DatabaseError);
}

TEST_P(RecordSets, WriteTouchedRowsOnly)
{
    const auto set = Captions(*db);
    // A key set here doesn't count as typing, which is why the first added row never reaches the
    // table.
    set->newRow = [&](Row row) { row["CaptionInternalNo"] = 10 + set->Count(); };
    set->Add();    // never typed into
    const Row typed = set->Add();
    typed["ShortCaption"] = "typed";
    typed["Caption1"] = "x";
    const Row gone = set->Add();
    gone["ShortCaption"] = "typed and removed";
    set->Remove(gone);
    set->Remove(set->At(0));
    db->ApplyUpdatesInTransaction({set.get()});
    EXPECT_EQ(Texts(*db), "Name 2/first/second, Name 3/first/second, typed/x/");

    RecordSet addresses(*db, "select * from Address", "Address");
    addresses.Open();
    addresses.writesUntouched = true;
    addresses.newRow = [](Row row) { row["AddressInternalNo"] = 5; };
    addresses.Add();
    db->ApplyUpdatesInTransaction({&addresses});
    EXPECT_EQ(db->Int("select AddressInternalNo from Address"), 5);
}

TEST_P(RecordSets, OfAJoinOnlyTheirTableIsWritten)
{
    RecordSet set(*db, "select c.*, t.TransactionLastNo, c.CaptionInternalNo * 2 as Twice from Caption as c, LastTranNo as t where t.Type = 'POL'",
                  "Caption");
    // Tick exists in memory only, so ticking a row is no change to save.
    set.AddColumn("Tick", Type::Bit, false);
    set.Open();
    set.At(0)["Tick"] = true;
    EXPECT_FALSE(set.IsChanged());
    // The set accepts values for columns that aren't Caption's own, yet the save writes Caption1
    // alone; the 99 in Twice is replaced when the row is read back.
    set.At(0)["TransactionLastNo"] = 99;
    set.At(0)["Twice"] = 99;
    set.At(0)["Caption1"] = "changed";
    db->ApplyUpdatesInTransaction({&set});
    EXPECT_EQ(db->Int("select count(*) from Caption where Caption1 = 'changed'"), 1);
    EXPECT_EQ(db->Int("select TransactionLastNo from LastTranNo where Type = 'POL'"), 0);
    EXPECT_EQ(set.At(0).Int("Twice"), 2 * set.At(0).Int("CaptionInternalNo"));    // as read anew
}

TEST_P(RecordSets, ARefusedRowStopsTheSaveBeforeItBegins)
{
    const auto set = Captions(*db);
    set->beforePost = [](Row row) {
        if (row.Text("Caption1") == "bad") throw DatabaseError{"Not this", "Caption1"};
    };
    set->At(0)["Caption1"] = "good";
    set->At(1)["Caption1"] = "bad";
    bool begun = false;
    // The callback runs once the transaction has begun. As it isn't reached, beforePost has been
    // asked about the touched rows ahead of it, and the good row isn't written either.
    EXPECT_THROW(db->ApplyUpdatesInTransaction({set.get()}, [&] { begun = true; }), DatabaseError);
    EXPECT_FALSE(begun);
    // With its old text back, row 2 has nothing to write, while the edit of row 1 is still
    // waiting.
    set->At(1)["Caption1"] = "first";
    db->ApplyUpdatesInTransaction({set.get()});
    EXPECT_EQ(Texts(*db), "Name 1/good/second, Name 2/first/second, Name 3/first/second");
}

TEST_P(RecordSets, KnowWhatWasRead)
{
    const auto set = Captions(*db);
    const Row row = set->At(0);
    row["Caption1"] = "posted";
    set->Post(row);
    row["Caption1"] = "typed";
    // Posting doesn't reach the database, so Before still gives the value read and not the posted
    // one.
    EXPECT_EQ(row.Before("Caption1"), "first");
    EXPECT_TRUE(row.IsChanged());
    row["Caption1"] = "first";
    EXPECT_FALSE(row.IsChanged());    // back where it was: nothing to write
    EXPECT_FALSE(set->IsChanged());
    EXPECT_EQ(set->Find({{"ShortCaption", "NAME 3"}}).Int("CaptionInternalNo"), 3);
    EXPECT_FALSE(set->Find({{"ShortCaption", "Name 4"}}));
}

TEST_P(RecordSets, KeepTheirRowsWhenReadingFails)
{
    const auto set = Captions(*db);
    // The smallest 64-bit integer has no positive counterpart, so abs overflows on both engines,
    // and only at caption 3.
    set->SetSql("select CaptionInternalNo, case when CaptionInternalNo = 3 then abs(-9223372036854775807 - 1) end as Figure from Caption");
    EXPECT_THROW(set->Reopen(), DatabaseError);
    EXPECT_EQ(set->Count(), 3);
    EXPECT_EQ(set->At(2).Text("ShortCaption"), "Name 3");

    // Also while the new ones are worked out: a list may be painted then.
    set->SetSql("select * from Caption where CaptionInternalNo = 2");
    set->readRow = [&](Row row) {
        EXPECT_EQ(row.Text("ShortCaption"), "Name 2");
        EXPECT_EQ(set->Count(), 3);
        throw DatabaseError{"The connection was lost"};
    };
    EXPECT_THROW(set->Reopen(), DatabaseError);
    EXPECT_EQ(set->Count(), 3);
}

TEST_P(RecordSets, ReadAgainEachRowOfARecordKeepsItsTick)
{
    RecordSet set(*db, "select CaptionInternalNo, Plan from Caption cross join (select 14 as Plan union all select 75) as plans order by 1, 2");
    set.AddColumn("Tick", Type::Bit, false);
    set.Open();
    // Rows run 1/14, 1/75, 2/14, 2/75, so this ticks 2/75. Key 2 covers two rows, and the tick
    // must not move to 2/14 or spread to both.
    set.At(3)["Tick"] = true;
    set.ReadAgain("CaptionInternalNo", 2);
    QStringList ticked;
    for (const Row& row : set.Rows())
        if (row.Bit("Tick")) ticked << row.Text("CaptionInternalNo") + '/' + row.Text("Plan");
    EXPECT_EQ(ticked, QStringList("2/75"));
}

TEST_P(RecordSets, AStaleRowThrows)
{
    auto set = std::make_unique<RecordSet>(*db, "select * from Caption", "Caption");
    const auto save = [&] { db->ApplyUpdatesInTransaction({set.get()}); };
    // Saving, even with nothing changed, reopening and destroying the set each make a Row stale.
    // Destroying comes last, because every round opens the set first.
    for (const auto& drop : std::vector<std::function<void()>>{save, [&] { set->Reopen(); }, [&] { set.reset(); }}) {
        set->Open();
        const Row row = set->At(0);
        drop();
        EXPECT_THROW(row.Text("ShortCaption"), ProgramFault);
        EXPECT_THROW(row["ShortCaption"] = "Holi", ProgramFault);
    }
}

TEST_P(RecordSets, AnAmountKeepsItsPaiseBelowAWholeFirstValue)
{
    // A column typed by its first value, the whole 0, would cut 12.5 down to 12.
    RecordSet set(*db, "select 1 as Place, 0 as Figure union all select 2, 12.5 order by 1");
    set.Open();
    EXPECT_EQ(set.At(1).Amount("Figure"), Money(12.5));
}

TEST_P(RecordSets, CountsAreAmountsToo)
{
    RecordSet set(*db, "select count(*) as Captions from Caption");
    set.Open();
    EXPECT_EQ(set.At(0).Amount("Captions"), 3);
}
