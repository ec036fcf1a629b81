#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

namespace plans {

// What is left of the sum assured when premiums stop, before anything is added.
Money TDMPlan::CalcPaidUpSum(const BenefitArgs& args) const
{
    const PaidUp& rule = traits.paidUp;
    const Timeline t(args, traits);
    const Money sum = args.SumAssured;
    Facts facts = FactsOf(args, 0);
    facts.count = t.yearsPaid;
    Money left;
    if (rule.form == PaidUp::Shares) {
        const PaidUpShare share = Answer(rule.shares, facts);
        left = Percent(sum, DateAddYears(t.yearsPaid, args.DOC) <= args.AsOnDate ? share.due : share.notDue);
    } else {
        left = PaidShare(args, sum);
    }
    if (args.NoInterimBonus && !rule.monthlyOnLoans) return left;
    const int months = std::max(0, WholeMonthsApart(t.fup, args.DOC)) % 12;
    const Money broken = Money::MulDiv(Answer(rule.monthly, facts) * months, sum, 12'000);
    return left + (rule.form == PaidUp::Shares ? RoundAmount(broken) : broken);
}

Money TDMPlan::CalcPaidUpValue(const BenefitArgs& args) const
{
    const PaidUp& rule = traits.paidUp;
    const Timeline t(args, traits);
    const Money paid = CountPremiums(args, t.fup);
    Money value;
    switch (rule.form) {
    case PaidUp::None: return {};
    case PaidUp::OnePremium: return CalcBasicInstalment(args);
    case PaidUp::PremiumsPaid: value = CalcBasicInstalment(args) * paid; break;
    case PaidUp::Proportion:
    case PaidUp::Shares:
        const bool before1973 = args.DOC < QDate(1973, 4, 1);
        if (t.yearsCovered < (!rule.leastValues ? Answer(rule.leastYears, FactsOf(args, 0)) : before1973 ? 2 : 3)) return {};
        if (rule.afterTenth && paid * 10 < GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm)) return {};
        BenefitArgs earning = args;
        if (rule.additionsByMonths) earning.NoInterimBonus = false;
        const Money sum = CalcPaidUpSum(args), bonus = CalcVestedBonus(args), additions = CalcGuaranteedAddition(earning, t.fup);
        const bool large = args.SumAssured >= 1'000;
        value = sum + bonus + additions;
        if (rule.leastValues && args.DOC < QDate(1976, 1, 1))
            value = value < (large ? 100 : 50) ? Money() : value;
        else if (rule.leastValues && sum < (large ? 250 : 100))
            value = rule.bonusStays ? bonus + additions : additions;
    }
    if (rule.lessBenefits) value = std::max(value - CalcSurvivalBenefit(args), Money());
    return rule.rounded ? RoundAmount(value) : value;
}

}
