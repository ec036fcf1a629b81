/*
 * Compares premiums, paid-up and surrender values, maturities, death claims and loans of many
 * older plans with amounts worked out by hand. The fixture first empties the bonus and premium
 * tables, so each test supplies the rates and bonuses its numbers rest on. After turns months paid
 * and months gone into a policy, and MakePlan gives the plan under its number. Convertible adds
 * the rates of plans 271 and 272, whose premium rises from the sixth year.
 */
#include "plans/PlanTest.h"
#include "platform/system/Today.h"

// What endowments, whole life, joint life and protection plans of before 2014 are worth.
namespace plans {
namespace {

class OlderPlans : public PlanTest {
protected:
    // Runs before every test of this class and of those derived from it. Rows left in these tables
    // would mix with the ones a test adds.
    OlderPlans()
    {
        for (const char* table : {"Bonus", "BasicPremium"}) db->Run(QString("delete from ") + table);
    }
    // From 1 June 2005 for 1,00,000, paid for so many months and looked at after so many.
    static BenefitArgs After(int paid, int gone, const char* mode = "Y", int term = 20)
    {
        BenefitArgs args{Policy(30, term, 1'00'000, mode)};
        // The two counts are independent: paid moves the date up to which premiums are paid, and
        // gone the date of the question. A policy with gone larger than paid has stopped paying.
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        // A single premium has a paying term of one year, so its callers pass 12 months as paid.
        if (args.Mode == "P") args.PremiumPayingTerm = 1;
        return args;
    }
    void Factor(const char* table, int term, Money duration, Money factor)
    {
        AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor",
                              QString("%1\t%2\t%3\t%4").arg(table).arg(term).arg(duration.ToText(), factor.ToText())});
    }
    const ClockAt clock{QDate(2030, 1, 1)};
    const QString line = QString(42, '_');
};

// 30.202 ‰ less 3 % and the rebate on the sum. After five years a quarter is paid up, and 30 % of four premiums are guaranteed.
TEST_F(OlderPlans, PlainEndowments)
{
    const struct {
        std::vector<int> plans;
        // The default of 25,000 is five of 20 years and holds for every row that leaves it out.
        // Plan 52 gives 0 instead, though it does have a guaranteed value.
        Money premium, guaranteed, paidUp = 25'000;
    } cases[] = {{{1, 12, 13, 19, 20, 21, 22, 23, 24, 25, 26, 28, 34, 39, 44, 45, 53, 77, 78, 79, 85, 86, 97, 110, 115, 116}, 2'730, 3'276},
                 {{3, 11, 14, 27, 88, 90, 91, 104, 105, 121, 133}, 2'830, 3'396},
                 {{17, 87, 137}, 2'930, 3'516},
                 {{80, 81, 92}, 2'830, 3'396},
                 {{84}, 2'855, 3'426},
                 {{52}, 2'730, 3'276, 0}};
    for (const auto& c : cases)
        for (const int no : c.plans) {
            AddRates(no, {.ages = {30}, .terms = {20}});
            const auto plan = MakePlan(no);
            EXPECT_EQ(plan->CalcPremiumWithWorking(After(0, 0)), c.premium) << no;
            EXPECT_EQ(plan->CalcPaidUpValue(After(60, 60)), c.paidUp) << no;
            EXPECT_EQ(plan->CalcSurrenderValue(After(60, 60)), c.guaranteed) << no;
            EXPECT_EQ(plan->CalcMaturityValue(After(240, 240)), 1'00'000) << no;
        }
}

// 30.0202 ‰ less 3 %, 30.0505 ‰ less 1.5 %; lives of 47 and 40 pay as one of 44: 44.202 ‰ less 3 % and 1 ‰.
TEST_F(OlderPlans, PremiumsOfProtectionAndJointLives)
{
    const struct {
        int plan, age, jointAge, rateAge, term;
        Money premium;
    } cases[] = {{43, 30, 0, 30, 2, 2'912}, {58, 30, 0, 30, 5, 2'960}, {89, 47, 40, 44, 20, 4'188}};
    // Just the row for rateAge is added. For plan 89 a premium can therefore be found only if both
    // ages are turned into 44.
    for (const auto& c : cases) {
        AddRates(c.plan, {.ages = {c.rateAge}, .terms = {c.term}});
        TPolicyDetail policy = Policy(c.age, c.term, 1'00'000);
        // An age of 0 stands for no second life.
        if (c.jointAge) policy.JointHolderBirthDate = policy.DOC.addYears(-c.jointAge);
        EXPECT_EQ(MakePlan(c.plan)->CalcPremiumWithWorking(policy), c.premium) << c.plan;
    }
}

TEST_F(OlderPlans, Plan18PaysTwiceAtTheEnd)
{
    const auto plan = MakePlan(18);
    EXPECT_EQ(plan->CalcMaturityValue(After(120, 120, "Y", 10)), 2'00'000);
    EXPECT_EQ(plan->CalcMaturityValue(After(120, 119, "Y", 10)), 0);
    // Paid in full it is twice the sum, but a reduced policy gets the plain proportion: 1,00,000 x
    // 48 / 120, not doubled.
    EXPECT_EQ(plan->CalcMaturityValue(After(48, 120, "Y", 10)), 40'000);
}

TEST_F(OlderPlans, Plan48HasOccupationExtrasOfItsOwn)
{
    // The table holds an extra of 2. It is used for a paying term of 12 years, while 10 years give
    // 3.6 for each class: 4 x 3.6 = 14.4.
    AddRates(48, {.ages = {30}, .terms = {20}, .ppts = {10, 12}, .classExtra = 2});
    // The first tuple fixes the type, so the braced entries after it turn their numbers into
    // Money.
    for (const auto& [ppt, classType, extra] : {std::tuple(10, 1, Money(3.6)), {10, 4, 14.4}, {12, 1, 2}}) {
        TPolicyDetail policy = Policy(30, 20, 1'00'000);
        policy.PremiumPayingTerm = ppt;
        policy.ClassType = classType;
        EXPECT_EQ(MakePlan(48)->GetOccupationExtraRate(policy, 30), extra) << ppt;
    }
}

TEST_F(OlderPlans, GuaranteedShareOfPremiums)
{
    // Plan 48 leaves out a year's premiums: 36 x 1,000 less 12,000 is 24,000, and 30 % of it
    // 7,200. It needs 36 months paid, or 36 months gone after a single premium; otherwise the
    // value is 0 and no line is written. Plan 47 is content with two years. The value of plan 7
    // isn't rounded to whole rupees: 1,000.50 x 0.9 = 900.45.
    const struct {
        int plan, paid, gone;
        const char* mode;
        Money premium, value;
        QStringList lines;
    } cases[] = {{48,
                  36,
                  36,
                  "M",
                  1'000,
                  7'200,
                  {"Annual Premium :12000.00", "No. Of Premium Paid :36", "Total Premium : (1000.00*36) - 12000.00", "Guranteed Value :24000.00* 0.3",
                   "Vested Bonus : 0.00", "GSV =7200.00 + 0.00", line}},
                 {48, 35, 60, "M", 1'000, 0, {}},
                 {48, 12, 35, "P", 1'000, 0, {}},
                 {48,
                  12,
                  36,
                  "P",
                  1'000,
                  900,
                  {"Annual Premium :1000.00", "Guranteed Value :1000.00* 0.9", "Vested Bonus : 0.00", "GSV =900.00 + 0.00", line}},
                 {47,
                  24,
                  24,
                  "Y",
                  1'000,
                  300,
                  {"Annual Premium :1000.00", "Annual Premium :1000.00", "No. Of Premium Paid :2", "Total Premium : (1000.00*2) - 1000.00",
                   "Guranteed Value :1000.00* 0.3", "Vested Bonus : 0.00", "GSV =300.00 + 0.00", line}},
                 {7,
                  12,
                  24,
                  "P",
                  1'000.5,
                  900.45,
                  {"Annual Premium :1000.50", "No. Of Premium Paid :1", "Total Premium : (1000.50*1) - 1000.50", "Guranteed Value :1000.50* 0.9"}},
                 {8, 12, 35, "P", 1'000, 0, {}},
                 {8,
                  12,
                  36,
                  "P",
                  1'000,
                  900,
                  {"Annual Premium :1000.00", "No. Of Premium Paid :1", "Total Premium : (1000.00*1) - 1000.00", "Guranteed Value :1000.00* 0.9",
                   "Vested Bonus : 0.00", "GSV =900.00 + 0.00", line}}};
    for (const auto& c : cases) {
        BenefitArgs args = After(c.paid, c.gone, c.mode);
        args.Premium = c.premium;
        // A new one for each case, so an empty list of lines means that this calculation wrote
        // nothing.
        Working working;
        EXPECT_EQ(MakePlan(c.plan)->CalcGuaranteedSurrenderValue(args, working), c.value) << c.plan << c.mode << c.paid;
        // The wording and even the spaces differ between plans, so the lines are compared as a
        // whole.
        EXPECT_EQ(working.Lines(), c.lines) << c.plan << c.mode << c.paid;
    }
}

// 70, 75 and 85 % of 3,020 in the first three years; then by the factor tables.
TEST_F(OlderPlans, SinglePremiumsComeBackEarly)
{
    for (const int plan : {8, 48}) {
        AddRates(plan, {.ages = {30}, .terms = {20}, .ppts = {1}});
        const Money premium = MakePlan(plan)->CalcPremiumWithWorking(After(12, 0, "P"));
        EXPECT_EQ(premium, plan == 8 ? 3'020 : 2'920);    // 48 takes 1 ‰ off
        // 11 months lie in the first year and 12 already in the second: 3,020 x 0.7 = 2,114 and
        // 3,020 x 0.75 = 2,265. From 36 months on the tables decide, and without a fitting factor
        // the result is 0.
        for (const auto& [months, value] :
             {std::pair(11, plan == 8 ? 2'114 : 2'044), {12, plan == 8 ? 2'265 : 2'190}, {35, plan == 8 ? 2'567 : 2'482}, {36, 0}})
            EXPECT_EQ(MakePlan(plan)->CalcSpecialSurrenderValue(After(12, months, "P")), value) << plan << ' ' << months;
    }
}

TEST_F(OlderPlans, DeathClaims)
{
    const struct {
        int plan, paid, gone;
        Money claim, second;    // with 50,000 for accidents and a Term Rider of 30,000 on another life
        // Rows that leave it out pay for the whole term of 20 years.
        int ppt = 20;
    } cases[] = {{12, 60, 60, 1'50'000, 1'50'000},
                 {5, 119, 119, 1'50'000, 1'50'000, 10},
                 {5, 120, 120, 1'50'000, 1'00'000, 10},
                 {48, 120, 130, 1'50'000, 1'00'000, 10},
                 {88, 60, 60, 2'50'000, 2'50'000},
                 {89, 60, 60, 1'50'000, 1'50'000},
                 {89, 60, 120, 25'000, 25'000},
                 {90, 60, 60, 80'000, 80'000},
                 {90, 12, 60, 80'000, 80'000},    // lapsed as well
                 {90, 240, 240, 0, 0},
                 {104, 120, 120, 2'50'000, 2'00'000, 10},
                 {105, 60, 60, 3'50'000, 3'50'000},
                 {133, 60, 60, 3'50'000, 3'50'000},
                 {137, 60, 60, 1'56'500, 1'56'500},    // 6.5 % of loyalty
                 {164, 60, 60, 1'50'000, 1'50'000},
                 {164, 60, 120, 0, 0}};
    for (const auto& c : cases) {
        BenefitArgs args = After(c.paid, c.gone);
        args.PremiumPayingTerm = c.ppt;
        args.HolderInternalNo = 7;
        args.AccidentAmount = 50'000;
        args.Riders = {{.HolderInternalNo = 8, .RiderInternalNo = 1, .RiderTerm = 20, .RiderSumAssured = 30'000}};
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.claim) << c.plan << ' ' << c.gone;
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValueAlt(args), c.second) << c.plan << ' ' << c.gone;
        // A claim without the accident amount mustn't clear it in the caller's arguments, which
        // are used again.
        EXPECT_EQ(args.AccidentAmount, 50'000);
    }
}

TEST_F(OlderPlans, ProtectionPaysNothingElse)
{
    // Eight of ten years are paid for a large sum, so an endowment would have a value here. These
    // plans must give 0 for each question, and also at the end with every premium paid.
    for (const int no : {43, 58, 153, 164, 177, 190}) {
        const auto plan = MakePlan(no);
        AddRates(no, {.ages = {30}, .terms = {10}});
        BenefitArgs args = After(96, 96, "Y", 10);
        args.SumAssured = 10'00'000;
        EXPECT_EQ(plan->CalcPaidUpValue(args), 0) << no;
        EXPECT_EQ(plan->CalcSurrenderValue(args), 0) << no;
        EXPECT_EQ(plan->CalcLoanAmount(args), 0) << no;
        args.AsOnDate = args.FUP = args.DOC.addYears(10);
        EXPECT_EQ(plan->CalcMaturityValue(args), 0) << no;
    }
}

// 2,830 a year, from the sixth year on 61,030: 9,29,600 in all.
TEST_F(OlderPlans, Plan95IsPaidUpByWhatWasPaid)
{
    AddRates(95, {.ages = {30}, .terms = {20}, .fromYears = {0, 6}});
    const auto plan = MakePlan(95);
    EXPECT_EQ(plan->CalcPremiumWithWorking(After(0, 0), 0), 2'830);
    // The last argument is the year whose premium is asked for; 0 gives the one from the start.
    EXPECT_EQ(plan->CalcPremiumWithWorking(After(0, 0), 6), 61'030);
    // The share is what was paid out of what would have been paid, not the years. Three premiums
    // are 8,490, and 1,00,000 x 8,490 / 9,29,600 = 913. After eight years it is 14,150 + 3 x
    // 61,030 = 1,97,240, which gives 21,218.
    EXPECT_EQ(plan->CalcPaidUpValue(After(36, 36)), 913);
    EXPECT_EQ(plan->CalcPaidUpValue(After(60, 60)), 1'522);
    EXPECT_EQ(plan->CalcPaidUpValue(After(96, 96)), 21'218);
    BenefitArgs earning = After(96, 96);
    earning.BonusRate = 40;
    // The bonus comes on top of the proportion. The check after it makes sure that this bonus
    // isn't simply 0.
    EXPECT_EQ(plan->CalcPaidUpValue(earning), 21'218 + plan->CalcVestedBonus(earning));
    EXPECT_GT(plan->CalcVestedBonus(earning), 0);
    BenefitArgs lapsed = After(12, 96);
    lapsed.BonusRate = 40;
    // With just one year paid a bonus rate changes nothing, because no bonus has vested.
    EXPECT_EQ(plan->CalcPaidUpValue(lapsed), plan->CalcPaidUpValue(After(12, 96)));
    EXPECT_EQ(plan->CalcVestedBonus(lapsed), 0);
}

TEST_F(OlderPlans, Plan117IsPricedOnTheElderLife)
{
    // The holder is 30 and has no rate of his own; the premium must be found with the 40 years of
    // the other life.
    AddRates(117, {.ages = {40}, .terms = {20}});
    const auto plan = MakePlan(117);
    BenefitArgs args = After(240, 240);
    args.SumAssured = 37'500;
    args.JointHolderBirthDate = args.DOC.addYears(-40);
    Working working;
    EXPECT_EQ(plan->CalcPremiumWithWorking(args, 0, working), 1'425);
    EXPECT_EQ(working.Lines(), (QStringList{"Elder Holder Age : 40", "Plan : 117, Term : 20, PPT : 20, S A : 37500, Mode : Y",
                                            "T P : 40.202, Mode Rebate : -1.2061, S A Rebate : -1", "T P After Rebate : 37.9959",
                                            "Annual Premium (37.9959 * 37500 / 1000) : 1424.8462", "Yly Premium : 1425.00"}));
    // A third of the sum of 37,500 is paid at the end, and half of that third when ten of 20 years
    // are paid.
    EXPECT_EQ(plan->CalcMaturityValue(args), 12'500);
    args.FUP = args.DOC.addYears(10);
    EXPECT_EQ(plan->CalcMaturityValue(args), 6'250);    // half of it
    args.AsOnDate = args.FUP = args.DOC.addYears(19);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0);
}

TEST_F(OlderPlans, Plan149CoversTheWholeLife)
{
    const auto plan = MakePlan(149);
    AddRates(149, {.ages = {30}, .terms = {20}});
    const auto at = [](int years, int days = 0, int paid = 20) {
        // Premiums stop at the latest after the paying years, so years past that move just the
        // date of the question.
        BenefitArgs args = After(12 * std::min(years, paid), 12 * years);
        args.AsOnDate = args.AsOnDate.addDays(days);
        args.AccidentAmount = 50'000;
        return args;
    };
    // The cover goes on for 50 years after the term of 20, that is until the age of 30 + 20 + 50 =
    // 100.
    EXPECT_EQ(plan->GetExtendedCoverYears(at(0)), 50);
    // The sum is paid twice, at the end of the term and again after 70 years, each time on that
    // very day. Death is covered in between, but not on the last day.
    for (const auto& [years, days, value] :
         {std::tuple(19, 0, 0), {20, -1, 0}, {20, 0, 1'00'000}, {20, 1, 0}, {69, 0, 0}, {70, 0, 1'00'000}, {70, 1, 0}})
        EXPECT_EQ(plan->CalcMaturityValue(at(years, days)), value) << years << ' ' << days;
    for (const auto& [years, days, claim] : {std::tuple(5, 0, 1'50'000), {20, 0, 1'50'000}, {69, 0, 1'50'000}, {70, 0, 0}})
        EXPECT_EQ(plan->CalcDeathClaimValue(at(years, days)), claim) << years;
    EXPECT_EQ(plan->CalcDeathClaimValue(at(30, 0, 5)), 25'000);    // paid up

    // 1.08 to the power of 14 is 2.93719, of 17 3.70002; shorter durations take the factor of six years, longer ones of ten.
    Factor("2A", 50, 6, 40);
    Factor("2A", 55, 10, 60);
    // Six of 20 years are 30,000 paid up, at 40 % 12,000. Divided by 1.08 to the power of the 14
    // years left, that is 4,086. After three years it is 15,000 x 0.4 / 3.70002 = 1,622.
    EXPECT_EQ(plan->CalcSurrenderValue(at(6)), 4'086);
    EXPECT_EQ(plan->CalcSurrenderValue(at(3)), 1'622);
    EXPECT_EQ(plan->CalcSurrenderValue(at(2)), 0);
    // After the term the whole sum counts and isn't discounted. The factor is that of the age, 30
    // + 25 = 55, with 25 years cut to 10, and the loan is 90 % of the result.
    EXPECT_EQ(plan->CalcSurrenderValue(at(25)), 60'000);
    EXPECT_EQ(plan->CalcLoanAmount(at(25)), 54'000);
}

TEST_F(OlderPlans, Plan149RebatesUncoveredSums)
{
    AddRates(149, {.ages = {30}, .terms = {20}, .ppts = {4, 5, 20, 25}});
    // Keeps just the part of the working that speaks of the accident rebate. An empty text means
    // that there was none.
    const auto lineOf = [&](int ppt, Money accident) {
        TPolicyDetail policy = Policy(30, 20, 2'00'000);
        policy.PremiumPayingTerm = ppt;
        policy.AccidentAmount = accident;
        Working working;
        MakePlan(149)->CalcPremiumWithWorking(policy, 0, working);
        return working.Lines().filter("Accidental").join("");
    };
    // There is no rebate for four years of paying, though the sum is wholly uncovered. From five
    // years on it needs a part of the sum without accident cover, which is why the last case has
    // none.
    EXPECT_EQ(lineOf(4, 0), "");
    EXPECT_EQ(lineOf(5, 0), ", Accidental Rebate : -450");
    EXPECT_EQ(lineOf(20, 1'00'000), ", Accidental Rebate : -115");
    EXPECT_EQ(lineOf(25, 2'00'000), "");
}

class Convertible : public OlderPlans {
protected:
    Convertible()
    {
        for (const int plan : {271, 272}) {
            AddRates(plan, {.ages = {30}, .terms = {0}, .ppts = {25}});                       // 30.0025 ‰
            AddRates(plan, {.ages = {30}, .terms = {25}, .ppts = {25}, .fromYears = {6}});    // 630.2525 ‰
        }
    }
    static BenefitArgs Paid(int years, int months = 0)
    {
        BenefitArgs args = After(12 * years + months, 12 * years + months, "Y", 25);
        // The premium of the first five years is given here. The later one isn't, so it has to
        // come from the rates.
        args.Premium = 3'000;
        return args;
    }
};

TEST_F(Convertible, SurrenderFactors)
{
    Factor("1A", 20, 3, 31);
    Factor("2A", 38, 8, 32);
    Factor("2A", 42, 10, 33);
    const auto plan = MakePlan(271);
    const auto factor = [&](int gone, int factorYears) { return plan->GetSpecialSurrenderFactor(Paid(gone), QDate(2005 + factorYears, 6, 1)); };
    // With the later date the policy counts as a new one of 20 years that is three years old in
    // 2013. With a date at five years the factor goes by the age, 38 after 8 years, and after 12
    // years by 42 with the duration cut to 10.
    EXPECT_EQ(factor(8, 6), 31);
    EXPECT_EQ(factor(8, 5), 32);
    EXPECT_EQ(factor(12, 5), 33);
}

TEST_F(Convertible, PaidUpValues)
{
    // Gives 200 per thousand for the first five years, found by the term of 25 and the age of 30.
    // The other 800 are earned month by month over the last 20 years: 15 years paid make 200 + 800
    // x 120 / 240 = 600, or 60,000.
    Factor("9A", 25, 30, 200);
    for (const int no : {271, 272}) {
        const auto plan = MakePlan(no);
        EXPECT_EQ(plan->CalcPaidUpValue(Paid(2)), 0);
        EXPECT_EQ(plan->CalcPaidUpValue(Paid(5)), 20'000);
        EXPECT_EQ(plan->CalcPaidUpValue(Paid(6)), 24'000);     // 200 and 12 of 240 parts of 800
        EXPECT_EQ(plan->CalcPaidUpValue(Paid(15)), 60'000);    // 120 parts
    }
}

TEST_F(Convertible, GuaranteedValues)
{
    Working early, late;
    const auto plan = MakePlan(271);
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(Paid(4), early), 2'700);
    EXPECT_EQ(early.Lines(), (QStringList{"Annual Premium :3000.00", "No. Of Premium Paid :4", "Total Premium : (3000.00*4) - 3000.00",
                                          "Guranteed Value :9000.00* 0.3 = 2700.00"}));
    // 630.2525 less 18.9076 and 1 ‰ are 61,034 a year.
    EXPECT_EQ(plan->CalcGuaranteedSurrenderValue(Paid(7), late), 40'220);
    EXPECT_EQ(late.Lines(), (QStringList{"Premium For First 5 Years :3000.00", "No.Of Premium Paid in 5 Years :5",
                                         "Total Premium Paid in 5 Years : (3000.00*5) - 3000.00=12000.00", "Premium From 6th Year Onward :61034.00",
                                         "No.Of New Premium Paid :2", "Total Premium Paid From 6th Year : (61034.00*2) = 122068.00",
                                         "Total Premium Paid : 134068.00", "Guranteed Value :134068.00* 0.3 = 40220.40"}));
    Working withBonus;
    EXPECT_EQ(MakePlan(272)->CalcGuaranteedSurrenderValue(Paid(4), withBonus), 2'700);
    // Plan 272 names its bonus even when there is none, and adds it within the line of the
    // guaranteed value.
    EXPECT_EQ(withBonus.Lines().mid(3), (QStringList{"Vested Bonus : 0.00", "Guranteed Value : (9000.00* 0.3) + 0.00 = 2700.00"}));
}

// The rates of a term of 20 years: 40 ‰ for 2010, one more each year until 2013.
TEST_F(Convertible, Plan272EarnsBonusFromTheSixthYear)
{
    QStringList rows{"BonusType\tValuationOn\tFromTerm\tToTerm\tSumAssuredFrom\tSumAssuredTo\tDocFrom\tDocTo\tRevision\tRate"};
    for (int year = 2010; year <= 2013; ++year)
        rows.append(QString("272\t%1-03-31\t20\t20\t0\t\t1900-01-01\t9999-12-31\t0\t%2").arg(year).arg(year - 1970));
    AddRows("Bonus", rows);
    const auto plan = MakePlan(272);
    const auto accrued = [&](int years, int months = 0) {
        return plan->CalcAccruedBonus(Paid(years, months), QDate(2005 + years, 6, 1).addMonths(months));
    };
    // Nothing accrues during the first five years. They are made up for as soon as a sixth is
    // complete.
    EXPECT_EQ(accrued(5), 0);
    // The sixth year earns the 40 ‰ of 2010. The first five earn the latest rate known in June
    // 2011, the 41 ‰ of that March, so their part grows with each new valuation.
    EXPECT_EQ(accrued(6), 4'000 + 5 * 4'100);
    // The half year takes the latest rate too, and so is added to the five: 5.5 x 4,200.
    EXPECT_EQ(accrued(7, 6), 4'000 + 4'100 + 5.5 * 4'200);
    EXPECT_EQ(accrued(10), 4'000 + 4'100 + 4'200 + 4'300 + 4'300 + 5 * 4'300) << "the latest rate for a year without one, and for the first five";
}

}
}
