#pragma once
#include "plans/When.h"

namespace plans {

// The account of a unit-linked plan: premiums buy units, charges cancel them month by month.
struct Unit {
    Rates allocated{}, topUp{};    // percent that buys units, by policy year (count), mode and premium (sum)
    Rates admin{};                 // rupees a month by policy year (count)
    Money adminGrowth{};           // percent a year from the second year on
    enum Risk { AtRisk, WholeSum, DeathBenefit };
    Risk risk = AtRisk;             // what mortality is charged on
    bool premiumsToCome = false;    // which are part of the sum at risk
    bool mortalityAtEntryAge = false;
    Rates fundCharge{};         // percent a year by fund (option)
    Money guaranteeCharge{};    // percent a year on top
    enum Price { Yearly, Monthly, History };
    Price price = Yearly;             // how the price grows; History: as recorded, then yearly
    Money growthStopped{};            // percent a year after premiums stop; 0: as before
    bool bestOfFirstSeven = false;    // at maturity
    int growthBeforeStart = 0;        // power of the growth for a date before the start: 0 or -1
    Table<int> graceDays{};           // until discontinued, by mode; no line holds: never
    int graceYears = 0;               // counted in years instead
    Money frozenGrowth{};             // percent a year of a discontinued fund
    int lockInYears = 5;
    struct Charge {
        Money percent{}, most{};
    };
    Table<Charge> surrenderCharge{};    // by policy year (count) and yearly premium (sum)
    struct {
        int fromAge = 18, afterYears = 5;
        Money stays{}, staysAnnual = 2, percent{};
    } withdrawal{};    // rupees or yearly premiums stay; P: percent
    enum MostTopUp { NoTopUp, AnyTopUp, ShareOfPremiums, PremiumsOfTerm };
    MostTopUp mostTopUp = NoTopUp;    // GetFundValueAdjustment
    Money topUpPercent = 100;
    int topUpEndsBefore = 0;    // years before the end
    enum Order { MonthByMonth, PremiumsFirst, LockInFirst };
    Order order = MonthByMonth;
};

struct UnitTraits {
    bool unitLinked = false;                                        // IsUnitLinked
    bool fundDetails = true;                                        // RequiresFundDetails: a fund can be chosen
    bool stopPremium = false, topUp = false, withdrawal = false;    // AllowsStopPremium, AllowsTopUp, AllowsPartialWithdrawal
    int mortalityPlan = 0, riderChargePlan = 0;                     // whose rates the monthly charges take
    Unit unit{};
};

// Plans that are sold by the sum paid at maturity; the policy's sum follows from it.
struct MaturitySum {
    int term = 0, ppt = 0;                      // of the rate row between them
    Money step = 5'000, least{}, freeUpTo{};    // sums up to there are any whole rupees
    enum Rounding { Nearest, HalfDown };
    Rounding rounding = HalfDown, forPremium = Nearest;
    int loyaltyAfter = 5;    // death in the years before pays the sum alone
};

}
