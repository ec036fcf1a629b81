/*
 * Prices one policy from the terms on the page and shows its premium with tax, annuity, class
 * extra and maturity. FollowPlan clears what belonged to the former plan, and FollowAmounts notes
 * in the hidden column Given which amount the user chose. ShowFigures builds a plan line with
 * InputOf, leaves out riders that can't be sold and writes the prices back. Because results
 * overwrite the visible amounts, typed ones are kept in TypedPremium and TypedAnnuity. Calculate
 * prices again with all the chosen riders, so what the display merely notes can become an
 * objection on saving.
 */
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/ServiceTax.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "plans/RiderTerms.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "quotations/Parties.h"
#include "quotations/calculator/Inputs.h"

using namespace entity;
using namespace lines;

namespace calculator {
namespace {
using plans::TDMPlan;

// No amount is listed here, because the plan decides whether a sum, a premium or an annuity is
// needed. HasAmount and Calculate see to that.
const Needs terms{{"BirthDate", "Holder Birth Date"},
                  {"CommencementDate", "Date Of Comm."},
                  {"PlanInternalNo", "Plan No"},
                  {"Term", "Term"},
                  {"PremiumPayiTerm", "Premium Paying Term"},
                  {"Mode", "Mode"}};

bool IsJoint(const TDMPlan& plan) { return plan.Row().JointLife; }
// With ChildTermRider there is no amount to type; the rider then gets the plan's maximum, and
// NeedsProposer asks for the proposer's birth date instead.
bool TakesTermRiderAmount(Row page)
{
    const auto& plan = plans::PlanRow(page.Int("PlanInternalNo"));
    return page.Bit("TermRider") && !plan.ChildTermRider;
}
// FindPlan may give null while no plan is chosen, so the plan is tested before its switches are
// read.
bool NeedsProposer(Row page)
{
    const TDMPlan* plan = plans::FindPlan(page.Int("PlanInternalNo"));
    return page.Bit("PremiumWaiver") || (plan && plan->traits.switches.FRatesByTwoAges) || (page.Bit("TermRider") && !TakesTermRiderAmount(page));
}

// Divides the riders between the page's boxes and the hidden text OtherRiders. Load and
// ObjectionsToChosenRiders must divide them alike, or a rider would be counted twice or lost.
bool HasBox(int rider) { return rider == plans::termRider || rider == plans::newTermRider || rider == plans::premiumWaiver; }

// The riders of the loaded policy that the page has no box for: "12:500000,7:9048".
std::vector<plans::TRider> OtherRiders(Row page)
{
    // The example above gives rider 12 with 500000 and rider 7 with 9048. An empty text gives no
    // riders, because empty parts are skipped.
    std::vector<plans::TRider> riders;
    for (const QString& rider : page.Text("OtherRiders").split(',', Qt::SkipEmptyParts))
        riders.push_back({.RiderInternalNo = rider.section(':', 0, 0).toInt(), .RiderSumAssured = Money::FromText(rider.section(':', 1))});
    return riders;
}

// Accidents are covered by an amount or by the rider.
void DropAccidentRider(Row page)
{
    // The text itself is edited, so the other riders keep their sums exactly as they were written.
    QStringList riders = page.Text("OtherRiders").split(',', Qt::SkipEmptyParts);
    riders.removeIf([](const QString& rider) { return rider.section(':', 0, 0).toInt() == plans::accidentRider; });
    page["OtherRiders"] = riders.join(',');
}

// The chosen riders, each with its default terms. Only the Term Rider has a sum to choose.
std::vector<plans::TRider> ChosenRiders(Row page, const PlanLine& line)
{
    std::vector<plans::TRider> riders;
    const auto add = [&](int no, Money sum) {
        plans::TRider rider =
            WithUsualYears(*line.Plan(), line, {.RiderInternalNo = no, .HolderBirthDate = line.HolderBirthDate, .HolderSex = line.HolderSex});
        // A sum of 0 stands for the most that the plan allows. The rider already has its usual
        // years here, since GetRiderMaxSA is given the rider as well.
        rider.RiderSumAssured = sum > 0 ? sum : line.Plan()->GetRiderMaxSA(line, rider);
        riders.push_back(rider);
    };
    // A ticked Term Rider that takes an amount is left out until one is entered. The newer rider
    // is used if the plan lists it, the older one otherwise.
    if (page.Bit("TermRider") && (page.Has("TermRiderAmount") || !TakesTermRiderAmount(page)))
        add(std::ranges::count(RidersOfPlan(line.PlanInternalNo), plans::newTermRider) ? plans::newTermRider : plans::termRider,
            page.Amount("TermRiderAmount"));
    // Without the proposer's birth date the waiver is passed over, so the rest can be priced;
    // Calculate demands the date before saving.
    if (page.Bit("PremiumWaiver") && line.ProposerBirthDate.isValid()) add(plans::premiumWaiver, 0);
    for (const plans::TRider& rider : OtherRiders(page)) add(rider.RiderInternalNo, rider.RiderSumAssured);
    return riders;
}

// The box Premium shows the premium with tax, so what was typed into it is kept beside it.
PlanLine InputOf(Row page)
{
    // The copy gets the plan's usual choices, and only the fund, the return and the loyalty values
    // are taken from it. Everything else stays as the page has it.
    PlanLine line = LineOf(page), usual = line;
    ChoosePlan(usual, line.PlanInternalNo);
    line.FundInternalNo = usual.FundInternalNo;
    line.AnnualReturn = usual.AnnualReturn;
    line.LoyaltyRate = usual.LoyaltyRate;
    line.LoyaltyBasis = usual.LoyaltyBasis;
    line.Premium = page.Amount("TypedPremium");
    line.Annuity = page.Amount("TypedAnnuity");
    SetBonusRates(line);
    // The riders come last, since their years and largest sums are worked out from the line as
    // filled so far.
    line.Riders = ChosenRiders(page, line);
    return line;
}

// The page prices the plan without the riders that its lives can't have, and tells why.
QStringList LeaveOutRefusedRiders(PlanLine& line)
{
    QStringList notes;
    // Each rider is judged against the full choice, not against the riders kept so far, so the
    // result doesn't depend on their order.
    const PlanLine chosen = line;
    line.Riders.clear();
    for (const plans::TRider& rider : chosen.Riders) {
        if (const QString why = WhyNotSold(chosen, rider); why.isEmpty())
            line.Riders.push_back(rider);
        else
            notes << Tr("Without the rider %1: %2").arg(RiderShortName(rider.RiderInternalNo), Tr(why));
    }
    return notes;
}

// A unit-linked plan sells the sums that fit the premium.
Given GivenOf(Row page, const PlanLine& line)
{
    // The hidden column Given counts for pension plans only. Plans where the client chooses the
    // premium, and all others, have a fixed answer whatever was typed last.
    if (ClientChoosesPremium(*line.Plan())) return Given::Premium;
    return IsPension(*line.Plan()) ? Given(page.Int("Given")) : Given::Sum;
}

// Whether the amount that the plan is priced from has been entered.
bool HasAmount(Row page, const PlanLine& line)
{
    // An amount of 0 counts as not entered, so the page stays without a price instead of pricing
    // nothing.
    const Given given = GivenOf(page, line);
    if (given == Given::Premium) return line.Premium > 0;
    return given == Given::Annuity ? line.Annuity > 0 : line.SumAssured > 0;
}

// The plan was taxed when the policy began; the rate is today's.
Money WithTax(const PlanLine& line)
{
    // The commencement date decides whether there is tax at all, today's date how much. At a rate
    // of 4.5 percent a premium of 10000 becomes 10450 before rounding.
    if (!line.Plan()->IsServiceTaxApplicable(line.DOC)) return line.Premium;
    const Money percent = plans::TaxOf(line.PlanInternalNo).On({line.PlanInternalNo, 1, line.PremiumPayingTerm, Today()});
    return RoundAmount(line.Premium + Percent(line.Premium, percent));
}

// A plan with Term 0 is taken to mature when its premium paying term ends: 0 and 15 give a day 15
// years after commencement.
QDate MaturityDate(const PlanLine& line) { return line.DOC.addYears(line.Term ? line.Term : line.PremiumPayingTerm); }

Figure MaturityAmount(const PlanLine& priced)
{
    return Rated([&] {
        // A plan without a term is valued at the end of its paying term instead, on a copy whose
        // AsOnDate and FUP are both moved to that day.
        if (priced.Term) return MaturityOf(priced);
        plans::BenefitArgs atEnd = priced;
        atEnd.AsOnDate = atEnd.FUP = MaturityDate(priced);
        return priced.Plan()->CalcMaturityValue(atEnd);
    });
}

void FollowPlan(Row page)
{
    // Without this check each change on the page would wipe the riders and the typed premium.
    if (!page.Woke("PlanInternalNo")) return;
    const auto& plan = plans::PlanRow(page.Int("PlanInternalNo"));
    // A tick is taken off only if the new plan lacks that rider, so it can outlast a change of
    // plan. The riders without a box are dropped in any case.
    if (!plan.TermRider) page["TermRider"] = false, page["TermRiderAmount"] = QVariant();
    if (!plan.PremiumWaiver) page["PremiumWaiver"] = false;
    page["OtherRiders"] = QString();
    PlanLine usual;
    ChoosePlan(usual, plan.PlanInternalNo);
    page["AnnuityOptionInternalNo"] = usual.AnnuityOptionInternalNo ? usual.AnnuityOptionInternalNo : QVariant();
    page["AnnuityMode"] = usual.AnnuityMode;
    // A premium typed for the former plan must not price the new one, so the choice goes back to
    // the sum.
    page["Given"] = int(Given::Sum);
    page["TypedPremium"] = QVariant();
}

void FollowAmounts(Row page)
{
    RefuseNegative(page, {"SumAssured", "AccidentAmount", "TermRiderAmount", "Premium", "Annuity"});
    // The box Premium is overwritten with the taxed amount later, so its typed value has to be
    // saved before ShowFigures runs. Zero is stored as empty.
    if (page.Woke("Premium")) page["TypedPremium"] = page.Amount("Premium") > 0 ? page.Value("Premium") : QVariant();
    if (page.Woke("Annuity")) page["TypedAnnuity"] = page.Value("Annuity");
    if (WokeAny(page, {"Premium", "Annuity", "SumAssured"})) {    // An amount that was emptied follows from the purchase price again.
        // Emptying a box wakes the rule too, but isn't typing an amount. If Annuity is emptied and
        // nothing else was typed, Given becomes Sum.
        const auto isTyped = [&](const char* amount) { return page.Woke(amount) && page.Amount(amount) > 0; };
        page["Given"] = int(isTyped("Premium") ? Given::Premium : isTyped("Annuity") ? Given::Annuity : Given::Sum);
    }
    const PlanLine line = LineOf(page);
    page.Suggest("AnnuityOptionInternalNo", line.Plan() ? AllowedAnnuityOptions(line) : Codes());
    page.Offer("AnnuityMode", line.Plan() ? AllowedAnnuityModes(line) : Codes());
    // The rider is dropped before FollowAccidentCover is handed the remaining riders; otherwise
    // the typed amount and the rider would both count.
    if (page.Woke("AccidentAmount") && page.Amount("AccidentAmount") > 0) DropAccidentRider(page);
    FollowAccidentCover(page, OtherRiders(page));
}

void ShowFigures(Row page)
{
    const bool complete = HasAll(page, terms);
    // The line of an incomplete page is blank, so whatever asks it for its plan below has to check
    // complete, or something that implies it, first.
    PlanLine line = complete ? InputOf(page) : PlanLine();
    // The least sum for the former terms may be more than the least one for these.
    const bool isUsualSum = !page.Has("PolicyPropInternalNo") && !IsTyped(page, "SumAssured");
    // A typed sum and that of a stored policy are left alone. Otherwise the sum is cleared for
    // pricing, and the one that Price settles on is written back further down.
    if (complete && ClientChoosesPremium(*line.Plan()) && isUsualSum && WokeAny(page, {"Term", "PremiumPayiTerm", "BirthDate", "Age"}))
        line.SumAssured = 0;
    QStringList others;
    for (const plans::TRider& rider : OtherRiders(page))
        others << Tr(GetRiderName(rider.RiderInternalNo)) + " : " + FormatAmount("#,0", rider.RiderSumAssured);
    if (complete) others << LeaveOutRefusedRiders(line);
    // Kept apart from priced so that the note can tell a page that is still waiting for input from
    // one whose inputs have no price.
    const bool asked = complete && HasAmount(page, line);
    const std::optional<PlanLine> priced = asked ? Price(line, GivenOf(page, line)) : std::nullopt;
    page["MaturityDate"] = complete ? MaturityDate(line) : QDate();
    const bool pension = priced && IsPension(*line.Plan());
    page["MaturityAmount"] = QVariant();
    if (priced && !pension) {
        const Figure maturity = MaturityAmount(*priced);
        const QString note = NoteOnMaturity(*priced, maturity);
        // The amount stays empty if there is no figure, a note says why and the plan isn't
        // unit-linked.
        const bool tellsSomething = maturity || note.isEmpty() || line.Plan()->traits.unitLinked;    // A fund without its charges does.
        if (tellsSomething) page["MaturityAmount"] = QVariant::fromValue(maturity.value_or(priced->MaturityAmount));
        if (!note.isEmpty()) others << note;
    }
    page["Note"] = asked && !priced ? Tr(NoPrice(line)) : others.join(", ");
    // What was typed stays while it has no price yet.
    const PlanLine chosen = LineOf(page);
    const Given given = chosen.Plan() ? GivenOf(page, chosen) : Given(page.Int("Given"));
    // Only the amount that the plan is priced from is shown again; the other box is emptied, so no
    // result of an earlier price is left in it.
    const auto typed = [&](Given amount, const char* column) { return amount == given ? page.Value(column) : QVariant(); };
    page["Premium"] = priced ? QVariant::fromValue(WithTax(*priced)) : typed(Given::Premium, "TypedPremium");
    page["Annuity"] = pension ? QVariant::fromValue(priced->Annuity) : priced ? QVariant() : typed(Given::Annuity, "TypedAnnuity");
    // Written only if pricing changed the sum. The accident amount goes with it, except for
    // pensions.
    if (priced && priced->SumAssured != line.SumAssured) {
        page["SumAssured"] = priced->SumAssured;
        if (!pension) page["AccidentAmount"] = priced->AccidentAmount;
    }

    // The extra is the difference between two prices for the same line, with and without its
    // class, both taxed: 10450 against 10200 gives 250. Starting from the priced line keeps the
    // sum the same in both. It shows 0 if no class is chosen or the second price fails, and never
    // less than 0.
    PlanLine healthy = priced.value_or(line);
    healthy.ClassType = 0;
    const std::optional<PlanLine> without = priced && line.ClassType ? Price(healthy) : std::nullopt;
    page["ClassExtra"] = !priced   ? QVariant()
                         : without ? QVariant::fromValue(std::max(WithTax(*priced) - WithTax(*without), Money()))
                                   : QVariant::fromValue(Money());
}

// A policy on record keeps the riders that it was sold with until the user changes them.
plans::Messages ObjectionsToChosenRiders(Row page, PlanLine line)
{
    const QStringList choices{"SumAssured", "TermRider", "TermRiderAmount", "PremiumWaiver"};
    if (std::ranges::none_of(choices, [&](const QString& choice) { return IsTyped(page, choice); })) return {};
    // Riders without a box didn't come from these choices, so they raise no objection here. The
    // line is a copy, and the caller's keeps them.
    std::erase_if(line.Riders, [](const plans::TRider& rider) { return !HasBox(rider.RiderInternalNo); });
    return ObjectionsToRiders(line);
}

void Calculate(Row page)
{
    Needs needs = terms;
    const TDMPlan* plan = plans::FindPlan(page.Int("PlanInternalNo"));
    if (plan && ClientChoosesPremium(*plan)) needs.push_back({"Premium", "Premium"});
    // A pension can be priced from its premium or annuity, so it needs a sum only if both are
    // missing. While no plan is chosen the sum is asked for along with it.
    if (!plan || !IsPension(*plan) || !(page.Has("Premium") || page.Has("Annuity"))) needs.push_back({"SumAssured", "Sum Assured"});
    if (plan && IsJoint(*plan)) needs.push_back({"JointBirthDate", "Joint Holder Birth Date"});
    if (NeedsProposer(page)) needs.push_back({"ProposerBirthDate", "Proposer Birth Date"});
    Require(page, needs);
    // The refused riders are not left out here as they are in ShowFigures, so the checks below get
    // to see them.
    const PlanLine line = InputOf(page), priced = Priced(line, GivenOf(page, line));
    if (IsTyped(page, "AccidentAmount")) CheckAccidentForSum(priced);
    ValidateWithPlan(priced, ObjectionsToChosenRiders(page, priced));
    for (const plans::TRider& rider : priced.Riders) Refuse(rider.RiderPremium <= 0, "The tariff has no rate for this rider");
}

void ShowWorking(Row page, bool ofAnnuity)
{
    if (!HasAll(page, terms)) return;
    // The same steps as in ShowFigures, so that the working explains the figures on the page. If
    // there is no price, the line is shown as it was entered.
    PlanLine line = InputOf(page);
    LeaveOutRefusedRiders(line);
    const PlanLine priced = Price(line, GivenOf(page, line)).value_or(line);
    ask->Show("Premium Calculation", ofAnnuity ? AnnuityWorking(priced) : PremiumWorking(priced));
}

void Load(Row page, const TdmPolicy& policy)
{
    // LoadPolicy goes first; the lines after it set what this page keeps in its own way and must
    // not be overwritten by it.
    LoadPolicy(page, policy);
    page["TypedPremium"] = policy.Premium;
    // A policy stored without a sum can only be priced from its premium.
    page["Given"] = int(policy.SumAssured > 0 ? Given::Sum : Given::Premium);
    page["ClassType"] = QVariant();
    const auto rider = [&](auto isIt) { return std::ranges::find_if(policy.Riders, isIt, &plans::TRider::RiderInternalNo); };
    const auto term = rider([](int no) { return no == plans::termRider || no == plans::newTermRider; });
    page["TermRider"] = term != policy.Riders.end();
    page["TermRiderAmount"] = term != policy.Riders.end() ? term->RiderSumAssured : Money();
    page["PremiumWaiver"] = rider([](int no) { return no == plans::premiumWaiver; }) != policy.Riders.end();
    QStringList others;
    // Written as number and sum, in the form that OtherRiders reads back.
    for (const plans::TRider& one : policy.Riders)
        if (!HasBox(one.RiderInternalNo)) others << QString::number(one.RiderInternalNo) + ':' + one.RiderSumAssured.ToText();
    page["OtherRiders"] = others.join(',');
}

Fields PageFields()
{
    const auto isPension = [](Row page) { return plans::PlanRow(page.Int("PlanInternalNo")).PlanType == "A"; };
    // The pair is exact opposites, so of the two fields on the column SumAssured below, one shows
    // for pensions and the other for the rest.
    const If pension{isPension, true}, noPension{[=](Row page) { return !isPension(page); }, true}, proposer{NeedsProposer, true};
    const If joint{PlanHas(IsJoint).holds, true}, accident{[=](Row page) { return !isPension(page) && MayCoverAccidents(page); }};
    const Format rupees{"#,0"};
    Fields fields{PolicyField(),
                  {"Date Of Comm :", "CommencementDate", NoDate()},
                  {"Holder Birth Date :", "BirthDate", NoDate()},
                  {"Age :", "Age", NoNumber()},
                  PlanField(),
                  ChildAgeField(),
                  SexField(),
                  Choice("Term :", "Term", NoNumber()),
                  Choice("PP Term :", "PremiumPayiTerm", NoNumber()),
                  Choice("Mode :", "Mode", {}),
                  {"Sum Assured :", "SumAssured", NoAmount(), rupees, noPension},
                  {"NCO : ", "SumAssured", rupees, pension},
                  {"Accident  Amt :", "AccidentAmount", NoAmount(), rupees, accident},
                  {"Class Type :", "ClassType", NoNumber(), OccupationClasses()},
                  {"Term Rider Amt :", "TermRiderAmount", NoAmount(), rupees, If{TakesTermRiderAmount}},
                  {"Premium Waiver", "PremiumWaiver", Start{false}, PlanHas([](const TDMPlan& plan) { return plan.Row().PremiumWaiver; })},
                  {"Term Rider", "TermRider", Start{false}, PlanHas([](const TDMPlan& plan) { return plan.Row().TermRider; })},
                  {"Proposer Birth Date :", "ProposerBirthDate", NoDate(), proposer},
                  {"Age :", "ProposerAge", NoNumber(), proposer},
                  {"Joint Holder Birth Date :", "JointBirthDate", NoDate(), joint},
                  {"Age :", "JointAge", NoNumber(), joint},
                  {"Annuity Option :", "AnnuityOptionInternalNo", NoNumber(), pension},
                  {"Annu.Mode:", "AnnuityMode", pension},
                  {"", ""},
                  {"Premium :", "Premium", NoAmount(), Link, Press{[](Row page, Screens&) { ShowWorking(page, false); }}},
                  {"Suggested Annuity :", "Annuity", NoAmount(), Link, Press{[](Row page, Screens&) { ShowWorking(page, true); }}, pension},
                  {"Class Extra :", "ClassExtra", ReadOnly, NoAmount(), If{[](Row page) { return page.Int("ClassType") > 0; }}},
                  {"Maturity Date :", "MaturityDate", ReadOnly, NoDate()},
                  {"Maturity Amount :", "MaturityAmount", ReadOnly, NoAmount(), noPension},
                  {"", "Note", ReadOnly, Wide},
                  {"", "Given", Hidden, Start{0}},
                  {"", "OtherRiders", Hidden, Start{""}},
                  {"", "TypedPremium", Hidden, NoAmount()},
                  {"", "TypedAnnuity", Hidden, NoAmount()}};
    for (const Field& unseen : UnseenFields()) fields.push_back(unseen);
    return fields;
}
}

Page PremiumPage()
{
    // ShowFigures stands last among the rules, because it reads the ages, Given, OtherRiders and
    // the typed amounts that the rules before it set. FollowPlan stands before FollowAmounts, so
    // that an amount typed now isn't cleared with those of the former plan.
    return {"&Premium / Maturity",
            {.name = "tsPremium",
             .caption = "Premium / Maturity",
             .newRow = [](Row page) { page["CommencementDate"] = Today(); },
             .rules = {AgeRule("BirthDate", "Age", "CommencementDate"), AgeRule("ProposerBirthDate", "ProposerAge", "CommencementDate"),
                       AgeRule("JointBirthDate", "JointAge", "CommencementDate"), AnyChange(FollowPlan), TermsRule(), AnyChange(FollowAmounts),
                       AnyChange(ShowFigures)},
             .save = Calculate,
             .pages = {{"General", PageFields()}}},
            Load};
}

}
