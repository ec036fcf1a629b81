/*
 * Checks the numbers and texts with which a plan refuses a policy. Some tests use the rules that
 * the plan already has, by date and mode; others put a few checks of their own into the traits
 * first, so that order and grouping show in the result. Sums, premiums and whole policies answer
 * with message numbers, where 0 or an empty list means accepted. Ages answer with true or false,
 * and a refusal may come as an exception or as a text in a list.
 */
#include "plans/PlanTest.h"
#include "platform/system/Tr.h"

namespace plans {
namespace {

class Checking : public PlanTest {};

TEST_F(Checking, SumsAssuredByEra)
{
    const TDMPlan usual(Traditional(12));
    const auto plan14 = MakePlan(14);
    // The step is tested before the least sum: in 2005, 49,000 is below 50,000 but draws 111
    // because it is no multiple of 5,000, while 45,000 draws 5. Until May 2004 plan 14 goes in
    // steps of 500, so 30,500 passes and 30,250 doesn't.
    const struct {
        const TDMPlan& plan;
        QDate doc;
        Money sum;
        int message;
    } cases[] = {{usual, {2003, 3, 31}, 19'000, 3},   {usual, {2003, 3, 31}, 20'000, 0},    {usual, {2003, 4, 1}, 20'000, 17},
                 {usual, {2003, 4, 1}, 52'500, 112},  {usual, {2004, 5, 31}, 52'000, 0},    {usual, {2004, 6, 1}, 45'000, 5},
                 {usual, {2005, 1, 1}, 49'000, 111},  {usual, {2005, 1, 1}, 50'000, 0},     {*plan14, {2004, 5, 31}, 30'250, 113},
                 {*plan14, {2004, 5, 31}, 30'500, 0}, {*plan14, {2004, 5, 31}, 29'500, 17}, {*plan14, {2004, 6, 1}, 52'500, 111}};
    for (const auto& c : cases)
        EXPECT_EQ(c.plan.CheckSumAssured(Policy(30, 20, c.sum, "Y", c.doc)), c.message) << c.doc.toString().toStdString() << ' ' << c.sum;
}

TEST_F(Checking, LeastPremiums)
{
    const TDMPlan plan(Traditional(12));
    // The least premium is for one instalment and depends on mode and date. A single premium has
    // none here: 1 passes.
    const struct {
        QDate doc;
        const char* mode;
        Money premium;
        int message;
    } cases[] = {{{1999, 1, 14}, "Y", 49, 22},     {{1999, 1, 14}, "E", 29, 23}, {{1999, 1, 15}, "H", 399, 25}, {{2004, 5, 31}, "M", 50, 0},
                 {{2004, 6, 1}, "Q", 299.99, 109}, {{2004, 6, 1}, "S", 75, 0},   {{2004, 6, 1}, "P", 1, 0}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 20, 50'000, c.mode, c.doc);
        policy.Premium = c.premium;
        EXPECT_EQ(plan.CheckMode(policy), c.message) << c.mode << ' ' << c.premium;
    }
}

TEST_F(Checking, APolicyGetsOneNumberForEachGroup)
{
    PlanTraits traits = Traditional(12);
    // At 7, with 20 years to run, both lines are broken, as the end age is 27. The group still
    // gives one number, that of its first broken line.
    traits.policyChecks.push_back({.lines = {{226, Of::LastBirthday, Is::Below, {8}}, {227, Of::EndAge, Is::Above, {20}}}});
    // This line is broken by nearly everybody under 100, so its number shows whether the group was
    // run at all. Any earlier number keeps it out.
    traits.policyChecks.push_back({.lines = {{228, Of::DaysOld, Is::Below, {36'500}}}, .onlyIfClean = true});
    const TDMPlan plan(traits);
    TPolicyDetail child = Policy(7, 20, 45'000);
    child.Premium = 1'000;
    EXPECT_EQ(Join(plan.ValidatePolicy(child)), "5,107,226");
    child.HolderBirthDate = {};    // no age is held against somebody whose birth date isn't known
    EXPECT_EQ(Join(plan.ValidatePolicy(child)), "5,107");
    child = Policy(7, 10, 50'000);
    child.Mode.clear();
    // Now 8 years old and 18 at the end, the child breaks neither line of the first group, and 228
    // appears at last.
    child.HolderBirthDate = child.DOC.addYears(-8);
    EXPECT_EQ(Join(plan.ValidatePolicy(child)), "228");
}

TEST_F(Checking, LimitsThatFollowThePremium)
{
    PlanTraits traits = Traditional(802);
    // The first broken line decides, so the step comes before both limits. The upper one is 30 x
    // 20,600 = 6,18,000: 6,15,000 passes and 6,20,000 draws 166. The lower one isn't rounded down,
    // or 2,25,000 would pass.
    traits.sumChecks = {{165, Of::SumAssured, Is::NotMultiple, {5'000}},
                        {212, Of::SumAssured, Is::Below, {1, Base::AnnualTimesTermPlus1, 5'000}, {.modes = Regular}},
                        {166, Of::SumAssured, Is::Above, {30, Base::AnnualPremium}, {.modes = Regular, .age = {0, 45}}}};
    const TDMPlan plan(traits);
    for (const auto& [sum, message] : {std::pair(2'25'000, 212), {2'30'000, 0}, {2'32'000, 165}, {6'15'000, 0}, {6'20'000, 166}}) {
        TPolicyDetail policy = Policy(30, 10, sum, "H");
        policy.Premium = 10'300;    // 11 x 20,600 = 2,26,600
        EXPECT_EQ(plan.CheckSumAssured(policy), message) << sum;
    }
}

TEST_F(Checking, EntryAndPensionAges)
{
    PlanTraits traits = Annuity(189);
    // A refusal with a text is thrown, so 61 raises DatabaseError; one with an empty text just
    // returns false, as at 17.
    traits.entryAge = {{"Maximum age for Plan is 60 years Near Birthday", Of::NearestBirthday, Is::Above, {60}},
                       {"", Of::LastBirthday, Is::Below, {18}}};
    const QString text = "Pension Age Must be between %1 and %2";
    // Both share one text, and both ages are filled in from the plan row whichever limit is
    // broken.
    traits.pensionAge = {{text, Of::VestingAge, Is::Below, {1, Base::PlanMinVestingAge}},
                         {text, Of::VestingAge, Is::Above, {1, Base::PlanMaxVestingAge}}};
    db->Run("update InsurancePlan set MinVestingAge = 30, MaxVestingAge = 85 where PlanInternalNo = 189");
    ForgetTariff();
    const TDMPlan plan(traits);
    EXPECT_TRUE(plan.CheckEntryAge(Policy(60, 0, 0)));
    EXPECT_FALSE(plan.CheckEntryAge(Policy(17, 0, 0)));
    EXPECT_THROW(plan.CheckEntryAge(Policy(61, 0, 0)), DatabaseError);
    QStringList messages;
    TPolicyDetail policy = Policy(29, 0, 0);
    policy.MaturityAge = 29;
    EXPECT_FALSE(plan.CheckPensionAge(policy, messages));
    EXPECT_EQ(messages, QStringList{"Pension Age Must be between 30 and 85"});
    policy.MaturityAge = 85;
    EXPECT_TRUE(plan.CheckPensionAge(policy, messages));
}

TEST(Refusals, AreTranslated)
{
    const InLanguage marathi("MAR");
    for (int planNo = 1; planNo < 1400; ++planNo) {
        const TDMPlan* plan = FindPlan(planNo);
        // Not every number has a plan.
        if (!plan) continue;
        for (const auto* refusals : {&plan->traits.entryAge, &plan->traits.pensionAge})
            for (const Refusal& refusal : *refusals)
                EXPECT_TRUE(refusal.text.isEmpty() || Tr(refusal.text) != refusal.text) << planNo << ": " << refusal.text.toStdString();
    }
}

}
}
