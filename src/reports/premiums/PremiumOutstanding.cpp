/*
 * Lists the premiums that are still unpaid when their grace has ended. Make narrows the query by
 * the settings, lets FindDues read the rows and then drops those still in grace, so the totals of
 * the table cover just the rest. Columns puts the table together from the order and the layout.
 * New settings start a month earlier than the current month.
 */
#include "core/PolicyStatus.h"
#include "platform/system/Today.h"
#include "reports/premiums/Dues.h"
#include "reports/premiums/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;
using namespace due;

// A premium is outstanding from the last day of its grace on.
bool IsInGrace(const DueRow& row) { return Today() < GetGraceEnd(row.Text("Mode"), row.Date("FUP")); }

// The list starts with the columns for holder order, and one of the three conditions may replace
// them. What follows is appended, so the order of the add calls is the order on paper.
std::vector<Column<DueRow>> Columns(Row settings, bool saving)
{
    const QString order = settings.Text("order");
    std::vector<Column<DueRow>> columns{AddressedHolder(settings), policyNo};
    if (order == "F") columns = {holder.Once(), policyNo.As("PolicyNo")};
    if (order == "P") columns = {policyNo, holder};
    if (order == "A") columns = {area.Once(), holder.Once(), policyNo};
    const auto add = [&](const std::vector<Column<DueRow>>& more) { columns.insert(columns.end(), more.begin(), more.end()); };

    if (saving)
        add({plan, mode.As("Md")});
    else
        add({commencement, plan, mode, order == "A" ? sumAssured.Summed() : sumAssured});
    add({instalment.In(paise), fup, dueDate, pending, lateFee, saving && (order == "P" || order == "A") ? validUpto.As("Late Fee Upto") : validUpto});
    if (saving && order == "A")
        add({taxes.As("GST Pr.+L.F."), amount});
    else
        add({tax, feeTax.As("G.S.T.|L.Fee"), amount});
    if (!saving) add({branchAgency.As(order == "P" ? "Br-Agency" : order == "A" ? "Agency" : "Br-Ag")});
    return columns;
}

// A period of this month alone would have nothing to show before the 16th, and hardly anything but monthly premiums after it.
void SinceLastMonth(Row settings)
{
    ThisMonth(settings);
    // ThisMonth has to run first, because its start date is the one moved: 1 January becomes 1
    // December of the year before.
    settings["from"] = settings.Date("from").addMonths(-1);
}

Report Make(Row settings)
{
    const QString order = settings.Text("order");
    const QDate from = settings.Date("from"), to = settings.Date("to");
    Query query = ChosenForDues(settings).In("p.AgencyInternalNo", "agencies");
    // A policy whose FUP lies before the period is left out, even if later premiums of it fall due
    // within the period.
    query.Where("u.FUP >= :from");
    std::vector<DueRow> rows = FindDues(query, {.from = from, .to = to, .order = order});
    // Grace is counted from the FUP, not from the due date of the row. If it ends on the 31st, the
    // row is dropped on the 30th and listed on the 31st.
    std::erase_if(rows, IsInGrace);

    std::vector<Group<DueRow>> groups = DueGroups<DueRow>(settings, false);
    // In policy order the groups from DueGroups give way to a single one by policy, which has no
    // caption and no total.
    if (order == "P") groups = {{.key = policyKey, .start = group::StartOf(settings)}};
    const bool saving = settings.Text("layout") == "S";
    const QHash<QString, QString> titles{{"F", "Family wise"}, {"H", "Holder wise"}, {"P", "Policy No Wise"}, {"A", "Area wise"}};
    Report report = ListReport(titles[order] + " Premium Outstanding" + Period(settings), saving ? Portrait : Landscape,
                               {MakeTable<DueRow>(rows, Columns(settings, saving), groups, "Grand Total")});
    if (settings.Bit("letterhead")) HeadEveryPage(report);
    return report;
}

}

Entity PremiumOutstanding()
{
    return {.name = "Premium Outstanding",
            .newRow = SinceLastMonth,
            .rules = {UntickAddress()},
            .pages = {{"Main",
                       {Dates("F.U.P Date Range"),
                        Orders({{"Family wise", "F"}, {"Policy No wise", "P"}, {"Area wise", "A"}, {"Policy Holder wise", "H"}}),
                        Layouts(),
                        Modes("Mode of Payment :"),
                        Agencies(),
                        {"", ""},
                        ShowAddress(),
                        NewPage(),
                        {"Letterhead on every page", "letterhead", Start{false}}}},
                      {"Family", {Policies()}}},
            .report = Make};
}

}
