#pragma once
#include "support/TestDatabase.h"
#include <functional>

// Measures are ratios: our way against the bare one, on the same data in the same run. They are tests that fail over their limit.
class Bench : public DatabaseTest {
protected:
    // The least time of several runs in milliseconds: other programs only add to it.
    static double Least(int runs, const std::function<void(int run)>& work);
    // The time of a piece of work, which may return one of its own instead.
    template<class Work> static double Time(const Work& work)
    {
        if constexpr (std::is_void_v<std::invoke_result_t<Work>>)
            return Least(1, [&](int) { work(); });
        else
            return work();
    }
    // Two ways in turn: the middle of their ratios. A computer's speed may change from second to second, but neighbours share it, best when
    // both take as long as each other.
    template<class Ours, class Bare> static double Ratio(int turns, const Ours& ours, const Bare& bare)
    {
        std::vector<double> ratios;
        for (int turn = 0; turn < turns; ++turn) {
            const double time = Time(ours);
            ratios.push_back(time / Time(bare));
        }
        return Middle(ratios);
    }
    static double Middle(std::vector<double> ratios);    // for measures that take many steps in a turn
    // The statements that `work` runs on the built-in database.
    static int StatementsOf(Database& db, const std::function<void()>& work);
    // Prints the line of a measure.
    static void Measure(const QString& name, double ratio, double limit);
    static void Measure(const QString& name, double ours, double bare, double limit) { Measure(name, ours / bare, limit); }
};
