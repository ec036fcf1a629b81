#pragma once
#include "platform/data/Money.h"
#include <QStringList>
#include <vector>

namespace plans {

struct Option {
    QString text;
    Money value;
};

// What presentations and entry screens list.
struct ListTraits {
    enum Payouts { NoPayouts, YearlyPayouts, YearlyBenefits, IncomeAfterDeath };
    enum Illustration { NoRows, DepositRows, NewDepositRows, AnnuityRows };
    Payouts payoutList = NoPayouts;                                   // FillPayoutSchedule
    bool incomeAtEnd = false;                                         // IncomeAfterDeath: with the maturity value too
    Illustration illustration = NoRows;                               // FillIllustrationSchedule
    QStringList notes{};                                              // AddPlanNotes: translation ids
    QStringList loyaltyNotes{};                                       // AddLoyaltyNote: after the loyalty rate's own line
    bool loyaltyRateNote = true;                                      // that line
    bool notesWithBonusRateOnly = false;                              // loyaltyNotes only when a bonus rate was entered
    std::vector<Option> options{};                                    // GetSurvivalBenefitOptions or GetCancerCoverOptions
    Money defaultOption{};                                            // of these: GetDefaultSurvivalBenefitOption
    int benefitInstalments = 10;                                      // GetMaxBenefitInstalments
    QStringList settlementModes{"Y", "H"}, settlementOptions{"A"};    // FillSettlementModes, FillSettlementOptions
    int picture = 0;                                                  // LoadPlanImage: its number
};

}
