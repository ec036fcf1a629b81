/*
 * Checks plan 186, whose bonus is reckoned on the premiums paid so far and not on the sum assured.
 * The fixture stores one rate for the first year and one for the later ones, and At() sets how
 * long was paid and how long the policy has run. Most tests assume a bonus rate; DeclaredRates
 * passes 0 and adds rows to the emptied Bonus table instead. Since the base grows with each
 * premium, the expected amounts are sums over single years.
 */
#include "plans/PlanTest.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

// 1,00,000 for ten years, paid for three: 2,950 (30.1003 less 2 %) in the first year, 22,550 in the others.
class BonusOnPremiums : public PlanTest {
protected:
    BonusOnPremiums()
    {
        db->Run("delete from Bonus");
        // The rows that DeclaredRates adds carry this type, and the plan has to name it for them
        // to apply.
        db->Run("update InsurancePlan set BonusType = '186' where PlanInternalNo = 186");
        AddRates(186, {.ages = {30}, .terms = {10}, .ppts = {3}, .fromYears = {0, 2}});
    }
    static BenefitArgs At(int paid, int gone, Money bonusRate = 40, const char* mode = "Y")
    {
        BenefitArgs args{Policy(30, 10, 1'00'000, mode), Assumptions{.BonusRate = bonusRate}};
        args.PremiumPayingTerm = 3;
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        return args;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(186);
    const ClockAt clock{QDate(2045, 1, 1)};
};

TEST_F(BonusOnPremiums, PremiumsAndRebates)
{
    EXPECT_EQ(plan->CalcPremiumWithWorking(At(0, 0)), 2'950);
    // Year 0 and year 1 both mean the first year's premium; from 2 on the higher one holds.
    EXPECT_EQ(plan->CalcPremiumWithWorking(At(0, 0), 1), 2'950);
    EXPECT_EQ(plan->CalcPremiumWithWorking(At(0, 0), 2), 22'550);
    const struct {
        int ppt;
        Money sum;
        int fromYear;
        // The rebate depends on the paying term, the sum and the year. For four years of payment
        // 4,99,999.9 still belongs to the band with 3.3, and 4,99,999.95 doesn't. Six years get
        // nothing even for 10,00,000.
        Money rebate;
    } cases[] = {{3, 2'00'000, 0, -7.5}, {3, 2'00'000, 2, -3.75}, {5, 10'00'000, 2, -3.75}, {4, 4'99'999.9, 2, -3.3},
                 {4, 4'99'999.95, 2, 0}, {5, 1'95'000, 0, 0},     {6, 10'00'000, 0, 0}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 10, c.sum);
        policy.PremiumPayingTerm = c.ppt;
        EXPECT_EQ(plan->GetSARebate(policy, 50, c.fromYear), c.rebate) << c.ppt << ' ' << c.sum;
    }
    for (const auto& [sum, message] : {std::pair(99'000, 42), {1'02'500, 111}, {1'05'000, 0}})
        EXPECT_EQ(plan->CheckSumAssured(Policy(30, 10, sum)), message) << sum;
    EXPECT_EQ(plan->CalcModeRebate("H", 100), 0);
}

// The yearly bonus is 118, then 1,020, then 1,922, which stays the same once the premiums end.
// Three years give 3,060 and ten give 118 + 1,020 + 8 × 1,922 = 16,514. With two premiums paid it
// stays at 1,020: 118 + 9 × 1,020 = 9,298.
TEST_F(BonusOnPremiums, Values)
{
    // 40 ‰ of 2,950, of 25,500 and then of 48,050 a year.
    EXPECT_EQ(plan->CalcVestedBonus(At(36, 36)), 3'060);
    // A month short of three years nothing has vested.
    EXPECT_EQ(plan->CalcVestedBonus(At(36, 35)), 0);
    EXPECT_EQ(plan->CalcMaturityValue(At(36, 120)), 48'050 + 16'514);
    EXPECT_EQ(plan->CalcMaturityValue(At(36, 119)), 0);
    EXPECT_EQ(plan->CalcMaturityValue(At(24, 120)), 25'500 + 9'298) << "no bonus on the third premium, which wasn't paid";
    EXPECT_EQ(plan->CalcPaidUpValue(At(24, 30)), 25'500);
    EXPECT_EQ(plan->CalcPaidUpValue(At(15, 30, 40, "M")), 0);
    // 30 % of both premiums, the first one included: 25,500 × 0.3.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(At(24, 24)), 7'650);
    EXPECT_EQ(plan->IsSurrenderValueAcquired(At(11, 14, 40, "M")), false);
    EXPECT_EQ(plan->IsSurrenderValueAcquired(At(12, 14, 40, "M")), true);
    // The sum and the bonus of three years, the running one included as its premium is paid.
    EXPECT_EQ(plan->CalcDeathClaimValue(At(36, 30)), 1'03'060);
}

TEST_F(BonusOnPremiums, VestsInFullAtMaturity)
{
    db->Run("update Company set BonusVestedUpto = '2012-03-31' where CompanyShortName = 'LIC'");
    // The company's row has changed, so the tariff must be dropped before the next value is asked
    // for.
    ForgetTariff();
    // Nine years have gone by, but seven count: 118 + 1,020 + 5 × 1,922.
    EXPECT_EQ(plan->CalcVestedBonus(At(36, 108)), 10'748) << "up to June 2012";
    for (const int paid : {36, 24}) {
        const Money onTheDay = plan->CalcMaturityValue(At(paid, 120));
        // Until the end of this pass the clock stands a day before maturity. The value must not
        // depend on whether the date still lies ahead.
        const ClockAt before{At(paid, 120).AsOnDate.addDays(-1)};
        EXPECT_EQ(onTheDay, plan->CalcMaturityValue(At(paid, 120))) << "as it was told on the day before";
    }
}

TEST_F(BonusOnPremiums, DeclaredRates)
{
    // Valuations of 2005 and 2006, at 20 ‰ and 30 ‰. At() gets a bonus rate of 0 below, so that
    // these rows decide.
    AddRows("Bonus", {"BonusType\tFromTerm\tToTerm\tSumAssuredFrom\tSumAssuredTo\tDocFrom\tDocTo\tValuationOn\tRate\tRevision",
                      "186\t1\t20\t0\t999999999\t2000-01-01\t9999-12-31\t2005-03-31\t20\t0",
                      "186\t1\t20\t0\t999999999\t2000-01-01\t9999-12-31\t2006-03-31\t30\t0"});
    // The last rate holds for the third year; half of 2007 has none yet.
    EXPECT_EQ(plan->CalcAccruedBonus(At(36, 42, 0), QDate(2008, 12, 1)), 2'266);    // 59 + 765 + 1,441.50, to the even rupee
    EXPECT_EQ(plan->CalcAccruedBonus(At(36, 6, 0), QDate(2005, 12, 1)), 30);        // half a year of 2,950 at 20 ‰: 29.50
    BenefitArgs later = At(36, 36, 0);
    later.DOC = {2006, 7, 1};
    // The birth date moves along with the commencement, which keeps the entry age at 30, the only
    // one with rates.
    later.HolderBirthDate = {1976, 7, 1};
    EXPECT_EQ(plan->CalcAccruedBonus(later, QDate(2008, 7, 1)), 854);    // 30 ‰ of 2,950 and 25,500: 853.50
}

}
}
