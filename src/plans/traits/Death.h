#pragma once
#include "plans/traits/Bonus.h"

namespace plans {

struct Death {
    Money sumPercent = 100, timesAnnual{};                     // The larger of this percent of the sum and so many yearly premiums.
    Money premiumsPercent{};                                   // At least so much of the premiums paid comes back.
    enum { OnLarger, OnSum, Unused } planFactor = OnLarger;    // What the plan row's death factor multiplies.
    unsigned parts = WithBonus | WithFinalBonus | WithAdditions | WithLoyalty | WithAccident | WithTermRider | WithNewTermRider;
    enum { Completed, Begun, Paid } loyaltyYears = Completed;    // Paid: begun ones, up to the first unpaid premium.
    // Which death claims hold the accident sum once premiums have ended: both, CalcDeathClaimValue alone, or none.
    enum { Throughout, InFirst, WhilePaying } accident = Throughout;
    bool accidentFactor = false;                // The plan row's accident factor multiplies that sum.
    bool riderOfAnyLife = false;                // Term riders on other lives count too, not only on the holder's.
    Rates yearly{};                             // Percent by policy year.
    enum { Added, Factor } yearlyIs = Added;    // Added: of the sum assured. Factor: the sum on death is multiplied by it.
    bool rounded = false;
    // What a lapsed policy (L) and a reduced one (R) pay. PaidUpCover: the paid-up value, whatever was paid out. SurrenderValue: from the third
    // year on; where the risk had started before the premiums stopped, or starts for a reduced policy, the paid-up value.
    enum Pay { PaidUpValue, PaidUpCover, PaidUpAndLoyalty, SurrenderValue, ProRata, Full, Nothing };
    Pay lapsed = PaidUpValue, reduced = PaidUpValue;
    // Before the risk starts the premiums come back.
    Money interestBeforeRisk{};         // They bear so many percent a year.
    bool premiumsAsPaid = false;        // The policy's own premium counts, not what the sum assured alone costs.
    bool bonusOnlyWhilePaid = false;    // A lapsed or paid-up policy earns no bonus after its first unpaid premium.
    bool restAsInLife = false;          // Later payouts and the maturity follow the claim, as if the holder were alive.
};

// Cover after the end: GetExtendedCoverYears.
struct AfterTerm {
    enum Form { None, Years, HalfTerm, ToAge100 };
    Form form = None;
    int years = 0;
    Rates percent{};                                                  // Percent of the sum, by term.
    enum { DayBefore, LastDay, YearBefore } coveredTo = DayBefore;    // Counted from the last anniversary.
};

// When the risk of a child's life starts (GetBonusCalcDate): by entry age, to an age or after so many years.
struct RiskStart {
    int untilAge = 0, years = 0;    // With both, what comes first holds.
    int daysLess = 0;
};

struct Vesting {
    enum Form { None, AtAge, EndOfTerm, Start };
    Form form = None;
    int age = 0;
    bool onBirthday = false, nearBirthday = false;    // Else it is on the anniversary. `nearBirthday` says how the entry age is reckoned.
    int leastYears = 0;
};

// The cover that medical requirements count: GetBenefitSA and GetBenefitSATotal.
struct BenefitSum {
    enum Of { Sum, Premium, SumLessPremium };
    Of of = Sum;
    Money percent = 100;
    int dividedBy = 1;
    bool rounded = false;
    // GetBenefitSATotal
    bool inTotal = true;        // The total counts it.
    bool lessPremium = true;    // One that is paid for five years at most counts less its premium.
    bool withRiders = true;     // Term riders are added.
};

struct DeathTraits {
    Death death{};
    AfterTerm afterTerm{};
    Table<RiskStart> riskStart{};    // Where no line holds, it starts at commencement.
    enum { LastBirthday, NearestBirthday, PlanBirthday } riskAge = LastBirthday;
    Vesting vesting{};    // GetVestingDate, GetVestingAge
    BenefitSum benefitSum{};
};

}
