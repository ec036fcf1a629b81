#include "lines/Price.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "lines/Riders.h"
#include "plans/MaturityAge.h"
#include "plans/PaidYears.h"
#include "plans/PutRight.h"
#include "plans/RateWatch.h"
#include "plans/Rounds.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/premium/ValuedPremium.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/Entity.h"
#include "platform/system/Tr.h"
#include <functional>

namespace lines {
namespace {
using plans::TDMPlan;

Money SecondPremium(const TDMPlan& plan, const PlanLine& line)
{
    const std::vector<int> years = plan.traits.switches.FUsesRatePeriods ? plan.GetApplicableYearList() : std::vector<int>();
    return years.size() > 1 ? plan.CalcPremiumWithWorking(line, years[1]) + line.ExtraPremium : Money();
}

// The premium for the line's sum. A unit-linked line keeps the premium that the client chose.
bool PriceSum(const TDMPlan& plan, PlanLine& line)
{
    if (!HasRate(plan, line)) return false;
    PriceRiders(line);
    const Money premium = plan.CalcPremiumWithWorking(line);
    if (premium != line.Premium || !plan.traits.unitLinked) line.Premium = premium + line.ExtraPremium;
    line.Premium2 = SecondPremium(plan, line);
    line.Annuity = 0;
    return true;
}

// A sum that the plan does not sell, or that lies outside what a unit-linked premium allows, becomes the least one.
void FitSumToPremium(const TDMPlan& plan, PlanLine& line)
{
    if (!plan.traits.hasSum || plan.traits.sumFromMaturity) return;
    const Money least = plan.GetMinSA(line);
    if (line.SumAssured < least || line.SumAssured > plan.GetSALimitForPremium(line).value_or(line.SumAssured)) SetSum(line, least);
}

// Prices the line for a sum. None: there is no rate.
using PriceAt = std::function<std::optional<PlanLine>(Money sum)>;

// The line for the largest sum that the budget pays for, found from one that costs about as much. Where even the least sum costs more, that one.
// Rebates make larger sums cheaper by the thousand, so that one further up may cost no more again: this comes down from there, and passes over no
// sum that the budget pays for.
std::optional<PlanLine> LargestFor(const TDMPlan& plan, Money budget, Money sum, Money least, const PriceAt& at)
{
    const Money step = std::max(plan.GetMultipleOf(), Money(1)), largest = plan.Row().MaxSA;
    if (largest > 0) sum = std::min(sum, largest);
    const Money further = plans::CutTo(sum * 1.5, step), above = largest > 0 ? std::min(further, largest) : further;
    std::optional<PlanLine> found = above > sum ? at(above) : std::nullopt;
    if (found)
        sum = above;
    else
        found = at(sum);
    for (plans::Rounds rounds; found && sum > least && (found->Premium > budget || plan.CheckSumAssured(*found)) && rounds.Go(sum);) {
        // What is paid for each thousand here is the least that a smaller sum costs.
        const Money inProportion = plans::CutTo(Money::MulDiv(sum, budget, found->Premium), step) + step;
        found = at(sum = std::max(least, std::min(sum - step, inProportion)));
    }
    if (!found) return {};
    // A rebate begins at a round sum, which may cost less than those below it. Above a crore few sums are tried: no tariff has more rebates there.
    const Money round = std::max(Money(25'000), plans::CutTo(sum / 400, 25'000));
    const auto affords = [&](Money larger) {
        if (largest > 0 && larger > largest) return false;
        const std::optional<PlanLine> tried = at(larger);
        if (!tried || tried->Premium > budget || plan.CheckSumAssured(*tried)) return false;
        found = tried;
        sum = larger;
        return true;
    };
    const Money most = found->Premium > budget ? Money() : Money::MulDiv(sum, 115, 100);
    for (Money next = plans::CutTo(sum, round) + round; next <= most; next += round)
        if (next > sum && affords(next))
            for (plans::Rounds rounds; rounds.Go(sum) && affords(sum + step);) {
            }
    return found;
}

// The plan's own search ends at the first sum that costs as much or more, and knows no riders.
bool FindSumForPremium(const TDMPlan& plan, PlanLine& line)
{
    const Money budget = line.Premium, least = std::max({plan.GetMinSA(line), plan.GetMultipleOf(), Money(1)});
    const Money sum = plan.CalcSAFromPremium(line, budget, line.WantsAccident).value;
    if (sum <= 0) return false;
    const std::optional<PlanLine> found = LargestFor(plan, budget, sum, least, [&](Money tried) -> std::optional<PlanLine> {
        PlanLine other = line;
        SetSum(other, tried);
        RaiseRiders(other);
        return PriceSum(plan, other) ? std::optional(other) : std::nullopt;
    });
    if (!found) return false;
    Refuse(
        found->Premium > budget,
        QString("The least sum assured of this plan, %1, costs %2").arg(FormatAmount("#,0", found->SumAssured), FormatAmount("#,0", found->Premium)),
        "Premium");
    line = *found;
    return true;
}

// The plan's own search knows its yield, but not which sums are sold.
void GoToSumSold(const TDMPlan& plan, PlanLine& line)
{
    const Money step = plan.GetMultipleOf();
    if (const auto sold = NextSold(plan, line, step)) {
        if (*sold != line.SumAssured) SetSum(line, *sold);
        return;
    }
    const auto largest = NextSold(plan, line, -step);
    Refuse(!largest, GetUnderwritingRemark(plan.CheckSumAssured(line)), "MaturityAmount");
    SetSum(line, *largest);
    Refuse(true,
           QString("The largest sum assured of this plan, %1, pays %2 at maturity")
               .arg(FormatAmount("#,0", line.SumAssured), FormatAmount("#,0", MaturityOf(line))),
           "MaturityAmount");
}

bool FindSumForMaturity(const TDMPlan& plan, PlanLine& line)
{
    const Money target = line.MaturityAmount;
    if (line.SumAssured <= 0) SetSum(line, target);
    for (int round = 0; round < 2; ++round) {    // The bonus rate may be another one for the sum that was found.
        plans::BenefitArgs atEnd = line;
        atEnd.FUP = line.DOC.addYears(line.PremiumPayingTerm);
        atEnd.AsOnDate = line.DOC.addYears(line.Term);
        const Money sum = plan.CalcSAForTargetAmount(atEnd, target).value, rate = line.BonusRate;
        if (sum <= 0) return false;
        SetSum(line, sum);
        if (line.BonusRate == rate) break;
    }
    GoToSumSold(plan, line);
    RaiseRiders(line);
    return true;
}

// What one instalment pays for riders and accident cover buys no annuity.
Money PremiumForCover(const TDMPlan& plan, const plans::TPolicyDetail& pension)
{
    const Money accidentRate = plan.GetDABRate(pension, plan.GetAge(pension.HolderBirthDate, pension.DOC));
    const Money accidentOfYear = Money::MulDiv(accidentRate, pension.AccidentAmount, 1000);
    return RoundAmount(accidentOfYear / std::max(GetInstalmentsInYears(pension.Mode, 1), 1)) + plan.PaidForRiders(pension);
}

// What the premium of a pension buys. Accidents are covered for no more than that, whatever amount stood beside a former price.
Money PriceBought(const TDMPlan& plan, plans::BenefitArgs pension)
{
    const Money premium = pension.Premium, cover = std::exchange(pension.AccidentAmount, Money());
    Money price;
    for (int round = 0; round < 4; ++round) {    // Cover costs little, so each round comes many times nearer.
        pension.Premium = std::max(premium - PremiumForCover(plan, pension), Money());
        price = plan.CalcAnnuityAmount(pension);
        pension.AccidentAmount = std::min(cover, price);
    }
    return price;
}

bool PricePension(const TDMPlan& plan, PlanLine& line, Given given)
{
    PriceRiders(line);
    const bool hasPrice = plan.traits.sumFromMaturity;    // The others pay what their fund has become.
    plans::BenefitArgs args = WithFundOn(line, line.DOC.addYears(line.Term), line.AnnualReturn);
    if (given == Given::Maturity) args.Annuity = line.MaturityAmount;
    if (hasPrice && (given == Given::Maturity || given == Given::Annuity)) args.Premium = 0;
    if (hasPrice && given == Given::Premium) {
        args.Premium = std::max(line.Premium - line.ExtraPremium, Money());
        args.Annuity = 0;
    }
    const auto takePrice = [&](Money price) {    // with the bonus rate that it has
        line.SumAssured = price;
        SetBonusRates(line);
        args.BonusRate = line.BonusRate;
        args.BonusRateAfterPPT = line.BonusRateAfterPPT;
    };
    if (hasPrice && (given == Given::Maturity || given == Given::Annuity)) {    // What an annuity costs depends on that rate, too.
        plans::BenefitArgs first = args;
        FindPurchasePrice(plan, first, false);
        takePrice(first.NCO);
    }
    FindPurchasePrice(plan, args, given == Given::Sum && line.SumAssured > 0);
    if (hasPrice) {
        const Money step = plan.Row().MultipleOf;
        if (given != Given::Sum && step > 0) args.NCO = args.SumAssured = plans::ToNearest(args.NCO, step);
        if (!HasRate(plan, args)) return false;
        const auto priceSum = [&] {
            args.AccidentAmount = std::min(args.AccidentAmount, args.SumAssured);
            args.Premium = plan.CalcPremiumWithWorking(args);
        };
        priceSum();
        // An offer stays within what the client wants to pay. The premium of a proposal stands on its paper.
        const auto isTooDear = [&] { return given == Given::Premium && line.IsQuoted && args.Premium + line.ExtraPremium > line.Premium; };
        for (plans::Rounds rounds; isTooDear() && rounds.Go(args.Premium);) {
            args.NCO = args.SumAssured = args.NCO - std::max(step, Money(1));
            if (args.NCO <= 0) return false;
            priceSum();
        }
        line.AccidentAmount = args.AccidentAmount;
        line.Premium = args.Premium + line.ExtraPremium;
    }
    line.NCO = args.NCO;
    if (const bool isPrice = hasPrice || !plan.traits.hasSum; isPrice && line.SumAssured != args.NCO) takePrice(args.NCO);
    line.MaturityAmount = line.Annuity = plan.CalcAnnuityWithWorking(args);
    return line.Premium > 0 && line.Annuity > 0;
}

// The least price on sale that pays the annuity, found from one that pays about as much. None: no price does.
std::optional<PlanLine> LeastFor(const TDMPlan& plan, Money annuity, const PlanLine& pension, const PriceAt& at)
{
    const Money step = std::max(plan.Row().MultipleOf, Money(1)), most = pension.SumAssured * 2;
    std::optional<PlanLine> found = pension;
    const auto inProportion = [&] { return plans::CutTo(Money::MulDiv(found->SumAssured, annuity, found->Annuity), step); };
    for (plans::Rounds rounds; found && found->Annuity > annuity && found->SumAssured > step && rounds.Go(found->Annuity);)
        found = at(std::min(found->SumAssured - step, inProportion()));
    Money tooLow;
    for (plans::Rounds rounds; found && found->Annuity < annuity && found->SumAssured < most && rounds.Go(found->Annuity);) {
        tooLow = found->SumAssured;
        found = at(std::max(tooLow + step, inProportion()));
    }
    // An incentive begins at a round price, which this has passed over.
    while (found && found->Annuity > annuity && found->SumAssured - tooLow >= step * 2) {
        const Money middle = tooLow + plans::CutTo((found->SumAssured - tooLow) / 2, step);
        const std::optional<PlanLine> tried = at(middle);
        if (tried && tried->Annuity >= annuity)
            found = tried;
        else
            tooLow = middle;
    }
    return found && found->Annuity >= annuity ? found : std::nullopt;
}

// The price that the plan itself finds for a premium knows few rebates, and that for an annuity goes by the nearer birthday, while the annuity is
// paid by completed years.
bool FindPension(const TDMPlan& plan, PlanLine& line, Given given)
{
    const PlanLine asked = line;
    if (!PricePension(plan, line, given)) return false;
    if (given == Given::Sum || !plan.traits.sumFromMaturity) return true;
    const auto at = [&](Money price) -> std::optional<PlanLine> {
        PlanLine tried = asked;
        tried.SumAssured = price;
        if (price != asked.SumAssured) SetBonusRates(tried);    // Else the one beside it stays.
        return PricePension(plan, tried, Given::Sum) ? std::optional(tried) : std::nullopt;
    };
    if (given != Given::Premium) {
        if (const auto least = LeastFor(plan, given == Given::Annuity ? asked.Annuity : asked.MaturityAmount, line, at)) line = *least;
    } else if (line.IsQuoted && plan.traits.vesting.form != plans::Vesting::Start) {
        const auto largest = LargestFor(plan, asked.Premium, line.SumAssured, line.SumAssured, at);
        if (largest && largest->SumAssured > line.SumAssured) line = *largest;
    }
    return true;
}

// It counts in the premium, and the tariff can't tell how much.
bool LacksRate(const TDMPlan& plan, const plans::TPolicyDetail& policy, const plans::TRider& rider)
{
    return plan.traits.ridersInPremium && rider.RiderSumAssured > 0 && plan.CalcRiderPremium(policy, rider) <= 0;
}

const plans::TRider* RiderWithoutRate(const TDMPlan& plan, const plans::TPolicyDetail& policy)    // null: each has one.
{
    const auto found = std::ranges::find_if(policy.Riders, [&](const plans::TRider& rider) { return LacksRate(plan, policy, rider); });
    return found == policy.Riders.end() ? nullptr : &*found;
}

bool LacksOccupationExtra(const PlanLine& line)
{
    plans::TPolicyDetail bare = line, usual = line;
    bare.Riders.clear();
    usual.Riders.clear();
    usual.ClassType = 0;
    return line.ClassType > 0 && HasRate(*line.Plan(), usual) && !HasRate(*line.Plan(), bare);
}
}

bool HasRate(const TDMPlan& plan, const plans::TPolicyDetail& policy)
{
    const plans::RateWatch rates;    // Without the rate of a rebate, a premium is too high.
    return plan.CalcPremiumWithoutRiders(policy) > 0 && !rates.lacks && !RiderWithoutRate(plan, policy);
}

std::optional<Money> SuggestedPremium(const TDMPlan& plan, plans::TPolicyDetail policy, plans::Working& working)
{
    const auto typed = std::ranges::stable_partition(
        policy.Riders, [&](const plans::TRider& rider) { return rider.RiderPremium <= 0 || !LacksRate(plan, policy, rider); });
    const std::vector<plans::TRider> unrated(typed.begin(), typed.end());
    policy.Riders.erase(typed.begin(), typed.end());
    Money premium = plan.CalcPremiumWithWorking(policy, 0, working);
    if (!HasRate(plan, policy)) return {};
    for (const plans::TRider& rider : unrated) {
        premium += rider.RiderPremium;
        working.Add(RiderShortName(rider.RiderInternalNo), ", as typed : ", rider.RiderPremium);
    }
    if (!unrated.empty()) working.Add("Premium + Rider Premiums : ", premium);
    return premium;
}

std::optional<Money> NextSold(const TDMPlan& plan, plans::TPolicyDetail policy, Money step)
{
    for (plans::Rounds rounds; policy.SumAssured > 0 && rounds.Go(policy.SumAssured); policy.SumAssured += step)
        if (!plan.CheckSumAssured(policy)) return policy.SumAssured;
    return {};
}

void FindPurchasePrice(const TDMPlan& plan, plans::BenefitArgs& pension, bool sumIsGiven)
{
    if (sumIsGiven && plan.traits.sumFromMaturity) {
        pension.NCO = pension.SumAssured;
    } else {
        pension.NCO = 0;
        pension.NCO = plan.traits.sumFromMaturity && pension.Premium > 0 ? PriceBought(plan, pension) : plan.CalcAnnuityAmount(pension);
    }
    if (!plan.traits.sumFromMaturity) return;
    pension.SumAssured = pension.NCO;
    pension.Premium = pension.Annuity = 0;
}

std::optional<PlanLine> Price(PlanLine line, Given given)
{
    const TDMPlan* plan = line.Plan();
    if (!plan || line.Mode.isEmpty()) return {};
    plans::FindMaturityAge(line);
    if (!line.AsOnDate.isValid()) line.AsOnDate = line.DOC;
    if (IsPension(*plan)) {
        if (!FindPension(*plan, line, given)) return {};
    } else {
        if (given == Given::Premium && plan->traits.unitLinked)
            FitSumToPremium(*plan, line);
        else if (given == Given::Premium && !FindSumForPremium(*plan, line))
            return {};
        if (given == Given::Maturity && (plan->traits.sumFromMaturity || !plan->traits.hasSum) && !FindSumForMaturity(*plan, line)) return {};
        if (!PriceSum(*plan, line)) return {};
        line.MaturityAmount = MaturityOf(line);
    }
    line.ServiceTax = FirstYearTax(line);
    return line;
}

PlanLine Priced(const PlanLine& line, Given given)
{
    Refuse(!line.Plan(), "Please select plan no", "PlanInternalNo");
    const std::optional<PlanLine> priced = Price(line, given);
    Refuse(!priced, NoPrice(line));
    return *priced;
}

bool ClientChoosesPremium(const TDMPlan& plan)
{
    const bool isOfTariff = plan.traits.accidentInPremium || plan.traits.switches.FMemberDailyBenefit;    // It is added up from what it pays for.
    return plan.traits.unitLinked && !isOfTariff;
}

QString NoRate(const PlanLine& line)
{
    if (line.HolderInternalNo && line.HolderSex.isEmpty() && line.Plan() && IsCancerCover(*line.Plan()))
        return QString("Plan %1 is priced by sex, and that of %2 is not entered in Member record")
            .arg(line.Plan()->Row().PlanNo, GetMemberName(line.HolderInternalNo));
    for (const plans::THolderDetail& member : line.Members) {
        plans::TPolicyDetail alone = line;
        alone.Members = {member};
        if (!member.Name.isEmpty() && line.Plan() && !line.Plan()->traits.unitLinked && member.SumAssured > 0 &&
            line.Plan()->CalcPremiumWithWorking(alone) == 0)
            return QString("The tariff has no rate of plan %1 for %2").arg(plans::PlanRow(line.PlanInternalNo).PlanNo, member.Name);
    }
    plans::TPolicyDetail open = line;
    if (!line.IsQuoted) std::erase_if(open.Riders, [](const plans::TRider& rider) { return rider.RiderPremium > 0; });    // They were typed.
    const bool hasPlanRate = line.Plan() && line.Plan()->CalcPremiumWithoutRiders(line) > 0;
    const plans::TRider* rider = hasPlanRate ? RiderWithoutRate(*line.Plan(), open) : nullptr;
    if (const QString why = rider ? WhyNotSold(line, *rider) : QString(); !why.isEmpty()) return why;
    const bool isOfProposer = rider && rider->RiderInternalNo == plans::premiumWaiver;
    const int age = isOfProposer ? GetAgeOnDate(true, line.ProposerBirthDate, line.DOC) : line.Age();
    const QString what =
        hasPlanRate && LacksOccupationExtra(line)
            ? QString("The tariff has no extra for occupation class %1 of plan %2 at age %3 and term %4").arg(line.ClassType)
        : rider ? QString("The tariff has no rate for the rider %1 of plan %2 at age %3 and term %4").arg(RiderShortName(rider->RiderInternalNo))
                : QString("The tariff has no rate for plan %1 at age %2 and term %3");
    return what.arg(plans::PlanRow(line.PlanInternalNo).PlanNo).arg(age).arg(isOfProposer ? rider->RiderTerm : line.Term);
}

QString NoPrice(const PlanLine& line)
{
    const int objection = line.SumAssured > 0 ? line.Plan()->CheckSumAssured(line) : 0;
    return objection ? GetUnderwritingRemark(objection) : NoRate(line);
}

QString NoCharges(const TDMPlan& plan)
{
    const int ratesOf = plan.traits.mortalityPlan;    // 0: the fund pays for no life cover.
    if (!plan.traits.unitLinked || plan.IsAnnuity() || !ratesOf || !plans::Rows<plans::tariff::Mortality>(ratesOf).empty()) return {};
    return Tr("The tariff has no mortality rates for plan %1: its fund is shown without the charge for life cover.").arg(plan.Row().PlanNo);
}

QStringList PremiumWorking(const PlanLine& line)
{
    const TDMPlan& plan = *line.Plan();
    if (ClientChoosesPremium(plan)) return {Tr("In this plan the client chooses the premium.")};
    if (plan.traits.switches.FMemberDailyBenefit && plan.traits.unitLinked)    // Its working has no steps.
        return {Tr("Premium : ") + FormatAmount("0.00", plan.CalcPremiumWithWorking(line))};
    plans::Working working;
    if (line.IsQuoted)
        plan.CalcPremiumWithWorking(line, 0, working);
    else
        SuggestedPremium(plan, line, working);
    return working.Lines();
}

QStringList AnnuityWorking(const PlanLine& line)
{
    plans::Working working;
    line.Plan()->CalcAnnuityWithWorking(WithFundOn(line, line.DOC.addYears(line.Term), line.AnnualReturn), working);
    return working.Lines();
}

bool HasTariff(const TDMPlan& pension) { return pension.traits.sumFromMaturity && pension.traits.vesting.form != plans::Vesting::Start; }

void SetSum(PlanLine& line, Money sum)
{
    line.SumAssured = SoldSum(line, sum);
    if (line.Lacks.contains("Lives") && line.Members.size() == 1) line.Members[0].SumAssured = line.SumAssured;
    line.AccidentAmount = line.WantsAccident && plans::CoversAccident(line) ? plans::AccidentCoverOfSum(line, AccidentLimit(line)) : Money();
    SetBonusRates(line);
}

void SetBonusRates(plans::BenefitArgs& policy)
{
    const TDMPlan& plan = *plans::FindPlan(policy.PlanInternalNo);
    const bool earns = plan.Row().WithProfit && policy.SumAssured > 0;
    policy.BonusRate = earns ? plan.GetBonusRate(policy) : Money();
    policy.BonusRateAfterPPT = earns && plan.traits.switches.FAccruedBonusRule ? plan.GetBonusRateAfterPPT(policy) : Money();
}

Money SoldSum(const plans::TPolicyDetail& policy, Money sum)
{
    const TDMPlan& plan = *plans::FindPlan(policy.PlanInternalNo);
    const Money sold = plan.traits.switches.FQuotedByMaturitySA ? plan.CalcSAOfMaturitySA(policy, plan.CalcMaturitySA(policy, sum)) : sum;
    return sold > 0 ? sold : sum;
}

Money AccidentLimit(const PlanLine& line)
{
    const TDMPlan& plan = *line.Plan();
    if (plan.Row().AccidentDeathBenefit == 0) return {};    // A health plan covers accidents by its rider alone.
    return std::min(line.SumAssured * (plan.traits.switches.FAccidentUpToTwiceSA ? 2 : 1), plan.GetMaxAccidentSA(line, line.AccidentInHand));
}

Money FirstYearTax(const PlanLine& line)
{
    const QDate date = line.QuotedOn.isValid() ? line.QuotedOn : line.DOC;
    return RoundAmount(Percent(line.Premium, plans::TaxOf(line.PlanInternalNo).On({line.PlanInternalNo, 1, line.PremiumPayingTerm, date})));
}

Money MaturityOf(const PlanLine& line)
{
    const TDMPlan& plan = *line.Plan();
    if (line.PremiumPayingTerm <= 0 || line.Mode.isEmpty() || (line.SumAssured <= 0 && NeedsSum(plan))) return {};
    const QDate end = line.DOC.addYears(line.Term);
    plans::BenefitArgs args = WithFundOn(line, end, line.AnnualReturn);
    if (IsPension(plan)) {
        args.AsOnDate = line.DOC;
        return plans::InstalmentDue(plan, args);
    }
    args.FUP = line.DOC.addYears(plans::PaidYears(plan, line));
    args.AsOnDate = end;
    args.SumAssured = plans::SumLeft(plan, args);
    if (plan.traits.switches.FAccruedBonusRule && args.BonusRateAfterPPT == 0) args.BonusRateAfterPPT = plan.GetBonusRateAfterPPT(args);
    return plan.CalcMaturityValue(args);
}

plans::BenefitArgs WithFundOn(const PlanLine& line, QDate date, Money growth)
{
    const TDMPlan& plan = *line.Plan();
    plans::BenefitArgs args = line;
    if (!plan.traits.unitLinked) return args;
    if (args.NAV == 0) args.NAV = plan.GetNAV(line.FundInternalNo);
    args.FUP = line.DOC.addYears(line.PremiumPayingTerm);
    const Money units = plan.ProjectUnits(args, {growth, line.DOC, date});
    args.NAV = plan.ProjectPrice(args, {growth, line.DOC, date});
    args.Units = units;
    return args;
}

}
