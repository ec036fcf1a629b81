/*
 * Makes a number of copies of a quotation line, each a step further in its terms or its
 * commencement than the one before. AskAndCopyLines checks the line and asks for the way, the
 * number and the step. CopyLines then moves one PlanLine on, copy after copy, and AddCopy turns
 * each state of it into a priced row. A refusal on the way ends the copying.
 */
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "quotations/Quotation.h"
#include <QScopeGuard>

using namespace entity;
using namespace lines;

namespace {
void StepTerms(PlanLine& line, int step)
{
    // The same line is stepped for each copy, so the steps add up: a term of 15 with a step of 5
    // gives 20, 25 and 30. In mode "P" the paying term stays.
    line.Term += step;
    if (line.Mode != "P") line.PremiumPayingTerm += step;
    // Where the plan lists its years, the new figure must be among them; where it has no list, any
    // figure from 1 up will do. Without a list, 10 less 5 passes as 5, and the next copy is
    // refused at 0.
    const auto refuse = [](const char* what, int years, const Allowed& allowed) {
        Refuse(allowed ? !std::ranges::count(*allowed, years) : years < 1,
               QString("Copying records has created a record with an invalid %1 of %2. Can't continue further").arg(what).arg(years));
    };
    refuse("term", line.Term, AllowedTerms(line));
    refuse("PPT", line.PremiumPayingTerm, AllowedPayingTerms(line));
}

// Some plans end at a certain age, so that a later commencement has another term.
void StepCommencement(PlanLine& line, int step)
{
    line.DOC = line.DOC.addYears(step);
    // The date is moved first, since the allowed terms are worked out from the line as it now
    // stands, and the term is set before the paying terms are asked for. Where several are
    // allowed, the present one is kept.
    if (const Allowed terms = AllowedTerms(line); terms && terms->size() == 1) line.Term = terms->front();
    if (const Allowed terms = AllowedPayingTerms(line); terms && terms->size() == 1) line.PremiumPayingTerm = terms->front();
}

// A copy has the largest accident cover and riders that its plan allows. It is added before it is priced, so that the lines before it count as
// cover in hand.
void AddCopy(RecordSet& set, PlanLine copy)
{
    copy.AdvanceInstallment.clear();
    copy.TopUps = copy.Withdrawals = {};
    copy.SBPostpones.clear();
    const Row row = quotationLines.Add(set, copy);
    PlanLine line = quotationLines.Read(row);
    SetSum(line, line.SumAssured);
    RaiseRiders(line, true);
    const std::optional<PlanLine> priced = Price(line);
    // The row is taken out before the refusal, which leaves the function, so that no unpriced copy
    // stays behind.
    if (!priced) quotationLines.Remove(row);
    Refuse(!priced, NoRate(line));
    quotationLines.Write(row, *priced);
    quotationLines.Describe(row, *priced);
    set.Post(row);
}
}

void CopyLines(Row row, int count, bool changesTerm, int step)
{
    RecordSet& set = row.In();
    set.Post(row);
    PlanLine line = quotationLines.Read(row);
    // The guard also runs when a copy is refused, and looks up the index only then, after rows
    // have been added.
    const auto stay = qScopeGuard([&] { set.SetCurrent(set.IndexOf(row)); });    // The user is still on the line that he copies.
    set.Quietly([&] {
        for (int i = 0; i < count; ++i) {
            changesTerm ? StepTerms(line, step) : StepCommencement(line, step);
            AddCopy(set, line);
        }
    });
}

void AskAndCopyLines(Row line, Screens& screens)
{
    constexpr int mostCopies = 100, mostYears = 100;
    CheckPlan(line ? quotationLines.Read(line) : PlanLine());
    const Codes ways{{"Increase Term && PPT", "I"}, {"Decrease Term && PPT", "D"}, {"Increase D.O.C", "C"}};
    Fields fields{{"", "Way", ways, Radio, Start{"I"}}, {"No of Rows :", "Rows", Start{1}}};
    // "Increase Term && PPT" loses its ampersands, and the double space left behind becomes " and
    // ", giving "Increase Term and PPT By :" for the field StepI.
    for (const auto& [text, way] : ways)    // The caption of the step names the chosen way.
        fields.push_back({QString(text).remove('&').replace("  ", " and ") + " By :", "Step" + way.toString(), Start{1},
                          If{[chosen = way](Row r) { return r.Value("Way") == chosen; }, true}});
    // The count is set last, after both refusals, so it stays 0 and nothing is copied unless the
    // dialog is saved.
    int count = 0, step = 0;
    QString way;
    screens.Fill({.name = "QuotationDetailCopy",
                  .caption = "Copy Plan Details",
                  .save =
                      [&](Row r) {
                          way = r.Text("Way");
                          step = r.Int("Step" + way);
                          Refuse(r.Int("Rows") < 1 || r.Int("Rows") > mostCopies, "Invalid No Of Rows entered", "Rows");
                          Refuse(step < 0 || step > mostYears, "The step must be between 0 and 100 years", "Step" + way);
                          count = r.Int("Rows");
                      },
                  .button = "&OK",
                  .pages = {{"General", fields}}});
    // Only a decrease turns the step round: 2 years by way "D" become -2.
    if (count) CopyLines(line, count, way != "C", way == "D" ? -step : step);
}
