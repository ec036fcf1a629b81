/*
 * Values a unit-linked policy at maturity, on surrender, on death and for a partial withdrawal, in
 * each case from its units times their price. Surrender, paid-up value and most claims after a
 * lapse meet in one calculation that takes off the surrender charge and handles a fund frozen
 * after premiums stopped. Callers supply units and price for args.AsOnDate; only the withdrawal
 * projects its own.
 */
#include "plans/units/UnitLinkedPlan.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

namespace plans {

Money UnitLinkedPlan::CalcPremiumWithWorking(const TPolicyDetail& policy, int, Working& working) const
{
    working.Clear();
    return policy.Premium;
}

Money UnitLinkedPlan::CalcMaturityValue(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    if (t.years != args.Term) return {};
    if (t.status == "L" || t.status == "R") {
        BenefitArgs before = args;    // The last day on which it could be surrendered.
        before.AsOnDate = args.AsOnDate.addDays(-1);
        return CalcPaidUpValue(before);
    }
    Money price = args.NAV;
    // Takes the first seven entries in list order, whatever their dates, and never less than the
    // current price. A history of one entry is ignored.
    if (traits.unit.bestOfFirstSeven && args.NAVHistory.size() > 1)
        for (size_t i = 0; i < std::min<size_t>(7, args.NAVHistory.size()); ++i) price = std::max(price, args.NAVHistory[i].Amount);
    return RoundAmount(args.Units * price);
}

Money UnitLinkedPlan::CalcSurrenderValue(const BenefitArgs& args, Working& working) const
{
    working.Clear();
    return IsSurrenderValueAcquired(args) ? FundLessCharge(args) : Money();
}

Money UnitLinkedPlan::CalcPaidUpValue(const BenefitArgs& args) const
{
    // With no premium the annualised amount in FundLessCharge is 0, and so is the percentage taken
    // of it.
    BenefitArgs free = args;    // of the surrender charge, which is a part of the premium
    free.Premium = 0;
    return CalcSurrenderValue(free, NoWorking);
}

Money UnitLinkedPlan::SurrenderedPercent(const BenefitArgs& args, QDate date, QDate paidTo) const
{
    Facts facts = FactsOf(args, 0);
    // A single premium has no later dues, so the time since commencement counts instead of the
    // months paid. Without a matching row the holder keeps 100%.
    facts.monthsPaid = WholeMonths(args.DOC, facts.mode == P ? date : paidTo);
    const Money* percent = Find(traits.unit.surrendered, facts);
    return percent ? *percent : 100;
}

Money UnitLinkedPlan::FundLessCharge(const BenefitArgs& args) const
{
    const Unit& rule = traits.unit;
    Money value = RoundAmount(Percent(args.Units * args.NAV, SurrenderedPercent(args, args.AsOnDate, PaidTo(args))));
    Facts facts = FactsOf(args, 0);
    facts.policyYear = WholeYears(args.DOC, std::min(args.AsOnDate, PaidTo(args))) + 1;    // the policy year in which premiums stopped
    facts.sum = GetAnnualisedAmount(args.Mode, args.Premium);
    const Unit::Charge charge = Answer(rule.surrenderCharge, facts);
    // The percentage applies to a year's premium or the value, whichever is less: 10%, at most
    // 2,500, on a premium of 30,000 and a value of 50,000 takes 2,500, not 3,000.
    value -= std::min(Percent(std::min(facts.sum, value), charge.percent), charge.most);

    if (rule.frozenGrowth == 0 || !IsPastLockIn(args, args.AsOnDate)) return value;
    int year = WholeYears(args.DOC, GraceEnd(rule.discontinued, args)) + 1;    // Until then the fund has followed its price.
    // One step for each anniversary since the grace period ended, up to the fifth. If it ended in
    // the third policy year, 100,000 at 4% has grown three times after the fifth anniversary, to
    // 112,486.40.
    for (; year <= 5 && args.DOC.addYears(year) <= args.AsOnDate; ++year) value = Percent(value, 100 + rule.frozenGrowth);
    // After that day the fund has been paid out, so nothing is left to surrender.
    const QDate paidOut = GetLockInEndDate(args, args.AsOnDate);
    return paidOut.isValid() && paidOut < args.AsOnDate ? Money() : value;
}

Money UnitLinkedPlan::CalcDeathClaimValue(const BenefitArgs& args) const
{
    if (args.AsOnDate < args.DOC) return {};
    const Timeline t(args, traits);
    if (args.AsOnDate >= t.maturity) return ShareKept(args, t, CalcCoverAfterTerm(args, t));
    // A plan with its own lapse table ignores the timeline's status and relies on IsLapsed.
    const QString status = traits.unit.lapse.empty() ? t.status : QString();
    if (status == "L" || status == "R" || IsLapsed(args, args.AsOnDate))
        return traits.death.lapsed == Death::PaidUpValue ? CalcPaidUpValue(args) : FundLessCharge(args);
    const Money fund = args.Units * args.NAV;
    // Before this date the risk isn't covered, and MortalityCharge takes nothing for it either.
    if (GetBonusCalcDate(args) > args.AsOnDate) return RoundAmount(fund);
    if (traits.unit.premiumsToCome) return args.SumAssured + PremiumsToCome(args);
    if (fund <= 0 && !traits.unit.sumWithoutFund) return {};
    // With a fund of 120,000, a sum of 500,000 and 50,000 withdrawn lately, WholeSum pays 620,000
    // and the others 450,000.
    const Money claim =
        traits.unit.risk == Unit::WholeSum ? fund + args.SumAssured : std::max(fund, args.SumAssured - RecentWithdrawals(args, args.AsOnDate));
    return RoundAmount(claim + (traits.death.parts & WithAccident ? args.AccidentAmount : Money()));
}

// What a surrender on the as-on date would bring without its charge.
Money UnitLinkedPlan::CalcValueToWithdraw(const BenefitArgs& args, const Growth& growth) const
{
    BenefitArgs then = args;
    then.Premium = 0;
    // Built up from commencement, so args.Units plays no part, while the price goes on from
    // growth.FromDate.
    then.Units = ProjectUnits(args, {growth.AnnualReturn, args.DOC, args.AsOnDate});
    then.NAV = ProjectPrice(args, {growth.AnnualReturn, growth.FromDate, args.AsOnDate});
    return CalcSurrenderValue(then, NoWorking);
}

// No value means that the plan, the holder's age or the policy's years don't allow withdrawals;
// zero means that they do, but nothing can be taken now.
std::optional<Money> UnitLinkedPlan::GetWithdrawableAmount(const BenefitArgs& args, const Growth& growth) const
{
    const auto& rule = traits.unit.withdrawal;
    if (!traits.withdrawal || GetAgeOnDate(false, args.HolderBirthDate, args.AsOnDate) < rule.fromAge ||
        WholeYears(args.DOC, args.AsOnDate) < rule.afterYears)
        return {};
    Facts facts = FactsOf(args, 0);
    facts.yearsPaid = WholeYears(args.DOC, PaidTo(args));
    facts.sum = args.Premium;
    // A single premium has no years paid.
    if (facts.mode != P && facts.yearsPaid < rule.yearsPaid) return Money();

    const Money value = CalcValueToWithdraw(args, growth);
    // The larger of the two minimums must stay: of 100,000, with 30,000 and 25%, up to 70,000 can
    // go. A request of 0 asks for the most.
    const Money allowed = value - std::max(LimitOf(Answer(rule.stays, facts), args), Percent(value, Answer(rule.staysPercent, facts)));
    if (allowed < rule.least || allowed < 0) return Money();
    return args.Requested > 0 ? std::min(allowed, args.Requested) : allowed;
}

}
