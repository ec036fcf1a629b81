#include "core/Amounts.h"
#include "illustration/Steps.h"

namespace illustration {
namespace {

constexpr Money usualLoanInterest = 9.5;    // For a loan that outlives its policy.

// One attempt to pay the premiums from returns and loans, with loans from a certain year on.
class Pass {
public:
    Pass(const Illustration& result, const Options& options, int& firstLoanYear)
        : result(result), options(options), firstLoanYear(firstLoanYear), loans(result.Lines.size())
    {
        for (const YearRow& year : result.Years) rows.push_back({year.Date, year.AnnualPremium});
    }

    // False: the holder would have to pay again after he had stopped, or would lose a policy.
    bool Run()
    {
        bool hasStoppedPaying = false;
        const int first = FirstNewRow(result);
        for (year = first; year < int(rows.size()); ++year) {
            BreakEvenRow& row = rows[size_t(year)];
            AddLiability(row);
            RepayFromReturns(row);
            if (OwesMoreThanItIsWorth()) return false;
            UseInvestment(row);
            const bool wasInDebt = std::ranges::any_of(loans, [](Money loan) { return loan > 0; });
            if (options.Loan) TakeLoans(row);
            row.PaymentSelf = row.LoanRequired - row.LoanTaken;
            if (row.PaymentSelf > 0 && (hasStoppedPaying || (wasInDebt && !options.TakeLoanWhenAvailable))) return false;
            hasStoppedPaying |= row.PaymentSelf == 0 && year >= firstLoanYear;
        }
        rows.erase(rows.begin(), rows.begin() + first);    // What is over can't be paid otherwise any more.
        return true;
    }

    std::vector<BreakEvenRow> rows;
    Money investment;

private:
    const LineYear* YearOf(size_t line) const
    {
        const LineRow& row = result.Lines[line];
        const int index = year - row.FirstRow;
        return index >= 0 && index < int(row.Years.size()) ? &row.Years[size_t(index)] : nullptr;
    }
    Money InterestOf(size_t line) const
    {
        return RoundAmount(Percent(loans[line], YearOf(line) ? YearOf(line)->LoanInterestRate : usualLoanInterest));
    }

    void AddLiability(BreakEvenRow& row) const
    {
        for (size_t line = 0; line < loans.size(); ++line) row.InterestOnPrevLoan += InterestOf(line);
        row.TotalLiability = row.InterestOnPrevLoan + row.AnnualPremium;
        row.NetPremium = options.KeyManMode ? row.TotalLiability : row.AnnualPremium;
        if (options.KeyManMode) row.TotalLiability -= RoundAmount(Percent(row.TotalLiability, options.CorporateIncomeTaxSlab));
    }

    // The insurer takes a policy's loan and its interest from what that policy pays.
    void RepayFromReturns(BreakEvenRow& row)
    {
        for (size_t index = 0; index < loans.size(); ++index) {
            if (!YearOf(index) || YearOf(index)->BenefitDue <= 0) continue;
            const LineRow& line = result.Lines[index];
            const Money interest = InterestOf(index), net = YearOf(index)->BenefitDue - interest - loans[index];
            row.TotalLiability = std::max(row.TotalLiability - interest, Money());
            loans[index] = std::max(-net, Money());
            if (net <= 0) continue;
            if (line.MaturityInstallment && year == line.FirstRow + line.Term)
                SpreadOverYears(line, net);
            else
                row.NetLicReturn += net;
        }
    }

    // Where payouts don't even pay the interest of a loan, that grows until the insurer ends the policy. Nothing is left of one that was surrendered.
    bool OwesMoreThanItIsWorth() const
    {
        for (size_t index = 0; index < loans.size(); ++index) {
            const LineRow& line = result.Lines[index];
            const LineYear* now = YearOf(index);
            if (!now || now->LacksValues) continue;
            const bool isSold = IsSurrendered(line) && now->Year > line.SurrenderAtAge - line.EntryAge;
            if (loans[index] > (isSold ? Money() : now->SurrenderValue)) return true;
        }
        return false;
    }

    // A loan takes the same share of each instalment. Cover that is surrendered on the day of the maturity is paid for at once. What else the line
    // pays in a later year is counted in that year.
    void SpreadOverYears(const LineRow& line, Money maturity)
    {
        const Money whole = line.Years[size_t(line.Term)].BenefitDue;
        const size_t years = size_t(line.InstallmentPeriod + (line.InstallmentOption != "A")), end = std::min(rows.size(), size_t(year) + years);
        for (size_t i = size_t(year); i < end; ++i) {
            const LineYear& paid = line.Years[i - size_t(line.FirstRow)];
            const Money due = i == size_t(year) ? paid.LicReturn : paid.LicReturn - paid.BenefitDue;
            rows[i].NetLicReturn += RoundAmount(Money::MulDiv(due, maturity, whole));
        }
    }

    void UseInvestment(BreakEvenRow& row)
    {
        const Money before = investment;
        row.InterestEarned = RoundAmount(Percent(investment, options.ReturnReinvestmentRate));
        const Money interestUsed = options.SurvivalInterest ? std::min(row.InterestEarned, row.TotalLiability) : Money();
        investment += row.NetLicReturn;
        row.LoanRequired = row.TotalLiability - interestUsed;
        if (options.Survival) {
            const Money used = std::min(investment, row.LoanRequired);
            investment -= used;
            row.LoanRequired -= used;
        }
        row.Surplus = row.InterestEarned - interestUsed;
        row.CompoundValue = Compounded(row.Surplus, options.ReturnReinvestmentRate, row.Date, result.ReportUpto);
        row.NetLicReturnSaving = investment - before - interestUsed;
    }

    void TakeLoans(BreakEvenRow& row)
    {
        for (size_t line = 0; line < loans.size(); ++line)
            if (YearOf(line)) row.LoanAvailable += YearOf(line)->TotalLoanAvailable - loans[line];
        if (row.LoanAvailable > 0 && firstLoanYear == 0) firstLoanYear = year;
        if (year < firstLoanYear || (!options.TakeLoanWhenAvailable && row.LoanRequired > row.LoanAvailable)) return;
        for (size_t line = 0; line < loans.size(); ++line) {
            if (!YearOf(line)) continue;
            const Money available = std::max(YearOf(line)->TotalLoanAvailable - loans[line], Money());
            const Money taken = std::min({available, YearOf(line)->AnnualPremium + InterestOf(line), row.LoanRequired - row.LoanTaken});
            row.LoanTaken += taken;
            loans[line] += taken;
        }
    }

    const Illustration& result;
    const Options& options;
    int& firstLoanYear;          // If it is 0, the pass sets it to the first year in which a loan can be had.
    std::vector<Money> loans;    // Outstanding, by line.
    int year = 0;
};

}

// Loans begin ever later, until the holder never has to pay again once he has stopped.
void FindBreakEven(Illustration& result, const Options& options)
{
    const int from = options.BreakEvenFromYear;
    for (int firstLoanYear = from ? from + FirstNewRow(result) : 0; firstLoanYear <= int(result.Years.size()); ++firstLoanYear) {
        Pass pass(result, options, firstLoanYear);
        if (!pass.Run()) continue;
        result.BreakEven = std::move(pass.rows);
        result.BreakEvenInvestment = pass.investment;
        return;
    }
}

}
