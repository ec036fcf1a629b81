/*
 * Lists policies with their cover, bonus, surrender value and loan, as of today or of the day of a
 * death. Make fetches the policies, then their parts and the premiums paid for all of them
 * together, and StatusOf turns each policy into one StatusRow. The table has the columns of the
 * chosen order first and the shared ones after them.
 */
#include "platform/system/Today.h"
#include "reports/common/Worth.h"
#include "reports/policies/Reports.h"

namespace reports {
namespace {
using namespace column;

// Being a Row itself, it can be shown by the columns made for Row as well as by those that point
// at its own members.
struct StatusRow : Row {
    QDate unpaidFrom{};
    Money paid{}, loanTaken{};
    Figure cover = 0, bonus = 0, surrender = 0, loan = 0;
};

// Nothing is left of a policy that was surrendered or claimed but the premiums paid. One that is left to claim has the cover that it had on the day
// of the death.
StatusRow StatusOf(Row policy, const PolicyParts& parts, Money paid)
{
    // If EndedOn is 3 May 2020, the worth and the sum in force are those of that day; without a
    // valid date they are today's.
    const QDate died = policy.Date("EndedOn"), day = died.isValid() ? died : Today();
    const Worth worth = Worth::Of(policy, day, parts);
    // The sum on which these values rest. The next premium may be for another one.
    policy["SumAssured"] = parts.terms.InForce(day, policy.Text("PolicyStatus")).terms.sumAssured;
    // What is not listed here keeps its default: no unpaid date, no loan taken and 0 for the four
    // figures.
    if (worth.state == Worth::Closed) return {policy, {}, paid};
    const QDate unpaid = policy.Date("PayableFrom");
    // The values go by position, in the order of StatusRow's fields, so a field put between them
    // there needs its value here.
    return {policy, unpaid, paid, policy.Amount("LoanAmount"), worth.RiskCover(), worth.VestedBonus(), worth.SurrenderValue(), worth.Loan()};
}

struct Order {
    QString title;
    std::vector<Column<StatusRow>> columns;
    std::vector<Group<StatusRow>> groups;
};

Order OrderFor(Row settings)
{
    const QString order = settings.Text("order");
    if (order == "F") return {"Family", {holder.Once(), policyNo, commencement, plan}, {group::Family(settings), group::HolderInFamily()}};
    if (order == "H") return {"Holder", {policyNo, commencement, plan}, {group::Holder(settings)}};
    // Codes other than F and H end here.
    return {"Plan No", {planNo.Once(), holder, policyNo, commencement, terms}, {group::Plan(settings)}};
}

Report Make(Row settings)
{
    const QString by = settings.Text("order");
    Query query(settings);
    by == "F" ? query.Only("p.PolicyPropInternalNo", "policies") : query.In("p.PolicyPropInternalNo", "policies");
    query.InAgenciesAndStatuses().In("p.Mode", "modes");
    const auto policies = query.Rows("select " + PayableFrom() + " as PayableFrom, " + PolicyColumns() + ", " + Worth::Columns() + ", " +
                                     PolicyAddresses() + FromPolicy() + Worth::Joins() + "{where}" + OrderOf(by, by == "F" ? "i.PlanNo" : ""));
    // Read before the premiums paid, which need them. Both results are looked up by
    // PolicyPropInternalNo, and a policy without an entry gets an empty default.
    const auto parts = ReadParts(KeysOf(policies, "PolicyPropInternalNo"));
    const auto paid = PremiumsPaid(policies, parts);
    const std::vector<StatusRow> rows = Worked(policies, [&](Row policy) {
        const int key = policy.Int("PolicyPropInternalNo");
        return StatusOf(policy, parts.value(key), paid.value(key));
    });

    Order order = OrderFor(settings);
    order.columns.insert(order.columns.end(), {mode,
                                               sumAssured.Summed(),
                                               premium,
                                               {"FUP Date", &StatusRow::unpaidFrom},
                                               status,
                                               {"Premium Paid", &StatusRow::paid, paise, Add::EachRow},
                                               Figures("Risk Cover", &StatusRow::cover),
                                               Figures("Vested Bonus", &StatusRow::bonus),
                                               Figures("Surr. Value", &StatusRow::surrender),
                                               {"Loan Taken", &StatusRow::loanTaken, paise, Add::EachRow},
                                               Figures("Tot.Loan Available", &StatusRow::loan)});
    // The four figures named here are those with a Figures column above, so a further one has to
    // be added in both places.
    return ListReport(order.title + " wise Policy Status", Landscape,
                      NoteFigures(MakeTable<StatusRow>(rows, order.columns, order.groups, "Grand Total"), rows,
                                  {&StatusRow::cover, &StatusRow::bonus, &StatusRow::surrender, &StatusRow::loan}));
}

}

Entity PolicyStatus()
{
    // The chosen letter goes to OrderFor for the groups and to OrderOf for the sorting, so one
    // added here has to be known to both.
    return {.name = "Policy Status Report",
            .rules = {UntickAddress()},
            .pages = {{"Main",
                       {Orders({{"Family wise", "F"}, {"Plan No Wise", "N"}, {"Policy Holder wise", "H"}}),
                        Modes(),
                        Statuses(),
                        Agencies(),
                        {"", ""},
                        ShowAddress(),
                        NewPage("Start new page for each group")}},
                      {"Family", {Policies()}}},
            .report = Make};
}

}
