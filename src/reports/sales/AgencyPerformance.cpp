/*
 * Compares the new policies of the chosen agencies over three financial years, which run from
 * April to March. Make queries the policies, BusinessOf sums them into one line per agency or per
 * agency and month, and each year gets four columns beside the others. Index 0 is the latest year
 * throughout, and higher indexes go back in time. KeepYears holds the two years of the settings
 * within that span while they are edited.
 */
#include "core/PolicyPeriods.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "reports/common/Columns.h"
#include "reports/common/Instalments.h"
#include "reports/sales/Reports.h"

using namespace entity;

namespace reports {
namespace {
constexpr int yearsShown = 3;

struct Written {
    Money sumAssured, premium;
    // A set, so a holder with several policies in the same line and year counts as one life.
    std::set<int> lives;
    int policies = 0;
};
// An agency's new policies of one month or of the whole year, in each of the years from the latest one back. The row is one of them.
struct Business : Row {
    QString month{};
    std::array<Written, yearsShown> years{};
};

std::vector<Business> BusinessOf(const std::vector<Row>& policies, int latestYear, bool monthly)
{
    std::map<std::tuple<QString, int, int>, Business> all;
    const FirstPremiums premiums;
    for (const Row& policy : policies) {
        const QDate doc = policy.Date("DOC");
        // Numbers the months from April, so that the map sorts them by financial year: April gives
        // 0, January 9 and March 11. Without the monthly breakup an agency has the one number 0
        // and hence one line.
        const int fromApril = monthly ? (doc.month() + 8) % 12 : 0;
        const Business empty{policy, monthly ? doc.toString("MMM") : QString()};
        // The empty line goes in only if the key is new; otherwise the existing one comes back.
        // The name leads the key to sort by it, and the number keeps agencies of the same name
        // apart.
        Business& line = all.try_emplace({policy.Text("AgencyName").toLower(), policy.Int("AgencyInternalNo"), fromApril}, empty).first->second;
        // With 2024 as the latest year, a DOC in February 2024 belongs to the year from April 2023
        // and gives index 1. The index must stay from 0 to 2, or it would leave the array.
        Written& year = line.years[size_t(latestYear - GetFinancialYear(doc).StartDate.year())];
        year.sumAssured += policy.Amount("SumSold");
        year.premium += premiums.Of(policy);
        year.lives.insert(policy.Int("HolderInternalNo"));
        ++year.policies;
    }
    std::vector<Business> lines;
    for (const auto& [key, line] : all) lines.push_back(line);
    return lines;
}

Report Make(Row settings)
{
    Refuse(settings.Text("agencies").isEmpty(), "Select Agency ", "agencies");
    RequireYear(settings, "latest");
    // Limits the start to what the array can hold: with 2024 as the latest year and 2020 as the
    // earliest, the query begins on 1 April 2022 and ends on 31 March 2025.
    const int latest = settings.Int("latest"), earliest = std::max(settings.Int("earliest"), latest + 1 - yearsShown);
    Query query(settings);
    query.In("p.AgencyInternalNo", "agencies")
        .Where("t.Date between :from and :to", {{"from", QDate(earliest, 4, 1)}, {"to", QDate(latest + 1, 3, 31)}});

    const bool monthly = settings.Text("order") == "M";
    std::vector<Column<Business>> columns{Column<Row>{"Agency Name", Of("AgencyName")}.Once()};
    if (monthly) columns.push_back({"Duration", &Business::month});
    // The columns of the three years appear even if the settings ask for fewer; those years then
    // stay blank.
    for (size_t back = 0; back < yearsShown; ++back) {
        const QDate start(latest - int(back), 4, 1);
        const auto add = [&](const char* caption, const std::function<Cell(const Written&)>& figure) {
            columns.push_back({FormatDate(start) + '-' + FormatDate(start.addYears(1).addDays(-1)) + '|' + caption,
                               [=](const Business& line) { return line.years[back].policies ? figure(line.years[back]) : Cell(); }, rupees,
                               Add::EachRow});
        };
        add("SA", &Written::sumAssured);
        add("FPI", &Written::premium);
        add("Lives", [](const Written& year) { return int(year.lives.size()); });
        add("Policy", &Written::policies);
    }
    const auto lines =
        BusinessOf(query.Rows("select " + PolicyColumns() + ", " + AsSold("SumAssured") + " as SumSold" + FromPolicy() + "{where}"), latest, monthly);
    return ListReport("Agency Performance", Landscape,
                      {MakeTable<Business>(lines, columns, {{.key = Of("AgencyInternalNo"), .total = "Total", .keep = true, .rule = true}})});
}

// The later year is this one at most, and the earlier one lies at most two years before it.
void KeepYears(Row settings)
{
    const int latest = std::min(settings.Int("latest"), Today().year()), earliest = latest + 1 - yearsShown;
    const bool moved = settings.Woke("latest");
    settings["latest"] = latest;
    // A change of the latest year resets the earliest to two years before it. Otherwise it is just
    // raised when too low: with 2024, 2019 becomes 2022 and 2023 stays.
    if (moved || settings.Int("earliest") < earliest) settings["earliest"] = earliest;
}

}

Entity AgencyPerformance()
{
    return {.name = "Agency Performance",
            .newRow = [](Row settings) { settings["latest"] = Today().year(); },
            .rules = {{{"latest", "earliest"}, KeepYears}},
            .pages = {{"Main",
                       {{"Financial Year Range", "", Fields{{"From :", "latest", Start{0}}, {"To :", "earliest", Start{0}}}},
                        Orders({{"Monthly Breakup", "M"}, {"Yearly Breakup", "Y"}}),
                        AllAgencies()}}},
            .report = Make};
}

}
