/*
 * Holds the unit-linked pension 803: its table of limits and charges and the class that values it.
 * CalcVestedAmount gives the amount at vesting, and the maturity and death methods use it for a
 * discontinued policy as well. All three methods ask EndOfLockIn, where an invalid date means that
 * the policy runs on and a valid one that it is discontinued, and the two cases take different
 * paths.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/modules/pensions/PensionRules.h"
#include "plans/pensions/LinkedPensionPlan.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

PlanTraits Plan803()
{
    PlanTraits t = FundPension(803);
    LockInForFiveYears(t);
    t.switches.FVestingByAge = true;
    t.rateAge = AnnuityTraits::NearestRated;
    t.vesting.leastYears = 5;
    // Added to the terms that FundPension brings. The longest, 67 years, takes the youngest
    // entrant of 18 to the highest end age of 85.
    t.terms.push_back({.of = Offer::Fixed, .from = 10, .to = 67, .when = {.endAge = {40, 85}}});
    t.entryAges = {18, 75};
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {75}}};
    t.modeChecks = {{209, Of::AnnualPremium, Is::NotMultiple, {250}, {.modes = E}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                    {193, Of::Premium, Is::Below, {30'000}, {.modes = P}},
                    {210, Of::AnnualPremium, Is::Above, {1'00'000}, {.modes = Regular}},
                    {195, Of::AnnualPremium, Is::Below, {15'000}, {.modes = Y | H | Q}},
                    {190, Of::AnnualPremium, Is::Below, {18'000}, {.modes = E}}};
    t.annuityChecks = ForModes(Of::Annuity, {{152, Is::Below, 3'000, 2'000, 1'000, 500}});
    const Checks ages{{76, Of::LastBirthday, Is::Below, {18}}, {207, Of::NearestBirthday, Is::Above, {75}}, {206, Of::EndAge, Is::Above, {85}}};
    t.policyChecks = {{.lines = ages}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = {{208, Of::SumAssured, Is::Above, {0}}}}};
    // For Y, H and Q the steps add up to 1,000 a year, as 500 twice or 250 four times, in line
    // with the multiple checked above.
    t.premiumStep = {{{.modes = Y | P}, 1'000}, {{.modes = H}, 500}, {{.modes = Q | E}, 250}};
    t.accident.ceiling = 0;
    t.priceAt100 = {158};

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    Unit& u = t.unit;
    // The first fitting row counts: a single premium takes 96.7 in any year, while the others go
    // by policy year and reach 97.5 from the sixth on. The row without conditions must stay last.
    u.allocated = {{{.modes = P}, 96.7}, {{.policyYear = Only(1)}, 93.25}, {{.policyYear = {2, 5}}, 95.5}, {{}, 97.5}};
    u.fundCharge = {{{.fund = 10}, 0.7}, {{.fund = 11}, 0.8}};
    u.whenLapsed = Unit::AdminOnly;
    u.topUpEndsBefore = 5;
    return t;
}

// The fund buys the annuity, but the premiums with 3 % a year are guaranteed. A discontinued fund buys one from the end of its lock-in.
class TdmPlan803 : public LinkedPensionPlan {
public:
    TdmPlan803() : LinkedPensionPlan(Plan803()) {}

    Money CalcVestedAmount(const BenefitArgs& args) const override
    {
        if (const QDate end = EndOfLockIn(args); end.isValid()) {
            BenefitArgs then = args;
            then.AsOnDate = std::min(end, args.AsOnDate);
            return FundLessCharge(then);
        }
        Money guaranteed;
        // Runs over the whole term, whatever the as-on date. Each year's payments go in before the
        // 3 %, so they earn it for that year too: 30,000 yearly for two years gives 30,900, then
        // 60,900 * 1.03 = 62,727.
        for (int year = 0; year < args.Term; ++year) {
            if (year == 0 || args.Mode != "P") guaranteed += GetAnnualisedAmount(args.Mode, args.Premium);
            for (const Flow& topUp : args.TopUps)
                if (topUp.Date == args.DOC.addYears(year)) guaranteed += topUp.Amount;
            guaranteed = Percent(guaranteed, 103);
        }
        return std::max(RoundAmount(guaranteed), RoundAmount(args.Units * args.NAV));
    }

    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const int years = WholeYears(args.DOC, args.AsOnDate);
        const QDate end = EndOfLockIn(args);
        if (!end.isValid() && args.CashOption) return years == args.Term ? CalcVestedAmount(args) : Money();
        if (!end.isValid()) return AnnuityFrom(GetVestingDate(args), args);
        // A discontinued policy pays nothing before the lock-in years are over. It then shows the
        // fund itself until one annuity interval after the end of the lock-in, and the annuity
        // from there on.
        if (years < traits.unit.lockInYears) return {};
        if (args.AsOnDate < AddModeMonths(args.AnnuityMode, end)) return CalcVestedAmount(args);
        BenefitArgs then = args;
        then.NCO = then.Annuity = 0;    // those of a policy in force
        // The annuity starts at the end of the lock-in, so the age on that day replaces the agreed
        // vesting age.
        then.MaturityAge = GetAge(args.HolderBirthDate, end);
        return AnnuityFrom(end, then);
    }

    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const bool paysFund = args.AsOnDate < GetVestingDate(args) || Among(traits.priceBack, args.AnnuityOptionInternalNo);
        return paysFund && EndOfLockIn(args).isValid() ? CalcVestedAmount(args) : LinkedPensionPlan::CalcDeathClaimValue(args);
    }

private:
    // None unless the policy is discontinued by the as-on date, or was by the end of its term.
    QDate EndOfLockIn(const BenefitArgs& args) const { return GetLockInEndDate(args, std::min(args.AsOnDate, args.DOC.addYears(args.Term))); }
};
}

Modules GuaranteedPensionPlans() { return {{803, New<TdmPlan803>}}; }

}
