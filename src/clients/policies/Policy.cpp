/*
 * Describes the policy form: its pages, the tables behind them and the functions that start,
 * check, save and delete a policy. Most of the code here decides which fields are open, by
 * conditions that look at the chosen plan, the mode or the nominee's age. The figures and the
 * rules are worked out elsewhere and reach the pages through fields such as SuggestedPremium and
 * LacksRate. A note below the premium tells the user what to do when the tariff or the plan leaves
 * something open.
 */
#include "clients/policies/Policy.h"
#include "clients/people/Lives.h"
#include "clients/people/Person.h"
#include "clients/policies/PolicyRules.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "ledger/Deletes.h"
#include "lines/options/PlanOptions.h"
#include "platform/entity/RemoveAsked.h"
#include "platform/entity/Screens.h"
#include "platform/system/Signals.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace {
// Wraps a test of the plan as a condition for a field or a page. While no plan is chosen the
// answer is no and the test isn't called, so the tests may use the plan without checking it. It
// takes a plain function pointer, so a lambda passed here can't capture anything.
If Plan(bool (*holds)(Row policy, const plans::TDMPlan& plan))
{
    return {[holds](Row p) {
        const plans::TDMPlan* plan = PlanOf(p);
        return plan && holds(p, *plan);
    }};
}
If Choice(const QString& field)    // a single one is no choice
{
    // Settled means that the value follows by itself. The condition is asked anew with the current
    // record, so the field opens again when another plan or age leaves a choice.
    return {[field](Row p) { return !p.IsSettled(field); }};
}
// The plan has several terms, but one at this age: a wrong birth date closes the box, and nothing else would tell why.
bool AgeLeavesOneTerm(Row p)
{
    // Answers no while the term is still open, which also spares the walk through all ages below.
    if (!PlanOf(p) || !p.IsSettled("Term")) return false;
    const lines::PlanLine line = lines::policyLine.Read(p);
    const plans::Years ages = line.Plan()->GetEntryAges();
    // Looks for an age at which the plan has more than one term, with the nominee's age and the
    // commencement unchanged. For entry ages 18 to 50, a list of two terms at 18 ends the search
    // at once. A plan with a single term at every age is searched to the end and gives no note,
    // since the birth date isn't to blame there.
    for (int age = ages.from; age <= ages.to; ++age)
        if (line.Plan()->GetEntryTermList(age, line.NomineeAge, line.DOC).size() > 1) return true;
    return false;
}
// What is told below the premium. Without the plan's option there is no rate either.
enum class Note { WithoutTax, OneTerm, NoRate, NoOption };
// The order decides which note wins when several apply. A missing option comes first, because the
// missing rate may only follow from it, and a missing rate comes before the remark on the term.
// The plan is tested before the line is read for its option.
Note NoteOf(Row p)
{
    if (PlanOf(p) && lines::LacksOption(lines::policyLine.Read(p))) return Note::NoOption;
    if (p.Bit("LacksRate")) return Note::NoRate;
    // With nothing special to tell, and also without a plan, the plain remark on the tax remains.
    return AgeLeavesOneTerm(p) ? Note::OneTerm : Note::WithoutTax;
}
// Shared by the four annuity fields of the main page. Building it at program start is no problem,
// as the plan is looked up only when the condition is asked.
const If pension = Plan([](Row, const plans::TDMPlan& plan) { return lines::IsPension(plan); });

// The three lives are chosen through Person without insisting on clients, so somebody who is none
// can still be taken after the question. Mode "P" is the single premium, which has no next unpaid
// one, so its field is closed. ECS needs a mode of more than one month. The four notes compare the
// same NoteOf, so exactly one of them applies at any time; a new Note value needs its own line
// here.
Page MainPage()
{
    return {"Main",
            {{"", "",
              Fields{{"Policy No :", "PolicyNo", OwnName},
                     {"Comm. Date :", "InsuranceTransaction.Date", Start{QDate()}, Required},
                     {"Live Assured :", "HolderInternalNo", Person("The Record of "), Link},
                     {"Proposer :", "ProposerInternalNo", Person("The Proposer Record of "), Link},
                     {"Joint Live :", "JointHolderInternalNo", Person("The Record of "), Link}}},
             {"Plan No :", "PlanInternalNo", Wide, Then{AskPlanOptions}, Unlisted{WhyPlanIsNotOffered}},
             {"Term :", "Term", Choice("Term")},
             {"Sum Assured :", "SumAssured", Format{"#,0"}},
             {"PPT :", "PremiumPayiTerm", Choice("PremiumPayiTerm")},
             {"Accident  Amt :", "AccidentAmount", Format{"#,0"},
              Plan([](Row, const plans::TDMPlan& plan) { return plan.Row().AccidentDeathBenefit >= 1; })},
             {"Mode :", "Mode", Choice("Mode")},
             {"F. U. P. :", "LastUnPaidPremium", If{[](Row p) { return p.Text("Mode") != "P"; }}},
             {"Riders :", "OptionDetail", ReadOnly, Press{EditRiders}, Wide},
             {"Premium* :", "Premium"},
             {"Suggested Premium :", "SuggestedPremium", ReadOnly, Link, Press{ShowPremiumWorking}},
             {"* Premium Without G.S.T.", "", Wide, If{[](Row p) { return NoteOf(p) == Note::WithoutTax; }, true}},
             {"* Premium Without G.S.T. At this age, the plan has one term. If the policy has another, please check the birth date.", "", Wide,
              If{[](Row p) { return NoteOf(p) == Note::OneTerm; }, true}},
             {"* The tariff has no rate for this plan, age and term. Please enter the premium without G.S.T.", "", Wide,
              If{[](Row p) { return NoteOf(p) == Note::NoRate; }, true}},
             {"Please choose the option of the plan under Riders first.", "", Wide, If{[](Row p) { return NoteOf(p) == Note::NoOption; }, true}},
             {"", "",
              Fields{{"Annu.Option :", "AnnuityOptionInternalNo", pension},
                     {"Annu.Mode:", "AnnuityMode", pension},
                     {"Annuity :", "Annuity", pension},
                     {"Suggested Annuity :", "SuggestedAnnuity", ReadOnly, Link, Press{ShowAnnuityWorking}, pension}}},
             {"Cash Option", "CashOption", Plan([](Row, const plans::TDMPlan& plan) { return plan.Row().CashOption; })},
             {"ECS", "ECS", If{[](Row p) { return GetModeMonths(p.Text("Mode")) > 1; }}},
             {"Send Premium Due SMS", "SendPremiumDueReminderSMS"},
             {"Aadhar Verified", "IsAadharVerified"},
             {"NEFT Submitted", "NEFTFormSubmitted"}}};
}

Page AgencyPage()
{
    // The two codes can be entered only for an agent from outside.
    const If outside{[](Row p) { return p.Bit("IsOutsideAgent"); }};
    // An agency without a company name is listed too, since coalesce gives it the default one. The
    // appointee's field depends on the nominee's age, which stands above it on the page.
    return {"Agency & Nominee",
            {{"", "",
              Fields{{"Agency Name :", "AgencyInternalNo",
                      Pick{"Agency", "",
                           "select AgencyInternalNo, AgencyName, AgencyCode from Agency where coalesce(CompanyShortName, 'LIC') = 'LIC' order by "
                           "AgencyName, AgencyCode"},
                      Link},
                     {"Branch No :", "BranchInternalNo", Pick{"Branch", "The Record of "}},
                     {"Agency Code :", "AgencyCode", outside},
                     {"D O Code :", "DOCode", outside},
                     {"Sub Agency :", "SubAgencyInternalNo"}}},
             {"Nominee :", "Nominee", Recalls, Words, clientNames, Link, OpenMemberNamed("Nominee")},
             {"Age :", "AgeOfNominee"},
             {"Relation :", "RelationWithNominee", Recalls, Translated},
             {"Appointee :", "Appointee", Recalls, Words, clientNames, Link, OpenMemberNamed("Appointee"), If{NeedsAppointee}},
             {"Tax Benefit To :", "TaxBenefitTo", Link, OpenMemberNamed("TaxBenefitTo")},
             {"Age Proof :", "AgeProof", codes::ageProofs},
             {"", "",
              Fields{{"Paysheet Code :", "PaysheetCode"},
                     {"Employee Code :", "EmployeeCode"},
                     {"Compl. Date :", "CompletionDate"},
                     {"Marking :", "SpecialRemark", Recalls},
                     {"Medical Tests :", "MedicalConducted", Wide},
                     {"Remark :", "InsuranceTransaction.Remark", Memo}}}}};
}

// The whole page depends on the plan, which must be unit linked and also keep fund details. The
// closing balance is read-only, as it follows from the purchases and withdrawals.
Page UnitPage()
{
    // Lists all funds, not just those of the plan, so older units in another fund keep a readable
    // name.
    const auto funds = "select FundInternalNo, Name from Fund order by Name";
    return {"Unit Details",
            {{"Fund :", "FundInternalNo"},
             {"Expected Growth / Annual Return :", "AnnualReturn"},
             {"", "PolicyProposalUnit",
              Fields{{"Date", "Date"},
                     {"Fund", "FundInternalNo", Translated, Pick{"Fund", "", funds}},
                     {"Units|Pur/Top", "Purchase", Format{"#,0.0000"}},
                     {"Units|Ded/ Withdraw", "Sale", Format{"#,0.0000"}},
                     {"Units|Close Bal.", "ClosingBalance", Format{"#,0.0000"}, ReadOnly}}}},
            Plan([](Row, const plans::TDMPlan& plan) { return plan.traits.unitLinked && plan.traits.fundDetails; })};
}
}

// The module entry calls this function again, which works because the call sits in a lambda that
// runs later. Called directly while the entity is being built, it would never end.
Entity Policy()
{
    // The names under extra are read by the conditions above and by the checks, so both sides must
    // be changed together. CheckPolicy calls RecheckPolicy itself before it asks anything.
    // LostWithPolicy returns an empty text if nothing rests on the policy. The hint on the display
    // is sent from the saved step.
    return {.name = "Policy",
            .tables = {{.name = "PolicyProposal",
                        .extra = {{"SuggestedPremium", Type::Money},
                                  {"SuggestedAnnuity", Type::Money},
                                  {"OptionDetail", Type::Text},
                                  {"Lives", Type::Text},
                                  {"MSA", Type::Money},
                                  {"LacksRate", Type::Bit},
                                  {"IsOutsideAgent", Type::Bit},
                                  {"IsNomineeClient", Type::Bit},
                                  {"FormerNominee", Type::Text}}},
                       {.name = "PolicyProposalRider", .match = ByAll},
                       {.name = "PolicyProposalHolder", .match = ByAll},
                       {.name = "PolicyProposalUnit",
                        .match = ByAll,
                        .extra = {{"OpeningBalance", Type::Money}, {"ClosingBalance", Type::Money}},
                        .checkRemove = CheckUnitRemoval}},
            .document = "POL",
            .newRow = StartPolicy,
            .check = CheckPolicy,
            .recheck = RecheckPolicy,
            .rules = PolicyRules(),
            .remove = RemoveAsked(LostWithPolicy, ledger::spdPolicyProposal),
            .saved = [](Row) { TSignalClient().Send(Signal::DisplayHint, Tr("Policy Saved")); },
            .pages = {MainPage(), AgencyPage(), UnitPage()},
            .list = PolicyRegister(),
            .module = [](Database& db) { return ListeningModule(db, Policy(), FollowPeople); }};
}
