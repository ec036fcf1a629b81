#include "core/Codes.h"
#include "core/PaidPremiums.h"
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
                OrderOf("F", "d.PaidOn"),
                {holder.Once(), policyNo.As("PolicyNo")},
                {group::Family(settings, "Family Total"), group::HolderInFamily()}};
    if (order == "H") return {"Holder", OrderOf("H") + ", d.PaidOn", {holder.Once(), policyNo}, {group::Holder(settings, false)}};
    if (order == "P") return {"Policy No", OrderOf("P") + ", d.PaidOn", {policyNo.Once(), holder}};
    Group<Row> month = group::Month("PaidOn", "Month Total");
    month.start = group::StartOf(settings);
    return {"Month", OrderOf({}, "d.PaidOn, h.Name"), {holder, policyNo}, {month, group::Day("PaidOn")}};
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

// What was received and when, with the first due that it paid. Where nobody entered the day of payment, a deposit has a line for each day on which
// its premiums count as paid, as in all other papers.
QString Received()
{
    const QString deposit =
                      "x.PremiumDepositInternalNo, x.PremiumDepositDetailInternalNo, x.PolicyPropInternalNo, x.ChequeNo, x.ReceiptNo, x.BounceDate",
                  itsDues = "from PremiumDue as u where u.PremiumDepositInternalNo = x.PremiumDepositInternalNo "
                            "and u.PremiumDepositDetailInternalNo = x.PremiumDepositDetailInternalNo",
                  tax = "coalesce(x.ServiceTax, 0) + coalesce(x.LateFeeServiceTax, 0)",
                  isSpread = "x.PaidWhenDue = 1 and exists (select 1 " + itsDues + ')';
    return "(select " + deposit + ", t.Date as PaidOn, case when " + isSpread + " then 0 else x.NoOfInstallment end as NoOfInstallment, case when " +
           isSpread + " then 0 else x.PremiumAmount end as PremiumAmount, x.LateFee, x.OtherAmount, " + tax +
           " as ServiceTax, (select min(u.DueDate) " + itsDues +
           ") as DueDate from PremiumDeposit as x join InsuranceTransaction as t on t.TransactionInternalNo = x.PremiumDepositInternalNo where not "
           "(" +
           isSpread + ") or x.LateFee + x.OtherAmount + " + tax + " <> 0 union all select " + deposit +
           ", u.PaidOn, count(*), sum(u.PremiumAmount), 0, 0, 0, min(u.DueDate) from PremiumDeposit as x join (select PremiumDepositInternalNo, "
           "PremiumDepositDetailInternalNo, PremiumAmount, DueDate, " +
           PaymentDay("due") +
           " as PaidOn from PremiumDue as due) as u on u.PremiumDepositInternalNo = x.PremiumDepositInternalNo "
           "and u.PremiumDepositDetailInternalNo = x.PremiumDepositDetailInternalNo where x.PaidWhenDue = 1 group by " +
           deposit + ", u.PaidOn) as d";
}

QDate DueOf(Row deposit) { return deposit.Date(deposit.Has("DueDate") ? "DueDate" : "PaidOn"); }

Report Make(Row settings)
{
    const Order order = OrderFor(settings);
    Query query(settings);
    query.In("p.AgencyInternalNo", "agencies").In("p.PolicyPropInternalNo", "policies").Between("d.PaidOn");
    std::vector<Row> deposits = query.Rows("select d.PaidOn, d.DueDate, d.NoOfInstallment, d.PremiumAmount, d.LateFee, d.OtherAmount, d.ServiceTax, "
                                           "d.PremiumAmount + d.OtherAmount + d.LateFee + d.ServiceTax as NetAmount, d.ChequeNo, d.ReceiptNo, "
                                           "d.BounceDate, " +
                                           PolicyColumns() + ", " + PolicyAddresses() + " from " + Received() + JoinPolicy("d") + "{where}" +
                                           order.sql + ", d.PremiumDepositInternalNo");
    // A deposit stands beside the terms that it paid.
    const auto terms = ledger::ReadTerms(Db(), KeysOf(deposits, "PolicyPropInternalNo"));
    const auto termsOf = [&terms](Row deposit) { return terms.constFind(deposit.Int("PolicyPropInternalNo"))->On(DueOf(deposit)); };
    std::erase_if(deposits, [&](Row deposit) { return !TakesMode(settings, termsOf(deposit).mode); });
    for (Row& deposit : deposits) deposit = OnTerms(deposit, termsOf(deposit), DueOf(deposit));

    std::vector<Column<Row>> columns = order.leading;
    columns.insert(columns.end(), {plan,
                                   mode,
                                   {"Premium", [&](Row deposit) { return termsOf(deposit).PremiumOn(DueOf(deposit)); }, paise},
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
