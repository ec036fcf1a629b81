/*
 * Prints a combination of the older form as a catalogue and sets up the dialog in which it is
 * chosen. Choosing a number runs FollowCombination, which proposes the title and the introduction.
 * Catalogue then checks the choice, has the combination calculated once and passes the result to
 * the functions that build the blocks, several of which return a hidden block when they have
 * nothing to show. Whether the combination is for retirement or for a child decides the style, the
 * introduction, the headings and some of the columns.
 */
#include "core/LookUps.h"
#include "core/Modes.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Options.h"
#include "presentations/common/Banners.h"
#include "presentations/common/Covers.h"
#include "presentations/common/Graphs.h"
#include "presentations/common/PlanNames.h"
#include "presentations/common/Theme.h"
#include "presentations/goals/OlderCombination.h"
#include "reports/common/LetterHead.h"

namespace goals {
namespace {
using illustration::LineRow;
using presentations::Rupees, presentations::Section, presentations::Summed;
using print::Block, print::Blocks;

// The numbers are text, so they are sorted by length first: 9 comes before 10, where plain text
// order would put 10 first.
constexpr auto combinations = "select c.CombinationInternalNo, t.No, m.Name from Combination c "
                              "join InsuranceTransaction t on t.TransactionInternalNo = c.CombinationInternalNo "
                              "join Member m on m.MemberInternalNo = c.MemberInternalNo order by length(t.No), t.No";
const LookUp<int, int> LifeOf{"select MemberInternalNo from Combination where CombinationInternalNo = :key"};
// Gives the kind that IsRetirement judges, so 3 belongs to retirement and 4 to a child.
const LookUp<int, int> KindOf{"select CombinationPlanInternalNo from Combination where CombinationInternalNo = :key"};

// Catalogue compares the title with this text to learn whether the user has kept it, so both uses
// must go through this function.
QString UsualTitle(int key) { return "Specially designed for " + GetMemberDisplayName(LifeOf(key)); }
// The key of an introduction, used for its name in Introduction as well as for its text in
// IntroductionDescription.
int IntroductionOf(bool isRetirement) { return isRetirement ? 2 : 3; }

Block Riders(const std::vector<LineRow>& lines)
{
    // Adds the number of the plan line to the rider's own data, so that the columns of one table
    // can reach both.
    struct Rider : plans::TRider {
        int SNo;
    };
    std::vector<Rider> riders;
    // A line with two riders gives two rows with the same SNo, which leads back to the plan in the
    // presentation details. Lines without riders leave no trace.
    for (const LineRow& line : lines)
        for (const plans::TRider& rider : line.Riders) riders.push_back({rider, line.SNo});
    if (riders.empty()) return {.hidden = true};
    return Section("Rider Details",
                   {presentations::Table<Rider>(riders, {{"SNo", &Rider::SNo},
                                                         {"Rider Name", [](const Rider& r) { return Tr(GetRiderName(r.RiderInternalNo)); }},
                                                         {"Term", &Rider::RiderTerm},
                                                         {"PPT", &Rider::RiderPremiumPayingTerm},
                                                         Rupees<Rider>("Sum Assured", &Rider::RiderSumAssured),
                                                         Rupees<Rider>("Premium", &Rider::RiderPremium, Summed)})});
}

Block Details(const std::vector<LineRow>& lines)
{
    // The plan names are fetched once and kept inside the column's function, which uses them for
    // each row it is called for.
    return Section(
        "Presentation Details",
        {presentations::Table<LineRow>(lines, {{"SNo", &LineRow::SNo},
                                               {"Plan", [](const LineRow& l) { return l.plan->Row().PlanNo; }},
                                               {"Name of Plan", [names = presentations::PlanNames()](const LineRow& l) { return names.Of(*l.plan); }},
                                               {"Term", &LineRow::Term},
                                               {"PPT", &LineRow::PremiumPayingTerm},
                                               {"Mode", [](const LineRow& l) { return Tr(GetModeName(l.Mode)); }},
                                               Rupees<LineRow>("Sum Assured", &LineRow::SumAssured, Summed),
                                               Rupees<LineRow>("Accident Benefit", &LineRow::AccidentAmount, Summed),
                                               Rupees<LineRow>("Premium", &LineRow::Premium, Summed),
                                               {"Bonus / G.A*", presentations::GetBonusAndGAText},
                                               {"Date of Commence", &LineRow::DOC},
                                               Rupees<LineRow>("Maturity Amount", &LineRow::FullMaturityAmount, Summed)}),
         presentations::Notes({presentations::liableToChange})});
}

// The catalogues of retirement and of child care differ in one column each: the tax, and the child's age.
Block Years(const QString& title, const CombinationTables& tables, bool isPayout)
{
    using Year = CombinationYear;
    // The same function serves both periods, and isPayout picks the years after the money is first
    // needed.
    const std::vector<CombinationYear>& years = isPayout ? tables.annuity : tables.deferment;
    // Without a valid birth date the age column stays in place with empty cells, so the layout
    // doesn't depend on whether the date is known.
    const bool isRetirement = tables.isRetirement, isAgeKnown = tables.figures.HolderBirthDate.isValid();
    if (years.empty()) return {.hidden = true};
    // The columns are printed in the order in which they are added, so each condition below stands
    // where its column belongs.
    std::vector<print::Column<Year>> columns{{"Year", [](const Year& y) { return y.Date.year(); }, "0"},
                                             {"Age", [=](const Year& y) { return isAgeKnown ? print::Cell(y.Age) : print::Cell(); }}};
    // ChildAge is read without a test, so each year of a combination for a child must have one.
    // For retirement the column is left out and the field is never touched.
    if (!isRetirement) columns.push_back({"Child Age", [](const Year& y) { return *y.ChildAge; }});
    // Premiums and returns flow year by year and are summed. The risk covers and the loan are
    // levels that hold in a year, and a total of them over the years would mean nothing.
    columns.insert(columns.end(),
                   {Rupees<Year>("Risk Cover|Normal", &Year::NormalRiskCover), Rupees<Year>("Risk Cover|Accident", &Year::AccidentRiskCover),
                    Rupees<Year>("Yearly Premium", &Year::AnnualPremium, Summed)});
    // Shown for the deferment of a retirement combination and in none of the other three cases.
    if (isRetirement && !isPayout) columns.push_back(Rupees<Year>("G.S.T.", &Year::ServiceTax, Summed));
    // The payout years go without the tax saved and the net premium, though they keep the yearly
    // premium.
    if (!isPayout)
        columns.insert(columns.end(), {Rupees<Year>("Tax Saved", &Year::TaxSaved, Summed), Rupees<Year>("Net Premium", &Year::NetPremium, Summed)});
    columns.insert(columns.end(),
                   {Rupees<Year>("Return From LIC", &Year::LicReturn, Summed), Rupees<Year>("Returns In Hand", &Year::ReturnInHand, Summed),
                    Rupees<Year>("Amount Required", &Year::ActualRequired, Summed), Rupees<Year>("Loan Available", &Year::TotalLoanAvailable)});
    return Section(title, {presentations::FilledTable(years, columns)});
}

Block Summary(const illustration::Illustration& figures, Row chosen)
{
    // The two options are independent. The yield is appended to whatever is there, so it also
    // works alone.
    std::vector<std::pair<QString, print::Cell>> lines;
    if (chosen.Bit("SrpSummary"))
        lines = {{"Maximum Risk Cover (Normal)", figures.MaxNormalRiskCover},
                 {"Maximum Risk Cover (Accident)", figures.MaxAccidentRiskCover},
                 {"Total Premium Paid", figures.TotalPremiumPaid},
                 {"Tax Saved", figures.TotalTaxSaved},
                 {"Returns (Maturity + Survival Benefit)", figures.TotalReturn}};
    if (chosen.Bit("srpShowYield"))
        lines.insert(lines.end(), {{"Yield (Without tax benefit)", presentations::Percentage(figures.YieldWithoutTaxBenefit)},
                                   {"Yield (With tax benefit)", presentations::Percentage(figures.YieldWithTaxBenefit)}});
    // With both options on, the yield stands under the heading "Summary"; "Yield" is the heading
    // when it stands alone. With both off, the block is hidden.
    return lines.empty() ? Block{.hidden = true} : Section(chosen.Bit("SrpSummary") ? "Summary" : "Yield", {presentations::Figures(lines)});
}

// Runs as the rule of the record field, and again from Catalogue just before printing. It
// overwrites the title, so Catalogue must test whether the user has typed one before it calls
// this.
void FollowCombination(Row chosen)
{
    // Without a chosen combination there is no life or kind to look up, and both fields stay as
    // they are.
    if (!chosen.Has("record")) return;
    chosen["title"] = UsualTitle(chosen.Int("record"));
    chosen["introduction"] = Db().Value("select Name from Introduction where IntroductionInternalNo = :no",
                                        {{"no", IntroductionOf(IsRetirement(KindOf(chosen.Int("record"))))}});
}

print::Report Catalogue(Row chosen)
{
    // Comes before the test for a chosen number: in a book without such combinations there is
    // nothing to select, and the user is told where the others are printed.
    Refuse(!Db().Int("select count(*) from Combination"),
           "This book has no combinations of the older kind. Goals and Optara combinations are printed by \"Optara Presentation\".");
    Refuse(!chosen.Has("record"), "Please, Select Presentation No", "record");
    // The client's name may have been put right since. A title that the user has typed or emptied stays.
    if (chosen.Has("title") && !entity::IsTyped(chosen, "title")) chosen.In().Quietly([&] { FollowCombination(chosen); });
    // The one calculation for the whole report. The blocks and the cover below read from it, so
    // their figures agree.
    const CombinationTables tables = CalculateCombination(chosen.Int("record"));
    // The banner, the theme and the cover all take this name, which keeps their looks together.
    const QString style = tables.isRetirement ? "N4" : "N3";
    Blocks body{presentations::StyleBanner(style)};
    if (chosen.Bit("srpPresentationDetail")) body.push_back(Details(tables.figures.Lines));
    // The riders depend on the plan details as well as on their own option, as they do in the
    // option tree. Their SNo would point to nothing without that table.
    if (chosen.Bit("srpPresentationDetail") && chosen.Bit("srpRiders")) body.push_back(Riders(tables.figures.Lines));
    body.push_back(Years("Deferment Period", tables, false));
    body.push_back(Years(tables.isRetirement ? "Annuity Period" : "Payout Period", tables, true));
    body.push_back(Summary(tables.figures, chosen));

    const presentations::Ink ink{chosen.Bit("TransparentTitle"), chosen.Bit("TransparentData"), chosen.Bit("ShowImages")};
    print::Report report =
        presentations::PresentationReport("Quorvane Presentation", body, SchemeOf(presentations::ThemeOf(style), ink), chosen.Bit("PageNo"));
    // Found by the same number as the name that FollowCombination puts in the dialog, so the name
    // and the text belong to one introduction.
    const QVariant introduction =
        Db().Value("select Description from IntroductionDescription where IntroductionInternalNo = :no and Language = 'ENG'",
                   {{"no", IntroductionOf(tables.isRetirement)}});
    // An unchanged title gives way to the translated name of the introduction. A title such as
    // "Our Plan" is printed as typed, and an emptied one stays empty, since it differs from the
    // usual text too.
    const bool isUsualTitle = chosen.Text("title") == UsualTitle(chosen.Int("record"));    // The cover says that by itself.
    presentations::AddCover(report, style,
                            {.title = isUsualTitle ? Tr(chosen.Text("introduction")) : chosen.Text("title"),
                             .client = GetMemberDisplayName(tables.figures.HolderInternalNo),
                             .number = tables.number,
                             .date = tables.date,
                             .introductionName = chosen.Text("introduction"),
                             .introduction = introduction.toByteArray()});
    if (chosen.Bit("LetterHeadEveryPage")) report.header = {reports::LetterHeadBlock(Db())};
    return report;
}

}

// An unknown number leads to the goal chooser. A goal is no combination of the older kind, so the number stays refused.
Entity QuorvanePresentation()
{
    using namespace entity;
    // The second string of an option is the name by which Catalogue and Summary read it, so both
    // places have to change together. The entry "Formatting" has an empty name and just groups
    // those below it.
    const Field options = OptionTree({{"Presentation Details", "srpPresentationDetail", On, {{"Rider Details", "srpRiders", On}}},
                                      {"Show Yield", "srpShowYield", On},
                                      {"Summary", "SrpSummary", On},
                                      {"Formatting",
                                       "",
                                       0,
                                       {{"Page No", "PageNo", On},
                                        {"Colourful Titles", "TransparentTitle", On | KeptByName},
                                        {"Data on Grey Background", "TransparentData", KeptByName},
                                        {"Letterhead on Every Page", "LetterHeadEveryPage", KeptByName},
                                        {"Show Images", "ShowImages", KeptByName}}}});
    // The introduction is read-only and gets its value from the rule on the record, whereas the
    // title may be changed after the rule has filled it.
    return {.name = "Quorvane Presentation",
            .rules = {{{"record"}, FollowCombination}},
            .pages = {{"Main",
                       {{"Presentation No :", "record", Start{0}, Pick{"Combination", "The Combination No ", combinations}},
                        {"Report Title :", "title"},
                        {"Format Style :", "style", Codes{{"Catalog Style 1", "T"}}, Start{"T"}},
                        {"Introduction Type :", "introduction", Translated, ReadOnly},
                        options}}},
            .report = Catalogue};
}

}
