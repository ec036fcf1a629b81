#include "platform/data/RecordSet.h"
#include "support/TestDatabase.h"

class DatabaseRun : public DatabaseTest {};
BOTH_ENGINES(DatabaseRun);

TEST_P(DatabaseRun, TakesLists)
{
    const QString sql = "select count(*) from LastTranNo where Type in (:types) and Type <> :typesNot";
    EXPECT_EQ(db->Int(sql, {{"types", QStringList{"POL", "PDP", "it's none"}}, {"typesNot", "PDP"}}), 1);
    EXPECT_EQ(db->Int(sql, {{"types", QStringList{"pol"}}, {"typesNot", "PDP"}}), 1);
    EXPECT_EQ(db->Int(sql, {{"types", QStringList()}, {"typesNot", ""}}), 0);
    const QVariantList days{QDate(2014, 1, 1), QDate(2017, 7, 1)};
    EXPECT_EQ(db->Int("select count(distinct StartDate) from PlanServiceTax where StartDate in (:days)", {{"days", days}}), 2);
    QVariantList keys;
    for (int i = 0; i < 20'000; ++i) keys << i;
    EXPECT_GT(db->Int("select count(*) from InsurancePlan where PlanInternalNo in (:keys)", {{"keys", keys}}), 100);
}

TEST_P(DatabaseRun, WorkWaitsForTheCommitAndIsDroppedWithARollback)
{
    QStringList seen;
    db->Transaction([&] {
        db->Transaction([&] { db->AfterCommit([&] { seen << "kept"; }); });
        EXPECT_TRUE(seen.isEmpty());
    });
    EXPECT_THROW(db->Transaction([&] {
        db->AfterCommit([&] { seen << "dropped"; });
        throw Abort{};
    }),
                 Abort);
    db->Transaction([] {});
    EXPECT_EQ(seen, QStringList{"kept"});
}

TEST_P(DatabaseRun, WritesADateThatIsNoneAsNull)
{
    RecordSet plans(*db, "select PlanInternalNo, ExpiryDate from InsurancePlan where PlanInternalNo = 814", "InsurancePlan");
    plans.Open();
    for (const QDate date : {QDate(2030, 1, 31), QDate()}) {
        plans.At(0)["ExpiryDate"] = date;
        db->ApplyUpdatesInTransaction({&plans});
        EXPECT_EQ(plans.At(0).Date("ExpiryDate"), date);
    }
    EXPECT_FALSE(plans.At(0).Has("ExpiryDate"));
}
