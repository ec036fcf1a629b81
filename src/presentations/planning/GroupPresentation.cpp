/*
 * Builds the group presentation: a document in which members of one family take part and plans are
 * listed for them, with a register and a printed preview. GroupPresentation() joins the rules of
 * members with those of the line table, and the two lean on each other: members holds the address
 * of groupLines to drop or reprice lines, while groupLines asks members for the people a line may
 * name. Printing goes through LoadOffer, which reads a presentation by its key.
 */
#include "clients/people/Lives.h"
#include "core/MemberAddresses.h"
#include "ledger/Deletes.h"
#include "lines/LineGrid.h"
#include "presentations/newsletter/Newsletter.h"
#include "presentations/planning/Participants.h"
#include "presentations/planning/Planning.h"
#include "quotations/Parties.h"

using namespace entity;
using namespace lines;

namespace planning {
namespace {
// Only the address of groupLines is taken here, so it does not matter that groupLines is
// constructed further down.
const Participants members{"GroupPresentationMember", &groupLines, "policies."};

constexpr auto reportName = "Group Plan Presentation";

presentations::Offer LoadOffer(int key)
{
    // The presentation and its transaction share one key, which is how the date is found.
    RecordSet header(Db(), "select g.QuotationNo, t.Date from GroupPresentation g join InsuranceTransaction t "
                           "on t.TransactionInternalNo = g.GroupPresentationInternalNo where g.GroupPresentationInternalNo = :key");
    header.Open({{"key", key}});
    presentations::Offer offer{.Number = header.Current().Text("QuotationNo"), .Date = header.Current().Date("Date")};
    for (const PlanLine& line : LinesAsShown(GroupPresentation(), groupLines, key)) offer.Lines.push_back({line});
    return offer;
}

void Preview(Row line, Screens& screens) { screens.ShowReport(reportName, line.Value("GroupPresentationInternalNo")); }

List GroupRegister()
{
    const Format rupees{"#,0"};
    // A row stands for one line, so a presentation with three lines shows three times. Plan and
    // holder are inner joins, so a line lacking either is not listed; joint holder and proposer
    // may be missing. The search looks at the holder's name alone, and a Term of 0 shows as empty.
    return {.caption = "Group Presentation Register",
            .sql = R"(select g.GroupPresentationInternalNo, d.PresentationDetailInternalNo, g.QuotationNo, m.Name as HolderName,
                j.Name as JointHolderName, r.Name as ProposerName, d.CommencementDate, i.PlanNo, nullif(d.Term, 0) as Term,
                d.PremiumPayingTerm, d.SumAssured, d.Premium, d.AccidentAmount, )" +
                   ModeAndPhones() + R"( from GroupPresentation g
                join GroupPresentationDetail d on d.GroupPresentationInternalNo = g.GroupPresentationInternalNo
                join InsurancePlan i on i.PlanInternalNo = d.PlanInternalNo
                join Member m on m.MemberInternalNo = d.HolderInternalNo
                left join Member j on j.MemberInternalNo = d.JointHolderInternalNo
                left join Member r on r.MemberInternalNo = d.ProposerInternalNo )" +
                   JoinAddresses() + " where m.Name like :sprmName order by g.QuotationNo, d.CommencementDate, d.PresentationDetailInternalNo",
            .columns = {{"No", "QuotationNo", Count},
                        {"Holder", "HolderName"},
                        {"Joint Holder", "JointHolderName"},
                        {"Proposer", "ProposerName"},
                        {"DOC", "CommencementDate"},
                        {"Plan", "PlanNo"},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayingTerm"},
                        {"S A", "SumAssured", rupees},
                        ModeColumn(),
                        {"Premium", "Premium", rupees},
                        {"Accident SA", "AccidentAmount", rupees},
                        {"Mobile", "Mobile"},
                        {"Phone 1", "Phone1", Hidden},
                        {"Phone 2", "Phone2", Hidden}},
            .buttons = {{reportName, Preview, "print"}}};
}

// The register lists lines, so a presentation without one could never be found there.
void Check(Row group)
{
    members.Check(group);
    // all_of is true for an empty range, so a presentation without lines is refused just like one
    // whose lines all lack a plan.
    Refuse(std::ranges::all_of(group.Lines(groupLines.name).Rows(), [](Row line) { return !line.Has("PlanInternalNo"); }),
           "Please enter Presentation details", groupLines.name);
}
}

// People takes any row of the document's module, so the line itself can be passed on to it.
const LineTable groupLines{.name = "GroupPresentationDetail",
                           .columns = {{"PremiumPayiTerm", "PremiumPayingTerm"}, {"QuotedOn", "InsuranceTransaction.Date"}},
                           .key = "PresentationDetailInternalNo",
                           .riders = "GroupPresentationRider",
                           .quoted = true,
                           .people = [](Row line) { return members.People(line); }};

std::vector<LineCheck> FamilyLineChecks()
{
    return {CheckPlan, CheckBonus, CheckInBuiltAccident, CheckMode, CheckLeastSum, CheckAccident, CheckProposer, CheckPriced, CheckUnderwriting};
}

Entity GroupPreview()
{
    // The names query of NumberField serves here too, so both places offer the same stored
    // presentations in the same order.
    const Pick stored{"GroupPresentation", {}, NumberField("GroupPresentation").names};
    return presentations::CombinationPresentation(reportName, {"Presentation No :", "record", stored, Start{0}}, LoadOffer);
}

Entity GroupPresentation()
{
    std::vector<Rule> rules{{{"QuotationNo"}, TakeNumber}};
    // The members' rules go in before those of the lines: choosing a family may remove lines and
    // changes the people they can name, and the line rules should meet the finished state.
    for (const auto& more : {members.Rules(), LineRules(groupLines)}) rules.insert(rules.end(), more.begin(), more.end());
    return {.name = "GroupPresentation",
            .caption = "Group Presentation",
            .tables = {{"GroupPresentation"}, members.Set(), LineSet(groupLines, FamilyLineChecks()), {"GroupPresentationRider"}, planFunds},
            .document = "GPR",
            .number = "QuotationNo",
            .check = Check,
            .rules = rules,
            .remove = ledger::Delete{"GroupPresentation"},
            .saved = SayNumber(groupLines),
            .beginAt = "InsuranceTransaction.Date",
            .pages = {{"Main",
                       {NumberField("GroupPresentation"),
                        {"Date :", "InsuranceTransaction.Date"},
                        FamilyField(),
                        members.Grid(),
                        LineGrid("Plan Details :", groupLines)}}},
            .list = GroupRegister(),
            .module = [](Database& db) {
                // GroupPresentation() is called again here, but inside a lambda, so it runs when a
                // module is made. A direct call at this place would recurse without end.
                return ListeningModule(db, GroupPresentation(), [](Row group, const SavedPeople& people) { members.FollowRecords(group, people); });
            }};
}

}
