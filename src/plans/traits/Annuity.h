#pragma once
#include "plans/When.h"
#include <optional>

namespace plans {

// Premiums build up a price, which buys an annuity at vesting.
struct AnnuityTraits {
    int pricePlan = 0;    // The plan whose premium rates by price are read.
    struct {
        bool entryAge = false, deferment = true, band = true;
    } priceKey{};            // what their rows are found by
    bool insured = false;    // Death before vesting pays the sum assured as in other plans, not the price built up so far.

    int annuityPlan = 0;                // FRatePlanNo: the plan whose annuity rates, options and modes hold.
    Rates fixedAnnuity{};               // ‰ by annuity mode, in place of the tariff's.
    unsigned annuityModes = AnyMode;    // Those of the modes that are offered.
    QString usualMode = "M";            // A new line begins with it.
    int payingYears = 0;                // 0: It is paid for life.
    enum {
        LastBirthday,
        VestingAge,
        NearestRated
    } rateAge = LastBirthday;                    // at vesting, by which CalcAnnuityWithWorking finds the rate; NearestRated: of `rateAges`
    Years rateAges{40, 79};                      // CalcAnnuityByMode has rates for these ages; others take the nearest.
    Rates incentive{};                           // ‰ by deferment, date, annuity mode and price: GetAnnuityLargeSumIncentive
    std::optional<Rates> borrowedIncentive{};    // CalcAnnuityWithWorking adds these in place of it.
    bool borrowsByMode = false;                  // So does CalcAnnuityByMode.
    Money divisor = 1000;                        // The working line prints 1000 whatever it is.
    bool bonusAmountLine = false;                // the working has one line for the bonus, and names the annuity
    Rates mostInstalment{};                      // The largest instalment, by annuity mode.
    Money commutation{};                         // GetMaxCommutationPercent.

    // Lists of annuity options; 0 stands for all.
    Table<int> guaranteedYears{};
    bool guaranteedFromFirst = true;    // They count from the first instalment, not from vesting.
    std::vector<int> growing{};         // These grow by 3 % of the first annuity a year.
    std::vector<int> priceBack{};       // These pay the price back on death.
    int priceBackToAge = 99;
    bool priceBackAlone = false;      // What it has earned isn't paid with it.
    std::vector<int> priceAt100{};    // These end at age 100 and pay the price then.
    int lastAge = 99;                 // The others end after this age.
};

inline bool Among(const std::vector<int>& options, int option)
{
    return std::ranges::any_of(options, [&](int one) { return !one || one == option; });
}

}
