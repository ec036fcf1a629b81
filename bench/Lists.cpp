/*
 * Multiplies a few policies into a long list with SQL alone, then takes a grid through the steps
 * of a user: opening, scrolling, searching, sorting, grouping, ticking and reading anew. Each step
 * works on the state that the earlier ones left, so their order is part of the test. Every run
 * starts with a new record set and grid and times the bare query again as its own yardstick.
 */
#include "bench/Measure.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/grid/GridGroups.h"
#include "platform/forms/grid/GridTable.h"
#include "platform/forms/look/Look.h"
#include "tests/platform/forms/PolicyList.h"
#include <QApplication>
#include <QScrollBar>

// How quick a long list is: each step against running its query and reading all values.
class Lists : public Bench {};
BOTH_ENGINES(Lists);

TEST_P(Lists, TwentyThousandPolicies)
{
    ApplyLook(*qApp);
    Fields columns = TickedPolicyColumns();
    QString more;
    for (const char* name : {"HolderName", "City", "Add1", "Add2", "Add3", "Email", "District", "State", "Zip", "Nominee"}) {
        columns.push_back({name, name});
        // The number of the copy is added to the text, so the copies do not all hold the same
        // values.
        more += QString(", Name || ' ' || i as ") + name;
    }
    // n counts from 0 to 1,111, so 18 base rows would give 1,112 × 18 = 20,016. No stays distinct
    // as long as the base keys span no more than 18. Area takes 375 values: 0 to 361 come from
    // three copies each, the rest from two.
    const QString sql =
        "with recursive n(i) as (select 0 union all select i + 1 from n where i < 1111) select p.*, i * 18 + PolicyPropInternalNo as No, "
        "i % 375 as Area" +
        more + " from n, (" + PolicyRows() + ") as p";
    Fields shown = columns;
    shown.push_back({"Area", "Area"});
    struct Step {
        const char* name;
        double limit;
        std::vector<double> ratios{};
    };
    std::vector<Step> steps;
    for (int run = 0; run < 9; ++run) {
        const double query = Time([&] {
            QSqlQuery rows = db->Run(sql);
            while (rows.next())
                for (size_t c = 0; c < columns.size(); ++c) rows.value(int(c));
        });
        size_t next = 0;
        const auto report = [&](const char* name, double limit, const std::function<void()>& work) {
            // The first run creates the steps and later runs find them by position, so each run
            // must report the same steps in the same order.
            if (!run) steps.push_back({name, limit});
            steps[next++].ratios.push_back(Time([&] { work(), QApplication::processEvents(); }) / query);
        };

        // Declared before the grid and so destroyed after it, since the grid shows this set.
        RecordSet set(*db, sql);
        set.AddColumn("Delete", Type::Bit, false);
        Grid grid(shown);
        auto& table = *grid.findChild<GridTable*>();
        grid.resize(1600, 900);
        grid.show();
        QApplication::processEvents();
        report("read into a record set", 3, [&] { set.Open(); });
        report("shown, columns measured", 4, [&] { grid.Show(&set, "No"); });
        report("twenty pages scrolled and painted", 2, [&] {
            for (int page = 0; page < 20; ++page) {
                // The scroll bar cuts off values beyond its maximum.
                table.verticalScrollBar()->setValue(page * 5000);
                QApplication::processEvents();
            }
        });
        report("search for a name", 1, [&] { grid.Search("shinde 7"); });
        report("search for a number", 2, [&] { grid.Search("5000"); });
        grid.Search({});
        report("find what is not there", 1, [&] { grid.Find("nobody", true, false); });
        report("sorted by name", 1, [&] { emit table.Header().Sort(ColumnOf(shown, "Name")); });
        // The group box must be visible and laid out before its centre can serve as the place of
        // the drop.
        grid.ShowGroupBox(true);
        QApplication::processEvents();
        const auto& groups = *grid.findChild<GridGroups*>();
        report("375 groups with footers", 1,
               [&] { emit table.Header().Dropped(ColumnOf(shown, "Area"), groups.mapToGlobal(groups.rect().center())); });
        // Without the group the remaining steps would be timed on a flat list.
        ASSERT_EQ(grid.Shown().Chosen().groups.size(), 1u);
        report("all ticked", 1, [&] { grid.TickAll(true); });
        report("read anew, in its place", 6, [&] { set.Reopen(); });
    }
    for (const Step& step : steps) Measure(QString("a long list: ") + step.name, Middle(step.ratios), step.limit);
}
