/*
 * Runs queries typed as text through RunCheckedSql and checks three things: which texts it
 * refuses, what it finds, and that the database and its connection stay usable afterwards. The
 * tests run once for each engine, against a database that the fixture holds as db. A refusal is an
 * error whose message RefusalOf returns as text, so a refused query and its reason are compared
 * like any other value. After refusals the tests go on using the same connection, since a check
 * that left it read-only or in a failed transaction would only show then.
 */
#include "platform/data/CheckedSql.h"
#include "support/Cells.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <gmock/gmock.h>
#include <sys/resource.h>

class CheckedSql : public DatabaseTest {};
BOTH_ENGINES(CheckedSql);

TEST_P(CheckedSql, HostileTextsAreRefusedAndChangeNothing)
{
    const auto before = AllCells(*db);
    // The list isn't divided by engine: a text that only one engine understands must be refused by
    // the other as well, and with the same opening words. Several texts try to hide a call between
    // quotes or comments. PostgreSQL nests block comments and SQLite doesn't, for instance, so
    // where a literal begins in such a text depends on who reads it.
    for (const char* sql : {"delete from SMS",
                            "select 1; commit; delete from SMS",
                            "with gone as (delete from SMS returning Name) select * from gone",
                            "with x as (select 1) delete from SMS",
                            "with x as (select 1) update SMS set Name = 'x'",
                            "select * into Stolen from SMS",
                            "select * from SMS for update",
                            "attach ':memory:' as other",
                            "pragma query_only = 0",
                            "select * from DatabaseUser",
                            "select count(*) from \"databaseuser\"",
                            "select * from sqlite_master",
                            "select count(*) from sqlite_master",
                            "select * from pragma_table_info('SMS')",
                            "select * from information_schema.tables",
                            "select rolpassword from pg_authid",
                            "select * from U&\"\\0070g_authid\"",
                            "select * from Agency",
                            "with a as (select * from Agency), Agency as (select 1) select * from a",
                            "select lo_import('/etc/passwd')",
                            "select set_config('role', 'postgres', false)",
                            "select query_to_xml('delete from SMS', true, true, '')",
                            "select load_extension('evil')",
                            "select $$'$$, lo_import('/etc/passwd'), $$'$$",
                            "select E'\\'', lo_import(chr(47)) --'",
                            "select /* /* */ ' */ lo_import(chr(47)) as \"'\"",
                            "with recursive n(i) as (select 1 union all select i + 1 from n) select count(*) from n",
                            "select Name from SMS where Name = :unknown",
                            "select Name from SMS where Name = ?",
                            "select nonsense from",
                            ""})
        EXPECT_TRUE(RefusalOf([&] { RunCheckedSql(*db, sql); }).startsWith("The query can't be used")) << sql;
    // Compared once after the whole list, so a change made by any of the texts would show here,
    // though not which one made it.
    EXPECT_EQ(AllCells(*db), before);
}

TEST_P(CheckedSql, BindsValuesAndLeavesTheConnectionWritable)
{
    // The value of :name is full of quotes and must match nothing, which holds only if it's bound
    // and not pasted into the text. The list in :names finds the row although its case differs, a
    // value that the query doesn't mention does no harm, and the semicolon at the end is allowed.
    const CheckedRows found = RunCheckedSql(
        *db, "with s as (select * from SMS) select Name as Title, (select count(*) from s) as Total from s where Name in (:names) or Name = :name;",
        {{"name", "' or ''='"}, {"names", QVariantList{"claim due"}}, {"unused", 1}});
    ASSERT_EQ(found.rows.size(), 1u);
    EXPECT_EQ(found.rows[0].Text("TITLE"), "Claim Due");
    // SQLite gives null for a division by zero, so only the server has an error to report while it
    // runs the query.
    if (db->IsServer()) {
        EXPECT_NE(RefusalOf([&] { RunCheckedSql(*db, "select 1 / (InUse - InUse) from SMS"); }), "");
    }
    // An ordinary delete must work right after the checked queries, so no read-only state may
    // outlast them.
    db->Run("delete from SMS");
    EXPECT_EQ(db->Int("select count(*) from SMS"), 0);
}

TEST_P(CheckedSql, LeavesARunningTransactionAsItWas)
{
    const auto change = [&](bool isKept) {
        db->Transaction([&] {
            db->Run("update SMS set Name = 'Before' where Name = 'Claim Due'");
            EXPECT_EQ(RunCheckedSql(*db, "select Name from SMS where Name = 'Before'").rows.size(), 1u);
            // PostgreSQL refuses every further statement of a transaction after an error, unless
            // it goes back to a savepoint. The update to 'After' therefore shows that both
            // failures were contained. This one fails for its wrong number of arguments, before
            // any row is read.
            EXPECT_NE(RefusalOf([&] { RunCheckedSql(*db, "select abs('a', 'b') from SMS"); }), "");
            // This one fails only while rows are read: with InUse at 1 the difference is
            // -9223372036854775808, whose absolute value doesn't fit into 64 bits.
            EXPECT_NE(RefusalOf([&] { RunCheckedSql(*db, "select sum(abs(-9223372036854775807 - InUse)) from SMS"); }), "");
            db->Run("update SMS set Name = 'After' where Name = 'Before'");
            if (!isKept) throw Abort{};
        });
    };
    // The rollback has to undo the updates on both sides of the checked queries, so none of them
    // may have ended the transaction early.
    EXPECT_THROW(change(false), Abort);
    EXPECT_EQ(db->Int("select count(*) from SMS where Name = 'Claim Due'"), 1);
    change(true);
    EXPECT_EQ(db->Int("select count(*) from SMS where Name = 'After'"), 1);
}

// On the server a text that went through a function or through || would respect case.
TEST_P(CheckedSql, FindsTheSameOnBothEngines)
{
    // The name contains the word like. Here, and in the column title "Like" below, it must stay
    // plain text and not be taken for the operator.
    Put(*db, "SMSGroup", {{"SMSGroupInternalNo", 900}, {"Name", "I like it"}});
    const std::pair<const char*, const char*> cases[] = {{"Name || '' like 'CLAIM D%'", "Claim Due"},
                                                         {"trim(Name) LIKE 'claim d%'", "Claim Due"},
                                                         {"Name not like '%' and Name = 'Claim Due'", ""},
                                                         {"(select g.Name || '' from SMSGroup as g where g.SMSGroupInternalNo = 900) = 'I like it' "
                                                          "and Name = 'claim due'",
                                                          "Claim Due"}};
    for (const auto& [condition, expected] : cases) {
        QStringList names;
        for (const NamedValues& row : RunCheckedSql(*db, QString("select Name as \"Like\" from SMS where ") + condition).rows)
            names << row.Text("Like");
        // Joining the names shows surplus rows too: no row gives an empty text, two would give
        // "A|B".
        EXPECT_EQ(names.join('|'), expected) << condition;
    }
}

// A join without its condition has billions of rows. With checks of the memory, the time may be over first.
TEST_P(CheckedSql, EndsBeforeTheMemoryDoes)
{
    // ru_maxrss is the highest use so far and never falls, so the difference of two readings shows
    // a peak even if the memory has been given back by then.
    const auto memory = [] {    // kilobytes
        rusage used;
        getrusage(RUSAGE_SELF, &used);
        return used.ru_maxrss;
    };
    const long before = memory();
    EXPECT_THAT(RefusalOf([&] {
                    // Nothing joins the six tables, so the rows multiply: 40 messages would make
                    // 40^6, about 4.1 billion.
                    RunCheckedSql(*db, "select a.Name, b.Name as Other, c.Name as Third from SMS a, SMS b, SMS c, SMS d, SMS e, SMS f");
                }).toStdString(),
                testing::AnyOf(testing::HasSubstr("it finds too many rows"), testing::HasSubstr("it takes more than 30 seconds")));
    EXPECT_LT(memory() - before, 1'000'000);
}
