#pragma once
#include "plans/When.h"

namespace plans {

struct AnnuityTraits {
    int annuityPlan = 0;    // FRatePlanNo: whose annuity rates, options and modes
    int pricePlan = 0;      // whose premium rates by purchase price
    struct {
        bool entryAge = false, deferment = true, band = true;
    } priceKey{};                     // what their rows are found by
    int incentivePlan = 0;            // whose large-sum table CalcAnnuityWithWorking takes
    bool incentiveByMode = false;     // CalcAnnuityByMode takes it too
    Rates incentive{};                // ‰ by deferment (count), date, annuity mode and price: GetAnnuityLargeSumIncentive
    Table<int> guaranteedYears{};     // by option
    std::vector<int> growing{};       // options that grow by 3 % of the first annuity a year
    std::vector<int> priceBack{};     // options that pay the price back on death
    std::vector<int> priceAt100{};    // and at age 100
    bool endsAt100 = true;
    Money divisor = 1000;      // the working line prints 1000 all the same
    Rates fixedAnnuity{};      // ‰ by annuity mode, in place of the tariff's
    Rates mostInstalment{};    // by annuity mode
    Money commutation{};       // percent: GetMaxCommutationPercent
};

}
