#pragma once
#include "support/TestDatabase.h"
#include <functional>

// Measures are ratios: our way against the bare one, on the same data in the same run. They are tests that fail over their limit.
class Bench : public DatabaseTest {
protected:
    // The least time of several runs in milliseconds: other programs only add to it.
    static double Least(int runs, const std::function<void(int run)>& work);
    // The statements that `work` runs on the built-in database.
    static int StatementsOf(Database& db, const std::function<void()>& work);
    // Prints the line of a measure.
    static void Measure(const QString& name, double ours, double bare, double limit);
};
