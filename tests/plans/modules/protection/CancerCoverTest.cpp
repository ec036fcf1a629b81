/*
 * Checks plan 905, a cancer cover priced per thousand of the sum by option, sex, age and term,
 * with nothing to pay on death or surrender. Cover builds a policy, the plan of the fixture prices
 * or validates it, and FillBenefitTable lays out premiums and benefits by policy year for a stage
 * and a date of diagnosis. Sums are grouped the Indian way, so 10'00'000 is a million.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class CancerCoverTest : public PlanTest {
protected:
    static TPolicyDetail Cover(int age, int term, int option, const QString& sex = "M", const QString& mode = "Y", Money sum = 10'00'000)
    {
        TPolicyDetail policy = Policy(age, term, sum, mode, {2018, 6, 1});
        policy.CancerCoverOption = option;
        policy.HolderSex = sex;
        return policy;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(905);
};

TEST_F(CancerCoverTest, PriceByOptionAndSex)
{
    // Sex is read in either case; an empty sex, option 3 or an age and term without a rate prices
    // at 0. Quarterly payment has no surcharge: 7,910 / 4 = 1,977.5 comes out at 1,977.
    const struct {
        int age, term, option;
        const char *sex, *mode;
        Money premium;
    } cases[] = {{30, 20, 1, "M", "Y", 1'190},  {30, 20, 1, "f", "Y", 2'420}, {30, 20, 2, "M", "Y", 1'580}, {30, 20, 2, "F", "Y", 3'350},
                 {65, 10, 2, "m", "Y", 32'060}, {45, 30, 1, "M", "H", 4'034},    // 2 % more
                 {45, 30, 1, "M", "Q", 1'977},  {30, 20, 1, "", "Y", 0},      {30, 20, 3, "M", "Y", 0},     {46, 30, 1, "M", "Y", 0}};
    for (const auto& c : cases)
        EXPECT_EQ(plan->CalcPremiumWithWorking(Cover(c.age, c.term, c.option, c.sex, c.mode)), c.premium)
            << c.age << ' ' << c.option << c.sex << c.mode;
    Working working;
    plan->CalcPremiumWithWorking(Cover(45, 30, 1, "M", "H"), 0, working);
    EXPECT_EQ(working.Lines(),
              (QStringList{"Age : 45", "Plan : 905, Optiton : 1, Term : 30, PPT : 30, S A : 1000000, Mode : H", "T P : 7.91, Mode Rebate : 0.1582",
                           "T P After Rebate : 8.0682", "Annual Premium (8.0682 * 1000000 / 1000) : 8068.2", "Hly Premium ( 8068.2/2 ) : 4034.1",
                           "Premium + Rider Premiums : 4034"}));
}

TEST_F(CancerCoverTest, StarterTariffHasThePublishedRates)
{
    const struct {
        int term, age;
        double rates[4];    // men and women under option 1, then under option 2
    } cases[] = {{10, 40, {1.69, 3.72, 2.18, 4.93}}, {10, 50, {5.04, 6.93, 6.69, 9.10}},  {10, 65, {23.77, 13.92, 32.06, 18.49}},
                 {20, 30, {1.19, 2.42, 1.58, 3.35}}, {20, 40, {2.58, 4.70, 3.58, 6.57}},  {20, 55, {13.81, 10.50, 19.72, 14.59}},
                 {30, 20, {0.92, 1.54, 1.18, 2.11}}, {30, 45, {7.91, 7.66, 11.33, 10.76}}};
    // i changes the sex first and the option second: 0 and 1 are M and F under option 1, 2 and 3
    // the same under option 2.
    for (const auto& c : cases)
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(plan->GetBasicPremiumRate(Cover(c.age, c.term, 1 + i / 2, i % 2 ? "F" : "M"), c.age), c.rates[i])
                << c.term << ' ' << c.age << ' ' << i;
}

// The starter tariff knows only some of the rates.
TEST_F(CancerCoverTest, SaysWhatRateIsMissing)
{
    TPolicyDetail policy = Cover(31, 20, 1);
    Working working;
    EXPECT_EQ(plan->CalcPremiumWithWorking(policy, 0, working), 0);
    EXPECT_EQ(working.Lines().last(), "The tariff has no premium rate for this option, sex, age and term");
    EXPECT_EQ(Join(plan->ValidatePolicy(policy)), "323");
    // Above, a premium of 0 led straight to 323. One that is typed must first reach 2,400, so
    // 2,399 brings 314 alone.
    for (const auto& [typed, message] : {std::pair(2'399, "314"), {2'400, "323"}}) {
        policy.Premium = typed;
        EXPECT_EQ(Join(plan->ValidatePolicy(policy)), message) << typed;
    }
    policy.Premium = 0;
    policy.CancerCoverOption = 0;
    EXPECT_EQ(Join(plan->ValidatePolicy(policy)), "314") << "none was asked for yet";

    // The same plan object has already failed on this lookup, so a kept copy of the tariff would
    // miss the new row. 2.5 per thousand of 10 lakh is 2,500.
    AddRows("BasicPremium905", {"CancerCoverOption\tTerm\tAge\tRate\tFemaleRate", "1\t20\t31\t2.5\t3"});
    policy = Cover(31, 20, 1);
    policy.Premium = plan->CalcPremiumWithWorking(policy);
    EXPECT_EQ(policy.Premium, 2'500);
    EXPECT_EQ(Join(plan->ValidatePolicy(policy)), "");
}

TEST_F(CancerCoverTest, Limits)
{
    const QDate doc(2018, 6, 1);
    // The lists fit a cover that ends between 50 and 75: at 20 only 30 years will do, at 65 only
    // 10, and at 40 there are 21 terms, as from 10 to 30.
    EXPECT_EQ(plan->GetTermList(20, doc), std::vector{30});
    EXPECT_EQ(plan->GetTermList(65, doc), std::vector{10});
    EXPECT_EQ(plan->GetTermList(40, doc).size(), 21u);
    // The premium of 2,400 keeps the message about the minimum away. It isn't held against the
    // tariff, since 50 lakh at 2.58 would cost 12,900.
    for (const auto& [sum, message] : {std::pair(9'00'000, "116"), {10'50'000, "69"}, {51'00'000, "34"}, {50'00'000, ""}}) {
        TPolicyDetail policy = Cover(40, 20, 1, "M", "Y", sum);
        policy.Premium = 2'400;
        EXPECT_EQ(Join(plan->ValidatePolicy(policy)), message) << sum;
    }
    EXPECT_THROW(plan->CheckEntryAge(Cover(19, 30, 1)), DatabaseError);
    EXPECT_THROW(plan->CheckEntryAge(Cover(66, 10, 1)), DatabaseError);
    BenefitArgs args{Cover(40, 20, 1)};
    args.AsOnDate = doc.addYears(10);
    args.FUP = doc.addYears(11);
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 0);
    EXPECT_EQ(plan->CalcSurrenderValue(args), 0);
    EXPECT_EQ(plan->GetBenefitSATotal(args), 0);
    EXPECT_EQ(plan->GetBenefitSA(args), 10'00'000);
}

// 3.58 per thousand and no tax row: 3,580 a year. Found after 3 years, when the sum has risen to 13 lakh.
TEST_F(CancerCoverTest, BenefitsOfBothStages)
{
    db->Run("delete from PlanServiceTax where PlanInternalNo = 905");
    const TPolicyDetail policy = Cover(40, 20, 2);
    const auto early = plan->FillBenefitTable(policy, 1, policy.DOC.addYears(3));
    // Stage 1 pays a quarter of the raised sum, 25 % of 13 lakh being 3,25,000, and no premium is
    // due in years 3 to 5.
    ASSERT_EQ(early.size(), 21u);
    for (const TCashFlow& row : early) {
        EXPECT_EQ(row.Premium, row.Year < 3 || (row.Year >= 6 && row.Year < 20) ? 3'580 : 0) << row.Year;
        EXPECT_EQ(row.Benefit, row.Year == 3 ? 3'25'000 : 0) << row.Year;
    }
    EXPECT_EQ(plan->FillBenefitTable(policy, 1, policy.DOC.addYears(2).addDays(1))[3].Benefit, 3'00'000) << "on the next anniversary";

    // The sum and eleven months' income, nine full years, and the last month of the tenth
    const auto late = plan->FillBenefitTable(policy, 2, policy.DOC.addYears(3));
    // The income is 1 % of 13 lakh a month, 120 times: 13,00,000 + 11 * 13,000 = 14,43,000 in year
    // 3, then 12 * 13,000 = 1,56,000 a year.
    ASSERT_EQ(late.size(), 21u);
    for (const TCashFlow& row : late) {
        EXPECT_EQ(row.Premium, row.Year < 3 ? 3'580 : 0) << row.Year;
        const Money benefit = row.Year == 3 ? 14'43'000 : row.Year > 3 && row.Year < 13 ? 1'56'000 : row.Year == 13 ? 13'000 : 0;
        EXPECT_EQ(row.Benefit, benefit) << row.Year;
    }
    for (const int years : {5, 8})
        EXPECT_EQ(plan->FillBenefitTable(policy, 1, policy.DOC.addYears(years))[years].Benefit, 3'75'000) << "half more at most";
    // The income outlasts the term of 20 years: found in year 15, it runs into year 25, which
    // takes rows 0 to 25.
    EXPECT_EQ(plan->FillBenefitTable(policy, 2, policy.DOC.addYears(15)).size(), 26u);
}

TEST_F(CancerCoverTest, AnIncomeFromTheEndOfFebruaryHasAsManyMonths)
{
    // Adds up the whole income for one start date. In ordinary years the 29th falls back to the
    // 28th, and counting months from there must not gain or lose a payment against the 15th.
    const auto paid = [&](QDate commencement, int years) {
        TPolicyDetail policy = Cover(40, 20, 1);
        policy.DOC = commencement;
        Money all;
        for (const TCashFlow& row : plan->FillBenefitTable(policy, 2, commencement.addYears(years))) all += row.Benefit;
        return all;
    };
    for (const int years : {2, 4}) EXPECT_EQ(paid({2020, 2, 29}, years), paid({2020, 2, 15}, years)) << years;
}

}
}
