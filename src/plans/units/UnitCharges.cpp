/*
 * Works out what a unit-linked policy is charged, in money rather than units. One path serves the
 * account, which asks month by month for the charges to cancel as units and adds those of an
 * anniversary. The other forecasts a whole policy year for a list, starting from the fund in
 * args.Units and args.NAV and letting it shrink with each month's charges. Both share the same
 * rider, administration and mortality rates, and the plan's traits.unit decides which charges
 * apply, whether they are taxed and what a lapse ends. Nothing is stored between calls, so args
 * must already describe the policy at the time asked about.
 */
#include "core/Amounts.h"
#include "core/ServiceTax.h"
#include "plans/RateWatch.h"
#include "plans/units/UnitLinkedPlan.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {
namespace {

Money Rounded(double amount, int decimals)    // a half counts as one more
{
    const double scale = std::pow(10, decimals);
    return std::round(amount * scale) / scale;
}

// The divisor is 12 months times 1,000 of sum: a rate of 1.20 on 500,000 gives 50 a month.
Money Monthly(Money perThousandAYear, Money sum) { return Money::MulDiv(sum, perThousandAYear, 12'000); }
}

// ---- The charges of a month

Money UnitLinkedPlan::WithTax(Money charge, QDate date) { return charge * (1 + GetServiceTaxRate(date)); }

// Left unrounded, so that YearAdminCharge can multiply by twelve before it rounds. A negative year
// counts as the first.
double UnitLinkedPlan::GrownAdminCharge(const BenefitArgs& args, int year) const
{
    Facts facts = FactsOf(args, 0);
    facts.policyYear = std::max(0, year) + 1;
    // The first row that holds decides, so the order of the table matters. Growth counts from the
    // row's own first year: 60 from policy year 2 at 5% has grown twice by policy year 4, to
    // 66.15.
    for (const auto& [when, charge] : traits.unit.admin)
        if (Holds(when, facts))
            return charge.ToDouble() * std::pow(1 + traits.unit.adminGrowth.ToDouble() / 100, facts.policyYear - std::max(1, when.policyYear.from));
    return 0;
}

Money UnitLinkedPlan::AdminCharge(const BenefitArgs& args, int year) const { return Rounded(GrownAdminCharge(args, year), 2); }

Money UnitLinkedPlan::FundCharge(const BenefitArgs& args) const { return Answer(traits.unit.fundCharge, {.fund = args.FundInternalNo}); }

// With atEntryAge the age at commencement holds for all years; otherwise it rises on policy
// anniversaries, not on birthdays.
int UnitLinkedPlan::ChargedAge(const BenefitArgs& args, int year) const
{
    if (!args.HolderBirthDate.isValid()) RateWatch::Miss();    // Nobody knows what is charged.
    return GetAgeOnDate(true, args.HolderBirthDate, traits.unit.atEntryAge ? args.DOC : args.DOC.addYears(year));
}

// Monthly amounts before tax. Accident cover is charged up to and including its end age, illness
// cover while the year, counted from 0, is below the rider's term: a term of 10 covers years 0 to
// 9. A missing illness rate leaves that charge at its default.
UnitLinkedPlan::Charges UnitLinkedPlan::RiderCharges(const BenefitArgs& args, int year) const
{
    const int age = ChargedAge(args, year);
    Charges month;
    if (args.AccidentAmount > 0 && age <= GetAccidentCoverEndAge(args)) month.accident = Monthly(GetDABRate(args, age), args.AccidentAmount);
    const auto illness = std::ranges::find(args.Riders, criticalIllness, &TRider::RiderInternalNo);
    if (!traits.riderChargePlan || illness == args.Riders.end() || year >= illness->RiderTerm) return month;
    if (const auto* row = FirstOrMiss(Rows<tariff::RiderPremium>(traits.riderChargePlan, criticalIllness, age)))
        month.illness = Monthly(row->Rate, illness->RiderSumAssured);
    return month;
}

// Only Unit::AtRisk looks at the fund and the other charges. These are added because they leave
// less of the fund towards the claim: a sum of 500,000 with a fund of 120,000 and charges of 300
// puts 380,300 at risk. The result is before tax, which callers add.
Money UnitLinkedPlan::MortalityCharge(const BenefitArgs& args, QDate date, Money fund, Money otherCharges) const
{
    const bool insured = args.SumAssured > 0 || traits.unit.risk == Unit::DeathBenefit;    // that one goes by the premium
    if (!insured || date < GetBonusCalcDate(args)) return {};
    Money sum = args.SumAssured;
    switch (traits.unit.risk) {
    case Unit::AtRisk: sum += otherCharges - fund; break;
    case Unit::DeathBenefit: sum = CalcDeathClaimValue(args); break;
    case Unit::WholeSum:
        if (traits.unit.premiumsToCome) sum += PremiumsToCome(args);
    }
    if (sum <= 0) return {};    // No rate is needed.
    const auto* row = FirstOrMiss(Rows<tariff::Mortality>(traits.mortalityPlan, ChargedAge(args, WholeYears(args.DOC, date))));
    return row ? Monthly(row->YlyPremium, sum) : Money();
}

// Withdrawals lower the cover for two years.
Money UnitLinkedPlan::RecentWithdrawals(const BenefitArgs& args, QDate date)
{
    Money sum;
    // Counts from its own day to the day before its second anniversary: one of 10 March 2020 still
    // counts on 9 March 2022.
    for (const Flow& taken : args.Withdrawals)
        if (taken.Date <= date && date < taken.Date.addYears(2)) sum += taken.Amount;
    return sum;
}

// Returns the total with tax and leaves the units alone; the account turns it into units at the
// month's price.
Money UnitLinkedPlan::CalcMonthCharges(const BenefitArgs& args, QDate month) const
{
    const Unit& rule = traits.unit;
    const int year = WholeYears(args.DOC, month);
    const Money admin = AdminCharge(args, year);
    // With a tax of 10%, charges of 100 and administration of 50 come to 165 if that is taxed too,
    // and to 160 if not.
    const auto withAdmin = [&](Money taxed) { return rule.adminTaxed ? WithTax(taxed + admin, month) : WithTax(taxed, month) + admin; };
    // If premiums stopped within these years, a lapse alone doesn't end the charges. Being past
    // the lock-in still does.
    const bool covered = rule.coverStaysYears && PaidTo(args) <= args.DOC.addYears(rule.coverStaysYears);
    if (rule.whenLapsed != Unit::AllCharges && ((!covered && IsLapsed(args, month)) || IsPastLockIn(args, month)))
        return rule.whenLapsed == Unit::AdminOnly ? withAdmin(0) : Money();

    const double fund = args.Units.ToDouble() * args.NAV.ToDouble();
    const Charges riders = RiderCharges(args, year);
    const Money ofRiders = riders.accident + riders.illness;
    // Yearly percentages, hence 1200. Each charge is rounded to three decimals by itself before
    // they are added: 1.25% on 100,000 gives 104.167.
    const Money ofFund = Rounded(fund * FundCharge(args).ToDouble() / 1200, 3) + Rounded(fund * rule.guaranteeCharge.ToDouble() / 1200, 3);
    // Everything but mortality, which itself depends on this sum. With a tax of 10%, riders of 20,
    // fund charges of 100 and taxed administration of 50, it is 187 if all charges count with
    // their tax, and otherwise 22 + 100 + 50 = 172.
    const Money atRisk = rule.allChargesAtRisk ? withAdmin(ofRiders + ofFund) : WithTax(ofRiders, month) + ofFund + admin;
    // Recent withdrawals go in as negative charges, which lowers the sum at risk.
    return withAdmin(ofRiders + ofFund + MortalityCharge(args, month, fund, atRisk - RecentWithdrawals(args, month)));
}

// ---- Those of the first two years, free of tax

Money UnitLinkedPlan::SetUpCharge(const BenefitArgs& args, int year) const
{
    // A thousandth of the sum assured, at most 1,000: 600,000 costs 600, and 2,000,000 costs
    // 1,000.
    return traits.unit.setUpCharges && Years{0, 1}.Has(year) ? std::min(args.SumAssured / 1'000, Money(1'000)) : Money();
}

Money UnitLinkedPlan::PolicyCharge(const BenefitArgs& args, int year) const
{
    const Money sum = args.SumAssured <= 0 && IsAnnuity() ? args.Premium * args.PremiumPayingTerm : args.SumAssured;
    return traits.unit.setUpCharges && Years{0, 1}.Has(year) ? sum / 10'000 : Money();
}

Money UnitLinkedPlan::SecondAllocationCharge(const BenefitArgs& args, int year) const
{
    // Falls on the first anniversary, but is worked out as of commencement, so that the rate of
    // that day applies.
    const bool again = traits.unit.ofSinglePremium != Unit::Once && args.Mode == "P" && year == 1;
    return again ? CalcAllocationCharge(args, {args.DOC, args.Premium}) : Money();
}

Money UnitLinkedPlan::AnniversaryCharges(const BenefitArgs& args, int year) const
{
    // Only TakenAgain reduces the units. GetUnitCharge lists the second charge for any setting but
    // Once.
    const Money again = traits.unit.ofSinglePremium == Unit::TakenAgain ? SecondAllocationCharge(args, year) : Money();
    return SetUpCharge(args, year) + PolicyCharge(args, year) + again;
}

// ---- The list of a policy year that starts with args.Units at args.NAV: a forecast, not what the account takes

std::vector<QDate> UnitLinkedPlan::ListedMonths(const BenefitArgs& args, QDate start, Unit::Months which) const
{
    const Unit& rule = traits.unit;
    std::vector<QDate> months;
    for (int i = 0; i < 12; ++i) {
        // UnlessLapsedAtStart asks about the first day for all twelve months, so a later lapse
        // removes none. Otherwise each month is asked: in a year from 1 April, a lapse from 15
        // August on leaves five months.
        const QDate month = start.addMonths(i), asked = which == Unit::UnlessLapsedAtStart ? start : month;
        const bool lapsed = which != Unit::EvenIfLapsed && (IsLapsed(args, asked) || HasLapsed(rule.listed.lapse, args, asked));
        if (!lapsed && !HasEnded(args, month)) months.push_back(month);
    }
    return months;
}

Money UnitLinkedPlan::YearAdminCharge(const BenefitArgs& args, QDate start) const
{
    // Rounded once for the whole year, so it can differ from twelve times AdminCharge. A policy
    // that ends within the year is still listed with all twelve months.
    return HasEnded(args, start) ? Money() : RoundAmount(12 * GrownAdminCharge(args, WholeYears(args.DOC, start)));
}

UnitLinkedPlan::Charges UnitLinkedPlan::YearCharges(const BenefitArgs& args, QDate start) const
{
    const Unit& rule = traits.unit;
    const int year = WholeYears(args.DOC, start);
    const Charges riders = RiderCharges(args, year);
    Charges sum;
    if (rule.listed.adminAfterTerm || year <= args.Term) sum.admin = YearAdminCharge(args, start);
    sum.accident = riders.accident * ListedMonths(args, start, rule.listed.accident).size();
    sum.illness = riders.illness * ListedMonths(args, start, rule.listed.illness).size();
    Money fund = args.Units * args.NAV;
    // Each month's charges lower the fund for the next: at 1.2%, a fund of 100,000 is charged 100,
    // and after 500 has gone, 99.50. No growth or new premium is counted.
    for (const QDate month : ListedMonths(args, start, Unit::UnlessLapsedAtStart)) {
        sum.fund += Money::MulDiv(fund, FundCharge(args), 1200);
        sum.guarantee += Money::MulDiv(fund, rule.guaranteeCharge, 1200);
        fund -= CalcMonthCharges(args, month);
    }
    // Must come last, as it reads the other charges from sum.
    sum.mortality = YearMortalityCharge(args, start, sum);
    return sum;
}

// The sum at risk grows as the other charges, a twelfth each month, eat into the fund.
Money UnitLinkedPlan::YearMortalityCharge(const BenefitArgs& args, QDate start, const Charges& others) const
{
    if (args.SumAssured <= 0) return {};
    const Unit& rule = traits.unit;
    const Money tax = GetServiceTaxRate(start), admin = others.admin / 12;
    const Money ofRiders = others.accident / 12 + others.illness / 12, ofFund = others.fund / 12 + others.guarantee / 12;
    const Money monthly = ofRiders + ofFund + admin + (ofRiders + ofFund + (rule.adminTaxed ? admin : Money())) * tax;
    Money fund = args.Units * args.NAV, sum;
    for (const QDate month : ListedMonths(args, start, rule.listed.mortality)) {
        // The allocation charge never entered the fund; only its tax is taken from there.
        if (rule.allocationTax == Unit::CancelsUnits && (rule.listed.taxOnUnpaid || month < PaidTo(args)))
            fund -= CalcAllocationCharge(args, {month, args.Premium}) * tax;
        // Without allChargesAtRisk the fund's own charges don't raise the sum at risk, though they
        // still reduce the fund below.
        const Money mortality = MortalityCharge(args, month, fund, rule.allChargesAtRisk ? monthly : monthly - ofFund);
        fund -= monthly + (rule.adminTaxed ? WithTax(mortality, month) : mortality);
        sum += mortality;
    }
    return sum;
}

Money UnitLinkedPlan::YearTax(const BenefitArgs& args, QDate start) const
{
    const Unit& rule = traits.unit;
    const Charges year = YearCharges(args, start);
    Money taxed = year.mortality + year.accident + year.illness + year.fund + year.guarantee + (rule.adminTaxed ? year.admin : Money());
    // KeptBack is absent because its tax is already within the allocation charge. OnlyListed shows
    // a tax for which the account cancels no units.
    if (rule.allocationTax == Unit::CancelsUnits || rule.allocationTax == Unit::OnlyListed) {
        taxed += CalcAllocationCharge(args, {start, args.Premium});
        const auto topUp = std::ranges::find(args.TopUps, start, &Flow::Date);
        if (traits.topUp && rule.order == Unit::MonthByMonth && topUp != args.TopUps.end())
            taxed += CalcAllocationCharge(args, {start, topUp->Amount, true});
    }
    return taxed * GetServiceTaxRate(start);
}

// The payment's date is also taken as the start of the policy year, so args must hold the units
// and price of that day. Unknown types give zero.
Money UnitLinkedPlan::GetUnitCharge(const BenefitArgs& args, int type, const FundPayment& payment) const
{
    const QDate start = payment.date;
    const int year = WholeYears(args.DOC, start);
    const bool flatFee = traits.unit.order == Unit::YearByYear;    // is what these plans call their monthly administration
    switch (type) {
    case ChargeType::Mortality: return YearCharges(args, start).mortality;
    case ChargeType::Accident: return YearCharges(args, start).accident;
    case ChargeType::Illness: return YearCharges(args, start).illness;
    case ChargeType::Tax: return YearTax(args, start);
    // A top-up doesn't carry the second charge, or it would be listed twice.
    case ChargeType::Allocation: return CalcAllocationCharge(args, payment) + (payment.isTopUp ? Money() : SecondAllocationCharge(args, year));
    case ChargeType::FlatFee: return flatFee ? YearCharges(args, start).admin : Money();
    case ChargeType::Admin: return flatFee ? SetUpCharge(args, year) : YearCharges(args, start).admin;
    case ChargeType::PolicyCharge: return PolicyCharge(args, year);
    case ChargeType::Guarantee: return YearCharges(args, start).guarantee;
    case ChargeType::Fund: return YearCharges(args, start).fund;
    default: return {};
    }
}

}
