/*
 * Declares the form that turns a proposal into a numbered policy, with its main page, its register
 * and the reminders shown after a save. The entity edits a policy row together with its proposal,
 * holder and rider tables, and hands checking, field rules and changes to people's records to the
 * confirmation namespace. The main page reads both stored columns and extra ones declared in the
 * entity, so a field's name has to match in both places. Once a policy is saved, its row is looked
 * at again for details that the user still has to enter elsewhere.
 */
#include "clients/people/Lives.h"
#include "clients/policies/Policy.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "ledger/Deletes.h"
#include "platform/data/Show.h"
#include "platform/entity/RemoveAsked.h"
#include "platform/system/Ask.h"
#include "transactions/PolicyDocument.h"
#include "transactions/proposals/ConfirmationRules.h"
#include "transactions/proposals/ProposalRules.h"
#include "transactions/proposals/Proposals.h"

using namespace entity;
using namespace document;

namespace {
Fields MainFields()
{
    // Only policies that have a number and that some proposal points to are offered, so a policy
    // entered without a proposal can't be picked here.
    const Names confirmed{"select PolicyPropInternalNo, PolicyNo from PolicyProposal where PolicyNo <> '' "
                          "and PolicyPropInternalNo in (select PolicyPropInternalNo from Proposal) order by PolicyNo"};
    const Press openPolicy{[](Row policy, Screens& screens) {
        // A new row isn't stored yet, so there is no policy to open and the press does nothing.
        if (!policy.IsNew()) screens.Open("Policy", policy.Value(policyKey));
    }};
    // The commencement date starts empty but is required, so the user has to enter it himself. The
    // second proposal shows if there is a joint holder or if one is already filled in, so a number
    // entered there stays visible even without a joint holder.
    return {{"Policy No :", "PolicyNo", OwnName, confirmed, Link, openPolicy},
            {"Proposal No :", "FirstProposal"},
            {"Comm. Date :", date, Start{QDate()}, Required},
            {"Joint Live Proposal :", "SecondProposal",
             If{[](Row policy) { return policy.Has("JointHolderInternalNo") || policy.Has("SecondProposal"); }}},
            {"Proposal Details:", "",
             Fields{Holder("Live Assured :"),
                    Holder("Proposer :", "ProposerInternalNo"),
                    Holder("Joint Live :", "JointHolderInternalNo"),
                    {"Plan No. :", "PlanNo", ReadOnly},
                    {"Term :", "Term", ReadOnly},
                    {"PP Term :", "PremiumPayiTerm", ReadOnly},
                    {"Sum Assured :", "SumAssured", Format{"#,0"}, ReadOnly},
                    {"Accident  Amt :", "AccidentAmount", Format{"#,0"}, ReadOnly},
                    {"Mode :", "Mode", codes::modes, ReadOnly},
                    {"Premium :", "Premium", ReadOnly},
                    {"Employee Code:", "EmployeeCode", ReadOnly},
                    {"Pay Sheet Code:", "PaysheetCode", ReadOnly},
                    {"Riders :", "OptionDetail", ReadOnly}}}};
}

// Lists one row for each proposal, so two proposals that share a policy appear twice under the
// same number. The inner joins leave out a proposal that has no policy, holder, plan or agency.
// DOC is the date of the policy's transaction, not of the proposal's, and a term of 0 is read as
// null.
List ConfirmationRegister()
{
    return {.caption = "Policy Confirmation Register",
            .sql = R"(
                select o.PolicyPropInternalNo, o.ProposalNo, p.PolicyNo, m.MemberInternalNo, m.Name, t.Date as DOC, i.PlanNo,
                    nullif(o.Term, 0) as Term, o.PremiumPayingTerm, o.Mode, o.SumAssured, o.Premium, a.AgencyName
                from Proposal o
                join PolicyProposal p on p.PolicyPropInternalNo = o.PolicyPropInternalNo
                join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
                join Member m on m.MemberInternalNo = o.HolderInternalNo
                join InsurancePlan i on i.PlanInternalNo = o.PlanInternalNo
                join Agency a on a.AgencyInternalNo = o.AgencyInternalNo
                where m.Name like :sprmName order by a.AgencyName desc, m.Name, o.ProposalNo)",
            .columns = {{"Proposal No", "ProposalNo"},
                        {"Policy No", "PolicyNo"},
                        {"Holder Name", "Name"},
                        {"DOC", "DOC"},
                        {"Plan", "PlanNo"},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayingTerm"},
                        {"Mode", "Mode", codes::modes},
                        {"Sum Assured", "SumAssured", Format{"#,0"}},
                        {"Premium", "Premium"},
                        {"Agency Name", "AgencyName"}}};
}

// A proposal names neither the fund of a unit-linked policy nor the premiums that were deposited besides the first: all that have fallen due since a
// back-dated commencement, or two by the month.
void AskForTheRest(Row policy)
{
    const plans::TDMPlan* plan = PlanOf(policy);
    // Units of 0 count as not entered yet. Where no plan is found, only this reminder is skipped
    // and the one on premiums is still considered.
    if (plan && plan->traits.unitLinked && plan->traits.fundDetails && policy.Amount("Unit") == 0)
        ask->Say("The policy is saved. Please open it and enter its fund and units");
    const Row proposal = policy.In("Proposal");
    const QDate second = AddOneInstalment(policy.Text("Mode"), DateOf(policy));
    // Either sign is enough. With a second instalment due on 1 February, a deposit dated 1
    // February or later counts; so does a deposit of 1000 for a premium of 500, whatever its date,
    // while 999 doesn't.
    const bool paidMore = second <= proposal.Date("DepositDate") || proposal.Amount("AmountDeposited") >= 2 * proposal.Amount("Premium");
    // The reminder appears only while the second instalment is the one recorded as unpaid, that
    // is, while just the first is entered.
    if (policy.Date("LastUnPaidPremium") == second && paidMore)
        ask->Say("The first premium is recorded. If those from " + FormatDate(second) +
                 " on were paid with the proposal, please enter their Premium Deposit");
}
}

Entity PolicyConfirmation()
{
    // The module is built from a fresh call of this same function. That call has to stay inside
    // the lambda, which runs later: made directly here, it would call itself without end.
    return {.name = "PolicyConfirmation",
            .caption = "Policy Confirmation",
            .tables = {{.name = "PolicyProposal",
                        .extra = {{"FirstProposal", Type::Int},
                                  {"SecondProposal", Type::Int},
                                  {"PlanNo", Type::Text},
                                  {"OptionDetail", Type::Text},
                                  {"FirstProposalAsRead", Type::Text},
                                  {"SecondProposalAsRead", Type::Text}}},
                       {"Proposal"},
                       {"PolicyProposalHolder"},
                       {"PolicyProposalRider"}},
            .document = "POL",
            .newRow = [](Row policy) { policy["FromPolicy"] = false; },
            .check = confirmation::Check,
            .recheck = confirmation::Recheck,
            .rules = confirmation::Rules(),
            .remove = RemoveAsked(proposal::LostWith, ledger::spdConfirmation),
            .saved = AskForTheRest,
            .pages = {{"Main", MainFields()}, RemarkPage()},
            .list = ConfirmationRegister(),
            .module = [](Database& db) { return ListeningModule(db, PolicyConfirmation(), confirmation::FollowPeople); }};
}
