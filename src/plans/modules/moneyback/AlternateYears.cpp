/*
 * Describes plans 129, 131 and 1311, which share the basis set up by AlternateYears. Plan 1311 is
 * made from the finished traits of 131, so a change there reaches it as well unless Plan1311
 * overrides it. Plans 131 and 1311 also share the class TDMPlan131, which adds up the payouts with
 * their growth from the table grown.
 */
#include "plans/Modules.h"
#include "plans/modules/moneyback/MoneyBack.h"
#include "platform/data/Dates.h"
#include <iterator>

// Plans that pay a fiftieth of the sum every second year from the third on.
namespace plans {
namespace {

PlanTraits AlternateYears(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.periodicPayouts = true;
    // For a sum of 1,00,000 this is 2,000 in years 3, 5, 7 and so on. The payouts are deducted
    // again at maturity through lessPayouts.
    for (const int term : {15, 20, 25}) t.payouts.push_back({Payout::OddAnniversaries, 3, 2, Only(term)});
    t.maturity = {.parts = WithAdditions | WithLoyalty, .lessPayouts = true, .onlyThatDay = true};
    return t;
}

PlanTraits Plan129()
{
    PlanTraits t = AlternateYears(129);
    t.sumRebate = {{{.modes = Regular, .sum = {50'000, 3'00'000}}, -2}};
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}};
    // Each list is three entries shorter than its term: 12 for 15 years, 17 for 20 and 22 for 25.
    // An entry left out would shift those behind it.
    Keeps(t, {{14.3, 21.4, 23.8, 30.9, 34.8, 41.9, 46.2, 53.3, 57.9, 65, 69.9, 77}}, Only(15));
    Keeps(t, {{6.6, 12.3, 11, 16.7, 16.3, 22, 23.4, 29.1, 31, 36.7, 39, 44.7, 47.4, 53.1, 56.1, 61.8, 65.1}}, Only(20));
    Keeps(t, {{0.5, 5.5, 0.5, 5.5, 1.1, 6.1, 3.2, 8.2, 8.7, 13.7, 14.7, 19.7, 21.1, 26.1, 27.9, 32.9, 35.1, 40.1, 42.6, 47.6, 50.4, 55.4}}, Only(25));
    t.paidUp.additionsByMonths = true;
    return t;
}

PlanTraits Plan131()
{
    PlanTraits t = AlternateYears(131);
    t.switches.FAccidentUpToTwiceSA = true;
    t.sumRebate = {{{.modes = Regular, .sum = {1'00'000, 2'49'999}}, -1}, {{.modes = Regular, .sum = {2'50'000, Most}}, -2}};
    t.sisters = {129, 131};
    t.mostSum = {{{}, {5'00'000}}};
    // Policies of 129 and 131 count together: 3,00,000 in one and 2,50,000 in the other exceed the
    // limit, though each is within mostSum.
    t.sumChecks = {{38, Of::SumOfSisters, Is::Above, {5'00'000}}, {5, Of::SumAssured, Is::Below, {50'000}}};
    t.accident = {.ceiling = Most, .ownCeiling = 10'00'000, .ownPlan = 131, .countsEnded = true, .fromAge = 0, .countedFromAge = 18};
    t.paidUp.monthly = {{{}, 62}};
    t.paidUp.lessBenefits = true;
    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;
    t.gsv.leftOut = YearsPaidBack({15, 10, 5});
    t.extraTable = ListTraits::LumpSumOption;
    return t;
}

// What 1,000 have grown to after so many months.
const int grown[] = {
    // clang-format off
    0, 1010, 1020, 1030, 1035, 1045, 1055, 1060, 1070, 1080,
    1090, 1100, 1105, 1115, 1125, 1135, 1145, 1155, 1165, 1175,
    1185, 1195, 1205, 1215, 1225, 1235, 1245, 1255, 1265, 1275,
    1285, 1295, 1310, 1320, 1330, 1340, 1350, 1365, 1375, 1385,
    1395, 1400, 1410, 1435, 1445, 1455, 1470, 1480, 1495, 1505,
    1520, 1530, 1545, 1555, 1570, 1580, 1595, 1610, 1625, 1635,
    1650, 1665, 1680, 1690, 1705, 1720, 1735, 1750, 1765, 1780,
    1795, 1810, 1825, 1840, 1855, 1870, 1885, 1900, 1915, 1930,
    1950, 1965, 1980, 1995, 2015, 2030, 2050, 2065, 2080, 2100,
    2115, 2135, 2155, 2170, 2190, 2205, 2225, 2245, 2265, 2280,
    2300, 2320, 2340, 2360, 2380, 2400, 2420, 2440, 2460, 2480,
    2500, 2520, 2540, 2565, 2585, 2605, 2630, 2650, 2670, 2695,
    2715, 2740, 2760, 2785, 2810, 2830, 2855, 2880, 2905, 2930,
    2950, 2975, 3000, 3025, 3050, 3075, 3105, 3130, 3155, 3180,
    3210, 3235, 3260, 3290, 3315, 3345, 3370, 3400, 3430, 3455,
    3485, 3515, 3545, 3575, 3605, 3635, 3665, 3695, 3725, 3755,
    3790, 3820, 3850, 3885, 3915, 3950, 3980, 4015, 4050, 4085,
    4115, 4150, 4185, 4220, 4255, 4290, 4325, 4365, 4400, 4435,
    4475, 4510, 4550, 4585, 4625, 4665, 4705, 4740, 4780, 4820,
    4860, 4900, 4945, 4985, 5025, 5070, 5110, 5155, 5195, 5240,
    5285, 5325, 5370, 5415, 5460, 5510, 5555, 5600, 5645, 5695,
    5740, 5790, 5840, 5885, 5935, 5985, 6035, 6085, 6135, 6190,
    6240, 6290, 6345, 6395, 6450, 6505, 6560, 6615, 6670, 6725,
    6780, 6835, 6895, 6950, 7010, 7070, 7130, 7185, 7245, 7310,
    7370, 7430, 7490, 7555, 7620, 7680, 7745, 7810, 7875, 7940,
    8010, 8075, 8140, 8210, 8280, 8350, 8420, 8490, 8560, 8630,
    8700, 8775, 8850, 8920, 8995, 9070, 9150, 9225, 9300, 9380,
    9455, 9535, 9615, 9695, 9775, 9860, 9940,
    // clang-format on
};

// Serves both plan 131 and plan 1311. It reads the sum assured and dates from the arguments and
// not the payouts in the traits, so it also works for 1311, whose list of payouts is empty.
class TDMPlan131 : public TDMPlan {
public:
    using TDMPlan::TDMPlan;

    // The payouts so far, each grown since it fell due.
    Money CalcPlanSpecificValue(const BenefitArgs& args) const override
    {
        const QDate first = args.DOC.addYears(3);
        if (args.AsOnDate < first) return {};
        const Money payout = Percent(args.SumAssured, 2);
        Money value;
        QDate date = args.AsOnDate;
        // Steps back from the given day by two years, and the months from the first payout to each
        // date equal the age of one payout. Four years after the first, for a sum of 1,00,000, the
        // ages are 48 and 24 months: 2,000 grow to 2,990 and 2,450. The comparison with the size
        // keeps the index inside the table; a term of 25 needs 264 months at most.
        for (; date > first; date = date.addYears(-2))
            if (const size_t months = GetMonthsBetween(false, first, date); months < std::size(grown))
                value += Money::MulDiv(payout, grown[months], 1'000);
        // On the last day the maturity value takes the place of a payout due then, so this has to
        // come before the next line.
        if (args.AsOnDate == args.DOC.addYears(args.Term)) return value + CalcMaturityValue(args);
        // The loop stops before the first date. Reaching it exactly means that a payout falls due
        // on the given day, and it is added without growth: in the example above 5,440 becomes
        // 7,440. Between two payouts the steps miss that date and nothing is added.
        return date == first ? value + payout : value;
    }
};

// The same plan, whose payouts stay with the insurer.
PlanTraits Plan1311()
{
    PlanTraits t = Sister(Plan131(), 1311);
    t.rowPlan = t.tariffPlan = 131;
    t.payouts.clear();
    // Replaced as a whole, which also drops lessPayouts: with no payouts during the term there is
    // nothing to deduct.
    t.maturity = {.parts = WithAdditions | WithLoyalty};
    t.extraTable = ListTraits::NoTable;
    return t;
}
}

Modules AlternateYearPlans() { return {{129, Data<Plan129>}, {131, Data<Plan131, TDMPlan131>}, {1311, Data<Plan1311, TDMPlan131>}}; }

}
