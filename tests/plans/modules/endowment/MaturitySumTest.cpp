/*
 * Checks plan 826, which is bought with one premium and carries two linked sums, one for death and
 * a smaller one for maturity. The tariff rate applies to the maturity sum; at the rate used here
 * the death sum is five times as large, and the figures below rely on that. Policies are placed by
 * months from the start, because payouts, surrender values and loyalty turn on exact months.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

// 1,000 at maturity cost 500 at once.
class MaturitySumTest : public PlanTest {
protected:
    void SetUp() override
    {
        AddRows("BasicPremium",
                {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1",
                 "826\t30\t12\t1\t0\t1900-01-01\t9999-12-31\t0\t999999999\t500\t0"});
    }
    static BenefitArgs After(int months, Money sum = 10'00'000)
    {
        BenefitArgs args{Policy(30, 12, sum, "P", {2014, 10, 1})};
        args.PremiumPayingTerm = 1;
        args.AsOnDate = args.DOC.addMonths(months);
        args.FUP = args.DOC.addYears(1);
        return args;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(826);
};

TEST_F(MaturitySumTest, Plan826KeepsBothSumsInStep)
{
    // A fifth of the sum is taken to a step of 5,000: 1,02,549 falls to 1,00,000, 1,02,550 rises
    // to 1,05,000.
    for (const auto& [sum, maturity] : {std::pair(10'00'000, 2'00'000), {5'12'745, 1'00'000}, {5'12'750, 1'05'000}, {0, 0}})
        EXPECT_EQ(plan->CalcMaturitySA(After(0), sum), maturity) << sum;
    EXPECT_EQ(plan->CalcSAOfMaturitySA(After(0), 2'00'000), 10'00'000);
    EXPECT_EQ(plan->CalcPaidUpValue(After(36)), 2'00'000) << "not what death would pay";
    EXPECT_EQ(plan->CalcPaidUpValue(After(140)), 1'30'000) << "less what was paid after 10 and 11 years";
    EXPECT_EQ(plan->CheckSumAssured(After(0, 2'75'000)), 268);
    EXPECT_EQ(plan->CheckSumAssured(After(0, 3'00'000)), 0);
    EXPECT_EQ(plan->GetBenefitSATotal(After(0)), 9'00'000);
    TPolicyDetail tooOld = After(0);
    tooOld.HolderBirthDate = {1930, 1, 1};    // no rate
    // Without a rate the maturity sum is zero, and the check then answers as it does for a sum
    // that is too low.
    EXPECT_EQ(plan->CalcMaturitySA(tooOld, 10'00'000), 0);
    EXPECT_EQ(plan->CheckSumAssured(tooOld), 268);
}

TEST_F(MaturitySumTest, Plan826RebatesByTheMaturitySum)
{
    const struct {
        Money sum, premium;
        const char* line;
    } cases[] = {{7'25'000, 72'500, "T P : 100"},                         // 1,45,000
                 {10'00'000, 97'000, "T P : 100, S A Rebate : -3"},       // 2,00,000 at 15 less
                 {20'00'000, 1'92'000, "T P : 100, S A Rebate : -4"}};    // 4,00,000 at 20 less
    for (const auto& c : cases) {
        Working working;
        EXPECT_EQ(plan->CalcPremiumWithWorking(After(0, c.sum), 0, working), c.premium);
        // Whole lines are compared, so a plain "T P : 100" also proves that 7,25,000 gets no
        // rebate.
        EXPECT_TRUE(working.Lines().contains(c.line)) << working.Lines().join('\n').toStdString();
    }
}

// The rebate depends on the sum that is being sought. For 1,97,500 the maturity sum is 3,95,000 at
// a rate of 100 and 4,07,216 at 97; that is past 4,00,000, so 96 applies and 4,11,458 goes to
// 4,10,000.
TEST_F(MaturitySumTest, Plan826FindsTheSumForAnAmount)
{
    // 73,000 buy 1,45,000; 75,000 buy 1,50,000 and with its rebate 1,55,000; 1,97,500 reach the next rebate on the way.
    for (const auto& [premium, sum] : {std::pair(73'000, 7'25'000), {75'000, 7'75'000}, {1'97'500, 20'50'000}})
        EXPECT_EQ(plan->CalcSAFromPremium(After(0), premium, false).value, sum) << premium;
    // The end of the term pays 65 % of the maturity sum. One rupee over 1,30,000 needs the next
    // step, 2,05,000; a tiny target still gets the least sum; a month without a payout finds
    // nothing.
    const struct {
        int months;
        Money target, sum, achieved;
    } cases[] = {{144, 1'30'000, 10'00'000, 1'30'000}, {144, 1'30'001, 10'25'000, 1'33'250}, {144, 1'000, 3'00'000, 39'000}, {143, 1'30'000, 0, 0}};
    for (const auto& c : cases) {
        const Found found = plan->CalcSAForTargetAmount(After(c.months), c.target);
        EXPECT_EQ(found.value, c.sum) << c.target;
        EXPECT_EQ(found.achieved, c.achieved) << c.target;
    }
}

TEST_F(MaturitySumTest, Plan826PaysInThreeParts)
{
    // A payout belongs to its own month: 15 % at 120, 20 % at 132, the other 65 % at 144, and
    // nothing at 121.
    for (const auto& [months, value] : {std::pair(120, 30'000), {121, 0}, {132, 40'000}, {144, 1'30'000}})
        EXPECT_EQ(plan->CalcMaturityValue(After(months)), value) << months;
    BenefitArgs end = After(144);
    end.LoyaltyRate = 100;
    // M takes 100 ‰ of the maturity sum, N the same for each year that counts, S takes it of the
    // death sum.
    for (const auto& [basis, loyalty] : {std::pair("M", 20'000), {"N", 1'40'000}, {"S", 1'00'000}}) {    // N: for seven years
        end.LoyaltyBasis = basis;
        EXPECT_EQ(plan->CalcMaturityValue(end), 1'30'000 + loyalty) << basis;
    }
}

TEST_F(MaturitySumTest, Plan826SurrenderValues)
{
    // The guarantee is 70 % of 97,000 in the first year and 90 % later. At 120 months the payout
    // of 30,000 comes off both values, which takes the special one below zero.
    const struct {
        int months;
        Money guaranteed, special;
    } cases[] = {{6, 67'900, 40'620}, {12, 87'300, 81'280}, {18, 87'300, 84'460}, {120, 57'300, -30'000}};
    for (const auto& c : cases) {
        EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(After(c.months)), c.guaranteed) << c.months;
        EXPECT_EQ(plan->CalcSpecialSurrenderValue(After(c.months)), c.special) << c.months;
    }
    EXPECT_EQ(plan->CalcSurrenderValue(After(6)), 67'900);
    EXPECT_EQ(plan->CalcSurrenderValue(After(144)), 0);
    db->Run("update InsurancePlan set SurrenderTable = '9' where PlanInternalNo = 826");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "9\t12\t2\t45"});    // later the tariff's factors
    // 24 months are duration 2, so 45 % of the maturity sum is due.
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(After(24)), 90'000);
}

TEST_F(MaturitySumTest, Plan826AddsLoyaltyOnDeathFromTheSixthYear)
{
    // N counts years from the sixth on, including the one just begun: one at 60 months, four at
    // 96. Before the start and from maturity there is no claim.
    const struct {
        int months;
        const char* basis;
        Money claim;
    } cases[] = {{-1, "M", 0},         {0, "M", 10'00'000},  {59, "M", 10'00'000},  {60, "M", 10'20'000},
                 {60, "N", 10'20'000}, {96, "N", 10'80'000}, {143, "M", 10'20'000}, {144, "M", 0}};
    for (const auto& c : cases) {
        BenefitArgs args = After(c.months);
        args.LoyaltyRate = 100;
        args.LoyaltyBasis = c.basis;
        EXPECT_EQ(plan->CalcDeathClaimValue(args), c.claim) << c.months << c.basis;
    }
}

TEST_F(MaturitySumTest, Plan826Loans)
{
    // The share grows from 50 to 60 and 70 %, and the loan goes to the nearest 250: 43,650 becomes
    // 43,750.
    for (const auto& [months, loan] : {std::pair(11, 0), {12, 43'750}, {36, 52'500}, {72, 61'000}})    // of a surrender value of 87,300
        EXPECT_EQ(plan->CalcLoanAmount(After(months)), loan) << months;
    for (const auto& [day, rate] : {std::pair(QDate(2013, 3, 31), 10.0), {{2013, 4, 1}, 10.5}, {{2017, 6, 8}, 10.5}, {{2017, 6, 9}, 10.0}})
        EXPECT_EQ(plan->GetLoanInterestRate(day), Money(rate)) << day.toString().toStdString();
}

}
}
