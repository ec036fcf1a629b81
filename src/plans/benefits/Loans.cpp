/*
 * Works out how much can be borrowed on a policy and what interest a loan costs. CalcLoanAmount
 * checks the period in which loans are granted, has ValueForLoan find the value to lend on, and
 * passes it to CalcLoanOn, which takes the plan's percentage and rounds it. That percentage can
 * depend on whether premiums are up to date. The interest methods stand apart from this path and
 * work on amounts and dates.
 */
#include "core/Amounts.h"
#include "core/PolicyStatus.h"
#include "plans/Plan.h"
#include "plans/Rounds.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {

Dates TDMPlan::GetLoanDates(const TPolicyDetail& policy) const
{
    const Loan& rule = traits.loan;
    const QDate from = rule.fromVesting ? GetVestingDate(policy) : policy.DOC.addMonths(rule.fromMonth);
    int years = policy.Term;
    if (rule.until == Loan::EndOfCover) years += GetExtendedCoverYears(policy);
    if (rule.until == Loan::Age100) years = 100 - GetAge(policy.HolderBirthDate, policy.DOC);
    // The period ends the day before the anniversary; zero years leave it open-ended.
    return {from, years ? policy.DOC.addYears(years).addDays(-1) : Always.to};
}

Money TDMPlan::GetLoanPercent(const TPolicyDetail& policy) const
{
    const Loan& rule = traits.loan;
    const Timeline t(policy, traits);
    if (rule.whilePaying && policy.AsOnDate >= t.premiumsEnd) return {};
    // A late premium doesn't count as arrears within the days of grace, nor does anything once all
    // premiums are paid.
    const bool upToDate = policy.AsOnDate < GetGracePeriodEnd(policy.Mode, t.fup) || t.fup >= t.premiumsEnd;
    Facts facts = FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC));
    facts.policyYear = t.years + 1;
    return Answer(upToDate || rule.percentInArrears.empty() ? rule.percent : rule.percentInArrears, facts);
}

Money TDMPlan::ValueForLoan(const BenefitArgs& args, Working& working) const
{
    const Loan::Of of = traits.loan.of;
    switch (of) {
    case Loan::Fund: return args.Units * args.NAV;
    case Loan::SumAssured: return args.SumAssured;
    case Loan::SurrenderValue: return CalcSurrenderValue(args, working);
    case Loan::LargerValue:
    case Loan::SpecialValue: break;
    }
    if (traits.surrender == ValueTraits::NoValue || !IsSurrenderValueAcquired(args)) return {};
    BenefitArgs forLoan = args;
    // CalcPaidUpSum then leaves out the months of a begun year, unless the plan sets
    // monthlyOnLoans.
    forLoan.NoInterimBonus = true;
    // Nobody may borrow more than a surrender would bring.
    const bool specialOnly = of == Loan::SpecialValue || traits.surrender == ValueTraits::SpecialOnly;
    const Money guaranteed = specialOnly ? Money() : CalcGuaranteedSurrenderValue(forLoan, working);
    const Money value = std::max(guaranteed, CalcSpecialSurrenderValue(forLoan, working));
    // The cap by the surrender value applies to policies that are no longer in force; the others
    // keep the value found above.
    return Timeline(args, traits).IsInForce() ? value : std::min(value, CalcSurrenderValue(args));
}

Money TDMPlan::CalcLoanAmount(const BenefitArgs& args, Working& working) const
{
    working.Clear();
    const Loan& rule = traits.loan;
    const Timeline t(args, traits);
    // A fund must have been paid into for so long.
    const QDate reached = rule.of == Loan::Fund && args.Mode != "P" ? std::min(t.fup, args.AsOnDate) : args.AsOnDate;
    const Dates dates = GetLoanDates(args);
    // Where loans run to age 100, the age on the as-on date decides, not the last day in dates.
    const bool over = rule.until == Loan::Age100 ? GetAge(args.HolderBirthDate, args.AsOnDate) > 99 : args.AsOnDate > dates.to;
    if ((rule.ifRowAllows && !Row().LoanGeneral) || reached < dates.from || over) return {};

    return CalcLoanOn(args, ValueForLoan(args, working));
}

Money TDMPlan::CalcLoanOn(const BenefitArgs& args, Money value) const
{
    const Loan& rule = traits.loan;
    Money loan = Percent(value, GetLoanPercent(SettledAtEnd(args, traits)));
    if (rule.wholeRupees) loan = RoundAmount(loan);
    if (rule.step > 0) loan = ToNearest(loan, rule.step);
    // The limit is tested before the ninths are taken, and a loan equal to it is refused too. With
    // ninths at 8, a loan of 9,000 becomes 8,000 before the last rounding.
    if (loan <= rule.least) return {};
    return rule.ninths == 9 ? loan : ToNearest(RoundAmount(Money::MulDiv(loan, rule.ninths, 9)), rule.ninthsStep);
}

Money TDMPlan::GetLoanInterestRate(QDate loanDate) const { return Answer(traits.loan.interest, {.doc = loanDate}); }

// Interest is simple while toDate lies no more than 30 days past at least one of two limits, and
// compounds half-yearly after that. At 9 percent, 10,000 brings 150 in 60 days.
Money TDMPlan::CalcLoanInterest(QDate doc, QDate loanDate, QDate firstUnpaidDue, QDate toDate, Money amount, QDate grantedOn) const
{
    const Money rate = GetLoanInterestRate(grantedOn.isValid() ? grantedOn : loanDate);
    const QDate start = std::max(OnFullDay(doc, firstUnpaidDue.addMonths(-6)), loanDate);
    if (toDate < start) return {};
    const auto simple = [&](qint64 days) { return RoundAmount(Money::MulDiv(amount * days, rate, 36'000)); };    // of years with 360 days

    const QDate yearAfterDue = GetNextHalfYearlyDate(doc, loanDate).addYears(1);
    if (toDate <= yearAfterDue.addDays(30) || toDate <= firstUnpaidDue.addMonths(6).addDays(30)) {
        const int months = WholeMonths(start, toDate);
        if (loanDate <= QDate(2005, 4, 1) && months < 6) return simple(std::max<qint64>(0, start.daysTo(toDate) - 1));
        const QDate reached = start.addMonths(months);
        // Two months and five days count as 66 days: 30 for each month, and the odd days with both
        // ends included.
        return simple(30 * months + (reached == toDate ? 0 : reached.daysTo(toDate) + 1));
    }
    const int years = WholeYears(start, toDate);
    const Money inYears = std::pow(1 + rate.ToDouble() / 200, 2 * years);
    const double divisor = rate == 10.5 ? 34.28574 : 360 / rate.ToDouble();    // the insurer's own, cut short
    const double inDays = 1 + start.addYears(years).daysTo(toDate) / (100 * divisor);
    return RoundAmount((amount * inYears).ToDouble() * inDays) - amount;
}

Money TDMPlan::AddMonthlyInterest(Money amount, QDate fromDate, QDate toDate)
{
    // Begun months cost nothing and nothing is compounded: 10,000 over four months grows to
    // 10,180.
    return amount + Percent(amount, Money(0.45) * std::max(0, WholeMonths(fromDate, toDate)));
}

}
