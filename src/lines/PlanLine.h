#pragma once
#include "plans/Plan.h"
#include "platform/data/RecordSet.h"

namespace lines {

// One plan on one life, whoever holds it: a policy, a proposal, a quotation, a planner or a goal. It is what the plan engine takes, and the
// figures that documents keep beside it. Code that builds a line calls plans::LoadLives, or sets the birth dates itself.
//
// `Premium` is one instalment with riders and extra premium, without tax. `BonusRate` is the column Bonus, `NomineeAge` the child's age.
struct PlanLine : plans::BenefitArgs {
    int Key = 0;                  // The key of the line's row; 0 if it has none.
    bool IsQuoted = false;        // The line is an offer, not a policy or a proposal.
    QDate QuotedOn{};             // The day whose tax rate counts; without one, the commencement.
    bool WantsAccident = true;    // Accident cover follows the sum assured. If this is off, the line has none.

    Money ExtraPremium{};
    Money ServiceTax{};                                                         // On one instalment of the first year.
    Money MaturityAmount{};                                                     // Of a pension, one instalment of the annuity.
    Money AnnualReturn{}, AnnualReturn2{}, AnnualReturn3{}, AnnualReturn4{};    // The growth of the fund in percent, and three alternatives.
    QString InstallmentOption{};
    QString AdvanceInstallment{};    // The instalments paid on each due date: "1,3,0,0,1".

    std::vector<std::pair<int, Money>> AccidentInHand{};    // What the document's other lines give the same holder: plan and accident cover.

    // For the option dialog: name and key of those who can be chosen there as proposer or joint holder, and the plan's funds.
    Codes People{};
    QStringList Lacks{};    // The options that the line's table can't keep, by their usual columns; also "Lives" and "TopUps".
    struct Fund {
        int FundInternalNo = 0;
        QString FundName{};
        Money NAV{}, AnnualReturn{}, AnnualReturn2{}, AnnualReturn3{}, AnnualReturn4{};
        bool Selected = false;
        bool operator==(const Fund&) const = default;
    };
    std::vector<Fund> Funds{};

    const plans::TDMPlan* Plan() const { return plans::FindPlan(PlanInternalNo); }    // Null without a plan, or without a module for it.
    int Age() const;                                                                  // The holder's at commencement, by the plan's rule.
};

bool IsPension(const plans::TDMPlan& plan);
bool NeedsSum(const plans::TDMPlan& plan);
bool IsCancerCover(const plans::TDMPlan& plan);    // Its option is CancerCoverOption, that of others SurvivalBenefitOption.

// Gives the line another plan with its default fund, options and loyalty rate. Terms, mode and sums stay.
void ChoosePlan(PlanLine& line, int plan);
// Lives, fund, riders and annuity option in words, one to a line of text. Lines that name their own lives begin with proposer and joint holder.
QString OptionText(const PlanLine& line, bool namesLives = false);

}
