/*
 * Three pension plans, 172, 181 and 191, are described here purely as tables, which
 * LinkedPensionPlan puts to work; none has a class of its own. Each function starts from the
 * common pension traits and then sets ages, limits, charges and the order of checks. Plans 172 and
 * 181 go through EarlyPension, while 191 starts from FundPension directly and splits many of its
 * rows by whether the policy began before or since 2010. Plan 191 also shares the allocation table
 * of 181, so a change to that table reaches both.
 */
#include "plans/Modules.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/modules/pensions/PensionRules.h"
#include "plans/pensions/LinkedPensionPlan.h"
#include "plans/premium/RiderYears.h"

// Pensions that a fund pays for, at the annuity rates of plan 189.
namespace plans {
namespace {

using namespace years;

// The first two, which differ in their charges and limits.
PlanTraits EarlyPension(int planNo)
{
    // What is set here holds for 172 and 181 alike, since both call this before adding their own
    // rules. Plan 191 doesn't, and repeats what it needs.
    PlanTraits t = FundPension(planNo);
    t.mortalityPlan = 172;
    t.leastAccident = 25'000;
    t.pensionAge.push_back({"Deferment Period must be >= 5", Of::Deferment, Is::Below, {5}});
    // The multiple of 1,000 is asked in any mode, while the floors differ: 10,000 for a single
    // premium and 5,000 a year for the regular ones.
    t.modeChecks = {{119, Of::AnnualPremium, Is::NotMultiple, {1'000}},
                    {28, Of::Premium, Is::Below, {10'000}, {.modes = P}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = Regular}}};
    t.unit.byInstalment = true;
    t.unit.growthBeforeStart = -1;
    return t;
}

PlanTraits Plan172()
{
    PlanTraits t = EarlyPension(172);
    t.standing = {.coverMonths = Standing::Always, .earlyMonths = 6};
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {19}}, {"", Of::NearestBirthday, Is::Above, {65}}};
    // The sums are checked only if the policy has one. With 10,000 a year for 15 years the least
    // is 50,000, and the most is 1,50,000, because all premiums together stay below twenty times
    // 10,000. From 20 years on the twenty times is the tighter limit. With a single premium the
    // sum lies between 25,000 and the premium itself.
    const Checks ages{{122, Of::LastBirthday, Is::Below, {19}}, {122, Of::NearestBirthday, Is::Above, {65}}},
        sums{{1, Of::SumAssured, Is::Below, {25'000}, {.modes = P, .sum = WithSum}},
             {120, Of::SumAssured, Is::Above, {1, Base::Premium}, {.modes = P, .sum = WithSum}},
             {5, Of::SumAssured, Is::Below, {50'000}, {.modes = Y | H, .sum = WithSum}},
             {121, Of::SumAssured, Is::Below, {5, Base::AnnualPremium}, {.modes = Y | H, .sum = WithSum}},
             {121, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = Y | H, .sum = WithSum}},
             {121, Of::SumAssured, Is::Above, {1, Base::AnnualTimesTerm}, {.modes = Y | H, .sum = WithSum}},
             {111, Of::SumAssured, Is::NotMultiple, {5'000}, {.modes = Y | H, .sum = WithSum}}};
    // Ages come first and sums last, with the checks of mode and annuity mode between them.
    t.policyChecks = {{.lines = ages}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = sums}};

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    Unit& u = t.unit;
    ChargeOnceAYear(u, 15, 15);
    u.setUpCharges = true;
    u.ofSinglePremium = Unit::TakenAgain;
    u.listed.adminAfterTerm = false;
    // The ranges leave gaps, such as between 19,000 and 20,000, and rely on check 119, which wants
    // premiums in thousands. An amount in a gap would fall to the row with 0. That row must stay
    // behind the ranges of its mode or years, and the rows for P ahead of those that name no mode.
    u.allocated = {{{.modes = P, .sum = {10'000, 19'000}}, 96},
                   {{.modes = P, .sum = {20'000, 49'000}}, 97},
                   {{.modes = P, .sum = {50'000, 99'000}}, 97.75},
                   {{.modes = P, .sum = {1'00'000, 4'99'000}}, 98.15},
                   {{.modes = P, .sum = {5'00'000, Most}}, 98.35},
                   {{.modes = P}, 0},
                   {{.policyYear = {1, 2}, .sum = {5'000, 9'000}}, 87},
                   {{.policyYear = {1, 2}, .sum = {10'000, 19'000}}, 89.5},
                   {{.policyYear = {1, 2}, .sum = {20'000, 49'000}}, 90.75},
                   {{.policyYear = {1, 2}, .sum = {50'000, 99'000}}, 91.5},
                   {{.policyYear = {1, 2}, .sum = {1'00'000, 4'99'000}}, 91.75},
                   {{.policyYear = {1, 2}, .sum = {5'00'000, Most}}, 92},
                   {{.policyYear = {1, 2}}, 0},
                   {{}, 97.5}};
    // The bounds differ by mode: with 12 months paid a single premium is already at 98, while a
    // regular one is still at 40 and goes to 60 at 13. The row for P without months takes 24 and
    // more, and must come after the two with ranges.
    u.surrendered = {{{.modes = P, .monthsPaid = {INT_MIN, 11}}, 96},
                     {{.modes = P, .monthsPaid = {12, 23}}, 98},
                     {{.modes = P}, 100},
                     {{.monthsPaid = {INT_MIN, 12}}, 40},
                     {{.monthsPaid = {13, 23}}, 60}};

    ChargeIllness(t, 172);
    // The lambda changes the rider's row in place. It comes after ChargeIllness, so what it sets
    // is what remains.
    t.ForRider(criticalIllness, [](RiderRow& r) {
        r.offeredTerm = TermUntil60<>;
        r.offeredPpt = CutPpt<60>;
        // 0 means no objection: a term of 20 passes, and one of 8 gets message 82.
        r.checkTerm = [](const RiderYears& y) { return Within(y.term, 10, 35) ? 0 : 82; };
    });
    return t;
}

// The share of a first year's premium, by its amount, and of others.
Rates Allocation181()
{
    // A first year's premium of 1,00,000 falls in the second range and gets 84.25, so 84,250 is
    // allocated. Here the ranges join to the rupee, and only amounts below 5,000 reach the row
    // with 0. A single premium gets 96.7 whatever its size.
    return {{{.modes = P}, 96.7},
            {{.policyYear = Only(1), .sum = {5'000, 75'000}}, 83.5},
            {{.policyYear = Only(1), .sum = {75'001, 1'50'000}}, 84.25},
            {{.policyYear = Only(1), .sum = {1'50'001, 3'00'000}}, 85},
            {{.policyYear = Only(1), .sum = {3'00'001, 5'00'000}}, 85.75},
            {{.policyYear = Only(1), .sum = {5'00'001, Most}}, 86.5},
            {{.policyYear = Only(1)}, 0},
            {{}, 97.5}};
}

PlanTraits Plan181()
{
    PlanTraits t = EarlyPension(181);
    t.switches.FTargetIsSurrenderValue = true;
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {70}}};
    const unsigned yearly = Y | H | Q;
    // Two upper ages apply, depending on whether there is a sum assured: at 68 a pension without
    // one passes, while the same pension with a sum gets 134. The entry age of the traits has only
    // the wider limit of 70, so the narrower one rests on this check. For regular modes the most
    // is twenty annual premiums, 2,00,000 for 10,000 a year.
    const Checks ages{{134, Of::LastBirthday, Is::Below, {18}},
                      {134, Of::NearestBirthday, Is::Above, {70}, {.sum = NoSum}},
                      {134, Of::NearestBirthday, Is::Above, {65}, {.sum = WithSum}}},
        sums{{1, Of::SumAssured, Is::Below, {25'000}, {.modes = P, .sum = WithSum}},
             {120, Of::SumAssured, Is::Above, {1, Base::Premium}, {.modes = P, .sum = WithSum}},
             {5, Of::SumAssured, Is::Below, {50'000}, {.modes = yearly, .sum = WithSum}},
             {133, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = yearly, .sum = WithSum}},
             {111, Of::SumAssured, Is::NotMultiple, {5'000}, {.modes = yearly, .sum = WithSum}}};
    t.policyChecks = {{.lines = ages}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = sums}};
    // The step agrees with check 119 in EarlyPension, so a premium rounded to it isn't refused for
    // its multiple.
    t.premiumStep = {{{}, 1'000}};
    t.priceBack = {149, 158, 159};

    ChargeOnceAYear(t.unit, 60, 20);
    t.unit.ofSinglePremium = Unit::ListedAgain;
    t.unit.allocated = Allocation181();
    return t;
}

// Its limits changed in 2010.
PlanTraits Plan191()
{
    // Starts without EarlyPension, so its checks of mode and deferment don't apply and are written
    // out below, split by date.
    PlanTraits t = FundPension(191);
    t.standing.coverMonths = 24;
    t.switches.FTargetIsSurrenderValue = t.switches.FNoRiders = true;
    // The longest term, 67 years, is what the youngest entry age of 18 leaves until the end age of
    // 85. At 30 the end age stops it at 55 years.
    t.terms = {{.of = Offer::AnnuityRows, .when = {.doc = Before2010}},
               {.of = Offer::AnnuityRows, .when = {.doc = Since2010, .term = {10, 99}}},
               {.of = Offer::Fixed, .from = 5, .to = 67, .when = {.doc = Before2010, .endAge = {40, 85}}},
               {.of = Offer::Fixed, .from = 10, .to = 67, .when = {.doc = Since2010, .endAge = {40, 85}}}};
    t.ppts = {{Offer::SingleIfMode},
              {.of = Offer::PolicyTerm, .when = {.doc = Before2010}},
              {.of = Offer::PolicyTerm, .when = {.doc = Since2010, .term = {10, 99}}}};
    t.entryAges = {18, 80};
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {80}}};
    // Three rows take the place of one rule: 5 years for any mode before 2010, and since then 5
    // for a single premium but 10 for regular ones. A deferment of 7 years since 2010 therefore
    // passes only with a single premium.
    t.pensionAge.push_back({"Deferment Period must be >= 5", Of::Deferment, Is::Below, {5}, {.doc = Before2010}});
    t.pensionAge.push_back({"Deferment Period must be >= 5", Of::Deferment, Is::Below, {5}, {.modes = P, .doc = Since2010}});
    t.pensionAge.push_back({"Deferment Period must be >= 10", Of::Deferment, Is::Below, {10}, {.modes = Regular, .doc = Since2010}});
    t.leastAccident = 25'000;
    t.accident.topAge = 60;

    const unsigned yearly = Y | H | Q;
    // Since 2010 the floor rises as the paying term gets shorter. In the modes of yearly, 12,000 a
    // year passes at 15 years of payment but gets 195 at 14, where 15,000 is needed. The ranges of
    // ppt join without overlap, so one floor applies to each policy; keep it so when moving a
    // bound.
    t.modeChecks = {{169, Of::AnnualPremium, Is::NotMultiple, {250}, {.modes = E}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                    {28, Of::Premium, Is::Below, {10'000}, {.modes = P, .doc = Before2010}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = yearly, .doc = Before2010}},
                    {169, Of::AnnualPremium, Is::Below, {12'000}, {.modes = E, .doc = Before2010}},
                    {193, Of::Premium, Is::Below, {30'000}, {.modes = P, .doc = Since2010}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = yearly, .doc = Since2010, .ppt = {20, 99}}},
                    {194, Of::AnnualPremium, Is::Below, {10'000}, {.modes = yearly, .doc = Since2010, .ppt = {15, 19}}},
                    {195, Of::AnnualPremium, Is::Below, {15'000}, {.modes = yearly, .doc = Since2010, .ppt = {0, 14}}},
                    {169, Of::AnnualPremium, Is::Below, {12'000}, {.modes = E, .doc = Since2010, .ppt = {15, 99}}},
                    {196, Of::AnnualPremium, Is::Below, {18'000}, {.modes = E, .doc = Since2010, .ppt = {0, 14}}}};
    t.annuityChecks = ForModes(Of::Annuity, {{152, Is::Below, 3'000, 2'000, 1'000, 500}});

    const unsigned regular = yearly | E;
    // With a sum assured a single premium must be larger. That is said in place of the ages, unless the mode has an objection itself.
    const Checks single{{0, Of::Premium, Is::NotMultiple, {1'000}},
                        {0, Of::Premium, Is::Below, {10'000}},
                        {33, Of::Premium, Is::Below, {25'000}, {.modes = P, .doc = Before2010, .sum = WithSum}}};
    // The rows exclude each other by sum, date and mode. With a sum assured the oldest entry is 65
    // and the end age 75 at any date. Without one it is 80, except for regular modes since 2010,
    // where it is 75: at 78 a single premium then passes and a regular one gets 197.
    const Checks ages{{197, Of::LastBirthday, Is::Below, {18}, {.sum = WithSum}},
                      {197, Of::NearestBirthday, Is::Above, {65}, {.sum = WithSum}},
                      {199, Of::EndAge, Is::Above, {75}, {.sum = WithSum}},
                      {170, Of::LastBirthday, Is::Below, {18}, {.doc = Before2010, .sum = NoSum}},
                      {170, Of::NearestBirthday, Is::Above, {80}, {.doc = Before2010, .sum = NoSum}},
                      {197, Of::LastBirthday, Is::Below, {18}, {.doc = Since2010, .sum = NoSum}},
                      {197, Of::NearestBirthday, Is::Above, {80}, {.modes = P, .doc = Since2010, .sum = NoSum}},
                      {197, Of::NearestBirthday, Is::Above, {75}, {.modes = Regular, .doc = Since2010, .sum = NoSum}}};
    // From age 41 both upper limits for regular modes apply and the lower decides. With 20,000 a
    // year the most is 4,00,000 at 40 and 2,00,000 at 41.
    const Checks sums{{111, Of::SumAssured, Is::NotMultiple, {5'000}, {.modes = regular, .sum = WithSum}},
                      {1, Of::SumAssured, Is::Below, {25'000}, {.modes = regular | P, .doc = Before2010, .sum = WithSum}},
                      {198, Of::SumAssured, Is::Below, {30'000}, {.modes = regular | P, .doc = Since2010, .sum = WithSum}},
                      {120, Of::SumAssured, Is::Above, {1, Base::Premium}, {.modes = P, .sum = WithSum}},
                      {133, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = regular, .sum = WithSum}},
                      {171, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.modes = regular, .age = {41, 999}, .sum = WithSum}}};
    // The order matters, because onlyIfClean makes the ages depend on what was found before them.
    // In the first group the lines numbered 0 stand ahead of 33, so a premium that is too small or
    // not in thousands is left for Ask::Mode to report.
    t.policyChecks = {{.lines = single}, {.lines = ages, .onlyIfClean = true}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = sums}};
    // With critical illness the limits are half of those in sums: ten annual premiums up to age 40
    // and five from 41, so 2,00,000 and 1,00,000 for 20,000 a year.
    t.messageChecks = {{171, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.modes = regular, .age = {0, 40}, .rider = criticalIllness}},
                       {171, Of::SumAssured, Is::Above, {5, Base::AnnualPremium}, {.modes = regular, .age = {41, 999}, .rider = criticalIllness}}};
    // The steps are for one instalment: two of 500 or four of 250 make the 1,000 that check 119
    // wants of a year. Mode E has 250, the multiple in its own check 169.
    t.premiumStep = {{{.modes = Y | P}, 1'000}, {{.modes = H}, 500}, {{.modes = Q | E}, 250}};
    t.rateAge = AnnuityTraits::NearestRated;
    t.rateAges = {0, 79};
    t.priceAt100 = {158};

    Unit& u = t.unit;
    EndAfterRevivalPeriod(u, Base::AnnualPremium);
    // Set after EndAfterRevivalPeriod, so that this one row replaces whatever the call may have
    // put there.
    u.discontinued = {{{}, {.days = -1, .months = 24}}};    // however long it was paid for
    u.endsAnyTime = false;
    u.adminGrowth = 0;
    u.listed.adminAfterTerm = false;
    // The same shares as in plan 181; give this plan a table of its own before changing them for
    // it alone.
    u.allocated = Allocation181();
    ChargeIllness(t, 180);
    // Both rebate tables are emptied after ChargeIllness, so the charge for illness isn't lowered
    // by mode or by sum.
    t.ForRider(criticalIllness, [](RiderRow& r) { r.modeRebate = r.sumRebate = {}; });
    return t;
}
}

Modules LinkedPensionPlans()
{
    // Each entry pairs a function for the traits with the common class. A further plan of this
    // kind needs such a function and one more pair here.
    return {{172, Data<Plan172, LinkedPensionPlan>}, {181, Data<Plan181, LinkedPensionPlan>}, {191, Data<Plan191, LinkedPensionPlan>}};
}

}
