#include "transactions/screens.h"
#include "backup/Backup.h"
#include "clients/Related.h"
#include "core/LookUps.h"
#include "platform/system/Today.h"
#include "transactions/claims/Claims.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/deposits/FupUpdates.h"
#include "transactions/deposits/OtherPremiumDeposit.h"
#include "transactions/deposits/PremiumDeposit.h"
#include "transactions/loans/Loans.h"
#include "transactions/proposals/Proposals.h"

namespace {
// The stored policy that the record on show is or belongs to; 0 if there is none. In a commission bill it is that of the current line.
int PolicyOf(Row shown)
{
    const Row row = shown.Table() == "Commission" ? shown.In("CommissionDetail") : shown;
    const int policy = row && row.In().ColumnIndex("PolicyPropInternalNo") >= 0 ? row.Int("PolicyPropInternalNo") : 0;
    return GetPolicyHolder(policy) ? policy : 0;
}

// Answers the Go menu where it should begin a document for the policy on show. False: the usual related record is to open.
bool BeginDocument(Screens& screens, const QString& entity, Row shown)
{
    if (shown.Table() == "OtherPolicy" && !shown.IsNew() && entity == "OtherPremiumDeposit") {
        DepositOtherPremiums(screens, shown.Int("OtherPolicyInternalNo"));
        return true;
    }
    // Who confirms a proposal may have to complete it first.
    if (entity == "Proposal" && shown.In().ColumnIndex("FirstProposal") >= 0 && shown.Has("FirstProposal")) {
        screens.Open(entity, shown.Value("FirstProposal"));
        return true;
    }
    const int policy = PolicyOf(shown);
    if (shown.Table() == "Proposal" && !shown.IsNew() && !policy && entity == "PolicyConfirmation") {
        screens.Edit(entity, {}, {}, [&](EntityModule& module) { module.Set().Current()["FirstProposal"] = shown.Value("ProposalInternalNo"); });
        return true;
    }
    if (!policy) return false;
    // Who goes from a policy to its deposits wants to pay what is due; only when nothing is, he sees the last one.
    if (entity == "PremiumDeposit" && PolicyWithPremiumsDue(shown))
        DepositPremiums(screens, policy);
    else if (entity == "InterestPayment" && GetLoanAmountOnDate(policy, Today()) > 0)
        DepositLoanInterest(screens, policy);
    else if (entity == "Claim" || entity == "Conversion" || (entity == "Loan" && RelatedRecord(screens, entity, shown).isNull()))
        screens.Edit(entity, {}, {}, [&](EntityModule& module) { module.Set().Current()["PolicyPropInternalNo"] = policy; });
    else if (entity == "PolicyConfirmation" && !GetRegisterRecordNo("Proposal", 0, policy))    // The policy was entered by itself.
        screens.Open(entity);
    else if (entity == "Policy")
        screens.Open(entity, policy);
    else
        return false;
    return true;
}
}

void AddTransactionScreens(Screens& screens)
{
    for (const auto entity :
         {Proposal, PolicyConfirmation, PremiumDeposit, OtherPremiumDeposit, Loan, InterestPayment, AgencyLoan, Claim, Conversion})
        screens.Add(entity());
    screens.Add(CommissionReceipt(screens));
    screens.Add({"AutoPremiumDeposit", [](Screens& s) { s.Fill(FupUpdation([] { backup::WriteSafetyArchive(Db()); }), true); }});
    screens.openRelated = [&screens, open = screens.openRelated](const QString& entity, Row shown) {
        if (!BeginDocument(screens, entity, shown)) open(entity, shown);
    };
}
