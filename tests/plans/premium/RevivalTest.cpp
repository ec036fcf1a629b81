/*
 * Checks the late fee on unpaid instalments, from the count of months in arrears through simple
 * and compound interest to the tax on it. Fee builds a plan with one interest rate, so a test
 * gives only dates, mode, premium and the number of instalments paid now. Unpaid instalments
 * beyond that number matter too: the fee is the interest on the arrears less the part of the
 * instalments left open.
 */
#include "plans/PlanTest.h"
#include "plans/premium/Arrears.h"

namespace plans {
namespace {

class RevivalTest : public PlanTest {
protected:
    static Money Fee(const char* mode, QDate fup, QDate paidOn, int count, Money premium = 10'000, Money rate = 9.5)
    {
        PlanTraits traits = Traditional(14);
        traits.revival = {{{}, rate}};
        TPolicyDetail policy = Policy(30, 20, 1'00'000, mode);
        policy.FUP = fup;
        policy.AsOnDate = paidOn;
        policy.Premium = premium;
        return TDMPlan(traits).CalcRevivalLateFee(policy, count);
    }
};

TEST_F(RevivalTest, MonthsInArrears)
{
    PlanTraits traits = Traditional(153);
    const TDMPlan usual(traits);
    traits.arrearsFrom15 = true;
    const TDMPlan from15(traits);
    // Monthly premiums have 15 days of grace, yearly ones longer: 3 March is 30 days after 1
    // February and still costs nothing. After the grace a further month begins 15 days into it, so
    // 15 February counts 1 and 16 February 2. With arrearsFrom15 the longer grace no longer spares
    // the first month.
    const struct {
        const char* mode;
        QDate due, paid;
        int usual, from15;
    } cases[] = {{"M", {2010, 3, 1}, {2010, 3, 15}, 0, 0}, {"M", {2010, 3, 1}, {2010, 3, 17}, 1, 1}, {"S", {2010, 3, 1}, {2010, 4, 20}, 2, 2},
                 {"Y", {2010, 1, 1}, {2010, 1, 17}, 0, 1}, {"Y", {2010, 1, 1}, {2010, 2, 1}, 0, 1},  {"Q", {2010, 1, 1}, {2010, 2, 15}, 1, 1},
                 {"Y", {2010, 1, 1}, {2010, 2, 16}, 2, 2}, {"Y", {2010, 2, 1}, {2010, 3, 3}, 0, 1},  {"H", {2010, 5, 1}, {2010, 1, 1}, 0, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(usual.CalcMonthsInArrears(c.mode, c.due, c.paid), c.usual) << c.mode << ' ' << c.paid.toString().toStdString();
        EXPECT_EQ(from15.CalcMonthsInArrears(c.mode, c.due, c.paid), c.from15) << c.mode << ' ' << c.paid.toString().toStdString();
    }
}

TEST_F(RevivalTest, SimpleInterestUpToSixMonths)
{
    EXPECT_EQ(Fee("Y", {2010, 6, 1}, {2010, 9, 10}, 1), 237);          // 237.50 for three months
    EXPECT_EQ(Fee("M", {2010, 6, 1}, {2010, 8, 20}, 3, 1'000), 47);    // 3 + 2 + 1 months, 47.50
    // The fee is a difference of rounded amounts, 47 - 24 = 23; the 23.75 of this instalment alone
    // would have become 24.
    EXPECT_EQ(Fee("M", {2010, 6, 1}, {2010, 8, 20}, 1, 1'000), 23);    // without the 24 of the other two
    EXPECT_EQ(Fee("M", {2010, 6, 1}, {2010, 8, 20}, 9, 1'000), 47);    // paying ahead costs nothing
    EXPECT_EQ(Fee("Y", {2010, 6, 1}, {2010, 6, 20}, 1), 0);
    // A fee above zero is at least 5, but a rate of 0 below still gives nothing.
    EXPECT_EQ(Fee("Y", {2010, 6, 1}, {2010, 9, 1}, 1, 135), 5);    // 3.21
    EXPECT_EQ(Fee("Y", {2010, 6, 1}, {2010, 9, 10}, 1, 10'000, 0), 0);
}

TEST_F(RevivalTest, CompoundInterestFromSevenMonthsOn)
{
    const Money lakh = 1'00'000;
    // Interest is compounded every half-year: yearly instalments grow by 1.0475 squared a year, so
    // three make 1 + 1.09726 + 1.20397 = 3.30123. The two months left over add simple interest,
    // 1.01583. Less the 3,00,000 itself that is 35,349.
    EXPECT_EQ(Fee("Y", {2009, 6, 1}, {2011, 8, 1}, 3, lakh), 35'349);       // 3.30123 x 1.01583
    EXPECT_EQ(Fee("Y", {2009, 6, 1}, {2011, 8, 1}, 3, lakh, 8), 29'437);    // 3.251 x 1.01334
    EXPECT_EQ(Fee("M", {2010, 1, 1}, {2010, 8, 1}, 8, lakh, 8), 18'600);    // 8.186, the latest in time
    EXPECT_EQ(Fee("Y", {2009, 6, 1}, {2011, 8, 1}, 2, lakh), 33'766);       // without 1,583 of the third
    EXPECT_EQ(Fee("H", {2008, 1, 1}, {2014, 2, 1}, 13, lakh), 0);           // no table goes that far
    // The length of the arrears decides, not the number paid now, so a single instalment has no
    // fee either.
    EXPECT_EQ(Fee("H", {2008, 1, 1}, {2014, 2, 1}, 1, lakh), 0);

    // The rates 6 and 7.5 read their factor from this table by months and mode: 26 months yearly
    // gives 0.25 of the premium at 7.5. Half-yearly has no row and so no fee.
    AddRows("Revival", {"ExtraMonth\tMode\tPercent6\tPercent75", "26\tY\t0.2\t0.25"});
    EXPECT_EQ(Fee("Y", {2009, 6, 1}, {2011, 8, 1}, 3, lakh, 7.5), 25'000);
    EXPECT_EQ(Fee("Y", {2009, 6, 1}, {2011, 8, 1}, 3, lakh, 6), 20'000);
    EXPECT_EQ(Fee("H", {2009, 6, 1}, {2011, 8, 1}, 5, lakh, 6), 0);
}

TEST_F(RevivalTest, AnInstalmentLeftUnpaidCostsTheOthersNothing)
{
    // The third instalment is in its grace until 1 July. The fee of the first two is the same before and after that.
    EXPECT_EQ(Fee("Y", {2009, 6, 1}, {2011, 6, 20}, 2, 1'00'000), Fee("Y", {2009, 6, 1}, {2011, 7, 5}, 2, 1'00'000));
    EXPECT_EQ(Fee("Y", {2009, 6, 1}, {2011, 6, 20}, 2, 1'00'000), 31'946);    // 2.30123 x 1.00792
}

TEST_F(RevivalTest, ADayThatFebruaryHasCutChangesNoFee)
{
    // The premium of 28 February is followed by others on the 28th. Each month of interest still begins 15 days after the 30th.
    const struct {
        const char* mode;
        QDate fup;
    } cases[] = {{"M", {2021, 10, 30}}, {"Q", {2021, 8, 30}}, {"H", {2021, 8, 30}}, {"M", {2024, 1, 30}}};
    for (const auto& [mode, fup] : cases)
        for (int count = 1; count < 40; ++count)
            EXPECT_EQ(Fee(mode, fup, {2024, 6, 13}, count), Fee(mode, fup.addDays(-2), {2024, 6, 11}, count)) << mode << ' ' << count;
}

TEST_F(RevivalTest, InterestByCommencement)
{
    const TDMPlan plan(Traditional(14));
    for (const auto& [doc, rate] : {std::pair(QDate(1972, 9, 14), 6.0), {{1972, 9, 15}, 7.5}, {{1986, 12, 31}, 7.5}, {{1987, 1, 1}, 9.5}})
        EXPECT_EQ(plan.GetRevivalInterestRate(doc), rate) << doc.toString().toStdString();
}

TEST_F(RevivalTest, TaxOnTheFeeOfEachInstalment)
{
    const auto tax = [](QDate fup, QDate paidOn, int count) {
        UnpaidPolicy policy{Policy(30, 20, 1'00'000)};
        policy.PlanInternalNo = 14;
        policy.Premium = 10'000;
        policy.FUP = fup;
        policy.AsOnDate = paidOn;
        // EqualDues takes the policy as it stands, so the premium and the dates must be set first.
        policy.Dues = EqualDues(policy, count);
        return GetPrice(policy, count).LateFeeServiceTax;
    };
    // The parts 206.46 and 28.44 make 234.90; rounded one by one they would give 234.
    EXPECT_EQ(tax({2018, 6, 1}, {2019, 8, 1}, 2), 235);    // 18 % of 1,147 and 158
    EXPECT_EQ(tax({2017, 1, 1}, {2018, 5, 31}, 2), 0);
    EXPECT_EQ(Fee("Y", {2012, 6, 1}, {2019, 8, 1}, 8), 0);    // too long ago for a fee
    EXPECT_EQ(tax({2012, 6, 1}, {2019, 8, 1}, 8), 0);
}

}
}
