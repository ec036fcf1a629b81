#pragma once
#include "plans/underwriting/Check.h"

namespace plans {

// After the first unpaid premium: the months, which have so many days at least, and then the days.
struct Grace {
    int days = 0, months = 0, leastDays = 0;
};

// The account of a unit-linked plan: premiums buy units, charges cancel them month by month.
struct Unit {
    // What buys units, in percent, by policy year, mode, premium paying term and premium (sum).
    Rates allocated{}, topUp{};
    bool byInstalment = false;    // The bands speak of the instalment, not of the yearly premium.
    unsigned stepOfYear = 0;      // In these modes premiumStep and `sought` speak of the yearly premium.
    // The tax on the part that buys none cancels units, is kept back with it, or is only listed.
    enum AllocationTax { CancelsUnits, KeptBack, OnlyListed, NoTax } allocationTax = CancelsUnits;
    enum { Once, ListedAgain, TakenAgain } ofSinglePremium = Once;    // Whether the second year has that part once more.

    // MonthByMonth: top-ups count on the policy's monthly dates only. TopUpsLast: on any day, after the month's charges and free of tax.
    // YearByYear: all that is paid buys its units first, and the charges are worked out once a year.
    enum Order { MonthByMonth, TopUpsLast, YearByYear } order = MonthByMonth;
    bool longFebruary = false;    // A policy of the 29th or later is priced and charged on the 30th day from 1 February, in March.

    // Charges
    Rates admin{};          // Rupees a month by policy year.
    Money adminGrowth{};    // Percent a year, from the year on in which the line begins.
    bool adminTaxed = true;
    // In the first two years 1 ‰ of the sum assured is charged, 1,000 at most, and 0.1 ‰ of it or of all premiums.
    bool setUpCharges = false;
    Rates fundCharge{};         // percent a year by fund
    Money guaranteeCharge{};    // percent a year on top
    // What mortality is charged on. WholeSum: the sum assured, which is paid beside the fund.
    enum Risk { AtRisk, WholeSum, DeathBenefit } risk = AtRisk;
    bool allChargesAtRisk = false;    // The sum at risk counts the tax on all charges, not on riders alone.
    bool premiumsToCome = false;      // Unpaid premiums are part of the whole sum. Death pays both, and the fund goes on.
    bool atEntryAge = false;          // Riders and mortality are charged by the age at entry.
    bool sumWithoutFund = false;      // Death pays the sum assured also when the fund is empty.

    // The price of a unit
    enum Price { Yearly, Monthly, History } price = Yearly;    // How it grows. History: as recorded, then yearly.
    Money growthStopped{};                                     // Monthly: percent a year, two months after premiums stop
    bool bestOfFirstSeven = false;                             // Maturity takes the best recorded price of the first seven years.
    int growthBeforeStart = 0;                                 // The years that count for a date before the start: 0 or -1.

    // When premiums stop: by mode and years paid
    // Where no line holds, it never lapses, and a death claim goes by the status that all plans share.
    Table<Grace> lapse{};
    enum Idle { NoCharges, AdminOnly, AllCharges } whenLapsed = NoCharges;
    int coverStaysYears = 0;        // If premiums stopped within so many years, the policy is charged until it is discontinued.
    Table<Grace> discontinued{};    // Where no line holds, it never is.
    int keptYears = 0;              // Nor is it within so many policy years.
    Table<Amount> leastFund{};      // A policy in arrears whose fund is smaller is discontinued too.
    bool endsAnyTime = false;       // So is one that is not in arrears, or whose term is over.
    enum End { AfterMonth, BeforeMonth, GoesOn } account = AfterMonth;    // When the account of a discontinued policy ends.
    int lockInYears = 0;                                                  // Its fund is paid out after so many years; with 0 it stays.
    Money frozenGrowth{};                                                 // Its growth in the first five years, in percent a year.

    struct Charge {
        Money percent{}, most{};
    };
    Table<Charge> surrenderCharge{};    // Percent of the yearly premium (sum), by that premium and policy year.
    // Percent of the fund by months paid, of a single premium by months gone. Where no line holds, all is paid.
    Rates surrendered{};

    struct {
        int fromAge = 18, afterYears = 3, yearsPaid = 3;
        Table<Amount> stays{};      // So much stays in the fund at least, by premium (sum) and years paid.
        Rates staysPercent{};       // So does this part of its value, by years paid.
        Money least{}, charge{};    // Less than `least` can't be withdrawn. Each withdrawal costs so many rupees, before tax.
    } withdrawal{};

    // GetMaxTopUps. RestOfShare: what the top-ups so far have left of the share.
    enum MostTopUp { NoTopUp, AnyTopUp, ShareOfPremiums, RestOfShare, PremiumsOfTerm } mostTopUp = NoTopUp;
    Money topUpPercent = 100;    // The share of the premiums paid.
    int topUpEndsBefore = 0;     // Top-ups end so many years before the end; with 0 they never do.

    // The charges of a year as illustrations list them: GetUnitCharge
    enum Months { UntilLapsed, UnlessLapsedAtStart, EvenIfLapsed };
    struct {
        Months accident = UntilLapsed, illness = UntilLapsed, mortality = UntilLapsed;
        Table<Grace> lapse{};               // For a plan that has none otherwise.
        bool allocationOnAnyDay = false;    // Allocation is charged on any day, not on due dates alone.
        bool adminAfterTerm = true;
        bool taxOnUnpaid = true;    // The first unpaid premium adds the tax on its allocation charge to the sum at risk.
    } listed{};
};

struct UnitTraits {
    bool unitLinked = false;                                        // IsUnitLinked
    bool fundDetails = true;                                        // RequiresFundDetails: a fund can be chosen
    bool stopPremium = false, topUp = false, withdrawal = false;    // AllowsStopPremium, AllowsTopUp, AllowsPartialWithdrawal
    int mortalityPlan = 0, riderChargePlan = 0;                     // The plans whose rates the monthly charges take. 0: riders cost nothing.
    Unit unit{};
};

}
