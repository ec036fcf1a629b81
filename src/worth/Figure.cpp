#include "worth/Figure.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include "platform/system/Tr.h"

using namespace plans;

Figure Rated(const std::function<Money()>& rule)
{
    const RateWatch rates;
    Figure value = rule();
    if (rates.lacks) return {};
    value.isTooLow = rates.lacksAddition;
    return value;
}

void AddUp(Figure& sum, const Figure& more)
{
    const Figure before = sum;
    sum = sum && more ? Figure(*sum + *more) : Figure();
    sum.isTooLow = before.isTooLow || more.isTooLow;
    sum.needsAge = before.needsAge || more.needsAge;
    sum.isEstimate = before.isEstimate || more.isEstimate;
}

QString MissingRates(const std::set<QString>& planNumbers)
{
    return "The tariff lacks rates of plan " + QStringList(planNumbers.begin(), planNumbers.end()).join(", ") +
           ". Its values are missing or too low.";
}

void FigureNotes::Add(const QString& planNo, const Figure& figure)
{
    if (figure.LacksRates()) (figure.needsAge ? ageless : lacking).insert(planNo);
    if (figure.isEstimate) estimated.insert(planNo);
}

QString FigureNotes::Text() const
{
    const auto list = [](const std::set<QString>& plans) { return QStringList(plans.begin(), plans.end()).join(", "); };
    QStringList lines;
    if (!lacking.empty()) lines << Tr(MissingRates(lacking));
    if (!ageless.empty()) lines << Tr("Some values of plan " + list(ageless) + " need the holder's birth date.");
    if (!estimated.empty()) lines << Tr("The values of plan " + list(estimated) + " are estimates, since the fund's price or units are not known.");
    return lines.join('\n');
}

QString PensionsThatBegin(const QStringList& policyNumbers)
{
    return "The amount of policy " + policyNumbers.join(", ") + " is one instalment of the pension that begins.";
}

bool IsWorthTelling(const Figure& payout, int plan, const QString& status)
{
    if (payout) return *payout != 0;
    const TDMPlan* found = FindPlan(plan);
    return status != "L" || (found && found->traits.unitLinked);    // Its fund is paid all the same.
}
