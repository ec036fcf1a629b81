#include "reports/commission/Bills.h"
#include "reports/commission/Reports.h"

namespace reports {
namespace {
using namespace column;

QString BillMonth(Row line) { return line.Text("Month") + '/' + line.Text("Year"); }

// What the bills have brought for each premium, and the last of these bills. What a later one took back in full doesn't count.
const QString paidByPremium = R"((
    select PolicyPropInternalNo, DueDate, max(CommissionInternalNo) as CommissionInternalNo, round(sum(CommissionAmount), 4) as CommissionAmount,
        max(ActualCommission) as ActualCommission
    from CommissionDetail as x where not exists (select 1 from CommissionRecovery as r where r.PolicyPropInternalNo = x.PolicyPropInternalNo
        and r.DueDate = x.DueDate and r.CommissionInternalNo > x.CommissionInternalNo and r.Amount >= x.CommissionAmount)
    group by PolicyPropInternalNo, DueDate))";

// The dates are those on which the premiums fell due. What is short is owed to the agency of the bill, whoever serves the policy today.
Report Make(Row settings)
{
    Query query(settings);
    query.In("m.AgencyInternalNo", "agencies").Between("d.DueDate").Where("d.CommissionAmount < d.ActualCommission");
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
    return {.name = "Short Commission",
            .caption = "Short Commission",
            .newRow = WholeMonth,
            .pages = {{"Main", {Dates("Payment Date Range"), Agencies()}}},
            .report = Make};
}

}
