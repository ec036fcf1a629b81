/*
 * Asks for a range of days and pairs of plan and fund, and turns their stored prices into a line
 * chart. A pair travels as text such as "835:2": allPairs gives it as the key of the tree,
 * GraphChoice keeps it, and ReadGraph splits it again.
 */
#include "presentations/funds/FundValues.h"

using namespace entity;

namespace funds {
namespace {
// Each pair that has values, with its text.
const QString allPairs = R"(
    select cast(n.PlanInternalNo as text) || ':' || cast(n.FundInternalNo as text), cast(n.PlanInternalNo as text) || ' ' || f.Name
    from (select distinct PlanInternalNo, FundInternalNo from InsurancePlanNAV) as n join Fund as f on f.FundInternalNo = n.FundInternalNo
    order by n.PlanInternalNo, n.FundInternalNo)";
}

bool ChooseGraph(Screens& screens, GraphChoice& choice)
{
    bool chosen = false;
    Fields fields = RangeFields(choice.range);
    fields.push_back({"Select Plan & Fund to be shown in the NAV comparison Graph", "", Wide});
    fields.push_back({"Select All Plans", "pairs", Tree{{allPairs}}, Start{choice.pairs.join(',')}});
    // Writes to the caller's choice only after both checks, so a refused or cancelled dialog
    // leaves the former choice and `chosen` stays false.
    const auto take = [&](Row dialog) {
        const Period range = CheckedRange(dialog);
        Refuse(!dialog.Has("pairs"), "Select plan & fund to view the graph", "pairs");
        choice = {range, dialog.Text("pairs").split(',')};
        chosen = true;
    };
    screens.Fill({.name = "NAVGraphDetail", .caption = "NAV Graph Details", .save = take, .button = "&Show", .pages = {{"Main", fields}}});
    return chosen;
}

Chart ReadGraph(Database& db, const GraphChoice& choice)
{
    QHash<int, QString> fundNames;
    for (QSqlQuery funds = db.Run("select FundInternalNo, Name from Fund"); funds.next();)
        fundNames[funds.value(0).toInt()] = funds.value(1).toString();
    Chart chart{.kind = Chart::Lines, .axis = "NAV", .format = "#,0.0000", .fromZero = false, .showsLegend = false};
    QHash<std::pair<int, int>, int> seriesOf;
    QVariantList plans;
    for (const QString& pair : choice.pairs) {
        const int plan = pair.section(':', 0, 0).toInt(), fund = pair.section(':', 1).toInt();
        // Taken before the push, so the first pair gets 0, the index of its own series.
        seriesOf[{plan, fund}] = int(chart.series.size());
        chart.series.push_back({QString::number(plan) + ' ' + fundNames.value(fund)});
        plans << plan;
    }
    // Narrows by plan only, so funds of these plans that weren't chosen come along too; the lookup
    // gives -1 for them and they are skipped.
    RecordSet values(db, "select * from InsurancePlanNAV where Date between :from and :to and PlanInternalNo in (:plans) order by Date");
    values.Open({{"from", choice.range.StartDate}, {"to", choice.range.EndDate}, {"plans", plans}});
    for (const Row& value : values.Rows()) {
        const int series = seriesOf.value({value.Int("PlanInternalNo"), value.Int("FundInternalNo")}, -1);
        if (series < 0) continue;
        // Relies on the order by date: a new group begins whenever the date changes, and unsorted
        // rows would split a day into several groups. Days without prices get no group.
        if (chart.groups.empty() || chart.groups.back().date != value.Date("Date")) chart.groups.push_back({.date = value.Date("Date")});
        chart.groups.back().values.push_back({series, value.Amount("NAV")});
    }
    return chart;
}

}
