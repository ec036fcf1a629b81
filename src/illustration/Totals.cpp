#include "core/Yields.h"
#include "illustration/Steps.h"

namespace illustration {
namespace {

// A company pays tax on what a policy on its key person returns.
Money AfterTax(Money received, const Options& options)
{
    return options.KeyManMode ? received - RoundAmount(Percent(received, options.CorporateIncomeTaxSlab)) : received;
}

Money NetFlow(const YearRow& year, bool withTaxSaved, const Options& options)
{
    return AfterTax(year.LicReturn, options) - (withTaxSaved || options.KeyManMode ? year.NetPremium : year.AnnualPremium);
}

// Its amount at vesting can stand for its annuities, unless the client surrenders it or gets the price back besides.
// A fund that the insurer holds buys its annuity earlier, so the annuities count themselves.
bool YieldsAtVesting(const LineRow& line, const Options& options)
{
    const bool isHeld = line.plan->traits.switches.FVestingByAge && StopsEarly(line);
    return options.NCOForYield && line.VestingAmount > 0 && line.SAForBreakup == 0 && !isHeld;
}

Figure Yield(const Illustration& result, bool withTaxSaved, const Options& options)
{
    std::vector<Money> flows;
    for (const YearRow& year : result.Years) flows.push_back(NetFlow(year, withTaxSaved, options));
    for (const LineRow& line : result.Lines) {
        const auto vesting = size_t(line.FirstRow + line.Term);
        if (!YieldsAtVesting(line, options) || vesting >= flows.size()) continue;
        flows[vesting] += line.VestingAmount;
        for (auto row = size_t(line.FirstRow); const LineYear& year : line.Years) flows[row++] -= year.YlyAnnuity;
    }
    return InternalRateOfReturn(flows, 2);
}

// The claim is paid at the end of the year of death.
void FillYieldsOnDeath(Illustration& result, const Options& options)
{
    std::vector<Money> flows;
    Money guess = 100;
    for (YearRow& year : result.Years) {
        flows.push_back(NetFlow(year, false, options));
        if (year.NormalRiskCover <= 0) continue;
        flows.push_back(AfterTax(year.NormalRiskCover, options));
        year.YieldOnRiskCover = InternalRateOfReturn(flows, guess);
        guess = year.YieldOnRiskCover.value_or(guess);
        flows.pop_back();
    }
}

}

void FillTotals(Illustration& result, const Options& options)
{
    const int past = FirstNewRow(result);
    for (const YearRow& year : result.Years) {
        const bool isOver = year.Year <= past;    // Its cover can't be had any more, and its returns are spent.
        if (!isOver) result.MaxNormalRiskCover = std::max(result.MaxNormalRiskCover, year.NormalRiskCover);
        if (!isOver) result.MaxAccidentRiskCover = std::max(result.MaxAccidentRiskCover, year.AccidentRiskCover);
        result.TotalPremiumPaid += year.AnnualPremium;
        result.TotalTaxSaved += year.TaxSaved;
        result.TotalReturn += year.LicReturn;
        result.ReturnsSpent += isOver ? year.LicReturn : year.BoughtWithReturns;
    }
    for (const LineRow& line : result.Lines) result.TotalVestingAmount += line.VestingAmount;
    result.YieldWithoutTaxBenefit = Yield(result, false, options);
    if (!options.KeyManMode) result.YieldWithTaxBenefit = Yield(result, true, options);
    if (options.YieldOnDeath) FillYieldsOnDeath(result, options);
    result.MaturityBreakup = MaturityBreakup(result);
}

Figure YieldOf(const std::vector<ScenarioRow>& rows, int scenario)
{
    std::vector<Money> flows;
    for (const ScenarioRow& row : rows) flows.push_back(row.Cases[size_t(scenario)].Return - row.Cases[size_t(scenario)].Premium);
    return InternalRateOfReturn(flows, 2);
}

}
