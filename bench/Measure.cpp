#include "bench/Measure.h"
#include <QElapsedTimer>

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

void Bench::Measure(const QString& name, double ours, double bare, double limit)
{
    const QString engine = GetParam() == Engine::Server ? " (PostgreSQL)" : " (SQLite)";
    std::printf("%s\t%.2f\t%g\n", qPrintable(name + engine), ours / bare, limit);
    std::fflush(stdout);
    EXPECT_LE(ours / bare, limit) << qPrintable(name);
}
