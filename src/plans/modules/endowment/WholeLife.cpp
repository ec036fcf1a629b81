/*
 * Describes a group of endowment plans as sets of traits and works out the benefits of plan 149,
 * which go on after its premiums end. Each builder starts from a shared set of traits, or from
 * another plan's, and overwrites what differs; WholeLifePlans ties the results to plan numbers.
 * For plan 149 the date on which premiums end divides the work: before it a death claim is left to
 * TDMPlan, from that day on it goes to CoverForLife. The methods keep no state and read only the
 * arguments and the traits.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "plans/modules/Rebates.h"
#include "plans/modules/endowment/WholeLifeEndowment.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {
namespace {

PlanTraits Plan1()
{
    PlanTraits t = Traditional(1);
    t.switches.FAgeBasisForMinors = true;
    t.forFullTerm = false;
    t.sumChecks = {{16, Of::SumAssured, Is::Below, {20'000}}};
    return t;
}

PlanTraits Plan3()
{
    PlanTraits t = Traditional(3);
    t.switches.FAgeBasisForMinors = true;
    t.sumRebate = SumRebateC();
    t.sumChecks = {{16, Of::SumAssured, Is::Below, {20'000}}};
    return t;
}

// Rates go as far as age 80, the cover to 100.
PlanTraits Plan2()
{
    PlanTraits t = Traditional(2);
    t.switches.FAgeBasisForMinors = t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    t.rate.term = RateKey::WholeLife;
    t.terms = {{Offer::RateRows}, {Offer::AfterRowsToAge, 0, 100}};
    t.ForRider(termRider, [](RiderRow& r) { r.offered = {{2002, 1, 16}, {2002, 7, 9}}; });
    return t;
}

// Starts from the traits of Plan2, so a change made there reaches this plan too, except for the
// fields set again below.
PlanTraits Plan5()
{
    PlanTraits t = Sister(Plan2(), 5);
    t.rate.term = RateKey::UpToAge80;
    t.rate.termForExtra = true;
    t.terms = {{Offer::RateRows}, {Offer::ToAge, 81, 100}};
    t.death.accident = Death::InFirst;
    return t;
}

// Pays the sum with its bonus when premiums end, and covers the life for it until 100.
PlanTraits Plan149()
{
    PlanTraits t = Traditional(149);
    t.termIsPpt = {{{}, 1}};
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.forFullTerm = false;
    // Digits are grouped in lakhs, so 3'00'000 is three hundred thousand. A sum of 6'00'000 falls
    // in the second band and gets -1.5; one below 3'00'000 matches no band.
    t.sumRebate = {{{.sum = {3'00'000, 4'99'999}}, -1}, {{.sum = {5'00'000, 9'99'999}}, -1.5}, {{.sum = {10'00'000, Most}}, -1.75}};
    t.uncoveredRebate = {
        {{.ppt = {5, 9}}, -2.25}, {{.ppt = {10, 14}}, -1.5}, {{.ppt = {15, 19}}, -1.25}, {{.ppt = {20, 24}}, -1.15}, {{.ppt = {25, INT_MAX}}, -1}};
    t.accidentRate = {};
    t.accident.ownCeiling = 5'00'000;
    // The two checks work together: 1'02'000 is large enough for the first but fails the second,
    // not being a multiple of 5'000.
    t.sumChecks = {{42, Of::SumAssured, Is::Below, {1'00'000}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.sumChoices = "100000,300000,500000,1000000";
    t.loyaltyNotes = {"IDS_27"};

    t.maturity.parts = WithBonus | WithFinalBonus;
    t.death.parts = WithBonus | WithFinalBonus | WithAdditions | WithLoyalty | WithAccident;
    t.afterTerm.form = AfterTerm::ToAge100;
    t.acquired = {{{}, {.yearsPaid = 3, .yearsGone = 0, .beforeMaturity = false}}};
    t.surrenderToAge = INT_MAX;
    t.gsv.form = GuaranteedValue::None;
    t.loan.of = Loan::SpecialValue;
    t.loan.ifRowAllows = false;
    t.loan.until = Loan::Age100;
    return t;
}
}

// Two dates pay a policy in force: the end of premiums, with bonuses, and the anniversary at age
// 100, with the bare sum. Other dates give zero. A policy not in force gets its paid-up value, and
// only while the completed years equal the term.
Money WholeLifeEndowment::CalcMaturityValue(const BenefitArgs& args) const
{
    const bool isLater = args.AsOnDate > args.DOC.addYears(args.Term);
    const Timeline t(isLater ? SettledAtEnd(args, traits) : args, traits);
    if (!t.IsInForce()) return t.years == args.Term ? CalcPaidUpValue(args) : Money();
    if (args.AsOnDate == t.premiumsEnd) {
        // The bonus methods read the paid-up date and the years from their arguments, so both are
        // put into a copy as the timeline sees them.
        BenefitArgs paid = args;
        paid.FUP = t.paidTo;
        paid.Years = t.bonusYears;
        return args.SumAssured + CalcVestedBonus(paid) + CalcFinalAdditionalBonus(paid);
    }
    // The age stays at 100 for a year; without the anniversary test the sum would be due on each
    // day of it.
    const bool anniversary = args.DOC.addYears(t.years) == args.AsOnDate;
    return anniversary && GetAge(args.HolderBirthDate, args.AsOnDate) == 100 ? args.SumAssured : Money();
}

Money WholeLifeEndowment::CoverForLife(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    // From age 100 the sum belongs to CalcMaturityValue, so nothing is due on death.
    if (GetAge(args.HolderBirthDate, args.AsOnDate) > 99) return {};
    if (t.status == "L" || t.status == "R") return ShareKept(args, t, args.SumAssured);    // its bonus was paid at maturity
    return Row().NormalDeathBenefit * args.SumAssured + (traits.death.accident == Death::WhilePaying ? Money() : args.AccidentAmount);
}

Money WholeLifeEndowment::CalcDeathClaimValue(const BenefitArgs& args) const
{
    return args.AsOnDate < Timeline(args, traits).premiumsEnd ? TDMPlan::CalcDeathClaimValue(args) : CoverForLife(args);
}

// What the cover for life is worth, discounted at 8 % while premiums run, beside the value of other plans.
Money WholeLifeEndowment::CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const
{
    const Timeline t(args, traits);
    const bool paying = args.AsOnDate < t.premiumsEnd;
    const Money duration = GetYearsRoundedToHalf(args.DOC, args.AsOnDate);
    // Durations outside 6 to 10 use the nearest end: 3.5 years reads the rows for 6, and 12 years
    // those for 10.
    const auto* row = FirstOrMiss(Rows<tariff::Surrender>("2A", GetAge(args.HolderBirthDate, paying ? t.premiumsEnd : args.AsOnDate),
                                                          std::clamp(duration, Money(6), Money(10))));
    const Money left = PaidShare(SettledAtEnd(args, traits), args.SumAssured);
    // Without a row the factor is zero, and the cover then adds nothing.
    const Money factor = row ? row->SurrenderFactor : Money(), cover = Percent(left, factor);
    if (!paying) {
        working.Add("SSV = ", Fixed{left}, "*", Fixed{factor}, "/100 = ", Fixed{RoundAmount(cover)});
        return RoundAmount(cover);
    }
    // The exponent is negative while premiums run. After 12 of 15 years, a cover of 40'000 is
    // multiplied by 1.08 to the power -3, about 0.794, which gives some 31'753.
    const Money today = cover.ToDouble() * std::pow(1.08, (duration - args.PremiumPayingTerm).ToDouble());
    const Money base = TDMPlan::CalcSpecialSurrenderValue(args, working), value = RoundAmount(today + base);
    working.Add("Cover after the premium paying term : ", Fixed{left}, "*", Fixed{factor}, "/100, today ", Fixed{today});
    working.Add("SSV = ", Fixed{base}, " + ", Fixed{today}, " = ", Fixed{value});
    working.Add(Separator);
    return value;
}

Modules WholeLifePlans()
{
    return {{1, Data<Plan1>},
            {2, Data<Plan2>},
            {3, Data<Plan3>},
            {5, Data<Plan5>},
            {77, Common<77>},
            {78, Common<78>},
            {85, Data<WithRebateA<85>>},
            {86, Data<WithRebateA<86>>},
            {149, Data<Plan149, WholeLifeEndowment>}};
}

}
