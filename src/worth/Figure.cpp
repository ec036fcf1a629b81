/*
 * Keeps amounts together with what is doubtful about them. Rated runs a calculation and marks its
 * result by the rates it lacked, AddUp carries such marks from the parts into a sum, and
 * FigureNotes sorts plans by these marks and words a line for each kind.
 */
#include "worth/Figure.h"
#include "plans/RateWatch.h"
#include "platform/system/Tr.h"

using namespace plans;

Figure Rated(const std::function<Money()>& rule)
{
    // Has to exist before the rule runs, since its flags are read right after. If rates were
    // lacking, whatever the rule gave is thrown away.
    const RateWatch rates;
    Figure value = rule();
    if (rates.lacks) return {};
    value.isTooLow = rates.lacksAddition;
    return value;
}

void AddUp(Figure& sum, const Figure& more)
{
    // Assigning a new Figure clears the flags, so the old ones are kept first. A missing part
    // makes the sum missing for good: 100 and none give none, and adding 50 later doesn't bring it
    // back.
    const Figure before = sum;
    sum = sum && more ? Figure(*sum + *more) : Figure();
    sum.isTooLow = before.isTooLow || more.isTooLow;
    sum.needsAge = before.needsAge || more.needsAge;
    sum.isEstimate = before.isEstimate || more.isEstimate;
}

// "plan 814", "plans 814, 836"
static QString Named(const QString& kind, const std::set<QString>& numbers)
{
    // The set sorts numbers as text, so "1001" stands before "814".
    return kind + (numbers.size() > 1 ? "s " : " ") + QStringList(numbers.begin(), numbers.end()).join(", ");
}

QString MissingRates(const std::set<QString>& planNumbers, NoteFor reader)
{
    return "The tariff lacks rates of " + Named("plan", planNumbers) + (planNumbers.size() > 1 ? ". Their" : ". Its") +
           " values are missing or too low." + (reader == NoteFor::User ? " The program Trivenska Upgrade loads the insurer's tables." : "");
}

void FigureNotes::Add(const QString& planNo, const Figure& figure)
{
    // A missing birth date goes before missing rates, so one figure puts its plan in one of these
    // two sets. Different figures of a plan may put it in both.
    if (figure.LacksRates()) (figure.needsAge ? ageless : lacking).insert(planNo);
    if (figure.isEstimate) estimated.insert(planNo);
}

QString FigureNotes::Text(NoteFor reader) const
{
    QStringList lines;
    if (!lacking.empty()) lines << Tr(MissingRates(lacking, reader));
    if (!ageless.empty()) lines << Tr("Some values of " + Named("plan", ageless) + " need the holder's birth date.");
    if (!estimated.empty())
        lines << Tr("The values of " + Named("plan", estimated) + " are estimates, since the fund's price or units are not known.");
    return lines.join('\n');
}

QString PensionsThatBegin(const QStringList& policyNumbers)
{
    const QString numbers = policyNumbers.join(", ");
    return policyNumbers.size() > 1 ? "The amounts of policies " + numbers + " are one instalment each of the pensions that begin."
                                    : "The amount of policy " + numbers + " is one instalment of the pension that begins.";
}
