/*
 * Works out what a policy is charged for cover, riders, administration and the fund.
 * CalcMonthCharges gives one month's total with tax, for which the projection cancels units.
 * YearCharges splits a policy year into its kinds of charge, and GetULIPMaturityAddition hands out
 * one of them by number. Both calculations take the fund from args.Units and args.NAV and share
 * the methods for the single charges. Years are counted from 0, the first policy year.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "plans/UnitLinkedPlan.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {
namespace {

Money Rounded(double amount, int decimals)    // a half counts as one more
{
    const double scale = std::pow(10, decimals);
    return std::round(amount * scale) / scale;
}
}

double UnitLinkedPlan::AdminCharge(const BenefitArgs& args, int year) const
{
    Facts facts = FactsOf(args, 0);
    facts.count = year;
    // The first line that holds decides, so the order of the lines matters. Growth compounds from
    // the first year of that line: a charge of 50 from year 1, growing by 3 percent, is 50 times
    // 1.03 squared, or 53.045, in year 3.
    for (const auto& [when, charge] : traits.unit.admin)
        if (Holds(when, facts))
            return charge.ToDouble() * std::pow(1 + traits.unit.adminGrowth.ToDouble() / 100, std::max(0, year - std::max(0, when.count.from)));
    return 0;
}

int UnitLinkedPlan::ChargedAge(const BenefitArgs& args, int year) const
{
    // The age is taken on the anniversary, so it holds for a whole policy year; with atEntryAge it
    // stays the same throughout.
    return GetAgeOnDate(true, args.HolderBirthDate, traits.unit.atEntryAge ? args.DOC : DateAddYears(year, args.DOC));
}

UnitLinkedPlan::Charges UnitLinkedPlan::RiderCharges(const BenefitArgs& args, int year) const
{
    const int age = ChargedAge(args, year);
    Charges month;
    // Dividing by 12,000 makes a month's charge of a yearly rate per thousand: 500,000 at 1.2
    // gives 50.
    if (args.AccidentAmount > 0 && age <= GetAccidentCoverEndAge(args))
        month.accident = Money::MulDiv(args.AccidentAmount, GetDABRate(args, age), 12'000);
    const auto illness = std::ranges::find(args.Riders, 3, &TRider::RiderInternalNo);
    if (!traits.riderChargePlan || illness == args.Riders.end() || year >= illness->RiderTerm) return month;
    // Rows are sorted by term within an age, so the front one has the shortest term. The check
    // above ends a rider with RiderTerm 10 after year 9.
    if (const auto rows = Rows<tariff::RiderPremium>(traits.riderChargePlan, 3, age); !rows.empty())
        month.illness = Money::MulDiv(illness->RiderSumAssured, rows.front().Rate, 12'000);
    return month;
}

Money UnitLinkedPlan::MortalityCharge(const BenefitArgs& args, QDate date, Money fund, Money otherCharges) const
{
    const auto rows = Rows<tariff::Mortality>(traits.mortalityPlan, ChargedAge(args, WholeYearsApart(date, args.DOC)));
    if (args.SumAssured <= 0 || date < GetBonusCalcDate(args) || rows.empty()) return {};
    Money sum = args.SumAssured;
    switch (traits.unit.risk) {
    // A sum of 500,000 with other charges of 200 and a fund of 120,200 leaves 380,000 at risk,
    // which at a rate of 3 costs 95 a month. A fund that exceeds the sum and charges makes it
    // negative, and the max below turns that into no charge.
    case Unit::AtRisk: sum += otherCharges - fund; break;
    case Unit::DeathBenefit: sum = CalcDeathClaimValue(args); break;
    case Unit::WholeSum:
        if (traits.unit.premiumsToCome) sum += PremiumsToCome(args);
    }
    return Money::MulDiv(std::max(sum, Money()), rows.front().YlyPremium, 12'000);
}

Money UnitLinkedPlan::PremiumsToCome(const BenefitArgs& args)
{
    return args.Premium * (GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm) - GetNoofPremiumPaid(args.Mode, args.DOC, PaidTo(args)));
}

// Withdrawals lower the cover for two years.
Money UnitLinkedPlan::RecentWithdrawals(const BenefitArgs& args, QDate date)
{
    Money sum;
    // The day of the withdrawal counts, its second anniversary no longer does.
    for (const Flow& taken : args.Withdrawals)
        if (taken.Date <= date && date < DateAddYears(2, taken.Date)) sum += taken.Amount;
    return sum;
}

Money UnitLinkedPlan::CalcMonthCharges(const BenefitArgs& args, QDate month) const
{
    const Unit& rule = traits.unit;
    const int year = WholeYearsApart(month, args.DOC);
    const Money tax = GetServiceTaxRate(month), admin = Rounded(AdminCharge(args, year), 2);
    // If premiums stopped by this anniversary, a lapse doesn't reduce the charges; IsPastLockIn
    // still does.
    const bool covered = rule.coverStaysYears && PaidTo(args) <= DateAddYears(rule.coverStaysYears, args.DOC);
    if (rule.whenLapsed != Unit::AllCharges && ((!covered && IsLapsed(args, month)) || IsPastLockIn(args, month)))
        return rule.whenLapsed == Unit::NoCharges ? Money() : rule.adminTaxed ? admin + admin * tax : admin;

    const double fund = args.Units.ToDouble() * args.NAV.ToDouble();
    const Charges riders = RiderCharges(args, year);
    const Money ofRiders = riders.accident + riders.illness;
    const Money ofFund = Rounded(fund * FundCharge(args).ToDouble() / 1200, 3) + Rounded(fund * rule.guaranteeCharge.ToDouble() / 1200, 3);
    const Money others = ofRiders + ofFund + admin;
    // Mortality may depend on the other charges, so these and their tax come first and its own tax
    // is added at the end. Recent withdrawals are taken off here and therefore matter only under
    // AtRisk.
    const Money atRisk = others + (rule.allChargesAtRisk ? others : ofRiders) * tax - RecentWithdrawals(args, month);
    const Money all = others + MortalityCharge(args, month, fund, atRisk);
    // With 500 in all, 60 of it for administration, and a tax rate of 0.10 the result is 550 if
    // adminTaxed, otherwise 544.
    return all + (rule.adminTaxed ? all : all - admin) * tax;
}

Money UnitLinkedPlan::FundCharge(const BenefitArgs& args) const { return Answer(traits.unit.fundCharge, {.option = args.FundInternalNo}); }

// Of the policy year that starts on a date with args.Units at args.NAV.
UnitLinkedPlan::Charges UnitLinkedPlan::YearCharges(const BenefitArgs& args, QDate start) const
{
    const Unit& rule = traits.unit;
    const int year = WholeYearsApart(start, args.DOC);
    const Charges month = RiderCharges(args, year);
    const bool lapsed = IsLapsed(args, start);
    const Money fund = args.Units * args.NAV;
    Charges sum;
    const auto ended = [&](QDate date) { return rule.whenLapsed != Unit::AllCharges && IsPastLockIn(args, date); };
    if (!ended(start)) sum.admin = RoundAmount(12 * AdminCharge(args, year));
    std::vector<QDate> charged;
    Money left = fund;
    // This pass runs the fund down to find its charges and gathers the months that still have
    // cover. Mortality waits for a second pass from the full fund, as it needs a month's share of
    // the other charges.
    for (int i = 0; i < 12; ++i) {
        const QDate date = DateAddMonths(i, start);
        if (ended(date)) continue;
        if (!lapsed) {
            sum.fund += Money::MulDiv(left, FundCharge(args), 1200);
            sum.guarantee += Money::MulDiv(left, rule.guaranteeCharge, 1200);
            left -= CalcMonthCharges(args, date);
        }
        if (IsLapsed(args, date)) continue;
        sum.accident += month.accident;
        sum.illness += month.illness;
        charged.push_back(date);
    }

    const Money tax = GetServiceTaxRate(start);
    const Money ofFund = sum.fund / 12 + sum.guarantee / 12, others = sum.accident / 12 + sum.illness / 12 + sum.admin / 12;
    const Money taxes = (others + ofFund) * tax;
    left = fund;
    for (const QDate date : charged) {
        if (rule.allocationTax == Unit::CancelsUnits) left -= CalcAllocationCharge(args, {date, args.Premium}) * tax;
        const Money mortality = MortalityCharge(args, date, left, others + taxes + (rule.allChargesAtRisk ? ofFund : Money()));
        left -= mortality + mortality * GetServiceTaxRate(date) + others + ofFund + taxes;
        sum.mortality += mortality;
    }
    return sum;
}

Money UnitLinkedPlan::GetULIPMaturityAddition(const BenefitArgs& args, int type, const FundPayment& payment) const
{
    if (type == 4) return CalcAllocationCharge(args, payment);
    const Charges year = YearCharges(args, payment.date);
    switch (type) {
    case 0: return year.mortality;
    case 1: return year.accident;
    case 2: return year.illness;
    case 3: {
        Money taxed = year.mortality + year.accident + year.illness + year.fund + year.guarantee;
        if (traits.unit.adminTaxed) taxed += year.admin;
        // Under KeptBack the tax is already part of the allocation charge and is not counted here
        // again.
        if (traits.unit.allocationTax == Unit::CancelsUnits || traits.unit.allocationTax == Unit::OnlyListed)
            taxed += CalcAllocationCharge(args, {payment.date, args.Premium});
        return taxed * GetServiceTaxRate(payment.date);
    }
    // Administration appears under 5 or 6 but never both, so adding up the types doesn't count it
    // twice.
    case 5: return traits.unit.order == Unit::PremiumsFirst ? year.admin : Money();
    case 6: return traits.unit.order == Unit::PremiumsFirst ? Money() : year.admin;
    case 10: return year.guarantee;
    case 11: return year.fund;
    default: return {};
    }
}

}
