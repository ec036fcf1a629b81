/*
 * Turns a calculated illustration into the columns, notes, table and charts that presentations
 * share. The functions only read the figures and keep nothing between calls. Where rates are
 * missing, ValueColumn marks the single cells, and YearNotes and CommissionNotes name the plans
 * concerned.
 */
#include "presentations/common/Graphs.h"
#include "platform/data/Show.h"
#include "platform/print/Chart.h"
#include "presentations/common/Theme.h"
#include "worth/Figure.h"

namespace presentations {
using namespace illustration;

print::Column<YearRow> ValueColumn(const QString& caption, Money YearRow::*value)
{
    return Rupees<YearRow>(caption, [value](const YearRow& year) { return year.LacksValues ? print::Cell("n/a") : print::Cell(year.*value); });
}

QStringList YearNotes(const Illustration& figures)
{
    // A set, so that a plan with several lines is named once. One year without values is enough to
    // name it.
    std::set<QString> unrated;
    Money borrowed;
    for (const LineRow& line : figures.Lines) {
        if (line.LacksRates || std::ranges::any_of(line.Years, &LineYear::LacksValues)) unrated.insert(line.plan->Row().PlanNo);
        borrowed += line.LoanTaken;
    }
    QStringList notes = figures.PlanNotes;
    if (borrowed > 0) notes << Tr("Returns and surrender values don't deduct the running loans of Rs. %1.").arg(FormatAmount("#,0", borrowed));
    if (!unrated.empty()) notes << MissingRates(unrated, NoteFor::Client);
    return notes;
}

QStringList CommissionNotes(const Illustration& figures)
{
    std::set<QString> unrated;
    for (const LineRow& line : figures.Lines)
        if (!line.StoppedOn.isValid() && !line.Commission.Commission1YearPerc) unrated.insert(line.plan->Row().PlanNo);
    return unrated.empty() ? QStringList() : QStringList(MissingRates(unrated, NoteFor::Client));
}

print::Block BreakupTable(const Illustration& figures)
{
    return Table<BreakupRow>(figures.MaturityBreakup,
                             {{"Returns From LIC", &BreakupRow::TypeOfReturn}, Rupees<BreakupRow>("Amount", &BreakupRow::Amount, Summed)});
}

print::Block BreakupPie(const Illustration& figures, const std::vector<QColor>& colours)
{
    std::vector<print::Slice> slices;
    // The slice's index picks the colour. Beyond the given colours it gets an invalid one, which
    // leaves the choice to the chart.
    for (const BreakupRow& row : figures.MaturityBreakup)
        slices.push_back({row.Label, row.Amount, slices.size() < colours.size() ? colours[slices.size()] : QColor()});
    print::Block pie = print::Pie(slices, 40);
    pie.name = "Chart1";
    pie.space = 4;
    return pie;
}

print::Block TotalPremiumGraph(const Illustration& figures)
{
    Chart chart{.kind = Chart::Lines, .series = {{"Normal Risk Cover"}, {"Accident Risk Cover"}, {"Total Premium"}}};
    // Cuts off years at the end that have neither cover nor premium, but keeps at least two. Of 20
    // years with the last three empty, 17 remain.
    auto end = figures.Years.end();    // The cover doesn't fall to nothing: it ends.
    while (end - figures.Years.begin() > 2 && end[-1].NormalRiskCover == 0 && end[-1].AnnualPremium == 0) --end;
    for (auto year = figures.Years.begin(); year != end; ++year)
        chart.Add(QString::number(year->Date.year()), {year->NormalRiskCover, year->AccidentRiskCover, year->TotalNetPremium});
    // Index 1 is the accident cover, in the order of the series above. With the same maximum as
    // the normal cover its line is left out.
    chart.series[1].hidden = figures.MaxAccidentRiskCover == figures.MaxNormalRiskCover;
    print::Block graph = print::ChartBlock(chart, 64);
    graph.space = 3;
    return {.name = "srpTotalPremiumGraph",
            .blocks = {Intro(Tr("The Following Graph shows the Total Premium paid, likely Amount receivable on Normal Claim & Accident Claim "
                                "during the term of the policy.")),
                       graph},
            .space = 7,
            .keep = true};
}

QString GetBonusAndGAText(const LineRow& line)
{
    QStringList rates;
    // A rate of zero is skipped together with its slash: a line with additions of 50 alone gives
    // "50.0".
    for (const Money rate : {line.BonusRate, line.GARate})
        if (rate != 0) rates << FormatAmount("#,0.0", rate);
    return rates.join('/');
}

}
