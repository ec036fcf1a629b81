// How quick a long list is: each step as a ratio to running its query and reading all values.
#include "platform/forms/Grid.h"
#include "platform/forms/GridTable.h"
#include "platform/forms/Look.h"
#include "tests/platform/forms/PolicyList.h"
#include <QApplication>
#include <QElapsedTimer>
#include <QScrollBar>
#include <QTemporaryDir>
#include <iostream>

namespace {
double Seconds(const std::function<void()>& work)
{
    QElapsedTimer clock;
    clock.start();
    work();
    QApplication::processEvents();
    return double(clock.nsecsElapsed()) / 1e9;
}
}

int main(int argc, char** argv)
{
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    ApplyLook(app);
    const QTemporaryDir folder;
    Database db({.file = folder.filePath("bench.db")});

    Fields columns = TickedPolicyColumns();
    QString more;
    for (const char* name : {"HolderName", "City", "Add1", "Add2", "Add3", "Email", "District", "State", "Zip", "Nominee"}) {
        columns.push_back({name, name});
        more += QString(", Name || ' ' || i as ") + name;
    }
    const QString sql =
        "with recursive n(i) as (select 0 union all select i + 1 from n where i < 1111) select p.*, i * 18 + PolicyPropInternalNo as No, "
        "i % 375 as Area" +
        more + " from n, (" + PolicyRows() + ") as p";
    const double query = Seconds([&] {
        QSqlQuery rows = db.Run(sql);
        while (rows.next())
            for (size_t c = 0; c < columns.size(); ++c) rows.value(int(c));
    });
    const auto report = [&](const char* step, double seconds) { std::cout << step << ": " << std::round(seconds / query * 100) / 100 << '\n'; };

    RecordSet set(db, sql);
    set.AddColumn("Delete", Type::Bit, false);
    columns.push_back({"Area", "Area"});
    Grid grid(columns);
    auto& table = *grid.findChild<GridTable*>();
    grid.resize(1600, 900);
    grid.show();
    QApplication::processEvents();
    report("read into a record set", Seconds([&] { set.Open(); }));
    std::cout << set.Count() << " rows, " << columns.size() << " columns\n";
    report("shown, columns measured", Seconds([&] { grid.Show(&set, "No"); }));
    report("one page scrolled and painted", Seconds([&] {
                                                for (int page = 0; page < 20; ++page) {
                                                    table.verticalScrollBar()->setValue(page * 5000);
                                                    QApplication::processEvents();
                                                }
                                            }) / 20);
    report("search for a name", Seconds([&] { grid.Search("shinde 7"); }));
    report("search for a number", Seconds([&] { grid.Search("5000"); }));
    grid.Search({});
    report("find what is not there", Seconds([&] { grid.Find("nobody", true, false); }));
    report("sorted by name", Seconds([&] { emit table.Header().Sort(ColumnOf(columns, "Name")); }));
    report("375 groups with footers", Seconds([&] { grid.GroupBy({"Area"}); }));
    report("all ticked", Seconds([&] { grid.TickAll(true); }));
    report("read anew, in its place", Seconds([&] { set.Reopen(); }));
}
