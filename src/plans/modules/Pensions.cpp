/*
 * Describes two annuity plans as data and registers both on the same class. Plan 189 pays out from
 * the start, and its limits depend on the date of the policy, in three periods. Plan 812 first
 * collects premiums and then refers to 189 by number for the annuity. Both take their incentive
 * from AnnuityIncentive, so a change there affects the two alike.
 */
#include "plans/AnnuityPlan.h"
#include "plans/Modules.h"
#include "plans/modules/Rebates.h"

namespace plans {
namespace {

// Shared by both plans. The placeholders stand for limits that aren't fixed in the text, in the
// checks against PlanMinVestingAge and PlanMaxVestingAge.
const QString between = "Pension Age Must be between %1 and %2";

// An annuity from the start, for a price that was paid at once. Its limits widened twice.
PlanTraits Plan189()
{
    const QDate second(2012, 5, 16), third(2016, 10, 24);
    // Ends the day before the third period begins, so that no date falls into both.
    const Dates secondEra{second, third.addDays(-1)};
    PlanTraits t = Annuity(189);
    t.annuityPlan = 810;
    t.serviceTax = Since(second);
    t.modeRebate = t.revival = {};
    t.bonus.final = false;
    t.accident.ceiling = 0;
    t.payoutList = ListTraits::YearlyBenefits;
    t.terms = {{Offer::Fixed, 0}};
    t.vesting.form = Vesting::Start;
    t.surrender = ValueTraits::NoValue;
    t.gsv.form = GuaranteedValue::None;

    t.sumChecks = {{70, Of::SumAssured, Is::Below, {50'000}, {.doc = Before(second)}},
                   {264, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}, {.doc = Since(second)}}};
    t.modeChecks = {{70, Of::AnnualPremium, Is::Below, {50'000}, {.doc = Before(second)}},
                    {264, Of::AnnualPremium, Is::Below, {1'00'000}, {.doc = Since(second)}}};
    t.annuityChecks = {{152, Of::Annuity, Is::Below, {3'000}, {.modes = Y}},
                       {152, Of::Annuity, Is::Below, {2'000}, {.modes = H}},
                       {152, Of::Annuity, Is::Below, {1'000}, {.modes = Q}},
                       {152, Of::Annuity, Is::Below, {500}, {.modes = M}}};
    // The yearly 1,00,000 divided by the instalments: 50,000, 25,000 and, for a twelfth, 8,333
    // with the fraction dropped.
    t.leastPremium = {{{.modes = Y | P}, 1'00'000}, {{.modes = H}, 50'000}, {{.modes = Q}, 25'000}, {{.modes = M | S | E}, 8'333}};
    // The undated lines hold in all periods, but the dated ones are stricter where they apply:
    // before May 2012 the range is 40 to 79, then 30 to 85, and from 24 October 2016 it is 30 to
    // 100. An age of 90 is thus refused on 23 October 2016 and accepted a day later.
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {40}, {.doc = Before(second)}},
                  {"", Of::LastBirthday, Is::Above, {79}, {.doc = Before(second)}},
                  {"", Of::LastBirthday, Is::Below, {30}},
                  {"", Of::LastBirthday, Is::Above, {85}, {.doc = Before(third)}},
                  {"", Of::LastBirthday, Is::Above, {100}}};
    // The same three periods for the pension age. In the last one the upper limit depends on the
    // option: 158 goes by the plan's own maximum, while the line with the negative number keeps 85
    // for the others.
    t.pensionAge = {{"Pension Age Must be between 40 and 79", Of::VestingAge, Is::Below, {40}, {.doc = Before(second)}},
                    {"Pension Age Must be between 40 and 79", Of::VestingAge, Is::Above, {79}, {.doc = Before(second)}},
                    {"Pension Age Must be between 30 and 85", Of::VestingAge, Is::Below, {1, Base::PlanMinVestingAge}, {.doc = secondEra}},
                    {"Pension Age Must be between %1 and 85", Of::VestingAge, Is::Above, {85}, {.doc = secondEra}},
                    {between, Of::VestingAge, Is::Below, {1, Base::PlanMinVestingAge}, {.doc = Since(third)}},
                    {between, Of::VestingAge, Is::Above, {1, Base::PlanMaxVestingAge}, {.doc = Since(third), .option = 158}},
                    {"Pension Age Must be between %1 and 85", Of::VestingAge, Is::Above, {85}, {.doc = Since(third), .option = -158}}};
    t.incentive = AnnuityIncentive();
    // Two runs of four options with the same steps of 5, 10, 15 and 20 years. Plan 812 has the
    // second run only.
    t.guaranteedYears = {{{.option = 142}, 5}, {{.option = 143}, 10}, {{.option = 144}, 15}, {{.option = 145}, 20},
                         {{.option = 151}, 5}, {{.option = 152}, 10}, {{.option = 153}, 15}, {{.option = 154}, 20}};
    t.priceAt100 = {158, 159};
    t.lastAge = INT_MAX;
    return t;
}

// Premiums build up a sum with bonus, which buys an annuity of plan 189.
PlanTraits Plan812()
{
    PlanTraits t = Annuity(812);
    t.switches.FSurrenderOnPurchasePrice = true;
    t.hasSum = t.insured = true;
    t.serviceTax = Always;
    t.backdating = Backdating::Rounded;
    t.notes = {"IDS_40"};
    t.modeRebate = {{{.modes = Y}, -2}, {{.modes = H}, -1}, {{.modes = M}, 5}};
    // The line for single premiums comes first, since the other names no mode and would fit them
    // too. As sums go in steps of 5,000, above 2,95,000 means from 3,00,000 on.
    t.sumRebate = {{{.modes = P, .sum = {Above(2'95'000), Most}}, -5}, {{.sum = {Above(2'95'000), Most}}, -2}};
    t.sumChoices = "100000,150000,300000";
    t.accident.modes = Regular;

    // The check for multiples must stay first: the policy checks below pick it out as
    // sumChecks[0], and so must be built after this list.
    t.sumChecks = {{111, Of::SumAssured, Is::NotMultiple, {5'000}},
                   {180, Of::SumAssured, Is::Below, {1'50'000}, {.modes = P}},
                   {42, Of::SumAssured, Is::Below, {1'00'000}, {.modes = Regular}}};
    t.modeChecks = {{28, Of::Premium, Is::Below, {10'000}, {.modes = P}}, {117, Of::AnnualPremium, Is::Below, {3'000}, {.modes = Regular}}};
    const Checks ages{{266, Of::NearestBirthday, Is::Below, {20}}, {266, Of::NearestBirthday, Is::Above, {60}}};
    t.policyChecks = {{.lines = ages}, {Ask::Sum}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = {t.sumChecks[0]}}};
    t.entryAge = {{"", Of::NearestBirthday, Is::Below, {20}}, {"", Of::NearestBirthday, Is::Above, {60}}};
    const QString single = "Under Single Premium Policy Deferment Period is 6-35 Yrs",
                  regular = "Min Premium Paying term must be between 5 - 35 Years";
    // The deferment has a different lower end by mode: 5 years pass under regular premiums but are
    // refused under a single one, which needs 6. Both end at 35.
    t.pensionAge = {{between, Of::VestingAge, Is::Below, {1, Base::PlanMinVestingAge}},
                    {between, Of::VestingAge, Is::Above, {1, Base::PlanMaxVestingAge}},
                    {single, Of::Deferment, Is::Below, {6}, {.modes = P}},
                    {single, Of::Deferment, Is::Above, {35}, {.modes = P}},
                    {regular, Of::Deferment, Is::Below, {5}, {.modes = Regular}},
                    {regular, Of::Deferment, Is::Above, {35}, {.modes = Regular}}};

    t.additions.withProfitToo = true;
    // Additions run for five years at most and the bonus starts after five, so the one takes over
    // from the other. Move mostYears and startsAfter together.
    t.additions.mostYears = 5;
    t.additions.until = Additions::Earlier;
    t.additions.lastYear = Additions::Always;
    t.bonus.startsAfter = 5;
    t.bonus.vestsAfter = 6;
    t.bonus.final = false;
    t.death.parts = WithBonus | WithAdditions | WithAccident | WithTermRider;
    t.death.riderOfAnyLife = true;
    t.ssv.form = SpecialValue::OfPaidUp;

    t.priceKey.entryAge = true;
    // The annuity is looked up under plan 189 by the age at vesting, not at entry, because it is
    // bought only then.
    t.annuityPlan = 189;
    t.borrowedIncentive = AnnuityIncentive();
    t.rateAge = AnnuityTraits::VestingAge;
    t.growing = {146, 155};
    t.guaranteedYears = {{{.option = 151}, 5}, {{.option = 152}, 10}, {{.option = 153}, 15}, {{.option = 154}, 20}};
    // A third as a percentage, cut after four decimals: 3,00,000 gives 99,999.90, not quite
    // 1,00,000.
    t.commutation = 33.3333;
    return t;
}
}

Modules PensionPlans() { return {{189, Data<Plan189, TdmAnnuityPlan>}, {812, Data<Plan812, TdmAnnuityPlan>}}; }

}
