/*
 * Assembles the description from which the platform runs the proposal form and its register. The
 * behaviour comes from the functions in `proposal`: three sets of rules react to changed fields,
 * Check and RefuseConfirmed guard the record, and Pages lays it out. The rules pass state to one
 * another through the extra columns declared here. Removal first asks about the policy that would
 * go too, and an open form follows people whose records are put right.
 */
#include "clients/people/Lives.h"
#include "core/Codes.h"
#include "ledger/Deletes.h"
#include "plans/RiderNo.h"
#include "platform/entity/RemoveAsked.h"
#include "platform/system/Ask.h"
#include "transactions/proposals/ProposalRules.h"
#include "transactions/proposals/Proposals.h"

using namespace entity;

namespace {
// Other proposals and revivals stand in two lists: those still under consideration, and those with an outcome.
Table Applications(const QString& set, bool decided)
{
    // Both lists read the same table, so their conditions must stay complementary. A null outcome
    // fails `<> ''` and is caught by the coalesce, which puts each row in exactly one list.
    return {.name = "OtherProposalRevivalDetail",
            .where = decided ? "TypeOfApplication <> ''" : "coalesce(TypeOfApplication, '') = ''",
            .as = set,
            .extra = {{"IsOwnPolicy", Type::Bit}},
            .check = [decided](Row other) {
                // A row entered among the decided ones without an outcome would come back in the
                // pending list. `decided` is captured by value because the check runs after this
                // function has returned.
                Refuse(decided && !other.Has("TypeOfApplication"), "Type Of Application must have a value", "TypeOfApplication");
            }};
}

QString Lost(Database& db, const QVariant& key)
{
    // The question depends on the policy, not on the proposal, so the proposal's key is first
    // turned into the key of its policy.
    return proposal::LostWith(db, db.Int("select PolicyPropInternalNo from Proposal where ProposalInternalNo = :key", {{"key", key}}));
}

// Older programs have marked a rider on the proposal itself.
QString HasRider(const QString& mark, int rider, int orRider)
{
    // The result is a count and not a bit: a mark of 1 and one matching rider give 2, so test it
    // for more than zero. Without the coalesce a null mark would make the whole sum null and hide
    // the riders. The text relies on the alias `o` for Proposal and ends in a comma, so another
    // column must follow it.
    return QString("coalesce(o.%1, 0) + (select count(*) from ProposalRider x where x.ProposalInternalNo = o.ProposalInternalNo "
                   "and x.RiderInternalNo in (%2, %3)) as %1, ")
        .arg(mark)
        .arg(rider)
        .arg(orRider);
}

List ProposalRegister()
{
    // A proposal shares its key with its InsuranceTransaction, which holds the date. Holder, plan
    // and agency are inner joins, so a proposal that lacks one of them drops out of the register;
    // what is optional is joined from the left. A term of 0 is shown as empty.
    return {.caption = "Proposal Register",
            .sql = R"(
                select o.ProposalInternalNo, o.ProposalNo, t.Date, m.MemberInternalNo, m.Name, m.BirthDate, f.Name as FamilyName, r.Name as ProposerName,
                    j.Name as JointName, p.PolicyNo, a.AgencyName, i.PlanNo, nullif(o.Term, 0) as Term, o.PremiumPayingTerm, o.Mode, o.SumAssured,
                    o.AccidentAmount, o.Premium, n.Name as AnnuityOptionName, o.AnnuityMode, o.Annuity, )" +
                   HasRider("TermRider", plans::termRider, plans::newTermRider) +
                   HasRider("PremiumWaiver", plans::premiumWaiver, plans::illnessWaiver) + R"(o.CashOption, o.BOCNo, o.AmountDeposited
                from Proposal o
                join InsuranceTransaction t on t.TransactionInternalNo = o.ProposalInternalNo
                join Member m on m.MemberInternalNo = o.HolderInternalNo
                join InsurancePlan i on i.PlanInternalNo = o.PlanInternalNo
                join Agency a on a.AgencyInternalNo = o.AgencyInternalNo
                left join Family f on f.FamilyInternalNo = m.FamilyInternalNo
                left join Member r on r.MemberInternalNo = o.ProposerInternalNo
                left join Member j on j.MemberInternalNo = o.JointHolderInternalNo
                left join PolicyProposal p on p.PolicyPropInternalNo = o.PolicyPropInternalNo
                left join AnnuityOption n on n.AnnuityOptionInternalNo = o.AnnuityOptionInternalNo
                where m.Name like :sprmName order by m.Name, o.ProposalNo)",
            .columns = {{"Proposal No", "ProposalNo"},
                        {"Client Name", "Name"},
                        {"D.O.B", "BirthDate"},
                        {"Date", "Date"},
                        {"Plan", "PlanNo"},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayingTerm"},
                        {"Mode", "Mode", codes::modes},
                        {"S.A", "SumAssured", Format{"#,0"}},
                        {"Accident Amount", "AccidentAmount", Format{"#,0"}},
                        {"Premium", "Premium"},
                        {"Policy No", "PolicyNo"},
                        {"Family Name", "FamilyName"},
                        {"Agency Name", "AgencyName"},
                        {"BOC No", "BOCNo"},
                        {"Amount Deposited", "AmountDeposited"},
                        {"Proposer Name", "ProposerName", Hidden},
                        {"Joint Holder", "JointName", Hidden},
                        {"Annuity Option", "AnnuityOptionName", Hidden},
                        {"Annuity Mode", "AnnuityMode", codes::annuityModes, Hidden},
                        {"Annuity", "Annuity", Hidden},
                        {"Term Rider", "TermRider", Hidden},
                        {"Premium Waiver", "PremiumWaiver", Hidden},
                        {"Cash Option", "CashOption", Hidden}}};
}
}

Entity Proposal()
{
    proposal::Rules rules;
    // Inserting at the end keeps the order within each set. PremiumRules, for one, lists the
    // search for a sum assured ahead of the pricing that reads it.
    for (const auto& some : {proposal::PartyRules(), proposal::PremiumRules(), proposal::HistoryRules()})
        rules.insert(rules.end(), some.begin(), some.end());
    // The rules reach these names as text. `planLine` names ProposalRider and ProposalHolder, and
    // the pension rules build SuggestedPremium, SuggestedAnnuity and SuggestedSumAssured by
    // putting "Suggested" before the figure's name, so renaming one here means renaming it there.
    // `module` calls Proposal() again only when a form is opened, so the function doesn't recurse
    // endlessly.
    return {.name = "Proposal",
            .tables = {{.name = "Proposal",
                        .extra = {{"SuggestedPremium", Type::Money},
                                  {"SuggestedAnnuity", Type::Money},
                                  {"SuggestedSumAssured", Type::Money},
                                  {"IsSumFound", Type::Bit},
                                  {"GivenFigure", Type::Text},
                                  {"Following", Type::Text},
                                  {"OptionDetail", Type::Text},
                                  {"HolderSex", Type::Text},
                                  {"IsMinor", Type::Bit},
                                  {"HistoryOf", Type::Int},
                                  {"AnswersOn", Type::Date},
                                  {"Lives", Type::Text},
                                  {"IsNomineeMember", Type::Bit},
                                  {"FormerNominee", Type::Text},
                                  {"IsNomineeAgeKnown", Type::Bit},
                                  {"IsAppointeeMember", Type::Bit},
                                  {"FormerAppointee", Type::Text}}},
                       {.name = "ProposalFemale", .extra = {{"IsPregnant", Type::Bit}}},
                       {"DocumentStatus"},
                       {"ProposalPersonalHistory"},
                       Applications("PendingApplications", false),
                       Applications("DecidedApplications", true),
                       {"ProposalMinor"},
                       {"ProposalMinorRelationship"},
                       {"ProposalRider"},
                       {"ProposalHolder"}},
            .document = "PRO",
            .number = "ProposalNo",
            .newRow = proposal::Start,
            .check = proposal::Check,
            .recheck = proposal::RefuseConfirmed,
            .rules = rules,
            .remove = RemoveAsked(Lost, ledger::spdProposal),
            .saved = [](Row p) { ask->Say("Proposal saved as Proposal No. " + p.Text("ProposalNo")); },
            .pages = proposal::Pages(),
            .list = ProposalRegister(),
            .module = [](Database& db) { return ListeningModule(db, Proposal(), proposal::FollowPeople); }};
}
