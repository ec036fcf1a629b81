#include "worth/Worth.h"
#include "core/Amounts.h"
#include "core/InstalmentInMode.h"
#include "plans/MaturityAge.h"
#include "plans/RateWatch.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/benefits/LeftInLife.h"
#include "plans/benefits/VestedBonus.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/premium/ValuedPremium.h"
#include "plans/units/FundPrice.h"

using namespace plans;

bool PriceIsUnknown(const TDMPlan& plan, const BenefitArgs& args) { return plan.traits.unitLinked && args.Units > 0 && args.NAV == 0; }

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
    if (plan->traits.ridersInPremium && !plan->traits.unitLinked)    // A fund gets the whole premium.
        for (const TRider& rider : args.Riders) paid.Premium -= rider.RiderPremium;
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
Figure Worth::GuaranteedValue() const { return Part([&](const BenefitArgs& saving) { return plan->CalcGuaranteedSurrenderValue(InInstalments(saving)); }); }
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
        if (w.plan->traits.loan.of == plans::Loan::SumAssured) return w.plan->CalcLoanAmount(saving);
        const Money value = w.plan->CalcSurrenderValue(saving), told = w.AtMostLeft(value);
        if (value <= 0) return Money();
        const Money loan = w.plan->CalcLoanAmount(saving);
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
