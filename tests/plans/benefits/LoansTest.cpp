/*
 * Checks the loan a policy can carry, the period in which it can be taken and the interest it
 * costs. A loan starts from a base (surrender value, sum assured or fund), takes a percentage of
 * it and is then rounded to steps and held against a least amount. With changes the Loan rules of
 * plan 14, Paid gives a policy with the date premiums are paid to (FUP) and the date of the loan,
 * and Set changes the plan's row in InsurancePlan. Interest is tested separately, from dates and
 * an amount alone.
 */
#include "plans/PlanTest.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

class LoansTest : public PlanTest {
protected:
    const ClockAt clock{QDate(2030, 1, 1)};

    // 10,000 a year for 1,00,000 over 20 years from 1 June 2005.
    static TDMPlan With(const std::function<void(Loan&)>& change = [](Loan&) {})
    {
        PlanTraits traits = Traditional(14);
        // 100 per thousand of the sum makes a premium of 10,000; without rebates it stays exact.
        traits.fixedRate = 100;
        traits.modeRebate = traits.sumRebate = {};
        change(traits.loan);
        return TDMPlan(traits);
    }
    static BenefitArgs Paid(QDate fup, QDate asOn, Money sum = 1'00'000)
    {
        BenefitArgs args{Policy(30, 20, sum)};
        args.FUP = fup;
        args.AsOnDate = asOn;
        return args;
    }
    void Set(const char* values)
    {
        // The text goes into the statement as it stands, so it has to be valid SQL and may set
        // several columns. ForgetTariff must follow, or a row read earlier could still be used.
        db->Run(QString("update InsurancePlan set %1 where PlanInternalNo = 14").arg(values));
        ForgetTariff();
    }
};

TEST_F(LoansTest, AShareOfTheSurrenderValue)
{
    Set("WithProfit = 0");
    const QDate tenYears(2015, 6, 1);    // guaranteed: 30 % of nine premiums, 27,000
    Working working;
    // 90 % of 27,000 is 24,300, and the nearest step of 250 is 24,250. Once the days of grace are
    // over the share is 85 %, and 22,950 goes up to 23,000.
    EXPECT_EQ(With().CalcLoanAmount(Paid(tenYears, tenYears), working), 24'250);    // 24,300
    EXPECT_EQ(With().CalcLoanAmount(Paid(tenYears, {2015, 6, 30})), 24'250);        // within the days of grace
    EXPECT_EQ(With().CalcLoanAmount(Paid(tenYears, {2015, 7, 1})), 23'000);         // 85 % are 22,950
    EXPECT_TRUE(working.Lines().contains("GSV =27000.00 + 0.00=27000.00"));
    EXPECT_EQ(With().CalcLoanAmount(Paid({2007, 6, 1}, {2007, 6, 1})), 0);    // none acquired yet
    EXPECT_EQ(With().CalcLoanAmount(Paid({2025, 6, 1}, {2025, 6, 1})), 0);
    Set("LoanGeneral = 0");
    EXPECT_EQ(With().CalcLoanAmount(Paid(tenYears, tenYears)), 0);
    // With ifRowAllows off, the LoanGeneral = 0 set above no longer prevents the loan.
    EXPECT_EQ(With([](Loan& l) { l.ifRowAllows = false; }).CalcLoanAmount(Paid(tenYears, tenYears)), 24'250);
}

TEST_F(LoansTest, TheBonusOfTheRunningYearDoesNotCount)
{
    Set("SurrenderTable = '1'");
    // The duration of 10.5 years matches 1 December 2015, half a year after the tenth anniversary.
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t20\t10.5\t60"});
    BenefitArgs args = Paid({2015, 12, 1}, {2015, 12, 1});
    // 21 of 40 half-yearly instalments keep 52,500 of the sum. 60 % of 94,600 is 56,760, and 90 %
    // of that is 51,084, hence 51,000. With the 2,100 it would be 52,218, hence 52,250.
    args.Mode = "H";
    // 60 % of half the sum and its instalment with ten years of bonus, 94,600; and 2,100 for the half year
    EXPECT_EQ(With().CalcLoanAmount(args), 51'000);
    EXPECT_EQ(With([](Loan& l) { l.of = Loan::SpecialValue; }).CalcLoanAmount(args), 51'000);
    EXPECT_EQ(With([](Loan& l) { l.of = Loan::SurrenderValue; }).CalcLoanAmount(args), 52'250);
}

TEST_F(LoansTest, InSteps)
{
    const auto loan = [](
                          Money sum, const std::function<void(Loan&)>& change = [](Loan&) {}) {
        return With([&](Loan& l) {
                   l.of = Loan::SumAssured;
                   l.percent = {{{}, 100}};
                   change(l);
               })
            .CalcLoanAmount(Paid({2015, 6, 1}, {2015, 6, 1}, sum));
    };
    // A sum halfway between two steps goes to the even multiple of 250: 8,625 is 34.5 steps and
    // becomes 34, while 8,875 is 35.5 and becomes 36. 1,100 rounds to 1,000, which is below the
    // least loan.
    for (const auto& [sum, amount] : {std::pair<Money, Money>(8'620, 8'500), {8'625, 8'500}, {8'875, 9'000}, {1'100, 0}, {1'250, 1'250}})
        EXPECT_EQ(loan(sum), amount) << sum;
    EXPECT_EQ(loan(1'125.4), 0);    // first to 1,125, then down to 1,000
    // Unrounded, 1,125.4 lies just above the halfway point and goes up to 1,250, which is enough.
    EXPECT_EQ(loan(1'125.4, [](Loan& l) { l.wholeRupees = false; }), 1'250);
    EXPECT_EQ(loan(900, [](Loan& l) { l.step = l.least = 0; }), 900);
    EXPECT_EQ(loan(10'000, [](Loan& l) { l.ninths = 7; }), 7'778);
    // Six ninths are 6,666.67, and the nearest step of 250 is 6,750. The ninths are taken after
    // the usual rounding, with a step of their own.
    EXPECT_EQ(loan(10'000, [](Loan& l) { l.ninths = 6, l.ninthsStep = 250; }), 6'750);
    // A loan is large enough when the whole of it is.
    EXPECT_EQ(loan(1'250, [](Loan& l) { l.ninths = 7; }), 972);
    EXPECT_EQ(loan(1'250, [](Loan& l) { l.ninths = 6, l.ninthsStep = 250; }), 750);
    // The whole loan of 1,000 is already too small, whereas 972 above passed because its whole was
    // 1,250.
    EXPECT_EQ(loan(1'000, [](Loan& l) { l.ninths = 7; }), 0);
}

TEST_F(LoansTest, FromWhenUntilWhen)
{
    // The policy starts at age 30 on 1 June 2005, so age 35 is reached on 1 June 2010 and age 100
    // on 1 June 2075. A window ends on the day before such a date.
    Set("NearBirthday = 0");
    const struct {
        const char* window;
        std::function<void(PlanTraits&)> change;
        QDate from, to;
    } cases[] = {{"the term", [](PlanTraits&) {}, {2005, 6, 1}, {2025, 5, 31}},
                 {"after a year", [](PlanTraits& t) { t.loan.fromMonth = 12; }, {2006, 6, 1}, {2025, 5, 31}},
                 {"from vesting",
                  [](PlanTraits& t) {
                      t.loan.fromVesting = true;
                      t.vesting = {.form = Vesting::AtAge, .age = 35};
                  },
                  {2010, 6, 1},
                  {2025, 5, 31}},
                 {"extended cover",
                  [](PlanTraits& t) {
                      t.loan.until = Loan::EndOfCover;
                      t.afterTerm = {.form = AfterTerm::HalfTerm};
                  },
                  {2005, 6, 1},
                  {2035, 5, 31}},
                 {"for life", [](PlanTraits& t) { t.loan.until = Loan::Age100; }, {2005, 6, 1}, {2075, 5, 31}}};
    for (const auto& c : cases) {
        PlanTraits traits = Traditional(14);
        traits.loan.of = Loan::SumAssured;
        c.change(traits);
        const TDMPlan plan(traits);
        BenefitArgs args = Paid({2025, 6, 1}, c.from);
        // All premiums are paid after 15 years, so none is overdue even in 2075 and the share
        // stays at 90 % on both edges of the window.
        args.PremiumPayingTerm = 15;
        EXPECT_EQ(plan.GetLoanDates(args), (Dates{c.from, c.to})) << c.window;
        // Each call moves AsOnDate in the shared args, so GetLoanDates is asked before the first
        // one.
        const auto loanOn = [&](QDate date) {
            args.AsOnDate = date;
            return plan.CalcLoanAmount(args);
        };
        EXPECT_EQ(loanOn(c.from.addDays(-1)), 0) << c.window;
        EXPECT_EQ(loanOn(c.from), 90'000) << c.window;
        EXPECT_EQ(loanOn(c.to), 90'000) << c.window;
        EXPECT_EQ(loanOn(c.to.addDays(1)), 0) << c.window;
    }
}

TEST_F(LoansTest, OfAFundAfterYearsOfPremiums)
{
    // Assigning a whole new Loan also drops the settings that Traditional made; members not named
    // here get their defaults.
    const TDMPlan plan = With([](Loan& l) { l = {.of = Loan::Fund, .percent = {{{}, 30}}, .step = 0, .least = 0, .fromMonth = 36}; });
    BenefitArgs args = Paid({2008, 5, 1}, {2010, 6, 1});
    args.Units = 1'000.5;
    args.NAV = 20;
    EXPECT_EQ(plan.CalcLoanAmount(args), 0);
    // From 1 June 2005 this makes 36 months of premiums, one more than before. 30 % of 1,000.5
    // units at 20 is 6,003.
    args.FUP = {2008, 6, 1};
    EXPECT_EQ(plan.CalcLoanAmount(args), 6'003);
    args.FUP = {2005, 7, 1};
    // In mode P the loan isn't held back by an FUP only one month after the start.
    args.Mode = "P";
    EXPECT_EQ(plan.CalcLoanAmount(args), 6'003);
}

TEST_F(LoansTest, Interest)
{
    const TDMPlan plan = With();
    // The rate is that of the loan's date and stays: the loan of 2004 still bears 10.5 % in 2026.
    // At 9 % a day costs 25 on 1,00,000, with 360 days to the year, so 18 months and 31 days are
    // 13,500 + 775 = 14,275. The longer case compounds by half-years, and six times 1.045 alone
    // makes 30,226. Where unpaidSince is 1 September 2012, interest runs from 1 March 2012, a full
    // year by 1 March 2013.
    const struct {
        QDate doc, loan, unpaidSince, to;
        Money interest;
    } cases[] = {{{2000, 4, 25}, {2011, 1, 15}, {2011, 4, 25}, {2011, 4, 25}, 2'525},    // three months and eleven days at 9 %
                 {{2000, 4, 25}, {2011, 1, 15}, {2011, 4, 25}, {2011, 4, 15}, 2'250},
                 {{2000, 1, 10}, {2004, 1, 10}, {2004, 7, 10}, {2004, 4, 10}, 2'625},    // 90 days at 10.5 %
                 {{2000, 1, 10}, {2004, 1, 10}, {2004, 7, 10}, {2004, 1, 10}, 0},
                 {{2000, 1, 10}, {2004, 1, 10}, {2004, 7, 10}, {2004, 7, 10}, 5'250},
                 {{2000, 1, 10}, {2004, 1, 10}, {2026, 7, 10}, {2026, 4, 10}, 2'596},    // the years before are paid
                 {{2016, 8, 31}, {2025, 1, 20}, {2026, 2, 28}, {2025, 8, 31}, 0},        // February has cut the day
                 {{2016, 8, 31}, {2025, 1, 20}, {2026, 2, 28}, {2026, 2, 28}, 4'750},
                 {{2000, 1, 1}, {2010, 1, 1}, {2010, 7, 1}, {2011, 7, 31}, 14'275},    // 18 months and 31 days: still simple
                 {{2000, 1, 1}, {2010, 1, 1}, {2010, 7, 1}, {2013, 3, 1}, 32'151},     // 1.045 six times, 59 days
                 {{2000, 1, 1}, {2010, 1, 1}, {2012, 9, 1}, {2013, 3, 1}, 9'000},      // from half a year before the first unpaid due
                 {{2000, 1, 1}, {2010, 1, 1}, {2010, 7, 1}, {2009, 12, 1}, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(plan.CalcLoanInterest(c.doc, c.loan, c.unpaidSince, c.to, 1'00'000), c.interest) << c.to.toString().toStdString();
    // The pairs lie on either side of the days on which the rate changes; the new rate holds from
    // that day itself.
    for (const auto& [date, rate] : {std::pair(QDate(1970, 7, 31), 6.0),
                                     {{1970, 8, 1}, 7.5},
                                     {{2005, 3, 31}, 10.5},
                                     {{2005, 4, 1}, 9.0},
                                     {{2017, 6, 8}, 10.0},
                                     {{2017, 6, 9}, 9.5}})
        EXPECT_EQ(plan.GetLoanInterestRate(date), rate) << date.toString().toStdString();

    // Interest is simple, 4.50 a month on 1,000: 12 months give 54 and 90 give 405. The 19 days
    // beyond the last full month earn nothing.
    for (const auto& [months, amount] : {std::pair(0, 1'000.0), {12, 1'054.0}, {84, 1'378.0}, {90, 1'405.0}})
        EXPECT_EQ(TDMPlan::AddMonthlyInterest(1'000, {2010, 1, 1}, QDate(2010, 1, 20).addMonths(months)), amount) << months;
}

}
}
