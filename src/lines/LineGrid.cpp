/*
 * Builds the record set and the grid of offered lines and hangs the work with the user on them.
 * Choosing a plan leads to AskForPlan, leaving a line to CheckLine, and a press on the option
 * column to the option dialog. Each of them reads the row into a fresh PlanLine, so what one step
 * writes to the row is seen by the next that reads it. The callbacks hold the LineTable by
 * reference, so it must outlive both set and grid.
 */
#include "lines/LineGrid.h"
#include "core/Codes.h"
#include "core/People.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/options/PlanOptions.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace lines {
namespace {

// These only inform: the plan stays chosen, and the checks have their say when the line is left.
void TellWhoMayTakeIt(const PlanLine& line)
{
    // The caller has made sure that the row has a plan.
    const plans::TDMPlan& plan = *line.Plan();
    if (const QString why = SexObjection(plan.Row(), line.HolderSex); !why.isEmpty()) ask->Say(why);
    const Allowed terms = AllowedTerms(line);
    // The plan's age rules may fail on the database. That failure is told like a remark, and the
    // question of the joint holder still follows.
    try {
        // Without a list of terms the age is not judged here. An empty list means that no term is
        // left at this age.
        if (terms && (!plan.CheckEntryAge(line) || terms->empty())) ask->Say("The plan is not applicable for holders of this age ");
    } catch (const DatabaseError& ofPlan) {
        ask->Say(ofPlan.message);
    }
    if (plan.Row().JointLife && !line.JointHolderInternalNo) ask->Say("Joint Holder Name is required for Joint Life Type Plans");
}

void TellOfExistingCover(Row row)
{
    const auto isForHolders = [](Row line) {
        const plans::TDMPlan* plan = plans::FindPlan(line.Int("PlanInternalNo"));
        return plan && plan->traits.switches.FForPolicyHolders;
    };
    // The row itself is among those counted, so the remark comes with the first such line and is
    // not repeated when a second is added.
    if (isForHolders(row) && std::ranges::count_if(row.In().Rows(), isForHolders) == 1)
        ask->Say("This plan is only for existing policy holders of LIC. Please make sure that SA is maximum Rs. 50,00,000 or 50% of Existing "
                 "Risk Cover, whichever is lower.");
}

// Asks what the chosen plan needs to know besides.
void AskForPlan(const LineTable& table, Row row, Screens& screens)
{
    if (!plans::FindPlan(row.Int("PlanInternalNo"))) return;
    // This has to come before the line is read, so that the line below already has the answer in
    // it.
    AskChildAge(table, row);
    const PlanLine line = table.Read(row);
    const plans::TDMPlan& plan = *line.Plan();
    TellWhoMayTakeIt(line);
    TellOfExistingCover(row);
    // The user thinks in the sum at maturity, while the row stores the sum assured: the present
    // sum is converted for the question and the answer converted back. If he gives no answer, the
    // row stays as it was.
    if (plan.traits.switches.FQuotedByMaturitySA && HasRates(plan) && table.isQuotation)
        if (const std::optional<Money> sum = AskMaturitySum(row, line.SumAssured > 0 ? plan.CalcMaturitySA(line, line.SumAssured) : Money()))
            row["SumAssured"] = plan.CalcSAOfMaturitySA(line, *sum);
    // The line here was read before a new sum was stored, but the dialog reads the row anew. A
    // plan for several members opens it even without options, unless the line lacks its lives.
    if ((plan.traits.switches.FMultiMember && !line.Lacks.contains("Lives")) || HasOptions(line)) EditOptions(table, row, screens);
}

// Runs when a line is left: first the empty terms, then the document's own checks in their order,
// and last the filling of empty amounts.
void CheckLine(const LineTable& table, Row row, const std::vector<LineCheck>& checks)
{
    const PlanLine line = table.Read(row);
    // A line without a plan skips this, so that CheckPlan can give its own message. Only an empty
    // column is refused here; 0 counts as a value.
    if (line.Plan())
        for (const QString& column : {QString("Term"), table.Column("PremiumPayiTerm")})
            Refuse(row.Value(column).isNull(), row.In().captionOf(column) + " must have a value", column);
    for (const LineCheck check : checks) check(line);
    // Empty amounts become 0 only after all checks have passed, and quietly, so that filling them
    // wakes no rule that would work on the line again.
    for (const char* column : {"SumAssured", "AccidentAmount", "Bonus", "MaturityAmount"})
        if (row.Value(column).isNull()) row.In().Quietly([&] { row[column] = Money(); });
}
}

// The checks are copied into the callback, so the caller's list may be a temporary. The table is
// only referred to.
Table LineSet(const LineTable& table, const std::vector<LineCheck>& checks)
{
    Table set{.name = table.name,
              .match = ByAll,    // Premium and tax rest on all the rest of the line, and on the date of the document.
              .extra = {{"PremiumWithSTax", Type::Money},
                        {"Options", Type::Text},
                        {"Given", Type::Int},
                        {"GivenAmount", Type::Money},
                        {"AccidentWanted", Type::Money},
                        {"ExtraOfYear", Type::Money},
                        {"LackedTerms", Type::Bit}},
              .check = [&table, checks](Row row) { CheckLine(table, row, checks); },
              .checkRemove = [&table](Row row) { table.RemoveParts(row); }};
    // These are added as worked-out columns only where the table has none of its own, or the same
    // name would stand twice in the set.
    for (const auto& [column, type] : {std::pair{"Bonus", Type::Money}, {"MaturityAmount", Type::Money}, {"OptionDetail", Type::Text}})
        if (!table.Has(column)) set.extra.push_back({column, type});
    return set;
}

Field LineGrid(const QString& caption, const LineTable& table)
{
    const Format rupees{"#,0"};
    const auto choice = [](const QString& column) { return If{[column](Row row) { return !row.IsSettled(column); }}; };    // A single one is none.
    // The tables name this column differently, so it is looked up once and used for the caption's
    // field and its choice alike.
    const QString ppt = table.Column("PremiumPayiTerm");
    // The columns stand in the grid in the order in which they are added, which is why the list is
    // built piece by piece around those that some tables lack.
    Fields columns{{"Comm.Date", "CommencementDate", Dots{112}}};
    if (table.NamesLives()) columns.push_back({"Holder", "HolderInternalNo", Pick{"Member", "", PeopleWho("1 = 1")}, Dots{160}});
    columns.insert(columns.end(),
                   {{"Plan", "PlanInternalNo", Pick{"InsurancePlan", "", "select PlanInternalNo, PlanNo from InsurancePlan order by OrderNo"},
                     Dots{72}, Then{[&table](Row row, Screens& screens) { AskForPlan(table, row, screens); }}},
                    {"Term", "Term", choice("Term"), Dots{106}},    // It has room for the maturity age.
                    {"PPT", ppt, choice(ppt), Dots{62}},
                    {"Mode", "Mode", choice("Mode"), codes::longModes, Dots{116}},
                    {"S A / NCO", "SumAssured", rupees, Sum, Dots{96}},
                    {"Acc. Amt", "AccidentAmount", rupees, Sum, Dots{96}},
                    {"Option", "Options", Dots{118}, Press{[&table](Row row, Screens& screens) { EditOptions(table, row, screens); }}},
                    {"Premium", "Premium", rupees, Sum, Dots{88}}});
    // Without a stored tax there is no total to show either, so both columns come or stay away
    // together.
    if (table.Has("ServiceTax"))
        columns.insert(columns.end(),
                       {{"GST", "ServiceTax", rupees, Sum, Dots{60}, ReadOnly}, {"Total Prem", "PremiumWithSTax", rupees, Sum, Dots{88}, ReadOnly}});
    columns.insert(columns.end(), {{"Bonus", "Bonus", Dots{64}}, {"Mat./Annuity", "MaturityAmount", rupees, Sum, Dots{100}}});
    return {caption, table.name, columns};
}

void ShowPremiumWorking(const LineTable& table, Row row)
{
    // If no row is selected, the empty line has no plan, and CheckPlan asks for one instead of
    // failing further down.
    const PlanLine line = row ? table.Read(row) : PlanLine();
    CheckPlan(line);
    QStringList steps = PremiumWorking(line);
    // Unit-linked plans end here: their working is shown as it is, without the remarks on sum and
    // rate.
    if (line.Plan()->traits.unitLinked) return ask->Show("Premium Calculation", steps);
    // Missing entries are named before a price is tried, since otherwise the user would be told of
    // a missing rate when he has only left a field empty. The extra premium is shown only where
    // there is a price and an extra.
    if (line.SumAssured <= 0 || line.Mode.isEmpty())
        steps << Tr("Please enter Life Assured, Term, Sum Assured and Mode first.");
    else if (!Price(line))
        steps << Tr(NoRate(line));
    else if (line.ExtraPremium != 0)
        steps << Tr("Extra Premium :") + ' ' + line.ExtraPremium.ToText() << Tr("Premium :") + ' ' + line.Premium.ToText();
    ask->Show("Premium Calculation", steps);
}

}
