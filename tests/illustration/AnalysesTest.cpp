/*
 * Checks the analyses that Illustrate adds to a quotation: reinvested returns, loans, break-even,
 * yields, commission, back-dating, and early death, disability or illness. Each test builds policy
 * lines, mostly with Unpriced and Priced, passes them with the options that switch an analysis on,
 * and reads the resulting rows by year. Index 0 is the first year, so an event in year 5 stands in
 * row 4; where an older policy takes part, figures.Years begins with that policy and not at start.
 * Many expectations come from figures.Years or figures.Lines of the same run, so the tables have
 * to agree with each other. Amounts are grouped the Indian way: 1'67'090 is 167,090.
 */
#include "illustration/IllustrationTest.h"

namespace illustration {
namespace {

class Analyses : public IllustrationTest {};

TEST_F(Analyses, ReturnsGrowUntilTheEnd)
{
    const Line line = MoneyBack();
    // Three payouts of 40'000, after 5, 10 and 15 years, grow at 10 % until year 20: 40'000 *
    // 1.1^15 = 1'67'090, * 1.1^10 = 1'03'750 and * 1.1^5 = 64'420. The fourth row is the maturity,
    // which has no time left to grow.
    const Illustration figures = Illustrate({line}, {.IncludeTaxBenefit = true, .ReturnReinvestmentRate = 10, .ReturnsSec88 = true});
    ASSERT_EQ(figures.ReturnReinvestment.size(), 4u);
    EXPECT_EQ(figures.ReturnReinvestment[0].NetValue, Money(1'67'090));    // 40,000 for 15 years.
    EXPECT_EQ(figures.ReturnReinvestment[2].NetValue, Money(64'420));
    EXPECT_EQ(figures.GetTotalReturn(), 1'67'090 + 1'03'750 + 64'420 + line.MaturityAmount);
    // 12'000 is 30 % of the payout of 40'000. The 45'000 of the last row are 30 % of 1'50'000.
    EXPECT_EQ(figures.ReturnReinvestment[0].TaxSaved, Money(12'000));
    EXPECT_EQ(figures.ReturnReinvestment[3].TaxSaved, Money(45'000));
}

TEST_F(Analyses, LoansEarnTheDifferenceOfTheRatesAfterTax)
{
    const Illustration figures = Illustrate({Endowment()}, {.LoanReinvestmentRate = 14});
    // Index 9 is the tenth year. The loan available in it is the one invested on the date ten
    // years after the start, so the two indexes differ by one on purpose.
    const LineYear& before = figures.Lines[0].Years[9];
    const auto row = std::ranges::find(figures.LoanReinvestment, start.addYears(10), &LoanReinvestmentRow::Date);
    ASSERT_GT(before.TotalLoanAvailable, Money());
    ASSERT_NE(row, figures.LoanReinvestment.end());
    // Borrowed at the policy's rate and lent at 14 %, the loan earns the difference, of which 0.7
    // remains after 30 % tax. With a loan of 1'00'000 at 10 % that would be 4'000 before tax and
    // 2'800 after it.
    EXPECT_NEAR(row->NetGain.ToDouble(), Percent(before.TotalLoanAvailable, 14 - before.LoanInterestRate).ToDouble() * 0.7, 1.5);
    EXPECT_GT(figures.LoanReinvestment.back().NetGain, row->NetGain) << "the loan earns until the policy matures";
}

TEST_F(Analyses, BreakEvenNeverAsksTheHolderToPayAgain)
{
    const Line line = Endowment();
    const Illustration figures = Illustrate({line, line}, {.Survival = true, .SurvivalInterest = true, .Loan = true});
    ASSERT_EQ(figures.BreakEven.size(), 21u);
    // The first year in which the holder pays nothing himself. If there were none, find would
    // return the end, 21 rows on, and the next check would fail.
    const auto stop = std::ranges::find(figures.BreakEven, Money(), &BreakEvenRow::PaymentSelf);
    EXPECT_LT(stop - figures.BreakEven.begin(), 15);
    Money owed;
    for (auto row = stop; row != figures.BreakEven.end(); ++row) {
        EXPECT_EQ(row->PaymentSelf, Money());
        EXPECT_NEAR(row->InterestOnPrevLoan.ToDouble(), Percent(owed, figures.Lines[0].Years[0].LoanInterestRate).ToDouble(), 1);
        // Added after the check of the interest: a loan taken in a year costs interest from the
        // following year on. What is owed in the end, with the last interest, is taken from both
        // maturity amounts below.
        owed += row->LoanTaken;
    }
    EXPECT_EQ(figures.BreakEvenInvestment, line.MaturityAmount * 2 - owed - figures.BreakEven.back().InterestOnPrevLoan);
    // The table has 21 rows, so a start in year 22 leaves nothing to show.
    EXPECT_TRUE(Illustrate({line}, {.Loan = true, .BreakEvenFromYear = 22}).BreakEven.empty());
}

// The first payout, 40,000, goes into a purse that earns 10 % and pays the premiums of 14,011.
TEST_F(Analyses, ReturnsPayPremiumsAndEarnInterestUntilTheyAreUsedUp)
{
    const Line line = MoneyBack();
    ASSERT_EQ(line.Premium, 14'011);
    const struct {
        bool usesInterest;
        // The four values belong to rows 5 to 8. With interest: 25'989 + 2'599 - 14'011 leaves
        // 14'577, then with 1'458 it leaves 2'024, then with 202 there are 2'226, and the holder
        // adds 11'785. Without it the purse falls to 11'978, misses 2'033 in row 7 and is empty in
        // row 8, while the interest is handed out as surplus.
        std::array<int, 4> earned, paidBySelf, surplus;
    } cases[] = {{true, {0, 2'599, 1'458, 202}, {0, 0, 0, 11'785}, {}}, {false, {0, 2'599, 1'198, 0}, {0, 0, 2'033, 14'011}, {0, 2'599, 1'198, 0}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.usesInterest ? "with the interest" : "without the interest");
        const Illustration figures =
            Illustrate({line}, {.ExcludeServiceTax = true, .ReturnReinvestmentRate = 10, .Survival = true, .SurvivalInterest = c.usesInterest});
        ASSERT_EQ(figures.BreakEven.size(), 21u);
        EXPECT_EQ(figures.BreakEven[4].PaymentSelf, 14'011);
        // The payout less the premium of the same year, 40'000 - 14'011. A year later no payout
        // comes, so the saving is the bare premium, negative, though the purse pays it.
        EXPECT_EQ(figures.BreakEven[5].NetLicReturnSaving, 25'989);
        EXPECT_EQ(figures.BreakEven[6].NetLicReturnSaving, -14'011);
        for (size_t n = 0; n < 4; ++n) {
            const BreakEvenRow& row = figures.BreakEven[5 + n];
            EXPECT_EQ(row.InterestEarned, c.earned[n]) << n;
            EXPECT_EQ(row.PaymentSelf, c.paidBySelf[n]) << n;
            EXPECT_EQ(row.Surplus, c.surplus[n]) << n;
        }
    }
}

// From them comes the yield that is named below the analysis. It is that of the policies, whatever pays their premiums.
TEST_F(Analyses, WhatIsSavedAndPaidIsWhatThePolicyReturnsAndCosts)
{
    for (const auto& [returns, interest] : {std::pair{true, false}, {false, true}, {true, true}}) {
        const Illustration figures =
            Illustrate({MoneyBack(), Endowment()}, {.ReturnReinvestmentRate = 7, .Survival = returns, .SurvivalInterest = interest});
        // Money that the holder pays himself is left out of the saving, and subtracting it here
        // restores the plain result of the year. In row 8 of the test above he pays 11'785 and the
        // purse 2'226, which together make the premium of 14'011.
        for (size_t n = 0; n < figures.Years.size(); ++n)
            EXPECT_EQ(figures.BreakEven[n].NetLicReturnSaving - figures.BreakEven[n].PaymentSelf,
                      figures.Years[n].LicReturn - figures.Years[n].AnnualPremium)
                << returns << interest << n;
    }
}

TEST_F(Analyses, LoansComeFromEachLineByItsOwnYears)
{
    // Begins six years after the first policy, so row n of the table is year n - 6 of this line.
    const Line later = Priced(Unpriced(814, 36, 20, 20, 2'00'000, "Y", start.addYears(6)));
    const Illustration figures = Illustrate({Endowment(), later}, {.Loan = true});
    const auto first = std::ranges::find_if(figures.BreakEven, [](const BreakEvenRow& row) { return row.LoanTaken > 0; });
    ASSERT_NE(first, figures.BreakEven.end());
    const auto year = size_t(first - figures.BreakEven.begin());
    // Keeps year - 6 from falling below zero, which in size_t would become a huge index, and makes
    // sure that the second policy has run for some years.
    ASSERT_GT(year, 8u);
    EXPECT_EQ(first->LoanAvailable, figures.Lines[0].Years[year].TotalLoanAvailable + figures.Lines[1].Years[year - 6].TotalLoanAvailable);
}

TEST_F(Analyses, WhatAPayoutLeavesOfALoanIsStillOwed)
{
    const Illustration figures = Illustrate({MoneyBack(20'00'000)}, {.Survival = true, .Loan = true, .TakeLoanWhenAvailable = true});
    const LineRow& line = figures.Lines[0];
    ASSERT_EQ(figures.BreakEven.size(), 21u);
    bool isMoreThanAPayout = false;
    Money owed;
    for (size_t n = 0; n < 20; ++n) {
        const BreakEvenRow& row = figures.BreakEven[n];
        // Interest is charged on the debt as it stood before this year's payout and loan, so it is
        // computed before owed changes.
        const Money interest = RoundAmount(Percent(owed, line.Years[n].LoanInterestRate)), payout = line.Years[n].BenefitDue;
        EXPECT_EQ(row.InterestOnPrevLoan, interest) << n;
        // Remembers whether the case the test is about has come up at all. Without the check after
        // the loop, figures in which each payout cleared the debt would pass unnoticed.
        isMoreThanAPayout |= payout > 0 && owed + interest > payout;
        // A payout first meets debt and interest, and the rest stays owed: 5'00'000 with 50'000
        // interest less 4'00'000 leaves 1'50'000. In a year without payout the interest isn't
        // added to the debt.
        if (payout > 0) owed = std::max(owed + interest - payout, Money());
        owed += row.LoanTaken;
    }
    EXPECT_TRUE(isMoreThanAPayout);
}

// Once its premiums are paid, plan 845 pays 8 % of its sum a year. A loan for nearly all of them would cost more interest than that.
TEST_F(Analyses, NobodyOwesMoreThanHisPolicyIsWorth)
{
    // Premiums end after 15 years, and from then on 8 % of 3'00'000, 24'000 a year, goes to the
    // debt. No interest in the last row means that nothing was owed any more.
    const Illustration figures = Illustrate({Priced(Unpriced(845, 35, 65, 15, 3'00'000))}, {.Survival = true, .Loan = true});
    ASSERT_FALSE(figures.BreakEven.empty());
    EXPECT_EQ(figures.BreakEven.back().InterestOnPrevLoan, Money()) << "the benefits have repaid it";
    EXPECT_GT(figures.BreakEvenInvestment, figures.TotalReturn / 2);
}

TEST_F(Analyses, ASurrenderRepaysTheWholeLoan)
{
    Line line = Priced(Unpriced(845, 35, 65, 15, 3'00'000));
    // Starts at 51, when the 15 premiums from the age of 35 are paid. The loop counts in the line
    // itself, so each round quotes the same policy with another age of surrender.
    for (line.SurrenderAtAge = 51; line.SurrenderAtAge < 100; ++line.SurrenderAtAge) {
        const Illustration figures = Illustrate({line}, {.Survival = true, .Loan = true});
        // What came in must equal what went out: returns and own payments on one side, premiums,
        // interest and the final gain on the other. Loans are in neither sum, since they are
        // borrowed and repaid; a loan repaid in part would upset the balance. The tolerance of 20
        // is for the rounding of many years.
        Money paid = figures.TotalReturn, spent = figures.BreakEvenInvestment;
        for (const BreakEvenRow& year : figures.BreakEven) paid += year.PaymentSelf, spent += year.AnnualPremium + year.InterestOnPrevLoan;
        EXPECT_FALSE(figures.BreakEven.empty());
        EXPECT_NEAR(paid.ToDouble(), spent.ToDouble(), 20) << "surrendered at " << line.SurrenderAtAge;
    }
}

TEST_F(Analyses, ACompanyIsTaxedOnReturnsAndRelievedOnPremiums)
{
    const auto yield = [](Options options) {
        options.ExcludeServiceTax = true;
        return *Illustrate({Endowment()}, options).YieldWithoutTaxBenefit;
    };
    // At a slab of 50 % a premium of 100 costs the company 50 and a return of 200 leaves it 100.
    // Cash flows that all shrink by the same factor have the same yield.
    EXPECT_NEAR(yield({.KeyManMode = true, .CorporateIncomeTaxSlab = 50}).ToDouble(), yield({}).ToDouble(), 0.001);
}

TEST_F(Analyses, ADiseasePaysHalfTheSumAndThenATenthEachYear)
{
    const Line line = Priced(Unpriced(121, 30, 20, 20, 2'00'000));
    const Illustration figures = Illustrate({line}, {.PlanTables = true});
    ASSERT_EQ(figures.DiseaseYears.size(), 21u);
    // The diseases come in years 5, 10 and 15, rows 4, 9 and 14. The premium of that year is still
    // paid. Of the sum of 2'00'000, half is paid at once and 20'000 in each later row, and the
    // cover is lower by the half from the same row on.
    for (const auto& [scenario, disease] : {std::pair{0u, 4u}, {1u, 9u}, {2u, 14u}})
        for (size_t n = 0; n < 20; ++n) {
            const ScenarioRow::Case& then = figures.DiseaseYears[n].Cases[scenario];
            EXPECT_EQ(then.Premium, n <= disease ? line.Premium : 0) << disease << ' ' << n;
            EXPECT_EQ(then.Return, n == disease ? 1'00'000 : n > disease ? 20'000 : 0) << disease << ' ' << n;
            EXPECT_EQ(figures.Lines[0].Years[n].NormalRiskCover - then.RiskCover, n >= disease ? 1'00'000 : 0) << disease << ' ' << n;
        }
}

TEST_F(Analyses, OtherModesAndCommission)
{
    const Line line = Endowment(), quarterly = Priced(Unpriced(814, 30, 20, 20, 5'00'000, "Q"));
    const LineRow row = Illustrate({line}, {.OtherPremiums = true, .CommissionDetail = true}).Lines[0];
    EXPECT_EQ(row.OtherModes.at("Y").FirstYear, line.Premium + line.ServiceTax);
    EXPECT_EQ(row.OtherModes.at("Q").FirstYear, quarterly.Premium + quarterly.ServiceTax);
    // From the second year the tax is 2.25 % of the premium, so the first year's ServiceTax can't
    // be used here.
    EXPECT_EQ(row.OtherModes.at("Q").SecondYear, RoundAmount(quarterly.Premium * 1.0225));
    const auto share = [&](Money percent) { return RoundAmount(Percent(line.Premium, percent)); };
    EXPECT_EQ(row.Commission.Commission1YearPerc, Money(25));
    // 25 % in the first year with two fifths on top, 7.5 % in each of the next two years and 5 %
    // in the other 17 make up the 20 years. share rounds to an amount before it is multiplied.
    EXPECT_EQ(row.Commission.CommissionTotal, share(25) * 1.4 + share(7.5) * 2 + share(5) * 17);
    EXPECT_EQ(row.Commission.Commission2YearPerc, Money(7.5));
    EXPECT_EQ(row.Commission.CommissionRemainingYearPerc, Money(5));
    Line threeYears = line;
    threeYears.PremiumPayingTerm = 3;
    // With three premiums there is no year after the third, so the figure stays empty instead of
    // becoming 0 from a negative count.
    EXPECT_EQ(Illustrate({threeYears}, {.CommissionDetail = true}).Lines[0].Commission.CommissionRemainingYear, Figure());

    Line typed = quarterly;
    std::tie(typed.Premium, typed.ServiceTax) = std::tuple(2'500, 112.5);
    // Four instalments of 2'500 + 112.5 are 10'450 a year, and divided by 365 that is 28.6301 a
    // day. The figure must come from the typed premium, not from the tariff.
    EXPECT_EQ(Illustrate({typed}, {.OtherPremiums = true}).Lines[0].PerDayPremium, Money::FromText("28.6301"));

    Line dangerous = Unpriced(814, 30, 20, 20, 5'00'000);
    dangerous.ClassType = 2;
    dangerous = Priced(dangerous);
    const ModePremium yearly = Illustrate({dangerous}, {.OtherPremiums = true}).Lines[0].OtherModes.at("Y");
    EXPECT_EQ(yearly.FirstYear, dangerous.Premium + dangerous.ServiceTax);
    // Except for the class the policy equals the one from Endowment, so without the extra its
    // yearly premium must be the same.
    EXPECT_EQ(yearly.WithoutClassExtra, line.Premium + line.ServiceTax);

    const LineRow fund = Illustrate({UnitLinked("Y", 1'00'000)}, {.OtherPremiums = true}).Lines[0];
    // A quarter of the yearly 1'00'000, with no change for the mode and no tax added.
    EXPECT_EQ(fund.OtherModes.at("Q").FirstYear, Money(25'000));
}

TEST_F(Analyses, BackDatingToALowerAge)
{
    Line line = Unpriced(814, 30, 20, 20, 10'00'000);
    line.HolderBirthDate = {1980, 5, 10};    // He turned 41 by the nearer birthday in November.
    line = Priced(line);
    const BackDatingRow row = *Illustrate({line}, {.BackDating = true}).Lines[0].BackDating;
    Line earlier = line;
    // Quotes the policy again from the suggested date, so the new premium is checked against an
    // independent calculation. The saving is the difference over 20 premiums less the interest for
    // the time dated back.
    earlier.DOC = row.SuggestedDOC;
    EXPECT_EQ(earlier.Age(), 40);
    EXPECT_EQ(row.NewPremium, Priced(earlier).Premium);
    EXPECT_EQ(row.BackDatingSaving, (line.Premium - *row.NewPremium) * 20 - *row.BackDatingInterest);
    EXPECT_TRUE(row.IsRecommended());
}

TEST_F(Analyses, BackDatingSuggestsNothingByAnAssumedBirthday)
{
    Put(**db, "Member", {{"MemberInternalNo", 7}, {"Name", "Ramesh"}, {"PrintName", "Ramesh"}, {"AssumedBirthDate", QDate(1980, 5, 10)}});
    Line line = Unpriced(814, 30, 20, 20, 10'00'000);
    line.HolderBirthDate = {1980, 5, 10};
    line = Priced(line);
    // Links the line to the member whose birthday is merely assumed. Once BirthDate is filled from
    // the same date, the identical line gets its suggestion.
    line.HolderInternalNo = 7;
    EXPECT_FALSE(Illustrate({line}, {.BackDating = true}).Lines[0].BackDating);
    (*db)->Run("update Member set BirthDate = AssumedBirthDate");
    EXPECT_TRUE(Illustrate({line}, {.BackDating = true}).Lines[0].BackDating);
}

// A year younger, a child would have to pay for a year more.
TEST_F(Analyses, BackDatingSuggestsNoPolicyThatIsNotSold)
{
    Line line = Unpriced(834, 5, 20, 15, 5'00'000);
    line.HolderBirthDate = {2015, 9, 5};
    const BackDatingRow row = *Illustrate({Priced(line)}, {.BackDating = true}).Lines[0].BackDating;
    // The analysis does return a row here, but one that keeps the present date and saves nothing.
    // Without a rate to compare, as in the next test, there is no row at all.
    EXPECT_EQ(row.SuggestedDOC, line.DOC);
    EXPECT_EQ(row.BackDatingSaving, Money());
}

TEST_F(Analyses, BackDatingComparesNothingWithoutTodaysRate)
{
    Line line = Endowment();
    line.Term = line.PremiumPayingTerm = 40;    // The tariff ends at 35 years. The premium was typed.
    EXPECT_FALSE(Illustrate({line}, {.BackDating = true}).Lines[0].BackDating);
}

// On an earlier date he was 17 and could have none, so paying less is no saving.
TEST_F(Analyses, BackDatingTakesNoAccidentCoverAway)
{
    for (const bool isCovered : {true, false}) {
        // Born on 31 December 2001, he turns 18 on the very day the policy begins, so a date even
        // one day earlier finds him 17.
        Line line = Unpriced(845, 18, 82, 30, 5'00'000, "Y", QDate(2019, 12, 31));
        line.HolderBirthDate = line.ProposerBirthDate = {2001, 12, 31};
        lines::SetSum(line, 5'00'000);
        ASSERT_EQ(line.AccidentAmount, 5'00'000);
        // With no accident cover to lose, the cheaper earlier date may be suggested again, so the
        // same policy has to give another date.
        if (!isCovered) line.AccidentAmount = 0;
        const BackDatingRow row = *Illustrate({Priced(line)}, {.BackDating = true}).Lines[0].BackDating;
        EXPECT_EQ(row.SuggestedDOC == line.DOC, isCovered);
    }
}

TEST_F(Analyses, EarlyDeathStopsPremiumsAndPaysTheCover)
{
    const Line later = Priced(Unpriced(814, 36, 20, 20, 2'00'000, "Y", start.addYears(6)));
    const Illustration figures = Illustrate({Endowment(), later}, {.EarlyDeathYears = {5, 10}, .EarlyDeath = true});
    ASSERT_EQ(figures.EarlyDeath.size(), 10u);
    for (size_t n = 0; n < 10; ++n)
        for (const auto& [scenario, death] : {std::pair{0u, 5u}, {1u, 10u}}) {
            const ScenarioRow::Case& then = figures.EarlyDeath[n].Cases[scenario];
            // Death in year 5 leaves premiums in rows 0 to 4 and pays the cover in row 4. The
            // second policy begins in row 6, so it counts in the scenario of year 10 but not in
            // that of year 5.
            EXPECT_EQ(then.Premium, n < death ? figures.Years[n].AnnualPremium : 0) << "death after " << death << ", year " << n;
            EXPECT_EQ(then.Return, n + 1 == death ? figures.Years[n].NormalRiskCover : 0) << "death after " << death << ", year " << n;
        }
    const Line withIncome = Priced(Unpriced(833, 30, 20, 17, 3'00'000));
    const std::vector<ScenarioRow> years = Illustrate({withIncome}, {.EarlyDeathYears = {5}, .EarlyDeath = true}).EarlyDeath;
    ASSERT_GT(years.size(), 7u);
    // The table goes on after the death when a plan pays an income to the family: row 7 lies three
    // years behind row 4 and still brings a tenth of 3'00'000.
    EXPECT_EQ(years[7].Cases[0].Return, 30'000) << "the family has a tenth of the sum each year";
}

// Premiums of one year: from the third year on the fund is held, and earns 4 % a year.
TEST_F(Analyses, HeirsGetWhatADiscontinuedFundIsWorth)
{
    Line line = UnitLinked();
    line.StopPremiumPayment = 1;
    for (const int death : {2, 3, 4, 5}) {
        const Illustration figures = Illustrate({line}, {.EarlyDeathYears = {death}, .EarlyDeath = true});
        // The table ends with the year of the death, so its last row is the one in which the heirs
        // are paid.
        ASSERT_EQ(figures.EarlyDeath.size(), size_t(death));
        EXPECT_EQ(figures.EarlyDeath.back().Cases[0].Return, figures.Years[size_t(death - 1)].NormalRiskCover) << "in year " << death;
    }
}

TEST_F(Analyses, ADeathTakesNothingFromAPolicyThatHasMatured)
{
    for (const Line& matured : {Priced(Unpriced(814, 30, 12, 12, 3'00'000)), Priced(Unpriced(833, 30, 13, 10, 3'00'000)), UnitLinked()}) {
        const auto term = size_t(matured.Term);
        // Death in the year after the term puts it in row Term, where the maturity falls due as
        // well. That row must hold the maturity amount and the cover of what still runs, with no
        // second claim on the matured policy.
        const Illustration figures = Illustrate({matured, Endowment()}, {.EarlyDeathYears = {matured.Term + 1}, .EarlyDeath = true});
        EXPECT_EQ(figures.EarlyDeath[term].Cases[0].Return, matured.MaturityAmount + figures.Years[term].NormalRiskCover) << matured.PlanInternalNo;
    }
}

// Whoever has died or is disabled: they come on their days.
TEST_F(Analyses, InstalmentsOfAMaturityStayInstalmentsInMisfortune)
{
    Line matures = Priced(Unpriced(814, 30, 12, 12, 3'00'000));
    matures.InstallmentPeriod = 5;
    const Illustration figures =
        Illustrate({matures, Endowment()},
                   {.MaturityInstallment = true, .EarlyDeathYears = {14}, .DisabilityPeriod = 3, .EarlyDeath = true, .Disability = true});
    ASSERT_GT(std::min(figures.EarlyDeath.size(), figures.Disability.size()), 16u);
    // Five instalments fill rows 12 to 16. The death of year 14 adds its claim in row 13 alone.
    // The disability of year 3 has paid its ten tenths in rows 2 to 11, so here the instalments
    // stand by themselves.
    for (size_t n = 12; n < 17; ++n) {
        const Money instalment = figures.Years[n].LicReturn, claim = n == 13 ? figures.Years[n].NormalRiskCover : Money();
        EXPECT_EQ(instalment, *figures.Lines[0].MaturityInstallment);
        EXPECT_EQ(figures.EarlyDeath[n].Cases[0].Return, instalment + claim) << n;
        EXPECT_EQ(figures.Disability[n].LicReturn, instalment) << n;
    }
}

// Plan 90 pays nothing on death, but all at its maturity.
TEST_F(Analyses, AnEarlyDeathPaysWhatAnOldPolicyCovers)
{
    for (const int plan : {14, 90}) {
        Line old = Priced(Unpriced(plan, 30, 20, 20, 2'00'000, "Y", start.addYears(-10)));
        old.IsPrevious = true;
        const Illustration figures = Illustrate({old, Endowment()}, {.EarlyDeathYears = {5}, .EarlyDeath = true});
        Money paid;
        for (const ScenarioRow& row : figures.EarlyDeath) paid += row.Cases[0].Return;
        // The old policy began ten years before the presentation, so its fifth year from now is
        // row 14. Adding up the whole column also catches money booked in a wrong year, such as a
        // maturity after the death.
        EXPECT_EQ(paid, figures.Years[14].NormalRiskCover) << plan;
    }
}

// At the age of 0, with a single premium that is worth something from the beginning.
TEST_F(Analyses, AnEarlyDeathPaysWhatAnInfantsPolicyCovers)
{
    const Line infants = Priced(Unpriced(48, 0, 15, 1, 5'00'000, "P"));
    const Illustration figures = Illustrate({infants, Endowment()}, {.EarlyDeathYears = {1}, .EarlyDeath = true});
    // A death in the first year is the lowest index there is, and at() throws if the table should
    // come out empty.
    EXPECT_EQ(figures.EarlyDeath.at(0).Cases[0].Return, figures.Years[0].NormalRiskCover);
}

// Plan 168 pays the sum on death, and all else on its days as if the holder were alive.
TEST_F(Analyses, ADeathPutsOffNoLaterBenefit)
{
    Line old = Priced(Unpriced(168, 30, 20, 20, 2'00'000, "Y", start.addYears(-10)));
    old.IsPrevious = true;
    const Illustration figures = Illustrate({old, Endowment()}, {.EarlyDeathYears = {5}, .EarlyDeath = true});
    const std::vector<LineYear>& alive = figures.Lines[0].Years;
    // Makes sure that a benefit does fall due after the death in row 14. If it didn't, the loop
    // below would compare zeros.
    EXPECT_GT(alive.at(17).BenefitDue, 0);
    ASSERT_EQ(figures.EarlyDeath.size(), 21u);
    for (size_t year = 15; year <= 20; ++year) EXPECT_EQ(figures.EarlyDeath[year].Cases[0].Return, alive.at(year).BenefitDue) << year;
}

TEST_F(Analyses, ABenefitOfTheDayOnWhichTheYearOfDeathBeginsWasPaid)
{
    const Illustration figures = Illustrate({MoneyBack()}, {.EarlyDeathYears = {6, 11, 16}, .EarlyDeath = true});
    // Deaths in years 6, 11 and 16 stand in rows 5, 10 and 15, the same rows as the benefits. Such
    // a row pays both, 40'000 and the cover, and the rows before it keep the earlier benefits.
    for (const auto& [scenario, death] : {std::pair{0u, 5u}, {1u, 10u}, {2u, 15u}})
        for (size_t n = 0; n <= death; ++n) {
            const Money benefit = n == 5 || n == 10 || n == 15 ? 40'000 : 0;
            EXPECT_EQ(figures.EarlyDeath[n].Cases[scenario].Return, benefit + (n == death ? figures.Years[n].NormalRiskCover : 0)) << n;
        }
}

TEST_F(Analyses, ABenefitThatWasPutOffIsPaidWithTheLastPayment)
{
    const Line drawn = Priced(Unpriced(832, 5, 20, 20, 5'00'000));
    Line later = drawn;
    later.SBPostpones = {{drawn.DOC.addYears(13), 13, 4}};
    // The benefit of 1'00'000 was due after 13 years. Death in year 16 and surrender at 20, that
    // is 5 + 15, both settle it after 15 years: 24 months at 0.45 % are 10.8 %, or 10'800.
    const Money interest = Percent(1'00'000, 24 * 0.45);    // of two years
    const auto heirsGet = [](const Line& line) {
        Money total;
        // Sums all rows, since putting the benefit off moves it to another row and a comparison
        // row by row would differ.
        for (const ScenarioRow& year : Illustrate({line}, {.EarlyDeathYears = {16}, .EarlyDeath = true}).EarlyDeath) total += year.Cases[0].Return;
        return total;
    };
    EXPECT_EQ(heirsGet(later), heirsGet(drawn) + interest);
    const auto surrendered = [](Line line) {
        line.SurrenderAtAge = 20;
        return Illustrate({line}, {}).TotalReturn;
    };
    EXPECT_EQ(surrendered(later), surrendered(drawn) + interest);
}

// The accident sum has been paid by then.
TEST_F(Analyses, ADisabilityChangesNoPension)
{
    for (const QString mode : {"Y", "M"}) {
        Line line = Unpriced(818, 40, 15, 15, 5'00'000);
        line.AnnuityMode = mode;
        line.AnnuityOptionInternalNo = 158;
        const Illustration figures = Illustrate({Priced(line)}, {.DisabilityPeriod = 2, .Disability = true});
        ASSERT_GT(figures.Disability.size(), 20u);
        EXPECT_EQ(figures.Disability.back().LicReturn, figures.Years.back().LicReturn) << "its price";
        EXPECT_EQ(figures.Disability.back().NormalRiskCover, figures.Years.back().NormalRiskCover);
        // A disability in year 2 pays its tenths in rows 1 to 10. Rows 12 to 19 cover the last
        // years of the term and the first of the pension, which has to be the same with and
        // without it.
        for (size_t n = 12; n < 20; ++n) EXPECT_EQ(figures.Disability[n].LicReturn, figures.Years[n].LicReturn) << qPrintable(mode) << n;
    }
}

TEST_F(Analyses, ADisabilityTakesNoCoverForLife)
{
    const Illustration figures = Illustrate({Priced(Unpriced(815, 30, 20, 20, 5'00'000))}, {.DisabilityPeriod = 3, .Disability = true});
    ASSERT_EQ(figures.Disability.size(), figures.Years.size());
    // Row 21 lies beyond the term of 20 years, when this plan still covers the holder; the
    // disability must not end that cover with the term.
    EXPECT_EQ(figures.Disability[21].NormalRiskCover, 5'00'000);
    EXPECT_EQ(figures.Disability.back().LicReturn, 5'00'000);
}

TEST_F(Analyses, ADisabilityAddsNothingToWhatHasMatured)
{
    const Line matured = Priced(Unpriced(814, 30, 12, 12, 5'00'000)), running = Priced(Unpriced(814, 30, 35, 35, 5'00'000));
    const Illustration figures = Illustrate({matured, running}, {.DisabilityPeriod = 17, .Disability = true});
    // The accident comes in year 17, row 16, and the rows before it must equal the healthy ones,
    // the maturity in row 12 included. Afterwards a tenth comes from the running policy alone;
    // with the matured one it would be 1'00'000.
    for (size_t n = 0; n < 16; ++n) EXPECT_EQ(figures.Disability[n].LicReturn, figures.Years[n].LicReturn) << n;
    EXPECT_EQ(figures.Disability[16].LicReturn, 50'000) << "a tenth of the accident sum";
}

TEST_F(Analyses, OneAccidentDisablesForLinesOfAllYears)
{
    const Line first = Priced(Unpriced(814, 30, 30, 30, 5'00'000)), second = Priced(Unpriced(814, 32, 30, 30, 2'00'000, "Y", start.addYears(2)));
    // In year 2 just the first policy runs and pays 50'000. The second begins with the third year
    // and is covered from then on, which adds 20'000. The year counts from the presentation, not
    // from the start of each policy.
    for (const auto& [year, paid] : {std::pair(2, 50'000), {3, 70'000}, {5, 70'000}}) {    // A tenth of the accident sums.
        const Illustration figures = Illustrate({first, second}, {.DisabilityPeriod = year, .Disability = true});
        EXPECT_EQ(figures.Disability[size_t(year - 1)].LicReturn, paid) << year;
    }
}

// The accident cover ends with the premiums.
TEST_F(Analyses, ADisabilityKnowsWhenPremiumsStop)
{
    Line line = Priced(Unpriced(845, 30, 70, 20, 5'00'000));
    line.StopPremiumPayment = 8;
    // Premiums stop after eight years and the accident cover with them, so a disability in year 12
    // has nothing to show.
    EXPECT_TRUE(Illustrate({line}, {.DisabilityPeriod = 12, .Disability = true}).Disability.empty());
    const Illustration figures = Illustrate({line}, {.DisabilityPeriod = 5, .Disability = true});
    ASSERT_GT(figures.Disability.size(), 69u);
    for (size_t n = 0; n < 70; ++n) {
        const YearRow &disabled = figures.Disability[n], &healthy = figures.Years[n];
        // The ten tenths run through rows 4 to 13. They go on after premiums stop at row 8,
        // because the accident happened while the cover was in force.
        EXPECT_EQ(disabled.LicReturn, healthy.LicReturn + (n >= 4 && n < 14 ? line.AccidentAmount / 10 : Money())) << n;
        EXPECT_EQ(disabled.NormalRiskCover, healthy.NormalRiskCover) << n;
        EXPECT_GE(disabled.AccidentRiskCover, disabled.NormalRiskCover) << n;
        // Rows 5 to 7 lie between the accident and the end of the premiums, where the disabled
        // holder's premium may differ from the healthy one's. Elsewhere the two must agree.
        if (n < 5 || n >= 8) {
            EXPECT_EQ(disabled.AnnualPremium, healthy.AnnualPremium) << n;
        }
    }
}

TEST_F(Analyses, ADisabilityChangesNothingWithoutAccidentCover)
{
    const Line cover = Priced(Unpriced(822, 30, 20, 20, 10'00'000));
    const Illustration both = Illustrate({Endowment(), cover}, {.DisabilityPeriod = 10, .Disability = true});
    // The policy without accident cover still counts with premium and risk cover in the joint
    // table. By itself it gives no table at all.
    EXPECT_EQ(both.Disability[0].AnnualPremium, both.Years[0].AnnualPremium);
    EXPECT_EQ(both.Disability[0].NormalRiskCover, both.Years[0].NormalRiskCover);
    EXPECT_TRUE(Illustrate({cover}, {.DisabilityPeriod = 10, .Disability = true}).Disability.empty());
}

// The client compares the tables with what he is quoted. Where the tariff has no rate, the agent types the premium.
TEST_F(Analyses, TablesOfMisfortuneHaveThePremiumsOfTheQuotation)
{
    Line extra = Unpriced(814, 30, 20, 20, 5'00'000, "H");
    extra.ExtraPremium = 500;
    Line typed = Unpriced(814, 30, 20, 20, 5'00'000);
    // Without a birth date here, and without the sex further down, no rate can be looked up, so
    // the typed premium is the one to use. These two lines are therefore passed on without Priced.
    typed.HolderBirthDate = {};
    typed.Premium = 25'000;
    Line illness = Unpriced(905, 30, 20, 20, 10'00'000);
    illness.CancerCoverOption = 1;
    illness.HolderSex = "M";
    Line typedIllness = illness;
    typedIllness.HolderSex = "";
    typedIllness.Premium = 4'000;
    for (const Line& line : {Priced(extra), typed, Priced(illness), typedIllness})
        for (const bool withoutTax : {false, true}) {
            const Illustration figures = Illustrate(
                {line}, {.ExcludeServiceTax = withoutTax, .EarlyDeathYears = {5}, .DisabilityPeriod = 5, .Disability = true, .PlanTables = true});
            SCOPED_TRACE(testing::Message() << line.PlanInternalNo << ' ' << line.Premium.ToText().toStdString() << withoutTax);
            const bool isIllness = line.PlanInternalNo == 905;
            ASSERT_GT(isIllness ? figures.IllnessStages.size() : figures.Disability.size(), 5u);
            // The misfortune is set to year 5, so these are the years up to and including it,
            // whose premiums are owed as quoted, with or without tax.
            for (size_t n = 0; n < 5; ++n)
                EXPECT_EQ(isIllness ? figures.IllnessStages[n].Cases[1].Premium : figures.Disability[n].AnnualPremium, figures.Years[n].AnnualPremium)
                    << n;
        }
}

TEST_F(Analyses, ACancerIsFoundDuringThePresentationAndPaysDuringTheTerm)
{
    const auto cover = [](QDate doc) {
        Line line = Unpriced(905, 40, 10, 10, 10'00'000, "Y", doc);
        line.HolderSex = "M";
        line.CancerCoverOption = 1;
        line.IsPrevious = doc < start;
        return Priced(line);
    };
    const struct {
        QDate begun;
        int foundIn;
        bool pays;
    } cases[]{{start, 6, true}, {start, 16, false}, {start.addYears(-3), 6, true}, {start.addYears(-5), 6, false}};
    for (const auto& [begun, foundIn, pays] : cases) {
        const Line line = cover(begun);
        const Illustration figures = Illustrate({line, Endowment()}, {.EarlyDeathYears = {foundIn}, .PlanTables = true});
        SCOPED_TRACE(testing::Message() << foundIn << " of " << begun.year());
        for (const size_t stage : {0, 1}) {
            int premiums = 0;
            Money returns;
            for (const ScenarioRow& row : figures.IllnessStages) {
                premiums += row.Cases[stage].Premium > 0;
                returns += row.Cases[stage].Return;
                // Payments may not come before the year in which the illness is found, also for a
                // policy that has run for years.
                EXPECT_TRUE(row.Cases[stage].Return == 0 || row.Date > start.addYears(foundIn - 1));
            }
            EXPECT_EQ(returns > 0, pays) << stage;
            // An illness that pays also ends the premiums early, so fewer than ten are counted;
            // otherwise all ten fall due.
            EXPECT_EQ(premiums < 10, pays) << stage;
        }
    }

    QStringList paidIn;    // A quarter of each sum, on one day.
    for (const int foundIn : {1, 4})
        for (const ScenarioRow& row :
             Illustrate({cover(start), cover(start.addYears(2))}, {.EarlyDeathYears = {foundIn}, .PlanTables = true}).IllnessStages)
            if (row.Cases[0].Return > 0) paidIn << QString("%1 %2").arg(row.Date.year() - start.year()).arg(row.Cases[0].Return.ToText());
    // Found in year 1, it meets the first policy alone: a quarter of 10'00'000. By year 4 the
    // second has begun as well, and both quarters are paid on the same day.
    EXPECT_EQ(paidIn.join(", "), "1 250000, 4 500000");
}

TEST_F(Analyses, NobodyDiesBeforeThePresentation)
{
    Line earlier = Priced(Unpriced(814, 25, 20, 20, 2'00'000, "Y", start.addYears(-5)));
    earlier.IsPrevious = true;
    const Illustration figures = Illustrate({earlier, Endowment()}, {.EarlyDeathYears = {3}, .EarlyDeath = true});
    // Year 3 is counted from the presentation, so the last row begins two years after it. In
    // figures.Years, which starts five years earlier, that is row 7.
    EXPECT_EQ(figures.EarlyDeath.back().Date, start.addYears(2));
    EXPECT_EQ(figures.EarlyDeath.back().Cases[0].Return, figures.Years[7].NormalRiskCover);
}

// The cover of plan 833 shrinks each year.
TEST_F(Analyses, TheMostCoverIsThatOfYearsToCome)
{
    Line earlier = Priced(Unpriced(833, 30, 20, 17, 10'00'000, "Y", start.addYears(-8)));
    earlier.IsPrevious = true;
    const Illustration figures = Illustrate({earlier, Endowment(1'00'000)}, {});
    EXPECT_LT(figures.Years[8].NormalRiskCover, figures.Years[0].NormalRiskCover);
    // Row 0 has the highest cover but lies eight years back. The most that is still to come is in
    // row 8, the first year of the presentation. The check before makes sure that the two differ.
    EXPECT_EQ(figures.MaxNormalRiskCover, figures.Years[8].NormalRiskCover);
}

TEST_F(Analyses, NothingIsBorrowedOrInvestedBeforeThePresentation)
{
    Line earlier = Priced(Unpriced(820, 25, 20, 15, 10'00'000, "Y", start.addYears(-8)));
    earlier.IsPrevious = true;
    const Illustration figures = Illustrate({earlier, Endowment()}, {.ReturnReinvestmentRate = 7,
                                                                     .LoanReinvestmentRate = 12,
                                                                     .Survival = true,
                                                                     .SurvivalInterest = true,
                                                                     .Loan = true,
                                                                     .TakeLoanWhenAvailable = true});
    ASSERT_FALSE(figures.BreakEven.empty());
    EXPECT_EQ(figures.BreakEven.front().Date, start);
    EXPECT_EQ(figures.LoanReinvestment.front().Date, start);
    // The policy began eight years ago, so its benefit after 5 years is past and the next, after
    // 10, comes in two years.
    EXPECT_EQ(figures.ReturnReinvestment.front().Date, start.addYears(2)) << "an earlier benefit has been paid out";
    Money inHand;
    for (const ReturnReinvestmentRow& row : figures.ReturnReinvestment) inHand += row.NetValue;
    EXPECT_EQ(figures.GetTotalReturn(), inHand) << "so it isn't in hand in the end";
}

TEST_F(Analyses, ChosenOptionOfAChildsPlanIsItsOwnTable)
{
    Line line = Unpriced(834, 5, 20, 15, 3'00'000);
    line.SurvivalBenefitOption = 3;
    const Illustration figures = Illustrate({Priced(line)}, {.PlanTables = true});
    ASSERT_EQ(figures.PlanOptions.size(), 21u);
    // Case n holds option n + 1, so the chosen option 3 is case 2, and its yield must be that of
    // the quotation itself.
    EXPECT_EQ(YieldOf(figures.PlanOptions, 2), figures.YieldWithoutTaxBenefit);
    EXPECT_EQ(figures.PlanOptions[15].Cases[0].Return, Money());
    // 15 % of 3'00'000. In the same year the first option pays nothing, so the cases are told
    // apart and don't repeat the chosen one.
    EXPECT_EQ(figures.PlanOptions[15].Cases[3].Return, Money(45'000));
}

}
}
