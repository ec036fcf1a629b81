/*
 * Checks values that a policy has between its start and its end, paid-up and surrender values
 * above all, and the rates they rest on: loan shares, tax, accident rates, final bonuses and the
 * dates when a child's risk starts. The tests use the same fixture, so After builds the policy, a
 * test changes single fields and the plan from MakePlan answers. Surrender factors and tariff
 * rates that the reference rows lack are inserted first. Several tests compare two routes to the
 * same value, such as a policy paid in full and one owing its last premium.
 */
#include "plans/modules/RecentRules.h"
#include "fixtures/EveryPlan.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/modules/RecentPlans.h"

// What the plans sold since 2012 are worth on the way, and the tables behind it.
namespace plans {
namespace {

// The sum shrinks to the share of premiums paid, bonus is added and payouts already made are taken
// off. For 832, 14 of 20 premiums keep 1,40,000; less 40,000 and with 14 years of 8,000 that makes
// 2,12,000. How many years must be paid depends on the premium-paying term: two of eight are
// enough for 834, two of fifteen aren't. Time counts too: 830 with two years paid has no bonus
// after 30 months but 32,000 after 40.
TEST_F(RecentPlans, PaidUpValues)
{
    const struct {
        Sold sold;
        int months, paid;
        Money value;    // with a bonus of 40 ‰ a year, 20 ‰ after the premiums of plan 845
    } cases[] = {
        {{830, 30, 12, 8, "Y", 4'00'000}, 30, 1, 0},           {{830, 30, 12, 8, "Y", 4'00'000}, 30, 2, 1'00'000},
        {{830, 30, 12, 8, "Y", 4'00'000}, 40, 2, 1'32'000},    {{838, 30, 16, 16, "Y", 2'00'000}, 60, 2, 0},
        {{838, 30, 16, 16, "Y", 2'00'000}, 60, 4, 82'000},     {{832, 5, 20, 20, "Y", 2'00'000}, 180, 14, 2'12'000},    // less the payout at 18
        {{834, 5, 20, 15, "Y", 1'50'000}, 30, 2, 0},           {{834, 12, 13, 8, "Y", 1'60'000}, 30, 2, 40'000},
        {{845, 30, 70, 15, "Y", 6'00'000}, 100, 2, 0},         {{845, 30, 70, 15, "Y", 6'00'000}, 100, 5, 3'20'000},
        {{845, 30, 70, 15, "Y", 6'00'000}, 204, 5, 3'28'000},     // two years of bonus on the 2,00,000 left
        {{848, 30, 14, 10, "Y", 10'00'000}, 100, 6, 9'05'000},    // 60 % of the sum, and 30.5 % of additions
        {{848, 30, 14, 10, "Y", 10'00'000}, 130, 6, 7'25'000},    // less the first payout
        {{848, 30, 14, 10, "Y", 10'00'000}, 168, 6, 5'45'000}, {{848, 30, 14, 10, "Y", 10'00'000}, 100, 1, 0},
        {{841, 30, 16, 10, "Y", 2'00'000}, 100, 5, 70'000},    {{817, 30, 15, 1, "P", 1'00'000}, 60, 1, 1'20'000},
        {{817, 30, 15, 1, "P", 1'00'000}, 180, 1, 0},          {{816, 30, 12, 1, "P", 1'00'000}, 60, 1, 4'800},
        {{823, 30, 20, 20, "Y", 25'00'000}, 200, 15, 0},       {{808, 30, 10, 1, "P", 5'00'000}, 60, 1, 51'500},
    };
    for (const auto& c : cases) {
        BenefitArgs args = After(c.sold, c.months, c.paid);
        args.BonusRate = 40;
        // Matters for plan 845 alone, whose premiums end long before its cover. After 204 months,
        // two years at 20 ‰ on the 2,00,000 left add 8,000 to 3,20,000.
        args.BonusRateAfterPPT = 20;
        EXPECT_EQ(MakePlan(c.sold.plan)->CalcPaidUpValue(args), c.value) << c.sold.plan << " after " << c.months << " with " << c.paid;
    }
}

// With the reference rows as they come: a plan row without a type of final bonus would show none.
TEST_F(RecentPlans, IllustratedFinalBonus)
{
    // Bonuses are for a sum of 1,00,000. Years on both sides of the range give 0: plan 814 starts
    // with 500 at 15 years, reaches 44,000 at 35 and has nothing at 14 or 36.
    const struct {
        int plan, years;
        Money bonus;
    } cases[] = {{814, 14, 0},     {814, 15, 500},    {814, 23, 6'500}, {814, 35, 44'000}, {814, 36, 0},      {815, 30, 24'000}, {817, 22, 4'500},
                 {817, 23, 6'000}, {817, 25, 10'000}, {817, 26, 0},     {820, 20, 2'500},  {821, 25, 10'000}, {830, 21, 0},      {832, 25, 0},
                 {833, 25, 0},     {834, 25, 0},      {836, 25, 0},     {838, 20, 0},      {845, 30, 0}};
    for (const auto& c : cases) {
        BenefitArgs args = After({c.plan, 30, c.years, c.years, "Y", 1'00'000}, 12 * c.years);
        args.IllustrationBasis = Assumptions::At8Percent;
        // The years are set apart from the date, and both have to say the same, here a policy that
        // has run its full term.
        args.Years = c.years;
        EXPECT_EQ(MakePlan(c.plan)->CalcFinalAdditionalBonus(args), c.bonus) << c.plan << ' ' << c.years;
    }
}

TEST_F(RecentPlans, TaxIsWhatTheirNoteSays)
{
    // One fixed day, since the percentage is asked for by date.
    const QDate day(2018, 6, 1);
    for (const int plan : {807, 808, 809, 810, 812, 813, 814, 815, 816, 817, 818, 820, 821, 826, 827,
                           830, 831, 832, 833, 834, 836, 837, 838, 841, 843, 844, 845, 846, 848}) {
        // The first policy year is taxed at twice the percentage of the later ones, 4.5 against
        // 2.25. The plans in the next loop have 18 % instead, which is asked for in the second
        // year.
        EXPECT_EQ(MakePlan(plan)->GetPlanTaxPercent(1, 15, day), 4.5) << plan;
        EXPECT_EQ(MakePlan(plan)->GetPlanTaxPercent(2, 15, day), 2.25) << plan;
    }
    for (const int plan : {822, 823, 904, 905}) EXPECT_EQ(MakePlan(plan)->GetPlanTaxPercent(2, 15, day), 18) << plan;
    // Whether a plan is taxed and how much are two separate answers, so they are compared for all
    // plans of the sample, not just those listed above.
    for (const TDMPlan* plan : sample::EveryPlan())
        EXPECT_EQ(plan->IsServiceTaxApplicable(day), plan->GetPlanTaxPercent(1, 15, day) > 0) << plan->traits.planNo;
}

// The share falls with the policy's term in some plans and is fixed in others. For 814 the steps
// lie between 23 and 24 years, 90 to 80 %, and again by 28 and 32. Arrears usually cost more of
// it, but not for 815 with a term of 24, where 814 drops to 70 % and 815 keeps 80.
TEST_F(RecentPlans, LoanShares)
{
    const struct {
        int plan, term;
        Money upToDate, inArrears;    // in the fifth year
    } cases[] = {{814, 23, 90, 80}, {814, 24, 80, 70}, {814, 28, 70, 60}, {814, 32, 60, 50}, {815, 23, 90, 80}, {815, 24, 80, 80},
                 {815, 28, 70, 60}, {815, 32, 60, 50}, {816, 12, 60, 60}, {817, 15, 75, 75}, {817, 16, 55, 55}, {817, 21, 40, 40},
                 {827, 20, 70, 60}, {830, 12, 90, 80}, {832, 20, 90, 85}, {833, 20, 90, 80}, {834, 20, 90, 85}, {838, 16, 90, 50},
                 {841, 16, 90, 80}, {843, 20, 90, 80}, {844, 20, 90, 80}, {845, 70, 90, 80}, {848, 14, 90, 80}};
    for (const auto& c : cases) {
        const Sold sold{c.plan, 30, c.term, 8, "Y", 2'00'000};
        EXPECT_EQ(MakePlan(c.plan)->GetLoanPercent(After(sold, 50)), c.upToDate) << c.plan << ' ' << c.term;
        // After 50 months with three years paid, the premiums of the fourth and fifth year are
        // owing.
        EXPECT_EQ(MakePlan(c.plan)->GetLoanPercent(After(sold, 50, 3)), c.inArrears) << c.plan << ' ' << c.term;
    }
    // At maturity the policy lends nothing, although its cover goes on.
    EXPECT_EQ(MakePlan(815)->GetLoanPercent(After({815, 30, 20, 20, "Y", 2'00'000}, 240)), 0);
}

// A rate of 0 means no accident cover: 845 gives it from 18 at the earliest to 55, as 17 and 56
// show no rate, and for the premium-paying terms it knows, so 18 years get none. Where there is
// one, the rate depends on age and premium-paying term together: 1.35 at 29 with 20 years, 1.05 at
// 44 with 25.
TEST_F(RecentPlans, AccidentRates)
{
    const struct {
        int plan, age, term, ppt;
        Money rate;
    } cases[] = {{845, 17, 83, 15, 0},    {845, 24, 76, 15, 1.7},  {845, 25, 75, 15, 1.65}, {845, 55, 45, 15, 1}, {845, 56, 44, 15, 0},
                 {845, 29, 71, 20, 1.35}, {845, 44, 56, 25, 1.05}, {845, 40, 60, 30, 1},    {845, 41, 59, 30, 0}, {845, 30, 70, 18, 0},
                 {833, 30, 7, 7, 0},      {833, 30, 13, 10, 1.25}, {833, 30, 19, 16, 1.15}, {833, 30, 26, 23, 0}, {830, 30, 21, 9, 1.8},
                 {830, 30, 16, 12, 0},    {841, 30, 24, 15, 1.35}, {848, 30, 18, 14, 1.2},  {807, 30, 15, 1, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->GetDABRate(After({c.plan, c.age, c.term, c.ppt, "Y", 2'00'000}, 0), c.age), c.rate) << c.plan << ' ' << c.age;
}

// Plans that test the age take it for 0; those that wait for a birthday don't object.
TEST_F(RecentPlans, WithoutABirthDate)
{
    const struct {
        int plan;
        Money sum;
        const char* messages;
        bool enters;
    } cases[] = {{822, 6'00'000, "261", false}, {823, 25'00'000, "146", false}, {848, 10'00'000, "226", false}, {818, 2'00'000, "266", false},
                 {836, 2'00'000, "226", true},  {814, 2'00'000, "", true},      {817, 2'00'000, "", true}};
    for (const auto& c : cases) {
        TPolicyDetail policy = After({c.plan, 30, 20, 20, "Y", c.sum}, 0);
        policy.Premium = 50'000;
        // Cleared after After has derived it from the age, so everything else in the policy stays
        // as sold.
        policy.HolderBirthDate = {};
        const auto plan = MakePlan(c.plan);
        EXPECT_EQ(Join(plan->ValidatePolicy(policy)), c.messages) << c.plan;
        // Entry and objections are separate answers and can differ: 836 objects with 226 and still
        // lets the policy enter.
        EXPECT_EQ(plan->CheckEntryAge(policy), c.enters) << c.plan;
    }
    // A policy with nothing but its start date gets its bonus date two years on, as a child of six
    // does below.
    EXPECT_EQ(MakePlan(817)->GetBonusCalcDate({.DOC = {2018, 6, 1}}), QDate(2020, 6, 1));
}

// A plan like another, but for people of other ages.
TEST_F(RecentPlans, NewAgesReplaceThoseOfTheSister)
{
    // The second call has to replace the first, not add to it. Ages 12 and 45 are outside 18 to 40
    // but within 10 to 50 and pass; 9 and 52 get 226 once, without a 261 beside it.
    PlanTraits t = From2014(814);
    TakesAges(t, {18, 40}, 261);
    TakesAges(t, {10, 50}, 226);
    const TDMPlan plan(t);
    const std::pair<int, Messages> cases[] = {{9, {226}}, {12, {}}, {45, {}}, {52, {226}}};
    for (const auto& [age, messages] : cases) {
        TPolicyDetail policy = After({814, age, 20, 20, "Y", 2'00'000}, 0);
        policy.Premium = 50'000;
        EXPECT_EQ(plan.ValidatePolicy(policy), messages) << age;
    }
}

// In plan 817 the wait shrinks as the child nears eight: two years at six, one at seven, none at
// eight. For 845 it is two years even at three. The single-premium plans 831 and 846 end it a day
// before the anniversary, so 831 at five starts on 2021-05-31. A change by one day moves a claim
// from returned premiums to the full sum.
TEST_F(RecentPlans, WhenAChildsRiskStarts)
{
    const struct {
        int plan, age;
        QDate start;
    } cases[] = {{817, 6, {2020, 6, 1}}, {817, 7, {2019, 6, 1}},  {817, 8, {2018, 6, 1}},  {834, 7, {2019, 6, 1}},
                 {845, 3, {2020, 6, 1}}, {831, 5, {2021, 5, 31}}, {846, 6, {2020, 5, 31}}, {837, 8, {2018, 6, 1}}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->GetBonusCalcDate(After({c.plan, c.age, 15, 1, "P", 2'00'000}, 0)), c.start) << c.plan << ' ' << c.age;
}

// For the first three rows the plan's own tariff premium counts, not the 30,000 of the policy: 809
// reckons 90 % of 19,200, which is 17,280. Where there is no rate for the age, as for 846 at 40,
// 90 % of the policy's premium takes its place, 27,000.
TEST_F(RecentPlans, GuaranteedValuesLeaveAccidentCoverAndExtrasOut)
{
    const struct {
        Sold sold;
        Money value;    // in the fifth year, of a policy whose own premium is 30,000
    } cases[] = {{{846, 30, 12, 1, "P", 1'50'000}, 4'725},
                 {{809, 30, 10, 1, "P", 4'00'000}, 17'280},
                 {{807, 30, 15, 15, "Y", 2'00'000}, 11'280},
                 {{846, 40, 12, 1, "P", 1'50'000}, 27'000},     // the tariff has no rate
                 {{817, 30, 15, 1, "P", 3'00'000}, 27'000}};    // the common rule takes the premium as it is
    for (const auto& c : cases) {
        BenefitArgs args = After(c.sold, 48);
        args.Premium = 30'000;
        EXPECT_EQ(MakePlan(c.sold.plan)->CalcGuaranteedSurrenderValue(args), c.value) << c.sold.plan << ' ' << c.sold.age;
    }
    // The lines are compared literally, separator included. One premium of 19,200 at 0.9 leads to
    // 17,280, with no bonus to add.
    Working working;
    MakePlan(809)->CalcGuaranteedSurrenderValue(After({809, 30, 10, 1, "P", 4'00'000}, 12), working);
    EXPECT_EQ(working.Lines(), QStringList({"Annual Premium :19200.00", "No. Of Premium Paid :1", "Total Premium : (19200.00*1) - 19200.00",
                                            "Guranteed Value :19200.00* 0.9", "Vested Bonus : 0.00", "GSV =17280.00 + 0.00", Separator}));
}

// Converts between the sum that is bought, the policy's sum and the premium. A fifth of the
// policy's sum is rounded to a step the plan sells, and a half goes down: for 831, 4,25,000 gives
// 85,000 and so 80,000, but 4,25,500 gives 85,100 and so 90,000. For 837, 2,30,000 becomes
// 2,20,000. Plan 813 goes through the premium instead, hence the tariff row for the age of 35.
TEST_F(RecentPlans, MaturitySums)
{
    AddRows("BasicPremium",
            {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1",
             "813\t35\t10\t1\t0\t1900-01-01\t9999-12-31\t0\t\t562.35\t0"});
    // 65,000 at 562.35 ‰ is 36,552.75, rounded to a whole premium before it is multiplied by ten.
    // Rounding afterwards would give 3,65,528.
    EXPECT_EQ(MakePlan(813)->CalcSAOfMaturitySA(After({813, 35, 10, 1, "P", 0}, 0), 65'000), 3'65'530) << "ten premiums of 36,553";

    // The policy's sum is five times what it buys.
    for (const auto& [plan, sum, bought] : {std::tuple(831, 3'74'998, 75'000),
                                            {831, 3'75'002, 75'000},
                                            {831, 4'02'000, 80'000},
                                            {831, 4'25'000, 80'000},
                                            {831, 4'25'500, 90'000},
                                            {837, 11'50'000, 2'20'000}})
        EXPECT_EQ(MakePlan(plan)->CalcMaturitySA(After({plan, 30, 12, 1, "P", 0}, 0), sum), bought) << plan << ' ' << sum;
    EXPECT_EQ(MakePlan(837)->CalcSAFromPremium(After({837, 30, 15, 1, "P", 0}, 0), 1'15'000, false).value, 12'00'000);

    // At 40 the tariff has no rate, and the sum can't be worked out from it. Only 813 still finds
    // one from a premium, since its sum is ten times what is paid.
    for (const auto& [no, message] : {std::pair(813, 268), {831, 285}, {837, 293}}) {
        const auto plan = MakePlan(no);
        const TPolicyDetail withoutRate = After({no, 40, 12, 1, "P", 10'00'000}, 0);
        EXPECT_EQ(plan->CalcSAOfMaturitySA(withoutRate, 2'00'000), 0) << no;
        EXPECT_EQ(plan->CheckSumAssured(withoutRate), message);
        EXPECT_EQ(plan->CalcSAFromPremium(withoutRate, 1'00'000, false).value, no == 813 ? 10'00'000 : 0) << no;
    }
}

// The factor goes by the age at which the policy matures, 30 and 20 years, hence 50 in the column
// PolicyTerm; after maturity it goes by the age reached, 55 after 300 months. Before maturity the
// value is discounted at 8 % a year: 54,000 for one year is 50,000, and 8,000 for 17 years is
// 2,162.
TEST_F(RecentPlans, Plan815IsWorthItsCoverForLife)
{
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "2A\t50\t6\t20", "2A\t50\t10\t27", "2A\t55\t10\t33"});
    const auto plan = MakePlan(815);
    const Sold sold{815, 30, 20, 20, "Y", 2'00'000};
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(After(sold, 36)), 2'162) << "20 % of 40,000, discounted for 17 years";
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(After(sold, 228)), 50'000) << "27 %, for one year";
    EXPECT_EQ(plan->CalcSurrenderValue(After(sold, 300)), 66'000) << "after maturity";

    // Where the term is longer, the sum is due when premiums end all the same, with their years of final bonus.
    BenefitArgs shorter = After({815, 30, 20, 15, "Y", 2'00'000}, 180);
    // Fifteen years of premiums earn a final bonus of 500 for each 1,00,000, here 1,000, at the
    // end of premiums and not of the 20-year term.
    shorter.IllustrationBasis = Assumptions::At8Percent;
    EXPECT_EQ(plan->CalcMaturityValue(shorter), 2'01'000);
}

// Five of twenty premiums keep 50,000 of the sum, and five years at 40 ‰ of 2,00,000 make 40,000
// of bonus. Both are paid at maturity, but the share stays as cover, so a death a year later pays
// it again. With one year paid there is no share to keep.
TEST_F(RecentPlans, APaidUpPolicyKeepsItsShareOfTheCoverForLife)
{
    for (const int no : {149, 815}) {
        BenefitArgs args = After({no, 30, 20, 20, "Y", 2'00'000}, 240, 5);
        args.BonusRate = 40;
        EXPECT_EQ(MakePlan(no)->CalcMaturityValue(args), 50'000 + 40'000) << no;
        args.AsOnDate = args.DOC.addYears(21);
        EXPECT_EQ(MakePlan(no)->CalcDeathClaimValue(args), 50'000) << no << " without the bonus, which was paid";
        args.FUP = args.DOC.addYears(1);
        EXPECT_EQ(MakePlan(no)->CalcDeathClaimValue(args), 0) << no << " lapsed";
    }
}

// The insurer takes a last premium that is in arrears off the maturity, so it may never be entered.
TEST_F(RecentPlans, APolicyThatWasKeptUpHasItsWholeCoverForLife)
{
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "2A\t52\t10\t33", "2A\t53\t10\t33"});
    for (const int no : {149, 178, 179, 815, 841}) {
        const auto plan = MakePlan(no);
        // Quarterly premiums put the last one three months before maturity, which is where FUP is
        // set for the second policy. Both are looked at 30 months after maturity.
        BenefitArgs paid = After({no, 30, 20, 20, "Q", 2'00'000}, 240 + 30), owing = paid;
        owing.FUP = paid.DOC.addMonths(240 - 3);
        // Asked first, because two covers of 0 would also be equal and prove nothing.
        EXPECT_GT(CalcCoverInAll(*plan, paid), 0) << no;
        EXPECT_EQ(CalcCoverInAll(*plan, owing), CalcCoverInAll(*plan, paid)) << no;
        EXPECT_EQ(plan->CalcSpecialSurrenderValue(owing), plan->CalcSpecialSurrenderValue(paid)) << no;
        EXPECT_EQ(plan->CalcLoanAmount(owing), plan->CalcLoanAmount(paid)) << no;
        // Moves both to the last payout, 70 years after an entry at 30. The loyalty rate is set on
        // both, so that an owed premium can't cost that part either.
        paid.AsOnDate = owing.AsOnDate = paid.DOC.addYears(70);
        paid.LoyaltyRate = owing.LoyaltyRate = 50;
        EXPECT_EQ(plan->CalcMaturityValue(owing), plan->CalcMaturityValue(paid)) << no << " at the age of 100";
    }
}

// The cover after maturity is worth 3.49 % of 1,00,000 and 2,810.43 then, together 6,300.43.
TEST_F(RecentPlans, Plan841SurrendersUntilItsCoverEnds)
{
    // Before maturity the value has two parts, each discounted to the day: the sum due at maturity
    // and the worth of the cover that follows it. From maturity on the cover alone is left, and it
    // shrinks with its years: six of eight leave 4,725 of 6,300. A policy paid up after five of
    // ten years has half of that, 3,150 and then 2,362.50, rounded to 2,363.
    const auto plan = MakePlan(841);
    const struct {
        QDate day;
        Money value;
        int paid = 10;
    } cases[] = {{{2033, 6, 1}, 1'06'694},      // 1,10,000 at 0.9174, and the cover a year early: 5,780.21
                 {{2033, 12, 28}, 1'11'897},    // five months: 0.9647
                 {{2034, 5, 10}, 1'14'988},     // less than one: 0.9928
                 {{2034, 6, 1}, 6'300},
                 {{2036, 6, 1}, 4'725},    // six of its eight years are left
                 {{2045, 6, 1}, 0},
                 {{2033, 6, 1}, 64'630, 5},    // paid up halfway: 91.74 % of 1,00,000 less a payout, and half of the
                                               // cover's worth
                 {{2033, 12, 28}, 64'630, 5},
                 {{2034, 6, 1}, 3'150, 5},
                 {{2036, 6, 1}, 2'363, 5}};
    for (const auto& c : cases) {
        BenefitArgs args = After({841, 30, 16, 10, "Y", 2'00'000}, 120, c.paid);
        // Replaces the day that After set at 120 months; the payment state it derived from the
        // years paid stays as it was.
        args.AsOnDate = c.day;
        EXPECT_EQ(plan->CalcSurrenderValue(args), c.value) << c.day.toString(Qt::ISODate).toStdString();
    }
}

// Its factor goes by the years that are paid for, from the usual table where the plan's row names none.
TEST_F(RecentPlans, Plan845sSpecialValue)
{
    // Two rows that differ in the term, so the factor shows which one was taken: 40 belongs to the
    // 15 years of premiums, 5 to the 70 years of the policy.
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t15\t10\t40", "1A\t70\t10\t5"});
    const auto plan = MakePlan(845);
    const BenefitArgs args = After({845, 30, 70, 15, "Y", 6'00'000}, 120, 10);
    EXPECT_EQ(plan->GetSpecialSurrenderFactor(args, args.AsOnDate), 40);
    // 4,00,000 and 3,12,000 of bonus on the full 6,00,000 make 7,12,000, and 40 % of that is the
    // value.
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(args), 2'84'800) << "of 4,00,000, and ten years of 52 ‰";
}

// Seven of ten yearly premiums keep 7,00,000, and the additions are 2,50,000 for five years and
// 1,10,000 for two. The factor of 45.67 % applies to these 10,60,000 and gives 4,84,102; the
// loyalty of one year, 10,000, is added unreduced.
TEST_F(RecentPlans, Plan848ShowsItsSpecialValue)
{
    // Points the plan's row at a table of the test's own, whose one factor is for a term of 14 and
    // 6.5 years. As the plan is made later, it finds both.
    db->Run("update InsurancePlan set SurrenderTable = '9' where PlanInternalNo = 848");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "9\t14\t6.5\t45.67"});
    BenefitArgs args = After({848, 30, 14, 10, "Y", 10'00'000}, 75);
    args.LoyaltyBasis = "Y";
    args.LoyaltyRate = 10;
    Working working;
    EXPECT_EQ(MakePlan(848)->CalcSpecialSurrenderValue(args, working), 4'94'102);
    EXPECT_EQ(working.Lines(),
              QStringList({"Surr.Value Factor :45.67", "PaidUp Value :700000.00", "GA Amount :360000.00", "PaidUp Value + GA (A):1060000.00",
                           "Loyalty Addition :10000.00", "Survival Benefit Paid + Due :0.00",
                           "SSV ((A * Factor) + Loyalty - Survival Benefit) = (1060000.00 * 0.45670) + 10000.00 - 0.00 = 494102.00", Separator}));
}

}
}
