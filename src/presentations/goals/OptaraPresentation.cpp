/*
 * Loads a stored combination and hands it over for printing, whether it came from a goal's dialog
 * or was entered by hand. LoadCombination reads the header first, because the goal found there
 * decides the rest: the needs of a goal are worked out anew through its dialog, while the others
 * are taken as stored. The members are read before the lines, since the tax slab of each line is
 * looked up among them. The needs and members travel with the offer as a function that builds
 * their tables on request.
 */
#include "clients/people/Lives.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Today.h"
#include "presentations/common/Theme.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/GoalDialog.h"
#include "presentations/goals/GoalEntry.h"
#include "presentations/newsletter/Newsletter.h"
#include "presentations/planning/Participants.h"
#include "quotations/Parties.h"

namespace goals {
namespace {
using presentations::Offer, presentations::Rupees;

// A row of the members table and also the source of the tax slabs for the plan lines. The
// relationship is held as text, no longer as the stored code.
struct Member {
    int key;
    QString name, relationship;
    QDate born;    // None where only the age is known.
    Money minRiskCover, taxSlab;
};

// A need as it is printed, with the type already in words. An uptoAge of 0 means that the need has
// no end age.
struct Need {
    QString name, member, type;
    bool grows;
    Money amount;
    int fromAge, uptoAge;
};

// Runs a query whose parameter must be called :key, and passes its rows to the given function one
// by one. The record set ends with this call, so the function should take values out of a row and
// not keep the row.
template<class Use> void EachRow(const QString& sql, int key, const Use& use)
{
    RecordSet set(Db(), sql);
    set.Open({{"key", key}});
    for (const Row& row : set.Rows()) use(row);
}

// The heads of the family come first.
std::vector<Member> MembersOf(int key)
{
    // An empty PrintName counts as none and gives way to Name. LoadCombination relies on the order
    // of the rows: it takes members[0] for the proposer and members[1] for the person provided
    // for.
    std::vector<Member> members;
    EachRow("select c.MemberInternalNo, coalesce(nullif(m.PrintName, ''), m.Name) as Name, c.Relationship, m.BirthDate, c.MinRiskCover, c.TaxSlab "
            "from BestCombinationMember c join Member m on m.MemberInternalNo = c.MemberInternalNo where BestCombinationInternalNo = :key "
            "order by case when c.Relationship = 'H' then 0 else 1 end, BestCombinationMemberInternalNo",
            key, [&](Row m) {
                members.push_back({m.Int("MemberInternalNo"), m.Text("Name"), codes::Text(codes::familyRelations, m.Text("Relationship")),
                                   m.Date("BirthDate"), m.Amount("MinRiskCover"), m.Amount("TaxSlab")});
            });
    return members;
}

// A goal that provides for a child or a spouse stores both as a child.
bool IsSpouse(const Member& life, const Member& proposer)
{
    // For a proposer born on 1 May 1980 the limit is 1 May 1995. An adult born in 1990 counts as
    // the spouse, while one born in 1998, or on the very day of the limit, counts as the child.
    constexpr int leastBetweenParentAndChild = 15;
    const QDate born = GetBirthDateForAges(life.key), parent = GetBirthDateForAges(proposer.key);
    // Either sign is enough: a member recorded with 'W', or an adult too close in age to be a
    // child. A minor without that record stays a child, however small the gap.
    return Db().Int("select count(*) from Member where MemberInternalNo = :life and Relationship = 'W'", {{"life", life.key}}) ||
           (GetMemberAge(false, life.key, Today()) >= fullAge && born < parent.addYears(leastBetweenParentAndChild));
}

std::vector<StoredGoal::Need> NeedsAsEntered(int key)
{
    std::vector<StoredGoal::Need> needs;
    EachRow("select * from BestCombinationNeed where BestCombinationInternalNo = :key order by BestCombinationNeedInternalNo", key, [&](Row n) {
        // The values go in by position, so their order has to match that of the members of
        // StoredGoal::Need.
        needs.push_back({n.Text("GoalName"), n.Int("MemberInternalNo"), n.Int("RequiredAtAge"), n.Amount("ExpectedCost"), n.Text("PaymentType"),
                         n.Int("UptoAge"), n.Bit("IncreaseWithInflation")});
    });
    return needs;
}

// The ages follow the policies and the birth dates, of which one may have been put right since the goal was saved.
std::vector<StoredGoal::Need> NeedsOfGoal(const Goal& goal, int key)
{
    // Opens the goal's dialog as a module without a window, shows the record in it and reads the
    // wish and the proposal back from the current row. The record has to be shown before Current
    // is asked, and the goal then derives its needs from both.
    EntityModule module(Db(), GoalDialog(goal));
    module.FormShowRecord(key);
    const Row combination = module.Set().Current();
    return goal.NeedsOnPaper(ReadAskedWish(goal, combination), ReadProposal(combination));
}

std::vector<Need> NeedsOf(int key, const Goal* goal, QDate date)
{
    // A need is printed as growing if it is marked so and the combination also has an inflation
    // above 0; the mark alone is not enough.
    const auto inflation = Db().Amount("select Inflation from BestCombination where BestCombinationInternalNo = :key", {{"key", key}});
    std::vector<Need> needs;
    for (const StoredGoal::Need& n : goal ? NeedsOfGoal(*goal, key) : NeedsAsEntered(key)) {
        // Where the need of a goal has no name, the caption of the goal stands in. A need entered
        // by hand without a name stays nameless.
        Need& need = needs.emplace_back(Need{n.GoalName.isEmpty() && goal ? GetCombinationCaption(goal->row.no) : n.GoalName,
                                             GetMemberDisplayName(n.MemberInternalNo), n.PaymentType == "A" ? "Yearly" : "Lump Sum",
                                             n.IncreaseWithInflation && inflation > 0, n.ExpectedCost, n.RequiredAtAge, n.UptoAge});
        // Takes a year off the end age, or off the start age where there is no end: 60 to 75
        // becomes 60 to 74, and a lone 60 becomes 59.
        if (goal && goal->row.endsYearBefore) --(need.uptoAge ? need.uptoAge : need.fromAge);
        if (!goal || !goal->row.needsCover) continue;
        // A goal of cover turns the need round: the stored age marks the end of the cover, and its
        // start is the member's age on the date of the offer. The end must be set first, because
        // the next step overwrites the age it comes from. A stored 61 gives cover up to 60.
        need.type = "Risk Cover";
        need.uptoAge = need.fromAge - 1;    // The age in store is that of the year after the policies.
        need.fromAge = GetMemberAge(true, n.MemberInternalNo, date);
    }
    return needs;
}

print::Block NeedsTable(const std::vector<Need>& needs)
{
    // Hides the whole section, so that no heading stands above an empty table.
    if (needs.empty()) return {.hidden = true};
    return presentations::Section(
        "Needs", {presentations::FilledTable<Need>(needs, {{"Need Name", [](const Need& n) { return Tr(n.name); }},
                                                           Rupees<Need>("Amount", &Need::amount),
                                                           {"Required For", &Need::member},
                                                           {"Type", [](const Need& n) { return Tr(n.type); }},
                                                           {"Required|From Age", &Need::fromAge, presentations::rupees},
                                                           {"Required|Upto Age", &Need::uptoAge, presentations::rupees},
                                                           {"Increase With Inflation", [](const Need& n) { return Tr(n.grows ? "Yes" : "No"); }}})});
}

// The head of each page names the client's age in the same way.
print::Block MembersTable(const std::vector<Member>& members)
{
    // The ages are those of today, whereas the needs reckon from the date of the offer, so the two
    // can differ when an older presentation is printed again.
    return presentations::Section(
        "Member Details", {presentations::FilledTable<Member>(members, {{"Name Of Member", &Member::name},
                                                                        {"Birth Date", &Member::born},
                                                                        {"Age", [](const Member& m) { return ShownAge(m.key, Today(), fullAge); }},
                                                                        {"Relationship", [](const Member& m) { return Tr(m.relationship); }},
                                                                        Rupees<Member>("Min Risk Cover", &Member::minRiskCover),
                                                                        {"Income Tax Slab", &Member::taxSlab, "#,0.00;;"}})});
}

// The slab of the proposer, who pays. A goal asks for one slab, and keeps it with the life assured.
Money SlabOf(const lines::PlanLine& line, bool isGoal, const std::vector<Member>& members)
{
    // A person who is not among the members gives 0, the same as a member without a slab.
    const auto slabOf = [&](int person) {
        const auto member = std::ranges::find(members, person, &Member::key);
        return member != members.end() ? member->taxSlab : Money();
    };
    // A slab of the proposer that isn't 0 always wins. With 0 for the proposer and 30 for the life
    // assured, a goal gives 30 and a combination entered by hand gives 0.
    const Money slab = slabOf(line.ProposerInternalNo);
    return slab == 0 && isGoal ? slabOf(line.HolderInternalNo) : slab;
}

Offer LoadCombination(int key)
{
    Offer offer;
    const Goal* goal = nullptr;
    // The left join keeps a combination that belongs to no goal, which then has no title from the
    // plan.
    EachRow("select t.No, t.Date, g.Child as Name, c.CombinationPlanInternalNo from BestCombination c "
            "join InsuranceTransaction t on t.TransactionInternalNo = c.BestCombinationInternalNo "
            "left join CombinationPlan g on g.CombinationPlanInternalNo = c.CombinationPlanInternalNo "
            "where c.BestCombinationInternalNo = :key",
            key, [&](Row c) {
                // Replaces the offer as a whole, so it has to come before the lines and the
                // details are added. The date is also needed by NeedsOf below.
                offer = {.Number = c.Text("No"), .Title = c.Text("Name"), .Date = c.Date("Date")};
                goal = FindGoal(c.Int("CombinationPlanInternalNo"));
            });
    std::vector<Member> members = MembersOf(key);
    // Corrects the printed relationship alone, not the record. It has to happen before the members
    // are copied into the details, and applies to exactly two members, the proposer and one other.
    if (goal && goal->row.second == GoalRow::Proposer && members.size() == 2 && IsSpouse(members[1], members[0])) members[1].relationship = "Spouse";
    // The lines are read through the entity that the combination was entered with: the goal's own
    // dialog, or Optara where there is no goal.
    for (const lines::PlanLine& line : LinesAsShown(goal ? GoalDialog(*goal) : Optara(), combinationLines, key))
        offer.Lines.push_back({line, SlabOf(line, goal, members)});
    // The needs are worked out now and the members copied, because the function is called after
    // this one has returned and its local variables are gone.
    offer.Details = [needs = NeedsOf(key, goal, offer.Date), members] { return print::Blocks{NeedsTable(needs), MembersTable(members)}; };
    return offer;
}

}

Entity OptaraPresentation()
{
    // The text from IsHead is set between "and " and the next join, so it must be a condition that
    // ends with a space. It refers the name on show to the head of the family.
    const Field number{"Presentation No :", "record", entity::Start{0},
                       entity::Pick{"BestCombination", "",
                                    "select c.BestCombinationInternalNo, t.No || '  ' || m.Name as Name, t.Date from BestCombination c "
                                    "join InsuranceTransaction t on t.TransactionInternalNo = c.BestCombinationInternalNo "
                                    "join BestCombinationMember h on h.BestCombinationInternalNo = c.BestCombinationInternalNo and " +
                                        planning::IsHead("BestCombination") +
                                        "join Member m on m.MemberInternalNo = h.MemberInternalNo order by c.QuotationNo"}};
    return presentations::CombinationPresentation(optaraPresentation, number, LoadCombination);
}

}
