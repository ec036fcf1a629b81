/*
 * Holds the building blocks that the unit-linked plans share. FundPension returns complete traits
 * to start from, and most of the others change traits or a Unit in place, partly by calling one
 * another. They replace whole tables such as admin or lapse, so a plan calls them first and then
 * sets what differs.
 */
#include "plans/modules/linked/UnitRules.h"
#include "plans/modules/pensions/PensionRules.h"

namespace plans {

PlanTraits FundPension(int planNo)
{
    PlanTraits t = LinkedPension(planNo);
    t.annuityPlan = 189;
    t.borrowedIncentive = AnnuityIncentive();
    t.guaranteedYears = SureFrom(142);
    t.pensionAge = BetweenVestingAges();
    t.topUp = true;
    t.unit.topUp = {{{}, 98.75}};
    t.unit.mostTopUp = Unit::AnyTopUp;
    return t;
}

std::vector<Refusal> OldestAtEntry(int age)
{
    // A list rather than one refusal, so that a plan can append more, as Plan187 does. The age
    // given still passes.
    return {{QString("Maximum age for Plan is %1 years Near Birthday").arg(age), Of::NearestBirthday, Is::Above, {age}}};
}

void WithoutAccidentCover(PlanTraits& t)
{
    t.accident.ceiling = 0;
    t.accidentRate = {};
    // Clears one flag and leaves the other parts of the death benefit alone.
    t.death.parts &= ~WithAccident;
}

void ChargeIllness(PlanTraits& t, int ratePlan)
{
    t.riderChargePlan = ratePlan;
    // The lambda refers to ratePlan of this call and so must not be kept beyond it.
    t.ForRider(criticalIllness, [&](RiderRow& r) {
        r.ratePlan = ratePlan;
        r.byAgeAlone = true;
    });
}

void TaxRisksOnly(Unit& u)
{
    u.allocationTax = Unit::NoTax;
    u.adminTaxed = false;
    u.listed.allocationOnAnyDay = true;
}

void ChargeOnceAYear(Unit& u, Money firstYear, Money later)
{
    TaxRisksOnly(u);
    u.order = Unit::YearByYear;
    u.admin = {{{.policyYear = Only(1)}, firstYear}, {{}, later}};
    u.risk = Unit::WholeSum;
}

// Counts of 0, 1 and 2 paid years are the first three years. From the third paid year on there is
// no row, and so no lapse.
Table<Grace> LapseInFirstYears() { return {{{.yearsPaid = {INT_MIN, 2}}, {.days = -1, .months = 1}}}; }

void EndAfterRevivalPeriod(Unit& u, Base premium)
{
    u.lapse = LapseInFirstYears();
    u.whenLapsed = Unit::AdminOnly;
    u.discontinued = {{{.yearsPaid = {INT_MIN, 2}}, {.days = -1, .months = 24}}};
    u.keptYears = u.lockInYears = 3;
    // Takes over exactly where lapse and discontinued stop: up to 2 paid years those two apply,
    // from 3 on the fund has to hold one premium.
    u.leastFund = {{{.yearsPaid = {3, INT_MAX}}, {1, premium}}};
    u.endsAnyTime = true;
    u.admin = {{{.policyYear = Only(1)}, 60}, {{.policyYear = {2, INT_MAX}}, 20}};
    u.adminGrowth = 3;
}

void LockInForFiveYears(PlanTraits& t)
{
    t.switches.FTargetIsSurrenderValue = true;
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 5}}};
    t.death.lapsed = Death::SurrenderValue;
    Unit& u = t.unit;
    u.admin = {{{}, 30}};
    u.adminGrowth = 3;
    // One table serves for both the lapse and the discontinuance. Mode E has 45 days, the rest 60.
    u.lapse = u.discontinued = {{{.modes = E}, {.days = 45}}, {{}, {.days = 60}}};
    u.lockInYears = u.withdrawal.afterYears = u.withdrawal.yearsPaid = 5;
    u.frozenGrowth = 3.5;
    u.surrenderCharge = SurrenderCharges({{{10, 2'500}, {7, 1'750}, {5, 1'250}, {3, 750}}}, {{{6, 6'000}, {4, 5'000}, {3, 4'000}, {2, 2'000}}});
}

Table<Unit::Charge> SurrenderCharges(const std::array<Unit::Charge, 4>& small, const std::array<Unit::Charge, 4>& large)
{
    // Mode P comes first with an empty charge, because the rows added below name no mode and would
    // charge it too.
    Table<Unit::Charge> charges{{{.modes = P}, {}}};
    for (int i = 0; i < 4; ++i) {
        // The small band precedes the row without a limit. In each year 25,000 takes small[i] and
        // 25,001 takes large[i]; i = 0 is policy year 1, and year 5 has no row.
        charges.push_back({{.policyYear = Only(i + 1), .sum = {-Most, 25'000}}, small[i]});
        charges.push_back({{.policyYear = Only(i + 1)}, large[i]});
    }
    return charges;
}

}
