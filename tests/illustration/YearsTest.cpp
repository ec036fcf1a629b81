/*
 * Illustrates mostly one policy at a time and compares its yearly rows with amounts computed here
 * from rates, sums and dates. A test typically builds a line with Unpriced or from a sample, has
 * it priced, and then sets choices such as a surrender, a withdrawal or a stop of premiums before
 * it calls Illustrate. Rows are counted from zero at the start of the policy, so a line that runs
 * its full term of n years has n + 1 of them, and the last one holds the maturity. Yields are
 * checked by discounting the yearly flows to zero.
 */
#include "core/Modes.h"
#include "fixtures/EveryLine.h"
#include "illustration/IllustrationTest.h"
#include "lines/Riders.h"
#include <cmath>

// The years of single lines, each worked out here from the plan's terms and not by its rules.
namespace illustration {
namespace {

class Years : public IllustrationTest {};

// The tax on premiums is 4.5 % in the first year and 2.25 % later, until it was abolished in September 2025.
Money WithTax(Money premium, int year) { return premium + RoundAmount(Percent(premium, year == 0 ? 4.5 : year < 5 ? 2.25 : 0)); }

TEST_F(Years, AnEndowmentGrowsByItsBonusUntilItMatures)
{
    Line line = Priced(Unpriced(814, 30, 12, 12, 5'00'000));    // Too short for a final bonus.
    line.BonusRate = 40;
    const Illustration figures = Illustrate({line}, {.IncludeTaxBenefit = true});
    ASSERT_EQ(figures.Years.size(), 13u);
    std::vector<Money> flows, flowsWithTaxSaved;
    Money lent;
    for (int n = 0; n <= 12; ++n) {
        SCOPED_TRACE(n);
        const YearRow& year = figures.Years[size_t(n)];
        const Money paid = n < 12 ? WithTax(line.Premium, n) : 0, saved = n < 12 ? RoundAmount(line.Premium * 0.3) : 0;
        // A bonus of 40 for each thousand adds 20'000 a year to 5'00'000, so the cover is 5'20'000
        // in row 0 and 7'40'000 in row 11. Row 12 covers nothing and pays that last amount.
        const Money cover = n < 12 ? 5'00'000 + 20'000 * (n + 1) : 0, received = n == 12 ? 7'40'000 : 0;
        EXPECT_EQ(std::pair(year.Date, year.Age), std::pair(start.addYears(n), 30 + n));
        EXPECT_EQ(year.AnnualPremium, paid);
        EXPECT_EQ(year.TaxSaved, saved);
        EXPECT_EQ(year.NormalRiskCover, cover);
        EXPECT_EQ(year.AccidentRiskCover, n < 12 ? cover + 5'00'000 : 0);
        EXPECT_EQ(year.LicReturn, received);
        if (n < 12) {
            EXPECT_EQ(year.SurrenderValue > 0, n >= 2);
        }    // From the third premium on.
        EXPECT_LE(year.TotalLoanAvailable, year.SurrenderValue);
        lent += year.NewLoanAvailable;
        if (n < 12) {
            EXPECT_EQ(year.TotalLoanAvailable, lent);
        }
        flows.push_back(received - paid);
        flowsWithTaxSaved.push_back(received - paid + saved);
    }
    // The yield is the rate at which premiums and returns discount to nothing. Three rupees are
    // left for rounding.
    EXPECT_NEAR(Discounted(flows, *figures.YieldWithoutTaxBenefit), 0, 3);
    EXPECT_NEAR(Discounted(flowsWithTaxSaved, *figures.YieldWithTaxBenefit), 0, 3);
    ASSERT_EQ(figures.MaturityBreakup.size(), 2u);
    EXPECT_EQ(figures.MaturityBreakup[0].Amount, Money(5'00'000));
    EXPECT_EQ(figures.MaturityBreakup[1].Amount, Money(2'40'000));
}

// Whoever is too old to be insured any more costs nothing any more.
TEST_F(Years, ThePremiumOfAHealthPlanEndsForEachMemberWithHisCover)
{
    Line line = Unpriced(904, 35, 45, 45, 2'00'000);
    line.HolderInternalNo = 7;
    const auto life = [](int key, const char* relationship, QDate born, Money sum) {
        return plans::THolderDetail{.HolderInternalNo = key, .BirthDate = born, .Relationship = relationship, .SumAssured = sum, .Sex = "M"};
    };
    // The child is 15 and the mother 70 at the start, both a month past the birthday, so in year
    // 10 they are 25 and 80. The holder comes first, which the resize below relies on to keep him
    // alone.
    line.Members = {life(7, "P", line.HolderBirthDate, 2'00'000), life(8, "C", start.addYears(-15).addDays(-30), 1'00'000),
                    life(9, "L", start.addYears(-70).addDays(-30), 1'00'000)};
    line = Priced(line);
    const Illustration figures = Illustrate({line}, {.ExcludeServiceTax = true});
    const auto costs = [&](int year) { return figures.Years[size_t(year)].AnnualPremium; };
    EXPECT_GT(costs(9), costs(10)) << "the child is 25 and the mother 80";
    EXPECT_EQ(costs(10), costs(44));
    line.ExtraPremium = 500;
    EXPECT_EQ(Illustrate({Priced(line)}, {.ExcludeServiceTax = true}).Years[44].AnnualPremium, costs(44) + 500);
    line.ExtraPremium = 0;
    line.Members.resize(1);
    EXPECT_EQ(costs(44), Priced(line).Premium);
}

TEST_F(Years, MoneyBackAndChildPayInParts)
{
    const Line child = Priced(Unpriced(832, 10, 15, 15, 2'00'000));
    // A fifth of the sum every five years, or at the ages of 18, 20 and 22; the quotation's maturity amount at the end.
    for (const auto& [line, payouts] : {std::pair{MoneyBack(), QList{5, 10, 15}}, {child, {8, 10, 12}}}) {
        const Illustration figures = Illustrate({line}, {});
        ASSERT_EQ(int(figures.Years.size()), line.Term + 1);
        for (int n = 0; n <= line.Term; ++n) {
            SCOPED_TRACE(testing::Message() << line.PlanInternalNo << " year " << n);
            const YearRow& year = figures.Years[size_t(n)];
            // The end of the term is tested first, since the maturity amount is all that is
            // expected there. 40'000 is a fifth of 2'00'000. The child is 10, so the ages of 18,
            // 20 and 22 are its years 8, 10 and 12.
            EXPECT_EQ(year.LicReturn, n == line.Term ? line.MaturityAmount : payouts.contains(n) ? 40'000 : 0);
            EXPECT_EQ(year.AnnualPremium, n < line.PremiumPayingTerm ? WithTax(line.Premium, n) : 0);
            EXPECT_EQ(year.TaxSaved, Money());
            if (n < 10 && line.PlanInternalNo == 820) {
                // 125 % of the sum is 2'50'000, and the bonus rate counts for each of the 200
                // thousands of the sum, once for every year begun.
                EXPECT_EQ(year.NormalRiskCover, 2'50'000 + line.BonusRate * 200 * (n + 1));
            }
        }
    }
}

// It begins when the insurer has held the fund for its time, long before the day for which the pension was planned.
TEST_F(Years, APensionWhosePremiumsStopYieldsWhatItsInstalmentsBring)
{
    Line line{*sample::LineOf(*plans::FindPlan(803), start)};
    for (const int paidYears : {2, 7}) {
        line.StopPremiumPayment = paidYears;
        const Figure yield = Illustrate({line}, {}).YieldWithoutTaxBenefit;
        EXPECT_GT(yield.value_or(0), 0);
        // The setting must make no difference once premiums have stopped, as the instalments alone
        // decide the yield.
        EXPECT_EQ(yield, Illustrate({line}, {.NCOForYield = false}).YieldWithoutTaxBenefit);
    }
}

TEST_F(Years, PensionPaysItsInstalmentsAndThenItsPrice)
{
    for (const QDate begin : {start, QDate(2021, 1, 31)}) {    // Short months move the instalments of the second one.
        SCOPED_TRACE(begin.toString().toStdString());
        Line line = Unpriced(842, 62, 10, 1, 6'00'000, "P", begin);
        line.AnnuityMode = "M";
        line = Priced(line);
        const Illustration figures = Illustrate({line}, {.ExcludeServiceTax = true, .NCOForYield = false});
        std::vector<Money> returns(11, 12 * 4'000);    // 8 % of the price a year, from a month after the start.
        // The first instalment comes a month after the start, which leaves 11 for row 0; nine full
        // years follow, and the 120th falls on the last day together with the price.
        returns.front() = 11 * 4'000;
        returns.back() = 4'000 + 6'00'000;
        EXPECT_EQ(ColumnOf(figures.Years, &YearRow::LicReturn), returns);
        EXPECT_EQ(figures.TotalPremiumPaid, Money(6'00'000));
        returns.front() -= 6'00'000;
        EXPECT_NEAR(Discounted(returns, *figures.YieldWithoutTaxBenefit), 0, 5);
        EXPECT_EQ(Illustrate({line}, {.ExcludeServiceTax = true}).YieldWithoutTaxBenefit, figures.YieldWithoutTaxBenefit)
            << "no amount at vesting takes the place of the instalments";
    }
}

// Also in the year in which its holder comes nearer to 100.
TEST_F(Years, ARisingPensionRisesUntilItsLastYear)
{
    Line line = Unpriced(818, 40, 15, 15, 10'00'000);
    line.HolderBirthDate = start.addYears(-40).addMonths(3);
    line.AnnuityMode = "M";
    line.AnnuityOptionInternalNo = 155;
    const std::vector<YearRow> years = Illustrate({Priced(line)}, {}).Years;
    // The pension vests in row 15, so 16 is its first full year and the first that a later one can
    // be compared with.
    for (size_t year = 17; year < 60; ++year) EXPECT_GT(years[year].LicReturn, years[year - 1].LicReturn) << years[year].Age;
}

TEST_F(Years, EachPensionCountsItsOwnVestingAmount)
{
    std::vector<Line> pensions;
    for (const int term : {15, 20}) {
        Line line = Unpriced(818, 40, term, term, 5'00'000);
        line.AnnuityMode = "Y";
        pensions.push_back(Priced(line));
    }
    const Illustration figures = Illustrate(pensions, {.ReportUpto = start.addYears(30)});
    std::vector<Money> flows;
    for (const YearRow& year : figures.Years) flows.push_back(-year.AnnualPremium);
    for (const LineRow& line : figures.Lines) {
        EXPECT_GT(line.VestingAmount, line.NCO);
        // For the yield a pension is worth its vesting amount in the year its own term ends, 15 or
        // 20. Using one term for both would shift a flow by five years.
        flows[size_t(line.Term)] += line.VestingAmount;
    }
    EXPECT_NEAR(Discounted(flows, *figures.YieldWithoutTaxBenefit), 0, 10);
    EXPECT_EQ(figures.Years[15].LicReturn, Money());
    // A yearly pension is paid in arrears: it vests in row 15 and pays first in row 16. By row 30
    // both are running.
    EXPECT_EQ(figures.Years[16].LicReturn, pensions[0].Annuity);
    EXPECT_EQ(figures.Years[30].LicReturn, pensions[0].Annuity + pensions[1].Annuity);
}

TEST_F(Years, FundGrowsByWhatItsStatementShows)
{
    const Line line = UnitLinked();
    const Illustration figures = Illustrate({line}, {.PlanTables = true});
    const LineRow& row = figures.Lines[0];
    ASSERT_EQ(row.Fund.Rows.size(), 15u);
    double fund = 0;    // Charges are taken month by month, so on average in the middle of the year.
    for (size_t n = 0; n < 15; ++n) {
        SCOPED_TRACE(n);
        const double taxed = line.DOC.addYears(int(n)) < QDate(2025, 9, 22) ? 1.18 : 1;
        // Tax is levied on the allocation charge and not on the premium: 7.5 % with 18 % on it is
        // 8.85 %, which leaves 45'575 of 50'000 in the first year.
        const double allocated = 50'000 * (1 - taxed * (n == 0 ? 0.075 : n < 5 ? 0.05 : 0.03));
        EXPECT_NEAR(row.Charges[n].NetAllocation.ToDouble(), allocated, 0.01);
        // Row n has the unit price at the start of its year but the fund's value at its end, so
        // the price has grown n times and the first premium n + 1 times.
        EXPECT_NEAR(row.Fund.Rows[n].NAV.ToDouble(), 10 * std::pow(1.08, double(n)), 0.001);
        fund = (fund + allocated - row.Charges[n].Total.ToDouble()) * 1.08;
        EXPECT_NEAR(row.Fund.Rows[n].UnitValue.ToDouble(), fund, fund * 0.005);
        EXPECT_EQ(figures.Years[n].AnnualPremium, Money(50'000));
        EXPECT_GE(figures.Years[n].NormalRiskCover, line.SumAssured);
    }
    EXPECT_EQ(figures.Years[15].LicReturn, line.MaturityAmount);
    EXPECT_EQ(row.Fund.Rows.back().UnitValue, line.MaturityAmount);
}

TEST_F(Years, AccidentCoverEndsWithTheAgeOf70)
{
    const Illustration figures = Illustrate({Priced(Unpriced(814, 55, 20, 20, 5'00'000))}, {});
    // Normal cover is subtracted to leave the accident part. The holder is 55, so row 15 is the
    // age of 70, still covered, and row 16 is 71.
    for (const auto& [n, cover] : {std::pair{0u, 5'00'000}, {14u, 5'00'000}, {15u, 5'00'000}, {16u, 0}})
        EXPECT_EQ(figures.Years[n].AccidentRiskCover - figures.Years[n].NormalRiskCover, cover) << figures.Years[n].Age;
}

TEST_F(Years, InstalmentsInAdvanceAreDueOnlyOnce)
{
    Line line = Endowment();
    const Illustration usual = Illustrate({line}, {.IncludeTaxBenefit = true, .ExcludeServiceTax = true});
    line.AdvanceInstallment = "3,0,0,1";
    const Illustration early = Illustrate({line}, {.IncludeTaxBenefit = true,
                                                   .ExcludeServiceTax = true,
                                                   .EarlyDeathYears = {1, 2, 3},
                                                   .DisabilityPeriod = 2,
                                                   .EarlyDeath = true,
                                                   .Disability = true});
    // The second number is how many premiums are paid in the row, the third how many are held for
    // later years: of three payments the first year uses one, and two are ahead. Cover rises by
    // the premiums held ahead, while tax is saved in the year for which they are due.
    for (const auto& [n, paid, ahead] : {std::tuple{0u, 3, 2}, {1u, 0, 1}, {2u, 0, 0}, {3u, 1, 0}}) {
        SCOPED_TRACE(n);
        if (n < 3) {
            // Case n is the death in year n + 1, which is row n, so the diagonal picks the return
            // in the year of the death itself.
            EXPECT_EQ(early.EarlyDeath[n].Cases[n].Return, early.Years[n].NormalRiskCover);
            EXPECT_EQ(early.Disability[n].AnnualPremium, early.Years[n].AnnualPremium);
        }
        EXPECT_EQ(early.Years[n].AnnualPremium, line.Premium * paid);
        EXPECT_EQ(early.Years[n].NormalRiskCover, usual.Years[n].NormalRiskCover + line.Premium * ahead);
        EXPECT_EQ(early.Years[n].TaxSaved, usual.Years[n].TaxSaved);
    }
    EXPECT_EQ(early.TotalPremiumPaid, usual.TotalPremiumPaid);
}

TEST_F(Years, MaturityInInstalments)
{
    Line line = Priced(Unpriced(814, 30, 12, 12, 5'00'000));
    line.BonusRate = 40;
    line.InstallmentPeriod = 5;
    // A period alone changes nothing; only the option spreads the maturity. Five yearly payments
    // from row 12 on end in row 16, hence 17 rows.
    EXPECT_EQ(Illustrate({line}, {}).Years.size(), 13u);
    const Illustration figures = Illustrate({line}, {.MaturityInstallment = true});
    ASSERT_EQ(figures.Years.size(), 17u);
    for (size_t n = 12; n < 17; ++n) EXPECT_EQ(figures.Years[n].LicReturn, Money(1'65'730));    // 223.96 for each thousand of 7,40,000.
    ASSERT_EQ(figures.Settlements.size(), 2u);
    EXPECT_EQ(figures.Settlements[0].Amount + figures.Settlements[1].Amount, Money(7'40'000));
    EXPECT_EQ(figures.ReturnCalender.back().FirstYear, 2036);
    EXPECT_EQ(figures.ReturnCalender.back().Months[8], Money(1'65'730));    // December.
    const auto breakEven = Illustrate({line}, {.MaturityInstallment = true, .Survival = true}).BreakEven;
    for (size_t n = 11; n < 17; ++n) EXPECT_EQ(breakEven[n].NetLicReturn, n < 12 ? Money() : Money(1'65'730)) << n;
    EXPECT_EQ(figures.MaturityBreakup.back().TypeOfReturn, "Interest");
    // Five payments make 8'28'650, which is 88'650 more than the 7'40'000 due at maturity.
    EXPECT_EQ(figures.MaturityBreakup.back().Amount, Money(1'65'730) * 5 - 7'40'000);

    // Plan 815 goes on covering its holder, who may surrender that cover on the same day or while the instalments run.
    Line covered = Priced(Unpriced(815, 40, 20, 20, 5'00'000));
    covered.InstallmentPeriod = 3;
    // The term ends at 60 and the three instalments fall at 60, 61 and 62, so the ages try the
    // first day, the middle and the last day.
    for (const auto& [option, age] : {std::pair("A", 60), {"R", 60}, {"R", 61}, {"A", 62}}) {
        covered.InstallmentOption = option;
        covered.SurrenderAtAge = age;
        const Illustration sold = Illustrate({covered}, {.MaturityInstallment = true, .Survival = true});
        EXPECT_GT(sold.Lines[0].Years[size_t(age - 40)].SurrenderValue, Money());
        for (size_t n = 20; n < sold.Years.size(); ++n) EXPECT_EQ(sold.BreakEven[n].NetLicReturn, sold.Years[n].LicReturn) << option << n;
    }
}

TEST_F(Years, ThePriceOfAPensionIsPaidBackOnce)
{
    Line line = Unpriced(818, 35, 25, 25, 10'00'000);
    line.AnnuityOptionInternalNo = 158;
    const std::vector<YearRow> years = Illustrate({Priced(line)}, {.ReportUpto = start.addYears(65)}).Years;
    EXPECT_GT(years.at(64).NormalRiskCover, Money(10'00'000));
    // The holder is 35, so year 65 brings him to 100. The death cover of the year before is paid
    // to him there and the cover ends, so the amount is not counted twice.
    EXPECT_EQ(years.at(65).LicReturn, years.at(64).NormalRiskCover);
    EXPECT_EQ(years.at(65).NormalRiskCover, Money());
}

TEST_F(Years, TheLoyaltyAdditionAtTheAgeOfHundredIsThatOfAllYears)
{
    Line line = Priced(Unpriced(178, 30, 20, 20, 5'00'000));
    line.HasLoyaltyAddition = true;
    line.LoyaltyBasis = "Y";
    line.LoyaltyRate = 10;
    const LineRow row = Illustrate({line}, {.ReportUpto = start.addYears(70)}).Lines[0];
    EXPECT_GT(row.LoyaltyAddition, Money());
    // Year 70 is the age of 100, far beyond the 20 years of premiums. The sum and the addition
    // together must make up the whole payment of that day.
    EXPECT_EQ(row.SAForBreakup + row.LoyaltyAddition, row.Years.at(70).LicReturn);
}

TEST_F(Years, SurrenderEndsTheLine)
{
    for (Line line : {Endowment(), UnitLinked(), Priced(Unpriced(818, 30, 30, 30, 5'00'000))}) {
        SCOPED_TRACE(line.PlanInternalNo);
        line.SurrenderAtAge = 40;
        // The first death is planned after the surrender and the second in its own year. Case 0
        // therefore shows the surrender money in year 11 and nothing in other years, and case 1
        // what a death in that year pays.
        const Illustration figures =
            Illustrate({line}, {.ReportUpto = start.addYears(20), .EarlyDeathYears = {15, 11}, .EarlyDeath = true, .PlanTables = true});
        const LineRow& row = figures.Lines[0];
        ASSERT_EQ(row.Years.size(), 11u);
        EXPECT_EQ(row.FullMaturityAmount, row.Years.back().LicReturn) << "nothing else is promised";
        EXPECT_TRUE(row.AnnuityOptions.empty());
        for (const ScenarioRow& then : figures.EarlyDeath)
            EXPECT_EQ(then.Cases[0].Return, then.Year == 11 ? row.Years.back().LicReturn : 0) << then.Year;
        // A fund is paid out as the year begins, and covers nobody in it. Other policies are paid for until its end.
        const bool isFund = line.Plan()->traits.unitLinked;
        EXPECT_EQ(row.Years.back().NormalRiskCover == 0, isFund);
        EXPECT_EQ(figures.EarlyDeath.at(10).Cases[1].Return, isFund ? row.Years.back().LicReturn : row.Years.back().NormalRiskCover);
        EXPECT_GT(row.Years.back().LicReturn, line.Premium * 5);
        EXPECT_EQ(row.Years.back().LicReturn, row.Years.back().SurrenderValue);
        EXPECT_EQ(figures.TotalVestingAmount, Money()) << "it never vests";
        ASSERT_EQ(figures.MaturityBreakup.size(), 1u);
        EXPECT_EQ(figures.MaturityBreakup[0].Amount, figures.TotalReturn);
    }
    Line pension = Priced(Unpriced(818, 30, 30, 30, 5'00'000));
    // An age of 30 and a term of 30 make 60: a surrender on the last day is treated as reaching
    // the end.
    pension.SurrenderAtAge = 60;
    EXPECT_GT(Illustrate({pension}, {}).TotalVestingAmount, Money()) << "at the end of its term it vests";
}

// No premium is paid on the day of the surrender, so none buys units. Only the charges of that day are still taken.
TEST_F(Years, ASurrenderedFundPaysWhatItsStatementEndsWith)
{
    std::vector<Line> lines{UnitLinked("Y", 30'000), UnitLinked("H", 15'000), UnitLinked("E", 5'000)};
    for (const plans::TDMPlan* plan : sample::EveryPlan())
        if (const auto line = sample::LineOf(*plan, start); line && line->Term && plan->traits.unitLinked && !plan->IsAnnuity())
            lines.push_back({*line});
    for (Line& line : lines)
        for (const int paid : {0, 6}) {    // Some plans pay the fund by themselves a year after the last premium.
            if (paid && !line.Plan()->traits.stopPremium) continue;
            SCOPED_TRACE(QString("plan %1, premiums %2").arg(line.PlanInternalNo).arg(paid).toStdString());
            line.SurrenderAtAge = line.Age() + 7;
            line.StopPremiumPayment = paid;
            const LineRow row = Illustrate({line}, {.PlanTables = true}).Lines[0];
            ASSERT_FALSE(row.Fund.Rows.empty());
            const Money paidOut = row.Years.back().LicReturn, held = row.Fund.Rows.back().UnitValue;
            EXPECT_LE(paidOut, held);
            // The charges of the day may lower the payment, but by less than one premium. A larger
            // gap would mean that the statement had credited a premium that was not paid.
            EXPECT_GT(paidOut, held - line.Premium);
        }
}

TEST_F(Years, AWithdrawalIsPaidOnceAndLeavesLess)
{
    const QDate leapDay(2024, 2, 29);
    Line fund = Unpriced(835, 30, 15, 15, 5'00'000, "Y", leapDay), reduced = Priced(Unpriced(165, 25, 25, 25, 10'00'000, "Y", leapDay));
    fund.Premium = 50'000;
    fund.NAV = 10;
    fund.AnnualReturn = 8;
    for (Line line : {Priced(fund, lines::Given::Premium), reduced}) {
        SCOPED_TRACE(line.PlanInternalNo);
        const Money whole = Illustrate({line}, {}).Lines[0].FullMaturityAmount;
        // Eight years after this leap day comes another, 29 February 2032, so the withdrawal falls
        // exactly on an anniversary.
        line.Withdrawals = {{leapDay.addYears(8), 50'000}};
        const Illustration figures = Illustrate({line}, {});
        EXPECT_EQ(figures.Lines[0].FullMaturityAmount, figures.Years.back().LicReturn);
        EXPECT_EQ(figures.TotalReturn, figures.Years.back().LicReturn + 50'000);
        // The withdrawn 50'000 would also have grown until the end, so the maturity falls by more
        // than the amount itself.
        EXPECT_LT(figures.Years.back().LicReturn, whole - 50'000);
    }
}

TEST_F(Years, AWithdrawalIsNoMoreThanAFundHasWhosePremiumsStop)
{
    const auto proposals = sample::ProposalsFor(*plans::FindPlan(901), start, 50, 15);
    const auto yearly = std::ranges::find(proposals, "Y", &plans::BenefitArgs::Mode);
    ASSERT_NE(yearly, proposals.end());
    Line line{lines::PlanLine{*yearly}};
    line.Units = 0;
    line.AnnualReturn = 8;
    line = Priced(line, lines::Given::Premium);
    line.StopPremiumPayment = 4;
    const Money held = Illustrate({line}, {}).TotalReturn;
    // Premiums stop after four years, and the withdrawal is asked for on the day the fund is paid
    // out. The last row must still come to the amount held, as it counts the withdrawal together
    // with the rest.
    line.Withdrawals = {{start.addYears(5), 25'000}};
    const LineRow row = Illustrate({line}, {}).Lines[0];
    ASSERT_EQ(row.Withdrawals.size(), 1u);
    EXPECT_LT(row.Withdrawals[0].Amount, held);
    EXPECT_EQ(row.Years.back().LicReturn, held) << "the rest is paid out on the same day";
}

TEST_F(Years, PremiumsComeBackAsQuotedAfterTheAccidentCoverHasEnded)
{
    Line line = Unpriced(94, 50, 25, 25, 2'00'000, "M");
    line.WantsAccident = true;
    lines::SetSum(line, line.SumAssured);
    line = Priced(line);
    // Makes sure that accident cover was really taken; without it the comparison below would prove
    // nothing about the time after its end.
    ASSERT_GT(line.AccidentAmount, 0);
    EXPECT_EQ(Illustrate({line}, {}).Years[25].LicReturn, line.MaturityAmount);
}

TEST_F(Years, WhatPremiumsThatStopEarlyHaveEarnedIsSplitAsItIsPaid)
{
    for (Line line : {Priced(Unpriced(845, 30, 70, 20, 5'00'000)), Priced(Unpriced(847, 30, 16, 12, 50'00'000))}) {
        SCOPED_TRACE(line.PlanInternalNo);
        const size_t whole = Illustrate({line}, {}).MaturityBreakup.size();
        line.StopPremiumPayment = 8;
        const Illustration figures = Illustrate({line}, {});
        const Money atEnd = figures.Years[size_t(line.Term)].LicReturn;
        std::map<QString, Money> parts;
        for (const BreakupRow& part : figures.MaturityBreakup) parts[part.Label] = part.Amount;
        // Comparing the whole map also rules out parts under other labels, such as a separate
        // bonus. What was paid before the end is the total less the last payment.
        EXPECT_EQ(parts, (std::map<QString, Money>{{"Maturity", atEnd}, {"SB.Amt", figures.TotalReturn - atEnd}}));
        line.StopPremiumPayment = line.PremiumPayingTerm;
        EXPECT_EQ(Illustrate({line}, {}).MaturityBreakup.size(), whole) << "they end when they should";
    }
}

TEST_F(Years, AFundIsPaidOutAtTheEndOfItsLockInWhenPremiumsStop)
{
    // The lock-in is five years. Two years of premiums are held until row 5, while after seven it
    // is already over and the fund is paid in row 7.
    for (const auto& [paidYears, paidOut] : {std::pair{2, 5u}, {7, 7u}}) {
        SCOPED_TRACE(paidYears);
        Line line = UnitLinked();
        line.StopPremiumPayment = paidYears;
        const Illustration figures = Illustrate({line}, {});
        const LineRow& row = figures.Lines[0];
        ASSERT_EQ(row.Years.size(), paidOut + 1);
        const Money paid = 50'000 * paidYears, received = row.Years.back().LicReturn;
        EXPECT_TRUE(received > paid && received < paid * 3 / 2) << received.ToDouble();
        EXPECT_EQ(figures.TotalReturn, received);
        EXPECT_EQ(received, RoundAmount(received)) << "the returns of several lines add up as they are printed";
        EXPECT_EQ(figures.TotalPremiumPaid, paid);
        EXPECT_EQ(row.FullMaturityAmount, received);
        EXPECT_GT(figures.YieldWithoutTaxBenefit.value_or(0), 0);
    }
}

TEST_F(Years, TheStatementOfAFundEndsWhereTheChargesHaveUsedItUp)
{
    Line line = UnitLinked("P");
    // One premium has to carry the charges for a cover of 50'00'000, which is what empties the
    // fund before its 15 years are over.
    line.SumAssured = 50'00'000;
    line.AnnualReturn2 = 4;
    const LineRow row = Illustrate({line}, {.PlanTables = true}).Lines[0];
    const std::vector<FundRow>& rows = row.Fund.Rows;
    ASSERT_GT(row.Charges.size(), 1u);
    EXPECT_EQ(row.Charges[1].Premium, Money()) << "it was paid once";
    EXPECT_LE(row.Charges.size(), rows.size()) << "nothing is left to take them from";
    EXPECT_TRUE(rows.size() > 1 && rows.size() < 15) << rows.size();
    // Both projections, the line's own and the second at 4 %, must end with one row at zero after
    // a row that still has value. A fund that pays nothing has no yield, which is an empty Figure
    // and not 0.
    for (const FundProjection& fund : {row.Fund, row.FundOptions.at(0)}) {
        EXPECT_GT(fund.Rows.at(fund.Rows.size() - 2).UnitValue, Money());
        EXPECT_EQ(fund.Rows.back().UnitValue, Money()) << "it pays nothing at maturity";
        EXPECT_EQ(fund.Yield, Figure());
    }
}

// Plan 902 has no term, and pays the heirs its fund.
TEST_F(Years, AFundWithoutATermCoversItsHolder)
{
    const LineRow row = Illustrate({{*sample::LineOf(*plans::FindPlan(902), start)}}, {.PlanTables = true}).Lines[0];
    const size_t instalments = size_t(GetInstalmentsInYears(row.Mode, 1));
    ASSERT_GT(row.Fund.Rows.size(), 10 * instalments);
    for (size_t year = 1; year <= 10; ++year) {
        // Rows here follow the instalments. With 12 a year, row 11 is the last before year 1
        // begins and row 12 brings its first premium; the cover has to lie between the fund
        // without and with it.
        const Money before = row.Fund.Rows[year * instalments - 1].UnitValue, cover = row.Years.at(year).NormalRiskCover;
        EXPECT_GT(before, 0);
        EXPECT_TRUE(before <= cover && cover <= before + row.Fund.Rows[year * instalments].Premium) << year << ": with the premium of the day";
    }
}

// It may have come into the book with the premium of its later years, which the tariff has, too.
TEST_F(Years, APolicyOnRecordCostsWhatItsRecordSays)
{
    for (const int plan : {95, 186, 271, 904}) {
        Line policy{*sample::LineOf(*plans::FindPlan(plan), start.addYears(-8))};
        policy.IsPrevious = true;
        // The 321 sets the recorded premium apart from the tariff's later one, so a row taken from
        // the tariff would show. The held terms get the same amount, to agree with the line.
        policy.Premium = policy.Premium2 + 321;
        policy.Terms = ledger::TermsHeld({.payingYears = policy.PremiumPayingTerm, .mode = policy.Mode, .premium = policy.Premium});
        // Year 3 is past and year 8 begins on the day called start; the record holds for both.
        for (const size_t year : {3, 8})
            EXPECT_EQ(Illustrate({policy}, {.ExcludeServiceTax = true}).Years[year].AnnualPremium, GetAnnualisedAmount(policy.Mode, policy.Premium))
                << plan << ", year " << year;
    }
}

TEST_F(Years, LineWithoutPremiumIsRefused)
{
    try {
        Illustrate({Unpriced(814, 30, 20, 20, 5'00'000)}, {});
        // Reached only if Illustrate accepts the line, since the exception skips it. Another type
        // of exception is not caught here and fails the test as well.
        ADD_FAILURE();
    } catch (const DatabaseError& refusal) {
        EXPECT_EQ(refusal.message, "The tariff has no rate for plan 814 at age 30 and term 20");
    }
}

}
}
