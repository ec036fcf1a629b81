/*
 * Finds the unpaid premiums of a period and reckons what is owed on each policy, for lists,
 * letters and messages. FindDues adds a condition to the caller's query, runs the statement that
 * Sql builds and works each row against unpaid premiums and terms that are read once for all
 * policies found. A count of zero in what is owed marks a row to be dropped; for letters ByPayer
 * then divides the rest among the payers. HolderList and the columns read the finished rows, and
 * the last functions give settings and conditions that lists share.
 */
#include "reports/premiums/Dues.h"
#include "core/Modes.h"
#include "core/PolicyStatus.h"
#include "ledger/Loans.h"
#include "platform/system/Today.h"

using namespace entity;

namespace reports {
namespace {

// The table keeps the dues that a policy would have had after a claim or a surrender. The ledger notes that one has closed it, but only the claim has
// the day.
const QString inRange = "from PremiumDue as x left join (select c.PolicyPropInternalNo, min(h.Date) as ClosedOn from Maturity as c "
                        "join InsuranceTransaction as h on h.TransactionInternalNo = c.MaturityInternalNo where " +
                        ClosesPolicy("c") +
                        " group by c.PolicyPropInternalNo) as e on e.PolicyPropInternalNo = x.PolicyPropInternalNo "
                        "where x.PremiumAmount > x.AdjustAmount and x.DueDate between :from and :to "
                        "and (e.ClosedOn is null or x.DueDate < e.ClosedOn)";
// Looks at the whole table, not just the period, so FUP may lie before :from. Each policy in d has
// an unpaid premium, so this join loses none.
const QString firstUnpaid =
    "(select PolicyPropInternalNo, min(DueDate) as FUP from PremiumDue where PremiumAmount > AdjustAmount group by PolicyPropInternalNo) as u";

QString Sql(const DueChoice& choice)
{
    // With unpaid premiums on 1 January, 1 April and 1 July in the period, a list of each gets
    // three rows and another list one, for 1 July. ClosedOn is a single day for a policy, so
    // grouping by it splits nothing.
    const QString dues = choice.each ? "select x.PolicyPropInternalNo, x.DueDate, e.ClosedOn " + inRange
                                     : "select x.PolicyPropInternalNo, max(x.DueDate) as DueDate, e.ClosedOn " + inRange +
                                           " group by x.PolicyPropInternalNo, e.ClosedOn";
    // Whatever the order, a policy's rows go from the earlier date to the later. HolderList relies
    // on that when it takes the last one.
    const QString order = choice.order == "D" ? OrderOf({}, "d.DueDate, h.Name") : OrderOf(choice.order) + ", d.DueDate";
    return "select d.DueDate, d.ClosedOn, u.FUP, " + PolicyColumns("p") + ", " + PolicyAddresses() + " from (" + dues + ") as d join " + firstUnpaid +
           " on u.PolicyPropInternalNo = d.PolicyPropInternalNo" + JoinPolicy("d") + "{where}" + order;
}

// Gives each row its payer, and no more than he owes. One whose premiums fall due outside the range gets a row for the last of them.
std::vector<DueRow> ByPayer(const std::vector<DueRow>& rows, const QHash<int, plans::UnpaidPolicy>& policies, const DueChoice& choice)
{
    const ledger::PremiumPayers payers(KeysOf({rows.begin(), rows.end()}, "PolicyPropInternalNo"));
    std::vector<DueRow> divided;
    // Takes the rows in runs of one policy. Those of a policy must stand side by side, for a run
    // ends at the first row with another key.
    for (auto row = rows.begin(), next = row; row != rows.end(); row = next) {
        const int key = row->Int("PolicyPropInternalNo");
        next = std::find_if(row, rows.end(), [&](const DueRow& other) { return other.Int("PolicyPropInternalNo") != key; });
        const plans::UnpaidPolicy policy = policies.value(key);
        // The first row's figures do for the whole run: for letters FindDues reckons each row of a
        // policy up to the same last day.
        const std::vector<ledger::Share> shares = payers.Divide(key, policy, row->owed);
        if (shares.size() < 2) {
            for (; row != next; ++row) divided.emplace_back(*row).payer = payers.Of(key, row->Date("DueDate"));
            continue;
        }
        for (const auto& [payer, terms, owed] : shares) {
            const QDate first = owed.Dues.front().Date;
            std::vector<QDate> days;
            // If the rows are for 1 April and 1 July and this payer's premiums run from 1 January
            // to 1 April, he gets the row of 1 April. If he owed just that of 1 January, no row
            // would fit.
            for (auto own = row; own != next; ++own)
                if (const QDate day = own->Date("DueDate"); day >= first && day <= owed.Dues.back().Date) days.push_back(day);
            if (days.empty()) days = {owed.Dues.back().Date};
            for (const QDate day : days) {
                // The copy starts from the first row of the run, so what depends on the day or the
                // payer is set again here; FUP becomes the payer's own first unpaid date.
                const Row line = CopyWith(OnTerms(*row, terms, day), {{"DueDate", day}, {"FUP", first}, {"ECS", payer != ledger::Payer::Client}});
                const Money premium = std::ranges::find(owed.Dues, choice.each ? day : first, &plans::Arrears::Due::Date)->Premium;
                divided.push_back({line, premium, owed, payer});
            }
        }
    }
    return divided;
}

}

std::vector<DueRow> FindDues(Query& query, const DueChoice& choice)
{
    Refuse(!choice.to.isValid(), "Please enter both dates", "to");
    const Values range{{"from", choice.from.isValid() ? choice.from : QDate(1900, 1, 1)}, {"to", choice.to}};
    // One that had ended before keeps what lay open.
    query.Where("(p.PolicyStatus = 'M' or (p.EndedOn is null and coalesce(coalesce(p.MaturesOn, p.FundEndsOn) > :today, true)))",
                {{"today", Today()}});
    const std::vector<Row> found = query.Rows(Sql(choice), range);
    // If the period ends on 31 March and today is 10 April, letters reckon up to 10 April and
    // lists up to 31 March. If it ends after today, both go by its end.
    const QDate last = choice.byPayer ? std::max(choice.to, Today()) : choice.to;    // Letters ask for all that is owed today.
    const auto policies = plans::ReadUnpaidPolicies(KeysOf(found, "PolicyPropInternalNo"), last);
    const auto terms = ledger::ReadTerms(Db(), KeysOf(found, "PolicyPropInternalNo"));
    std::vector<DueRow> rows = Worked(found, [&](Row row) {
        const plans::UnpaidPolicy policy = policies.value(row.Int("PolicyPropInternalNo"));
        const ledger::TermsHeld& held = *terms.constFind(row.Int("PolicyPropInternalNo"));
        const bool isForOne = choice.each && !choice.byPayer;    // Else for all premiums up to the last day.
        const QDate day = row.Date("DueDate"), upTo = isForOne ? day : last;
        const auto isWanted = [&](const plans::Flow& due) {
            return due.Date <= upTo && (!isForOne || due.Date == day) && TakesMode(query.settings, held.On(due.Date).mode);
        };
        if (std::ranges::none_of(policy.Dues, isWanted)) return DueRow{row};    // Without what it owes it is left out below.
        // There is a first premium here: none_of holds for an empty list too, so such a policy has
        // been returned above. The chosen modes decide whether the row appears, but GetArrears
        // isn't told of them.
        DueRow due{row, policy.Dues[0].Amount, plans::GetArrears(policy, upTo)};
        // A list of each premium names its amount and terms; the others go by the first that is unpaid, as the policy does.
        if (choice.each) {
            // The cast assigns only the Row part, so the premium and the arrears reckoned above
            // stay.
            static_cast<Row&>(due) = OnTerms(row, held.On(day), day);
            if (const auto own = std::ranges::find(policy.Dues, day, &plans::Flow::Date); own != policy.Dues.end()) due.premium = own->Amount;
        }
        // The day of closing itself is out, as in the statement: with a claim on 15 May and a
        // period up to 30 June, premiums count up to 14 May.
        const QDate end = row.Has("ClosedOn") ? std::min(upTo, row.Date("ClosedOn").addDays(-1)) : upTo;
        // Sets only the count, which saves the row from being erased below; the amounts stay as
        // GetArrears gave them.
        if (choice.listsEnded && policy.IsOver(Today())) due.owed.Count = policy.CountUpTo(end);
        return due;
    });
    std::erase_if(rows, [](const DueRow& row) { return !row.owed.Count; });
    return choice.byPayer ? ByPayer(rows, policies, choice) : rows;
}

QVariantList HolderList(const std::vector<DueRow>& rows)
{
    QHash<int, const DueRow*> last;    // A policy's last row has all its instalments.
    // Later rows overwrite earlier ones. A row with a count but no dues has no dates to show and
    // is passed over.
    for (const DueRow& row : rows)
        if (!row.owed.Dues.empty()) last[row.Int("PolicyPropInternalNo")] = &row;
    const auto amount = [](Money money) { return QVariant::fromValue(money); };
    QVariantList holders;
    for (const DueRow& row : rows) {
        // For a policy without an entry the lookup gives null, which is no row's address, so its
        // rows are skipped as well.
        if (last[row.Int("PolicyPropInternalNo")] != &row) continue;
        holders << QVariantMap{{"MemberInternalNo", row.Int("HolderInternalNo")},
                               {"HolderName", row.Text("HolderName")},
                               {"MobileNo", row.Text("Mobile")},
                               {"PolicyPropInternalNo", row.Int("PolicyPropInternalNo")},
                               {"PolicyNo", row.Text("PolicyNo")},
                               {"DueDate", row.owed.Dues.back().Date},
                               {"FUP", row.owed.Dues.front().Date},
                               {"Mode", GetModeName(row.Text("Mode"), row.Bit("ECS"))},
                               {"Premium", amount(row.premium)},
                               {"TotalPremiumWithoutTax", amount(row.owed.Premiums)},
                               {"LateFee", amount(row.owed.LateFee)},
                               {"ServiceTax", amount(row.owed.ServiceTax)},
                               {"LateFeeServiceTax", amount(row.owed.LateFeeServiceTax)},
                               {"TotalGST", amount(row.owed.ServiceTax + row.owed.LateFeeServiceTax)},
                               {"NetAmount", amount(row.owed.Total())}};
    }
    return holders;
}

namespace due {
namespace {
// Takes fields and functions of Arrears alike, since std::function can call either through a
// member pointer.
Column<DueRow> Owed(const QString& caption, const std::function<Money(const plans::Arrears&)>& figure)
{
    return {caption, [figure](const DueRow& row) { return figure(row.owed); }, rupees, Add::OncePerKey};
}
}

const Column<DueRow> instalment{"Premium", &DueRow::premium, rupees};
const Column<DueRow> pending{"Prem Pend", [](const DueRow& row) { return row.owed.Count; }};
const Column<DueRow> graceDays{"Grace Days", [](const DueRow& row) { return row.owed.GraceDays; }};
const Column<DueRow> lateFee = Owed("Late Fee", &plans::Arrears::LateFee);
const Column<DueRow> validUpto{"Late Fee Valid Upto", [](const DueRow& row) { return row.owed.ValidUpto; }};
const Column<DueRow> tax = Owed("G.S.T.|Prem.", &plans::Arrears::ServiceTax);
const Column<DueRow> feeTax = Owed("G.S.T.|Late F.", &plans::Arrears::LateFeeServiceTax);
const Column<DueRow> taxes = Owed("G.S.T.", [](const plans::Arrears& owed) { return owed.ServiceTax + owed.LateFeeServiceTax; });
const Column<DueRow> amount = Owed("Due Amount", &plans::Arrears::Total);

Column<Row> Day(Row settings)
{
    const bool isOneYear = settings.Date("from").year() == settings.Date("to").year();
    return column::dueDate.In(isOneYear ? "MMM dd" : "").Once();
}
}

Report NarrowList(const QString& title, Row settings, const Block& list)
{
    Report report = ListReport(title, Portrait, {list});
    const QString period = Period(settings).remove(" (").remove(')');
    report.firstHeader.back().blocks.push_back({.text = period, .role = Role::Note, .place = {0, 2.3, 0, 0}});
    return report;
}

Entity DueSettings(const QString& name, const std::function<Report(Row)>& make)
{
    // DueGroups and the columns of the lists go by these letters, so a new order needs its branch
    // there too.
    const Codes orders{{"Family wise", "F"}, {"Policy Holder wise", "H"}, {"Policy No wise", "P"}, {"Area wise", "A"}, {"Due Date wise", "D"}};
    return {.name = name,
            .newRow = ThisMonth,
            .rules = {UntickAddress()},
            .pages = {{"Main",
                       {Dates("Due. Date Range"),
                        Orders(orders),
                        Layouts(),
                        Modes(),
                        Statuses(),
                        Agencies(),
                        {"", ""},
                        ShowAddress("FHAD"),
                        OnlyIf(InOrders("FHA"), NewPage()),
                        FiveYears()}},
                      {"Family", {Policies()}}},
            .report = make};
}

// If M is ticked without F, a matured policy that was lent on after its term is still found as
// matured. Once F is ticked it passes as F, and ticking M as well makes no difference to it.
QString StatusOfLoan(Row settings, const QString& granted)
{
    if (!Ticked(settings, "statuses").contains("F")) return "p.PolicyStatus";
    return "case when p.PolicyStatus = 'M' and" + ledger::IsLentAfterTerm(granted) + "then 'F' else p.PolicyStatus end";
}

Query ChosenForDues(Row settings)
{
    Query query(settings);
    return settings.Text("order") == "A" ? query.Only("p.PolicyPropInternalNo", "policies") : query.In("p.PolicyPropInternalNo", "policies");
}

}
