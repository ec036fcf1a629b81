#pragma once
#include "platform/data/Money.h"
#include <QStringList>
#include <vector>

namespace plans {

struct Option {
    QString text;
    Money value;
};

// How a presentation splits up what a policy returns, beside bonus and additions. What is left over shows as survival benefits.
struct Breakup {
    enum Form {
        SumAssured,       // a share of the sum assured, in which payouts are included
        MaturitySum,      // the sum that the plan guarantees at maturity
        MaturityValue,    // whatever else the maturity pays
        AtHundred,        // the sum assured and the loyalty addition, paid at the age of 100
        PriceBack         // a pension that pays its price back at the end of the term
    } form = SumAssured;
    Money sumPercent = 100;
    Money bonusPercent{};    // of the sum assured: the part of a fund that is shown as bonus
};

// Lists of plans to choose from, which leave some out; to be joined with |.
enum PlanLists : unsigned {
    YieldTable = 1,             // the yields of all plans: PlanReturn
    PlanMixes = 2,              // the lines of a plan mix
    MixRiskCover = 4,           // the plan for the risk cover of a mix
    PlanSearch = 8,             // the search for the best plan
    ReadyReckoners = 16,        // the tables of premiums
    SummarisedReckoners = 32    // the tables of benefits
};

// What presentations and entry screens list.
struct ListTraits {
    enum Payouts { NoPayouts, YearlyPayouts, YearlyBenefits, IncomeAfterDeath };
    enum Illustration { NoRows, DepositRows, NewDepositRows, AnnuityRows };
    enum ExtraTable { NoTable, DependantAnnuity, DiseaseYears, LumpSumOption, OptionsCompared, IllnessStages };
    ExtraTable extraTable = NoTable;    // Only this plan's presentation has it.
    Breakup breakup{};
    Payouts payoutList = NoPayouts;           // FillPayoutSchedule
    bool incomeAtEnd = false;                 // IncomeAfterDeath lists the maturity value too.
    Illustration illustration = NoRows;       // FillIllustrationSchedule
    QStringList notes{};                      // AddPlanNotes: translation ids
    QStringList loyaltyNotes{};               // AddLoyaltyNote: they follow the line about the loyalty rate.
    bool loyaltyRateNote = true;              // There is such a line.
    bool notesWithBonusRateOnly = false;      // loyaltyNotes need a bonus rate that was entered.
    std::vector<Option> options{};            // GetSurvivalBenefitOptions or GetCancerCoverOptions
    Money defaultOption{};                    // GetDefaultSurvivalBenefitOption: one of them.
    int benefitInstalments = 10;              // GetMaxBenefitInstalments
    QStringList settlementModes{"Y", "H"};    // FillSettlementModes
    unsigned leftOutOf = 0;                   // PlansOfferedIn: the lists that don't offer this plan.
    // Its figures are compared with the reference cases of this sum. 0: with all but those of 10 lakh.
    Money comparedSum{};
    int picture = 0;    // LoadPlanImage: its number
};

}
