/*
 * Checks the money-back plans from premium and entry to payouts, paid-up and surrender values,
 * loans and death claims. Each of the three fixtures has its own At, which counts the months paid
 * and the months gone from the start of the policy: paid above gone is paid ahead, paid below gone
 * is in arrears. The first two fixtures clear stored bonuses, so that a bonus in a result comes
 * from the rate a test assumes. Where a Working is passed, its printed lines are compared as text,
 * so their wording and rounding are fixed along with the values.
 */
#include "plans/PlanTest.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

class MoneyBack : public PlanTest {
protected:
    MoneyBack()    // no bonus and no additions but what a test assumes
    {
        db->Run("delete from Bonus");
        db->Run("update InsurancePlan set GuranteedAddition = 0 where PlanInternalNo between 154 and 157");
    }

    // Plans that aren't listed run for 20 years. At takes the term from here and several tests
    // place the end of a policy by it, so a plan of another length must be entered before it is
    // used in them.
    static int TermOf(int plan)
    {
        for (const auto& [term, plans] : {std::pair(12, std::vector{73, 123, 154}), {15, {74, 106, 124, 155, 160, 168}}, {25, {93, 108, 126, 157}}})
            if (std::ranges::find(plans, plan) != plans.end()) return term;
        return 20;
    }
    // A policy of 1 June 2002 for 1,00,000, at 10,000 a year; paid and gone in months.
    static BenefitArgs At(int plan, int paid, int gone, const char* mode = "Y")
    {
        BenefitArgs args{Policy(30, TermOf(plan), 1'00'000, mode, {2002, 6, 1})};
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        // The yearly 10,000 is split by the instalments of the mode, 5,000 in H and 2,500 in Q,
        // which keeps the yearly total the same.
        args.Premium = 10'000 / GetInstalmentsInYears(mode, 1);
        return args;
    }
    const QString line = QString(42, '_');
};

// The payouts that its years will bring are still to come.
TEST_F(MoneyBack, APremiumPaidAheadLowersNoValue)
{
    for (const int plan : {73, 74, 75, 76, 93, 106, 107, 108, 123, 124, 125, 126, 131, 154, 155, 156, 157, 160}) {
        const auto module = MakePlan(plan);
        const auto values = [&](int paid, int gone) {
            return std::pair(module->CalcPaidUpValue(At(plan, paid, gone)), module->CalcGuaranteedSurrenderValue(At(plan, paid, gone)));
        };
        // gone stands half a year past an anniversary, and paid moves over the anniversaries after
        // it: at 42 months, 48 is compared with 60, 60 with 72 and so on to the full term. A
        // payout due between gone and paid hasn't been made yet, and taking it off would make the
        // policy with more premiums paid worth less.
        for (int gone = 42; gone < 12 * TermOf(plan); gone += 12)
            for (int paid = gone + 6; paid < 12 * TermOf(plan); paid += 12) {
                const auto [paidUp, guaranteed] = values(paid, gone);
                const auto [later, guaranteedLater] = values(paid + 12, gone);
                EXPECT_GE(later, paidUp) << plan << ", paid for " << paid << " months and a year more, after " << gone;
                EXPECT_GE(guaranteedLater, guaranteed) << plan << ", paid for " << paid << " months and a year more, after " << gone;
            }
    }
}

TEST_F(MoneyBack, PremiumInEachMode)
{
    AddRates(156, {.ages = {30}, .terms = {20}});
    // Mode Y takes 3 % off the rate and H 1.5 %, M adds 5 %, and Q, S and E leave it as it is. In
    // H: 30.202 × 0.985 - 2 = 27.749 ‰ of 2,50,000 is 6,937.25. The accident cover adds 250, and
    // half of 7,187.25 is 3,593.625, rounded to 3,594.
    const struct {
        const char* mode;
        Money premium;
        const char* line;
    } cases[] = {{"Y", 7'074, "Yly Premium : 7073.975"},
                 {"H", 3'594, "Hly Premium ( 7187.25/2 ) : 3593.625"},
                 {"Q", 1'825, "Qly Premium ( 7300.5/4 ) : 1825.125"},
                 {"M", 640, "Mly Premium ( 7678.025/12 ) : 639.8354"},
                 {"S", 608, "Mly Premium ( 7300.5/12 ) : 608.375"},
                 {"E", 608, "Mly Premium ( 7300.5/12 ) : 608.375"}};
    const auto plan = MakePlan(156);
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 20, 2'50'000, c.mode);
        policy.AccidentAmount = 2'50'000;
        Working working;
        EXPECT_EQ(plan->CalcPremiumWithWorking(policy, 0, working), c.premium) << c.mode;
        // The last line holds the total with riders, so the instalment of the mode is the one
        // before it.
        EXPECT_EQ(working.Lines()[working.Lines().size() - 2], c.line);
    }
    TPolicyDetail policy = Policy(30, 20, 2'50'000);
    // This policy has no accident amount, so the 250 is missing and the yearly premium is
    // 6,823.975.
    Working working;
    plan->CalcPremiumWithWorking(policy, 0, working);
    EXPECT_EQ(working.Lines(),
              (QStringList{"Age : 30", "Plan : 156, Term : 20, PPT : 20, S A : 250000, Mode : Y",
                           "T P : 30.202, Mode Rebate : -0.9061, S A Rebate : -2", "T P After Rebate : 27.2959",
                           "Annual Premium (27.2959 * 250000 / 1000) : 6823.975", "Yly Premium : 6823.975", "Premium + Rider Premiums : 6824"}));
}

TEST_F(MoneyBack, RebateAndChecksBySum)
{
    // A sum between two bands gets no rebate: 2,49,999 gets 1 ‰, half a rupee more nothing, and
    // 2,50,000 gets 2 ‰. A policy paid at once gets none at any of these sums.
    const auto plan = MakePlan(154);
    const std::pair<Money, Money> rebates[] = {{99'999, 0},    {1'00'000, -1}, {2'49'999, -1},  {2'49'999.5, 0},
                                               {2'50'000, -2}, {5'00'000, -3}, {20'00'000, -4}, {50'00'000, -5}};
    for (const auto& [sum, rebate] : rebates) {
        EXPECT_EQ(plan->GetSARebate(Policy(30, 12, sum), 50), rebate) << sum;
        EXPECT_EQ(plan->GetSARebate(Policy(30, 12, sum, "P"), 50), 0) << sum;
    }
    EXPECT_EQ(plan->CheckSumAssured(Policy(30, 12, 19'000, "Y", {2002, 6, 1})), 3);
    EXPECT_EQ(plan->CheckSumAssured(Policy(30, 12, 30'500, "Y", {2003, 6, 1})), 112);
}

TEST_F(MoneyBack, RebatesOfEachPlan)
{
    // The two dates lie on either side of a change of rules. At 50,000 plan 75 gives 2 ‰ to a
    // policy of 31 October 2003 and nothing to one of the next day.
    const QDate old(2003, 10, 31), later(2003, 11, 1);
    const struct {
        int plan;
        QDate doc;
        const char* mode;
        Money sum, rebate;
    } cases[] = {
        {73, old, "Y", 49'999, -1},        {73, old, "Y", 49'999.5, 0},        {74, old, "Y", 49'999.5, -1},    {74, old, "P", 50'000, 0},
        {75, old, "Y", 50'000, -2},        {75, later, "Y", 50'000, 0},        {76, later, "H", 25'000, -1},    {93, later, "Y", 1'00'000, -1},
        {103, later, "Y", 1'00'001, -2},   {107, old, "Y", 25'000, -1},        {126, later, "Q", 50'000, -2},   {152, later, "Y", 2'99'999, 0},
        {152, later, "Y", 3'00'000, -0.2}, {152, later, "Y", 10'00'000, -0.5}, {152, later, "P", 10'00'000, 0}, {160, later, "Y", 1'99'999, -1},
        {160, later, "Y", 1'99'999.5, 0},  {160, later, "Y", 2'00'000, -2},    {168, later, "Y", 1'00'000, 0},  {168, later, "P", 1'05'000, -2},
        {192, later, "Y", 4'99'999, -2},   {192, later, "Y", 5'00'000, -4}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->GetSARebate(Policy(30, 20, c.sum, c.mode, c.doc), 50), c.rebate) << c.plan << ' ' << c.mode << ' ' << c.sum;
    // On a rate of 100 the rebate reads as a percentage. A positive one, such as 5 for plan 168
    // paid monthly, raises the premium.
    for (const auto& [plan, mode, rebate] : {std::tuple(75, "H", -1.5), {128, "Y", 0}, {160, "M", 0}, {168, "Y", -2}, {168, "M", 5}, {192, "Y", 0}})
        EXPECT_EQ(MakePlan(plan)->CalcModeRebate(mode, 100), rebate) << plan;
}

TEST_F(MoneyBack, SumsOfEachPlan)
{
    const QDate old(2000, 6, 30), later(2000, 7, 1);
    const struct {
        int plan;
        QDate doc;
        Money sum;
        // 0 when the sum is accepted.
        int message;
    } cases[] = {{123, old, 24'000, 13},     {123, old, 25'000, 0},     {128, later, 39'000, 4},     {124, later, 40'500, 0},
                 {152, later, 1'99'000, 57}, {152, later, 2'05'000, 8}, {160, later, 1'02'500, 111}, {160, later, 25'05'000, 59},
                 {192, later, 45'000, 5},    {192, later, 50'000, 0}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CheckSumAssured(Policy(30, 20, c.sum, "Y", c.doc)), c.message) << c.plan << ' ' << c.sum;
    const TPolicyDetail policy = Policy(30, 20, 3'00'000);
    EXPECT_EQ(MakePlan(128)->GetMaxAccidentSA(policy), 3'00'000);
    // Plan 103 covers one and a half times the sum: 3,00,000 becomes 4,50,000.
    EXPECT_EQ(MakePlan(103)->GetBenefitSA(policy), 4'50'000);
}

TEST_F(MoneyBack, EntryAges)
{
    // Ages are taken on 1 June 2005. Plan 160 counts completed years: born on 2 June 1987 he is a
    // day short of 18, and born on 1 June 1954 he has completed 51. At its upper limit plan 192
    // goes by the nearest birthday: November 1949 gives 55 years and seven months, which is 56,
    // and February 1950 gives 55 and four months, which is 55.
    const struct {
        int plan;
        QDate born;
        const char* text;
    } cases[] = {{160, {1987, 6, 2}, "Minimum age allowed is 18 years completed"},
                 {160, {1987, 6, 1}, ""},
                 {160, {1954, 6, 2}, ""},
                 {160, {1954, 6, 1}, "Max age allowed is 50 years completed "},
                 {192, {1987, 6, 2}, "Minimum age allowed is 18 years completed"},
                 {192, {1949, 11, 1}, "Max age allowed is 55 years Near Birthday"},
                 {192, {1950, 2, 1}, ""}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(30, 15, 1'00'000);
        policy.HolderBirthDate = c.born;
        // CheckEntryAge refuses by throwing, so a text that stays empty means that it returned
        // true.
        QString text;
        try {
            EXPECT_TRUE(MakePlan(c.plan)->CheckEntryAge(policy));
        } catch (const DatabaseError& error) {
            text = error.message;
        }
        EXPECT_EQ(text, c.text) << c.plan << ' ' << c.born.toString().toStdString();
    }
}

// Plan 75 looks at who pays and how old he is when he stops.
TEST_F(MoneyBack, Plan75AllowsModesAndTerms)
{
    // The checks look up the holder's sex and employment, so she needs a row of her own. Born on 1
    // June 1957, she is 48 when the policy starts.
    db->Run("insert into Member (MemberInternalNo, Name, PrintName, BirthDate, Sex) values (901, 'Asha', 'Asha', '1957-06-01', 'F')");
    const auto plan = MakePlan(75);
    // Turns three outcomes into a text: empty when allowed, "no" when the answer is false, and the
    // message when the plan throws.
    const auto refusal = [&](auto ask) {
        try {
            return ask() ? QString() : QString("no");
        } catch (const DatabaseError& error) {
            return error.message;
        }
    };
    TPolicyDetail policy = Policy(48, 20, 1'00'000, "S");
    policy.HolderInternalNo = policy.ProposerInternalNo = 901;
    EXPECT_EQ(refusal([&] { return plan->IsModeAllowed(policy); }), "");
    policy.ProposerInternalNo = 902;
    EXPECT_EQ(refusal([&] { return plan->IsModeAllowed(policy); }), "SSS can be allowed only if both proposer and holder are same");
    policy.Mode = "P";
    EXPECT_EQ(refusal([&] { return plan->IsModeAllowed(policy); }), "no");

    const QString text = "This plan does not allow Premium ceasing Age more than ";
    const QString female = " years if the holder is female and policy is Non-Medical General and non standard age proof is submitted";
    // Counted from 48, 20 years of premiums end at 68 and 25 at 73, beyond the limit of 70. In a
    // non-medical policy the limit is 65, which 17 years just meet. Without proof of age it is 55
    // for a woman, and even ten years go past that.
    const struct {
        int ppt;
        bool nonMedical, proof;
        QString text;
    } cases[] = {{20, false, false, ""},
                 {25, false, false, text + "70"},
                 {20, true, true, text + "65 years if Policy is Non Medical General"},
                 {17, true, true, ""},
                 {10, true, false, text + "55" + female}};
    for (const auto& c : cases) {
        policy.PremiumPayingTerm = c.ppt;
        EXPECT_EQ(refusal([&] { return plan->IsTermAllowed(policy, c.nonMedical, c.proof); }), c.text);
    }
    // The policy still has the ten years of the last case, which were refused with the same
    // answers; her employment is what has changed.
    db->Run("update Member set EmploymentType = 'PRO' where MemberInternalNo = 901");
    EXPECT_EQ(refusal([&] { return plan->IsTermAllowed(policy, true, false); }), "");
}

TEST_F(MoneyBack, TermRiderForAWhile)
{
    // Both plans offer the term rider to policies from 16 January 2002 to 31 October 2003, first
    // and last day included. Outside that time message 83 must be the whole answer; within it the
    // answer must be something else.
    const TRider rider{
        .RiderInternalNo = 1, .RiderTerm = 15, .RiderPremiumPayingTerm = 15, .RiderSumAssured = 1'00'000, .HolderBirthDate = {1975, 1, 1}};
    for (const int plan : {103, 155})
        for (const auto& [doc, offered] :
             {std::pair(QDate(2002, 1, 15), false), {{2002, 1, 16}, true}, {{2003, 10, 31}, true}, {{2003, 11, 1}, false}})
            EXPECT_EQ(MakePlan(plan)->ValidateRider(Policy(30, 15, 1'00'000, "Y", doc), rider, false) == Messages{83}, !offered)
                << doc.toString().toStdString();
}

TEST_F(MoneyBack, PaysBackDuringTheTerm)
{
    // A payout belongs to the month that completes its years: plan 156 pays 20,000 at month 60 and
    // nothing at 61. Together the payouts of plan 154 make up the sum, 20 + 20 + 60 %, and so do
    // those of plan 157, four times 15 and then 40 %. Plan 106 has paid everything back by month
    // 144 and has nothing left for 180.
    const struct {
        int plan, month;
        Money value;
    } cases[] = {{154, 48, 20'000},  {154, 96, 20'000},  {154, 144, 60'000},   {155, 60, 25'000},  {155, 120, 25'000}, {155, 180, 50'000},
                 {156, 60, 20'000},  {156, 61, 0},       {156, 120, 20'000},   {156, 180, 20'000}, {156, 240, 40'000}, {156, 241, 0},
                 {157, 60, 15'000},  {157, 240, 15'000}, {157, 300, 40'000},   {73, 48, 20'000},   {73, 47, 0},        {73, 144, 60'000},
                 {74, 60, 25'000},   {74, 180, 50'000},  {75, 180, 20'000},    {75, 240, 40'000},  {93, 240, 15'000},  {93, 300, 40'000},
                 {123, 96, 20'000},  {123, 144, 60'000}, {124, 120, 25'000},   {125, 240, 40'000}, {126, 300, 40'000}, {128, 60, 20'000},
                 {106, 96, 30'000},  {106, 144, 40'000}, {106, 180, 0},        {107, 180, 25'000}, {107, 192, 0},      {108, 216, 20'000},
                 {108, 300, 0},      {103, 192, 0},      {103, 204, 25'000},   {103, 240, 25'000}, {168, 143, 0},      {168, 156, 20'000},
                 {168, 180, 40'000}, {152, 180, 10'000}, {152, 240, 1'00'000}, {192, 180, 20'000}, {192, 240, 40'000}, {160, 120, 20'000},
                 {160, 180, 85'000}};    // with five years of additions
    for (const auto& c : cases) {
        const auto plan = MakePlan(c.plan);
        // 400 months paid lie beyond the longest term, 300 months, so no case here is in arrears.
        EXPECT_EQ(plan->CalcMaturityValue(At(c.plan, 400, c.month)), c.value) << c.plan << ' ' << c.month;
        EXPECT_EQ(plan->CalcMaturityValue(At(c.plan, 12, c.month)), c.plan == 160 && c.month == 180 ? 5'000 : 0)
            << c.plan << ' ' << c.month;    // lapsed
    }
    BenefitArgs args = At(156, 240, 240);
    args.LoyaltyRate = 100;
    args.LoyaltyBasis = "S";
    // The last payout of 40,000 and loyalty of 100 ‰ of the sum, 10,000.
    EXPECT_EQ(MakePlan(156)->CalcMaturityValue(args), 50'000);
    // Seven years were paid. The payout of the fifth year used up the first five, and the two
    // after it are worth 7,000 each.
    EXPECT_EQ(MakePlan(156)->CalcMaturityValue(At(156, 84, 240, "M")), 14'000);    // paid up
    // Adds up the payouts made so far: by month 150 those of the fifth and the tenth year.
    EXPECT_EQ(MakePlan(156)->CalcSurvivalBenefit(At(156, 150, 150)), 40'000);

    // Once it is paid up only plan 73 pays anything before the end.
    for (const auto& [month, value] : {std::pair(48, 30'000), {96, 0}, {144, 0}})
        EXPECT_EQ(MakePlan(73)->CalcMaturityValue(At(73, 36, month)), value);
    EXPECT_EQ(MakePlan(74)->CalcMaturityValue(At(74, 48, 60)), 0);
    // Plan 152 has paid 10,000 at month 60 and again at 120. With premiums for 84 months, as in
    // the next line, the second payout never came.
    EXPECT_EQ(MakePlan(152)->CalcSurvivalBenefit(At(152, 240, 130)), 20'000);
    EXPECT_EQ(MakePlan(152)->CalcSurvivalBenefit(At(152, 84, 130)), 10'000);    // before it was paid up
}

TEST_F(MoneyBack, BonusComesWithTheLastPayout)
{
    // Sets today to a date after the end of the longest policy here, which runs from 2002 to 2027,
    // so that the maturities tested lie in the past.
    const ClockAt clock{QDate(2045, 1, 1)};
    // A bonus of 50 ‰ is 5,000 a year. Plan 73 gives its last 60,000 and twelve years of bonus,
    // 1,20,000. Plan 106 has no payout left and gives 15 × 5,000 alone, while plan 126 gives its
    // payout without a bonus. In plan 160 ten of the fifteen years earn one: 85,000 + 50,000.
    const struct {
        int plan;
        Money value;
    } cases[] = {
        {73, 1'20'000},  {74, 1'25'000}, {75, 1'40'000},  {76, 2'00'000},  {93, 1'65'000},  {103, 1'25'000}, {106, 75'000}, {107, 1'00'000},
        {108, 1'25'000}, {126, 40'000},  {152, 2'00'000}, {168, 1'15'000}, {192, 1'40'000}, {160, 1'35'000}};    // bonus begins after five years
    for (const auto& c : cases) {
        BenefitArgs args = At(c.plan, 12 * TermOf(c.plan), 12 * TermOf(c.plan));
        args.BonusRate = 50;
        EXPECT_EQ(MakePlan(c.plan)->CalcMaturityValue(args), c.value) << c.plan;
    }
}

TEST_F(MoneyBack, PaidUpValueByYearsPaid)
{
    // Months paid for, and months gone. In the last rows but one a payout was just made, though the next premium is still to come.
    const struct {
        // Plan 154 has no value at 35 months and 30,000 at 36. A payout starts the count anew:
        // plan 156 has 5,000 left after fifteen years, and a year adds 7,000. So 89 months give
        // 29/12 × 7,000 = 16,917, and 228 give 5,000 + 4 × 7,000 = 33,000. In plan 75 the years
        // before a payout count for four at most, so 57 months give 28,000 and not 33,250.
        int plan, paid, gone;
        // Whether a payout has been made goes by the months gone, not by those paid. With 120
        // months paid, plan 155 is worth 34,000 at month 119 and 7,500 at month 130.
        Money value;
    } cases[] = {{154, 24, 130, 0},       {154, 35, 130, 0},           {154, 36, 130, 30'000},  {154, 48, 130, 5'000},   {154, 48, 40, 30'000},
                 {154, 60, 130, 15'000},  {154, 96, 130, 20'000},      {154, 144, 143, 50'000}, {155, 60, 130, 0},       {155, 120, 130, 7'500},
                 {155, 120, 119, 34'000}, {155, 168, 170, 41'500},     {156, 89, 130, 16'917},  {156, 180, 190, 5'000},  {156, 228, 230, 33'000},
                 {157, 72, 130, 6'200},   {157, 240, 250, 9'000},      {157, 240, 239, 24'800}, {157, 288, 290, 33'800}, {73, 48, 40, 30'000},
                 {73, 48, 130, 0},        {73, 144, 140, 50'000},      {73, 108, 130, 30'000},  {74, 120, 130, 7'500},   {74, 120, 119, 34'000},
                 {75, 120, 130, 0},       {75, 120, 119, 28'000},      {76, 126, 130, 55'000},  {93, 60, 70, 0},         {93, 252, 260, 15'200},
                 {123, 60, 70, 15'000},   {124, 120, 119, 34'000},     {125, 36, 50, 21'000},   {126, 300, 299, 33'800}, {128, 126, 130, 15'000},
                 {106, 48, 50, 0},        {106, 72, 80, 26'000},       {106, 156, 150, 0},      {107, 84, 90, 33'000},   {107, 168, 170, 24'000},
                 {107, 192, 200, 0},      {108, 96, 90, 30'000},       {108, 204, 210, 22'000}, {103, 120, 130, 50'000}, {103, 206, 210, 60'833.3333},
                 {75, 57, 57, 28'000},    {73, 45, 45, 30'000},        {75, 171, 190, 28'000},  {75, 66, 63, 3'500},     {93, 66, 63, 3'100},
                 {106, 150, 148, 0},      {168, 168, 170, 33'333.3333}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CalcPaidUpValue(At(c.plan, c.paid, c.gone, "M")), c.value) << c.plan << ' ' << c.paid;
    // For a loan the odd months are dropped: two whole years since the payout give 14,000, where
    // the same policy has 16,917 in the table above.
    BenefitArgs loan = At(156, 89, 130, "M");    // seven years and five months
    loan.NoInterimBonus = true;
    EXPECT_EQ(MakePlan(156)->CalcPaidUpValue(loan), 14'000);
}

TEST_F(MoneyBack, GuaranteedValueWithoutTheYearsPaidBack)
{
    // Premiums are counted from the last payout. In plan 156, 84 months paid half-yearly leave 24
    // after month 60: four premiums of 5,000, of which 30 % are 6,000. Before the first payout the
    // first year's premium is taken off instead: (20,000 - 10,000) × 0.3 = 3,000. At month 120
    // plan 155 has just paid back, so no premium is left to count.
    const struct {
        int plan, paid;
        const char* mode;
        // The lines that differ from case to case; those before and after them are put around
        // these in the comparison.
        QStringList lines;
        Money value;
    } cases[] = {{156, 24, "Y", {"No. Of Premium Paid :2", "Total Premium : (10000.00*2) - 10000.00", "Guranteed Value :10000.00* 0.3"}, 3'000},
                 {156, 84, "H", {"No. Of Premium Paid :4", "Total Premium : 5000.00*4", "Guranteed Value :20000.00* 0.3"}, 6'000},
                 {155, 120, "Y", {"No. Of Premium Paid :0", "Total Premium : 10000.00*0", "Guranteed Value :0.00* 0.3"}, 0},
                 {154, 108, "Q", {"No. Of Premium Paid :4", "Total Premium : 2500.00*4", "Guranteed Value :10000.00* 0.3"}, 3'000},
                 {157, 276, "Y", {"No. Of Premium Paid :3", "Total Premium : 10000.00*3", "Guranteed Value :30000.00* 0.3"}, 9'000},
                 {73, 108, "Y", {"No. Of Premium Paid :1", "Total Premium : 10000.00*1", "Guranteed Value :10000.00* 0.3"}, 3'000},
                 {75, 48, "Y", {"No. Of Premium Paid :4", "Total Premium : (10000.00*4) - 10000.00", "Guranteed Value :30000.00* 0.3"}, 9'000},
                 {76, 204, "Y", {"No. Of Premium Paid :2", "Total Premium : 10000.00*2", "Guranteed Value :20000.00* 0.3"}, 6'000},
                 {93, 276, "Y", {"No. Of Premium Paid :8", "Total Premium : 10000.00*8", "Guranteed Value :80000.00* 0.3"}, 24'000},
                 {107, 156, "H", {"No. Of Premium Paid :2", "Total Premium : 5000.00*2", "Guranteed Value :10000.00* 0.3"}, 3'000},
                 {108, 192, "Y", {"No. Of Premium Paid :1", "Total Premium : 10000.00*1", "Guranteed Value :10000.00* 0.3"}, 3'000},
                 {126, 276, "Y", {"No. Of Premium Paid :8", "Total Premium : 10000.00*8", "Guranteed Value :80000.00* 0.3"}, 24'000}};
    for (const auto& c : cases) {
        Working working;
        EXPECT_EQ(MakePlan(c.plan)->CalcGuaranteedSurrenderValue(At(c.plan, c.paid, c.paid, c.mode), working), c.value) << c.plan;
        const QString value = Text(Fixed{c.value});
        EXPECT_EQ(working.Lines(),
                  QStringList{"Annual Premium :10000.00"} + c.lines + (QStringList{"Vested Bonus : 0.00", "GSV =" + value + " + 0.00", line}));
    }
}

TEST_F(MoneyBack, SurrenderValue)
{
    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 156");
    // The plan names table 1, while the rows carry 1A. Durations of 7 and 9 years are met by the
    // policies of 84 and 108 months below.
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t20\t7\t30", "1A\t20\t9\t50"});
    const auto plan = MakePlan(156);
    Working working;
    EXPECT_EQ(plan->CalcSurrenderValue(At(156, 84, 84), working), 6'000);    // guaranteed; 30 % of 14,000 are less
    // The working of the guaranteed value comes first and takes seven lines, so the special
    // value's begin after them. Its 4,200 is less than 6,000, yet its lines are written all the
    // same.
    EXPECT_EQ(working.Lines().mid(7),
              (QStringList{line, "Surr.Value Factor :30.00", "PaidUp Value :14000.00", "SSV = 14000.00*30.00/100 = 4200.00", line}));
    // Now the special value is the higher one: the four years since the payout are worth 28,000,
    // and half of that beats the guaranteed 40,000 × 0.3 = 12,000.
    EXPECT_EQ(plan->CalcSurrenderValue(At(156, 108, 108)), 14'000);    // 50 % of 28,000
    EXPECT_EQ(plan->CalcSurrenderValue(At(156, 24, 84)), 0);
}

TEST_F(MoneyBack, DeathLoanAndLateFee)
{
    const auto plan = MakePlan(156);
    // paid and gone are months, and days moves the as-on date off the anniversary, so a case can
    // stand a day before or after it.
    const auto death = [&](int paid, int gone, int days) {
        BenefitArgs args = At(156, paid, gone);
        args.AsOnDate = args.AsOnDate.addDays(days);
        args.AccidentAmount = 1'00'000;
        args.Riders = {{.RiderInternalNo = 1, .RiderTerm = 15, .RiderSumAssured = 50'000}};
        return plan->CalcDeathClaimValue(args);
    };
    // The sum and the accident amount, 1,00,000 each, and 50,000 of the rider.
    EXPECT_EQ(death(48, 36, 1), 2'50'000);
    EXPECT_EQ(death(240, 192, 0), 2'00'000);    // the rider has ended
    // Cover lasts to the day before the term ends. On the last day the claim is 0, and the policy
    // is then a matter for CalcMaturityValue.
    EXPECT_EQ(death(240, 240, -1), 2'00'000);
    EXPECT_EQ(death(240, 240, 0), 0);
    EXPECT_EQ(death(24, 120, 0), 0);
    EXPECT_EQ(death(84, 120, 0), 14'000);    // paid up

    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 156");
    // This time there is a row for nine years and none for seven, so the first loan rests on the
    // guaranteed 6,000 and the second on the special value of 14,000.
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t20\t9\t50"});
    // The share is brought to a multiple of 250: 5,400 goes up to 5,500, while 12,600 two lines on
    // or so goes down to 12,500.
    EXPECT_EQ(plan->CalcLoanAmount(At(156, 84, 84)), 5'500);       // 90 % of 6,000, to the next 250
    EXPECT_EQ(plan->CalcLoanAmount(At(156, 108, 108)), 12'500);    // of 14,000
    EXPECT_EQ(plan->CalcLoanAmount(At(156, 108, 110)), 12'000);    // 85 % in arrears
    EXPECT_EQ(plan->CalcLoanAmount(At(156, 24, 24)), 0);

    // Paid 3 1/2 months late: four months at 9.5 %.
    BenefitArgs late = At(156, 96, 99);
    late.AsOnDate = late.AsOnDate.addDays(15);
    // 10,000 × 9.5 % × 4 / 12 = 316.67. The started month counts as a whole one.
    EXPECT_EQ(plan->CalcRevivalLateFee(late, 1), 317);
}

// The money-back plans of 2014, for 2,00,000.
class MoneyBack2014 : public PlanTest {
protected:
    MoneyBack2014()
    {
        // The tables must be emptied before AddRates runs, or the new rates would be deleted as
        // well.
        for (const char* table : {"Bonus", "BasicPremium"}) db->Run(QString("delete from ") + table);
        db->Run("update InsurancePlan set FinalAdditionalBonusType = 'FAB' where PlanInternalNo in (820, 821)");
        // The rate shows in its digits what it was entered for: age 30, 20 years and 15 years of
        // premiums give 30 + 0.20 + 0.0015 = 30.2015, and plan 821 gets 30.252. A premium worked
        // from a wrong row would therefore show.
        AddRates(820, {.ages = {30}, .terms = {20}, .ppts = {15}});
        AddRates(821, {.ages = {30}, .terms = {25}, .ppts = {20}});
    }
    static BenefitArgs At(int plan, int paid, int gone, Money bonusRate = 0, const char* mode = "Y")
    {
        BenefitArgs args{Policy(30, plan == 820 ? 20 : 25, 2'00'000, mode, {2015, 6, 1}), Assumptions{.BonusRate = bonusRate}};
        // Premiums stop five years before the end, after 15 years in plan 820 and 20 in plan 821,
        // so the last payouts fall when nothing is due any more.
        args.PremiumPayingTerm = args.Term - 5;
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        return args;
    }
    const ClockAt clock{QDate(2045, 1, 1)};
};

TEST_F(MoneyBack2014, Premium)
{
    // Mode Y takes off 2 % and the sum of 2,00,000 another 2 ‰: 30.252 - 0.605 - 2 = 27.647 ‰,
    // which is 5,529. H takes off 1 %, Q and S nothing. An accident amount of 1,00,000 adds 115 in
    // plan 821 and 120 in plan 820.
    const struct {
        int plan;
        const char* mode;
        Money accident, premium;
        const char* line;
    } cases[] = {{821, "Y", 0, 5'529, "T P : 30.252, Mode Rebate : -0.605, S A Rebate : -2"},
                 {821, "Y", 1'00'000, 5'644, "DAB (100000 * 1.15 / 1000) : 115"},
                 {821, "H", 0, 2'795, "Hly Premium ( 5589.9/2 ) : 2794.95"},
                 {821, "Q", 0, 1'413, "Qly Premium ( 5650.4/4 ) : 1412.6"},
                 {821, "S", 0, 471, "Mly Premium ( 5650.4/12 ) : 470.8667"},
                 {820, "Y", 0, 5'519, "T P : 30.2015, Mode Rebate : -0.604, S A Rebate : -2"},
                 {820, "Y", 1'00'000, 5'639, "DAB (100000 * 1.2 / 1000) : 120"}};
    for (const auto& c : cases) {
        BenefitArgs args = At(c.plan, 0, 0, 0, c.mode);
        args.AccidentAmount = c.accident;
        Working working;
        EXPECT_EQ(MakePlan(c.plan)->CalcPremiumWithWorking(args, 0, working), c.premium) << c.plan << c.mode;
        EXPECT_TRUE(working.Lines().contains(c.line)) << working.Lines().join('\n').toStdString();
    }
    // Each has critical illness rates of its own.
    AddRows("RiderPremium", {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tFemaleRate\tApplicableFrom\tApplicableTo",
                             "820\t12\t30\t15\t15\t7\t5\t1900-01-01\t9999-12-31", "821\t12\t30\t15\t15\t8\t6\t1900-01-01\t9999-12-31"});
    TRider illness{.RiderInternalNo = 12,
                   .RiderTerm = 15,
                   .RiderPremiumPayingTerm = 15,
                   .RiderSumAssured = 1'00'000,
                   .HolderBirthDate = {1985, 6, 1},
                   .HolderSex = "M"};
    // 7 ‰ of 1,00,000 less the 2 % of yearly payment. Plan 821 below takes its own rate for a
    // woman, 6 ‰, which gives 588 in the same way.
    EXPECT_EQ(MakePlan(820)->CalcRiderPremium(At(820, 0, 0), illness), 686);
    illness.HolderSex = "F";
    EXPECT_EQ(MakePlan(821)->CalcRiderPremium(At(821, 0, 0), illness), 588);
}

TEST_F(MoneyBack2014, Checks)
{
    // The lists are compared in order, so a policy with both too small a sum and too young a
    // holder must report 42 before 271.
    const struct {
        int age;
        Money sum;
        Messages messages;
    } cases[] = {{13, 2'00'000, {}}, {12, 2'00'000, {271}}, {30, 2'02'500, {111}}, {30, 97'500, {42}}, {12, 97'500, {42, 271}}};
    for (const int plan : {820, 821})
        for (const auto& c : cases) {
            TPolicyDetail policy = Policy(c.age, 20, c.sum, "Y", {2015, 6, 1});
            policy.Premium = 5'000;
            EXPECT_EQ(MakePlan(plan)->ValidatePolicy(policy), c.messages) << plan << ' ' << c.age << ' ' << c.sum;
        }
    // 125 % of the sum, the same base that the death claims start from.
    EXPECT_EQ(MakePlan(821)->GetBenefitSA(At(821, 0, 0)), 2'50'000);
}

TEST_F(MoneyBack2014, PayoutsAndMaturity)
{
    // A bonus of 50 ‰ is 10,000 a year. At the end plan 821 pays 80,000 and 25 years of it, plan
    // 820 pays 80,000 and 20 years. Paid up after ten years: 2,00,000 × 10 / 15 + 1,00,000 -
    // 80,000 = 1,53,333. With two years paid there is nothing, neither on the way nor at the end.
    const struct {
        int plan, paid, gone;
        Money value;
    } cases[] = {{821, 72, 60, 30'000},     {821, 72, 61, 0},          {821, 240, 240, 30'000}, {821, 24, 60, 0},   {821, 240, 300, 3'30'000},
                 {820, 192, 180, 40'000},   {820, 180, 240, 2'80'000}, {820, 180, 300, 0},      {820, 111, 120, 0},    // E
                 {820, 120, 240, 1'53'333},    // ten of fifteen premiums and ten years of bonus, less two payouts
                 {820, 24, 240, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->CalcMaturityValue(At(c.plan, c.paid, c.gone, 50)), c.value) << c.plan << ' ' << c.paid << ' ' << c.gone;
    BenefitArgs args = At(820, 180, 240);
    // On this basis the final additional bonus joins the last payout even though the yearly bonus
    // rate is 0: 25 ‰ of 2,00,000 is 5,000.
    args.IllustrationBasis = Assumptions::At8Percent;
    EXPECT_EQ(MakePlan(820)->CalcMaturityValue(args), 80'000 + 5'000);
    // The rate goes by the years run and falls to 0 past the plan's own term: 21 years give
    // nothing in plan 820 and 30 ‰ in plan 821.
    for (const auto& [plan, years, rate] : {std::tuple(820, 20, 25), {820, 21, 0}, {821, 21, 30}, {821, 25, 100}, {821, 26, 0}}) {
        args.Years = years;
        EXPECT_EQ(MakePlan(plan)->CalcFinalAdditionalBonus(args), 200 * rate) << plan << ' ' << years;
    }
}

TEST_F(MoneyBack2014, DeathClaims)
{
    BenefitArgs args = At(820, 180, 190, 50);    // nothing is taken off for the payouts
    args.AccidentAmount = 1'00'000;
    // 125 % of the sum, 16 years of bonus and the accident amount. Month 190 lies in the sixteenth
    // year, which counts as a whole one.
    EXPECT_EQ(MakePlan(820)->CalcDeathClaimValue(args), 2'50'000 + 1'60'000 + 1'00'000);
    EXPECT_EQ(MakePlan(821)->CalcDeathClaimValue(At(821, 240, 299, 50)), 5'00'000);
    EXPECT_EQ(MakePlan(821)->CalcDeathClaimValue(At(821, 240, 300, 50)), 0);
    EXPECT_EQ(MakePlan(820)->CalcDeathClaimValue(At(820, 60, 100)), 26'667);    // a third of the sum, less a payout
}

TEST_F(MoneyBack2014, PayoutsAreTakenOffTheSurrenderValue)
{
    // Fourteen years: 70 % of 77,266 and 21.99 % of the bonus, less two payouts.
    Working working;
    // At sets no premium, so the plan works out 5,519 by the rates, and fourteen of them are
    // 77,266. 70 % of that is 54,086, and 21.99 % of the bonus of 1,40,000 is 30,786. Together
    // they are 84,872.
    EXPECT_EQ(MakePlan(820)->CalcSurrenderValue(At(820, 168, 168, 50), working), 4'872);
    EXPECT_TRUE(working.Lines().contains("Less Survival Benefit (84872.00-80000) = 4872")) << working.Lines().join('\n').toStdString();
    // 90 % of 4,872 is 4,385, which becomes 4,500.
    EXPECT_EQ(MakePlan(820)->CalcLoanAmount(At(820, 168, 168, 50)), 4'500);
    EXPECT_EQ(MakePlan(820)->CalcLoanAmount(At(820, 168, 170, 50)), 4'000);    // in arrears 80 %, 3,898
    // After ten years the two payouts outweigh the value. The result stops at 0, while the working
    // still shows the negative difference.
    EXPECT_EQ(MakePlan(820)->CalcGuaranteedSurrenderValue(At(820, 120, 120, 50), working), 0);
    EXPECT_EQ(working.Lines().last(), "Less Survival Benefit (51714.00-80000) = -28286");
}

TEST_F(MoneyBack2014, ListsAndOtherAnswers)
{
    const auto plan = MakePlan(820);
    BenefitArgs args = At(820, 72, 66);
    // The place in the list is the year: the payout of the fifth stands at index 5. The last
    // entry, for the sixth year, in which month 66 lies, is 125 % of the sum.
    EXPECT_EQ(plan->FillPayoutSchedule(args), (std::vector<Money>{0, 0, 0, 0, 0, 40'000, 2'50'000}));
    args.AccidentAmount = 1'00'000;
    const auto rows = plan->FillIllustrationSchedule(args);
    EXPECT_EQ(rows[10].payout, 10'000 + 40'000);
    EXPECT_EQ(rows[20].payout, 80'000);
    EXPECT_EQ(plan->CalcBackdatingMonths({2015, 4, 10}, {2015, 7, 30}), 1);
    EXPECT_TRUE(plan->IsServiceTaxApplicable({2015, 6, 1}));
    args.Premium = 10'000;
    args.AsOnDate = args.FUP.addMonths(4);
    // As for plan 156: 9.5 % a year on 10,000, for four months.
    EXPECT_EQ(plan->CalcRevivalLateFee(args, 1), 317);    // 316.67
}
// Policies of 16 February 2009 whose term is chosen by the case, since in these plans the term
// decides how much is paid back and when.
class ShortMoneyBack : public PlanTest {
protected:
    static BenefitArgs At(int term, int paid, int gone, Money sum, const char* mode)
    {
        BenefitArgs args{Policy(30, term, sum, mode, {2009, 2, 16})};
        // Paid at once there is a single premium, so the paying term is one year whatever the term
        // of the policy.
        if (args.Mode == "P") args.PremiumPayingTerm = 1;
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        return args;
    }
};

// 50,000 cost 1,429 at once: 30.0901 less 5 %.
TEST_F(ShortMoneyBack, Plan175)
{
    AddRates(175, {.ages = {30}, .terms = {9}, .ppts = {1}});
    const auto plan = MakePlan(175);
    // Twelve months paid cover the whole of a single premium, so the policy isn't in arrears at
    // any of the later months.
    const auto at = [](int months) { return At(9, 12, months, 50'000, "P"); };
    // 15 % of 50,000 after three and six years, and at the end of nine the premium of 1,429 comes
    // back in place of the sum.
    for (const auto& [months, value] : {std::pair(36, 7'500), {37, 0}, {72, 7'500}, {108, 1'429}})
        EXPECT_EQ(plan->CalcMaturityValue(at(months)), value) << months;
    // Shares of the premium of 1,429: 70 % in the first year, 90.25 % at month 12 and 99 % at
    // month 35. The payout at 36 lowers the share to 84 %, and by month 107 it is back at 96.75 %.
    for (const auto& [months, value] :
         {std::pair(0, 1'000.3), {11, 1'000.3}, {12, 1'289.6725}, {35, 1'414.71}, {36, 1'200.36}, {72, 1'186.07}, {107, 1'382.5575}})
        EXPECT_EQ(plan->CalcSpecialSurrenderValue(at(months), NoWorking), value) << months;
    // Nothing in the first year, then 90 % of the premium less the payouts made. This value isn't
    // held at 0: at month 36 it is 1,286 - 7,500 = -6,214, so code that uses it must be ready for
    // a negative figure.
    for (const auto& [months, value] : {std::pair(11, 0), {12, 1'286}, {36, 1'286 - 7'500}})
        EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(at(months), NoWorking), value) << months;
    EXPECT_EQ(plan->CalcDeathClaimValue(at(40)), 50'000);
    EXPECT_EQ(plan->CalcPaidUpValue(at(40)), 1'429);
    BenefitArgs loyal = at(108);
    loyal.LoyaltyRate = 10.015;    // 500.75
    loyal.LoyaltyBasis = "S";
    // 1,429 + 500.75 = 1,929.75, rounded to the rupee.
    EXPECT_EQ(plan->CalcMaturityValue(loyal), 1'930);
}

TEST_F(ShortMoneyBack, TermsThatWereNotSoldPayNothing)
{
    // A case without a value expects 0. Rates are entered for its term, and premiums are paid to
    // the end, so neither a missing rate nor a lapse accounts for the 0. Plan 196 over 15 years
    // still pays its 30,000 at month 108, but nothing at the end.
    const struct {
        int plan, term, month;
        Money value{};
    } cases[] = {{174, 15, 48},  {179, 15, 180}, {175, 10, 36},  {175, 10, 120},        {192, 18, 60},
                 {192, 18, 216}, {847, 15, 180}, {196, 15, 180}, {196, 15, 108, 30'000}};
    for (const auto& c : cases) {
        AddRates(c.plan, {.ages = {30}, .terms = {c.term}});
        EXPECT_EQ(MakePlan(c.plan)->CalcMaturityValue(At(c.term, 12 * c.term, c.month, 1'00'000, "Y")), c.value) << c.plan << ' ' << c.month;
    }
}

TEST_F(ShortMoneyBack, Plan196)
{
    const auto plan = MakePlan(196);
    // Nine years pay 15 % and 25 %, and at the end 60 % with additions of 65 ‰ a year: 60,000 + 9
    // × 6,500 = 1,18,500. Twelve years pay 10, 20 and 30 %, and at the end 40 % with 70 ‰ a year:
    // 40,000 + 12 × 7,000 = 1,24,000. Paid up after four of twelve years: 33,333 + 28,000 -
    // 10,000.
    const struct {
        int term, paid, gone;
        Money value;
    } cases[] = {{9, 36, 36, 15'000},      {9, 72, 72, 25'000},       {9, 108, 108, 1'18'500}, {12, 36, 36, 10'000},
                 {12, 72, 72, 20'000},     {12, 108, 108, 30'000},    {12, 108, 107, 0},       {12, 48, 108, 0},
                 {12, 144, 144, 1'24'000}, {12, 48, 144, 51'333.3333}};    // 61,333.3333 less the one payout that it got
    for (const auto& c : cases) EXPECT_EQ(plan->CalcMaturityValue(At(c.term, c.paid, c.gone, 1'00'000, "Y")), c.value) << c.term << ' ' << c.gone;
    // Thirty months at 6,500 a year; the half year counts as a half.
    EXPECT_EQ(plan->CalcGuaranteedAddition(At(9, 30, 30, 1'00'000, "H"), QDate(2011, 8, 16)), 16'250);
    // Paid for nine years of twelve: additions go as far as premiums do, and once all are paid with the time.
    for (const auto& [paid, gone, forLoan, additions] : {std::tuple(48, 41, false, 28'000),
                                                         {48, 41, true, 28'000},
                                                         {108, 102, false, 59'500},
                                                         {108, 126, false, 73'500},
                                                         {108, 126, true, 70'000}}) {
        BenefitArgs limited = At(12, paid, gone, 1'00'000, "Y");
        // Fewer paying years than the term set the two ways of counting apart. With 48 months paid
        // the additions are four years, 28,000, even at month 41. With the nine years paid they
        // follow the time: 10.5 × 7,000 = 73,500 at month 126, or ten whole years for a loan.
        limited.PremiumPayingTerm = 9;
        limited.NoInterimBonus = forLoan;
        EXPECT_EQ(plan->CalcGuaranteedAddition(limited, limited.FUP), additions) << paid << ' ' << gone << ' ' << forLoan;
    }

    // 30 % of the premiums after the first year and of the payouts.
    BenefitArgs args = At(9, 48, 48, 1'00'000, "Y");
    args.Premium = 12'000;
    // Three of the four premiums count, 36,000 × 0.3 = 10,800, and 30 % of the payout of 15,000
    // goes off.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(args, NoWorking), 10'800 - 4'500);
    // Loyalty isn't part of the claim after four years, although a rate is given: 1,00,000 + 4 ×
    // 6,500. After eight years, below, it adds 50 ‰ of the sum.
    args.LoyaltyRate = 50;
    args.LoyaltyBasis = "S";
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 1'26'000);    // additions of the years paid
    // Both dates move together, so the policy stays paid to date and the additions grow to eight
    // years.
    args.FUP = args.AsOnDate = args.DOC.addMonths(96);
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 1'00'000 + 52'000 + 5'000);
}

}
}
