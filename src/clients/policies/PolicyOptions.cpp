/*
 * Asks in turn for what a plan needs beyond the policy's plain fields: a child's age, the sum at
 * maturity, then riders and options.
 */
#include "clients/policies/PolicyRules.h"
#include "lines/options/PlanOptions.h"

void EditRiders(Row p, Screens& screens) { lines::EditPlanOptions(lines::policyLine, p, screens); }

void AskPlanOptions(Row p, Screens& screens)
{
    const plans::TDMPlan* plan = PlanOf(p);
    if (!plan) return;
    const plans::Switches& has = plan->traits.switches;
    lines::AskChildAge(lines::policyLine, p);
    if (has.FQuotedByMaturitySA && plans::HasRates(*plan)) {    // Without rates no sum assured follows from it.
        const std::optional<Money> sum = lines::AskMaturitySum(p, p.Amount("MSA"));
        // Without an answer MSA keeps its value and the riders aren't asked for either.
        if (!sum) return;
        p["MSA"] = *sum;
    }
    if ((has.FMultiMember && p.Has("HolderInternalNo")) || lines::LacksOption(lines::policyLine.Read(p))) EditRiders(p, screens);
}
