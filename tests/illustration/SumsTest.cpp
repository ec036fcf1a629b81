/*
 * Checks what happens when several lines are illustrated together: the yearly figures, the tax
 * saved, the annuities bought from returns and the rows of a group. Mostly the joint result is
 * compared with illustrations of the same lines made singly, so the expected numbers come from
 * Illustrate itself. Lines are built with the fixture's helpers, and their holder and proposer
 * numbers decide who shares a tax limit or is counted apart.
 */
#include "illustration/IllustrationTest.h"

namespace illustration {
namespace {

class Sums : public IllustrationTest {
protected:
    // Takes the line by value, so one priced line can be handed to several holders without pricing
    // it again or changing the original.
    static Line Of(Line line, int holder, int proposer)
    {
        line.HolderInternalNo = holder;
        line.ProposerInternalNo = proposer;
        return line;
    }
};

const Options withTax{.IncludeTaxBenefit = true};

TEST_F(Sums, LinesAddUpFromTheYearInWhichEachBegins)
{
    Line later = Unpriced(820, 33, 20, 15, 2'00'000, "Q", {2023, 3, 31});
    later.HolderBirthDate = Endowment().HolderBirthDate;
    later = Priced(later);
    const Illustration both = Illustrate({later, Endowment()}, withTax), first = Illustrate({Endowment()}, withTax),
                       second = Illustrate({later}, withTax);
    ASSERT_EQ(both.Years.size(), 24u);
    EXPECT_EQ(both.StartDate, start);
    for (const auto figure : {&YearRow::NormalRiskCover, &YearRow::AccidentRiskCover, &YearRow::AnnualPremium, &YearRow::LicReturn,
                              &YearRow::SurrenderValue, &YearRow::TotalLoanAvailable}) {
        std::vector<Money> sum = ColumnOf(first.Years, figure);
        sum.resize(24);
        // The later line's year 0 stands in the joint row 3. Its 21 rows therefore fill rows 3 to
        // 23, which makes the 24 asserted above; resize has filled the rows after the endowment's
        // end with zero.
        for (size_t n = 0; n <= 20; ++n) sum[n + 3] += second.Years[n].*figure;
        EXPECT_EQ(ColumnOf(both.Years, figure), sum);
    }
    EXPECT_EQ(both.Years.back().TotalNetPremium, both.TotalPremiumPaid - both.TotalTaxSaved);
}

TEST_F(Sums, TaxSavedHasALimitForEachProposer)
{
    const Line large = Endowment(25'00'000);
    // At 30 % the limit of 45'000 is reached with a premium of 1'50'000. Below that one line stays
    // under it, and above 1'00'000 two lines pass it, so the cases below can tell a shared limit
    // from separate ones.
    ASSERT_TRUE(large.Premium > 1'00'000 && large.Premium < 1'50'000);
    const Money own = RoundAmount(large.Premium * 0.3);
    const auto saved = [](const std::vector<Line>& lines, const Options& options) { return Illustrate(lines, options).Years[0].TaxSaved; };
    EXPECT_EQ(saved({large, large}, withTax), Money(45'000));
    EXPECT_EQ(saved({Of(large, 1, 1), Of(large, 2, 1)}, withTax), Money(45'000));
    EXPECT_EQ(saved({Of(large, 1, 1), Of(large, 2, 2)}, withTax), own * 2);
    // Neither this rule nor the next one is capped: 60 % of a premium above 1'00'000 is already
    // more than 45'000.
    EXPECT_EQ(saved({Of(large, 1, 1), Of(large, 2, 1)}, {.EmployerEmployeeIncomeTaxRule = true}), RoundAmount(large.Premium * 0.6));
    EXPECT_EQ(saved({large}, {.KeyManMode = true, .CorporateIncomeTaxSlab = 50, .ExcludeServiceTax = true}), RoundAmount(large.Premium / 2));

    const Line first = Of(large, 1, 1);
    Line second = Of(large, 2, 2);
    second.IncomeTaxSlab = 10;
    const auto savedOnReturns = [](const std::vector<Line>& lines) {
        const Options invested{.IncludeTaxBenefit = true, .ReturnReinvestmentRate = 10, .ReturnsSec88 = true};
        return Illustrate(lines, invested).ReturnReinvestment.back().TaxSaved;
    };
    EXPECT_EQ(savedOnReturns({first, second}), savedOnReturns({first}) + savedOnReturns({second}));
}

// It is paid by the month, from its first year on.
TEST_F(Sums, OnlyWhatIsPaidOnItsDayBuysAnAnnuity)
{
    const Line matures = Endowment();
    const auto boughtOn = [&](QDate day, bool isOnRecord) {
        Line pension = Unpriced(189, 50, 0, 1, 3'00'000, "P", day), before = matures;
        pension.AnnuityMode = "M";
        before.IsPrevious = isOnRecord;
        return Illustrate({before, Priced(pension)}, {.ReportUpto = day.addYears(9)}).ReturnsSpent;
    };
    // The endowment has paid nothing after six years, so there is no return to spend, whether it
    // is on record or offered. After twenty years it matures on the very day the pension begins.
    EXPECT_EQ(boughtOn(start.addYears(6), true), 0);
    EXPECT_EQ(boughtOn(start.addYears(6), false), 0);
    EXPECT_GE(boughtOn(start.addYears(20), false), 3'00'000);
    const Line pension = Priced(Unpriced(189, 50, 0, 1, 10'00'000, "P", start.addYears(20)));
    const Illustration two = Illustrate({matures, pension, pension}, {});
    EXPECT_EQ(two.ReturnsSpent, two.Lines[0].FullMaturityAmount) << "no rupee buys both of them";
}

TEST_F(Sums, CashInHandBeginsWithTheBenefits)
{
    const auto ages = [](int start) {
        QStringList ages;
        for (const YearRow& year : Illustrate({MoneyBack()}, {.BenefitStartAge = start}).Years)
            if (year.NetCashInHand > 0) ages << QString::number(year.Age);
        return ages.join(' ');
    };
    // The starting age itself counts: the payment at 45 is in with a start of 45 and out with 46.
    EXPECT_EQ(ages(45), "45 50");
    EXPECT_EQ(ages(46), "50");
}

// The second holder's years begin later in the financial year, and go on after the first one's.
TEST_F(Sums, PlansOfOneDayStandInOneYearOfTheGroup)
{
    std::vector<Line> lines;
    for (const auto& [holder, begun] : {std::pair{1, QDate(2010, 3, 14)}, {2, QDate(2009, 10, 24)}}) {
        Line held = Priced(Unpriced(814, 20, 25, 25, 2'00'000, "Y", begun)), offer = Endowment();
        held.IsPrevious = true;
        for (Line* line : {&held, &offer}) line->HolderInternalNo = line->ProposerInternalNo = holder;
        lines.push_back(held);
        lines.push_back(offer);
    }
    const Illustration group = Illustrate(lines, {});
    // Lines keeps the order of the input, held then offer for either holder, so 1 and 3 are the
    // two offers.
    EXPECT_EQ(group.Lines[1].FirstRow, group.Lines[3].FirstRow);
}

TEST_F(Sums, GroupIsTheSumOfItsHolders)
{
    const Line father = Of(Priced(Unpriced(814, 40, 15, 15, 3'00'000, "Y", {2020, 6, 1})), 1, 1);
    const Line son = Of(Priced(Unpriced(820, 20, 20, 15, 2'00'000, "Y", {2021, 2, 1})), 2, 1);
    const Options options{.ExcludeServiceTax = true};
    const Illustration group = Illustrate({son, father}, options), own[] = {Illustrate({father}, options), Illustrate({son}, options)};
    ASSERT_EQ(group.Years.size(), 21u);
    EXPECT_EQ(std::pair(group.HolderInternalNo, group.Years[0].Age), std::pair(1, 40));
    for (size_t n = 0; n <= 20; ++n) {
        const YearRow first = n <= 15 ? own[0].Years[n] : YearRow();
        EXPECT_EQ(group.Years[n].AnnualPremium, first.AnnualPremium + own[1].Years[n].AnnualPremium) << n;
        EXPECT_EQ(group.Years[n].LicReturn, first.LicReturn + own[1].Years[n].LicReturn) << n;
    }
    EXPECT_EQ(group.Years[0].AnnualPremium, father.Premium + son.Premium);
    EXPECT_EQ(group.HolderYears.size(), 16u + 21u);

    const std::vector<YearRow> split = YearsByBeneficiary(group);    // Both are paid in the fifteenth year.
    ASSERT_EQ(split.size(), 22u);
    // Row 15 becomes two rows, so 21 turn into 22. The son's comes first with a fifth of 2'00'000,
    // then the father's with his maturity amount.
    EXPECT_EQ(std::pair(split[15].LicReturn, split[16].LicReturn), std::pair(Money(40'000), father.MaturityAmount));
    EXPECT_EQ(split[16].Date, split[15].Date);
}

}
}
