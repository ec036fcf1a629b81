/*
 * Builds the traits of plans 801 and 804 and registers both under their numbers. BestPrice sets
 * what the two share, and Plan801 and Plan804 then add their own terms, limits and charges to the
 * copy it returns. Plan 801 is data alone and runs on UnitLinkedPlan as it stands, while 804 needs
 * a subclass that limits the premium and works out the admin charge of a year. The same limits
 * stand in several places, as numbered checks and as least or most amounts, so a changed limit has
 * to be changed in each of them.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/units/UnitLinkedPlan.h"
#include "platform/data/Dates.h"

// Funds that pay the best of their first prices at maturity.
namespace plans {
namespace {

PlanTraits BestPrice(int planNo)
{
    PlanTraits t = UnitLinked(planNo);
    t.switches.FTargetIsSurrenderValue = t.switches.FAgeBasisForMinors = true;
    t.withdrawal = true;
    t.entryAge = OldestAtEntry(65);
    t.sumChoices = "5000";
    t.leastAccident = 25'000;
    t.accident.topAge = 60;
    t.unit.longFebruary = true;
    t.unit.price = Unit::History;
    t.unit.bestOfFirstSeven = true;
    // The row with the empty condition comes last and takes whatever the rows above it don't: a
    // quarter of the premium for mode P, one annual premium for the other modes.
    t.unit.withdrawal.stays = {{{.modes = P}, {0.25, Base::Premium}}, {{}, {1, Base::AnnualPremium}}};
    t.unit.withdrawal.least = 2'000;
    return t;
}

PlanTraits Plan801()
{
    PlanTraits t = BestPrice(801);
    t.terms = {{Offer::Fixed, 8}};
    t.ppts = {{Offer::Fixed, 1}, {Offer::Fixed, 3}};
    t.entryAges = {10, 65};
    t.modeChecks = {{184, Of::Premium, Is::Below, {40'000}, {.modes = P}},
                    {205, Of::Premium, Is::NotMultiple, {500}, {.modes = E}},
                    {204, Of::Premium, Is::Below, {2'000}, {.modes = E}},
                    {119, Of::Premium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                    {149, Of::AnnualPremium, Is::Below, {20'000}, {.modes = Regular & ~E}}};
    // For regular modes an annual premium of 20'000 allows 1'00'000 to 2'00'000 up to age 50. From
    // 51 on both bounds are five times, so only 1'00'000 passes. Mode P narrows in the same way,
    // from 5 to 2.5 to 1.25 times the premium, and from 51 on the sum must be exactly 1.25 times.
    const Checks sums{{202, Of::SumAssured, Is::Below, {5, Base::AnnualPremium}, {.modes = Regular}},
                      {203, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.modes = Regular, .age = {INT_MIN, 50}}},
                      {203, Of::SumAssured, Is::Above, {5, Base::AnnualPremium}, {.modes = Regular, .age = {51, INT_MAX}}},
                      {137, Of::SumAssured, Is::Below, {1.25, Base::Premium}, {.modes = P}},
                      {176, Of::SumAssured, Is::Above, {5, Base::Premium}, {.modes = P, .age = {INT_MIN, 40}}},
                      {177, Of::SumAssured, Is::Above, {2.5, Base::Premium}, {.modes = P, .age = {41, 50}}},
                      {178, Of::SumAssured, Is::Above, {1.25, Base::Premium}, {.modes = P, .age = {51, INT_MAX}}}};
    // The lower age limit goes by the last birthday and the upper one by the nearest. Someone of
    // 65 years and 8 months is 66 by the nearest birthday and is refused.
    t.policyChecks = {{.lines = {{201, Of::LastBirthday, Is::Below, {10}}, {201, Of::NearestBirthday, Is::Above, {65}}}},
                      {Ask::Mode},
                      {.lines = sums},
                      {.lines = {{111, Of::SumAssured, Is::NotMultiple, {5'000}}}}};
    // One table serves as least and as most sum, so the premium alone settles the sum: 40'000 in
    // mode P gives 50'000. The 5'000 agrees with the multiple that check 111 demands.
    t.leastSum = t.mostSum = {{{.modes = P}, {1.25, Base::Premium, 5'000}}, {{}, {5, Base::AnnualPremium, 5'000}}};
    t.leastPremium = {{{.modes = P}, 40'000}, {{.modes = Y}, 20'000}, {{.modes = H}, 10'000}, {{.modes = Q}, 5'000}, {{.modes = E}, 2'000}};
    t.premiumStep = {{{.modes = E}, 500}, {{}, 1'000}};

    t.afterTerm = {.form = AfterTerm::Years, .years = 2, .percent = {{{}, 100}}};
    t.mortalityPlan = 801;
    Unit& u = t.unit;
    // Rows overlap and depend on their order. The row for policy years from the second on stands
    // before the sum bands, so these bands concern the first year only. A first-year sum of
    // 3'00'000 in a regular mode passes over the band to 2'00'000 and gets 88.25.
    u.allocated = {{{.modes = P, .sum = {0, 4'00'000}}, 95},
                   {{.modes = P}, 95.5},
                   {{.policyYear = {2, INT_MAX}}, 97.5},
                   {{.sum = {0, 2'00'000}}, 88},
                   {{.sum = {0, 4'00'000}}, 88.25},
                   {{.sum = {0, 7'00'000}}, 88.5},
                   {{}, 88.75}};
    u.admin = {{{.policyYear = {2, INT_MAX}}, 25}, {{}, 60}};
    u.adminGrowth = 3;
    u.risk = Unit::WholeSum;
    u.atEntryAge = true;
    // Assigning the whole of listed puts each field not named here back to its default. Plan804
    // changes a single field instead and keeps the others.
    u.listed = {.accident = Unit::EvenIfLapsed, .mortality = Unit::UnlessLapsedAtStart, .lapse = LapseInFirstYears()};
    return t;
}

PlanTraits Plan804()
{
    PlanTraits t = BestPrice(804);
    t.terms = {{.of = Offer::Fixed, .from = 10, .to = 10, .when = {.age = {8, 65}}}};
    t.ppts = {{Offer::Fixed, 1}, {Offer::Fixed, 5}};
    t.entryAges = {8, 65};
    // Check 231 has one number but a floor of its own for Y, H and Q. The floors here come back in
    // leastPremium and as the lower ends of the table in CalcSAFromPremium.
    t.modeChecks = {{193, Of::Premium, Is::Below, {30'000}, {.modes = P}},
                    {119, Of::Premium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                    {210, Of::AnnualPremium, Is::Above, {1'00'000}, {.modes = Regular}},
                    {209, Of::Premium, Is::NotMultiple, {250}, {.modes = E}},
                    {190, Of::Premium, Is::Below, {1'500}, {.modes = E}},
                    {231, Of::Premium, Is::Below, {15'000}, {.modes = Y}},
                    {231, Of::Premium, Is::Below, {8'000}, {.modes = H}},
                    {231, Of::Premium, Is::Below, {4'000}, {.modes = Q}}};
    // Shared by the checks and by leastSum, so that both change over between 44 and 45 without a
    // gap.
    const Years young{INT_MIN, 44}, old{45, INT_MAX};
    // A premium of 1'00'000 in mode P allows 1'25'000 to 5'00'000 at 44, 1'10'000 to 5'00'000 at
    // 50 and 1'10'000 to 1'25'000 at 60, because the upper bound changes at 56 and not at 45.
    const Checks sums{{137, Of::SumAssured, Is::Below, {1.25, Base::Premium}, {.modes = P, .age = young}},
                      {213, Of::SumAssured, Is::Below, {1.1, Base::Premium}, {.modes = P, .age = old}},
                      {176, Of::SumAssured, Is::Above, {5, Base::Premium}, {.modes = P, .age = {INT_MIN, 55}}},
                      {178, Of::SumAssured, Is::Above, {1.25, Base::Premium}, {.modes = P, .age = {56, INT_MAX}}},
                      {222, Of::SumAssured, Is::Below, {10, Base::AnnualPremium}, {.modes = Regular, .age = young}},
                      {229, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = Regular, .age = young}},
                      {228, Of::SumAssured, Is::Below, {7, Base::AnnualPremium}, {.modes = Regular, .age = old}},
                      {230, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.modes = Regular, .age = old}}};
    t.policyChecks = {{.lines = {{226, Of::LastBirthday, Is::Below, {8}}, {227, Of::NearestBirthday, Is::Above, {65}}}},
                      {Ask::Mode},
                      {.lines = sums},
                      {.lines = {{111, Of::SumAssured, Is::NotMultiple, {5'000}}}}};
    t.leastSum = t.mostSum = {{{.modes = P, .age = young}, {1.25, Base::Premium, 5'000}},
                              {{.modes = P}, {1.1, Base::Premium, 5'000}},
                              {{.age = young}, {10, Base::AnnualPremium, 5'000}},
                              {{}, {7, Base::AnnualPremium, 5'000}}};
    t.leastPremium = {{{.modes = P}, 30'000}, {{.modes = Y}, 15'000}, {{.modes = H}, 8'000}, {{.modes = Q}, 4'000}, {{.modes = E}, 1'500}};
    t.premiumStep = {{{.modes = E}, 250}, {{}, 1'000}};

    // Called before the settings below, so that these have the last word on anything both of them
    // set.
    LockInForFiveYears(t);
    t.death.lapsed = Death::PaidUpValue;
    Unit& u = t.unit;
    u.account = Unit::BeforeMonth;
    u.whenLapsed = Unit::AllCharges;
    u.allocated = {{{.modes = P}, 96.7}, {{.policyYear = Only(1)}, 94}, {{}, 95.5}};
    u.fundCharge = {{{}, 0.9}};
    u.guaranteeCharge = 0.4;
    u.allChargesAtRisk = true;
    u.listed.taxOnUnpaid = false;
    u.withdrawal.yearsPaid = 3;
    return t;
}

class TdmPlan804 : public UnitLinkedPlan {
public:
    TdmPlan804() : UnitLinkedPlan(Plan804()) {}

    Found CalcSAFromPremium(const TPolicyDetail& policy, Money premium, bool withAccident) const override
    {
        // The upper ends for regular modes share out the 1'00'000 a year of check 210. For E the
        // end also keeps to the step of 250, hence 8'250.
        static const Table<Range<Money>> offered{{{.modes = P}, {40'000, Most}},
                                                 {{.modes = E}, {1'500, 8'250}},
                                                 {{.modes = Y}, {15'000, 1'00'000}},
                                                 {{.modes = H}, {8'000, 50'000}},
                                                 {{.modes = Q}, {4'000, 25'000}}};
        const Range<Money>* range = Find(offered, {.mode = ModeOf(policy.Mode)});
        // The sum is worked out from the premium moved into the range, not from the one given: in
        // mode E 9'000 counts as 8'250 and 1'000 as 1'500. A premium of zero or less, or a mode
        // without a row, goes on unchanged.
        const Money kept = range && premium > 0 ? std::clamp(premium, range->from, range->to) : premium;
        return UnitLinkedPlan::CalcSAFromPremium(policy, kept, withAccident);
    }

protected:
    Money YearAdminCharge(const BenefitArgs& args, QDate start) const override
    {
        // The charge of one month is rounded before it is multiplied by the number of listed
        // months. Rounding the product instead would give other totals.
        return RoundAmount(AdminCharge(args, WholeYears(args.DOC, start))) * ListedMonths(args, start, Unit::EvenIfLapsed).size();
    }
};
}

Modules BestPricePlans() { return {{801, Data<Plan801, UnitLinkedPlan>}, {804, New<TdmPlan804>}}; }

}
