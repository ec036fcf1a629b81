/*
 * Two whole-life plans stand beside a family of seven whose sum grows by compound additions over
 * five or ten years. Growing holds the common rules of the family; a plan then adds its addition
 * rates and a table of surrender percents by months, which begins at month 12. Plans 142 and 171
 * start from the finished rows of 141 and 166, so changes there carry over. Plans 7 and 132 also
 * have classes, because their guaranteed values, and for 132 the first-year death claim, don't
 * come from traits.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/modules/Rebates.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

// Percent of the sum assured and its additions that a surrender pays from the second year on.
Rates Quarters(int term, const std::vector<double>& percents) { return EachMonths(3, 12, percents, Only(term)); }
// Builds one line for every six months from month 12 on, first for the term of 5 and then for that
// of 10. The lists have to fill the time up to the end: 48 months need 8 values and 108 months
// need 18. One value too few would leave the last half-year without a percent.
Rates HalfYears(const std::vector<double>& five, const std::vector<double>& ten)
{
    Rates rates = EachMonths(6, 12, five, Only(5));
    for (const auto& line : EachMonths(6, 12, ten, Only(10))) rates.push_back(line);
    return rates;
}

// For the whole life, without profit.
PlanTraits Plan7()
{
    PlanTraits t = Traditional(7);
    t.switches.FAgeBasisForMinors = true;
    t.sumRebate = InEveryMode(SumRebateD());
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}};
    t.accident.ceiling = 0;
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 2, .beforeMaturity = false}}};
    return t;
}

class TDMPlan7 : public TDMPlan {
public:
    TDMPlan7() : TDMPlan(Plan7()) {}

    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        // The result is 90 percent of the annual premium, so 10,000 gives 9,000. The number of
        // premiums paid is shown in the working but doesn't change the amount.
        const Money premium = InstalmentOf(args), annual = GetAnnualisedAmount(args.Mode, premium);
        const Money paid = CountPremiums(args, PaidTo(args));
        working.Add("Annual Premium :", Fixed{annual});
        working.Add("No. Of Premium Paid :", paid);
        working.Add("Total Premium : (", Fixed{premium}, "*", paid, ") - ", Fixed{annual});
        working.Add("Guranteed Value :", Fixed{annual}, "* 0.9");
        return Percent(annual, 90);
    }
};

// For the whole life, with profit.
PlanTraits Plan8()
{
    PlanTraits t = Traditional(8);
    t.leftOutOf = YieldTable | PlanMixes;
    t.switches.FAgeBasisForMinors = t.switches.FOffersClassExtra = true;
    t.sumRebate = SumRebateB();
    t.accident.ceiling = 0;
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0, .beforeMaturity = false}}};
    t.gsv.leastYears = 3;
    t.gsv.additions = false;
    t.gsv.lines = GuaranteedValue::Old;
    t.ssv.ofPremium = {
        {{.modes = P, .monthsGone = {0, 11}}, 70}, {{.modes = P, .monthsGone = {12, 23}}, 75}, {{.modes = P, .monthsGone = {24, 35}}, 85}};
    return t;
}

// For five or ten years: the sum assured grows by compound additions, and a surrender pays a share of it that rises with time.
PlanTraits Growing(int planNo, Rates percent)
{
    PlanTraits t = Traditional(planNo);
    t.sumRebate = {};
    // A line holds a threshold, the amount earned up to it and the percent for what lies above. A
    // premium of 1,00,000 earns 250 plus 1.5 percent of 50,000, which makes 1,000. The middle
    // figures follow from the lines below them: 1 percent of the 25,000 between the lower two
    // thresholds is 250. If a percent or threshold changes, they must be worked out again.
    t.highPremium = {{2'00'000, 2'500, 2}, {50'000, 250, 1.5}, {25'000, 0, 1}};
    t.accident.ceiling = 0;
    // Compound means that an addition earns further ones: at 7.5 percent a sum of 1,00,000 stands
    // at 1,15,562.50 after two years. The rates arrive by value and are moved in, so the parameter
    // is spent after this line.
    t.additions = {.form = Additions::Compound, .percent = std::move(percent), .until = Additions::AsOnDate, .lastYear = Additions::NotCounted};
    t.death.parts = WithAdditions | WithLoyalty | WithAccident;
    t.death.lapsed = t.death.reduced = Death::Full;
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 1}}};
    // Only the special value counts on surrender, which is why a plan of this family has to supply
    // its table by months.
    t.surrender = ValueTraits::SpecialOnly;
    t.ssv.form = SpecialValue::ByMonths;
    t.ssv.rounded = false;
    return t;
}

// The Term Rider may be twice the sum assured.
void AllowTermRider(PlanTraits& t)
{
    t.ForRider(termRider, [](RiderRow& r) {
        r.least = 50'000;
        r.most = 5'00'000;
        // The limit is a percent of the sum assured, so a sum of 1,00,000 allows a rider of
        // 2,00,000. With a least rider of 50,000, a sum of 25,000 just admits one.
        r.ofBasic = 200;
        r.leastBasic = 0;
        r.tooSmall = 35;
        r.tooLarge = 36;
        r.aboveBasic = 37;
        r.notMultiple = 0;
        r.checkTerm = [](const RiderYears& y) {
            // What counts is the shorter of the term and the years left until 60. At 57 a term of
            // 10 leaves 3 and returns 50; at 20 a term of 40 leaves 40 and returns 49; at 30 a
            // term of 10 returns 0.
            const int left = std::min(y.term, 60 - y.age);
            return left > 35 ? 49 : left >= 1 && left < 5 ? 50 : 0;
        };
    });
}

PlanTraits Plan141()
{
    // For ten years the rate steps up after the fifth. The last line names no policy year and
    // would fit the early ones too, so it has to follow the line for years 1 to 5.
    PlanTraits t = Growing(141, {{{.term = Only(5)}, 7.5}, {{.term = Only(10), .policyYear = {1, 5}}, 7.5}, {{.term = Only(10)}, 8}});
    t.additions.text = {{{.term = Only(5)}, "75"}, {{.term = Only(10)}, "75"}};
    t.sumChecks = {{34, Of::SumAssured, Is::Above, {50'00'000}}, {1, Of::SumAssured, Is::Below, {25'000}}};
    t.ageRebate = {{{.age = {60, INT_MAX}}, -0.5}};
    t.loyaltyNotes = {"IDS_25"};
    t.death.rounded = t.ssv.rounded = true;
    t.ssv.byMonths =
        HalfYears({91.5, 92.5, 93.5, 94.5, 95.5, 96.5, 97.5, 98.5}, {82, 83, 84, 85, 86, 87, 88, 89, 90, 91, 92, 93, 94, 95, 96, 97, 98, 99});
    AllowTermRider(t);
    return t;
}

PlanTraits Plan142()
{
    PlanTraits t = Sister(Plan141(), 142);
    // Replacing the whole list also drops the step after the fifth year that plan 141 has; here
    // the rate stays level.
    t.additions.percent = {{{.term = Only(5)}, 6}, {{.term = Only(10)}, 6.5}};
    t.additions.text = {{{.term = Only(5)}, "60"}, {{.term = Only(10)}, "65"}};
    t.ssv.byMonths = HalfYears({88, 89.5, 91, 92.5, 94, 95.5, 97, 98.5},
                               {77.5, 78.75, 80, 81.25, 82.5, 83.75, 85, 86.25, 87.5, 88.75, 90, 91.25, 92.5, 93.5, 94.5, 95.75, 97, 98.5});
    return t;
}

PlanTraits Plan143()
{
    PlanTraits t = Growing(143, {{{.term = Only(10)}, 6}});
    t.additions.text = {{{.term = Only(10)}, "60"}};
    t.sumChecks = {
        {111, Of::SumAssured, Is::NotMultiple, {5'000}}, {43, Of::SumAssured, Is::Above, {10'00'000}}, {1, Of::SumAssured, Is::Below, {25'000}}};
    t.leastSum = {{{}, {25'000}}};
    t.entryAge = {{"Minimum age is 18 years completed ", Of::LastBirthday, Is::Below, {18}}};
    t.benefitSum.percent = 200;
    t.loyaltyNotes = {"IDS_26"};
    // This removes the additions, loyalty and accident parts that Growing put in, so a death claim
    // includes none of them.
    t.death.parts = 0;
    // The first list is empty because the additions of this plan are given for ten years only, so
    // no lines arise for a term of 5.
    t.ssv.byMonths = HalfYears({}, {81, 82, 83, 84, 85, 86, 87, 88, 89, 90, 91, 92, 93, 94, 95, 96, 97.5, 98.5});
    return t;
}

// Plans 158 and 166 share these lists. They are filled when the program starts, so the functions
// that read them mustn't be called from the static initialisers of another source file, which may
// run earlier.
const std::vector<double> fiveYears{91, 92, 93, 94, 95.5, 96.5, 97.5, 98.5},
    tenYears{81, 82, 83, 84, 85, 86, 87, 88, 89, 90, 91, 92, 93, 94, 95.5, 96.5, 97.5, 98.5};

PlanTraits Plan158()
{
    PlanTraits t = Growing(158, {{{}, 6}});
    t.additions.text = {{{}, "60"}};
    t.additions.until = Additions::Earlier;
    t.sumChecks = {{34, Of::SumAssured, Is::Above, {50'00'000}}, {1, Of::SumAssured, Is::Below, {25'000}}};
    t.ageRebate = {{{.age = {60, INT_MAX}}, -0.5}};
    t.loyaltyNotes = {"IDS_25"};
    // The rider is joined to the parts from Growing; a plain assignment would lose the additions.
    t.death.parts |= WithTermRider;
    t.ssv.byMonths = HalfYears(fiveYears, tenYears);
    AllowTermRider(t);
    return t;
}

// It can be surrendered from the first day on: in the first year for 70 % of the premium.
PlanTraits Plan166()
{
    PlanTraits t = Growing(166, {{{.term = Only(5)}, 4}, {{.term = Only(10)}, 4.5}});
    t.additions.text = {{{.term = Only(5)}, "40"}, {{.term = Only(10)}, "45"}};
    t.additions.until = Additions::Earlier;
    // The pattern is the same as in Growing: 1 percent of the 50,000 between the thresholds gives
    // the 500 in the first line.
    t.highPremium = {{1'00'000, 500, 1.5}, {50'000, 0, 1}};
    t.loyaltyNotes = {"IDS_26"};
    // Everything Growing set for death goes back to the defaults, the rule for lapsed and reduced
    // policies included.
    t.death = {};
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    // The table by months starts only at month 12, so these lines fill the first year, as a
    // percent of the premium and not of the sum.
    t.ssv.ofPremium = {{{.term = Only(5), .monthsGone = {0, 11}}, 70}, {{.term = Only(10), .monthsGone = {0, 11}}, 70}};
    t.ssv.byMonths = HalfYears(fiveYears, tenYears);
    return t;
}

PlanTraits Plan132()
{
    PlanTraits t = Growing(132, {{{.term = Only(5)}, 8.5}, {{.term = Only(10), .policyYear = {1, 5}}, 8.5}, {{.term = Only(10)}, 9}});
    t.additions.text = {{{.term = Only(5)}, "85"}, {{.term = Only(10)}, "90"}};
    t.highPremium = {{25'000, 0, 2}};
    t.loyaltyNotes = {"IDS_23"};
    // Growing admits the special value only. Here the guaranteed one takes part as well, and the
    // class below works it out.
    t.surrender = ValueTraits::Larger;
    t.ssv.byMonths = Quarters(5, {92, 92.5, 93, 93.5, 94, 94.5, 95, 95.5, 96, 96.5, 97, 97.5, 98, 98.5, 99, 99.5});
    for (const auto& line : Quarters(10, {86.5, 86.875, 87.25, 87.625, 88,   88.375, 88.75, 89.125, 89.5, 89.875, 90.25, 90.625,
                                          91,   91.375, 91.75, 92.125, 92.5, 92.875, 93.25, 93.625, 94,   94.375, 94.75, 95.125,
                                          95.5, 95.875, 96.25, 96.625, 97,   97.375, 97.75, 98.125, 98.5, 99,     99.5,  99.75}))
        t.ssv.byMonths.push_back(line);
    return t;
}

// Handles the first twelve months of a death claim itself and works out a guaranteed value from
// premium and additions; later deaths go to the base class.
class TDMPlan132 : public TDMPlan {
public:
    TDMPlan132() : TDMPlan(Plan132()) {}

    // In the first year death gives back the premium, in its first half a little less.
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const int months = GetMonthsBetween(false, args.DOC, args.AsOnDate);
        // A day before the start also has fewer than 12 months behind it, so it is tested
        // separately and left to the base class.
        if (args.AsOnDate < args.DOC || months >= 12) return TDMPlan::CalcDeathClaimValue(args);
        // Completed months decide. With a premium of 50,000, death after 5 months pays 47,500 and
        // after 6 months the full 50,000.
        return Percent(InstalmentOf(args), months < 6 ? 95 : 100);
    }
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        if (Timeline(args, traits).years < 1) return {};
        const Money annual = GetAnnualisedAmount(args.Mode, InstalmentOf(args)), value = Percent(annual, 90);
        // Additions count at 90 percent too, up to the date premiums are paid to. A premium of
        // 50,000 with additions of 4,000 gives 45,000 plus 3,600, so 48,600. The two are summed
        // first and rounded once.
        const Money additions = Percent(CalcGuaranteedAddition(args, PaidTo(args)), 90);
        working.Add("Premium :", Fixed{annual});
        working.Add("Guranteed Value :", Fixed{annual}, "* 0.9");
        working.Add("GSV =", Fixed{value}, " + ", Fixed{additions});
        working.Add(Separator);
        return RoundAmount(value + additions);
    }
};

// A year that has begun earns its addition, and what a surrender pays rises every three months.
PlanTraits Plan171()
{
    PlanTraits t = Sister(Plan166(), 171);
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::LessOne;
    t.sumChecks = {{111, Of::SumAssured, Is::NotMultiple, {5'000}}, {1, Of::SumAssured, Is::Below, {25'000}}};
    t.leastSum = {{{}, {25'000}}};
    t.benefitSum.percent = 0;

    t.additions.percent = {{{.term = Only(5)}, 5}, {{.term = Only(10)}, 5.5}};
    // Plan 166 ends its additions at Additions::Earlier, so that has to be set back here. With the
    // line below, three years and two months count as four.
    t.additions.until = Additions::AsOnDate;
    t.additions.lastYear = Additions::Begun;
    t.additions.text = {{{.term = Only(5)}, "50"}, {{.term = Only(10)}, "55"}};
    // Plan 166 cleared its death rule, so the parts are named in full here and not joined to
    // earlier ones.
    t.death.parts = WithBonus | WithAdditions | WithAccident | WithTermRider;

    t.ssv.rounded = true;
    // The new table replaces the half-yearly one but again starts at month 12. The percents of the
    // premium for the first year still come from plan 166. A term of 5 needs 16 values, one of 10
    // needs 36.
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

Modules SinglePremiumPlans()
{
    return {{7, New<TDMPlan7>},   {8, Data<Plan8>},     {132, New<TDMPlan132>}, {141, Data<Plan141>}, {142, Data<Plan142>},
            {143, Data<Plan143>}, {158, Data<Plan158>}, {166, Data<Plan166>},   {171, Data<Plan171>}};
}

}
