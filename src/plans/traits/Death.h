#pragma once
#include "plans/traits/Bonus.h"

namespace plans {

struct Death {
    Money sumPercent = 100, timesAnnual{};                     // the larger of percent of the sum and so many yearly premiums
    Money premiumsPercent{};                                   // at least so much of the premiums paid
    enum { OnLarger, OnSum, Unused } planFactor = OnLarger;    // what the plan row's death factor multiplies
    unsigned parts = WithBonus | WithFinalBonus | WithAdditions | WithLoyalty | WithAccident | WithTermRider | WithNewTermRider;
    enum { Completed, Begun, Paid } loyaltyYears = Completed;           // Paid: begun ones, up to the first unpaid premium
    enum { Throughout, InFirst, WhilePaying } accident = Throughout;    // once premiums end: in both figures, not in the second, in none
    bool accidentFactor = false;                                        // the plan row's multiplies the accident sum
    bool riderOfAnyLife = false;                                        // else of the holder's only
    Rates yearly{};                                                     // percent by policy year (count)
    enum { Added, Factor } yearlyIs = Added;                            // of the sum assured; what the sum on death is multiplied by
    bool rounded = false;
    // What a lapsed policy (L) and a reduced one (R) pay. PaidUpCover: the paid-up value, whatever was paid out. SurrenderValue: from the third
    // year on; once the risk had started, the paid-up value.
    enum Pay { PaidUpValue, PaidUpCover, PaidUpAndLoyalty, SurrenderValue, ProRata, Full, Nothing };
    Pay lapsed = PaidUpValue, reduced = PaidUpValue;
    // Before the risk starts the premiums come back.
    Money interestBeforeRisk{};         // percent a year
    bool premiumsAsPaid = false;        // the policy's own, else what the sum assured alone costs
    bool bonusOnlyWhilePaid = false;    // A lapsed or paid-up policy earns no bonus after its first unpaid premium.
};

// Cover after the end: GetExtendedCoverYears.
struct AfterTerm {
    enum Form { None, Years, HalfTerm, ToAge100 };
    Form form = None;
    int years = 0;
    Rates percent{};                                                  // of the sum, by term
    enum { DayBefore, LastDay, YearBefore } coveredTo = DayBefore;    // of the last anniversary
};

// When the risk of a child's life starts (GetBonusCalcDate): by entry age, to an age or after so many years.
struct RiskStart {
    int untilAge = 0, years = 0;    // both: what comes first
    int daysLess = 0;
};

struct Vesting {
    enum Form { None, AtAge, EndOfTerm, Start };
    Form form = None;
    int age = 0;
    bool onBirthday = false, nearBirthday = false;    // else on the anniversary; how the entry age is reckoned
    int leastYears = 0;
};

struct BenefitSum {    // GetBenefitSA, GetBenefitSATotal: the cover that medical requirements count
    enum Of { Sum, Premium, SumLessPremium };
    Of of = Sum;
    Money percent = 100;
    int dividedBy = 1;
    bool rounded = false;
    // GetBenefitSATotal
    bool inTotal = true;        // false: nothing
    bool lessPremium = true;    // where it is paid for five years at most
    bool withRiders = true;     // plus the term riders
};

struct DeathTraits {
    Death death{};
    AfterTerm afterTerm{};
    Table<RiskStart> riskStart{};    // no line holds: at commencement
    enum { LastBirthday, NearestBirthday, PlanBirthday } riskAge = LastBirthday;
    Vesting vesting{};    // GetMaturityDate, GetVestingAge
    BenefitSum benefitSum{};
};

}
