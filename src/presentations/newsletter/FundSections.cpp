/*
 * Lays out the account, charge, health and pension figures of the plan lines as printable blocks.
 * Funds, HealthCover and AnnuityPeriod walk content.figures.Lines, pass over lines that have no
 * rows of their kind, and give back an empty list when nothing is left. For each line Funds
 * chooses between an account in units and one in rupees by a trait of the plan, then adds charges
 * and other growth rates where they apply. The tables read their cells through member pointers or
 * small lambdas, so nothing in the figures is changed here. Holder names are put into titles last,
 * when the section already stands.
 */
#include "platform/data/Show.h"
#include "presentations/common/Banners.h"
#include "presentations/newsletter/Content.h"

// The sections of unit-linked plans, health plans and pensions.
namespace presentations::sections {
using namespace illustration;
using namespace print;

namespace {
using F = FundRow;
using C = ChargeRow;
// Read as the usual three-part number pattern: positive, negative, zero. The part for zero is
// empty, so a year without a purchase leaves its cell blank, while 1234.5 units show as 1,234.500.
constexpr auto units = "#,0.000;-#,0.000;";
// Explains the star in the captions of the value columns. UnitAccount and OtherGrowths both print
// it below their tables, so a starred caption there needs this note to stay.
constexpr auto atYearEnd = "*The Value has been calculated using NAV at the end of year.";

// The name comes from the plan's own funds by the number of the chosen fund, and is translated
// before it goes into a title.
QString FundName(const LineRow& line) { return Tr(line.plan->GetFundName(line.FundInternalNo)); }

// Expects a line whose plan has fund details and whose Fund.Rows aren't empty; Funds checks both
// before it calls.
Block UnitAccount(const LineRow& line)
{
    // Translation comes before the values are put in, so a translated text must keep %1 and %2.
    // Both values go in with one call of arg, which means that neither is searched for place marks
    // again. The last % of the text has no digit after it and prints as it is.
    const QString intro =
        Tr("The below table shows Datewise Growth in NAV, Alloted Units, Deductions, Total units in hand and surrender Value.") + '\n' +
        Tr("The NAV is assumed %1 and the expected growth is assumed to be %2%").arg(FormatAmount("#0.000", line.NAV), Rate(line.AnnualReturn));
    // Only premium, topup and withdrawal are summed, because they are movements of money. Units
    // and values at year end are balances that already hold the earlier years, so a total of them
    // would count the same money again.
    return Section(FundName(line), {Intro(intro),
                                    FilledTable<F>(line.Fund.Rows, {{"Date", &F::Date},
                                                                    Rupees<F>("Premium", &F::Premium, Summed),
                                                                    {"NAV", &F::NAV, units},
                                                                    Rupees<F>("Allocation|Amount", &F::AmountPurchase),
                                                                    {"Allocation|Units", &F::UnitPurchase, units},
                                                                    Rupees<F>("Deduction|Amount", &F::AmountDeducted),
                                                                    {"Deduction|Units", &F::UnitDeducted, units},
                                                                    {"At Year End|Units", &F::TotalUnit, units},
                                                                    Rupees<F>("At Year End|Unit Value*", &F::UnitValue),
                                                                    Rupees<F>("At Year End|Surrender Value*", &F::SurrenderValue),
                                                                    Rupees<F>("Topup", &F::Topup, Summed),
                                                                    Rupees<F>("Withdraw", &F::Withdrawl, Summed)}),
                                    Notes({atYearEnd})});
}

// The charges behind the deductions of UnitAccount, one row for each entry of line.Charges. Funds
// adds it only for accounts in units; PlainAccount reads the same entries into its own table.
Block Charges(const LineRow& line)
{
    // Three fees share one column: a flat fee of 100, an admin charge of 50 and a policy charge of
    // 25 print as 175.
    const auto admin = [](const C& row) { return row.FlatFee + row.AdminCharge + row.PolicyCharge; };
    // The last column prints the Total that the row brings with it and isn't added up from the
    // columns here. A charge that gets a new column must therefore be part of C::Total already, or
    // the table won't agree with itself.
    return Section(Tr("Details of Charges For %1").arg(FundName(line)),
                   {FilledTable<C>(line.Charges, {{"Year", [](const C& row) { return row.Date.year(); }},
                                                  {"Age", &C::Age},
                                                  Rupees<C>("Premium", &C::Premium, Summed),
                                                  Rupees<C>("Allocation Charge", &C::AllocationCharge, Summed),
                                                  Rupees<C>("Net Allocation", &C::NetAllocation, Summed),
                                                  Rupees<C>("Riders|Life", &C::TermRider, Summed),
                                                  Rupees<C>("Riders|Accident", &C::AccidentRider, Summed),
                                                  Rupees<C>("Riders|C.Illness", &C::CriticalIllness, Summed),
                                                  Rupees<C>("G.S.T.", &C::ServiceTax, Summed),
                                                  Rupees<C>("Fund Mng Charge", &C::FMC, Summed),
                                                  Rupees<C>("Admin Charges", admin, Summed),
                                                  Rupees<C>("Guarantee Charge", &C::GuaranteeCharge, Summed),
                                                  Rupees<C>("H.C.B.", &C::HCB, Summed),
                                                  Rupees<C>("M.S.B.", &C::MSB, Summed),
                                                  Rupees<C>("Total Charges", &C::Total, Summed)})});
}

// What the account comes to at each of the other rates of growth.
Block Outcomes(const LineRow& line)
{
    using P = FundProjection;
    // The unit value in the last row of a projection is its maturity amount, so each projection
    // must have at least one row: back() has no meaning on an empty list.
    return Table<P>(line.FundOptions, {{"Growth", [](const P& fund) { return Percentage(fund.AnnualReturn); }},
                                       Rupees<P>("Maturity Amt", [](const P& fund) { return fund.Rows.back().UnitValue; }),
                                       {"Yield (%)", &P::Yield, "#,0.00"}});
}

// Sets the other growth rates beside the dates and premiums of the line's own account. Each option
// adds three columns, so two options make a table of 2 + 2 × 3 = 8 columns.
Block OtherGrowths(const LineRow& line)
{
    std::vector<Column<F>> columns{{"Date", &F::Date}, Rupees<F>("Premium", &F::Premium, Summed)};
    for (const FundProjection& option : line.FundOptions) {
        // Makes the cell function for one figure of one option. The member pointer is captured by
        // value because it is a parameter that ends with this call. The line and the option are
        // held by reference, so the columns may be used only while the line's figures live, as
        // they are within this function.
        const auto of = [&](Money F::*figure) {
            return [&line, &option, figure](const F& row) {
                // The position of a row is found from its address: the third row gives 2. This
                // works only because the table is made from line.Fund.Rows itself; a sorted or
                // filtered copy of the rows would give a meaningless index.
                const auto index = size_t(&row - line.Fund.Rows.data());
                // A projection may be shorter than the account. With 15 rows in the account and 12
                // in the option, the last three rows get an empty figure, not a read past the end.
                return index < option.Rows.size() ? option.Rows[index].*figure : Figure();
            };
        };
        // The heading ends with the bar, so the three captions of an option begin alike: a rate
        // shown as 8 gives "8 %|NAV", "8 %|Unit Value*" and "8 %|S. V.*".
        const QString heading = Rate(option.AnnualReturn) + " %|";
        columns.push_back({heading + "NAV", of(&F::NAV), units});
        columns.push_back(Rupees<F>(heading + "Unit Value*", of(&F::UnitValue)));
        columns.push_back(Rupees<F>(heading + "S. V.*", of(&F::SurrenderValue)));
    }
    // Outcomes is given to Beside as the second block, with an empty one as the first.
    return Section(Tr("Comparitive Analysis Under Different Growth Scenario(%1)").arg(FundName(line)),
                   {Table(line.Fund.Rows, columns), Notes({atYearEnd}), {.blocks = {Beside({}, Outcomes(line))}, .space = 4}});
}

// An account that is kept in rupees. Its charges are those of the year, on the anniversary.
Block PlainAccount(const LineRow& line)
{
    // Turns a kind of charge into a cell function for account rows, as the charges are kept in a
    // list apart from the account. The pointer is copied into the inner lambda because it has to
    // outlast this call.
    const auto charge = [&line](Money C::*kind) {
        return [&line, kind](const F& row) {
            // The dates must be equal to the day. If two charge rows had the same date, the first
            // would be taken.
            const auto year = std::ranges::find(line.Charges, row.Date, &C::Date);
            // A row between two anniversaries finds no charge and gives zero, which leaves the
            // column's total as it is. The star before "year" binds first, so this reads the
            // member out of the found row.
            return year == line.Charges.end() ? Money() : *year.*kind;
        };
    };
    // A charge is summed once for each account row that bears its date, so the totals are right
    // only while the dates of the account rows differ.
    return Section("Detailed Calculation for Variable Insurance Plan",
                   {Intro(Tr("Calculation Detail for Plan - %1").arg(line.plan->Row().PlanNo)),
                    FilledTable<F>(line.Fund.Rows, {{"Date", &F::Date},
                                                    Rupees<F>("Premium", &F::Premium, Summed),
                                                    Rupees<F>("Topup", &F::Topup, Summed),
                                                    Rupees<F>("Allocation|Charges", charge(&C::AllocationCharge), Summed),
                                                    Rupees<F>("Allocation|G.S.T.", charge(&C::ServiceTax), Summed),
                                                    Rupees<F>("Mortality", charge(&C::TermRider), Summed),
                                                    Rupees<F>("Amount*", &F::AmountPurchase),
                                                    Rupees<F>("At Year End|Balance", &F::UnitValue),
                                                    Rupees<F>("At Year End|Surrender", &F::SurrenderValue)})});
}

// In a group, husband and wife may have the same plan.
QString WithHolder(const QString& text, const Content& content, const LineRow& line)
{
    // With holders named, a text "914" becomes "914 - " and the holder's name; otherwise it comes
    // back unchanged. Funds and HealthCover use it for titles, AnnuityPeriod for the plan column.
    return content.NamesHolders() ? text + " - " + line.HolderName : text;
}
Block OfHolder(const Content& content, const LineRow& line, Block section)
{
    // Relies on Section putting the title into its first block. The section was taken by value, so
    // the title is changed in this copy, which is then returned.
    QString& title = section.blocks.front().text;
    title = WithHolder(title, content, line);
    return section;
}
}

Blocks Funds(const Content& content)
{
    // Sections stay together by line: account, then charges, then other growth rates. A line in
    // units with options gives three sections, one in rupees with options gives two.
    Blocks blocks;
    for (const LineRow& line : content.figures.Lines) {
        // Lines without an account are left out here, so the functions below can count on at least
        // one row.
        if (line.Fund.Rows.empty()) continue;
        const bool hasUnits = line.plan->traits.fundDetails;
        const auto add = [&](const Block& section) { blocks.push_back(OfHolder(content, line, section)); };
        add(hasUnits ? UnitAccount(line) : PlainAccount(line));
        if (hasUnits) add(Charges(line));
        // Both kinds of account show the outcomes. For units they stand below the comparison by
        // year; an account in rupees has no such comparison, and the outcomes become a section of
        // their own.
        if (!line.FundOptions.empty()) add(hasUnits ? OtherGrowths(line) : Section("Comparison Under Various Growth Scenarios", {Outcomes(line)}));
    }
    return blocks;
}

Blocks HealthCover(const Content& content)
{
    using H = HealthRow;
    // Name must stay the second column, because the loop below takes it out by its position.
    const std::vector<Column<H>> columns{DateColumn<H>(content).Once(),
                                         {"Name", &H::Name},
                                         {"Age", &H::Age},
                                         Rupees<H>("HCB (Non ICU)|Daily", &H::NonICUIDB),
                                         Rupees<H>("HCB (Non ICU)|Max (Yly)", &H::NonICUMaximumAmount),
                                         Rupees<H>("HCB (ICU)|Daily", &H::ICUIDB),
                                         Rupees<H>("HCB (ICU)|Max (Yly)", &H::ICUMaximumAmount),
                                         Rupees<H>("Major Surgical Benefit", &H::GroupA),
                                         Rupees<H>("DCPB|Daily", &H::DCPB),
                                         Rupees<H>("DCPB|Max (Yly)", &H::DCPBMaximumAmount),
                                         Rupees<H>("OSB|Daily", &H::OSB),
                                         Rupees<H>("OSB|Max (Yly)", &H::OSBMaximumAmount)};
    Blocks blocks;
    for (const LineRow& line : content.figures.Lines) {
        if (line.HealthCover.empty()) continue;
        // Each line gets its own copy, so a name column removed for a single member is still there
        // for the next line with several.
        std::vector<Column<H>> own = columns;
        if (line.Members.size() == 1) own.erase(own.begin() + 1);    // His name needn't stand in each row.
        Blocks inner{FilledTable(line.HealthCover, own)};
        // The banner goes in front of the table but inside the section, so it comes below the
        // title.
        if (line.plan->traits.picture) inner.insert(inner.begin(), HealthBanner());
        blocks.push_back(OfHolder(content, line, Section(content.PlanName(line), inner)));
        blocks.back().room = 90;    // The picture stays with the first rows.
    }
    return blocks;
}

Blocks AnnuityPeriod(const Content& content)
{
    // Adds the plan's text to an annuity row. Through the base, member pointers to the annuity
    // figures and to the new field can stand in one column list, and the braces below fill the
    // base first and then the plan.
    struct A : AnnuityRow {
        QString plan;
    };
    std::vector<A> rows;
    for (const LineRow& line : content.figures.Lines)
        for (const AnnuityRow& option : line.AnnuityOptions) {
            rows.push_back({option, WithHolder(line.plan->Row().PlanNo, content, line)});
            // A description in content.annuityOptions takes the place of the one that came with
            // the figures. Where none is found, the row keeps its own.
            if (const auto own = content.annuityOptions.find(option.AnnuityOptionInternalNo); own != content.annuityOptions.end())
                rows.back().Description = own->second;
        }
    // Leaves before the note is considered, so the remark on rates can't stand without a table.
    if (rows.empty()) return {};
    QStringList notes;
    if (std::ranges::any_of(content.figures.Lines, &LineRow::HasOtherRates))
        notes << "These pensions go by the declared rates, not by the rates that were entered.";
    return {Section("Benefits During Annuity Period", {FilledTable<A>(rows, {{"Plan", &A::plan},
                                                                             {"Description", &A::Description},
                                                                             Rupees<A>("Pension Amount|Yly", &A::AnnuityYly),
                                                                             Rupees<A>("Pension Amount|Hly", &A::AnnuityHly),
                                                                             Rupees<A>("Pension Amount|Qly", &A::AnnuityQly),
                                                                             Rupees<A>("Pension Amount|Mly", &A::AnnuityMly),
                                                                             Rupees<A>("On Commutation|Amount", &A::CommutationAmount),
                                                                             Rupees<A>("On Commutation|Pension Amount", &A::CommutationAnnuity),
                                                                             {"Interest On Purchase Price", &A::Interest, "#,0.00"}}),
                                                       Notes(notes)})};
}

}
