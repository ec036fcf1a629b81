#include "clients/people/Lives.h"
#include "lines/Checks.h"
#include "lines/LinePrice.h"
#include "lines/OfferRules.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "lines/options/PlanOptions.h"
#include "plans/PutRight.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"
#include "transactions/PolicyDocument.h"
#include "transactions/proposals/ProposalRules.h"

using namespace entity;
using lines::Given;
using lines::PlanLine;
using lines::WokeAny;

namespace proposal {

const lines::LineTable planLine{.name = "Proposal",
                                .columns = {{"CommencementDate", "BackDating"}, {"PremiumPayiTerm", "PremiumPayingTerm"}},
                                .riders = "ProposalRider",
                                .lives = "ProposalHolder"};

namespace {
const plans::TDMPlan* PlanOf(Row p) { return plans::FindPlan(p.Int("PlanInternalNo")); }

void OfferPlans(Row p)
{
    p.Suggest("PlanInternalNo", lines::PlansWhere("(ExpiryDate is null or ExpiryDate > :day)",
                                                  {{"day", std::max(document::DateOf(p), QDate(1900, 1, 1))}}, p.Int("PlanInternalNo")));
}

// A mode or a term that was chosen before and is refused for these lives goes, with the plan's own words.
void DropRefused(Row p)
{
    try {
        CheckModeAndTerm(p);
    } catch (const DatabaseError& refusal) {
        if (refusal.field.isEmpty()) throw;
        ask->Say(refusal.message, Ask::Warning);
        p[refusal.field] = QVariant();
        DropRefused(p);    // The other one may be refused too.
    }
}

// Drops what was entered for another plan and this one does not allow.
void FollowPlan(Row p)
{
    if (!p.Woke("PlanInternalNo") || !p.Has("PlanInternalNo")) return;
    const plans::TDMPlan* plan = PlanOf(p);
    Refuse(!plan, "Please select plan no", "PlanInternalNo");
    if (p.Has("HolderInternalNo")) CheckSex(p);
    const lines::Allowed terms = lines::AllowedTerms(planLine.Read(p));
    if (!p.Has("HolderInternalNo") || (terms && !std::ranges::count(*terms, p.Int("Term")))) p["Term"] = p["PremiumPayingTerm"] = QVariant();
    DropRefused(p);
    PlanLine usual;
    lines::ChoosePlan(usual, plan->traits.planNo);
    p["SurvivalBenefitOption"] = usual.SurvivalBenefitOption > 0 ? QVariant::fromValue(usual.SurvivalBenefitOption) : QVariant();
    if (!plan->Row().CashOption) p["CashOption"] = false;
    if (!IsPension(p)) p["Annuity"] = QVariant();
    if (!plan->traits.switches.FNeedsDependantAge) p["HandicapChildAge"] = QVariant();
    if (!lines::NeedsSum(*plan) && !p.Has("SumAssured")) p["SumAssured"] = Money();
}

// What the plan lets this life take beside his other policies.
Money MostCover(const PlanLine& line)
{
    return line.HolderInternalNo && plans::CoversAccident(line) ? plans::AccidentCoverOfSum(line, lines::AccidentLimit(line)) : Money();
}

// The stored proposal has the accident cover that its plan brings by itself for the life, as it was when it was saved, or what his other policies
// leave of that. Nobody has chosen it.
bool HadUsualCover(Row p)
{
    if (p.IsNew() || p.Changed("AccidentAmount")) return false;
    const PlanLine stored = planLine.ReadStored(p), entered = lines::AtFormerAge(stored, BirthDatesWhenSaved(p, {stored}));
    return entered.AccidentAmount == plans::UsualAccidentCover(entered) || entered.AccidentAmount == MostCover(entered);
}

// As much accident cover as the life can still take. A smaller amount that was chosen stays as far as that allows it. The sum that was found for the
// premium or the annuity of a pension was found with the cover that stands there, and brings no more.
void FollowSum(Row p)
{
    if (!WokeAny(p, {"SumAssured", "PlanInternalNo", "HolderInternalNo", "Mode", "BackDating"}) && !IsLifePutRight(p)) return;
    const Money most = MostCover(planLine.Read(p)), ofSum = p.Bit("IsSumFound") ? std::min(p.Amount("AccidentAmount"), most) : most;
    if (HadUsualCover(p))
        p["AccidentAmount"] = most;
    else
        FillInUpTo(p, "AccidentAmount", ofSum, most);
}

bool CanPrice(Row p)
{
    return PlanOf(p) && !p.Value("Term").isNull() && p.Has("PremiumPayingTerm") && p.Has("HolderInternalNo") && p.Has("BackDating") && p.Has("Mode");
}

// What a premium depends on, besides the riders.
const QStringList ofPremium{"PlanInternalNo",
                            "Lives",
                            "HolderInternalNo",
                            "ProposerInternalNo",
                            "JointHolderInternalNo",
                            "BackDating",
                            "Term",
                            "PremiumPayingTerm",
                            "Mode",
                            "SumAssured",
                            "AccidentAmount",
                            "CashOption",
                            "HandicapChildAge",
                            "SurvivalBenefitOption",
                            "ProposalHolder"};
const QStringList ofAnnuity{"Annuity", "AnnuityMode", "AnnuityOptionInternalNo"};

void FollowRiders(Row p)
{
    if (CanPrice(p)) lines::SuggestRiders(planLine, p, WokeAny(p, ofPremium));
}

// The premium is worked out anew over one that was typed. Without a rate it is emptied, so that none of other terms stays; it can then be typed. If
// it was typed for want of the plan's rates, it stays while only a person's record is put right.
void RecalcPremium(Row p)
{
    if (IsPension(p)) {
        // What another plan costs or pays is known only if the user has typed it just now, or follows.
        for (const char* figure : {"Premium", "Annuity"})
            if (p.Woke("PlanInternalNo") && !p.Text("Following").contains(figure))
                p.Changed(figure) ? FillIn(p, figure, {}) : p.Set(figure, QVariant());
        return;
    }
    PlanLine line = planLine.Read(p);
    const bool isChosen = line.Plan() && line.Plan()->traits.unitLinked;    // The client chooses the premium of a unit-linked plan.
    line.Premium = 0;
    const std::optional<Money> premium = CanPrice(p) && line.SumAssured > 0 ? lines::SuggestedPremium(*line.Plan(), line) : std::nullopt;
    const bool hadSuggestion = p.Has("SuggestedPremium");
    p["SuggestedPremium"] = premium ? QVariant::fromValue(*premium) : QVariant();
    p["SuggestedAnnuity"] = p["SuggestedSumAssured"] = QVariant();
    const bool staysTyped = !premium && !hadSuggestion && IsLifePutRight(p) && !p.Woke("ProposalHolder") && line.Plan() &&
                            !lines::HadRate(line, BirthDatesWhenSaved(p, {line}));
    if (isChosen && !p.Woke("PlanInternalNo"))
        FillIn(p, "Premium", p.Value("SuggestedPremium"));
    else if ((WokeAny(p, ofPremium) && !staysTyped) || p.Woke("ProposalRider"))
        p["Premium"] = p.Value("SuggestedPremium");
}

// The boxes of a pension keep what is typed into them, and beside them stands what follows from the figure that was typed last (`GivenFigure`). But
// what agrees with the sum assured goes along with it and with the terms (`Following`): the premium that it costs and the annuity that it pays. A sum
// that was typed as it was suggested for an annuity goes along with that. So a premium changes neither of them, whatever the insurer asks.
const QString sum = "SumAssured", premium = "Premium", annuity = "Annuity";

QStringList Following(Row p) { return p.Text("Following").split(' ', Qt::SkipEmptyParts); }

std::optional<PlanLine> PricedPension(Row p, const QString& given)
{
    if (!CanPrice(p) || !p.Has("AnnuityMode") || !p.Has("AnnuityOptionInternalNo") || given.isEmpty() || !p.Has(given)) return {};
    return lines::Price(planLine.Read(p), given == premium ? Given::Premium : given == annuity ? Given::Annuity : Given::Sum);
}

std::map<QString, QVariant> FiguresFrom(Row p, const QString& given)
{
    if (const std::optional<PlanLine> priced = PricedPension(p, given))
        return {{sum, QVariant::fromValue(priced->NCO)},
                {premium, QVariant::fromValue(priced->Premium)},
                {annuity, QVariant::fromValue(priced->Annuity)}};
    // Without a premium rate the annuity still follows from the sum, as its working shows.
    const bool hasTerms = CanPrice(p) && p.Has("AnnuityMode") && p.Has("AnnuityOptionInternalNo");
    const PlanLine line = hasTerms ? planLine.Read(p) : PlanLine();
    const Money paid = line.Plan() ? line.Plan()->CalcAnnuityWithWorking(line) : Money();
    return {{annuity, paid > 0 ? QVariant::fromValue(paid) : QVariant()}};
}

void SuggestPension(Row p)
{
    std::map<QString, QVariant> figures = FiguresFrom(p, p.Text("GivenFigure"));
    for (const QString& figure : {sum, premium, annuity}) p["Suggested" + figure] = figures[figure];
}

// The figures of an opened proposal lead as if they had been typed from top to bottom. A premium or an annuity that is typed as it is suggested
// changes nothing, nor does a sum that was found for an annuity.
void FindGivenFigure(Row p)
{
    const bool isOpened = !p.Has("GivenFigure") || !p.Has(p.Text("GivenFigure"));
    if (isOpened) p["GivenFigure"] = QVariant();
    for (const QString& figure : {sum, premium, annuity}) {
        const bool isSuggested =
            figure == sum ? Following(p).contains(sum) : p.Has("GivenFigure") && p.Value(figure) == p.Value("Suggested" + figure);
        if (!p.Has(figure) || !(isOpened || p.Woke(figure)) || isSuggested) continue;
        p["GivenFigure"] = figure;
        if (isOpened) SuggestPension(p);
    }
}

// The sum assured that was found for an annuity.
void FollowAnnuityWanted(Row p)
{
    QStringList following = Following(p);
    if (p.Woke(sum) || !p.Has(annuity)) following.removeOne(sum);
    if (p.Woke(sum)) p["IsSumFound"] = p.Has(sum) && p.Value(sum) == p.Value("Suggested" + sum);
    const bool isForAnnuity = IsPension(p) && PlanOf(p)->traits.sumFromMaturity && p.Text("GivenFigure") == annuity;
    if (isForAnnuity && p.Woke(sum) && p.Bit("IsSumFound")) following << sum;
    p["Following"] = following.join(' ');
    if (p.Woke(sum) || !following.contains(sum)) return;
    const std::optional<PlanLine> priced = PricedPension(p, annuity);
    if (!priced) return;
    p[sum] = priced->NCO;
    if (!lines::HasTariff(*PlanOf(p)) && p.Has(premium)) SetOver(p, premium, p.Value(sum));
}

// Premium and annuity. Where the terms have no price, those that go along are empty until there is one again.
void RecalcAnnuity(Row p)
{
    if (!IsPension(p)) {
        p["Following"] = QVariant();
        return;
    }
    Refuse(p.Woke("AnnuityOptionInternalNo") && p.Has("AnnuityOptionInternalNo") && !p.Woke("PlanInternalNo") && !p.Has("HolderInternalNo"),
           "Member not not selected");
    FindGivenFigure(p);
    SuggestPension(p);
    QStringList following = Following(p);
    const QString lead = following.contains(sum) ? annuity : p.Has(sum) ? sum : p.Text("GivenFigure");
    std::map<QString, QVariant> figures = FiguresFrom(p, p.Has(sum) ? sum : lead);
    const bool hasOtherTerms = WokeAny(p, ofPremium) || WokeAny(p, {"ProposalRider", "AnnuityMode", "AnnuityOptionInternalNo"});
    const bool goesAlong = hasOtherTerms || (!lead.isEmpty() && p.Woke(lead));
    for (const QString& figure : {premium, annuity}) {
        const bool isFree = figure == lead || (figure == premium && !lines::HasTariff(*PlanOf(p)));
        if (isFree || p.Woke(figure)) following.removeOne(figure);
        if (isFree) continue;
        // The sum may be the least on sale that pays the annuity, and pay a little more.
        const bool costsSum = figure == annuity && p.Text("GivenFigure") == annuity && p.Value(sum) == p.Value("Suggested" + sum);
        if (following.contains(figure)) {
            if (goesAlong) p[figure] = figures[figure];
        } else if (p.Has(figure) && (p.Value(figure) == figures[figure] || costsSum))
            following << figure;
    }
    p["Following"] = following.join(' ');
}

void FollowPremium(Row p)
{
    if (p.IsNew()) FillIn(p, "AmountDeposited", p.Value(p.Has("Premium") ? "Premium" : "SuggestedPremium"));
}

PlanLine LineForWorking(Row p)
{
    Refuse(!PlanOf(p), "Please enter Plan No", "PlanInternalNo");
    return (IsPension(p) ? PricedPension(p, p.Text("GivenFigure")) : std::nullopt).value_or(planLine.Read(p));
}
}

bool IsPension(Row p) { return PlanOf(p) && lines::IsPension(*PlanOf(p)); }

std::optional<Ask::Objection> ObjectionToPremium(Row p, const PlanLine& line)
{
    const QStringList columns{"PlanInternalNo", "HolderInternalNo", "BackDating",     "Term",   "PremiumPayingTerm",
                              "Mode",           "SumAssured",       "AccidentAmount", "Premium"};
    const bool isNew = p.Lines("ProposalRider").IsChanged() || std::ranges::any_of(columns, [&](const QString& column) { return p.Changed(column); });
    const std::optional<PlanLine> priced = isNew && IsPension(p) && lines::HasTariff(*PlanOf(p)) && p.Has(sum) ? lines::Price(line) : std::nullopt;
    if (!priced || priced->Premium == line.Premium) return {};
    return Ask::Objection{"Premium may be wrong", "For this sum assured and these terms the premium is " + FormatAmount({}, priced->Premium) + "."};
}

void CheckSex(Row p)
{
    const QString why = lines::SexObjection(plans::PlanRow(p.Int("PlanInternalNo")), p.Text("HolderSex"));
    Refuse(!why.isEmpty(), why, "PlanInternalNo");
}

// Which modes and terms a plan has stands in its lists. What it has against one of them for these lives it throws.
void CheckModeAndTerm(Row p)
{
    const PlanLine line = planLine.Read(p);
    if (!line.Mode.isEmpty()) line.Plan()->IsModeAllowed(line);
    if (line.HolderInternalNo && line.Term > 0) line.Plan()->IsTermAllowed(line, false, true);
}

Rules PremiumRules()
{
    Rules rules{{{"PlanInternalNo", document::date}, OfferPlans}, {{"PlanInternalNo"}, FollowPlan}};
    for (const Rule& rule : lines::OfferRules(planLine)) rules.push_back(rule);
    rules.insert(rules.end(),
                 {{ofPremium + ofAnnuity, FollowAnnuityWanted},
                  {{"SumAssured", "PlanInternalNo", "HolderInternalNo", "Lives", "Mode", "BackDating"}, FollowSum},
                  {ofPremium + QStringList{"ProposalRider.SumAssured", "ProposalRider.Premium"}, FollowRiders},
                  {{"PlanInternalNo", "ProposalRider"}, [](Row p) { p["OptionDetail"] = lines::RiderSummary(p.Lines("ProposalRider")); }},
                  {ofPremium + QStringList("ProposalRider"), RecalcPremium},
                  {ofPremium + ofAnnuity + QStringList{"ProposalRider", "Premium"}, RecalcAnnuity},
                  {{"Premium", "SuggestedPremium"}, FollowPremium}});
    return rules;
}

void EditRiders(Row p, Screens& screens)
{
    Refuse(!PlanOf(p), "Please enter Plan No", "PlanInternalNo");
    lines::EditPlanOptions(planLine, p, screens);
}

void AskPlanOptions(Row p, Screens& screens)
{
    if (!PlanOf(p)) return;
    lines::AskChildAge(planLine, p);
    if ((PlanOf(p)->traits.switches.FMultiMember && p.Has("HolderInternalNo")) || lines::HasOptions(planLine.Read(p))) EditRiders(p, screens);
}

void ShowPremiumWorking(Row p, Screens&)
{
    const PlanLine line = LineForWorking(p);
    if (IsPension(p) && p.Text("GivenFigure") == "Premium") return ask->Show("Premium Calculation", {Tr("Entered Manually")});
    QStringList steps = lines::PremiumWorking(line);
    if (line.Plan()->traits.unitLinked) return ask->Show("Premium Calculation", steps);
    if (!CanPrice(p) || line.SumAssured <= 0)
        steps << Tr("Please enter Life Assured, Term, Sum Assured and Mode first.");
    else if (!p.Has("SuggestedPremium"))
        steps << Tr(lines::NoRate(line));
    ask->Show("Premium Calculation", steps);
}

void ShowAnnuityWorking(Row p, Screens&) { ask->Show("Annuity Calculation", lines::AnnuityWorking(LineForWorking(p))); }

}
