/*
 * Turns the calculated figures into report sections, most of them tables with a row for each year.
 * Each section function reads the content without changing it, so they can be called in any order,
 * and most give no blocks when they have nothing to show. The first two share the age column and
 * ShownYears, which drops empty years at the end. OptionalColumns picks the further columns of the
 * first table, and their captions then decide which notes stand below it.
 */
#include "core/Modes.h"
#include "presentations/common/Graphs.h"
#include "presentations/newsletter/Content.h"

// The sections that follow the years of the presentation.
namespace presentations::sections {
using namespace illustration;
using namespace print;

namespace {
using Y = YearRow;
// Its star answers the star at the front of captions such as "*Surrender Value"; PremiumRiskLoan
// looks for that star to decide whether the note is needed.
constexpr auto atYearEnd = "*Surrender / Loan Value are calculated at the end of the policy year.";
constexpr auto ageOfFirstLife = "The above table shows the age of Live Assured and not the age of Joint Live Assured.";

bool AnyLine(const Content& content, const std::function<bool(const LineRow&)>& holds) { return std::ranges::any_of(content.figures.Lines, holds); }

// One line with a joint life is enough, but only in a presentation of the kind SpecificPlan; in
// the others the answer is no, whatever the plans are.
bool IsJointLife(const Content& content)
{
    return content.kind == Kind::SpecificPlan && AnyLine(content, [](const LineRow& line) { return line.plan->Row().JointLife; });
}

// A child's policy may go on when the oldest holder would be older than anybody gets.
const Column<Y> age{"Age", [](const Y& year) { return year.Age <= 100 ? Cell(year.Age) : Cell(); }};

// What the client receives stands out.
Column<Y> Returns(const QString& caption)
{
    // Bold belongs to the cell and not to the column, so the value comes from a function here
    // instead of a plain member.
    const auto bold = [](const Y& year) {
        Cell cell = year.LicReturn;
        cell.bold = true;
        return cell;
    };
    return Rupees<Y>(caption, bold, Summed);
}

// The table has room for two of these, and for the beneficiary.
std::vector<Column<Y>> OptionalColumns(const Content& content)
{
    const auto offersLumpSum = [](const LineRow& line) { return line.plan->traits.extraTable == plans::ListTraits::LumpSumOption; };
    // When every line offers a lump sum, the two ways of payment stand side by side and the chosen
    // options are left aside. This also holds when there are no lines, as all_of is true for an
    // empty list.
    if (std::ranges::all_of(content.figures.Lines, offersLumpSum))
        return {Returns("Returns From L I C (Option I)"), Rupees<Y>("Lumpsum Amt (OptionII)", &Y::LumpSumAmount)};
    // The order is also the order of preference, because the places go to the first options that
    // are chosen.
    const std::pair<const char*, Column<Y>> offered[] = {
        {"CashInHand", Rupees<Y>("Cash In Hand", &Y::CashInHand, Summed)},
        {"SurrenderValueList", ValueColumn("*Surrender Value", &Y::SurrenderValue)},
        {"LoanList", ValueColumn("*New Loan Available", &Y::NewLoanAvailable)},
        {"TotalLoanList", ValueColumn("*Total Loan Available", &Y::TotalLoanAvailable)},
        {"YieldOnDeath", {"Yield On Death", &Y::YieldOnRiskCover, "#,0.00"}},
        {"GoalName", {"Beneficiary", &Y::GoalName}},
        {"SurrenderValueAfterTax", ValueColumn("Surrender Value After Tax", &Y::SurrenderValueAfterTax)}};
    // Two stars keep this caption apart from those with one star, which call for the note about
    // the end of the year.
    std::vector<Column<Y>> columns{Returns(content.HasBalVidya() ? "**Returns From LIC" : "Returns From LIC")};
    for (const auto& [option, column] : offered)
        if (content.Has(option) && (columns.size() < 3 || option == QString("GoalName"))) columns.push_back(column);
    return columns;
}

// Years in which nothing is paid, received or covered aren't shown at the end, unless the agent has written a remark there.
std::vector<Y> ShownYears(std::vector<Y> years)
{
    // A year has to be empty in all four respects. If years 21 to 25 of 25 are, 20 remain, but an
    // empty year 10 in between stays. The first row stays in any case, so a list that isn't empty
    // never becomes so.
    const auto isOver = [](const Y& year) {
        return year.AnnualPremium == 0 && year.LicReturn == 0 && year.NormalRiskCover == 0 && year.ShortRemark.isEmpty();
    };
    while (years.size() > 1 && isOver(years.back())) years.pop_back();
    return years;
}

Block Editable(Block table)
{
    table.editable = true;
    return table;
}
}

Blocks PremiumRiskLoan(const Content& content)
{
    const Illustration& figures = content.figures;
    QString intro = Tr(aboutYears);
    // The rates are named only if tax was really saved; otherwise the sentence would explain a
    // column of zeros.
    if (content.options.IncludeTaxBenefit && figures.TotalTaxSaved > 0) intro += ' ' + Tr("The Tax saved is calculated @ %1%").arg(TaxSlabs(figures));
    std::vector<Column<Y>> columns{content.Has("ShowDate") ? DateColumn<Y>(content) : Column<Y>{"End Of Year", &Y::Year},
                                   age,
                                   Rupees<Y>("Risk Cover|Normal", &Y::NormalRiskCover),
                                   Rupees<Y>("Risk Cover|Accident", &Y::AccidentRiskCover),
                                   Rupees<Y>("Annual Premium", &Y::AnnualPremium, Summed),
                                   Rupees<Y>("Tax Saved", &Y::TaxSaved, Summed),
                                   Rupees<Y>("Nett. Premium", &Y::NetPremium, Summed)};
    // These go in before the notes are made, because the captions of the finished list decide
    // about one of them.
    std::ranges::copy(OptionalColumns(content), std::back_inserter(columns));

    QStringList notes{liableToChange};
    // "*Surrender Value" counts here and "**Returns From LIC" doesn't.
    const bool showsValues = std::ranges::any_of(columns, [](const auto& c) { return c.caption.startsWith('*') && !c.caption.startsWith("**"); });
    const auto hasValue = [](const Y& year) { return year.SurrenderValue > 0 || year.TotalLoanAvailable > 0; };
    // A column without any values needs no explanation, so some year must have a surrender or loan
    // value as well.
    if (showsValues && std::ranges::any_of(figures.Years, hasValue)) notes << atYearEnd;
    notes << YearNotes(figures);
    if (IsJointLife(content)) notes << ageOfFirstLife;
    // With the beneficiary's column, the rows come from YearsByBeneficiary instead of the plain
    // years. The trimming of empty years at the end applies to both.
    Block section =
        Section("Annual Premium, Risk Cover & Loan Availability Table*",
                {Intro(intro), Editable(FilledTable(ShownYears(content.Has("GoalName") ? YearsByBeneficiary(figures) : figures.Years), columns)),
                 Notes(notes)});
    // With a row for each year the table can be long, so the section isn't kept in one piece.
    section.keep = false;
    section.room = 100;
    return {section};
}

Blocks RiskCoverWithCashFlow(const Content& content)
{
    // Either a risk cover or a return is enough for the section; it is left out only if both are
    // zero.
    if (content.figures.MaxNormalRiskCover == 0 && content.figures.TotalReturn == 0) return {};
    // The premium and the cash in hand come from NetPremiumPaid and NetCashInHand here, which are
    // other fields than the NetPremium and CashInHand of the first table.
    return {Section("Risk Cover & Net Benefit Benefit Analysis",
                    {Editable(FilledTable<Y>(ShownYears(content.figures.Years), {DateColumn<Y>(content),
                                                                                 age,
                                                                                 Rupees<Y>("Risk Cover|Normal", &Y::NormalRiskCover),
                                                                                 Rupees<Y>("Risk Cover|Accident", &Y::AccidentRiskCover),
                                                                                 Rupees<Y>("Premium Less Returns", &Y::NetPremiumPaid, Summed),
                                                                                 Rupees<Y>("Cash In Hand", &Y::NetCashInHand, Summed),
                                                                                 ValueColumn("Loan Value", &Y::TotalLoanAvailable),
                                                                                 {"Remark", &Y::ShortRemark},
                                                                                 {"Nominee", &Y::ChildAge}})),
                     Notes({liableToChange})})};
}

Blocks HolderWise(const Content& content)
{
    using H = HolderYear;
    if (content.figures.HolderYears.empty()) return {};
    // The rows are grouped by the holder's number and not by his name, so two holders of the same
    // name stay apart.
    Block section =
        Section("Holderwise Risk Cover & Return Table",
                {Table<H>(content.figures.HolderYears,
                          {DateColumn<H>(content),
                           {"Age", &H::Age},
                           Rupees<H>("Risk Cover|Normal", &H::NormalRiskCover),
                           Rupees<H>("Risk Cover|Accident", &H::AccidentRiskCover),
                           Rupees<H>("Returns From LIC", &H::LicReturn, Summed)},
                          {{.key = &H::HolderInternalNo, .caption = Tr("Holder Name"), .name = &H::HolderName, .total = "{name}", .keep = true}})});
    section.keep = false;    // Each holder has his years on one page.
    return {section};
}

Blocks JointLife(const Content& content)
{
    if (!IsJointLife(content)) return {};
    std::vector<Y> years = content.figures.Years;
    // This removes every year without a normal cover, even one in the middle, whereas ShownYears
    // only trims the end. It works on a copy, as other sections still need all the years.
    std::erase_if(years, [](const Y& year) { return year.NormalRiskCover == 0; });
    // The cases are too long for headings: they are lettered, and explained above the table.
    const QStringList cases{"A:  " + Tr("On Death of Primary Holder Only During Term"), "B:  " + Tr("On Death of Spouse Only During the Term"),
                            "C:  " + Tr("On Death of Primary Holder and then Spouse Seperately During the Term"),
                            "D:  " + Tr("On Death of Spouse and then Primary Holder During the Term"),
                            "E:  " + Tr("On Death of Both Simultaneously During the Term")};
    // The letters must match the list of cases above. A and the first half of C show the same
    // field, because in both the primary holder dies first; C then adds what the spouse's later
    // death brings. B and D mirror this for the spouse.
    return {Section(
        "Different Scenarios of Risk Cover Under Joint Life Policy",
        {Intro(cases.join('\n')),
         Table<Y>(years, {DateColumn<Y>(content),
                          {"Age", &Y::Age},
                          Rupees<Y>("A", &Y::JointCoverPrimary),
                          Rupees<Y>("B", &Y::JointCoverSpouse),
                          Rupees<Y>("C|Primary Holder", &Y::JointCoverPrimary),
                          Rupees<Y>("C|Spouse", &Y::JointCoverPrimaryThenSpouse),
                          Rupees<Y>("D|Primary Holder", &Y::JointCoverSpouse),
                          Rupees<Y>("D|Spouse", &Y::JointCoverSpouseThenPrimary),
                          Rupees<Y>("E", &Y::JointCoverBoth)}),
         Notes({liableToChange, "Calculation includes Bonus and Final Additional Bonus available to the plan as on today.", ageOfFirstLife})})};
}

Blocks ReturnCalender(const Content& content)
{
    if (content.figures.ReturnCalender.empty()) return {};
    std::vector<Column<CalendarRow>> columns{
        {"Year", [](const CalendarRow& row) { return QString("%1-%2").arg(row.FirstYear).arg(row.FirstYear + 1); }}};
    // The months must be stored in the order of the financial year: index 0 is April, 8 is
    // December, and 9 to 11 are January to March of the following calendar year. Each function
    // keeps its own copy of the index, since the counter is gone by the time the table calls it.
    for (size_t month = 0; const char* name : {"Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec", "Jan", "Feb", "Mar"})
        columns.push_back(Rupees<CalendarRow>(
            name, [month = month++](const CalendarRow& row) { return row.Months[month]; }, Summed));
    return {Section("Financial Year wise Return Calender", {Table(content.figures.ReturnCalender, columns)})};
}

Blocks Settlements(const Content& content)
{
    using S = SettlementRow;
    if (content.figures.Settlements.empty()) return {};
    std::vector<Column<S>> columns{
        {"Maturity Date", &S::Date}, Rupees<S>("Maturity Amount", &S::Amount, Summed), {"Mode", [](const S& row) { return GetModeName(row.Mode); }}};
    // The nine columns are headed 2 to 10 years, so Instalments[0] belongs to 2 years and
    // Instalments[8] to 10. The row's array must hold at least nine amounts. Unlike the maturity
    // amount, these columns aren't summed.
    for (size_t i = 0; i < 9; ++i)
        columns.push_back(
            Rupees<S>("Installment to be received in Yrs|" + Tr("%1 Yrs").arg(i + 2), [i](const S& row) { return row.Instalments[i]; }));
    return {Section("Maturity As Installments", {Table(content.figures.Settlements, columns)})};
}

}
