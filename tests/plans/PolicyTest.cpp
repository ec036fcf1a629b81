#include "plans/PlanTest.h"

namespace plans {
namespace {

class PolicyTest : public PlanTest {};

TEST_F(PolicyTest, LoadsAllItsLives)
{
    AddRows("Member",
            {"MemberInternalNo\tName\tPrintName\tBirthDate\tSex", "901\tA\tA\t1980-05-17\tF", "902\tB\tB\t\tM", "903\tC\tC\t2015-01-02\tM"});
    TPolicyDetail policy{.HolderInternalNo = 901, .JointHolderInternalNo = 902};
    policy.Riders = {{.HolderInternalNo = 903}};
    policy.Members = {{.HolderInternalNo = 901}};
    LoadLives(policy);
    EXPECT_EQ(policy.HolderBirthDate, QDate(1980, 5, 17));
    EXPECT_EQ(policy.HolderSex, "F");
    EXPECT_FALSE(policy.JointHolderBirthDate.isValid());
    EXPECT_FALSE(policy.ProposerBirthDate.isValid());
    EXPECT_EQ(policy.Riders[0].HolderBirthDate, QDate(2015, 1, 2));
    EXPECT_EQ(policy.Members[0].Sex, "F");
    policy.HolderInternalNo = 0;
    LoadLives(policy);
    EXPECT_EQ(policy.HolderSex, "M");
    EXPECT_FALSE(policy.HolderBirthDate.isValid());
}

TEST(PlanTraitsTest, ASisterReadsItsOwnRows)
{
    PlanTraits first = Traditional(821);
    first.pricePlan = 812;
    const PlanTraits sister = Sister(first, 820);
    EXPECT_EQ(sister.planNo, 820);
    EXPECT_EQ(sister.tariffPlan, 820);
    EXPECT_EQ(sister.pricePlan, 812);
    EXPECT_EQ(sister.gsvPlan, 814);
    // Plan 2 holds the rates of the Term Rider for all plans.
    const auto& riders = FindPlan(5)->traits.riders;
    EXPECT_EQ(std::ranges::find(riders, 1, &RiderRow::no)->ratePlan, 2);
}

}
}
