#include "worth/Worth.h"
#include "core/Amounts.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "plans/MaturityAge.h"
#include "plans/RateWatch.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/benefits/LeftInLife.h"
#include "plans/benefits/VestedBonus.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/premium/ValuedPremium.h"
#include "plans/units/FundPrice.h"
#include "plans/units/StoppedFund.h"
#include "platform/system/Today.h"
#include "worth/PolicyOverTime.h"

using namespace plans;

// What a policy has by the age of its holder.
static void CompleteByAge(BenefitArgs& args)
{
    RunForLife(args);
    FindMaturityAge(args);
    const TDMPlan* plan = FindPlan(args.PlanInternalNo);
    const bool needsRate = plan && plan->traits.switches.FAccruedBonusRule && args.BonusRateAfterPPT == 0;
    if (needsRate && args.HolderBirthDate.isValid()) args.BonusRateAfterPPT = plan->GetBonusRateAfterPPT(args);
}

Worth::Worth(const BenefitArgs& entered, FundNotes fund) : args(entered), plan(FindPlan(entered.PlanInternalNo)), fund(fund)
{
    args.FUP = UnpaidFrom(args);
    if (plan && plan->IsAnnuity()) {    // An import brings none of these.
        if (args.AnnuityMode.isEmpty()) args.AnnuityMode = "M";
        if (!args.AnnuityOptionInternalNo) args.AnnuityOptionInternalNo = plan->GetDefaultAnnuityOption();
        if (args.SumAssured == 0 && plan->traits.vesting.form == Vesting::Start) args.SumAssured = args.Premium;    // Both are its price.
    }
    runsForLife = !args.Term;
    CompleteByAge(args);
}

// ---- A stored policy on a day

QString Worth::Columns()
{
    return FirstUnpaid() + " as FUP, h.Sex, " + BirthDateForAges("h") + " as HolderBorn, " + BirthDateForAges("joint") + " as JointBorn, " +
           BirthDateForAges("proposer") + R"( as ProposerBorn,
        p.JointHolderInternalNo, p.ProposerInternalNo, p.CancerCoverOption, coalesce(p.HandicapChildAge, p.AgeOfNominee) as ChildAge, p.BonusRateAfterPPT, p.LoyaltyAddition, p.LoyaltyBasedOn,
        p.SurvivalBenefitOption, p.AnnuityMode, p.Annuity, p.AnnuityOptionInternalNo, p.CashOption, p.FundInternalNo, p.Unit, p.AnnualReturn, )" +
           FirstPrice() + " as FirstNAV, " + MissingUnits::Columns() + R"(,
        (select count(*) from PolicyPeriod where PolicyPropInternalNo = p.PolicyPropInternalNo) as Periods,
        (select count(*) from PolicyProposalRider where PolicyPropInternalNo = p.PolicyPropInternalNo) as Riders,
        (select sum(Amount) from Loan
            where PolicyPropInternalNo = p.PolicyPropInternalNo and InterestPaymentInternalNo is null) as LoanAmount,
        (select sum(Amount) from Maturity where PolicyPropInternalNo = p.PolicyPropInternalNo and MaturityType = 'MA') as PaidAtMaturity,
        p.EndedOn, p.MaturesOn, p.FundEndsOn, h.DiedOn as HolderDied, joint.DiedOn as JointDied)";
}

QString Worth::Joins()
{
    return R"( left join Member as joint on joint.MemberInternalNo = p.JointHolderInternalNo
        left join Member as proposer on proposer.MemberInternalNo = p.ProposerInternalNo )";
}

bool WasPaidInCash(Row policy, const BenefitArgs& args)
{
    const TDMPlan* plan = FindPlan(args.PlanInternalNo);
    const Money paid = policy.Amount("PaidAtMaturity");
    return plan && plan->IsAnnuity() && paid > 0 && args.AsOnDate > plan->GetVestingDate(args) && !LeavesPension(*plan, args, paid);
}

// A pension of 3,00,000 vests, and its holder takes 1,00,000 in cash: only the rest buys the annuity and comes back one day. The annuity on record is
// that of the whole, 24,000, as it was filled in with the policy, or that of the rest, 16,000, if somebody has typed it since. The one that lies
// nearer to the tariff tells which. A fund's annuity is known only once it has vested, so one on record is that of the rest. The maturity claim may
// also have paid the first instalment and no cash.
static void LeaveRestOfPrice(Row policy, BenefitArgs& args)
{
    const TDMPlan* plan = FindPlan(args.PlanInternalNo);
    const Money paid = policy.Amount("PaidAtMaturity");
    if (paid <= 0 || !plan || args.AsOnDate < plan->GetVestingDate(args) || !LeavesPension(*plan, args, paid)) return;
    BenefitArgs vested = args;
    vested.AsOnDate = plan->GetVestingDate(args);
    const Money all = plan->CalcVestedAmount(vested), annuity = InstalmentDue(*plan, vested);
    if (paid <= annuity) return;
    const Money price = plan->traits.unitLinked ? all : args.SumAssured > 0 ? args.SumAssured : plan->CalcAnnuityAmount(vested);
    args.NCO = RoundAmount(Money::MulDiv(price, all - paid, all));
    const auto ofRest = [&](Money ofWhole) { return RoundAmount(Money::MulDiv(ofWhole, all - paid, all)); };
    vested.Annuity = 0;
    vested.NCO = price;
    const Money byTariff = plan->traits.unitLinked || args.Annuity == 0 ? Money() : plan->CalcAnnuityWithWorking(vested);
    const bool isOfRest = byTariff > 0 && std::abs((args.Annuity - ofRest(byTariff)).ToDouble()) < std::abs((args.Annuity - byTariff).ToDouble());
    const bool isOfWhole = plan->traits.unitLinked ? args.Annuity == 0 : args.Annuity > 0 && !isOfRest;
    if (isOfWhole) args.Annuity = ofRest(annuity);
}

// With the fund of that day: the claim of a pension that has vested may have paid only a part of it.
static Worth::State StateOf(Row policy, const BenefitArgs& args)
{
    const QString status = policy.Text("PolicyStatus");
    if (status == "S" || status == "C" || WasPaidInCash(policy, args)) return Worth::Closed;
    const QDate ended = policy.Date("EndedOn");
    return ended.isValid() && ended <= args.AsOnDate ? Worth::LeftToClaim : Worth::Open;
}

Worth::Worth(Row policy, QDate asOn, const PolicyParts& parts) : Worth(PolicyOn(asOn, policy, parts))
{
    ExpectLoyalty(policy, expected);
    if (plan && plan->traits.unitLinked) {
        if (parts.terms.HaveChanged()) args.Instalments = parts.terms.Instalments(args.DOC, args.FUP);
        MissingUnits missing = MissingUnits::Of(policy);
        const QDate paidTo = policy.Has("FUP") ? policy.Date("FUP") : args.DOC.addYears(args.PremiumPayingTerm);
        const bool hasPaidSince = args.Mode != "P" && args.FUP < paidTo;
        if (args.Units > 0 && asOn < Today()) missing = GoBackTo(asOn, args, missing.fund, hasPaidSince).value_or(missing);
        fund = CompleteFund(*plan, args, policy.Amount("AnnualReturn"), missing, policy.Amount("FirstNAV"));
    }
    state = StateOf(policy, args);
    LeaveRestOfPrice(policy, args);
}

Worth Worth::Of(Row policy, QDate asOn, const PolicyParts& parts)
{
    if (const QDate ended = policy.Date("EndedOn"); ended.isValid() && ended < asOn)
        return Worth(policy, ended, parts);    // So it stands until it is claimed.
    const TDMPlan* plan = FindPlan(policy.Int("PlanInternalNo"));
    return asOn > Today() && plan && plan->traits.unitLinked ? PolicyOverTime(policy, parts).On(asOn) : Worth(policy, asOn, parts);
}

Worth Worth::Of(Row policy, QDate asOn) { return Of(policy, asOn, ReadParts(policy)); }

Worth Worth::Of(int policy, QDate asOn)
{
    const std::shared_ptr<RecordSet> stored = ReadForWorth(policy);
    return stored->Count() ? Of(stored->At(0), asOn) : Worth(BenefitArgs());
}

// ---- What it is worth

bool PriceIsUnknown(const TDMPlan& plan, const BenefitArgs& args) { return plan.traits.unitLinked && args.Units > 0 && args.NAV == 0; }

QString Worth::WhyEnded() const
{
    if (state == Closed) return "This policy was surrendered, or its claim was paid";
    const bool coversDeath = state == LeftToClaim && !IsOver() && !RiskCover().IsNothing();
    return coversDeath ? "A death has ended this policy. Its cover is left to claim" : "";
}

bool Worth::HasMatured() const { return args.Term > 0 && args.AsOnDate >= args.DOC.addYears(args.Term); }
bool Worth::IsOver() const { return HasMatured() && !(plan && plan->traits.surrenderToAge); }

BenefitArgs Worth::ForProjection() const
{
    BenefitArgs policy = args;
    if (runsForLife) policy.Term = 0;
    if (!fund.hasUnits && !PriceIsUnknown(*plan, args)) std::tie(policy.Units, policy.NAV) = std::pair(Money(), plan->GetNAV(args.FundInternalNo));
    return policy;
}

// What is paid for accident cover and riders earns no value.
BenefitArgs Worth::Saving() const
{
    BenefitArgs saving = args;
    UseValuedPremium(*plan, saving);
    return saving;
}

// Some plans pay their premiums back, but not those of riders.
BenefitArgs Worth::Paying() const
{
    BenefitArgs paid = args;
    if (!plan->traits.unitLinked) paid.Premium -= plan->PaidForRiders(args);    // A fund gets the whole premium.
    paid.Riders.clear();
    return paid;
}

Money Worth::AtMostLeft(Money value) const
{
    BenefitArgs paid = Paying();
    if (expected.LoyaltyRate > 0) std::tie(paid.LoyaltyRate, paid.LoyaltyBasis) = std::tie(expected.LoyaltyRate, expected.LoyaltyBasis);
    return AtMostLeftInLife(*plan, paid, value);
}

// The ages at which the plan sells the policy's term. All, where the tariff doesn't tell them or an import has brought a term that nobody sells.
static std::vector<int> PossibleAges(const TDMPlan& plan, const BenefitArgs& args)
{
    const bool hasRatesByAge = plan.traits.rate.age == RateKey::OwnAge && HasRates(plan);
    const bool areKnown = IsKnown(plan, plan.traits.terms) && (plan.traits.entryAges || hasRatesByAge);
    const Years sold = plan.GetEntryAges();
    std::vector<int> all, fitting;
    for (int age = 0; age < 70; ++age) {
        all.push_back(age);
        if (areKnown && sold.Has(age) && (!args.Term || std::ranges::count(plan.GetTermList(age, args.DOC), args.Term))) fitting.push_back(age);
    }
    return fitting.empty() ? all : fitting;
}

// Of a life whose age nobody knows, only what is the same at any age can be told.
Figure Worth::AtAnyAge(const std::function<Figure(const Worth&)>& figure) const
{
    std::optional<Figure> common;
    for (const int age : PossibleAges(*plan, args)) {
        Worth born = *this;
        born.args.HolderBirthDate = args.DOC.addYears(-age);
        CompleteByAge(born.args);
        const Figure own = figure(born);
        if (own != common.value_or(own)) {
            Figure unknown;
            unknown.needsAge = true;
            return unknown;
        }
        common = own;
    }
    common->needsAge = !common->has_value() && fund.lacksCharges;    // These go by the age, too.
    return *common;
}

// What a figure is told by. Where the fund is unsure, the policy is valued once more with hardly any: what it would bring all the same, such as a sum
// assured or a guarantee, is sure.
Figure Worth::Ask(const Rule& rule) const
{
    if (!plan || PriceIsUnknown(*plan, args)) return {};
    if (AgeIsUnknown()) return AtAnyAge([&](const Worth& born) { return born.Ask(rule); });
    std::optional<Money> withoutFund;
    if (fund.lacksCharges || fund.isEstimated) {    // First, since a rule may also write its working, which must be that of the whole fund.
        Worth almostEmpty = *this;
        almostEmpty.args.Units = std::min(args.Units, Money(1));
        withoutFund = rule(almostEmpty);
    }
    Figure value = Rated([&] { return rule(*this); });
    const bool restsOnFund = withoutFund && value.value_or(0) > 0 && *value != *withoutFund;
    if (restsOnFund && fund.lacksCharges) return {};    // The fund is too large.
    value.isEstimate = restsOnFund;
    return value;
}

bool Worth::IsPaidOut() const
{
    const QDate paidOn = plan ? FundPaidOn(*plan, args) : QDate();
    return paidOn.isValid() && paidOn < args.AsOnDate;
}

Figure Worth::Left(const Rule& rule) const { return state == Closed || IsPaidOut() ? Money() : Ask(rule); }
Figure Worth::InLife(const Rule& rule) const { return state == LeftToClaim ? Money() : Left(rule); }

// clang-format off
Figure Worth::VestedBonus() const     { return Left([](const Worth& w) { return CalcEarned(*w.plan, w.args); }); }
Figure Worth::InterimBonus() const    { return Left([](const Worth& w) { return KeepsBonus(*w.plan, w.args) ? w.plan->CalcInterimBonus(w.args) : Money(); }); }
Figure Worth::GuaranteedValue() const { return Part([&](const BenefitArgs& saving) { return plan->CalcGuaranteedSurrenderValue(saving); }); }
Figure Worth::SpecialValue() const    { return Part([&](const BenefitArgs& saving) { return plan->CalcSpecialSurrenderValue(saving); }); }
// clang-format on

// After a maturity, and once a pension is paid, only what stays covered is left.
Figure Worth::PaidUpValue() const
{
    return Left([](const Worth& w) {
        BenefitArgs policy = w.args;
        const Money value = w.plan->CalcPaidUpValue(policy);
        const bool paysPension = w.plan->IsAnnuity() && policy.AsOnDate >= w.plan->GetVestingDate(policy);
        if (!paysPension && (!w.HasMatured() || w.IsOver())) return value;
        policy.AccidentAmount = 0;
        return std::min(value, CalcCoverInAll(*w.plan, policy));
    });
}

Figure Worth::RiskCover() const
{
    return Left([](const Worth& w) { return CalcCoverInAll(*w.plan, WithAccidentCover(*w.plan, w.args, {})); });
}

Figure Worth::AccidentCover(Money benefit) const
{
    return Left([&](const Worth& w) { return CalcAccidentCoverInAll(*w.plan, WithAccidentCover(*w.plan, w.args, benefit)); });
}

Figure Worth::Payout() const
{
    if (!plan) return {};
    if (AgeIsUnknown()) return AtAnyAge(&Worth::Payout);
    if (const QDate paidOn = FundPaidOn(*plan, args); paidOn.isValid() && paidOn == args.AsOnDate)
        return Ask([](const Worth& w) { return RoundAmount(w.plan->CalcSurrenderValue(w.Saving())); });
    if (!plan->IsAnnuity() || VestsInCash(*plan, Paying())) return Ask([](const Worth& w) { return w.plan->CalcMaturityValue(w.Paying()); });
    if (args.AsOnDate == plan->GetVestingDate(args)) {
        Figure instalment = args.Annuity > 0 ? args.Annuity : Ask([](const Worth& w) {
            BenefitArgs paid = w.Paying();
            if (paid.NCO == 0) paid.NCO = paid.SumAssured;    // the purchase price, where it is on record
            return w.plan->CalcAnnuityWithWorking(paid);
        });
        instalment.isPension = instalment.value_or(0) > 0;
        return instalment;
    }
    return Ask([](const Worth& w) {
        const BenefitArgs paid = w.Paying();
        const bool isLast = w.plan->traits.payingYears && paid.AsOnDate == paid.DOC.addYears(paid.Term);
        return w.plan->CalcMaturityValue(paid) - (isLast ? InstalmentDue(*w.plan, paid) : Money());
    });
}

// The insurer lends on what a policy could be surrendered for; a few pensions are lent on their purchase price.
Figure Worth::Loan() const
{
    return InLife([](const Worth& w) {
        const BenefitArgs saving = w.Saving();
        const Money loan = w.plan->CalcLoanAmount(saving);
        if (loan <= 0 || w.plan->traits.loan.of == plans::Loan::SumAssured) return loan;
        const Money value = w.plan->CalcSurrenderValue(saving), told = w.AtMostLeft(value);
        if (value <= 0) return Money();
        return told < value ? std::min(loan, w.plan->CalcLoanOn(saving, told)) : loan;
    });
}

Figure Worth::SurrenderValue(Working& working) const
{
    return InLife([&](const Worth& w) {
        const Money value = w.plan->CalcSurrenderValue(w.Saving(), working), told = w.AtMostLeft(value);
        if (told < value) working.Add("Payable Up To Maturity :", Fixed{told});
        return told;
    });
}

Figure Worth::FinalBonus(int years) const
{
    const Figure bonus = Ask([&](const Worth& w) {
        BenefitArgs after = w.args;
        after.Years = years;
        return w.plan->CalcFinalAdditionalBonus(after);
    });
    return bonus.isTooLow ? Figure() : bonus;
}

// The formulas give parts also while the policy has no value yet.
Figure Worth::Part(const std::function<Money(const BenefitArgs&)>& part) const
{
    return InLife([&](const Worth& w) {
        const BenefitArgs saving = w.Saving();
        {
            RateWatch ofWhole;
            if (plan->CalcSurrenderValue(saving) <= 0 && !ofWhole.lacks) return Money();
            ofWhole.lacks = ofWhole.lacksAddition = false;    // This part may need fewer rates.
        }
        return w.AtMostLeft(std::max(part(saving), Money()));
    });
}
