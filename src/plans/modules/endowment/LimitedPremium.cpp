/*
 * Describes plans 830 and 836, whose premiums end before the cover does, purely as traits on top
 * of From2014(). Both draw their accident rates from one triangular table, cut down to the premium
 * paying terms and the longest term each plan passes in. Limits on age are given once for the plan
 * and again for its riders, so a change to one usually calls for a look at the other.
 */
#include "plans/Modules.h"

namespace plans {
namespace {

// Accident cover that goes on when premiums have ended costs more, ‰ a year: by premium paying term, for each term from there on.
Rates AccidentRates(Years ppts, int lastTerm)
{
    // The position in this table is the key: rows run from a premium paying term of 5 to 16, and
    // each row begins at the policy term equal to its own premium paying term. An entry left out
    // or added shifts the rates after it to other terms.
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
        for (int term = ppt; const double rate : row) {
            // For a premium paying term of 8 and a term of 12 the fifth entry of the fourth row is
            // taken, 1.4; for 9 and 12 it is 1.25.
            if (ppts.Has(ppt) && term <= lastTerm) table.push_back({{.term = Only(term), .ppt = Only(ppt)}, rate});
            // Counts on even when the rate was skipped, or the column would no longer match its
            // term.
            ++term;
        }
        ++ppt;
    }
    return table;
}

PlanTraits Plan830()
{
    PlanTraits t = From2014(830);
    t.accidentRate = AccidentRates({8, 9}, 21);
    t.accidentEndAge = {{{.term = Only(12), .ppt = Only(9)}, 69}, {{}, 70}};
    // The second range contains the first, so the row for larger sums has to stay in front.
    t.sumRebate = {{{.sum = {10'00'000, Most}}, -0.75}, {{.sum = {5'00'000, Most}}, -0.5}};
    t.sumChecks = {{282, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.policyChecks.push_back({.lines = {{261, Of::LastBirthday, Is::Below, {18}}}});
    t.policyChecks.push_back({.lines = {{283, Of::PlanBirthday, Is::Above, {57}, {.term = Only(12), .ppt = Only(8)}},
                                        {283, Of::PlanBirthday, Is::Above, {62}, {.term = Only(12), .ppt = Only(9)}},
                                        {283, Of::PlanBirthday, Is::Above, {59}, {.term = Only(16)}},
                                        {283, Of::PlanBirthday, Is::Above, {54}, {.term = Only(21)}}}});
    t.acquired = {{{}, {.yearsPaid = 2, .yearsGone = 0, .beforeMaturity = false}}};
    t.paidUp.leastValues = false;
    t.paidUp.leastYears = {{{}, 2}};
    t.death.sumPercent = t.benefitSum.percent = 125;
    // The rider's age limits repeat the plan's 57, 59 and 54, except at term 12 with nine
    // premiums, where the rider has 60 and the plan 62.
    t.ForRider(newTermRider, [](RiderRow& r) {
        r.oldest = {
            {{.term = Only(12), .ppt = Only(8)}, 57}, {{.term = Only(12), .ppt = Only(9)}, 60}, {{.term = Only(16)}, 59}, {{.term = Only(21)}, 54}};
        r.tooOld = 284;
    });
    t.ForRider(newCriticalIllness, [](RiderRow& r) { r.ratePlan = 830; });
    return t;
}

PlanTraits Plan836()
{
    PlanTraits t = From2014(836);
    t.gsvPlan = 836;
    t.accidentRate = AccidentRates({5, 16}, 25);
    t.sumRebate = {{{.sum = {15'00'000, Most}}, -1.75}, {{.sum = {10'00'000, Most}}, -1.5}, {{.sum = {5'00'000, Most}}, -1.25}};
    t.sumChecks = {{57, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.policyChecks.push_back({.lines = {{226, Of::LastBirthday, Is::BelowOrUnknown, {8}}}});
    t.policyChecks.push_back({.lines = {{291, Of::EndAge, Is::Above, {75}}}});
    t.paidUp.leastValues = false;
    t.paidUp.leastYears = {{{}, 3}};
    t.ForRider(newTermRider, [](RiderRow& r) {
        r.ratePlan = 836;
        // Each age and its term add up to 75, the end age checked above: 59 + 16, 54 + 21 and 50 +
        // 25.
        r.oldest = {{{.term = Only(16)}, 59}, {{.term = Only(21)}, 54}, {{.term = Only(25)}, 50}};
        r.tooOld = 292;
    });
    t.ForRider(newCriticalIllness, [](RiderRow& r) { r.ratePlan = 836; });
    return t;
}
}

Modules LimitedPremiumPlans() { return {{830, Data<Plan830>}, {836, Data<Plan836>}}; }

}
