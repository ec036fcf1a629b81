/*
 * Checks how far a policy's commencement may be moved back to gain a lower age, and what interest
 * that costs. The suggested date is the last day on which the life still had the younger age;
 * where a condition fails, the policy's own date comes back unchanged. The tests change the plan's
 * database row or its traits to make one condition fail at a time: the start of sale, the entry
 * age, or a rate for the term.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class BackdatingTest : public PlanTest {
protected:
    BackdatingTest() { AddRates(14, {.ages = {29, 30, 31, 32}, .terms = {20}}); }
    static TPolicyDetail From(QDate doc, QDate birthDate)
    {
        TPolicyDetail policy = Policy(30, 20, 1'00'000, "Y", doc);
        policy.HolderBirthDate = birthDate;
        return policy;
    }
    // The plan object stays the same, so the tariff read earlier has to be forgotten for the new
    // values to be seen.
    void Set(const char* values)
    {
        db->Run(QString("update InsurancePlan set %1 where PlanInternalNo = 14").arg(values));
        ForgetTariff();
    }
    const TDMPlan plan{Traditional(14)};
};

TEST_F(BackdatingTest, TheLastDayOfTheYoungerAge)
{
    // By nearest birthday the age changes half a year after the birthday: born on 10 March, the
    // life counts as 31 from 10 September, so 9 September is the last day at 30. By last birthday
    // it changed on 10 March 2010, before the financial year that began in April, and the date
    // stays as it was.
    const struct {
        QDate born, doc, nearest, last;    // by nearest and by last birthday
    } cases[] = {{{1980, 3, 10}, {2010, 11, 20}, {2010, 9, 9}, {2010, 11, 20}},
                 {{1980, 3, 10}, {2010, 8, 20}, {2010, 8, 20}, {2010, 8, 20}},    // the age changed in the last financial year
                 {{1980, 3, 30}, {2010, 12, 5}, {2010, 9, 28}, {2010, 12, 5}},    // never past the 28th
                 {{1980, 5, 10}, {2010, 11, 20}, {2010, 11, 9}, {2010, 5, 9}},
                 {{1980, 5, 10}, {2010, 11, 9}, {2010, 11, 9}, {2010, 5, 9}},
                 {{1980, 1, 31}, {2010, 10, 31}, {2010, 7, 28}, {2010, 10, 31}},
                 {{1979, 10, 3}, {2010, 4, 19}, {2010, 4, 2}, {2010, 4, 19}}};
    for (const auto& c : cases) EXPECT_EQ(plan.CalcSuggestedBackdate(From(c.doc, c.born)), c.nearest) << c.doc.toString().toStdString();
    Set("NearBirthday = 0");
    for (const auto& c : cases) EXPECT_EQ(plan.CalcSuggestedBackdate(From(c.doc, c.born)), c.last) << c.doc.toString().toStdString();
}

TEST_F(BackdatingTest, NotBeforeThePlanWasSold)
{
    const TPolicyDetail policy = From({2010, 11, 20}, {1980, 3, 10});
    Set("StartDate = '2010-09-09'");
    EXPECT_EQ(plan.CalcSuggestedBackdate(policy), QDate(2010, 9, 9));
    // A suggestion one day too early is dropped, not moved up to the start of sale.
    Set("StartDate = '2010-09-10'");
    EXPECT_EQ(plan.CalcSuggestedBackdate(policy), policy.DOC);
}

TEST_F(BackdatingTest, NotWhileTheLifeWasTooYoungForThePlan)
{
    const TPolicyDetail policy = From({2010, 11, 20}, {1980, 11, 10});
    EXPECT_EQ(plan.CalcSuggestedBackdate(policy), QDate(2010, 5, 9));
    PlanTraits traits = Traditional(14);
    // On 9 May 2010 the life is 30 by nearest birthday rules only from the next day, and has
    // completed just 29 years, so this rule turns the date down.
    traits.entryAge = {{"Minimum age is 30 years completed", Of::LastBirthday, Is::Below, {30}}};
    EXPECT_EQ(TDMPlan(traits).CalcSuggestedBackdate(policy), policy.DOC);
}

TEST_F(BackdatingTest, OfTwoLives)
{
    Set("JointLife = 1");
    PlanTraits traits = Traditional(14);
    traits.jointAge = {{{}, 0}};    // that of the younger
    // The holder's age changes on 10 September 2010 and that of the younger life on 10 January
    // 2011; the result follows the younger.
    TPolicyDetail policy = From({2011, 2, 20}, {1978, 3, 10});
    policy.JointHolderBirthDate = {1980, 7, 10};
    EXPECT_EQ(TDMPlan(traits).CalcSuggestedBackdate(policy), QDate(2011, 1, 9));
}

TEST_F(BackdatingTest, TheTermMustExistAtThatAge)
{
    const TPolicyDetail policy = From({2010, 11, 20}, {1980, 3, 10});    // aged 31
    const QDate backDate(2010, 9, 9);
    EXPECT_EQ(plan.FindBackdatedTermAndPPT(policy, backDate), 20);
    // Only the rates of the younger age go. The policy's own date keeps its term of 20, while the
    // earlier date now needs another term that ends at the same age.
    db->Run("delete from BasicPremium where PlanInternalNo = 14 and Age = 30");
    ForgetTariff();
    EXPECT_EQ(plan.CalcSuggestedBackdate(policy), policy.DOC);
    EXPECT_EQ(plan.FindBackdatedTermAndPPT(policy, backDate), 0);
    EXPECT_EQ(plan.FindBackdatedTermAndPPT(policy, policy.DOC), 20);
    AddRates(14, {.ages = {30}, .terms = {21}, .ppts = {15}});    // also ends at 51
    EXPECT_EQ(plan.CalcSuggestedBackdate(policy), policy.DOC) << "for other paying terms alone";
    EXPECT_EQ(plan.FindBackdatedTermAndPPT(policy, backDate), 0);
    AddRates(14, {.ages = {30}, .terms = {21}, .ppts = {20}});
    EXPECT_EQ(plan.CalcSuggestedBackdate(policy), backDate);
    EXPECT_EQ(plan.FindBackdatedTermAndPPT(policy, backDate), 21);
}

TEST_F(BackdatingTest, InterestOnTheInstalmentsDue)
{
    // A month on 3,000 at 9.5 % costs 23.75, so 261 stands for 11 months, 285 for 12 and 119 for
    // 5. The 4.28 on a premium of 90 is dropped altogether, not rounded to 4.
    const struct {
        Backdating kind;
        const char* mode;
        Money premium, interest;
    } cases[] = {{Backdating::LessOne, "Q", 3'000, 261},     // 6 + 4 + 1 months
                 {Backdating::Seasonal, "Q", 3'000, 261},    // June isn't in season
                 {Backdating::Rounded, "Q", 3'000, 285},  {Backdating::Zero, "Q", 3'000, 119}, {Backdating::LessOne, "P", 3'000, 142},    // 142.50
                 {Backdating::LessOne, "P", 90, 0}};                                                                                      // 4.28
    for (const auto& c : cases) {
        PlanTraits traits = Traditional(14);
        traits.backdating = c.kind;
        TPolicyDetail policy = From({2010, 6, 1}, {1980, 3, 10});
        policy.AsOnDate = {2010, 12, 20};
        policy.Mode = c.mode;
        policy.Premium = c.premium;
        EXPECT_EQ(TDMPlan(traits).CalcBackdatingInterest(policy), c.interest) << c.mode << ' ' << int(c.kind);
    }
    EXPECT_FALSE(plan.AllowsBackdating());
}

}
}
