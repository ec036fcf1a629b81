#pragma once
#include "plans/PlanTraits.h"
#include "plans/premium/RiderYears.h"
#include <array>

// What several unit-linked plans have in common.
namespace plans {

constexpr Range<Money> NoSum{0, 0}, WithSum{Above(0), Most};    // a pension may leave its sum assured out
inline const Dates Before2010 = Before({2010, 1, 1}), Since2010 = Since({2010, 1, 1});

// With the annuity options and rates of plan 189, and top-ups of any amount.
PlanTraits FundPension(int planNo);

std::vector<Refusal> OldestAtEntry(int age);    // nearest birthday
void WithoutAccidentCover(PlanTraits& t);

// Critical illness is charged from the fund, at rates by age alone.
void ChargeIllness(PlanTraits& t, int ratePlan);
// At those of plan 180, without rebates, for ten years at least and so many at most.
template<int longest> void ChargeIllnessUpTo(PlanTraits& t)
{
    ChargeIllness(t, 180);
    t.ForRider(criticalIllness, [](RiderRow& r) {
        r.modeRebate = r.sumRebate = {};
        r.offeredTerm = r.offeredPpt = years::TermUntil60<longest>;
        r.checkTerm = [](const RiderYears& y) { return years::Within(y.term, 10, longest) ? 0 : 135; };
        r.checkPpt = [](const RiderYears& y) { return y.ppt > y.policyTerm ? 84 : 0; };
    });
}

// The first plans tax neither the monthly fee nor what they keep back of a premium.
void TaxRisksOnly(Unit& u);
// The rules of 2005: charges are worked out once a year, and mortality on the whole sum assured.
void ChargeOnceAYear(Unit& u, Money firstYear, Money later);

// A month's grace in the first three years; later a policy doesn't lapse.
Table<Grace> LapseInFirstYears();
// The rules of 2008: two years to revive a policy that lapses in its first three, which pays only its administration meanwhile. Later
// it ends when the fund falls below a premium.
void EndAfterRevivalPeriod(Unit& u, Base premium);

// The rules of 2010: nothing is paid out for five years. A policy in arrears is discontinued; its fund is charged for that and grows at
// a fixed rate until then.
void LockInForFiveYears(PlanTraits& t);
// In the first four policy years, for yearly premiums up to 25,000 and for others.
Table<Unit::Charge> SurrenderCharges(const std::array<Unit::Charge, 4>& small, const std::array<Unit::Charge, 4>& large);

}
