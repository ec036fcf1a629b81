#include "worth/PolicyOverTime.h"
#include "plans/RateWatch.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "worth/PaidToHeirs.h"

using namespace plans;

PolicyOverTime::PolicyOverTime(Row policy, const PolicyParts& parts)
    : status(policy.Text("PolicyStatus")), today(Worth::Of(policy, Today(), parts)), plan(today.plan), terms(parts.terms),
      args(today.ForProjection()), unpaid(policy.Date("FUP")), dayOfDeath(DayOfDeath(policy)), maturesOn(policy.Date("MaturesOn")),
      fundEndsOn(policy.Date("FundEndsOn")), ownReturn(policy.Amount("AnnualReturn")), firstPrice(policy.Amount("FirstNAV")),
      fundOfUnits(policy.Int("FundOfUnits"))
{
    if (terms.HaveChanged()) {
        if (!HasStopped()) terms.PutOnDue(args, unpaid);
        const ledger::Terms& last = terms.InForce(QDate(9999, 1, 1), status).terms;    // They may begin later than that premium.
        std::tie(args.Term, args.PremiumPayingTerm) = std::tie(last.term, last.payingYears);
    }
    args.FUP = UnpaidFrom(args);
    ExpectLoyalty(policy, args);
    if (plan) fundReturn = ExpectedReturn(*plan, args, {}, firstPrice);
}

int PolicyOverTime::Years() const
{
    if (args.Term) return args.Term;
    return 100 - (plan ? plan->GetAge(args.HolderBirthDate, args.DOC) : GetAgeOnDate(false, args.HolderBirthDate, args.DOC));
}

QDate PolicyOverTime::Matures() const { return maturesOn.isValid() ? maturesOn : args.DOC.addYears(Years()); }

QDate PolicyOverTime::CoverEnds() const { return Matures().addYears(plan && !IsPaidOutEarly() ? plan->GetExtendedCoverYears(args) : 0); }

bool PolicyOverTime::IsOver() const { return (!IsAnnuity() || IsPaidOutEarly()) && Today() > CoverEnds(); }

bool PolicyOverTime::GoesOnAfter(Money paidAtMaturity) const
{
    return CoversAfterMaturity() || (plan && LeavesPension(*plan, On(Matures()).args, paidAtMaturity));
}

bool PolicyOverTime::GetsPension() const { return IsAnnuity() && (HeldPension() || !VestsInCash(*plan, On(args.DOC.addYears(args.Term)).args)); }

std::optional<Worth> PolicyOverTime::HeldPension() const
{
    if (!fundEndsOn.isValid() || maturesOn.isValid()) return {};
    return WithPremiumsTo(TDMPlan::AddModeMonths(args.AnnuityMode, fundEndsOn));
}

Worth PolicyOverTime::WithPremiumsTo(QDate day) const
{
    BenefitArgs then = args;
    then.AsOnDate = day;
    terms.Put(then, day, status);
    BenefitArgs paying = then;    // Nobody pays premiums after a death.
    if (dayOfDeath.isValid()) paying.AsOnDate = std::min(day, dayOfDeath);
    BenefitArgs end = args;
    end.AsOnDate = fundEndsOn;
    // Some plans cover the life until they pay the fund. The insurer holds that from the last day on which it follows its price.
    const bool isHeld = IsPaidOutEarly() && LastPricedDay(*plan, end) <= day;
    if (!HadStoppedPaying(paying, status) && !isHeld) then.FUP = day;
    return WithFund(then);
}

// Once the fund of a pension has bought the annuity early, that is paid on, and nothing matures any more.
Worth PolicyOverTime::On(QDate day) const
{
    std::optional<Worth> held = HeldPension();
    if (!held || day < std::min(held->args.AsOnDate, args.DOC.addYears(args.Term))) return WithPremiumsTo(day);
    held->args.AsOnDate = std::max(day, held->args.AsOnDate);
    return *held;
}

Worth PolicyOverTime::WithFund(BenefitArgs then) const
{
    RunForLife(then);
    if (!plan) return Worth(then);
    FundNotes notes = today.fund;
    const RateWatch charges;
    if (IsAnnuity() && then.AsOnDate < plan->GetVestingDate(then)) then.NCO = 0;    // Nothing had been taken of its price yet.
    if (LastPricedDay(*plan, then) > Today()) {
        GrowFund(*plan, today.ForProjection(), AnnualReturn(), then);
    } else {
        // The price on that day is known, and so are the premiums that the fund has got, with the one of the day itself. Units that were withdrawn
        // on that day or later were there before: this payout may have taken them.
        const QDate paidTo = std::exchange(then.FUP, std::min(std::max(then.FUP, then.AsOnDate.addDays(1)), args.FUP));
        const QDate day = LastPricedDay(*plan, then);
        const auto missing = plan->traits.unitLinked && day < Today() ? GoBackTo(day.addDays(-1), then, fundOfUnits, false) : std::nullopt;
        notes.isEstimated |= CompleteFund(*plan, then, ownReturn, missing.value_or(MissingUnits()), firstPrice).isEstimated;
        then.FUP = paidTo;
    }
    notes.lacksCharges |= charges.lacks;
    Worth worth(then, notes);
    const bool paysHeirs = dayOfDeath.isValid() && MaturesAfterClaim(plan->traits);
    if (today.state == Worth::Closed && then.AsOnDate >= Today() && !paysHeirs) worth.state = Worth::Closed;
    return worth;
}
