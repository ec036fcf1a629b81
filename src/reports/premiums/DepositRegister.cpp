#include "core/Codes.h"
#include "core/NextPremium.h"
#include "platform/data/Show.h"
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

bool IsReturned(Row deposit) { return deposit.Has("BounceDate"); }

// What a cheque that came back would have brought is struck out, and no total counts it.
Column<Row> Received(const QString& caption, const char* name)
{
    Column<Row> column = Amount(caption, name);
    column.value = [name](Row deposit) {
        Cell cell(deposit.Amount(name));
        cell.strike = IsReturned(deposit);
        return cell;
    };
    column.adds = [name](Row deposit) { return IsReturned(deposit) ? Money() : deposit.Amount(name); };
    return column;
}

QString PaymentText(Row deposit)
{
    const QString payment = codes::Text(codes::depositPayments, deposit.Int("ChequeNo"));
    return IsReturned(deposit) ? payment + ", returned " + FormatDate(deposit.Date("BounceDate")) : payment;
}

Report Make(Row settings)
{
    const Order order = OrderFor(settings);
    Query query(settings);
    query.In("p.AgencyInternalNo", "agencies").In("p.Mode", "modes").In("p.PolicyPropInternalNo", "policies").Between("dt.Date");
    const std::vector<Row> deposits = query.Rows(
        R"(select dt.Date as PaidOn, d.NoOfInstallment, d.PremiumAmount, d.LateFee, d.OtherAmount, d.ChequeNo, d.ReceiptNo, d.BounceDate,
            coalesce(d.ServiceTax, 0) + coalesce(d.LateFeeServiceTax, 0) as ServiceTax, d.PremiumAmount + d.OtherAmount + d.LateFee +
            coalesce(d.ServiceTax, 0) + coalesce(d.LateFeeServiceTax, 0) as NetAmount, )" +
        PremiumOn("(select min(u.DueDate) from PremiumDue as u where u.PremiumDepositInternalNo = d.PremiumDepositInternalNo)") +
        " as OnlyPremium, " + PolicyColumns() + ", " + PolicyAddresses() +
        " from PremiumDeposit as d join InsuranceTransaction as dt on dt.TransactionInternalNo = d.PremiumDepositInternalNo" + JoinPolicy("d") +
        "{where}" + order.sql + ", d.PremiumDepositInternalNo");

    std::vector<Column<Row>> columns = order.leading;
    columns.insert(columns.end(), {plan,
                                   mode,
                                   {"Premium", Of("OnlyPremium"), paise},
                                   {"No of Inst.", Of("NoOfInstallment")},
                                   Received("Total Premium", "PremiumAmount"),
                                   Received("Late Fee", "LateFee"),
                                   Received("Others", "OtherAmount"),
                                   Received("Service Tax", "ServiceTax"),
                                   Received("Net Amount", "NetAmount"),
                                   {"Mode of Payment", PaymentText},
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
