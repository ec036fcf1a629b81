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

// The days of the year on which a premium may have fallen due that a new policy had paid when it was entered: no due up to them was open then. A
// policy is new in the financial year in which it began and in the next one. Of older ones the agent certifies what he has entered. Where the
// proposal tells of the first premium, or a deposit of a single one, Payments() has it.
QString DaysBeforeEntry()
{
    QStringList months;
    for (int month = 0; month < 24; ++month) months << QString("select %1 as Month").arg(month);
    return QString(R"(
        select p.PolicyPropInternalNo, 0, AddMonths(t.Date, m.Month) as PaidOn, AddMonths(t.Date, m.Month)
        from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo cross join (%1) as m
        where t.Date between AddMonths(:from, -12) and :to and AddMonths(t.Date, m.Month) between :from and :to
            and not exists (select 1 from PremiumDue as u where u.PolicyPropInternalNo = p.PolicyPropInternalNo
                and u.DueDate <= AddMonths(t.Date, m.Month) and (u.PremiumDepositInternalNo is not null or u.AdjustAmount < u.PremiumAmount))
            and (m.Month > 0 or not exists (select 1 from Proposal as o where o.PolicyPropInternalNo = p.PolicyPropInternalNo
                and o.DepositDate is not null))
            and (%2 <> 'P' or not exists (select 1 from PremiumDeposit as x where x.PolicyPropInternalNo = p.PolicyPropInternalNo
                    and x.DepositType = 'P')))")
        .arg(months.join(" union all "), AsSold("Mode"));
}

// What each has paid on a policy within the year, and a row for each of the days above. The branch that certifies is that of the agency.
QString Sql()
{
    const QString paid = "(select d.PolicyPropInternalNo, " + PayerOn("d.PaidOn") +
                         " as Payer, d.DueDate, sum(d.Amount) as Amount from (select PolicyPropInternalNo, PremiumAmount + OtherAmount as Amount, "
                         "PaidOn, null as DueDate from " +
                         Payments() + " as x union all " + DaysBeforeEntry() +
                         ") as d join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
                         "join Member as h on h.MemberInternalNo = p.HolderInternalNo {where} group by 1, 2, 3) as s";
    return "select s.Amount, s.DueDate, t.Date as DOC, p.PolicyPropInternalNo, p.PolicyNo, p.HolderInternalNo, s.Payer, y.PrintName as PayerName, "
           "gb.BranchInternalNo, gb.BranchNo, " +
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
    Money amount{};
    QDate dueBeforeEntry{};    // The last premium that a new policy had paid when it was entered.
};

// Adds up the rows of the query, of which those with a due date stand for a premium only if one fell due on that day.
std::vector<Certified> AddUp(const std::vector<Row>& rows, QDate from, QDate to)
{
    std::vector<Row> beforeEntry;
    std::ranges::copy_if(rows, std::back_inserter(beforeEntry), [](Row row) { return row.Has("DueDate"); });
    const Instalments instalments(beforeEntry, from, to);
    std::vector<Certified> lines;
    for (const Row& row : rows) {
        Money amount = row.Amount("Amount");
        if (row.Has("DueDate")) {
            const std::vector<Instalment> dues = instalments.Of(row);
            const auto due = std::ranges::find(dues, row.Date("DueDate"), &Instalment::date);
            if (due == dues.end() || !due->isPaid || (due->isPosted && due->terms.mode != "P")) continue;
            amount = due->premium;
        }
        const auto isSame = [&](const char* column) { return lines.back().Int(column) == row.Int(column); };
        if (lines.empty() || !isSame("PolicyPropInternalNo") || !isSame("Payer")) lines.push_back({row});
        lines.back().amount += amount;
        lines.back().dueBeforeEntry = std::max(lines.back().dueBeforeEntry, row.Date("DueDate"));
    }
    return lines;
}

// The premium that each policy paid last, and the terms on which it fell due: the certificate names these, whatever conversions have made of them
// since.
struct LastPaid {
    QDate due;
    ledger::Terms terms;
};

Block Certificate(const std::vector<Certified>& paid, const std::function<LastPaid(const Certified&)>& last, QDate from, QDate to)
{
    const Row first = paid.front();
    const QString name = first.Text("PayerName");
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
    query.Where("d.PaidOn between :from and :to", {{"from", from}, {"to", to}}).Only("d.PolicyPropInternalNo", "policies");
    // Father and mother may each pay for a child.
    const auto payerAtBranch = [](Row paid) { return std::tuple(paid.Int("HolderInternalNo"), paid.Int("Payer"), paid.Int("BranchInternalNo")); };
    const std::vector<Certified> lines = AddUp(query.Rows(Sql()), from, to);
    const auto held = ledger::ReadTerms(Db(), KeysOf({lines.begin(), lines.end()}, "PolicyPropInternalNo"));
    QVariantList changing;    // For the others any day will do.
    for (auto policy = held.cbegin(); policy != held.cend(); ++policy)
        if (policy->HaveChanged() || policy->First().premium2 != 0) changing << policy.key();
    const auto dues = RowsBy(query.Where("d.PolicyPropInternalNo in (:changing)", {{"changing", changing}})
                                 .Rows("select d.PolicyPropInternalNo, max(d.DueDate) as DueDate from " + PaidPremiums() +
                                       " as d {where} group by d.PolicyPropInternalNo"),
                             "PolicyPropInternalNo");
    const auto last = [&](const Certified& policy) {
        const int key = policy.Int("PolicyPropInternalNo");
        const QDate paid = std::max(policy.dueBeforeEntry, dues.contains(key) ? dues[key].front().Date("DueDate") : QDate());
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
    return {.name = "Premium Certificate",
            .caption = "Premium Certificate",
            .newRow = [](Row settings) { settings["year"] = Today().year() - 1; },
            .rules = {{{"year"}, [](Row settings) { settings["end"] = settings.Int("year") + 1; }}},
            .pages = {{"Family", {{"Financial Year :", "year", Start{0}}, {"to", "end", ReadOnly, Start{0}}, Policies()}}},
            .report = Make};
}

}
