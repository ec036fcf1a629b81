/*
 * Enters a sum into boxes meant for years and rates and expects them to refuse or change it.
 * EachBox walks the fields of a page down to those that can be typed in, the test picks them by
 * caption, and Takes tries the number in a new module for each box. Boxes that keep it are
 * gathered and reported together.
 */
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"
#include "support/Answers.h"
#include "support/Refusal.h"

using namespace entity;

class NumberSlips : public sample::SampleTest {};
INSTANTIATE_TEST_SUITE_P(On, NumberSlips, testing::Values(Engine::BuiltIn));    // Nothing is saved.

namespace {
using Visit = std::function<void(const Field&, const QString& grid)>;
void EachBox(const Fields& fields, const QString& grid, const Visit& visit)
{
    for (const Field& field : fields) {
        // A hidden or read-only group is left out with everything inside it.
        if (field.Is(Hidden) || field.Is(ReadOnly) || field.pick) continue;
        // A group with a column is a grid and hands its name down; one without a column passes on
        // the grid it stands in.
        if (!field.fields.empty())
            EachBox(field.fields, field.column.isEmpty() ? grid : field.column, visit);
        else if (!field.column.isEmpty())
            visit(field, grid);
    }
}

// Whether a new record takes the number there. Boxes of names, dates and texts take none, nor do those whose choices are offered.
bool Takes(const Entity& entity, const Field& field, const QString& grid, int number)
{
    bool takes = false;
    const QString refusal = RefusalOf([&] {
        const auto module = MakeModule(Db(), entity);
        module->FormRefresh();
        RecordSet& set = grid.isEmpty() ? module->SetOf(field.column) : module->Set(grid);
        const Row row = set.Current() ? set.Current() : set.Add();
        const QString column = EntityModule::ColumnOf(field.column);
        const Type type = set.ColumnType(set.ColumnIndex(column));
        if ((type != Type::Int && type != Type::Money) || module->Offered(row, column)) return;
        row[column] = number;
        // A box may also correct the number without refusing it; the amount read back then differs
        // and does not count as taken.
        takes = row.Amount(column) == number;
    });
    return takes && refusal.isEmpty();
}
}

TEST_P(NumberSlips, ASumIsRefusedByTheBoxesOfYearsAndRates)
{
    // Words must stand whole, so "Premium Term" matches and "Terms" does not; a % sign counts
    // anywhere.
    const QRegularExpression years("\\b(Age|Term|PPT|Years?|Yrs|Growth|Inflation|Interest\\(%\\)|Rate)\\b|%|Return on|Annual Return");
    Answers answers;
    ScreenWindows screens;
    AddMainScreens(screens);
    QStringList taken;
    int asked = 0;
    for (const Entity* entity : screens.Entities())
        for (const Page& page : entity->report ? std::vector<Page>() : entity->pages)
            EachBox(page.fields, {}, [&](const Field& field, const QString& grid) {
                if (!field.caption.contains(years) || entity->name.startsWith("Goal"))
                    return;    // A goal tells its own limits as it looks for plans.
                ++asked;
                if (Takes(*entity, field, grid, 2'50'000)) taken << entity->name + ": " + field.caption + " (" + field.column + ')';
            });
    EXPECT_GT(asked, 40);
    EXPECT_TRUE(taken.isEmpty()) << qPrintable(taken.join('\n'));
}
