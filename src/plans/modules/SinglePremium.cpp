/*
 * Describes one single-premium endowment, plan 171, wholly as data: the registry entry names a
 * trait builder and no class of its own. The builder starts from the traditional plan and
 * overwrites what differs. Additions and surrender rates are keyed by the two terms, 5 and 10
 * years, so a further term would need its rows in each of these tables.
 */
#include "plans/Modules.h"

namespace plans {
namespace {

// Percent of the sum assured and its additions that a surrender pays, in steps of three months from the second year on.
Rates Quarters(int term, const std::vector<double>& percents)
{
    // Each percentage holds for three months: the first for months 12 to 14, the next for 15 to
    // 17. Sixteen values thus reach month 59 of a five-year term and 36 reach month 119 of a
    // ten-year one; with one value missing, the last quarter would have no rate.
    Rates rates;
    for (int month = 12; const double percent : percents) {
        rates.push_back({{.term = Only(term), .count = {month, month + 2}}, percent});
        month += 3;
    }
    return rates;
}

PlanTraits Plan171()
{
    PlanTraits t = Traditional(171);
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::LessOne;
    t.sumRebate = {};
    t.highPremium = {{1'00'000, 500, 1.5}, {50'000, 0, 1}};
    t.sumChecks = {{111, Of::SumAssured, Is::NotMultiple, {5'000}}, {1, Of::SumAssured, Is::Below, {25'000}}};
    t.leastSum = {{{}, {25'000}}};
    t.accident.ceiling = 0;
    t.benefitSum.percent = 0;
    t.loyaltyNotes = {"IDS_26"};

    t.additions.form = Additions::Compound;
    t.additions.percent = {{{.term = Only(5)}, 5}, {{.term = Only(10)}, 5.5}};
    t.additions.until = Additions::AsOnDate;
    t.additions.lastYear = Additions::Begun;
    t.additions.text = {{{.term = Only(5)}, "50"}, {{.term = Only(10)}, "55"}};
    t.death.parts = WithBonus | WithAdditions | WithAccident | WithTermRider;

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    t.surrender = ValueTraits::SpecialOnly;
    t.ssv.form = SpecialValue::ByMonths;
    // These rows stop at month 11 because the table by months takes over at 12.
    t.ssv.ofPremium = {{{.term = Only(5), .count = {0, 11}}, 70}, {{.term = Only(10), .count = {0, 11}}, 70}};
    t.ssv.byMonths = Quarters(5, {90.5, 91, 91.5, 92, 92.5, 93.125, 93.75, 94.375, 95, 95.625, 96.25, 96.875, 97.5, 98.125, 98.75, 99.375});
    const Rates ten = Quarters(10, {81, 81.5, 82, 82.5, 83, 83.5, 84, 84.5, 85, 85.5, 86, 86.5,   87,    87.5,   88,   88.5,   89,    89.5,
                                    90, 90.5, 91, 91.5, 92, 92.5, 93, 93.5, 94, 94.5, 95, 95.625, 96.25, 96.875, 97.5, 98.125, 98.75, 99.375});
    t.ssv.byMonths.insert(t.ssv.byMonths.end(), ten.begin(), ten.end());
    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;
    t.gsv.single = {{{.term = Only(5)}, 90}, {{.term = Only(10)}, 80}};
    return t;
}
}

Modules SinglePremiumPlans() { return {{171, Data<Plan171>}}; }

}
