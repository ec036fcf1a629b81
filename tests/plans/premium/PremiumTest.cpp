/*
 * Checks the path from the tabular rate to the premium: rebates for mode and sum, the sum assured,
 * accident and class extras, the division by the mode, riders and at last the rounding. A test
 * reads either the result or the lines of the working, whose wording and order therefore matter.
 * Where one step is looked at alone, the rebates are emptied or a fixed rate is set so that the
 * others don't disturb it.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class Premium : public PlanTest {};

QString Lines(const Working& working) { return working.Lines().join('\n'); }

TEST_F(Premium, ShowsEveryStep)
{
    // The tabular rate is 30.202, and yearly payment takes 3 % of it off. The accident and class
    // extras are added to the annual amount after the rebates, so these don't reduce them:
    // 2,829.59 + 100 + 60 = 2,989.59.
    AddRates(14, {.ages = {30}, .terms = {20}});
    TPolicyDetail policy = Policy(30, 20, 1'00'000);
    policy.AccidentAmount = 1'00'000;
    policy.ClassType = 2;
    Working working;
    EXPECT_EQ(MakePlan(14)->CalcPremiumWithWorking(policy, 0, working), 2'990);
    EXPECT_EQ(Lines(working), "Age : 30\n"
                              "Plan : 14, Term : 20, PPT : 20, S A : 100000, Mode : Y\n"
                              "T P : 30.202, Mode Rebate : -0.9061, S A Rebate : -1\n"
                              "T P After Rebate : 28.2959\n"
                              "Annual Premium (28.2959 * 100000 / 1000) : 2829.59\n"
                              "DAB (100000 * 1 / 1000) : 100\n"
                              "Annual Premium After DAB (2829.59+100) : 2929.59\n"
                              "Class 2 Extra : (0.6 * 100000 / 1000) = 60\n"
                              "Annual Premium With Class2 Extra = 2989.59\n"
                              "Yly Premium : 2989.59\n"
                              "Premium + Rider Premiums : 2990");
}

TEST_F(Premium, DependsOnTheMode)
{
    AddRates(14, {.ages = {30}, .terms = {20}, .ppts = {1, 20}});
    // Each line shows the annual premium before its division. Half-yearly it is (30.202 x 0.985 -
    // 2) x 200 = 5,549.80. S and E are divided by 12 like M, but without its 5 % more. The single
    // premium needs the rates for paying term 1.
    const struct {
        const char* mode;
        int ppt;
        const char* line;
    } cases[] = {{"H", 20, "Hly Premium ( 5549.8/2 ) : 2774.9"},    // -1.5 %
                 {"Q", 20, "Qly Premium ( 5640.4/4 ) : 1410.1"},
                 {"M", 20, "Mly Premium ( 5942.42/12 ) : 495.2017"},    // +5 %
                 {"S", 20, "Mly Premium ( 5640.4/12 ) : 470.0333"},
                 {"E", 20, "Mly Premium ( 5640.4/12 ) : 470.0333"},
                 {"P", 1, "Yly Premium : 6040.02"}};    // and no rebate on the sum
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 20, 2'00'000, c.mode);
        policy.PremiumPayingTerm = c.ppt;
        Working working;
        MakePlan(14)->CalcPremiumWithWorking(policy, 0, working);
        EXPECT_TRUE(working.Lines().contains(c.line)) << c.line << "\n" << Lines(working).toStdString();
    }
}

TEST_F(Premium, RoundsAHalfDown)
{
    PlanTraits traits = Traditional(14);
    traits.modeRebate = traits.sumRebate = {};
    // The traits are captured by reference, and each call builds a new plan from them. With a sum
    // of 1,00,000 the rate 12.345 gives exactly the half, 1,234.50.
    const auto premium = [&](double rate) {
        traits.fixedRate = rate;
        return TDMPlan(traits).CalcPremiumWithWorking(Policy(30, 20, 1'00'000));
    };
    EXPECT_EQ(premium(12.345), 1'234);
    EXPECT_EQ(premium(12.3451), 1'235);
}

TEST_F(Premium, SumRebateByCommencement)
{
    const auto plan = MakePlan(14);
    // Up to 31 October 2003 a band includes its lower limit, so 50,000 already earns 2. From the
    // next day on the limit belongs to the band below, and the rebate starts at 50,001. A single
    // premium gets none.
    const struct {
        QDate doc;
        const char* mode;
        Money sum;
        Money rebate;
    } cases[] = {{{2003, 10, 31}, "Y", 24'999, 0},   {{2003, 10, 31}, "Y", 25'000, -1},  {{2003, 10, 31}, "Y", 49'999, -1},
                 {{2003, 10, 31}, "Y", 50'000, -2},  {{2003, 11, 1}, "Y", 50'000, 0},    {{2003, 11, 1}, "Y", 50'001, -1},
                 {{2003, 11, 1}, "Y", 1'00'000, -1}, {{2003, 11, 1}, "Y", 1'00'001, -2}, {{2003, 11, 1}, "P", 5'00'000, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(plan->GetSARebate(Policy(30, 20, c.sum, c.mode, c.doc), 50), c.rebate) << c.doc.toString().toStdString() << ' ' << c.sum;
}

TEST_F(Premium, HighPremiumAndAgeRebates)
{
    PlanTraits traits = Traditional(14);
    traits.modeRebate = traits.sumRebate = {};
    traits.fixedRate = 100;
    traits.ageRebate = {{{.age = {60, 999}}, -0.5}};
    // The highest band comes first. Each has its start, a fixed amount and a percentage of what
    // lies above the start: 80,000 gives 250 + 1.5 % of 30,000 = 700, and 3,00,000 gives 2,500 + 2
    // % of 1,00,000 = 4,500. The age rebate is taken on the whole premium, 0.5 % of 3,00,000 =
    // 1,500. Exactly 25,000 yields 0 and no line.
    traits.highPremium = {{2'00'000, 2'500, 2}, {50'000, 250, 1.5}, {25'000, 0, 1}};
    const TDMPlan plan(traits);
    const struct {
        int age;
        Money sum;
        const char* line;
    } cases[] = {{40, 2'50'000, ""},
                 {40, 8'00'000, "High Premium Rebate : 700"},
                 {60, 2'50'000, ", Special Rebate : -125"},
                 {60, 30'00'000, "High Premium Rebate : 4500, Special Rebate : -1500"}};
    for (const auto& c : cases) {
        Working working;
        plan.CalcPremiumWithWorking(Policy(c.age, 5, c.sum), 0, working);
        // The sixth line holds the rebates if there are any, and otherwise a later step of the
        // working. So only a line that mentions a rebate is compared.
        const QString line = working.Lines().value(5);
        EXPECT_EQ(line.contains("Rebate") ? line : QString(), c.line);
    }
}

TEST_F(Premium, ChangesWithTheRatePeriod)
{
    AddRates(95, {.ages = {30}, .terms = {20}, .fromYears = {0, 6, 11}});
    PlanTraits traits = Traditional(95);
    traits.switches.FUsesRatePeriods = true;
    traits.modeRebate = traits.sumRebate = {};
    const TDMPlan plan(traits);
    const TPolicyDetail policy = Policy(30, 20, 10'000);
    // A period begins in the year it names and lasts until the next one: year 5 still has the
    // first rate, year 6 the second.
    for (const auto& [year, premium] : {std::pair(0, 302), {5, 302}, {6, 6'302}, {10, 6'302}, {11, 11'302}})
        EXPECT_EQ(plan.CalcPremiumWithWorking(policy, year), premium) << year;
    Working working;
    plan.CalcPremiumWithWorking(policy, 0, working);
    // The working for year 0 goes on to the later periods, each under its own heading.
    EXPECT_TRUE(working.Lines().contains("------------------Premium from Year 6"));
}

TEST_F(Premium, JointLives)
{
    AddRates(89, {.ages = {30, 33}, .terms = {20}});
    PlanTraits traits = Traditional(89);
    traits.modeRebate = traits.sumRebate = {};
    traits.jointAge = {3, 3, 3};
    const TDMPlan plan(traits);
    TPolicyDetail policy = Policy(30, 20, 10'000);
    // The joint life is ten years older, which puts 3 years on the younger age: the rate is that
    // of 33, and 33.202 x 10 = 332. Without a joint birth date the holder's own age counts.
    policy.JointHolderBirthDate = policy.HolderBirthDate.addYears(-10);
    Working working;
    EXPECT_EQ(plan.CalcPremiumWithWorking(policy, 0, working), 332);
    EXPECT_EQ(working.Lines().first(), "Age : 33, Holder : 30, Joint : 40");
    policy.JointHolderBirthDate = {};
    EXPECT_EQ(plan.CalcPremiumWithWorking(policy), 302);
}

TEST_F(Premium, RidersComeAfterTheModeInTheirOrder)
{
    struct WithRiders : TDMPlan {
        using TDMPlan::TDMPlan;
        // The fraction shows when rounding takes place: two riders rounded one by one would make
        // the total 1,610. The added line shows the order in which the riders are asked.
        Money CalcRiderPremium(const TPolicyDetail&, const TRider& rider, Working& working) const override
        {
            working.Add("Rider ", rider.RiderInternalNo);
            return 100.4;
        }
    };
    AddRates(14, {.ages = {30}, .terms = {20}});
    TPolicyDetail policy = Policy(30, 20, 2'00'000, "Q");
    policy.Riders = {{.RiderInternalNo = 3}, {.RiderInternalNo = 1}};
    const WithRiders plan(MakePlan(14)->traits);
    Working working;
    EXPECT_EQ(plan.CalcPremiumWithWorking(policy, 0, working), 1'611);    // 1,410.1 + 2 x 100.4
    EXPECT_EQ(working.Lines().mid(5).join('|'), "Qly Premium ( 5640.4/4 ) : 1410.1|Rider 3|Rider 1|Premium + Rider Premiums : 1611");
    EXPECT_EQ(plan.CalcPremiumWithoutRiders(policy), 1'410);
}

TEST_F(Premium, IsNothingWithoutARateOrAPlan)
{
    // The last day of the rates is included. One day later the working stops after the lines for
    // age and plan.
    AddRates(14, {.ages = {30}, .terms = {20}, .dates = {{2000, 1, 1}, {2010, 12, 31}}});
    const auto plan = MakePlan(14);
    EXPECT_GT(plan->CalcPremiumWithWorking(Policy(30, 20, 1'00'000, "Y", {2010, 12, 31})), 0);
    Working working;
    EXPECT_EQ(plan->CalcPremiumWithWorking(Policy(30, 20, 1'00'000, "Y", {2011, 1, 1}), 0, working), 0);
    EXPECT_EQ(working.Lines().size(), 2);
    EXPECT_EQ(plan->CalcPremiumWithWorking(Policy(30, 20, 0), 0, working), 0);
    // The working held two lines from the call before; a sum of 0 empties it and adds none.
    EXPECT_TRUE(working.Lines().isEmpty());
    EXPECT_EQ(TDMPlan(Traditional(9'999)).CalcPremiumWithWorking(Policy(30, 20, 1'00'000)), 0);
    EXPECT_EQ(MakePlan(4), nullptr);
}

TEST_F(Premium, LosesItsAccidentPart)
{
    const auto plan = MakePlan(14);
    // The accident premium is 100 a year, so 50, 25 or 8.33 goes off an instalment. A single
    // premium and the unknown mode X stay whole.
    for (const auto& [mode, premium] : {std::pair("Y", 4'900), {"H", 4'950}, {"Q", 4'975}, {"M", 4'992}, {"P", 5'000}, {"X", 5'000}}) {
        TPolicyDetail policy = Policy(30, 20, 1'00'000, mode);
        policy.AccidentAmount = 1'00'000;
        EXPECT_EQ(plan->CalcPremiumWithoutDAB(policy, 5'000), premium) << mode;
    }
}

TEST_F(Premium, AThousandPoliciesNeedNoQuery)
{
    AddRates(14, {.ages = {30}, .terms = {20}});
    const auto plan = MakePlan(14);
    TPolicyDetail policy = Policy(30, 20, 50'000);
    // The first premium loads the tariff, so its reads must be over before the count is taken. The
    // loop then goes through sums up to 50,45,000, and none of them may read again.
    plan->CalcPremiumWithWorking(policy);
    const int reads = TariffReads();
    for (int i = 0; i < 1'000; ++i, policy.SumAssured += 5'000) plan->CalcPremiumWithWorking(policy);
    EXPECT_EQ(TariffReads(), reads);
}

}
}
