/*
 * Checks on both database engines that changing one of the identifying names of a stored record
 * leaves that record alone and brings up another, stored or new. SomeOf samples records through
 * the register and notes their names with NamesOf. The test types those names into a fresh form,
 * replaces one by its neighbour's value, compares key, names and status bar hints, then types the
 * old value back.
 */
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Signals.h"
#include "programs/MainScreens.h"
#include "support/Answers.h"
#include "support/Refusal.h"

// Where two records can't share a policy and date, typing those of a stored one brings that up. It may be the wrong policy.

namespace {
using Named = std::map<QString, QVariant>;

// Keyed by the full name, while the cell is read by ColumnOf from whichever set SetOf gives for
// that name.
Named NamesOf(const EntityModule& module)
{
    Named values;
    for (const QString& name : module.entity.same) values[name] = module.SetOf(name).Current().Value(EntityModule::ColumnOf(name));
    return values;
}

void Enter(const EntityModule& module, const QString& name, const QVariant& value)
{
    module.SetOf(name).Current()[EntityModule::ColumnOf(name)] = value;
}

// What names some of the stored records, from the first to the last of the register.
std::vector<Named> SomeOf(Database& db, EntityModule& module)
{
    const QString key = Schema::Get().Find(module.entity.MainTable()->name)->Keys()[0]->name;
    RecordSet list(db, module.entity.list.sql);
    list.Open(RegisterFilter(module.entity.list).WideOpen());
    std::vector<Named> some;
    // Spreads a sample of at most eight over the list: 100 rows give a step of 100 / 8 + 1 = 13,
    // so rows 0, 13 and on to 91. The + 1 keeps the step above zero for short lists.
    for (int i = 0; i < list.Count(); i += list.Count() / 8 + 1) {
        // The column is looked for first, because a list may lack it.
        if (list.ColumnIndex("EnteredAs") >= 0 && list.At(i).Has("EnteredAs")) continue;
        module.FormShowRecord(list.At(i).Value(key));
        some.push_back(NamesOf(module));
    }
    return some;
}
}

class FoundRecords : public sample::SampleTest {};
BOTH_ENGINES(FoundRecords);

TEST_P(FoundRecords, StayWhereTheyAreWhenTheWrongPolicyIsCorrected)
{
    Answers answers;
    ScreenWindows screens;
    AddMainScreens(screens);
    int kinds = 0, told = 0;
    TSignalClient statusBar;
    statusBar.Subscribe(Signal::DisplayHint, [&](const Signal&) { ++told; });
    for (const Entity* entity : screens.Entities()) {
        if (entity->same.isEmpty()) continue;
        SCOPED_TRACE(qPrintable(entity->name));
        ++kinds;
        const auto module = MakeModule(db, *entity);
        const std::vector<Named> stored = SomeOf(db, *module);
        int begun = 0;
        for (const QString& corrected : entity->same)
            for (size_t i = 1; i < stored.size(); ++i) {
                const Named& names = stored[i];
                Named wanted = names;
                wanted[corrected] = stored[i - 1].at(corrected);
                if (corrected == "BillNo") wanted[corrected] = names.at(corrected).toInt() + 1;    // Each month of the book has a single bill.
                // Neighbours in the sample can share the value; then nothing would change.
                if (wanted == names) continue;
                module->FormRefresh();
                for (const QString& name : entity->same) Enter(*module, name, names.at(name));
                const int found = module->Key().toInt();
                // Later checks compare with this key, so the typed names must have found a stored
                // record.
                ASSERT_TRUE(found);
                told = 0;
                const QString refusal = RefusalOf([&] { Enter(*module, corrected, wanted[corrected]); });
                // Checked before the refusal is looked at: even a refused change must have left
                // the record.
                EXPECT_NE(module->Key().toInt(), found) << qPrintable(corrected);
                if (!refusal.isEmpty()) continue;    // A closed policy takes no payment.
                EXPECT_EQ(NamesOf(*module), wanted) << qPrintable(corrected);
                begun += module->IsNew();    // Else that one is stored as well.
                // The counter is compared with a bool: exactly one hint for a new record, none for
                // a stored one.
                EXPECT_EQ(told, module->IsNew()) << "the status bar tells when a new one begins";
                Enter(*module, corrected, names.at(corrected));
                EXPECT_EQ(module->Key().toInt(), found) << "typed again, it comes up again";
            }
        // Without this, an entity whose changes led to nothing but stored records would pass.
        EXPECT_GT(begun, 0);
    }
    EXPECT_EQ(kinds, 10);
    EXPECT_EQ(answers.said, QStringList());
}
