#pragma once
#include "support/TestDatabase.h"
#include <functional>

// Measures are ratios: our way against the bare one, on the same data in the same run. They are tests that fail over their limit.
class Bench : public DatabaseTest {
protected:
    // The least time of several runs in milliseconds: other programs only add to it.
    static double Least(int runs, const std::function<void(int run)>& work);
    // Two ways in turn, each of which returns its time: the middle of their ratios. A computer's speed may change from second to second, but
    // neighbours share it, best when both take as long as each other.
    static double Ratio(int turns, const std::function<double()>& ours, const std::function<double()>& bare);
    static double Middle(std::vector<double> ratios);    // for measures that take many steps in a turn
    // The statements that `work` runs on the built-in database.
    static int StatementsOf(Database& db, const std::function<void()>& work);
    // Prints the line of a measure.
    static void Measure(const QString& name, double ratio, double limit);
    static void Measure(const QString& name, double ours, double bare, double limit) { Measure(name, ours / bare, limit); }
};
