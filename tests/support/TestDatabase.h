#pragma once
#include "platform/data/Database.h"
#include "support/Print.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <memory>

enum class Engine { BuiltIn, Server };

// A new, complete database of its own for one test: a copy of one that is made once a run.
class TestDatabase {
public:
    explicit TestDatabase(Engine engine);
    ~TestDatabase();
    Database& operator*() { return *db; }
    Database* operator->() { return db.get(); }
    const DatabasePlace& Place() const { return place; }
    void Close() { db.reset(); }
    void Open() { db = Connect(); }
    std::unique_ptr<Database> Connect() const;    // another desk's

private:
    QTemporaryDir folder;
    DatabasePlace place;
    std::unique_ptr<Database> db;
};

void DropOnServer(const QString& name);

// Inserts one row. Required columns that are not given hold 0, "" or 1 January 2020.
void Put(Database& db, const QString& table, const Values& values);
Values WithRequired(const QString& table, Values values);
// Makes a policy that was written past the ledger a converted one: it has the terms of its row from this day on, and was sold with these other
// values.
void SellOn(Database& db, int policy, const Values& sold, QDate until);

// Tests that run on both engines:
//     class Save : public DatabaseTest {};
//     BOTH_ENGINES(Save);
//     TEST_P(Save, WritesAllSets) { ... db->Run(...) ... }
class DatabaseTest : public testing::TestWithParam<Engine> {
protected:
    TestDatabase db{GetParam()};
};
std::vector<Engine> Engines();    // the server only where ./test (or PGHOST) brings one

#define BOTH_ENGINES(suite)                                           \
    INSTANTIATE_TEST_SUITE_P(On, suite, testing::ValuesIn(Engines()), \
                             [](const auto& info) { return info.param == Engine::Server ? "PostgreSQL" : "SQLite"; })
