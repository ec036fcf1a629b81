/*
 * Checks the endowment plan 814 from premium to maturity, death, surrender, loan and illustration.
 * The fixture clears the stored tariff and puts in a few rates of its own, so that each amount can
 * be worked out by hand for 2,00,000 over 20 years from June 2015. On() makes such a policy for a
 * given day and a given date up to which it is paid. The assumptions choose where bonus comes
 * from: a fixed rate, or the 4 % or 8 % column of the illustration table.
 */
#include "plans/PlanTest.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace plans {
namespace {

const QDate June2015(2015, 6, 1), June2035(2035, 6, 1);

class Endowment : public PlanTest {
protected:
    Endowment()
    {
        for (const char* table : {"Bonus", "BasicPremium"}) db->Run(QString("delete from ") + table);
        // The plan names the group of final bonus rows to use; without it the FAB row added below
        // would belong to no plan.
        db->Run("update InsurancePlan set FinalAdditionalBonusType = 'FAB' where PlanInternalNo = 814");
        AddRates(814, {.ages = {30}, .terms = {20}});    // 30.202 ‰: 2,00,000 cost 5,520 a year
        // Single premiums have a rate of their own, found by a paying term of 1.
        AddRates(814, {.ages = {30}, .terms = {20}, .ppts = {1}});
        // 18 ‰ and 46 ‰ a year, on 2,00,000 that is 3,600 and 9,200.
        AddRows("IllustrationBonus",
                {"PlanInternalNo\tFromTerm\tToTerm\tFromSA\tToSA\tOption4Percent\tOption8Percent", "814\t0\t99\t0\t999999999\t18\t46"});
        // This row holds for exactly 20 years paid: 60 ‰, or 12,000 on 2,00,000.
        AddRows("FinalAdditionalBonus",
                {"FinalAdditionalBonusType\tPremiumPaidFrom\tPremiumPaidTo\tSumAssuredFrom\tSumAssuredTo\tRate", "FAB\t20\t20\t0\t\t60"});
    }
    static BenefitArgs On(QDate asOn, QDate fup, Assumptions assumptions = {})
    {
        BenefitArgs args{Policy(30, 20, 2'00'000, "Y", June2015), assumptions};
        args.AsOnDate = asOn;
        args.FUP = fup;
        return args;
    }
    const ClockAt clock{QDate(2040, 1, 1)};
    const std::unique_ptr<TDMPlan> plan = MakePlan(814);
    const Assumptions at4{.IllustrationBasis = Assumptions::At4Percent}, at8{.IllustrationBasis = Assumptions::At8Percent}, fifty{.BonusRate = 50};
};

// Rebates come off the rate per thousand before it is multiplied by the sum: 30.202 − 0.604 − 2 =
// 27.598, times 200 gives 5,519.6. Yearly payment saves 2 % and half-yearly 1 %, the shorter modes
// nothing. The instalment is rounded to whole rupees only at the end, as the 1,410.1 in the
// working shows.
TEST_F(Endowment, Plan814Premium)
{
    const struct {
        const char* mode;
        Money sum, accident, premium;
        const char* line;
    } cases[] = {{"Y", 2'00'000, 0, 5'520, "T P : 30.202, Mode Rebate : -0.604, S A Rebate : -2"},
                 {"H", 2'00'000, 0, 2'790, "Hly Premium ( 5580/2 ) : 2790"},
                 {"Q", 2'00'000, 0, 1'410, "Qly Premium ( 5640.4/4 ) : 1410.1"},
                 {"M", 2'00'000, 0, 470, "Mly Premium ( 5640.4/12 ) : 470.0333"},
                 {"S", 2'00'000, 0, 470, "Mly Premium ( 5640.4/12 ) : 470.0333"},
                 {"E", 2'00'000, 0, 470, "Mly Premium ( 5640.4/12 ) : 470.0333"},
                 {"P", 2'00'000, 0, 5'640, "T P : 30.2001, S A Rebate : -2"},
                 {"Y", 1'95'000, 0, 5'772, "T P : 30.202, Mode Rebate : -0.604"},
                 {"Y", 5'00'000, 0, 13'299, "T P : 30.202, Mode Rebate : -0.604, S A Rebate : -3"},
                 {"Y", 2'00'000, 2'00'000, 5'720, "DAB (200000 * 1 / 1000) : 200"}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 20, c.sum, c.mode, June2015);
        policy.AccidentAmount = c.accident;
        // Mode P alone isn't enough: the single rate is stored under a paying term of 1.
        if (policy.Mode == "P") policy.PremiumPayingTerm = 1;
        Working working;
        EXPECT_EQ(plan->CalcPremiumWithWorking(policy, 0, working), c.premium) << c.mode << ' ' << c.sum;
        EXPECT_TRUE(working.Lines().contains(c.line)) << working.Lines().join('\n').toStdString();
    }
    Working working;
    plan->CalcPremiumWithWorking(Policy(30, 20, 2'00'000, "Y", June2015), 0, working);
    EXPECT_EQ(working.Lines(),
              (QStringList{"Age : 30", "Plan : 814, Term : 20, PPT : 20, S A : 200000, Mode : Y",
                           "T P : 30.202, Mode Rebate : -0.604, S A Rebate : -2", "T P After Rebate : 27.598",
                           "Annual Premium (27.598 * 200000 / 1000) : 5519.6", "Yly Premium : 5519.6", "Premium + Rider Premiums : 5520"}));
}

TEST_F(Endowment, Plan814Checks)
{
    const struct {
        int age;
        Money sum;
        Messages messages;
    } cases[] = {{8, 1'05'000, {}}, {7, 1'05'000, {226}}, {30, 95'500, {42}}, {30, 1'02'500, {111}}, {7, 1'02'500, {111, 226}}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.age, 20, c.sum, "Y", June2015);
        policy.Premium = 5'000;
        // Messages are compared with their order, so 111 has to come before 226 when both the sum
        // and the age are refused.
        EXPECT_EQ(plan->ValidatePolicy(policy), c.messages) << c.age << ' ' << c.sum;
    }
    // Accident cover starts at 18; a year younger the limit is 0.
    EXPECT_EQ(plan->GetMaxAccidentSA(Policy(18, 20, 0, "Y", June2015)), 1'00'00'000);
    EXPECT_EQ(plan->GetMaxAccidentSA(Policy(17, 20, 0, "Y", June2015)), 0);
}

TEST_F(Endowment, Plan814Matures)
{
    // Twenty years at 50 ‰ double the sum, and the final bonus comes from the FAB row.
    EXPECT_EQ(plan->CalcMaturityValue(On(June2035, June2035, fifty)), 4'00'000 + 12'000);
    // Twenty times 3,600, with no final bonus at 4 %.
    EXPECT_EQ(plan->CalcMaturityValue(On(June2035, June2035, at4)), 2'72'000);
    // At 8 % the final bonus isn't taken from the FAB row, which would give 12,000: 5,000 are 25
    // ‰.
    EXPECT_EQ(plan->CalcMaturityValue(On(June2035, June2035, at8)), 2'00'000 + 1'84'000 + 5'000);
    for (const auto& [years, rate] : {std::pair(14, 0), {15, 5}, {16, 5}, {22, 45}, {35, 440}, {36, 0}}) {
        BenefitArgs args = On(June2035, June2035, at8);
        // Years overrides the duration, which shows the limits: nothing at 14 or 36, something at
        // 15 and 35. The rates are per thousand, hence 200 times each.
        args.Years = years;
        EXPECT_EQ(plan->CalcFinalAdditionalBonus(args), 200 * rate) << years;
    }
}

TEST_F(Endowment, Plan814PaysOnDeath)
{
    BenefitArgs args = On({2021, 9, 1}, {2022, 6, 1}, at8);
    // The seventh year is running but paid for, so it counts in full: 7 × 9,200.
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 2'64'400);    // seven years of bonus
    args.HolderInternalNo = 7;
    args.AccidentAmount = 1'00'000;
    // Of the three riders only the last adds to the claim. The second ended in 2020, before the
    // death in 2021, and the first pays nothing here. 2,64,400 + 1,00,000 + 50,000.
    args.Riders = {{.HolderInternalNo = 7, .RiderInternalNo = 1, .RiderTerm = 20, .RiderSumAssured = 30'000},
                   {.HolderInternalNo = 7, .RiderInternalNo = 11, .RiderTerm = 5, .RiderSumAssured = 40'000},
                   {.HolderInternalNo = 7, .RiderInternalNo = 11, .RiderTerm = 20, .RiderSumAssured = 50'000}};
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 4'14'400);
    // On the last day before maturity the claim is still whole, on the day itself it is 0, as the
    // maturity value takes over.
    EXPECT_EQ(plan->CalcDeathClaimValue(On(June2035.addDays(-1), June2035, at4)), 2'72'000);
    EXPECT_EQ(plan->CalcDeathClaimValue(On(June2035, June2035, at4)), 0);

    BenefitArgs paidUp = On({2022, 9, 1}, {2019, 8, 1});    // 50 of 240 instalments
    paidUp.Mode = "M";
    // 50/240 of 2,00,000; this value isn't rounded to rupees.
    EXPECT_EQ(plan->CalcDeathClaimValue(paidUp), 41'666.6667);

    // A premium of 29,000: ten times as much, later 105 % of all.
    AddRows("BasicPremium",
            {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1",
             "814\t55\t12\t12\t0\t1900-01-01\t9999-12-31\t0\t999999999\t150\t0"});
    BenefitArgs old{Policy(55, 12, 2'00'000, "Y", June2015)};
    old.FUP = {2016, 6, 1};
    EXPECT_EQ(plan->CalcDeathClaimValue(old), 2'90'000);
    // Twelve premiums are paid by now, 3,48,000. 105 % of them are 3,65,400, more than ten times
    // one premium.
    old.AsOnDate = {2026, 7, 1};
    old.FUP = {2027, 6, 1};
    EXPECT_EQ(plan->CalcDeathClaimValue(old), 3'65'400);
}

TEST_F(Endowment, Plan814SurrendersAndLends)
{
    // Three full years of premiums are needed: 35 months are too few, 36 are enough.
    EXPECT_FALSE(plan->IsSurrenderValueAcquired(On(June2035, {2018, 5, 1})));
    EXPECT_TRUE(plan->IsSurrenderValueAcquired(On(June2035, {2018, 6, 1})));
    // Half of six premiums and 17.58 % of 60,000.
    Working working;
    EXPECT_EQ(plan->CalcSurrenderValue(On({2021, 6, 1}, {2021, 6, 1}, fifty), working), 27'108);
    EXPECT_EQ(working.Lines()[3], "Guranteed Value :33120.00 * 0.5 = 16560");
    // Both loans go up to the next multiple of 250.
    EXPECT_EQ(plan->CalcLoanAmount(On({2021, 6, 1}, {2021, 6, 1}, fifty)), 24'500);    // 90 % are 24,397
    EXPECT_EQ(plan->CalcLoanAmount(On({2021, 7, 1}, {2021, 6, 1}, fifty)), 21'750);    // 80 % are 21,686
    // The percentage falls by ten at terms of 24, 28 and 32 years, and by ten more when a premium
    // is overdue.
    const struct {
        int term;
        Money percent, inArrears;
    } cases[] = {{23, 90, 80}, {24, 80, 70}, {27, 80, 70}, {28, 70, 60}, {31, 70, 60}, {32, 60, 50}};
    for (const auto& c : cases) {
        BenefitArgs args = On({2021, 6, 1}, {2021, 6, 1});
        args.Term = args.PremiumPayingTerm = c.term;
        EXPECT_EQ(plan->GetLoanPercent(args), c.percent) << c.term;
        args.AsOnDate = {2021, 7, 1};
        EXPECT_EQ(plan->GetLoanPercent(args), c.inArrears) << c.term;
        // Once all premiums are paid nothing can be overdue, so the higher percentage is back
        // although the day is the same.
        args.FUP = args.DOC.addYears(c.term);
        EXPECT_EQ(plan->GetLoanPercent(args), c.percent) << c.term;
    }
}

TEST_F(Endowment, Plan814OtherAnswers)
{
    // Both pairs of dates lie three months and twenty days apart, yet give 1 and 3: the distance
    // alone doesn't decide.
    EXPECT_EQ(plan->CalcBackdatingMonths({2015, 4, 10}, {2015, 7, 30}), 1);
    EXPECT_EQ(plan->CalcBackdatingMonths({2015, 6, 10}, {2015, 9, 30}), 3);
    EXPECT_TRUE(plan->AllowsBackdating());
    EXPECT_TRUE(plan->IsServiceTaxApplicable(June2015));
    QStringList notes;
    plan->AddPlanNotes(notes);
    EXPECT_EQ(notes, QStringList{Tr("IDS_40")});
    BenefitArgs args = On({2018, 9, 1}, {2019, 6, 1}, at4);
    // Four years are paid, so the amount stands in the entry with index 4: 2,00,000 and 4 × 3,600.
    // The entries before it are 0.
    EXPECT_EQ(plan->FillPayoutSchedule(args), (std::vector<Money>{0, 0, 0, 0, 2'14'400}));
    args.AccidentAmount = 1'00'000;
    // One entry for each of the 20 years and one for the start.
    EXPECT_EQ(plan->FillIllustrationSchedule(args).size(), 21);
    args.Premium = 5'520;
    args.AsOnDate = {2019, 9, 10};
    EXPECT_EQ(plan->CalcRevivalLateFee(args, 1), 131);
}

}
}
