/*
 * Spreads a policy's money over time: payouts up to a death, premiums by due date, and a summary
 * of both for the whole term. The payout lists are chosen by the plan's traits and value a copy of
 * the arguments moved to each date, so the plan's ordinary maturity and death calculations supply
 * the amounts. Their index is the number of years since commencement, which is why years without
 * money keep a zero entry. The premium list and the summary price a changed rate in the same way,
 * keeping what the policy pays beyond the tariff.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "plans/Plan.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

namespace plans {

// The policy on an anniversary, with all premiums paid so far.
BenefitArgs TDMPlan::AtAnniversary(const BenefitArgs& args, int year)
{
    BenefitArgs then = args;
    then.AsOnDate = args.DOC.addYears(year);
    // This due date follows from the anniversary alone and ignores what was really paid. A caller
    // that cares must limit it, as YearlyPayouts does.
    then.FUP = GetNextDueDate(args.Mode, args.DOC, then.AsOnDate);
    return then;
}

std::vector<Money> TDMPlan::FillPayoutSchedule(const BenefitArgs& args) const
{
    switch (traits.payoutList) {
    case ListTraits::NoPayouts: break;
    case ListTraits::YearlyPayouts: return YearlyPayouts(args);
    case ListTraits::YearlyBenefits: return YearlyBenefits(args);
    case ListTraits::IncomeAfterDeath: return IncomeAfterDeath(args);
    }
    return {};
}

std::vector<Money> TDMPlan::YearlyPayouts(const BenefitArgs& args) const
{
    const int years = BegunYears(args.DOC, args.AsOnDate);
    std::vector<Money> payouts;
    for (int year = 0; year <= years; ++year) {
        BenefitArgs then = AtAnniversary(args, year);
        // A policy that stopped paying must not count as paid up to its later anniversaries.
        then.FUP = std::min(then.FUP, args.FUP);
        // The last anniversary can lie after the as-on date. Its entry stays, at zero, to take the
        // death claim.
        payouts.push_back(then.AsOnDate <= args.AsOnDate ? CalcMaturityValue(then) : Money());
    }
    payouts.back() += CalcDeathClaimValue(args);
    return payouts;
}

std::vector<Money> TDMPlan::IncomeAfterDeath(const BenefitArgs& args) const
{
    const int years = BegunYears(args.DOC, args.AsOnDate);
    const Timeline t(args, traits);
    const Money income = args.SumAssured / 10;
    std::vector<Money> payouts(years);
    // With a term of 20 and years = 6, the claim follows six zeros at index 6, thirteen incomes
    // fill 7 to 19, and the maturity value lands at 20.
    payouts.push_back(CalcDeathClaimValue(args));
    if (t.status != "I" && t.status != "E" && t.status != "F") return payouts;
    // Without the floor at 0, a negative count would turn into a huge size.
    payouts.insert(payouts.end(), std::max(0, args.Term - 1 - years), income);
    BenefitArgs end = args;
    end.AsOnDate = t.maturity;
    // The maturity value is taken as if premiums had been paid to their end.
    end.FUP = t.premiumsEnd;
    payouts.push_back(CalcMaturityValue(end) + (traits.incomeAtEnd ? RoundAmount(income) : Money()));
    return payouts;
}

// Of a pension: what falls due in each policy year, and the claim in the year of death.
std::vector<Money> TDMPlan::YearlyBenefits(const BenefitArgs& args) const
{
    if (!args.DOC.isValid()) return {};
    const QDate vesting = GetVestingDate(args), death = args.AsOnDate, lastDay = std::max(GetGuaranteedYearsEnd(args), death);
    int last = WholeYears(args.DOC, lastDay);
    if (args.DOC.addYears(last) < death) ++last;
    std::vector<Money> benefits(size_t(last + 1));
    if (death < args.DOC) return benefits;
    benefits[size_t(WholeYears(args.DOC, death))] = CalcDeathClaimValue(args);

    // Each instalment counts in the policy year in which it falls due, up to the death or to the end of the guaranteed years.
    const int months = GetModeMonths(args.AnnuityMode), guaranteed = Answer(traits.guaranteedYears, {.annuityOption = args.AnnuityOptionInternalNo});
    const QDate end = std::max(death, vesting.addYears(guaranteed));
    BenefitArgs then = args;
    // Counting from the vesting date each time keeps the day of the month: from 31 January,
    // monthly steps give the end of February and then 31 March. The first instalment comes one
    // period after vesting. With months = 0 the date would never move, so the loop must not start.
    for (int n = 1; months && death >= vesting && (then.AsOnDate = vesting.addMonths(n * months)) <= end; ++n)
        benefits.at(size_t(WholeYears(args.DOC, then.AsOnDate))) += CalcMaturityValue(then);
    return benefits;
}

static std::vector<int> FillInstalmentPattern(const TPolicyDetail& policy, const QString& pattern)
{
    std::vector<int> counts;
    if (!pattern.isEmpty() && pattern != "0")
        for (const QString& count : pattern.split(',')) counts.push_back(count.toInt());
    // A short pattern is filled up with ones and a long one is cut off.
    counts.resize(GetInstalmentsInYears(policy.Mode, policy.PremiumPayingTerm), 1);
    return counts;
}

// One instalment of a policy year by the tariff, and what the policy costs beyond that, such as an extra premium for the life's health. Such an extra
// is the same in all years.
static Money PremiumOfYear(const TDMPlan& plan, const BenefitArgs& args, int year)
{
    const Money premium = plan.CalcPremiumWithWorking(args, year);
    // The extra is the policy's premium less the tariff for year 1. With a tariff of 1,000 in year
    // 1 and 1,200 now, a premium of 1,050 gives 1,250.
    const Money first = premium > 0 && args.Premium > 0 ? plan.CalcPremiumWithWorking(args, 1) : Money();
    return first > 0 ? premium + args.Premium - first : premium;
}

// One instalment of a policy year, without the covers that have ended by then.
Money TDMPlan::InstalmentOfYear(const BenefitArgs& args, int year, QDate paidOn) const
{
    Money premium = traits.switches.FUsesRatePeriods || args.Premium == 0 ? PremiumOfYear(*this, args, year) : args.Premium;
    if (traits.switches.FWithdrawalsReduceSA && !args.Withdrawals.empty() && args.Withdrawals.front().Date <= paidOn)
        premium = CalcPremiumAfterWithdrawals(args);
    if (!traits.accidentInPremium) return premium;
    // With entry at 40 and an end age of 70, the cover is still charged in year 31 (age 70) and
    // drops out in year 32.
    if (!Row().InBuiltAccident && GetAge(args.HolderBirthDate, args.DOC) + year - 1 > GetAccidentCoverEndAge(args))
        premium = CalcPremiumWithoutDAB(args, premium);
    // A rider paid for 10 years is still in the premium of year 10 and leaves it in year 11.
    for (const TRider& rider : args.Riders)
        if (rider.RiderPremiumPayingTerm < year) premium -= rider.RiderPremium;
    return premium;
}

std::vector<Money> TDMPlan::FillPremiumSchedule(const BenefitArgs& args, const QString& pattern) const
{
    const std::vector<int> counts = FillInstalmentPattern(args, pattern);
    const QDate last = GetLastPremiumDate(args.PremiumPayingTerm, args.Mode, args.DOC);
    std::vector<Money> amounts;
    int unpaid = 0;    // the first instalment that wasn't paid with an earlier one
    for (int slot = 0; slot < int(counts.size()); ++slot) {
        Money amount;
        // A slot holds what is paid on its due date, including later instalments paid with it.
        // Five yearly instalments with the pattern "2,0,2" become 2,0,2,1,1: slots 0 and 2 carry
        // two premiums each, slots 1 and 3 nothing, slot 4 one.
        if (slot == unpaid) {
            const QDate paidOn = args.DOC.addMonths(slot * GetModeMonths(args.Mode));
            unpaid += std::max(1, counts[slot]);
            for (int i = slot; i < slot + counts[slot]; ++i) {
                const int months = i * GetModeMonths(args.Mode);
                // Instalments beyond the last premium date are dropped, even inside a group. At 3
                // months each, i = 5 falls in month 15 and so in policy year 2.
                if (args.DOC.addMonths(months) <= last) amount += InstalmentOfYear(args, months / 12 + 1, paidOn);
            }
        }
        amounts.push_back(RoundAmount(amount));
    }
    return amounts;
}

std::vector<TCashFlow> TDMPlan::FillPlanSummary(const BenefitArgs& args) const
{
    const QDate lastPremium = GetLastPremiumDate(args.PremiumPayingTerm, args.Mode, args.DOC);
    const std::vector<int> newRates = GetApplicableYearList();
    const PlanTariff& tax = TaxOf(traits.planNo);
    Money premium = args.Premium != 0 ? args.Premium : CalcPremiumWithWorking(args);
    std::vector<TCashFlow> flows;
    for (int year = 0; year <= args.Term; ++year) {
        // The premium due on anniversary 4 belongs to policy year 5, hence the + 1. Between the
        // listed years the last price stays in force.
        if (year > 0 && std::ranges::find(newRates, year + 1) != newRates.end()) premium = PremiumOfYear(*this, args, year + 1);
        const BenefitArgs then = AtAnniversary(args, year);
        TCashFlow flow{.Year = year, .Date = then.AsOnDate};
        if (flow.Date <= lastPremium) {
            flow.Premium = GetAnnualisedAmount(args.Mode, premium);
            if (IsServiceTaxApplicable(flow.Date)) flow.Premium = tax.Add({traits.planNo, year + 1, args.PremiumPayingTerm, flow.Date}, flow.Premium);
        }
        if (traits.periodicPayouts || year == args.Term) flow.Benefit = CalcMaturityValue(then);
        flows.push_back(flow);
    }
    if (args.InstallmentPeriod < 2) return flows;

    TCashFlow instalment = flows.back();
    // The factor is per 1,000 of the maturity value: 5,00,000 at a factor of 90 gives instalments
    // of 45,000.
    instalment.Benefit =
        RoundAmount(Money::MulDiv(instalment.Benefit, GetInstalmentFactor(args.InstallmentPeriod, args.InstallmentMode, u"A"), 1'000));
    flows.back().Benefit = instalment.Benefit;
    instalment.Premium = 0;
    // The maturity row already holds the first instalment, so a period of 5 adds four rows, one
    // year apart.
    for (int i = 1; i < args.InstallmentPeriod; ++i) {
        instalment.Date = flows[args.Term].Date.addYears(i);
        flows.push_back(instalment);
    }
    return flows;
}

}
