/*
 * Sets up a unit-linked pension plan whose fund must at least match its premiums with interest.
 * CalcVestedAmount is the centre: the annuity amount, the maturity value and the claim of a
 * discontinued policy rest on it. Whether the policy has lapsed at the as-on date decides the
 * path, since a discontinued fund is worth its surrender value, while a running one is compared
 * with the guarantee.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/LinkedPensionPlan.h"
#include "plans/Modules.h"
#include "plans/modules/PensionRules.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

PlanTraits Plan803()
{
    PlanTraits t = LinkedPension(803);
    t.switches.FTargetIsSurrenderValue = t.switches.FVestingByAge = true;
    t.stopPremium = t.topUp = true;
    t.annuityPlan = 189;
    t.borrowedIncentive = AnnuityIncentive();
    t.guaranteedYears = SureFrom(142);
    t.rateAge = AnnuityTraits::NearestRated;
    t.vesting.leastYears = 5;
    t.terms.push_back({.of = Offer::Fixed, .from = 10, .to = 67, .when = {.endAge = {40, 85}}});
    t.entryAges = {18, 75};
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {75}}};
    t.pensionAge = BetweenVestingAges();
    t.modeChecks = {{209, Of::AnnualPremium, Is::NotMultiple, {250}, {.modes = E}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                    {193, Of::Premium, Is::Below, {30'000}, {.modes = P}},
                    {210, Of::AnnualPremium, Is::Above, {1'00'000}, {.modes = Regular}},
                    {195, Of::AnnualPremium, Is::Below, {15'000}, {.modes = Y | H | Q}},
                    {190, Of::AnnualPremium, Is::Below, {18'000}, {.modes = E}}};
    t.annuityChecks = ForModes(Of::Annuity, {{152, Is::Below, 3'000, 2'000, 1'000, 500}});
    const Checks ages{{76, Of::LastBirthday, Is::Below, {18}}, {207, Of::NearestBirthday, Is::Above, {75}}, {206, Of::EndAge, Is::Above, {85}}};
    t.policyChecks = {{.lines = ages}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = {{208, Of::SumAssured, Is::Above, {0}}}}};
    t.leastSum = {};
    t.premiumStep = {{{.modes = Y | P}, 1'000}, {{.modes = H}, 500}, {{.modes = Q | E}, 250}};
    t.accident.ceiling = 0;
    t.bonus.final = false;
    t.priceAt100 = {158};

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    t.riderChargePlan = 0;
    Unit& u = t.unit;
    // The single premium has its own share; the others go by the count, up to 0, from 1 to 4, and
    // above. The last entry has no condition and must stay last.
    u.allocated = {{{.modes = P}, 96.7}, {{.count = {INT_MIN, 0}}, 93.25}, {{.count = {1, 4}}, 95.5}, {{}, 97.5}};
    u.topUp = {{{}, 98.75}};
    u.fundCharge = {{{.option = 10}, 0.7}, {{.option = 11}, 0.8}};
    u.whenLapsed = Unit::AdminOnly;
    u.sumWithoutFund = true;
    u.mostTopUp = Unit::AnyTopUp;
    u.topUpEndsBefore = 5;
    return t;
}

// The fund buys the annuity, but the premiums with 3 % a year are guaranteed. A discontinued fund buys one from the end of its lock-in.
class TdmPlan803 : public LinkedPensionPlan {
public:
    TdmPlan803() : LinkedPensionPlan(Plan803()) {}

    Money CalcAnnuityAmount(const BenefitArgs& args, Working& working) const override
    {
        // The caller's working is emptied, as this amount has no lines to show.
        working.Clear();
        return RoundAmount(CalcVestedAmount(args));
    }

    Money CalcVestedAmount(const BenefitArgs& args) const override
    {
        if (IsLapsed(args, args.AsOnDate)) {
            BenefitArgs then = args;
            // A discontinued fund is valued no later than the end of its lock-in, even if the
            // as-on date is years after it.
            if (const QDate end = GetLockInEndDate(args, args.AsOnDate); end.isValid()) then.AsOnDate = std::min(end, args.AsOnDate);
            return CalcSurrenderValue(then, NoWorking);
        }
        Money guaranteed;
        // Money comes in at the start of a year and then earns 3 % with all before it. At 10,000 a
        // year the first year ends at 10,300 and the second at 20,300 * 1.03 = 20,909. The loop
        // runs over the whole term, whatever the as-on date.
        for (int year = 0; year < args.Term; ++year) {
            // A single premium is added in the first year only, but goes on earning interest.
            if (year == 0 || args.Mode != "P") guaranteed += GetAnnualisedAmount(args.Mode, args.Premium);
            for (const Flow& topUp : args.TopUps)
                if (topUp.Date == DateAddYears(year, args.DOC)) guaranteed += topUp.Amount;
            guaranteed += Percent(guaranteed, 3);
        }
        return std::max(RoundAmount(guaranteed), RoundAmount(args.Units * args.NAV));
    }

    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        if (!IsLapsed(args, args.AsOnDate)) {
            const bool atVesting = args.AsOnDate == DateAddYears(args.Term, args.DOC);
            // On the vesting date the cash option pays the vested amount itself; in other cases
            // the annuity due is paid.
            return atVesting && args.CashOption ? CalcAnnuityAmount(args, NoWorking) : CalcAnnuityDue(args);
        }
        // A discontinued policy pays nothing before five whole years have passed.
        if (WholeYearsApart(args.AsOnDate, args.DOC) < 5) return {};
        const QDate end = GetLockInEndDate(args, args.AsOnDate);
        BenefitArgs then = args;
        // The annuity is bought with the discontinued fund, at the age reached when the lock-in
        // ends, not at the vesting age.
        then.NCO = CalcVestedAmount(args);
        then.MaturityAge = GetAge(args.HolderBirthDate, end);
        const bool priceBack = Among(traits.priceAt100, args.AnnuityOptionInternalNo) && GetAge(args.HolderBirthDate, args.AsOnDate) == 100;
        // The amount itself is returned until one annuity period after the lock-in, and again at
        // age 100 for the options listed in priceAt100. Otherwise this is one annuity payment.
        return priceBack || args.AsOnDate < AddModeMonths(args.AnnuityMode, end) ? then.NCO : CalcAnnuityWithWorking(then);
    }

    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        // Outside the time from commencement to maturity, or without a lapse, the common rules for
        // linked pensions apply.
        const bool discontinued = args.AsOnDate >= args.DOC && args.AsOnDate < GetMaturityDate(args) && IsLapsed(args, args.AsOnDate);
        return discontinued ? CalcVestedAmount(args) : LinkedPensionPlan::CalcDeathClaimValue(args);
    }
};
}

Modules GuaranteedPensionPlans() { return {{803, New<TdmPlan803>}}; }

}
