#pragma once
#include "platform/entity/Field.h"
#include "platform/print/Chart.h"

// The tables of a plan's tariff, as Plan at a Glance shows them. They take the plan's row of InsurancePlan.
namespace glance {

// The start value of a column gives its type. A value that repeats the one above it is left out of the first column where that is a heading.
struct PlanTable {
    Fields columns;
    std::vector<QVariantList> rows{};
};

Type TypeOf(const Field& column);

PlanTable BonusHistory(Row plan);
PlanTable RevisionaryBonus(Row plan);    // By the half-year of commencement, the band of the sum and the band of the term.
PlanTable FinalAdditionalBonus(Row plan);
PlanTable LoyaltyAdditions(Row plan);
Chart BonusGraph(Row plan);    // One line for each band of terms.

PlanTable BasicRates(Row plan);
PlanTable Commission(Row plan);
PlanTable FundPrices(Row plan);
PlanTable ServiceTaxes(Row plan);

QString PlanTitle(Row plan);    // "814  (New Endowment)"

}
