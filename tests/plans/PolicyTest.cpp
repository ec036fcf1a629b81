/*
 * Tests what policies and plans are built on: the lives read from the database, the counting of
 * premiums and due dates, and the plan numbers under which a sister reads its rows. Only the first
 * needs rows of its own. The dues are checked before and after FindShiftedDue, which changes the
 * policy and so the later answers.
 */
#include "plans/PlanTest.h"
#include <cmath>

namespace plans {
namespace {

class PolicyTest : public PlanTest {};

TEST_F(PolicyTest, LoadsAllItsLives)
{
    // Member 902 has no birth date, which must load as an invalid date.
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
    // A second load without a holder must not keep what the first one found: the sex goes back to
    // M and the birth date is cleared.
    policy.HolderInternalNo = 0;
    LoadLives(policy);
    EXPECT_EQ(policy.HolderSex, "M");
    EXPECT_FALSE(policy.HolderBirthDate.isValid());
}

// Each policy began on 1 January 2021 for 20 years. The agent of a quotation may type any date; there a premium that has begun counts in full.
TEST(PolicyDues, LieWhereAChangeOfModeLeftThem)
{
    const struct {
        const char* mode;
        QDate unpaid;
        // Counted in premiums of the current mode: 63 months to 1 April 2026 are 5.25 yearly, 10.5
        // half-yearly or 21 quarterly ones.
        double paid;
        QDate next, last;    // after 1 January 2031, and of all
    } cases[] = {
        {"Y", {2026, 1, 1}, 5, {2032, 1, 1}, {2040, 1, 1}},
        {"Y", {2026, 4, 1}, 5.25, {2031, 4, 1}, {2040, 4, 1}},
        {"Y", {2026, 2, 1}, 5.0833, {2031, 2, 1}, {2040, 2, 1}},
        {"Y", {2026, 10, 1}, 5.75, {2031, 10, 1}, {2039, 10, 1}},    // Three months are left over at the end.
        {"H", {2026, 4, 1}, 10.5, {2031, 4, 1}, {2040, 10, 1}},
        {"Q", {2026, 4, 1}, 21, {2031, 4, 1}, {2040, 10, 1}},
        {"Y", {2041, 1, 1}, 20, {2032, 1, 1}, {2040, 1, 1}},
    };
    for (const auto& c : cases) {
        TPolicyDetail policy{.DOC = {2021, 1, 1}, .FUP = c.unpaid, .Term = 20, .PremiumPayingTerm = 20, .Mode = c.mode};
        const std::string shown = c.mode + c.unpaid.toString(" d.M.yyyy").toStdString();
        // Until FindShiftedDue has run, a premium that has begun counts in full: 5.25 gives 6.
        EXPECT_EQ(CountPremiums(policy, c.unpaid), std::ceil(c.paid)) << shown;
        FindShiftedDue(policy, c.unpaid);
        EXPECT_EQ(CountPremiums(policy, c.unpaid), Money(c.paid)) << shown;
        // 24,00,000 over 240 months is 10,000 a month, so the share must follow months, not the
        // rounded count: 61 months are 5.0833 premiums but exactly 6,10,000.
        EXPECT_EQ(PaidShare(policy, 24'00'000), 10'000 * MonthsPaid(policy, c.unpaid)) << shown;
        EXPECT_EQ(NextDue(policy, {2031, 1, 1}), c.next) << shown;
        EXPECT_EQ(LastDue(policy), c.last) << shown;
    }
}

TEST(PlanTraitsTest, ASisterReadsItsOwnRows)
{
    PlanTraits first = Traditional(821);
    // A number other than the plan's own is kept by the sister, while tariffPlan, which follows
    // the plan, becomes 820.
    first.pricePlan = 812;
    const PlanTraits sister = Sister(first, 820);
    EXPECT_EQ(sister.planNo, 820);
    EXPECT_EQ(sister.tariffPlan, 820);
    EXPECT_EQ(sister.pricePlan, 812);
    EXPECT_EQ(sister.gsvPlan, 814);
    // Many plans read the surrender values of 814 and the mortality of 180, and all the Term Rider's rates of plan 2.
    EXPECT_EQ(Sister(FindPlan(814)->traits, 880).gsvPlan, 814);
    EXPECT_EQ(Sister(FindPlan(847)->traits, 880).gsvPlan, 880);
    EXPECT_EQ(Sister(FindPlan(180)->traits, 880).mortalityPlan, 180);
    const auto& riders = FindPlan(5)->traits.riders;
    EXPECT_EQ(std::ranges::find(riders, 1, &RiderRow::no)->ratePlan, 2);
}

}
}
