#pragma once
#include "plans/When.h"
#include <optional>

namespace plans {

// Premiums build up a price, which buys an annuity at vesting.
struct AnnuityTraits {
    int pricePlan = 0;    // whose premium rates by price
    struct {
        bool entryAge = false, deferment = true, band = true;
    } priceKey{};            // what their rows are found by
    bool insured = false;    // death before vesting pays the sum assured as in other plans; else the price built up so far

    int annuityPlan = 0;                // FRatePlanNo: whose annuity rates, options and modes
    Rates fixedAnnuity{};               // ‰ by annuity mode, in place of the tariff's
    unsigned annuityModes = AnyMode;    // offered of those
    QString usualMode = "M";            // that a new line begins with
    int payingYears = 0;                // 0: for life
    enum {
        LastBirthday,
        VestingAge,
        NearestRated
    } rateAge = LastBirthday;                    // at vesting, by which CalcAnnuityWithWorking finds the rate; NearestRated: of `rateAges`
    Years rateAges{40, 79};                      // that CalcAnnuityByMode has rates for; others take the nearest
    Rates incentive{};                           // ‰ by deferment (count), date, annuity mode and price: GetAnnuityLargeSumIncentive
    std::optional<Rates> borrowedIncentive{};    // what CalcAnnuityWithWorking adds in place of it
    bool borrowsByMode = false;                  // and CalcAnnuityByMode
    Money divisor = 1000;                        // the working line prints 1000 all the same
    bool bonusAmountLine = false;                // the working has one line for the bonus, and names the annuity
    Rates mostInstalment{};                      // by annuity mode
    Money commutation{};                         // percent: GetMaxCommutationPercent

    // Annuity options; 0 stands for all
    Table<int> guaranteedYears{};
    bool guaranteedFromFirst = true;    // counted from the first instalment, else from vesting
    std::vector<int> growing{};         // by 3 % of the first annuity a year
    std::vector<int> priceBack{};       // on death
    int priceBackToAge = 99;
    bool priceBackAlone = false;      // without what it has earned
    std::vector<int> priceAt100{};    // at age 100, when they end
    int lastAge = 99;                 // of the others
};

inline bool Among(const std::vector<int>& options, int option)
{
    return std::ranges::any_of(options, [&](int one) { return !one || one == option; });
}

}
