/*
 * Certifies what each payer has paid on policies in a financial year. The statement of Sql sums
 * the payments by policy and payer and adds the span of days on which premiums paid before the
 * policy's entry may have fallen due. AddUp turns these spans into amounts through Instalments,
 * Make looks up the terms of the premium paid last, and Certificate sets out the letter for a
 * holder, payer and branch. One query serves two statements, so the order in which Make adds
 * conditions and runs them matters.
 */
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/People.h"
#include "core/PolicyPeriods.h"
#include "ledger/TermsHeld.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "reports/common/Address.h"
#include "reports/common/Criteria.h"
#include "reports/common/Frame.h"
#include "reports/common/Instalments.h"
#include "reports/common/PolicyRows.h"
#include "reports/common/Query.h"
#include "reports/premiums/Reports.h"

using namespace entity;

namespace reports {
namespace {

// The days of the year on which a premium may have fallen due that a policy had paid when it came into the book. Where a deposit tells of a single
// premium, Payments() has it.
QString DaysBeforeEntry()
{
    // Each policy gets twelve candidate days, a month apart and counted from the day it began,
    // whatever its mode; AddUp then looks for the instalments between the first and the last of
    // them. A day serves as both PaidOn and DueDate, so the condition on PaidOn keeps it within
    // the year. The select must keep its four columns in this order, since union all matches them
    // by place.
    QStringList months;
    for (int month = 0; month < 12; ++month) months << QString("select %1 as Month").arg(month);
    return QString(R"(
        select p.PolicyPropInternalNo, 0, p.Day, p.Day
        from (select own.PolicyPropInternalNo, own.Mode, began.Date as Began, AddMonths(began.Date, MonthsBetween(began.Date, :from) + m.Month) as Day
            from PolicyProposal as own join InsuranceTransaction as began on began.TransactionInternalNo = own.PolicyPropInternalNo
            cross join (%1) as m) as p
        where p.Day >= p.Began and %3
            and (%2 <> 'P' or not exists (select 1 from PremiumDeposit as x where x.PolicyPropInternalNo = p.PolicyPropInternalNo
                and x.DepositType = 'P')))")
        .arg(months.join(" union all "), AsSold("Mode"), WasPaidBeforeEntry("p.PolicyPropInternalNo", "p.Began", "p.Day"));
}

// What each has paid on a policy within the year, and the first and the last of the days above. The branch that certifies is that of the agency.
QString Sql()
{
    // Payments have no due date here, and min and max pass over nulls, so FromDate and ToDate come
    // from the days before entry alone. The payer depends on the day: if he changes on 1 October,
    // the policy gives two rows, each with its own sum and span.
    const QString paid = "(select d.PolicyPropInternalNo, " + PayerOn("d.PaidOn") +
                         " as Payer, sum(d.Amount) as Amount, min(d.DueDate) as FromDate, max(d.DueDate) as ToDate "
                         "from (select PolicyPropInternalNo, PremiumAmount + OtherAmount as Amount, PaidOn, null as DueDate from " +
                         Payments() + " as x union all " + DaysBeforeEntry() +
                         ") as d join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
                         "join Member as h on h.MemberInternalNo = p.HolderInternalNo {where} group by 1, 2) as s";
    // Left joins keep a payer without an address and a policy whose agency has no branch. The
    // sorting keeps together the rows of one branch, holder and payer, which are to share a
    // certificate.
    return "select s.Amount, s.FromDate, s.ToDate, t.Date as DOC, p.PolicyPropInternalNo, p.PolicyNo, p.HolderInternalNo, s.Payer, "
           "y.PrintName as PayerName, gb.BranchInternalNo, gb.BranchNo, " +
           AddressColumns("ya", "Payer") + ", " + AddressColumns("ga", "Branch") + " from " + paid + JoinPolicy("s") +
           R"(
        join Member as y on y.MemberInternalNo = s.Payer
        left join Family as yf on yf.FamilyInternalNo = y.FamilyInternalNo
        left join ProspectiveClient as yp on yp.ProspectiveClientInternalNo = y.MemberInternalNo
        left join Address as ya on ya.AddressInternalNo = coalesce(yf.AddressInternalNo, yp.AddressInternalNo)
        left join Branch as gb on gb.BranchInternalNo = g.BranchInternalNo
        left join Address as ga on ga.AddressInternalNo = gb.AddressInternalNo
        order by gb.BranchInternalNo nulls first, h.Name, h.MemberInternalNo, y.MemberInternalNo, p.PolicyNo, p.PolicyPropInternalNo)";
}

// A line of a certificate: the policy, and what its payer has paid on it.
struct Certified : Row {
    // Starts as the sum of the payments; AddUp adds the premiums paid before entry.
    Money amount{};
    QDate dueBeforeEntry{};    // The last premium that the policy had paid when it came into the book.
};

// Adds the premiums that fell due on the days of these rows. Where none did and nothing else was paid, there is no line.
std::vector<Certified> AddUp(const std::vector<Row>& rows, QDate from, QDate to)
{
    std::vector<Row> beforeEntry;
    std::ranges::copy_if(rows, std::back_inserter(beforeEntry), [](Row row) { return row.Has("FromDate"); });
    const Instalments instalments(beforeEntry, from, to);
    std::vector<Certified> lines;
    for (const Row& row : rows) {
        Certified line{row, row.Amount("Amount")};
        if (row.Has("FromDate"))
            for (const Instalment& due : instalments.Of(row)) {
                // Instalments covers the whole year, but this row only its payer's days. Without
                // the test a policy with two payers would have the same premium certified to both.
                if (due.date < row.Date("FromDate") || due.date > row.Date("ToDate")) continue;
                if (!due.isPaid || (due.isPosted && due.terms.mode != "P")) continue;
                line.amount += due.premium;
                line.dueBeforeEntry = due.date;
            }
        if (line.amount != 0) lines.push_back(line);
    }
    return lines;
}

// The premium that each policy paid last, and the terms on which it fell due: the certificate names these, whatever conversions have made of them
// since.
struct LastPaid {
    QDate due;
    ledger::Terms terms;
};

// The lines must all be of one payer, and there must be at least one, since the name, the branch
// and the addresses are read from the first.
Block Certificate(const std::vector<Certified>& paid, const std::function<LastPaid(const Certified&)>& last, QDate from, QDate to)
{
    const Row first = paid.front();
    const QString name = first.Text("PayerName");
    // The group is by holder yet bears the payer's name; its headline is off, and it is there for
    // the total.
    const Block list = MakeTable<Certified>(
        paid,
        {{"Policy No", Of("PolicyNo")},
         Column<Certified>{"Premium", [&](const Certified& policy) { return last(policy).terms.PremiumOn(last(policy).due); }}.Once(),
         {"Sum Assured", [&](const Certified& policy) { return last(policy).terms.sumAssured; }},
         {"Mode", [&](const Certified& policy) { return GetModeName(last(policy).terms.mode); }},
         {"Premium Paid", &Certified::amount, "#,0.00", Add::EachRow}},
        {{.key = Of("HolderInternalNo"), .caption = "Issued To", .name = [name](Row) { return name; }, .total = "Total", .headline = false}});
    const QString branch = first.Has("BranchNo") ? ", Branch No " + first.Text("BranchNo") : QString();
    return {.blocks = {{.text = "L.I.C of India" + branch, .role = Role::Title, .align = Qt::AlignHCenter},
                       {.text = AddressLines(first, "Branch", false).join('\n'), .align = Qt::AlignHCenter, .rule = true},
                       Boxed("Premium Certificate"),
                       Dated(),
                       {.text = "Issued To :"},
                       Addressed(name, AddressLines(first, "Payer", false)),
                       {.text = "This is to certify that  " + name + "  has paid the premiums as detailed below during the period  " +
                                FormatDate(from) + " to " + FormatDate(to) + '.',
                        .space = 6},
                       list,
                       {.text = "For L.I.C of India", .align = Qt::AlignRight, .space = 12},
                       {.text = "Branch Manager", .align = Qt::AlignRight, .space = 14}},
            .header = Continued({"Premium Certificate", name}),
            .start = Begin::NewRun};
}

Report Make(Row settings)
{
    const int year = settings.Int("year");
    Refuse(year < 1900 || year > 2200, "Please enter the year in which the financial year begins", "year");
    const QDate from(year, 4, 1), to(year + 1, 3, 31);
    Query query(settings);
    // The :from bound here also serves DaysBeforeEntry, which names it inside the statement.
    query.Where("d.PaidOn between :from and :to", {{"from", from}, {"to", to}}).Only("d.PolicyPropInternalNo", "policies");
    // Father and mother may each pay for a child.
    const auto payerAtBranch = [](Row paid) { return std::tuple(paid.Int("HolderInternalNo"), paid.Int("Payer"), paid.Int("BranchInternalNo")); };
    const std::vector<Certified> lines = AddUp(query.Rows(Sql()), from, to);
    const auto held = ledger::ReadTerms(Db(), KeysOf({lines.begin(), lines.end()}, "PolicyPropInternalNo"));
    QVariantList changing;    // For the others any day will do.
    for (auto policy = held.cbegin(); policy != held.cend(); ++policy)
        if (policy->HaveChanged() || policy->First().premium2 != 0) changing << policy.key();
    // Adds to the conditions of the first statement, which still hold: the due dates found are
    // those of premiums paid in the year. Hence d must have PaidOn and PolicyPropInternalNo in
    // both statements, and this has to come after the first has run, or only the changing policies
    // would be certified.
    const auto dues = RowsBy(query.Where("d.PolicyPropInternalNo in (:changing)", {{"changing", changing}})
                                 .Rows("select d.PolicyPropInternalNo, max(d.DueDate) as DueDate from " + PaidPremiums() +
                                       " as d {where} group by d.PolicyPropInternalNo"),
                             "PolicyPropInternalNo");
    const auto last = [&](const Certified& policy) {
        const int key = policy.Int("PolicyPropInternalNo");
        // An invalid date sorts before a valid one, so max takes whichever of the two is there, or
        // the later if both are.
        const QDate paid = std::max(policy.dueBeforeEntry, dues.contains(key) ? dues[key].front().Date("DueDate") : QDate());
        // With neither date, a certificate for 2023 made on 10 January 2024 goes by that day, and
        // one made in May 2024 by 31 March 2024.
        const QDate due = paid.isValid() ? paid : std::min(to, Today());
        return LastPaid{due, held.constFind(key)->On(due)};
    };
    return {.name = "Premium Certificate",
            .page = print::A4(Portrait, 18),
            .footer = {{.rule = true}},
            .body = OnePer(lines, payerAtBranch, [&](const auto& paid) { return Certificate(paid, last, from, to); }),
            .scheme = print::Sized({Role::Heading, Role::Data, Role::Total}, 10)};
}

}

Entity PremiumCertificate()
{
    // On any day of 2024 the year offered is 2023, which means 1 April 2023 to 31 March 2024. The
    // end is only for show; Make derives its own from the year.
    return {.name = "Premium Certificate",
            .newRow = [](Row settings) { settings["year"] = Today().year() - 1; },
            .rules = {{{"year"}, [](Row settings) { settings["end"] = settings.Int("year") + 1; }}},
            .pages = {{"Family", {{"Financial Year :", "year", Start{0}}, {"to", "end", ReadOnly, Start{0}}, Policies()}}},
            .report = Make};
}

}
