/*
 * Builds the grid in which the lives of a shared plan are edited, and carries its rows to and from
 * the plan line. Fill writes the line's members into the grid, and Take reads them back. Each
 * check calls Take first, because the objections are worked out from line.Members and not from the
 * rows. Check looks at one row while the family may still be incomplete; CheckAll looks at the
 * whole family and lets pass what was already objectionable when the grid was built.
 */
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "lines/options/OptionLines.h"

using namespace entity;

// The lives that a plan covers together. One of them is the life assured, the principal.
namespace lines::options {
namespace {
void Take(PlanLine& line, Row o)
{
    // The list is built anew from three columns, so whatever else a member held returns to its
    // default. Rows without a holder are passed over.
    line.Members.clear();
    for (const Row& m : o.Lines("Member").Rows())
        if (m.Has("HolderInternalNo"))
            line.Members.push_back(
                {.HolderInternalNo = m.Int("HolderInternalNo"), .Relationship = m.Text("Relationship"), .SumAssured = m.Amount("SumAssured")});
    // While the members give no sum, the line keeps the one it has.
    if (const Money sum = line.Plan()->GetSAOfMembers(line); sum > 0) line.SumAssured = sum;
}

void Fill(const PlanLine& line, Row o)
{
    for (const plans::THolderDetail& member : line.Members) {
        const Row m = o.Lines("Member").Add({{"Relationship", member.Relationship}, {"SumAssured", QVariant::fromValue(member.SumAssured)}});
        if (line.Plan()->traits.switches.FMemberDailyBenefit) m["IDB"] = line.Plan()->GetIDBFromSA(member.SumAssured);
        m["HolderInternalNo"] = member.HolderInternalNo;    // afterwards: a line that nobody typed into would go again
        if (member.SumAssured > 0) m.In().Post(m);
    }
}

// The daily benefit and the sum assured tell each other.
void FollowBenefit(const PlanLine& line, Row m)
{
    if (!line.Plan()->traits.switches.FMemberDailyBenefit) return;
    // Only one side is derived in a call, and the daily benefit goes first if both were changed.
    // Deriving both would overwrite what the user typed.
    if (m.Woke("IDB"))
        m["SumAssured"] = line.Plan()->GetSAFromIDB(m.Amount("IDB"));
    else if (m.Woke("SumAssured"))
        m["IDB"] = line.Plan()->GetIDBFromSA(m.Amount("SumAssured"));
}

QStringList ObjectionsTo(const PlanLine& line, std::vector<plans::THolderDetail> members)
{
    PlanLine asked = line;
    asked.Members = std::move(members);
    const plans::TPolicyDetail policy = PolicyWith(asked, {});
    QStringList objections;
    for (const int message : line.Plan()->ValidateMembers(line.IsQuoted ? policy : WithLaterLives(policy)))
        objections << GetUnderwritingRemark(message);
    // Several members can draw the same remark; it is shown once.
    objections.removeDuplicates();
    return objections;
}

// A line that is left stands beside the principal only: when the family's sums change, the others follow one after the other.
void Check(const PlanLine& line, Row m)
{
    const std::vector<Row> all = m.In().Rows();
    // The row being checked is among those counted, so a duplicate shows as more than 1.
    const auto count = [&](const char* column, const QVariant& value) {
        return std::ranges::count_if(all, [&](Row r) { return r.Value(column) == value; });
    };
    // Both grids of the dialog have some of these columns.
    Refuse(!m.Has("HolderInternalNo"), "Holder Name must have a value", "Member.HolderInternalNo");
    Refuse(!count("HolderInternalNo", line.HolderInternalNo), "Principal Holder can't be changed", "Member.HolderInternalNo");
    Refuse(count("HolderInternalNo", m.Value("HolderInternalNo")) > 1, "Duplicate Holder", "Member.HolderInternalNo");
    Refuse(!m.Has("Relationship"), "RelationShip must have a value", "Member.Relationship");
    Refuse(count("Relationship", "P") > 1, "Only one holder can be Principle Holder", "Member.Relationship");
    // Leaves the checked member and the principal, or the principal alone if that is the row
    // checked. Of principal, spouse and child, a check of the child asks the plan about principal
    // and child, so a spouse's sum that is yet to be changed can't block it.
    std::vector<plans::THolderDetail> members = line.Members;
    std::erase_if(members, [&](const auto& member) {
        return member.HolderInternalNo != m.Int("HolderInternalNo") && (member.Relationship != "P" || m.Text("Relationship") == "P");
    });
    const QStringList objections = ObjectionsTo(line, std::move(members));
    Refuse(!objections.isEmpty(), objections.join('\n'), "Member.SumAssured");
}

// What an old policy has may stay.
void CheckAll(const PlanLine& line, const QStringList& before)
{
    // Remarks are compared by their text: one that was there at the start is dropped, and a new
    // one still refuses the family.
    QStringList objections = ObjectionsTo(line, line.Members);
    for (const QString& known : before) objections.removeAll(known);
    Refuse(!objections.isEmpty(), objections.join('\n'), "Member.SumAssured");
}
}

// None for a plan that doesn't cover several lives. The grid's functions hold the line by
// reference, so it must outlive the grid, and checks write to it as well as the final take.
std::optional<Grid> MemberGrid(PlanLine& line)
{
    const plans::Switches& has = line.Plan()->traits.switches;
    if (!has.FMultiMember) return {};
    Codes relationships = codes::insuredLives;
    // Cuts a copy, so the shared code table stays whole. It relies on these two standing first in
    // that table.
    if (!has.FMemberDailyBenefit) relationships.resize(2);    // principal and spouse
    Fields columns{{"Holder Name", "HolderInternalNo",
                    line.IsQuoted ? Pick{"ProspectiveClient", "The Record of ", PeopleToInsure()} : Pick{"Member", "The Record of ", peopleInUse}},
                   {"RelationShip", "Relationship", relationships}};
    if (has.FMemberDailyBenefit) columns.push_back({"Daily Benefit", "IDB", Start{QVariant::fromValue(Money())}});
    columns.push_back({has.FMemberDailyBenefit ? "Surgical Benefit" : "S.A.", "SumAssured"});
    return Grid{.field = {"", "Member", columns},
                .fill = [&line](Row o) { Fill(line, o); },
                .rules = {{has.FMemberDailyBenefit ? QStringList{"Member.IDB", "Member.SumAssured"} : QStringList{"Member.SumAssured"},
                           [&line](Row m) { FollowBenefit(line, m); }}},
                .check =
                    [&line](Row m) {
                        Take(line, m.In(""));
                        Check(line, m);
                    },
                .checkRemove = [](Row m) { Refuse(m.Text("Relationship") == "P", "Principal Insured Can't be deleted"); },
                .checkAll =
                    [&line, before = ObjectionsTo(line, line.Members)](Row o) {
                        Take(line, o);
                        CheckAll(line, before);
                    },
                .take = [&line](Row o) { Take(line, o); }};
}

}
