/*
 * Counts the tasks that sub-agents completed in one month and adds up their points, by week of the
 * month or by day of the week. Make reads one row per completed task, and Spread folds
 * neighbouring rows into lines with a slot for each period. This works only if the query sorts the
 * rows by the same things that Spread compares. The columns then read the slots by index, so the
 * list of period names must follow the numbering of the slots.
 */
#include "core/Codes.h"
#include "core/SubAgents.h"
#include "platform/system/Today.h"
#include "reports/common/Columns.h"
#include "reports/sales/Reports.h"

using namespace entity;

namespace reports {
namespace {

// The tasks of one type that a sub-agent completed, by week of the month or by day of the week.
struct Tasks : Row {
    std::array<int, 7> count{}, points{};
    int all = 0;
};

// Counts from 0 in blocks of seven days from the 1st: the 7th gives 0, the 8th gives 1, and the
// 29th to 31st give 4.
int WeekOf(Row day) { return (day.Date("Date").day() - 1) / 7; }

// A week-wise line is of a task, a day-wise line of a task on one date.
std::vector<Tasks> Spread(const std::vector<Row>& completed, bool byWeek)
{
    const auto key = [byWeek](Row day) {
        // By week the date is null for every row, so it separates nothing. Titles that differ only
        // in case share a line.
        return std::tuple(day.Int("SubAgencyInternalNo"), day.Text("Title").toLower(), byWeek ? QDate() : day.Date("Date"));
    };
    std::vector<Tasks> lines;
    for (const Row& task : completed) {
        // Looks at the last line only, so equal keys that are not adjacent would give two lines.
        if (lines.empty() || key(lines.back()) != key(task)) lines.push_back({task});
        // Qt numbers the days from Monday as 1 to Sunday as 7, which become slots 0 to 6.
        const auto slot = size_t(byWeek ? WeekOf(task) : task.Date("Date").dayOfWeek() - 1);
        ++lines.back().count[slot];
        lines.back().points[slot] += task.Int("Point");
        ++lines.back().all;
    }
    return lines;
}

Report Make(Row settings)
{
    const QDate first(settings.Int("year"), settings.Int("month"), 1);
    Refuse(!first.isValid(), "Year and Month cannot be blank", "year");
    const bool byWeek = settings.Text("order") == "W";
    Query query(settings);
    // The end is exclusive: for December the range runs from 1 December to before 1 January.
    query.In("s.SubAgencyInternalNo", "subAgencies").Where("c.Date >= :first and c.Date < :next", {{"first", first}, {"next", first.addMonths(1)}});
    const auto completed = query.Rows("select s.SubAgencyInternalNo, " + subAgentName +
                                      R"( as Name, c.Date, y.Title, y.Point from DailyTaskCompletedDetail as d
        join DailyTaskCompleted as c on c.DailyTaskCompletedInternalNo = d.DailyTaskCompletedInternalNo
        join TaskType as y on y.TaskTypeInternalNo = d.TaskTypeInternalNo
        join SubAgency as s on s.SubAgencyInternalNo = c.SubAgencyInternalNo {where} order by s.Name, s.SubAgencyInternalNo, )" +
                                      QString(byWeek ? "y.Title" : "c.Date, y.Title"));

    const QStringList periods = byWeek ? QStringList{"Week 1", "Week 2", "Week 3", "Week 4", "Week 5"}
                                       : QStringList{"Monday", "Tuesday", "Wednsday", "Thursday", "Friday", "Saturday", "Sunday"};
    std::vector<Column<Tasks>> columns{{"Agency Name", Of("Title")}};
    // The index is captured by value, as the columns are used after the loop. Only the points are
    // added up for the totals, not the number of tasks.
    for (size_t i = 0; i < size_t(periods.size()); ++i) {
        columns.push_back({periods[qsizetype(i)] + "|Task", [i](const Tasks& tasks) { return tasks.count[i]; }, rupeesOrBlank});
        columns.push_back({periods[qsizetype(i)] + "|Point", [i](const Tasks& tasks) { return tasks.points[i]; }, rupeesOrBlank, Add::EachRow});
    }
    columns.push_back({"Sum|Task", &Tasks::all});

    // Serves as both key and name of the inner group: the 31st has index 4 and gives "5th Week".
    const auto week = [](Row day) { return QStringList{"1st", "2nd", "3rd", "4th", "5th"}[WeekOf(day)] + " Week"; };
    std::vector<Group<Tasks>> groups{{.key = Of("SubAgencyInternalNo"),
                                      .caption = "Sub Agency",
                                      .name = TextOf("Name"),
                                      .total = byWeek ? "Total Points :" : "Grand Total :",
                                      .foot = Foot::Always,
                                      .keep = byWeek,
                                      .rule = true}};
    if (!byWeek) groups.push_back({.key = week, .caption = "Week", .name = week, .total = "Total Points :", .foot = Foot::Always, .keep = true});
    // The text in single quotes is literal in the date format, so March 2024 gives " Agency
    // Performance (March - 2024)".
    return ListReport((byWeek ? "Week Wise" : "Daily wise") + first.toString("' Agency Performance ('MMMM - yyyy')'"), byWeek ? Portrait : Landscape,
                      {MakeTable<Tasks>(Spread(completed, byWeek), columns, groups)});
}

}

Entity ActivitiesSummary()
{
    Codes months;
    // The codes of billMonths are ignored and its names numbered from 1. Make passes that number
    // to QDate as the month, so the names must be in calendar order from January.
    for (const auto& [name, code] : codes::billMonths) months.push_back({name, int(months.size()) + 1});
    const auto thisMonth = [](Row settings) {
        settings["year"] = Today().year();
        settings["month"] = Today().month();
    };
    const QString subAgents = "select s.SubAgencyInternalNo, " + subAgentName + " as Name from SubAgency as s order by s.Name, s.SubAgencyInternalNo";
    return {.name = "Activities Summary",
            .newRow = thisMonth,
            .pages = {{"Main",
                       {{"Option", "order", Codes{{"Week wise", "W"}, {"Day wise", "D"}}, Radio, Start{"W"}},
                        {"Year :", "year", Start{0}},
                        {"Month :", "month", months, Start{0}},
                        {"Select All Agency", "subAgencies", Tree{{subAgents}, "Others"}}}}},
            .report = Make};
}

}
