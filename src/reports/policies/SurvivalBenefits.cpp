/*
 * Both papers start from Benefits, which gives one row for each benefit date in the chosen range.
 * It queries the rows, drops claimed ones if asked, puts each row on the right terms with its
 * amount, and last removes those that PaysHeirsNothing picks out. The register keeps claimed
 * benefits, while the letters leave them out, and the dead as well. Each paper then chooses its
 * own order, columns and grouping.
 */
#include "ledger/SurvivalBenefits.h"
#include "platform/system/Today.h"
#include "reports/policies/Intimation.h"
#include "reports/policies/Reports.h"
#include "worth/PaidToHeirs.h"

// The register of survival benefits that fall due, and the letters that announce them.
namespace reports {
namespace {
using namespace column;

struct BenefitRow : Row {
    Figure amount;
};

// The due date is not stored but counted from the policy's date: 15 March 2005 with Month 60 gives
// 15 March 2010. The same SQL text serves for selecting, filtering and sorting, so the three
// cannot differ. It needs the aliases `t` and `benefit` in the query.
const QString benefitDate = "AddMonths(t.Date, benefit.Month)";

// One of the past has the terms of its day. Of a day to come the policy has its present ones, as in all lists, but the sum that will be paid.
BenefitRow WithAmount(Row benefit, const ledger::TermsHeld& terms)
{
    const QDate day = benefit.Date("DueDate");
    // The amount is taken first, from the row as it was read. The steps below overwrite its terms
    // and debts, and would change what PaidOn sees.
    const Figure amount = PaidOn(benefit, day);
    const ledger::Terms& then = terms.InForce(day, benefit.Text("PolicyStatus")).terms;
    // A benefit that falls due today counts as one of the past and gets the full terms of its day.
    // For a later one only the sum assured is replaced.
    if (day <= Today())
        benefit = OnTerms(benefit, then, day);
    else
        benefit["SumAssured"] = then.sumAssured;
    ForgetDebts(benefit);
    return {benefit, amount};
}

std::vector<BenefitRow> Benefits(Query& query, const QString& order, bool onlyUnclaimed = false)
{
    query.In("p.AgencyInternalNo", "agencies").In("p.PolicyPropInternalNo", "policies").Between(benefitDate);
    query.Where(ledger::PaysBenefitOn(benefitDate));
    std::vector<Row> rows =
        query.Rows("select benefit.Installment, " + benefitDate + " as DueDate, " + PolicyColumns() + ", " + Worth::Columns() + ", " +
                   PolicyAddresses() + FromPolicy() + Worth::Joins() + ledger::JoinBenefitsOfTheirTime() + "{where}" + order);
    if (onlyUnclaimed) {
        // The claims of all policies are read at once, not row by row. A policy that is not among
        // them gets an empty record from value().
        const auto benefits = ledger::ReadSurvivalBenefits(Db(), KeysOf(rows, "PolicyPropInternalNo"));
        std::erase_if(rows, [&](Row row) { return ledger::IsClaimed(benefits.value(row.Int("PolicyPropInternalNo")), row.Date("DueDate")); });
    }
    // This comes after the claimed rows are gone, so terms are read only for policies that remain.
    // The lookup below dereferences constFind without a test: ReadTerms must have an entry for
    // each key it is given.
    const auto terms = ledger::ReadTerms(Db(), KeysOf(rows, "PolicyPropInternalNo"));
    std::vector<BenefitRow> benefits = Worked(rows, [&](Row row) { return WithAmount(row, *terms.constFind(row.Int("PolicyPropInternalNo"))); });
    // This has to wait until the amounts are worked out, as it judges the finished BenefitRow.
    std::erase_if(benefits, PaysHeirsNothing);
    return benefits;
}

Column<Row> Begun() { return commencement.As("Comm. Date"); }
Column<Row> FallsDue() { return dueDate.As("S.B. Date"); }
// Suppose a policy of 100,000 has two benefits in the range. Both lines show 100,000, but the
// total takes it once. The `policyKey` given to MakeTable tells which lines belong together.
Column<Row> OfPolicy(const Column<Row>& amount) { return amount.Summed(Add::OncePerKey); }    // It may have several benefits.
const Column<Row> number{"S.B. No", Of("Installment")};

Report Register(Row settings)
{
    struct Order {
        QString title, sql;
        std::vector<Column<BenefitRow>> columns;
        std::vector<Group<BenefitRow>> groups;
    };
    // Each order pairs its SQL sorting with the groups that rely on it, so the two must be changed
    // together. The date order groups by year and therefore names the holder on each line; the
    // holder order has no such column, since its group is the holder.
    const QHash<QString, Order> orders{
        {"F", {"Family", OrderOf("F", benefitDate), {holder.Once()}, {group::Family(settings), group::HolderInFamily()}}},
        {"H", {"Holder", OrderOf("H", benefitDate), {}, {group::Holder(settings)}}},
        {"D", {"Date", OrderOf({}, benefitDate + ", h.Name"), {holder}, {group::Year("DueDate", Foot::SeveralRows)}}}};
    // A copy, because the shared columns are appended to those that are special to the order.
    Order order = orders[settings.Text("order")];
    order.columns.insert(order.columns.end(), {policyNo, Begun(), plan, mode, OfPolicy(sumAssured), OfPolicy(yearlyPremium), fup, FallsDue(), number,
                                               Figures("S.B. Amount", &BenefitRow::amount), agency, branch});
    Query query(settings);
    const std::vector<BenefitRow> rows = Benefits(query, order.sql);
    return ListReport(order.title + " wise Survival Benefit" + Period(settings), Landscape,
                      NoteFigures(MakeTable<BenefitRow>(rows, order.columns, order.groups, "Grand Total", policyKey), rows, {&BenefitRow::amount}));
}

const Wording toHolder{"Survival Benefit Intimation",
                       "Dear Sir / Madam, ",
                       "I am Pleased to inform you that following policies are eligible for survival benefits on the dates given below.",
                       "Kindly contact us along with  original policy document and S.B due form duly signed by you to enable us to procede in "
                       "obtaining the survival benefit amount from L.I.C of India.",
                       "Yours Sincerly,",
                       false};
const Wording toFamily{
    "Survival Benefit Intimation",
    "Dear Sir / Madam, ",
    "I am Pleased to inform you that following policies are eligible for survival benefits in your family on the dates given below.",
    "Kindly contact us along with  original policy document and S.B due form duly signed by respective family member(s) to enable "
    "us to proceed in obtaining the survival benefit amount.",
    "Yours Sincerly,",
    false};

Report Letters(Row settings)
{
    const bool byFamily = settings.Text("order") == "F";
    std::vector<Column<BenefitRow>> columns{
        policyNo, Begun(), plan, mode, OfPolicy(sumAssured), FallsDue(), number, Figures("S.B. Amount", &BenefitRow::amount, paiseOrBlank)};
    // A family letter can list several people, so it names the holder first. A letter to one
    // holder needs no such column and ends with the branch instead.
    byFamily ? columns.insert(columns.begin(), holder) : columns.insert(columns.end(), branch);
    Query query(settings);
    // This must precede Benefits, which runs the query; a condition set later would have no
    // effect.
    LeaveOutTheDead(query, byFamily, benefitDate);
    // The last argument asks for unclaimed benefits only. The lambda makes the table of one letter
    // from that recipient's own rows, and adds a total only if there are at least two of them.
    return Intimations(byFamily ? toFamily : toHolder, Benefits(query, byFamily ? OrderOf("F", benefitDate) : OrderOf("H") + ", benefit.Month", true),
                       byFamily, [&](const std::vector<BenefitRow>& own) {
                           return NoteFigures(MakeTable<BenefitRow>(own, columns, {}, own.size() > 1 ? "Total" : "", policyKey), own,
                                              {&BenefitRow::amount});
                       });
}

}

Entity SurvivalBenefitRegister()
{
    // A new page for each group is offered only for families and holders. In the date order the
    // groups are years.
    return {.name = "Survival Benefit",
            .newRow = WholeMonth,
            .rules = {UntickAddress()},
            .pages = {{"Main",
                       {Dates("Date  Range"),
                        Orders({{"Family wise", "F"}, {"Survival Benefit Date wise", "D"}, {"Policy Holder wise", "H"}}),
                        Agencies(),
                        {"", ""},
                        ShowAddress(),
                        OnlyIf(InOrders("FH"), NewPage())}},
                      {"Family", {Policies()}}},
            .report = Register};
}

Entity SurvivalBenefitIntimation() { return IntimationSettings("Survival Benefit Intimation", "Survival Benefit Date  Range", Policies(), Letters); }

}
