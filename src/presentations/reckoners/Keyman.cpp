/*
 * Builds the screen and the printed report of a keyman quotation: its yearly figures, its return
 * after the company's tax, and the gain from investing its loans. KeymanPresentation describes the
 * screen and names Make as its report. Make reads the quotation afresh, refuses what it can't work
 * with, lets Calculate illustrate the policy, and collects the sections that the settings and the
 * figures call for. The sections read one Case, so that the yearly table and the loan table start
 * from the same return and tax. The option names in ReportTree are the keys by which Make and
 * Breakup look up their ticks.
 */
#include "quotations/Keyman.h"
#include "clients/people/Lives.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/Yields.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Options.h"
#include "platform/entity/Screens.h"
#include "platform/print/Look.h"
#include "presentations/common/Banners.h"
#include "presentations/common/Covers.h"
#include "presentations/common/Graphs.h"
#include "presentations/common/Quotations.h"
#include "presentations/reckoners/Common.h"
#include "presentations/reckoners/KeymanAnnexures.h"
#include "presentations/reckoners/Reckoners.h"
#include "reports/common/LetterHead.h"

using namespace entity;

// The presentation of a policy that a company takes on the life of a key person.
namespace presentations {
namespace {
using namespace illustration;
using print::Block, print::Blocks, print::Cell, print::Column;

// A quotation joined to its member and its transaction. The joins are inner, so a quotation that
// lacks either one gives no row, just like an unknown key. Make tests `row` for this before it
// calculates.
struct Quotation {
    explicit Quotation(int key)
        : set(Db(), R"(select k.*, t.Date, m.Name, m.PrintName from KeymanQuotation as k join Member as m on m.MemberInternalNo = k.HolderInternalNo
              join InsuranceTransaction as t on t.TransactionInternalNo = k.KeymanQuotationInternalNo where k.KeymanQuotationInternalNo = :key)")
    {
        set.Open({{"key", key}});
        row = set.Current();
    }
    RecordSet set;
    Row row;
};

// The company's figures: it pays tax on what the policy returns.
struct Case {
    // Kept beside the figures because the captions of the tables quote the rates that the figures
    // were made with.
    Options options;
    Illustration figures;
    // The whole return is taxed, without deducting the premiums. A return of 10,00,000 at a slab
    // of 30 gives a tax of 3,00,000.
    Money Tax() const { return RoundAmount(Percent(figures.TotalReturn, options.CorporateIncomeTaxSlab)); }
    // The opening rows of both summaries. YearTable and LoanTable append their own rows to the
    // vector they get, so the order here is the printed order.
    std::vector<std::pair<QString, Cell>> Maturity() const
    {
        // Without a return, both amounts stay blank instead of showing 0. The captions are printed
        // all the same.
        const auto shown = [&](Money amount) { return figures.TotalReturn == 0 ? Cell() : Cell(amount); };
        return {{"Maturity Amount", shown(figures.TotalReturn)}, {Tr("Tax on Maturity @%1").arg(Rate(options.CorporateIncomeTaxSlab)), shown(Tax())}};
    }
};

// The final amount of a summary, in bold. A loss is printed as zero: -5,000 becomes 0. Only the
// cell is limited, so LoanTable still solves its yield from the unlimited amount.
Cell Earning(Money amount)
{
    Cell cell = std::max(amount, Money());
    cell.bold = true;
    return cell;
}

// A table of a single row. Its row type is a pointer, so the columns that are given as functions
// take `L` and reach the line through it.
Block Details(const LineRow& line)
{
    using L = const LineRow*;
    return Section("Presentation Details", {Table<L>({&line}, {{"Date of Commence", &LineRow::DOC},
                                                               {"Plan", [](L l) { return l->plan->Row().PlanNo; }},
                                                               {"Name of Plan", [](L) { return Tr("Keyman Insurance"); }},
                                                               {"Term", &LineRow::Term},
                                                               {"PPT", &LineRow::PremiumPayingTerm},
                                                               {"Mode", [](L l) { return GetModeName(l->Mode); }},
                                                               Rupees<L>("Sum Assured", &LineRow::SumAssured),
                                                               Rupees<L>("Premium", &LineRow::Premium),
                                                               {"Bonus/G.A", [](L l) { return GetBonusAndGAText(*l); }}}),
                                            Notes({"**BIR - Bonus Increment Rate, COB - Cash Option, HCA - Handicap Child Age", liableToChange})});
}

// Gives two blocks, the table of years and the summary below it. The summary belongs to this
// section, so it goes when srpPremiumRiskLoan is not ticked.
Blocks YearTable(const Case& keyman)
{
    using Y = YearRow;
    const Money slab = keyman.options.CorporateIncomeTaxSlab, rate = keyman.options.ReturnReinvestmentRate;
    QString intro = Tr(aboutYears);
    // With both rates above zero, one sentence names both. With a slab but no reinvestment rate,
    // the shorter one below is used. With a slab of zero no tax is saved, and the intro says
    // nothing about it.
    if (slab > 0 && rate > 0)
        intro += '\n' + Tr("Tax saved is calculated @ %1% and Compounded Value is determined @ %2%").arg(Rate(slab), Rate(rate));
    if (slab > 0 && rate == 0) intro += '\n' + Tr("The Tax saved is calculated @ %1%").arg(Rate(slab));
    // A year without a yield gives an empty cell, while a negative yield is shown as zero. The two
    // must stay apart, as zero is a result and empty is not.
    const auto yield = [](const Y& year) { return year.YieldOnRiskCover ? Figure(std::max(*year.YieldOnRiskCover, Money())) : Figure(); };
    Block years = Section(
        "Annual Premium, Risk Cover & Loan Availability Table*",
        {Intro(intro),
         Table<Y>(keyman.figures.Years, {{"Date", &Y::Date},
                                         {"Age", &Y::Age},
                                         Rupees<Y>("Risk Cover", &Y::NormalRiskCover),
                                         Rupees<Y>("Annual Premium", &Y::AnnualPremium, Summed),
                                         Rupees<Y>("Tax Saved", &Y::TaxSaved, Summed),
                                         Rupees<Y>("Nett. Premium", &Y::NetPremium, Summed),
                                         Rupees<Y>("Returns", &Y::LicReturn),
                                         {"Yield On RiskCover** (%)", yield, "#,0.00"},
                                         ValueColumn("Surrender Value", &Y::SurrenderValue),
                                         ValueColumn("Total Loan Available", &Y::TotalLoanAvailable)}),
         Notes(YearNotes(keyman.figures) + QStringList{liableToChange, "**Yield Calculated using Net Premium & Effective Risk Cover. This is the Min "
                                                                       "Yield and will increase if death occurs before completion of the year"})});
    // Set on the long table alone. The summary is a section of its own and keeps its default.
    years.keep = false;
    auto summary = keyman.Maturity();
    // Return less tax: 10,00,000 with a tax of 3,00,000 leaves 7,00,000. The premiums paid are not
    // taken off.
    summary.push_back({"Net Earning", Earning(keyman.figures.TotalReturn - keyman.Tax())});
    summary.push_back({"Yield (With Tax Benefit)", Percentage(keyman.figures.YieldWithoutTaxBenefit)});
    return {years, Section("Summary", {Beside(Figures(summary), {})})};
}

// Without a breakup of the maturity amount, the table and its pie are left out together.
Blocks Breakup(const Illustration& figures, Row settings)
{
    Blocks blocks;
    if (!figures.MaturityBreakup.empty()) {
        Block pie = BreakupPie(figures, {{255, 191, 31}, {51, 153, 255}, {255, 0, 0}, {0, 128, 0}, {0, 128, 128}, {255, 255, 0}});
        // The pie is hidden and not left out, so Beside gets its second block whether the graph is
        // ticked or not.
        pie.hidden = !settings.Bit("BreakupGraph");
        blocks.push_back(Section("Maturity Amount", {Beside(BreakupTable(figures), pie)}));
    }
    if (settings.Bit("srpTotalPremiumGraph")) blocks.push_back(TotalPremiumGraph(figures));
    return blocks;
}

// The loan table with a summary that goes further than the one in YearTable: it adds the gain from
// the loans and works out a yield on what the company pays itself.
Blocks LoanTable(const Case& keyman)
{
    using L = LoanReinvestmentRow;
    const Illustration& figures = keyman.figures;
    QStringList intro{Tr("The table below shows the profit that can be made by investing the sum received as loan in higher return investments @%1%.")
                          .arg(Rate(keyman.options.LoanReinvestmentRate))};
    // The sentence on compounding is left out when there is no reinvestment rate to quote.
    if (const Money rate = keyman.options.ReturnReinvestmentRate; rate > 0)
        intro << Tr("The Compounded value of net gain is computed @ %1%.").arg(Rate(rate));
    intro << Tr("Interest on loan is paid %1").arg(figures.LoanRateText);
    const Block table =
        Table<L>(figures.LoanReinvestment,
                 {{"Date", &L::Date},
                  Rupees<L>("Loan in Hand", &L::LoanInHand),
                  Rupees<L>("Interest Payable", &L::InterestPayable, Summed),
                  Rupees<L>("Interest Earned", &L::InterestEarned, Summed),
                  Rupees<L>("Tax of Diff. of Interest", &L::TaxOnInterest, Summed),
                  Rupees<L>("Net Gain", &L::NetGain, Summed),
                  Rupees<L>(Tr("Comp. Value of Net Gain in %1").arg(FormatDate(figures.ReportUpto)), &L::NetGainCompoundValue, Summed),
                  Rupees<L>("Effective Risk Cover", [](const L& row) { return std::max(row.EffectiveRiskCover, Money()); })});

    // Unlike the net earning in YearTable, this includes the gain from the loans: 7,00,000 after
    // tax and a gain of 50,000 make 7,50,000.
    const Money earning = figures.TotalReturn - keyman.Tax() + figures.LoanRecyclingGain;
    std::vector<Payment> own;
    Money left = earning + figures.BreakEvenInvestment;    // Returns that have paid premiums aren't earned again.
    // Pairs each payment from the company's own pocket with the whole years that it has until the
    // end of the report, and takes that year's net return off `left`. With earnings of 7,00,000, a
    // break-even investment of 50,000 and two net returns of 30,000, 6,90,000 is left.
    for (const BreakEvenRow& year : figures.BreakEven) {
        own.push_back({year.PaymentSelf, WholeYears(year.Date, figures.ReportUpto)});
        left -= year.NetLicReturn;
    }
    auto summary = keyman.Maturity();
    // No gain leaves the cell blank, but the row stays.
    summary.push_back({"Add : Additional Gain by Loan Recycling", figures.LoanRecyclingGain == 0 ? Cell() : Cell(figures.LoanRecyclingGain)});
    summary.push_back({"Net Earning", Earning(earning)});
    // Looks for the rate at which the company's own payments grow to `left`. The row is dropped
    // when no rate is found or when it is zero.
    if (const Figure yield = SolveReturnRate(own, left); yield && *yield != 0) summary.push_back({"Yield", Percentage(yield)});
    Block loans = Section("Loan Re-investment Table*", {Intro(intro.join(' ')), table, Notes({liableToChange})});
    loans.keep = false;
    return {loans, Section("Summary", {Beside(Figures(summary), {})})};
}

// The company's tax slab comes from the quotation, and the rates for reinvestment and loans come
// from the settings on the screen. The same quotation can thus be presented at other rates without
// being changed.
Case Calculate(Row quotation, Row settings)
{
    Case keyman{{.StopsAtReportUpto = true,
                 .KeyManMode = true,
                 .CorporateIncomeTaxSlab = quotation.Amount("CorporateIncomeTaxSlab"),
                 .ReturnReinvestmentRate = settings.Amount("reinvestmentRate"),
                 .LoanReinvestmentRate = settings.Amount("loanRate"),
                 .Survival = true,
                 .SurvivalInterest = true,
                 .BreakEvenFromYear = settings.Int("breakEvenFromYear"),
                 .YieldOnDeath = true},
                {}};
    // Only the first line is illustrated, so LinesAsShown has to give at least one. The holder's
    // own tax slab goes with the line and is separate from the company's slab in the options.
    keyman.figures =
        Illustrate({{LinesAsShown(::Keyman(), keymanLine, settings.Int("record")).at(0), quotation.Amount("HolderIncomeTaxSlab")}}, keyman.options);
    return keyman;
}

// Copies the quotation's data into the read-only fields of the screen. It runs when another
// quotation is picked, after the quotation's own screen was opened, and at the start of Make.
void ShowQuotation(Row settings)
{
    const Quotation quotation(settings.Int("record"));
    const Row k = quotation.row;
    // The age on the date of the quotation, not today's.
    const auto age = [&](bool nearest) { return GetMemberAge(nearest, k.Int("HolderInternalNo"), k.Date("Date")); };
    settings["date"] = k.Value("Date");
    settings["company"] = k.Value("CompanyName");
    settings["name"] = k.Value("Name");
    const bool isAgeKnown = k && GetBirthDateForAges(k.Int("HolderInternalNo")).isValid();
    // The age at the last birthday decides first. Above 17, a plan that goes by the nearest
    // birthday gets that age instead: 35 years and 7 months shows 36 for such a plan and 35 for
    // others. At 17 or below the last birthday holds whatever the plan says. Without a birth date
    // the field is empty.
    settings["age"] = isAgeKnown ? QVariant(age(age(false) > 17 && plans::PlanRow(k.Int("PlanInternalNo")).NearBirthday)) : QVariant();
}

print::Report Make(Row settings)
{
    ShowQuotation(settings);    // It may have been put right since.
    const Quotation quotation(settings.Int("record"));
    const Row k = quotation.row;
    // The checks stand before the calculation, which needs the quotation, the rates and the birth
    // date. "record" is the field that the refusal belongs to.
    Refuse(!k, "Please, Select Presentation No", "record");
    CheckRates(settings);
    Refuse(!GetBirthDateForAges(k.Int("HolderInternalNo")).isValid(), "Birth date of " + k.Text("Name") + " is not entered in Member record",
           "record");
    // A description that was neither typed nor emptied isn't written back. The text belongs to no
    // single quotation: the update sets it in Setting, from where newRow fills the next
    // presentation.
    if (IsTyped(settings, "description") || !settings.Has("description"))    // It was emptied.
        Db().Transaction([&] { Db().Run("update Setting set KeymanDescription = :text", {{"text", settings.Value("description")}}); });
    const Case keyman = Calculate(k, settings);

    Blocks body{StyleBanner("KM")};
    // Calls `make` only for a section that is shown, so the others are never built. The order of
    // the calls below is the order on paper.
    const auto add = [&](const char* name, bool shown, const std::function<Blocks()>& make) {
        if (shown) body.push_back({.name = name, .blocks = make()});
    };
    add("srpIntroduction", settings.Bit("srpIntroduction"), [&] {
        return Blocks{Section("Keyman", {{.text = Tr("Someone whose services have significant effect on the profitability of the company"),
                                          .role = print::Role::Strong},
                                         {.blocks = {Prose(settings.Value("description").toByteArray())}, .space = 2}})};
    });
    // Printed whatever the options say. `Lines[0]` is the one line that Calculate has illustrated.
    add("srpPresentationDetail", true, [&] { return Blocks{Details(keyman.figures.Lines[0])}; });
    add("srpPremiumRiskLoan", settings.Bit("srpPremiumRiskLoan"), [&] { return YearTable(keyman); });
    add("MaturityBreakup", settings.Bit("MaturityBreakup"), [&] { return Breakup(keyman.figures, settings); });
    // This section has no tick. It appears when the illustration has rows of loans to show.
    add("srpLoanReinvestment", !keyman.figures.LoanReinvestment.empty(), [&] { return LoanTable(keyman); });
    // The annexure's option name is both the key of its tick and the name of its block.
    for (const Annexure& annexure : KeymanAnnexures()) add(annexure.option, settings.Bit(annexure.option), [&] { return Blocks{PageOf(annexure)}; });

    const Ink ink{settings.Bit("TransparentTitle"), settings.Bit("TransparentData"), settings.Bit("ShowImages")};
    print::Scheme scheme = SchemeOf(ThemeOf("KM"), ink);
    // Changes the scheme in place, so it has to come before the scheme is handed to the report.
    print::ApplyChartPatterns(ink.greyData, scheme);
    print::Report report = PresentationReport(Tr("Keyman Presentation"), std::move(body), scheme);
    // The name for printing takes precedence over the member's name. A designation follows in
    // brackets, as in "Name (Director)".
    const QString name =
        k.Text(k.Has("PrintName") ? "PrintName" : "Name") + (k.Has("HolderDesignation") ? " (" + k.Text("HolderDesignation") + ')' : "");
    AddCover(report, "KM", {.title = Tr("Keyman Presentation"), .client = name, .address = k.Text("CompanyName"), .date = k.Date("Date")});
    report.header = {reports::LetterHeadBlock(Db()), {.height = 4}};
    return report;
}

Field ReportTree()
{
    std::vector<Option> options{{"Description", "srpIntroduction", On},
                                {"Annual Premium, Risk Cover & Loan Availability Table", "srpPremiumRiskLoan", On},
                                {"Total Premium, Noramal Risk Cover Chart", "srpTotalPremiumGraph", On}};
    // One option for each annexure, in the order in which Make prints them. They carry no On,
    // unlike the sections above.
    for (const Annexure& annexure : KeymanAnnexures()) options.push_back({annexure.caption, annexure.option});
    options.push_back(
        Heading("Formatting", {{"Titles on grey background", "TransparentTitle", On | KeptByName},
                               {"Data  on grey background", "TransparentData", On | KeptByName},
                               {"Print Breakup of Maturity Amount", "MaturityBreakup", On, {{"Print Breakup Graph", "BreakupGraph", On}}},
                               {"Letter head on every page", "LetterHeadEveryPage", On | KeptByName},
                               {"Show Pictures", "ShowImages", KeptByName}}));
    return OptionTree(options);
}

}

Entity KeymanPresentation()
{
    // Editing the quotation leaves its number in "record" as it was, so the fields are filled
    // again here.
    const Press open{[](Row settings, Screens& screens) {
        screens.Open("Keyman", settings.Value("record"));
        ShowQuotation(settings);    // It may have been changed there.
    }};
    // Makes the same joins as Quotation does, so a number that can be picked here can also be read
    // there.
    const Pick numbers{"Keyman", "The Quotation No ", R"(select k.KeymanQuotationInternalNo, k.QuotationNo || '  ' || m.Name as Name, t.Date
        from KeymanQuotation as k join InsuranceTransaction as t on t.TransactionInternalNo = k.KeymanQuotationInternalNo
        join Member as m on m.MemberInternalNo = k.HolderInternalNo order by k.QuotationNo)"};
    // A new presentation starts with the description that was saved last. The rule on "record"
    // fills the read-only fields.
    return {.name = "Keyman Presentation",
            .newRow = [](Row settings) { settings["description"] = Db().Value("select KeymanDescription from Setting"); },
            .rules = {{{"record"}, ShowQuotation}},
            .pages = {{"Main",
                       {{"Presentation No :", "record", numbers, Link, open, Start{0}},
                        {"Date :", "date", ReadOnly, Wide, Start{QDate()}},
                        {"Company :", "company", ReadOnly, Wide},
                        {"Keyman :", "name", ReadOnly, Wide},
                        {"Age :", "age", ReadOnly, Wide, Start{0}},
                        ReinvestmentRate("Tax free Invest. Rate :"),
                        LoanRate("Loan Re-invest. Rate :"),
                        {"Start Breakeven From Year :", "breakEvenFromYear", Start{0}}}},
                      {"Sections", {ReportTree()}},
                      {"Description", {{"", "description", Memo, Start{QByteArray("")}}}}},
            .report = InOwnLanguage(Make)};
}

}
