/*
 * Checks that joining people and deleting records leaves the remaining records in their registers.
 * The constructor notes, for each screen with records and a register, which stored keys its list
 * does not show, since some may be missing from the start. The tests change the book step by step
 * and call ExpectNoMoreHidden after each step, which compares with the last look and makes the new
 * state the baseline. A step therefore answers only for what it hid itself.
 */
#include "core/LookUps.h"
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
    Deletes()
    {
        if (db.inSave.empty()) ledger::Attach(db);
        AddMainScreens(screens);
        for (const Entity* entity : screens.Entities())
            if (!entity->list.sql.isEmpty() && entity->HasRecord()) hidden[entity] = Hidden(*entity);
    }
    QSet<int> Listed(const Entity& entity)
    {
        RecordSet list(db, entity.list.sql);
        list.Open(RegisterFilter(entity.list).WideOpen());
        QSet<int> keys;
        for (const Row& row : list.Rows()) keys << row.Int(KeyOf(entity));
        return keys;
    }
    // Since the last look, or the beginning of the test.
    void ExpectNoMoreHidden(const QString& since)
    {
        for (auto& [entity, keys] : hidden) {
            // The new set replaces the old one at once, so a loss is told only after the step that
            // caused it. Records that come back into sight do no harm: with 3 and 5 hidden before
            // and 5 and 8 now, only 8 counts.
            const QSet<int> before = std::exchange(keys, Hidden(*entity));
            EXPECT_EQ((keys - before).size(), 0) << qPrintable(entity->name + ", after " + since);
        }
    }

    Answers answers;
    ScreenWindows screens;
    std::map<const Entity*, QSet<int>> hidden;    // by the registers

private:
    static QString KeyOf(const Entity& entity) { return Schema::Get().Find(entity.MainTable()->name)->Keys()[0]->name; }
    // Of the stored records.
    QSet<int> Hidden(const Entity& entity)
    {
        return db.Column<QSet<int>>("select " + KeyOf(entity) + " from " + entity.MainTable()->name).subtract(Listed(entity));
    }
};
BOTH_ENGINES(Deletes);

// Whoever is joined with another leaves the documents that both take part in.
TEST_P(Deletes, OfPeopleJoinedWithTheirRelativesHideNothing)
{
    std::vector<std::pair<int, int>> relatives;
    // Pairs a member with the next higher number in his family: 4, 7 and 9 give (4, 7) and (7, 9).
    // In ascending order 4 goes into 7 before 7 goes into 9, so the relative is still there each
    // time.
    for (QSqlQuery query = db.Run("select m.MemberInternalNo, min(o.MemberInternalNo) from Member m join Member o on o.FamilyInternalNo = "
                                  "m.FamilyInternalNo and o.MemberInternalNo > m.MemberInternalNo where m.FamilyInternalNo in "
                                  "(select FamilyInternalNo from Planner union select FamilyInternalNo from GroupPresentation "
                                  "union select FamilyInternalNo from BestCombination) group by m.MemberInternalNo order by 1");
         query.next();)
        relatives.emplace_back(query.value(0).toInt(), query.value(1).toInt());
    int joined = 0;
    for (const auto& [member, relative] : relatives) {
        joined += RefusalOf([&] { ledger::spuPolicyProposalHolder(db, member, relative, true); }).isEmpty();
        ExpectNoMoreHidden(GetMemberName(relative) + " took over");
    }
    EXPECT_GT(joined, 0);
}

TEST_P(Deletes, HideNothingElse)
{
    for (const char* table : {"PlanMix", "Target", "TargetGroup"})    // The agent can delete his own.
        db.Run(QString("update ") + table + " set IsSystem = 0");
    int deleted = 0;
    for (const Entity* entity : screens.Entities()) {
        if (!hidden.contains(entity)) continue;
        const QSet<int> listed = Listed(*entity);
        const auto module = MakeModule(db, *entity);
        int own = 0;
        // The set puts the keys in ascending order, which QSet does not promise. A refused delete
        // does not count towards the four.
        for (const int record : std::set<int>(listed.begin(), listed.end()))
            if (own < 4 && RefusalOf([&] {
                               module->FormShowRecord(record);
                               module->FormDelete();
                           }).isEmpty())
                ++own;
        deleted += own;
        ExpectNoMoreHidden(entity->name + " was deleted");
    }
    EXPECT_GT(deleted, 80);
}
