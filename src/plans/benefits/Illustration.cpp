/*
 * Builds the yearly table of premiums, cover and payouts that shows how a policy goes on once its
 * accident sum has fallen due. Every row starts from a copy of the policy moved to that
 * anniversary, which the cover and maturity calculations then value. Two balances run from row to
 * row, both starting at the whole sum: premiums use up one, the yearly parts the other. The years
 * must therefore be walked in order. Pension rows run on to age 100 and add the annuity
 * instalments of their year.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/PaidYears.h"
#include "plans/Timeline.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/pensions/AnnuityPlan.h"
#include "platform/data/Dates.h"

namespace plans {

// What a policy brings after an accident that disables its holder on the as-on date: the accident sum pays the premiums to come, and is
// itself paid out in ten yearly parts.
std::vector<IllustrationRow> TDMPlan::FillIllustrationSchedule(const BenefitArgs& args) const
{
    const Money deposit = args.AccidentAmount;
    if (traits.illustration == ListTraits::NoRows || deposit <= 0) return {};
    const bool isPension = traits.illustration == ListTraits::AnnuityRows;
    const Timeline t(args, traits);
    const QDate start = args.AsOnDate, lastPart = std::min(start.addYears(10), t.maturity);
    const QDate premiumsEnd = args.DOC.addYears(PaidYears(*this, args));
    const int entryAge = GetAge(args.HolderBirthDate, args.DOC);
    const Money byTariff = CalcPremiumWithWorking(args), paid = args.Premium != 0 ? args.Premium : byTariff;
    // The riders' share by tariff comes off what is really paid: with 1,180 paid, 1,200 by tariff
    // and 1,100 of that without riders, 1,080 is left.
    const Money forTheSum = byTariff > 0 ? paid - (byTariff - CalcPremiumWithoutRiders(args)) : CalcBasicInstalment(args);
    const Money before = GetAnnualisedAmount(args.Mode, paid), after = GetAnnualisedAmount(args.Mode, forTheSum);
    Money left = deposit, forPremiums = deposit;

    std::vector<IllustrationRow> rows;
    for (int year = 0; year <= (isPension ? 100 - entryAge : args.Term); ++year) {
        BenefitArgs then = AtAnniversary(args, year);
        const QDate day = then.AsOnDate;
        const bool paysPremium = day < premiumsEnd;
        if (premiumsEnd < t.premiumsEnd) then.FUP = std::min(then.FUP, premiumsEnd);
        IllustrationRow row;
        row.secondDeath = CalcAccidentCoverInAll(*this, then);
        // The cover with the accident sum has to be taken before this line, as both covers are
        // read from the same copy.
        then.AccidentAmount = 0;
        row.death = CalcCoverInAll(*this, then);

        if (paysPremium && day <= start) row.premium = before;
        if (paysPremium && day > start) {
            // With 300 left and 1,000 due, the holder pays 700 and the balance restarts at zero,
            // so the next year is charged in full.
            forPremiums -= after;
            row.premium = std::max(-forPremiums, Money());
            forPremiums = std::max(forPremiums, Money());
            for (const TRider& rider : args.Riders)
                if (rider.RiderPremiumPayingTerm > year) row.premium += GetAnnualisedAmount(args.Mode, rider.RiderPremium);
        }

        if (day >= start && day < lastPart && left > 0) {
            row.payout = RoundAmount(deposit / 10);
            left -= row.payout;
        }
        if (paysPremium || !isPension) row.secondDeath -= deposit - left;
        row.secondDeath = std::max(row.secondDeath, row.death);    // Once the accident cover has ended, nothing comes off.

        if (day == t.maturity && start < day) {
            // Parts that found no anniversary before maturity come together here: a sum of 100,000
            // that starts four years earlier has paid 40,000, so 60,000 follows.
            row.payout += left;
            if (isPension) left = 0;
        }
        const bool isLast = isPension && entryAge + year == 100;
        if (isLast && Among(traits.priceAt100, args.AnnuityOptionInternalNo)) row.death = row.secondDeath = 0;    // The price has been paid back.
        if (isPension)
            row.payout = isLast ? CalcMaturityValue(then) : row.payout + AnnuityOfYear(args, day);
        else if (day == t.maturity || traits.illustration == ListTraits::NewDepositRows)
            row.payout += CalcMaturityValue(then);
        rows.push_back(row);
    }
    return rows;
}

Money TDMPlan::AnnuityOfYear(const BenefitArgs& args, QDate begins) const
{
    // The first instalment comes one interval after vesting, so a monthly pension brings 11 in its
    // first year and 12 in later ones, all at the amount due on the year's first.
    const QDate vesting = GetVestingDate(args), from = std::max(begins, AddModeMonths(args.AnnuityMode, vesting));
    const int months = GetModeMonths(args.AnnuityMode);
    const QDate last = begins.addYears(1).addDays(-1);
    if (begins < vesting || !months || from > last) return {};    // A yearly pension begins in the second year.
    BenefitArgs then = args;
    then.AsOnDate = from;
    return InstalmentDue(*this, then) * (WholeMonths(from, last) / months + 1);
}

}
