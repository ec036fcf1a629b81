#include "bench/Measure.h"
#include <QSqlDriver>
#include <chrono>
#include <sqlite3.h>
#include <sys/resource.h>

namespace {
// The built-in database works in this process, so the processor's time tells what a step costs, however busy the computer is. A server works
// in another one, and only the clock sees both.
double Now(Engine engine)
{
    using Milliseconds = std::chrono::duration<double, std::milli>;
    if (engine == Engine::Server) return Milliseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
    double used = 0;
    for (const auto& whose : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage{};
        getrusage(whose, &usage);
        for (const timeval& part : {usage.ru_utime, usage.ru_stime}) used += double(part.tv_sec) * 1e3 + double(part.tv_usec) / 1e3;
    }
    return used;
}
}

double Bench::Least(int runs, const std::function<void(int)>& work)
{
    double least = std::numeric_limits<double>::max();
    for (int run = 0; run < runs; ++run) {
        const double begun = Now(GetParam());
        work(run);
        least = std::min(least, Now(GetParam()) - begun);
    }
    return least;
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
