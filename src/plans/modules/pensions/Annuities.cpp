/*
 * Fills the traits of twelve annuities that are bought with a single price. Immediate takes away
 * from the general annuity what has no place in one that starts at once, and each plan then sets
 * its limits, incentives and guaranteed years. Several plans are made with Sister from an earlier
 * one and replace just what differs, so a change to 163 also reaches 170, 176 and 183, and one to
 * 810 reaches 189. Plans 828 and 842 pay in ways of their own and override the calculations in
 * classes, which the table at the end has to name.
 */
#include "plans/Modules.h"
#include "plans/modules/pensions/PensionRules.h"
#include "plans/pensions/AnnuityPlan.h"

// Annuities that begin at once, for a price that was paid at once.
namespace plans {
namespace {

PlanTraits Immediate(int planNo)
{
    PlanTraits t = Annuity(planNo);
    t.modeRebate = t.incentive = t.revival = {};
    t.bonus.final = false;
    t.accident.ceiling = 0;
    // The term is 0 because nothing is deferred. Plan 842 replaces it, as its annuity ends after
    // ten years.
    t.terms = {{Offer::Fixed, 0}};
    t.vesting.form = Vesting::Start;
    t.pensionAge = BetweenVestingAges();
    t.surrender = ValueTraits::NoValue;
    t.gsv.form = GuaranteedValue::None;
    return t;
}

PlanTraits Plan60()
{
    PlanTraits t = Immediate(60);
    t.switches.FAnnuityRatesByAge = false;
    // Immediate has emptied the revival rules, so they are fetched again from the plain traits of
    // the same number. Plan 144 does likewise.
    t.revival = Traditional(60).revival;
    t.pensionAge = {};
    t.annuityChecks = {{40, Of::Annuity, Is::Below, {250}}};
    t.guaranteedYears = {{{.annuityOption = 57}, 5}, {{.annuityOption = 62}, 10}, {{.annuityOption = 67}, 15}, {{.annuityOption = 72}, 20}};
    t.guaranteedFromFirst = false;
    return t;
}

PlanTraits Plan144()
{
    PlanTraits t = Immediate(144);
    t.revival = Traditional(144).revival;
    // The least sum comes from the plan's own PlanMinSA, while the least premium below is a fixed
    // number. Changing one does not move the other.
    t.sumChecks = {{33, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}};
    t.modeChecks = {{33, Of::AnnualPremium, Is::Below, {25'000}}};
    // A price under 50'000 matches no row. One of 1'50'000 falls in the second, whose four values
    // are spread over the modes.
    t.incentive = ForModes({{{.sum = {50'000, 99'999}}, 0.7, 0.8, 1.1, 2.2},
                            {{.sum = {1'00'000, 1'99'999}}, 1, 1.2, 1.6, 3.4},
                            {{.sum = {2'00'000, Most}}, 1.2, 1.4, 2.9, 3.9}});
    t.guaranteedYears = SureFrom(26);
    return t;
}

PlanTraits Plan146()
{
    // The copy keeps the sum, premium and revival rules of 144. The incentive and the guaranteed
    // years are replaced whole, not added to.
    PlanTraits t = Sister(Plan144(), 146);
    t.annuityChecks = {{40, Of::Annuity, Is::Below, {250}}};
    t.incentive = ForModes({{{.sum = {50'000, 99'999}}, 1.1, 1.3, 1.5, 2.9},
                            {{.sum = {1'00'000, 1'99'999}}, 1.7, 1.9, 2.3, 4.3},
                            {{.sum = {2'00'000, Most}}, 1.9, 2.2, 2.6, 5}});
    t.guaranteedYears = SureFrom(33);
    return t;
}

// The older Jeevan Akshay plans differ in what a large price earns.
const Range<Money> large{1'50'000, Below(3'00'000)}, larger{3'00'000, Most};

PlanTraits Plan163()
{
    PlanTraits t = Immediate(163);
    t.sumChecks = {{70, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}};
    t.modeChecks = {{70, Of::AnnualPremium, Is::Below, {50'000}}};
    // One yearly amount, split by mode: 3'000 / 2 = 1'500, 3'000 / 4 = 750 and 3'000 / 12 = 250.
    t.annuityChecks = ForModes(Of::Annuity, {{65, Is::Below, 3'000, 1'500, 750, 250}});
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {40}}, {"", Of::LastBirthday, Is::Above, {79}}};
    // A price of exactly 3'00'000 already earns the larger incentive, since the range before it
    // ends below that. Under 1'50'000 no row matches.
    t.incentive = ForModes({{{.sum = large}, 1, 1, 1.25, 1.5}, {{.sum = larger}, 2, 2, 2.5, 3}});
    t.guaranteedYears = SureFrom(92);
    return t;
}

PlanTraits Plan170()
{
    PlanTraits t = Sister(Plan163(), 170);
    t.incentive = ForModes({{{.sum = large}, 2, 2.5, 3, 3.5}, {{.sum = larger}, 2.5, 3, 3.75, 4.5}});
    t.guaranteedYears = SureFrom(108);
    // Takes away the upper end for the age. Plans 176 and 183 are copied from this one and inherit
    // it.
    t.lastAge = INT_MAX;
    return t;
}

PlanTraits Plan176()
{
    PlanTraits t = Sister(Plan170(), 176);
    t.incentive = ForModes({{{.sum = large}, 2.5, 3, 3.5, 4}, {{.sum = larger}, 3, 3.5, 4.25, 5}});
    t.guaranteedYears = SureFrom(124);
    return t;
}

PlanTraits Plan183()
{
    PlanTraits t = Sister(Plan170(), 183);
    t.leftOutOf = YieldTable | MixRiskCover;
    t.incentive = ForModes({{{.sum = large}, 2.5, 3, 3.5, 4}, {{.sum = larger}, 3, 3.75, 4.5, 5.25}});
    t.guaranteedYears = SureFrom(133);
    return t;
}

PlanTraits Plan810()
{
    PlanTraits t = Immediate(810);
    t.serviceTax = Always;
    t.notes = {"IDS_40"};
    t.sumChecks = {{264, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}};
    t.modeChecks = {{264, Of::AnnualPremium, Is::Below, {1'00'000}}};
    // Not one yearly amount split by mode, as in plan 163: 500 a month come to 6'000 a year, where
    // a yearly annuity needs 3'000.
    t.annuityChecks = ForModes(Of::Annuity, {{152, Is::Below, 3'000, 2'000, 1'000, 500}});
    // These do share one yearly amount: 1'00'000 / 2, / 4 and / 12, the last cut to 8'333. The row
    // without a mode stands at the end for those that the others do not name.
    t.leastPremium = {{{.modes = H}, 50'000}, {{.modes = Q}, 25'000}, {{.modes = M | S | E}, 8'333}, {{}, 1'00'000}};
    t.entryAge = {{"", Of::LastBirthday, Is::BelowOrUnknown, {30}}, {"", Of::LastBirthday, Is::Above, {85}}};
    t.incentive = AnnuityIncentive810();
    t.guaranteedYears = SureFrom(151);
    t.priceAt100 = {158, 159};
    t.lastAge = 100;
    return t;
}

// Its limits widened twice.
PlanTraits Plan189()
{
    const QDate second(2012, 5, 16), third(2016, 10, 24);
    // Ends on the day before third, so that no policy falls under the rules of two eras at once.
    const Dates secondEra{second, third.addDays(-1)};
    PlanTraits t = Sister(Plan810(), 189);
    t.annuityPlan = 810;
    t.incentive = AnnuityIncentive();
    t.serviceTax = Since(second);
    t.notes = {};
    t.payoutList = ListTraits::YearlyBenefits;

    t.sumChecks = {{70, Of::SumAssured, Is::Below, {50'000}, {.doc = Before(second)}},
                   {264, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}, {.doc = Since(second)}}};
    t.modeChecks = {{70, Of::AnnualPremium, Is::Below, {50'000}, {.doc = Before(second)}},
                    {264, Of::AnnualPremium, Is::Below, {1'00'000}, {.doc = Since(second)}}};
    // The row for 30 has no date and holds throughout; before second the stricter 40 is checked as
    // well. An age of 35 therefore fails before second and passes from then on. The upper limits
    // work the same way: 79, then 85, and from third on just 100.
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {40}, {.doc = Before(second)}},
                  {"", Of::LastBirthday, Is::Above, {79}, {.doc = Before(second)}},
                  {"", Of::LastBirthday, Is::Below, {30}},
                  {"", Of::LastBirthday, Is::Above, {85}, {.doc = Before(third)}},
                  {"", Of::LastBirthday, Is::Above, {100}}};
    // Has to be read before the next statement replaces the list it comes from. It also counts on
    // the copied plan having at least one pension age check, since front() of an empty list is
    // undefined.
    const QString between = t.pensionAge.front().text;
    // Each era brings its own pair of limits. From third on the upper one depends on the annuity
    // option too: 158 goes up to PlanMaxVestingAge, the others stay at 85.
    t.pensionAge = {{"Pension Age Must be between 40 and 79", Of::VestingAge, Is::Below, {40}, {.doc = Before(second)}},
                    {"Pension Age Must be between 40 and 79", Of::VestingAge, Is::Above, {79}, {.doc = Before(second)}},
                    {"Pension Age Must be between 30 and 85", Of::VestingAge, Is::Below, {1, Base::PlanMinVestingAge}, {.doc = secondEra}},
                    {"Pension Age Must be between %1 and 85", Of::VestingAge, Is::Above, {85}, {.doc = secondEra}},
                    {between, Of::VestingAge, Is::Below, {1, Base::PlanMinVestingAge}, {.doc = Since(third)}},
                    {between, Of::VestingAge, Is::Above, {1, Base::PlanMaxVestingAge}, {.doc = Since(third), .annuityOption = 158}},
                    {"Pension Age Must be between %1 and 85", Of::VestingAge, Is::Above, {85}, {.doc = Since(third), .exceptAnnuityOption = 158}}};
    // Kept in a variable because both iterators must come from the same table; two calls of
    // SureFrom would give ends of two different ones. The rows are appended, so the options taken
    // over from plan 810 keep their years.
    const Table<int> older = SureFrom(142);
    t.guaranteedYears.insert(t.guaranteedYears.end(), older.begin(), older.end());
    t.lastAge = INT_MAX;
    return t;
}

// For senior citizens: the annuity is fixed, and the price comes back on death and after fifteen years.
PlanTraits Plan161()
{
    PlanTraits t = Immediate(161);
    // Yearly rates per thousand of the price, and the limits below follow from them: 33'335 at 90
    // gives about 3'000 a year, or the least 250 a month, and 2'66'665 gives about 24'000, or the
    // most 2'000.
    t.fixedAnnuity = {{{.modes = Y}, 93.8069}, {{.modes = H}, 91.7045}, {{.modes = Q}, 90.6767}, {{.modes = M}, 90}};
    t.sumChecks = {{64, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {64, Of::SumAssured, Is::Above, {1, Base::PlanMaxSA}}};
    t.modeChecks = {{64, Of::Premium, Is::Below, {33'335}}, {64, Of::Premium, Is::Above, {2'66'665}}};
    t.annuityChecks = ForModes(Of::Annuity, {{65, Is::Below, 3'000, 1'500, 750, 250}, {66, Is::Above, 24'000, 12'000, 6'000, 2'000}});
    t.pensionAge = {{"Pension Age Must be >= %1", Of::VestingAge, Is::Below, {1, Base::PlanMinVestingAge}},
                    {"Pension Age Must be <= %2", Of::VestingAge, Is::Above, {1, Base::PlanMaxVestingAge}}};
    t.guaranteedFromFirst = false;
    t.priceBack = {0};
    t.priceBackToAge = INT_MAX;
    // Time alone opens the surrender: no paid years are asked for, but fifteen must have gone by.
    // Plan 828 takes this over.
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 15, .beforeMaturity = false}}};
    t.surrender = ValueTraits::PurchasePrice;
    t.surrenderToAge = INT_MAX;
    return t;
}

PlanTraits Plan828()
{
    PlanTraits t = Sister(Plan161(), 828);
    t.payoutList = ListTraits::YearlyBenefits;
    t.sumChecks = {{278, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {279, Of::SumAssured, Is::Above, {1, Base::PlanMaxSA}}};
    // Again tied to the rates of plan 161: 63'960 at 93.8069 per thousand gives about 6'000 a
    // year, and 6'66'665 at 90 about 5'000 a month. New rates or annuity limits need new prices
    // here.
    t.modeChecks = {{278, Of::Premium, Is::Below, {63'960}}, {279, Of::Premium, Is::Above, {6'66'665}}};
    t.annuityChecks = ForModes(Of::Annuity, {{276, Is::Below, 6'000, 3'000, 1'500, 500}, {277, Is::Above, 60'000, 30'000, 15'000, 5'000}});
    t.mostInstalment = {{{.modes = Y}, 60'000}, {{.modes = H}, 30'000}, {{.modes = Q}, 15'000}, {{.modes = M}, 5'000}};
    t.priceAt100 = {0};
    t.lastAge = INT_MAX;
    // The whole record is replaced, so the interest has to be carried over by hand. That works
    // because the right side is built from the old values before the assignment takes place. Plan
    // 842 does the same.
    t.loan = {.of = Loan::SumAssured,
              .ifRowAllows = false,
              .percent = {{{}, 75}},
              .step = 0,
              .least = 0,
              .fromMonth = 36,
              .until = Loan::Age100,
              .interest = t.loan.interest};
    return t;
}

// At the age of 100 the price comes back in place of the pension, which then goes on.
class TDMPlan828 : public TdmAnnuityPlan {
public:
    TDMPlan828() : TdmAnnuityPlan(Plan828()) {}
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const int age = GetAge(args.HolderBirthDate, args.AsOnDate);
        // The age on the day asked about chooses one of three amounts, and they are never added:
        // the usual annuity up to 99, the price at 100, a plain instalment from 101 on.
        return age == 100 ? PurchasePrice(args) : age > 100 ? InstalmentDue(*this, args) : CalcAnnuityDue(args);
    }
    Money CalcSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        // Cleared first, so that lines of an earlier calculation do not stand beside this value.
        working.Clear();
        // From the age of 100 on nothing is left to surrender, because CalcMaturityValue gives the
        // price back at that age and it would otherwise be paid twice.
        return IsSurrenderValueAcquired(args) && GetAge(args.HolderBirthDate, args.AsOnDate) < 100 ? args.SumAssured : Money();
    }
};

PlanTraits Plan842()
{
    const Dates first = Before({2018, 5, 4}), second = Since({2018, 5, 4});
    // Takes the list by value and returns it longer, so that the sum and the premium get the same
    // two upper limits. Their dates meet without overlap: 7'50'000 holds before the day, 15'00'000
    // from it on.
    const auto withMost = [&](Checks checks, Of what) {
        checks.push_back({308, what, Is::Above, {7'50'000}, {.doc = first}});
        checks.push_back({322, what, Is::Above, {15'00'000}, {.doc = second}});
        return checks;
    };
    PlanTraits t = Immediate(842);
    t.usualMode = "Y";
    t.payingYears = 10;
    t.payoutList = ListTraits::YearlyBenefits;
    t.loyaltyNotes = {"IDS_49"};
    t.terms = {{Offer::Fixed, 10}};
    t.ppts = {{Offer::Fixed, 1}};
    t.priceKey.deferment = false;
    t.fixedAnnuity = {{{.modes = Y}, 83}, {{.modes = H}, 81.3}, {{.modes = Q}, 80.5}, {{.modes = M}, 80}};
    t.sumChecks = withMost({{307, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}}, Of::SumAssured);
    t.modeChecks = withMost({{307, Of::Premium, Is::Below, {1'44'578}}}, Of::Premium);
    t.annuityChecks = ForModes(Of::Annuity, {{305, Is::Below, 12'000, 6'000, 3'000, 1'000},
                                             {306, Is::Above, 60'000, 30'000, 15'000, 5'000, first},
                                             {321, Is::Above, 1'20'000, 60'000, 30'000, 10'000, second}});
    // Each price is the annuity limit turned round by the rate of its mode: 12'000 a year at 83
    // per thousand takes 1'44'578, and 1'000 a month at 80 takes 1'50'000. These numbers,
    // fixedAnnuity and annuityChecks have to change together.
    t.policyChecks.push_back({Ask::LinesOfAnnuity,
                              ForModes(Of::Premium, {{307, Is::Below, 1'44'578, 1'47'601, 1'49'068, 1'50'000},
                                                     {308, Is::Above, 7'22'892, 7'38'007, 7'45'342, 7'50'000, first},
                                                     {322, Is::Above, 14'45'783, 14'76'015, 14'90'683, 15'00'000, second}}),
                              true});
    t.pensionAge = {{"Pension Age Must be >= %1", Of::PlanBirthday, Is::Below, {1, Base::PlanMinVestingAge}}};
    t.guaranteedFromFirst = false;
    t.afterTerm.form = AfterTerm::None;
    t.loan = {
        .of = Loan::SumAssured, .ifRowAllows = false, .percent = {{{}, 75}}, .step = 0, .least = 0, .fromMonth = 36, .interest = t.loan.interest};
    t.breakup.form = Breakup::PriceBack;
    return t;
}

// The annuity is paid for ten years, and the price comes back with the last instalment or on death before it.
class TDMPlan842 : public TdmAnnuityPlan {
public:
    TDMPlan842() : TdmAnnuityPlan(Plan842()) {}
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const QDate end = args.DOC.addYears(args.Term);
        // The first instalment falls due one mode interval after the start, so earlier days give
        // nothing, and neither do days past the end. On the last day itself an instalment of 1'000
        // and a sum of 1'50'000 give 1'51'000.
        if (args.AsOnDate < AddModeMonths(args.AnnuityMode, args.DOC) || args.AsOnDate > end) return {};
        return InstalmentDue(*this, args) + (args.AsOnDate == end ? args.SumAssured : Money());
    }
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        // The last day is left out here because CalcMaturityValue already returns the price on it.
        return args.AsOnDate >= args.DOC && args.AsOnDate < args.DOC.addYears(args.Term) ? args.Premium : Money();
    }
};
}

Modules AnnuityPlans()
{
    // A plan entered with Data runs on TdmAnnuityPlan as it is. Plans 828 and 842 need New with
    // their own class, or their overrides would never be called.
    return {{60, Data<Plan60, TdmAnnuityPlan>},
            {144, Data<Plan144, TdmAnnuityPlan>},
            {146, Data<Plan146, TdmAnnuityPlan>},
            {161, Data<Plan161, TdmAnnuityPlan>},
            {163, Data<Plan163, TdmAnnuityPlan>},
            {170, Data<Plan170, TdmAnnuityPlan>},
            {176, Data<Plan176, TdmAnnuityPlan>},
            {183, Data<Plan183, TdmAnnuityPlan>},
            {189, Data<Plan189, TdmAnnuityPlan>},
            {810, Data<Plan810, TdmAnnuityPlan>},
            {828, New<TDMPlan828>},
            {842, New<TDMPlan842>}};
}

}
