/*
 * Sets the targets of a financial year against what the agencies completed, in six measures. The
 * measures table drives the report: its order gives the sort codes and the columns, and its names
 * have to match those that the query returns. Make runs the query, sorts the agencies by the
 * completed figure of the chosen measure and builds two columns per measure. The entity at the end
 * supplies the year, the agencies and the sort order.
 */
#include "core/PaidPremiums.h"
#include "core/PolicyPeriods.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "reports/common/Columns.h"
#include "reports/sales/Reports.h"

using namespace entity;

namespace reports {
namespace {

// What is measured: its caption, and its columns in the query for the target and for what was completed.
struct Measure {
    const char *caption, *target, *completed;
};
constexpr Measure measures[] = {{"Sum Assured", "SA", "SumAssured"},
                                {"Policy(s)", "Policy", "NoOfPolicy"},
                                {"Live(s)", "Lives", "NoOfLives"},
                                {"Premium", "Premium", "PremiumAmount"},
                                {"1st Yr Comm.", "FirstYearCommission", "SumComm1"},
                                {"Renewal Comm.", "RenewalCommission", "SumComm2"}};

// Each derived table is summed by agency before it is joined, and so has at most one row per
// agency; joining the details directly would multiply the sums. The left joins keep an agency that
// has a target but no sales, or the reverse. Each table goes by its own date: the target's start,
// the policy's transaction, the payment and the commission's due date. Commission due 11 months
// after the policy's date is first year, at 12 months it is renewal.
const QString sql = R"(select g.AgencyName, goal.SA, goal.Policy, goal.Lives, goal.Premium, goal.FirstYearCommission, goal.RenewalCommission,
        sold.SumAssured, sold.NoOfPolicy, sold.NoOfLives, paid.PremiumAmount, billed.SumComm1, billed.SumComm2
    from Agency as g
    left join (select d.AgencyInternalNo, sum(SA) as SA, sum(Policy) as Policy, sum(Lives) as Lives, sum(Premium) as Premium,
            sum(FirstYearCommission) as FirstYearCommission, sum(RenewalCommission) as RenewalCommission
        from TargetDetail as d join Target as t on t.TargetInternalNo = d.TargetInternalNo
        where t.StartDate between :from and :to group by d.AgencyInternalNo) as goal on goal.AgencyInternalNo = g.AgencyInternalNo
    left join (select AgencyInternalNo, sum()" +
                    AsSold("SumAssured") +
                    R"() as SumAssured, count(PolicyNo) as NoOfPolicy, count(distinct HolderInternalNo) as NoOfLives
        from PolicyProposal as p join InsuranceTransaction on TransactionInternalNo = PolicyPropInternalNo
        where Date between :from and :to group by AgencyInternalNo) as sold on sold.AgencyInternalNo = g.AgencyInternalNo
    left join (select p.AgencyInternalNo, sum(d.PremiumAmount) as PremiumAmount
        from )" + Payments() +
                    R"( as d join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo
        where d.PaidOn between :from and :to group by p.AgencyInternalNo) as paid on paid.AgencyInternalNo = g.AgencyInternalNo
    left join (select m.AgencyInternalNo, sum(case when MonthsBetween(t.Date, d.DueDate) < 12 then d.CommissionAmount else 0 end) as SumComm1,
            sum(case when MonthsBetween(t.Date, d.DueDate) < 12 then 0 else d.CommissionAmount end) as SumComm2
        from CommissionDetail as d join Commission as m on m.CommissionInternalNo = d.CommissionInternalNo
        join InsuranceTransaction as t on t.TransactionInternalNo = d.PolicyPropInternalNo
        where d.DueDate between :from and :to group by m.AgencyInternalNo) as billed on billed.AgencyInternalNo = g.AgencyInternalNo
    {where} order by g.AgencyName)";

Report Make(Row settings)
{
    // Has to come first, as both dates of the query are derived from the year.
    RequireYear(settings);
    const int year = settings.Int("year");
    Query query(settings);
    // An agency that is missing from all four derived tables has nothing to show and is dropped.
    query.Only("g.AgencyInternalNo", "agencies")
        .Where("coalesce(goal.AgencyInternalNo, sold.AgencyInternalNo, paid.AgencyInternalNo, billed.AgencyInternalNo) is not null");
    // Year 2024 runs from 1 April 2024 to 31 March 2025, and between includes both days.
    std::vector<Row> agencies = query.Rows(sql, {{"from", QDate(year, 4, 1)}, {"to", QDate(year + 1, 3, 31)}});
    // Brings sums and counts to one type, so that the sort and the columns can treat all measures
    // alike.
    const auto amount = [](Row agency, const char* column) { return Normal(Type::Money, agency.Value(column)).value<Money>(); };
    // Highest first. The sort is stable, so agencies with equal figures keep the query's order by
    // name.
    std::ranges::stable_sort(agencies, std::greater(), [&](Row agency) { return amount(agency, measures[settings.Int("order")].completed); });

    std::vector<Column<Row>> columns{{"Agency Name", [](Row agency) { return agency.Text("AgencyName").left(30); }}};
    for (const Measure& measure : measures) {
        const QString common = measure.caption;
        columns.push_back({common + "|Target", [=](Row agency) { return amount(agency, measure.target); }, rupees, Add::EachRow});
        // A null figure leaves the cell empty, which tells it from a real 0. The target column
        // passes through amount in either case.
        columns.push_back({common + "|Completed",
                           [=](Row agency) { return agency.Value(measure.completed).isNull() ? Cell() : Cell(amount(agency, measure.completed)); },
                           rupees, Add::EachRow});
    }
    return ListReport(QString("Target Vs Completed (%1-%2)").arg(year).arg(year + 1), Landscape, {MakeTable<Row>(agencies, columns, {}, "Total")});
}

}

Entity TargetVsCompleted()
{
    Codes orders;
    // The size is read before the push, so the codes run from 0 and equal the positions in
    // measures.
    for (const Measure& measure : measures) orders.push_back({measure.caption, int(orders.size())});
    // Caption and code move together: the second choice becomes Live(s) with code 2, which still
    // finds its measure in Make.
    std::swap(orders[1], orders[2]);    // The choice offers lives before policies, unlike the columns.
    // The end year is there to be seen: 2024 shows 2025 beside it, but Make works from the year
    // alone.
    return {.name = "Target Vs Completed",
            .newRow = [](Row settings) { settings["year"] = GetFinancialYear(Today()).StartDate.year(); },
            .rules = {{{"year"}, [](Row settings) { settings["end"] = settings.Int("year") + 1; }}},
            .pages =
                {{"Main",
                  {{"Year :", "year", Start{0}}, {"to", "end", ReadOnly, Start{0}}, {"Sorted By", "order", orders, Radio, Start{0}}, AllAgencies()}}},
            .report = Make};
}

}
