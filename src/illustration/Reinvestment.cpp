/*
 * Works out what returns and policy loans earn if they are invested again, from the first new
 * line's row on. Both functions read the yearly sums of the result, and the loans also the years
 * of each line, so these must be filled before. They append rows and add to totals in the result,
 * so a second run would count everything twice.
 */
#include "core/Amounts.h"
#include "illustration/Steps.h"
#include <span>

namespace illustration {
namespace {

// What the payers save by investing their returns of a year anew, as far as their premiums leave room for it.
Money TaxSavedOnReturns(const Illustration& result, size_t year)
{
    Money saved;
    for (const Payer& payer : result.Payers) {
        if (year >= payer.Years.size()) continue;
        const YearRow& own = payer.Years[year];
        // At a slab of 30 the limit of 150,000 saves at most 45,000. If 36,000 is saved already,
        // 9,000 is left, and returns of 50,000 save that instead of 15,000. A limit that is used
        // up gives 0.
        const Money most = Percent(DeductionLimit, payer.IncomeTaxSlab) - own.TaxSaved;
        saved += std::max(Money(), std::min(RoundAmount(Percent(own.LicReturn - own.BoughtWithReturns, payer.IncomeTaxSlab)), most));
    }
    return saved;
}
}

void ReinvestReturns(Illustration& result, const Options& options)
{
    for (const YearRow& year : std::span(result.Years).subspan(size_t(FirstNewRow(result)))) {
        const Money inHand = year.LicReturn - year.BoughtWithReturns;
        // Leaving out amounts of 0 also keeps the division for InvestmentGrowth possible.
        if (inHand <= 0 || year.Date > result.ReportUpto) continue;
        ReturnReinvestmentRow row{year.Date, inHand};
        if (options.ReturnsSec88 && options.IncludeTaxBenefit) row.TaxSaved = TaxSavedOnReturns(result, size_t(year.Year - 1));
        row.NetValue = Compounded(inHand, options.ReturnReinvestmentRate, year.Date, result.ReportUpto);
        row.InterestEarned = RoundAmount(row.NetValue - row.AmountInvested);
        row.InvestmentGrowth = row.NetValue / row.AmountInvested;
        result.ReinvestmentInterest += row.InterestEarned;
        result.ReturnReinvestment.push_back(row);
    }
}

// All loans are taken as soon as they can be, and invested. Interest is paid and earned a year later.
void ReinvestLoans(Illustration& result, const Options& options)
{
    struct Loans {
        Money inHand{}, interest{}, tax{};
    } before;
    for (const YearRow& year : std::span(result.Years).subspan(size_t(FirstNewRow(result)))) {
        Loans now;
        for (const LineRow& line : result.Lines) {
            // A line that begins in row 3 has its own year 0 where Year is 4.
            const int index = year.Year - 1 - line.FirstRow;
            if (index < 0 || index >= int(line.Years.size())) continue;
            const LineYear& own = line.Years[size_t(index)];
            now.inHand += own.TotalLoanAvailable;
            now.interest += RoundAmount(Percent(own.TotalLoanAvailable, own.LoanInterestRate));
            // Tax falls on the margin between the two rates, at the slab of the line's payer. A
            // loan of 100,000 at 9 percent, invested at 12, has a margin of 3,000 and at a slab of
            // 30 a tax of 900; the next row's net gain is 12,000 - 900 - 9,000 = 2,100.
            now.tax += Percent(Percent(own.TotalLoanAvailable, options.LoanReinvestmentRate - own.LoanInterestRate), line.IncomeTaxSlab);
        }
        // The year after the last loan still gets a row, because the interest on that loan falls
        // due in it.
        if (now.inHand != 0 || before.interest != 0) {
            LoanReinvestmentRow row{year.Date, now.inHand, before.interest, RoundAmount(Percent(before.inHand, options.LoanReinvestmentRate))};
            const Money tax = options.KeyManMode ? Percent(row.InterestEarned - row.InterestPayable, options.CorporateIncomeTaxSlab) : before.tax;
            // A line that loses on its loan lowers the tax of the others, but the sum doesn't go
            // below 0.
            row.TaxOnInterest = std::max(RoundAmount(tax), Money());
            row.NetGain = row.InterestEarned - row.TaxOnInterest - row.InterestPayable;
            row.NetGainCompoundValue = Compounded(row.NetGain, options.ReturnReinvestmentRate, year.Date, result.ReportUpto);
            row.EffectiveRiskCover = year.NormalRiskCover - now.inHand;
            result.LoanRecyclingGain += row.NetGainCompoundValue;
            result.LoanReinvestment.push_back(row);
        }
        // This must happen in years without a row too, or old interest would be charged again.
        before = now;
    }
}

}
