/*
 * Pins down single plans' answers to one rule at a time: sums accepted, rebates, accident cover,
 * surrender, entry ages, terms, riders, arrears, loan interest and joint ages. In most tests a
 * table row becomes a policy through Policy, MakePlan supplies the plan under its number, and its
 * answer is compared with the figure in the row. Plans that look up premium rates read them from
 * the BasicPremium table, which the fixture empties so that a test finds only the rows it adds
 * itself. Rows often come in pairs on either side of a limit or a date, so changing one side alone
 * loses the boundary.
 */
#include "plans/PlanTest.h"
#include "plans/premium/RiderYears.h"

// One table for each rule that plans answer with values of their own; the number of the plan stands first.
namespace plans {
namespace {

class PlanRules : public PlanTest {
protected:
    // Runs anew for each test, since googletest builds a fresh fixture object every time. It uses
    // db before any SetUp is called, so PlanTest must have it ready once its own constructor is
    // done.
    PlanRules() { db->Run("delete from BasicPremium"); }
};

// The commencement date for rows whose outcome is not meant to turn on a date; rows that test a
// change of rules give their own.
const QDate day(2005, 6, 1);

// CheckSumAssured answers with one message number, so where a sum breaks several rules the table
// also fixes which one is reported. The date matters as much as the sum: plan 164 takes 25'00'000
// on 26 February 2006 and answers 129 for the same sum a day later.
TEST_F(PlanRules, SumsAssured)
{
    // Digits are grouped in the Indian way: 1'00'000 is 100,000 and 1'00'00'000 is 10,000,000. The
    // separators mean nothing to the compiler, so a misplaced one goes unnoticed; count the digits
    // when adding a row.
    const struct {
        int plan, age;
        QDate doc;
        Money sum;
        // "P" is the single premium, as the surrender test shows by giving such policies a premium
        // paying term of 1. The mode can change the limits: plan 48 accepts 30'000 with "P" but
        // answers 5 to 45'000 with "Y".
        const char* mode;
        // 0 means that the sum is accepted; other numbers are the message expected.
        int message;
    } cases[] = {{1, 30, day, 19'999, "Y", 16},
                 {1, 30, day, 20'000, "Y", 0},
                 {11, 62, {1999, 1, 1}, 20'000, "Y", 9},
                 {11, 60, {1999, 1, 1}, 10'000, "Y", 0},
                 {11, 30, {1999, 1, 1}, 9'999, "Y", 11},
                 {11, 30, {2000, 7, 1}, 19'999, "Y", 12},
                 {17, 30, day, 9'999, "Y", 2},
                 {18, 30, day, 49'999, "Y", 5},
                 {27, 30, {2000, 6, 30}, 10'000, "Y", 0},
                 {27, 30, {2000, 7, 1}, 49'999, "Y", 5},
                 {47, 30, day, 49'999, "Y", 2},
                 {48, 30, {2004, 5, 31}, 30'250, "Y", 113},
                 {48, 30, day, 45'000, "Y", 5},
                 {48, 30, day, 25'000, "P", 265},
                 {48, 30, day, 30'000, "P", 0},
                 {48, 30, day, 32'500, "P", 111},
                 {51, 30, day, 49'999, "Y", 5},
                 {52, 30, day, 24'999, "Y", 1},
                 {90, 30, {2003, 3, 31}, 19'500, "Y", 3},
                 {90, 30, {2004, 5, 31}, 30'250, "Y", 113},
                 {91, 30, {2003, 3, 31}, 19'999, "Y", 111},
                 {91, 30, {2009, 9, 9}, 25'000, "Y", 110},
                 {91, 30, {2009, 9, 10}, 25'000, "Y", 5},
                 {91, 30, {2009, 9, 10}, 10'00'001, "Y", 39},
                 {94, 30, day, 9'999, "Y", 2},
                 {104, 30, day, 9'999, "Y", 2},
                 {111, 30, day, 3'00'000, "Y", 0},
                 {111, 30, day, 3'00'001, "Y", 7},
                 {111, 30, day, 55'000, "Y", 8},
                 {112, 30, day, 5'50'000, "Y", 69},
                 {112, 30, day, 4'00'000, "Y", 10},
                 {117, 30, day, 37'500, "Y", 0},
                 {117, 30, day, 37'499, "Y", 56},
                 {117, 30, day, 40'000, "Y", 55},
                 {121, 30, day, 5'00'000, "Y", 0},
                 {121, 30, day, 5'00'001, "Y", 7},
                 {141, 30, day, 24'999, "Y", 1},
                 {142, 30, day, 50'00'001, "Y", 34},
                 {143, 30, day, 27'500, "Y", 111},
                 {143, 30, day, 10'05'000, "Y", 43},
                 {143, 30, day, 20'000, "Y", 1},
                 {149, 30, day, 99'000, "Y", 42},
                 {149, 30, day, 1'02'000, "Y", 111},
                 {151, 30, day, 49'000, "Y", 10},
                 {153, 30, day, 5'00'000, "Y", 0},
                 {153, 30, day, 10'00'000, "Y", 0},
                 {153, 30, day, 7'50'000, "Y", 58},
                 {153, 30, day, 15'00'000, "Y", 58},
                 {153, 30, day, 1'00'000, "Y", 58},
                 {158, 30, day, 50'10'000, "Y", 34},
                 {162, 30, day, 4'99'999, "Y", 10},
                 {162, 30, day, 5'50'000, "Y", 69},
                 {164, 30, {2006, 2, 26}, 25'00'000, "Y", 0},
                 {164, 30, {2006, 2, 27}, 25'00'000, "Y", 129},
                 {164, 30, {2006, 2, 27}, 24'50'000, "Y", 69},
                 {164, 30, {2006, 2, 26}, 3'01'00'000, "Y", 63},
                 {165, 49, day, 62'500, "Y", 0},
                 {165, 50, day, 62'500, "Y", 104},
                 {165, 50, day, 70'000, "Y", 115},
                 {167, 30, day, 9'00'000, "Y", 116},
                 {167, 30, day, 10'50'000, "Y", 69},
                 {175, 30, day, 19'000, "P", 16},
                 {175, 30, day, 22'500, "P", 111},
                 {177, 30, day, 24'00'000, "Y", 128},
                 {190, 30, day, 25'50'000, "Y", 69},
                 {195, 30, day, 1'49'999, "P", 180},
                 {195, 30, day, 1'65'000, "P", 181},
                 {195, 30, day, 1'80'000, "P", 0},
                 {196, 30, day, 60'000, "E", 182},
                 {196, 30, day, 60'000, "Y", 0},
                 {196, 30, day, 45'000, "Y", 5},
                 {196, 30, day, 62'500, "E", 111},
                 {199, 30, day, 49'999, "Y", 5},
                 {199, 30, day, 50'00'001, "Y", 34},
                 {271, 30, {2000, 6, 30}, 15'000, "Y", 0},
                 {272, 30, {2000, 7, 1}, 15'000, "Y", 12}};
    // The term is 20 in all rows, so a rule that depends on the term needs a column of its own
    // here. EXPECT_EQ does not stop the test, so one run reports all the rows that fail.
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->CheckSumAssured(Policy(c.age, 20, c.sum, c.mode, c.doc)), c.message) << c.plan << ": " << c.sum << c.mode;
}

// A negative figure lowers the premium rate. Each row fixes one step of a plan's scale: plan 84
// gives 0.5 off at 25'000 and 0.75 off at 50'000, while plan 87 gives its 1 only below 50'000, so
// a larger sum does not bring a larger rebate in every plan.
TEST_F(PlanRules, RebatesOnTheSum)
{
    // Two neighbouring days around a change of scale: plan 2 gives 2 off for 50'000 on the first
    // and nothing on the second.
    const QDate before(2003, 10, 31), change(2003, 11, 1);
    const struct {
        int plan;
        QDate doc;
        Money sum;
        const char* mode;
        Money rebate;    // ‰, at a rate of 100
        // Stands last with a default so that rows may leave it out. Only the rows of plan 195 set
        // it, because there the rebate grows with the term: 3'00'000 gets 2 off for 5 years and 3
        // off for 10.
        int term = 20;
    } cases[] = {
        {2, before, 50'000, "Y", -2},      {2, change, 50'000, "Y", 0},         {5, change, 50'001, "Y", -1},       {14, change, 1'00'001, "Y", -2},
        {8, day, 1'00'000, "P", 0},        {48, day, 1'00'000, "P", -1},        {3, day, 50'00'000, "Y", -5},       {7, day, 5'00'000, "P", -1},
        {17, day, 2'00'00'000, "Y", -2},   {43, day, 20'00'000, "Y", -1.5},     {47, day, 5'00'000, "Y", -3},       {47, day, 5'00'000, "P", -1},
        {51, day, 5'00'000, "Y", 0},       {79, day, 50'000, "Y", -2},          {79, day, 49'999.5, "Y", 0},        {84, day, 25'000, "Y", -0.5},
        {84, day, 50'000, "Y", -0.75},     {87, day, 49'999, "Y", -1},          {87, day, 50'000, "Y", 0},          {89, change, 1'00'000, "Y", -1},
        {91, day, 2'00'000, "P", 0},       {94, day, 5'00'000, "Y", -1},        {104, day, 99'999, "Y", 0},         {105, day, 1'00'000, "Y", -1},
        {111, day, 3'00'000, "Y", 0},      {112, day, 20'00'000, "P", -4},      {121, change, 50'001, "Y", -1},     {137, day, 30'00'000, "Y", -1.5},
        {137, day, 30'00'000, "P", 0},     {149, day, 2'99'999, "Y", 0},        {149, day, 10'00'000, "Y", -1.75},  {151, day, 10'00'000, "Y", -0.5},
        {162, day, 50'00'000, "Y", -0.5},  {162, day, 50'00'000, "P", -2},      {164, day, 25'00'000, "P", -1},     {164, day, 25'00'000, "Y", 0},
        {167, day, 50'00'000, "Y", 0},     {167, day, 50'00'001, "Y", -0.5},    {175, day, 49'999, "P", 0},         {175, day, 50'000, "P", -5},
        {175, day, 2'00'000, "P", -8},     {177, day, 1'00'00'000, "P", -0.25}, {190, day, 1'00'00'000, "P", -0.5}, {195, day, 3'00'000, "P", -2, 5},
        {195, day, 3'00'000, "P", -3, 10}, {195, day, 12'00'000, "P", -4, 10},  {196, day, 1'99'999, "Y", -2},      {196, day, 2'00'000, "Y", -3.5},
        {271, day, 2'49'999, "Y", -1},     {272, day, 2'50'000, "Y", -2}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->GetSARebate(Policy(30, c.term, c.sum, c.mode, c.doc), 100), c.rebate) << c.plan << ": " << c.sum << c.mode;
}

// CalcModeRebate needs only the mode and the rate, so no policy is built. The sign matters:
// negative figures are taken off the rate and positive ones are added, as with the 5 that plans 12
// and 167 charge for monthly payment.
TEST_F(PlanRules, RebatesForTheMode)
{
    const struct {
        int plan;
        Money yearly, halfYearly, monthly;    // at a rate of 100
    } cases[] = {{12, -3, -1.5, 5}, {51, -1.5, 0, 0}, {58, -1.5, 0, 0}, {162, -2, -1, 0}, {164, -1, 0, 0},  {165, -2, -1, 0},
                 {167, -2, -1, 5},  {175, 0, 0, 0},   {177, 0, 2, 0},   {190, 0, 2, 0},   {196, -2, -1, 0}, {199, 0, 0, 0}};
    for (const auto& c : cases) {
        // One plan object answers for all three modes, so an answer must not depend on the mode
        // asked before it.
        const auto plan = MakePlan(c.plan);
        EXPECT_EQ(plan->CalcModeRebate("Y", 100), c.yearly) << c.plan;
        EXPECT_EQ(plan->CalcModeRebate("H", 100), c.halfYearly) << c.plan;
        EXPECT_EQ(plan->CalcModeRebate("M", 100), c.monthly) << c.plan;
    }
}

// The highest accident sum and the rate are separate answers and need not agree: plan 91 allows no
// sum but still quotes 1, and plan 149 allows 5'00'000 at a rate of 0. Plans 151 and 162 also vary
// the rate with the term and the premium paying term; plan 151 over 20 years asks 11.1 for 1 year
// of paying, 3.15 for 4 and 0 for 5.
TEST_F(PlanRules, AccidentCover)
{
    const struct {
        int plan, term, ppt;
        Money most;    // of a life without other cover
        Money rate;    // ‰
    } cases[] = {{5, 20, 20, 50'00'000, 1},     {7, 20, 1, 0, 0},
                 {17, 20, 20, 50'00'000, 2},    {43, 2, 2, 0, 1},
                 {89, 20, 20, 50'00'000, 2},    {91, 20, 20, 0, 1},
                 {111, 20, 20, 50'00'000, 1},   {112, 20, 20, 0, 1},
                 {117, 20, 20, 50'00'000, 2},   {141, 10, 10, 0, 1},
                 {149, 20, 20, 5'00'000, 0},    {151, 20, 1, 50'00'000, 11.1},
                 {151, 20, 5, 50'00'000, 0},    {151, 25, 16, 50'00'000, 1.4},
                 {151, 15, 8, 50'00'000, 1.65}, {151, 20, 4, 50'00'000, 3.15},
                 {162, 10, 5, 50'00'000, 0},    {162, 25, 16, 50'00'000, 1.45},
                 {162, 15, 4, 50'00'000, 3.05}, {167, 20, 20, 0, 1}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, c.term, 1'00'000);
        // Policy takes no premium paying term, so it has to be set here before either question is
        // put.
        policy.PremiumPayingTerm = c.ppt;
        EXPECT_EQ(MakePlan(c.plan)->GetMaxAccidentSA(policy), c.most) << c.plan;
        EXPECT_EQ(MakePlan(c.plan)->GetDABRate(policy, 30), c.rate) << c.plan;
    }
    // The mode alone is at stake here: plan 48 allows no accident cover on a single premium
    // policy.
    TPolicyDetail single = Policy(30, 20, 1'00'000, "P");
    EXPECT_EQ(MakePlan(48)->GetMaxAccidentSA(single), 0);
}

// With 3'00'000 assured, the expected sums show the multiple a plan applies: plan 12 once, plan
// 110 one and a half times, plan 88 twice, plan 105 three times and plan 175 none.
TEST_F(PlanRules, BenefitSums)
{
    // The first element is written as std::pair because the element type is deduced from it; the
    // bare braces after it are converted to that type.
    for (const auto& [no, sum] : {std::pair(12, 3'00'000),
                                  {88, 6'00'000},
                                  {94, 6'00'000},
                                  {104, 6'00'000},
                                  {105, 9'00'000},
                                  {110, 4'50'000},
                                  {121, 4'50'000},
                                  {133, 9'00'000},
                                  {143, 6'00'000},
                                  {175, 0},
                                  {195, 1'00'000},
                                  {199, 12'500}}) {
        TPolicyDetail policy = Policy(30, 20, 3'00'000);
        // Needed for plans whose benefit does not follow the sum assured: the 12'500 expected of
        // plan 199 is 1.25 times this premium.
        policy.Premium = 10'000;
        EXPECT_EQ(MakePlan(no)->GetBenefitSA(policy), sum) << no;
    }
}

// Whether a policy can be surrendered may depend on the premiums paid, on the time gone, or on
// both. Plan 48 paid monthly fails at 35 months paid although 60 have gone, and passes at 36; plan
// 7 has its single premium paid but must wait for 24 months. The rows at 120 months test the end
// of the term, where plan 14 says no and plans 94 and 111 say yes.
TEST_F(PlanRules, WhenSurrendersBegin)
{
    const struct {
        int plan;
        const char* mode;
        int monthsPaid, monthsGone;    // of 120
        bool acquired;
    } cases[] = {
        {7, "P", 12, 24, true},    {7, "P", 12, 23, false},    {8, "P", 12, 0, true},     {48, "P", 12, 0, true},    {48, "M", 35, 60, false},
        {48, "M", 36, 36, true},   {94, "Y", 48, 72, false},   {94, "Y", 60, 60, true},   {111, "Y", 60, 60, true},  {112, "Y", 12, 12, true},
        {112, "Y", 0, 12, false},  {132, "P", 12, 11, false},  {132, "P", 12, 12, true},  {149, "Y", 24, 60, false}, {149, "Y", 36, 36, true},
        {153, "Y", 60, 60, false}, {162, "M", 12, 12, true},   {167, "M", 12, 12, false}, {167, "M", 13, 13, true},  {165, "Y", 24, 48, false},
        {165, "Y", 36, 36, true},  {166, "P", 12, 0, true},    {175, "P", 12, 0, true},   {177, "Y", 60, 60, false}, {195, "P", 12, 11, false},
        {199, "Y", 12, 12, true},  {14, "Y", 120, 120, false}, {94, "Y", 120, 119, true}, {94, "Y", 120, 120, true}, {111, "Y", 120, 120, true}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 10, 1'00'000, c.mode);
        // The "P" rows all have 12 months paid, which with a paying term of 1 year makes them
        // fully paid. With a longer paying term the same FUP would describe a policy in arrears.
        if (policy.Mode == "P") policy.PremiumPayingTerm = 1;
        // Both dates count from the commencement date, so a row with monthsPaid below monthsGone
        // is a policy that has stopped paying: 24 and 60 put FUP three years before AsOnDate.
        policy.FUP = policy.DOC.addMonths(c.monthsPaid);
        policy.AsOnDate = policy.DOC.addMonths(c.monthsGone);
        EXPECT_EQ(MakePlan(c.plan)->IsSurrenderValueAcquired(policy), c.acquired) << c.plan << c.mode << c.monthsPaid;
    }
}

// Plans refuse an age in different ways: CheckEntryAge returns false in some and throws a
// DatabaseError in others, while plans 199 and 196 are asked here through ValidatePolicy and
// GetPlanMessage. A caller has to be ready for both the false and the exception.
TEST_F(PlanRules, EntryAges)
{
    const struct {
        int plan, age;
        bool good;
    } cases[] = {{162, 17, false}, {162, 18, true},  {162, 65, true}, {167, 66, false},
                 {164, 55, true},  {164, 56, false}, {177, 60, true}, {190, 61, false}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CheckEntryAge(Policy(c.age, 10, 1'00'000)), c.good) << c.plan << ' ' << c.age;
    // These plans throw for a life under 18 instead of returning false. The texts are compared
    // whole, so the trailing space counts, as does the missing plan number in that of plan 143.
    for (const auto& [no, text] : {std::pair(112, "Minimum age for Plan 112 is 18 years completed "),
                                   {143, "Minimum age is 18 years completed "},
                                   {151, "Minimum age for Plan 151 is 18 years completed "}}) {
        const auto plan = MakePlan(no);
        EXPECT_TRUE(plan->CheckEntryAge(Policy(18, 10, 1'00'000)));
        try {
            plan->CheckEntryAge(Policy(17, 10, 1'00'000));
            // Reached only when nothing was thrown; without it a plan that accepted age 17 would
            // pass unnoticed.
            ADD_FAILURE() << no;
        } catch (const DatabaseError& error) {
            EXPECT_EQ(error.message, text);
        }
    }
    TPolicyDetail policy = Policy(17, 10, 1'00'000);
    policy.Premium = 20'000;
    EXPECT_EQ(MakePlan(199)->ValidatePolicy(policy), Messages{76});
    // Overrides the birth date that Policy derived from the age of 17, making the holder 51 at
    // commencement. With the lower premium set below, two messages are expected together, 77
    // before 28.
    policy.HolderBirthDate = policy.DOC.addYears(-51);
    policy.Premium = 9'999;
    EXPECT_EQ(MakePlan(199)->ValidatePolicy(policy), (Messages{77, 28}));
    EXPECT_EQ(MakePlan(196)->GetPlanMessage(Policy(14, 9, 1'00'000)), Messages{183});
    EXPECT_EQ(MakePlan(196)->GetPlanMessage(Policy(15, 9, 1'00'000)), Messages{});
}

// The first half asks which terms and premium paying terms a plan offers, the second which tabular
// row then supplies the rate. The two differ because a plan may offer years that have no row of
// their own, or keep its rows under an age, term or paying term of 0.
TEST_F(PlanRules, YearsOffered)
{
    AddRates(2, {.ages = {30, 50}, .terms = {40, 50}, .ppts = {20}});
    AddRates(5, {.ages = {45}, .terms = {20, 35}, .ppts = {10, 20}});
    AddRates(51, {.ages = {0}, .terms = {10, 15}, .ppts = {10}});
    AddRates(18, {.ages = {0}, .terms = {10}, .ppts = {0}});
    AddRates(271, {.ages = {40}, .terms = {0}, .ppts = {25, 30}});
    // A row for the same plan that applies only from year 6. Its term of 25 is the one offered
    // below, while the rates expected at the end come from the rows with term 0.
    AddRates(271, {.ages = {40}, .terms = {25}, .ppts = {25}, .fromYears = {6}});
    // Includes both ends, so range(10, 35) has 26 entries; it is empty if from is above to.
    const auto range = [](int from, int to) {
        std::vector<int> years;
        while (from <= to) years.push_back(from++);
        return years;
    };
    // The extra parentheses keep the macro from splitting its arguments at the comma inside the
    // braces; lists of a single value do not need them.
    EXPECT_EQ(MakePlan(2)->GetTermList(50, day), (std::vector{40, 50}));
    // From the last tabular term on, each year is offered up to the one in which the life reaches
    // 100: 70 at age 30, only 50 at age 50, and 55 for plan 5 at age 45.
    std::vector<int> terms = range(50, 70);
    terms.insert(terms.begin(), 40);
    EXPECT_EQ(MakePlan(2)->GetTermList(30, day), terms);
    terms = range(36, 55);
    terms.insert(terms.begin(), {20, 35});
    EXPECT_EQ(MakePlan(5)->GetTermList(45, day), terms);
    EXPECT_EQ(MakePlan(5)->GetPPTList(45, 40, day), (std::vector{10, 20}));
    // One row for age 0 and term 10 is enough for plan 18 to offer 5 to 15 years at age 50, with a
    // paying term equal to the term asked for.
    EXPECT_EQ(MakePlan(18)->GetTermList(50, day), range(5, 15));
    EXPECT_EQ(MakePlan(18)->GetPPTList(50, 12, day), std::vector{12});
    EXPECT_EQ(MakePlan(51)->GetTermList(33, day), (std::vector{10, 15}));
    // No rows were added for plan 165, so its terms come from a rule. They run from 10 years to
    // the year in which the life reaches 70: 35 at age 35, 10 at age 60 and none at 61.
    EXPECT_EQ(MakePlan(165)->GetTermList(35, day), range(10, 35));
    EXPECT_EQ(MakePlan(165)->GetTermList(60, day), std::vector{10});
    EXPECT_EQ(MakePlan(165)->GetTermList(61, day), std::vector<int>());
    EXPECT_EQ(MakePlan(271)->GetTermList(40, day), std::vector{25});

    // And the rows that their rates stand in.
    const auto rate = [&](int plan, int age, int term, int ppt, QDate doc = day) {
        TPolicyDetail policy = Policy(age, term, 1'00'000, "Y", doc);
        policy.PremiumPayingTerm = ppt;
        return MakePlan(plan)->GetBasicPremiumRate(policy, age);
    };
    EXPECT_EQ(rate(2, 50, 30, 20), RateOf(50, 40, 20));
    EXPECT_EQ(rate(2, 30, 30, 20), RateOf(30, 50, 20));
    // Term 40 is offered without a row and takes the rate of the longest tabular term, 35; term 20
    // has its own row and keeps it.
    EXPECT_EQ(rate(5, 45, 40, 10), RateOf(45, 35, 10));
    EXPECT_EQ(rate(5, 45, 20, 10), RateOf(45, 20, 10));
    EXPECT_EQ(rate(18, 50, 10, 10), RateOf(0, 10, 0));
    EXPECT_EQ(rate(51, 33, 15, 10), RateOf(0, 15, 10));
    // Up to 1 May 1998 a paying term of 25 reads the row for 30 years; from the next day it reads
    // its own.
    EXPECT_EQ(rate(271, 40, 25, 25, {1998, 5, 1}), RateOf(40, 0, 30));
    EXPECT_EQ(rate(272, 40, 25, 25, {1998, 5, 2}), 0);    // has rows of its own
    EXPECT_EQ(rate(271, 40, 25, 25, {1998, 5, 2}), RateOf(40, 0, 25));
}

// A rate can depend on the sum through bands in the table, as for plan 153, or through limits that
// the plan itself sets, as for the others. Outside those limits the rate is 0 although a row
// exists: plan 164 finds its rate at 24'00'000 but not at 4'00'000 or 25'00'000, and plan 190
// begins at 25'00'000.
TEST_F(PlanRules, RatesBySum)
{
    // The first string names the columns and the values follow in the same order, parted by tabs.
    // The bands meet without a gap: 999999 is the last sum at 3 and 1000000 the first at 2.5.
    AddRows("BasicPremium",
            {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1",
             "153\t30\t20\t20\t0\t1900-01-01\t9999-12-31\t0\t999999\t3\t0", "153\t30\t20\t20\t0\t1900-01-01\t9999-12-31\t1000000\t\t2.5\t0"});
    for (const int plan : {164, 177, 190}) AddRates(plan, {.ages = {30}, .terms = {20}});
    const struct {
        int plan;
        Money sum, rate;
    } cases[] = {{153, 5'00'000, 3},  {153, 10'00'000, 2.5},    {164, 4'00'000, 0},  {164, 24'00'000, 30.202},
                 {164, 25'00'000, 0}, {177, 10'00'000, 30.202}, {190, 24'00'000, 0}, {190, 25'00'000, 30.202}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->GetBasicPremiumRate(Policy(30, 20, c.sum), 30), c.rate) << c.plan << ' ' << c.sum;
}

// ValidateRider returns a list, and an empty one means that the rider is accepted. The last row
// expects 51 twice, so repeated messages must not be merged. Age and term also count together: for
// plan 162 a life of 45 may take the rider for 15 years, but 20 years bring message 64.
TEST_F(PlanRules, TermRiders)
{
    const struct {
        int plan, age, term;
        QDate doc;
        Money basic, sum;
        int riderTerm;
        Messages messages;
    } cases[] = {{2, 30, 20, {2002, 7, 9}, 1'00'000, 1'00'000, 20, {}},
                 {2, 30, 20, {2002, 7, 10}, 1'00'000, 1'00'000, 20, {83}},
                 {5, 30, 20, {2002, 1, 15}, 1'00'000, 1'00'000, 20, {83}},
                 {95, 30, 20, {2003, 10, 31}, 1'00'000, 1'00'000, 20, {}},
                 {95, 30, 20, {2003, 11, 1}, 1'00'000, 1'00'000, 20, {83}},
                 {141, 30, 10, day, 1'00'000, 49'000, 10, {35}},
                 {142, 30, 10, day, 1'00'000, 2'10'000, 10, {37}},
                 {158, 30, 10, day, 10'00'000, 5'10'000, 10, {36}},
                 {158, 30, 10, day, 1'00'000, 2'00'000, 4, {50}},
                 {151, 50, 10, day, 1'00'000, 1'00'000, 10, {}},
                 {151, 51, 10, day, 1'00'000, 1'00'000, 10, {54}},
                 {162, 45, 20, day, 5'00'000, 1'00'000, 20, {64}},
                 {162, 45, 15, day, 5'00'000, 1'00'000, 15, {}},
                 {162, 51, 5, day, 5'00'000, 1'00'000, 5, {53}},
                 {162, 30, 20, day, 5'00'000, 1'00'000, 26, {51, 51}}};
    for (const auto& c : cases) {
        const TPolicyDetail policy = Policy(c.age, c.term, c.basic, "Y", c.doc);
        // The rider pays for the shorter of the two terms: 20 years where a rider of 26 stands on
        // a policy of 20, and 4 where a rider of 4 stands on one of 10. It carries its own birth
        // date, so that of the policy is copied to keep both at the same age.
        const TRider rider{.RiderInternalNo = 1,
                           .RiderTerm = c.riderTerm,
                           .RiderPremiumPayingTerm = std::min(c.term, c.riderTerm),
                           .RiderSumAssured = c.sum,
                           .HolderBirthDate = policy.HolderBirthDate};
        EXPECT_EQ(MakePlan(c.plan)->ValidateRider(policy, rider), c.messages) << c.plan << ' ' << c.age << ' ' << c.sum;
    }
}

// The count of months in arrears does not follow the grace days: plan 177 grants 30 days, yet a
// premium due on 1 January already counts as one month late on the 20th. On the 16th, 15 days
// after the due date, none is counted yet.
TEST_F(PlanRules, LateProtectionPremiums)
{
    for (const int plan : {153, 164, 177, 190}) {
        EXPECT_EQ(MakePlan(plan)->CalcMonthsInArrears("Y", {2010, 1, 1}, {2010, 1, 16}), 0) << plan;
        EXPECT_EQ(MakePlan(plan)->CalcMonthsInArrears("Y", {2010, 1, 1}, {2010, 1, 20}), 1) << plan;
    }
    EXPECT_EQ(MakePlan(164)->GetGraceDays("Y"), 15);
    EXPECT_EQ(MakePlan(177)->GetGraceDays("Y"), 30);
}

TEST_F(PlanRules, LoanInterest)
{
    // Two pairs of neighbouring days, each around a change of rate. The rates in a row stand in
    // this order, so dates and rates must be changed together.
    const QDate first(2002, 7, 16), second(2002, 7, 17), third(2005, 3, 31), fourth(2005, 4, 1);
    const struct {
        int plan;
        Money rates[4];
    } cases[] = {{112, {12, 10.5, 10.5, 9}}, {151, {12, 10.5, 10.5, 9}}, {162, {10.5, 10.5, 10.5, 9}}};
    for (const auto& c : cases)
        for (int i = 0; const QDate date : {first, second, third, fourth})
            EXPECT_EQ(MakePlan(c.plan)->GetLoanInterestRate(date), c.rates[i++]) << c.plan << i;
    // Money(10) fixes the type of all the pairs; a plain 10 would make it int, which cannot hold
    // 10.5.
    for (const auto& [date, rate] : {std::pair(QDate(2013, 3, 31), Money(10)), {{2013, 4, 1}, 10.5}, {{2017, 6, 8}, 10.5}, {{2017, 6, 9}, 10}})
        EXPECT_EQ(MakePlan(195)->GetLoanInterestRate(date), rate);
}

// The joint age is the younger age plus an addition that grows with the gap, whichever life is the
// older. A gap of 7 adds 4 (40 and 47 give 44), 12 adds 8 and 29 adds 23; gaps of 30 and 35 both
// add 24.
TEST_F(PlanRules, JointAges)
{
    const auto plan = MakePlan(89);
    const struct {
        int holder, joint, age;
    } cases[] = {{40, 40, 40}, {40, 41, 41}, {47, 40, 44}, {40, 52, 48}, {30, 59, 53}, {30, 60, 54}, {65, 30, 54}};
    for (const auto& c : cases) EXPECT_EQ(plan->GetJointLifeAge(c.holder, c.joint), c.age) << c.holder << ' ' << c.joint;
}

}
}
