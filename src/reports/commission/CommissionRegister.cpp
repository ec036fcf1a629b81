/*
 * Lists the commission bills of a period by agency, with what each paid, what was taken off and
 * what is still open. Sql fetches one row for each bill and sums its lines, recoveries and
 * deductions in subqueries. Make narrows the bills to the exact dates, sorts them and adds columns
 * for rare items only where some bill has them.
 */
#include "reports/commission/Bills.h"
#include "reports/commission/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;

QString Sql()
{
    // Counts from the policy's commencement to the due date: 0 to 11 months go to SumComm1, 12 and
    // more to SumComm2. The alias x is the line being summed inside SumOfBill.
    const QString months = "MonthsBetween((select Date from InsuranceTransaction where TransactionInternalNo = x.PolicyPropInternalNo), x.DueDate)";
    // CommEntBonus is the commission of lines that carry a bonus. It is already part of SumComm1
    // and SumComm2, so it must not be added to them again.
    return "select m.AgencyInternalNo, g.AgencyName, m.Month, m.Year, m.BillNo, m.TDS, m.Surcharge, m.Other, m.NetAmount, m.ChequeAmount, " +
           SumOfBill("CommissionDetail", "CommissionAmount", months + " < 12") + " as SumComm1, " +
           SumOfBill("CommissionDetail", "CommissionAmount", months + " >= 12") + " as SumComm2, " +
           SumOfBill("CommissionDetail", "CommissionAmount", "x.Bonus <> 0") + " as CommEntBonus, " + SumOfBill("CommissionDetail", "Bonus") +
           " as Bonus, " + SumOfBill("CommissionRecovery", "Amount") + " as TotRecovery, " + SumOfBill("CommissionDeduction", "Amount") +
           " as TotDeduction" + RareColumns() + " from Commission as m join Agency as g on g.AgencyInternalNo = m.AgencyInternalNo {where}";
}

Report Make(Row settings)
{
    const QDate from = settings.Date("from"), to = settings.Date("to");
    Query query(settings);
    // Only a first, coarse choice: for November 2023 to February 2024 it reads both years whole,
    // and the exact dates are tested next.
    query.In("m.AgencyInternalNo", "agencies").Where("m.Year between :first and :last", {{"first", from.year()}, {"last", to.year()}});
    std::vector<Row> bills = query.Rows(Sql());
    // Without a first date no bill is kept. An invalid last date has the same effect, because
    // every valid date is later.
    std::erase_if(bills, [&](Row bill) { return !from.isValid() || BillDate(bill) < from || BillDate(bill) > to; });
    // The agency's number follows its name so that two agencies of one name do not mix, which
    // would break up their groups.
    std::ranges::sort(bills, {}, [](Row bill) {
        return std::tuple(bill.Text("AgencyName").toLower(), bill.Int("AgencyInternalNo"), BillDate(bill), bill.Int("BillNo"));
    });

    const auto stored = [](const QString& caption, const char* name) { return Column<Row>{caption, Of(name), paise, Add::EachRow}; };
    std::vector<Column<Row>> columns{
        {"Bill No", [](Row bill) { return bill.Text("Month") + '-' + bill.Text("Year") + '-' + bill.Text("BillNo"); }},
        stored("First Year", "SumComm1"),
        stored("Subsequent Year", "SumComm2"),
        stored("Commission Entitled To Bonus", "CommEntBonus"),
        Amount("Bonus", "Bonus", paiseOrBlank),
        {"Total", [](Row bill) { return bill.Amount("SumComm1") + bill.Amount("SumComm2") + bill.Amount("Bonus"); }, paise, Add::EachRow},
        stored("Less Recovery", "TotRecovery"),
        stored("Less Deduction", "TotDeduction"),
        stored("Less T.D.S.", "TDS"),
        stored("Less Surcharge", "Surcharge"),
        stored("Add/Less Others", "Other"),
        stored("Net Amount", "NetAmount"),
        stored("Cheque Amount", "ChequeAmount"),
        {"Balance", [](Row bill) { return bill.Amount("NetAmount") - bill.Amount("ChequeAmount"); }, paise, Add::EachRow}};
    // With these the columns add up to the net amount of every bill.
    for (const RareItem& item : rareItems) {
        // The name is built into the function itself, which is still called after this loop has
        // ended.
        const auto amount = [name = "Bill" + item.column](Row bill) { return bill.Amount(name); };
        // A column appears if at least one bill has an amount other than zero. It goes before the
        // last three columns, which must therefore remain net amount, cheque amount and balance;
        // items keep the order of rareItems.
        if (std::ranges::any_of(bills, [&](Row bill) { return amount(bill) != 0; }))
            columns.insert(columns.end() - 3, {item.caption, amount, paise, Add::EachRow});
    }
    const Block list = MakeTable<Row>(bills, columns, {group::Agency()}, "Grand Total");
    return ListReport("Commission Register" + Period(settings), Landscape, {list});
}

}

Entity CommissionRegister()
{
    return {
        .name = "Commission Register", .newRow = ThisFinancialYear, .pages = {{"Main", {Dates("Bill Date Range"), AllAgencies()}}}, .report = Make};
}

}
