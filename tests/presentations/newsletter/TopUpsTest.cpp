/*
 * Works the dialogs of a presentation by script, and calls TopUpSchedule directly, to compare what
 * is accepted, printed and stored. In the dialog tests a quotation is made first, desk.user is set
 * to play the user, Press opens the dialog for it, and Make builds the report. That order matters,
 * because top-ups and withdrawals reach the QuotationTopup table with Make and not yet with Press.
 * Grid rows count the years from zero: for the unit-linked line used here, row 9 is 12/2035 and
 * row 14 is 12/2040.
 */
#include "presentations/newsletter/TopUps.h"
#include "platform/data/Show.h"
#include "presentations/OfferBook.h"
#include "presentations/newsletter/Newsletter.h"

using namespace presentations;
using testing::ElementsAre;

class TopUps : public OfferBook {
protected:
    // Gives the stored withdrawals as text such as "12/2035 8000". Sorting by quotation line
    // before date keeps the rows of one line together, so a test can see from the position which
    // line a withdrawal belongs to.
    QStringList Stored()
    {
        QStringList rows;
        RecordSet stored(*db, "select * from QuotationTopup order by QuotationDetailInternalNo, Date");
        stored.Open();
        for (const Row& row : stored.Rows()) rows << row.Date("Date").toString("MM/yyyy ") + row.Amount("Withdrawal").ToText();
        return rows;
    }
};
BOTH_ENGINES(TopUps);

TEST_P(TopUps, WithdrawalsAreCutBackCopiedAndStoredForTheirLineOnly)
{
    lines::PlanLine shown = UnitLinked(), other = UnitLinked();
    // The first date lies in March, off the December dates of the grid, to show that such a
    // withdrawal keeps its own date when the dialog is stored.
    shown.Withdrawals = {{{2034, 3, 1}, 7'000}, {{2035, 12, 26}, 8'000}};
    other.Withdrawals = {{{2036, 12, 26}, 9'000}};
    const int quotation = Quote({shown, other});
    OpenReport open(SpecificPlanPresentation(), {{"record", KeyOf(quotation)}});
    desk.user = [&](EntityModule& dialog) {
        RecordSet& rows = dialog.Set("tblTopup");
        EXPECT_EQ(rows.Count(), 15);
        EXPECT_EQ(rows.At(9).Amount("WithDrawl"), Money(8'000));
        // Copying is still on here, so the 20,000 typed for row 13 also fills row 14. Once the box
        // is cleared below, the 0 in row 9 stays in that row.
        rows.At(13)["WithDrawl"] = 20'000;
        dialog.Set().Current()["chbCopyTopup"] = false;
        rows.At(9)["WithDrawl"] = 0;
        rows.At(2)["WithDrawl"] = 20'000;    // Nothing can be withdrawn in the first five years.
        EXPECT_FALSE(rows.At(2).Has("WithDrawl"));
        rows.At(3)["Topup"] = 50'000;
        EXPECT_FALSE(rows.At(3).Has("Topup"));
        return true;
    };
    open.Press("Topup && Withdrawal...", desk);
    EXPECT_THAT(answers.said, testing::Contains("Total Topup allowed is 0.00 and you have entered is 50000.00"));
    // The two withdrawals of the shown line and the one of the other line are still there as
    // quoted, although the dialog has already changed its rows.
    EXPECT_EQ(Stored().size(), 3);
    // Skipping eight rows starts the slice at row 8, which shows the March 2034 withdrawal. Row 9
    // is blank because its 8,000 was set to 0, and rows 13 and 14 have the typed amount and its
    // copy.
    EXPECT_THAT(PrintedColumn(open.Make().body, "Returns From LIC").mid(8, 7), ElementsAre("7,000", "", "", "", "", "20,000", "20,000"));
    EXPECT_THAT(Stored(), ElementsAre("03/2034 7000", "12/2039 20000", "12/2040 20000", "12/2036 9000"));
}

TEST_P(TopUps, AreStoredAsTheyStandAfterASlip)
{
    lines::PlanLine shown = UnitLinked();
    shown.Withdrawals = {{{2035, 12, 26}, 8'000}};
    OpenReport open(SpecificPlanPresentation(), {{"record", KeyOf(Quote({shown}))}});
    desk.user = [](EntityModule& dialog) {
        RecordSet& rows = dialog.Set("tblTopup");
        dialog.Set().Current()["chbCopyTopup"] = false;
        // The second value puts back what was stored, so the row must end as if it had not been
        // touched.
        for (const int slip : {20'000, 8'000}) rows.At(9)["WithDrawl"] = slip;
        rows.At(12)["WithDrawl"] = 15'000;
        // An amount typed and then emptied must leave no row behind, not even one of zero.
        rows.At(12)["WithDrawl"] = QVariant();
        rows.At(14)["WithDrawl"] = 20'000;
        return true;
    };
    open.Press("Topup && Withdrawal...", desk);
    open.Make();
    EXPECT_THAT(Stored(), ElementsAre("12/2035 8000", "12/2040 20000"));
}

TEST_P(TopUps, AreStoredAsTheGridShowsThem)
{
    lines::PlanLine shown = UnitLinked();
    shown.Withdrawals = {{{2040, 12, 26}, 5'000}};
    OpenReport open(SpecificPlanPresentation(), {{"record", KeyOf(Quote({shown}))}});
    desk.user = [](EntityModule& dialog) {
        RecordSet& rows = dialog.Set("tblTopup");
        rows.At(11)["WithDrawl"] = 9'000;    // That goes into the later years, too,
        EXPECT_EQ(rows.At(14).Amount("WithDrawl"), Money(9'000));
        rows.At(11)["WithDrawl"] = QVariant();    // and away again.
        // The copy of 9,000 had covered the quoted 5,000 of row 14. Emptying row 11 has to bring
        // that amount back, not merely clear the years that were copied into.
        EXPECT_EQ(rows.At(14).Amount("WithDrawl"), Money(5'000));
        dialog.Set().Current()["chbCopyTopup"] = false;
        rows.At(9)["WithDrawl"] = 8'000;
        dialog.Set().Current()["chbCopyTopup"] = true;    // The box is for what is typed from now on.
        EXPECT_FALSE(rows.At(10).Has("WithDrawl"));
        return true;
    };
    open.Press("Topup && Withdrawal...", desk);
    open.Make();
    EXPECT_THAT(Stored(), ElementsAre("12/2035 8000", "12/2040 5000"));
}

TEST_P(TopUps, AnEarlierTopUpTakesFromTheLimitOfALaterOne)
{
    lines::PlanLine line = UnitLinked();
    line.PlanInternalNo = 805;    // Its top-ups together may reach a share of the premiums paid.
    const Money share = line.Premium * line.Plan()->traits.unit.topUpPercent / 100;
    TopUpSchedule schedule({{line}});
    // Row 5 is the sixth year, so six premiums are paid by then and exactly six shares are
    // allowed.
    EXPECT_EQ(schedule.SetTopUp(5, share * 6, false), "");
    // One share in row 2 is within the limit of that year, but it leaves 6 - 1 = 5 shares for row
    // 5, where 6 are entered. The message is about the later row, which loses its top-up while the
    // earlier one stays.
    EXPECT_TRUE(schedule.SetTopUp(2, share, false).startsWith("Total Topup allowed is " + (share * 5).ToText()));
    EXPECT_EQ(schedule.Entries()[2].Topup, share);
    EXPECT_EQ(schedule.Entries()[5].Topup, Money());
    TopUpSchedule copied({{line}});
    // In row 0 one premium has been paid, so two shares are over the limit.
    EXPECT_NE(copied.SetTopUp(0, share * 2, true), "");
    EXPECT_EQ(copied.Entries()[3].Topup, Money()) << "what is refused is not copied into the later years";
}

TEST_P(TopUps, AWithdrawalTypedAgainTakesNothingFromItself)
{
    TopUpSchedule schedule({{UnitLinked()}});
    // The amount is far above what can be withdrawn, so the schedule cuts it back to the most that
    // is possible. Typing it again must give the same result; if the first withdrawal were still
    // counted, less would remain for the second.
    schedule.SetWithdrawal(8, 99'99'999, false);
    const Money most = schedule.Entries()[8].WithDrawl;
    ASSERT_GT(most, Money());
    schedule.SetWithdrawal(8, 99'99'999, false);
    EXPECT_EQ(schedule.Entries()[8].WithDrawl, most);
}

TEST_P(TopUps, AnEarlierWithdrawalTypedByMistakeTakesNothingFromALaterOne)
{
    TopUpSchedule schedule({{UnitLinked()}});
    schedule.SetWithdrawal(12, 99'99'999, false);
    const Money wanted = schedule.Entries()[12].WithDrawl;
    // Money taken in row 8 is missing from the fund in row 12, so the later withdrawal shrinks. It
    // can grow back once row 8 is 0 only if the schedule works from what was typed and not from
    // the reduced amount.
    schedule.SetWithdrawal(8, 99'99'999, false);
    ASSERT_LT(schedule.Entries()[12].WithDrawl, wanted);
    schedule.SetWithdrawal(8, 0, false);
    EXPECT_EQ(schedule.Entries()[12].WithDrawl, wanted);
}

TEST_P(TopUps, PremiumsArePaidFromWithdrawals)
{
    TopUpSchedule schedule({{UnitLinked()}, {Endowment()}});
    // The 8 counts years from one. It is the eighth year, row 7, which is why the withdrawals
    // begin in 2033 and not in 2034.
    schedule.WithdrawPremiums(8);
    for (const TopUpSchedule::Entry& entry : schedule.Entries()) {
        EXPECT_EQ(entry.WithDrawl, entry.line == 0 && entry.Date.year() >= 2033 ? Money(50'000) : Money()) << entry.Date.year();
        EXPECT_EQ(entry.NAV > 0, entry.line == 0) << "only a fund has a price";
    }
}

TEST_P(TopUps, ThePresentationHasThePricesThatTheyShow)
{
    for (const auto& [plan, term, ppt] : {std::tuple(835, 15, 15), {801, 8, 3}}) {    // Only 801 goes by prices that are typed.
        std::vector<illustration::Line> lines{{Priced(plan, term, ppt, 5'00'000, client, 50'000)}};
        TopUpSchedule schedule(lines);
        // The price must be set before ApplyTo hands the schedule to the lines that are
        // illustrated. For 835 the comparison is with the price the schedule shows afterwards,
        // which need not be the 99 typed.
        schedule.SetNAV(3, 99);
        schedule.ApplyTo(lines);
        const auto figures = illustration::Illustrate(lines, {.PlanTables = true});
        EXPECT_EQ(figures.Lines[0].Fund.Rows.at(3).NAV, schedule.Entries()[3].NAV) << plan;
    }
}

TEST_P(TopUps, LeastWithdrawalThatLowersThePremium)
{
    const lines::PlanLine line = Priced(165, 25, 25, 10'00'000);
    TopUpSchedule schedule({{line}});
    // Asks for a premium lower by 6,000 and lets the schedule find the withdrawal. With steps of
    // 600, the reduction reached must be at least 6,000 and below 6,600, or a smaller withdrawal
    // would have done.
    schedule.SetPremiumReduction(12, 6'000, false);
    const TopUpSchedule::Entry entry = schedule.Entries()[12];
    ASSERT_GT(entry.WithDrawl, Money());
    EXPECT_GE(entry.WithDrawlPremium, Money(6'000));

    // Checks the schedule against an independent illustration with one withdrawal. The premium is
    // still whole in year 11, the money is paid out in year 12, and the lower premium is read from
    // year 13.
    const auto premiumAfter = [&](Money withdrawal) {
        illustration::Line taken{line};
        taken.Withdrawals = {{entry.Date, withdrawal}};
        const auto years = illustration::Illustrate({taken}, {.ExcludeServiceTax = true}).Years;
        EXPECT_EQ(years[11].AnnualPremium, line.Premium);
        EXPECT_EQ(years[12].LicReturn, withdrawal);
        return years[13].AnnualPremium;
    };
    EXPECT_EQ(premiumAfter(entry.WithDrawl), line.Premium - entry.WithDrawlPremium);
    EXPECT_GT(premiumAfter(entry.WithDrawl * 0.85), line.Premium - 6'000);    // The premium falls in steps of 600; this is one step less.
    EXPECT_LT(entry.WithDrawlPremium, Money(6'600));
}

TEST_P(TopUps, TheMaturityOfTheQuotationFollowsThem)
{
    const int quotation = Quote({UnitLinked()});
    OpenReport open(MultiPlanPresentation(), {{"record", quotation}});
    desk.user = [](EntityModule& dialog) {
        dialog.Set("tblTopup").At(8)["WithDrawl"] = 20'000;
        return true;
    };
    open.Press("Topup && Withdrawal...", desk);
    const QString paid = PrintedColumn(open.Make().body, "Maturity Amount").value(0);
    // The maturity is loaded from the stored quotation after Make, so this compares the table with
    // the printed page and not two values of the same report.
    EXPECT_EQ(FormatAmount("#,0", quotationLines.Load(quotation)[0].MaturityAmount), paid);
}

TEST_P(TopUps, LineDetailsChangeThePresentationButNotTheQuotation)
{
    const int quotation = Quote({Endowment()});
    OpenReport open(MultiPlanPresentation(), {{"record", quotation}});
    desk.user = [&](EntityModule& dialog) {
        const Row line = dialog.Set("tblPlan").At(0);
        // Tries both sides of each end of the term: 35 and 56 are refused, 36 and 55 are taken.
        for (const int age : {35, 56}) EXPECT_EQ(RefusalOf([&] { line["SurrenderAtAge"] = age; }), "The age must lie within the term") << age;
        for (const int age : {36, 55}) line["SurrenderAtAge"] = age;
        dialog.Set("tblPlan").At(0)["SurrenderAtAge"] = 45;
        return true;
    };
    open.Press("Quotation Detail...", desk);
    EXPECT_EQ(PrintedColumn(open.Make().body, "Age").last(), "45");
    // A new presentation of the same quotation still ends at 55, so the 45 belonged to the first
    // report alone.
    EXPECT_EQ(PrintedColumn(OpenReport(MultiPlanPresentation(), {{"record", quotation}}).Make().body, "Age").last(), "55");
}

TEST_P(TopUps, InstalmentsAreChosenWhereTheMaturityIsPaidInThem)
{
    lines::PlanLine pension = Priced(818, 20, 20, 5'00'000);
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Endowment(), pension})}});
    desk.user = [&](EntityModule& dialog) {
        const Field& grid = dialog.entity.pages[0].fields[0];
        // The column's own condition tells which lines may take instalments, so it is looked up in
        // the grid and asked about both lines: the endowment qualifies and the pension does not.
        const auto years = std::ranges::find(grid.fields, "Installment", &Field::column);
        RecordSet& lines = dialog.Set("tblPlan");
        EXPECT_TRUE(years->only->holds(lines.At(0)));
        EXPECT_FALSE(years->only->holds(lines.At(1)));
        lines.At(0)["Installment"] = 5;
        return true;
    };
    open.Press("Quotation Detail...", desk);
    EXPECT_THAT(answers.said, ElementsAre("The instalments are shown once \"Maturity Amount in Installment\" is ticked under Sections"));
    // The same user script runs again and sets 5 where 5 already stands, so the hint must not be
    // repeated.
    open.Press("Quotation Detail...", desk);
    EXPECT_EQ(answers.said.size(), 1) << "nothing has changed";
}
