#pragma once
#include "platform/system/Try.h"
#include <QStringList>
#include <utility>

// A fault of the program fails the running test. A test that expects one collects them with this instead.
struct Faults {
    Faults() : before(std::exchange(reportFault, [this](const QString& text) { logged << text; })) {}
    ~Faults() { reportFault = before; }

    static constexpr auto sentence = "This could not be done because of a fault in the program. The details are in Trivenska.log.";
    mutable QStringList logged;

private:
    std::function<void(const QString&)> before;
};
