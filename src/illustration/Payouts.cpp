/*
 * Turns a maturity that is taken in instalments into yearly returns of its line and monthly
 * entries in the result's calendar and, unless the line is a fund, adds the maturity to a
 * comparison of settlements. Calendar and settlements belong to the result, so that lines add to
 * the same rows; both are kept sorted, because a binary search finds the row. The maturity must be
 * valued first, since a fund's units follow from its NAV on that day.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "illustration/Steps.h"
#include "platform/data/Dates.h"

namespace illustration {
namespace {

Money Instalment(Money maturity, int years, const QString& mode, const QString& option)
{
    // The factor is per thousand of the maturity: 500,000 at a factor of 120 pays 60,000.
    return RoundAmount(Money::MulDiv(maturity, GetInstalmentFactor(years, mode, option), 1'000));
}

// Enters what the maturity would pay in each of the ways that the plan offers.
void AddSettlements(const LineRow& line, Money maturity, std::vector<SettlementRow>& rows)
{
    // The "H" row takes the amount and leaves zero for "Y", so that adding up the rows of a date
    // counts a maturity once.
    Money unshown = maturity;
    for (const QString mode : {"H", "Y"}) {
        const auto key = std::pair(line.MaturityDate(), mode);
        auto row = std::ranges::lower_bound(rows, key, {}, [](const SettlementRow& r) { return std::pair(r.Date, r.Mode); });
        if (row == rows.end() || std::pair(row->Date, row->Mode) != key) row = rows.insert(row, {line.MaturityDate(), mode});
        row->Amount += std::exchange(unshown, Money());
        for (int years = 2; years <= 10; ++years) row->Instalments[size_t(years - 2)] += Instalment(maturity, years, mode, "A");
    }
}

}

void AddToReturnCalendar(Illustration& result, QDate date, Money amount)
{
    if (amount <= 0) return;
    std::vector<CalendarRow>& rows = result.ReturnCalender;
    const int year = GetFinancialYear(date).StartDate.year();
    auto row = std::ranges::lower_bound(rows, year, {}, &CalendarRow::FirstYear);
    if (row == rows.end() || row->FirstYear != year) row = rows.insert(row, {year});
    // April goes to index 0, as (4 + 8) % 12, and March to 11, as (3 + 8) % 12.
    row->Months[size_t(date.month() + 8) % 12] += amount;
}

// Option "A" pays in advance, from the maturity date on. A fund pays equal numbers of units, which go on growing.
void PayInInstalments(LineRow& line, Money maturity, const plans::BenefitArgs& atMaturity, Illustration& result)
{
    const bool isFund = line.plan->traits.unitLinked;
    const int perYear = GetInstalmentsInYears(line.InstallmentMode, 1), firstYear = line.Term + (line.InstallmentOption != "A");
    // 100,000 at a NAV of 20, over 5 years with 2 instalments each, makes 500 units an instalment.
    const Money units = maturity / atMaturity.NAV / (line.InstallmentPeriod * perYear);
    line.MaturityInstallment =
        isFund ? RoundAmount(units * atMaturity.NAV) : Instalment(maturity, line.InstallmentPeriod, line.InstallmentMode, line.InstallmentOption);
    if (!isFund) AddSettlements(line, maturity, result.Settlements);

    plans::BenefitArgs fund = atMaturity;
    fund.NAVHistory.clear();
    for (int year = firstYear; year < firstYear + line.InstallmentPeriod; ++year) {
        const QDate date = line.DOC.addYears(year);
        fund.FUP = date;
        const Money instalment =
            isFund ? RoundAmount(units * line.plan->ProjectPrice(fund, {line.AnnualReturn, line.MaturityDate(), date})) : *line.MaturityInstallment;
        // Instalments may run past the years held so far. The maximum keeps a longer vector from
        // being cut.
        line.Years.resize(std::max(line.Years.size(), size_t(year + 1)));
        line.Years[size_t(year)].Date = date;
        // BenefitDue is left alone, since the scenarios take LicReturn less BenefitDue as the
        // instalments.
        line.Years[size_t(year)].LicReturn += instalment * perYear;
        for (int i = 0; i < perYear; ++i) AddToReturnCalendar(result, date.addMonths(i * 12 / perYear), instalment);
    }
}

}
