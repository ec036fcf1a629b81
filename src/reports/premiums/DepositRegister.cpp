#include "core/Codes.h"
#include "reports/common/Columns.h"
#include "reports/premiums/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;

struct Order {
    QString title, sql;
    std::vector<Column<Row>> leading;
    std::vector<Group<Row>> groups{};
};

Order OrderFor(Row settings)
{
    const QString order = settings.Text("order");
    if (order == "F")
        return {"Family",
                OrderOf("F", "dt.Date"),
                {holder.Once(), policyNo.As("PolicyNo")},
                {group::Family(settings, "Family Total"), group::HolderInFamily()}};
    if (order == "H") return {"Holder", OrderOf("H") + ", dt.Date", {holder.Once(), policyNo}, {group::Holder(settings, false)}};
    if (order == "P") return {"Policy No", OrderOf("P") + ", dt.Date", {policyNo.Once(), holder}};
    Group<Row> month = group::Month("PaidOn", "Month Total");
    month.start = group::StartOf(settings);
    return {"Month", OrderOf({}, "dt.Date, h.Name"), {holder, policyNo}, {month, group::Day("PaidOn")}};
}

Report Make(Row settings)
{
    const Order order = OrderFor(settings);
    Query query(settings);
    query.In("p.AgencyInternalNo", "agencies").In("p.Mode", "modes").In("p.PolicyPropInternalNo", "policies").Between("dt.Date");
    const std::vector<Row> deposits = query.Rows(
        R"(select dt.Date as PaidOn, d.NoOfInstallment, d.PremiumAmount, d.LateFee, d.OtherAmount, d.ServiceTax, d.ChequeNo, d.ReceiptNo,
            d.PremiumAmount + d.OtherAmount + d.LateFee + coalesce(d.ServiceTax, 0) as NetAmount, )" +
        PolicyColumns() + ", " + PolicyAddresses() +
        " from PremiumDeposit as d join InsuranceTransaction as dt on dt.TransactionInternalNo = d.PremiumDepositInternalNo" + JoinPolicy("d") +
        "{where}" + order.sql + ", d.PremiumDepositInternalNo");

    std::vector<Column<Row>> columns = order.leading;
    columns.insert(columns.end(), {plan,
                                   mode,
                                   premium,
                                   {"No of Inst.", Of("NoOfInstallment")},
                                   Amount("Total Premium", "PremiumAmount"),
                                   Amount("Late Fee", "LateFee"),
                                   Amount("Others", "OtherAmount"),
                                   Amount("Service Tax", "ServiceTax"),
                                   Amount("Net Amount", "NetAmount"),
                                   {"Mode of Payment", [](Row deposit) { return codes::Text(codes::depositPayments, deposit.Int("ChequeNo")); }},
                                   {"Receipt No", TextOf("ReceiptNo")},
                                   {"Deposit Date", Of("PaidOn")}});
    return ListReport(order.title + " wise Premium Deposit Register" + Period(settings), Landscape,
                      {MakeTable<Row>(deposits, columns, order.groups, "Grand Total")});
}

}

Entity PremiumDepositRegister()
{
    return {.name = "Premium Deposit Register",
            .caption = "Premium Deposit Register",
            .newRow = ThisMonth,
            .rules = {UntickAddress("F")},
            .pages = {{"Main",
                       {Dates("Deposit Date Range"),
                        Orders({{"Family wise", "F"}, {"Policy No wise", "P"}, {"Month wise", "M"}, {"Policy Holder wise", "H"}}),
                        Modes("Mode of Payment :"),
                        Agencies(),
                        {"", ""},
                        ShowAddress("F"),
                        NewPage("Start new page for each group")}},
                      {"Family", {Policies()}}},
            .report = Make};
}

}
