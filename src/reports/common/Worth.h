#pragma once
#include "plans/Plan.h"
#include "reports/common/Columns.h"

namespace reports {

// An amount that a plan's rules give. There is none where the plan has no module, or where it came out as 0 for lack of rates.
using Figure = std::optional<Money>;

// What a policy is worth on a day. Lists, letters and forms all ask here, so that they agree.
class Worth {
public:
    // A query adds these columns to PolicyColumns, and these joins to FromPolicy. They include FUP and LoanAmount, the running loan.
    static QString Columns();
    static QString Joins();

    Worth(Row policy, QDate asOn);
    explicit Worth(const plans::BenefitArgs& entered);
    // On a day on which the policy pays. Premiums that are kept up count as paid up to then, and a fund has grown.
    static Worth OnPayday(Row policy, QDate date);

    bool HasMatured() const;

    // The policy as GrowFund takes it: an account whose units aren't known is worked out from its beginning, for later days too.
    plans::BenefitArgs ForProjection() const;

    Figure RiskCover();      // On a normal death.
    Figure Payout();         // The maturity value or the survival benefit that falls due on the day.
    Figure VestedBonus();    // Or the guaranteed additions, where there is no bonus.
    Figure InterimBonus();
    Figure FinalBonus(int years);
    Figure PaidUpValue();
    Figure GuaranteedValue();
    Figure SpecialValue();
    Figure SurrenderValue(plans::Working& working = plans::NoWorking);
    Figure Loan();

    plans::BenefitArgs args;
    const plans::TDMPlan* plan;
    bool isClosed = false;      // It was surrendered or ended by a claim: nothing is left but what it paid before.
    bool lacksRates = false;    // One of the figures asked for so far needs rates that the tariff doesn't have.

private:
    plans::BenefitArgs Saving() const;
    Money CalcCover() const;
    Money IfAcquired(Money part) const;
    Figure Ask(bool (Worth::*lacks)() const, const std::function<Money()>& rule);
    Figure Left(bool (Worth::*lacks)() const, const std::function<Money()>& rule);    // 0 for a closed policy
    bool LacksBonus() const;
    bool LacksFactors() const;
    bool LacksPrice() const;

    Money riderPremiums;          // In the instalment, where the riders themselves aren't known.
    bool unitsAreKnown = true;    // Or they were worked out from the premiums.
};

// What a stored policy pays on a day, at maturity or as a survival benefit.
Figure PayoutOf(int policy, QDate date);

// What was paid in premiums on these policies so far, by their keys and without tax. The rows hold the columns of Worth.
QHash<int, Money> PremiumsPaid(const std::vector<Row>& policies);

// The riders of these policies by the policies' keys, each with its life. A policy read from a row has none until it is given them.
QHash<int, std::vector<plans::TRider>> RidersOf(const QVariantList& policies);

// A figure as it is printed.
Cell Shown(const Figure& figure);

// A column of figures. Its totals add up those that there are.
template<class Line> Column<Line> Figures(const QString& caption, Figure Line::*figure, const QString& format = paise, Add sum = Add::EachRow)
{
    return {.caption = caption,
            .value = [figure](const Line& line) { return Shown(line.*figure); },
            .format = format,
            .sum = sum,
            .adds = [figure](const Line& line) { return line.*figure ? Cell(*(line.*figure)) : Cell(); }};
}

// Says that the tariff lacks rates of these plans, and what follows from that.
Block MissingRatesNote(const std::set<QString>& planNumbers, const QString& consequence);

// A list, and after it a note if any of its lines has `lacksRates` set.
template<class Line> Blocks NoteMissingRates(Block list, const std::vector<Line>& lines)
{
    std::set<QString> planNumbers;
    for (const Line& line : lines)
        if (line.lacksRates) planNumbers.insert(line.Text("PlanNo"));
    if (planNumbers.empty()) return {std::move(list)};
    return {std::move(list),
            MissingRatesNote(planNumbers, "Values shown as n/a can't be worked out, and the others of such a policy may be too low.")};
}

}
