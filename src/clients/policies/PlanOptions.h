#pragma once
#include "plans/Plan.h"
#include "platform/entity/Screens.h"

// The riders and options of one plan line: of a policy, a quotation, a proposal or a planner. Whoever keeps the line hands it over as the
// plan engine takes it and gets it back as the user left it.
struct PlanOptions : plans::BenefitArgs {
    std::vector<std::pair<int, Money>> InHand{};    // rider and sum on other lines that are not stored yet
    Codes People{};    // name and key of those who can be chosen here as proposer or joint holder; none: that is done elsewhere

    // What only a quotation keeps.
    bool IsQuoted = false;
    Money ExtraPremium{};
    QString AdvanceInstallment{};    // instalments paid on each due date: "1,3,0,0,1"
    struct Fund {
        int FundInternalNo = 0;
        QString FundName{};
        Money NAV{}, AnnualReturn{}, AnnualReturn2{}, AnnualReturn3{}, AnnualReturn4{};
        bool Selected = false;
    };
    std::vector<Fund> Funds{};
};

// The sum of such a rider is the premium waived: there is nothing to choose.
bool IsWaiver(int rider);

// False: cancelled, and nothing has changed.
bool EditPlanOptions(PlanOptions& line, Screens& screens);
