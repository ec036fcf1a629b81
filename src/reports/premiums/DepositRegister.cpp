/*
 * Lists what was received as premium deposits between two dates, with late fees, taxes and other
 * amounts apart. OrderFor settles sorting, leading columns and groups, and Deposits supplies the
 * SQL table that Make queries. Make then finds the terms in force at the due date of each deposit,
 * drops those whose mode was not ticked, and lets the rows take on these terms before they are
 * printed. DueOf must give the same day at each of these steps.
 */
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
    // F, H and P are tested by name, and whatever else comes is treated as the order by month.
    // Sorting and groups belong together: a group is formed from neighbouring rows.
    const QString order = settings.Text("order");
    if (order == "F")
        return {"Family",
                OrderOf("F", "d.PaidOn"),
                {holder.Once(), policyNo.As("PolicyNo")},
                {group::Family(settings, "Family Total"), group::HolderInFamily()}};
    if (order == "H") return {"Holder", OrderOf("H") + ", d.PaidOn", {holder.Once(), policyNo}, {group::Holder(settings, false)}};
    if (order == "P") return {"Policy No", OrderOf("P") + ", d.PaidOn", {policyNo.Once(), holder}};
    Group<Row> month = group::Month("PaidOn", "Month Total"), day = group::Day("PaidOn");
    // The choice of a new page applies to the month only; the days within it follow one another.
    month.start = group::StartOf(settings);
    day.foot = Foot::SeveralSoFar;
    return {"Month", OrderOf({}, "d.PaidOn, h.Name"), {holder, policyNo}, {month, day}};
}

// What a cheque that came back would have brought is struck out.
Column<Row> Received(const QString& caption, const char* name) { return StruckOut(Amount(caption, name), "BounceDate"); }

QString PaymentText(Row deposit)
{
    // ChequeNo is looked up here as a code for the kind of payment. If that gives no text,
    // removeAll takes the empty entry out, and a returned cheque reads "returned ..." without a
    // comma in front.
    QStringList texts{codes::Text(codes::depositPayments, deposit.Int("ChequeNo"))};
    if (deposit.Has("BounceDate")) texts << "returned " + FormatDate(deposit.Date("BounceDate"));
    texts.removeAll(QString());
    return texts.join(", ");
}

// What was received from one day to another, with the first due that it paid. Where nobody entered the day of payment, each premium counts on the day
// that PaymentDay tells, as in all other papers: such a deposit has a line for each of these days, and one for what it paid besides.
QString Deposits()
{
    // Take a PaidWhenDue deposit of three premiums of 1,000 with a late fee of 50. The second
    // select gives a line of 1,000 for each day of payment; the first gives one with no premium
    // and the fee, on the day of entry. Without a fee, tax or other amount that line is left out.
    // If no premium is linked, %3 is false and the first select shows the deposit whole. The
    // second has no date limit of its own and relies on the caller's condition on d.PaidOn.
    return QString(R"((
        select %1, entered.Date as PaidOn, (select min(u.DueDate) from PremiumDue as u where %2) as DueDate,
            case when %3 then 0 else x.NoOfInstallment end as NoOfInstallment, case when %3 then 0 else x.PremiumAmount end as PremiumAmount,
            x.LateFee, x.OtherAmount, %4 as ServiceTax
        from PremiumDeposit as x join InsuranceTransaction as entered on entered.TransactionInternalNo = x.PremiumDepositInternalNo
        where entered.Date between :from and :to and (not (%3) or x.LateFee + x.OtherAmount + %4 <> 0)
        union all
        select %1, u.PaidOn, min(u.DueDate), count(*), sum(u.PremiumAmount), 0, 0, 0
        from PremiumDeposit as x join (select due.*, %5 as PaidOn from PremiumDue as due) as u on %2
        where x.PaidWhenDue = 1 group by %1, u.PaidOn) as d)")
        .arg("x.PremiumDepositInternalNo, x.PremiumDepositDetailInternalNo, x.PolicyPropInternalNo, x.ChequeNo, x.ReceiptNo, x.BounceDate",
             "u.PremiumDepositInternalNo = x.PremiumDepositInternalNo and u.PremiumDepositDetailInternalNo = x.PremiumDepositDetailInternalNo",
             "x.PaidWhenDue = 1 and exists (select 1 from PremiumDue as u where u.PremiumDepositInternalNo = x.PremiumDepositInternalNo "
             "and u.PremiumDepositDetailInternalNo = x.PremiumDepositDetailInternalNo)",
             "coalesce(x.ServiceTax, 0) + coalesce(x.LateFeeServiceTax, 0)", PaymentDay("due"));
}

// A deposit with no linked premium has no due date. The day of payment stands in, so that its
// terms can still be looked up.
QDate DueOf(Row deposit) { return deposit.Date(deposit.Has("DueDate") ? "DueDate" : "PaidOn"); }

Report Make(Row settings)
{
    const Order order = OrderFor(settings);
    Query query(settings);
    query.In("p.AgencyInternalNo", "agencies").In("p.PolicyPropInternalNo", "policies").Between("d.PaidOn");
    // The deposit's number comes last in the sorting, so that lines which are otherwise equal stay
    // grouped by deposit.
    std::vector<Row> deposits = query.Rows("select d.PaidOn, d.DueDate, d.NoOfInstallment, d.PremiumAmount, d.LateFee, d.OtherAmount, d.ServiceTax, "
                                           "d.PremiumAmount + d.OtherAmount + d.LateFee + d.ServiceTax as NetAmount, d.ChequeNo, d.ReceiptNo, "
                                           "d.BounceDate, " +
                                           PolicyColumns() + ", " + PolicyAddresses() + " from " + Deposits() + JoinPolicy("d") + "{where}" +
                                           order.sql + ", d.PremiumDepositInternalNo");
    // A deposit stands beside the terms that it paid.
    const auto terms = ledger::ReadTerms(Db(), KeysOf(deposits, "PolicyPropInternalNo"));
    // The result of constFind is dereferenced at once, so `terms` must have an entry for each
    // policy in `deposits`.
    const auto termsOf = [&terms](Row deposit) { return terms.constFind(deposit.Int("PolicyPropInternalNo"))->On(DueOf(deposit)); };
    // The mode is filtered here and not in the SQL, because it is the mode of the time that
    // counts. A policy that has since gone from monthly to yearly still appears under monthly for
    // its old deposits.
    std::erase_if(deposits, [&](Row deposit) { return !TakesMode(settings, termsOf(deposit).mode); });
    // Both arguments are worked out from the old row before it is replaced. The premium column
    // calls termsOf and DueOf again later, so the policy's key and the two dates must survive
    // OnTerms.
    for (Row& deposit : deposits) deposit = OnTerms(deposit, termsOf(deposit), DueOf(deposit));

    std::vector<Column<Row>> columns = order.leading;
    // "Premium" is a single instalment under the terms of the time, and "Total Premium" is what
    // the deposit brought: three instalments of 1,000 show as 1,000, 3 and 3,000. The lambda
    // refers to locals of Make, which is sound because the table is made before Make returns.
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
    // The order by policy number has no groups, so a new page for each group is not offered there.
    return {.name = "Premium Deposit Register",
            .newRow = ThisMonth,
            .rules = {UntickAddress("F")},
            .pages = {{"Main",
                       {Dates("Deposit Date Range"),
                        Orders({{"Family wise", "F"}, {"Policy No wise", "P"}, {"Month wise", "M"}, {"Policy Holder wise", "H"}}),
                        Modes("Mode of Payment :"),
                        Agencies(),
                        {"", ""},
                        ShowAddress("F"),
                        OnlyIf(InOrders("FMH"), NewPage("Start new page for each group"))}},
                      {"Family", {Policies()}}},
            .report = Make};
}

}
