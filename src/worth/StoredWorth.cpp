// A stored policy as it was paid on a day, with its fund and its state.
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "plans/RiderNo.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "worth/PolicyOverTime.h"
#include "worth/Worth.h"

using namespace plans;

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
        p.EndedOn, p.MaturesOn, p.FundEndsOn)";
}

QString Worth::Joins()
{
    return R"( left join Member as joint on joint.MemberInternalNo = p.JointHolderInternalNo
        left join Member as proposer on proposer.MemberInternalNo = p.ProposerInternalNo )";
}

namespace {

// The first premium that falls due after a day; the end of premiums, if none does.
QDate NextToPay(const BenefitArgs& args, QDate day)
{
    const QDate next = NextDue(args, day);
    return IsAfterLastPremium(args.PremiumPayingTerm, args.Mode, args.DOC, next) ? args.DOC.addYears(args.PremiumPayingTerm) : next;
}

// The first unpaid premium on a day. On one in the past those that fell due later had not been paid yet, but for what was paid ahead. When that was
// is known of deposits alone; other premiums ahead were paid since the last one fell due. Waived premiums count as paid only when they fall due.
QDate PaidToOn(QDate day, int policy, const BenefitArgs& args)
{
    if (args.FUP <= NextToPay(args, day)) return args.FUP;
    RecordSet dues(Db(), "select min(d.DueDate) as DueDate, max(case when t.Date <= :day then d.DueDate end) as PaidOn, "
                         "min(case when t.Date > :day then d.DueDate end) as FUP, count(case when " +
                             IsWaived("d") +
                             " then 1 end) as Waived from PremiumDue as d "
                             "left join InsuranceTransaction as t on t.TransactionInternalNo = d.PremiumDepositInternalNo "
                             "where d.PolicyPropInternalNo = :policy and d.DueDate > :day");
    dues.Open({{"policy", policy}, {"day", day}});
    const QDate due = dues.At(0).Date("DueDate"), ahead = dues.At(0).Date("PaidOn"), later = dues.At(0).Date("FUP");
    // A short month has cut the dues of a policy begun on the 31st: what fell due on the 28th is behind the 29th.
    const auto after = [&](QDate date) { return NextToPay(args, args.ShiftedDue.isValid() ? date : OnFullDay(args.DOC, date)); };
    const bool isCut = due.isValid() && due.day() < args.DOC.day() && due.day() <= day.day();
    const QDate next = isCut ? after(day) : NextToPay(args, day);
    if (ahead.isValid()) return after(ahead);
    if (next <= Today() || dues.At(0).Has("Waived")) return next;
    return later.isValid() ? later : args.FUP;
}
}

bool WasPaidInCash(Row policy, const BenefitArgs& args)
{
    const TDMPlan* plan = FindPlan(args.PlanInternalNo);
    const Money paid = policy.Amount("PaidAtMaturity");
    return plan && plan->IsAnnuity() && paid > 0 && args.AsOnDate > plan->GetVestingDate(args) && !LeavesPension(*plan, args, paid);
}

// The holder of a pension may take a part of its price in cash. Only the rest buys the annuity and comes back one day. The record holds the annuity
// of the whole, which was filled in when the policy was entered, or that of the rest, if it was typed since: the tariff tells which. That of a fund
// stands on no paper before it vests, so one on record is what the rest has bought. What was entered may also be the first instalment.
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
    const QDate paidToday = args.FUP;
    const bool hasWaiver = std::ranges::count(args.Riders, premiumWaiver, &TRider::RiderInternalNo) > 0;
    if (args.Mode != "P" && (asOn < Today() || hasWaiver)) args.FUP = std::min(args.FUP, PaidToOn(asOn, policy.Int("PolicyPropInternalNo"), args));
    if (plan && plan->traits.unitLinked) {
        if (parts.terms.HaveChanged()) args.Instalments = parts.terms.Instalments(args.DOC, args.FUP);
        MissingUnits missing = MissingUnits::Of(policy);
        if (args.Units > 0 && asOn < Today()) missing = GoBackTo(asOn, args, missing.fund, args.FUP < paidToday).value_or(missing);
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
