#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "reports/common/Columns.h"
#include "reports/sales/AgencyYears.h"
#include "reports/sales/Reports.h"

using namespace entity;

namespace reports {
namespace {

// What is measured: its caption, its column in TargetDetail, and what an agency completed of it.
struct Measure {
    const char *caption, *target;
    Money (*completed)(const AgencyYear&);
};
constexpr Measure measures[] = {{"Sum Assured", "SA", [](const AgencyYear& year) { return year.TotalSumAssured; }},
                                {"Policy(s)", "Policy", [](const AgencyYear& year) { return Money(year.NoOfPolicy); }},
                                {"Live(s)", "Lives", [](const AgencyYear& year) { return Money(year.NoOfLives); }},
                                {"Premium", "Premium", [](const AgencyYear& year) { return year.TotalPremium; }},
                                {"1st Yr Comm.", "FirstYearCommission", [](const AgencyYear& year) { return year.SumComm1; }},
                                {"Renewal Comm.", "RenewalCommission", [](const AgencyYear& year) { return year.SumComm2; }}};

// An agency with its targets and its year.
struct Line : Row {
    AgencyYear year;
    bool HasDone(const Measure& measure) const { return measure.completed(year) != 0; }
};

constexpr auto sql = R"(select g.AgencyInternalNo, g.AgencyName, goal.* from Agency as g
    left join (select d.AgencyInternalNo as Agency, sum(SA) as SA, sum(Policy) as Policy, sum(Lives) as Lives, sum(Premium) as Premium,
            sum(FirstYearCommission) as FirstYearCommission, sum(RenewalCommission) as RenewalCommission
        from TargetDetail as d join Target as t on t.TargetInternalNo = d.TargetInternalNo
        where t.StartDate between :from and :to group by d.AgencyInternalNo) as goal on goal.Agency = g.AgencyInternalNo
    {where} order by g.AgencyName, g.AgencyInternalNo)";

Report Make(Row settings)
{
    RequireYear(settings);
    const int year = settings.Int("year");
    Query query(settings);
    query.Only("g.AgencyInternalNo", "agencies");
    std::map<int, AgencyYear> completed = AgenciesIn(Db(), year);
    std::vector<Line> lines;
    for (const Row& agency : query.Rows(sql, {{"from", QDate(year, 4, 1)}, {"to", QDate(year + 1, 3, 31)}})) {
        const Line line{agency, completed[agency.Int("AgencyInternalNo")]};
        if (agency.Has("Agency") || std::ranges::any_of(measures, [&](const Measure& measure) { return line.HasDone(measure); }))
            lines.push_back(line);
    }
    std::ranges::stable_sort(lines, std::greater(), [&](const Line& line) { return measures[settings.Int("order")].completed(line.year); });

    std::vector<Column<Line>> columns{{"Agency Name", [](const Line& line) { return line.Text("AgencyName").left(30); }}};
    for (const Measure& measure : measures) {
        const QString common = measure.caption;
        columns.push_back({common + "|Target", [=](const Line& line) { return Normal(Type::Money, line.Value(measure.target)).value<Money>(); },
                           rupees, Add::EachRow});
        columns.push_back({common + "|Completed",
                           [=](const Line& line) { return line.HasDone(measure) ? Cell(measure.completed(line.year)) : Cell(); }, rupees,
                           Add::EachRow});
    }
    return ListReport(QString("Target Vs Completed (%1-%2)").arg(year).arg(year + 1), Landscape, {MakeTable<Line>(lines, columns, {}, "Total")});
}

}

Entity TargetVsCompleted()
{
    Codes orders;
    for (const Measure& measure : measures) orders.push_back({measure.caption, int(orders.size())});
    std::swap(orders[1], orders[2]);    // The choice offers lives before policies, unlike the columns.
    return {.name = "Target Vs Completed",
            .caption = "Target Vs Completed",
            .newRow = [](Row settings) { settings["year"] = GetFinancialYear(Today()).StartDate.year(); },
            .rules = {{{"year"}, [](Row settings) { settings["end"] = settings.Int("year") + 1; }}},
            .pages =
                {{"Main",
                  {{"Year :", "year", Start{0}}, {"to", "end", ReadOnly, Start{0}}, {"Sorted By", "order", orders, Radio, Start{0}}, AllAgencies()}}},
            .report = Make};
}

}
