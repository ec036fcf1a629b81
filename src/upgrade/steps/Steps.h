#pragma once
#include "platform/data/Money.h"
#include <QStringList>
#include <vector>

// The release history of the database, resources/upgrade/steps.tsv: one row for each version, with what carries it to the next.
// Operations.cpp says what each operation does.
namespace upgrade {

// "load Bonus, Loyalty" is the operation "load" with two arguments. With "try" before it, its failure is only logged.
struct Operation {
    QString name;
    QStringList arguments;
    bool mayFail = false;
};

struct Step {
    Money version, writes;    // Versions are equal or not, but have no order: 2.101 follows 2.99.
    QString upgrade;          // "2.15 to 2.16"
    QString failure;
    std::vector<Operation> operations;
};

const std::vector<Step>& AllSteps();
// The steps that lead from one version to the other. Throws a DatabaseError if none do.
std::vector<Step> StepsBetween(Money from, Money to);
QString ThreeDecimals(Money version);

}
