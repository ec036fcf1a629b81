/*
 * Prints the amounts that fall due in one year, by family or by holder, for callers that supply
 * the entries. Settings gives the form, and its report checks the input before it builds a
 * Calendar and hands it to `make`. The caller narrows its query with Chosen, then passes the
 * entries to QuickLook for twelve columns side by side or to Detailed for one line each. The
 * constant range `from` to `to` fixes the title and, in QuickLook, the month columns.
 */
#include "reports/premiums/Calendar.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Today.h"
#include "reports/common/Address.h"
#include "reports/premiums/Dues.h"

using namespace entity;

namespace reports {
namespace {

// Being a Row, a line can use the ordinary policy columns beside its own months. It keeps the
// fields of the first entry that opened it.
struct MonthsLine : Row {
    std::array<Money, 12> months{};    // From the first month of the year that is printed.
    Money total{};
};

bool IsQuickLook(Row settings) { return settings.Text("type") == "Q"; }
// The detailed list of a holder is always that of the calendar year.
bool KnowsFinancialYear(Row settings) { return IsQuickLook(settings) || settings.Text("order") == "F"; }

}

Entity Calendar::Settings(const QString& name, const std::function<Report(const Calendar&)>& make)
{
    // Changing the type ticks the letterhead again, so a choice made earlier for the quick look is
    // not carried along.
    return {.name = name,
            .newRow = [](Row settings) { settings["year"] = Today().year(); },
            .rules = {{{"type"}, [](Row settings) { settings["letterhead"] = true; }}},
            .pages = {{"Main",
                       {{"Year Of Premium Due", "", Fields{{"Year :", "year", Start{0}}}},
                        Orders({{"Family wise", "F"}, {"Policy Holder wise", "H"}}),
                        {"Type", "type", Codes{{"Quick Look Calender", "Q"}, {"Detailed", "D"}}, Radio, Start{"Q"}},
                        Modes(),
                        Statuses(),
                        Agencies(),
                        {"", ""},
                        {"Financial Yearwise", "financial", Start{false}, If{KnowsFinancialYear}},
                        {"Letterhead on every page", "letterhead", Start{true}, If{IsQuickLook}},
                        {"Start new page for each group", "newPage", Start{true}, If{IsQuickLook}}}},
                      {"Family", {Members()}}},
            .report =
                [make](Row settings) {
                    // The year is checked before the constructor runs, because that makes a date
                    // of it, and year 0 would give an invalid one.
                    RequireYear(settings);
                    RequireTicks(settings);
                    return make(Calendar(settings));
                }};
}

// A tick for the financial year counts only where the form offers it, so one left over from
// another layout is ignored. For 2023 the range is 1 April 2023 to 31 March 2024, otherwise 1
// January to 31 December 2023. Members are initialised in the order of the header: `isFinancial`
// must be declared before `from`, and `from` before `to`.
Calendar::Calendar(Row settings)
    : byFamily(settings.Text("order") == "F"), isQuickLook(IsQuickLook(settings)),
      isFinancial(settings.Bit("financial") && KnowsFinancialYear(settings)), from(settings.Int("year"), isFinancial ? 4 : 1, 1),
      to(from.addYears(1).addDays(-1)), settings(settings)
{
}

Query Calendar::Chosen(const QString& granted) const
{
    // Without a column name the policy's present status is tested. With one, StatusOfLoan supplies
    // the SQL expression to test instead.
    const QString status = granted.isEmpty() ? "p.PolicyStatus" : StatusOfLoan(settings, granted);
    return Query(settings).In("p.AgencyInternalNo", "agencies").In(status, "statuses").Only("p.HolderInternalNo", "members");
}

QString Calendar::Title(const Paper& paper) const
{
    // A financial year reads "(2023-24)", a calendar year "2023".
    return paper.title + " - " + (isFinancial ? '(' + from.toString("yyyy-") + to.toString("yy") + ')' : from.toString("yyyy"));
}

Group<Row> Calendar::Owner(const Paper& paper, Foot foot, Begin start) const
{
    // The caption, name and key all follow `byFamily`, so they speak of the same group. Keeping a
    // group together is asked for only when groups flow on after each other.
    return {.key = Of(GroupKey()),
            .caption = byFamily ? "Family" : "Policy Holder",
            .name = TextOf(byFamily ? "FamilyName" : "HolderName"),
            .total = "Grand Total",
            .foot = foot,
            .start = start,
            .keep = start == Begin::Flow,
            .header = [](std::span<const Row> rows) { return Blocks{{.text = AddressLines(rows[0], "Family").join(", "), .role = Role::Note}}; },
            .footer = paper.footer};
}

Report Calendar::QuickLook(const Paper& paper, const std::vector<CalendarEntry>& entries, const char* lineKey,
                           const std::vector<Column<Row>>& more) const
{
    std::vector<MonthsLine> lines;
    for (const CalendarEntry& entry : entries) {
        // Only the last line is compared, so entries with the same key must arrive next to each
        // other. Keys in the order 5, 5, 8, 5 would give three lines, the third again for 5.
        if (lines.empty() || lines.back().Int(lineKey) != entry.Int(lineKey)) lines.push_back({entry});
        // The index counts months from `from`: with a year that begins in April, June goes to
        // place 2. Nothing checks the bounds, so each entry's date must lie within the year of the
        // calendar.
        lines.back().months[size_t(MonthsBetween(from, entry.date))] += entry.amount;
        lines.back().total += entry.amount;
    }
    std::vector<Column<MonthsLine>> columns{column::policyNo, column::holder.As("Holder Name").Once()};
    // The headings are counted from `from` as well, which keeps them in step with the array. The
    // lambda copies `month`, since it is called after the loop has moved on.
    for (size_t month = 0; month < 12; ++month)
        columns.push_back({from.addMonths(int(month)).toString("MMM"), [month](const MonthsLine& line) { return line.months[month]; }, rupeesOrBlank,
                           Add::EachRow});
    columns.push_back({"Total", &MonthsLine::total, rupees, Add::EachRow});
    columns.insert(columns.end(), more.begin(), more.end());

    const Block list = MakeTable<MonthsLine>(lines, columns, {Owner(paper, Foot::Always, group::StartOf(settings)), group::Namesakes()});
    Report report = ListReport(Title(paper), Landscape, {list}, paper.note);
    // The letterhead is hidden before HeadEveryPage gets the report, so that it works on the final
    // header.
    report.firstHeader.front().hidden = !settings.Bit("letterhead");
    HeadEveryPage(report);
    return report;
}

Report Calendar::Detailed(const Paper& paper, std::vector<CalendarEntry> entries, const std::vector<Column<CalendarEntry>>& own) const
{
    // The entries are put in date order within each family or holder. Without this a month could
    // turn up several times in one group, each with its own total, as the month group below is
    // formed from neighbouring lines.
    SortWithin(entries, {GroupKey()}, &CalendarEntry::date);
    const auto month = [](const CalendarEntry& entry) { return entry.date.toString("MMM"); };
    std::vector<Column<CalendarEntry>> columns{Column<CalendarEntry>{"Month", month}.Once()};
    if (byFamily) columns.push_back(column::holder.As("Holder Name"));
    columns.push_back(column::policyNo);
    columns.insert(columns.end(), own.begin(), own.end());
    columns.insert(columns.end(), {column::branch.As("Brn"), column::Blank("Date Of Payment", 24), column::Blank("Cheque No", 20)});

    // The month's name without a year is enough as a key, because a calendar covers just twelve
    // months.
    const Block list = MakeTable<CalendarEntry>(
        entries, columns, {Owner(paper, Foot::SeveralGroups, Begin::NewRun), {.key = month, .total = "Total :", .keep = true, .rule = true}});
    return ListReport(Title(paper), Portrait, {list}, paper.note);
}

}
