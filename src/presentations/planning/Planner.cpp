/*
 * Describes a family's life planner as one Entity, with its tables, checks, rules, pages, register
 * and deletion. Rules name the fields or row sets they follow: the needs feed the retirement goal
 * and the age up to which premiums are paid, while assets and liabilities feed their totals.
 * CheckIncome and CheckNeed test single rows, and Check tests the planner as a whole. The constant
 * members is shared by the rules, the check, the main page and the policy lines. It points to
 * plannerLines, which in turn calls back into it.
 */
#include "clients/people/Lives.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "ledger/TermsHeld.h"
#include "lines/LineGrid.h"
#include "lines/Offers.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Today.h"
#include "presentations/planning/Participants.h"
#include "presentations/planning/Planning.h"
#include "quotations/Parties.h"
#include <QScopedValueRollback>

using namespace entity;
using namespace lines;

namespace planning {
namespace {

// A policy, read as a line of a planner.
const LineTable heldPolicies{
    .name = "PolicyProposal", .columns = {{"InvestInFund", "FundInternalNo"}}, .key = "PolicyPropInternalNo", .riders = "PolicyProposalRider"};

// The member's policies of any status become lines, with the figures that they have. They are facts, so the checks of an offer don't apply.
void ImportPolicies(Row member)
{
    RecordSet& set = member.Lines(plannerLines.name);
    // One list serves both the search for existing lines and the :holder of the two queries.
    const Values holder{{"holder", member.Value("MemberInternalNo")}};
    // A single line of this holder is enough to skip the import, so a repeated call adds no
    // duplicates. A member who already has a line entered by hand therefore gets none of his
    // policies here.
    if (set.Find({{"HolderInternalNo", holder[0].second}})) return;
    RecordSet policies(set.Base(),
                       "select p.*, t.Date as CommencementDate from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = "
                       "p.PolicyPropInternalNo where p.HolderInternalNo = :holder order by t.Date, p.PolicyPropInternalNo"),
        riders(set.Base(),
               "select * from PolicyProposalRider where PolicyPropInternalNo in "
               "(select PolicyPropInternalNo from PolicyProposal where HolderInternalNo = :holder) order by PolicyProposalRiderInternalNo");
    policies.Open(holder);
    riders.Open(holder);
    // The terms of all these policies are read in one go and looked up by policy number in the
    // loop.
    const auto terms = ledger::ReadTerms(set.Base(), KeysOf(policies.Rows(), "PolicyPropInternalNo"));
    // Empties the beforePost hook for the loop and puts it back when this object goes out of
    // scope, even if reading or posting throws. Without that, lines posted later would skip the
    // hook too.
    const QScopedValueRollback unchecked(set.beforePost, {});
    for (const Row& policy : policies.Rows()) {
        // Whatever rider table Read asks for, it gets the same set, which holds the riders of all
        // the holder's policies.
        PlanLine line = heldPolicies.Read(policy, [&](const QString&) -> RecordSet& { return riders; });
        // The riders have to be fitted before Add and Post, as the row is made from the line as it
        // stands then.
        terms.value(policy.Int("PolicyPropInternalNo")).FitRiders(line);
        // A policy that names no proposer counts its holder as the proposer.
        if (!line.ProposerInternalNo) line.ProposerInternalNo = line.HolderInternalNo;
        set.Post(plannerLines.Add(set, line));
    }
}

// Only the address of plannerLines may be used while this is being set up: the table is defined
// further down and is not constructed yet.
const Participants members{
    "PlannerMember", &plannerLines, "records from income, needs & policies.", {"PlannerIncome", "PlannerNeed"}, ImportPolicies};

// The age today of the member whom an income or a need belongs to.
int AgeOf(Row row)
{
    // An age can't be worked out without a member, so the user is sent to that field first.
    Refuse(!row.Has("MemberInternalNo"), "Invalid Name", "MemberInternalNo");
    return GetMemberAge(false, row.Int("MemberInternalNo"), Today());
}

void CheckIncome(Row income)
{
    // An income without an end age passes at once, and then its member isn't asked for here
    // either.
    if (!income.Has("UptoAge")) return;
    const int age = AgeOf(income);
    Refuse(income.Int("UptoAge") < age, "Income Upto Age must be greater than " + QString::number(age), "UptoAge");
}

void CheckNeed(Row need)
{
    // Unlike an income, a need can't pass without a member, because the age is read before
    // anything else.
    const int age = AgeOf(need);
    Refuse(need.Int("RequiredAtAge") < age, "Required at age must be greater than " + QString::number(age), "RequiredAtAge");
    // A lump sum falls due once and has no end age. Clearing it before the test below keeps an age
    // left over from an annual need from being stored or refused.
    if (need.Text("PaymentType") == "L") need["UptoAge"] = QVariant();
    // For a member aged 40, 39 is refused and 40 passes. An empty age passes too.
    Refuse(need.Has("UptoAge") && need.Int("UptoAge") < age, "Upto age must be >= " + QString::number(age), "UptoAge");
}

// Keeps the choice of the retirement goal in step with the needs. The choices have to be offered
// and a vanished goal cleared before the payment age is derived from it.
void FollowNeeds(Row planner)
{
    RecordSet& needs = planner.Lines("PlannerNeed");
    Codes goals;
    for (const Row& need : needs.Rows())
        if (need.Has("GoalName")) goals.push_back({need.Text("GoalName"), need.Value("PlannerNeedInternalNo")});
    planner.Suggest("RetirementNeedInternalNo", goals);
    // Finds nothing if no goal is chosen or if the chosen need has been deleted, and the reference
    // is then emptied.
    const Row retirement = needs.Find({{"PlannerNeedInternalNo", planner.Value("RetirementNeedInternalNo")}});
    if (!retirement) planner["RetirementNeedInternalNo"] = QVariant();
    // The age is derived when the goal itself was changed, or when an age is already filled in. A
    // change of the needs alone leaves an empty age empty. A goal required at 60 gives 59, and a
    // goal without an age gives an empty value.
    if (planner.Woke("RetirementNeedInternalNo") || planner.Has("PremiumPaymentUpto"))
        FillIn(planner, "PremiumPaymentUpto", retirement.Has("RequiredAtAge") ? retirement.Int("RequiredAtAge") - 1 : QVariant());
}

void OfferPaymentAges(Row planner)
{
    std::vector<int> ages;
    // Runs up to and including 100, so a head aged 98 gets 98, 99 and 100, and one older than 100
    // gets an empty list.
    for (int age = members.Head(planner).Int("Age"); age <= 100; ++age) ages.push_back(age);
    planner.Suggest("PremiumPaymentUpto", Numbers(ages));
}

// The rule names the total as well as the row set, so a figure put into the total is replaced by
// the sum. The lambda copies both names, since it outlives this call. Both sets must have a
// PresentValue column.
Rule TotalOf(const QString& set, const QString& total)
{
    return {{total, set}, [=](Row planner) {
                Money sum;
                for (const Row& row : planner.Lines(set).Rows()) sum += row.Amount("PresentValue");
                planner[total] = sum;
            }};
}

std::vector<Rule> Rules()
{
    std::vector<Rule> rules{{{"QuotationNo"}, TakeNumber}};
    const std::vector<Rule> own{{{"RetirementNeedInternalNo", "PlannerNeed"}, FollowNeeds},
                                {{"FamilyInternalNo", "PlannerMember"}, OfferPaymentAges},
                                TotalOf("PlannerAsset", "AssetPresentValue"),
                                TotalOf("PlannerLiability", "LiabilityPresentValue")};
    // Appends the members' rules, then the planner's own, then those of the policy lines, each
    // group in its own order.
    for (const auto& more : {members.Rules(), own, LineRules(plannerLines)}) rules.insert(rules.end(), more.begin(), more.end());
    return rules;
}

void Check(Row planner)
{
    // A missing goal is allowed, but the user is asked about it. Yes throws with the name of the
    // field and no message, which ends the check, and No goes on to the remaining tests.
    if (!planner.Has("RetirementNeedInternalNo") &&
        ask->YesOrNo("You have not specified Which is your retirement Goal. Would you like to specify your retirement Goal"))
        throw DatabaseError{{}, "RetirementNeedInternalNo"};
    members.Check(planner);
    // The head is read only after members.Check has passed.
    const int age = members.Head(planner).Int("Age");
    // With a head aged 45, 45 is refused and 46 passes. An empty age isn't tested.
    Refuse(planner.Has("PremiumPaymentUpto") && planner.Int("PremiumPaymentUpto") <= age, "Premium Payment upto must be > " + QString::number(age),
           "PremiumPaymentUpto");
}

const Format rupees{"#,0"};
// The code L is also written out in CheckNeed and in the condition of the Upto Age column, so a
// change here must be made there too.
const Codes payments{{"Annual", "A"}, {"Lumpsum", "L"}};

Page MainPage()
{
    return {"Main",
            {NumberField("Planner"),
             {"Date :", "InsuranceTransaction.Date"},
             FamilyField(),
             members.Grid(),
             {"Monthly Expense :", "MonthlyExpense"},
             {"Monthly Expense in absence of family head :", "MonthlyExpenseWithoutHead"},
             {"Expected Inflation :", "Inflation"},
             {"Emergency Fund (in months) :", "EmergencyFundForMonth"},
             {"Funeral Expenses :", "FinalExpense"},
             {"Return on Savings :", "ReturnRate"}}};
}

Page GoalsPage()
{
    // The condition on Upto Age matches CheckNeed, which empties that field for a lump sum. The
    // choices for the retirement goal come from FollowNeeds.
    return {"Income & Life Goals/Needs",
            {{"Income Details:", "PlannerIncome",
              Fields{{"Income Name", "IncomeName", Words},
                     {"Earned By", "MemberInternalNo"},
                     {"Annual Amt", "Amount", rupees, Sum},
                     {"Type", "Type", payments},
                     {"Growth(%)", "Growth"},
                     {"UptoAge", "UptoAge"},
                     {"Cont. After Death", "AvailableForSurvivor"}}},
             {"Life Goals & Needs:", "PlannerNeed",
              Fields{{"Goal / Need Name", "GoalName", Words},
                     {"Required For", "MemberInternalNo"},
                     {"Type", "PaymentType", payments},
                     {"Required|At Age", "RequiredAtAge"},
                     {"Required|Amount", "ExpectedCost", rupees},
                     {"Required|Upto Age", "UptoAge", If{[](Row need) { return need.Text("PaymentType") != "L"; }}},
                     {"Increase With|Inflation", "IncreaseWithInflation"}}},
             {"Which is Retirement Goal :", "RetirementNeedInternalNo", AsTyped},
             {"Premium Payment Upto Age :", "PremiumPaymentUpto"}}};
}

Page AssetsPage()
{
    // The two totals are read-only because the rules made by TotalOf fill them from the grids
    // below.
    return {"Assets & Liability",
            {{"Assets Value:", "AssetPresentValue", ReadOnly},
             {"Liabilities Value :", "LiabilityPresentValue", ReadOnly},
             {"", "PlannerAsset",
              Fields{{"Asset Name", "AssetName", Words},
                     {"Type", "AssetType", codes::assets},
                     {"Present Value", "PresentValue", rupees},
                     {"Mly Contribution", "MonthlyContribution", rupees},
                     {"Yly Return (%)", "RateOfReturn"}}},
             {"", "PlannerLiability",
              Fields{{"Liability Name", "LiabilityName", Words},
                     {"Present Value", "PresentValue", rupees},
                     {"Monthly EMI", "MonthlyEMI", rupees},
                     {"Interest(%)", "InterestRate"},
                     {"Final Payment Due On", "FinalPaymentDueOn"}}}}};
}

Page PoliciesPage()
{
    // The grid is a local copy, so taking two columns out of it leaves other grids of policy lines
    // as they are.
    Field grid = LineGrid("", plannerLines);
    std::erase_if(grid.fields, [](const Field& column) { return column.column == "Bonus" || column.column == "MaturityAmount"; });
    return {"Life Insurance Policies", {grid}};
}

List PlannerRegister()
{
    // The inner join on the head gives a planner one row for its head, and leaves out a planner
    // that has none. The text of IsHead is followed directly by "join", so it must end in a way
    // that keeps the two apart. The name filter applies to the head and not to other members.
    return {.caption = "Life Planner Register",
            .sql = R"(select p.PlannerInternalNo, p.QuotationNo, t.Date, m.Name, m.BirthDate, p.MonthlyExpense, p.AssetPresentValue,
                p.LiabilityPresentValue from Planner p
                join InsuranceTransaction t on t.TransactionInternalNo = p.PlannerInternalNo
                join PlannerMember h on h.PlannerInternalNo = p.PlannerInternalNo and )" +
                   IsHead("Planner") +
                   R"(join Member m on m.MemberInternalNo = h.MemberInternalNo where m.Name like :sprmName order by p.QuotationNo)",
            .columns = {{"No", "QuotationNo", Count},
                        {"Date", "Date"},
                        {"Name", "Name"},
                        {"Birth Date", "BirthDate"},
                        {"Monthly Expense", "MonthlyExpense"},
                        {"Assets", "AssetPresentValue"},
                        {"Liabilities", "LiabilityPresentValue"}}};
}

}

// The lambda looks up members when it is called, so the people of a line are those in the planner
// at that moment.
const LineTable plannerLines{
    .name = "PlannerPolicy",
    .columns = {{"PremiumPayiTerm", "PremiumPayingTerm"}, {"AnnualReturn", "Growth"}, {"QuotedOn", "InsuranceTransaction.Date"}},
    .key = "PlannerPolicyInternalNo",
    .riders = "PlannerPolicyRider",
    .quoted = true,
    .listsPolicies = true,
    .people = [](Row line) { return members.People(line); }};

Entity Planner()
{
    return {.name = "Planner",
            .caption = "Life Planner",
            .tables = {{"Planner"},
                       members.Set(),
                       {.name = "PlannerIncome", .check = CheckIncome},
                       {"PlannerAsset"},
                       {"PlannerLiability"},
                       {.name = "PlannerNeed", .check = CheckNeed},
                       LineSet(plannerLines, FamilyLineChecks()),
                       {"PlannerPolicyRider"},
                       planFunds},
            .document = "LFP",
            .number = "QuotationNo",
            .check = Check,
            .rules = Rules(),
            .remove = ledger::Delete{"Planner"},
            .saved = SayNumber(plannerLines),
            .beginAt = "InsuranceTransaction.Date",
            .pages = {MainPage(), GoalsPage(), AssetsPage(), PoliciesPage()},
            .list = PlannerRegister(),
            .module = [](Database& db) {
                // Calls Planner() again, but only when a module is made, so building the Entity
                // doesn't recurse. The listener passes saved records of people on to the members
                // of the planner.
                return ListeningModule(db, Planner(), [](Row planner, const SavedPeople& people) { members.FollowRecords(planner, people); });
            }};
}

}
