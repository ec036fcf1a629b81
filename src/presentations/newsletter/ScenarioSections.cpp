/*
 * Turns calculated figures into newsletter sections that set several cases side by side: years of
 * death or disease, plan options, illness stages or bonus scenarios. Each section function reads
 * its own part of the figures and returns no blocks if that is empty, so the section is left out.
 * Most of the comparisons go through CaseTable, which repeats the same columns for each case. Case
 * names are matched to figures by position alone, so the order of the names here must be that in
 * which the figures were calculated.
 */
#include "core/Modes.h"
#include "presentations/newsletter/Content.h"

// The sections that compare what would happen in several cases.
namespace presentations::sections {
using namespace illustration;
using namespace print;

namespace {
using S = ScenarioRow;
// One column to repeat under each case. Yearly payments are summed at the foot of the table; cover
// is a level and not a flow, so it keeps the default and has no total.
struct Part {
    const char* caption;
    Money S::Case::*figure;
    bool total = false;
};
const std::vector<Part> paidAndReceived{{"Premium", &S::Case::Premium, Summed}, {"Returns", &S::Case::Return, Summed}};

// Each case has the same columns under its own heading.
Block CaseTable(const std::vector<S>& rows, std::vector<Column<S>> columns, const QStringList& cases, const std::vector<Part>& parts)
{
    // Three cases with two parts add six columns to those passed in. There must not be more names
    // than entries in a row's Cases, as the index is not checked. The column's function copies i
    // and part because it may run after the loop has moved on.
    for (size_t i = 0; i < size_t(cases.size()); ++i)
        for (const Part& part : parts)
            columns.push_back(Rupees<S>(
                cases[qsizetype(i)] + '|' + part.caption, [i, part](const S& row) { return row.Cases[i].*part.figure; }, part.total));
    return Table(rows, columns);
}

std::vector<Column<S>> DateAndAge(const Content& content) { return {DateColumn<S>(content), {"Age", &S::Age}}; }

// "33rd"; the other languages have the bare number.
QString Ordinal(int number)
{
    // The tens digit 1 overrides the last digit: 12 and 112 count as 0 and get "th", while 22 gets
    // "nd" and 33 "rd".
    const int last = number / 10 % 10 == 1 ? 0 : number % 10;
    const QString ending = last == 1 ? "st" : last == 2 ? "nd" : last == 3 ? "rd" : "th";
    return QString::number(number) + (LanguageCode() == "ENG" ? ending : QString());
}
}

Blocks Dependant(const Content& content)
{
    using D = DependantRow;
    std::vector<D> rows;
    for (const LineRow& line : content.figures.Lines)
        if (line.Dependant) rows.push_back(*line.Dependant);
    if (rows.empty()) return {};
    std::vector<Column<D>> columns{{"Age", &D::Age}, Rupees<D>("Notional S.A", &D::MaturityAmount)};
    // Each function captures the index before it is raised, so Yearly reads Annuities[0] and
    // Monthly Annuities[3]. The modes must stay in the order of that array.
    for (size_t i = 0; const QString mode : {"Yearly", "Half Yearly", "Quarterly", "Monthly"})
        columns.push_back(Rupees<D>("Annuity|" + mode, [i = i++](const D& row) { return row.Annuities[i]; }));
    columns.push_back(Rupees<D>("Lumpsum Receivable", &D::Lumpsum));
    return {Section("Benefits under Plan Jeevan Aadhar (Table No. 114)", {FilledTable(rows, columns)})};
}

Blocks Disease(const Content& content)
{
    const std::vector<S>& rows = content.figures.DiseaseYears;
    if (rows.empty()) return {};
    QStringList cases;
    // The 5th and 10th years are shown whatever the length; the 15th and 20th only if they come
    // before the last row's index. With 17 rows 15 < 16 holds but 20 < 16 does not, which gives
    // three cases; with 16 rows there are two. The fixed "th" suits all four numbers.
    for (int year = 5; year <= 20 && (year <= 10 || year < int(rows.size()) - 1); year += 5) cases << Tr("Disease in %1th Year").arg(year);
    return {Section("Risk Cover & Returns in case of Disease",
                    {CaseTable(rows, DateAndAge(content), cases, {{"R.Cover", &S::Case::RiskCover}, paidAndReceived[0], paidAndReceived[1]})})};
}

Blocks EarlyDeath(const Content& content)
{
    if (content.figures.EarlyDeath.empty()) return {};
    QStringList cases;
    for (const int year : content.options.EarlyDeathYears) cases << Tr("During %1 Yr").arg(Ordinal(year));
    return {Section("Early Death Benefit Analysis", {CaseTable(content.figures.EarlyDeath, DateAndAge(content), cases, paidAndReceived)})};
}

Blocks Disability(const Content& content)
{
    using Y = YearRow;
    if (content.figures.Disability.empty()) return {};
    return {Section("Permanent Disability Benefit Analysis",
                    {Table<Y>(content.figures.Disability, {{"Date", &Y::Date},
                                                           {"Age", &Y::Age},
                                                           Rupees<Y>("Risk Cover|Normal", &Y::NormalRiskCover),
                                                           Rupees<Y>("Risk Cover|Accident", &Y::AccidentRiskCover),
                                                           Rupees<Y>("Annual Premium", &Y::AnnualPremium, Summed),
                                                           Rupees<Y>("Returns From LIC", &Y::LicReturn, Summed)})})};
}

Blocks PlanOptions(const Content& content)
{
    const std::vector<S>& rows = content.figures.PlanOptions;
    if (rows.empty()) return {};
    QStringList cases, yields;
    for (int option = 0; option < 4; ++option) {
        cases << Tr("Option %1").arg(option + 1);
        // An option without a yield keeps its columns in the table and is only left out of the IRR
        // line. The label comes from cases.last(), so the name must be added first.
        if (const Figure yield = YieldOf(rows, option)) yields << cases.last() + ": " + Rate(*yield) + " %";
    }
    const Block irr{.text = Tr("IRR") + "      " + yields.join("      "),
                    .role = Role::Strong,
                    .align = Qt::AlignRight,
                    .space = 2,
                    .hidden = !content.Has("YieldWithoutTaxBenefit")};
    return {Section("Jeevan Tarun Options Comparison", {CaseTable(rows, DateAndAge(content), cases, paidAndReceived), irr})};
}

Blocks IllnessStages(const Content& content)
{
    if (content.figures.IllnessStages.empty()) return {};
    QStringList cases;
    // Both stages are set in the same year, the first of the early death years, so that list must
    // not be empty when there are rows.
    for (const QString stage : {"1", "2"}) cases << Tr("Stage %1 (During %2 year)").arg(stage, Ordinal(content.options.EarlyDeathYears.front()));
    return {Section("Cancer Detection Benefit Analysis", {CaseTable(content.figures.IllnessStages, DateAndAge(content), cases, paidAndReceived)})};
}

Blocks BenefitIllustration(const Content& content)
{
    using L = const LineRow*;
    // These point into the content's own lines instead of copying them, so the content must
    // outlive their use.
    std::vector<L> lines;
    for (const LineRow& line : content.figures.Lines)
        if (line.HasBenefitIllustration) lines.push_back(&line);
    if (lines.empty()) return {};
    // A copy, because the content is const and empty years are cut from the end. A year goes only
    // if cover, returns and surrender value are zero in every scenario; the premium is not asked,
    // as this table does not show it. Empty years between filled ones stay.
    std::vector<S> years = content.figures.BenefitIllustration;
    const auto isEmpty = [](const S::Case& one) { return one.RiskCover == 0 && one.Return == 0 && one.Surrender == 0; };
    while (!years.empty() && std::ranges::all_of(years.back().Cases, isEmpty)) years.pop_back();    // A pension begins after its last year.
    return {
        Section("Benefit Illustration - Plan Details", {Table<L>(lines, {{"SNo", &LineRow::SNo},
                                                                         {"Plan", [](L line) { return line->plan->Row().PlanNo; }},
                                                                         {"Term", &LineRow::Term},
                                                                         {"PPT", &LineRow::PremiumPayingTerm},
                                                                         {"Mode", [](L line) { return GetModeName(line->Mode); }},
                                                                         Rupees<L>("Sum Assured", &LineRow::SumAssured),
                                                                         Rupees<L>("Premium", &LineRow::Premium),
                                                                         {"Date of Commence", &LineRow::DOC}})}),
        Section("Benefit Illustration - Cash Flow",
                {CaseTable(years, {{"Year", &S::Year}}, {"Scenario 4%", "Scenario 8%", "Scenario (Current Bonus)"},
                           {{"Risk Cover", &S::Case::RiskCover}, {"Returns", &S::Case::Return}, {"Guaranteed Surr.Value", &S::Case::Surrender}})})};
}

}
