/*
 * Holds the settings and special calculations of a group of endowment plans and ends in one map
 * from plan number to module. Each builder function starts from the traits that Traditional gives
 * for a number, or from a sister plan's, and changes what differs: rebates, sum checks, accident,
 * death and surrender settings. Where traits are enough, the map wraps the builder in Data. Where
 * a calculation differs too, a class derived from TDMPlan hands the builder's traits to its base
 * constructor, overrides that one calculation and is listed with New.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/modules/Rebates.h"

namespace plans {
namespace {

const QDate April1973(1973, 4, 1), April2003(2003, 4, 1), June2004(2004, 6, 1);

PlanTraits Plan11()
{
    const QDate change(2000, 7, 1);
    PlanTraits t = Traditional(11);
    t.switches.FAgeBasisForMinors = true;
    t.sumRebate = SumRebateC();
    // The last two lines split at the change date. A sum of 15,000 passes for a policy begun in
    // June 2000, but trips check 12 for one begun on 1 July 2000 or later.
    t.sumChecks = {{9, Of::SumAssured, Is::Below, {25'000}, {.age = {61, 65}}},
                   {11, Of::SumAssured, Is::Below, {10'000}, {.doc = Before(change)}},
                   {12, Of::SumAssured, Is::Below, {20'000}, {.doc = Since(change)}}};
    return t;
}

PlanTraits Plan14()
{
    PlanTraits t = Traditional(14);
    t.switches.FAgeBasisForMinors = t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    // Only the first inherited check is replaced and the rest of Traditional's list stays, so that
    // list must not be empty. Plans 48 and 90 take over this result, so a change here reaches them
    // as well.
    t.sumChecks.front() = {113, Of::SumAssured, Is::NotMultiple, {500}, {.doc = Before(June2004)}};
    return t;
}

PlanTraits Plan17()
{
    PlanTraits t = Traditional(17);
    t.accidentRate = {{{}, 2}};
    t.sumRebate = SumRebateD();
    t.sumChecks = {{2, Of::SumAssured, Is::Below, {10'000}}};
    return t;
}

// Pays twice the sum assured at the end.
PlanTraits Plan18()
{
    PlanTraits t = Traditional(18);
    t.rate.age = RateKey::AnyAge;
    t.rate.anyPpt = true;
    t.terms = {{.of = Offer::PlanRow, .when = {.endAge = {INT_MIN, 65}}}};
    t.ppts = {{Offer::PolicyTerm}};
    t.sumRebate = SumRebateC();
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}};
    // The 200 stands here and again in the breakup below. Change both together, or the breakup no
    // longer agrees with what is paid.
    t.maturity = {.percent = 200, .parts = 0};
    t.breakup.sumPercent = 200;
    return t;
}

PlanTraits Plan47()
{
    PlanTraits t = Traditional(47);
    t.sumRebate = SumRebateC();
    // The lines of SumRebateD are narrowed to mode P and put behind those of SumRebateC, which
    // keep their own conditions.
    for (auto line : SumRebateD()) {
        line.when.modes = P;
        t.sumRebate.push_back(line);
    }
    t.sumChecks = {{2, Of::SumAssured, Is::Below, {50'000}}};
    t.gsv.additions = t.gsv.singleCounted = false;
    t.gsv.lines = GuaranteedValue::Old;
    return t;
}

// The working shows the yearly premium of a regular one twice.
class TDMPlan47 : public TDMPlan {
public:
    TDMPlan47() : TDMPlan(Plan47()) {}

    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        // Written before the base is called, so that it stands above the base's own lines. The
        // value itself is the base's in either case.
        if (args.Mode != "P") working.Add("Annual Premium :", Fixed{GetAnnualisedAmount(args.Mode, InstalmentOf(args))});
        return TDMPlan::CalcGuaranteedSurrenderValue(args, working);
    }
};

// Premiums may end before the term does. Occupation extras are then higher, by term and premium paying term.
PlanTraits Plan48()
{
    PlanTraits t = Sister(Plan14(), 48);
    t.sumRebate = InEveryMode(SumRebateB());
    t.sumChecks.back().when.modes = Regular;
    t.sumChecks.push_back({265, Of::SumAssured, Is::Below, {30'000}, {.modes = P, .doc = Since(June2004)}});
    t.leastSum = {{{.modes = P}, {30'000, Base::RupeesOrPlanMinSA}}, {{}, {50'000, Base::RupeesOrPlanMinSA}}};
    t.accident.modes = Regular;
    t.death.accident = Death::InFirst;

    const Rates extras = ByPptAndTerm({{1, 5, {4.7, 8.3, 11.15, 13.35, 15.05, 16.4, 17.4, 18.1, 18.65, 19}},
                                       {5, 15, {2.6, 3.1, 3.5}},
                                       {10, 15, {1.5, 1.8, 2}},
                                       {15, 20, {1.35, 1.5}},
                                       {20, 25, {1.25}}});
    // The new extras go in front because the first line that fits decides; behind an inherited
    // line without conditions they would never be reached.
    t.classExtra.insert(t.classExtra.begin(), extras.begin(), extras.end());

    // The line for mode P has to stand first, since the second one names no mode and would fit
    // such a policy too, asking three paid years of it.
    t.acquired.insert(t.acquired.begin(), {{{.modes = P, .doc = Since(April1973)}, {.yearsPaid = 0, .yearsGone = 0}},
                                           {{.doc = Since(April1973)}, {.yearsPaid = 3, .yearsGone = 0}}});
    t.gsv.leastYears = 3;
    t.gsv.additions = t.gsv.singleCounted = false;
    t.gsv.lines = GuaranteedValue::Old;
    // The bands are whole years counted in months: 18 months after the start, a policy in mode P
    // gets 75. From month 36 on, and for other modes, no line here fits.
    t.ssv.ofPremium = {
        {{.modes = P, .monthsGone = {0, 11}}, 70}, {{.modes = P, .monthsGone = {12, 23}}, 75}, {{.modes = P, .monthsGone = {24, 35}}, 85}};
    return t;
}

PlanTraits Plan51()
{
    PlanTraits t = Traditional(51);
    t.rate.age = RateKey::Ageless;
    t.modeRebate = {{{.modes = Y}, -1.5}};
    t.sumRebate = {};
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}};
    t.accident.ceiling = 0;
    return t;
}

PlanTraits Plan52()
{
    PlanTraits t = Traditional(52);
    t.backdating = Backdating::Seasonal;
    t.sumChecks = {{1, Of::SumAssured, Is::Below, {25'000}}};
    t.paidUp.form = PaidUp::None;
    return t;
}

PlanTraits Plan84()
{
    PlanTraits t = Traditional(84);
    // A rebate is a negative number. A sum of 30,000 gets -0.5 and one of 60,000 gets -0.75, while
    // smaller sums and mode P get nothing.
    t.sumRebate = {{{.modes = Regular, .sum = {25'000, 49'999}}, -0.5}, {{.modes = Regular, .sum = {50'000, Most}}, -0.75}};
    return t;
}

PlanTraits Plan87()
{
    PlanTraits t = Traditional(87);
    t.sumRebate = {{{.modes = Regular, .sum = {25'000, 49'999}}, -1}};
    return t;
}

// The sum assured is paid at the end whatever happens; death itself pays only the accident sum and the Term Rider.
PlanTraits Plan90()
{
    PlanTraits t = Traditional(90);
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    t.sumChecks = Plan14().sumChecks;
    // With the sum taken out of the death claim, parts has to name whatever is still paid. Lapsed
    // and reduced policies are both set to Full, so they are treated alike.
    t.death.sumPercent = 0;
    t.death.parts = WithAccident | WithTermRider;
    t.death.riderOfAnyLife = true;
    t.death.lapsed = t.death.reduced = Death::Full;
    return t;
}

PlanTraits Plan91()
{
    const QDate change(2009, 9, 10);
    PlanTraits t = Traditional(91);
    t.standing = {.yearsPaid = 2, .coverMonths = 36};
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    // The date ranges include both ends, so the second stops one day before the third begins. A
    // sum of 25,000 passes in 2002, trips check 110 in 2005 and check 5 in 2010.
    t.sumChecks = {{111, Of::SumAssured, Is::Below, {20'000}, {.doc = Before(April2003)}},
                   {110, Of::SumAssured, Is::Below, {30'000}, {.doc = {April2003, change.addDays(-1)}}},
                   {5, Of::SumAssured, Is::Below, {50'000}, {.doc = Since(change)}},
                   {39, Of::SumAssured, Is::Above, {10'00'000}, {.doc = Since(change)}}};
    t.leastSum = {{{.doc = Before(April2003)}, {20'000}}, {{}, {30'000}}};
    t.mostSum = {{{}, {10'00'000}}};
    t.sumChoices = "30000,55000,105000";
    t.accident.holderOnly = true;
    return t;
}

PlanTraits Plan95()
{
    PlanTraits t = Traditional(95);
    t.leftOutOf = PlanSearch | ReadyReckoners;
    t.switches.FUsesRatePeriods = true;
    t.bonus.vestsByYearsPaid = true;    // Even a policy that lapsed early keeps its share of the sum, but it has earned no bonus.
    t.sumRebate = SumRebateB();
    // Changes the term rider's row in place; the rows of other riders stay as Traditional set
    // them.
    t.ForRider(termRider, [](RiderRow& r) { r.offered = {{2002, 1, 16}, {2003, 10, 31}}; });
    return t;
}

// Its premium changes after five years.
class TDMPlan95 : public TDMPlan {
public:
    TDMPlan95() : TDMPlan(Plan95()) {}

    // Reduces the sum assured in the ratio of premiums paid to premiums payable. Amounts are
    // compared, not numbers of premiums, because a later premium differs from an early one. With
    // 1,000 a year at first, 2,000 later and 15 years to pay, 25,000 is payable; after seven
    // premiums 9,000 is paid, so a sum of 1,00,000 becomes 36,000, plus the vested bonus.
    Money CalcPaidUpValue(const BenefitArgs& args) const override
    {
        const QDate fup = PaidTo(args), change = args.DOC.addYears(5);
        TPolicyDetail basic = args;
        // Cleared in the copy only, so that both premiums are worked out without a class type
        // while args keeps its own for the calls below.
        basic.ClassType = 0;
        const Money first = CalcPremiumWithoutRiders(basic, 0), later = CalcPremiumWithoutRiders(basic, 6);
        const Money firstYears = GetAnnualisedAmount(args.Mode, first) * 5;
        const Money payable = firstYears + GetAnnualisedAmount(args.Mode, later) * (args.PremiumPayingTerm - 5);
        const Money count = CountPremiums(args, fup);
        // Once the change date is passed, the first five years count as a block, and only the
        // premiums due after it are multiplied by the later rate.
        const Money paid = fup <= change ? first * count : firstYears + later * (count - CountPremiums(args, change));
        return RoundAmount(Money::MulDiv(args.SumAssured, paid, payable)) + CalcVestedBonus(args);
    }
};

PlanTraits Plan137()
{
    PlanTraits t = Traditional(137);
    t.sumRebate = {{{.modes = Regular, .sum = {5'00'000, 19'99'999}}, -1}, {{.modes = Regular, .sum = {20'00'000, Most}}, -1.5}};
    return t;
}

// On death its loyalty addition is fixed.
class TDMPlan137 : public TDMPlan {
public:
    TDMPlan137() : TDMPlan(Plan137()) {}

    Money CalcLoyaltyAddition(const BenefitArgs& args) const override
    {
        // On death the base is not asked at all: a sum of 5,00,000 gives 32,500 whatever loyalty
        // rate is in use.
        return args.OnDeath ? Percent(args.SumAssured, 6.5) : TDMPlan::CalcLoyaltyAddition(args);
    }
};
}

Modules EndowmentPlans()
{
    // The key and the number inside the builder are written separately and must agree, or a policy
    // would be worked out with another plan's traits.
    return {{11, Data<Plan11>},
            {12, Common<12>},
            {13, Common<13>},
            {14, Data<Plan14>},
            {17, Data<Plan17>},
            {18, Data<Plan18>},
            {19, Common<19>},
            {20, Common<20>},
            {21, Data<WithRebateA<21>>},
            {22, Common<22>},
            {23, Common<23>},
            {24, Common<24>},
            {25, Common<25>},
            {26, Data<WithRebateA<26>>},
            {28, Common<28>},
            {34, Data<WithRebateA<34>>},
            {39, Common<39>},
            {44, Common<44>},
            {45, Common<45>},
            {47, New<TDMPlan47>},
            {48, Data<Plan48>},
            {51, Data<Plan51>},
            {52, Data<Plan52>},
            {53, Common<53>},
            {79, Data<WithRebateA<79>>},
            {84, Data<Plan84>},
            {87, Data<Plan87>},
            {90, Data<Plan90>},
            {91, Data<Plan91>},
            {95, New<TDMPlan95>},
            {97, Common<97>},
            {115, Common<115>},
            {116, Common<116>},
            {137, New<TDMPlan137>}};
}

}
