/*
 * Finds the unpaid premiums in a range of dates and works out what is owed on each. FindDues runs
 * Query for the lines and DuesOf for the instalments, brings them together by policy in PolicyOf's
 * result, and has one ArrearsBook reckon the sums. Callers cut the rows into groups by comparing
 * neighbours, so the sort of OrderOf is part of the result. DuePolicies afterwards thins such rows
 * to one for each policy.
 */
#include "reports/Dues.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "reports/Address.h"

namespace reports {
namespace {

// A part payment leaves a premium unpaid: of 500 with 200 adjusted, it still matches. The columns
// have no prefix, so this fits a select from PremiumDue alone.
const QString unpaid = "PremiumAmount > AdjustAmount";

// The unpaid premiums between two dates: of each policy the last one, or all.
QString Query(bool each)
{
    // Both ends of the range count. Grouping leaves one row for each policy, however many premiums
    // it has unpaid there.
    const QString dues = each ? "select PolicyPropInternalNo, DueDate, PremiumAmount from PremiumDue where %1 and DueDate between :from and :to"
                              : "select PolicyPropInternalNo, max(DueDate) as DueDate, max(PremiumAmount) as PremiumAmount from PremiumDue "
                                "where %1 and DueDate between :from and :to group by PolicyPropInternalNo";
    // The FUP comes from a join without the range: unpaid since January and asked for April, a
    // policy still shows January. Left joins keep policies that lack a branch, client or address,
    // while plan, holder and family must exist. A client with neither 'R' nor 'O' gets letters at
    // the permanent address. The text ends after the joins, so that conditions and order can be
    // appended, and one arg call fills %1 in both places.
    return ("select p.PolicyPropInternalNo, p.PolicyNo, p.HolderInternalNo, p.PlanInternalNo, p.Term, p.PremiumPayiTerm, p.Mode, p.ECS, "
            "p.SumAssured, p.Premium, p.Premium2, p.Premium2DOC, p.AgencyCode, t.Date as DOC, d.DueDate, d.PremiumAmount, u.FUP, i.PlanNo, "
            "b.BranchNo, h.PrintName as HolderName, f.FamilyInternalNo, f.PrintName as FamilyName, c.IsServiceTaxApplicable, "
            "coalesce(nullif(o.Cellular, ''), a.Cellular) as Mobile, " +
            AddressColumns("a", "Family") + ", " + AddressColumns("l", "Letter") + " from (" + dues +
            ") as d join (select PolicyPropInternalNo, min(DueDate) as FUP from PremiumDue where %1 group by PolicyPropInternalNo) as u "
            "on u.PolicyPropInternalNo = d.PolicyPropInternalNo "
            "join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
            "join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo "
            "join InsurancePlan as i on i.PlanInternalNo = p.PlanInternalNo "
            "join Member as h on h.MemberInternalNo = p.HolderInternalNo "
            "join Family as f on f.FamilyInternalNo = h.FamilyInternalNo "
            "left join Branch as b on b.BranchInternalNo = p.BranchInternalNo "
            "left join Client as c on c.MemberInternalNo = h.MemberInternalNo "
            "left join Address as a on a.AddressInternalNo = f.AddressInternalNo "
            "left join Address as o on o.AddressInternalNo = c.OfficeAddressInternalNo "
            "left join Address as l on l.AddressInternalNo = case c.CommunicateAt when 'R' then f.AddressInternalNo "
            "when 'O' then c.OfficeAddressInternalNo else c.PermanentAddressInternalNo end")
        .arg(unpaid);
}

// By name, then by key: two people of one name stay apart.
QString OrderOf(const QString& order)
{
    const QString holder = "h.Name, h.MemberInternalNo, p.PolicyNo, d.DueDate";
    if (order == "F") return "f.Name, f.FamilyInternalNo, " + holder;
    if (order == "P") return "p.PolicyNo, h.Name";
    // An empty or missing city sorts as the same word that FindDues puts in the area, so these
    // rows stand together as one group.
    if (order == "A") return "coalesce(nullif(l.City, ''), 'Unknown'), " + holder;
    if (order == "D") return "d.DueDate, h.Name, p.PolicyNo";
    return holder;
}

// What the tax is charged on, by policy.
QHash<int, std::vector<plans::Flow>> DuesOf(Database& db, const Values& range)
{
    // Takes paid instalments too, not just the unpaid. The lower bound is one date for all
    // policies, the oldest unpaid in the table, so a policy can bring instalments from before its
    // own FUP.
    RecordSet dues(db, "select PolicyPropInternalNo, DueDate, PremiumAmount from PremiumDue where DueDate <= :to and PolicyPropInternalNo in "
                       "(select PolicyPropInternalNo from PremiumDue where " +
                           unpaid +
                           " and DueDate between :from and :to) "
                           "and DueDate >= (select min(DueDate) from PremiumDue where " +
                           unpaid + ") order by DueDate");
    dues.Open(range);
    QHash<int, std::vector<plans::Flow>> all;
    for (int i = 0; i < dues.Count(); ++i) {
        const Row due = dues.At(i);
        // The first instalment of a policy creates its list, and the query's order keeps each list
        // sorted by date.
        all[due.Int("PolicyPropInternalNo")].push_back({due.Date("DueDate"), due.Amount("PremiumAmount")});
    }
    return all;
}

// Leaves Dues empty: they come from the other query, and FindDues adds them before the reckoning.
plans::UnpaidPolicy PolicyOf(Row row, const DueChoice& choice)
{
    plans::UnpaidPolicy policy;
    policy.PlanInternalNo = row.Int("PlanInternalNo");
    policy.DOC = row.Date("DOC");
    policy.FUP = row.Date("FUP");
    policy.AsOnDate = choice.asOn;
    policy.Term = row.Int("Term");
    policy.PremiumPayingTerm = row.Int("PremiumPayiTerm");
    policy.Mode = row.Text("Mode");
    policy.Premium = row.Amount("Premium");
    policy.Premium2 = row.Amount("Premium2");
    policy.Premium2DOC = row.Date("Premium2DOC");
    policy.IsTaxed = row.Bit("IsServiceTaxApplicable");
    // Without taxedWhenDue this may be an invalid date, as when the caller sets no taxedOn.
    policy.TaxDate = choice.taxedWhenDue ? row.Date("DueDate") : choice.taxedOn;
    return policy;
}

}

std::vector<DueRow> FindDues(Database& db, const DueChoice& choice)
{
    const Values range{{"from", choice.from}, {"to", choice.to}};
    Values values = choice.conditions.values;
    // The query needs the range besides the values of the conditions, while DuesOf takes the range
    // alone.
    values.insert(values.end(), range.begin(), range.end());
    RecordSet found(db, Query(choice.each) + choice.conditions.Where() + " order by " + OrderOf(choice.order));
    found.Open(values);
    const auto dues = DuesOf(db, range);
    plans::ArrearsBook arrears(db);
    std::vector<DueRow> rows;
    rows.reserve(size_t(found.Count()));
    for (int i = 0; i < found.Count(); ++i) {
        const Row row = found.At(i);
        plans::UnpaidPolicy policy = PolicyOf(row, choice);
        policy.Dues = dues.value(row.Int("PolicyPropInternalNo"));
        // The second premium holds from its own date on, that day included. If it starts on 1
        // April, a FUP of 1 March shows the first premium and a FUP of 1 April the second.
        const bool changed = policy.Premium2 > 0 && policy.Premium2DOC.isValid() && policy.FUP >= policy.Premium2DOC;
        // Trimmed, so that a code of blanks counts as none: branch 88 without an agency gives
        // "88/OTHERS", and without a branch the agency stands alone.
        const QString city = row.Text("LetterCity"), branch = row.Text("BranchNo"), agency = row.Text("AgencyCode").trimmed();
        rows.push_back({.policy = row.Int("PolicyPropInternalNo"),
                        .holder = row.Int("HolderInternalNo"),
                        .family = row.Int("FamilyInternalNo"),
                        .policyNo = row.Text("PolicyNo"),
                        .holderName = row.Text("HolderName"),
                        .familyName = row.Text("FamilyName"),
                        .area = city.isEmpty() ? "Unknown" : city,
                        .familyAddress = AddressLines(row, "Family"),
                        .letterAddress = AddressLines(row, "Letter"),
                        .planText = QStringList{row.Text("PlanNo"), row.Text("Term"), row.Text("PremiumPayiTerm")}.join('/'),
                        .mode = GetModeName(policy.Mode, row.Bit("ECS")),
                        .agent = (branch.isEmpty() ? "" : branch + '/') + (agency.isEmpty() ? "OTHERS" : agency),
                        .mobile = row.Text("Mobile"),
                        .commencement = policy.DOC,
                        .fup = policy.FUP,
                        .due = row.Date("DueDate"),
                        .sumAssured = row.Amount("SumAssured"),
                        .premium = changed ? policy.Premium2 : policy.Premium,
                        .dueAmount = row.Amount("PremiumAmount"),
                        .owed = arrears.Of(policy, choice.chargesAll ? choice.upTo : row.Date("DueDate"), choice.upTo)});
    }
    return rows;
}

std::vector<DueRow> DuePolicies(std::vector<DueRow> rows)
{
    std::map<int, size_t> last;    // it has all instalments
    // Later rows overwrite earlier ones: policies 7, 7, 9 leave index 1 for 7 and 2 for 9. This
    // relies on the rows of a policy being sorted by due date.
    for (size_t i = 0; i < rows.size(); ++i) last[rows[i].policy] = i;
    std::vector<DueRow> policies;
    for (size_t i = 0; i < rows.size(); ++i) {
        if (last[rows[i].policy] != i) continue;
        policies.push_back(std::move(rows[i]));
        // Looked up after the thinning, once for each row kept, and it replaces the number from
        // the query.
        policies.back().mobile = GetMemberMobileNo(policies.back().holder);
    }
    return policies;
}

}
