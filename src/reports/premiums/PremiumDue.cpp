#include "platform/entity/Screens.h"
#include "platform/system/Today.h"
#include "reports/common/Criteria.h"
#include "reports/common/Frame.h"
#include "reports/premiums/Dues.h"
#include "reports/premiums/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace due;
using due::Column;

struct Options {
    bool saving, address;
    Begin start;    // of each group
};
struct Order {
    QString title;
    std::vector<Column> detailed, saving;
    std::vector<Group<DueRow>> groups{};
};

// The holder's name, with the address where he gets letters below it.
Column Holder(const Options& options, bool bold)
{
    if (!options.address) return holder.Once();
    const auto addressed = [bold](const DueRow& row) {
        Cell cell(row.holderName);
        cell.bold = bold;
        cell.under = row.letterAddress.join(", ");
        return cell;
    };
    return Column{holder.caption, addressed}.Once();
}

Order FamilyWise(const Options& options)
{
    const auto address = [shown = options.address](std::span<const DueRow> family) {
        return Blocks{{.text = family[0].familyAddress.join(", "), .role = Role::Note, .hidden = !shown}};
    };
    return {"Family Wise Premium Due",
            {holder.Once(), policyNo, commencement, plan, mode, sumAssured, premium.In("#,0.00"), fup, date, pending, lateFee, validUpto, tax, feeTax,
             amount, branchAgency, mobile},
            {holder.Once(), policyNo, commencement.As("Date of Comm."), plan, mode.As("Mode"), premium, fup, date, lateFee,
             taxes.As("G.S.T. Pr+L.Fee"), validUpto},
            {{.key = &DueRow::family,
              .caption = "Family",
              .name = &DueRow::familyName,
              .total = " Family Total",
              .foot = Foot::SeveralGroups,
              .start = options.start,
              .rule = true,
              .header = address},
             {.key = &DueRow::holder, .keep = true}}};
}

Order HolderWise(const Options& options)
{
    return {"Holder Wise Premium Due",
            {Holder(options, true), policyNo, commencement, plan, mode, sumAssured, premium, fup.As("Next Due"), date, pending, lateFee, validUpto,
             tax, feeTax, amount, branchAgency, mobile.As("Mobile")},
            {Holder(options, true), commencement.As("Date of Comm."), policyNo, plan, mode.As("Mode"), premium, fup.As("Next Due"), date, lateFee,
             taxes.As("G.S.T. Pr+L.Fee"), validUpto},
            {{.key = &DueRow::holder, .total = "Holder Total", .start = options.start, .keep = true, .rule = options.address}}};
}

Order PolicyNoWise(const Options&)
{
    return {"Policy No Wise Premium Due",
            {policyNo, holder, commencement, plan, mode, sumAssured, premium, fup, date, pending, lateFee, validUpto.As("Late Fee Upto"), tax, feeTax,
             amount, branchAgency, mobile},
            {policyNo, holder, commencement.As("Date of Comm."), plan, mode.As("Mode"), premium, fup, date, lateFee, taxes,
             validUpto.As("Late Fee Upto")}};
}

Order AreaWise(const Options& options)
{
    const auto city = [](const DueRow& row) { return row.area.toLower(); };
    return {"Area Wise Premium Due",
            {Holder(options, false), policyNo, commencement, plan, mode.As("Mode"), sumAssured, premium, fup, date, pending.As("Pend Prem"), lateFee,
             validUpto, tax.As("G.S.T.|Premium"), feeTax.As("G.S.T.|L.Fee"), amount, agency, mobile},
            {area.Once(), Holder(options, false), policyNo, plan, mode.As("Mode"), premium, fup, date, lateFee, taxes, validUpto},
            {{.key = city,
              .caption = options.saving ? "" : "Area",
              .name = &DueRow::area,
              .total = "Area Total",
              .start = options.start,
              .rule = true,
              .headline = !options.saving},
             {.key = &DueRow::holder, .foot = Foot::Never}}};
}

Order DateWise(const Options&)
{
    const Column day = date.In("MMM dd").Once(), begun = commencement.As("Comm. Date");
    return {"Date Wise Premium Due",
            {day, policyNo, holder, begun, plan, mode, sumAssured, premium, fup, pending, lateFee, validUpto.As("Late Fee Upto"), tax,
             feeTax.As("G.S.T.|L.Fee"), amount, branchAgency.As("Br-Agency"), mobile.As("Mobile")},
            {day, policyNo, holder.As("Policy Holder"), begun, plan, mode.As("Mode"), premium, fup, pending, lateFee, taxes,
             validUpto.As("Late Fee valid upto")},
            {{.key = &DueRow::due, .keep = true, .rule = true}}};
}

Report Make(Row settings)
{
    const QString by = settings.Text("order");
    Query query(settings);
    query.In("p.AgencyInternalNo", "agencies").In("p.Mode", "modes").In("p.PolicyStatus", "statuses").NotOlder("u.FUP");
    by == "A" ? query.Only("p.PolicyPropInternalNo", "policies") : query.In("p.PolicyPropInternalNo", "policies");
    const QDate from = settings.Date("from"), to = settings.Date("to");
    const std::vector<DueRow> rows = FindDues(query, {.from = from, .to = to, .each = by == "D", .order = by, .asOn = Today(), .upTo = to});

    const Options options{settings.Text("layout") == "S", settings.Bit("address"), settings.Bit("newPage") ? Begin::NewRun : Begin::Flow};
    const QHash<QString, Order (*)(const Options&)> orders{
        {"F", FamilyWise}, {"H", HolderWise}, {"P", PolicyNoWise}, {"A", AreaWise}, {"D", DateWise}};
    const Order order = orders[by](options);
    const Block list = MakeTable<DueRow>(rows, options.saving ? order.saving : order.detailed, order.groups, "Grand Total", &DueRow::policy);
    Report report = options.saving ? ListReport(order.title, Portrait, {list}) : ListReport(order.title + Period(settings), Landscape, {list});
    report.recipients = [rows, by] { return HolderList(rows, by == "D" ? &DueRow::fup : &DueRow::due); };
    return report;
}

}

Entity PremiumDue()
{
    const Codes orders{{"Family wise", "F"}, {"Policy Holder wise", "H"}, {"Policy No wise", "P"}, {"Area wise", "A"}, {"Due Date wise", "D"}};
    const auto dropAddress = [](Row settings) {
        if (!QString("FH").contains(settings.Text("order"))) settings["address"] = false;
    };
    return {.name = "Premium Due",
            .caption = "Premium Due",
            .newRow = ThisMonth,
            .rules = {{{"order"}, dropAddress}},
            .pages = {{"Main",
                       {Dates("Due. Date Range"),
                        {"Sorting Option", "order", orders, Radio, Start{"F"}},
                        {"Report Type", "layout", Codes{{"Page Saving", "S"}, {"Detailed", "D"}}, Radio, Start{"D"}},
                        Modes(),
                        Statuses(),
                        Agencies(),
                        {"", ""},
                        {"Show Address", "address", Start{true}, If{[](Row settings) { return settings.Text("order") != "P"; }}},
                        {"Start new page for  each group", "newPage", Start{false}},
                        FiveYears()}},
                      {"Family", {Policies()}}},
            .list = {.buttons = {{"&SMS", [](Row, Screens& screens) { screens.Show("ImmediateSMS"); }, "sms"}}},
            .report = Make};
}

}
