#include "reports/premiums/Calendar.h"
#include "reports/premiums/Reports.h"

namespace reports {
namespace {
using namespace column;

Report Make(const Calendar& calendar)
{
    Query query = calendar.Chosen("nt.Date");
    query.Where("d.DueDate between :from and :to", {{"from", calendar.from}, {"to", calendar.to}});
    // A loan that a surrender, a death or the end of a discontinued fund has settled bears no interest any more. With the maturity its last
    // instalment falls due.
    query.Where("(d.InterestPaymentInternalNo is not null or (coalesce(p.FundEndsOn >= d.DueDate, true) "
                "and coalesce(p.EndedOn >= d.DueDate, true) and not exists (select 1 from Maturity as x join InsuranceTransaction as xt "
                "on xt.TransactionInternalNo = x.MaturityInternalNo where x.PolicyPropInternalNo = n.PolicyPropInternalNo "
                "and x.MaturityType <> 'MA' and " +
                ClosesPolicy("x") + " and xt.Date <= d.DueDate)))");
    const std::vector<Row> dues = query.Rows(
        "select d.DueDate, d.Amount, n.LoanInternalNo, n.Amount as LoanAmount, n.InterestPaymentInternalNo as RepaidBy, nt.Date as LoanDate, " +
        PolicyColumns() + ", " + PolicyAddresses() + R"( from LoanInterestDue as d join Loan as n on n.LoanInternalNo = d.LoanInternalNo
            join InsuranceTransaction as nt on nt.TransactionInternalNo = n.LoanInternalNo)" +
        JoinPolicy("n") + "{where}" + calendar.Order() + ", nt.Date, n.LoanInternalNo, d.DueDate");
    const auto terms = ledger::ReadTerms(Db(), KeysOf(dues, "PolicyPropInternalNo"));
    std::vector<CalendarEntry> entries;
    for (const Row& due : dues) {
        const QDate day = due.Date("DueDate");
        const ledger::Terms& then = terms.constFind(due.Int("PolicyPropInternalNo"))->InForce(day, due.Text("PolicyStatus")).terms;
        if (calendar.Takes(then.mode)) entries.push_back({OnTerms(due, then, day), day, due.Amount("Amount")});
    }

    const Calendar::Paper paper{calendar.byFamily ? "Family Wise Loan Interest Calender" : "Holder Wise Loan Interest Calender"};
    const Column<Row> loanDate{"Loan Date", Of("LoanDate")};
    // What is owed no more is struck out: a new loan includes the old one, and what a repayment leaves is a loan again.
    const Column<Row> loan = StruckOut(Amount("Loan Amt", "LoanAmount", rupees).Summed(Add::No), "RepaidBy");
    if (calendar.isQuickLook) return calendar.QuickLook(paper, entries, "LoanInternalNo", {loanDate, loan.Summed()});

    const Column<Row> interest = Amount("Interest Amount", "Amount");
    if (calendar.byFamily) return calendar.Detailed(paper, entries, {loanDate, plan.As("Plan Det."), loan, dueDate, interest});
    return calendar.Detailed(paper, entries, {loanDate, plan.As("Plan Details"), sumAssured, loan.As("Loan Amount"), dueDate, interest});
}

}

Entity LoanInterestCalendar() { return Calendar::Settings("Loan Interest Calender", Make); }

}
