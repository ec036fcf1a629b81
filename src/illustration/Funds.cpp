/*
 * Projects the unit account of a unit-linked line, once at its assumed return and again for up to
 * three other rates, and lists the charges year by year. ProjectUnitAccount goes from instalment
 * to instalment, and the units at the end of one row open the next. The plan supplies prices and
 * units, and the purchases and deductions are derived from them. ChargesByYear keeps its own count
 * of units with yearly steps and rounded charges, so its figures needn't match those of the
 * account.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/Yields.h"
#include "illustration/Steps.h"
#include "plans/units/FundPrice.h"

namespace illustration {
namespace {
using plans::BenefitArgs, plans::ChargeType, plans::Flow;

Money Between(QDate from, QDate before, const std::vector<Flow>& flows)
{
    Money sum;
    // The first day counts and the last doesn't, so a payment on an instalment date falls into
    // exactly one period.
    for (const Flow& flow : flows)
        if (from <= flow.Date && flow.Date < before) sum += flow.Amount;
    return sum;
}

// A policy from the last days of a month pays its February instalment in the first days of March.
QDate InstalmentDate(const LineRow& line, int months)
{
    const QDate date = line.DOC.addMonths(months);
    // From 31 January, one month later is 28 February, and the 2 days short of 30 make it 2 March;
    // in a leap year it is 1 March. Anniversaries and longer months aren't moved.
    return line.DOC.day() > 28 && months % 12 ? date.addDays(std::max(30 - date.daysInMonth(), 0)) : date;
}

Figure YieldOfAccount(const LineRow& line, const std::vector<FundRow>& rows, int months)
{
    if (rows.empty()) return {};
    std::vector<DatedFlow> flows;
    // Signs are those of the holder: what he pays in is negative, what he takes out positive.
    for (const FundRow& row : rows) flows.push_back({row.Date, row.Withdrawl - row.Premium - row.Topup});
    // The closing value counts as paid one period after the last row starts: three quarterly rows
    // put it 9 months after DOC.
    flows.push_back({line.DOC.addMonths(int(rows.size()) * months), rows.back().UnitValue});
    return InternalRateOfReturn(flows, 2);
}

// The account from one instalment to the next; that of a single premium by years. It ends early where the policy is discontinued.
FundProjection ProjectUnitAccount(const LineRow& line, BenefitArgs args, Money rate)
{
    const plans::TDMPlan& plan = *line.plan;
    // In months, the step of the whole projection.
    const int months = line.Mode == "P" ? 12 : GetModeMonths(line.Mode);
    const QDate premiumsEnd = PremiumsEnd(line), paidOut = line.Years.empty() ? line.MaturityDate() : line.Years.back().Date;
    FundProjection fund{rate};
    Money units;
    for (int month = 0; month < 12 * line.ShownTerm; month += months) {
        const QDate date = InstalmentDate(line, month), next = InstalmentDate(line, month + months);
        args.AsOnDate = date;
        // It moves on with each row but never past the end of the premiums.
        args.FUP = std::min(line.DOC.addMonths(month + months), premiumsEnd);
        BenefitArgs now = args;
        now.Units = units;
        now.NAV = plan.ProjectPrice(args, {rate, line.DOC, date});
        // The first row is always made; a later one is not if the policy has paid out by then or
        // its lock-in is over.
        if (month > 0 && (date >= paidOut || plan.IsPastLockIn(now, date))) break;

        FundRow row{date, now.NAV, 0, Between(date, next, line.TopUps), Between(date, next, line.Withdrawals)};
        // Month 15 belongs to policy year 2: 15 / 12 + 1 in whole numbers.
        if (date < premiumsEnd) row.Premium = plan.CalcPremiumWithWorking(args, month / 12 + 1);
        if (month > 0 && row.Premium == 0 && units == 0) break;    // The charges have used it up, and it pays nothing in the end.
        // now still holds the units from before this purchase. A premium that buys less than
        // nothing counts as 0; what is lost then shows among the deductions.
        if (row.Premium > 0) row.UnitPurchase = std::max(plan.CalcUnitsAllocated(now, {date, row.Premium}), Money());
        if (row.Topup > 0) row.UnitPurchase += plan.CalcUnitsAllocated(now, {date, row.Topup, true});
        BenefitArgs then = args;
        then.AsOnDate = next;
        const QDate priced = LastPricedDay(plan, then);
        // The count stops short of the next instalment, so that the units it buys stay out of this
        // row, and it doesn't go past the last priced day.
        row.TotalUnit = plan.ProjectUnits(args, {rate, line.DOC, std::min(priced, next.addDays(line.Mode == "P" ? -1 : -6))});
        // Deductions are what is missing: 100 units before, 20 bought and 115 left make 5
        // deducted.
        row.UnitDeducted = std::max(units + row.UnitPurchase - row.TotalUnit, Money());
        row.AmountPurchase = row.UnitPurchase * plan.GetBidPrice(row.NAV);
        row.AmountDeducted = row.UnitDeducted * plan.GetBidPrice(row.NAV);

        // From here on now describes the end of the period. The purchases above needed its start,
        // so this can't move up.
        now.Units = units = row.TotalUnit;
        now.NAV = plan.ProjectPrice(args, {rate, line.DOC, priced});
        now.AsOnDate = SurrenderDay(line, next);
        row.SurrenderValue = plan.CalcSurrenderValue(now);
        // The surrender value of a fund that the insurer holds has grown by the plan's own rate since its last price.
        row.UnitValue = RoundAmount(std::max(units * plan.GetBidPrice(now.NAV), row.SurrenderValue));
        fund.Rows.push_back(row);
    }
    // The yield needs all rows, and the step in months to date the closing value.
    fund.Yield = YieldOfAccount(line, fund.Rows, months);
    return fund;
}

// The statement shows each year as if its premiums were paid at once. Its charges are whole rupees, so that rows and columns add up as printed.
std::vector<ChargeRow> ChargesByYear(const LineRow& line)
{
    constexpr std::pair<int, Money ChargeRow::*> kinds[] = {{ChargeType::Mortality, &ChargeRow::TermRider},
                                                            {ChargeType::Accident, &ChargeRow::AccidentRider},
                                                            {ChargeType::Illness, &ChargeRow::CriticalIllness},
                                                            {ChargeType::HospitalCash, &ChargeRow::HCB},
                                                            {ChargeType::Surgery, &ChargeRow::MSB},
                                                            {ChargeType::Tax, &ChargeRow::ServiceTax},
                                                            {ChargeType::FlatFee, &ChargeRow::FlatFee},
                                                            {ChargeType::Admin, &ChargeRow::AdminCharge},
                                                            {ChargeType::PolicyCharge, &ChargeRow::PolicyCharge},
                                                            {ChargeType::Guarantee, &ChargeRow::GuaranteeCharge},
                                                            {ChargeType::Fund, &ChargeRow::FMC}};
    const plans::TDMPlan& plan = *line.plan;
    std::vector<ChargeRow> rows;
    Money units;
    for (int year = 0; year < line.ShownTerm; ++year) {
        BenefitArgs now = OnAnniversary(line, year);
        const QDate date = now.AsOnDate, next = line.DOC.addYears(year + 1);
        now.FUP = std::min(next, PremiumsEnd(line));
        ChargeRow row{date, plan.GetAge(line.HolderBirthDate, date)};
        if (date < PremiumsEnd(line)) row.Premium = GetAnnualisedAmount(line.Mode, plan.CalcPremiumWithWorking(now, year + 1));
        now.NAV = plan.ProjectPrice(now, {line.AnnualReturn, line.DOC, date});
        // It reads now at the time of the call, so what is set in now between two calls changes
        // the later charges.
        const auto charge = [&](int kind, const plans::FundPayment& payment) { return RoundAmount(plan.GetUnitCharge(now, kind, payment)); };
        row.AllocationCharge = charge(ChargeType::Allocation, {date, row.Premium});
        if (const Money topUp = Between(date, next, line.TopUps); topUp > 0) {
            row.Premium += topUp;
            // The top-up is charged apart from the premium and marked as such, since its
            // allocation charge may differ.
            row.AllocationCharge += charge(ChargeType::Allocation, {date, topUp, true});
        }
        row.NetAllocation = row.Premium - row.AllocationCharge;
        // Only what is left after the allocation charge buys units, at the price of the
        // anniversary.
        now.Units = units += row.NetAllocation / now.NAV;
        // The check comes before the row is stored, so a year that opens without units isn't
        // printed.
        if (year > 0 && (units <= 0 || plan.IsPastLockIn(now, date))) break;

        // The allocation charge was asked for in the line's own terms; the other charges see a
        // year's premium paid in one sum.
        now.Premium = GetAnnualisedAmount(line.Mode, line.Premium);
        if (line.Mode != "P") now.Mode = "Y";
        // Each charge goes into its column and the total at once, so the two agree. The allocation
        // charge isn't in this total.
        for (const auto& [kind, column] : kinds) row.Total += row.*column = charge(kind, {date, now.Premium});
        // Charges of 600 and a withdrawal of 400 at a price of 20 take away 50 units, which lowers
        // what the next year starts with.
        units -= (row.Total + Between(date, next, line.Withdrawals)) / now.NAV;
        rows.push_back(row);
    }
    return rows;
}

}

void ProjectUnitLinkedFunds(LineRow& line)
{
    if (line.NAV <= 0) return;
    BenefitArgs args = line;
    // A plan without a term of its own is projected over the shown one.
    if (!args.Term) args.Term = line.ShownTerm;
    args.Instalments.clear();    // Its rows name the premium of today's terms.
    line.Fund = ProjectUnitAccount(line, args, line.AnnualReturn);
    line.Charges = ChargesByYear(line);
    BenefitArgs withoutPrices = args;
    // The other rates are projected without the recorded prices; the main projection above keeps
    // them.
    withoutPrices.NAVHistory.clear();
    for (const Money rate : {line.AnnualReturn2, line.AnnualReturn3, line.AnnualReturn4})
        if (rate > 0) line.FundOptions.push_back(ProjectUnitAccount(line, withoutPrices, rate));
}

}
