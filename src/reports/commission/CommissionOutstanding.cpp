/*
 * Lists premiums paid in a period for which no commission line exists, with the commission and
 * bonus that they should bring. Make finds them in SQL, reads the terms of all their policies at
 * once and drops those whose mode is not wanted. Valued then prices each on the terms of its due
 * date, and the table runs by month of payment or by policy.
 */
#include "core/PaidPremiums.h"
#include "platform/data/SqlFunctions.h"
#include "reports/commission/Bills.h"
#include "reports/commission/Reports.h"

namespace reports {
namespace {
using namespace column;

struct Unbilled : Row {
    int policyYear;
    Figure commission{}, bonus{};
};

Unbilled Valued(Row due, const ledger::Terms& terms)
{
    // Counts full months: 11 months after commencement give 11 / 12 + 1 = year 1, and 12 months
    // give year 2.
    const int year = MonthsBetween(due.Date("DOC"), due.Date("DueDate")) / 12 + 1;
    const auto earning = EarningOn(terms, year, due.Amount("PremiumAmount"));
    const Row then = OnTerms(due, terms, due.Date("DueDate"));
    // A premium without rates keeps its line, with both figures left empty, so the deposit is
    // still seen.
    return earning ? Unbilled{then, year, earning->commission, earning->Bonus()} : Unbilled{then, year};
}

Report Make(Row settings)
{
    const bool byMonth = settings.Text("order") == "M";
    Query query(settings);
    query.In("p.AgencyInternalNo", "agencies").Between("d.PaidOn");
    // Any line for the policy and due date counts as billed, whatever its amount.
    query.Where("not exists (select 1 from CommissionDetail as x where x.PolicyPropInternalNo = d.PolicyPropInternalNo and x.DueDate = d.DueDate)");
    // The choice of a type goes by calendar years, unlike the type that is printed.
    const QString years = "YearOf(d.DueDate) - YearOf(t.Date)";
    // A policy begun in December 2023 with a premium due in January 2024 differs by 1 and is
    // chosen as second or third year, though Valued puts it in year 1.
    if (const int band = settings.Int("band"); band != allBands)
        query.Where(years + (band == FirstYear ? " < 1" : band == SecondOrThirdYear ? " between 1 and 2" : " >= 3"));
    std::vector<Row> dues = query.Rows("select d.DueDate, d.PremiumAmount, d.PaidOn, " + PolicyColumns() + " from " + PaidPremiums() + " as d" +
                                       JoinPolicy("d") + "{where}" + OrderOf({}, byMonth ? "d.PaidOn, h.Name" : "") + ", d.DueDate");
    const auto terms = ledger::ReadTerms(Db(), KeysOf(dues, "PolicyPropInternalNo"));
    // The result of the search is used without a test, so the terms must cover every policy in
    // dues; that is why their keys are taken from dues itself.
    const auto termsOf = [&terms](Row due) { return terms.constFind(due.Int("PolicyPropInternalNo"))->On(due.Date("DueDate")); };
    // The mode in force on the due date is known only from the terms, so this choice can't be part
    // of the query.
    std::erase_if(dues, [&](Row due) { return !TakesMode(settings, termsOf(due).mode); });
    const std::vector<Unbilled> rows = Worked(dues, [&](Row due) { return Valued(due, termsOf(due)); });

    const Column<Row> paidOn{"Payment Date", Of("PaidOn")}, paid{"Premium", Of("PremiumAmount"), paise};
    std::vector<Column<Unbilled>> columns{policyNo.Once(), holder.Once(), commencement.Once(), plan.Once(), mode.Once(), paid.Once(),
                                          dueDate,         paidOn};
    if (byMonth) columns = {paidOn.As("Date").Once(), holder.Once(), policyNo.Once(), commencement, plan, mode, paid, dueDate};
    // Goes by the policy year that priced the line, so type and amount agree: year 1, years 2 and
    // 3, then all later ones.
    const auto type = [](const Unbilled& due) {
        return BandText(due.policyYear == 1 ? FirstYear : due.policyYear <= 3 ? SecondOrThirdYear : SubsequentYear);
    };
    columns.insert(columns.end(), {Figures("Commission Receivable", &Unbilled::commission),
                                   Figures("Bonus Receivable", &Unbilled::bonus),
                                   {"Type of Commission", type},
                                   agency});
    std::vector<Group<Unbilled>> groups{group::Policy()};
    if (byMonth) groups = {group::Month("PaidOn", " Month Total"), group::Namesakes(), {.key = policyKey, .foot = Foot::Never}};
    const Block list = MakeTable<Unbilled>(rows, columns, groups, "Grand Total");
    return ListReport((byMonth ? "Month Wise Outstanding Commission" : "Policy No wise Outstanding Commission") + Period(settings), Landscape,
                      NoteFigures(list, rows, {&Unbilled::commission}));
}

}

Entity CommissionOutstanding()
{
    // Make tests for M alone; any other order gives the list by policy.
    return {.name = "Commission Outstanding",
            .newRow = WholeMonth,
            .pages = {{"Main",
                       {Dates("Payment Date Range"), Orders({{"Payment Month  wise", "M"}, {"Policy No wise", "P"}}), TypeOfCommission(),
                        Modes("Mode of Payment :"), Agencies()}}},
            .report = Make};
}

}
