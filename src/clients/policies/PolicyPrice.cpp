#include "clients/people/Lives.h"
#include "clients/policies/Policy.h"
#include "clients/policies/PolicyRules.h"
#include "ledger/TermsHeld.h"
#include "lines/OfferRules.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "lines/options/PlanOptions.h"
#include "plans/MaturityAge.h"
#include "plans/PutRight.h"
#include "plans/units/StoredFund.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

using namespace entity;
using namespace lines;

using plans::TDMPlan;
using plans::TPolicyDetail;

const TDMPlan* PlanOf(Row policy) { return plans::FindPlan(policy.Int("PlanInternalNo")); }

TPolicyDetail PolicyInput(Row p)
{
    return PolicyInput(p, p.In("InsuranceTransaction").Date("Date"), p.Lines("PolicyProposalRider"), p.Lines("PolicyProposalHolder"));
}

TPolicyDetail PolicyInput(Row p, QDate doc, RecordSet& riders, RecordSet& members)
{
    LineTable undated = policyLine;
    undated.columns.erase("CommencementDate");
    PlanLine line = undated.Read(p, [&](const QString& set) -> RecordSet& { return set == undated.riders ? riders : members; });
    line.DOC = doc;
    line.FUP = p.Date("LastUnPaidPremium");
    plans::FindMaturityAge(line);
    if (p.Value("HandicapChildAge").isNull()) line.NomineeAge = p.Int("AgeOfNominee");
    return line;
}

namespace {
bool HasOtherAge(Row p) { return WokeAny(p, {"HolderInternalNo", "InsuranceTransaction.Date"}) || IsLifePutRight(p); }

// Some plans are sold by the sum paid at maturity, from which the sum assured follows. A stored policy has the sum that its paper says.
void FollowMaturitySum(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    if (!plan || !plan->traits.switches.FQuotedByMaturitySA) return;
    const TPolicyDetail policy = PolicyInput(p);
    const bool isOther = p.Woke("MSA") || (p.IsNew() && HasOtherAge(p));
    const bool sumLeads = p.Woke("SumAssured") || (IsTyped(p, "SumAssured") && !p.Woke("MSA"));
    if (p.Has("MSA") && !sumLeads && isOther)
        p["SumAssured"] = plan->CalcSAOfMaturitySA(policy, p.Amount("MSA"));
    else if (!p.Woke("MSA"))
        p["MSA"] = p.Has("SumAssured") ? plan->CalcMaturitySA(policy, policy.SumAssured) : Money();
}

bool HasTypedSum(Row p) { return p.Has("SumAssured") && IsTyped(p, "SumAssured"); }

// What the user has typed of a new pension, and the others follow from: its price, else its premium, else the annuity wanted.
QString GivenFigure(Row p, const TDMPlan& plan)
{
    if (p.IsNew() && IsPension(plan) && !plan.traits.unitLinked)
        for (const char* figure : {"SumAssured", "Premium", "Annuity"})
            if (p.Has(figure) && IsTyped(p, figure)) return figure;
    return {};
}

// As much accident cover as the life can still take. Another plan, sum, life or date may allow more or less, but leaves a smaller amount that was
// typed. Another mode leaves whatever was typed. The price that was found for a pension brings no cover by itself.
void FollowSum(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    const bool isOther = WokeAny(p, {"SumAssured", "PlanInternalNo"}) || HasOtherAge(p);
    if (!p.IsNew() || !(isOther || p.Woke("Mode")) || !plan || !p.Has("HolderInternalNo")) return;
    const TPolicyDetail policy = PolicyInput(p);
    const bool covers = plans::CoversAccident(policy);
    if (covers && p.Value("SumAssured").isNull()) return;
    const QString given = GivenFigure(p, *plan);
    const bool isFound = given == "Premium" || given == "Annuity";
    const Money most = covers ? plan->GetMaxAccidentSA(policy) : Money(), usual = isFound ? Money() : plans::AccidentCoverOfSum(policy, most);
    FillInUpTo(p, "AccidentAmount", usual, isOther ? most : std::max(most, p.Amount("AccidentAmount")));
}

// What a premium depends on, without and with its riders, and what only an annuity does.
const QStringList ofBarePremium{"PlanInternalNo",
                                "Lives",
                                "HolderInternalNo",
                                "ProposerInternalNo",
                                "JointHolderInternalNo",
                                "InsuranceTransaction.Date",
                                "Term",
                                "PremiumPayiTerm",
                                "Mode",
                                "SumAssured",
                                "AccidentAmount",
                                "HandicapChildAge",
                                "SurvivalBenefitOption",
                                "CancerCoverOption",
                                "PolicyProposalHolder"};
const QStringList ofPremium = ofBarePremium + QStringList("PolicyProposalRider");
const QStringList ofAnnuity{"Premium", "Annuity", "AnnuityOptionInternalNo", "AnnuityMode", "CashOption", "Unit", "FundInternalNo"};

// Nobody has typed the value.
void SetByItself(Row row, const QString& column, const QVariant& value)
{
    if (row.Value(column) == value) return;
    row[column] = value;
    row.In().host->NoteTyped(row, column, {});
}

// A stored policy's riders and accident cover are those of its paper. They follow what is put right, unless others were typed. A cover that other
// documents rest on stays.
void FollowCorrection(Row p)
{
    if (p.IsNew() || !PlanOf(p) || !p.Has("HolderInternalNo")) return;
    PlanLine entered = policyLine.ReadStored(p), line = policyLine.Read(p);
    entered.Mode = line.Mode;    // Another mode leaves the cover of the paper.
    const std::vector<Row> riders = policyLine.RidersOf(p);
    for (size_t i = 0; const Row& rider : riders) {    // Another slip may have changed them before.
        plans::TRider& years = line.Riders[i++];
        if (!rider.IsNew() && !IsTyped(rider, "Term")) years.RiderTerm = rider.Before("Term").toInt();
        if (!rider.IsNew() && !IsTyped(rider, "PremiumPayingTerm")) years.RiderPremiumPayingTerm = rider.Before("PremiumPayingTerm").toInt();
    }
    if (!IsTyped(p, "AccidentAmount")) line.AccidentAmount = entered.AccidentAmount;
    plans::PutRight(line, entered, plans::Change::Seen);
    for (size_t i = 0; const Row& rider : riders) {
        SetByItself(rider, "Term", line.Riders[i].RiderTerm);
        SetByItself(rider, "PremiumPayingTerm", line.Riders[i++].RiderPremiumPayingTerm);
    }
    if (line.AccidentAmount != p.Amount("AccidentAmount") && DocumentsOfPolicy(Db(), p.Value("PolicyPropInternalNo")).isEmpty())
        SetByItself(p, "AccidentAmount", QVariant::fromValue(line.AccidentAmount));
}

// The premium of a stored policy's riders follows its mode alone, as one instalment like the policy's.
void FollowRiders(Row p)
{
    const bool anew = p.IsNew() ? WokeAny(p, ofBarePremium) : p.Woke("Mode");
    if (PlanOf(p) && p.Has("Mode") && (anew || p.IsNew())) SuggestRiders(policyLine, p, anew);
}

void DescribeRiders(Row p) { p["OptionDetail"] = RiderSummary(p.Lines("PolicyProposalRider")); }

// A pension is worked out from its price; without one from its premium, else from the annuity wanted.
plans::BenefitArgs PensionInput(Row p, const TDMPlan& plan, QDate doc, bool sumIsGiven)
{
    plans::BenefitArgs args{PolicyInput(p, doc, p.Lines("PolicyProposalRider"), p.Lines("PolicyProposalHolder"))};
    if (plan.traits.unitLinked && p.Has("FundInternalNo") && p.Amount("Unit") != 0) {    // The fund that it has grown to when it vests.
        const Money own = p.Amount("AnnualReturn");
        plans::BenefitArgs today = args;
        today.AsOnDate = Today();
        today.FUP = UnpaidFrom(args);
        today.Units = p.Amount("Unit");
        CompleteFund(plan, today, own, p.IsNew() ? plans::MissingUnits() : plans::MissingUnits::Of(p.Int("PolicyPropInternalNo")));
        std::tie(args.Units, args.NAV) = std::tie(today.Units, today.NAV);
        args.AsOnDate = args.FUP = args.DOC.addYears(args.Term);
        GrowFund(plan, today, own > 0 ? own : plan.GetAnnualReturn(today.FundInternalNo), args);
    }
    args.AsOnDate = plan.GetVestingDate(args);
    if (GivenFigure(p, plan) == "Annuity") args.Premium = 0;    // It was filled in.
    FindPurchasePrice(plan, args, sumIsGiven);
    return args;
}
plans::BenefitArgs PensionInput(Row p, const TDMPlan& plan)
{
    return PensionInput(p, plan, p.In("InsuranceTransaction").Date("Date"), HasTypedSum(p));
}

// Riders are stored as they were sold. A converted policy is priced with what that has left of them.
plans::BenefitArgs PricedInput(Row p, const TDMPlan& plan)
{
    plans::BenefitArgs args = IsPension(plan) ? PensionInput(p, plan) : plans::BenefitArgs{PolicyInput(p)};
    if (p.IsNew() || args.Riders.empty()) return args;
    const ledger::TermsHeld held = ledger::ReadTerms(Db(), {args.StoredKey}).value(args.StoredKey);
    held.FitRiders(args);
    const QDate newPremium = held.InForce(p.Date("LastUnPaidPremium"), p.Text("PolicyStatus")).newPremium;
    std::erase_if(args.Riders, [&](const plans::TRider& rider) { return ledger::IsPaidUp(rider, args.DOC, newPremium); });
    return args;
}

bool CanPrice(Row p) { return !p.Value("Term").isNull() && p.Has("Mode") && p.Has("HolderInternalNo") && p.In("InsuranceTransaction").Has("Date"); }

// An amount follows its suggestion unless it is stored or was typed. 0: no suggestion. The one from which a pension was worked out stays as it was
// given.
void SuggestAmount(Row p, const QString& column, Money amount, bool overTyped, const QString& given)
{
    const QString suggested = "Suggested" + column;
    p[suggested] = amount > 0 ? QVariant::fromValue(amount) : QVariant();
    if (p.Woke(column) || column == given) return;
    if (amount > 0 && (overTyped || !p.Has(column)))
        p[column] = amount;
    else if (p.Before(column).isNull())
        FillIn(p, column, p.Value(suggested));
}

void SuggestPrice(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    // What was typed for other terms is no longer right; what is filled in after it must not undo it.
    const bool anew = plan && p.IsNew() && WokeAny(p, ofPremium);
    Money premium, annuity;
    bool lacksRate = false;
    if (plan && CanPrice(p)) {
        plans::BenefitArgs args = PricedInput(p, *plan);
        if (p.IsNew() && args.NCO > 0 && plan->traits.sumFromMaturity && !HasTypedSum(p)) p["SumAssured"] = args.NCO;
        TPolicyDetail open = args;
        if (plan->traits.unitLinked) open.Premium = 0;    // the client chooses it, and his choice is no suggestion
        const std::optional<Money> suggested = SuggestedPremium(*plan, open);
        lacksRate = !suggested && p.Has("PremiumPayiTerm");
        if (suggested) args.Premium = premium = *suggested;
        if (IsPension(*plan) && p.Has("AnnuityMode") && p.Has("AnnuityOptionInternalNo")) annuity = plan->CalcAnnuityWithWorking(args);
    }
    const bool hasAmount = p.Has("SumAssured") || p.Has("Premium");    // Rates go by the sum, so nothing is known before it is typed.
    p["LacksRate"] = lacksRate && hasAmount && p.IsNew() && !plan->traits.unitLinked;
    const QString given = plan ? GivenFigure(p, *plan) : QString();
    SuggestAmount(p, "Premium", premium, anew && !plan->traits.unitLinked, given);
    if (plan && plan->traits.unitLinked) {    // What a fund will buy stands on no paper before it vests.
        if (p.IsNew() && p.Woke("PlanInternalNo")) p["Annuity"] = QVariant();
        p["SuggestedAnnuity"] = annuity > 0 ? QVariant::fromValue(annuity) : QVariant();
    } else
        SuggestAmount(p, "Annuity", annuity, false, given);    // The one that was typed stands on the paper.
}
}

void CompletePension(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    if (!plan || !IsPension(*plan) || !CanPrice(p)) return;
    const plans::BenefitArgs args = PensionInput(p, *plan, p.In("InsuranceTransaction").Date("Date"), p.Amount("SumAssured") > 0);
    if (p.Amount("SumAssured") == 0 && args.NCO > 0 && plan->traits.sumFromMaturity) p["SumAssured"] = args.NCO;
    if (p.Amount("Annuity") != 0 || plan->traits.unitLinked || !p.Has("AnnuityMode") || !p.Has("AnnuityOptionInternalNo")) return;
    if (const Money annuity = plan->CalcAnnuityWithWorking(args); annuity > 0) p["Annuity"] = annuity;
}

std::optional<Money> TariffPremium(PlanLine line)
{
    const TDMPlan* plan = line.Plan();
    if (!plan || IsPension(*plan) || plan->traits.unitLinked) return {};
    line.Premium = 0;
    return SuggestedPremium(*plan, line);
}

std::optional<PlanLine> PricedForItsDay(Row p)
{
    if (!PlanOf(p)) return {};
    PlanLine now = policyLine.Read(p), before = policyLine.ReadStored(p);
    for (PlanLine* line : {&before, &now}) PriceRiders(*line);
    if (TariffPremium(before) != p.Before("Premium").value<Money>()) return {};
    const std::optional<Money> premium = TariffPremium(now);
    if (!premium || *premium == now.Premium) return {};
    now.Premium = *premium;
    return now;
}

// What a pension costs buys an annuity that goes by the age.
static void FollowAnnuity(Row p, const TDMPlan& plan)
{
    const Row header = p.In("InsuranceTransaction");
    const auto annuityFrom = [&](QDate doc) { return plan.CalcAnnuityWithWorking(PensionInput(p, plan, doc, HasTypedSum(p))); };
    if (plan.traits.unitLinked || annuityFrom(header.Before("Date").toDate()) != p.Before("Annuity").value<Money>()) return;
    if (const Money annuity = annuityFrom(header.Date("Date")); annuity > 0) p["Annuity"] = annuity;
}

void PriceConfirmed(Row p)
{
    if (p.IsNew() || !p.Woke("InsuranceTransaction.Date") || !IsOnlyConfirmed(p)) return;
    if (const TDMPlan* plan = PlanOf(p); plan && IsPension(*plan)) return FollowAnnuity(p, *plan);
    const std::optional<PlanLine> line = PricedForItsDay(p);
    if (!line) return;
    p["Premium"] = line->Premium;
    for (size_t i = 0; const Row& rider : policyLine.RidersOf(p)) {
        const plans::TRider& priced = line->Riders[i++];
        rider["SumAssured"] = priced.RiderSumAssured;
        rider["Premium"] = priced.RiderPremium;
    }
}

// Some plans cost more from a certain year on: 9,000 until `change`, then 12,000. A policy has both premiums, but its file and its paper tell one: in
// later years that is 12,000, and then no other one follows. So the premium on the screen counts as the later one if the first unpaid premium lies
// after the change, unless it is just what the tariff asks at first. A premium that was stored with a later one is the first, and so is what the
// client chooses to pay into a fund.
static bool IsLaterPremium(Row p, const TDMPlan& plan, QDate change)
{
    const bool isStoredFirst = !p.IsNew() && !p.Changed("Premium") && !p.Before("Premium2").isNull();
    return !plan.traits.unitLinked && !isStoredFirst && p.Has("Premium") && p.Date("LastUnPaidPremium") >= change &&
           p.Amount("Premium") != p.Amount("SuggestedPremium");
}

// The premium of later years isn't on the screen. It is worked out anew with all that the first one goes by. Where the tariff has no rate for it, a
// stored one stays while only the lives or the Comm. Date are put right; so does one that a conversion has set. The ledger moves the day from which
// it holds.
void FollowPremium(Row p)
{
    const bool isDueOnOtherDay = p.Woke("LastUnPaidPremium") && (p.IsNew() || p.Changed("Premium"));
    if (!isDueOnOtherDay && !p.Woke("Premium") && !WokeAny(p, ofPremium)) return;
    const TDMPlan* plan = PlanOf(p);
    const bool changes = plan && plan->traits.switches.FUsesRatePeriods && !plan->traits.switches.FMemberDailyBenefit;
    const bool hasOtherTerms =
        p.IsNew() || isDueOnOtherDay || WokeAny(p, {"PlanInternalNo", "Term", "PremiumPayiTerm", "Mode", "SumAssured", "AccidentAmount", "Premium"});
    if (hasOtherTerms && (!changes || p.Woke("PlanInternalNo"))) p["Premium2"] = p["Premium2DOC"] = QVariant();
    if (!changes) return;
    const QStringList documents = hasOtherTerms ? QStringList() : DocumentsOfPolicy(Db(), p.Value("PolicyPropInternalNo"));
    if (documents.contains("Conversion") || (!documents.isEmpty() && !p.Has("Premium2"))) return;
    const std::vector<int> years = plan->GetApplicableYearList();
    if (years.empty()) return;    // its rates aren't loaded
    const int year = years.size() > 1 ? years[1] : 0;
    Refuse(year < 1, "Unable to calculate Premium Change Date");
    const TPolicyDetail policy = PolicyInput(p);
    const QDate change = policy.DOC.addYears(year - 1);
    const Money premium = IsLaterPremium(p, *plan, change) ? Money() : plan->CalcPremiumWithWorking(policy, year);
    if (premium <= 0 && !hasOtherTerms) return;
    p["Premium2DOC"] = premium > 0 ? change : QDate();    // 0 would make dues of nothing
    p["Premium2"] = premium > 0 ? QVariant::fromValue(premium) : QVariant();
}

std::vector<Rule> PriceRules()
{
    const QString date = "InsuranceTransaction.Date";
    return {
        {{"MSA", "SumAssured", "PlanInternalNo", "HolderInternalNo", "Lives", date}, FollowMaturitySum},
        {{"SumAssured", "PlanInternalNo", "HolderInternalNo", "Lives", "Mode", date}, FollowSum},
        {{"PlanInternalNo", "HolderInternalNo", "Term", "PremiumPayiTerm", "SumAssured", "Premium", date}, FollowCorrection},
        {ofBarePremium + QStringList{"PolicyProposalRider.SumAssured", "PolicyProposalRider.Premium"}, FollowRiders},
        {{"Term", date}, PriceConfirmed},
        {{"PlanInternalNo", "PolicyProposalRider"}, DescribeRiders},
        {ofPremium + ofAnnuity, SuggestPrice},
        {ofPremium + QStringList{"Premium", "LastUnPaidPremium"}, FollowPremium},
    };
}

void ShowPremiumWorking(Row policy, Screens&)
{
    const TDMPlan* plan = PlanOf(policy);
    if (!plan) return;
    plans::Working working;
    const TPolicyDetail input = PricedInput(policy, *plan);
    const std::optional<Money> suggested = SuggestedPremium(*plan, input, working);
    QStringList steps = working.Lines();
    if (plan->traits.unitLinked)
        steps << Tr("In this plan the client chooses the premium.");
    else if (!CanPrice(policy) || !policy.Has("SumAssured"))
        steps << Tr("Please enter Life Assured, Term, Sum Assured and Mode first.");
    else if (!policy.Has("PremiumPayiTerm"))
        steps << Tr(policy.In().captionOf("PremiumPayiTerm") + " must have a value");
    else if (LacksOption(policyLine.Read(policy)))
        steps << Tr("Please choose the option of the plan under Riders first.");
    else if (!suggested && plan->CalcPremiumWithoutRiders(input) > 0)
        steps << Tr(NoRate({{{input}}}));    // It names the rider.
    else if (!suggested)
        steps << Tr("The tariff has no rate for this plan, age and term. Please enter the premium from the policy.");
    ask->Show("Premium Calculation", steps);
}

void ShowAnnuityWorking(Row policy, Screens&)
{
    const TDMPlan* plan = PlanOf(policy);
    if (!plan || !IsPension(*plan)) return;
    plans::Working working;
    plan->CalcAnnuityWithWorking(PensionInput(policy, *plan), working);
    ask->Show("Premium Calculation", working.Lines());
}
