#pragma once
#include "plans/underwriting/Check.h"
#include <optional>

namespace plans {

// Terms or premium paying terms offered: each line that holds adds its years.
struct Offer {
    enum Of {
        RateRows,          // what the tariff has for the age and date
        AnnuityRows,       // the deferments of its annuity rates
        PriceRows,         // and of its premium rates
        Fixed,             // from and to as they are
        PlanRow,           // from the plan row's shortest to its longest term
        ToPlanAge,         // years up to an age that stands as the plan row's longest term
        ToAge,             // years up to an age: 80 is one term, 81 to 100 are twenty
        AfterRowsToAge,    // every year after the longest so far, up to an age
        PolicyTerm,        // the term and so many years: 0, -1
        SingleIfMode       // 1 where the plan has mode P
    };
    Of of = RateRows;
    int from = 0, to = from;
    When when{};    // also of the year offered: endAge {18, 70}
};
using Offers = std::vector<Offer>;

struct AccidentLimit {
    Money ceiling = 50'00'000;    // Of a life over all its policies.
    Money ownCeiling = Most;      // Of a life over its policies of this plan and its sisters.
    int ownPlan = 0;              // This plan counts towards ownCeiling alone, and all others towards the ceiling.
    bool countsOthers = true;     // False: The ceiling holds whatever the life has already.
    bool countsEnded = false;     // Policies that have ended count too.
    bool equalsSum = false;
    Money step{};                // The sum is cut down to a multiple of it.
    int fromAge = 18;            // 0: any
    int countedFromAge = 0;      // What younger lives have already doesn't count.
    int topAge = 0;              // On the nearest birthday; 0: any.
    unsigned modes = AnyMode;    // Policies paid in other modes have none.
    bool holderOnly = false;     // A life of which only the birth date is known has none.
};

// What CalcSAFromPremium makes of a premium where that isn't the plan's least one, its step and the least sum.
struct Sought {
    Rates least{}, step{};
    Table<Amount> sum{};
};

struct LimitTraits {
    Offers terms{}, ppts{};
    // Where it answers 1, the insurer's files give another term than the policy's, which is its premium paying term.
    Table<int> termIsPpt{};
    Years childEndAge = Any;              // GetEntryTermList: the dependant's age at the end of a term offered.
    std::vector<Refusal> entryAge{};      // CheckEntryAge
    std::optional<Years> entryAges{};     // GetMinEntryAge and GetMaxEntryAge. Without them the rate rows decide.
    std::vector<Refusal> pensionAge{};    // CheckPensionAge

    Checks sumChecks{}, modeChecks{};     // CheckSumAssured, CheckMode
    Checks annuityChecks{};               // CheckModeForDOC, by the annuity mode
    std::vector<Group> policyChecks{};    // ValidatePolicy
    Checks messageChecks{};               // GetPlanMessage
    std::vector<int> sisters{};           // Policies of these plans count towards the same limits.

    Table<Amount> leastSum{}, mostSum{};    // GetMinSA and GetSALimitForPremium. Where mostSum is empty, there is no limit.
    QString sumChoices{};                   // GetSAChoices: "50000,105000"
    std::optional<Money> sumStep{};         // GetSAStep. Without it the plan row's holds.
    Rates leastPremium{}, premiumStep{};    // GetMinPremium, GetPremiumStep
    Sought sought{};
    Money leastAccident{};       // GetMinTopUp: the least accident sum of a policy, no top-up at all
    AccidentLimit accident{};    // GetMaxAccidentSA
};

}
