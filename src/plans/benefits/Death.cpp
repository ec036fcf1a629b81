/*
 * Works out what a policy pays if the holder dies on the as-on date. CalcDeathClaimValue lets the
 * Timeline's status choose the rule: lapsed and reduced policies follow the plan's own, others get
 * the full claim. That is the larger of the sum on death with additions and a share of the
 * premiums, plus rider and accident cover. Before the risk starts premiums are given back, and
 * after maturity only an extended cover pays. CalcDeathAdditions hands the bonus methods a changed
 * copy of the arguments, so its settings must precede those calls.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "plans/Timeline.h"

namespace plans {
namespace {

// Of the first term rider that still runs.
Money RiderCover(const TPolicyDetail& policy, const Death& rule, int years)
{
    // The first match answers and later riders aren't added. A rider of another kind has no part
    // bit, so it can't match.
    for (const TRider& rider : policy.Riders) {
        const unsigned part = rider.RiderInternalNo == termRider ? WithTermRider : rider.RiderInternalNo == newTermRider ? WithNewTermRider : Parts();
        const bool ofHolder = rule.riderOfAnyLife || rider.HolderInternalNo == policy.HolderInternalNo;
        if (rule.parts & part && ofHolder && rider.RiderTerm > years) return rider.RiderSumAssured;
    }
    return {};
}
}

Money TDMPlan::CalcDeathClaimValue(const BenefitArgs& args) const
{
    const Death& rule = traits.death;
    const Timeline t(args, traits);
    if (args.AsOnDate < args.DOC) return {};
    if (args.AsOnDate >= t.maturity) return ShareKept(args, t, CalcCoverAfterTerm(args, t));

    const QDate riskStart = GetBonusCalcDate(args);
    const Death::Pay pay = t.status == "L" ? rule.lapsed : t.status == "R" ? rule.reduced : Death::Full;
    BenefitArgs then = args;
    switch (pay) {
    case Death::Nothing: return {};
    case Death::PaidUpValue: return CalcPaidUpValue(args);
    case Death::PaidUpCover: return PaidUpBeforePayouts(args);
    case Death::PaidUpAndLoyalty: then.Years = t.years; return CalcPaidUpValue(args) + CalcLoyaltyAddition(then);
    case Death::SurrenderValue:
        if (t.years < 3) return {};
        // Premiums paid up to the start of the risk or beyond earn the paid-up value. Otherwise
        // the surrender value is taken on the basic instalment, put into the copy first.
        if (riskStart <= t.fup || (t.status == "R" && riskStart < args.AsOnDate)) return CalcPaidUpValue(args);
        then.Premium = CalcBasicInstalment(args);
        return CalcGuaranteedSurrenderValue(then);
    case Death::ProRata:
    case Death::Full: break;
    }
    // This stands after the switch, so a lapsed or reduced policy with a rule of its own has
    // returned before premiums are given back.
    if (riskStart > args.AsOnDate) return CalcPremiumsBack(args, t);

    const Money paid = CountPremiums(args, t.fup);
    const Money premium = rule.timesAnnual != 0 || rule.premiumsPercent != 0 ? CalcBasicInstalment(args) : Money();
    const Money sum = CalcSumOnDeath(args, t, premium), additions = CalcDeathAdditions(args, t, rule);
    // Only the sum shrinks to the share paid for; additions are given whole, and riders and
    // accident cover are left out.
    if (pay == Death::ProRata) return PaidShare(args, sum) + additions;

    // At 105 percent, ten premiums of 5,000 give 52,500, which wins over a sum with additions of
    // 50,000. Riders come on top of either.
    Money claim = std::max(sum + additions, Percent(premium * paid, rule.premiumsPercent)) + RiderCover(args, rule, t.years);
    if (rule.parts & WithAccident && (rule.accident != Death::WhilePaying || args.AsOnDate < t.premiumsEnd))
        claim += args.AccidentAmount * (rule.accidentFactor ? Row().AccidentDeathBenefit : Money(1));
    return rule.rounded ? RoundAmount(claim) : claim;
}

Money TDMPlan::CalcSumOnDeath(const BenefitArgs& args, const Timeline& t, Money premium) const
{
    const Death& rule = traits.death;
    const Money factor = Row().NormalDeathBenefit;
    Money sum = Percent(args.SumAssured, rule.sumPercent);
    // The place of the factor matters. With a sum of 100,000, ten times a yearly premium of 15,000
    // and a factor of 1.25, OnSum compares 125,000 with 150,000 and gives 150,000; OnLarger gives
    // 187,500.
    if (rule.planFactor == Death::OnSum) sum *= factor;
    sum = std::max(sum, GetAnnualisedAmount(args.Mode, premium) * rule.timesAnnual);
    if (rule.planFactor == Death::OnLarger) sum *= factor;
    if (rule.yearly.empty()) return sum;
    // The yearly table either scales the whole sum by the running policy year, or adds a
    // percentage of the sum assured by the years counted on death.
    if (rule.yearlyIs == Death::Factor) return Percent(sum, Answer(rule.yearly, {.policyYear = t.years + 1}));
    return sum + Percent(args.SumAssured, Answer(rule.yearly, {.policyYear = t.deathYears}));
}

// What the policy has earned; the year of death counts in full.
Money TDMPlan::CalcDeathAdditions(const BenefitArgs& args, const Timeline& t, const Death& rule) const
{
    BenefitArgs then = args;
    then.FUP = t.paidTo;
    then.OnDeath = true;
    const bool stopped = rule.bonusOnlyWhilePaid && (t.status == "L" || t.status == "R");
    // Years must be set before the final bonus, which reads it. A policy that stopped paying,
    // under a rule that asks for this, counts its paid years, not the year of death.
    then.Years = (stopped ? t.yearsPaid : t.deathYears) - YearsBeforeRisk(args);
    Money value;
    if (rule.parts & WithBonus) value += CalcAccruedBonus(then, stopped ? t.fup : args.DOC.addYears(t.deathYears));
    if (rule.parts & WithFinalBonus && Row().WithProfit) value += CalcFinalAdditionalBonus(then);
    if (rule.parts & WithAdditions) value += CalcGuaranteedAddition(then, t.paidTo);
    if (rule.parts & WithLoyalty && (!traits.maturitySum.term || t.years >= traits.maturitySum.loyaltyAfter)) {
        // Loyalty counts years its own way, so Years is overwritten once the final bonus is done.
        // Completed takes one off, as the year of death isn't over.
        then.Years = t.deathYears - YearsBeforeRisk(args) - (rule.loyaltyYears == Death::Completed);
        if (rule.loyaltyYears == Death::Paid && t.owesMore) then.Years = BegunYears(args.DOC, t.fup);
        value += CalcLoyaltyAddition(then);
    }
    return value;
}

Money TDMPlan::CalcPremiumsBack(const BenefitArgs& args, const Timeline& t) const
{
    const Death& rule = traits.death;
    const bool waived =
        std::ranges::find(args.Riders, premiumWaiver, &TRider::RiderInternalNo) != args.Riders.end();    // its premium isn't given back
    const Money premium = rule.premiumsAsPaid && args.Premium != 0 && !waived ? args.Premium : CalcBasicInstalment(args);
    const Money paid = CountPremiums(args, t.paidTo);
    // Without interest the plain total is rounded; with it, each premium grows from its own due
    // date to the as-on date, and the total isn't rounded here.
    if (rule.interestBeforeRisk == 0) return RoundAmount(SumOfFirst(args, paid, premium));
    Money total;
    for (const Flow& paidThen : FirstPremiums(args, paid, premium))
        total += CompoundAmount(paidThen.Date, args.AsOnDate, paidThen.Amount, rule.interestBeforeRisk);
    return total;
}

Money TDMPlan::CalcCoverAfterTerm(const BenefitArgs& args, const Timeline& t) const
{
    const AfterTerm& rule = traits.afterTerm;
    const QDate end = args.DOC.addYears(args.Term + GetExtendedCoverYears(args));
    // For a cover extended to 1 April 2040 the last covered day is 31 March 2040, 1 April 2040 or,
    // in the remaining case, 1 April 2039.
    const bool covered = rule.coveredTo == AfterTerm::DayBefore ? args.AsOnDate < end
                         : rule.coveredTo == AfterTerm::LastDay ? args.AsOnDate <= end
                                                                : args.AsOnDate <= end.addYears(-1);
    return covered && end > t.maturity ? Percent(args.SumAssured, Answer(rule.percent, FactsOf(args, 0))) : Money();
}

Money TDMPlan::CalcDeathClaimValueAlt(const BenefitArgs& args) const
{
    BenefitArgs then = args;
    // Accident cover under InFirst ends with the premium paying term. It is dropped here because
    // CalcDeathClaimValue tests the date only for WhilePaying.
    if (traits.death.accident == Death::InFirst && args.AsOnDate >= args.DOC.addYears(args.PremiumPayingTerm)) then.AccidentAmount = 0;
    return CalcDeathClaimValue(then);
}

// By the common rules, whatever the plan changes in its death claim.
Money TDMPlan::CalcClaimValueOnDate(const BenefitArgs& args, int kind) const
{
    const Timeline t(args, traits);
    if (args.AsOnDate >= t.maturity) return {};
    if (t.status == "L" || t.status == "R") return CalcPaidUpValue(args);
    // A default Death stands in for the plan's rule, so the additions follow the start values of
    // that type.
    const Money claim = Row().NormalDeathBenefit * args.SumAssured + CalcDeathAdditions(args, t, Death()) + args.AccidentAmount;
    switch (kind) {
    case JointClaim::PrimaryThenSpouse:
    case JointClaim::SpouseThenPrimary: return claim;
    // If both die, the sum assured is paid once more on top of the claim; an unlisted kind gets
    // the bare sum.
    case JointClaim::Both: return claim + args.SumAssured;
    default: return args.SumAssured;
    }
}

}
