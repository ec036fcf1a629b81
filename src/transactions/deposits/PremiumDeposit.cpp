/*
 * Describes the form for premiums and top-ups received on a policy, and opens it from other
 * places. PremiumDeposit() joins the fields, the rules and checks from the deposit namespace, the
 * deletion and the register into one entity. DepositPremiums and ReturnCheque open that entity by
 * its name and fill in part of the current row before the user sees it. PolicyWithPremiumsDue
 * tells beforehand whether a listed record leads to a policy for which a premium can be paid.
 */
#include "transactions/deposits/PremiumDeposit.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "platform/data/Show.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "transactions/PolicyDocument.h"
#include "transactions/deposits/DepositRules.h"
#include "transactions/deposits/PremiumDepositRegister.h"

using namespace entity;

namespace {
// The day comes first: with the policy it tells whether the deposit is a stored one.
Fields MainFields()
{
    // OtherAmount and TopUp share the label "Others : ", but their conditions are opposites, so
    // just one of them applies to a row. Whoever changes one condition has to keep the other its
    // exact contrary.
    const If premium{[](Row d) { return !deposit::IsTopUp(d); }}, charges{premium.holds, true}, topUp{deposit::IsTopUp, true},
        linked{[](Row d) { return d.Bit("IsUnitLinked"); }};
    // The former value counts as well: after a stored tick is taken away the condition still
    // holds, so the user can set it again.
    const If told{[](Row d) { return d.Bit("PaidWhenDue") || d.Before("PaidWhenDue").toBool(); }, true};
    // Holds for a deposit that already had a return date, or once ReturnCheque has set IsReturned
    // for a cheque that has just come back.
    const If returned{[](Row d) { return d.Bit("IsReturned") || !d.Before("BounceDate").isNull(); }, true};
    return {{"Deposit Date :", document::date},
            {"Policy No. :", "PolicyPropInternalNo", document::Policies(), Then{[](Row d, Screens&) { deposit::WarnOfPolicy(d); }}},
            {"", "",
             Fields{document::Holder(),
                    {"Status :", "Status", codes::statuses, ReadOnly},
                    {"Plan :", "PlanNo", ReadOnly},
                    {"F U P :", "FUP", ReadOnly},
                    {"Term :", "PolicyTerm", ReadOnly},
                    {"No of Premiums :", "PayableCount", ReadOnly},
                    {"PPT :", "PolicyPPT", ReadOnly},
                    {"Total Premium :", "PayablePremium", ReadOnly},
                    {"Mode :", "PolicyMode", ReadOnly},
                    {"Late Fee :", "PayableFee", ReadOnly},
                    {"S.A.:", "PolicySum", ReadOnly},
                    {"Net Payable :", "NetPayable", ReadOnly},
                    {"Premium :", "PolicyPremium", ReadOnly},
                    {"Net Payable is without G.S.T.", ""}}},
            {"Type :", "DepositType", Codes{{"Premium Deposit", "P"}, {"Topup", "T"}}, linked},
            {"Units Purchased :", "Unit", Format{"#,0.0000"}, linked},
            {"No of Installments :", "NoOfInstallment", premium},
            {"Premium Amount :", "PremiumAmount", ReadOnly, premium},
            {"Late Fee :", "LateFee", premium},
            {"G.S.T (Premium) :", "ServiceTax"},
            {"G.S.T (Late Fee) :", "LateFeeServiceTax"},
            {"Others : ", "OtherAmount", charges},
            {"Others : ", "TopUp", topUp},
            {"Mode of Payment :", "ChequeNo", codes::depositPayments},
            {"Receipt No. :", "ReceiptNo"},
            {"Counts on the due date if possible, since the day of payment is not known", "PaidWhenDue", Wide, told},
            {"Net Amount. :", "NetAmount", ReadOnly},
            {"Chq Return Date :", "BounceDate", returned}};
}

// Runs as the entity's .saved step, so the date it names already takes the new deposit into
// account. Without a valid next due date it stays silent.
void TellNextFup(Row d)
{
    const QDate next = GetFirstUnpaidDueDate(d.Int("PolicyPropInternalNo"));
    if (next.isValid()) ask->Say("Next FUP : " + FormatDate(next));
}
}

// The name "PremiumDeposit" is also what DepositPremiums and ReturnCheque pass to Edit, so they
// have to change together. DepositType is part of .same because a premium and a top-up for one
// policy on one day are different deposits.
Entity PremiumDeposit()
{
    return {.name = "PremiumDeposit",
            .caption = "Premium Deposit",
            .tables = {{.name = "PremiumDeposit",
                        .extra = document::WithPolicySummary({{"NetAmount", Type::Money},
                                                              {"TopUp", Type::Money},
                                                              {"ProposedCount", Type::Int},
                                                              {"PricedOn", Type::Text},
                                                              {"IsReturned", Type::Bit},
                                                              {"PayableCount", Type::Int},
                                                              {"PayablePremium", Type::Text},
                                                              {"PayableFee", Type::Text},
                                                              {"NetPayable", Type::Text},
                                                              {"IsUnitLinked", Type::Bit}})}},
            .document = "PDP",
            .same = {document::date, "PolicyPropInternalNo", "DepositType"},
            .standsBeside = deposit::IsAnotherPayment,
            .check = deposit::Check,
            .recheck = deposit::Recheck,
            .rules = deposit::Rules(),
            .remove = ledger::spdpremiumdeposit,
            .saved = TellNextFup,
            .pages = {{"Main", MainFields()}, document::RemarkPage()},
            .list = PremiumDepositRegister()};
}

// Sets the policy only and leaves the warning about it to the caller, as DepositPremiums does.
void BeginDeposit(EntityModule& module, int policyPropInternalNo)
{
    module.Set().Current()["PolicyPropInternalNo"] = policyPropInternalNo;
    module.beginAt = "NoOfInstallment";
}

void DepositPremiums(Screens& screens, int policyPropInternalNo)
{
    screens.Edit("PremiumDeposit", {}, {}, [&](EntityModule& module) {
        BeginDeposit(module, policyPropInternalNo);
        // The policy field gives this warning after the user's choice. Here the policy is set by
        // code, so the warning is called for directly.
        deposit::WarnOfPolicy(module.Set().Current());
    });
}

void ReturnCheque(Screens& screens, int premiumDepositInternalNo)
{
    screens.Edit("PremiumDeposit", premiumDepositInternalNo, {}, [](EntityModule& module) {
        // Must be set for a first return: BounceDate is still empty then, and without the flag the
        // condition of the field at which the form begins would fail.
        module.Set().Current()["IsReturned"] = true;
        module.beginAt = "BounceDate";
    });
}

// Gives 0 in three cases: the record names no policy, nothing is owed today, or the policy takes
// no premiums. With two instalments owed on policy 57 that takes premiums, the result is 57.
int PolicyWithPremiumsDue(Row shown)
{
    // Lists differ in their columns. The query of the premium deposit register, for one, selects
    // no PolicyPropInternalNo, and reading it from such a row has to be avoided.
    if (shown.In().ColumnIndex("PolicyPropInternalNo") < 0) return 0;
    const TdmPolicy policy(shown.Int("PolicyPropInternalNo"));
    return policy.GetOwedInstalmentCount(Today()) && deposit::TakesPremiums(policy) ? policy.PolicyPropInternalNo : 0;
}
