/*
 * Forecasts the commission on premiums that fall due in a period, or over the whole life of the
 * policies for order T. Make reads the policies, and ForecastOf spreads each over its instalments
 * and has Valued price them one by one. Lines are then sorted, for order S folded by ByMonth, and
 * laid out by List. The letter of the order steers every stage, so a new letter has to be handled
 * in Make and List as well as offered in the settings.
 */
#include "core/Amounts.h"
#include "platform/data/Show.h"
#include "reports/commission/Bills.h"
#include "reports/commission/Reports.h"
#include "reports/common/Instalments.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;

// The commission on one premium or, added up, on those of a policy or a month. Each premium's is rounded to whole rupees first.
struct Expected : Row {
    QDate due{};
    int policyYear = 0;
    Money premium{};
    // For a single premium just one of first, second, third and later is set, by its policy year;
    // the rest stay zero.
    Money first{}, bonus{}, second{}, third{}, later{};
    Money laterBonus{};    // A rate may give a bonus after the first year too. Only the summary's total counts it.

    Money Total() const { return first + bonus + second + third + later; }
    // Adds earnings only. The due date, policy year and premium stay those of the line that was
    // there first, so a summed line must not show them as if they held for all its premiums.
    void Add(const Expected& other)
    {
        for (const auto figure : {&Expected::first, &Expected::bonus, &Expected::second, &Expected::third, &Expected::later, &Expected::laterBonus})
            this->*figure += other.*figure;
    }
};

// Policy years are counted in years of 365 days, up to the full day of a premium whose own day a February has cut.
std::optional<Expected> Valued(Row policy, const Instalment& premium)
{
    const QDate begun = policy.Date("DOC");
    // Whole division puts day 364 in year 1 and day 365 in year 2. Leap days only lengthen the
    // count, so an anniversary is never taken for the year before it.
    const int year = int(begun.daysTo(plans::OnFullDay(begun, premium.date)) / 365) + 1;
    const auto earning = EarningOn(premium.terms, year, premium.premium);
    if (!earning) return {};
    // The year picks the fields that are filled: year 3 puts its commission in third and its bonus
    // in laterBonus, year 4 and above use later and laterBonus, and year 1 uses first and bonus.
    Expected line{policy, premium.date, year, premium.premium};
    (year == 1 ? line.first : year == 2 ? line.second : year == 3 ? line.third : line.later) = RoundAmount(earning->commission);
    (year == 1 ? line.bonus : line.laterBonus) = RoundAmount(earning->Bonus());
    return line;
}

struct Forecast {
    std::vector<Expected> lines;
    std::set<QString> unrated;    // The numbers of plans that lack rates.
};

// With byPolicy a policy gets one line that sums its premiums, otherwise one line for each
// premium. A policy without a premium that can be valued gets none.
Forecast ForecastOf(const std::vector<Row>& policies, Row settings, QDate from, QDate to, bool byPolicy)
{
    const Instalments instalments(policies, from, to);
    Forecast all;
    Progress progress("Preparing the report", qint64(policies.size()));
    for (const Row& policy : policies) {
        // Tells whether this policy has a line yet. With 10 lines before it, the first premium
        // makes the 11th and the next ones see 11 > 10 and are added to it. Without this test they
        // would be added to the policy before.
        const size_t before = all.lines.size();
        for (const Instalment& premium : instalments.Of(policy)) {
            // The mode is that of the terms of this premium, so one policy may have some premiums
            // taken and others passed over.
            if (!TakesMode(settings, premium.terms.mode)) continue;
            const auto line = Valued(policy, premium);
            // A plan without rates gives no line. Its number goes into a set, so it is named once
            // however many premiums it has.
            if (!line)
                all.unrated.insert(plans::PlanRow(premium.terms.plan).PlanNo);
            else if (byPolicy && all.lines.size() > before)
                all.lines.back().Add(*line);
            else
                all.lines.push_back(*line);
        }
        progress.Step();
    }
    return all;
}

// From the first commencement to the last maturity of all policies; one for life counts as 100 years. Invalid while there are none.
std::pair<QDate, QDate> LifeOfTheBook()
{
    std::pair<QDate, QDate> life;
    // One row for each term is enough: the last maturity for a term is its latest commencement
    // plus that term.
    QSqlQuery terms = Db().Run("select p.Term, min(t.Date), max(t.Date) from PolicyProposal p "
                               "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo group by p.Term");
    while (terms.next()) {
        const int years = terms.value(0).toInt();
        const QDate first = Normal(Type::Date, terms.value(1)).toDate(), last = Normal(Type::Date, terms.value(2)).toDate();
        // An invalid QDate sorts before all valid ones. The minimum therefore needs the test, or
        // it would stay invalid, while the maximum below does not.
        life.first = life.first.isValid() ? std::min(life.first, first) : first;
        life.second = std::max(life.second, last.addYears(years > 0 ? years : 100));
    }
    return life;
}

// Numbers the months without a gap at the turn of the year: December 2024 is 24300 and January
// 2025 is 24301.
int MonthOf(const Expected& line) { return line.due.year() * 12 + line.due.month(); }
QString MonthName(const Expected& line) { return line.due.toString("MMMM yyyy"); }

// Folds only neighbouring lines, so they must come sorted by agency and then by month. Each result
// keeps the policy columns and due date of its first premium, from which the agency and the month
// are told.
std::vector<Expected> ByMonth(const std::vector<Expected>& lines)
{
    std::vector<Expected> months;
    for (const Expected& line : lines) {
        // The agency is compared too, as the last month of one may be the first month of the next.
        const bool same =
            !months.empty() && MonthOf(months.back()) == MonthOf(line) && months.back().Int("AgencyInternalNo") == line.Int("AgencyInternalNo");
        same ? months.back().Add(line) : months.push_back(line);
    }
    return months;
}

// The orders: F by family, T the total of each policy, D each premium by month, S the summary of each month.
Block List(const QString& order, const std::vector<Expected>& lines)
{
    const auto amount = [](const QString& caption, const std::function<Cell(const Expected&)>& figure) {
        return Column<Expected>{caption, figure, rupeesOrBlank, Add::EachRow};
    };
    std::vector<Column<Expected>> columns{Column<Row>{"Family Name", Of("FamilyName")}.Once(), holder.As("Holder Name").Once(), policyNo};
    // A line of the summary stands for many policies, so family, holder and policy number give way
    // to the month.
    if (order == "S") columns = {{"Month Name", MonthName}};
    if (order == "T") columns.push_back(plan.As("Plan/Term/PPT"));
    // These three hold for a single premium, and only F and D have such lines.
    if (order == "F" || order == "D")
        columns.insert(columns.end(), {{"Due Date", &Expected::due}, {"Yr", &Expected::policyYear}, {"Premium", &Expected::premium, rupees}});
    columns.insert(columns.end(), {amount("Commission|1st Year", &Expected::first), amount("Commission|Bonus", &Expected::bonus),
                                   amount("Commission|2nd Year", &Expected::second), amount("Commission|3rd Year", &Expected::third),
                                   amount("Commission|Subs Year", &Expected::later)});
    if (order == "T") columns.push_back(amount("Total Comm.", &Expected::Total));
    // A second-year premium with a commission of 100 and a bonus of 10 counts 110 here.
    if (order == "S") columns.push_back(amount("Total Commission", [](const Expected& month) { return month.Total() + month.laterBonus; }));

    std::vector<Group<Expected>> groups{group::Agency()};
    if (order == "D") {
        groups.push_back({.key = MonthOf, .caption = "Month", .name = MonthName, .total = "{name} Total", .foot = Foot::Always});
        groups.push_back({.key = Of("FamilyInternalNo"), .foot = Foot::Never});    // Two families of one name are named each.
        groups.push_back(group::Namesakes());
    }
    // The agency group is replaced, not added to: a family's total spans its policies with
    // different agencies.
    if (order == "F" || order == "T")
        groups = {{.key = Of("FamilyInternalNo"), .total = "Total Family Commission", .keep = true, .rule = true}, group::Namesakes()};
    return MakeTable<Expected>(lines, columns, groups, "Total Expected Commission");
}

Report Make(Row settings)
{
    RequireTicks(settings, "At least one Agency should be selected");
    const QString order = settings.Text("order");
    const bool whole = order == "T", byMonth = order == "D" || order == "S";
    if (!whole) RequireDates(settings);
    const auto [from, to] = whole ? LifeOfTheBook() : std::pair(settings.Date("from"), settings.Date("to"));

    Query query(settings);
    // In SQL a comparison with null is not true, so without coalesce the policies that have no
    // status would be lost.
    query.InAgenciesAndStatuses().In("p.PolicyPropInternalNo", "policies").Where("coalesce(p.PolicyStatus, '') <> 'E'");
    const QString families = "f.Name, f.FamilyInternalNo, h.Name, h.MemberInternalNo";
    auto [lines, unrated] = ForecastOf(query.Rows("select " + PolicyColumns() + FromPolicy() + "{where}" + OrderOf(byMonth ? "G" : "", families)),
                                       settings, from, to, whole);
    // For T a line is a whole policy and its due date merely that of the first premium counted, so
    // the order of the query stays.
    if (!whole) SortWithin(lines, byMonth ? ColumnNames{"AgencyInternalNo", "HolderInternalNo"} : ColumnNames{"HolderInternalNo"}, &Expected::due);
    // ByMonth and the month group depend on this: all lines of a month must stand together within
    // their agency.
    if (byMonth) SortWithin(lines, {"AgencyInternalNo"}, MonthOf);

    // The start is invalid when T finds no policies at all; the title then goes without a period.
    const QString period = from.isValid() ? " (" + FormatDate(from) + " to " + FormatDate(to) + ')' : QString();
    Report report = ListReport("Commission Calender *" + period, order == "S" ? Portrait : Landscape,
                               NoteUnrated(List(order, order == "S" ? ByMonth(lines) : lines), unrated),
                               "* Commission Calender is forecast  of commission Receivable . The commission is shown in the same month in which "
                               "policy premium becomes due..");
    report.name = "Commission Calender";
    return report;
}

}

Entity CommissionCalendar()
{
    // Must agree with Make, which reads the two dates for every order but T.
    const auto hasPeriod = [](Row settings) { return settings.Text("order") != "T"; };
    return {.name = "Commission Calender",
            .newRow = ThisFinancialYear,
            .pages = {{"Main",
                       {OnlyIf(hasPeriod, Dates("Period of Commission")),
                        Orders({{"Family Wise", "F"}, {"Family Wise Total Comm.", "T"}, {"Month Wise Detailed", "D"}, {"Month Wise Summary", "S"}}),
                        Modes(), Statuses(), Agencies()}},
                      {"Family", {Policies()}}},
            .report = Make};
}

}
