/*
 * Checks plans whose yearly additions are compounded: 171 in detail, then 132, 141, 142, 143, 158
 * and 166 through shared tables of cases. The fixture places a policy by months from its start,
 * and the additions reached by then feed the maturity, death, surrender and loan values. Tests
 * that need a premium load rates first or set Premium in the arguments. Plan 171 counts a year as
 * soon as it has begun, the others count completed years, so one month can mean different
 * additions.
 */
#include "plans/PlanTest.h"
#include <QRegularExpression>

namespace plans {
namespace {

class SinglePremium : public PlanTest {
protected:
    static BenefitArgs After(int months, int term = 5, const char* mode = "Y", Money sum = 1'00'000)
    {
        BenefitArgs args{Policy(30, term, sum, mode, {2006, 6, 1})};
        args.AsOnDate = args.DOC.addMonths(months);
        // mode is a plain char pointer; the QString makes == compare the text and not the
        // addresses. A single premium leaves the due date a year after the start, while other
        // modes count as paid up to the valuation date.
        args.FUP = mode == QString("P") ? args.DOC.addYears(1) : args.AsOnDate;
        if (mode == QString("P")) args.PremiumPayingTerm = 1;
        return args;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(171);
};

TEST_F(SinglePremium, Plan171ChecksItsSum)
{
    // 20,000 is below the least sum; 27,500 is above it but off the step, which has a message of
    // its own.
    for (const auto& [sum, message] : {std::pair(20'000, 1), {27'500, 111}, {25'000, 0}, {30'000, 0}})
        EXPECT_EQ(plan->CheckSumAssured(Policy(30, 5, sum)), message) << sum;
    EXPECT_EQ(plan->GetMinSA(Policy(30, 5, 0)), 25'000);
}

TEST_F(SinglePremium, Plan171RebatesLargePremiums)
{
    AddRows("BasicPremium",
            {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1",
             "171\t30\t5\t5\t0\t1900-01-01\t9999-12-31\t0\t999999999\t100\t0"});
    // The high premium rebate comes off the yearly amount before that is split: half-yearly, 98.5
    // x 800 = 78,800, less 300, halved. M and S both divide by 12, but only M bears 5 % extra,
    // 84,000 against 80,000.
    const struct {
        Money sum;
        const char* mode;
        Money premium;
        const char* line;
    } cases[] = {{5'00'000, "Y", 48'500, "Annual Premium (97 * 500000 / 1000) : 48500"},
                 {8'00'000, "Y", 77'300, "High Premium Rebate : 300"},
                 {12'00'000, "Y", 1'15'600, "High Premium Rebate : 800"},
                 {8'00'000, "H", 39'250, "Hly Premium ( 78500/2 ) : 39250"},
                 {8'00'000, "Q", 19'925, "Qly Premium ( 79700/4 ) : 19925"},
                 {8'00'000, "M", 6'975, "Mly Premium ( 83700/12 ) : 6975"},
                 {8'00'000, "S", 6'642, "Mly Premium ( 79700/12 ) : 6641.6667"}};
    for (const auto& c : cases) {
        Working working;
        EXPECT_EQ(plan->CalcPremiumWithWorking(Policy(30, 5, c.sum, c.mode), 0, working), c.premium) << c.sum << c.mode;
        EXPECT_TRUE(working.Lines().contains(c.line)) << working.Lines().join('\n').toStdString();
    }
}

TEST_F(SinglePremium, Plan171CompoundsItsAdditions)
{
    // 25 months lie in the third year, so 5 % is compounded three times and gives 15,762. The
    // count stops at the term, so 49 and 96 months agree. A term of seven years earns nothing.
    const struct {
        int term, months;
        Money additions;
    } cases[] = {{5, 24, 10'250}, {5, 25, 15'762}, {5, 49, 27'628}, {5, 96, 27'628}, {10, 12, 5'500}, {10, 120, 70'814}, {7, 24, 0}};
    for (const auto& c : cases) EXPECT_EQ(plan->CalcGuaranteedAddition(After(c.months, c.term), {}), c.additions) << c.term << ' ' << c.months;
    EXPECT_EQ(plan->GetGuaranteedAdditionText(5), "50");
    EXPECT_EQ(plan->GetGuaranteedAdditionText(10), "55");
    EXPECT_EQ(plan->CalcMaturityValue(After(60)), 1'27'628);
    EXPECT_EQ(plan->CalcMaturityValue(After(120, 10)), 1'70'814);
}

TEST_F(SinglePremium, Plan171Surrenders)
{
    AddRates(171, {.ages = {30}, .terms = {5, 10}});    // 2,915 and 2,922 for 1,00,000 yearly
    // In the first year 70 % of the premium of 2,915 comes back. From month 12 it is a share of
    // the sum with additions, at 15 months 91 % of 1,10,250. At maturity there is no surrender
    // value.
    const struct {
        int term, months;
        Money value;
    } cases[] = {{5, 0, 2'040}, {5, 11, 2'040},   {5, 12, 95'025},    {5, 15, 1'00'328},  {5, 59, 1'26'830},
                 {5, 60, 0},    {10, 12, 85'455}, {10, 60, 1'16'319}, {10, 98, 1'53'814}, {10, 119, 1'69'746}};
    for (const auto& c : cases) {
        Working working;
        EXPECT_EQ(plan->CalcSurrenderValue(After(c.months, c.term), working), c.value) << c.term << ' ' << c.months;
        // The plan leaves the working empty for this value, even though one is passed in.
        EXPECT_TRUE(working.Lines().isEmpty());
    }
}

TEST_F(SinglePremium, Plan171PaysOnDeathAndLends)
{
    AddRates(171, {.ages = {30}, .terms = {5}});
    BenefitArgs args = After(25);
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 1'15'762);    // three years of additions
    args.Riders = {{.RiderInternalNo = 1, .RiderTerm = 5, .RiderSumAssured = 50'000}, {.RiderInternalNo = 11, .RiderTerm = 5}};
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 1'65'762);
    EXPECT_EQ(plan->CalcDeathClaimValue(After(60)), 0);
    // 92.5 % of 1,15,762 is 1,07,080; 90 % of that, 96,372, goes to the nearest 250.
    EXPECT_EQ(plan->CalcLoanAmount(After(25)), 96'250);    // 90 % of 1,07,080
}

TEST_F(SinglePremium, Plan171GuaranteesItsPremiums)
{
    const QString line(42, '_');
    // Yearly, four premiums are paid and the first is left out: 30 % of 30,000. A single premium
    // counts in full, 90 % for five years and 80 % for ten, although its "Total Premium" line
    // still shows a deduction. The lines are compared letter by letter, so their spelling matters.
    const struct {
        int term;
        const char* mode;
        Money value;
        QStringList lines;
    } cases[] = {{5,
                  "Y",
                  9'000,
                  {"Annual Premium :10000.00", "No. Of Premium Paid :4", "Total Premium : (10000.00*4) - 10000.00", "Guranteed Value :30000.00* 0.3",
                   "Vested Bonus : 0.00", "GSV =9000.00 + 0.00", line}},
                 {5,
                  "P",
                  9'000,
                  {"Annual Premium :10000.00", "No. Of Premium Paid :1", "Total Premium : (10000.00*1) - 10000.00", "Guranteed Value :10000.00* 0.9",
                   "Vested Bonus : 0.00", "GSV =9000.00 + 0.00", line}},
                 {10,
                  "P",
                  8'000,
                  {"Annual Premium :10000.00", "No. Of Premium Paid :1", "Total Premium : (10000.00*1) - 10000.00", "Vested Bonus : 0.00",
                   "GSV =8000.00 + 0.00", line}}};
    for (const auto& c : cases) {
        BenefitArgs args = After(48, c.term, c.mode);
        // With the premium given, the guarantee needs no rates, and this test loads none.
        args.Premium = 10'000;
        Working working;
        EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(args, working), c.value);
        EXPECT_EQ(working.Lines(), c.lines);
    }
}

TEST_F(SinglePremium, Plan171SaysThatLoyaltyIsLeftOut)
{
    QStringList notes;
    // Empty arguments will do, as the note doesn't depend on the policy.
    plan->AddLoyaltyNote({}, notes);
    EXPECT_EQ(
        notes,
        QStringList{"The above maturity amount does not include Loyalty Addition. The loyalty addition will be paid at the maturity of the policy "
                    "at rates & terms that may be declared."});
}

TEST_F(SinglePremium, Plan171DeathAndLoan)
{
    AddRates(171, {.ages = {30}, .terms = {5}});
    // Rider 1 adds its sum: 1,15,762 + 50,000 for the accident + 1,00,000. Rider 11 adds nothing,
    // though it has a sum too. A day before maturity all five additions are paid; on the day
    // itself the claim is zero.
    const auto death = [&](int months, int days, int rider) {
        BenefitArgs args = After(months);
        args.AsOnDate = args.AsOnDate.addDays(days);
        args.AccidentAmount = 50'000;
        args.Riders = {{.RiderInternalNo = rider, .RiderTerm = 5, .RiderSumAssured = 1'00'000}};
        return plan->CalcDeathClaimValue(args);
    };
    EXPECT_EQ(death(25, 0, 1), 2'65'762);    // three years of additions
    EXPECT_EQ(death(25, 0, 11), 1'65'762);
    EXPECT_EQ(death(60, -1, 1), 2'77'628);
    EXPECT_EQ(death(60, 0, 1), 0);
    // 90 % of 92.5 % of 1,10,250, to the nearest 250
    EXPECT_EQ(plan->CalcLoanAmount(After(24)), 91'750);
}

// In the first year a surrender brings 70 % of the premium, 21,035, though 90 % of it are guaranteed.
TEST_F(SinglePremium, LoansStayBelowTheSurrenderValue)
{
    for (const int no : {166, 171}) {
        // After sets a paying term of one year for mode P, so the rates are needed for that term.
        // 90 % of 21,035 is 18,931, which goes to 19,000.
        AddRates(no, {.ages = {30}, .terms = {5}, .ppts = {1}});
        for (const auto& [months, loan] : {std::pair(0, 19'000), {11, 19'000}, {60, 0}})
            EXPECT_EQ(MakePlan(no)->CalcLoanAmount(After(months, 5, "P", 10'00'000)), loan) << no << ' ' << months;
    }
    AddRates(143, {.ages = {30}, .terms = {5}, .ppts = {1}});
    EXPECT_EQ(MakePlan(143)->CalcLoanAmount(After(24, 5, "P", 10'00'000)), 0) << "only ten years have a surrender value";
}

// For five, ten and other years, by completed ones.
TEST_F(SinglePremium, CompoundAdditions)
{
    // Plans 132 and 141 earn more after the fifth year of a ten-year term: 1.085^5 x 1.09^2 gives
    // 78,649 and 1.075^5 x 1.08^2 gives 67,452. 84 and 95 months agree because the eighth year
    // isn't complete.
    const struct {
        int plan, term, months;
        Money additions;
    } cases[] = {{132, 5, 120, 50'366}, {132, 10, 84, 78'649}, {132, 7, 36, 0},      {141, 5, 12, 7'500},   {141, 10, 84, 67'452},
                 {141, 10, 95, 67'452}, {142, 5, 24, 12'360},  {142, 10, 12, 6'500}, {143, 10, 36, 19'102}, {143, 15, 36, 0},
                 {158, 5, 36, 19'102},  {158, 10, 36, 19'102}, {166, 5, 36, 12'486}, {166, 10, 12, 4'500},  {166, 7, 36, 0}};
    for (const auto& c : cases) {
        // This local plan hides the fixture's plan 171.
        const auto plan = MakePlan(c.plan);
        EXPECT_EQ(plan->CalcGuaranteedAddition(After(c.months, c.term), After(c.months, c.term).FUP), c.additions)
            << c.plan << ' ' << c.term << ' ' << c.months;
    }
    // For five years plan 143 gives an empty text, not a zero.
    const struct {
        int plan;
        const char *five, *ten;
    } texts[] = {{132, "85", "90"}, {141, "75", "75"}, {142, "60", "65"}, {143, "", "60"}, {158, "60", "60"}, {166, "40", "45"}};
    for (const auto& c : texts) {
        EXPECT_EQ(MakePlan(c.plan)->GetGuaranteedAdditionText(5), c.five) << c.plan;
        EXPECT_EQ(MakePlan(c.plan)->GetGuaranteedAdditionText(10), c.ten) << c.plan;
    }
}

TEST_F(SinglePremium, SurrendersByMonths)
{
    // There is no value before month 12 or at maturity. The factor can rise while the additions
    // stand still: plan 142 gives 88 % of 1,06,000 at 17 months and 89.5 % at 18. Fractions of a
    // rupee are kept.
    const struct {
        int plan, term, months;
        Money value;
    } cases[] = {{132, 5, 11, 0},       {132, 5, 12, 99'820},      {132, 5, 59, 1'37'893.07},   {132, 10, 117, 2'11'722.3675}, {141, 5, 11, 0},
                 {141, 5, 17, 98'362},  {141, 5, 60, 0},           {141, 10, 12, 88'150},       {142, 5, 17, 93'280},          {142, 5, 18, 94'870},
                 {142, 10, 12, 82'538}, {143, 10, 11, 0},          {143, 10, 12, 85'860},       {143, 10, 119, 1'66'413.78},   {143, 15, 24, 0},
                 {158, 5, 12, 96'460},  {158, 5, 59, 1'24'354.28}, {158, 10, 96, 1'52'212.675}, {166, 5, 12, 94'640},          {166, 10, 12, 84'645},
                 {166, 7, 24, 0}};
    for (const auto& c : cases) {
        const auto plan = MakePlan(c.plan);
        EXPECT_EQ(plan->CalcSpecialSurrenderValue(After(c.months, c.term), NoWorking), c.value) << c.plan << ' ' << c.term << ' ' << c.months;
    }
    AddRates(166, {.ages = {30}, .terms = {5}});    // 2,915 a year
    // 70 % of 2,915 keeps its half rupee here, while plan 171 returns 2,040.
    EXPECT_EQ(MakePlan(166)->CalcSurrenderValue(After(11)), 2'040.5);
    EXPECT_EQ(MakePlan(141)->CalcSurrenderValue(After(59)), 1'31'544);
}

TEST_F(SinglePremium, Plan132GuaranteesPremiumAndAdditions)
{
    const auto plan = MakePlan(132);
    BenefitArgs args = After(12, 5, "P");
    args.Premium = 80'000;
    Working working;
    // The additions are guaranteed at 90 % as well: 7,650 of 8,500.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(args, working), 79'650);
    EXPECT_EQ(working.Lines(), (QStringList{"Premium :80000.00", "Guranteed Value :80000.00* 0.9", "GSV =72000.00 + 7650.00", QString(42, '_')}));
    // The special value, 92 % of 1,08,500, is higher than the guarantee and is the one paid.
    EXPECT_EQ(plan->CalcSurrenderValue(args), 99'820);
    // One day less leaves the first year incomplete, and nothing is paid at all.
    args.AsOnDate = args.AsOnDate.addDays(-1);
    EXPECT_EQ(plan->CalcSurrenderValue(args), 0);
}

TEST_F(SinglePremium, OthersPayOnDeath)
{
    // In its first year plan 132 only returns the premium, 95 % of it before month 6, without
    // accident cover or rider. Later sum, additions and accident cover are paid. Plans 158 and 166
    // add the rider too, 1,12,360 + 20,000 + 50,000 for 158, while 132, 141 and 142 don't.
    const struct {
        int plan, months;
        Money claim;    // with 20,000 for accidents and a Term Rider of 50,000
    } cases[] = {{132, 5, 9'500},     {132, 6, 10'000},    {132, 11, 10'000},   {132, 24, 1'37'722}, {132, 60, 0},
                 {141, 24, 1'35'562}, {142, 24, 1'32'360}, {143, 24, 3'00'000}, {158, 24, 1'82'360}, {166, 24, 1'78'160}};
    for (const auto& c : cases) {
        BenefitArgs args = After(c.months, 5, "P");
        args.Premium = 10'000;
        args.AccidentAmount = 20'000;
        args.Riders = {{.RiderInternalNo = 1, .RiderTerm = 5, .RiderSumAssured = 50'000}};
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.claim) << c.plan << ' ' << c.months;
    }
}

// At 100 ‰.
TEST_F(SinglePremium, OthersRebateLargePremiums)
{
    // An empty line stands for no rebate. At 60 plan 158 gives a further half per thousand of the
    // sum, 1,000 on 20,00,000.
    const struct {
        int plan, age;
        Money sum;
        const char* line;
    } cases[] = {{132, 30, 2'50'000, ""},
                 {132, 30, 5'00'000, "High Premium Rebate : 500"},
                 {141, 30, 2'50'000, ""},
                 {141, 30, 5'00'000, "High Premium Rebate : 250"},
                 {142, 30, 30'00'000, "High Premium Rebate : 4500"},
                 {143, 30, 6'00'000, "High Premium Rebate : 400"},
                 {158, 60, 20'00'000, "High Premium Rebate : 2500, Special Rebate : -1000"},
                 {158, 60, 1'00'000, ", Special Rebate : -50"},
                 {166, 30, 5'00'000, ""},
                 {166, 30, 7'50'000, "High Premium Rebate : 250"}};
    for (const int plan : {132, 141, 142, 143, 158, 166})
        for (const int age : {30, 60})
            AddRows(
                "BasicPremium",
                {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1",
                 QString("%1\t%2\t5\t5\t0\t1900-01-01\t9999-12-31\t0\t999999999\t100\t0").arg(plan).arg(age)});
    for (const auto& c : cases) {
        Working working;
        MakePlan(c.plan)->CalcPremiumWithWorking(Policy(c.age, 5, c.sum, "Q"), 0, working);
        // The matching lines are joined, so a rebate line too many fails the comparison just as a
        // missing one does.
        EXPECT_EQ(working.Lines().filter(QRegularExpression("(High Premium|Special) Rebate")).join("|"), c.line) << c.plan << ' ' << c.sum;
    }
}

}
}
