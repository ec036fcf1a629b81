#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

namespace plans {

Money TDMPlan::ShareKept(const TPolicyDetail& policy, const Timeline& t, Money amount) const
{
    if (t.status == "L" || (t.status == "R" && traits.paidUp.form == PaidUp::None)) return {};
    return t.status == "R" ? PaidShare(policy, amount) : amount;
}

// What is left of the sum assured when premiums stop, before anything is added.
Money TDMPlan::CalcPaidUpSum(const BenefitArgs& args) const
{
    const PaidUp& rule = traits.paidUp;
    const Timeline t(args, traits);
    const Money sum = rule.ofMaturitySum ? CalcMaturitySA(args, args.SumAssured) : args.SumAssured;
    Facts facts = FactsOf(args, 0), nextYear = facts;
    facts.yearsPaid = t.yearsPaid;
    nextYear.yearsPaid = t.yearsPaid + 1;
    Money left, withNextYear;    // the latter before the payout that this year may bring
    if (rule.form == PaidUp::Shares) {
        // The table takes off the payouts of all years that are paid for. Where these are paid ahead, the last ones aren't due yet.
        Money ahead;
        for (Facts paid = facts; paid.yearsPaid > 0 && args.DOC.addYears(paid.yearsPaid) > args.AsOnDate; --paid.yearsPaid) {
            const PaidUpShare share = Answer(rule.shares, paid);
            ahead += share.notDue - share.due;
        }
        left = Percent(sum, Answer(rule.shares, facts).due + ahead);
        withNextYear = Percent(sum, Answer(rule.shares, nextYear).notDue + ahead);
    } else {
        TPolicyDetail paidOn = args;
        paidOn.FUP = args.DOC.addYears(nextYear.yearsPaid);
        left = PaidShare(args, sum);
        withNextYear = PaidShare(paidOn, sum);
    }
    if (args.NoInterimBonus && !rule.monthlyOnLoans) return left;
    // The months of a year bring no more than all of it, so that no premium lowers the value.
    const int months = std::max(0, WholeMonths(args.DOC, t.fup)) % 12;
    const Money broken = std::min(Money::MulDiv(Answer(rule.monthly, facts) * months, sum, 12'000), std::max(withNextYear - left, Money()));
    return left + (rule.form == PaidUp::Shares ? RoundAmount(broken) : broken);
}

// Before the payouts that its holder received are taken off.
Money TDMPlan::PaidUpBeforePayouts(const BenefitArgs& args) const
{
    const PaidUp& rule = traits.paidUp;
    const Timeline t(args, traits);
    const Money paid = CountPremiums(args, t.fup);
    switch (rule.form) {
    case PaidUp::None: return {};
    case PaidUp::OnePremium: return CalcBasicInstalment(args);
    case PaidUp::PremiumsPaid: return SumOfFirst(args, paid, CalcBasicInstalment(args));
    case PaidUp::Proportion:
    case PaidUp::Shares: break;
    }
    const bool before1973 = args.DOC < QDate(1973, 4, 1);
    if (t.yearsCovered < (!rule.leastValues ? Answer(rule.leastYears, FactsOf(args, 0)) : before1973 ? 2 : 3)) return {};
    if (rule.afterTenth && paid * 10 < GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm)) return {};
    BenefitArgs earning = args;
    if (rule.additionsByMonths) earning.NoInterimBonus = false;
    const Money sum = CalcPaidUpSum(args), bonus = CalcVestedBonus(args), additions = CalcGuaranteedAddition(earning, t.fup);
    const Money value = sum + bonus + additions;
    const bool large = args.SumAssured >= 1'000;
    if (rule.leastValues && args.DOC < QDate(1976, 1, 1)) return value < (large ? 100 : 50) ? Money() : value;
    if (rule.leastValues && sum < (large ? 250 : 100)) return rule.bonusStays ? bonus + additions : additions;
    return value;
}

Money TDMPlan::CalcPaidUpValue(const BenefitArgs& args) const
{
    const PaidUp& rule = traits.paidUp;
    // The shares of a plan's table take in the payouts up to the last anniversary that was paid for.
    const QDate takenIn = rule.form == PaidUp::Shares ? args.DOC.addYears(Timeline(args, traits).yearsPaid) : args.DOC;
    Money value = PaidUpBeforePayouts(args);
    if (rule.lessBenefits || rule.form == PaidUp::Shares)
        for (const Flow& payout : PayoutsReceived(args))
            if (payout.Date > takenIn) value -= payout.Amount;
    value = std::max(value, Money());
    return rule.rounded ? RoundAmount(value) : value;
}

}
