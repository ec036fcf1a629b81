/*
 * Derives dates and spans from a policy's start, term and birth date by the rules in the plan's
 * traits: start of bonus, vesting, and cover beyond the term. Each method only reads, and a rule
 * that doesn't apply gives the start date, an empty date or zero.
 */
#include "plans/Plan.h"
#include "platform/data/Dates.h"

namespace plans {

QDate TDMPlan::GetBonusCalcDate(const TPolicyDetail& policy) const
{
    if (traits.bonus.band == Bonus::FromVesting) return GetVestingDate(policy);
    const bool byPlan = traits.riskAge == DeathTraits::PlanBirthday;
    const int age = GetAgeOnDate(byPlan ? Row().NearBirthday : traits.riskAge == DeathTraits::NearestBirthday, policy.HolderBirthDate, policy.DOC);
    const RiskStart* start = Find(traits.riskStart, FactsOf(policy, age));
    if (!start) return policy.DOC;
    const int untilAge = start->untilAge - age;
    // A zero limit is ignored; with both set the earlier wins. At age 5, with 2 years or age 8, it
    // is min(2, 3) = 2.
    const int years = !start->untilAge ? start->years : !start->years ? untilAge : std::min(start->years, untilAge);
    return years > 0 ? policy.DOC.addYears(years).addDays(-start->daysLess) : policy.DOC;
}

// Those that final bonus and loyalty leave out.
int TDMPlan::YearsBeforeRisk(const TPolicyDetail& policy) const
{
    return traits.yearsFromRisk ? WholeYears(policy.DOC, GetBonusCalcDate(policy)) : 0;
}

QDate TDMPlan::GetVestingDate(const TPolicyDetail& policy) const
{
    const Vesting& rule = traits.vesting;
    switch (rule.form) {
    case Vesting::None: break;
    case Vesting::Start: return policy.DOC;
    // A short term is stretched: 3 years with a minimum of 5 vest after 5.
    case Vesting::EndOfTerm: return policy.DOC.addYears(std::max(policy.Term, rule.leastYears));
    case Vesting::AtAge: {
        if (rule.onBirthday) return policy.HolderBirthDate.addYears(rule.age);
        const int years = std::max(0, rule.age - GetAgeOnDate(rule.nearBirthday, policy.HolderBirthDate, policy.DOC));
        const QDate date = policy.DOC.addYears(years);
        // Counting from the nearest birthday can overshoot by a year. Born 1 December 1960,
        // starting 1 March 1990 at 29, vesting at 60 gives 1 March 2021, so it moves back to 2020.
        const bool late = rule.nearBirthday && date.year() > policy.HolderBirthDate.year() + rule.age;    // than the year of that birthday
        return late ? policy.DOC.addYears(years - 1) : date;
    }
    }
    return {};
}

int TDMPlan::GetVestingAge(const TPolicyDetail& policy) const
{
    if (!IsAnnuity()) return 0;
    return GetAge(policy.HolderBirthDate, policy.DOC) + (traits.vesting.form == Vesting::EndOfTerm ? policy.Term : 0);
}

int TDMPlan::GetExtendedCoverYears(const TPolicyDetail& policy) const
{
    switch (traits.afterTerm.form) {
    case AfterTerm::None: break;
    case AfterTerm::Years: return traits.afterTerm.years;
    // Whole years only: a term of 25 gives 12.
    case AfterTerm::HalfTerm: return policy.Term / 2;
    // Entry at 30 with a term of 20 leaves 50 years; past 100 it is zero.
    case AfterTerm::ToAge100: return std::max(0, 100 - policy.Term - GetAge(policy.HolderBirthDate, policy.DOC));
    }
    return 0;
}

}
