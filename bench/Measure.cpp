#include "bench/Measure.h"
#include <QElapsedTimer>
#include <QSqlDriver>
#include <sqlite3.h>

double Bench::Least(int runs, const std::function<void(int)>& work)
{
    qint64 least = std::numeric_limits<qint64>::max();
    for (int run = 0; run < runs; ++run) {
        QElapsedTimer timer;
        timer.start();
        work(run);
        least = std::min(least, timer.nsecsElapsed());
    }
    return double(least) / 1e6;
}

double Bench::Middle(std::vector<double> ratios)
{
    const auto middle = ratios.begin() + std::ssize(ratios) / 2;
    std::nth_element(ratios.begin(), middle, ratios.end());
    return *middle;
}

// Counts in the engine itself, so that no way of sending a statement is missed.
int Bench::StatementsOf(Database& db, const std::function<void()>& work)
{
    sqlite3* engine = *static_cast<sqlite3* const*>(db.Run("select 1").driver()->handle().constData());
    int count = 0;
    sqlite3_trace_v2(
        engine, SQLITE_TRACE_STMT, [](unsigned, void* count, void*, void*) { return ++*static_cast<int*>(count), 0; }, &count);
    work();
    sqlite3_trace_v2(engine, 0, nullptr, nullptr);
    return count;
}

void Bench::Measure(const QString& name, double ratio, double limit)
{
    const QString engine = GetParam() == Engine::Server ? " (PostgreSQL)" : " (SQLite)";
    std::printf("%s\t%.2f\t%g\n", qPrintable(name + engine), ratio, limit);
    std::fflush(stdout);
    EXPECT_LE(ratio, limit) << qPrintable(name);
}
