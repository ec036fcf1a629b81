#pragma once
#include "plans/When.h"

namespace plans {

// When a policy has a surrender value: IsSurrenderValueAcquired.
struct Acquired {
    int yearsPaid = 3, yearsGone = 3;
    bool andMore = false;          // paid than those years
    bool beforeMaturity = true;    // and none from the maturity date on
    bool tenthPaid = false;        // more than a tenth of the instalments, whatever the years
};

struct PaidUpShare {    // percent of the sum, when the payout of that anniversary is due already and when not
    Money due{}, notDue{};
};
struct PaidUp {
    enum Form { Proportion, Shares, PremiumsPaid, OnePremium, None };
    Form form = Proportion;
    Table<PaidUpShare> shares{};       // by years paid (count) and term
    Rates monthly{};                   // ‰ of the sum a year for the months after the last full year, by term
    bool monthlyOnLoans = false;       // these count for loans too
    bool additionsByMonths = false;    // for loans too, which else count whole years
    bool lessBenefits = false, rounded = false;
    bool leastValues = true;    // those of 1973 and 1976, from two or three years paid on
    bool bonusStays = false;    // when the paid-up sum is below them; else only guaranteed additions do
    Table<int> leastYears{};    // paid, in plans without them
    bool afterTenth = false;    // 0 before a tenth of the instalments
};

struct GuaranteedValue {
    // ByLaunch: rate rows for plans from 2014 on. PremiumsOnly: of pensions, whatever they have earned; shares by years paid and gone
    enum Form { ByLaunch, RateRows, ShareOfPremiums, TwoPhases, PremiumsOnly, None };
    enum Lines { Full, Old, NoLines };
    Form form = ByLaunch;
    Rates percent{}, single{};    // of the premiums that count; of a single premium: by term and years; empty: as of others
    Rates beforeRisk{};           // TwoPhases: of the premiums before the risk starts
    Rates rate{};                 // GetGSVRate by premium paying term and years (count), in place of the rate rows
    int leastYears = 0;           // paid, or gone after a single premium
    Table<int> leftOut{};         // years whose premiums don't count, by years paid (count): 1 the first year, more those paid back
    bool additions = true;        // guaranteed additions have a cash value, as the bonus has
    bool interim = true;          // and the bonus of the running year
    Money benefits{};             // percent of the survival benefits taken off
    bool notBelowZero = true;     // and a line says what was taken off
    bool pricedAnew = false;      // of what the sum assured alone costs, not of the policy's own premium
    bool rounded = true;
    Lines lines = Full;
    bool singleCounted = true;    // a single premium has lines for its count too
};

struct SpecialValue {
    enum Form { OfPaidUp, ByMonths, OfPremiums, OfMaturitySum, None };
    Form form = OfPaidUp;         // times GetSpecialSurrenderFactor, but ByMonths
    Rates byMonths{};             // percent of the sum with its additions, by months gone (count) and term
    Rates ofPremium{};            // in place of all that: percent of the instalment premium, by months gone (count)
    Rates early{};                // percent in place of the factor, by half years gone (count)
    bool lessBenefits = false;    // OfMaturitySum
    bool interim = true;          // the bonus of the running year counts
    bool rounded = true;
    bool oldLines = false;
    unsigned modes = AnyMode;    // others have none
    bool afterTenth = false;
};

struct Loan {
    // The first two without the bonus of the running year. LargerValue: of the guaranteed and the special surrender value.
    enum Of { LargerValue, SpecialValue, SurrenderValue, Fund, SumAssured };
    Of of = LargerValue;
    bool ifRowAllows = true;                // else whatever the plan row says
    Rates percent{}, percentInArrears{};    // GetLoanPercent, by term, entry age or policy year (count, from 1); none in arrears: the same
    bool wholeRupees = true;                // before it is rounded to the step
    Money step = 250, least = 1'000;        // up to `least` none
    int ninths = 9;                         // of that loan, rounded once more
    Money ninthsStep = 1;
    bool whilePaying = false;                                                   // GetLoanPercent is 0 once premiums have ended
    int fromMonth = 0;                                                          // GetLoanFromDate: months after commencement
    bool fromVesting = false;                                                   // or the date of vesting
    enum { EndOfTerm, EndOfPremiums, EndOfCover, Age100 } until = EndOfTerm;    // GetLoanToDate: the day before
    Rates interest{};                                                           // percent a year by the loan's date (doc): GetLoanInterestRate
};

enum class Backdating { None, LessOne, Rounded, Seasonal, Zero };    // how its months are counted

struct ValueTraits {
    int gsvPlan = 814, gsvBonusPlan = 814;    // whose rates of guaranteed values
    Table<Acquired> acquired{};               // no line holds: never
    PaidUp paidUp{};
    GuaranteedValue gsv{};
    SpecialValue ssv{};
    enum Surrender { Larger, SpecialOnly, PurchasePrice, NoValue };
    Surrender surrender = Larger;
    int surrenderToAge = 0;    // 0: to the maturity date
    Loan loan{};
    Rates revival{};               // percent a year by commencement date: GetRevivalInterestRate
    bool arrearsFrom15 = false;    // 15 days of grace in every mode, not only monthly ones
    Backdating backdating = Backdating::None;
    Money backdatingInterest = 9.5;    // percent
};

}
