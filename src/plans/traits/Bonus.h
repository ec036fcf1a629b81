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
    Money percent{};    // of the sum assured, or of the maturity sum in plans that have one
    Years term = Any;
};
struct Maturity {
    // Premiums: those paid. PremiumsOfTerm: the last ones too, when they are still due. BasicPremiums: without accident cover and riders
    enum Of { Sum, MaturitySum, Premiums, PremiumsOfTerm, BasicPremiums };
    Money percent = 100;
    Rates percentOfTerm{};    // in place of it
    Of of = Sum;
    unsigned parts = WithBonus | WithFinalBonus | WithAdditions | WithLoyalty;
    bool lessPayouts = false;    // those paid before are taken off
    bool rounded = false;
    bool unpaidYearsToo = false;    // count for loyalty and final bonus, when the last premium is still due at the end
    bool onlyThatMonth = false;     // else for the whole year from the end on, unless there are payouts
    bool onlyThatDay = false;
    std::vector<int> onlyTerms{};    // policies of other terms get nothing at the end; empty: all do
};
// What a lapsed policy (L) and a reduced one (R, E) get when a payout falls due, and at the end.
struct WhenPaidUp {
    enum Pay { Nothing, PaidUpValue, ProRata, Full };
    Pay lapsed = Nothing, reduced = Nothing, lapsedAtEnd = PaidUpValue, reducedAtEnd = PaidUpValue;
    std::optional<Pay> extended{}, extendedAtEnd{};    // E, where it isn't as reduced
};

struct Bonus {
    int startsAfter = 0;                                  // years without bonus
    int vestsAfter = 0;                                   // years that must be counted; 0: IsBonusVested
    enum { ByTerm, ByPpt, FromVesting } band = ByTerm;    // what the rate rows' term means; FromVesting: bonus begins there too
    int stopsBeforeEnd = 0;                               // years
    bool final = true;                                    // whether there is a final additional bonus
};
struct Additions {
    enum Form { PlanRow, Simple, Compound };
    enum Until { WhilePaying, AsOnDate, Earlier };            // Earlier: of both; once all premiums are paid, the as-on date
    enum LastYear { ByMonths, NotCounted, Begun, Always };    // what a year that isn't complete earns; Always: on an anniversary too
    Form form = PlanRow;
    Rates percent{};            // of the sum, by term and policy year (count)
    int dividedBy = 1;          // the part of the sum assured that earns them
    int mostYears = INT_MAX;    // that earn them
    Until until = WhilePaying;
    LastYear lastYear = ByMonths;
    bool withProfitToo = false;    // else plans with profit have none
    bool interim = true;           // CalcInterimBonus gives the months of the running year
    Table<QString> text{};         // GetGuaranteedAdditionText by term; none: the plan row's rate
};
struct Loyalty {
    int yearsLess = 0, leastYears = 0, mostYears = INT_MAX;
    int beforeEnd = 0;                   // at most the term less so many years
    bool onlyAtMaturity = false;         // on death: in the last year
    bool illustrated = true;             // False: the illustration basis plays no part.
    bool ofUnsteppedSum = false;         // It is worked on the maturity sum in whole rupees, before that is brought to its step.
    QString firstYearFor{};              // basis codes that always count one year
    Rates ofPremiums{};                  // percent of the premiums paid, by term and years paid (count); none: rate rows
    QString basisCodes = "S, Y, P";      // GetLoyaltyBasisCodes
    Rates at4Percent{}, at8Percent{};    // ‰ in illustrations, by years (count) and term
};

struct BonusTraits {
    bool periodicPayouts = false;    // HasPeriodicPayouts
    bool forFullTerm = true;         // BonusForFullTerm; false: to the end of the premium paying term
    bool yearsFromRisk = false;      // final bonus and loyalty count from the start of the risk
    std::vector<Payout> payouts{};
    Maturity maturity{};
    WhenPaidUp whenPaidUp{};
    Bonus bonus{};
    Additions additions{};
    Loyalty loyalty{};
    Rates finalBonusAt8{};    // ‰ of the sum in the 8 % illustration, by years (count): GetIllustrationFABRate
};

}
