#pragma once
#include "platform/data/Database.h"

// The settings that turn on every section of a newsletter that is off at first.
inline const Values allSections{{"reinvestmentRate", 7.1},     {"loanRate", 12},
                                {"srpEarlyDeath", true},       {"srpDisability", true},
                                {"srpClassExtra", true},       {"srpRiskCoverWithCashFlow", true},
                                {"srpMaturityOption", true},   {"srpIllustrationPlanDetail", true},
                                {"srpCommissionDetail", true}, {"srpMaturityInstallment", true},
                                {"srpLicVsPPF", true},         {"srpBreakevenInterest", true},
                                {"srpLicVsMarket", true},      {"ReturnsSec88", true},
                                {"TransparentTitle", true}};
