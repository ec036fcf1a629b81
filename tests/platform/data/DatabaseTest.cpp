#include "support/TestDatabase.h"

class DatabaseRun : public DatabaseTest {};
BOTH_ENGINES(DatabaseRun);

TEST_P(DatabaseRun, BindsListsItemByItem)
{
    const QString sql = "select count(*) from LastTranNo where Type in (:types) and Type <> :typesNot";
    EXPECT_EQ(db->Int(sql, {{"types", QStringList{"POL", "PDP", "it's none"}}, {"typesNot", "PDP"}}), 1);
    EXPECT_EQ(db->Int(sql, {{"types", QStringList()}, {"typesNot", ""}}), 0);
    QVariantList keys;
    for (int i = 0; i < 20'000; ++i) keys << i;
    EXPECT_GT(db->Int("select count(*) from InsurancePlan where PlanInternalNo in (:keys)", {{"keys", keys}}), 100);
}
