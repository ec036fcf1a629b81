/*
 * Prints the list of premiums due in one of five orders and two layouts, and describes the screen
 * where they are chosen. The letter of the order steers each step: DueRows fetches and sorts by
 * it, orders gives title and captions, and GroupsOf the groups. Make brings these together,
 * turning each caption into a column through ColumnOf. A new order therefore needs an entry in
 * orders, a sort in OrderOf and groups that fit this sort.
 */
#include "platform/data/Screens.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "reports/Dues.h"
#include "reports/Frame.h"
#include "reports/Reports.h"

namespace reports {
namespace {

// What the columns show; each order has them in its own row, under its own captions.
enum What { Area, Holder, Policy, Doc, Plan, Mode, Sum, Premium, Fup, Due, Pending, Fee, Upto, Tax, FeeTax, Taxes, Amount, Agent, Mobile };
using Captions = std::vector<std::pair<What, QString>>;

// Title and columns of one sorting option. The place of a pair in its list is the place of the
// column on paper, so the same figure can stand elsewhere, or under another caption, in each
// order.
struct Order {
    QString title;
    Captions detailed, saving;
    std::set<What> once;    // values that are not repeated
};

// clang-format off
const std::map<QString, Order> orders = {
    {"F", {"Family Wise Premium Due",
        {{Holder, "Name Of Policy Holder"}, {Policy, "Policy No"}, {Doc, "Comm  Date"}, {Plan, "P/T/PT"}, {Mode, "Md"}, {Sum, "Sum Assured"},
         {Premium, "Premium"}, {Fup, "FUP Date"}, {Due, "Due Date"}, {Pending, "Prem Pend"}, {Fee, "Late Fee"}, {Upto, "Late Fee  Valid Upto"},
         {Tax, "G.S.T.|Prem."}, {FeeTax, "G.S.T.|Late F."}, {Amount, "  Due   Amount"}, {Agent, "Br-Ag"}, {Mobile, "Mobile No"}},
        {{Holder, "Name Of Policy Holder"}, {Policy, "Policy No"}, {Doc, "Date of Comm."}, {Plan, "P/T/PT"}, {Mode, "Mode"}, {Premium, "Premium"},
         {Fup, "FUP Date"}, {Due, "Due Date"}, {Fee, "Late Fee"}, {Taxes, "G.S.T. Pr+L.Fee"}, {Upto, "Late Fee  Valid Upto"}},
        {Holder}}},
    {"H", {"Holder Wise Premium Due",
        {{Holder, "Name Of Policy Holder"}, {Policy, "Policy No"}, {Doc, "Comm  Date"}, {Plan, "P/T/PT"}, {Mode, "Md"}, {Sum, "Sum Assured"},
         {Premium, "Premium"}, {Fup, "Next Due"}, {Due, "Due Date"}, {Pending, "Prem Pend"}, {Fee, "Late Fee"}, {Upto, "Late Fee  Valid  Upto"},
         {Tax, "G.S.T.|Prem."}, {FeeTax, "G.S.T.|Late F."}, {Amount, "Due Amount"}, {Agent, "Br-Ag"}, {Mobile, "Mobile"}},
        {{Holder, "Name Of Policy Holder"}, {Doc, "Date of Comm."}, {Policy, "Policy No"}, {Plan, "P/T/PT"}, {Mode, "Mode"}, {Premium, "Premium"},
         {Fup, "Next Due"}, {Due, "Due Date"}, {Fee, "Late Fee"}, {Taxes, "G.S.T. Pr+L.Fee"}, {Upto, "Late Fee  Valid  Upto"}},
        {Holder}}},
    {"P", {"Policy No Wise Premium Due",
        {{Policy, "Policy No"}, {Holder, "Name Of Policy Holder"}, {Doc, "Comm  Date"}, {Plan, "P/T/PT"}, {Mode, "Md"}, {Sum, "Sum Assured"},
         {Premium, "Premium"}, {Fup, "FUP Date"}, {Due, "Due Date"}, {Pending, "Prem  Pend"}, {Fee, "Late Fee"}, {Upto, "Late Fee Upto"},
         {Tax, "G.S.T.|Prem."}, {FeeTax, "G.S.T.|Late F."}, {Amount, "Due Amount"}, {Agent, "Br-Ag"}, {Mobile, "Mobile No"}},
        {{Policy, "Policy No"}, {Holder, "Name Of Policy Holder"}, {Doc, "Date of Comm."}, {Plan, "P/T/PT"}, {Mode, "Mode"}, {Premium, "Premium"},
         {Fup, "FUP Date"}, {Due, "Due Date"}, {Fee, "Late Fee"}, {Taxes, "G.S.T."}, {Upto, "Late Fee Upto"}},
        {Policy}}},
    {"A", {"Area Wise Premium Due",
        {{Holder, "Name Of Policy Holder"}, {Policy, "Policy No"}, {Doc, "Comm  Date"}, {Plan, "P/T/PT"}, {Mode, "Mode"}, {Sum, "Sum Assured"},
         {Premium, "Premium"}, {Fup, "FUP Date"}, {Due, "Due Date"}, {Pending, "Pend Prem"}, {Fee, "Late Fee"}, {Upto, "Late Fee Valid Upto"},
         {Tax, "G.S.T.|Premium"}, {FeeTax, "G.S.T.|L.Fee"}, {Amount, "Due  Amount"}, {Agent, "Agency "}, {Mobile, "Mobile No"}},
        {{Area, "Area"}, {Holder, "Name Of Policy Holder"}, {Policy, "Policy No"}, {Plan, "P/T/PT"}, {Mode, "Mode"}, {Premium, "Premium"},
         {Fup, "FUP Date"}, {Due, "Due Date"}, {Fee, "Late Fee"}, {Taxes, "G.S.T."}, {Upto, "Late Fee Valid Upto"}},
        {Area, Holder}}},
    {"D", {"Date Wise Premium Due",
        {{Due, "Due Date"}, {Policy, "Policy No"}, {Holder, "Name Of Policy Holder"}, {Doc, "Comm. Date"}, {Plan, "P/T/PT"}, {Mode, "Md"},
         {Sum, "Sum Assured"}, {Premium, "Premium"}, {Fup, "FUP Date"}, {Pending, "Prem  Pend"}, {Fee, "Late Fee"}, {Upto, "Late Fee Upto"},
         {Tax, "G.S.T.|Prem."}, {FeeTax, "G.S.T.|L.Fee"}, {Amount, "Due Amount"}, {Agent, "Br-Agency"}, {Mobile, "Mobile"}},
        {{Due, "Due Date"}, {Policy, "Policy No"}, {Holder, "Policy Holder"}, {Doc, "Comm. Date"}, {Plan, "P/T/PT"}, {Mode, "Mode"},
         {Premium, "Premium"}, {Fup, "FUP Date"}, {Pending, "Prem  Pend"}, {Fee, "Late Fee"}, {Taxes, "G.S.T."}, {Upto, "Late Fee valid upto"}},
        {Due, Policy}}}};
// clang-format on

// What belongs to the policy counts once in each total, however many lines it has.
Column<DueRow> ColumnOf(What what)
{
    // The figure is a member of Arrears or a function on it, and invoke takes either. It is
    // captured by value, because the column is used after this function has returned. The key in
    // question is the policy, which Make hands to the table: two lines of one policy with a late
    // fee of 300 add 300, not 600.
    const auto owed = [](auto figure) {
        return Column<DueRow>{{}, [figure](const DueRow& r) { return Cell(std::invoke(figure, r.owed)); }, "#,0", Add::OncePerKey};
    };
    // The captions stay blank here, as they differ by order and layout. Make fills them in.
    switch (what) {
    case Area: return {{}, &DueRow::area};
    case Holder: return {{}, &DueRow::holderName};
    case Policy: return {{}, &DueRow::policyNo};
    case Doc: return {{}, &DueRow::commencement};
    case Plan: return {{}, &DueRow::planText};
    case Mode: return {{}, &DueRow::mode};
    case Sum: return {{}, &DueRow::sumAssured, "#,0"};
    case Premium: return {{}, &DueRow::premium, "#,0.00"};
    case Fup: return {{}, &DueRow::fup};
    case Due: return {{}, &DueRow::due};
    case Pending: return {{}, [](const DueRow& r) { return r.owed.Count; }};
    case Fee: return owed(&plans::Arrears::LateFee);
    case Upto: return {{}, [](const DueRow& r) { return r.owed.ValidUpto; }};
    case Tax: return owed(&plans::Arrears::ServiceTax);
    case FeeTax: return owed(&plans::Arrears::LateFeeServiceTax);
    // The page saving layout has one column for both taxes, where the detailed one has two.
    case Taxes: return owed([](const plans::Arrears& a) { return a.ServiceTax + a.LateFeeServiceTax; });
    case Amount: return owed(&plans::Arrears::Total);
    case Agent: return {{}, &DueRow::agent};
    case Mobile: return {{}, &DueRow::mobile};
    }
    return {};
}

// Gives the groups from the outside in. Their keys must follow the leading columns of OrderOf, or
// one family or area would come up as several groups. Only the outermost group can start a new
// page.
std::vector<Group<DueRow>> GroupsOf(const QString& order, bool withAddress, bool saving, Begin start)
{
    // Runs when the table calls for the head of a group, so it holds its own copy of the flag. The
    // rows of one family share the address, and the first will do.
    const auto address = [withAddress](std::span<const DueRow> family) {
        return withAddress ? Blocks{{.text = family[0].familyAddress.join(", "), .role = Role::Note}} : Blocks();
    };
    // The inner group for families: it has no caption or total of its own.
    const Group<DueRow> holder{.key = &DueRow::holder};
    if (order == "F")
        return {{.key = &DueRow::family,
                 .caption = "Family",
                 .name = &DueRow::familyName,
                 .total = " Family Total",
                 .foot = Foot::SeveralGroups,
                 .start = start,
                 .header = address},
                holder};
    if (order == "H") return {{.key = &DueRow::holder, .total = "Holder Total", .start = start}};
    if (order == "D") return {{.key = &DueRow::due, .keep = true}};
    // This order has one row for each policy, so there is nothing to gather.
    if (order == "P") return {};
    Group<DueRow> area{.key = &DueRow::area, .total = "Area Total", .start = start};
    // The page saving layout names the area in its first column, with repeats hidden, and a
    // heading would say it again.
    if (!saving) {    // else it has a column
        area.caption = "Area";
        area.name = &DueRow::area;
    }
    return {area, {.key = &DueRow::holder, .foot = Foot::Never}};
}

Report Make(Row settings)
{
    const std::vector<DueRow> rows = DueRows(settings);
    const QString letter = settings.Text("order");
    // This only tells the user. The report is still made, with an empty table.
    if (rows.empty() && letter == "A") ask->Say("No records to print");
    const bool saving = settings.Text("layout") == "S", address = settings.Bit("address");
    // The letter must be a key of orders, as at() throws on others.
    const Order& order = orders.at(letter);

    std::vector<Column<DueRow>> columns;
    for (const auto& [what, caption] : saving ? order.saving : order.detailed) {
        columns.push_back(ColumnOf(what));
        columns.back().caption = caption;
        columns.back().hideRepeats = order.once.count(what) > 0;
        // For families the address stands in the head of the group, so the holder's cell keeps the
        // plain name. In the other orders it goes under the name.
        if (what != Holder || !address || letter == "F") continue;
        // Replaces the value set by ColumnOf. The address is the one where the client gets
        // letters, not the family's, and the name is bold where holders are the groups.
        columns.back().value = [bold = letter == "H"](const DueRow& r) {
            Cell cell(r.holderName);
            cell.bold = bold;
            cell.under = r.letterAddress.join(", ");
            return cell;
        };
    }
    // The detailed layout has seventeen columns and needs the width, the other has eleven or
    // twelve.
    Report report = Framed("Premium Due", saving ? QPageLayout::Portrait : QPageLayout::Landscape);
    const QString range = " (" + FormatDate(settings.Date("from")) + " - " + FormatDate(settings.Date("to")) + ')';
    // The policy as last argument is the key by which the arrears columns count once in a total.
    report.body = {{.text = order.title + range, .role = Role::Title, .align = Qt::AlignHCenter},
                   MakeTable<DueRow>(rows, columns, GroupsOf(letter, address, saving, settings.Bit("newPage") ? Begin::NewRun : Begin::Flow),
                                     "Grand Total", &DueRow::policy)};
    return report;
}

}

// Turns the settings into a choice for FindDues. Make takes its rows from here, so another caller
// with the same settings gets what the report shows.
std::vector<DueRow> DueRows(Row settings)
{
    const QString order = settings.Text("order");
    // Only the order by date lists each instalment. Unpaid on 1 January and 1 April, a policy has
    // two lines there and one, of 1 April, in the others. The day of payment is today, even if the
    // range ends on another day.
    DueChoice choice{.from = settings.Date("from"), .to = settings.Date("to"), .each = order == "D", .order = order, .asOn = Today()};
    choice.upTo = choice.to;
    // The prefixes p and u are aliases from Query in Dues.cpp and must change together with it.
    choice.conditions.In("p.AgencyInternalNo", settings, "agencies").In("p.Mode", settings, "modes").In("p.PolicyStatus", settings, "statuses");
    choice.conditions.In("p.PolicyPropInternalNo", settings, "policies").NotOlder("u.FUP", settings);
    // By area, the policies must be ticked, and without any the list is empty. The other orders
    // then take all that meet the remaining conditions.
    if (order == "A" && settings.Text("policies").isEmpty()) choice.conditions.Add("1 = 0");
    return FindDues(settings.In().Base(), choice);
}

Entity PremiumDue()
{
    return {
        .name = "Premium Due",
        .caption = "Premium Due",
        .newRow = ThisMonth,
        .rules = {{{"order"},
                   [](Row settings) {
                       // Going to another order than family or holder turns the address off. By
                       // area or date the user can tick it again, while by policy number the field
                       // is not offered.
                       if (!QString("FH").contains(settings.Text("order"))) settings["address"] = false;
                   }}},
        .pages = {{"Main",
                   {DueDates(),
                    {"Sorting Option", "order",
                     Codes{{"Family wise", "F"}, {"Policy Holder wise", "H"}, {"Policy No wise", "P"}, {"Area wise", "A"}, {"Due Date wise", "D"}},
                     Radio, Start{"F"}},
                    {"Report Type", "layout", Codes{{"Page Saving", "S"}, {"Detailed", "D"}}, Radio, Start{"D"}},
                    Modes(),
                    Statuses(),
                    Agencies(),
                    {"Show Address", "address", Start{true}, If{[](Row settings) { return settings.Text("order") != "P"; }}},
                    {"Start new page for  each group", "newPage", Start{false}},
                    FiveYears()}},
                  {"Family", {Policies()}}},
        .list = {.buttons = {{"&SMS", [](Row, Screens& screens) { screens.Show("ImmediateSMS"); }, "sms"}}},
        .report = Make};
}

}
