/*
 * Defines the screen on which combination masters are kept, together with its rules, checks and
 * register. Nearly everything turns on BasedOn: a premium based mix shares out a percentage or a
 * sum among its plans, while a need based one lists goals and may tie them to plans. The rules
 * clear what the other type does not use and renew the lists of choices; the checks then refuse
 * what is left over. Checks of single lines are repeated for the whole mix before it is saved,
 * because they depend on fields outside the line.
 */
#include "core/Codes.h"
#include "ledger/Deletes.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "plans/Plan.h"
#include "presentations/planning/Planning.h"

using namespace entity;

// A plan mix is a recipe: which plans a best combination may propose, to whom, and how a premium is shared among them. Its lines are never
// priced.
namespace planning {
namespace {

// Made of conditions joined by "and" alone, so more can be added behind it without brackets.
// payingPlans is built from it at start-up, so this must stay defined above.
const QString plansOnSale = "ExpiryDate is null and UseInPresentation = 1 and CompanyShortName = 'LIC'";

// Plans that pay adults something along the way, from which premiums could be paid.
const QString payingPlans = "select PlanInternalNo, PlanNo || '   ' || PlanName as PlanName from InsurancePlan where (" + plansOnSale +
                            R"( and PlanInternalNo in (select PlanInternalNo from SurvivalBenefit)
    and coalesce((select max(Age) from BasicPremium b where b.PlanInternalNo = InsurancePlan.PlanInternalNo), 18) >= 18)
    or (ExpiryDate is null and (WithdrawalAllowed = 1 or PlanType = 'A')) order by OrderNo)";

// Offers the plans that meet the condition, and the row's own in any case.
void OfferPlans(Row row, const QString& column, const QString& condition) { row.Suggest(column, lines::PlansWhere(condition, {}, row.Int(column))); }

bool IsPremiumBased(Row mix) { return mix.Text("BasedOn") == "P"; }
// A mix whose type is still empty counts as need based too.
bool IsNeedBased(Row mix) { return !IsPremiumBased(mix); }

// Works from any row of the mix, be it the mix itself or a line. Blank rows that nobody touched
// are left out, or they would spoil the counts and raise false refusals in the checks.
std::vector<Row> PlanLines(Row any)
{
    std::vector<Row> rows = any.Lines("PlanMixDetail").Rows();
    std::erase_if(rows, [](Row line) { return line.IsUntouched(); });
    return rows;
}

// The sum covers the whole mix, including the line it was called with.
Money Total(Row any, const char* column)
{
    Money total;
    for (const Row& line : PlanLines(any)) total += line.Amount(column);
    return total;
}

// ---- Rules

void FollowType(Row mix)
{
    // The lines go whenever AllPlan changes, whether it is ticked or unticked.
    if (mix.Woke("AllPlan"))
        for (const Row& line : mix.Lines("PlanMixDetail").Rows()) line.In().Remove(line);
    if (!mix.Woke("BasedOn")) return;
    if (IsPremiumBased(mix)) {    // It needs plans of its own.
        // These two belong to need based mixes, and their fields are tied to that type on the
        // page, so they are reset while the type changes.
        mix["Variance"] = Money();
        mix["AllPlan"] = false;
        return;
    }
    // CheckLine refuses a need based line that has either of these, so they become empty and not
    // zero.
    for (const Row& line : PlanLines(mix)) line["PremiumAllocationPercentage"] = line["PremiumAllocationAmount"] = QVariant();
}

// A line of a premium based mix begins with the share that the others leave.
void FollowLine(Row line)
{
    OfferPlans(line, "PlanInternalNo", plansOnSale + " and " + plans::PlansOfferedIn(plans::PlanMixes));
    // All three conditions protect what the user has typed: a stored line, a change to another
    // column or a share already entered leaves the percentage alone.
    const bool isBegun = line.IsNew() && line.Woke("PlanInternalNo") && line.Value("PremiumAllocationPercentage").isNull();
    // The line's own share is still empty, so the total is that of the others. With 40 and 35
    // there, the new line gets 25; if they already make 110, max holds it at 0 and not at -10.
    if (isBegun && IsPremiumBased(line.In("PlanMix")))
        line["PremiumAllocationPercentage"] = std::max(Money(), 100 - Total(line, "PremiumAllocationPercentage"));
}

// Tells whether the plan of a line may be tied to a need. For a child's need (C), a line for the
// head (H) serves under P and H but not under O; a line for the wife serves under none of the
// three. Any other setting, also an empty one, lets all lines serve.
bool Serves(Row line, Row need, const QString& givePlanTo)
{
    const bool isHead = line.Text("Relationship") == "H", isOwn = line.Text("Relationship") == need.Text("Relationship");
    return givePlanTo == "P" ? isOwn || isHead : givePlanTo == "H" ? isHead : givePlanTo == "O" ? isOwn : true;
}

void OfferChoices(Row mix)
{
    Codes relatives{{"Head", "H"}}, goals;
    if (mix.Bit("AllowWife")) relatives.push_back({"Wife", "W"});
    if (mix.Bit("AllowChild")) relatives.push_back({"Child", "C"});
    // Blank lines are included here, unlike in PlanLines, since a new line needs its list before
    // anything is entered.
    for (const Row& line : mix.Lines("PlanMixDetail").Rows()) line.Suggest("Relationship", relatives);

    RecordSet& needs = mix.Lines("PlanMixNeed");
    // A need can be chosen by its name, so one without a name is not offered yet.
    for (const Row& need : needs.Rows())
        if (need.Has("GoalName")) goals.push_back({need.Text("GoalName"), need.Value("PlanMixNeedInternalNo")});
    for (const Row& pair : mix.Lines("PlanMixNeedDetail").Rows()) {
        // While a pair has no need that can be found, the row is empty and the pair is offered no
        // plans.
        const Row need = needs.Find({{"PlanMixNeedInternalNo", pair.Value("PlanMixNeedInternalNo")}});
        Codes plans;
        for (const Row& line : PlanLines(mix)) {
            const Codes::value_type plan{line.Text("PlanInternalNo"), line.Value("PlanInternalNo")};
            // A plan entered on two lines, for head and wife for instance, is offered once.
            if (need && line.Has("PlanInternalNo") && Serves(line, need, mix.Text("GivePlanTo")) && !std::ranges::count(plans, plan))
                plans.push_back(plan);
        }
        pair.Suggest("PlanMixNeedInternalNo", goals);
        pair.Suggest("PlanInternalNo", plans);
    }
}

void OfferRiskCoverPlans(Row mix)
{
    // Without coalesce, plans whose PlanType is null would drop out as well, since null <> 'A' is
    // not true in SQL.
    OfferPlans(mix, "RiskCoverPlanInternalNo", plansOnSale + " and coalesce(PlanType, '') <> 'A' and " + plans::PlansOfferedIn(plans::MixRiskCover));
}

// ---- Checks

void CheckLine(Row line)
{
    // PremiumAllocationAmount does not count as a share: a premium based line with that alone is
    // refused.
    const bool hasShare = line.Has("PremiumAllocationPercentage") || line.Has("SA") || line.Has("SAPercentage");
    if (IsPremiumBased(line.In("PlanMix")))
        Refuse(!hasShare, "Under Premium Based Combination, You must specify What % of premium will get allocated to this plan or SA must be entered",
               "PremiumAllocationPercentage");
    else
        Refuse(hasShare || line.Has("PremiumAllocationAmount"),
               "Under Need Based Combination, entry of Premium(%), Premium Amount, SA(%) and SA Amount is not allowed");
    // The totals run over the whole mix, so 60% on one line and a sum assured of 100000 on another
    // are refused together, though either line would pass by itself.
    Refuse(Total(line, "PremiumAllocationPercentage") > 0 && Total(line, "SA") > 0,
           "If you are entering Sum Assured, premium percentage should not be entered in any plan and vice versa");
}

void CheckNumbers(Row line) { lines::CheckTypedAmounts(line, {"PremiumAllocationPercentage", "PremiumAllocationAmount", "SA", "SAPercentage"}); }

// A pair refers to its need by key, so it would point to nothing once the need is gone.
void RemovePairsOf(Row need)
{
    for (const Row& pair : need.Lines("PlanMixNeedDetail").Rows())
        if (pair.Value("PlanMixNeedInternalNo") == need.Value("PlanMixNeedInternalNo")) pair.In().Remove(pair);
}

void Check(Row mix)
{
    const std::vector<Row> lines = PlanLines(mix);
    for (const Row& line : lines) CheckLine(line);    // The type may have changed since a line was left.
    // Counts the lines with an amount above zero; an entered 0 does not count.
    const auto having = [&](const char* column) { return std::ranges::count_if(lines, [&](Row line) { return line.Amount(column) > 0; }); };
    const auto byPremium = having("PremiumAllocationPercentage"), bySum = having("SAPercentage");
    if (IsPremiumBased(mix)) {
        // The total is tested when all lines have a percentage: 50, 30 and 20 pass, 50, 30 and 10
        // make 90 and are refused. Where the lines go by sum assured there is nothing to add up. A
        // mix without lines is refused here too, since 0 of 0 lines have one and the total is 0.
        Refuse(byPremium == std::ssize(lines) && Total(mix, "PremiumAllocationPercentage") != 100, "Total of Premium Allocation must be 100%",
               "PlanMixDetail");
        // Unlike in CheckLine, it is SA(%) that is compared here, and the two numbers tell the
        // user how many lines he has to look at.
        Refuse(byPremium && bySum,
               QString("YOu have entered Premuim(%) in %1 plans and SA(%) in %2 plans. Entry of Both in not allowed").arg(byPremium).arg(bySum),
               "PlanMixDetail");
    }
    // GeneralTemplate counts as well, although the page has no box for it, so a mix stored with it
    // needs no other.
    Refuse(!mix.Bit("RetirementTemplate") && !mix.Bit("ChildCareTemplate") && !mix.Bit("GeneralTemplate") && !mix.Bit("MultiPlanTemplate"),
           "Atleast one Report Template must be selected to display the report", "RetirementTemplate");
}

void Remove(Database& db, const QVariant& key)
{
    // The flag is read from the database, and the refusal stands before the deletion so that
    // nothing of a system mix is touched.
    Refuse(db.Int("select IsSystem from PlanMix where PlanMixInternalNo = :key", {{"key", key}}),
           "Combination Can not be deleted as it is system combination");
    ledger::spdPlanMix(db, key);
}

// ---- Pages

void ChoosePayingPlans(Row mix, Screens& screens)
{
    // Leaving the screen without saving keeps the former choice. In payingPlans, a plan whose
    // highest premium age is 17 fails the first condition, while one without premium rows passes
    // as 18; the second condition admits unexpired plans by withdrawal or type, without asking for
    // plansOnSale.
    if (const auto chosen = ChoosePlans(screens, payingPlans, mix.Text("PlanForPremiumPayment"), "&OK")) mix["PlanForPremiumPayment"] = *chosen;
}

Page GeneralPage()
{
    // Shared by the fields that have a meaning only for a need based mix. The plan lines hang on
    // AllPlan instead, as FollowType removes them when that changes.
    const If needBased{IsNeedBased};
    const Format rupees{"#,0"};
    return {"General",
            {{"Name :", "Name", OwnName, Words},
             {"Type :", "BasedOn", codes::planMixBases},
             {"Category :", "Category", Recalls, Translated},
             {"Margin of Error For Req Amt : ", "Variance", needBased},
             {"Give Plan To :", "GivePlanTo", codes::planMixHolders, needBased, Wide},
             {"Use This Plan For Risk Cover : ", "RiskCoverPlanInternalNo", needBased, Wide},
             {"Plan For Premium Adjustment:", "PlanForPremiumPayment", ReadOnly, Press{ChoosePayingPlans}},
             {"Max Child Allowed :", "NoOfChild", If{[](Row mix) { return mix.Bit("AllowChild"); }}},
             {"Include Wife", "AllowWife"},
             {"Include Child", "AllowChild"},
             {"Select Best Plan For the Requirement", "AllPlan", needBased},
             {"Report Format", "",
              Fields{{"Retirement", "RetirementTemplate"}, {"Child Care", "ChildCareTemplate"}, {"Multi Plan", "MultiPlanTemplate"}}},
             {"Plan Details :", "PlanMixDetail", If{[](Row mix) { return !mix.Bit("AllPlan"); }},
              Fields{{"Plan", "PlanInternalNo"},
                     {"Relationship", "Relationship", codes::familyRelations},
                     {"Priority", "Priority"},
                     {"Maturity|Term", "Term"},
                     {"Maturity|Age", "MaturityAge"},
                     {"Maturity|Max", "MaxTerm"},
                     {"PPT", "PPT"},
                     {"Max Allocation|Premium %", "PremiumAllocationPercentage", Sum},
                     {"Max Allocation|Prem. Amt", "PremiumAllocationAmount", rupees},
                     {"SA", "SA", rupees},
                     {"SA(%)", "SAPercentage"}}}}};
}

Page GoalsPage()
{
    // Both columns of the last table get their lists from OfferChoices, so a goal must be named
    // above, and a plan entered on the other page, before they can be paired.
    return {"Goals & Highlight",
            {{"Use Advance Premium Payment", "UseAdvancePremium"},
             {"Withdraw Amount if Possible", "AllowWithdrawal"},
             {"Don't pay Premium Once benefit Starts", "StopPremiumFromBenefitStart"},
             {"Allow Change in Need", "AllowChangeInNeed"},
             {"Maturity In Installment", "MaturityInInstallment"},
             {"", "PlanMixNeed", If{IsNeedBased},
              Fields{{"Goal / Need Name", "GoalName", Words},
                     {"Type", "PaymentType", Codes{{"Annual", "A"}, {"Lumpsum", "L"}}},
                     {"Relationship", "Relationship", codes::familyRelations},
                     {"Required|At Age", "RequiredAtAge"},
                     {"Required|After Yrs", "RequiredAtAgeAfterYear"},
                     {"Upto|Upto Age", "UptoAge"},
                     {"Upto|After Yrs", "UptoAgeAfterYear"}}},
             {"Specify Goals That must be satisfied with a  Specific Plan:", "PlanMixNeedDetail",
              Fields{{"Goal Name", "PlanMixNeedInternalNo", AsTyped}, {"PlanNo", "PlanInternalNo"}}}}};
}

}

// FollowType stands first, so that the rules after it work with the lines it has left.
// CheckNumbers comes before FollowLine, which adds up the typed percentages, and OfferChoices
// comes last because it reads both lines and needs.
Entity PlanMix()
{
    return {.name = "PlanMix",
            .caption = "Combination Master",
            .tables = {{"PlanMix"},
                       {.name = "PlanMixDetail", .check = CheckLine},
                       {.name = "PlanMixNeed", .checkRemove = RemovePairsOf},
                       {"PlanMixNeedDetail"}},
            .check = Check,
            .rules = {{{"BasedOn", "AllPlan"}, FollowType},
                      {{"RiskCoverPlanInternalNo"}, OfferRiskCoverPlans},
                      {{"NoOfChild", "Variance"},
                       [](Row mix) {
                           lines::CheckTypedAmounts(mix, {"NoOfChild", "Variance"});
                       }},
                      {{"PlanMixDetail"}, CheckNumbers},
                      {{"PlanMixDetail"}, FollowLine},
                      {{"GivePlanTo", "AllowWife", "AllowChild", "PlanMixDetail", "PlanMixNeed", "PlanMixNeedDetail"}, OfferChoices}},
            .remove = Remove,
            .pages = {GeneralPage(), GoalsPage(), {"Highlight", {{"Introduction :", "Introduction", Memo}, {"Highlight :", "Highlight", Memo}}}},
            .list = {.caption = "Combination Master Register",
                     .sql = "select PlanMixInternalNo, Name, AllPlan, AllowWife, AllowChild, NoOfChild, RetirementTemplate, ChildCareTemplate, "
                            "GeneralTemplate from PlanMix order by Name",
                     .columns = {{"Combination Name", "Name", Count},
                                 {"Use All Plans", "AllPlan"},
                                 {"Allow Wife", "AllowWife"},
                                 {"Allow Child", "AllowChild"},
                                 {"No Of Child", "NoOfChild"},
                                 {"Retirement", "RetirementTemplate"},
                                 {"Child Care", "ChildCareTemplate"},
                                 {"General", "GeneralTemplate"}}}};
}

}
