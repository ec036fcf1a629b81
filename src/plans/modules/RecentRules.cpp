/*
 * Helpers that several plans can apply to their traits: a bonus table, entry ages, the start of
 * risk and the waiver rider.
 */
#include "plans/modules/RecentRules.h"
#include "plans/premium/RiderYears.h"

namespace plans {

Rates IllustratedFinalBonus(int lastYear)
{
    Rates rates;
    // The 21 rates belong to years 15 to 35. Once year passes lastYear it stops growing, so the
    // remaining rates are skipped; a lastYear under 15 gives an empty table.
    for (int year = 15; const int rate : {5, 5, 10, 15, 20, 25, 30, 45, 65, 75, 100, 125, 150, 175, 200, 240, 280, 320, 360, 400, 440})
        if (year <= lastYear) rates.push_back({{.yearsInForce = Only(year++)}, rate});
    return rates;
}

void TakesAges(PlanTraits& t, Years ages, int message)
{
    t.entryAge = {{"", Of::LastBirthday, Is::BelowOrUnknown, {ages.from}}, {"", Of::NearestBirthday, Is::Above, {ages.to}}};
    const auto ofAge = [](const Check& check) { return check.what == Of::LastBirthday || check.what == Of::NearestBirthday; };
    // Drops groups made of age checks alone, so old limits don't linger. The test for empty lines
    // matters: all_of is true for an empty list and would remove the Ask groups.
    std::erase_if(t.policyChecks, [&](const Group& group) { return !group.lines.empty() && std::ranges::all_of(group.lines, ofAge); });
    t.policyChecks.push_back(
        {.lines = {{message, Of::LastBirthday, Is::BelowOrUnknown, {ages.from}}, {message, Of::NearestBirthday, Is::Above, {ages.to}}}});
}

Table<RiskStart> RiskAfterTwoYears() { return {{{.age = {0, 7}}, {.untilAge = 8, .years = 2}}}; }

void WaivesPremiums(PlanTraits& t, int ratePlan, YearsRule offered)
{
    t.ForRider(premiumWaiver, [&](RiderRow& r) {
        r.ratePlan = ratePlan;
        r.checkAge = years::CheckProposer;
        r.checkTerm = r.checkPpt = years::CheckWaivedWhilePaying;
        r.offeredTerm = r.offeredPpt = offered;
    });
}

}
