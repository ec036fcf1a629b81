/*
 * Checks the premium, limits, riders and benefits of plan 836, whose premiums stop before the term
 * ends. The fixture creates the plan object first; SetUp then adds the tariff rows for ages 30 and
 * 50. After builds a policy as it stands some years from its start and sets the next due date
 * apart from the valuation date. From these two dates the plan tells whether a policy is in force,
 * fully paid, lapsed or matured.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

// 50 per thousand for 25 years, paid for 16; 120 at the age of 50, paid for ten.
class LimitedPremium : public PlanTest {
protected:
    void SetUp() override
    {
        AddRows("BasicPremium",
                {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1",
                 "836\t30\t25\t16\t0\t1900-01-01\t9999-12-31\t0\t999999999\t50\t0",
                 "836\t50\t25\t10\t0\t1900-01-01\t9999-12-31\t0\t999999999\t120\t0"});
        db->Run("update InsurancePlan set WithProfit = 0 where PlanInternalNo = 836");    // bonus has tests of its own
        // GoogleTest builds the fixture, plan included, before it calls SetUp, so plan already
        // exists when the table is changed.
        ForgetTariff();
    }
    // yearsPaid sets the first unpaid due date: After(5, 6) is paid a year ahead, After(7, 5) has
    // lapsed. An age other than 50 gets 16 years of premiums, so only 30 and 50 match a row of
    // SetUp.
    static BenefitArgs After(int years, int yearsPaid, int age = 30, const char* mode = "Y", Money sum = 10'00'000)
    {
        BenefitArgs args{Policy(age, 25, sum, mode, {2016, 6, 1})};
        args.HolderInternalNo = 1;
        args.PremiumPayingTerm = age == 50 ? 10 : 16;
        args.AsOnDate = args.DOC.addYears(years);
        args.FUP = args.DOC.addYears(yearsPaid);
        return args;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(836);
};

// The insurer's own example: 1,00,000 at the tabular rate 84.80, yearly, is 8,310.40 before tax.
TEST_F(LimitedPremium, Plan836MatchesThePublishedFigure)
{
    // The yearly rebate of 2 % takes 84.80 to 83.104.
    TPolicyDetail policy = Policy(8, 16, 1'00'000, "Y", {2020, 1, 1});
    policy.PremiumPayingTerm = 10;
    Working working;
    EXPECT_EQ(plan->CalcPremiumWithWorking(policy, 0, working), 8'310);
    EXPECT_TRUE(working.Lines().contains("Annual Premium (83.104 * 100000 / 1000) : 8310.4")) << working.Lines().join('\n').toStdString();
}

TEST_F(LimitedPremium, Plan836PricesSumAndAccidentCover)
{
    BenefitArgs args = After(0, 0);
    args.AccidentAmount = 10'00'000;
    Working working;
    EXPECT_EQ(plan->CalcPremiumWithWorking(args, 0, working), 48'800);
    EXPECT_EQ(working.Lines(),
              QStringList({"Age : 30", "Plan : 836, Term : 25, PPT : 16, S A : 1000000, Mode : Y", "T P : 50, Mode Rebate : -1, S A Rebate : -1.5",
                           "T P After Rebate : 47.5", "Annual Premium (47.5 * 1000000 / 1000) : 47500", "DAB (1000000 * 1.3 / 1000) : 1300",
                           "Annual Premium After DAB (47500+1300) : 48800", "Yly Premium : 48800", "Premium + Rider Premiums : 48800"}))
        << working.Lines().join('\n').toStdString();
    // Half-yearly the mode rebate is only 0.5: 48 x 1,000 + 1,300 = 49,300, halved. Quarterly and
    // monthly have none, so 49,800 is divided by 4 and by 12.
    for (const auto& [mode, premium] : {std::pair("H", 24'650), {"Q", 12'450}, {"M", 4'150}}) {
        args.Mode = mode;
        EXPECT_EQ(plan->CalcPremiumWithWorking(args), premium) << mode;
    }
    // The sums lie on both sides of a rebate step: below 5,00,000 the rate is 49, from there
    // 47.75, and from 15,00,000 it is 47.25.
    for (const auto& [sum, premium] : {std::pair(4'99'999, 24'500), {5'00'000, 23'875}, {14'99'999, 71'250}, {15'00'000, 70'875}})
        EXPECT_EQ(plan->CalcPremiumWithWorking(After(0, 0, 30, "Y", sum)), premium) << sum;

    const struct {
        int ppt, term;
        Money rate;
    } rates[] = {{5, 25, 3.15}, {9, 23, 1.85}, {9, 24, 1.9}, {16, 16, 1}, {17, 17, 0}, {4, 10, 0}, {10, 9, 0}};
    for (const auto& r : rates) {
        TPolicyDetail policy = Policy(30, r.term, 10'00'000);
        policy.PremiumPayingTerm = r.ppt;
        EXPECT_EQ(plan->GetDABRate(policy, 30), r.rate) << r.ppt << ' ' << r.term;
    }
}

TEST_F(LimitedPremium, Plan836Checks)
{
    // The order of the messages counts: at 51 with 2,05,000 the one for the sum, 8, comes before
    // 291 for the age.
    const struct {
        int age;
        Money sum;
        const char* messages;
    } cases[] = {{30, 2'00'000, ""}, {30, 1'90'000, "57"}, {30, 2'05'000, "8"},    {7, 2'00'000, "226"},
                 {8, 2'00'000, ""},  {50, 2'00'000, ""},   {51, 2'05'000, "8,291"}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.age, 25, c.sum);
        policy.Premium = 10'000;
        EXPECT_EQ(Join(plan->ValidatePolicy(policy)), c.messages) << c.age << ' ' << c.sum;
    }
    // Three full years must be paid. A due date one day short of that isn't enough, however late
    // the valuation.
    for (const auto& [day, acquired] : {std::pair(QDate(2019, 5, 31), false), {{2019, 6, 1}, true}}) {
        BenefitArgs args = After(30, 3);
        args.FUP = day;
        EXPECT_EQ(plan->IsSurrenderValueAcquired(args), acquired) << day.toString().toStdString();
    }
}

TEST_F(LimitedPremium, Plan836Riders)
{
    AddRows("RiderPremium", {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tFemaleRate\tApplicableFrom\tApplicableTo",
                             "836\t11\t30\t25\t16\t4\t\t1900-01-01\t9999-12-31", "836\t12\t30\t25\t16\t6\t5\t1900-01-01\t9999-12-31"});
    const TPolicyDetail policy = After(0, 0, 30, "H");
    const auto rider = [&](int no, int age = 30) { return TRider{1, no, 25, 16, 1'00'000, 0, policy.DOC.addYears(-age), "F"}; };
    // 1,00,000 at 4 ‰ is 400, halved and less 1 % 198. Rider 11 has no female rate, so the common
    // one applies; rider 12 uses the female 5 ‰ and keeps the half rupee.
    EXPECT_EQ(plan->CalcRiderPremium(policy, rider(11)), 198);
    EXPECT_EQ(plan->CalcRiderPremium(policy, rider(12)), 247.5);
    // Age and term together may reach 75: with 25 years 50 passes and 51 doesn't. A term of 20 is
    // refused even at 30.
    const struct {
        int term, age;
        const char* messages;
    } cases[] = {{25, 50, ""}, {25, 51, "292"}, {21, 54, ""}, {21, 55, "292"}, {16, 59, ""}, {16, 60, "292"}, {20, 30, "292"}, {25, 17, "52"}};
    for (const auto& c : cases) {
        TPolicyDetail of = policy;
        of.Term = c.term;
        TRider term = rider(11, c.age);
        term.RiderTerm = c.term;
        EXPECT_EQ(Join(plan->ValidateRider(of, term)), c.messages) << c.term << ' ' << c.age;
    }
}

TEST_F(LimitedPremium, Plan836Values)
{
    // Five of 16 premiums keep 5/16 of the sum; two are too few to keep anything.
    EXPECT_EQ(plan->CalcPaidUpValue(After(5, 5)), 3'12'500);
    EXPECT_EQ(plan->CalcPaidUpValue(After(5, 2)), 0);
    EXPECT_EQ(plan->CalcMaturityValue(After(25, 16)), 10'00'000);
    db->Run("delete from SurrenderGsv where PlanInternalNo = 814");
    ForgetTariff();
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(After(5, 5)), 1'18'750);    // 50 % of 5 x 47,500
}

TEST_F(LimitedPremium, Plan836OnDeath)
{
    EXPECT_EQ(plan->CalcDeathClaimValue(After(5, 6)), 10'00'000);
    BenefitArgs insured = After(5, 6);
    insured.AccidentAmount = 2'00'000;
    // Only the last rider pays: number 1 adds nothing here, and the second ended after five years.
    // That makes 10,00,000 + 2,00,000 for the accident + 1,00,000.
    insured.Riders = {{1, 1, 25, 16, 4'00'000}, {1, 11, 5, 5, 50'000}, {1, 11, 6, 6, 1'00'000}};
    EXPECT_EQ(plan->CalcDeathClaimValue(insured), 13'00'000);
    // Ten yearly premiums of 1,16,100; after the tenth 105 % of what was paid.
    EXPECT_EQ(plan->CalcDeathClaimValue(After(5, 6, 50)), 11'61'000);
    // Premiums were due for ten years only, so this policy is fully paid and not lapsed.
    EXPECT_EQ(plan->CalcDeathClaimValue(After(12, 10, 50)), 12'19'050);
    EXPECT_EQ(plan->CalcDeathClaimValue(After(25, 16)), 0);
    EXPECT_EQ(plan->CalcDeathClaimValue(After(8, 4)), 2'50'000);    // paid up
}

TEST_F(LimitedPremium, Plan836Loans)
{
    // A policy in force or fully paid gets 90 %, a lapsed one 80 %.
    EXPECT_EQ(plan->GetLoanPercent(After(5, 6)), 90);
    EXPECT_EQ(plan->GetLoanPercent(After(7, 5)), 80);
    EXPECT_EQ(plan->GetLoanPercent(After(20, 16)), 90);
}

}
}
