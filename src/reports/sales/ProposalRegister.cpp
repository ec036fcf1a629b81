/*
 * Builds the register of proposals in one of six orders, narrowed by agency, member, mode, status
 * and date. The settings pages at the end offer the choices, and their report function, Make,
 * turns them into conditions, one query and one table. OrderFor supplies what differs between the
 * orders: title, sort clause, first columns and groups. Make then appends the columns that the
 * orders share.
 */
#include "reports/common/Address.h"
#include "reports/common/Columns.h"
#include "reports/sales/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;

// Proposals under the names that a policy has, so that the joins, columns and groups of policies serve them. Issued is the policy's key.
constexpr auto proposals =
    R"((select x.ProposalInternalNo as PolicyPropInternalNo, x.ProposalNo, x.HolderInternalNo, x.PlanInternalNo, x.AgencyInternalNo,
    x.Term, x.PremiumPayingTerm as PremiumPayiTerm, x.SumAssured, x.Mode, y.PolicyNo, y.BranchInternalNo, y.PolicyPropInternalNo as Issued
    from Proposal as x left join PolicyProposal as y on y.PolicyPropInternalNo = x.PolicyPropInternalNo))";

// Both the settings page and Make ask this, so a date range counts only in the orders that show
// its boxes.
bool HasDates(Row settings) { return settings.Text("order") == "D" || settings.Text("order") == "P"; }

struct Order {
    QString title, sql;
    std::vector<Column<Row>> leading;
    std::vector<Group<Row>> groups{};
};

// Where rows are grouped, the sort has to keep the rows of a group together, so sort clause and
// groups must change together. Order A has no test of its own: it is what remains after the
// others.
Order OrderFor(Row settings)
{
    const Column<Row> name = holder.As("Name Of Holder"), born{"Birth Date", Of("BirthDate")}, number{"Proposal No", TextOf("ProposalNo")},
                      date = commencement.As("Proposal Date");
    const QString order = settings.Text("order"), byDate = "t.Date, p.ProposalNo";
    if (order == "F") {
        Group<Row> family = group::Family(settings);
        family.foot = Foot::SeveralRows;
        return {"Family Wise", OrderOf("F", byDate), {name.Once(), born, number, date}, {family, group::HolderInFamily()}};
    }
    if (order == "H")
        return {"Holder Wise",
                OrderOf("H", "p.ProposalNo"),
                {AddressedHolder(settings).As(name.caption), born.Once(), number, date},
                {group::Holder(settings, false)}};
    if (order == "D") return {"Date Wise", OrderOf({}, byDate), {date, number, name, born}, {group::Year("DOC", Foot::SeveralRows)}};
    // Agencies without a code, or with the same one, stay apart because their internal number
    // sorts next.
    if (order == "G")
        return {
            "Agency Wise", OrderOf({}, "coalesce(g.AgencyCode, ''), p.AgencyInternalNo, " + byDate), {date, number, name, born}, {group::Agency()}};
    if (order == "P") return {"Policy Wise", OrderOf("P"), {policyNo.Once(), number, date, name, born}};
    Group<Row> areas = group::Area(settings);
    areas.foot = Foot::Always;
    // Towns sort without regard to case, and an empty or null one sorts as "unknown", so those
    // proposals stand among the U's and not at the top.
    return {"Area wise", OrderOf({}, "lower(coalesce(nullif(Home.City, ''), 'Unknown')), " + byDate), {date, number, name, born}, {areas}};
}

Report Make(Row settings)
{
    // Both ends are needed: with one date missing, the register is neither limited by date nor
    // titled with a period.
    const bool byPolicy = settings.Text("order") == "P", dated = HasDates(settings) && settings.Has("from") && settings.Has("to");
    Query query(settings);
    query.In("p.AgencyInternalNo", "agencies").In("p.HolderInternalNo", "members").In("p.Mode", "modes");
    // Ticking both states gives "P,C", which equals neither letter, so proposals with and without
    // a policy are listed.
    if (settings.Text("states") == "P") query.Where("p.Issued is null");
    if (settings.Text("states") == "C" || byPolicy) query.Where("p.Issued is not null");
    if (dated) query.Between("t.Date");

    // The area of a proposal is the family's town.
    Order order = OrderFor(settings);
    // The proposals have no ECS, so the query supplies 0. Area wise fills the Letter columns from
    // Home, the other orders from Letter.
    const auto rows =
        query.Rows(R"(select p.*, 0 as ECS, t.Date as DOC, i.PlanNo, g.AgencyCode, g.AgencyName, h.PrintName as HolderName, h.BirthDate, )" +
                   FamilyColumns() + ", " + AddressColumns("Home", "Family") + ", " +
                   AddressColumns(settings.Text("order") == "A" ? "Home" : "Letter", "Letter") + FromPolicy(proposals) + "{where}" + order.sql);
    order.leading.insert(order.leading.end(), {plan, mode, sumAssured.Summed(), agency});
    // Policy wise already leads with the policy number.
    if (!byPolicy) order.leading.insert(order.leading.end(), {policyNo, Blank("Remark", 40)});
    return ListReport(order.title + " Proposal Register" + (dated ? Period(settings) : QString()), byPolicy ? Portrait : Landscape,
                      {MakeTable<Row>(rows, order.leading, order.groups, byPolicy ? "" : "Grand Total")});
}

}

Entity ProposalRegister()
{
    const Codes orders{{"Family wise", "F"}, {"Holder wise", "H"}, {"Proposal Date wise", "D"},
                       {"Area wise", "A"},   {"Agency wise", "G"}, {"Policy wise", "P"}};
    return {.name = "Proposal Register",
            .pages = {{"Main",
                       {Orders(orders),
                        OnlyIf(HasDates, Dates("Proposal Date Range")),
                        {"Proposal Status :", "states", Ticks, Codes{{"Pending", "P"}, {"Completed", "C"}}, Start{"P,C"}},
                        Modes("Mode of Payment :"),
                        Agencies(),
                        {"", ""},
                        ShowAddress()}},
                      {"Family", {Members()}}},
            .report = Make};
}

}
