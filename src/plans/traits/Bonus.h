#pragma once
#include "plans/When.h"
#include <QString>
#include <optional>

namespace plans {

// What is added to a sum, to be joined with |.
enum Parts : unsigned {
    WithBonus = 1,
    WithFinalBonus = 2,
    WithAdditions = 4,
    WithLoyalty = 8,
    WithAccident = 16,
    WithTermRider = 32,
    WithNewTermRider = 64
};

// A payout before the end, or at it where `maturity` speaks of the rest.
struct Payout {
    // ChildsAge: on the anniversary at that age. ChildsYear: on every day of it.
    enum Clock { MonthsFromStart, MonthsBeforeEnd, ChildsAge, ChildsYear, OddAnniversaries };
    Clock clock = MonthsFromStart;
    int at = 0;
    Money percent{};    // Of the sum assured, or of the maturity sum in plans that have one.
    Years term = Any;
};
struct Maturity {
    // Premiums: those paid. PremiumsOfTerm: the last ones too, when they are still due. BasicPremiums: without accident cover and riders
    enum Of { Sum, MaturitySum, Premiums, PremiumsOfTerm, BasicPremiums };
    Money percent = 100;
    Rates percentOfTerm{};    // In place of `percent`, where a line holds.
    Of of = Sum;
    unsigned parts = WithBonus | WithFinalBonus | WithAdditions | WithLoyalty;
    bool lessPayouts = false;    // Payouts before the end are taken off.
    bool rounded = false;
    bool unpaidYearsToo = false;    // Years without premium count for loyalty and final bonus when the last premium is still due at the end.
    // It is paid in the month of the end, not in the whole year that begins then. Plans with payouts always do so.
    bool onlyThatMonth = false;
    bool onlyThatDay = false;
    std::vector<int> onlyTerms{};    // Policies of other terms get nothing at the end. Where it is empty, all do.
};
// What a lapsed policy (L) and a reduced one (R, E) get when a payout falls due, and at the end.
struct WhenPaidUp {
    enum Pay { Nothing, PaidUpValue, ProRata, Full };
    Pay lapsed = Nothing, reduced = Nothing, lapsedAtEnd = PaidUpValue, reducedAtEnd = PaidUpValue;
    std::optional<Pay> extended{}, extendedAtEnd{};    // E, where it doesn't pay as a reduced one.
};

struct Bonus {
    int startsAfter = 0;                                  // The years without bonus.
    int vestsAfter = 0;                                   // So many years must count. 0: IsBonusVested decides.
    enum { ByTerm, ByPpt, FromVesting } band = ByTerm;    // What the rate rows mean by their term. FromVesting: bonus begins there too.
    bool vestsByYearsPaid = false;                        // IsBonusVested goes by the years that have gone, whether they were paid for or not.
    int stopsBeforeEnd = 0;                               // Years before the end in which nothing is added.
    bool final = true;                                    // There is a final additional bonus.
};
struct Additions {
    enum Form { PlanRow, Simple, Compound };
    enum Until { WhilePaying, AsOnDate, Earlier };    // Earlier: of both. Once all premiums are paid, it is the as-on date.
    // What an incomplete year earns. NotCounted: CalcInterimBonus gives its months. Always: a whole year, on an anniversary too.
    enum LastYear { ByMonths, NotCounted, Begun, Always };
    Form form = PlanRow;
    Rates percent{};            // Of the sum, by term and policy year.
    int dividedBy = 1;          // Only this part of the sum assured earns them.
    int mostYears = INT_MAX;    // So many years earn them at most.
    Until until = WhilePaying;
    LastYear lastYear = ByMonths;
    bool withProfitToo = false;    // Plans with profit have them too.
    Table<QString> text{};         // GetGuaranteedAdditionText by term. Where no line holds, it is the plan row's rate.
};
struct Loyalty {
    int yearsLess = 0, leastYears = 0;
    int beforeEnd = 0;              // The term less so many years counts at most.
    bool onlyAtMaturity = false;    // On death it is paid in the last year only.
    bool illustrated = true;        // False: the illustration basis plays no part.
    bool ofUnsteppedSum = false;    // It is worked on the maturity sum in whole rupees, before that is brought to its step.
    QString firstYearFor{};         // With these basis codes one year counts always.
    // Percent of the premiums paid, by term and years paid. Where it is empty, the rate rows hold.
    Rates ofPremiums{};
    QString basisCodes = "S, Y, P";    // GetLoyaltyBasisCodes
    Rates at8Percent{};                // ‰ in the 8 % illustration, by years in force and term; that of 4 % has none
};

struct BonusTraits {
    bool periodicPayouts = false;    // HasPeriodicPayouts
    bool forFullTerm = true;         // BonusForFullTerm; else bonus ends with the premium paying term.
    bool yearsFromRisk = false;      // Final bonus and loyalty count from the start of the risk.
    std::vector<Payout> payouts{};
    bool firstOptionPaysLate = false;    // With it, nothing is paid before the end.
    Maturity maturity{};
    WhenPaidUp whenPaidUp{};
    Bonus bonus{};
    Additions additions{};
    Loyalty loyalty{};
    Rates finalBonusAt8{};    // ‰ of the sum in the 8 % illustration, by years in force: GetIllustrationFABRate
};

}
