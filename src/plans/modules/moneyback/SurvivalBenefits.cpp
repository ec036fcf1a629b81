/*
 * Turns plan numbers into filled traits for eight money-back plans. Most start from a family
 * function that sets what its plans share; the plan's own function runs afterwards and replaces
 * whole fields or appends to lists, so the order of the two matters. The table at the end binds
 * each result to its number. Plans 152 and 160 also need a class, each replacing one calculation,
 * which reads the same traits through a Timeline of the request.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/modules/Rebates.h"
#include "plans/modules/moneyback/MoneyBack.h"
#include "plans/premium/RiderYears.h"

// Money-back plans whose payouts follow a design of their own.
namespace plans {
namespace {

using namespace years;

// A quarter or a fifth of the sum in each of the last three years, paid on death all the same.
PlanTraits PaysInLastYears(int planNo, Money percent, Money atEnd)
{
    PlanTraits t = Traditional(planNo);
    t.switches.FOffersClassExtra = true;
    t.periodicPayouts = true;
    // Counted back from the end, so the payouts move with the term: in 20 years they fall due
    // after 17, 18 and 19. Together with atEnd they have to make 100, as in 3 x 25 + 25 for plan
    // 103 and 3 x 20 + 40 for plan 168.
    t.payouts = {{Payout::MonthsBeforeEnd, 36, percent}, {Payout::MonthsBeforeEnd, 24, percent}, {Payout::MonthsBeforeEnd, 12, percent}};
    t.maturity = {.percent = atEnd, .parts = WithBonus | WithFinalBonus, .unpaidYearsToo = true};
    t.death.parts = WithAccident | WithTermRider;
    t.death.riderOfAnyLife = t.death.restAsInLife = true;
    t.paidUp.lessBenefits = true;
    t.benefitSum.percent = 150;
    return t;
}

PlanTraits Plan103()
{
    PlanTraits t = PaysInLastYears(103, 25, 25);
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    t.loyaltyNotes = {"IDS_38"};
    t.ForRider(termRider, [](RiderRow& r) { r.offered = {{2002, 1, 16}, {2003, 10, 31}}; });
    return t;
}

// Accident cover that goes on for three years after the premiums, or is paid for at once, costs more.
Rates AccidentRates168()
{
    Rates rates;
    // The values stand for terms from 5 upwards, all with one paying year: 4.7 is for 5 years and
    // the 21st value, 14.55, for 25. A value put in or taken out shifts the rates after it to
    // another term.
    for (int term = 5; const double rate : {4.7,  5.5,   6.25,  6.95,  7.6, 8.25,  8.85, 9.45, 9.95, 10.5, 10.95,
                                            11.4, 11.85, 12.25, 12.65, 13., 13.35, 13.7, 14.4, 14.3, 14.55})
        rates.push_back({{.term = Only(term++), .ppt = Only(1)}, rate});
    const struct {
        Years terms;
        Money rate;
    } later[] = {{Only(10), 1.45}, {Only(11), 1.4}, {{12, 14}, 1.35}, {{15, 16}, 1.3}, {{17, 21}, 1.25}, {{22, 25}, 1.2}};
    // A band is split into single terms because the paying years move with the term: 1.35 is
    // entered for 12 years paid in 9, 13 in 10 and 14 in 11.
    for (const auto& [terms, rate] : later)
        for (int term = terms.from; term <= terms.to; ++term) rates.push_back({{.term = Only(term), .ppt = Only(term - 3)}, rate});
    // Where the cover ends with the premiums the rate is 1. The loop begins at 2, so a term of one
    // year gets no row in this table.
    for (int term = 2; term <= 100; ++term) rates.push_back({{.term = Only(term), .ppt = Only(term)}, 1});
    return rates;
}

// Riders of plan 168 run for 10 to 25 years or three years longer than they are paid for.
int CheckTerm168(const RiderYears& y) { return (y.term > y.ppt ? y.term == y.ppt + 3 : Within(y.term, 10, 25)) ? CheckFitsPolicy(y) : 82; }

PlanTraits Plan168()
{
    PlanTraits t = PaysInLastYears(168, 20, 40);
    t.backdating = Backdating::LessOne;
    t.modeRebate = LowModeRebate();
    t.sumRebate = {{{.sum = {Above(1'00'000), Most}}, -2}};
    t.accidentRate = AccidentRates168();
    t.loyaltyNotes = {"IDS_21"};
    t.ForRider(termRider, [](RiderRow& r) {
        r.checkTerm = [](const RiderYears& y) {
            // With 7 paying years a regular rider may run for 10, while 12 gives 82. If it runs no
            // longer than it is paid for, the term itself has to lie within 10 and 25.
            if (IsRegular(y)) return CheckTerm168(y);
            // Other riders are judged by the years left up to the age of 60. At 58 a term of 10
            // leaves min(10, 2) = 2 and gives 48; at 30 a term of 28 leaves 28 and gives 49. With
            // nothing left neither case applies, and the fit with the policy decides.
            const int left = std::min(y.term, 60 - y.age);
            return Within(left, 1, 4) ? 48 : left > 25 ? 49 : CheckFitsPolicy(y);
        };
    });
    t.ForRider(criticalIllness, [](RiderRow& r) {
        r.checkTerm = [](const RiderYears& y) { return IsRegular(y) ? CheckTerm168(y) : Within(y.term, 10, 25) ? CheckFitsPolicy(y) : 82; };
    });
    return t;
}

// All of the sum is paid back during the term. Cover grows by half of it every five years.
PlanTraits Surabhi(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    // The percent is 0 because the payouts of each plan built on this already make 100: 30 + 30 +
    // 40, four times 25, or five times 20.
    t.maturity = {.percent = 0, .parts = WithBonus | WithFinalBonus, .unpaidYearsToo = true};
    t.paidUp.bonusStays = true;
    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;

    t.death.parts = WithBonus | WithFinalBonus | WithAdditions | WithLoyalty | WithAccident;
    t.death.accident = Death::WhilePaying;
    t.death.accidentFactor = true;
    // The first five years have no row and so no growth. Plans 107 and 108 run past year 15 and
    // append rows of their own; without them a death in year 16 would match none.
    t.death.yearly = {{{.policyYear = {6, 10}}, 50}, {{.policyYear = {11, 15}}, 100}};
    return t;
}

PlanTraits Plan106()
{
    PlanTraits t = Surabhi(106);
    Pays(t, 30, {48, 96});
    Pays(t, 40, {144});
    // The first list begins with year 3, so its ten values reach year 12: 39 for years 3 and 4, 13
    // for 5, 26 for 6. Each payout starts the build-up again, and the pairs give what is left from
    // then on, here 0 after years 4, 8 and 12.
    Keeps(t, {{39, 39, 13, 26, 39, 39, 13, 26, 39, 39}, {{4, 0}, {8, 0}, {12, 0}}});
    t.paidUp.monthly = {{{.yearsPaid = {0, 11}}, 130}};    // until all is paid back
    // These are the payouts of 48, 96 and 144 months in years. Whoever moves a payout has to
    // change this list and both lists in Keeps as well.
    t.gsv.leftOut = YearsPaidBack({12, 8, 4});
    return t;
}

PlanTraits Plan107()
{
    PlanTraits t = Surabhi(107);
    Pays(t, 25, {48, 96, 144, 180});
    Keeps(t, {{33, 33, 11, 22, 33, 33, 11, 22, 33, 33, 12, 24, 24}, {{4, 0}, {8, 0}, {12, 0}, {15, 0}}});
    // The range stops one year short of the last payout: 180 months are year 15, hence 14. In plan
    // 108 it is 216 months, year 18 and 17.
    t.paidUp.monthly = {{{.yearsPaid = {0, 14}}, 110}};
    t.gsv.leftOut = YearsPaidBack({15, 12, 8, 4});
    t.death.yearly.push_back({{.policyYear = {16, 20}}, 150});
    return t;
}

PlanTraits Plan108()
{
    PlanTraits t = Surabhi(108);
    Pays(t, 20, {48, 96, 144, 180, 216});
    // Sixteen values for years 3 to 18. A gap of four years between payouts builds up 10, 20, 30,
    // 30; the gaps of three years after year 12 build up 11, 22, 22.
    Keeps(t, {{30, 30, 10, 20, 30, 30, 10, 20, 30, 30, 11, 22, 22, 11, 22, 22}, {{4, 0}, {8, 0}, {12, 0}, {15, 0}, {18, 0}}});
    t.paidUp.monthly = {{{.yearsPaid = {0, 17}}, 100}};
    t.gsv.leftOut = YearsPaidBack({18, 15, 12, 8, 4});
    t.death.yearly.push_back({{.policyYear = {16, 20}}, 150});
    t.death.yearly.push_back({{.policyYear = {21, 25}}, 200});
    return t;
}

// Accident cover for the whole term, by the years in which it is paid for and the age.
Rates AccidentRates152()
{
    // The order of these ages is the order of the eleven columns below. Nothing but the position
    // ties them together.
    const Years ages[] = {{15, 24}, {25, 34}, {35, 44}, {45, 54}, {55, 59}, Only(60), Only(61), Only(62), Only(63), Only(64), Only(65)};
    const struct {
        int ppt;
        double rates[11];
    } rows[] = {{0, {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1}},
                {1, {16.3, 15.45, 13.95, 11.6, 8.85, 7.55, 7.05, 6.55, 6.05, 5.45, 4.85}},
                {5, {3.65, 3.5, 3.15, 2.65, 1.85, 1.75, 1.65, 1.55, 1.45, 1.3, 1}},
                {10, {2.1, 2, 1.85, 1.55, 1.25, 1, 1, 1, 1, 1, 1}},
                {15, {1.6, 1.55, 1.4, 1.2, 1, 1, 1, 1, 1, 1, 1}},
                {20, {1.35, 1.3, 1.2, 1.1, 1, 1, 1, 1, 1, 1, 1}},
                {25, {1.25, 1.2, 1.1, 1, 1, 1, 1, 1, 1, 1, 1}}};
    Rates table;
    // Seven rows by eleven ages give 77 entries. Age 30 with 10 paying years falls in the second
    // column of the row for 10 and finds 2.
    for (const auto& row : rows)
        for (int i = 0; const Years age : ages) table.push_back({{.age = age, .ppt = Only(row.ppt)}, row.rates[i++]});
    return table;
}

// A tenth of the sum every five years, and all of it at the end.
PlanTraits Plan152()
{
    PlanTraits t = Traditional(152);
    t.leftOutOf = PlanSearch;
    t.switches.FAgeBasisForMinors = true;
    t.backdating = Backdating::LessOne;
    t.sumRebate = {{{.modes = Regular, .sum = {3'00'000, 4'99'999}}, -0.2},
                   {{.modes = Regular, .sum = {5'00'000, 9'99'999}}, -0.4},
                   {{.modes = Regular, .sum = {10'00'000, Most}}, -0.5}};
    t.sumChecks = {{57, Of::SumAssured, Is::Below, {2'00'000}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.accidentRate = AccidentRates152();
    t.accidentPartAtRate = true;
    t.bonus.band = Bonus::ByPpt;
    t.maturity = {.parts = WithBonus | WithFinalBonus, .unpaidYearsToo = true};
    // The term is not known while the traits are filled, so payouts are entered for years 5 to 95,
    // that is for 60 to 1140 months.
    for (int year = 5; year < 100; year += 5) Pays(t, 10, {12 * year});
    return t;
}

class TDMPlan152 : public TDMPlan {
public:
    TDMPlan152() : TDMPlan(Plan152()) {}

    // Without a term it runs for life and pays every fifth year all the same.
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        if (args.Term) return TDMPlan::CalcMaturityValue(args);
        const Timeline t(args, traits);
        // A sum of 2'00'000 pays 20'000 in month 120 and nothing in month 121. Month 0 is shut out
        // by name, because 0 % 60 is 0 too and would pay at the very start.
        return t.months && t.months % 60 == 0 && t.IsInForce() ? RoundAmount(args.SumAssured / 10) : Money();
    }
};

// A fifth of the sum every five years. The terms are 15 and 20 years.
PlanTraits Bharati(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.standing = {.yearsPaid = 2, .coverMonths = 36};
    t.modeRebate = {};
    t.sumChecks = {
        {111, Of::SumAssured, Is::NotMultiple, {5'000}}, {59, Of::SumAssured, Is::Above, {25'00'000}}, {5, Of::SumAssured, Is::Below, {50'000}}};
    t.entryAge = {{"Minimum age allowed is 18 years completed", Of::LastBirthday, Is::Below, {18}}};
    // Two payouts of 20 leave 60 percent of the sum in a term of 15 years, three leave 40 in one
    // of 20. A further term needs its own call here and a place in onlyTerms.
    Pays(t, 20, {60, 120}, Only(15));
    Pays(t, 20, {60, 120, 180}, Only(20));
    t.maturity.onlyTerms = {15, 20};
    t.maturity.lessPayouts = t.maturity.unpaidYearsToo = true;
    return t;
}

PlanTraits Plan160()
{
    PlanTraits t = Bharati(160);
    t.sumRebate = {{{.sum = {1'00'000, 1'99'999}}, -1}, {{.sum = {2'00'000, Most}}, -2}};
    t.sumChoices = "50000,100000,200000";
    // Appended, so that the least age of 18 from the shared function stays; an assignment would
    // drop it.
    t.entryAge.push_back({"Max age allowed is 50 years completed ", Of::LastBirthday, Is::Above, {50}});
    t.benefitSum.percent = 150;

    // Additions for five years, bonus afterwards.
    t.maturity.parts = WithBonus | WithAdditions;
    t.additions.withProfitToo = true;
    // This and startsAfter have to stay equal. If they differ, some years earn both additions and
    // bonus, or neither.
    t.additions.mostYears = 5;
    t.additions.until = Additions::Earlier;
    t.bonus.startsAfter = 5;
    t.bonus.vestsAfter = 6;

    // A payout need not use up all that was kept. Here 7.5 is left after year 10, and the next
    // year adds 8.5, which makes the 16 of year 11. In the term of 20 years 5 is left after year
    // 15, and 7 more make the 12 of year 16.
    Keeps(t, {{20, 30, 30, 8.5, 17, 25.5, 34, 34, 16, 24.5, 33, 41.5, 41.5}, {{5, 0}, {10, 7.5}, {15, 0}}}, Only(15));
    Keeps(t, {{20, 28, 28, 7, 14, 21, 28, 28, 7, 14, 21, 28, 28, 12, 19, 26, 33, 33}, {{5, 0}, {10, 0}, {15, 5}, {20, 0}}}, Only(20));
    t.paidUp.leastValues = false;
    t.paidUp.additionsByMonths = true;
    t.gsv.leftOut = YearsPaidBack({15, 10, 5});
    t.gsv.lines = GuaranteedValue::Old;

    t.ForRider(congenitalDisability, [](RiderRow& r) {
        r.rate = {};
        r.most = 2'00'000;
        r.tooLarge = 90;
        r.notMultiple = 0;
    });
    return t;
}

class TDMPlan160 : public TDMPlan {
public:
    TDMPlan160() : TDMPlan(Plan160()) {}

    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        const Timeline t(args, traits);
        // Leaves before anything is written, so with fewer than three years paid the working gets
        // no lines from here.
        if (t.yearsPaid < 3) return {};
        const Money premiums = CalcGuaranteedPremiums(args, t, working), additions = CalcGuaranteedAddition(args, t.fup),
                    bonus = CalcVestedBonus(args);
        Money value;
        // Interim bonus does not count by itself: it is worked out here alone, once there are
        // additions or vested bonus to go with it.
        if (additions > 0 || bonus > 0) {
            const Money interim = args.NoInterimBonus ? Money() : CalcInterimBonus(args), factor = GetSpecialSurrenderFactor(args, t.factorDate);
            if (interim > 0) {
                working.Add("Interim Bonus : ", Fixed{interim});
                working.Add("Total Bonus : ", Fixed{interim + bonus});
            }
            working.Add("Surr. Factor :", Fixed{factor});
            working.Add("Cash Value of G.A + Bonus : ", Fixed{interim + bonus + additions}, "*", Fixed{factor}, "/100");
            // Additions of 5'000 and a bonus of 10'000 at a factor of 30 are worth 4'500 now. The
            // premiums part is added afterwards without this factor.
            value = Percent(interim + bonus + additions, factor);
        } else {
            working.Add("Vested Bonus + G.A.: ", Fixed{0});
        }
        working.Add("GSV =", Fixed{premiums}, " + ", Fixed{value});
        working.Add(Separator);
        return RoundAmount(premiums + value);
    }
};

PlanTraits Plan192()
{
    PlanTraits t = Bharati(192);
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::LessOne;
    t.sumRebate = {{{.sum = {1'00'000, 4'99'999}}, -2}, {{.sum = {5'00'000, Most}}, -4}};
    t.sumChoices = "50000,100000,500000";
    t.entryAge.push_back({"Max age allowed is 55 years Near Birthday", Of::NearestBirthday, Is::Above, {55}});
    t.maturity.parts = WithBonus | WithFinalBonus;
    t.paidUp.lessBenefits = true;

    t.ForRider(criticalIllness, [](RiderRow& r) {
        // At 45 a policy term of 20 years gives min(15, 20) = 15, so the offer ends at 60. Minors
        // get 0 for both term and paying years.
        r.offeredTerm = [](const RiderYears& y) { return IsAdult(y) ? std::min(60 - y.age, y.policyTerm) : 0; };
        r.offeredPpt = [](const RiderYears& y) { return IsAdult(y) ? std::min(60 - y.age, y.policyPpt) : 0; };
        r.checkTerm = [](const RiderYears& y) { return y.term + y.nearestBirthday > 60 ? 173 : 0; };
    });
    t.ForRider(illnessWaiver, [](RiderRow& r) {
        r.tooSmall = 0;
        // The waiver has to follow the policy in term and in paying years alike; a difference in
        // either gives 84.
        r.checkTerm = [](const RiderYears& y) { return y.term == y.policyTerm ? 0 : 84; };
        r.checkPpt = [](const RiderYears& y) { return y.ppt == y.policyPpt ? 0 : 84; };
    });
    return t;
}
}

Modules SurvivalBenefitPlans()
{
    return {{103, Data<Plan103>},   {106, Data<Plan106>},   {107, Data<Plan107>}, {108, Data<Plan108>},
            {152, New<TDMPlan152>}, {160, New<TDMPlan160>}, {168, Data<Plan168>}, {192, Data<Plan192>}};
}

}
