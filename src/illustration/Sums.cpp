/*
 * Adds the years of the lines up into the tables of the illustration. AddUpYears first lets new
 * annuities be bought with what other lines return, then sums all lines into result.Years, takes
 * the tax payer by payer and derives the net figures from both. Later steps read what earlier ones
 * wrote into the result, so their order matters. YearsByBeneficiary reads the finished tables of a
 * group and splits a year's return among those who get it.
 */
#include "core/Amounts.h"
#include "illustration/Steps.h"

namespace illustration {
namespace {

// Figures that may be summed over lines. Tax and net figures are left out, since they are worked
// out from the sums.
constexpr Money YearRow::*added[] = {&YearRow::NormalRiskCover,
                                     &YearRow::AccidentRiskCover,
                                     &YearRow::AnnualPremium,
                                     &YearRow::ServiceTax,
                                     &YearRow::ActualAnnualPremium,
                                     &YearRow::BoughtWithReturns,
                                     &YearRow::LicReturn,
                                     &YearRow::YlyAnnuity,
                                     &YearRow::LumpSumAmount,
                                     &YearRow::SurrenderValue,
                                     &YearRow::NewLoanAvailable,
                                     &YearRow::TotalLoanAvailable,
                                     &YearRow::JointCoverPrimary,
                                     &YearRow::JointCoverSpouse,
                                     &YearRow::JointCoverPrimaryThenSpouse,
                                     &YearRow::JointCoverSpouseThenPrimary,
                                     &YearRow::JointCoverBoth};

// The years of the lines that have one value in a field, or of all lines.
template<class Row> std::vector<Row> SumOf(const Illustration& result, int LineRow::*field = nullptr, int value = 0)
{
    std::vector<Row> rows;
    for (const LineRow& line : result.Lines) {
        if (field && line.*field != value) continue;
        // Rows are shared by all lines and counted from 0, so a line with FirstRow 3 adds its
        // first year to row 3.
        for (int index = line.FirstRow; const LineYear& year : line.Years) {
            Row& row = RowAt(rows, index++, result);
            for (const auto figure : added) row.*figure += year.*figure;
            row.LacksValues |= year.LacksValues;
            if (!year.GoalName.isEmpty()) row.GoalName += (row.GoalName.isEmpty() ? "" : ", ") + year.GoalName;
        }
    }
    return rows;
}

// What lines pay a proposer on a day, and no annuity has been bought with yet. The pensions of a year come bit by bit, and buy nothing.
Money InHandOn(QDate day, int proposer, const Illustration& result)
{
    Money paid;
    for (const LineRow& line : result.Lines)
        for (const LineYear& year : line.Years)
            if (line.ProposerInternalNo == proposer && year.Date == day) paid += year.LicReturn - year.YlyAnnuity - year.BoughtWithReturns;
    return paid;
}

// The first mode that applies wins. Only the last one caps the premium: 200 paid under a limit of
// 150 at 30 percent would save 45.
Money TaxSaved(const YearRow& paid, Money slab, const Options& options)
{
    if (options.KeyManMode) return RoundAmount(Percent(paid.AnnualPremium, options.CorporateIncomeTaxSlab));
    if (options.EmployerEmployeeIncomeTaxRule) return RoundAmount(Percent(paid.ActualAnnualPremium, slab));
    return options.IncludeTaxBenefit ? RoundAmount(Percent(std::min(paid.ActualAnnualPremium, DeductionLimit), slab)) : Money();
}

// Each proposer has his own slab and his own limit.
void AddTaxes(Illustration& result, const Options& options)
{
    for (const LineRow& line : result.Lines) {
        const auto known = std::ranges::find(result.Payers, line.ProposerInternalNo, &Payer::ProposerInternalNo);
        Payer& payer = known != result.Payers.end() ? *known : result.Payers.emplace_back(Payer{line.ProposerInternalNo});
        // A proposer whose lines carry different slabs is taxed at the highest, so 10 and 30 give
        // 30.
        payer.IncomeTaxSlab = std::max(payer.IncomeTaxSlab, line.IncomeTaxSlab);
    }
    for (Payer& payer : result.Payers) {
        payer.Years = SumOf<YearRow>(result, &LineRow::ProposerInternalNo, payer.ProposerInternalNo);
        const Money taxed = options.KeyManMode ? options.CorporateIncomeTaxSlab : payer.IncomeTaxSlab;
        // Both tables start at row 0, and a payer's can't be longer than that of all lines, so one
        // index serves both.
        for (size_t i = 0; i < payer.Years.size(); ++i) {
            YearRow& own = payer.Years[i];
            result.Years[i].TaxSaved += own.TaxSaved = TaxSaved(own, payer.IncomeTaxSlab, options);
            result.Years[i].SurrenderValueAfterTax += RoundAmount(Percent(own.SurrenderValue, 100 - taxed));
        }
    }
}

// A holder's table has only the years in which something happens to him.
void AddHolders(Illustration& result)
{
    QSet<int> done;
    for (const LineRow& line : result.Lines) {
        if (done.contains(line.HolderInternalNo)) continue;
        done << line.HolderInternalNo;
        std::vector<HolderYear> years = SumOf<HolderYear>(result, &LineRow::HolderInternalNo, line.HolderInternalNo);
        // Quiet years are cut at both ends but stay in between: 0, 5, 0, 7, 0 leaves 5, 0, 7.
        const auto happens = [](const YearRow& y) { return y.NormalRiskCover + y.AccidentRiskCover + y.AnnualPremium + y.LicReturn != 0; };
        while (!years.empty() && !happens(years.back())) years.pop_back();
        for (auto year = std::ranges::find_if(years, happens); year != years.end(); ++year) {
            year->HolderInternalNo = line.HolderInternalNo;
            year->HolderName = line.HolderName;
            // Counted from the holder's first line: entry at 40 on row 3 gives 40 in Year 4, and
            // 38 in Year 2 if another line of his began earlier.
            year->Age = line.EntryAge + year->Year - 1 - line.FirstRow;
            result.HolderYears.push_back(*year);
        }
    }
}

}

void AddUpYears(Illustration& result, const Options& options)
{
    // What one annuity takes is no longer in hand for the next: of 100 returned that day, two that
    // cost 70 get 70 and 30. It must come before the sums, which include it.
    for (LineRow& line : result.Lines)
        if (!line.IsPrevious && line.plan->IsAnnuity() && line.Mode == "P" && !line.Years.empty())
            line.Years[0].BoughtWithReturns = std::min(line.Years[0].AnnualPremium, InHandOn(line.DOC, line.ProposerInternalNo, result));
    result.Years = SumOf<YearRow>(result);
    AddTaxes(result, options);
    Money total;
    for (YearRow& year : result.Years) {
        year.NetPremium = year.AnnualPremium - year.TaxSaved;
        year.TotalNetPremium = total += year.NetPremium;
        // At most one of these two is above zero: 500 returned against a premium of 800 leaves no
        // cash and 300 to pay. Tax saved doesn't count here.
        year.CashInHand = std::max(year.LicReturn - year.AnnualPremium, Money());
        year.NetPremiumPaid = std::max(year.AnnualPremium - year.LicReturn, Money());
        if (year.Age >= options.BenefitStartAge) year.NetCashInHand = year.CashInHand;
    }
    if (result.IsGroup) AddHolders(result);
}

std::vector<YearRow> YearsByBeneficiary(const Illustration& group)
{
    if (!group.IsGroup) return group.Years;
    std::vector<YearRow> rows;
    for (const YearRow& year : group.Years) {
        rows.push_back(year);
        // Zero also marks the row as free for the first beneficiary.
        rows.back().LicReturn = 0;
        for (const HolderYear& own : group.HolderYears) {
            if (own.Year != year.Year || own.LicReturn <= 0) continue;
            // Further beneficiaries get a row without premiums or cover, so that these don't
            // appear twice. Returns of 500 and 300 give the full row with 500 and a bare one with
            // 300.
            if (rows.back().LicReturn > 0) rows.push_back({.Date = year.Date, .Year = year.Year, .Age = year.Age});
            rows.back().LicReturn = own.LicReturn;
            rows.back().GoalName = own.HolderName;
        }
    }
    return rows;
}

}
