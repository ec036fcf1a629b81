/*
 * Sets up the entry of a combination of plan lines for several members of a family, together with
 * the needs that the lines are to meet. Optara starts from the entity that TdmBestCombination
 * makes and adds rules, pages, a register and a module to it. The rules act on single fields
 * during entry, while Complete judges the whole combination and writes the totals of its lines
 * into its header. The line table and the participants are shared by the line set, the rules, the
 * grid and the totals, so a change to either reaches them all.
 */
#include "clients/people/Lives.h"
#include "lines/Checks.h"
#include "lines/LineGrid.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/planning/Participants.h"
#include "presentations/planning/Planning.h"

using namespace entity;

namespace goals {
namespace {

// Declared ahead because the table and the participants refer to each other: members keeps the
// address of optaraLines, and the table's people function asks members.
lines::LineTable OptaraLines();
const lines::LineTable optaraLines = OptaraLines();
const planning::Participants members{"BestCombinationMember", &optaraLines, "needs and policies.", {"BestCombinationNeed"}};

lines::LineTable OptaraLines()
{
    // Works on a copy of the table for combinations, so the other people function applies here
    // without touching the table it came from.
    lines::LineTable table = CombinationLines();
    // Reads members when it is called, not while the table is being built. That matters because
    // members is initialised after optaraLines.
    table.people = [](Row line) { return members.People(line); };
    return table;
}

// The table wants 0 in the amounts that a plan has no use for.
Table PlanLines()
{
    Table set = lines::LineSet(optaraLines, planning::FamilyLineChecks());
    // The former check is captured before set.check is overwritten, so the new function calls the
    // old one and not itself. It runs first and therefore sees the amounts as they were entered.
    set.check = [check = set.check](Row line) {
        check(line);
        line.In().Quietly([&] {
            // Each column gets back its own value as Amount reads it, so an amount of 500 stays
            // 500. A further amount column that must not stay empty has to be named in this list.
            for (const char* column : {"AccidentAmount", "MaturityAmount", "LoyaltyAddition", "Premium2", "Annuity", "NCO"})
                line[column] = line.Amount(column);
        });
    };
    return set;
}

// Where only one member takes part, a new need is his.
void StartNeed(Row need)
{
    // In a pair of Codes the first part is the text on show and the second the stored value, hence
    // the second goes into the need. With two or more people nothing is filled in, and a member
    // already chosen stays.
    const Codes people = members.People(need);
    if (need.Woke("GoalName") && !need.Has("MemberInternalNo") && people.size() == 1) need["MemberInternalNo"] = people[0].second;
}

// Serves as the entity's check. The refusals come before the totals, so the header is summed up
// for a combination that has a name and whose members have been checked.
void Complete(Row combination)
{
    Refuse(!combination.Has("PlanMixInternalNo"), "Combination Name must be selected", "PlanMixInternalNo");
    members.Check(combination);
    Money premium, sum;
    // Both totals are built anew from the lines and replace what the header held, so they can't
    // drift from the lines after one is changed or removed. Premiums of 12,000 and 8,000 give
    // 20,000.
    for (const Row& line : combination.Lines(optaraLines.name).Rows()) {
        premium += line.Amount("Premium");
        sum += line.Amount("SumAssured");
    }
    combination["Premium"] = premium;
    combination["SA"] = sum;
}

// The needs are joined with a left join, so a combination without needs still gets a row, under
// the name of the head of the family. One with three needs gets three rows, each repeating the
// combination's premium, so a total over that column would count it three times. The hidden birth
// date follows the same choice of person as the name.
List OptaraRegister()
{
    const Format rupees{"#,0"};
    return {.title = "Name",
            .all = "Names",
            .sql = "select c.BestCombinationInternalNo, t.No, t.Date, coalesce(m.Name, head.Name) as Name, x.Name as CombinationName, c.Premium, "
                   "c.IncludePreviousPolicy, c.Inflation, c.PremiumPaymentUpto, n.GoalName, n.RequiredAtAge, n.UptoAge, n.ExpectedCost, "
                   "case when m.MemberInternalNo is null then head.BirthDate else m.BirthDate end as BirthDate "
                   "from BestCombination c join InsuranceTransaction t on t.TransactionInternalNo = c.BestCombinationInternalNo "
                   "join PlanMix x on x.PlanMixInternalNo = c.PlanMixInternalNo "
                   "join BestCombinationMember h on h.BestCombinationInternalNo = c.BestCombinationInternalNo and " +
                   planning::IsHead("BestCombination") +
                   "join Member head on head.MemberInternalNo = h.MemberInternalNo "
                   "left join BestCombinationNeed n on n.BestCombinationInternalNo = c.BestCombinationInternalNo "
                   "left join Member m on m.MemberInternalNo = n.MemberInternalNo "
                   "where head.Name like :sprmName order by c.QuotationNo, n.BestCombinationNeedInternalNo",
            .columns = {{"No", "No"},
                        {"Date", "Date"},
                        {"Name", "Name", Count},
                        {"Combination Name", "CombinationName"},
                        {"Premium", "Premium", rupees},
                        {"Prev Policy", "IncludePreviousPolicy"},
                        {"Inflation", "Inflation"},
                        {"Premium Upto Age", "PremiumPaymentUpto"},
                        {"Goal Name", "GoalName"},
                        {"From Age", "RequiredAtAge"},
                        {"Upto Age", "UptoAge"},
                        {"Required Amt", "ExpectedCost", rupees},
                        {"Birth Date", "BirthDate", Hidden}},
            .buttons = {PresentationButton(optaraPresentation)},
            .favourites = {optaraPresentation}};
}

}

Entity Optara()
{
    Entity optara = TdmBestCombination("BestCombination", "Optara", members.Set(), PlanLines());
    // Added to the rules that the entity already has, since assigning them would drop those of
    // TdmBestCombination.
    for (const auto& more : {members.Rules(), lines::LineRules(optaraLines)}) optara.rules.insert(optara.rules.end(), more.begin(), more.end());
    optara.rules.push_back({{"BestCombinationNeed.GoalName"}, StartNeed});
    optara.rules.push_back({{"BestCombinationMember.TaxSlab"}, [](Row member) { lines::CheckTaxSlabs(member, {"TaxSlab"}); }});
    optara.check = Complete;
    optara.beginAt = "FamilyInternalNo";
    // The condition agrees with Complete, which refuses a combination without a PlanMixInternalNo.
    Fields header = NumberAndDate("PlanMixInternalNo is not null");
    header.insert(header.end(), {planning::FamilyField(),
                                 {"Combination Name :", "PlanMixInternalNo",
                                  Pick{"PlanMix", "", "select PlanMixInternalNo, Name from PlanMix order by Name"}, Link},
                                 {"Inflation :", "Inflation"},
                                 {"Premium Upto Age :", "PremiumPaymentUpto"},
                                 {"Include Previous Policy", "IncludePreviousPolicy"},
                                 members.Grid({{"Min Risk Cover", "MinRiskCover", Format{"#,0"}}, {"Income Tax Slab", "TaxSlab"}})});
    // The presentation reads these payment codes too: it prints "A" as yearly and anything else as
    // a lump sum, so a new code has to be added there as well.
    const Fields needs{{"Goal Name", "GoalName", Words},
                       {"Required For", "MemberInternalNo"},
                       {"Required Amt", "ExpectedCost", Format{"#,0"}},
                       {"From Age", "RequiredAtAge"},
                       {"Type", "PaymentType", Codes{{"Yearly", "A"}, {"Lump Sum", "L"}}},
                       {"Upto Age", "UptoAge"},
                       {"Increase With Inflation", "IncreaseWithInflation"}};
    optara.pages = {{"Main", header},
                    {"Needs and Plans",
                     {{"Needs", "BestCombinationNeed", needs},
                      lines::LineGrid("Plan Details :", optaraLines),
                      {"Enter the plans that meet these needs. The program prices them, but does not choose them.", "", Wide}}}};
    optara.list = OptaraRegister();
    // Calls Optara again for an entity of its own. This doesn't recurse, because the function is
    // merely stored here and runs later, when a module is asked for.
    optara.module = [](Database& db) {
        return ListeningModule(db, Optara(), [](Row combination, const SavedPeople& people) { members.FollowRecords(combination, people); });
    };
    return optara;
}

}
