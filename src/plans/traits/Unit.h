#pragma once
#include "plans/underwriting/Check.h"

namespace plans {

struct Grace {    // after the first unpaid premium: the months, for as many days at least, and then the days
    int days = 0, months = 0, leastDays = 0;
};

// The account of a unit-linked plan: premiums buy units, charges cancel them month by month. Policy years count from 0 here.
struct Unit {
    // What buys units, in percent, by policy year (count), mode, premium paying term and premium (sum)
    Rates allocated{}, topUp{};
    bool byInstalment = false;    // the bands speak of the instalment, else of the yearly premium
    unsigned stepOfYear = 0;      // modes whose premiumStep and `sought` speak of the yearly premium
    // The tax on the part that buys none cancels units, is kept back with it, or is only listed.
    enum AllocationTax { CancelsUnits, KeptBack, OnlyListed, NoTax } allocationTax = CancelsUnits;
    enum { Once, ListedAgain, TakenAgain } ofSinglePremium = Once;    // that part, in the second year

    // MonthByMonth: top-ups count on the policy's monthly dates only. TopUpsLast: on any day, after the month's charges and free of tax.
    // YearByYear: all that is paid buys its units first, and the charges are worked out once a year.
    enum Order { MonthByMonth, TopUpsLast, YearByYear } order = MonthByMonth;
    bool longFebruary = false;    // a policy of the 29th or later is priced and charged on the 30th day of it, in March

    // Charges
    Rates admin{};          // rupees a month by policy year (count)
    Money adminGrowth{};    // percent a year, from the year on in which the line begins
    bool adminTaxed = true;
    bool setUpCharges = false;    // in the first two years: 1 ‰ of the sum assured, 1,000 at most, and 0.1 ‰ of it or of all premiums
    Rates fundCharge{};           // percent a year by fund (option)
    Money guaranteeCharge{};      // percent a year on top
    enum Risk { AtRisk, WholeSum, DeathBenefit } risk = AtRisk;    // what mortality is charged on. WholeSum: paid beside the fund
    bool allChargesAtRisk = false;                                 // the sum at risk counts the tax on all charges, else on riders alone
    bool premiumsToCome = false;                                   // are part of the whole sum; death pays both, and the fund goes on
    bool atEntryAge = false;                                       // riders and mortality, whatever the age has become
    bool sumWithoutFund = false;                                   // is paid on death too when the fund is empty

    // The price of a unit
    enum Price { Yearly, Monthly, History } price = Yearly;    // how it grows; History: as recorded, then yearly
    Money growthStopped{};                                     // Monthly: percent a year, two months after premiums stop
    bool bestOfFirstSeven = false;                             // of the recorded prices, at maturity
    int growthBeforeStart = 0;                                 // years for a date before the start: 0 or -1

    // When premiums stop: by mode and years paid (count)
    Table<Grace> lapse{};    // no line: never; a death claim then goes by the status that all plans share
    enum Idle { NoCharges, AdminOnly, AllCharges } whenLapsed = NoCharges;
    int coverStaysYears = 0;        // while premiums stopped within these years, the policy is charged until it is discontinued
    Table<Grace> discontinued{};    // no line: never
    int keptYears = 0;              // and not within so many policy years
    Table<Amount> leastFund{};      // below it a policy in arrears is discontinued too
    bool endsAnyTime = false;       // also one that is not in arrears, or whose term is over
    enum End { AfterMonth, BeforeMonth, GoesOn } account = AfterMonth;    // when that of a discontinued policy ends
    int lockInYears = 0;                                                  // its fund is paid out after them; 0: it stays
    Money frozenGrowth{};                                                 // percent a year in the first five years

    struct Charge {
        Money percent{}, most{};
    };
    Table<Charge> surrenderCharge{};    // by policy year (count, from 1) and yearly premium (sum); percent of that premium
    Rates surrendered{};                // percent of the fund by months paid (count), of a single premium by months gone; none: all

    struct {
        int fromAge = 18, afterYears = 3, yearsPaid = 3;
        Table<Amount> stays{};      // in the fund at least, by premium (sum) and years paid (count), and...
        Rates staysPercent{};       // of its value, by years paid (count)
        Money least{}, charge{};    // below it none; rupees for each, before tax
    } withdrawal{};

    // GetFundValueAdjustment. RestOfShare: less the top-ups so far
    enum MostTopUp { NoTopUp, AnyTopUp, ShareOfPremiums, RestOfShare, PremiumsOfTerm } mostTopUp = NoTopUp;
    Money topUpPercent = 100;    // that share of the premiums paid
    int topUpEndsBefore = 0;     // years before the end; 0: never

    // The charges of a year as illustrations list them: GetULIPMaturityAddition
    enum Months { UntilLapsed, UnlessLapsedAtStart, EvenIfLapsed };
    struct {
        Months accident = UntilLapsed, illness = UntilLapsed, mortality = UntilLapsed;
        Table<Grace> lapse{};               // in a plan that has none otherwise
        bool allocationOnAnyDay = false;    // else on due dates
        bool adminAfterTerm = true;
        bool taxOnUnpaid = true;    // the first unpaid premium adds the tax on its allocation charge to the sum at risk
    } listed{};
};

struct UnitTraits {
    bool unitLinked = false;                                        // IsUnitLinked
    bool fundDetails = true;                                        // RequiresFundDetails: a fund can be chosen
    bool stopPremium = false, topUp = false, withdrawal = false;    // AllowsStopPremium, AllowsTopUp, AllowsPartialWithdrawal
    int mortalityPlan = 0, riderChargePlan = 0;                     // whose rates the monthly charges take; 0: riders have none
    Unit unit{};
};

}
