#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/People.h"
#include "ledger/TermsHeld.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "reports/common/Address.h"
#include "reports/common/Criteria.h"
#include "reports/common/Frame.h"
#include "reports/common/PolicyRows.h"
#include "reports/common/Query.h"
#include "reports/premiums/Reports.h"

using namespace entity;

namespace reports {
namespace {

// What each has paid on a policy within the year. The branch that certifies is that of the agency.
QString Sql()
{
    const QString paid = "(select d.PolicyPropInternalNo, " + PayerOn("d.PaidOn") +
                         " as Payer, sum(d.PremiumAmount + d.OtherAmount) as Amount from " + Payments() +
                         " as d join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
                         "join Member as h on h.MemberInternalNo = p.HolderInternalNo {where} group by 1, 2) as s";
    return "select s.Amount, p.PolicyPropInternalNo, p.PolicyNo, p.HolderInternalNo, s.Payer, y.PrintName as PayerName, "
           "gb.BranchInternalNo, gb.BranchNo, " +
           AddressColumns("ya", "Payer") + ", " + AddressColumns("ga", "Branch") + " from " + paid + JoinPolicy("s") +
           R"(
        join Member as y on y.MemberInternalNo = s.Payer
        left join Family as yf on yf.FamilyInternalNo = y.FamilyInternalNo
        left join ProspectiveClient as yp on yp.ProspectiveClientInternalNo = y.MemberInternalNo
        left join Address as ya on ya.AddressInternalNo = coalesce(yf.AddressInternalNo, yp.AddressInternalNo)
        left join Branch as gb on gb.BranchInternalNo = g.BranchInternalNo
        left join Address as ga on ga.AddressInternalNo = gb.AddressInternalNo
        order by gb.BranchInternalNo nulls first, h.Name, h.MemberInternalNo, y.MemberInternalNo, p.PolicyNo)";
}

// The premium that each policy paid last, and the terms on which it fell due: the certificate names these, whatever conversions have made of them
// since.
struct LastPaid {
    QDate due;
    ledger::Terms terms;
};

Block Certificate(const std::vector<Row>& paid, const std::function<LastPaid(Row)>& last, QDate from, QDate to)
{
    const Row first = paid.front();
    const QString name = first.Text("PayerName");
    const Block list = MakeTable<Row>(
        paid,
        {{"Policy No", Of("PolicyNo")},
         Column<Row>{"Premium", [&](Row policy) { return last(policy).terms.PremiumOn(last(policy).due); }}.Once(),
         {"Sum Assured", [&](Row policy) { return last(policy).terms.sumAssured; }},
         {"Mode", [&](Row policy) { return GetModeName(last(policy).terms.mode); }},
         {"Premium Paid", Of("Amount"), "#,0.00", Add::EachRow}},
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
    const std::vector<Row> rows = query.Rows(Sql());
    const auto held = ledger::ReadTerms(Db(), KeysOf(rows, "PolicyPropInternalNo"));
    QVariantList changing;    // For the others any day will do.
    for (auto policy = held.cbegin(); policy != held.cend(); ++policy)
        if (policy->HaveChanged() || policy->First().premium2 != 0) changing << policy.key();
    const auto dues = RowsBy(query.Where("d.PolicyPropInternalNo in (:changing)", {{"changing", changing}})
                                 .Rows("select d.PolicyPropInternalNo, max(d.DueDate) as DueDate from " + PaidPremiums() +
                                       " as d {where} group by d.PolicyPropInternalNo"),
                             "PolicyPropInternalNo");
    const auto last = [&](Row policy) {
        const int key = policy.Int("PolicyPropInternalNo");
        const QDate due = dues.contains(key) ? dues[key].front().Date("DueDate") : std::min(to, Today());
        return LastPaid{due, held.constFind(key)->On(due)};
    };
    return {.name = "Premium Certificate",
            .page = print::A4(Portrait, 18),
            .footer = {{.rule = true}},
            .body = OnePer(rows, payerAtBranch, [&](const auto& paid) { return Certificate(paid, last, from, to); }),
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
