/*
 * Describes plan 836 wholly by traits: Plan836 starts from From2014 and changes what differs, with
 * no class of its own, and takes its accident rates from a table spread out by AccidentRates836.
 */
#include "plans/Modules.h"

namespace plans {
namespace {

// Accident cover that goes on when premiums have ended costs more, ‰ a year: by premium paying term, for each term from there to 25.
Rates AccidentRates836()
{
    const std::vector<double> rates[] = {
        {1, 1.2, 1.35, 1.5, 1.65, 1.8, 1.9, 2.05, 2.15, 2.25, 2.35, 2.45, 2.55, 2.65, 2.75, 2.8, 2.9, 2.95, 3.05, 3.1, 3.15},    // 5 years
        {1, 1.15, 1.3, 1.4, 1.55, 1.65, 1.75, 1.85, 1.95, 2.05, 2.1, 2.2, 2.25, 2.35, 2.4, 2.5, 2.55, 2.6, 2.65, 2.7},
        {1, 1.15, 1.25, 1.35, 1.45, 1.55, 1.6, 1.7, 1.8, 1.85, 1.95, 2, 2.05, 2.1, 2.2, 2.25, 2.3, 2.35, 2.4},
        {1, 1.1, 1.2, 1.3, 1.4, 1.45, 1.55, 1.6, 1.65, 1.75, 1.8, 1.85, 1.9, 1.95, 2, 2.05, 2.1, 2.15},
        {1, 1.1, 1.2, 1.25, 1.35, 1.4, 1.45, 1.5, 1.6, 1.65, 1.7, 1.75, 1.8, 1.85, 1.85, 1.9, 1.95},
        {1, 1.1, 1.15, 1.25, 1.3, 1.35, 1.4, 1.45, 1.5, 1.55, 1.6, 1.65, 1.7, 1.75, 1.75, 1.8},    // 10 years
        {1, 1.1, 1.15, 1.2, 1.25, 1.3, 1.35, 1.4, 1.45, 1.5, 1.55, 1.55, 1.6, 1.65, 1.7},
        {1, 1.1, 1.15, 1.2, 1.25, 1.3, 1.3, 1.35, 1.4, 1.45, 1.5, 1.5, 1.55, 1.6},
        {1, 1.05, 1.1, 1.15, 1.2, 1.25, 1.3, 1.35, 1.35, 1.4, 1.45, 1.45, 1.5},
        {1, 1.05, 1.1, 1.15, 1.2, 1.25, 1.25, 1.3, 1.35, 1.35, 1.4, 1.4},
        {1, 1.05, 1.1, 1.15, 1.2, 1.2, 1.25, 1.25, 1.3, 1.35, 1.35},    // 15 years
        {1, 1.05, 1.1, 1.15, 1.15, 1.2, 1.2, 1.25, 1.3, 1.3},
    };
    Rates table;
    for (int ppt = 5; const auto& row : rates) {
        // The position of a rate carries its term and the position of a row its ppt: the third
        // rate of the first row, 1.35, is for 5 premium years and a term of 7. A rate added or
        // left out would shift the later terms of its row.
        for (int term = ppt; const double rate : row) table.push_back({{.term = Only(term++), .ppt = Only(ppt)}, rate});
        ++ppt;
    }
    return table;
}

PlanTraits Plan836()
{
    PlanTraits t = From2014(836);
    t.gsvPlan = 836;
    t.accidentRate = AccidentRates836();
    // The bands overlap, as each is open upwards; a sum of 12'00'000 fits the second and the
    // third, so the higher limit stands first.
    t.sumRebate = {{{.sum = {15'00'000, Most}}, -1.75}, {{.sum = {10'00'000, Most}}, -1.5}, {{.sum = {5'00'000, Most}}, -1.25}};
    t.sumChecks = {{57, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.policyChecks.push_back({.lines = {{226, Of::LastBirthday, Is::Below, {8}}}});
    t.policyChecks.push_back({.lines = {{291, Of::EndAge, Is::Above, {75}}}});
    t.paidUp.leastValues = false;
    t.paidUp.leastYears = {{{}, 3}};
    t.finalBonusAt8 = {};
    t.ForRider(11, [](RiderRow& r) {
        r.ratePlan = 836;
        // Age and term add up to 75 in each line, the same end age that the policy check above
        // allows.
        r.oldest = {{{.term = Only(16)}, 59}, {{.term = Only(21)}, 54}, {{.term = Only(25)}, 50}};
        r.tooOld = 292;
    });
    t.ForRider(12, [](RiderRow& r) { r.ratePlan = 836; });
    return t;
}
}

Modules LimitedPremiumPlans() { return {{836, Data<Plan836>}}; }

}
