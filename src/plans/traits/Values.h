#pragma once
#include "plans/When.h"

namespace plans {

// When a policy has a surrender value: IsSurrenderValueAcquired.
struct Acquired {
    int yearsPaid = 3, yearsGone = 3;
    bool paidBeyond = false;       // Something must have been paid beyond those years.
    bool beforeMaturity = true;    // There is none from the maturity date on.
    bool tenthPaid = false;        // More than a tenth of the instalments must have been paid.
};

// What is left of the sum, in percent: once the payout of that anniversary was due, and before.
struct PaidUpShare {
    Money due{}, notDue{};
};
struct PaidUp {
    enum Form { Proportion, Shares, PremiumsPaid, OnePremium, None };
    Form form = Proportion;
    Table<PaidUpShare> shares{};       // by years paid and term
    Rates monthly{};                   // ‰ of the sum a year for the months after the last full year, by term
    bool monthlyOnLoans = false;       // They count for loans too.
    bool additionsByMonths = false;    // For loans too, guaranteed additions count months, not only whole years.
    bool ofMaturitySum = false;        // A share of the sum paid at maturity; the sum assured is paid on death alone.
    bool lessBenefits = false, rounded = false;
    bool leastValues = true;    // The least values of 1973 and 1976 hold, from two or three years paid on.
    bool bonusStays = false;    // Where the sum falls below them, the bonus stays as well, not guaranteed additions alone.
    Table<int> leastYears{};    // The years that must be paid in plans without least values.
    bool afterTenth = false;    // It is 0 until a tenth of the instalments is paid.
};

struct GuaranteedValue {
    // ByLaunch: rate rows for plans from 2014 on. PremiumsOnly: of pensions, whatever they have earned; shares by years paid and gone
    enum Form { ByLaunch, ShareOfPremiums, TwoPhases, PremiumsOnly, None };
    enum Lines { Full, Old, NoLines };
    Form form = ByLaunch;
    // Percent of the premiums that count, and of a single premium by term and years. Where `single` is empty, it counts as the others do.
    Rates percent{}, single{};
    Rates beforeRisk{};          // TwoPhases: percent of the premiums before the risk starts.
    Rates rate{};                // GetGSVRate by premium paying term and policy year, in place of the rate rows
    int leastYears = 0;          // So many years must be paid, or be gone after a single premium.
    Table<int> leftOut{};        // The premiums of so many years don't count, by years paid.
    bool additions = true;       // Guaranteed additions have a cash value, as the bonus has.
    bool interim = true;         // So has the bonus of the running year.
    Money benefits{};            // So many percent of the survival benefits are taken off.
    bool notBelowZero = true;    // A line then says what was taken off.
    bool pricedAnew = false;     // What the sum assured alone costs is counted, not the policy's own premium.
    Lines lines = Full;
    bool singleCounted = true;    // The working of a single premium has lines for its count too.
};

struct SpecialValue {
    enum Form { OfPaidUp, ByMonths, OfPremiums, OfMaturitySum, None };
    Form form = OfPaidUp;         // Each is multiplied by GetSpecialSurrenderFactor, but for ByMonths.
    Rates byMonths{};             // Percent of the sum with its additions, by months gone and term.
    Rates ofPremium{};            // In place of all that: percent of the instalment premium, by months gone.
    Rates early{};                // In place of the factor: percent by months gone.
    bool lessBenefits = false;    // OfMaturitySum: survival benefits are taken off.
    bool interim = true;          // The bonus of the running year counts.
    bool rounded = true;
    bool oldLines = false;
    unsigned modes = AnyMode;    // Policies paid in other modes have none.
    bool afterTenth = false;
};

struct Loan {
    // LargerValue: of the guaranteed and the special surrender value. This and SpecialValue leave out the bonus of the running year.
    enum Of { LargerValue, SpecialValue, SurrenderValue, Fund, SumAssured };
    Of of = LargerValue;
    bool ifRowAllows = true;    // The plan row must allow loans.
    // GetLoanPercent by term, entry age or policy year. An empty `percentInArrears` is the same.
    Rates percent{}, percentInArrears{};
    bool wholeRupees = true;            // The loan is brought to whole rupees before it is rounded to the step.
    Money step = 250, least = 1'000;    // Nothing is lent up to `least`.
    int ninths = 9;                     // Only so many ninths of that loan are given, rounded once more.
    Money ninthsStep = 1;
    bool whilePaying = false;                                    // GetLoanPercent is 0 once premiums have ended
    int fromMonth = 0;                                           // GetLoanFromDate is so many months after commencement.
    bool fromVesting = false;                                    // It is the date of vesting instead.
    enum { EndOfTerm, EndOfCover, Age100 } until = EndOfTerm;    // GetLoanToDate is the day before.
    Rates interest{};                                            // GetLoanInterestRate: percent a year by the loan's date (doc).
};

enum class Backdating { None, LessOne, Rounded, Seasonal, Zero };    // How the months of an earlier commencement are counted.

struct ValueTraits {
    int gsvPlan = 814, gsvBonusPlan = 814;    // The plans whose rates of guaranteed values are read.
    Table<Acquired> acquired{};               // Where no line holds, there never is a surrender value.
    PaidUp paidUp{};
    GuaranteedValue gsv{};
    SpecialValue ssv{};
    enum Surrender { Larger, SpecialOnly, PurchasePrice, NoValue };
    Surrender surrender = Larger;
    int surrenderToAge = 0;    // 0: A policy can be surrendered up to its maturity date.
    Loan loan{};
    Rates revival{};               // GetRevivalInterestRate: percent a year by commencement date.
    bool arrearsFrom15 = false;    // Every mode has 15 days of grace, not only monthly ones.
    Backdating backdating = Backdating::None;
    Money backdatingInterest = 9.5;    // percent
};

}
