/*
 * Lists the unpaid instalments of loan interest in a period, a line for each, with the late fee
 * and the total pending on the policy. Make gathers the conditions from the settings and runs the
 * statement of Sql, whose subquery u brings the policy's sums along on each line; WithInterest
 * reckons the late fee from them as of today. As these figures repeat on all lines of a policy,
 * the table has to count them once per policy. Columns and groups both follow the chosen order, in
 * a wide or a narrow layout.
 */
#include "core/Modes.h"
#include "ledger/Loans.h"
#include "platform/system/Today.h"
#include "reports/premiums/Dues.h"
#include "reports/premiums/Reports.h"

namespace reports {
namespace {
using namespace column;

// An instalment of interest, with all that is pending on its policy.
struct InterestRow : Row {
    Money lateFee, pending;
};

// Only a policy's running loan has unpaid instalments; u sums them up.
QString Sql(const QString& order)
{
    // u reaches from the first unpaid instalment to :to, even from before :from. With 500 due on 1
    // January and on 1 July, a period up to 31 July and today 10 May, InterestAmount is 1,000,
    // Overdue 1 and OverdueAmount 500. The count has no else because a null isn't counted, whereas
    // the sum needs its 0 so as not to become null.
    return "select d.DueDate, d.Amount, n.Amount as LoanAmount, u.FUP, u.LoanDate, u.Principal, u.InterestAmount, u.Overdue, u.OverdueAmount, " +
           ledger::GrantedOn("n", "u.LoanDate") + " as GrantedOn, " + PolicyColumns() + ", " + PolicyAddresses() +
           R"( from LoanInterestDue as d join Loan as n on n.LoanInternalNo = d.LoanInternalNo
        join (select PolicyPropInternalNo, min(DueDate) as FUP, max(Date) as LoanDate, max(Loan.Amount) as Principal, sum(unpaid.Amount) as InterestAmount,
                count(case when DueDate <= :today then 1 end) as Overdue,
                sum(case when DueDate <= :today then unpaid.Amount else 0 end) as OverdueAmount
            from LoanInterestDue as unpaid join Loan on Loan.LoanInternalNo = unpaid.LoanInternalNo
            join InsuranceTransaction on TransactionInternalNo = Loan.LoanInternalNo
            where unpaid.InterestPaymentInternalNo is null and DueDate <= :to group by PolicyPropInternalNo) as u
            on u.PolicyPropInternalNo = n.PolicyPropInternalNo)" +
           JoinPolicy("n") + "{where}" + (order == "D" ? OrderOf({}, "d.DueDate, h.Name") : OrderOf(order) + ", d.DueDate");
}

// The late fee is that of the instalments due today, as the deposit of today asks for it; others of the period carry none yet.
InterestRow WithInterest(Row due)
{
    // In the example of Sql the fee is reckoned on the one instalment of 500, but the total
    // pending is 1,000 plus that fee.
    const Money pending = due.Amount("InterestAmount"), lateFee = plans::CalcLoanLateFee({.PlanInternalNo = due.Int("PlanInternalNo"),
                                                                                          .DOC = due.Date("DOC"),
                                                                                          .LoanDate = due.Date("LoanDate"),
                                                                                          .GrantedOn = due.Date("GrantedOn"),
                                                                                          .FirstDue = due.Date("FUP"),
                                                                                          .Count = due.Int("Overdue"),
                                                                                          .Principal = due.Amount("Principal"),
                                                                                          .Amount = due.Amount("OverdueAmount")},
                                                                                         Today());
    return {due, lateFee, pending + lateFee};
}

std::vector<Column<InterestRow>> Columns(Row settings, bool saving)
{
    using Columns = std::vector<Column<InterestRow>>;
    const QString order = settings.Text("order");
    const QHash<QString, Columns> leading{{"F", {holder.Once(), policyNo}},
                                          {"H", {AddressedHolder(settings), policyNo}},
                                          {"P", {policyNo.Once(), holder}},
                                          {"A", {area.Once(), HolderInArea(settings), policyNo}},
                                          {"D", {due::Day(settings), policyNo, holder}}};
    Columns columns = leading[order];
    // An unwanted set is inserted as an empty range, so the columns keep the order of these calls.
    const auto add = [&](bool wanted, const Columns& more) { columns.insert(columns.end(), more.begin(), wanted ? more.end() : more.begin()); };
    add(true, {saving ? commencement.As("Date of Comm.") : commencement, plan, mode});
    add(!saving, {sumAssured, {"Loan Taken", Of("LoanAmount"), rupees}});
    add(true, {{"Installment", Of("Amount"), rupees}, fup.As("Unpaid From")});
    add(order != "D", {dueDate});
    // Counts from the policy's first unpaid instalment to that of the line, in mode H whatever
    // mode the premiums have. Unlike the two figures after it, it belongs to the line.
    add(!saving || order == "D",
        {{order == "A" ? "Pend Prem" : "Prem Pend", [](Row due) { return GetDueInstalmentCount("H", due.Date("FUP"), due.Date("DueDate")); }}});
    add(true, {{"Late Fee", &InterestRow::lateFee, rupees, Add::OncePerKey}, {"Total Pending", &InterestRow::pending, rupees, Add::OncePerKey}});
    add(!saving, {branchAgency.As("Br/Agency"), mobile});
    return columns;
}

Report Make(Row settings)
{
    const QString order = settings.Text("order");
    Query query = ChosenForDues(settings).In("p.AgencyInternalNo", "agencies").In("p.Mode", "modes");
    query.In(StatusOfLoan(settings, "u.LoanDate"), "statuses");
    query.Between("d.DueDate").NotOlder("u.FUP");
    // u is joined by policy, so its own test for unpaid instalments says nothing of d: without
    // this one, paid instalments in the period would be listed too.
    query.Where("d.InterestPaymentInternalNo is null").Where(ledger::OwesInterest("u.LoanDate"), {{"today", Today()}});
    const bool saving = settings.Text("layout") == "S";
    const std::vector<Row> dues = query.Rows(Sql(order), {{"today", Today()}});
    ledger::SetSumsInForce(Db(), dues);
    // policyKey tells OncePerKey which lines belong together: two lines of a policy with 1,020
    // pending add 1,020 to the total, not 2,040.
    const Block list = MakeTable<InterestRow>(Worked(dues, WithInterest), Columns(settings, saving), DueGroups<InterestRow>(settings, false),
                                              "Grand Total", policyKey);
    const QHash<QString, QString> words{{"F", "Family"}, {"H", "Holder"}, {"P", "Policy No"}, {"A", "Area"}, {"D", "Date"}};
    if (saving) return NarrowList(words[order] + (order == "F" ? " Wise" : " wise") + " Loan Interest Due", settings, list);
    return ListReport(words[order] + " Wise Loan Interest Due" + Period(settings), Landscape, {list});
}

}

Entity LoanReminder() { return DueSettings("Loan Reminder", Make); }

}
