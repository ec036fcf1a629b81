/*
 * Settles what a line takes over from its plan and puts its options into words. ChoosePlan
 * overwrites or clears what belonged to the former plan, so that no fund, annuity option or
 * loyalty rate of that one gets into a price; it does not price the line again. The small tests on
 * a plan serve both this and the pricing.
 */
#include "lines/PlanLine.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "lines/Riders.h"
#include "platform/data/Dates.h"
#include "platform/system/Tr.h"

namespace lines {
using plans::TDMPlan;

int PlanLine::Age() const { return Plan() ? Plan()->GetAge(HolderBirthDate, DOC) : GetAgeOnDate(false, HolderBirthDate, DOC); }

bool IsPension(const TDMPlan& plan) { return plan.Row().PlanType == "A"; }

// The fund of a pension may cover nobody.
bool NeedsSum(const TDMPlan& plan) { return plan.traits.hasSum && !(IsPension(plan) && plan.traits.unitLinked); }

bool IsCancerCover(const TDMPlan& plan) { return plan.traits.extraTable == plans::ListTraits::IllnessStages; }

// Plans share the options and their usual one, but each can have a default of its own.
static int DefaultAnnuityOption(const TDMPlan& plan)
{
    // Only the first row counts. Without a row, or with 0 in it, the usual option is taken.
    const auto& defaults = plans::Rows<plans::tariff::PlanDefaultValue>(plan.traits.planNo);
    const int own = defaults.empty() ? 0 : defaults.front().AnnuityOptionInternalNo;
    return own ? own : plan.GetDefaultAnnuityOption();
}

void ChoosePlan(PlanLine& line, int planNo)
{
    // The number comes first, since Plan() looks the plan up by it. If none is found, the fund,
    // annuity and survival benefit fields below are cleared. A fund other than 0 implies a plan,
    // so NAV and return need no test of their own.
    line.PlanInternalNo = planNo;
    const TDMPlan* plan = line.Plan();
    const bool pension = plan && IsPension(*plan);
    line.FundInternalNo = plan && plan->traits.unitLinked ? plan->GetDefaultFund() : 0;
    line.NAV = line.FundInternalNo ? plan->GetNAV(line.FundInternalNo) : Money();
    line.AnnualReturn = line.FundInternalNo ? plan->GetAnnualReturn(line.FundInternalNo) : Money();
    line.AnnualReturn2 = line.AnnualReturn3 = line.AnnualReturn4 = 0;
    line.AnnuityOptionInternalNo = pension ? DefaultAnnuityOption(*plan) : 0;
    line.AnnuityMode = pension ? plan->traits.usualMode : "";
    line.LoyaltyRate = line.BonusIncreaseRate = 0;
    // A line uses one of these two options: each kind of plan sets its own and clears the other.
    line.CancerCoverOption = plan && IsCancerCover(*plan);
    line.SurvivalBenefitOption = plan && !IsCancerCover(*plan) ? plan->traits.defaultOption : Money();
    line.LoyaltyBasis = "S";
    // Occupation class and child's age describe the lives, so they are kept if the new plan uses
    // them.
    if (!plan || !plan->traits.switches.FOffersClassExtra) line.ClassType = 0;
    if (!plan || !plan->traits.switches.FNeedsDependantAge) line.NomineeAge = 0;
    // This comes last, or the resets of rate and basis above would undo what it loads.
    if (plan) plan->LoadLoyaltyDefaults(line);
}

QString OptionText(const PlanLine& line, bool namesLives)
{
    const TDMPlan* plan = line.Plan();
    if (!plan) return {};
    QStringList parts;
    if (namesLives && line.ProposerInternalNo) parts << Tr("Proposer : ") + GetMemberName(line.ProposerInternalNo);
    if (namesLives && line.JointHolderInternalNo) parts << Tr("Joint Holder : ") + GetMemberName(line.JointHolderInternalNo);
    // A life reads "Name(Son), SA: " and its sum; with a daily benefit, "Name(Son), IDB: " and the
    // benefit, then ", MSB: " and the same sum.
    for (const plans::THolderDetail& life : line.Members)
        parts << GetMemberName(life.HolderInternalNo) + '(' + life.Relationship +
                     (plan->traits.switches.FMemberDailyBenefit ? "), IDB: " + plan->GetIDBFromSA(life.SumAssured).ToText() + ", MSB: " : "), SA: ") +
                     life.SumAssured.ToText();
    if (plan->traits.unitLinked && line.FundInternalNo)
        parts << (namesLives ? Tr("Fund : ") : QString()) + Tr(plan->GetFundName(line.FundInternalNo));
    for (const plans::TRider& rider : line.Riders)
        parts << (namesLives ? Tr(GetRiderName(rider.RiderInternalNo)) : RiderShortName(rider.RiderInternalNo)) + "( " +
                     RoundAmount(rider.RiderSumAssured).ToText() + ") ";
    QStringList annuity;
    if (line.AnnuityOptionInternalNo) annuity << Tr("Option : ") + Tr(GetAnnuityOptionName(line.AnnuityOptionInternalNo)) + ' ';
    if (!line.AnnuityMode.isEmpty()) annuity << Tr("Mode : ") + Tr(GetModeName(line.AnnuityMode));
    if (!annuity.isEmpty()) parts << Tr("Annuity Details") + " (" + annuity.join(", ") + ')';
    // The separator is a bare carriage return, so code that splits the text must not look for a
    // line feed.
    return parts.join('\r');
}

}
