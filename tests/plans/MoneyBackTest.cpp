/*
 * Checks plans 154 to 157, which pay parts of their sum during the term, against fixed figures.
 * The benefit tests take their policies from At, which turns months paid and months gone into the
 * dates that the plans read; the premium tests use Policy and, for the rates, AddRates. Workings
 * are compared as text, so their wording, order and rounding count too. The surrender test builds
 * on the guaranteed and paid-up values that the two tests before it settle.
 */
#include "PlanTest.h"

namespace plans {
namespace {

class MoneyBack : public PlanTest {
protected:
    // A policy of 1 June 2002 for 1,00,000, at 10,000 a year; paid and gone in months.
    static BenefitArgs At(int plan, int paid, int gone, const char* mode = "Y")
    {
        const int term = plan == 154 ? 12 : plan == 155 ? 15 : plan == 156 ? 20 : 25;
        BenefitArgs args{Policy(30, term, 1'00'000, mode, {2002, 6, 1})};
        // FUP is the first unpaid date: 84 months paid from 1 June 2002 give 1 June 2009. Paid may
        // exceed gone, for premiums paid in advance, or the term.
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        args.Premium = 10'000 / GetInstalmentsInYears(mode, 1);
        return args;
    }
    const QString line = QString(42, '_');
};

TEST_F(MoneyBack, PremiumInEachMode)
{
    // Without ppts the paying term is the term, so the rate read is 30 + 0.20 + 0.0020 = 30.202,
    // the T P of the working below.
    AddRates(156, {.ages = {30}, .terms = {20}});
    const struct {
        const char* mode;
        Money premium;
        const char* line;
    } cases[] = {{"Y", 7'074, "Yly Premium : 7073.975"},
                 {"H", 3'594, "Hly Premium ( 7187.25/2 ) : 3593.625"},
                 {"Q", 1'825, "Qly Premium ( 7300.5/4 ) : 1825.125"},
                 {"M", 640, "Mly Premium ( 7678.025/12 ) : 639.8354"},
                 {"S", 608, "Mly Premium ( 7300.5/12 ) : 608.375"},
                 {"E", 608, "Mly Premium ( 7300.5/12 ) : 608.375"}};
    const auto plan = MakePlan(156);
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 20, 2'50'000, c.mode);
        policy.AccidentAmount = 2'50'000;
        Working working;
        EXPECT_EQ(plan->CalcPremiumWithWorking(policy, 0, working), c.premium) << c.mode;
        // The line before the last has the unrounded instalment; the last one, with the riders, is
        // rounded.
        EXPECT_EQ(working.Lines()[working.Lines().size() - 2], c.line);
    }
    TPolicyDetail policy = Policy(30, 20, 2'50'000);
    Working working;
    plan->CalcPremiumWithWorking(policy, 0, working);
    EXPECT_EQ(working.Lines(),
              (QStringList{"Age : 30", "Plan : 156, Term : 20, PPT : 20, S A : 250000, Mode : Y",
                           "T P : 30.202, Mode Rebate : -0.9061, S A Rebate : -2", "T P After Rebate : 27.2959",
                           "Annual Premium (27.2959 * 250000 / 1000) : 6823.975", "Yly Premium : 6823.975", "Premium + Rider Premiums : 6824"}));
}

TEST_F(MoneyBack, RebateAndChecksBySum)
{
    const auto plan = MakePlan(154);
    // The bands end on whole amounts, so 2,49,999.5 falls between two of them and gets no rebate.
    // A single premium (P) gets none at any of these sums.
    const std::pair<Money, Money> rebates[] = {{99'999, 0},    {1'00'000, -1}, {2'49'999, -1},  {2'49'999.5, 0},
                                               {2'50'000, -2}, {5'00'000, -3}, {20'00'000, -4}, {50'00'000, -5}};
    for (const auto& [sum, rebate] : rebates) {
        EXPECT_EQ(plan->GetSARebate(Policy(30, 12, sum), 50), rebate) << sum;
        EXPECT_EQ(plan->GetSARebate(Policy(30, 12, sum, "P"), 50), 0) << sum;
    }
    EXPECT_EQ(plan->CheckSumAssured(Policy(30, 12, 19'000, "Y", {2002, 6, 1})), 3);
    EXPECT_EQ(plan->CheckSumAssured(Policy(30, 12, 30'500, "Y", {2003, 6, 1})), 112);
}

TEST_F(MoneyBack, TermRiderForAWhile)
{
    const TRider rider{
        .RiderInternalNo = 1, .RiderTerm = 15, .RiderPremiumPayingTerm = 15, .RiderSumAssured = 1'00'000, .HolderBirthDate = {1975, 1, 1}};
    // Offered from 16 January 2002 to 31 October 2003, both days included. Within these dates the
    // answer only has to differ from message 83 alone; it need not be empty.
    for (const auto& [doc, offered] : {std::pair(QDate(2002, 1, 15), false), {{2002, 1, 16}, true}, {{2003, 10, 31}, true}, {{2003, 11, 1}, false}})
        EXPECT_EQ(MakePlan(155)->ValidateRider(Policy(30, 15, 1'00'000, "Y", doc), rider, false) == Messages{83}, !offered)
            << doc.toString().toStdString();
}

TEST_F(MoneyBack, PaysBackDuringTheTerm)
{
    // The shares of a plan add up to the sum of 1,00,000: plan 156 pays 20,000 three times and
    // 40,000 at the end. A month after a payout (61, 241) the value is 0 again.
    const struct {
        int plan, month;
        Money value;
    } cases[] = {{154, 48, 20'000},  {154, 96, 20'000}, {154, 144, 60'000}, {155, 60, 25'000},  {155, 120, 25'000},
                 {155, 180, 50'000}, {156, 60, 20'000}, {156, 61, 0},       {156, 120, 20'000}, {156, 180, 20'000},
                 {156, 240, 40'000}, {156, 241, 0},     {157, 60, 15'000},  {157, 240, 15'000}, {157, 300, 40'000}};
    for (const auto& c : cases) {
        const auto plan = MakePlan(c.plan);
        // 400 months lie beyond the longest term of 300, so all premiums are paid.
        EXPECT_EQ(plan->CalcMaturityValue(At(c.plan, 400, c.month)), c.value) << c.plan << ' ' << c.month;
        EXPECT_EQ(plan->CalcMaturityValue(At(c.plan, 24, c.month)), 0) << c.plan << ' ' << c.month;    // lapsed
    }
    BenefitArgs args = At(156, 240, 240);
    // 100 for each 1,000 of the sum adds 10,000 to the last payout of 40,000.
    args.LoyaltyRate = 100;
    args.LoyaltyBasis = "S";
    EXPECT_EQ(MakePlan(156)->CalcMaturityValue(args), 50'000);
    EXPECT_EQ(MakePlan(156)->CalcMaturityValue(At(156, 84, 240, "M")), 14'000);    // paid up
    // Unlike the maturity value, this adds up what was paid so far: 20,000 each after 5 and 10
    // years.
    EXPECT_EQ(MakePlan(156)->CalcSurvivalBenefit(At(156, 150, 150)), 40'000);
}

TEST_F(MoneyBack, PaidUpValueByYearsPaid)
{
    // Each full year adds a fixed amount, and a payout sets the value back. Plan 156 gains 7,000 a
    // year from 0 after year 5 and from 5,000 after year 15, so 19 years give 5,000 + 4 * 7,000 =
    // 33,000. A year paid in advance doesn't count yet: plan 154 with 48 months paid has 30,000 at
    // month 40, but 5,000 once the payout of year 4 is due.
    const struct {
        int plan, paid, gone;
        Money value;
    } cases[] = {{154, 24, 130, 0},       {154, 35, 130, 0},       {154, 36, 130, 30'000},  {154, 48, 130, 5'000},  {154, 48, 40, 30'000},
                 {154, 60, 130, 15'000},  {154, 96, 130, 20'000},  {154, 144, 143, 50'000}, {155, 60, 130, 0},      {155, 120, 130, 7'500},
                 {155, 120, 119, 34'000}, {155, 168, 170, 41'500}, {156, 89, 130, 16'917},  {156, 180, 190, 5'000}, {156, 228, 230, 33'000},
                 {157, 72, 130, 6'200},   {157, 240, 250, 9'000},  {157, 240, 239, 24'800}, {157, 288, 290, 33'800}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CalcPaidUpValue(At(c.plan, c.paid, c.gone, "M")), c.value) << c.plan << ' ' << c.paid;
    BenefitArgs loan = At(156, 89, 130, "M");    // seven years and five months
    // The months beyond the last full year then add nothing; otherwise they add 7,000 * 5 / 12,
    // which makes the 16,917 above.
    loan.NoInterimBonus = true;
    EXPECT_EQ(MakePlan(156)->CalcPaidUpValue(loan), 14'000);
}

TEST_F(MoneyBack, GuaranteedValueWithoutTheYearsPaidBack)
{
    // Only premiums since the last payout count: 84 months by half-years are 14 premiums, less the
    // 10 of the first five years. Before any payout the first year's premium is taken off instead.
    const struct {
        int plan, paid;
        const char* mode;
        QStringList lines;
        Money value;
    } cases[] = {{156, 24, "Y", {"No. Of Premium Paid :2", "Total Premium : (10000.00*2) - 10000.00", "Guranteed Value :10000.00* 0.3"}, 3'000},
                 {156, 84, "H", {"No. Of Premium Paid :4", "Total Premium : 5000.00*4", "Guranteed Value :20000.00* 0.3"}, 6'000},
                 {155, 120, "Y", {"No. Of Premium Paid :0", "Total Premium : 10000.00*0", "Guranteed Value :0.00* 0.3"}, 0},
                 {154, 108, "Q", {"No. Of Premium Paid :4", "Total Premium : 2500.00*4", "Guranteed Value :10000.00* 0.3"}, 3'000},
                 {157, 276, "Y", {"No. Of Premium Paid :3", "Total Premium : 10000.00*3", "Guranteed Value :30000.00* 0.3"}, 9'000}};
    for (const auto& c : cases) {
        Working working;
        EXPECT_EQ(MakePlan(c.plan)->CalcGuaranteedSurrenderValue(At(c.plan, c.paid, c.paid, c.mode), working), c.value) << c.plan;
        const QString value = Text(Fixed{c.value});
        EXPECT_EQ(working.Lines(),
                  QStringList{"Annual Premium :10000.00"} + c.lines + (QStringList{"Vested Bonus : 0.00", "GSV =" + value + " + 0.00", line}));
    }
}

TEST_F(MoneyBack, SurrenderValue)
{
    // AddRows ends with ForgetTariff, so this update has to come before it, and the plan is made
    // after both.
    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 156");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t20\t7\t30", "1A\t20\t9\t50"});
    const auto plan = MakePlan(156);
    Working working;
    EXPECT_EQ(plan->CalcSurrenderValue(At(156, 84, 84), working), 6'000);    // guaranteed; 30 % of 14,000 are less
    // The first seven lines are the working of the guaranteed value, as in the test above.
    EXPECT_EQ(working.Lines().mid(7),
              (QStringList{line, "Surr.Value Factor :30.00", "PaidUp Value :14000.00", "SSV = 14000.00*30.00/100 = 4200.00", line}));
    EXPECT_EQ(plan->CalcSurrenderValue(At(156, 108, 108)), 14'000);    // 50 % of 28,000
    // Two years paid bring nothing once the policy has lapsed, though the guaranteed value alone
    // was 3,000 at month 24.
    EXPECT_EQ(plan->CalcSurrenderValue(At(156, 24, 84)), 0);
}

}
}
