/*
 * Gives unit-linked plans their shared charges, checks and lapse rules by writing into the record
 * that the caller hands over. Whole fields are assigned, so a plan has to call these functions
 * before it sets its own exceptions, which would be overwritten otherwise.
 */
#include "plans/modules/UnitRules.h"

namespace plans {

std::vector<Refusal> OldestAtEntry(int age)
{
    return {{QString("Maximum age for Plan is %1 years Near Birthday").arg(age), Of::NearestBirthday, Is::Above, {age}}};
}

void ChargeIllness(PlanTraits& t, int ratePlan)
{
    t.ForRider(3, [&](RiderRow& r) {
        r.ratePlan = ratePlan;
        r.byAgeAlone = true;
        r.modeRebate = r.sumRebate = {};
        // Message 84 if premiums would be paid for longer than the policy runs; 0 lets the rider
        // pass.
        r.checkPpt = [](const RiderYears& y) { return y.ppt > y.policyTerm ? 84 : 0; };
    });
}

void ChargeOnceAYear(Unit& u, Money firstYear, Money later)
{
    u.order = Unit::PremiumsFirst;
    u.topUp = {{{}, 98.75}};
    u.allocationTax = Unit::NoTax;
    u.admin = {{{.count = {INT_MIN, 0}}, firstYear}, {{}, later}};
    u.adminGrowth = u.frozenGrowth = 0;
    u.adminTaxed = false;
    u.fundCharge = {};
    u.risk = Unit::WholeSum;
    u.lapse = u.discontinued = {};
    u.surrenderCharge = {};
}

Money FirstYearsCharge(const TPolicyDetail& policy, int year)
{
    // A sum of 6,00,000 costs 600 and one of 25,00,000 stops at 1,000. From year 2 on the charge
    // is zero.
    return year == 0 || year == 1 ? std::min(policy.SumAssured / 1'000, Money(1'000)) : Money();
}

void EndAfterRevivalPeriod(Unit& u, Base premium)
{
    const Years early{INT_MIN, 2};
    u.lapse = {{{.count = early}, {.days = -1, .months = 1}}};
    u.discontinued = {{{.count = early}, {.days = -1, .months = 24}}};
    // Counts up to 2 are the first three years, so the floor starts at 3, in step with the lock-in
    // below.
    u.leastFund = {{{.count = {3, INT_MAX}}, {1, premium}}};
    u.lockInYears = 3;
    u.discontinuedAfterLockIn = true;
    u.whenLapsed = Unit::AdminOnly;
    u.frozenGrowth = 0;
    u.surrenderCharge = {};
    u.allocationTax = Unit::CancelsUnits;
    u.admin = {{{.count = {INT_MIN, 0}}, 60}, {{.count = {1, INT_MAX}}, 20}};
    u.adminGrowth = 3;
    u.adminTaxed = true;
    u.fundCharge = {};
}

}
