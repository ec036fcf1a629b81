#include "reports/commission/Bills.h"
#include "reports/commission/Reports.h"

namespace reports {
namespace {
using namespace column;

QString BillMonth(Row line) { return line.Text("Month") + '/' + line.Text("Year"); }

// What the bills have brought for each premium, told with the last of these bills (FromLast is 1). Bills may be entered in any order, so their dates
// count. What was taken back in full is left out: that is what earlier bills have paid or, if there is none, the one that takes it back. A bill may
// also take back what an earlier one has paid and pay it anew.
const QString paidByPremium = R"((
    select PolicyPropInternalNo, DueDate, CommissionInternalNo, round(sum(CommissionAmount) over Premium, 4) as CommissionAmount,
        max(ActualCommission) over Premium as ActualCommission,
        row_number() over (Premium order by BillDate desc, CommissionInternalNo desc) as FromLast
    from (select d.*, bill.Date as BillDate, min(bill.Date) over (partition by d.PolicyPropInternalNo, d.DueDate) as FirstBill
        from CommissionDetail as d join InsuranceTransaction as bill on bill.TransactionInternalNo = d.CommissionInternalNo) as x
    where not exists (select 1 from CommissionRecovery as r join InsuranceTransaction as bill on bill.TransactionInternalNo = r.CommissionInternalNo
        where r.PolicyPropInternalNo = x.PolicyPropInternalNo and r.DueDate = x.DueDate and r.Amount >= x.CommissionAmount
        and (bill.Date > x.BillDate or (bill.Date = x.BillDate and x.BillDate = x.FirstBill)))
    window Premium as (partition by PolicyPropInternalNo, DueDate)))";

// The dates are those on which the premiums fell due. What is short is owed to the agency of the bill, whoever serves the policy today.
Report Make(Row settings)
{
    Query query(settings);
    query.In("m.AgencyInternalNo", "agencies").Between("d.DueDate").Where("d.FromLast = 1 and d.CommissionAmount < d.ActualCommission");
    std::vector<Row> lines = query.Rows("select m.Month, m.Year, m.BillNo, d.DueDate, d.CommissionAmount, d.ActualCommission, " +
                                        PolicyColumns("billed") + " from " + paidByPremium +
                                        " as d join Commission as m on m.CommissionInternalNo = d.CommissionInternalNo join Agency as billed on "
                                        "billed.AgencyInternalNo = m.AgencyInternalNo" +
                                        JoinPolicy("d") + "{where}" + OrderOf("P") + ", d.DueDate");
    const auto terms = ledger::ReadTerms(Db(), KeysOf(lines, "PolicyPropInternalNo"));
    for (Row& line : lines) line = OnTerms(line, terms.constFind(line.Int("PolicyPropInternalNo"))->On(line.Date("DueDate")), line.Date("DueDate"));
    std::ranges::stable_sort(lines, {}, [](Row line) { return BillDate(line).toString("yyyyMM"); });

    const Block list = MakeTable<Row>(
        lines,
        {Column<Row>{"Commission Month", BillMonth}.Once(),
         holder.Once(),
         policyNo.Once(),
         commencement,
         plan,
         dueDate,
         Amount("Comm. Receivable", "ActualCommission"),
         Amount("Comm. Received", "CommissionAmount"),
         {"Net Receivable", [](Row line) { return line.Amount("ActualCommission") - line.Amount("CommissionAmount"); }, paise, Add::EachRow},
         {"Bill Date", BillMonth},
         {"Type of Commission", [](Row line) { return BandText(BandOf(line.Date("DOC"), line.Date("DueDate"))); }},
         agency},
        {{.key = BillMonth, .total = "Month Total", .rule = true}}, "Grand Total");
    return ListReport("Month Wise Short Commission" + Period(settings), Landscape, {list});
}

}

Entity ShortCommission()
{
    return {.name = "Short Commission", .newRow = WholeMonth, .pages = {{"Main", {Dates("Payment Date Range"), Agencies()}}}, .report = Make};
}

}
