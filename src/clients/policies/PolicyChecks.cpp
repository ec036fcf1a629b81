#include "clients/policies/PolicyParties.h"
#include "clients/policies/PolicyRules.h"
#include "core/Modes.h"
#include "ledger/Follow.h"
#include "lines/Checks.h"
#include "lines/LineTable.h"
#include "lines/Offers.h"
#include "lines/Riders.h"
#include "lines/options/PlanOptions.h"
#include "plans/PutRight.h"
#include "platform/data/Show.h"
#include "platform/entity/EntityModule.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace {
// What other documents were reckoned from: a conversion changes these. The number isn't among them, since nothing else could correct it.
const std::vector<const char*> keyTerms{"Term",        "PremiumPayiTerm",         "Mode",    "SumAssured", "AccidentAmount", "CashOption",
                                        "AnnuityMode", "AnnuityOptionInternalNo", "Annuity", "Premium"};

const QStringList neededTerms{"Term", "SumAssured", "AccidentAmount", "PremiumPayiTerm", "Mode", "Premium"};

// The column whose change matters to dependent records; none in a new policy. What was empty may be filled in. What is empty now, since another
// life may have other terms, is asked for in any case.
QString ChangedKeyTerm(Row p)
{
    // The only term of a plan may follow from the age of its lives. It goes with a life or a date that is put right.
    const bool hasOtherAge = IsDateChanged(p) || p.Changed("HolderInternalNo") || p.Changed("JointHolderInternalNo");
    // With a plan that is put right goes what only the wrong one has, such as an annuity.
    const auto isGone = [&, isOtherPlan = p.Changed("PlanInternalNo")](const char* column) {
        return isOtherPlan ? !p.Has(column) : p.Value(column).isNull() && neededTerms.contains(column);
    };
    // What a confirmed policy costs and pays goes with its commencement, and an annuity option is one of the plan's.
    const auto hasFollowed = [&](const QString& column) {
        if (column == "AnnuityOptionInternalNo") return p.Changed("PlanInternalNo") && !entity::IsTyped(p, column);
        return (column == "Premium" || column == "Annuity") && !entity::IsTyped(p, column) && IsOnlyConfirmed(p);
    };
    const auto changed = [&](const char* column) {
        return !p.Before(column).isNull() && p.Changed(column) && !isGone(column) && !(hasOtherAge && p.IsSettled(column)) && !hasFollowed(column);
    };
    if (p.IsNew()) return {};
    const QVariant key = p.Value("PolicyPropInternalNo");
    if (changed("LastUnPaidPremium") && Db().Int("select count(*) from PremiumDeposit where PolicyPropInternalNo = :key", {{"key", key}}))
        return "LastUnPaidPremium";
    // The plan may be corrected, unless a conversion has set it.
    if (changed("PlanInternalNo") &&
        Db().Int("select count(*) from Conversion where PolicyPropInternalNo = :key and PlanInternalNo <> 0", {{"key", key}}))
        return "PlanInternalNo";
    const auto found = std::find_if(keyTerms.begin(), keyTerms.end(), changed);
    return found == keyTerms.end() ? QString() : QString(*found);
}

// The kinds of records that rest on a policy. Its deposits don't count for a single premium, nor when it becomes one.
QStringList Dependents(Database& db, const QVariant& key, const QString& mode)
{
    const QString stored = db.Value("select Mode from PolicyProposal where PolicyPropInternalNo = :key", {{"key", key}}).toString();
    QStringList kinds = DocumentsOfPolicy(db, key);
    if (stored == "P") kinds.removeOne("Premium Deposit");
    return kinds == QStringList("Premium Deposit") && mode == "P" ? QStringList() : kinds;
}

// It stands on the policy's paper, but for what a fund will buy. A proposal may lack it: that keeps no later change of its policy from being saved.
bool NeedsAnnuity(Row p, const plans::TDMPlan& plan)
{
    // The only annuity option or mode of a plan fills itself in, which is no change by the user.
    const auto isChanged = [&](const char* column) { return p.Changed(column) && !p.IsSettled(column); };
    return lines::IsPension(plan) && !plan.traits.unitLinked &&
           (p.IsNew() || std::ranges::any_of(std::array{"PlanInternalNo", "AnnuityOptionInternalNo", "AnnuityMode", "Annuity"}, isChanged));
}

// It is missed only where the tariff can tell it. Until then the papers name none either.
bool LacksAnnuity(Row p, const plans::TDMPlan& plan)
{
    const bool isChosen = p.Has("AnnuityOptionInternalNo") && p.Has("AnnuityMode");
    return NeedsAnnuity(p, plan) && p.Amount("Annuity") <= 0 && (isChosen ? p.Has("SuggestedAnnuity") : plans::HasAnnuityRates(plan));
}

// What the policy pays rests on it. One that was stored without it keeps no other change from being saved.
bool NeedsOption(Row p)
{
    const auto isChanged = [&](const char* column) { return p.Changed(column); };
    return (p.IsNew() || std::ranges::any_of(std::array{"PlanInternalNo", "SurvivalBenefitOption", "CancerCoverOption"}, isChanged)) &&
           lines::LacksOption(lines::policyLine.Read(p));
}

// What is still empty is asked for before any objection to the rest: the plan's own fields as they stand on the page, then the others.
void CheckFilled(Row p, const plans::TDMPlan& plan)
{
    if (!p.Has("CompletionDate")) p["CompletionDate"] = p.In("InsuranceTransaction").Value("Date");
    // An older record may have it otherwise.
    if (const bool isJoint = p.Has("JointHolderInternalNo"), isForTwo = plan.Row().JointLife;
        isJoint != isForTwo && (p.IsNew() || p.Changed("JointHolderInternalNo") || p.Changed("PlanInternalNo")))
        Refuse(true,
               isForTwo ? QString("Joint Live must have a value")
                        : QString("Plan %1 covers one life. Please clear the Joint Live first").arg(plans::PlanRow(plan.traits.planNo).PlanNo),
               "JointHolderInternalNo");
    if (!lines::NeedsSum(plan) && !p.Has("SumAssured")) p["SumAssured"] = Money();
    Refuse(NeedsOption(p), "Please choose the option of the plan under Riders first.", "OptionDetail");
    for (const QString& column : neededTerms) Refuse(p.Value(column).isNull(), p.In().captionOf(column) + " must have a value", column);
    if (LacksAnnuity(p, plan) && p.Value("Annuity").isNull()) {
        const char* next = !p.Has("AnnuityOptionInternalNo") ? "AnnuityOptionInternalNo" : !p.Has("AnnuityMode") ? "AnnuityMode" : "Annuity";
        Refuse(true, "Invalid Annuity Amount", next);
    }
    p.In().CheckValues(p);
}

// What was proposed as first unpaid premium for another mode or commencement stays, since it may as well have been typed from the insurer's paper.
// The user is told what follows from it. A deposit or an imported file knows what is paid.
std::optional<Ask::Objection> ObjectionToFirstUnpaid(Row p)
{
    const Row header = p.In("InsuranceTransaction");
    const QDate before = header.Before("Date").toDate(), now = header.Date("Date"), unpaid = p.Date("LastUnPaidPremium");
    const QString mode = p.Text("Mode");
    if (p.IsNew() || !(p.Changed("Mode") || header.Changed("Date")) || p.Changed("LastUnPaidPremium") || p.Has("FupUpdatedOn")) return {};
    const QDate second = SecondPremium(p);
    if (!second.isValid() || unpaid != AddOneInstalment(p.Before("Mode").toString(), before)) return {};
    const QStringList documents = DocumentsOfPolicy(Db(), p.Value("PolicyPropInternalNo"));
    if (documents.contains("Premium Deposit") || documents.contains("Conversion")) return {};
    const QDate stays = ledger::MovedIn(ledger::IsDueIn(mode, unpaid, before) ? mode : "M", unpaid, before, now);
    if (stays == second) return {};
    return Ask::Objection{"F. U. P. may be wrong", "Premiums before " + FormatDate(stays) +
                                                       " count as paid. If only the first one was paid, the F. U. P. is " + FormatDate(second) +
                                                       ". Please compare it with the policy."};
}

// A figure that was proposed for other terms stays, too. One that the tariff didn't have for them was typed from the paper.
std::vector<Ask::Objection> ObjectionsToFormerFigures(Row p)
{
    QStringList figures{"Premium", "Annuity"};
    figures.removeIf([&](const QString& figure) {
        const Money amount = p.Amount(figure), suggested = p.Amount("Suggested" + figure);
        return p.Changed(figure) || amount == 0 || suggested == 0 || suggested == amount;
    });
    if (p.IsNew() || figures.isEmpty()) return {};
    EntityModule stored(Db(), Policy());
    stored.FormShowRecord(p.Value("PolicyPropInternalNo"));
    const Row former = stored.Set().Current();
    std::vector<Ask::Objection> objections;
    for (const QString& figure : figures)
        if (former.Value("Suggested" + figure) == former.Value(figure))
            objections.push_back(
                {figure + " may be wrong", "The " + figure.toLower() + " is still that of the former terms. For the new ones it is " +
                                               FormatAmount({}, p.Amount("Suggested" + figure)) + ". Please compare it with the policy."});
    return objections;
}

// The plan's own remarks name no figures, so the least sum is told with them.
std::vector<Ask::Objection> OwnObjections(Row p, const plans::TDMPlan& plan, const plans::TPolicyDetail& policy, bool planObjects)
{
    const bool hasOtherTerms = p.Changed("PlanInternalNo") || p.Changed("Term") || p.Changed("PremiumPayiTerm");
    const bool hasOtherDues = p.Changed("LastUnPaidPremium") || p.Changed("Mode");    // With the Comm. Date alone, the ledger moves them.
    lines::PlanLine line = lines::policyLine.Read(p);
    line.FUP = policy.FUP;
    const std::optional<Ask::Objection> toFirstUnpaid = ObjectionToFirstUnpaid(p);
    std::vector<Ask::Objection> objections = lines::ObjectionsToTerms(line, hasOtherTerms, hasOtherDues && !toFirstUnpaid);
    if (toFirstUnpaid) objections.push_back(*toFirstUnpaid);
    std::ranges::copy(ObjectionsToFormerFigures(p), std::back_inserter(objections));
    if (policy.DOC < policy.HolderBirthDate || policy.DOC < policy.JointHolderBirthDate)    // priced as a child of 0
        objections.push_back(bornLater);
    if (!p.IsNew() && IsDateChanged(p) && HasDocumentsBefore(p, policy.DOC)) objections.push_back(documentsBefore);
    if (NeedsAnnuity(p, plan) && !p.Has("AnnuityOptionInternalNo") && !lines::AllowedAnnuityOptions(line).empty())
        objections.push_back({"No annuity option", "What the heirs are paid depends on it. Please choose the one of the policy."});
    if (p.Changed("AccidentAmount") && lines::HasUnknownAccidentCover(policy)) objections.push_back(lines::unknownAccidentCover);
    // All units are valued at the price of the policy's fund.
    Money ofOtherFunds;
    for (const Row& unit : p.Lines("PolicyProposalUnit").Rows())
        if (unit.Value("FundInternalNo") != p.Value("FundInternalNo") && !unit.Has("PremiumDepositInternalNo"))
            ofOtherFunds += unit.Amount("Purchase") - unit.Amount("Sale");
    const bool hasNewUnits = p.Changed("FundInternalNo") || p.Lines("PolicyProposalUnit").IsChanged();
    if (hasNewUnits && p.Has("FundInternalNo") && ofOtherFunds > 0)
        objections.push_back({"Units of another fund", "The policy holds units that were bought in another fund. After a switch please enter them as "
                                                       "withdrawn, and the units of the new fund as bought."});
    if (const Money least = plan.GetMinSA(policy); planObjects && policy.SumAssured < least && !plan.traits.switches.FQuotedByMaturitySA)
        objections.push_back({"Lowest sum assured : " + FormatAmount("#,0", least), "This is the lowest sum assured that the plan allows here."});
    return objections;
}

bool LacksUnits(Row p, const plans::TDMPlan& plan)
{
    return plan.traits.unitLinked && std::ranges::all_of(p.Lines("PolicyProposalUnit").Rows(), &Row::IsUntouched);
}

// Without any units, the account begins in the policy's fund, or in the plan's own where there is nothing to choose.
void AddOwnFund(Row p, const plans::TDMPlan& plan)
{
    if (!LacksUnits(p, plan)) return;
    const Row unit = p.Lines("PolicyProposalUnit").Add();
    unit["Date"] = p.In("InsuranceTransaction").Value("Date");
    unit["FundInternalNo"] = p.Has("FundInternalNo") ? p.Value("FundInternalNo") : plan.GetDefaultFund();
}

// Of the commencement and the purchases and withdrawals of units.
QDate LatestChangedDay(Row p)
{
    std::vector<Row> dated = p.Lines("PolicyProposalUnit").Rows();
    dated.push_back(p.In("InsuranceTransaction"));
    QDate latest;
    for (const Row& row : dated)
        if (row.Changed("Date")) latest = std::max(latest, row.Date("Date"));
    return latest;
}

void CheckUnitsHeld(Row p)
{
    RecordSet& units = p.Lines("PolicyProposalUnit");
    Refuse(units.Count() && units.Rows().back().Amount("ClosingBalance") < 0 && units.IsChanged(), "More units are withdrawn than the policy holds",
           "PolicyProposalUnit");
}
}

void RecheckPolicy(Row p)
{
    Refuse(p.Changed("PolicyNo") && Taken(p, "PolicyNo"), "Policy No exists already", "PolicyNo");
    if (const QString changed = ChangedKeyTerm(p); !changed.isEmpty())
        Refuse(!Dependents(Db(), p.Value("PolicyPropInternalNo"), p.Text("Mode")).isEmpty(),
               "Policy can't be Saved. To Edit the policy, Use Policy Conversion", changed);
    QStringList terms{"PlanInternalNo", "HolderInternalNo"};
    std::ranges::copy(keyTerms, std::back_inserter(terms));
    if (IsDateChanged(p) || std::ranges::any_of(terms, [&](const QString& term) { return p.Changed(term); }))
        entity::RefuseChangedMeanwhile(p, terms);
}

void CheckPolicy(Row p)
{
    RecheckPolicy(p);    // These refusals come before any question.
    const plans::TDMPlan* plan = PlanOf(p);
    Refuse(!plan, "Please select plan no", "PlanInternalNo");

    const plans::TPolicyDetail policy = PolicyInput(p);
    if (plan->Row().InBuiltAccident && !p.Value("AccidentAmount").isNull()) {
        const Money allowed =
            plans::AccidentCoverOfSum(policy, plan->GetMaxAccidentSA(policy)) + (p.IsNew() ? Money() : p.Before("AccidentAmount").value<Money>());
        Refuse(policy.AccidentAmount > allowed, "This Plan has InBuilt Accident Benefit. Accident Amount should be equal to " + allowed.ToText(),
               "AccidentAmount");
    }
    Refuse(!policy.DOC.isValid(), "Comm. Date must have a value", "InsuranceTransaction.Date");
    // Without a mode, the terms that it follows from may be missing as well. One that the insurer has withdrawn since stays.
    const bool hasNewMode = p.Has("Mode") && (p.IsNew() || p.Changed("Mode") || p.Changed("PlanInternalNo"));
    Refuse(hasNewMode && plans::Rows<plans::tariff::Mode>(policy.PlanInternalNo, policy.Mode).empty(),
           "Please enter correct Mode. This plan does not allow the selected mode", "Mode");
    RefusePaidBefore(p, policy.DOC,
                     [&] { return !p.IsNew() && Dependents(Db(), p.Value("PolicyPropInternalNo"), p.Text("Mode")).contains("Premium Deposit"); });
    CheckFirstUnpaid(p, policy.DOC);
    CheckLifeAssured(p);
    CheckFilled(p, *plan);
    if (p.Changed("AccidentAmount") || p.Changed("SumAssured")) lines::CheckAccidentForSum(policy);
    lines::CheckPayingTerm(p, "PremiumPayiTerm");
    Refuse(plan->traits.fundDetails && LacksUnits(p, *plan) && !p.Has("FundInternalNo"), "For Unit Linked Plans, Fund Details must be entered",
           "FundInternalNo");
    CheckUnitsHeld(p);
    if (const QDate day = LatestChangedDay(p); day > Today()) AskOfDayAhead(day);
    plans::Messages messages = plan->ValidatePolicy(lines::WithLaterLives(policy));
    if (p.IsNew() || p.Changed("SumAssured") || p.Changed("AccidentAmount"))
        std::ranges::copy(lines::ObjectionsToRiders(lines::policyLine.Read(p)), std::back_inserter(messages));
    lines::WarnOfUnderwriting(messages, OwnObjections(p, *plan, policy, !messages.empty()));
    Refuse(policy.Premium <= 0, "Invalid Premium Amount", "Premium");
    Refuse(LacksAnnuity(p, *plan), "Invalid Annuity Amount", "Annuity");
    AddOwnFund(p, *plan);    // Last, since a refused save leaves the record as it was.
}

void CheckUnitRemoval(Row unit)
{
    Refuse(unit.Has("PremiumDepositInternalNo"),
           "This record is entered through Premium Deposit and therefore can be deleted by deleting Premium Deposit entry.");
}

QString LostWithPolicy(Database& db, const QVariant& key)
{
    const QString mode = db.Value("select Mode from PolicyProposal where PolicyPropInternalNo = :key", {{"key", key}}).toString(),
                  number = db.Value("select PolicyNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", key}}).toString();
    QStringList kinds = Dependents(db, key, mode);
    if (IsBilled(db, key)) kinds << "Commission Receipt";
    if (kinds.isEmpty()) return {};
    for (QString& kind : kinds) kind = Tr(kind);
    return kinds.join(",\n") + ", Details exists for Policy No : " + number +
           "\nContinuing deletion will delete all the related records also.\nDo you want to Continue deletion ?";
}

bool IsBilled(Database& db, const QVariant& policy)
{
    return db.Int("select count(*) from CommissionDetail where PolicyPropInternalNo = :policy", {{"policy", policy}});
}

bool IsOnlyConfirmed(Row policy) { return DocumentsOfPolicy(Db(), policy.Value("PolicyPropInternalNo")) == QStringList("Policy Confirmation"); }

QStringList DocumentsOfPolicy(Database& db, const QVariant& key)
{
    QStringList kinds;
    for (const auto& [table, kind] : {std::pair{"Maturity", "Maturity"},
                                      {"Conversion", "Conversion"},
                                      {"Loan", "Loan"},
                                      {"PremiumDeposit", "Premium Deposit"},
                                      {"Proposal", "Policy Confirmation"}}) {
        if (db.Int(QString("select count(*) from %1 where PolicyPropInternalNo = :key").arg(table), {{"key", key}})) kinds << kind;
    }
    return kinds;
}
