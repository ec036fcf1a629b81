/*
 * Sets up plans 811 and 835 and works out the charges and benefits in which they depart from
 * UnitLinkedPlan. TenPremiums gives both the same terms, sum assured and allocation, and each
 * builder adds its own limits and charges. The class for 811 replaces the death benefit and the
 * rounding of the yearly administration charge. The class for 835 has its own formula for that
 * charge and adds up fund and mortality charges month by month. Policy years are counted from zero
 * in these methods, but from one in the tables of the traits.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/modules/pensions/PensionRules.h"
#include "plans/units/UnitLinkedPlan.h"
#include "platform/data/Dates.h"
#include <cmath>

// Funds with ten yearly premiums as the sum assured, paid for over the whole term.
namespace plans {
namespace {

PlanTraits TenPremiums(int planNo)
{
    PlanTraits t = UnitLinked(planNo);
    LockInForFiveYears(t);
    t.withdrawal = true;
    // Entry at 45 leaves terms of 10 to 15 years, and entry at 50 only 10, since cover must end by
    // 60.
    t.terms = {{.of = Offer::Fixed, .from = 10, .to = 20, .when = {.endAge = {18, 60}}}};
    t.ppts = {{Offer::PolicyTerm}};
    // Least and greatest are the same, so the premium settles the sum: 20'000 a year gives
    // 2'00'000.
    t.leastSum = t.mostSum = {{{}, {10, Base::AnnualPremium}}};
    t.sumChoices = "5000";
    t.premiumStep = {{{.modes = E}, 250}, {{.modes = Y | H | Q}, 1'000}};
    t.mortalityPlan = planNo;
    t.unit.allocated = {{{.policyYear = Only(1)}, 92.5}, {{.policyYear = {2, 5}}, 95}, {{}, 97}};
    return t;
}

PlanTraits Plan811()
{
    PlanTraits t = TenPremiums(811);
    t.entryAges = {18, 50};
    t.entryAge = OldestAtEntry(50);
    WithoutAccidentCover(t);
    t.leastPremium = {{{.modes = Y}, 15'000}, {{.modes = H}, 10'000}, {{.modes = Q}, 5'000}, {{.modes = E}, 2'000}};
    // Both limits report the same number, 267, so the message alone does not tell which was
    // broken.
    t.modeChecks = ForModes(Of::Premium, {{267, Is::Below, 15'000, 10'000, 5'000, 2'000}, {267, Is::Above, 1'00'000, 50'000, 25'000, 8'000}}, E);
    t.modeChecks.insert(t.modeChecks.begin(), {{119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                                               {209, Of::AnnualPremium, Is::NotMultiple, {250}, {.modes = E}}});
    t.policyChecks = {{.lines = {{261, Of::LastBirthday, Is::Below, {18}}}}, {.lines = {{77, Of::NearestBirthday, Is::Above, {50}}}}, {Ask::Mode}};

    Unit& u = t.unit;
    u.stepOfYear = Y | H | Q;
    // These are amounts for one month; YearAdminCharge multiplies them by the months listed.
    u.admin = {{{.policyYear = Only(1)}, 50},    {{.policyYear = Only(2)}, 41.2},  {{.policyYear = Only(3)}, 42.44},
               {{.policyYear = Only(4)}, 43.71}, {{.policyYear = Only(5)}, 45.02}, {{.policyYear = {6, INT_MAX}}, 34.78}};
    u.fundCharge = {{{.fund = 10}, 0.5}, {{.fund = 11}, 0.6}};
    u.risk = Unit::DeathBenefit;
    u.discontinued = {{{.modes = E}, {.days = 45}}, {{.modes = Regular}, {.days = 30, .months = 1, .leastDays = 30}}};
    u.surrenderCharge = SurrenderCharges({{{15, 2'500}, {7.5, 1'750}, {5, 1'250}, {3, 750}}}, {{{6, 6'000}, {4, 4'000}, {3, 3'000}, {2, 2'000}}});
    u.withdrawal.stays = {{{}, {2, Base::AnnualPremium}}};
    return t;
}

class TdmPlan811 : public UnitLinkedPlan {
public:
    TdmPlan811() : UnitLinkedPlan(Plan811()) {}

    // Ten yearly premiums, or what was paid and 5 % more. The fund is no part of it.
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        if (args.AsOnDate < args.DOC || args.AsOnDate >= args.DOC.addYears(args.Term)) return {};
        // A lapsed policy has no claim on the ten premiums, so this test must come before the
        // comparison below.
        if (IsLapsed(args, args.AsOnDate)) return FundLessCharge(args);
        const QDate paidTo = PaidTo(args), anniversary = args.DOC.addYears(WholeYears(args.DOC, args.AsOnDate));
        int paid = PremiumsPaid(args, std::min(paidTo, args.AsOnDate));
        // A premium due on the anniversary itself is added when it has been paid, which shows in
        // the policy being paid beyond that day.
        if (anniversary == args.AsOnDate && paidTo > args.AsOnDate) ++paid;
        // With 20'000 a year the ten premiums make 2'00'000. Nine paid come to 1'89'000 with the 5
        // %, ten to 2'10'000, so from the tenth on the premiums paid decide.
        return std::max(Percent(args.Premium * paid, 105), GetAnnualisedAmount(args.Mode, args.Premium) * 10);
    }

protected:
    // From the sixth year on each month's in whole rupees.
    Money YearAdminCharge(const BenefitArgs& args, QDate start) const override
    {
        const int year = WholeYears(args.DOC, start);
        const Money charge = AdminCharge(args, year);
        // Rounding comes before multiplying: 34.78 becomes 35, and twelve months cost 420, not
        // 417.36. Year 5 is the sixth, as counting starts at zero.
        return (year < 5 ? charge : RoundAmount(charge)) * ListedMonths(args, start, Unit::UntilLapsed).size();
    }
};

PlanTraits Plan835()
{
    PlanTraits t = TenPremiums(835);
    t.payoutList = ListTraits::YearlyPayouts;
    t.entryAges = {0, 50};
    t.entryAge = {{"Maximum age for Plan is 50 years Near Birthday", Of::PlanBirthday, Is::Above, {50}},
                  {"Min age for Plan is 90 days completed", Of::DaysOld, Is::Below, {90}}};
    t.accident.ceiling = 1'00'00'000;
    t.accidentRate = {{{}, 0.4}};
    t.leastAccident = 10'000;
    t.leastPremium = {{{.modes = Y}, 20'000}, {{.modes = H}, 13'000}, {{.modes = Q}, 8'000}, {{.modes = E}, 3'000}};
    t.modeChecks = ForModes(Of::Premium, {{288, Is::Below, 20'000, 13'000, 8'000, 3'000}}, E);
    t.modeChecks.insert(t.modeChecks.begin(), {{209, Of::Premium, Is::NotMultiple, {250}, {.modes = E}},
                                               {119, Of::Premium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}}});
    // The first list refuses dates before the launch. In the last, the sum may be neither below
    // nor above the same bound, so only one sum passes for a given premium.
    t.policyChecks = {{.lines = {{290, Of::DaysSinceLaunch, Is::Below, {0}}}},
                      {.lines = {{270, Of::DaysOld, Is::Below, {90}}}},
                      {.lines = {{77, Of::NearestBirthday, Is::Above, {50}}}},
                      {Ask::Mode},
                      {.lines = {{8, Of::SumAssured, Is::NotMultiple, {10'000}},
                                 {222, Of::SumAssured, Is::Below, {10, Base::AnnualPremium, 10'000}},
                                 {133, Of::SumAssured, Is::Above, {10, Base::AnnualPremium, 10'000}}}}};

    t.riskStart = {{{.age = {INT_MIN, 7}}, {.untilAge = 8, .years = 2}}};
    t.riskAge = DeathTraits::PlanBirthday;
    Unit& u = t.unit;
    u.allocationTax = Unit::KeptBack;
    u.fundCharge = {{{}, 0.7}};
    u.allChargesAtRisk = true;
    u.frozenGrowth = 4;
    u.surrenderCharge = SurrenderCharges({{{15, 2'500}, {7.5, 1'750}, {5, 1'250}, {3, 750}}}, {{{6, 6'000}, {4, 5'000}, {3, 4'000}, {2, 2'000}}});
    u.withdrawal.stays = {{{}, {3, Base::AnnualPremium}}};
    u.withdrawal.staysPercent = {{{.yearsPaid = {5, 9}}, 50}, {{}, 25}};
    u.withdrawal.charge = 100;
    u.listed.adminAfterTerm = false;
    return t;
}

class TdmPlan835 : public UnitLinkedPlan {
public:
    TdmPlan835() : UnitLinkedPlan(Plan835()) {}
    Messages GetPlanMessage(const TPolicyDetail& policy) const override { return ValidatePolicy(policy); }

protected:
    // A share of the instalment at first, up to a limit; from the sixth year on an amount.
    Money AdminCharge(const BenefitArgs& args, int year) const override
    {
        // Grows by 3 % a year from 52.17 in the sixth year, which makes about 53.74 in the
        // seventh, and no longer depends on the premium.
        if (year >= 5) return 52.17 * std::pow(1.03, year - 5);
        static const Rates factors{{{.modes = H}, 1.6}, {{.modes = Q}, 2.6}, {{.modes = E}, 7}, {{}, 1}};
        // Instalments of different modes are weighted to make them comparable: a half-yearly
        // 13'000 counts as 20'800.
        const double weighted = Answer(factors, {.mode = ModeOf(args.Mode)}).ToDouble() * args.Premium.ToDouble();
        // That 20'800 costs 72.80 a month in the first year, 52 in the second and 53.56 in the
        // third. The limit of 70 applies before the growth, so a later year can exceed it: 70
        // becomes about 76.49 in the fifth.
        return year <= 0 ? std::min(weighted * 0.0035, 100.0) : std::min(weighted * 0.0025, 70.0) * std::pow(1.03, year - 1);
    }
    Money YearAdminCharge(const BenefitArgs& args, QDate start) const override
    {
        // Here the year's total is rounded, not the month, and twelve months are charged however
        // many are listed: 72.80 makes 873.60 and then 874.
        return HasEnded(args, start) ? Money() : RoundAmount(AdminCharge(args, WholeYears(args.DOC, start)) * 12);
    }

    // Its list follows the fund down by each month's own charges, where others take a twelfth of the year's.
    Charges YearCharges(const BenefitArgs& args, QDate start) const override
    {
        // The base class must run first: its accident and administration charges are kept and go
        // into each month's mortality below, while its fund and mortality figures are replaced.
        Charges year = UnitLinkedPlan::YearCharges(args, start);
        // The rate is a percentage for a year, hence 100 times 12: at 0.7 a fund of 1'20'000 costs
        // 70 a month.
        const auto ofFund = [&](Money fund) { return Money::MulDiv(fund, FundCharge(args), 1200); };
        year.fund = year.mortality = 0;
        BenefitArgs left = args;
        Money fund = args.Units * args.NAV;
        for (const QDate month : ListedMonths(args, start, Unit::UntilLapsed)) {
            // Mortality is reckoned on the fund before this month's charges leave it. That fund
            // falls by charges worked out from the units at the start, while the fund charge
            // follows the dwindling units in left.
            year.mortality += MortalityCharge(args, month, fund, WithTax((year.accident + year.admin) / 12 + ofFund(fund), month));
            fund -= CalcMonthCharges(args, month);
            year.fund += ofFund(left.Units * args.NAV);
            // The price stays the same throughout the year, so charges of 120 at a price of 12
            // take 10 units, and the next month starts from what remains.
            left.Units -= CalcMonthCharges(left, month) / args.NAV;
        }
        return year;
    }
};
}

// Both classes build their traits in their own constructors, so the entries name only the class.
Modules LinkedEndowmentPlans() { return {{811, New<TdmPlan811>}, {835, New<TdmPlan835>}}; }

}
