#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/register/RegisterFilter.h"
#include "programs/MainScreens.h"
#include "support/Answers.h"
#include "support/Refusal.h"

// Deleting a record must not take others out of sight: what is still stored stands in its register.

class Deletes : public sample::SampleTest {
protected:
    static QString KeyOf(const Entity& entity) { return Schema::Get().Find(entity.MainTable()->name)->Keys()[0]->name; }
    QSet<int> Listed(const Entity& entity)
    {
        RecordSet list(db, entity.list.sql);
        list.Open(RegisterFilter(entity.list).WideOpen());
        QSet<int> keys;
        for (const Row& row : list.Rows()) keys << row.Int(KeyOf(entity));
        return keys;
    }
    // Of the stored records.
    QSet<int> Hidden(const Entity& entity)
    {
        QSet<int> keys;
        for (QSqlQuery query = db.Run("select " + KeyOf(entity) + " from " + entity.MainTable()->name); query.next();) keys << query.value(0).toInt();
        return keys.subtract(Listed(entity));
    }
};
BOTH_ENGINES(Deletes);

TEST_P(Deletes, HideNothingElse)
{
    Answers answers;
    if (db.inSave.empty()) ledger::Attach(db);
    for (const char* table : {"PlanMix", "Target", "TargetGroup"})    // The agent can delete his own.
        db.Run(QString("update ") + table + " set IsSystem = 0");
    ScreenWindows screens;
    AddMainScreens(screens);
    std::vector<const Entity*> registers;
    for (const Entity* entity : screens.Entities())
        if (!entity->list.sql.isEmpty() && entity->HasRecord()) registers.push_back(entity);
    std::map<const Entity*, QSet<int>> hidden;
    for (const Entity* entity : registers) hidden[entity] = Hidden(*entity);
    int deleted = 0;
    for (const Entity* entity : registers) {
        const QSet<int> listed = Listed(*entity);
        const auto module = MakeModule(db, *entity);
        int own = 0;
        for (const int record : std::set<int>(listed.begin(), listed.end()))
            if (own < 4 && RefusalOf([&] {
                               module->FormShowRecord(record);
                               module->FormDelete();
                           }).isEmpty())
                ++own;
        deleted += own;
        for (const Entity* other : registers) {
            const QSet<int> before = std::exchange(hidden[other], Hidden(*other));
            EXPECT_EQ((hidden[other] - before).size(), 0) << qPrintable(other->name + ", after " + entity->name + " was deleted");
        }
    }
    EXPECT_GT(deleted, 80);
}
