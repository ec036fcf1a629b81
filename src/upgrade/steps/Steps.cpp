/*
 * Reads the table of releases into steps and finds the way from one version to another. AllSteps
 * has the table parsed once and keeps it; StepsBetween follows each step's written version to the
 * step that starts there.
 */
#include "upgrade/steps/Steps.h"
#include "platform/data/Show.h"
#include "platform/system/Errors.h"
#include "platform/system/Resource.h"

namespace upgrade {
namespace {
Operation ReadOperation(QString text)
{
    // "try load Bonus, Loyalty" gives the name "load", two arguments and mayFail. Without
    // arguments the list is empty, since empty parts are skipped.
    const bool mayFail = text.startsWith("try ");
    if (mayFail) text.remove(0, 4);
    return {text.section(' ', 0, 0), text.section(' ', 1).split(", ", Qt::SkipEmptyParts), mayFail};
}

std::vector<Step> ReadSteps()
{
    std::vector<Step> steps;
    // The first line holds the headings.
    for (const QString& line : ResourceLines("upgrade/steps.tsv").mid(1)) {
        const QStringList cells = line.split('\t');
        // Each line must have five cells, even if the failure text is empty.
        Step step{Money::FromText(cells[0]), Money::FromText(cells[1]), cells[2], cells[3], {}};
        if (step.failure.isEmpty()) step.failure = "Couldnot Upgrade from " + step.upgrade;
        for (const QString& operation : cells[4].split("; ")) step.operations.push_back(ReadOperation(operation));
        steps.push_back(step);
    }
    return steps;
}
}

const std::vector<Step>& AllSteps()
{
    static const std::vector<Step> steps = ReadSteps();
    return steps;
}

std::vector<Step> StepsBetween(Money from, Money to)
{
    std::vector<Step> chain;
    // Equal versions give an empty chain. The rows must not lead in a circle, as the loop ends
    // only at the target or where no step follows.
    for (Money version = from; version != to; version = chain.back().writes) {
        const auto step = std::ranges::find(AllSteps(), version, &Step::version);
        if (step == AllSteps().end()) throw DatabaseError{"This tool knows no way from version " + from.ToText() + " to " + to.ToText()};
        chain.push_back(*step);
    }
    return chain;
}

QString ThreeDecimals(Money version) { return FormatAmount("0.000", version); }

}
