/*
 * Runs immediate and deferred annuity plans against small rate tables, so that the expected
 * amounts can be worked out by hand. The constructor adds the rows before each test; one helper
 * builds a policy whose annuity starts at once, the other a policy that first runs for twenty
 * years. Tests walk tables of cases, make the plan by its number and adjust dates, option or price
 * on the arguments before they ask it. Two tests empty the Bonus table first, because declared
 * rates would otherwise take part in the result.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

// The dates written out below count from this one, so moving it breaks them.
const QDate doc(2013, 6, 1);

// Every annuity option brings 80 ‰ a year, 78 half-yearly, 77 quarterly and 76 monthly.
class PensionPlans : public PlanTest {
protected:
    PensionPlans()
    {
        // Deferred plans such as 145 and 147 take their annuity rates from the rows of 189, where
        // option 141 stands. Plans 161, 828 and 842 get no rows here, yet they pay an annuity.
        QStringList annuities{"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate"};
        for (const auto& [plan, option, age] : {std::tuple(60, 62, 0),
                                                {144, 26, 60},
                                                {146, 33, 60},
                                                {163, 98, 60},
                                                {170, 107, 60},
                                                {176, 123, 60},
                                                {183, 132, 60},
                                                {810, 150, 60},
                                                {810, 158, 60},
                                                {189, 141, 60},
                                                {122, 7, 60}})
            for (const auto& [mode, rate] : {std::pair("Y", 80), {"H", 78}, {"Q", 77}, {"M", 76}})
                annuities.append(QString("%1\t%2\t%3\t%4\t0\t99\t%5").arg(plan).arg(age).arg(option).arg(mode).arg(rate));
        AddRows("BasicPremiumAnnuity", annuities);
        QStringList prices{"PlanInternalNo\tMode\tDefermentPeriod\tAge\tFromCashOptionGroup\tToCashOptionGroup\tRate"};
        // These are premiums per 1,000 of the price: 30 a year or 400 once, for a holder of 40 who
        // waits 20 years. An empty upper bound leaves the group open.
        for (const int plan : {61, 96, 136, 145, 147, 148, 169, 812, 1222})
            prices << QString("%1\tY\t20\t40\t0\t\t30").arg(plan) << QString("%1\tP\t20\t40\t0\t\t400").arg(plan);
        // Plan 818 reads the rows of 812, and the 99 at age 41 serves its death claim. Plan 122
        // adds the row of 1221 to its own: 25 + 5 below 2,00,000 and 25 + 4 from there on. The
        // five-year rows, 150 + 10, are needed for a death before vesting.
        prices << "812\tY\t20\t41\t0\t\t99"
               << "122\tY\t20\t40\t0\t\t25"
               << "1221\tY\t20\t\t0\t199999.9999\t5"
               << "1221\tY\t20\t\t200000\t\t4"
               << "122\tY\t5\t40\t0\t\t150"
               << "1221\tY\t5\t\t0\t\t10";
        AddRows("AnnuityCashOption", prices);
    }
    // Bought by a holder of 60.
    static BenefitArgs Immediate(int option, Money price, const QString& annuityMode = "Y")
    {
        // The sum assured, the premium and NCO all carry the price. A test that asks what is due
        // on a day has to set AsOnDate itself.
        BenefitArgs args{Policy(60, 0, price, "P", doc)};
        args.PremiumPayingTerm = 1;
        args.Premium = args.NCO = price;
        args.AnnuityMode = annuityMode;
        args.AnnuityOptionInternalNo = option;
        return args;
    }
    // From 40 to 60.
    static BenefitArgs Deferred(Money price, const QString& mode = "Y")
    {
        // Premium stays unset, so tests of surrender or death before vesting must fill it in.
        // Option 141 is one that has rows under 189; another deferred option needs a row before an
        // annuity can be worked out.
        BenefitArgs args{Policy(40, 20, price, mode, doc)};
        if (mode == "P") args.PremiumPayingTerm = 1;
        args.NCO = price;
        args.AnnuityMode = "Y";
        args.AnnuityOptionInternalNo = 141;
        return args;
    }
};

TEST_F(PensionPlans, AnnuitiesByPrice)
{
    // The annuity is one instalment, with an addition for a large price: plan 170 has 78 + 3 ‰,
    // and 3,00,000 * 81 / 1000 / 2 = 12,150. Plan 810 shows the rounding, as 10,00,000 * 80.95 /
    // 1000 / 4 = 20,237.5 becomes 20,238. Mode S brings no annuity at all.
    const struct {
        int plan, option;
        const char* mode;
        Money price, annuity;
    } cases[] = {{60, 62, "Y", 1'00'000, 8'000},     {144, 26, "M", 1'99'999, 1'323},  {144, 26, "M", 2'00'000, 1'332},
                 {146, 33, "Y", 50'000, 4'055},      {146, 33, "H", 2'00'000, 8'020},  {163, 98, "Q", 1'50'000, 2'934},
                 {170, 107, "H", 3'00'000, 12'150},  {176, 123, "M", 3'00'000, 2'025}, {183, 132, "M", 3'00'000, 2'031},
                 {810, 150, "Q", 10'00'000, 20'238}, {161, 90, "Y", 1'00'000, 9'381},  {161, 90, "M", 1'00'000, 750},
                 {828, 161, "Y", 6'66'665, 60'000},  {842, 162, "H", 1'47'601, 6'000}, {842, 162, "S", 1'47'601, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->CalcAnnuityWithWorking(Immediate(c.option, c.price, c.mode)), c.annuity) << c.plan << c.mode << ' ' << c.price;
}

TEST_F(PensionPlans, GuaranteedYears)
{
    // The end can lie one instalment past the full years: five years and a month for plan 146
    // monthly, twenty and a half years for 176 half-yearly. Plans 161 and 842 guarantee no years
    // and return the start date.
    const struct {
        int plan, option;
        const char* mode;
        QDate end;
    } cases[] = {{60, 62, "Y", {2023, 6, 1}},   {144, 29, "Y", {2034, 6, 1}},   {146, 33, "M", {2018, 7, 1}},  {163, 92, "Y", {2019, 6, 1}},
                 {170, 109, "Y", {2024, 6, 1}}, {176, 127, "H", {2033, 12, 1}}, {183, 132, "Q", {2013, 9, 1}}, {810, 153, "Y", {2029, 6, 1}},
                 {161, 90, "Y", {2013, 6, 1}},  {842, 162, "Y", {2013, 6, 1}}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->GetGuaranteedYearsEnd(Immediate(c.option, 0, c.mode)), c.end) << c.plan;
    // For deferred plans the years count from vesting, not from the start, so 5 for plan 61 means
    // 25 years after the policy began.
    for (const auto& [plan, option, years] : {std::tuple(61, 73, 5),
                                              {122, 10, 16},
                                              {1221, 14, 6},
                                              {1222, 21, 11},
                                              {136, 144, 16},
                                              {136, 145, 21},
                                              {145, 5, 21},
                                              {145, 143, 11},
                                              {148, 145, 21},
                                              {169, 142, 6},
                                              {818, 154, 21}}) {
        BenefitArgs args = Deferred(0);
        args.AnnuityOptionInternalNo = option;
        EXPECT_EQ(MakePlan(plan)->GetGuaranteedYearsEnd(args), doc.addYears(20 + years)) << plan;
    }
}

TEST_F(PensionPlans, ChecksOfPriceAndAnnuity)
{
    // The last day of the lower limit in plan 842. On it 7,22,892 passes and a hundredth more
    // brings 306 or 308, depending on the annuity; a day later the same price and annuity pass,
    // and 15,00,000.01 is too much.
    const QDate cut(2018, 5, 3);
    const struct {
        int plan;
        Money price;
        const char* mode;
        Money annuity;
        const char* messages;
        // Only the rows of plan 842 give a date of their own. Its lowest price depends on the mode
        // too: 1,47,600 is one short for half-yearly payment and brings 307 once, whereas
        // 1,44,577.99 brings it twice.
        QDate from = doc;
    } cases[] = {{60, 1, "M", 249.99, "40"},
                 {60, 1, "M", 250, ""},
                 {144, 24'999, "M", 1, "33,33"},
                 {146, 25'000, "Y", 249, "40"},
                 {163, 49'999.99, "Y", 3'000, "70,70"},
                 {183, 50'000, "M", 249.99, "65"},
                 {810, 99'999.99, "M", 500, "264,264"},
                 {810, 1'00'000, "Y", 2'999.99, "152"},
                 {161, 33'334.99, "Y", 24'000, "64,64"},
                 {161, 2'66'665, "Y", 24'000.01, "66"},
                 {828, 63'959.99, "M", 500, "278,278"},
                 {828, 6'66'665, "M", 5'000.01, "277"},
                 {842, 1'44'577.99, "Y", 12'000, "307,307", cut},
                 {842, 1'47'600, "H", 6'000, "307", cut},
                 {842, 7'22'892, "Y", 60'000, "", cut},
                 {842, 7'22'892.01, "Y", 60'000.01, "306", cut},
                 {842, 7'22'892.01, "Y", 60'000, "308", cut},
                 {842, 7'22'892.01, "Y", 60'000.01, "", cut.addDays(1)},
                 {842, 15'00'000.01, "M", 10'000, "322,322", cut.addDays(1)}};
    for (const auto& c : cases) {
        // The price and the annuity are set independently here, so a case can combine amounts that
        // the plan itself would never calculate. No option is needed for these checks.
        BenefitArgs args = Immediate(0, c.price, c.mode);
        args.DOC = c.from;
        args.Annuity = c.annuity;
        EXPECT_EQ(Join(MakePlan(c.plan)->ValidatePolicy(args)), c.messages) << c.plan << c.mode << ' ' << c.price << ' ' << c.annuity;
    }
    const struct {
        int plan;
        const char* mode;
        Money premium;
        int message;
    } premiums[] = {{122, "M", 149.99, 30}, {122, "M", 150, 0},  {1221, "P", 4'999, 31}, {1222, "Q", 599, 32}, {145, "Y", 2'499, 41},
                    {145, "P", 9'999, 28},  {148, "M", 208, 41}, {147, "P", 9'999, 41},  {169, "M", 249, 117}, {818, "P", 10'000, 0}};
    // Message 0 means that the premium is accepted: for plan 122, 150 a month is enough and 149.99
    // is not. The minimum belongs to the mode, so a new case needs the right pair of both.
    for (const auto& c : premiums) {
        BenefitArgs args = Deferred(1'00'000, c.mode);
        args.Premium = c.premium;
        EXPECT_EQ(MakePlan(c.plan)->CheckMode(args), c.message) << c.plan << c.mode;
    }
}

TEST_F(PensionPlans, AgesAtEntry)
{
    const struct {
        int plan;
        Years ages;
    } cases[] = {{163, {40, 79}}, {810, {30, 85}}, {136, {21, 65}}, {169, {19, 65}}, {818, {20, 60}}, {148, {0, 65}}, {147, {0, 70}}};
    for (const auto& c : cases) {
        // A plan may refuse an age by returning false or by throwing, and both count as refused
        // here. If it throws, the text must name the highest age, so a plan that threw for a
        // holder who is too young would fail the test.
        const auto accepted = [&](int age) {
            try {
                return MakePlan(c.plan)->CheckEntryAge(Policy(age, 20, 0, "Y", doc));
            } catch (const DatabaseError& error) {
                EXPECT_EQ(error.message, QString("Maximum age at entry is %1 years").arg(c.ages.to));
                return false;
            }
        };
        EXPECT_TRUE(accepted(c.ages.from) && accepted(c.ages.to)) << c.plan;
        // A lowest age of 0 has no age below it to try, hence the test of from before the
        // subtraction.
        EXPECT_FALSE(accepted(c.ages.to + 1) || (c.ages.from && accepted(c.ages.from - 1))) << c.plan;
    }
}

TEST_F(PensionPlans, AgesAtVesting)
{
    // The texts are compared letter by letter, so their spelling and spacing have to stay as the
    // plans write them.
    const QString regular = "Min Premium Paying term must be between 5 - 35 Years", single = "Under Single Premium Policy ";
    const struct {
        int plan;
        const char* mode;
        int age, vesting;
        QString message;
    } cases[] = {{122, "Y", 40, 44, regular},
                 {1221, "P", 30, 61, single + "Maximum Deferment Period is 30 Yrs"},
                 {1222, "P", 59, 60, ""},
                 {136, "Y", 51, 60, single + "Deferment Period is 10-40 Yrs"},
                 {145, "Y", 34, 60, "Premium Paying Term must be between 2 and 25 Years"},
                 {145, "P", 30, 60, ""},
                 {147, "Y", 47, 49, "Pension Age Must be between 50 and 79"},
                 {169, "Y", 55, 60, ""},
                 {169, "P", 55, 60, single + "Deferment Period is 6-35 Yrs"},
                 {818, "P", 55, 60, ""},
                 {818, "P", 56, 60, single + "Deferment Period is 5-35 Yrs"},
                 {818, "Y", 54, 60, "Min Premium Paying term must be between 7 - 35 Years"},
                 {161, "P", 54, 54, "Pension Age Must be >= 55"},
                 {842, "P", 59, 59, "Pension Age Must be >= 60"}};
    for (const auto& c : cases) {
        // The term is what lies between entry and vesting: 40 to 44 gives four years, one fewer
        // than plan 122 allows. Where both ages are equal, as for 161 and 842, the term is 0 and
        // the vesting age itself is what fails.
        TPolicyDetail policy = Policy(c.age, c.vesting - c.age, 0, c.mode, doc);
        policy.MaturityAge = c.vesting;
        QStringList messages;
        // The return value and the list must agree: true goes with an empty list, false with
        // exactly the one message of the case.
        EXPECT_EQ(MakePlan(c.plan)->CheckPensionAge(policy, messages), c.message.isEmpty()) << c.plan;
        EXPECT_EQ(messages.join('|'), c.message) << c.plan;
    }
}

TEST_F(PensionPlans, TermsAndPremiumPayingTerms)
{
    using List = std::vector<int>;
    EXPECT_EQ(MakePlan(60)->GetTermList(60, doc), List{0});
    // Immediate plans differ here: plan 60 has the single term 0, but 842 runs for ten years
    // against one premium.
    EXPECT_EQ(MakePlan(842)->GetTermList(60, doc), List{10});
    EXPECT_EQ(MakePlan(842)->GetPPTList(60, 10, doc), List{1});
    EXPECT_EQ(MakePlan(61)->GetTermList(40, doc), List{20});
    // A 1 in the list stands for the single premium. Plan 96 pays for a year less than its term,
    // 136 for 25 years at the most. The short terms match the vesting checks above: 169 offers a
    // single premium from six years on, 818 regular premiums from seven.
    const struct {
        int plan, term;
        List ppts;
    } cases[] = {{96, 10, {1, 9}}, {96, 1, {1}},  {136, 24, {1, 24}}, {136, 30, {1, 25}}, {169, 5, {5}},
                 {169, 6, {1, 6}}, {818, 6, {1}}, {818, 7, {1, 7}},   {122, 5, {1, 5}}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->GetPPTList(40, c.term, doc), c.ppts) << c.plan << ' ' << c.term;
    BenefitArgs args = Deferred(0);
    // The rates for option 7 exist in four modes, but plan 122 offers only the monthly one.
    args.AnnuityOptionInternalNo = 7;
    EXPECT_EQ(MakePlan(122)->FillAnnuityModeList(args), QStringList{"M"});
}

// What falls due, and what death pays, so many years after a holder of 60 bought 80,000 a year for 10 lakh.
TEST_F(PensionPlans, AnnuitiesEnd)
{
    const Money price = 10'00'000;
    // Year 40 is the holder's age of 100. There 163 and option 150 of 810 end, 170 goes on, and
    // option 158 pays the price to the living, after which death brings nothing. Plan 828 pays the
    // price at 100 and its annuity in the years around it; 842 adds the price to its tenth and
    // last annuity.
    const struct {
        int plan, option, years;
        Money due, onDeath;
    } cases[] = {{163, 98, 0, 0, price},        {163, 98, 39, 82'000, price}, {163, 98, 41, 0, 0},           {170, 107, 41, 82'500, 0},
                 {810, 150, 40, 84'350, 0},     {810, 150, 41, 0, 0},         {810, 158, 40, price, 0},      {161, 90, 41, 0, price},
                 {828, 161, 39, 60'000, price}, {828, 161, 40, price, price}, {828, 161, 41, 60'000, price}, {842, 162, 9, 83'000, price},
                 {842, 162, 10, 10'83'000, 0},  {842, 162, 11, 0, 0}};
    for (const auto& c : cases) {
        BenefitArgs args = Immediate(c.option, price);
        // The helper leaves the term at 0, but plan 842 ends by its term and not by the holder's
        // age.
        if (c.plan == 842) args.Term = 10;
        args.AsOnDate = doc.addYears(c.years);
        EXPECT_EQ(MakePlan(c.plan)->CalcMaturityValue(args), c.due) << c.plan << ' ' << c.option << ' ' << c.years;
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.onDeath) << c.plan << ' ' << c.option << ' ' << c.years;
    }
}

TEST_F(PensionPlans, FixedAnnuitiesAreLentOnAndSurrendered)
{
    // Each limit is tried a month before and on the day: loans of 75 % from month 36 on, surrender
    // from month 180 on. Both are gone when the holder is 100, after 480 months in plan 828, and
    // no loan is left when the ten years of 842 are over.
    const struct {
        int plan, months;
        Money loan, surrender;
    } cases[] = {{161, 179, 0, 0},     {161, 180, 0, 1'00'000}, {828, 35, 0, 0},      {828, 36, 75'000, 0}, {828, 180, 75'000, 1'00'000},
                 {828, 12 * 40, 0, 0}, {842, 35, 0, 0},         {842, 36, 75'000, 0}, {842, 120, 0, 0}};
    for (const auto& c : cases) {
        BenefitArgs args = Immediate(0, 1'00'000);
        if (c.plan == 842) args.Term = 10;
        args.AsOnDate = doc.addMonths(c.months);
        EXPECT_EQ(MakePlan(c.plan)->CalcLoanAmount(args), c.loan) << c.plan << ' ' << c.months;
        EXPECT_EQ(MakePlan(c.plan)->CalcSurrenderValue(args), c.surrender) << c.plan << ' ' << c.months;
    }
    // The last day for a loan is the one before the fortieth anniversary, in keeping with the 0 at
    // month 480 above.
    EXPECT_EQ(MakePlan(828)->GetLoanDates(Immediate(0, 0)).to, QDate(2053, 5, 31));
}

TEST_F(PensionPlans, PremiumsForAPrice)
{
    // Plan 61 takes 1.5 % off a yearly premium, 3,000 - 45 = 2,955, and nothing off a half-yearly
    // one. Plan 122 reaches (25 + 5) * 0.95 = 28.5 ‰, or 2,850, and at 2,00,000 (25 + 4) * 0.95 =
    // 27.55 ‰, or 5,510. The prices half a rupee below 2,50,000 show that a larger price can cost
    // less: 7,025 against 6,775 in plan 1222.
    const struct {
        int plan;
        const char* mode;
        Money price, premium;
    } cases[] = {{61, "Y", 1'00'000, 2'955},  {61, "H", 1'00'000, 1'500},     {96, "Y", 1'00'000, 2'850},   {122, "Y", 1'00'000, 2'850},
                 {122, "Y", 2'00'000, 5'510}, {1222, "Y", 2'49'999.5, 7'025}, {1222, "Y", 2'50'000, 6'775}, {136, "Y", 2'49'999.5, 7'275},
                 {136, "Y", 2'50'000, 6'775}, {136, "P", 5'00'000, 1'99'500}, {145, "Y", 1'00'000, 2'850},  {147, "Y", 2'00'000, 5'424},
                 {147, "M", 1'00'000, 236},   {148, "P", 5'00'000, 1'90'000}, {169, "Y", 1'00'000, 2'940},  {169, "Y", 1'02'500, 2'808},
                 {169, "Y", 3'00'000, 8'520}, {169, "P", 3'05'000, 1'18'950}, {818, "Y", 3'00'000, 8'220}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->CalcPremiumWithWorking(Deferred(c.price, c.mode)), c.premium) << c.plan << c.mode << ' ' << c.price;
    BenefitArgs withoutRate = Deferred(2'50'000);
    // No row has a deferment period of 19. The result must then be 0, as a rebate applied to a
    // missing rate would give a negative premium.
    withoutRate.Term = 19;
    EXPECT_EQ(MakePlan(1222)->CalcPremiumWithWorking(withoutRate), 0) << "not its rebate";
    // And back: the rebate of a larger price helps to reach it.
    for (const auto& [plan, premium, price] :
         {std::tuple(147, 5'400, 1'96'937), {148, 5'429, 2'00'184}, {122, 5'510, 2'00'000}, {122, 5'400, 1'89'474}}) {
        // Plan 122 has to try the groups: 5,400 at 27.55 ‰ would buy 1,96,007, which is below the
        // 2,00,000 that this rate requires, so 28.5 ‰ applies and gives 1,89,474.
        BenefitArgs args = Deferred(0);
        args.Premium = premium;
        EXPECT_EQ(MakePlan(plan)->CalcAnnuityAmount(args), price) << plan << ' ' << premium;
    }
}

TEST_F(PensionPlans, AnnuitiesAtVesting)
{
    BenefitArgs args = Deferred(2'00'000);
    // Twenty years at 40 ‰ add 1,60,000 to the 2,00,000. The result is 3,60,000 * 83.75 / 970 =
    // 31,082, although the line of the working names 1000.
    args.BonusRate = 40;
    Working working;
    EXPECT_EQ(MakePlan(147)->CalcAnnuityWithWorking(args, working), 31'082) << "by 970";
    EXPECT_EQ(working.Lines(), (QStringList{"Age : 40", "Guranteed Addition Amt : 0.00", "Bonus Amt : 160000.00", "Cash Option : 360000.00",
                                            "Annuity Basic Rate + Annuity LargeSum Rebate: 83.75", "Annuity : 83.75/ 1000 * 360000.00",
                                            "Annuity Mode : Y", "Annuity      : 31082.00"}));
    EXPECT_EQ(MakePlan(148)->CalcAnnuityByMode(args, 2'50'000), 21'585);
    BenefitArgs vested = args;
    // Nineteen years at 40 ‰ and one at 32 + 5 make 797 ‰, and 2,00,000 * 0.797 = 1,59,400 of
    // bonus. Both dates must stand at vesting, so that the full term counts as paid.
    vested.AsOnDate = vested.FUP = doc.addYears(20);
    EXPECT_EQ(MakePlan(148)->CalcVestedAmount(vested), 3'59'400) << "32 and 5 were declared for one of the twenty years";
    // 1,00,000 at 80 + 1.7 ‰, divided by 1000 and not by 970 as in plans 147 and 148.
    EXPECT_EQ(MakePlan(145)->CalcAnnuityWithWorking(Deferred(1'00'000)), 8'170) << "its own incentive";

    BenefitArgs wanted = Deferred(0);
    // From a wanted annuity back to the price: 10,000 * 970 / 80 = 1,21,250 must be there at
    // vesting, and since bonus adds 80 % to the price, 1,21,250 / 1.8 = 67,361 is enough.
    wanted.Annuity = 10'000;
    wanted.BonusRate = 40;
    EXPECT_EQ(MakePlan(147)->CalcAnnuityAmount(wanted), 67'361);
    wanted = Deferred(3'00'000);
    wanted.AnnuityMode = "M";
    EXPECT_EQ(MakePlan(136)->CalcAnnuityWithWorking(wanted), 1'972);
}

// A price of 1,00,000 that has earned as much again: additions of 50 ‰ a year, or in plans 147 and 148 bonus.
TEST_F(PensionPlans, WhatVestsAndWhatComesBack)
{
    // Twenty years at 50 ‰ double the price. The update reaches every plan, and still 122 and 1221
    // vest with the bare 1,00,000. The declared bonus has to go, or plan 148 would use it in place
    // of the BonusRate set below.
    db->Run("update InsurancePlan set GuranteedAddition = 50");
    db->Run("delete from Bonus");
    const struct {
        int plan, option, age;
        Money vested, onDeath;
    } cases[] = {{122, 12, 70, 1'00'000, 1'00'000},  {122, 7, 70, 1'00'000, 0},           {1221, 18, 101, 1'00'000, 1'00'000},
                 {1222, 24, 70, 2'00'000, 2'00'000}, {136, 149, 70, 2'00'000, 2'00'000},  {145, 149, 99, 2'00'000, 1'00'000},
                 {145, 149, 100, 2'00'000, 0},       {147, 149, 101, 2'00'000, 2'00'000}, {148, 141, 70, 2'00'000, 0}};
    for (const auto& c : cases) {
        BenefitArgs args = Deferred(1'00'000);
        args.AnnuityOptionInternalNo = c.option;
        args.BonusRate = 50;
        args.AsOnDate = args.FUP = doc.addYears(20);
        EXPECT_EQ(MakePlan(c.plan)->CalcVestedAmount(args), c.vested) << c.plan;
        // Age is the holder's age at death, counted from 40 at the start. Plan 145 returns the
        // price without the additions, and nothing from 100 on, while plan 147 still returns both
        // at 101.
        args.AsOnDate = doc.addYears(c.age - 40);
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.onDeath) << c.plan << ' ' << c.age;
    }
}

TEST_F(PensionPlans, Plan145PaysCashOrAnAnnuityWithoutEnd)
{
    AddRows("BasicPremiumAnnuity",
            {"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate", "189\t60\t149\tY\t0\t99\t70"});
    // With 231 of 240 months paid the cash shrinks in proportion: 1,00,000 * 231 / 240 = 96,250.
    // The annuity is first due a year after vesting, 70 + 1.7 ‰ of 1,00,000, and is the same at
    // month 720, when the holder is 100.
    const struct {
        bool cash;
        int paid, gone;    // months
        Money value;
    } cases[] = {{true, 240, 240, 1'00'000}, {true, 231, 240, 96'250}, {false, 240, 240, 0}, {false, 240, 252, 7'170}, {false, 240, 720, 7'170}};
    for (const auto& c : cases) {
        BenefitArgs args = Deferred(1'00'000, "Q");
        args.AnnuityOptionInternalNo = 149;
        args.CashOption = c.cash;
        args.FUP = doc.addMonths(c.paid);
        args.AsOnDate = doc.addMonths(c.gone);
        EXPECT_EQ(MakePlan(145)->CalcMaturityValue(args), c.value) << c.paid << ' ' << c.gone;
    }
}

TEST_F(PensionPlans, GuaranteedSurrenderValues)
{
    // A rule of 42 underscores closes the working of each plan. For yearly premiums the first one
    // doesn't count: five of 10,000 leave 40,000, and 30 % of that is 12,000. A single premium
    // counts in full, with a factor that rises between the fifth and the sixth year.
    const QString line(42, '_');
    const struct {
        int plan;
        const char* mode;
        int years;
        QStringList lines;
        Money value;
    } cases[] = {
        {122, "Y", 5, {"Total Premium : (10000.00*5) - 10000.00", "Guranteed Value :40000.00* 0.30", "GSV =12000.00", line}, 12'000},
        {145, "Y", 5, {"Total Premium : (10000.00*5) - 10000.00", "Guranteed Value :40000.00* 0.95", "GSV =38000.00", line}, 38'000},
        {1221, "P", 5, {"Total Premium : (10000.00*1)", "Guranteed Value :10000.00* 0.8", "GSV =8000.00", line}, 8'000},
        {1221, "P", 6, {"Total Premium : (10000.00*1)", "Guranteed Value :10000.00* 0.9", "GSV =9000.00", line}, 9'000},
        {148, "Y", 3, {"Total Premium : (10000.00*3) - 10000.00", "Guranteed Value :20000.00* 0.90", "GSV =18000.00 + 0.00", line}, 18'000},
        {147, "Y", 1, {"GSV =0.00 + 0.00", line}, 0},
    };
    for (const auto& c : cases) {
        BenefitArgs args = Deferred(1'00'000, c.mode);
        args.Premium = 10'000;
        args.AsOnDate = args.FUP = doc.addYears(c.years);
        Working working;
        EXPECT_EQ(MakePlan(c.plan)->CalcGuaranteedSurrenderValue(args, working), c.value) << c.plan << c.mode << c.years;
        // The first two lines of the working are left out of the comparison; what follows must
        // match to the end.
        EXPECT_EQ(working.Lines().mid(2), c.lines) << c.plan << c.mode << c.years;
        if (c.plan == 1221) {
            EXPECT_EQ(MakePlan(1221)->CalcSurrenderValue(args), c.value) << "a surrender after " << c.years << " years";
        }
    }
    // A day short of three years plan 1221 pays nothing for a single premium, although its
    // guaranteed value after five years is 80 %.
    BenefitArgs early = Deferred(1'00'000, "P");
    early.Premium = 10'000;
    early.AsOnDate = doc.addYears(3).addDays(-1);
    EXPECT_EQ(MakePlan(1221)->CalcSurrenderValue(early), 0);
}

TEST_F(PensionPlans, DeathBeforeVesting)
{
    // In plan 122, 10,000 a year at (150 + 10) * 0.95 = 152 ‰ would reach 65,789 in five years,
    // and three of these years are paid: 39,473. In 1221 interest is added at month 49 but not yet
    // at 42. In 169 three full years at 50 ‰ bring 30,000, and with 2,00,000 and the rider's
    // 70,000 that makes 3,00,000.
    const struct {
        int plan, months, paid;
        Money claim;
        const char* why;
    } cases[] = {{61, 30, 36, 0, "nothing"},
                 {122, 30, 36, 39'473, "three fifths of what five years would build up"},
                 {122, 6, 12, 10'000, "the premium"},
                 {1221, 42, 48, 40'000, "the premiums"},
                 {1221, 49, 60, 58'335, "with interest"},
                 {1222, 30, 36, 2'00'000, "the price"},
                 {136, 30, 36, 2'70'000, "the sum and the rider"},
                 {147, 12, 24, 81'119, "the premiums at 5 %, and the rider"},
                 {169, 42, 48, 3'00'000, "the sum, three years of additions and the rider"}};
    for (const auto& c : cases) {
        BenefitArgs args = Deferred(2'00'000);
        args.Premium = 10'000;
        args.AsOnDate = doc.addMonths(c.months);
        args.FUP = doc.addMonths(c.paid);
        args.Riders = {{.RiderInternalNo = 1, .RiderTerm = 20, .RiderSumAssured = 70'000}};
        // The sum assured is cleared to show that plan 1222 pays the price held in NCO.
        if (c.plan == 1222) args.SumAssured = 0;
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.claim) << c.plan << ": " << c.why;
    }
}

TEST_F(PensionPlans, Plan818PaysMoreThanThePremiums)
{
    const auto plan = MakePlan(818);
    // At 41 the rate is 99 less 2 %, so the premium is 9,702, and 15 * 9,702 * 1.05 = 1,52,806.5.
    // That beats the sum with five years of additions, 1,25,000, until the accident sum of 50,000
    // lifts it to 1,75,000. The claim is the larger of the two.
    BenefitArgs args{Policy(41, 20, 1'00'000, "Y", doc)};
    args.AsOnDate = doc.addMonths(174);
    args.FUP = doc.addMonths(180);
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 1'52'806.5) << "105 % of fifteen premiums of 9,702";
    args.AccidentAmount = 50'000;
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 1'75'000) << "the sum, its additions and the accident sum";
    // Fifteen of twenty premiums are paid, which leaves 75,000 of the sum. The 25,000 of additions
    // aren't reduced, and together they make 1,00,000.
    BenefitArgs paidUp = args;
    paidUp.AsOnDate = doc.addYears(20);
    EXPECT_EQ(plan->CalcMaturityValue(paidUp), 1'00'000) << "at vesting three quarters of the sum and its additions aren't lost";

    for (const auto& [days, percent] : {std::pair(-1, 70), {0, 90}}) {
        // The rate changes on the third anniversary itself, so the day before still has 70.
        BenefitArgs single = Deferred(2'00'000, "P");
        single.AsOnDate = doc.addYears(3).addDays(days);
        EXPECT_EQ(plan->GetGSVRate(single), percent) << days;
    }
    args.IllustrationBasis = Assumptions::At8Percent;
    // The bonus is 13 ‰ of the sum for each year, 15 * 1,300 = 19,500 and 35 * 1,300 = 45,500, and
    // it exists only from 15 to 35 years.
    for (const auto& [years, bonus] : {std::pair(14, 0), {15, 19'500}, {35, 45'500}, {36, 0}}) {
        args.Years = years;
        EXPECT_EQ(plan->CalcFinalAdditionalBonus(args), bonus) << years;
    }
}

// 2,00,000, five years of additions and fifteen of bonus at the 40 ‰ declared last.
TEST_F(PensionPlans, Plan169KeepsToDeclaredBonus)
{
    // The one row left declares 40 ‰. It must win over the BonusRate of 60, which would give
    // 1,80,000 instead of 1,20,000.
    db->Run("delete from Bonus");
    AddRows("Bonus", {"BonusType\tFromTerm\tToTerm\tSumAssuredFrom\tSumAssuredTo\tDocFrom\tDocTo\tValuationOn\tRate\tRevision",
                      "169\t1\t35\t0\t999999999\t2000-01-01\t9999-12-31\t2012-03-31\t40\t0"});
    const auto plan = MakePlan(169);
    BenefitArgs args = Deferred(2'00'000);
    args.BonusRate = 60;
    Working working;
    // 3,70,000 * 83.75 / 1000 = 30,987.5, rounded up. This plan divides by 1000, as its working
    // says, and the 50,000 are five years of additions at 50 ‰.
    EXPECT_EQ(plan->CalcAnnuityWithWorking(args, working), 30'988);
    EXPECT_EQ(working.Lines(), (QStringList{"Age : 40", "Guranteed Addition Amt : 50000.00", "Bonus : 120000.00", "Final Additonal Bonus : 0.00",
                                            "Cash Option : 370000.00", "Annuity Basic Rate + Annuity LargeSum Rebate: 83.75",
                                            "Annuity : 83.75/ 1000 * 370000.00", "Annuity Mode : Y", "Annuity Mode : 30988.00"}));
    // Premiums are paid to the end, so the full 3,70,000 is at stake. Option 149 still returns it
    // after the holder is 100, and 141 returns nothing.
    args.AsOnDate = doc.addYears(61);
    args.FUP = doc.addYears(20);
    for (const auto& [option, claim] : {std::pair(149, 3'70'000), {141, 0}}) {
        args.AnnuityOptionInternalNo = option;
        EXPECT_EQ(plan->CalcDeathClaimValue(args), claim) << "at 101, option " << option;
    }
}

TEST_F(PensionPlans, Plan169HasRiders)
{
    const auto plan = MakePlan(169);
    // Rider 1 needs ten years with yearly premiums but only six with a single one; a year less
    // brings 79. Rider 3 refuses nine years, and its holder may be 20 but not 19 or 51.
    const struct {
        int rider, age, term;
        const char* mode;
        const char* messages;
    } cases[] = {{1, 40, 10, "Y", ""},  {1, 40, 9, "Y", "79"},   {1, 40, 6, "P", ""},    {1, 40, 5, "P", "79"},
                 {3, 40, 9, "Y", "82"}, {3, 19, 10, "Y", "123"}, {3, 51, 10, "Y", "77"}, {3, 20, 10, "Y", ""}};
    for (const auto& c : cases) {
        const TPolicyDetail policy = Policy(c.age, 20, 2'00'000, c.mode, doc);
        const TRider rider{.RiderInternalNo = c.rider,
                           .RiderTerm = c.term,
                           .RiderPremiumPayingTerm = 1,
                           .RiderSumAssured = 1'00'000,
                           .HolderBirthDate = policy.HolderBirthDate};
        EXPECT_EQ(Join(plan->ValidateRider(policy, rider)), c.messages) << c.rider << ' ' << c.age << ' ' << c.term << c.mode;
    }
    // The policy has twenty years to run, but the rider stops at 60: 45 + 15.
    TPolicyDetail older = Policy(45, 20, 2'00'000, "Y", doc);
    EXPECT_EQ(plan->GetRiderDefaultTerm(older, {.RiderInternalNo = 1, .HolderBirthDate = older.HolderBirthDate}), 15);
}

}
}
