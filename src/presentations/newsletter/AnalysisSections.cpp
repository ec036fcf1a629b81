/*
 * Turns the figures of a finished illustration into printed blocks, each function returning the
 * sections for one topic. Sections with no rows to show return no blocks. The two comparisons with
 * other investments work out their own account balances through Deposits, while the other tables
 * print rows that the illustration already holds. The break-even table and its summary read the
 * same rows. Which rate applies depends on the section: some use the rate for returns, some the
 * rate for loans.
 */
#include "core/Yields.h"
#include "platform/data/Show.h"
#include "presentations/common/Graphs.h"
#include "presentations/newsletter/Content.h"

// The sections that show what else could be done with premiums, returns and loans, and the summary.
namespace presentations::sections {
using namespace illustration;
using namespace print;

namespace {
using FigureList = std::vector<std::pair<QString, Cell>>;

Cell Bold(Cell cell)
{
    cell.bold = true;
    return cell;
}

// What the loans cost, after a sentence about what they bring.
QString WithLoanInterest(const QString& sentence, const Illustration& figures)
{
    // The placeholder of the added sentence is filled before the two are joined, so percent signs
    // in `sentence` cannot be mistaken for it.
    return figures.LoanRateText.isEmpty() ? sentence : sentence + ' ' + Tr("The interest of the loans is %1.").arg(figures.LoanRateText);
}

std::pair<QString, Cell> NetInHand(const Illustration& figures, Money amount)
{
    // Both summaries end their amounts with this line, so its wording and date stay the same in
    // each.
    return {Tr("Net Amount in hand %1").arg(FormatDate(figures.ReportUpto)), Bold(amount)};
}

void DropEmpty(FigureList& list)
{
    // Judged by the text that would be printed in rupees and not by the number itself. Callers add
    // their figures first and call this last, just before the list is laid out.
    std::erase_if(list, [](const auto& figure) { return ShownText(figure.second.value, rupees).isEmpty(); });
}

// The premiums that the client pays himself, paid into an account that earns interest, less tax on it.
struct Deposit {
    QDate Date{};
    // `opening` is the closing balance of the row before, and `deposited` is what was paid in
    // during this row's year.
    Money opening{}, interest{}, tax{}, deposited{};
    Money NetInterest() const { return interest - tax; }
    // The year's own deposit is included here but not in `interest`, so it starts to earn in the
    // next row.
    Money Closing() const { return opening + NetInterest() + deposited; }
};
std::vector<Deposit> Deposits(const std::vector<YearRow>& years, Money rate, Money slab)
{
    std::vector<Deposit> rows;
    for (const YearRow& year : years) {
        // Interest is due on the opening balance only. With 1,000 a year, a rate of 10 and a slab
        // of 30, the first row closes at 1,000; the second earns 100, pays 30 in tax and closes at
        // 2,070. Interest and tax are rounded in each row, and the next row builds on the rounded
        // balance.
        const Money opening = rows.empty() ? Money() : rows.back().Closing(), interest = RoundAmount(Percent(opening, rate));
        // Premiums bought with returns are taken off, as the client does not pay them out of his
        // own pocket.
        rows.push_back({year.Date, opening, interest, RoundAmount(Percent(interest, slab)), year.AnnualPremium - year.BoughtWithReturns});
    }
    return rows;
}

// Each payer has an account of his own, and is taxed at his own rate.
std::vector<Deposit> TaxedDeposits(const Illustration& figures, Money rate)
{
    std::vector<Deposit> rows;
    // One row for each year of the whole plan, with the amounts still at zero, so that the payers
    // can be added up in it.
    for (const YearRow& year : figures.Years) rows.push_back({year.Date});
    for (const Payer& payer : figures.Payers)
        for (size_t i = 0; const Deposit& own : Deposits(payer.Years, rate, payer.IncomeTaxSlab)) {
            // Rows are matched by position and not by date, so the years of each payer must follow
            // those of the whole plan and must not outnumber them.
            Deposit& row = rows[i++];
            // Adding the four stored amounts is enough, since net interest and closing balance are
            // sums and differences of them. With 100 of interest for each of two payers taxed at
            // 30% and 0%, the row shows interest of 200 and tax of 30.
            for (const auto amount : {&Deposit::opening, &Deposit::interest, &Deposit::tax, &Deposit::deposited}) row.*amount += own.*amount;
        }
    return rows;
}

// Annuities and health plans may cover no life.
Block Compared(const Illustration& figures, const QString& other, std::vector<QStringList> rows)
{
    const auto covers = [](Money most) { return QString(most > 0 ? "Yes" : "No"); };
    // These two rows come before those of the caller. Every row needs three texts: the
    // description, the answer for the policies and the answer for the other investment.
    rows.insert(rows.begin(), {{"Life Risk Cover", covers(figures.MaxNormalRiskCover), "No"},
                               {"Accidental Risk Cover", covers(figures.MaxAccidentRiskCover), "No"}});
    // The column is captured by value, because the inner function is used after this call has
    // returned.
    const auto cell = [](int column) { return [column](const QStringList& row) { return Tr(row[column]); }; };
    Block table = Table<QStringList>(rows, {{"Description", cell(0)}, {"LIC", cell(1)}, {other, cell(2)}});
    table.space = 5;
    table.keep = true;
    return table;
}

Block BreakEvenSummary(const Content& content)
{
    const Illustration& figures = content.figures;
    BreakEvenRow sum;
    // One net flow for each year, earliest first, kept for the yield alone. The order matters, as
    // the rate of return discounts each flow by its position.
    std::vector<Money> flows;
    // What earlier policies return has been paid for in the years before the analysis.
    for (const YearRow& year : figures.Years)
        if (year.Date < figures.BreakEven.front().Date) flows.push_back(year.LicReturn - year.AnnualPremium);
    for (const BreakEvenRow& row : figures.BreakEven) {
        for (const auto figure : {&BreakEvenRow::NetPremium, &BreakEvenRow::PaymentSelf, &BreakEvenRow::NetLicReturn, &BreakEvenRow::CompoundValue})
            sum.*figure += row.*figure;
        // From here on a year counts with what the client pays himself, where the earlier years
        // count with the whole premium.
        flows.push_back(row.NetLicReturnSaving - row.PaymentSelf);
    }
    // BreakEvenInvestment is the part of the returns that stays in hand. With returns of 100,000
    // and 30,000 in hand, 70,000 went into premiums. The final amount adds the compounded surplus
    // interest to what is in hand.
    FigureList list{{"Net Premium To be Paid", sum.NetPremium},
                    {"Payment Through Own Funds", sum.PaymentSelf},
                    {"Returns Received", sum.NetLicReturn},
                    {"Returns Used in Premium", sum.NetLicReturn - figures.BreakEvenInvestment},
                    {"Returns In Hand", figures.BreakEvenInvestment},
                    {"Compounded Value of Surplus Interest", sum.CompoundValue},
                    NetInHand(figures, sum.CompoundValue + figures.BreakEvenInvestment)};
    // There is a single yield here, shown only if both kinds of yield are part of the content;
    // Summary decides on each of them separately.
    if (content.Has("YieldWithoutTaxBenefit") && content.Has("YieldWithTaxBenefit"))
        list.push_back({"Yield", Percentage(InternalRateOfReturn(flows, 2))});
    DropEmpty(list);
    return Section("Breakeven Summary", {Beside(Figures(list), {})});
}
}

Blocks ReturnReinvestment(const Content& content)
{
    using R = ReturnReinvestmentRow;
    if (content.figures.ReturnReinvestment.empty()) return {};
    const QString intro =
        Tr("The below table shows the growth of investment, if the returns from L I C are re-invested under any sec. 80C scheme @ %1%");
    // The growth column has no total, because it is a ratio and the ratios of single years do not
    // add up.
    return {Section("Return Re-Investment Table*",
                    {Intro(intro.arg(Rate(content.options.ReturnReinvestmentRate))),
                     FilledTable<R>(content.figures.ReturnReinvestment,
                                    {DateColumn<R>(content),
                                     Rupees<R>("Amount Invested", &R::AmountInvested, Summed),
                                     Rupees<R>("Tax Saved", &R::TaxSaved, Summed),
                                     Rupees<R>("Interest Earned", &R::InterestEarned, Summed),
                                     Rupees<R>(Tr("Net Value As On %1").arg(FormatDate(content.figures.ReportUpto)), &R::NetValue, Summed),
                                     {"Investment Growth (Times)", &R::InvestmentGrowth, "#,0.00"}})})};
}

Blocks LoanReinvestment(const Content& content)
{
    using L = LoanReinvestmentRow;
    const Illustration& figures = content.figures;
    if (figures.LoanReinvestment.empty()) return {};
    // The loans and the returns can be invested at different rates, and the sentence about the
    // returns is used only if theirs is above zero.
    const Money loans = content.options.LoanReinvestmentRate, returns = content.options.ReturnReinvestmentRate;
    const QString intro =
        returns > 0 ? Tr("This table shows what grows if you take the loans of the policies and invest them @ %1% a year and the returns of the "
                         "policies @ %2% a year.")
                          .arg(Rate(loans), Rate(returns))
                    : Tr("This table shows what grows if you take the loans of the policies and invest them @ %1% a year.").arg(Rate(loans));
    // The interest, tax and gain columns get totals, the loan in hand does not. The compounded
    // gain is stated as of the last day of the report, the same date as in the other sections.
    return {Section(
        "Loan Re-investment Table*",
        {Intro(WithLoanInterest(intro, figures)),
         FilledTable<L>(figures.LoanReinvestment,
                        {DateColumn<L>(content), Rupees<L>("Loan in Hand", &L::LoanInHand),
                         Rupees<L>("Interest Payable", &L::InterestPayable, Summed), Rupees<L>("Interest Earned", &L::InterestEarned, Summed),
                         Rupees<L>("Tax on Diff. of Interest", &L::TaxOnInterest, Summed), Rupees<L>("Net Gain", &L::NetGain, Summed),
                         Rupees<L>(Tr("Comp. Value of Net Gain in %1").arg(FormatDate(figures.ReportUpto)), &L::NetGainCompoundValue, Summed)})})};
}

Blocks BreakEven(const Content& content)
{
    using B = BreakEvenRow;
    const Illustration& figures = content.figures;
    // The summary below reads the first break-even row, so an empty list has to end here. Without
    // any return there is nothing to set against the premiums.
    if (figures.BreakEven.empty() || figures.TotalReturn == 0) return {};
    const Money rate = content.options.ReturnReinvestmentRate;
    // At a rate of zero the text does not speak of investing the returns.
    const QString intro = rate > 0
                              ? Tr("This table shows when the returns cover the premiums, if the returns are invested @ %1% a year.").arg(Rate(rate))
                              : Tr("This table shows when the returns cover the premiums.");
    // The table and the summary are separate sections made from the same rows, so the totals of
    // columns they share agree.
    return {Section("Breakeven Analysis",
                    {Intro(WithLoanInterest(intro, figures)),
                     FilledTable<B>(figures.BreakEven,
                                    {DateColumn<B>(content), Rupees<B>("Annual Premium", &B::AnnualPremium, Summed),
                                     Rupees<B>("Interest of Prev Loan", &B::InterestOnPrevLoan, Summed),
                                     Rupees<B>("Total Liability", &B::TotalLiability, Summed), Rupees<B>("Net Return", &B::NetLicReturn, Summed),
                                     Rupees<B>("Interest Earned", &B::InterestEarned, Summed), Rupees<B>("Loan Required", &B::LoanRequired),
                                     Rupees<B>("Loan Taken", &B::LoanTaken, Summed), Rupees<B>("Payment Thru own Funds", &B::PaymentSelf, Summed),
                                     Rupees<B>("Interest Surplus", &B::Surplus, Summed),
                                     Rupees<B>("Comp. Value of Surplus", &B::CompoundValue, Summed)})}),
            BreakEvenSummary(content)};
}

Blocks LicVsPPF(const Content& content)
{
    using D = Deposit;
    const Money rate = content.options.ReturnReinvestmentRate;
    // The slab of 0 makes the tax zero in each row, so the table needs no tax column and the
    // payers need not be kept apart. Interest and deposits are totalled; the balances are not,
    // because each one already contains the one before and a total would count the same money
    // again.
    return {Section("LIC v/s PPF", {Intro(Tr("This table compares the plan with a Public Provident Fund account that earns %1%.").arg(Rate(rate))),
                                    Table<D>(Deposits(content.figures.Years, rate, 0), {{"Date", &D::Date},
                                                                                        Rupees<D>("Opening Balance", &D::opening),
                                                                                        Rupees<D>("Interest", &D::interest, Summed),
                                                                                        Rupees<D>("Amount Deposited", &D::deposited, Summed),
                                                                                        Rupees<D>("Closing Balance", &D::Closing)}),
                                    Compared(content.figures, "PPF",
                                             {{"Min Lock in Period", "3 Years", "7 Years"},
                                              {"Mode of Payment", "(Yly, Hly, Qly, Mly, SSS, Single)", "At a time (Min Rs. 100)"},
                                              {"Compulsory Saving", "Yes", "No"}})})};
}

Blocks LicVsMarket(const Content& content)
{
    using D = Deposit;
    // Uses the rate for loans, where the comparison with the provident fund uses the rate for
    // returns.
    const Money rate = content.options.LoanReinvestmentRate;
    QString intro = Tr("This table compares the plan with an investment in the market that earns %1%.").arg(Rate(rate));
    // The slabs are named only if there is a text for them.
    if (const QString slabs = TaxSlabs(content.figures); !slabs.isEmpty()) intro += ' ' + Tr("The tax on interest is deducted @ %1%.").arg(slabs);
    // Here the accounts are kept for each payer and then added up, because the tax differs between
    // them. Net interest and closing balance are worked out from the added amounts of a row.
    return {
        Section("LIC v/s Market Investment", {Intro(intro),
                                              Table<D>(TaxedDeposits(content.figures, rate), {{"Date", &D::Date},
                                                                                              Rupees<D>("Opening Balance", &D::opening),
                                                                                              Rupees<D>("Interest", &D::interest, Summed),
                                                                                              Rupees<D>("Tax On Interest", &D::tax, Summed),
                                                                                              Rupees<D>("Net Interest", &D::NetInterest, Summed),
                                                                                              Rupees<D>("Amount Deposited", &D::deposited, Summed),
                                                                                              Rupees<D>("Closing Balance", &D::Closing)}),
                                              Compared(content.figures, "Market",
                                                       {{"Compulsory Saving", "Yes", "No"},
                                                        {"Secured Investment", "Yes", "Secured / UnSecured"},
                                                        {"Treatment of Returns", "Tax Free", "Tax Applicable"}})})};
}

Blocks Summary(const Content& content)
{
    const Illustration& figures = content.figures;
    // The order here is the order in print. Net premium is the premium paid less the tax saved:
    // 500,000 with 60,000 saved leaves 440,000.
    FigureList list{{"Maximum Risk Cover (Normal)", figures.MaxNormalRiskCover},
                    {"Maximum Risk Cover (Accident)", figures.MaxAccidentRiskCover},
                    {"Total Premium Paid", figures.TotalPremiumPaid},
                    {"Less : Tax Saved", figures.TotalTaxSaved},
                    {"Net Premium", Bold(figures.TotalPremiumPaid - figures.TotalTaxSaved)},
                    {"Returns (Maturity + Survival Benefit)", figures.TotalReturn}};
    list.push_back({"Accoumulated Amt. Under Annuity Plans", figures.TotalVestingAmount});
    // Listed only if reinvestment has earned or cost something.
    if (figures.ReinvestmentInterest != 0) list.push_back({"Compounded Value of Returns", figures.GetTotalReturn()});
    list.push_back({"Addition Gain by Loan Recycling", figures.LoanRecyclingGain});
    // Takes the total return including reinvestment and adds the gain from loans, so this line
    // holds even where one of those figures is not listed.
    list.push_back(NetInHand(figures, figures.GetTotalReturn() + figures.LoanRecyclingGain));
    if (content.Has("YieldWithoutTaxBenefit")) list.push_back({"Yield (Without tax benefit)", Percentage(figures.YieldWithoutTaxBenefit)});
    if (content.Has("YieldWithTaxBenefit")) list.push_back({"Yield (With tax benefit)", Percentage(figures.YieldWithTaxBenefit)});
    // Has to follow the last figure, or later ones would escape the test.
    DropEmpty(list);

    Block breakup{.name = "srpMaturityBreakup"};
    // The table and the pie are chosen independently, so either may appear without the other. If
    // neither does, the block stays empty and still takes its place beside the figures.
    if (!figures.MaturityBreakup.empty() && content.Has("srpMaturityBreakup")) breakup.blocks.push_back(BreakupTable(figures));
    // Red, yellow, green, blue, teal and fuchsia, in shades that print well.
    if (figures.MaturityBreakup.size() > 1 && content.Has("BreakupGraph"))
        breakup.blocks.push_back(BreakupPie(figures, {0xC8402F, 0xF2B632, 0x3C8D5A, 0x2F6FB0, 0x1F8A8C, 0xB8489A}));
    Blocks blocks{Section("Summary", {Beside(Figures(list), breakup)})};
    // The graph sets premiums against risk cover, so it is left out where there is no normal
    // cover, as an annuity may have none.
    if (content.Has("srpTotalPremiumGraph") && figures.MaxNormalRiskCover > 0)
        blocks.push_back(Section("Total Premium, Risk Cover Graph", {TotalPremiumGraph(figures)}));
    return blocks;
}

}
