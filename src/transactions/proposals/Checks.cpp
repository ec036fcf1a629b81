/*
 * Decides whether a proposal may be saved, and words the warning about what is lost with a policy.
 * Check first refuses a proposal that is already confirmed and clears answers that no longer
 * apply. Then it reads the row into a PlanLine, against which the plan, the price and the riders
 * are tested. Questions about dates ahead of today and the objections to cover and premium come at
 * the end, after the refusals. LostWith stands apart from this and works on a policy that was made
 * from a proposal.
 */
#include "lines/Checks.h"
#include "clients/policies/Policy.h"
#include "clients/policies/PolicyParties.h"
#include "ledger/Deletes.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "transactions/PolicyDocument.h"
#include "transactions/proposals/ProposalRules.h"

using lines::PlanLine;

namespace proposal {
namespace {
// Plan and proposal must agree on whether two lives are insured. A joint plan also needs a second
// person who isn't the life assured.
void CheckJointLife(Row p, bool isJointPlan)
{
    const bool isJoint = p.Text("RelationWithHolder").toUpper() == "J";
    Refuse(isJointPlan && !isJoint, "Proposal For must be Joint for the Selected Plan", "RelationWithHolder");
    Refuse(isJointPlan && !p.Has("JointHolderInternalNo"), "Joint Holder must be entered", "JointHolderInternalNo");
    Refuse(isJointPlan && p.Int("JointHolderInternalNo") == p.Int("HolderInternalNo"), "Joint Live must be another person than the Life Assured",
           "JointHolderInternalNo");
    Refuse(!isJointPlan && isJoint, "Proposal For must not be Joint for the Selected Plan", "RelationWithHolder");
    // A joint holder left from a plan chosen earlier would otherwise be stored with a policy on
    // one life.
    if (!isJointPlan) p["JointHolderInternalNo"] = QVariant();
}

void CheckHolder(Row p)
{
    // The message is the same in both cases, but for "S" it points to the proposer's field.
    Refuse(!p.Has("HolderInternalNo"), "Life Assured must be entered",
           p.Text("RelationWithHolder") == "S" ? "ProposerInternalNo" : "HolderInternalNo");
    CheckLifeAssured(p);
}

void CheckDates(Row p)
{
    // Both dates must be there before the limit below is taken from them.
    Refuse(!document::DateOf(p).isValid(), "Proposal Date must have a value", document::date);
    Refuse(!p.Has("BackDating"), "Back Dating must have a value", "BackDating");
    // What has happened until the proposal is answered truly, also if the policy is to begin earlier.
    const QDate answered = std::max(document::DateOf(p), p.Date("BackDating"));
    // For a proposal of 10 May dated back to 1 March the limit is 10 May, so a medical report of
    // 20 April passes. An empty date sorts before the limit and passes too.
    const auto refuseLater = [&](Row row, const char* column, const char* message) { Refuse(row.Date(column) > answered, message, column); };
    refuseLater(p, "LastMedical", "Date of Last Medical Report can't be greater than proposal date");
    refuseLater(p.In("ProposalFemale"), "LastDelivery", "Holder Last Delivery date can't be greater than proposal date");
    refuseLater(p.In("ProposalFemale"), "LastMenstruation", "Holder Last Menstruation Date can't be greater than Proposal date");
}

// Only the weeks are stored, so without them she would sign that she isn't pregnant.
void CheckPregnancy(Row p)
{
    const Row female = p.In("ProposalFemale");
    // Asked of a female holder alone, so that a mark left from another holder doesn't block the
    // proposal.
    Refuse(p.Text("HolderSex") == "F" && female.Bit("IsPregnant") && !female.Has("WeekPregnant"), "No Of Weeks must have a value", "WeekPregnant");
}

void CheckPrice(Row p, const PlanLine& line)
{
    // Zero isn't null and passes here; the premium is tested for it further down.
    for (const char* column : {"Term", "PremiumPayingTerm", "Mode", "SumAssured"})
        Refuse(p.Value(column).isNull(), p.In().captionOf(column) + " must have a value", column);
    lines::CheckPayingTerm(p, "PremiumPayingTerm");
    document::RefuseNegative(p, {"Term", "PremiumPayingTerm", "SumAssured", "AccidentAmount", "Annuity", "AmountDeposited", "AnnualIncome",
                                 "ProposerAnnualIncome", "ServiceLength", "Height", "Weight"});
    // Cover that nobody touched isn't tested again when a stored proposal is saved. Another sum
    // assured repeats the first test, as the cover is measured against it.
    if (p.Changed("AccidentAmount") || p.Changed("SumAssured")) lines::CheckAccidentForSum(line);
    if (p.Changed("AccidentAmount")) {
        Refuse(lines::HasUnknownAccidentCover(line), lines::noAccidentCover, "AccidentAmount");
        lines::CheckAccidentOfMinor(line);
    }
    // A premium of zero or less is refused in either case. This only decides whether the message
    // adds the reason why the tariff gave no rate.
    const bool lacksRate = !p.Has("SuggestedPremium") && line.SumAssured > 0 && !IsPension(p) && !line.Plan()->traits.unitLinked;
    Refuse(line.Premium <= 0, lacksRate ? Tr("Invalid Premium Amount") + '\n' + Tr(lines::NoRate(line)) : "Invalid Premium Amount", "Premium");
    const bool lacksOption = !p.Has("AnnuityOptionInternalNo") && !lines::AllowedAnnuityOptions(line).empty();    // Plan 96 has none.
    // A pension needs its mode, and an option where the plan offers some. The message points to
    // the option first if both are missing.
    Refuse(IsPension(p) && (lacksOption || !p.Has("AnnuityMode")), "Annuity details should be entered ",
           lacksOption ? "AnnuityOptionInternalNo" : "AnnuityMode");
    lines::CheckPrincipal(line);
}

// Another employer has been chosen since. The form prints them whoever he is, and nobody sees a date that is refused there. Where none was ever
// chosen, those of the earlier proposal go on.
void DropAnswersOfForces(Row p)
{
    const char* employer = "HolderEmploymentType";
    if (p.Text(employer).toUpper() == "EMG") return;
    // Changed also catches a type that has just been emptied. On a new proposal without one, only
    // what was typed into these fields is cleared.
    const bool wasChosen = p.Has(employer) || p.Changed(employer);
    for (const char* column : {"SRNo", "Wing", "Rank", "LastMedical", "BelowA1Date"})
        if (wasChosen || (p.IsNew() && entity::IsTyped(p, column))) p[column] = QVariant();
}
}

// Confirming writes the policy's key into the proposal, so a key found there means that a policy
// was made from it.
void RefuseConfirmed(Row p)
{
    Refuse(Db().Int("select PolicyPropInternalNo from Proposal where ProposalInternalNo = :key", {{"key", p.Value("ProposalInternalNo")}}),
           "Proposal has already been confirmed. To make any changes please remove the confirmation entry");
}

void Check(Row p)
{
    RefuseConfirmed(p);
    // Must come before CheckDates, which would refuse a LastMedical that is about to be dropped.
    DropAnswersOfForces(p);
    PlanLine line = planLine.Read(p);
    if (!p.Has("Annuity")) line.Annuity = p.Amount("SuggestedAnnuity");    // The plan limits the pension, also where nobody has typed it.
    CheckHolder(p);
    lines::CheckPlan(line);
    CheckSex(p);
    lines::CheckInBuiltAccident(line);
    // The plan is used here without a test for null, so the checks of the plan above have to stay
    // ahead of it.
    CheckJointLife(p, line.Plan()->Row().JointLife);
    Refuse(HasMinorNominee(p) && !(p.Has("Appointee") && p.Has("AppointeeRelationWithNominee") && p.Has("ApointeeAge")),
           "Appointee Name, Age and Relation with the Nominee should be entered for an minor Nominee", "Appointee");
    CheckDates(p);
    CheckPregnancy(p);
    CheckPrice(p, line);
    CheckModeAndTerm(p);
    Refuse(p.Value("ServiceLength").isNull(), "Service Length cannot be blank", "ServiceLength");
    Refuse(std::ranges::any_of(p.Lines("Questions").Rows(), [](Row question) { return question.Bit("Compulsory") && !question.Has("Remark"); }),
           "Some Compulsory Medical details should be entered ", "Questions");
    p.In().CheckValues(p);
    // If the proposal, the deposit and the back dating were all typed as 10 May of a coming year,
    // the set holds one date and one question is asked. Dates that weren't changed are left out.
    std::set<QDate> ahead;    // One slip may have moved several.
    for (const auto& [row, column] : {std::pair(p.In("InsuranceTransaction"), "Date"), {p, "DepositDate"}, {p, "BackDating"}})
        if (row.Changed(column) && row.Date(column) > Today()) ahead.insert(row.Date(column));
    std::ranges::for_each(ahead, AskOfDayAhead);
    // Messages of the plan and of the riders are gathered with the objections, so that the user
    // sees them in one go.
    plans::Messages messages = line.Plan()->ValidatePolicy(line);
    std::ranges::copy(lines::ObjectionsToRiders(line), std::back_inserter(messages));
    std::vector<Ask::Objection> objections = ObjectionsToBackdating(p.Date("BackDating"), document::DateOf(p));
    if (const auto toPremium = ObjectionToPremium(p, line)) objections.push_back(*toPremium);
    lines::WarnOfUnderwriting(messages, objections);
}

// An empty text means that there is nothing to warn of, because the policy wasn't made from a
// proposal. Otherwise the policy itself heads the list, followed by the kinds of documents entered
// for it.
QString LostWith(Database& db, const QVariant& policy)
{
    if (!ledger::IsMadeFromProposal(db, policy)) return {};
    QStringList kinds = QStringList("Policy") + DocumentsOfPolicy(db, policy);
    if (IsBilled(db, policy)) kinds << "Commission Receipt";
    for (QString& kind : kinds) kind = Tr(kind);
    // Several may be deleted together.
    const QString name = db.Value("select PolicyNo || ', ' || Name from PolicyProposal join Member on MemberInternalNo = HolderInternalNo "
                                  "where PolicyPropInternalNo = :policy",
                                  {{"policy", policy}})
                             .toString();
    // Number and name are added after the translation, since they differ from policy to policy.
    return Tr(kinds.join(", ") + ",\ndetails for this Policy exists.\nContinuing deletion will delete all the related records also.\n"
                                 "Do you want to Continue deletion ?") +
           '\n' + name;
}

}
