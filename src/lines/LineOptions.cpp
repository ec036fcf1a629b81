#include "lines/Checks.h"
#include "lines/LineGrid.h"
#include "lines/LinePrice.h"
#include "lines/options/PlanOptions.h"

// What the option dialog changes of an offered line.
namespace lines {
namespace {

// The part of the premium that is chosen in the option dialog.
Money PremiumForOptions(const PlanLine& line)
{
    Money part = line.ExtraPremium;
    if (line.Plan()->traits.ridersInPremium)
        for (const plans::TRider& rider : line.Riders) part += rider.RiderPremium;
    return part;
}

// Only what the user has changed is written, so that the figures of an old line never replace the plan's.
void StoreFunds(const PlanLine& line, const std::vector<PlanLine::Fund>& before)
{
    using Fund = PlanLine::Fund;
    if (line.Funds == before) return;
    RecordSet stored(Db(), "select * from PlanNAVReturn where PlanInternalNo = :plan", "PlanNAVReturn");
    stored.Open({{"plan", line.PlanInternalNo}});
    for (size_t i = 0; i < before.size(); ++i) {
        const Fund& fund = line.Funds[i];
        const Row row = stored.Find({{"FundInternalNo", fund.FundInternalNo}});
        if (!row) continue;
        for (const auto& [column, figure] : {std::pair{"NAV", &Fund::NAV},
                                             {"AnnualReturn", &Fund::AnnualReturn},
                                             {"AnnualReturn2", &Fund::AnnualReturn2},
                                             {"AnnualReturn3", &Fund::AnnualReturn3},
                                             {"AnnualReturn4", &Fund::AnnualReturn4}})
            if (fund.*figure != before[i].*figure) row[column] = fund.*figure;
        if (!std::ranges::equal(line.Funds, before, {}, &Fund::Selected, &Fund::Selected)) row["DefaultFund"] = fund.Selected;
    }
    Db().ApplyUpdatesInTransaction({&stored});
}
}

void EditOptions(const LineTable& table, Row row, Screens& screens)
{
    PlanLine line = table.Read(row);
    CheckPlan(line);
    if (table.people) line.People = table.people(row);
    if (line.Plan()->traits.unitLinked) line.Funds = FundsOf(line);
    const PlanLine before = line;
    if (!EditPlanOptions(line, screens)) return;
    StoreFunds(line, before.Funds);
    for (const PlanLine::Fund& fund : line.Funds)
        if (fund.Selected)
            std::tie(line.NAV, line.AnnualReturn, line.AnnualReturn2, line.AnnualReturn3, line.AnnualReturn4) =
                std::tie(fund.NAV, fund.AnnualReturn, fund.AnnualReturn2, fund.AnnualReturn3, fund.AnnualReturn4);
    if (line.SumAssured != before.SumAssured) SetSum(line, line.SumAssured);
    const bool hadRate = Price(before).has_value();
    if (!hadRate && line.Premium > 0) line.Premium += PremiumForOptions(line) - PremiumForOptions(before);    // It was typed.
    PriceAndStore(table, row, line, hadRate);
    if (line.ExtraPremium != before.ExtraPremium) row.In().Quietly([&] { row["ExtraOfYear"] = QVariant(); });    // Another one was typed.
}

void Reprice(const LineTable& table, Row row)
{
    if (const PlanLine line = table.Read(row); line.Plan()) PriceAndStore(table, row, line, HasRates(*line.Plan()));
}

}
