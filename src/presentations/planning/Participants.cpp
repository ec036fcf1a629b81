/*
 * Keeps the member rows of a family document in step with the lines and other records that belong
 * to those members. Choosing a family swaps the members, changing a member replaces his details,
 * and both then refresh the ages and the lists of people offered elsewhere. Whoever leaves goes
 * through the same two steps, AskToDrop and then DropRecords, and both work from the Known column,
 * since MemberInternalNo may already name somebody else. FollowRecords serves the other case, in
 * which the person stays but his own record has changed.
 */
#include "presentations/planning/Participants.h"
#include "clients/people/Family.h"
#include "clients/people/Lives.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "lines/LineGrid.h"
#include "lines/Offers.h"
#include "lines/Riders.h"
#include "platform/data/Show.h"
#include "platform/entity/Declined.h"
#include "platform/system/Ask.h"
#include <set>

using namespace entity;

namespace planning {
namespace {

// The unstored column Known names the person to whom the row's other records belong. It differs from MemberInternalNo only while the rules
// follow a change of that.
void AskToDrop(const Participants& of, int member)
{
    // A row that has not yet had a member has Known 0 and raises no question. Declined leaves by
    // exception, so this must be called before anything is removed; otherwise a refusal would come
    // too late to keep the records.
    if (member && !ask->MayLose("Deleting Member " + GetMemberName(member) + " will delete all the member related " + of.loses +
                                " do you really want to delete this record"))
        throw Declined{};
}

// A waiver of premiums insured him.
void DropProposer(const Participants& of, Row line)
{
    lines::PlanLine left = of.lines->Read(line);
    std::erase_if(left.Riders, [](const plans::TRider& rider) { return lines::IsWaiver(rider.RiderInternalNo); });
    // OwnProposer works from the holder and DOC of this line. Where it gives an empty value, toInt
    // turns that into 0, which stands for no proposer.
    left.ProposerInternalNo = OwnProposer(left.HolderInternalNo, left.DOC).toInt();
    of.lines->Write(line, left);
}

// A policy that a member has brought stays as it is, whatever becomes of the other people in it.
bool IsHeld(const Participants& of, Row line) { return of.lines->Read(line).StoredKey > 0; }

void DropRecords(const Participants& of, Row row)
{
    // Known and not MemberInternalNo: after a change of member the latter is already the new
    // person, whose records must stay.
    const int member = row.Int("Known");
    if (!member) return;
    for (const QString& name : of.ownedSets)
        for (const Row& owned : row.Lines(name).Rows())
            if (owned.Int("MemberInternalNo") == member) owned.In().Remove(owned);
    for (const Row& line : row.Lines(of.lines->name).Rows()) {
        const bool isHolder = line.Int("HolderInternalNo") == member, isJoint = line.Int("JointHolderInternalNo") == member;
        // Say member 7 leaves. A line that he holds is removed, even a held policy. One where he
        // is joint holder is removed unless it is held. One where he is merely the proposer stays
        // and gets another proposer through DropProposer, again unless it is held. Lines that do
        // not name him are passed over.
        if (!isHolder && ((!isJoint && line.Int("ProposerInternalNo") != member) || IsHeld(of, line))) continue;
        isHolder || isJoint ? of.lines->Remove(line) : DropProposer(of, line);
    }
    // With Known emptied, a second call for this row returns at once.
    row["Known"] = QVariant();
}

// With the relationships that the last of this family's documents gave them: a daughter may be the wife in another one. A prospect has no family of
// his own: he comes with the one in whose documents he has taken part.
constexpr auto membersOfFamily = R"(with Earlier as (
        select r.MemberInternalNo, r.Relationship, d.FamilyInternalNo, d.GroupPresentationInternalNo as TransactionInternalNo
            from GroupPresentationMember as r join GroupPresentation as d on d.GroupPresentationInternalNo = r.GroupPresentationInternalNo
        union all select r.MemberInternalNo, r.Relationship, d.FamilyInternalNo, d.PlannerInternalNo
            from PlannerMember as r join Planner as d on d.PlannerInternalNo = r.PlannerInternalNo
        union all select r.MemberInternalNo, r.Relationship, d.FamilyInternalNo, d.BestCombinationInternalNo from BestCombinationMember as r
            join BestCombination as d on d.BestCombinationInternalNo = r.BestCombinationInternalNo where d.PlanMixInternalNo is not null)
    select m.MemberInternalNo, m.InUse, coalesce(m.Relationship, (select e.Relationship from Earlier as e
        where e.MemberInternalNo = m.MemberInternalNo and e.FamilyInternalNo = :family
        order by e.TransactionInternalNo desc limit 1)) as Relationship
    from Member as m where m.FamilyInternalNo = :family or (m.FamilyInternalNo is null
        and m.MemberInternalNo in (select e.MemberInternalNo from Earlier as e where e.FamilyInternalNo = :family))
    order by m.MemberInternalNo)";

// Nobody goes until the user has agreed for all.
void FollowFamily(const Participants& of, Row document)
{
    // Emptying the family leaves the members as they are; only a newly chosen one replaces them.
    if (!document.Woke("FamilyInternalNo") || !document.Has("FamilyInternalNo")) return;
    // The relationship on the person's own record comes first. The earlier documents are asked
    // only if that is null, and the highest transaction key wins: with W in document 40 and D in
    // document 55, he gets D.
    RecordSet family(document.In().Base(), membersOfFamily);
    family.Open({{"family", document.Value("FamilyInternalNo")}});
    RecordSet& members = document.Lines(of.table);
    std::vector<Row> strangers = members.Rows();
    std::erase_if(strangers, [&](Row row) { return bool(family.Find({{"MemberInternalNo", row.Value("MemberInternalNo")}})); });
    for (const Row& row : strangers) AskToDrop(of, row.Int("Known"));
    for (const Row& row : strangers) {
        DropRecords(of, row);
        members.Remove(row);
    }
    // The dead and those not in use are not brought in. If they already have a row here they keep
    // it, because the strangers above were judged by the family query alone.
    const QVariantList dead = KeysIn(document.In().Base(), peopleWhoDied);
    for (const Row& person : family.Rows()) {
        if (dead.contains(person.Value("MemberInternalNo"))) continue;
        if (!person.Bit("InUse") || members.Find({{"MemberInternalNo", person.Value("MemberInternalNo")}})) continue;
        const QString relationship = person.Text("Relationship");
        // A relationship is taken over if it is one of familyRelations and would not make a second
        // head. When a remaining member is already H, another person recorded as H comes in with
        // an empty relationship, and Check refuses the document until it is filled.
        const bool fits = !codes::Text(codes::familyRelations, relationship).isEmpty() && (relationship != "H" || !of.Head(document));
        const Row row = members.Add();
        row["MemberInternalNo"] = person.Value("MemberInternalNo");
        if (fits) row["Relationship"] = relationship;
    }
    members.SetCurrent(0);
}

bool Twice(Row row, const char* column)
{
    // The row counts itself, so one H gives 1 and is fine, while two give 2. An empty value is not
    // a duplicate, however many rows lack it.
    return row.Has(column) && std::ranges::count(row.In().Rows(), row.Value(column), [&](Row other) { return other.Value(column); }) > 1;
}

void FollowMember(const Participants& of, Row row)
{
    const int member = row.Int("MemberInternalNo");
    Refuse(row.Woke("Relationship") && row.Text("Relationship") == "H" && Twice(row, "Relationship"), "Multiple family head not allowed");
    if (row.Woke("MemberInternalNo")) {
        // Both refusals stand before the question and the dropping, so a person entered twice
        // costs the former one nothing.
        if (Twice(row, "MemberInternalNo")) Refuse(true, GetMemberName(member) + " already entered");
        // Known still names the former person at this point; it is set to the new one further
        // down. Moving that assignment up would drop the wrong records.
        AskToDrop(of, row.Int("Known"));
        DropRecords(of, row);
        // joined runs before Known, the name and the birth date are filled, so it has to take the
        // person from MemberInternalNo.
        if (member && of.joined) of.joined(row);
    }
    row["Known"] = member;
    row["MemberName"] = GetMemberName(member);
    row["Gender"] = GetMemberSex(member);
    // Life is kept as it was when the row was filled; FollowRecords compares it with the current
    // one to see whose record was corrected.
    row["Life"] = LifeOf(member);
    const QDate born = GetMemberBirthDate(member);
    row["DOB"] = born.isValid() ? born : QVariant();
}

void ShowAgesAndOfferPeople(const Participants& of, Row document)
{
    // Ages are counted on the document's date, not today's, so a change of date wakes this as
    // well.
    const QDate date = document.In("InsuranceTransaction").Date("Date");
    for (const Row& row : document.Lines(of.table).Rows())
        row["Age"] = row.Has("MemberInternalNo") ? GetMemberAge(false, row.Int("MemberInternalNo"), date) : QVariant();
    // The ages must be set first, because People puts the age into the label of a namesake without
    // a birth date.
    const Codes people = of.People(document);
    for (const Row& line : document.Lines(of.lines->name).Rows()) line.Suggest("HolderInternalNo", people);
    for (const QString& name : of.ownedSets)
        for (const Row& row : document.Lines(name).Rows()) row.Suggest("MemberInternalNo", people);
}

}

Table Participants::Set() const
{
    return {
        .name = table,
        .extra =
            {{"Known", Type::Int}, {"MemberName", Type::Text}, {"DOB", Type::Date}, {"Age", Type::Int}, {"Gender", Type::Text}, {"Life", Type::Text}},
        .checkRemove = [this](Row row) {
            AskToDrop(*this, row.Int("Known"));
            DropRecords(*this, row);
        }};
}

std::vector<Rule> Participants::Rules() const
{
    // The order matters: the first rule brings the rows, the second fills in MemberName and DOB,
    // and the third builds from these the lists of people.
    std::vector<Rule> rules{
        {{"FamilyInternalNo"}, [this](Row document) { FollowFamily(*this, document); }},
        {{table + ".MemberInternalNo", table + ".Relationship"}, [this](Row row) { FollowMember(*this, row); }},
        {{"FamilyInternalNo", "InsuranceTransaction.Date", table}, [this](Row document) { ShowAgesAndOfferPeople(*this, document); }}};
    // The rule above does not wake for the owned sets, so a row of theirs gets its list of people
    // here.
    for (const QString& name : ownedSets) rules.push_back({{name}, [this](Row row) { row.Suggest("MemberInternalNo", People(row)); }});
    return rules;
}

Field Participants::Grid(const Fields& more) const
{
    Fields columns{{"Name", "MemberInternalNo", Pick{"ProspectiveClient", "The Record of ", lines::PeopleToInsure()}},
                   {"Relationship", "Relationship", codes::familyRelations},
                   {"Birth", "DOB", ReadOnly},
                   {"Age", "Age", ReadOnly},
                   {"Gender", "Gender", codes::sexes, ReadOnly}};
    columns.insert(columns.end(), more.begin(), more.end());
    return {"Family Members:", table, columns};
}

void Participants::FollowRecords(Row document, const SavedPeople& people) const
{
    std::set<int> corrected;
    for (const Row& row : document.Lines(table).Rows())
        if (const int member = row.Int("MemberInternalNo"); row.Text("Life") != LifeOf(member)) corrected.insert(member);
    // If no Life differs, there is work only when people.arePutRight says so. In that case
    // corrected stays empty, and isCorrected below then accepts all lines.
    if (corrected.empty() && !people.arePutRight) return;
    document.In().Quietly([] {});    // It shows the ages anew.
    const auto isCorrected = [&](Row line) {
        return corrected.empty() || std::ranges::any_of(std::array{"HolderInternalNo", "JointHolderInternalNo", "ProposerInternalNo"},
                                                        [&](const char* life) { return corrected.contains(line.Int(life)); });
    };
    // Held policies are left out even if one of their people was corrected.
    for (const Row& line : document.Lines(lines->name).Rows())
        if (isCorrected(line) && !IsHeld(*this, line)) lines::FollowRecords(*lines, line, people.former);
}

void Participants::Check(Row document) const
{
    Refuse(!document.In("InsuranceTransaction").Has("Date"), "Date must have a value", "InsuranceTransaction.Date");
    // Blank rows that nobody has touched are let through.
    for (const Row& row : document.Lines(table).Rows()) Refuse(!row.IsUntouched() && !row.Has("Relationship"), "Relationship must be entered", table);
    // This asks for at least one head; FollowMember refuses a second as it is entered.
    Refuse(!Head(document), "One member must be selected as Family Head", table);
}

// Birth date or age tells a mother from a wife of her name.
Codes Participants::People(Row row) const
{
    // Of the names A, B and B, the first is listed bare, the other two with a comma and the birth
    // date, or the age if no birth date is known. Rows without a member are not offered.
    const std::vector<Row> all = row.Lines(table).Rows();
    Codes people;
    for (const Row& member : all) {
        if (!member.Has("MemberInternalNo")) continue;
        const QString name = member.Text("MemberName"), born = member.Has("DOB") ? FormatDate(member.Date("DOB")) : member.Text("Age");
        const bool isAlone = std::ranges::count_if(all, [&](const Row& other) { return other.Text("MemberName") == name; }) == 1;
        people.push_back({isAlone ? name : name + ", " + born, member.Value("MemberInternalNo")});
    }
    return people;
}

Row Participants::Head(Row row) const { return row.Lines(table).Find({{"Relationship", "H"}}); }

QString IsHead(const QString& document)
{
    // arg puts the name in at each %1, so "Planner" gives h.PlannerMemberInternalNo and the table
    // PlannerMember. The head sorts as 0 and all others as 1, then the lowest key decides, which
    // leaves one row even without a head.
    return QString("h.%1MemberInternalNo = (select n.%1MemberInternalNo from %1Member as n where n.%1InternalNo = h.%1InternalNo "
                   "order by case when n.Relationship = 'H' then 0 else 1 end, n.%1MemberInternalNo limit 1) ")
        .arg(document);
}

Field FamilyField() { return {"Family :", "FamilyInternalNo", ChooseFamily(), Link}; }

Field NumberField(const QString& table)
{
    // The table has to follow the naming used here: its key is its own name with InternalNo added,
    // and equals the key of its transaction.
    return {"No :", "QuotationNo", OwnName,
            Names{"select d." + table + "InternalNo, d.QuotationNo, t.Date from " + table +
                  " d join InsuranceTransaction t on t.TransactionInternalNo = d." + table + "InternalNo order by d.QuotationNo"}};
}

}
