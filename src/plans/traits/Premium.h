#pragma once
#include "plans/When.h"
#include <optional>

namespace plans {

// Which row of the tariff holds a policy's rate.
struct RateKey {
    enum Term { OwnTerm, WholeLife, UpToAge80 };    // WholeLife: the years to age 80, but 40 at least.
    enum Age { OwnAge, Ageless, AnyAge };           // Ageless rows have the age 0.
    Term term = OwnTerm;
    bool termForExtra = false;    // The occupation extra is found by the same term.
    Age age = OwnAge;
    bool anyPpt = false, bySum = false;

    // The term that the row is kept by.
    int TermOf(int policyTerm, int entryAge) const
    {
        if (term == WholeLife) return std::max(40, 80 - entryAge);
        return term == UpToAge80 ? std::min(policyTerm, 80 - entryAge) : policyTerm;
    }
};

// Taken off a premium above `above`: `plus`, and so many percent of the part above.
struct Tier {
    Money above{}, plus{}, percent{};
};

// Plans that are sold by the sum paid at maturity; the policy's sum follows from it.
struct MaturitySum {
    int term = 0;                               // The single premium of this term holds the rate between the two sums.
    Money step = 5'000, least{}, freeUpTo{};    // Sums up to `freeUpTo` are any whole rupees.
    enum Rounding { Nearest, HalfDown };
    Rounding rounding = HalfDown;    // How a policy's sum is brought to the step.
    int loyaltyAfter = 5;            // Death in the years before pays the sum alone.
};

struct PremiumTraits {
    int tariffPlan = 0;    // The plan whose tabular rates are read.
    RateKey rate{};
    std::optional<Money> fixedRate{};        // ‰, in place of the tariff's.
    Range<Money> allowedSum{-Most, Most};    // For other sums the rate is 0.

    Rates modeRebate{};                                           // percent of the tabular rate, by mode
    bool modeExact = false;                                       // Modes in small letters get none.
    Rates sumRebate{};                                            // by sum, term, mode, date and the policy year in which the rate begins
    enum { OfSum, OfRate, OfMaturitySum } sumRebateOf = OfSum;    // ‰ of the sum, percent of the rate, or ‰ of the maturity sum.
    std::vector<Tier> highPremium{};                              // Taken off the yearly tabular premium. The highest tier stands first.
    Rates ageRebate{};                                            // percent of the tabular rate, by age
    Rates uncoveredRebate{};                                      // ‰ of the sum above the accident sum, by premium paying term

    // False: the working ends with the instalment; that and the occupation extra are whole rupees.
    bool ridersInPremium = true;
    bool accidentInPremium = true;      // HasDABInPremium
    Rates accidentRate{};               // ‰ by age, term and premium paying term
    bool accidentPartAtRate = false;    // CalcPremiumWithoutDAB takes that rate off, not 1 ‰.
    Table<int> accidentEndAge{};        // After this age the accident part of the premium stops.
    Rates classExtra{};                 // Multiplies the occupation extra, by term and premium paying term.
    // The least differences of age that add 1, 2, 3 ... years to the younger life's age. Where it is empty, the first life's age counts.
    std::vector<int> jointAge{};

    Dates serviceTax = Never;    // IsServiceTaxApplicable: when premiums carry it.
    Table<int> graceDays{};      // by mode
};

}
