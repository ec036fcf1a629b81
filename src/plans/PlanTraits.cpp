/*
 * Builds the rule sets that plans start from, as plain values: tables of rates, checks and limits
 * whose rows are picked by date, mode, term or sum. Traditional fills the common set; the other
 * builders start from its result and write over fields. An assignment replaces a whole table, so
 * the order of the calls decides which rows last. Sister carries a finished set over to another
 * plan number.
 */
#include "plans/PlanTraits.h"

namespace plans {
namespace {

// Set at program start, so static initialisers in other files can't rely on the builders below.
const QDate April1973(1973, 4, 1), April2003(2003, 4, 1), June2004(2004, 6, 1);

// What each premium must reach, by era and mode.
Checks LeastPremiums()
{
    // message[i] and least[i] belong to modes[i], so all three must keep the same order.
    const struct {
        Dates doc;
        int message[4];
        int least[4];
    } eras[] = {{Before({1999, 1, 15}), {22, 22, 22, 23}, {50, 50, 50, 30}},
                {{{1999, 1, 15}, June2004.addDays(-1)}, {24, 25, 26, 27}, {800, 400, 200, 50}},
                {Since(June2004), {107, 108, 109, 110}, {1'200, 600, 300, 75}}};
    const unsigned modes[] = {Y, H, Q, M | S | E};
    Checks checks;
    // A half-yearly policy of 2001 falls into the second era and gets message 25 if its premium is
    // below 400.
    for (const auto& era : eras)
        for (int i = 0; i < 4; ++i) checks.push_back({era.message[i], Of::Premium, Is::Below, {era.least[i]}, {.modes = modes[i], .doc = era.doc}});
    return checks;
}

// ‰ on the annuity rate, by deferment, annuity mode and price. Between the bands, below a rupee, there is none.
Rates LargeSumIncentive()
{
    const Years near{0, 5}, later{6, 10}, late{11, 999};
    const Range<Money> first{50'000, 99'999}, second{1'00'000, 1'99'999}, third{2'00'000, Most};
    // A deferment of 7 years and a price of 1'50'000 meet later and second: the row 1.4, 1.7, 2.3,
    // 4.5.
    return ForModes({{{.deferment = near, .sum = first}, 0.9, 0.9, 1.3, 2.6},
                     {{.deferment = near, .sum = second}, 1.3, 1.4, 1.9, 3.9},
                     {{.deferment = near, .sum = third}, 1.5, 1.6, 2.2, 4.6},
                     {{.deferment = later, .sum = first}, 0.9, 1.1, 1.5, 3},
                     {{.deferment = later, .sum = second}, 1.4, 1.7, 2.3, 4.5},
                     {{.deferment = later, .sum = third}, 1.6, 2, 2.6, 5.3},
                     {{.deferment = late, .sum = first}, 1.1, 1.3, 1.7, 3.5},
                     {{.deferment = late, .sum = second}, 1.7, 1.9, 2.6, 5.3},
                     {{.deferment = late, .sum = third}, 1.9, 2.3, 3, 6.2}});
}

// Laid over a set built before, so it wins over Traditional or UnitLinked, and its callers' later
// assignments win over it.
PlanTraits WithAnnuity(PlanTraits t)
{
    t.periodicPayouts = true;
    t.terms = {{Offer::AnnuityRows}};
    t.ppts = {{Offer::SingleIfMode}, {Offer::PolicyTerm}};
    // Replaces the dated steps and minimums of Traditional; only the plan's own minimum is left.
    t.sumChecks = {{29, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}};
    t.loan.percent = t.loan.percentInArrears = {};
    t.vesting.form = Vesting::EndOfTerm;
    t.afterTerm.form = AfterTerm::ToAge100;
    t.incentive = LargeSumIncentive();
    t.growing = {31, 37, 96, 112, 128, 137, 146, 155};
    return t;
}
}

PlanTraits Traditional(int planNo)
{
    PlanTraits t;
    t.planNo = t.rowPlan = t.tariffPlan = t.annuityPlan = t.pricePlan = t.mortalityPlan = t.riderChargePlan = planNo;

    t.modeRebate = {{{.modes = Y}, -3}, {{.modes = H}, -1.5}, {{.modes = M}, 5}};
    t.sumRebate = {{{.modes = Regular, .sum = {50'000, Most}}, -2}, {{.modes = Regular, .sum = {25'000, Below(50'000)}}, -1}};
    t.accidentRate = {{{.ppt = Only(1)}, 0}, {{}, 1}};
    t.accidentEndAge = {{{}, 70}};
    t.classExtra = {{{}, 1}};
    t.graceDays = {{{.modes = M | S | E}, 15}, {{}, 30}};

    t.terms = t.ppts = {{Offer::RateRows}};
    // The step's message stands for the minimum's.
    t.sumChecks = {{112, Of::SumAssured, Is::NotMultiple, {1'000}, {.doc = Before(June2004)}},
                   {111, Of::SumAssured, Is::NotMultiple, {5'000}, {.doc = Since(June2004)}},
                   {3, Of::SumAssured, Is::Below, {20'000}, {.doc = Before(April2003)}},
                   {17, Of::SumAssured, Is::Below, {30'000}, {.doc = {April2003, June2004.addDays(-1)}}},
                   {5, Of::SumAssured, Is::Below, {50'000}, {.doc = Since(June2004)}}};
    t.modeChecks = LeastPremiums();
    t.policyChecks = {{Ask::Sum}, {Ask::Mode}, {Ask::AnnuityMode}};
    // Repeats the dates and rupee amounts of the minimums in sumChecks, so change both together.
    t.leastSum = {{{.doc = Before(April2003)}, {20'000}}, {{.doc = Before(June2004)}, {30'000}}, {{}, {50'000, Base::RupeesOrPlanMinSA}}};
    t.sumChoices = "50000,105000";
    t.leastPremium = {{{.modes = Y}, 1'200}, {{.modes = H}, 600}, {{.modes = Q}, 300}, {{.modes = M | S | E}, 75}};
    t.premiumStep = {{{}, 1}};

    // Rows overlap, so their order counts. A policy of 1970 for 15 years misses the first two and
    // gets the third. A single premium from before April 1973 stops at these rows too and doesn't
    // reach the one for P.
    t.acquired = {{{.doc = Before(April1973), .term = {20, INT_MAX}}, {2, 0}},
                  {{.doc = Before(April1973), .term = {INT_MIN, 10}}, {1, 0}},
                  {{.doc = Before(April1973)}, {.yearsPaid = 0, .yearsGone = 0, .tenthPaid = true}},
                  {{.modes = P}, {0, 3}},
                  {{}, {3, 3}}};
    t.gsv.percent = {{{}, 30}};
    t.gsv.single = {{{}, 90}};
    t.gsv.leftOut = {{{}, 1}};
    t.loan.percent = {{{}, 90}};
    t.loan.percentInArrears = {{{}, 85}};
    // Each row says only before when, so the dates must ascend and the open row stay last: 1980
    // stops at the row for 1987, with 9.
    t.loan.interest = {{{.doc = Before({1970, 8, 1})}, 6},  {{.doc = Before({1974, 8, 1})}, 7.5},
                       {{.doc = Before({1987, 1, 1})}, 9},  {{.doc = Before({2005, 4, 1})}, 10.5},
                       {{.doc = Before({2012, 5, 1})}, 9},  {{.doc = Before({2013, 5, 1})}, 9.5},
                       {{.doc = Before({2017, 6, 9})}, 10}, {{}, 9.5}};
    t.riders = CommonRiders();
    t.revival = {{{.doc = Before({1972, 9, 15})}, 6}, {{.doc = Before({1987, 1, 1})}, 7.5}, {{}, 9.5}};
    return t;
}

PlanTraits From2014(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.switches.FOffersClassExtra = true;
    t.serviceTax = Always;
    t.notes = {"IDS_40"};
    t.modeRebate = {{{.modes = Y}, -2}, {{.modes = H}, -1}};
    // A sum of 6'00'000 fits both rows, so the higher threshold must come first to give it -3.
    t.sumRebate = {{{.sum = {5'00'000, Most}}, -3}, {{.sum = {2'00'000, Most}}, -2}};
    t.sumChecks = {{42, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.accident.ceiling = 1'00'00'000;
    t.backdating = Backdating::Seasonal;

    t.acquired = {{{}, {.yearsPaid = 3, .yearsGone = 0, .beforeMaturity = false}}};
    t.loan.percentInArrears = {{{}, 80}};
    t.death.timesAnnual = 10;
    t.death.premiumsPercent = 105;
    t.death.parts = WithBonus | WithFinalBonus | WithAccident | WithNewTermRider;
    t.death.rounded = true;
    t.payoutList = ListTraits::YearlyPayouts;
    t.illustration = ListTraits::DepositRows;
    return t;
}

PlanTraits Protection(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.switches.FNoSABreakup = true;
    t.sumRebate = {};
    t.accident.ceiling = 0;
    t.maturity = {.percent = 0, .parts = 0};
    t.paidUp.form = PaidUp::None;
    t.standing.yearsToPaidUp = Standing::Never;
    // Only the form is switched off; the percents from Traditional stay in their tables.
    t.gsv.form = GuaranteedValue::None;
    t.ssv.form = SpecialValue::None;
    return t;
}

PlanTraits Treatment(int planNo)
{
    PlanTraits t = Protection(planNo);
    t.payoutList = ListTraits::YearlyPayouts;
    t.accidentRate = {};
    t.death.sumPercent = 0;
    t.death.parts = 0;
    t.gsv.lines = GuaranteedValue::NoLines;
    t.surrender = ValueTraits::NoValue;
    t.acquired = {};
    return t;
}

PlanTraits Annuity(int planNo)
{
    PlanTraits t = WithAnnuity(Traditional(planNo));
    t.hasSum = false;
    t.modeRebate = {{{.modes = Y}, -5}, {{.modes = H}, -2.3}, {{.modes = Q}, -1}};
    t.sumRebate = {};
    // The open row would match a single premium too, so the row for P stands first.
    t.acquired = {{{.modes = P}, {0, 3}}, {{}, {3, 0}}};
    t.ssv.form = SpecialValue::None;
    t.priceBack = {6, 12, 24, 30, 39, 47, 55, 90, 98, 106, 114, 131, 140, 149, 158, 159};
    t.priceAt100 = {149, 158, 159};
    return t;
}

PlanTraits UnitLinked(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.unitLinked = t.stopPremium = true;
    t.sumFromMaturity = t.accidentInPremium = false;
    // A fixed number, not the plan's own. Sister needs it here to tell shared mortality rows from
    // own ones.
    t.mortalityPlan = 180;
    t.riderChargePlan = 0;
    t.modeRebate = t.sumRebate = t.revival = {};
    t.accidentRate = {{{}, 0.5}};
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 3}}};
    t.gsv.form = GuaranteedValue::None;
    t.ssv.form = SpecialValue::None;
    return t;
}

PlanTraits LinkedPension(int planNo)
{
    // Terms and sum checks come from WithAnnuity, while the surrender forms that UnitLinked set to
    // None survive.
    PlanTraits t = WithAnnuity(UnitLinked(planNo));
    t.leastSum = {};
    t.bonus.final = false;
    t.rateAge = AnnuityTraits::VestingAge;
    t.priceBack = {149};
    t.commutation = 33.3333;
    t.unit.risk = Unit::WholeSum;
    t.unit.sumWithoutFund = true;
    return t;
}

PlanTraits Sister(PlanTraits of, int planNo)
{
    // Read before the loop, which changes planNo first.
    const int first = of.planNo;
    // Rates that many plans read stand under one of them, such as the guaranteed surrender values under plan 814. Plans start with that number.
    const PlanTraits common = of.unitLinked ? UnitLinked(planNo) : Traditional(planNo);
    // A number moves only if it names the first plan and a fresh set wouldn't hold it too. For a
    // unit-linked sister of plan 180, planNo moves but mortalityPlan stays 180. A new field of
    // this kind must be listed here, or the sister keeps the first plan's number in it.
    for (int PlanTraits::*owner : std::initializer_list<int PlanTraits::*>{
             &PlanTraits::planNo, &PlanTraits::rowPlan, &PlanTraits::tariffPlan, &PlanTraits::annuityPlan, &PlanTraits::pricePlan,
             &PlanTraits::mortalityPlan, &PlanTraits::riderChargePlan, &PlanTraits::gsvPlan, &PlanTraits::gsvBonusPlan})
        if (of.*owner == first && common.*owner != first) of.*owner = planNo;
    // If the common riders already read rates under the first plan's number, those are shared and
    // no rider is renumbered.
    if (std::ranges::find(common.riders, first, &RiderRow::ratePlan) == common.riders.end())
        for (RiderRow& rider : of.riders)
            if (rider.ratePlan == first) rider.ratePlan = planNo;
    return of;
}

}
