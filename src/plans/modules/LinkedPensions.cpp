/*
 * Sets up three linked pension plans, 172, 181 and 191. Each starts from Pension, which fills in
 * what they share, and then overwrites or extends single traits, so a later assignment wins and a
 * change in Pension can reach all three. Plans 181 and 191 also share one allocation table, and
 * 181 borrows the premium checks of 172. Two of them need no class of their own; plan 172 adds one
 * for charges that are returned either by type or as a total for a year.
 */
#include "plans/LinkedPensionPlan.h"
#include "plans/Modules.h"
#include "plans/RiderYears.h"
#include "plans/modules/PensionRules.h"
#include "plans/modules/UnitRules.h"
#include "platform/data/Dates.h"

// Pensions that a fund pays for, at the annuity rates of plan 189.
namespace plans {
namespace {

using namespace years;

PlanTraits Pension(int planNo)
{
    PlanTraits t = LinkedPension(planNo);
    t.stopPremium = t.topUp = true;
    t.annuityPlan = 189;
    t.borrowedIncentive = AnnuityIncentive();
    t.guaranteedYears = SureFrom(142);
    t.pensionAge = BetweenVestingAges();
    t.leastSum = {};
    t.leastAccident = 25'000;
    t.death.lapsed = Death::PaidUpValue;
    t.unit.mostTopUp = Unit::AnyTopUp;
    t.unit.growthBeforeStart = -1;
    return t;
}

PlanTraits Plan172()
{
    PlanTraits t = Pension(172);
    t.riderChargePlan = t.mortalityPlan = 172;
    t.pensionAge.push_back({"Deferment Period must be >= 5", Of::Deferment, Is::Below, {5}});
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {19}}, {"", Of::NearestBirthday, Is::Above, {65}}};
    // Plan181 copies these checks from here, so a new limit changes both plans.
    t.modeChecks = {{119, Of::AnnualPremium, Is::NotMultiple, {1'000}},
                    {28, Of::Premium, Is::Below, {10'000}, {.modes = P}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = Regular}}};
    // Each check of the sum below carries this range, so with a sum of 0 none of them applies.
    const Range<Money> any{Above(0), Most};    // the sum may be left out
    const Checks ages{{122, Of::LastBirthday, Is::Below, {19}}, {122, Of::NearestBirthday, Is::Above, {65}}},
        sums{{1, Of::SumAssured, Is::Below, {25'000}, {.modes = P, .sum = any}},
             {120, Of::SumAssured, Is::Above, {1, Base::Premium}, {.modes = P, .sum = any}},
             {5, Of::SumAssured, Is::Below, {50'000}, {.modes = Y | H, .sum = any}},
             {121, Of::SumAssured, Is::Below, {5, Base::AnnualPremium}, {.modes = Y | H, .sum = any}},
             {121, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = Y | H, .sum = any}},
             {121, Of::SumAssured, Is::Above, {1, Base::AnnualTimesTerm}, {.modes = Y | H, .sum = any}},
             {111, Of::SumAssured, Is::NotMultiple, {5'000}, {.modes = Y | H, .sum = any}}};
    t.policyChecks = {{.lines = ages}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = sums}};

    t.acquired = {{{}, {0, 0}}};
    Unit& u = t.unit;
    ChargeOnceAYear(u, 15, 15);
    u.byInstalment = true;
    // The lines go from narrow to wide: `{.modes = P}` with 0 catches single premiums outside the
    // bands above it, and the empty condition at the end catches the later counts. The bands
    // follow the step of 1'000 in the premium checks; a single premium of 19'500 would fall
    // between two of them and get 0. One of 20'000 gets 97 %, or 19'400.
    u.allocated = {{{.modes = P, .sum = {10'000, 19'000}}, 96},
                   {{.modes = P, .sum = {20'000, 49'000}}, 97},
                   {{.modes = P, .sum = {50'000, 99'000}}, 97.75},
                   {{.modes = P, .sum = {1'00'000, 4'99'000}}, 98.15},
                   {{.modes = P, .sum = {5'00'000, Most}}, 98.35},
                   {{.modes = P}, 0},
                   {{.count = {0, 1}, .sum = {5'000, 9'000}}, 87},
                   {{.count = {0, 1}, .sum = {10'000, 19'000}}, 89.5},
                   {{.count = {0, 1}, .sum = {20'000, 49'000}}, 90.75},
                   {{.count = {0, 1}, .sum = {50'000, 99'000}}, 91.5},
                   {{.count = {0, 1}, .sum = {1'00'000, 4'99'000}}, 91.75},
                   {{.count = {0, 1}, .sum = {5'00'000, Most}}, 92},
                   {{.count = {0, 1}}, 0},
                   {{}, 97.5}};
    // A single premium gets 96 up to a count of 11, 98 up to 23 and 100 from 24 on. For other
    // modes the first step comes after 12, not 11.
    u.surrendered = {{{.modes = P, .count = {INT_MIN, 11}}, 96},
                     {{.modes = P, .count = {12, 23}}, 98},
                     {{.modes = P}, 100},
                     {{.count = {INT_MIN, 12}}, 40},
                     {{.count = {13, 23}}, 60}};

    t.ForRider(3, [](RiderRow& r) {
        r.ratePlan = 172;
        r.byAgeAlone = true;
        r.offeredTerm = TermUntil60<>;
        r.offeredPpt = CutPpt<60>;
        r.checkTerm = [](const RiderYears& y) { return Within(y.term, 10, 35) ? 0 : 82; };
    });
    return t;
}

// Charges are answered in two ways that must agree: by type in GetULIPMaturityAddition, and as one
// total in YearlyCharge. Both draw on the same helpers, so a charge added to one belongs in the
// other as well.
class TDMPlan172 : public LinkedPensionPlan {
public:
    TDMPlan172() : LinkedPensionPlan(Plan172()) {}
    Money GetULIPMaturityAddition(const BenefitArgs& args, int type, const FundPayment& payment) const override
    {
        const int year = WholeYearsApart(payment.date, args.DOC);
        switch (type) {
        case 4: return LinkedPensionPlan::GetULIPMaturityAddition(args, type, payment) + SecondAllocation(args, year);
        case 6: return FirstYearsCharge(args, year);
        case 7: return PolicyCharge(args, year);
        default: return LinkedPensionPlan::GetULIPMaturityAddition(args, type, payment);
        }
    }

protected:
    Money YearlyCharge(const BenefitArgs& args, int year) const override
    {
        return FirstYearsCharge(args, year) + PolicyCharge(args, year) + SecondAllocation(args, year);
    }

private:
    static Money PolicyCharge(const BenefitArgs& args, int year)
    {
        // Without a sum assured, the premium times the paying term stands in for it. 0.1 ‰ is
        // taken in year 0 and again in year 1: a sum of 5'00'000 costs 50 each time, and a premium
        // of 10'000 with a paying term of 20, 2'00'000 in all, costs 20.
        const Money on = args.SumAssured > 0 ? args.SumAssured : args.Premium * args.PremiumPayingTerm;
        return year == 0 || year == 1 ? Money::MulDiv(on, 0.1, 1'000) : Money();
    }
    // A single premium is charged again a year later.
    Money SecondAllocation(const BenefitArgs& args, int year) const
    {
        // What the allocation rate leaves of 100 is the charge, and the rate is asked for the date
        // one year after the start. At 98.15 a premium of 1'00'000 pays 1.85 %, or 1'850.
        return year == 1 && args.Mode == "P" ? Percent(args.Premium, 100 - GetAllocationRate(args, {DateAddYears(1, args.DOC), args.Premium}))
                                             : Money();
    }
};

// The share of a first year's premium, by its amount, and of others.
Rates Allocation181()
{
    // Apart from single premiums, the amount matters just for count 0: 60'000 gets 83.5 %, or
    // 50'100. Less than 5'000 meets no band and falls to the 0, which must stay behind the bands
    // and before the final line for later counts.
    return {{{.modes = P}, 96.7},
            {{.count = Only(0), .sum = {5'000, 75'000}}, 83.5},
            {{.count = Only(0), .sum = {75'001, 1'50'000}}, 84.25},
            {{.count = Only(0), .sum = {1'50'001, 3'00'000}}, 85},
            {{.count = Only(0), .sum = {3'00'001, 5'00'000}}, 85.75},
            {{.count = Only(0), .sum = {5'00'001, Most}}, 86.5},
            {{.count = Only(0)}, 0},
            {{}, 97.5}};
}

PlanTraits Plan181()
{
    PlanTraits t = Pension(181);
    t.switches.FTargetIsSurrenderValue = true;
    t.mortalityPlan = 172;
    t.riderChargePlan = 0;
    t.pensionAge.push_back({"Deferment Period must be >= 5", Of::Deferment, Is::Below, {5}});
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {70}}};
    t.modeChecks = Plan172().modeChecks;
    const Range<Money> none{0, 0}, any{Above(0), Most};
    const unsigned yearly = Y | H | Q;
    // Without a sum assured entry is open up to 70, with one up to 65. The two ranges exclude each
    // other, so a holder of 68 meets the stricter limit just when a sum is chosen.
    const Checks ages{{134, Of::LastBirthday, Is::Below, {18}},
                      {134, Of::NearestBirthday, Is::Above, {70}, {.sum = none}},
                      {134, Of::NearestBirthday, Is::Above, {65}, {.sum = any}}},
        sums{{1, Of::SumAssured, Is::Below, {25'000}, {.modes = P, .sum = any}},
             {120, Of::SumAssured, Is::Above, {1, Base::Premium}, {.modes = P, .sum = any}},
             {5, Of::SumAssured, Is::Below, {50'000}, {.modes = yearly, .sum = any}},
             {133, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = yearly, .sum = any}},
             {111, Of::SumAssured, Is::NotMultiple, {5'000}, {.modes = yearly, .sum = any}}};
    t.policyChecks = {{.lines = ages}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = sums}};
    t.premiumStep = {{{}, 1'000}};
    t.priceBack = {149, 158, 159};

    t.acquired = {{{}, {0, 3}}};
    ChargeOnceAYear(t.unit, 60, 20);
    t.unit.byInstalment = true;
    t.unit.allocated = Allocation181();
    return t;
}

// Its limits changed in 2010.
PlanTraits Plan191()
{
    // Both ranges come from this one date, and the limits that changed have separate lines for
    // each range; moving the date moves them all.
    const QDate change(2010, 1, 1);
    const Dates before = Before(change), since = Since(change);
    PlanTraits t = Pension(191);
    t.switches.FTargetIsSurrenderValue = t.switches.FNoRiders = true;
    t.terms = {{.of = Offer::AnnuityRows, .when = {.doc = before}},
               {.of = Offer::AnnuityRows, .when = {.doc = since, .term = {10, 99}}},
               {.of = Offer::Fixed, .from = 10, .to = 67, .when = {.endAge = {40, 85}}}};
    t.ppts = {{Offer::SingleIfMode},
              {.of = Offer::PolicyTerm, .when = {.doc = before}},
              {.of = Offer::PolicyTerm, .when = {.doc = since, .term = {10, 99}}}};
    t.entryAges = {18, 80};
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {80}}};
    t.pensionAge.push_back({"Deferment Period must be >= 5", Of::Deferment, Is::Below, {5}, {.doc = before}});
    t.pensionAge.push_back({"Deferment Period must be >= 5", Of::Deferment, Is::Below, {5}, {.modes = P, .doc = since}});
    t.pensionAge.push_back({"Deferment Period must be >= 10", Of::Deferment, Is::Below, {10}, {.modes = Regular, .doc = since}});
    t.accident.topAge = 60;

    const unsigned yearly = Y | H | Q;
    // Since the change the least premium rises as the paying term gets shorter: for the `yearly`
    // modes 5'000 from 20 years on, 10'000 for 15 to 19 and 15'000 below that. The bands of ppt
    // must join without a gap, or a term between them would meet no minimum here.
    t.modeChecks = {{169, Of::AnnualPremium, Is::NotMultiple, {250}, {.modes = E}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                    {28, Of::Premium, Is::Below, {10'000}, {.modes = P, .doc = before}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = yearly, .doc = before}},
                    {169, Of::AnnualPremium, Is::Below, {12'000}, {.modes = E, .doc = before}},
                    {193, Of::Premium, Is::Below, {30'000}, {.modes = P, .doc = since}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = yearly, .doc = since, .ppt = {20, 99}}},
                    {194, Of::AnnualPremium, Is::Below, {10'000}, {.modes = yearly, .doc = since, .ppt = {15, 19}}},
                    {195, Of::AnnualPremium, Is::Below, {15'000}, {.modes = yearly, .doc = since, .ppt = {0, 14}}},
                    {169, Of::AnnualPremium, Is::Below, {12'000}, {.modes = E, .doc = since, .ppt = {15, 99}}},
                    {196, Of::AnnualPremium, Is::Below, {18'000}, {.modes = E, .doc = since, .ppt = {0, 14}}}};
    t.annuityChecks = ForModes(Of::Annuity, {{152, Is::Below, 3'000, 2'000, 1'000, 500}});

    const Range<Money> none{0, 0}, any{Above(0), Most};
    const unsigned regular = yearly | E;
    // With a sum assured a single premium must be larger; nothing else is said of the ages then.
    const Checks single{{0, Of::Premium, Is::NotMultiple, {1'000}},
                        {0, Of::Premium, Is::Below, {10'000}},
                        {33, Of::Premium, Is::Below, {25'000}, {.modes = P, .doc = before, .sum = any}}};
    // With a sum assured the limits are the same before and after the change: 18 to 65, ending by
    // 75. Without one, a holder of 78 who starts after the change may pay a single premium but
    // gets 197 with a regular one.
    const Checks ages{{197, Of::LastBirthday, Is::Below, {18}, {.sum = any}},
                      {197, Of::NearestBirthday, Is::Above, {65}, {.sum = any}},
                      {199, Of::EndAge, Is::Above, {75}, {.sum = any}},
                      {170, Of::LastBirthday, Is::Below, {18}, {.doc = before, .sum = none}},
                      {170, Of::NearestBirthday, Is::Above, {80}, {.doc = before, .sum = none}},
                      {197, Of::LastBirthday, Is::Below, {18}, {.doc = since, .sum = none}},
                      {197, Of::NearestBirthday, Is::Above, {80}, {.modes = P, .doc = since, .sum = none}},
                      {197, Of::NearestBirthday, Is::Above, {75}, {.modes = Regular, .doc = since, .sum = none}}};
    // From the age of 41 the limit of ten premiums bites before that of twenty: with 10'000 a year
    // and a sum of 1'50'000, a holder of 45 gets 171 while one of 35 meets none of these limits.
    const Checks sums{{111, Of::SumAssured, Is::NotMultiple, {5'000}, {.modes = regular, .sum = any}},
                      {1, Of::SumAssured, Is::Below, {25'000}, {.doc = before, .sum = any}},
                      {198, Of::SumAssured, Is::Below, {30'000}, {.doc = since, .sum = any}},
                      {120, Of::SumAssured, Is::Above, {1, Base::Premium}, {.modes = P, .sum = any}},
                      {133, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = regular, .sum = any}},
                      {171, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.modes = regular, .age = {41, 999}, .sum = any}}};
    t.policyChecks = {{.lines = single}, {.lines = ages, .onlyIfClean = true}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = sums}};
    // With rider 3 the multiples are halved, to 10 premiums up to the age of 40 and 5 from 41 on.
    // For 10'000 a year and an age of 45, a sum above 50'000 gives 171.
    t.messageChecks = {{171, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.modes = regular, .age = {0, 40}, .rider = 3}},
                       {171, Of::SumAssured, Is::Above, {5, Base::AnnualPremium}, {.modes = regular, .age = {41, 999}, .rider = 3}}};
    t.premiumStep = {{{.modes = Y | P}, 1'000}, {{.modes = H}, 500}, {{.modes = Q | E}, 250}};
    t.rateAge = AnnuityTraits::NearestRated;
    t.rateAges = {0, 79};

    t.acquired = {{{}, {0, 3}}};
    Unit& u = t.unit;
    EndAfterRevivalPeriod(u, Base::AnnualPremium);
    u.discontinued.push_back({{}, {.days = -1, .months = 24}});
    u.admin = {{{.count = {INT_MIN, 0}}, 60}, {{}, 20}};
    u.adminGrowth = 0;
    u.allocated = Allocation181();
    u.topUp = {{{}, 98.75}};
    u.topUpTaxed = false;
    // Replaces the -1 that Pension set, so it has to come after that call.
    u.growthBeforeStart = 0;
    ChargeIllness(t, 180);
    return t;
}
}

Modules LinkedPensionPlans() { return {{172, New<TDMPlan172>}, {181, Data<Plan181, LinkedPensionPlan>}, {191, Data<Plan191, LinkedPensionPlan>}}; }

}
