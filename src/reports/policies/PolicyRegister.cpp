/*
 * Prints lists of policies, sorted and grouped by the code in the field `order`, with one shared
 * run of columns after the leading ones. Make builds the query from the settings, has the ledger
 * set the sums in force, and passes the rows with the Order from OrderFor to Register, which makes
 * the table and the note on tax. The code K leaves that path at once: ClubMembership lists lives,
 * so a policy can take several rows while its amounts must be added only once.
 */
#include "core/PolicyStatus.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "reports/common/Columns.h"
#include "reports/policies/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;
using Columns = std::vector<Column<Row>>;

// The tax is that of the running policy year, which is counted in years of 365 days.
QString Select()
{
    // Ends in a comma, so the caller has to go on with at least one more column, and has to bind
    // :today. In whole numbers, 400 days after t.Date give 400 / 365 + 1 = 2, the second year. A
    // rate without an EndDate counts as still running; where no rate fits, Tax is null.
    return "select " + PolicyColumns() + ", p.MaturesOn as MaturityDate, " + PayableFrom() +
           R"( as FUP, (select max(Tax) from PlanServiceTax
        where PlanInternalNo = p.PlanInternalNo and DaysBetween(t.Date, :today) / 365 + 1 between FromDuration and ToDuration
            and StartDate <= :today and coalesce(EndDate, :today) >= :today) as Tax, )";
}

Cell MaturityOf(Row policy) { return policy.Has("MaturityDate") ? Cell(policy.Date("MaturityDate")) : Cell("---"); }

bool IsTaxed(Row policy) { return policy.Amount("Tax") > 0; }

Columns With(Columns leading, const Column<Row>& planColumn = plan)
{
    // The column of stars is the one with an empty caption. Register finds it by that, so another
    // column without a caption would vanish with it from a list without tax.
    leading.insert(leading.end(), {commencement,
                                   planColumn,
                                   mode,
                                   sumAssured.Summed(),
                                   yearlyPremium,
                                   {"", [](Row policy) { return IsTaxed(policy) ? "*" : ""; }},
                                   fup,
                                   Amount("Accident Amount", "AccidentAmount", rupees),
                                   {"Maturity Date", MaturityOf},
                                   agency,
                                   status});
    return leading;
}

Column<Row> SerialNo()
{
    // The count sits behind a shared pointer, so that copies of the column go on with the same
    // one. It rises with each call, from 1 for the first, so reading a cell twice would shift the
    // numbers after it.
    return {"S.No.", [count = std::make_shared<int>()](Row) { return ++*count; }};
}

const Column<Row> birthDate{"Birth Date", Of("BirthDate")};

// What falls due in a year stands beside the instalment, since each has a total of its own.
Columns WithBothPremiums(Columns columns)
{
    // Found by its caption, so this needs a list from With, which has put yearlyPremium in.
    const auto at = std::ranges::find(columns, yearlyPremium.caption, &Column<Row>::caption);
    *at = premium.Summed();
    columns.insert(at + 1, {"Premium p.a.", yearlyPremium.adds, paise, Add::EachRow});
    return columns;
}

// `sql` ends the query that Make builds. ClubMembership leaves it empty, since its own query has
// the order in it already.
struct Order {
    QString title, sql;
    Columns columns;
    std::vector<Group<Row>> groups{};
    QString grandTotal = "Grand Total";
};

// The mark of taxed premiums and the note that explains it print only where there are such premiums.
Report Register(Order order, const std::vector<Row>& policies, const std::function<QVariant(const Row&)>& key = {})
{
    const bool hasTax = std::ranges::any_of(policies, IsTaxed);
    if (!hasTax) std::erase_if(order.columns, [](const Column<Row>& column) { return column.caption.isEmpty(); });
    return ListReport(order.title, Landscape, {MakeTable<Row>(policies, order.columns, order.groups, order.grandTotal, key)},
                      hasTax ? "* " + Tr("IDS_39") : QString());
}

Order HolderWise(Row settings)
{
    Group<Row> byHolder = group::Holder(settings);
    byHolder.name = [](Row policy) {
        return policy.Text("HolderName") + (policy.Has("BirthDate") ? "   Birth Date : " + FormatDate(policy.Date("BirthDate")) : "");
    };
    // This star marks a policy without an agency code; the one in the column without a caption
    // marks a taxed premium.
    const auto marked = [](Row policy) { return policy.Text("PolicyNo") + (policy.Text("AgencyCode").trimmed().isEmpty() ? "*" : ""); };
    return {"Holder Wise Policy Register" + Period(settings), OrderOf("H"), With({{"Policy No", marked}}), {byHolder}, {}};
}

// A missing code sorts as an empty text, and the agency's number keeps apart agencies that share a
// code. ClubMembership appends one more sort key, so nothing but sort keys may stand at the end.
const QString byAgency = OrderOf({}, "coalesce(g.AgencyCode, ''), p.AgencyInternalNo, t.Date");

Order OrderFor(Row settings)
{
    const QString order = settings.Text("order"), period = Period(settings);
    const Begin start = group::StartOf(settings);
    if (order == "H") return HolderWise(settings);
    if (order == "F")
        return {"Family Wise Policy Register" + period,
                OrderOf("F"),
                With({SerialNo(), holder.Once(), birthDate.Once(), policyNo}),
                {group::Family(settings, "Family Total"), group::HolderInFamily(), group::Namesakes()}};
    if (order == "C")
        return {"Commencement Date wise Policy Register" + period,
                OrderOf({}, "t.Date"),
                WithBothPremiums(With({SerialNo(), holder, birthDate, policyNo})),
                {group::Year("DOC", Foot::Always, start)}};
    if (order == "G") return {"Agency wise Policy Register", byAgency, With({holder, birthDate, policyNo}), {group::Agency(start)}};
    if (order == "N")
        return {"Plan No Wise Policy Register" + period,
                OrderOf("N"),
                With({SerialNo(), planNo.Once(), holder, birthDate, policyNo}, terms),
                {group::Plan(settings)}};
    if (order == "A")
        return {"Area Wise Policy Register" + period, OrderOf("A"), With({area.Once(), holder, birthDate, policyNo}), {group::Area(settings, false)}};
    // A code that none of the tests above knows ends here too. This list has no groups, which is
    // why P is left out of the orders that offer a new page for each group.
    return {"Policy Wise Policy Register" + period, OrderOf("P"), With({SerialNo(), policyNo, holder, birthDate})};
}

// Shows a text with its number, in the order in which the different texts first appear.
class Numbering {
public:
    Column<Row> Of(const QString& caption, const char* column)
    {
        return {caption, [this, column](Row row) {
                    // The number is worked out before the insertion: with two texts known, a third
                    // gets 2 + 1 = 3, while one seen before keeps its number. Upper and lower case
                    // count as the same text.
                    const int number = numbers.try_emplace(row.Text(column).toLower(), Count() + 1).first->second;
                    return row.Text(column) + QChar(QChar::Nbsp) + '(' + QString::number(number) + ')';
                }};
    }
    int Count() const { return int(numbers.size()); }

private:
    std::map<QString, int> numbers;
};

// Every life on the policies that count for a club: those that are not closed, nor unpaid for more than five years.
Report ClubMembership(Row settings)
{
    Query query(settings);
    // Without a choice of agencies a policy needs a named one: `<>` is not true for a null name,
    // so policies without an agency drop out along with "Others".
    settings.Text("agencies").isEmpty() ? query.Where("g.AgencyName <> 'Others'") : query.In("p.AgencyInternalNo", "agencies");
    // A policy without an unpaid date passes. On 10 March 2024 the limit is 10 March 2019: one
    // unpaid since that day stays in, one unpaid since the day before drops out.
    query.Where("coalesce(" + FirstUnpaid() + ", :since) >= :since", {{"since", Today().addYears(-5)}});
    query.Where("p.PolicyPropInternalNo not in (select PolicyPropInternalNo from Maturity where " + ClosesPolicy("Maturity") + ')');
    // The lives are the holders listed for the proposal, else its one holder, and the joint
    // holder. The union drops a member who comes up twice on one policy.
    const std::vector<Row> lives = query.Rows(Select() + "m.PrintName, m.BirthDate" + FromPolicy() + R"(
        join (select x.PolicyPropInternalNo, coalesce(y.HolderInternalNo, x.HolderInternalNo) as MemberInternalNo from PolicyProposal as x
                left join PolicyProposalHolder as y on y.PolicyPropInternalNo = x.PolicyPropInternalNo
            union select PolicyPropInternalNo, JointHolderInternalNo from PolicyProposal where JointHolderInternalNo is not null) as life
            on life.PolicyPropInternalNo = p.PolicyPropInternalNo
        join Member as m on m.MemberInternalNo = life.MemberInternalNo {where})" +
                                                  byAgency + ", m.MemberInternalNo",
                                              {{"today", Today()}});
    ledger::SetSumsInForce(Db(), lives);

    // The columns and the footer refer to these two objects, so the cells have to be worked out
    // while this function still runs.
    Numbering names, policies;
    Columns columns = With({names.Of(holder.caption, "PrintName"), birthDate, policies.Of(policyNo.caption, "PolicyNo")});
    // A policy of 100,000 with two lives has two rows and would add 200,000; counted once for its
    // policyKey it adds 100,000.
    for (Column<Row>& column : columns)
        if (column.sum == Add::EachRow) column.sum = Add::OncePerKey;
    Group<Row> agencies = group::Agency(group::StartOf(settings));
    agencies.footer = [&](std::span<const Row>) {
        const auto counted = [](auto count, const char* one, const char* many) { return QString("%1 %2").arg(count).arg(count == 1 ? one : many); };
        return Blocks{
            {.text = "In the whole list : " + counted(names.Count(), "life", "lives") + ", " + counted(policies.Count(), "policy", "policies"),
             .role = Role::Note}};
    };
    return Register({"Policy Details From Club Membership", {}, columns, {agencies}}, lives, policyKey);
}

Report Make(Row settings)
{
    if (settings.Text("order") == "K") return ClubMembership(settings);
    Query query(settings);
    query.InAgenciesAndStatuses().In("p.Mode", "modes").In("p.PolicyPropInternalNo", "policies").In("p.PlanInternalNo", "plans");
    // One date alone sets no limit: the range counts only when both ends are given.
    if (settings.Has("from") && settings.Has("to")) query.Between("t.Date");
    const Order order = OrderFor(settings);
    const auto policies = query.Rows(Select() + "h.BirthDate, " + PolicyAddresses() + FromPolicy() + "{where}" + order.sql, {{"today", Today()}});
    ledger::SetSumsInForce(Db(), policies);
    return Register(order, policies);
}

// ClubMembership does not read the dates, modes, statuses, policies and plans, so their fields
// hang on this test.
bool IsNoClub(Row settings) { return settings.Text("order") != "K"; }

}

Entity PolicyRegister()
{
    // The letters are those that Make and OrderFor test. A new one needs a branch there, or it
    // prints the policy-wise list.
    const Codes orders{{"Family wise", "F"}, {"Commencement Date wise", "C"}, {"Policy No wise", "P"},     {"Area wise", "A"},
                       {"Agency wise", "G"}, {"Plan No Wise", "N"},           {"Policy Holder wise", "H"}, {"Club Membership", "K"}};
    return {.name = "Policy Register",
            .rules = {UntickAddress()},
            .pages = {{"Main",
                       {OnlyIf(IsNoClub, Dates("Comm. Date Range")),
                        Orders(orders),
                        OnlyIf(IsNoClub, Modes()),
                        OnlyIf(IsNoClub, Statuses()),
                        Agencies(),
                        {"", ""},
                        ShowAddress(),
                        OnlyIf(InOrders("FCNAGHK"), NewPage("Start new page for each group"))}},
                      {"Family", {OnlyIf(IsNoClub, Policies())}},
                      {"Plans", {OnlyIf(IsNoClub, Plans())}}},
            .report = Make};
}

}
