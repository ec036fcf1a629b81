#pragma once
#include "plans/Check.h"
#include <array>

namespace plans {

struct Grace {    // after the first unpaid premium: the months, for as many days at least, and then the days
    int days = 0, months = 0, leastDays = 0;
};

// The account of a unit-linked plan: premiums buy units, charges cancel them month by month. Policy years count from 0 here.
struct Unit {
    // PremiumsFirst: and charges change once a year. TopUpsLast: after the month's charges, which go on while there are units
    enum Order { MonthByMonth, LockInFirst, PremiumsFirst, TopUpsLast } order = MonthByMonth;

    // What buys units, in percent, by policy year (count), mode, premium paying term and premium (sum)
    Rates allocated{}, topUp{};
    bool byInstalment = false;             // the bands speak of the instalment, else of the yearly premium
    unsigned stepOfYear = AnyMode & ~E;    // modes whose premiumStep and `sought` speak of it too
    bool topUpTaxed = true;
    // The tax on the part that buys none cancels units, is kept back with it, or is only listed.
    enum AllocationTax { CancelsUnits, KeptBack, OnlyListed, NoTax } allocationTax = CancelsUnits;

    // Charges
    Rates admin{};          // rupees a month by policy year (count)
    Money adminGrowth{};    // percent a year, from the year on in which the line begins
    bool adminTaxed = true;
    Rates fundCharge{};                                            // percent a year by fund (option)
    Money guaranteeCharge{};                                       // percent a year on top
    enum Risk { AtRisk, WholeSum, DeathBenefit } risk = AtRisk;    // what mortality is charged on. WholeSum: paid beside the fund
    bool allChargesAtRisk = false;                                 // the sum at risk counts the tax on all charges, else on riders alone
    bool premiumsToCome = false;                                   // are part of the whole sum; death pays both, and the fund goes on
    bool atEntryAge = false;                                       // riders and mortality, whatever the age has become
    enum Idle { NoCharges, AdminOnly, AllCharges } whenLapsed = NoCharges;
    int coverStaysYears = 0;    // while premiums stopped within these years, the policy is charged until it is discontinued

    // The price of a unit
    enum Price { Yearly, Monthly, History } price = Yearly;    // how it grows; History: as recorded, then yearly
    Money growthStopped{};                                     // percent a year, two months after premiums stop; 0: as before
    bool bestOfFirstSeven = false;                             // of the recorded prices, at maturity
    int growthBeforeStart = 0;                                 // years for a date before the start: 0 or -1

    // When premiums stop: by mode and years paid (count)
    Table<Grace> lapse{};              // no line: never; a death claim then goes by the status that all plans share
    Table<Grace> discontinued{};       // no line: never, or when the fund falls below...
    Table<Amount> leastFund{};         // by years paid (count)
    int lockInYears = 5;               // a discontinued fund is paid out after them
    bool discontinuedAfterLockIn{};    // not before
    Money frozenGrowth{};              // percent a year until then

    struct Charge {
        Money percent{}, most{};
    };
    Table<Charge> surrenderCharge{};    // by policy year (count, from 1) and yearly premium (sum); percent of that premium
    Rates surrendered{};                // percent of the fund by months paid (count), of a single premium by months gone; none: all
    bool sumWithoutFund = false;        // is paid on death too when the fund is empty

    struct {
        int fromAge = 18, afterYears = 5, yearsPaid = 5;
        Table<Amount> stays{};      // in the fund at least, by premium (sum) and years paid (count), and...
        Rates staysPercent{};       // of its value, by years paid (count)
        Money least{}, charge{};    // below it none; rupees for each, before tax
    } withdrawal{};

    enum MostTopUp { NoTopUp, AnyTopUp, ShareOfPremiums, PremiumsOfTerm } mostTopUp = NoTopUp;    // GetFundValueAdjustment
    Money topUpPercent = 100;                                                                     // that share of the premiums paid
    int topUpEndsBefore = 0;                                                                      // years before the end
};

// In the first four policy years, for yearly premiums up to 25,000 and for others.
Table<Unit::Charge> SurrenderCharges(const std::array<Unit::Charge, 4>& small, const std::array<Unit::Charge, 4>& large);

struct UnitTraits {
    bool unitLinked = false;                                        // IsUnitLinked
    bool fundDetails = true;                                        // RequiresFundDetails: a fund can be chosen
    bool stopPremium = false, topUp = false, withdrawal = false;    // AllowsStopPremium, AllowsTopUp, AllowsPartialWithdrawal
    int mortalityPlan = 0, riderChargePlan = 0;                     // whose rates the monthly charges take; 0: riders have none
    Unit unit{};
};

}
