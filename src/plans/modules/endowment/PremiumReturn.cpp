/*
 * Five plans are set up whose maturity value is built from premiums and not from the sum assured.
 * Plans 111 and 150 share a base that keeps cover going after the term, and 179 starts from the
 * finished row of 174. Everything is data, so the order of assignments matters: later lines
 * replace, clear or extend what a base has already filled in.
 */
#include "plans/Modules.h"
#include "plans/modules/Rebates.h"
#include "plans/modules/moneyback/MoneyBack.h"

namespace plans {
namespace {

PlanTraits Plan94()
{
    PlanTraits t = Traditional(94);
    t.switches.FMaturityAmountMarked = true;
    t.sumRebate = SumRebateD();
    t.sumChecks = {{2, Of::SumAssured, Is::Below, {10'000}}};
    t.benefitSum.percent = 200;
    // The whole maturity rule is replaced, and no parts are added to the premiums.
    t.maturity = {.of = Maturity::PremiumsOfTerm, .parts = 0};
    t.acquired = {{{}, {.yearsPaid = 5, .yearsGone = 0, .beforeMaturity = false}}};
    t.paidUp.form = PaidUp::None;
    return t;
}

// Part of the sum assured stays covered for ten years.
PlanTraits CoveredTenYearsMore(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.switches.FMaturityAmountMarked = true;
    t.maturity = {.of = Maturity::Premiums, .parts = WithLoyalty};
    t.death.parts = WithLoyalty | WithAccident;
    t.death.lapsed = t.death.reduced = Death::Nothing;
    t.afterTerm = {.form = AfterTerm::Years, .years = 10};
    // The percent of the sum that stays covered depends on the term: 22 years fall into the band
    // from 20 to 24 and keep 40 percent. Terms below 15 have no line here, so a plan that wants
    // them must add its own, as 150 does.
    t.afterTerm.percent = {{{.term = {15, 19}}, 30}, {{.term = {20, 24}}, 40}, {{.term = {25, 29}}, 50}, {{.term = Only(30)}, 60}};

    t.acquired = {{{}, {.yearsPaid = 5, .yearsGone = 0, .beforeMaturity = false}}};
    t.paidUp.form = PaidUp::None;
    t.gsv.form = GuaranteedValue::None;
    t.gsv.lines = GuaranteedValue::Old;
    t.ssv.form = SpecialValue::OfPremiums;
    return t;
}

PlanTraits Plan111()
{
    PlanTraits t = CoveredTenYearsMore(111);
    t.sumRebate = {};
    t.sumChecks = {
        {5, Of::SumAssured, Is::Below, {50'000}}, {7, Of::SumAssured, Is::Above, {3'00'000}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.accident.countsOthers = false;
    t.accident.fromAge = 0;
    // Years paid choose the line: 18 give 25 percent and 20 or more give 35, while fewer than 15
    // match nothing.
    t.loyalty.ofPremiums = {{{.yearsPaid = {15, 19}}, 25}, {{.yearsPaid = {20, INT_MAX}}, 35}};
    t.afterTerm.coveredTo = AfterTerm::YearBefore;
    return t;
}

// Percent of the premiums paid: most for who has paid them all.
Rates Loyalty150()
{
    // These exact lines must stay ahead of the wide ones added at the end, because they overlap: a
    // term of 15 with 15 years paid fits both the 35 percent line and the later one of 7 percent.
    Rates rates{{{.term = Only(13), .yearsPaid = Only(13)}, 25},
                {{.term = Only(14), .yearsPaid = Only(14)}, 30},
                {{.term = Only(15), .yearsPaid = Only(15)}, 35},
                {{.term = Only(16), .yearsPaid = Only(16)}, 40},
                {{.term = Only(17), .yearsPaid = Only(17)}, 45}};
    // Longer terms earn 50 percent only if the years paid equal the term. A term of 20 with 17
    // years paid falls through to 8 percent, and with 19 years paid it matches no line at all.
    for (int term = 18; term <= 50; ++term) rates.push_back({{.term = Only(term), .yearsPaid = Only(term)}, 50});
    rates.push_back({{.term = {14, INT_MAX}, .yearsPaid = {13, 15}}, 7});
    rates.push_back({{.term = {17, INT_MAX}, .yearsPaid = {16, 18}}, 8});
    return rates;
}

PlanTraits Plan150()
{
    PlanTraits t = CoveredTenYearsMore(150);
    t.modeRebate = {{{.modes = Y}, -3}, {{.modes = H}, -1.5}};
    // Below() ends the second band just under 5,00,000, so the bands don't overlap: 4,00,000 gets
    // 1 percent off, 5,00,000 gets 1.2.
    t.sumRebate = {{{.sum = {5'00'000, Most}}, -1.2}, {{.sum = {3'00'000, Below(5'00'000)}}, -1}};
    t.uncoveredRebate = {{{}, -1}};
    t.sumChecks = {
        {42, Of::SumAssured, Is::Below, {1'00'000}}, {43, Of::SumAssured, Is::Above, {10'00'000}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.entryAge = {{"Minimum age for Plan 150 is 18 years completed ", Of::LastBirthday, Is::Below, {18}}};
    t.accident.ownCeiling = 5'00'000;
    t.accident.holderOnly = true;
    t.sisters = {111};
    t.loyalty.ofPremiums = Loyalty150();
    t.afterTerm.coveredTo = AfterTerm::LastDay;
    // This joins the bands from the base, which begin at 15. It overlaps none of them, so its
    // place at the end makes no difference.
    t.afterTerm.percent.push_back({{.term = {10, 14}}, 20});
    return t;
}

// Parts of the sum are paid during the term, the premiums less these parts at its end.
PlanTraits Plan174()
{
    PlanTraits t = Traditional(174);
    t.switches.FMaturityAmountMarked = true;
    t.backdating = Backdating::LessOne;
    t.modeRebate = LowModeRebate();
    t.sumRebate = {{{.sum = {50'000, 99'999}}, -2.5}, {{.sum = {1'00'000, 1'99'999}}, -7.5}, {{.sum = {2'00'000, Most}}, -10}};
    t.sumChecks = {{4, Of::SumAssured, Is::Below, {40'000}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.leastSum = {{{}, {40'000}}};

    // Months are counted from the start, and the last payout comes four years before the term
    // ends. A term of 12 pays 15 percent twice, 30 in all; 16 pays it three times, 45 in all; 20
    // pays 10 percent four times, 40 in all.
    Pays(t, 15, {48, 96}, Only(12));
    Pays(t, 15, {48, 96, 144}, Only(16));
    Pays(t, 10, {48, 96, 144, 192}, Only(20));
    t.maturity = {.of = Maturity::BasicPremiums, .parts = WithLoyalty, .lessPayouts = true, .rounded = true, .unpaidYearsToo = true};
    t.maturity.onlyTerms = {12, 16, 20};
    t.death.parts = WithBonus | WithFinalBonus | WithAdditions | WithAccident | WithTermRider;
    t.death.riderOfAnyLife = true;

    t.paidUp = {.form = PaidUp::PremiumsPaid, .lessBenefits = true, .rounded = true};
    t.gsv.benefits = 30;
    t.gsv.notBelowZero = false;
    return t;
}

// Half of the sum stays covered for half as long again.
PlanTraits Plan179()
{
    PlanTraits t = Sister(Plan174(), 179);
    t.switches.FOffersClassExtra = true;
    t.sumRebate = {{{.sum = {1'00'000, 1'99'999}}, -5}, {{.sum = {2'00'000, Most}}, -7.5}};
    // Only the first check is exchanged, so the one for multiples of 5,000 stays. This relies on
    // plan 174 listing its minimum first.
    t.sumChecks.front() = {5, Of::SumAssured, Is::Below, {50'000}};
    // The sister row brings along a least sum of 40,000, which would lie under the minimum of
    // 50,000 just set, so the value of the base row is fetched again.
    t.leastSum = Traditional(179).leastSum;
    t.sumChoices = "50000,100000,200000";
    // A term of 16 years is followed by 8 more, in which a sum of 1,00,000 covers 50,000.
    t.afterTerm = {.form = AfterTerm::HalfTerm, .percent = {{{}, 50}}, .coveredTo = AfterTerm::YearBefore};
    return t;
}
}

Modules PremiumReturnPlans() { return {{94, Data<Plan94>}, {111, Data<Plan111>}, {150, Data<Plan150>}, {174, Data<Plan174>}, {179, Data<Plan179>}}; }

}
