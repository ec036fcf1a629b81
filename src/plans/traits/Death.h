#pragma once
#include "plans/traits/Bonus.h"

namespace plans {

struct Death {
    Money sumPercent = 100, timesAnnual{};                     // the larger of percent of the sum and so many yearly premiums
    Money premiumsPercent{};                                   // at least so much of the premiums paid
    enum { OnLarger, OnSum, Unused } planFactor = OnLarger;    // what the plan row's death factor multiplies
    unsigned parts = WithBonus | WithFinalBonus | WithAdditions | WithLoyalty | WithAccident | WithTermRider | WithNewTermRider;
    bool rounded = false;
    Rates yearly{};    // percent of the sum by policy year (count)
    enum { Added, Factor } yearlyIs = Added;
    bool accidentWhilePaying = false;    // CalcDeathClaimValueAlt: no accident sum after the premium paying term
    Money interestBeforeRisk{};          // percent on the premiums given back when death comes before the risk starts
    bool premiumsBeforeRisk = false;     // whether they are given back
    enum Pay { PaidUpValue, Nothing, SurrenderValue, PaidUpAndLoyalty, ProRata };
    Pay lapsed = PaidUpValue, reduced = PaidUpValue;
};

// Cover after the end: GetExtendedCoverYears.
struct AfterTerm {
    enum Form { None, Years, HalfTerm, ToAge100 };
    Form form = None;
    int years = 0;
    Rates percent{};    // of the sum, by term
    bool lastDayCounts = false;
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
    bool rounded = false;
    // GetBenefitSATotal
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
