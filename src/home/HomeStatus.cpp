/*
 * Works out one home page list that turns into detail rows, a graph or a table of targets, as its
 * first choice says. HomeView asks ShowChart first, then TargetTable, and has ReadDetail fill the
 * rows only when both return nothing. The detail rows and the yearly graphs share the figures of
 * Performance, while the monthly and the status graphs query the policies through
 * policiesOfAgency. AgencyOf gives them the chosen agency, with 0 for all agencies.
 */
#include "core/Agencies.h"
#include "core/Codes.h"
#include "core/PolicyPeriods.h"
#include "home/HomeList.h"
#include "platform/data/Show.h"
#include "platform/print/Chart.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "reports/sales/AgencyYears.h"
#include "reports/sales/TdmAgencyPerformance.h"
#include <span>

using namespace entity;

// How the agencies are doing: figures of the last seven years, graphs, and how they stand against their targets.

namespace {
// Only MonthlyChart counts with this; Title has its 7 in the text, so the two must change
// together.
constexpr int years = 7;
// These numbers are kept as the user's setting, so giving a view another one would open a
// different view for whoever had chosen it. They must stay below firstTargetGroup.
enum View { Detail, Policies, Sums, Statuses, MonthlyPolicies, MonthlySums };
const QColor policyColour{0xEF, 0xD9, 0x94}, lifeColour{0xB3, 0x00, 0x59}, sumColour{0x4B, 0x9A, 0xB4}, firstColour{0xC8, 0xDF, 0xB7},
    laterColour{0xFF, 0xB3, 0xB3};
// The order counts: the charts hand over their values by position, policies before lives, and sum
// assured before the two commissions.
const std::vector<Chart::Series> counts{{"No Of Policy(s)", policyColour}, {"No Of Live(s)", lifeColour}},
    amounts{{"Total Sum Assured", sumColour}, {"Commission(1Yr)", firstColour, true}, {"Commission Consecutive Yr", laterColour, true}};

// What the bills paid on the premiums of the first year, and on the others.
const QString commission = "sum(case when MonthsBetween(t.Date, d.DueDate) < 12 then d.CommissionAmount else 0.0 end) as SumComm1, "
                           "sum(case when MonthsBetween(t.Date, d.DueDate) < 12 then 0.0 else d.CommissionAmount end) as SumComm2";

// The views from this number on are those of target groups; it is added to the group's key.
constexpr int firstTargetGroup = 100;

int AgencyOf(const HomeChosen& chosen) { return chosen["Agency StatusSelAgent"].toInt(); }
// View 103 is target group 3, while view 2 gives max(0, 2 - 100) = 0, which means no target group.
// So a group's key must be above 0.
int TargetGroupOf(const HomeChosen& chosen) { return std::max(0, chosen["Agency Status"].toInt() - firstTargetGroup); }

std::vector<reports::AgencyYear> Performance(Database& db, const HomeChosen& chosen)
{
    // The tick stands for agency years, but the argument asks for the opposite, hence the
    // negation.
    return reports::spAgencyPerformance(db, AgencyOf(chosen), !chosen["Agency StatusOrder"].toBool());
}

// Fills the rows one by one, as the list has no query of its own. The names used here must be
// among those in `extra` of AgencyStatusList, which gives them their types.
void ReadDetail(RecordSet& set, const HomeChosen& chosen)
{
    set.Open();
    for (const reports::AgencyYear& year : Performance(set.Base(), chosen)) {
        const Row row =
            set.Add({{"YearNo", year.YearNo}, {"AgencyName", year.AgencyName}, {"NoOfLives", year.NoOfLives}, {"NoOfPolicy", year.NoOfPolicy}});
        row["TotalSumAssured"] = year.TotalSumAssured;
        row["TotalPremium"] = year.TotalPremium;
        row["FPI"] = year.FPI;
        row["SumComm1"] = year.SumComm1;
        row["SumComm2"] = year.SumComm2;
    }
}

// Each target of the group has a pair of columns.
std::optional<HomeTable> TargetTable(Database& db, const HomeChosen& chosen)
{
    if (!TargetGroupOf(chosen)) return {};
    const reports::TdmAgencyPerformance performance(TargetGroupOf(chosen), AgencyOf(chosen));
    HomeTable table{std::make_unique<RecordSet>(db, QString()),
                    {{"Agency", "AgencyName", ReadOnly},
                     {"Year", "Duration", ReadOnly},
                     {"S.No", "Sno"},
                     {"Criteria", "CriteriaFullName", ReadOnly},
                     {"Complete", "Complete", Format{"#,0"}}},
                    QStringList{performance.PendingHint, performance.MissingRates}.join('\n').trimmed()};
    performance.FillTargetAchievement(*table.set);
    // The key ties a column to its value: target 4 reads Target4 and Status4 from the rows that
    // FillTargetAchievement has filled. Two targets with the same title therefore stay apart.
    for (const auto& [key, title] : performance.targets) {
        const QString number = QString::number(key);
        table.columns.push_back({title + "|Target", "Target" + number, Format{"#,0"}});
        table.columns.push_back({title + "|Met", "Status" + number, ReadOnly});
    }
    return table;
}

// ---- graphs: all agencies on show together

// A life that is insured through several agencies is one life here, so the bar can be lower than the sum of the agencies' lines.
Chart YearlyChart(const std::vector<reports::AgencyYear>& rows, bool sums)
{
    Chart chart{.series = sums ? amounts : counts};
    bool hasSeveral = false;
    // Each pass takes the run of rows with one year, from `first` up to `end`. For 2021, 2021,
    // 2022 the first run has two rows and sets hasSeveral, the second has one. Rows of a year must
    // stand next to each other, otherwise that year gets several groups of bars.
    for (auto first = rows.begin(), end = first; first != rows.end(); first = end) {
        end = std::find_if(first, rows.end(), [&](const reports::AgencyYear& year) { return year.YearNo != first->YearNo; });
        hasSeveral |= end - first > 1;
        reports::AgencyYear all;
        for (const reports::AgencyYear& year : std::span(first, end)) {
            // Merging the sets is what counts a life once: agencies with 10 and 8 lives, 3 of them
            // shared, give 15. Adding up NoOfLives would give 18.
            all.Lives.insert(year.Lives.begin(), year.Lives.end());
            all.NoOfPolicy += year.NoOfPolicy;
            all.TotalSumAssured += year.TotalSumAssured;
            all.SumComm1 += year.SumComm1;
            all.SumComm2 += year.SumComm2;
        }
        if (sums)
            chart.Add(first->YearNo, {all.TotalSumAssured, all.SumComm1, all.SumComm2});
        else
            chart.Add(first->YearNo, {all.NoOfPolicy, all.Lives.size()});
    }
    if (!sums && hasSeveral) chart.title = Tr("A life that is insured through several agencies counts once");
    return chart;
}

// Begins and ends with a space, so that a select list can stand before it and further clauses
// after it. Whoever uses it must bind :agency, where 0 lets all agencies through. The inner join
// leaves out policies without an agency, and those of 'Others'.
const QString policiesOfAgency = " from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                                 "join Agency a on a.AgencyInternalNo = p.AgencyInternalNo and a.AgencyName <> 'Others' "
                                 "and (:agency = 0 or a.AgencyInternalNo = :agency) ";

// Last month, this one and the next, each over the years: first what the first series counts, then the second and so on.
Chart MonthlyChart(Database& db, int agency, bool sums)
{
    // On 15 May 2024 `from` is 1 May 2017. The first of a month exists in every year, which 29
    // February doesn't.
    const QDate today = Today(), from(today.year() - years, today.month(), 1);
    // The remainder numbers the months from last month on: in January, December gives (12 - 1 +
    // 13) % 12 = 0, January 1 and February 2, and the others 3 or more. The same term sorts, so
    // December comes before January. Commissions are summed per policy before the join, since
    // joining the single bills would count a policy and its sum assured once for each bill. The
    // left join keeps policies without any commission.
    RecordSet months(db, "select YearOf(t.Date) as Year, MonthOf(t.Date) as MonthNo, count(p.PolicyNo) as NoOfPolicy, "
                         "count(distinct p.HolderInternalNo) as NoOfLives, sum(" +
                             AsSold("SumAssured") +
                             ") as SumAssured, sum(c.SumComm1) as SumComm1, "
                             "sum(c.SumComm2) as SumComm2" +
                             policiesOfAgency + "left join (select d.PolicyPropInternalNo, " + commission +
                             " from CommissionDetail d join InsuranceTransaction t "
                             "on t.TransactionInternalNo = d.PolicyPropInternalNo group by d.PolicyPropInternalNo) c "
                             "on c.PolicyPropInternalNo = p.PolicyPropInternalNo where t.Date >= :from and (MonthOf(t.Date) - :month + 13) % 12 < 3 "
                             "group by YearOf(t.Date), MonthOf(t.Date) order by (min(MonthOf(t.Date)) - :month + 13) % 12, 1");
    months.Open({{"agency", agency}, {"from", from}, {"month", today.month()}});

    Chart chart{.series = sums ? amounts : counts};
    const QStringList columns = sums ? QStringList{"SumAssured", "SumComm1", "SumComm2"} : QStringList{"NoOfPolicy", "NoOfLives"};
    for (int series = 0; series < columns.size(); ++series)
        for (int i = 0; i < months.Count(); ++i) {
            const Row row = months.At(i);
            const QDate month(row.Int("Year"), row.Int("MonthNo"), 1);
            // An empty group is a gap, put before each new month and before each further series,
            // but not at the very start.
            if (!chart.groups.empty() && (i == 0 || months.At(i - 1).Int("MonthNo") != month.month())) chart.groups.push_back({});
            chart.groups.push_back(
                {ShortMonthName(month.month()) + month.toString("yy"), {{series, Normal(Type::Money, row.Value(columns[series])).value<Money>()}}});
        }
    return chart;
}

Chart StatusChart(Database& db, int agency)
{
    // A slice takes each status found in its letters, so R and E both count as reduced paidup. A
    // status that fits no slice is missing from the total, too.
    static const std::pair<const char*, Chart::Series> slices[] = {
        {"S", {"Surrendered", {0xFE, 0xFB, 0xC5}}},  {"C", {"Claim", {0xFF, 0xFF, 0xFF}}},           {"M", {"Matured", {0xD7, 0xC9, 0xDE}}},
        {"F", {"Fully Paidup", {0xB6, 0xB6, 0xB6}}}, {"RE", {"Reduced Paidup", {0xFE, 0xD6, 0xE3}}}, {"L", {"Lapsed", {0xFF, 0x5E, 0x62}}},
        {"I", {"Inforce", {0xA6, 0xDA, 0xA5}}}};
    RecordSet found(db, "select p.PolicyStatus, count(p.PolicyNo) as NoOfPolicy" + policiesOfAgency + "group by p.PolicyStatus");
    found.Open({{"agency", agency}});
    Chart chart{.kind = Chart::Pie, .groups = {{}}};
    int total = 0;
    for (const auto& [letters, slice] : slices) {
        int count = 0;
        for (int i = 0; i < found.Count(); ++i)
            if (QString(letters).contains(found.At(i).Text("PolicyStatus"))) count += found.At(i).Int("NoOfPolicy");
        if (!count) continue;
        // The number must be taken before the series is added. Empty slices are skipped, so it
        // isn't the position in `slices`: without surrendered policies, claims become series 0.
        chart.groups[0].values.push_back({int(chart.series.size()), count});
        chart.series.push_back({Tr(slice.name) + " (" + QString::number(count) + " )", slice.colour});
        total += count;
    }
    chart.title = "Total Policy : " + QString::number(total);
    return chart;
}

std::optional<Chart> ShowChart(Database& db, const HomeChosen& chosen)
{
    const int view = chosen["Agency Status"].toInt(), agency = AgencyOf(chosen);
    switch (view) {
    case Policies:
    case Sums: return YearlyChart(Performance(db, chosen), view == Sums);
    case Statuses: return StatusChart(db, agency);
    case MonthlyPolicies:
    case MonthlySums: return MonthlyChart(db, agency, view == MonthlySums);
    default: return {};
    }
}

Codes Views(Database&)
{
    Codes views{{"Detail", Detail},
                {"Graph Of Live(s) & Policy(s)", Policies},
                {"Graph Of SA & Comm.", Sums},
                {"Graph Of Total Policy Status", Statuses},
                {"Monthly Graph Of Live(s) and Policy(s)", MonthlyPolicies},
                {"Monthly Graph Of SA and Comm.", MonthlySums}};
    for (const auto& [name, key] : reports::TdmAgencyPerformance::GetTargetGroupNames()) views.push_back({name, firstTargetGroup + key.toInt()});
    for (auto& [text, view] : views) text = Tr(text);
    return views;
}

QString Title(const HomeChosen& chosen)
{
    const QString agency = Db().Value("select AgencyName from Agency where AgencyInternalNo = :key", {{"key", AgencyOf(chosen)}}).toString();
    const QString whose = agency.isEmpty() ? Tr("Agency(s)") : agency;
    if (const int group = TargetGroupOf(chosen)) return whose + ' ' + Tr(codes::Text(reports::TdmAgencyPerformance::GetTargetGroupNames(), group));
    const bool statuses = chosen["Agency Status"] == Statuses;
    return whose + " Performance " + (statuses ? "" : "in the Last 7 ") +
           (chosen["Agency StatusOrder"].toBool() && !statuses ? " 'Agency Year'" : " 'Financial Year'");
}
}

// Without `sql`, HomePage takes any saved change as a reason to read this list anew, and HomeView
// hands the rows to the grid after each reading.
HomeList AgencyStatusList()
{
    HomeList list{.name = "Agency Status", .caption = "Agency Status", .icon = "status"};
    // The names under `kept` are the ones that the functions above look up in `chosen`, so both
    // must change together.
    list.choices = {{.kept = "Agency Status", .start = Detail, .offers = Views},
                    {.kept = "Agency StatusOrder",
                     .caption = "Agency Yearwise",
                     .on = [](const HomeChosen& chosen) { return chosen["Agency Status"] != Statuses && !TargetGroupOf(chosen); }},
                    HomeNames("Agency StatusSelAgent", "Agency", 0,
                              "select " + agencyInList +
                                  ", a.AgencyInternalNo from Agency as a where a.AgencyName <> 'Others' order by a.AgencyName, a.AgencyCode")};
    list.title = Title;
    list.table = TargetTable;
    list.read = ReadDetail;
    list.chart = ShowChart;
    list.extra = {{"YearNo", Type::Text},    {"AgencyName", Type::Text},       {"NoOfLives", Type::Int},
                  {"NoOfPolicy", Type::Int}, {"TotalSumAssured", Type::Money}, {"TotalPremium", Type::Money},
                  {"FPI", Type::Money},      {"SumComm1", Type::Money},        {"SumComm2", Type::Money}};
    list.columns = {
        {"Year", "YearNo", ReadOnly},      {"Agency Name", "AgencyName"},         {"Live(s)", "NoOfLives"}, {"Policy(s)", "NoOfPolicy"},
        {"Total S.A.", "TotalSumAssured"}, {"Premium Collected", "TotalPremium"}, {"FPI", "FPI"},           {"Commission (1Yr)", "SumComm1"},
        {"Commission", "SumComm2"}};
    return list;
}
