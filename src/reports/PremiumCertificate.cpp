/*
 * Prints certificates of the premiums paid in a financial year, one for each holder and branch.
 * The screen's settings go to Make, which has PaidRows add up the deposits of each policy and then
 * cuts the list into runs that Certificate turns into blocks. The cut compares neighbours, so it
 * depends on the order by branch and holder in the query.
 */
#include "core/Modes.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "reports/Address.h"
#include "reports/Criteria.h"
#include "reports/Frame.h"
#include "reports/Reports.h"

namespace reports {
namespace {

// What a client paid on a policy within the year.
struct PaidRow {
    // These two keys decide where one certificate ends and the next begins. They are not printed.
    int branch = 0, holder = 0;
    QString branchNo{}, holderName{}, policyNo{}, mode{};
    QStringList branchAddress{}, holderAddress{};
    // The premium is the figure that stands on the policy, while paid is the sum of its deposits
    // in the period.
    Money premium{}, sumAssured{}, paid{};
};

std::vector<PaidRow> PaidRows(Row settings, QDate from, QDate to)
{
    Conditions conditions;
    // Both ends of the period count, by the date of the deposit's transaction. A deposit with a
    // bounce date is left out.
    conditions.Add("t.Date between :from and :to", {{"from", from}, {"to", to}}).Add("d.BounceDate is null");
    // With nothing ticked, In adds no condition and the query would take every policy. This makes
    // it find none.
    if (settings.Text("policies").isEmpty()) conditions.Add("1 = 0");
    conditions.In("d.PolicyPropInternalNo", settings, "policies");
    // The deposits are summed before the joins, so each policy gives one row: deposits of 1,000
    // and 1,000 with another 50 come out as 2,050. The conditions stand in the inner select and
    // can use just its aliases d and t. The branch is that of the policy's agency and may be
    // missing, but the agency itself must exist.
    RecordSet found(settings.In().Base(),
                    "select p.PolicyNo, p.Mode, p.Premium, p.SumAssured, h.MemberInternalNo, h.PrintName, b.BranchInternalNo, b.BranchNo, "
                    "s.PremiumAmount, " +
                        AddressColumns("a", "Holder") + ", " + AddressColumns("ba", "Branch") +
                        " from (select d.PolicyPropInternalNo, sum(d.PremiumAmount + d.OtherAmount) as PremiumAmount from PremiumDeposit as d "
                        "join InsuranceTransaction as t on t.TransactionInternalNo = d.PremiumDepositInternalNo" +
                        conditions.Where() +
                        " group by d.PolicyPropInternalNo) as s "
                        "join PolicyProposal as p on p.PolicyPropInternalNo = s.PolicyPropInternalNo "
                        "join Member as h on h.MemberInternalNo = p.HolderInternalNo "
                        "join Family as f on f.FamilyInternalNo = h.FamilyInternalNo "
                        "join Agency as g on g.AgencyInternalNo = p.AgencyInternalNo "
                        "left join Address as a on a.AddressInternalNo = f.AddressInternalNo "
                        "left join Branch as b on b.BranchInternalNo = g.BranchInternalNo "
                        "left join Address as ba on ba.AddressInternalNo = b.AddressInternalNo "
                        "order by coalesce(b.BranchInternalNo, 0), h.Name, h.MemberInternalNo, p.PolicyNo");
    found.Open(conditions.values);
    std::vector<PaidRow> rows;
    for (int i = 0; i < found.Count(); ++i) {
        const Row row = found.At(i);
        rows.push_back({.branch = row.Int("BranchInternalNo"),
                        .holder = row.Int("MemberInternalNo"),
                        .branchNo = row.Text("BranchNo"),
                        .holderName = row.Text("PrintName"),
                        .policyNo = row.Text("PolicyNo"),
                        .mode = GetModeName(row.Text("Mode")),
                        .branchAddress = AddressLines(row, "Branch", false),
                        .holderAddress = AddressLines(row, "Holder", false),
                        .premium = row.Amount("Premium"),
                        .sumAssured = row.Amount("SumAssured"),
                        .paid = row.Amount("PremiumAmount")});
    }
    return rows;
}

// Needs at least one row, and rows of a single holder and branch, because names and addresses are
// taken from the first.
Block Certificate(const std::vector<PaidRow>& paid, const QString& period)
{
    const PaidRow& first = paid.front();
    // One policy gets no total line, as it would repeat the figure above it.
    Block list = MakeTable<PaidRow>(paid,
                                    {{"Policy No", &PaidRow::policyNo},
                                     {"Premium", &PaidRow::premium, "#,0.00"},
                                     {"Sum Assured", &PaidRow::sumAssured, "#,0.00"},
                                     {"Mode", &PaidRow::mode},
                                     {"Premium Paid", &PaidRow::paid, "#,0.00", Add::EachRow}},
                                    {}, paid.size() > 1 ? "Total" : "");
    list.space = 4;
    return {
        .name = "Certificate",
        .blocks =
            {{.text = "L.I.C of India, Branch No " + first.branchNo, .role = Role::Title, .align = Qt::AlignHCenter},
             {.text = first.branchAddress.join('\n'), .align = Qt::AlignHCenter},
             {.blocks = {{.text = "Premium Certificate", .role = Role::Title, .align = Qt::AlignHCenter, .place = {56, 6, 62, 0}, .frame = true}}},
             {.text = "Date : " + FormatDate(Today()), .align = Qt::AlignRight, .space = 4},
             {.text = "Issued To :"},
             {.text = first.holderName, .role = Role::Title},
             {.text = first.holderAddress.join('\n')},
             {.text = "This is to certify that  " + first.holderName + "  has paid the premiums as detailed below during the period  " + period + '.',
              .space = 6},
             list,
             {.text = "For L.I.C of India", .align = Qt::AlignRight, .space = 12},
             {.text = "Branch Manager", .align = Qt::AlignRight, .space = 14}},
        .start = Begin::NewRun};
}

Report Make(Row settings)
{
    const int year = settings.Int("year");
    Refuse(year < 1900 || year > 2200, "Please enter the year in which the financial year begins", "year");
    // The year 2023 means 1 April 2023 to 31 March 2024.
    const QDate from(year, 4, 1), to(year + 1, 3, 31);
    Report report{"Premium Certificate", print::A4(QPageLayout::Portrait, 18)};
    std::vector<PaidRow> one;
    const std::vector<PaidRow> rows = PaidRows(settings, from, to);
    for (size_t i = 0; i < rows.size(); ++i) {
        one.push_back(rows[i]);
        // The test for the last row comes first, so that nothing is read past the end. Holders 4,
        // 4, 9 in one branch give two certificates, and a holder with policies in two branches
        // gets one for each. The exchange empties the list for the next run.
        if (i + 1 == rows.size() || rows[i].holder != rows[i + 1].holder || rows[i].branch != rows[i + 1].branch)
            report.body.push_back(Certificate(std::exchange(one, {}), FormatDate(from) + " to " + FormatDate(to)));
    }
    return report;
}

}

Entity PremiumCertificate()
{
    // The year starts as last calendar year: 2023 in July 2024, a financial year that is over, but
    // 2024 in February 2025, one that runs until March. The "end" beside it follows by the rule
    // and is for show, as Make reckons from "year" alone.
    return {.name = "Premium Certificate",
            .caption = "Premium Certificate",
            .newRow = [](Row settings) { settings["year"] = Today().year() - 1; },
            .rules = {{{"year"}, [](Row settings) { settings["end"] = settings.Int("year") + 1; }}},
            .pages = {{"Family", {{"Financial Year :", "year", Start{0}}, {"to", "end", ReadOnly, Start{0}}, Policies()}}},
            .report = Make};
}

}
