/*
 * Tests offered lines, policies in hand and typed records against the rules of their plan. Most
 * functions hand a condition, the words for the user and often a column to Refuse; the others
 * collect objections that the user may pass over, which WarnOfUnderwriting puts to him in one
 * question. The checks of a line share no state and read the plan through line.Plan() without
 * testing it, so CheckPlan has to run before them. Limits for the accident cover come from
 * AccidentLimit, which several checks here share.
 */
#include "lines/Checks.h"
#include "core/Modes.h"
#include "core/People.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "platform/data/Show.h"
#include "platform/data/SqlFunctions.h"
#include "platform/entity/Entity.h"
#include "platform/system/Today.h"

namespace lines {

void CheckPlan(const PlanLine& line) { Refuse(!line.Plan(), "Please select plan no", "PlanInternalNo"); }

// A plan with a guaranteed addition may show a bonus rate even if it is without profit. Where it
// has neither, only 0 passes.
void CheckBonus(const PlanLine& line)
{
    const auto& plan = line.Plan()->Row();
    Refuse(!plan.WithProfit && plan.GuranteedAddition == 0 && line.BonusRate != 0, "This Plan cannot have Bonus", "Bonus");
}

void CheckJointLife(const PlanLine& line)
{
    if (!line.Plan()->Row().JointLife) return;
    Refuse(!line.JointHolderInternalNo, "Joint Holder Name is required for Joint Life Type Plans", "JointHolderInternalNo");
    Refuse(line.JointHolderInternalNo == line.HolderInternalNo, "Joint Live must be another person than the Life Assured", "JointHolderInternalNo");
}

// Refuses only if the plan is open to just one sex and the other is recorded. A life without a
// recorded sex passes here, unlike in SexObjection.
void CheckSex(const PlanLine& line)
{
    const auto& plan = line.Plan()->Row();
    Refuse(plan.ApplicableMale && !plan.ApplicableFemale && line.HolderSex == "F", "This Plan allows only Male Lives", "PlanInternalNo");
    Refuse(plan.ApplicableFemale && !plan.ApplicableMale && line.HolderSex == "M", "This Plan allows only Female Lives", "PlanInternalNo");
}

QString SexObjection(const plans::tariff::InsurancePlan& plan, const QString& sex)
{
    if (sex == "M") return plan.ApplicableMale ? "" : "This Plan is not applicable for male";
    return plan.ApplicableFemale ? "" : "This Plan is not applicable for female";
}

// The amount must match exactly: with a sum of 300,000 and a limit of 200,000 only 200,000 passes,
// neither less nor more.
void CheckInBuiltAccident(const PlanLine& line)
{
    if (!line.Plan()->Row().InBuiltAccident) return;
    const Money allowed = std::min(line.SumAssured, AccidentLimit(line));
    Refuse(line.AccidentAmount != allowed, "This Plan has InBuilt Accident Benefit. Accident Amount should be equal to " + allowed.ToText(),
           "AccidentAmount");
}

// The tariff lists the modes of each plan, so a mode without a row there is refused.
void CheckMode(const PlanLine& line)
{
    Refuse(plans::Rows<plans::tariff::Mode>(line.PlanInternalNo, line.Mode).empty(),
           "Please enter correct Mode. This plan does not allow the selected mode", "Mode");
}

void CheckLeastSum(const PlanLine& line)
{
    const Money least = line.Plan()->GetMinSA(line);
    Refuse(line.SumAssured < least, "Invalid Sum Assured. Minimum sum assured must be greater than or equal to " + FormatAmount("0.00", least),
           "SumAssured");
}

// A life without a valid birth date does not count as a minor. Plans with a built-in cover are
// left to CheckInBuiltAccident, which wants an exact amount.
void CheckAccidentOfMinor(const PlanLine& line)
{
    const bool isMinor = line.HolderBirthDate.isValid() && line.Age() < fullAge;
    Refuse(isMinor && line.AccidentAmount > AccidentLimit(line) && !line.Plan()->Row().InBuiltAccident, "Accident Amount Can't be given to minor",
           "AccidentAmount");
}

void CheckAccident(const PlanLine& line)
{
    // No cover is a valid choice, so the least amount at the end binds only lines that have one.
    if (line.AccidentAmount <= 0) return;
    // This goes before the general limit so that a minor's line is refused for his age and not for
    // his earlier policies.
    CheckAccidentOfMinor(line);
    const plans::TDMPlan& plan = *line.Plan();
    // The limit is worked out once with the cover in hand and once without. If that gives 200,000
    // and 500,000, the other lines have taken the difference, and the message names them as well.
    if (const Money limit = AccidentLimit(line); line.AccidentAmount > limit && !plan.Row().InBuiltAccident) {
        // The other lines may have taken what his policies leave him.
        const bool hasOthers = plan.GetMaxAccidentSA(line, line.AccidentInHand) == limit && plan.GetMaxAccidentSA(line) > limit;
        Refuse(true,
               "Accident Amount Can't be greater than " + FormatAmount("0.00", limit) +
                   " because it exceeds the total accident amount avilable for the holder according to the previous policy(s)" +
                   (hasOthers ? " and the other plans chosen here" : ""),
               "AccidentAmount");
    }
    Refuse(line.AccidentAmount < plan.traits.leastAccident, "Accident Amount must be >= " + plan.traits.leastAccident.ToText(), "AccidentAmount");
}

// A sum of 500,000 allows a cover of 500,000, or 1,000,000 where the plan has the switch for twice
// the sum. Unknown plans and plans without a sum are not judged.
void CheckAccidentForSum(const plans::TPolicyDetail& policy)
{
    const plans::TDMPlan* plan = plans::FindPlan(policy.PlanInternalNo);
    if (!plan || !plan->traits.hasSum) return;
    const Money most = policy.SumAssured * (plan->traits.switches.FAccidentUpToTwiceSA ? 2 : 1);
    Refuse(policy.AccidentAmount > most, "With this sum assured the plan covers accidents for " + FormatAmount("#,0", most) + " at most",
           "AccidentAmount");
}

// The cover is unknown if the plan's row has an accident benefit below 1, or if there is no
// ceiling for it and none is built in. Without a plan or a cover there is nothing to doubt.
bool HasUnknownAccidentCover(const plans::TPolicyDetail& policy)
{
    const plans::TDMPlan* plan = plans::FindPlan(policy.PlanInternalNo);
    if (!plan || policy.AccidentAmount <= 0) return false;
    return plan->Row().AccidentDeathBenefit < 1 || (plan->traits.accident.ceiling == 0 && !plan->Row().InBuiltAccident);
}

// Gives the plan's first message about the age, or an empty text if there is none or the plan is
// no pension. CheckPensionAge refuses with it, while CheckUnderwriting only asks.
static QString PensionAgeObjection(const PlanLine& line)
{
    QStringList messages;
    if (IsPension(*line.Plan())) line.Plan()->CheckPensionAge(line, messages);
    return messages.value(0);
}

void CheckPensionAge(const PlanLine& line)
{
    const QString why = PensionAgeObjection(line);
    Refuse(!why.isEmpty(), why, "Term");
}

void CheckPrincipal(const PlanLine& line)
{
    // The holder himself must be among the members with a sum above 0. The test for the end of the
    // list has to come before the sum is read.
    const auto principal = std::ranges::find(line.Members, line.HolderInternalNo, &plans::THolderDetail::HolderInternalNo);
    Refuse(line.Plan()->traits.switches.FMultiMember && (principal == line.Members.end() || principal->SumAssured <= 0),
           "Principal Insured's Sum Assured not defined", "OptionDetail");
    const Money ofLives = line.Plan()->GetSAOfMembers(line);
    Refuse(line.Plan()->traits.switches.FMultiMember && line.SumAssured < ofLives,
           "Invalid Sum Assured. Minimum sum assured must be greater than or equal to " + FormatAmount("0.00", ofLives), "SumAssured");
}

void CheckProposer(const PlanLine& line) { Refuse(!line.ProposerInternalNo, "The Proposer must be chosen under Option", "Options"); }

void CheckPriced(const PlanLine& line)
{
    const plans::TDMPlan& plan = *line.Plan();
    // The order picks the words: without a sum there is nothing to price, so only the premium is
    // asked for. With a sum but no premium the next line tells which rate is wanting. Unit-linked
    // plans get the first message in either case.
    Refuse(line.Premium <= 0 && (plan.traits.unitLinked || line.SumAssured <= 0), "Premium must have a value", "Premium");
    Refuse(line.Premium <= 0, NoRate(line) + ". Please enter the premium", "Premium");
    Refuse(IsPension(plan) && line.Annuity <= 0, NoRate(line) + ". Please enter the annuity", "MaturityAmount");
}

// The plan's general message is asked for only if the policy raised no objection of its own. The
// pension age is added in both cases.
void CheckUnderwriting(const PlanLine& line)
{
    const plans::Messages messages = line.Plan()->ValidatePolicy(line);
    std::vector<Ask::Objection> ofAge;    // Only a quotation refuses it.
    if (const QString why = PensionAgeObjection(line); !why.isEmpty()) ofAge.push_back({why, why});
    WarnOfUnderwriting(messages.empty() ? line.Plan()->GetPlanMessage(line) : messages, ofAge);
}

// A column that was not just typed passes whatever it holds, and so does 0.
void CheckTypedAmounts(Row row, const QStringList& columns)
{
    for (const QString& column : columns) Refuse(row.Woke(column) && row.Amount(column) < 0, row.In().captionOf(column) + " can't be less than 0");
}

void CheckTypedRates(Row row, const QStringList& columns, int below)
{
    // Both ends are shut out: with a bound of 100, 99.99 and -99.99 pass, but 100 and -100 don't.
    for (const QString& column : columns)
        Refuse(row.Woke(column) && (row.Amount(column) >= below || row.Amount(column) <= -below), row.In().captionOf(column) + " is out of range");
}

void CheckTaxSlabs(Row row, const QStringList& columns)
{
    for (const QString& column : columns)
        Refuse(row.Woke(column) && (row.Amount(column) < 0 || row.Amount(column) >= 100), row.In().captionOf(column) + " must be between 0 and 100",
               column);
}

// With a paying term of 10 years a first unpaid premium 120 months after the start still passes,
// as it does when all premiums are paid; 121 months is beyond.
static bool IsBeyondPayingTerm(const PlanLine& policy) { return MonthsBetween(policy.DOC, policy.FUP) > 12 * policy.PremiumPayingTerm; }

// All dues are counted on from the first unpaid one. After a short month its day may have stayed on the 28th or later.
static bool IsDueDate(const PlanLine& policy)
{
    // A mode with a step of 0 months has no series of dues to compare with, so any date passes.
    const int step = GetModeMonths(policy.Mode);
    // Days from the 28th on count as the same: a policy begun on 31 January may be due on 28
    // February.
    const bool sameDay = std::min(policy.FUP.day(), 28) == std::min(policy.DOC.day(), 28);
    // With a step of 3 months, 6 months after the start is a due date and 7 is not.
    return !step || (sameDay && MonthsBetween(policy.DOC, policy.FUP) % step == 0 && !IsBeyondPayingTerm(policy));
}

std::vector<Ask::Objection> ObjectionsToTerms(const PlanLine& policy, bool hasOtherTerms, bool hasOtherDues)
{
    std::vector<Ask::Objection> objections;
    if (hasOtherTerms && !AreTermsOffered(policy))
        objections.push_back(
            {"Term not offered", "The plan does not offer this term and premium paying term at this age. Please compare them with the policy."});
    // Another mode or date calls for the full test. If only the terms have changed, the date need
    // only lie within the paying term. A policy without a valid date is not judged.
    if (policy.FUP.isValid() && (hasOtherDues ? !IsDueDate(policy) : hasOtherTerms && IsBeyondPayingTerm(policy)))
        objections.push_back(
            {"F. U. P. is no due date", "By Comm. Date and Mode no premium falls due on the F. U. P. Please compare them with the policy."});
    return objections;
}

void CheckPayingTerm(Row row, const char* payingTerm, int termKept, int payingKept)
{
    // Each figure comes from the row if it has one, else from what the caller kept. If the term is
    // left empty, 20 is kept and 25 is typed for paying, that is refused; equal figures pass.
    const int term = row.Has("Term") ? row.Int("Term") : termKept, paying = row.Has(payingTerm) ? row.Int(payingTerm) : payingKept;
    Refuse((row.Changed("Term") || row.Changed(payingTerm)) && term > 0 && paying > term,
           "Premiums can't be paid for longer than the term. Please correct the term or the premium paying term", payingTerm);
}

// Changes only its own copy, for the check: the birth dates in the caller's policy stay true.
plans::TPolicyDetail WithLaterLives(plans::TPolicyDetail policy)
{
    const plans::TDMPlan* plan = plans::FindPlan(policy.PlanInternalNo);
    if (!plan || !plan->traits.switches.FMemberDailyBenefit) return policy;    // A couple insures both lives from the first day.
    for (plans::THolderDetail& member : policy.Members) {
        const int youngest = member.Relationship == "C" ? 3 : 12 * fullAge;    // months
        // Whoever is still too young today keeps his true date, so that the plan can object to
        // him. The life marked P is not moved at all.
        const bool hasJoined = member.Relationship != "P" && member.BirthDate.addMonths(youngest) <= Today();
        // The date moves back just far enough to reach the least age on the first day. In a policy
        // of 1 January a child born in the following June counts as born on the 1 October before.
        // Older lives stay as they are.
        if (hasJoined) member.BirthDate = std::min(member.BirthDate, policy.DOC.addMonths(-youngest));
    }
    return policy;
}

void WarnOfUnderwriting(const plans::Messages& messages, const std::vector<Ask::Objection>& more)
{
    std::vector<Ask::Objection> objections;
    for (const int number : messages) {
        QSqlQuery remark = Db().Run("select ShortRemark, LongRemark from Underwritting where IndexNo = :number", {{"number", number}});
        // A number without a row in the table is still told, by the number itself, so that no
        // objection gets lost.
        const QString unknown = "The plan objects with message " + QString::number(number);
        const Ask::Objection objection =
            remark.next() ? Ask::Objection{remark.value(0).toString(), remark.value(1).toString()} : Ask::Objection{unknown, unknown};
        // Several numbers share their words.
        if (!std::ranges::count(objections, objection.full, &Ask::Objection::full)) objections.push_back(objection);
    }
    objections.insert(objections.end(), more.begin(), more.end());
    // Without objections nothing is asked. If the user does not pass over them, Abort ends the
    // saving without a further message.
    if (!objections.empty() && !ask->PassesOver(objections)) throw Abort{};
}

}
