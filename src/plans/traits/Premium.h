#pragma once
#include "plans/When.h"
#include <optional>

namespace plans {

// Which row of the tariff holds a policy's rate.
struct RateKey {
    enum Term { OwnTerm, WholeLife, UpToAge80 };    // WholeLife: to age 80, but 40 years at least
    enum Age { OwnAge, Ageless, AnyAge };           // Ageless rows have age 0
    Term term = OwnTerm;
    bool termForExtra = false;    // the occupation extra is found by the same term
    Age age = OwnAge;
    bool anyPpt = false, bySum = false;

    int TermOf(int policyTerm, int entryAge) const    // that the row is kept by
    {
        if (term == WholeLife) return std::max(40, 80 - entryAge);
        return term == UpToAge80 ? std::min(policyTerm, 80 - entryAge) : policyTerm;
    }
};

// Of a premium above so much: plus, and percent of the part above.
struct Tier {
    Money above{}, plus{}, percent{};
};

// Plans that are sold by the sum paid at maturity; the policy's sum follows from it.
struct MaturitySum {
    int term = 0;                               // of the single premium's rate between them
    Money step = 5'000, least{}, freeUpTo{};    // sums up to there are any whole rupees
    enum Rounding { Nearest, HalfDown };
    Rounding rounding = HalfDown;    // to the step, of a policy's sum
    int loyaltyAfter = 5;            // death in the years before pays the sum alone
};

struct PremiumTraits {
    int tariffPlan = 0;    // whose tabular rates
    RateKey rate{};
    std::optional<Money> fixedRate{};        // ‰ in place of the tariff's
    Range<Money> allowedSum{-Most, Most};    // outside it the rate is 0

    Rates modeRebate{};                                           // percent of the tabular rate, by mode
    bool modeExact = false;                                       // small letters get none
    Rates sumRebate{};                                            // by sum, term, mode, date and rate period (count: its first year)
    enum { OfSum, OfRate, OfMaturitySum } sumRebateOf = OfSum;    // ‰ of the sum; percent of the rate; ‰ of the maturity sum
    std::vector<Tier> highPremium{};                              // taken off the yearly tabular premium; the highest tier first
    Rates ageRebate{};                                            // percent of the tabular rate, by age
    Rates uncoveredRebate{};                                      // ‰ of the sum above the accident sum, by premium paying term

    bool ridersInPremium = true;        // false: the working ends with the instalment; that and the occupation extra are whole rupees
    bool accidentInPremium = true;      // HasDABInPremium
    Rates accidentRate{};               // ‰ by age, term and premium paying term
    bool accidentPartAtRate = false;    // CalcPremiumWithoutDAB takes that rate off, not 1 ‰
    Table<int> accidentEndAge{};        // after it the accident part of the premium stops
    Rates classFactor{};                // of the occupation extra, by class (count), term and premium paying term
    Table<int> jointAge{};              // years on the younger life's age, by the difference (count); none: the first life's age

    Dates serviceTax = Never;    // when premiums carry it: IsServiceTaxApplicable
    Table<int> graceDays{};      // by mode
};

}
