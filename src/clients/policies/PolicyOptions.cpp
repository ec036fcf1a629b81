#include "clients/policies/PlanOptions.h"
#include "clients/policies/PolicyRules.h"
#include "core/Amounts.h"
#include "platform/system/Ask.h"
#include <map>

namespace {
int WholeNumber(const QString& text)
{
    bool ok = false;
    const int number = QString(text).remove(',').trimmed().toInt(&ok);
    Refuse(!ok || number < 0, "\"" + text + "\" is not a whole number");
    return number;
}

// Riders and lives as the user left them; what is no longer there goes.
void Store(Row p, const PlanOptions& options)
{
    RecordSet &riders = p.Lines("PolicyProposalRider"), &members = p.Lines("PolicyProposalHolder");
    for (const Row& old : members.Rows())
        if (std::ranges::find(options.Members, old.Int("HolderInternalNo"), &plans::THolderDetail::HolderInternalNo) == options.Members.end())
            members.Remove(old);
    for (const plans::THolderDetail& member : options.Members) {
        Row row = members.Find({{"HolderInternalNo", member.HolderInternalNo}});
        if (!row) row = members.Add();
        row["HolderInternalNo"] = member.HolderInternalNo;
        row["Relationship"] = member.Relationship;
        row["SumAssured"] = member.SumAssured;
    }
    const auto keyOf = [](int life, int rider) { return std::pair(life, rider); };
    std::map<std::pair<int, int>, Row> stored;
    for (const Row& old : riders.Rows()) stored[keyOf(old.Int("HolderInternalNo"), old.Int("RiderInternalNo"))] = old;
    for (const plans::TRider& rider : options.Riders) {
        const auto known = stored.extract(keyOf(rider.HolderInternalNo, rider.RiderInternalNo));
        const Row row = known ? known.mapped() : riders.Add();
        row["HolderInternalNo"] = rider.HolderInternalNo;
        row["RiderInternalNo"] = rider.RiderInternalNo;
        row["Term"] = rider.RiderTerm;
        row["PremiumPayingTerm"] = rider.RiderPremiumPayingTerm;
        row["SumAssured"] = RoundAmount(rider.RiderSumAssured);
        row["Premium"] = RoundAmount(rider.RiderPremium);
    }
    for (const auto& [key, row] : stored) riders.Remove(row);
}
}

void EditRiders(Row p, Screens& screens)
{
    const plans::TDMPlan* plan = PlanOf(p);
    Refuse(!plan, "Please select plan no", "PlanInternalNo");
    PlanOptions options{{PolicyInput(p), {}}};
    options.NomineeAge = p.Int("HandicapChildAge");
    options.LoyaltyRate = p.Amount("LoyaltyAddition");
    options.LoyaltyBasis = p.Text("LoyaltyBasedOn");
    options.BonusRateAfterPPT = p.Amount("BonusRateAfterPPT");
    if (!EditPlanOptions(options, screens)) return;
    Store(p, options);    // first: a waiver follows the options
    if (!options.LoyaltyBasis.isEmpty()) p["LoyaltyBasedOn"] = options.LoyaltyBasis;
    if (options.LoyaltyRate != p.Amount("LoyaltyAddition")) p["LoyaltyAddition"] = options.LoyaltyRate;
    p["BonusRateAfterPPT"] = options.BonusRateAfterPPT;
    if (plan->traits.switches.FNeedsDependantAge) p["HandicapChildAge"] = options.NomineeAge;
    if (options.SurvivalBenefitOption != 0) p["SurvivalBenefitOption"] = options.SurvivalBenefitOption;
    if (options.CancerCoverOption) p["CancerCoverOption"] = options.CancerCoverOption;
    if (plan->traits.switches.FMultiMember) p["SumAssured"] = options.SumAssured;
}

bool LacksOption(Row p) { return !PlanOf(p)->traits.options.empty() && !p.Has("SurvivalBenefitOption") && !p.Has("CancerCoverOption"); }

void AskPlanOptions(Row p, Screens& screens)
{
    const plans::TDMPlan* plan = PlanOf(p);
    if (!plan) return;
    const plans::Switches& has = plan->traits.switches;
    if (has.FNeedsDependantAge && p.Value("HandicapChildAge").isNull()) {
        const QString typed = ask->Text("Enter Child Age", "Child Age :", {});
        Refuse(typed.trimmed().isEmpty(), "This plan needs the Child Age. Please enter it under Riders");
        p["HandicapChildAge"] = WholeNumber(typed);
    }
    if (has.FQuotedByMaturitySA && HasRates(*plan)) {    // without them no sum assured follows from it
        const QString typed = ask->Text("Enter MSA", "MSA :", RoundAmount(p.Amount("MSA")).ToText());
        if (typed.isNull()) return;
        try {
            p["MSA"] = Money(WholeNumber(typed));
        } catch (...) {
            p["SumAssured"] = QVariant();
            throw;
        }
    }
    if ((has.FMultiMember && p.Has("HolderInternalNo")) || LacksOption(p)) EditRiders(p, screens);
}
