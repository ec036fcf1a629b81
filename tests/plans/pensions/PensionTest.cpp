/*
 * Checks two annuity plans against a small made-up tariff: 189 buys an annuity at once for a
 * single price, and 812 saves up to a vesting date and then turns its total into an annuity. The
 * fixture fills the rate, cash-option and bonus tables, and Immediate and Deferred build the basic
 * policy that a test then alters. Many expected amounts follow by hand from these few rows, so
 * changing one row moves results in several tests.
 */
#include "plans/PlanTest.h"
#include "plans/benefits/VestedBonus.h"

namespace plans {
namespace {

// For 1,000 rupees a year: 80 yearly, 78 half-yearly, 77 quarterly, 76 monthly, the same at every vesting age and 1 less with each new tariff.
class PensionTest : public PlanTest {
protected:
    PensionTest()
    {
        QStringList rates{"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate\tApplicableDate"};
        // One call adds 12 rows, three ages times four modes. A row with an empty date holds from
        // the start until a dated row with the same keys takes over.
        const auto add = [&](int plan, int option, const char* since, int less) {
            for (const int age : {40, 60, 79})
                for (const auto& [mode, rate] : {std::pair("Y", 80), {"H", 78}, {"Q", 77}, {"M", 76}})
                    rates.append(QString("%1\t%2\t%3\t%4\t0\t99\t%5\t%6").arg(plan).arg(age).arg(option).arg(mode).arg(rate - less).arg(since));
        };
        // The rates that plan 189 finds stand under number 810, and those that plan 812 finds for
        // its annuity stand under 189. With the numbers swapped, plan 189 would have no rate for
        // option 150 and plan 812 none for option 141.
        for (const int option : {150, 151, 155, 158}) {
            add(810, option, "", 0);
            add(810, option, "2016-12-01", 1);
            add(810, option, "2017-12-01", 2);
        }
        for (const int option : {141, 146, 149}) add(189, option, "", 0);
        AddRows("BasicPremiumAnnuity", rates);
        // The first yearly band ends at 299999.9999 so that it doesn't meet the next, which an
        // empty upper bound leaves open. No test expects the 99 of age 41; it would show up if the
        // lookup took the wrong age.
        AddRows("AnnuityCashOption",
                {"PlanInternalNo\tMode\tDefermentPeriod\tAge\tFromCashOptionGroup\tToCashOptionGroup\tRate", "812\tY\t20\t40\t0\t299999.9999\t30",
                 "812\tY\t20\t40\t300000\t\t29", "812\tP\t20\t40\t0\t\t400", "812\tY\t20\t41\t0\t\t99"});
        // This one rate, valued before the policies commence, serves for their later years too: 40
        // per 1,000 on 3,00,000 is 12,000 a year.
        AddRows("Bonus", {"BonusType\tFromTerm\tToTerm\tSumAssuredFrom\tSumAssuredTo\tDocFrom\tDocTo\tValuationOn\tRate\tRevision",
                          "812\t1\t35\t0\t999999999\t2000-01-01\t9999-12-31\t2013-03-31\t40\t0"});
    }
    // The price goes into NCO while the sum assured stays 0; the plan takes it from there as the
    // amount that buys the annuity.
    static BenefitArgs Immediate(Money price, const QString& mode = "Y", int option = 150, QDate doc = {2013, 6, 1})
    {
        BenefitArgs args{Policy(60, 0, 0, "P", doc)};
        args.PremiumPayingTerm = 1;
        args.NCO = price;
        args.AnnuityMode = mode;
        args.AnnuityOptionInternalNo = option;
        return args;
    }
    // The holder is 40 and the policy vests after 20 years. The mode is that of the premiums; the
    // annuity stays yearly whatever is passed.
    static BenefitArgs Deferred(const QString& mode = "Y", Money sum = 3'00'000)
    {
        BenefitArgs args{Policy(40, 20, sum, mode, {2013, 6, 1})};
        args.AnnuityMode = "Y";
        args.AnnuityOptionInternalNo = 141;
        return args;
    }
    // These initializers run before the constructor's body, so both plans exist before a row is
    // added. The tests rely on rates being looked up when something is calculated.
    const std::unique_ptr<TDMPlan> plan189 = MakePlan(189), plan812 = MakePlan(812);
};

TEST_F(PensionTest, Plan189PaysAnAnnuity)
{
    // The annuity is price / 1,000 x rate / instalments a year, and from 2,50,000 on the rate
    // gains an incentive. There 80 becomes 83.75, which gives 20,937.50 and ends as 20,938;
    // 2,49,999 still has 80. At 5,00,000 the monthly rate is 76 + 3.5, so 79.5 x 500 / 12 =
    // 3,312.50, which ends as 3,312. Mode S has no row and pays 0.
    const struct {
        Money price;
        const char* mode;
        Money annuity;
    } cases[] = {{2'49'999, "Y", 20'000}, {2'50'000, "Y", 20'938}, {5'00'000, "Y", 42'000}, {5'00'000, "H", 20'425},
                 {5'00'000, "Q", 10'075}, {5'00'000, "M", 3'312},  {10'00'000, "M", 6'658}, {5'00'000, "S", 0}};
    for (const auto& c : cases) EXPECT_EQ(plan189->CalcAnnuityWithWorking(Immediate(c.price, c.mode)), c.annuity) << c.price << c.mode;

    Working working;
    plan189->CalcAnnuityWithWorking(Immediate(5'00'000), working);
    EXPECT_EQ(working.Lines(), (QStringList{"Age : 60", "Guranteed Addition Amt : 0.00", "Cash Option : 500000.00",
                                            "Annuity Basic Rate + Annuity LargeSum Rebate: 84.00", "Annuity : 84.00/ 1000 * 500000.00",
                                            "Annuity Mode : Y", "Annuity Mode : 42000.00"}));
    // Without a rate the working ends with the price.
    plan189->CalcAnnuityWithWorking(Immediate(5'00'000, "Y", 141), working);
    // The same working was filled by the call before, so the count also proves that a calculation
    // first clears it.
    EXPECT_EQ(working.Lines().size(), 3);
}

TEST_F(PensionTest, TheRatesOfTheCommencementHold)
{
    for (const auto& [doc, rate] :
         {std::pair(QDate(2016, 11, 30), 80), {{2016, 12, 1}, 79}, {{2017, 11, 30}, 79}, {{2017, 12, 1}, 78}, {{2030, 1, 1}, 78}})
        EXPECT_EQ(plan189->GetAnnuityRate(Immediate(0, "Y", 150, doc), 60), rate) << doc.toString().toStdString();
    // Outside the ages that have rates the nearest one holds.
    for (const auto& [age, annuity] : {std::pair(35, 8'000), {60, 8'000}, {85, 8'000}, {50, 0}}) {
        // 35 takes the rate of 40 and 85 that of 79. But 50 lies in the gap between 40 and 60 and
        // gets nothing: inside the range there is neither interpolation nor a nearest age.
        TPolicyDetail policy = Immediate(0);
        policy.HolderBirthDate = policy.DOC.addYears(-age);
        EXPECT_EQ(plan189->CalcAnnuityByMode(policy, 1'00'000), annuity) << age;
    }
}

TEST_F(PensionTest, Plan189PaysUntilTheEnd)
{
    // The holder is 60 at commencement. Option 150 still pays at 101; option 158 gives the price
    // back at 100 and nothing after that. With option 155 the sixth payment is 15 % above the
    // first, 42,000 x 1.15 = 48,300, and it is still the value a month later, so a date between
    // two payments gives the latest one.
    const struct {
        int option, months;
        const char* mode;
        Money value;
    } cases[] = {{150, 11, "Y", 0},           {150, 12, "Y", 42'000},        {150, 1, "M", 3'312},   {150, 12 * 41, "Y", 42'000},
                 {158, 12 * 39, "Y", 42'000}, {158, 12 * 40, "Y", 5'00'000}, {158, 12 * 41, "Y", 0}, {155, 12 * 6 + 1, "Y", 48'300}};
    for (const auto& c : cases) {
        BenefitArgs args = Immediate(5'00'000, c.mode, c.option);
        args.AsOnDate = args.DOC.addMonths(c.months);
        EXPECT_EQ(plan189->CalcMaturityValue(args), c.value) << c.option << ' ' << c.months;
    }
    // Of these two options only 158 returns the price on death, and at 40 years no longer, because
    // the living holder has then received it.
    for (const auto& [option, years, claim] : {std::tuple(150, 3, 0), {158, 3, 5'00'000}, {158, 39, 5'00'000}, {158, 40, 0}}) {
        BenefitArgs args = Immediate(5'00'000, "Y", option);
        args.AsOnDate = args.DOC.addYears(years);
        EXPECT_EQ(plan189->CalcDeathClaimValue(args), claim) << option << ' ' << years;
        EXPECT_EQ(plan189->CalcSurrenderValue(args), 0);
    }
    EXPECT_EQ(plan189->GetGuaranteedYearsEnd(Immediate(0, "Y", 153)), QDate(2029, 6, 1));
    EXPECT_EQ(plan189->GetGuaranteedYearsEnd(Immediate(0, "M", 150)), QDate(2013, 7, 1));
}

TEST_F(PensionTest, Plan189FindsThePriceOfAnAnnuity)
{
    // The rate depends on the price being sought: 42,000 is 5,00,000 at 84, where the bare 80
    // would give 5,25,000.
    const struct {
        const char* mode;
        Money annuity, price;
    } cases[] = {{"Y", 8'000, 1'00'000}, {"Y", 42'000, 5'00'000}, {"M", 3'312.5, 5'00'000}, {"S", 1'000, 0}};
    for (const auto& c : cases) {
        BenefitArgs args = Immediate(0, c.mode);
        args.Annuity = c.annuity;
        EXPECT_EQ(plan189->CalcAnnuityAmount(args), c.price) << c.mode << c.annuity;
    }
    // Neither rate fits 20,500, as the price at 80 lies above the start of the incentive and the
    // price at 83.75 below it. The answer is the limit itself, the least price that pays enough:
    // 20,938 there, against at most 20,000 below it.
    BenefitArgs args = Immediate(0);
    args.Annuity = 20'500;    // 2,56,250 without the incentive, which begins at 2,50,000 and would make it 2,44,776
    EXPECT_EQ(plan189->CalcAnnuityAmount(args), 2'50'000);
    // A premium that is given wins over the annuity wished for.
    args.Premium = 3'00'000;
    EXPECT_EQ(plan189->CalcAnnuityAmount(args), 3'00'000);
}

TEST_F(PensionTest, Plan189ChecksByCommencement)
{
    // The rules change on 16 May 2012 and on 24 October 2016; the dates are the last day before
    // and the first day of each change.
    const QDate first(2012, 5, 15), second(2012, 5, 16), last(2016, 10, 23), third(2016, 10, 24);
    const struct {
        QDate doc;
        Money premium;
        int message;
    } sums[] = {{first, 49'999, 70}, {first, 50'000, 0}, {second, 99'999, 264}, {second, 1'00'000, 0}};
    for (const auto& c : sums) {
        TPolicyDetail policy = Immediate(0, "Y", 150, c.doc);
        policy.SumAssured = policy.Premium = c.premium;
        EXPECT_EQ(plan189->CheckMode(policy), c.message) << c.premium;
        EXPECT_EQ(plan189->CheckSumAssured(policy), c.message) << c.premium;
        EXPECT_EQ(plan189->IsServiceTaxApplicable(c.doc), c.doc == second);
    }
    const struct {
        QDate doc;
        int age, option;
        // Entry age and pension age are judged apart. From the third date on, the entry check lets
        // 86 pass with option 150, while the pension check still stops that option at 85 and
        // allows 158 up to 100.
        bool entry;
        const char* message;
    } ages[] = {{first, 39, 150, false, "Pension Age Must be between 40 and 79"},
                {first, 79, 150, true, ""},
                {first, 80, 150, false, "Pension Age Must be between 40 and 79"},
                {second, 29, 150, false, "Pension Age Must be between 30 and 85"},
                {last, 85, 150, true, ""},
                {last, 86, 150, false, "Pension Age Must be between 30 and 85"},
                {third, 86, 150, true, "Pension Age Must be between 30 and 85"},
                {third, 86, 158, true, ""},
                {third, 101, 158, false, "Pension Age Must be between 30 and 100"},
                {third, 29, 158, false, "Pension Age Must be between 30 and 100"}};
    for (const auto& c : ages) {
        TPolicyDetail policy = Immediate(0, "Y", c.option, c.doc);
        policy.HolderBirthDate = c.doc.addYears(-c.age);
        QStringList messages;
        EXPECT_EQ(plan189->CheckEntryAge(policy), c.entry) << c.doc.toString().toStdString() << c.age;
        EXPECT_EQ(plan189->CheckPensionAge(policy, messages), !*c.message) << c.doc.toString().toStdString() << c.age;
        EXPECT_EQ(messages.join('|'), c.message);
    }
    for (const auto& [mode, annuity, message] : {std::tuple("M", 500.0, 0), {"M", 499.99, 152}, {"Y", 2'999.0, 152}, {"S", 1.0, 0}}) {
        TPolicyDetail policy = Immediate(0, mode);
        policy.Annuity = annuity;
        EXPECT_EQ(plan189->CheckModeForDOC(policy), message) << mode << annuity;
    }
    EXPECT_EQ(plan189->GetMinPremium("M"), 8'333);
    EXPECT_EQ(plan189->GetTermList(60, second), std::vector{0});
}

TEST_F(PensionTest, Plan189Offers)
{
    // An option is offered if it has a rate row for exactly this age, so 61 gets an empty list.
    // The assertion ends the test before options[1] could be read from a list that is too short.
    const auto options = plan189->FillAnnuityOptionList(60);
    ASSERT_EQ(options.size(), 4u);
    EXPECT_EQ(options[1], std::pair(151, QString("Annuity for life, sure for 5 years")));
    EXPECT_TRUE(plan189->FillAnnuityOptionList(61).empty());
    EXPECT_EQ(plan189->GetDefaultAnnuityOption(), 150);
    EXPECT_EQ(plan189->FillAnnuityModeList(Immediate(0)), (QStringList{"Y", "H", "Q", "M"}));
}

TEST_F(PensionTest, Plan812PricesItsSum)
{
    // 3,00,000 falls into the band with rate 29. Yearly payment takes off 2 % and the sum another
    // 2: 29 - 0.58 - 2 = 26.42, times 300 = 7,926.
    Working working;
    EXPECT_EQ(plan812->CalcPremiumWithWorking(Deferred(), 0, working), 7'926);
    EXPECT_EQ(working.Lines(),
              (QStringList{"Holder Age : 40", "Plan : 812, Term : 20, PPT : 20, NCO : 0.00, Mode : Yly",
                           "T.P : 29.00, Mode Rebate : -0.58, S.A Rebate : -2.00", "T P After Rebate : 26.42",
                           "Annual Premium : (26.42 * 300000 / 1000) = 7926", "Yly Premium :7926.00", "Premium + Rider Premiums : 7926.00"}));
    // Just below the band the rate is 30 without a rebate on the sum, and monthly payment adds 5
    // %. The accident premium joins before the division by 12, and rounding comes last: (9,292.50
    // + 100) / 12 = 782.71, so 783.
    BenefitArgs monthly = Deferred("M", 2'95'000);
    monthly.NCO = 2'95'000;
    monthly.AccidentAmount = 1'00'000;
    EXPECT_EQ(plan812->CalcPremiumWithWorking(monthly, 0, working), 783);
    EXPECT_EQ(working.Lines().mid(2),
              (QStringList{"T.P : 30.00, Mode Rebate : 1.50", "T P After Rebate : 31.50", "Annual Premium : (31.5 * 295000 / 1000) = 9292.5",
                           "DAB (100000 * 1 / 1000) : 100", "Annual Premium After DAB (9292.5+100) : 9392.5", "Mly Premium :782.71",
                           "Premium + Rider Premiums : 783.00"}));
    BenefitArgs single = Deferred("P");
    single.PremiumPayingTerm = 1;
    EXPECT_EQ(plan812->CalcPremiumWithWorking(single), 1'18'500);
    // And back: the premium is cut off at the plan's step.
    for (const auto& [premium, sum] : {std::pair(7'926, 2'70'000), {9'000, 3'40'000}}) {
        // This is no exact inverse: 3,00,000 costs 7,926 above, yet 7,926 leads back to 2,70,000.
        BenefitArgs args = Deferred("Y", 0);
        args.Premium = premium;
        EXPECT_EQ(plan812->CalcAnnuityAmount(args), sum) << premium;
    }
}

TEST_F(PensionTest, Plan812BuysAnAnnuityAtVesting)
{
    // To the sum of 3,00,000 come additions of 15,000 in each of the first five years and a bonus
    // of 12,000 in each of the next fifteen: 3,00,000 + 75,000 + 1,80,000 = 5,55,000. At 84 per
    // 1,000 that buys 46,620.
    BenefitArgs args = Deferred();
    Working working;
    EXPECT_EQ(plan812->CalcAnnuityWithWorking(args, working), 46'620);
    EXPECT_EQ(working.Lines(), (QStringList{"Age : 40", "Guranteed Addition Amt : 75000.00", "Bonus : 180000.00", "Final Additonal Bonus : 0.00",
                                            "Cash Option : 555000.00", "Annuity Basic Rate + Annuity LargeSum Rebate: 84.00",
                                            "Annuity : 84.00/ 1000 * 555000.00", "Annuity Mode : Y", "Annuity Mode : 46620.00"}));
    args.AnnuityOptionInternalNo = 146;
    // The first annuity is due at 21 years. In the 38 months after it three more fall due, each
    // higher by 3 % of the first: 46,620 x 1.09 = 50,815.80.
    args.AsOnDate = args.DOC.addMonths(12 * 21 + 38);
    EXPECT_EQ(plan812->CalcAnnuityWithWorking(args), 50'816) << "9 % more in the fourth year";
    EXPECT_EQ(plan812->GetVestingDate(args), QDate(2033, 6, 1));
    args.IllustrationBasis = Assumptions::At8Percent;
    EXPECT_EQ(plan812->CalcGuaranteedAddition(args, args.DOC.addYears(20)), 75'000) << "whatever the bonus";
    EXPECT_EQ(plan812->traits.commutation, 33.3333);
}

TEST_F(PensionTest, Plan812PaysWhenItFallsDue)
{
    // Month 240 is the vesting. With CashOption the total is paid on that day and nothing later;
    // without it the first yearly annuity comes at month 252. Death before vesting pays the total;
    // afterwards option 149 returns the price of the annuity, even at 101, and option 141 does
    // not. Half the premiums leave 1,50,000 + 75,000 + 60,000 = 2,85,000, which can be taken in
    // cash but here brings no annuity.
    const struct {
        int option, months, paid;
        bool cash;
        Money value, onDeath;
    } cases[] = {{141, 239, 240, true, 0, 5'55'000},
                 {141, 240, 240, true, 5'55'000, 0},
                 {141, 240, 240, false, 0, 0},
                 {141, 252, 240, false, 46'620, 0},
                 {149, 252, 240, false, 46'620, 5'55'000},
                 {149, 732, 240, false, 0, 5'55'000},    // at the age of 101
                 {141, 240, 120, true, 2'85'000, 0},     // paid up: 1,50,000, additions and five years of bonus
                 {149, 252, 120, false, 0, 0},
                 {149, 252, 240, true, 0, 0},
                 {149, 252, 234, false, 46'620, 5'55'000}};    // It was in force when it vested.
    for (const auto& c : cases) {
        BenefitArgs args = Deferred();
        args.AnnuityOptionInternalNo = c.option;
        args.AsOnDate = args.DOC.addMonths(c.months);
        args.FUP = args.DOC.addMonths(c.paid);
        args.CashOption = c.cash;
        EXPECT_EQ(plan812->CalcMaturityValue(args), c.value) << c.option << ' ' << c.months << ' ' << c.paid;
        EXPECT_EQ(plan812->CalcDeathClaimValue(args), c.onDeath) << c.option << ' ' << c.months << ' ' << c.paid;
        EXPECT_EQ(CalcEarned(*plan812, args) > 0, c.months <= 240) << "afterwards its bonus is a part of what was paid";
    }
}

TEST_F(PensionTest, Plan812InsuresTheHolderUntilVesting)
{
    // Month 37 lies in the fourth year, which counts in full: 4 x 15,000. The first rider ended
    // after three years, and of the two still running, which share a number, only the earlier in
    // the list pays: 3,00,000 + 60,000 + 1,00,000 + 50,000.
    BenefitArgs args = Deferred();
    args.AsOnDate = args.DOC.addMonths(37);
    args.FUP = args.DOC.addMonths(48);
    args.AccidentAmount = 1'00'000;
    args.Riders = {{.RiderInternalNo = 1, .RiderTerm = 3, .RiderSumAssured = 10'000},
                   {.RiderInternalNo = 1, .RiderTerm = 4, .RiderSumAssured = 50'000},
                   {.RiderInternalNo = 1, .RiderTerm = 9, .RiderSumAssured = 70'000}};
    EXPECT_EQ(plan812->CalcDeathClaimValue(args), 5'10'000) << "the sum, four years of additions, accident and the second rider";
    args.BonusRate = 55;    // only declared rates count
    for (const auto& [years, bonus] : {std::pair(5, 0), {6, 12'000}, {10, 60'000}}) {
        args.AsOnDate = args.FUP = args.DOC.addYears(years);
        EXPECT_EQ(plan812->CalcVestedBonus(args), bonus) << years;
    }
}

TEST_F(PensionTest, Plan812Checks)
{
    // Messages are joined in the order of the checks. A sum off the plan's step, such as 99,999 or
    // 1,52,500, gives 111 twice and isn't also reported as too small. 95,000 fits the step, so it
    // gets the message for the least sum, then the one for the premium.
    const struct {
        const char* mode;
        int age;
        Money sum, premium;
        const char* messages;
    } cases[] = {{"Y", 40, 1'00'000, 3'000, ""},    {"Y", 40, 99'999, 3'000, "111,111"},  {"Y", 40, 95'000, 2'999, "42,117"},
                 {"P", 40, 1'50'000, 10'000, ""},   {"P", 40, 1'45'000, 9'999, "180,28"}, {"P", 40, 1'52'500, 10'000, "111,111"},
                 {"Y", 19, 1'00'000, 3'000, "266"}, {"Y", 61, 1'00'000, 3'000, "266"}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Deferred(c.mode, c.sum);
        policy.HolderBirthDate = policy.DOC.addYears(-c.age);
        policy.Premium = c.premium;
        EXPECT_EQ(Join(plan812->ValidatePolicy(policy)), c.messages) << c.mode << c.sum;
        EXPECT_EQ(plan812->CheckEntryAge(policy), c.age > 19 && c.age < 61) << c.age;
    }
    const QString single = "Under Single Premium Policy Deferment Period is 6-35 Yrs",
                  regular = "Min Premium Paying term must be between 5 - 35 Years", between = "Pension Age Must be between 55 and 65";
    // The deferment is the vesting age less the entry age, not the policy term, which stays 20. So
    // 50 to 55 is 5 years, enough for yearly premiums but not for a single one, and 22 to 58 is
    // 36, too long.
    const struct {
        const char* mode;
        int age, vesting;
        QString messages;
    } ages[] = {{"P", 50, 55, single}, {"P", 50, 56, ""}, {"Y", 50, 55, ""}, {"Y", 22, 58, regular}, {"Y", 40, 54, between}, {"P", 60, 66, between}};
    for (const auto& c : ages) {
        TPolicyDetail policy = Deferred(c.mode);
        policy.HolderBirthDate = policy.DOC.addYears(-c.age);
        policy.MaturityAge = c.vesting;
        QStringList messages;
        plan812->CheckPensionAge(policy, messages);
        EXPECT_EQ(messages.join('|'), c.messages) << c.mode << c.vesting;
    }
}

TEST_F(PensionTest, Plan812Surrenders)
{
    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 812");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t20\t5\t30"});
    BenefitArgs args = Deferred();
    args.AsOnDate = args.FUP = args.DOC.addYears(5);
    Working working;
    // The first of the five premiums doesn't count: 30 % of 4 x 7,926 is 9,511.20 and 30 % of
    // 75,000 is 22,500, together 32,011.20.
    EXPECT_EQ(plan812->CalcGuaranteedSurrenderValue(args, working), 32'011) << "30 % of four premiums and of the additions";
    // Five of 20 years leave 75,000 of the sum; the additions bring it to 1,50,000, and 30 % of
    // that is 45,000. The surrender value below is the higher of the two.
    EXPECT_EQ(plan812->CalcSpecialSurrenderValue(args), 45'000);
    EXPECT_EQ(plan812->CalcSurrenderValue(args, working), 45'000);
    EXPECT_EQ(working.Lines().last(4),
              QStringList({"Surr.Value Factor :30.00", "PaidUp Value :150000.00", "SSV = 150000.00*30.00/100 = 45000.00", Separator}));
    EXPECT_EQ(working.Lines().count(Separator), 1) << "none between the two values";
}

}
}
