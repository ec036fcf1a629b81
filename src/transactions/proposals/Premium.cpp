#include "clients/people/Lives.h"
#include "lines/Checks.h"
#include "lines/LinePrice.h"
#include "lines/OfferRules.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "lines/options/PlanOptions.h"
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

// As much accident cover as the life can still take. Other terms or another life may allow more or less, but leave a smaller amount that was typed.
void FollowSum(Row p)
{
    const bool anew = WokeAny(p, {"SumAssured", "PlanInternalNo"});
    if (!anew && !WokeAny(p, {"HolderInternalNo", "Mode", "BackDating"}) && !IsLifePutRight(p)) return;
    const PlanLine line = planLine.Read(p);
    const bool covers = line.Plan() && line.Plan()->Row().AccidentDeathBenefit >= 1 && !lines::HasRider(line, plans::accidentRider);
    const Money most = covers && line.HolderInternalNo ? std::min(line.SumAssured, lines::AccidentLimit(line)) : Money();
    const QDate begins = p.Date("BackDating"), began = p.Woke("BackDating") ? p.Before("BackDating").toDate() : begins;
    if ((anew && !p.IsNew() && lines::HasUsualAccidentAmount(planLine, p)) || LackedCoverAsMinor(p, begins, began))
        p["AccidentAmount"] = most;
    else
        FillInUpTo(p, "AccidentAmount", most, most);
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
bool HasOtherTerms(Row p)
{
    return std::ranges::any_of(ofPremium, [&](const QString& field) { return p.Woke(field); });
}

void FollowRiders(Row p)
{
    if (CanPrice(p)) lines::SuggestRiders(planLine, p, HasOtherTerms(p));
}

// The premium is worked out anew over one that was typed. Without a rate it is emptied, so that none of other terms stays; it can then be typed. If
// the plan has none at all, it stays as it was typed while only a person's record is put right.
void RecalcPremium(Row p)
{
    if (IsPension(p)) {
        // What another plan costs or pays is known only if the user has typed it just now.
        for (const char* figure : {"Premium", "Annuity"})
            if (p.Woke("PlanInternalNo")) p.Changed(figure) ? FillIn(p, figure, {}) : p.Set(figure, QVariant());
        return;
    }
    PlanLine line = planLine.Read(p);
    const bool isChosen = line.Plan() && line.Plan()->traits.unitLinked;    // The client chooses the premium of a unit-linked plan.
    line.Premium = 0;
    const std::optional<Money> premium = CanPrice(p) && line.SumAssured > 0 ? lines::SuggestedPremium(*line.Plan(), line) : std::nullopt;
    p["SuggestedPremium"] = premium ? QVariant::fromValue(*premium) : QVariant();
    p["SuggestedAnnuity"] = p["SuggestedNCO"] = QVariant();
    const bool staysTyped = !premium && IsLifePutRight(p) && !p.Woke("ProposalHolder") && line.Plan() && !plans::HasRates(*line.Plan());
    if (isChosen && !p.Woke("PlanInternalNo"))
        FillIn(p, "Premium", p.Value("SuggestedPremium"));
    else if ((HasOtherTerms(p) && !staysTyped) || p.Woke("ProposalRider"))
        p["Premium"] = p.Value("SuggestedPremium");
}

// A pension follows from whichever the user typed last: its price, its premium or its annuity. None: it can't be worked out.
std::optional<PlanLine> PricedPension(Row p)
{
    const QString given = p.Text("GivenFigure");
    if (!CanPrice(p) || !p.Has("AnnuityMode") || !p.Has("AnnuityOptionInternalNo") || !p.Has(given)) return {};
    return lines::Price(planLine.Read(p), given == "Premium" ? Given::Premium : given == "Annuity" ? Given::Annuity : Given::Sum);
}

// The figures of a pension are only suggested; the proposal keeps what was typed.
void SuggestPension(Row p)
{
    const std::optional<PlanLine> priced = p.Has("GivenFigure") ? PricedPension(p) : std::nullopt;
    p["SuggestedPremium"] = priced ? QVariant::fromValue(priced->Premium) : QVariant();
    // Without a premium rate the annuity still follows from the sum, as its working shows.
    const bool hasTerms = CanPrice(p) && p.Has("AnnuityMode") && p.Has("AnnuityOptionInternalNo");
    const PlanLine line = hasTerms && !priced ? planLine.Read(p) : PlanLine();
    const Money annuity = priced ? priced->Annuity : line.Plan() ? line.Plan()->CalcAnnuityWithWorking(line) : Money();
    p["SuggestedAnnuity"] = annuity > 0 ? QVariant::fromValue(annuity) : QVariant();
    p["SuggestedNCO"] = priced ? QVariant::fromValue(priced->NCO) : QVariant();
}

// The figure stands as it is suggested. The one from which the others follow has no suggestion of its own, but agrees with the sum that it buys.
bool IsAsSuggested(Row p, const QString& figure)
{
    if (p.Text("GivenFigure") == figure) return p.Has("SumAssured") && p.Value("SumAssured") == p.Value("SuggestedNCO");
    return p.Has(figure) && p.Value(figure) == p.Value("Suggested" + figure);
}

// The figures of an opened proposal lead as if they had been typed from top to bottom. One that is typed as it is suggested changes nothing.
void FindGivenFigure(Row p, const QStringList& goAlong)
{
    if (goAlong.contains(p.Text("GivenFigure")) && p.Has("SumAssured")) p["GivenFigure"] = "SumAssured";
    const bool isOpened = !p.Has("GivenFigure") || !p.Has(p.Text("GivenFigure"));
    if (isOpened) p["GivenFigure"] = QVariant();
    for (const auto& [figure, suggested] :
         {std::pair("SumAssured", "SuggestedNCO"), {"Premium", "SuggestedPremium"}, {"Annuity", "SuggestedAnnuity"}}) {
        const bool isSuggested = p.Has("GivenFigure") && (p.Value(figure) == p.Value(suggested) || goAlong.contains(figure));
        if (!p.Has(figure) || !(isOpened || p.Woke(figure)) || isSuggested) continue;
        p["GivenFigure"] = figure;
        if (isOpened) SuggestPension(p);
    }
}

// What the client pays into a fund is his choice, and an annuity that begins at once costs its sum assured.
bool HasTariff(const plans::TDMPlan& pension) { return pension.traits.sumFromMaturity && pension.traits.vesting.form != plans::Vesting::Start; }

// A premium or an annuity that stands as it is suggested goes along when other terms have another one. Where they have none, it is empty until there
// is one again. One that was typed otherwise stays, and the save asks about the premium.
void RecalcAnnuity(Row p)
{
    QStringList asSuggested = p.Text("AsSuggested").split(' ', Qt::SkipEmptyParts);
    p["AsSuggested"] = QVariant();
    if (!IsPension(p)) return;
    Refuse(p.Woke("AnnuityOptionInternalNo") && p.Has("AnnuityOptionInternalNo") && !p.Woke("PlanInternalNo") && !p.Has("HolderInternalNo"),
           "Member not not selected");
    asSuggested.removeIf([&](const QString& figure) { return p.Woke(figure); });
    const bool costsAnew = HasOtherTerms(p) || p.Woke("ProposalRider"), isPremiumTyped = p.Woke("Premium");
    QStringList goAlong = asSuggested;
    if (!costsAnew) goAlong.removeOne("Premium");
    FindGivenFigure(p, goAlong);
    SuggestPension(p);
    goAlong.removeOne(p.Text("GivenFigure"));
    for (const QString& figure : goAlong) p[figure] = p.Value("Suggested" + figure);
    for (const QString figure : {"Premium", "Annuity"})
        if (!asSuggested.contains(figure) && IsAsSuggested(p, figure)) asSuggested << figure;
    if (!HasTariff(*PlanOf(p))) asSuggested.removeOne("Premium");
    p["AsSuggested"] = asSuggested.join(' ');
    if (costsAnew || isPremiumTyped)
        p["HasFormerPremium"] = !isPremiumTyped && p.Has("Premium") && HasTariff(*PlanOf(p)) && !asSuggested.contains("Premium");
}

void FollowPremium(Row p)
{
    if (p.IsNew()) FillIn(p, "AmountDeposited", p.Value(p.Has("Premium") ? "Premium" : "SuggestedPremium"));
}

PlanLine LineForWorking(Row p)
{
    Refuse(!PlanOf(p), "Please enter Plan No", "PlanInternalNo");
    return (IsPension(p) && p.Has("GivenFigure") ? PricedPension(p) : std::nullopt).value_or(planLine.Read(p));
}
}

bool IsPension(Row p) { return PlanOf(p) && lines::IsPension(*PlanOf(p)); }

std::optional<Ask::Objection> ObjectionToPremium(Row p, const PlanLine& line)
{
    const std::optional<PlanLine> priced = IsPension(p) && p.Bit("HasFormerPremium") ? lines::Price(line) : std::nullopt;
    if (!priced || priced->Premium == line.Premium) return {};
    return Ask::Objection{"Premium may be wrong",
                          "For these terms the premium is " + FormatAmount({}, priced->Premium) + ". The one entered is that of the former terms."};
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
                 {{{"SumAssured", "PlanInternalNo", "HolderInternalNo", "Lives", "Mode", "BackDating"}, FollowSum},
                  {ofPremium + QStringList{"ProposalRider.SumAssured", "ProposalRider.Premium"}, FollowRiders},
                  {{"PlanInternalNo", "ProposalRider"}, [](Row p) { p["OptionDetail"] = lines::RiderSummary(p.Lines("ProposalRider")); }},
                  {ofPremium + QStringList("ProposalRider"), RecalcPremium},
                  {ofPremium + QStringList{"ProposalRider", "Premium", "Annuity", "AnnuityMode", "AnnuityOptionInternalNo"}, RecalcAnnuity},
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
